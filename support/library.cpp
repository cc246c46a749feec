#include "platform/modules.h"
#include "support/effects/entries.h"

namespace support {
namespace {

const platform::ModuleRegistration registration{
    {.name = "QV40RCR", .fileName = "MQV40RCR.DLL", .entries = effectEntries()}};

} // namespace
} // namespace support
