#include "engine/store/parts.h"

#include "engine/call_record.h"

#include <vector>

namespace engine {
namespace {

struct Collecting {
    const void *inSegment;
    std::vector<uint16_t> &places;

    template<class Record>
    void operator()(Near<Record> &place, size_t count) {
        if constexpr (!hasClass<Record>) {
            if (!place) return;
            eachPartAt(inSegment, place, count, *this);
            places.push_back(place.offset);
            place.offset = 0;
        }
    }
};

} // namespace

void FreeParts(const void *object) {
    const auto own = static_cast<uint16_t>(reinterpret_cast<uintptr_t>(object));
    std::vector<uint16_t> places;
    eachPartAt(object, Near<data::PageObject>(own), 1, Collecting{object, places});
    // A damaged object may name a part twice, or itself.
    std::ranges::sort(places);
    places.erase(std::ranges::unique(places).begin(), places.end());
    CallRecord ignored;
    for (const uint16_t place : places)
        if (place != own && place != principalOffset) OBJFREENEAR(ignored, object, Near<void>(place));
}

} // namespace engine
