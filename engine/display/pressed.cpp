#include "engine/display/pressed.h"

#include "data/records.h"
#include "engine/call_record.h"
#include "engine/store/store.h"
#include "platform/machine.h"

#include <optional>

namespace engine {
namespace {

// Its record may move while scripts change it.
struct Place {
    StoreFile book;
    ObjRef layer;
    uint32_t id = 0;
    bool operator==(const Place &) const = default;
};
struct Held {
    std::optional<Place> place; // none: nothing is held
    bool looksInverted = false;
};

Place placeOf(const void *object) {
    CallRecord own;
    return {OBJGETFILE(object), OBJOPTOOH(own, OBJPRINCIPALOO(own, object)),
            static_cast<const data::Hotword *>(object)->id}; // all objects begin with that
}

} // namespace

bool looksInverted(const void *object, bool isInverted) {
    const Held &held = platform::shared<Held>();
    return held.place && held.place == placeOf(object) ? held.looksInverted : isInverted;
}

void holdPressed(const void *object, bool looksInverted) {
    platform::shared<Held>() = {placeOf(object), looksInverted};
}

void letGo(const void *object) {
    std::optional<Place> &place = platform::shared<Held>().place;
    if (place && place == placeOf(object)) place.reset();
}

} // namespace engine
