#include "engine/store/run_time_values.h"

#include "engine/store/arena.h"
#include "engine/store/parts.h"

namespace engine {
namespace {

// Parts without a class of their own are found through the record that they belong to.
struct Clearing {
    const void *inSegment;

    template<class Record>
    void clear(Record &record, size_t size) {
        data::clearRunTimeValues(record);
        data::eachPart(record, size, *this);
    }
    template<class Record>
    void operator()(Near<Record> place, size_t count) {
        if constexpr (!hasClass<Record>)
            eachRecordAt(inSegment, place, count, [this](auto &record, size_t size) { clear(record, size); });
    }
};

} // namespace

void clearRunTimeValues(std::byte *segment) {
    Arena(segment).forEach([&](uint32_t record, uint16_t classId, uint32_t size) {
        // Buttons and fields never begin a segment: there their numbers mean the two parts of a script.
        const bool isScript = classId == data::Button::classId || classId == data::Field::classId;
        if (record == Arena::principal && isScript) return;
        data::visitByClass(classId, {reinterpret_cast<uint8_t *>(segment + record), size},
                           [&](auto &found) { Clearing{segment}.clear(found, size); });
    });
}

} // namespace engine
