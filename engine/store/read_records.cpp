#include "engine/store/read_records.h"

#include "engine/call_record.h"
#include "engine/classes/id_table.h"
#include "engine/store/arena.h"
#include "engine/store/parts.h"

#include <map>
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

// Goes down from the objects of a segment to all that belongs to them: from its first record, and from
// windows and resources, which hang on no other.
class PartsOfObjects {
public:
    PartsOfObjects(std::byte *segment, bool isPage) : segment_(segment), found_(Arena(segment).end()) {
        std::vector<uint16_t> objects;
        Arena(segment).forEach([&](uint32_t place, uint16_t classId, uint32_t) {
            const bool hangsOnNone =
                !isPage && (classId == data::Viewer::classId || classId == data::ResourceRecord::classId);
            const bool isObject = place == principalOffset || hangsOnNone;
            found_[place] = isObject ? Found::object : Found::record;
            if (isObject) objects.push_back(static_cast<uint16_t>(place));
        });
        for (const uint16_t place : objects)
            follow(Near<data::PageObject>(place), 1); // each as its class has it
        if (isPage) settleNumbers();
    }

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
        if constexpr (std::is_same_v<Record, data::DragDrop>) limitVersion(place);
        ++depth_;
        follow(place, count);
        --depth_;
    }

private:
    // What stands at a place: no record, one that nobody has claimed yet, somebody's part, or an object.
    enum class Found : uint8_t { nothing, record, part, object };
    struct Object { // or hotword
        Near<void> place;
        data::Stored<uint32_t> *number;
    };
    static constexpr int deepest = 100; // groups in groups, and their parts

    Found at(uint16_t place) const { return place < found_.size() ? found_[place] : Found::nothing; }

    template<class Record>
    void follow(Near<Record> place, size_t count) {
        eachRecordAt(segment_, place, count, [this, place](auto &record, size_t size) {
            using Type = std::remove_reference_t<decltype(record)>;
            if constexpr (std::is_same_v<Type, data::Viewer>)
                if (record.version < 516) return; // in older books a number stands where a part is today
            data::eachLink(record, size, [this](auto &link, size_t) {
                if (at(link.offset) == Found::nothing) link.offset = 0;
            });
            const Near<void> holder = holder_;
            if constexpr (requires { record.parent; }) {
                if (holder_) record.parent = holder_;
                holder_ = place;
            }
            data::eachPart(record, size, *this);
            holder_ = holder;
            if constexpr (std::is_same_v<Type, data::NotifyTable>) limitRoom<data::NotifySlot>(record, size);
            if constexpr (std::is_same_v<Type, data::NotifyEntry>) limitRoom<data::NotifyItem>(record, size);
            if constexpr (requires { record.objectFlags; }) objects_.push_back({place, &record.id});
        });
    }

    // Settings for dragging that lack the later fields are of the first version, whatever they say.
    void limitVersion(Near<data::DragDrop> place) const {
        const std::span<uint8_t> bytes = nearBytes(segment_, place.offset);
        if (bytes.size() < sizeof(data::DragDrop)) bytes[offsetof(data::DragDrop, version)] = 1;
    }

    // A table of handlers has no more room than its record.
    template<class Item, class Table>
    static void limitRoom(Table &table, size_t size) {
        table.capacity =
            static_cast<uint16_t>(std::min<size_t>(table.capacity, (size - sizeof table) / sizeof(Item)));
    }

    // On a page that has been read each object has a number of its own, by which the page's table finds it,
    // and which the page gives to no other. Where that isn't so, it keeps the number on which it and the
    // table agree. Of the others each gets the one by which the table finds it, or else its own; and a new
    // one when that is taken, or was never given.
    void settleNumbers() {
        CallRecord own;
        data::Page *const page = nearRecord(segment_, Near<data::Page>(principalOffset));
        data::ObjectTable *const list = page ? nearRecord(segment_, page->objects) : nullptr;
        IdTable *const table = page ? nearRecord(segment_, page->ids) : nullptr;
        if (!list || !table) return; // nobody can open it
        const std::span<IdEntry> known = idEntries(own, segment_, page->ids);
        holder_.offset = 0; // what only the table knows is held by an object of a library: its parent stays
        for (const IdEntry &entry : known) {
            Near<data::PageObject> place(entry.object.offset);
            (*this)(place, 1);
        }
        const auto finds = [&](uint32_t number, const Object &object) {
            return findById(own, segment_, page->ids, number) == object.place;
        };
        const auto keepAbove = [&](uint32_t number) { // no page ever gives the last one
            if (number >= list->nextId && number != UINT32_MAX) list->nextId = number + 1;
        };
        bool isSound = objects_.size() == known.size();
        for (const Object &object : objects_) {
            if (finds(*object.number, object))
                keepAbove(*object.number);
            else
                isSound = false;
        }
        if (isSound) return;

        std::map<uint32_t, Near<void>> settled;
        const auto give = [&](const Object &object, uint32_t number) {
            const bool isFree = settled.emplace(number, object.place).second;
            if (isFree) *object.number = number;
            return isFree;
        };
        // First those that agree, whether the table finds them or not: one wrong number in it hides others
        // from its search, and would take theirs.
        for (const bool agreed : {true, false})
            std::erase_if(objects_, [&](const Object &object) {
                const auto entry = std::ranges::find_if(known, [&](const IdEntry &each) {
                    return each.object == object.place &&
                           (agreed ? each.id == *object.number
                                   : each.id < list->nextId && finds(each.id, object));
                });
                return entry != known.end() && give(object, entry->id);
            });
        for (const Object &object : objects_) {
            uint32_t number = *object.number;
            for (; number >= list->nextId || !give(object, number); ++list->nextId) number = list->nextId;
        }
        table->count = static_cast<uint16_t>(settled.size());
        auto entry = idEntries(own, segment_, page->ids).begin();
        if (own.status) return; // it has no room for them: nobody can open the page
        for (const auto &[number, place] : settled) {
            keepAbove(number);
            *entry++ = {number, place};
        }
    }

    std::byte *const segment_;
    std::vector<Found> found_; // by their places
    std::vector<Object> objects_;
    Near<void> holder_{principalOffset}; // of the objects that are found: the page or a group; 0 = unknown
    int depth_ = 0;
};

// The list of libraries is resized when one is added, so it must be a record of its own: neither the registry
// nor one of its classes.
void settleLibraries(std::byte *segment) {
    data::ClassRegistry *const registry = nearRecord(segment, Near<data::ClassRegistry>(principalOffset));
    if (!registry) return;
    bool isList = false;
    Arena(segment).forEach([&](uint32_t place, uint16_t classId, uint32_t) {
        if (place == registry->libraries.offset)
            isList = place != principalOffset && classId != data::ClassEntry::classId;
    });
    if (!isList) registry->libraries.offset = 0;
}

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
    const bool isPage = principal == data::Page::classId || principal == data::Background::classId;
    constexpr uint16_t others[] = {data::Book::classId, data::ViewerList::classId,
                                   data::ResourceTable::classId, data::ResourceSegment::classId};
    if (isPage || std::ranges::find(others, principal) != std::end(others)) PartsOfObjects(segment, isPage);
    if (principal == data::ClassRegistry::classId) settleLibraries(segment);
}

} // namespace engine
