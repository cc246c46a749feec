// The handlers of one script, for whoever runs scripts without a book: they answer every message, whatever
// object it is sent to.
#pragma once

#include "app/runtime/messages/messages.h"

namespace app {

class SingleScript : public HandlerSource {
public:
    SingleScript() : HandlerSource(loads_) {}

    // A compiled script, as the compiler answers it. False: no memory is left, or it is none.
    bool load(std::span<const std::byte> block);
    engine::CodeImage *script() const { return script_.get(); }

    FoundHandler find(Runtime &runtime, const Message &message) override;

private:
    engine::CodePointer script_;
    uint32_t loads_ = 0;
};

} // namespace app
