#include "engine/display/pressed.h"

#include "data/records.h"
#include "engine/books/layers.h"
#include "engine/call_record.h"
#include "platform/machine.h"

namespace engine {
namespace {

// Its record may move while scripts change it, and so may its page when the book goes on in a copy.
struct Held {
    uint16_t layer = 0; // none: nothing is held
    uint32_t id = 0;
    bool looksInverted = false;
};

uint16_t layerNumber(const void *object) {
    CallRecord own;
    const LayerPointer layer = layerOfObject(own, object);
    return layer ? layer->number : uint16_t{0};
}
uint32_t idOf(const void *object) {
    return static_cast<const data::Hotword *>(object)->id; // all objects begin with that
}

} // namespace

bool looksInverted(const void *object, bool isInverted) {
    const Held &held = platform::shared<Held>();
    const bool isHeld = held.layer && held.id == idOf(object) && held.layer == layerNumber(object);
    return isHeld ? held.looksInverted : isInverted;
}

void holdPressed(const void *object, bool looksInverted) {
    platform::shared<Held>() = {layerNumber(object), idOf(object), looksInverted};
}

void letGo() {
    platform::shared<Held>() = {};
}

} // namespace engine
