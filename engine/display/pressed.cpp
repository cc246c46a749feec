#include "engine/display/pressed.h"

#include "data/records.h"
#include "engine/books/layers.h"
#include "engine/call_record.h"
#include "platform/machine.h"

#include <algorithm>
#include <vector>

namespace engine {
namespace {

// Its record may move while scripts change it, and so may its page when the book goes on in a copy.
struct Held {
    uint16_t layer;
    uint32_t id;
    bool looksInverted;
    const void *holder;
};
std::vector<Held> &held() {
    struct All {
        std::vector<Held> held;
    };
    return platform::shared<All>().held;
}

uint16_t layerNumber(const void *object) {
    CallRecord own;
    const LayerPointer layer = layerOfObject(own, object);
    return layer ? layer->number : uint16_t{0};
}
uint32_t idOf(const void *object) {
    return static_cast<const data::Hotword *>(object)->id; // all objects begin with that
}

auto find(const void *object) {
    // Most of the time nothing is held, and then its page needn't be looked for.
    const uint16_t layer = held().empty() ? uint16_t{0} : layerNumber(object);
    return std::ranges::find_if(
        held(), [&](const Held &one) { return one.layer == layer && one.id == idOf(object); });
}

} // namespace

bool looksInverted(const void *object, bool isInverted) {
    const auto found = find(object);
    return found != held().end() ? found->looksInverted : isInverted;
}

bool isHeld(const void *object) {
    return find(object) != held().end();
}

void holdPressed(const void *object, bool looksInverted, const void *holder) {
    if (const uint16_t layer = layerNumber(object))
        held().push_back({layer, idOf(object), looksInverted, holder});
}

void letGo(const void *object) {
    if (const auto found = find(object); found != held().end()) held().erase(found);
}

void letGoBy(const void *holder) {
    std::erase_if(held(), [&](const Held &one) { return one.holder == holder; });
}

} // namespace engine
