// Sending messages, and asking for and setting the properties of objects by handlers: every message travels
// the same road. The scripts of the receiver and of what stands above it are searched for a handler; when
// none answers, a standard message has a default action.
#pragma once

#include "engine/clients/references.h"
#include "engine/scripts/compiled_script.h"
#include "engine/values/code_image.h"
#include "engine/values/value.h"

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

namespace data::message { // whose names stand in data/default-handlers.h
}

namespace app {

struct Runtime;
struct DecodedHandler;

namespace message = data::message; // the numbers of the standard ones

enum class MessageKind : uint8_t { send = 0, get = 1, set = 2, notifyBefore = 4, notifyAfter = 8 };

// Who began it, also when handlers have passed it on.
enum class Origin : uint8_t {
    script,
    menu,  // a command that the user has chosen
    window // scripts answer in its place, and may pass it on to the window
};

struct Message {
    MessageKind kind = MessageKind::send;
    uint16_t hash = 0;   // of name and kind
    uint16_t number = 0; // of a standard message; 0: by its name
    std::string_view name;
    engine::Value receiver = engine::noValue; // where the search begins. noValue: the system, no search
    engine::Value target = engine::noValue;   // to whom it was sent at first
    Origin origin = Origin::script;

    // As compiled scripts name their handlers.
    operator engine::HandlerName() const { return {hash, static_cast<uint8_t>(kind), name, number}; }
};

// Where a search has ended: a handler in a compiled script. Both stay, whatever other scripts do meanwhile.
struct FoundHandler {
    engine::CodePointer script; // null: there is none
    uint16_t offset = 0;        // of the handler's image in it
    engine::Reference holder;   // the object that answers; empty at the console
    bool hasListeners = false;  // others are told before and after
    bool holdsOnce = false;     // the same search may end elsewhere next time

    engine::Value self() const { return holder ? engine::Value(holder) : engine::nullValue; }
};

// Who finds handlers: in the program the search through objects and books, at the console one file.
class HandlerSource {
public:
    virtual ~HandlerSource() = default;

    // Nothing when there is none; a script that cannot be read records a script error as well.
    virtual FoundHandler find(Runtime &runtime, const Message &message) = 0;
    // The objects that want to be told before (notifyBefore) or after (notifyAfter) such a message has
    // reached the page or background of its receiver.
    virtual std::vector<engine::Reference> listeners(const Message &, MessageKind) { return {}; }
    // Changes whenever a search could end elsewhere than before. Until then the source keeps what it has
    // found.
    uint32_t stamp() const { return *stamp_; }

protected:
    explicit HandlerSource(const uint32_t &stamp) : stamp_(&stamp) {}

private:
    const uint32_t *stamp_;
};

// For senders outside of scripts: a window, a menu, a printer. A script error has been dealt with when these
// return, and the answer then is the null value.
engine::Value SendMessageProtected(Runtime &runtime, uint16_t number, MessageKind kind,
                                   std::span<const engine::Value> arguments, engine::Value receiver);
engine::Value SendNamedProtected(Runtime &runtime, std::string_view name, MessageKind kind,
                                 std::span<const engine::Value> arguments, engine::Value receiver,
                                 Origin origin = Origin::script);

} // namespace app
