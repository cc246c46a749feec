#include "engine/store/read_records.h"

#include "engine/store/arena.h"
#include "engine/store/parts.h"

#include <bitset>

namespace engine {
namespace {

class Preparing {
public:
    explicit Preparing(std::byte *segment) : segment_(segment), arena_(segment) {}

    void run() {
        arena_.forEach([&](uint32_t place, uint16_t classId, uint32_t size) {
            records_.set(place / 2);
            visitObject(place, classId, size, [&](auto &) { objects_.set(place / 2); });
        });
        arena_.forEach([&](uint32_t place, uint16_t classId, uint32_t size) {
            visitObject(place, classId, size, [&](auto &object) { prepare(object, size); });
        });
    }

    // Parts without a class of their own are found through the record that they belong to.
    template<class Record>
    void operator()(Near<Record> &place, size_t count) {
        if (place && isLayer_ && !mayHave(place)) place.offset = 0;
        if constexpr (!hasClass<Record>)
            eachRecordAt(segment_, place, count,
                         [this](auto &record, size_t size) { prepare(record, size); });
    }

private:
    template<class Visit>
    void visitObject(uint32_t place, uint16_t classId, uint32_t size, Visit visit) {
        // Buttons and fields never begin a segment: there their numbers mean the two parts of a script.
        const bool isScript = classId == data::Button::classId || classId == data::Field::classId;
        if (place != Arena::principal || !isScript)
            data::visitByClass(classId, {reinterpret_cast<uint8_t *>(segment_ + place), size}, visit);
    }

    template<class Record>
    void prepare(Record &record, size_t size) {
        data::clearRunTimeValues(record);
        data::eachPart(record, size, *this);
        data::eachLink(record, size, [this](auto &link, size_t) {
            if (isLayer_ && !isRecord(link.offset)) link.offset = 0;
        });
    }

    bool isRecord(uint16_t place) const { return place % 2 == 0 && records_[place / 2]; }
    template<class Record>
    bool mayHave(Near<Record> part) {
        if (!isRecord(part.offset)) return false;
        const size_t at = part.offset / 2;
        if constexpr (hasClass<Record>) return objects_[at];
        if (objects_[at] || owned_[at]) return false;
        owned_.set(at);
        return true;
    }

    std::byte *const segment_;
    const Arena arena_;
    // Others have fields that meant something else in older books.
    const bool isLayer_ = arena_.classOf(Arena::principal) == data::Page::classId ||
                          arena_.classOf(Arena::principal) == data::Background::classId;
    std::bitset<0x8000> records_, objects_, owned_; // by their places, which are even
};

} // namespace

void prepareRecords(std::byte *segment) {
    Preparing(segment).run();
}

} // namespace engine
