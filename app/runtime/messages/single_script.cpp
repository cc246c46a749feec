/*
 * Keeps one compiled script and looks up the handler of each message in it, with the receiver as
 * holder; a block with a nonzero status leaves the earlier script in place.
 */
#include "app/runtime/messages/single_script.h"

#include "engine/scripts/compiled_script.h"

namespace app {

bool SingleScript::load(std::span<const std::byte> block) {
    if (engine::scriptStatus(block) != 0) return false;
    script_ = engine::CodeImage::make(block);
    // Counted even if `make` failed, since the earlier script is gone by then.
    ++loads_;
    return static_cast<bool>(script_);
}

FoundHandler SingleScript::find(Runtime &, const Message &message) {
    if (!script_) return {};
    const engine::HandlerInScript handler = engine::findHandler(script_->bytes(), message);
    if (!handler) return {};
    return {.script = script_,
            .offset = handler.offset,
            .holder = engine::Reference(CDBREFVALUE(message.receiver))};
}

} // namespace app
