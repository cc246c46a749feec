#include "engine/store/read_records.h"

#include "engine/store/arena.h"
#include "engine/store/parts.h"

#include <vector>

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

// Goes down from a page or background to all that belongs to it.
class PartsOfPage {
public:
    explicit PartsOfPage(std::byte *segment) : segment_(segment), found_(Arena(segment).end()) {
        Arena(segment).forEach([this](uint32_t place, uint16_t, uint32_t) { found_[place] = Found::record; });
        found_[principalOffset] = Found::object;
    }
    void check() { follow(Near<data::PageObject>(principalOffset), 1); }

    template<class Record>
    void operator()(Near<Record> &place, size_t count) {
        if (!place) return;
        const Found found = at(place.offset);
        if (hasClass<Record> && found == Found::object) return; // a hotword has several runs
        if (found != Found::record || depth_ == deepest) {
            place.offset = 0;
            return;
        }
        found_[place.offset] = hasClass<Record> ? Found::object : Found::part;
        ++depth_;
        follow(place, count);
        --depth_;
    }

private:
    enum class Found : uint8_t { nothing, record, part, object };
    static constexpr int deepest = 100; // groups in groups, and their parts

    Found at(uint16_t place) const { return place < found_.size() ? found_[place] : Found::nothing; }

    template<class Record>
    void follow(Near<Record> place, size_t count) {
        eachRecordAt(segment_, place, count, [this](auto &record, size_t size) {
            data::eachLink(record, size, [this](auto &link, size_t) {
                if (at(link.offset) == Found::nothing) link.offset = 0;
            });
            data::eachPart(record, size, *this);
        });
    }

    std::byte *const segment_;
    std::vector<Found> found_; // by their places
    int depth_ = 0;
};

} // namespace

void prepareRecords(std::byte *segment) {
    const Arena arena(segment);
    arena.forEach([&](uint32_t record, uint16_t classId, uint32_t size) {
        // Buttons and fields never begin a segment: there their numbers mean the two parts of a script.
        const bool isScript = classId == data::Button::classId || classId == data::Field::classId;
        if (record == Arena::principal && isScript) return;
        data::visitByClass(classId, {reinterpret_cast<uint8_t *>(segment + record), size},
                           [&](auto &found) { Clearing{segment}.clear(found, size); });
    });
    const uint16_t principal = arena.classOf(Arena::principal);
    if (principal == data::Page::classId || principal == data::Background::classId)
        PartsOfPage(segment).check();
}

} // namespace engine
