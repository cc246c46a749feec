// The stored form behind a metafile's handle.
#pragma once

#include "platform/handles.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace platform {

// Shared, so that a metafile can be deleted while it plays.
using MetafileWords = std::shared_ptr<std::vector<uint16_t>>;
MetafileWords wordsOf(Metafile metafile); // null for a stale one

} // namespace platform
