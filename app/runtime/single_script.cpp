/*
 * Holds one compiled script and looks up handlers in it. load checks size and version before it
 * replaces the script; find walks the handler table and skips entries that reach beyond the block.
 */
#include "app/runtime/single_script.h"

#include "data/records.h"
#include "platform/text.h"

#include <cstring>

namespace app {

bool SingleScript::load(std::span<const std::byte> block) {
    constexpr uint16_t version = 549;
    const auto *header = reinterpret_cast<const data::CompiledScript *>(block.data());
    if (block.size() < sizeof *header + 2 || header->version != version) return false;
    script_ = engine::CodeImage::make(block);
    // Counted even if no image could be made, as the former script is gone by then.
    ++stamp_;
    return static_cast<bool>(script_);
}

FoundHandler SingleScript::find(Runtime &, const Message &message) {
    if (!script_) return {};
    const std::span<const std::byte> bytes = script_->bytes();
    const auto *header = reinterpret_cast<const data::CompiledScript *>(bytes.data());
    const size_t count = header->handlerCount(1)[0];
    const auto *entries = reinterpret_cast<const data::HandlerEntry *>(&header->handlerCount(1)[1]);
    for (size_t i = 0; i < count && reinterpret_cast<const std::byte *>(&entries[i + 1]) <= &bytes.back();
         ++i) {
        // Offsets build on each other: with codeOffset 40, an entry at 100 and a nameOffset of 30,
        // the image is at 140 and its name at 170.
        const size_t offset = size_t{header->codeOffset} + entries[i].offset;
        if (entries[i].hash != message.hash || offset + sizeof(data::HandlerImage) >= bytes.size()) continue;
        const auto *image = reinterpret_cast<const data::HandlerImage *>(&bytes[offset]);
        const size_t nameAt = offset + image->nameOffset;
        if (image->kind != static_cast<uint8_t>(message.kind) || nameAt >= bytes.size()) continue;
        const char *const name = reinterpret_cast<const char *>(&bytes[nameAt]);
        // Names can share a hash, so the name itself decides, regardless of case.
        if (platform::lstrcmpi({name, strnlen(name, bytes.size() - nameAt)}, message.name) == 0)
            return {script_.get(), static_cast<uint16_t>(offset), message.receiver};
    }
    return {};
}

} // namespace app
