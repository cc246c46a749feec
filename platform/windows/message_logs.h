/*
 * Holds the log that sent messages are noted in, null while nobody records.
 */
#pragma once

#include "platform/message_log.h"

namespace platform {

struct MessageLogs {
    MessageLog *current = nullptr;
};

} // namespace platform
