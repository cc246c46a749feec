// The handlers of a book: in the scripts of an object, of what it belongs to, and of the system books.
#pragma once

#include "app/runtime/messages/messages.h"
#include "engine/clients/references.h"

#include <map>
#include <span>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

namespace app {

class ObjectHandlers : public HandlerSource {
public:
    ObjectHandlers();

    FoundHandler find(Runtime &runtime, const Message &message) override;
    std::vector<engine::Reference> listeners(const Message &message, MessageKind kind) override;

private:
    // What has been found since the engine's stamp last changed, also that there is nothing: some messages
    // come all the time and are seldom answered.
    struct Search {
        std::string name; // in lower case
        uint32_t receiver;
        uint16_t hash;
        MessageKind kind;

        bool operator==(const Search &) const = default;
    };
    struct Hash {
        size_t operator()(const Search &search) const { return search.receiver * 31u + search.hash; }
    };
    struct Script {
        engine::Reference holder;
        engine::CodePointer code;
    };

    void forgetOld();
    // `isPassedOn`: by the receiver's own script.
    FoundHandler searchScripts(Runtime &runtime, const Message &message, std::span<const engine::Value> books,
                               bool isPassedOn);

    std::unordered_map<Search, FoundHandler, Hash> found_;
    std::map<std::pair<uint32_t, bool>, Script> scripts_; // by their holders; true: the one that it shares
    uint32_t foundStamp_ = 0;
};

} // namespace app
