/*
 * Packs a segment by copying what can be reached from its principal record into an empty one, so
 * that whatever nothing names stays behind. Resource segments are the exception: their records are
 * named from tables in other segments, so all of them are copied. The store drives this through
 * the Compactor: copyRecords notes for each resource segment where its records went, and
 * mendReferences corrects the tables by these notes. They last until the next begin, so a table
 * can be mended only after the segments that it names have been copied.
 */
#include "engine/copying/packing.h"

#include "engine/books/book_file.h"
#include "engine/books/layers.h"
#include "engine/display/view.h"
#include "engine/store/arena.h"
#include "engine/store/parts.h"

#include <cstring>
#include <map>

namespace engine {
namespace {

using data::ObjRef;

// Where the records of a segment have gone.
using Places = std::map<uint16_t, uint16_t>;

// Copies all that hangs on a principal record into an empty segment, and nothing else.
class SegmentCopy {
public:
    SegmentCopy(const std::byte *from, std::byte *to) : from_(from), to_(to) {}

    bool run() {
        const auto principal = nearBytes(from_, principalOffset);
        std::memcpy(to_, principal.data(), principal.size());
        // The principal record keeps its place, so links back to it stay as they are.
        places_[principalOffset] = principalOffset;
        follow(Near<data::PageObject>(principalOffset), 1);
        // The table that names resources lies in another segment.
        if (classOf(from_) == data::ResourceSegment::classId) copyAll<data::ResourceRecord>();
        // A link can name a record that is copied later than the one it stands in, so links wait
        // until all places are known. One that leads to nothing copied makes the whole copy fail.
        for (data::Stored<uint16_t> *const link : links_) {
            const auto known = places_.find(*link);
            if (known == places_.end()) return false;
            *link = known->second;
        }
        return isComplete_;
    }
    const Places &places() const { return places_; }

    // A part of a record that has been copied, which it still names by the old place.
    template<class Record>
    void operator()(Near<Record> &place, size_t count) {
        if (!place || !isComplete_) return;
        // A record named twice is copied once. If two fields name 400 and the copy lands at 120,
        // the first visit copies and follows it, and the second only writes 120. The new place is
        // entered before the parts are followed, so a circle ends too.
        const auto [known, isNew] = places_.try_emplace(place.offset, 0);
        const uint16_t from = place.offset;
        if (isNew) known->second = copyOf(place).offset;
        place.offset = known->second;
        if (!isNew) return;
        follow(place, count);
        if constexpr (std::is_same_v<Record, data::PageObject>) copyBlocks(from, place.offset);
    }

private:
    template<class Record>
    void follow(Near<Record> place, size_t count) {
        // Walks over the copy, whose fields still hold old places. Links are only collected; parts
        // come back to operator(), which copies them and overwrites the field.
        const bool isKnown = eachRecordAt(to_, place, count, [this](auto &record, size_t size) {
            data::eachLink(record, size, [this](auto &link, size_t) {
                if (link) links_.push_back(&link.offset);
            });
            data::eachPart(record, size, *this);
        });
        isComplete_ = isComplete_ && isKnown;
    }

    // An object of an extension has parts that only its library knows.
    void copyBlocks(uint16_t from, uint16_t to) {
        std::byte *const copy = nearRecord(to_, to, sizeof(data::PageObject));
        if (!copy || !isFromLibrary(classOf(copy))) return;
        CallRecord own;
        std::byte *const object = const_cast<std::byte *>(nearRecord(from_, from, sizeof(data::PageObject)));
        // The old object gets the message, and its copy is the argument. An answer of 0 counts as
        // failure just as a status does.
        isComplete_ =
            isComplete_ && DispatchSend(own, object, objectMessage::copyBlocks, copy) && !own.status;
    }

    template<class Record>
    void copyAll() {
        Arena(const_cast<std::byte *>(from_ - principalOffset))
            .forEach([this](uint32_t place, uint16_t classId, uint32_t) {
                // This local is thrown away after it has received the new place. What counts is
                // the entry that stays in places_.
                Near<Record> record(static_cast<uint16_t>(place));
                if (classId == Record::classId) (*this)(record, 1);
            });
    }

    Near<void> add(uint16_t classId, std::span<const uint8_t> bytes) {
        CallRecord own;
        const Near<void> made = OBJNEWNEAR(own, to_, static_cast<uint32_t>(bytes.size()), classId);
        if (made) std::memcpy(nearRecord(to_, made.offset, 1), bytes.data(), bytes.size());
        return made;
    }
    template<class Record>
    Near<void> copyOf(Near<Record> place) {
        const auto bytes = nearBytes(from_, place.offset);
        return bytes.empty() ? Near<void>(0) : add(classOf(bytes.data()), bytes);
    }
    // Texts lose the room that they had for more.
    Near<void> copyOf(Near<data::TextChars> place) { return copyFull(place, 1); }
    Near<void> copyOf(Near<data::StyleRunTable> place) { return copyFull(place, sizeof(data::StyleRun)); }
    template<class Record>
    Near<void> copyFull(Near<Record> place, size_t itemSize) {
        const auto bytes = nearBytes(from_, place.offset);
        const Record *const record = nearRecord(from_, place);
        // Only what is in use: a text of 10 characters takes the header, 10 bytes and one more,
        // whatever its capacity was. A count that leads beyond the old record is refused.
        const size_t size = record ? sizeof *record + record->count * itemSize + 1 : 0;
        if (!record || size > bytes.size()) return Near<void>(0);
        const Near<void> made = add(0, bytes.first(size));
        // Capacity must shrink with the record, or a later change would count on room that is
        // gone.
        if (made) nearRecord(to_, Near<Record>(made.offset))->capacity = uint16_t{record->count};
        return made;
    }

    // Both point at principal records, which lie principalOffset behind the start of their
    // segments.
    const std::byte *from_;
    std::byte *to_;
    Places places_;
    // These point into the new segment, so its records must not move before run() has mended them.
    std::vector<data::Stored<uint16_t> *> links_; // to be mended when all places are known
    bool isComplete_ = true;
};

class Packer : public Compactor {
public:
    bool begin(StoreFile, bool) override {
        resources_.clear();
        return true;
    }

    // The comparison is with 1 for a loaded page or background and with 0 for all else: one lock
    // is allowed on the former, none on the latter.
    bool mayMove(const std::byte *principal, unsigned locks) override {
        // A page that somebody shows is locked as a whole.
        return locks <= (layerOf(principal) != nullptr);
    }

    bool copyRecords(const std::byte *from, std::byte *to) override {
        switch (classOf(from)) {
        case data::Page::classId:
        case data::Background::classId:
        case data::ResourceTable::classId:
        case data::ResourceSegment::classId: break;
        default: return false;
        }
        SegmentCopy copy(from, to);
        if (!copy.run()) return false;
        CallRecord own;
        // By segment number, since that is what the entries of a table hold.
        if (classOf(from) == data::ResourceSegment::classId)
            resources_[OBJOPTOOH(own, from).segment] = copy.places();
        return true;
    }

    void moved(const std::byte *principal) override {
        if (const Layer *const layer = layerOf(principal)) ForgetPlacesInViews(*layer);
    }

    // Tables name resources that lie in other segments.
    bool mendReferences(StoreFile, std::byte *principal) override {
        if (classOf(principal) != data::ResourceTable::classId) return false;
        const auto &table = *reinterpret_cast<const data::ResourceTable *>(principal);
        bool isMended = false;
        // Entries whose segment was not packed, or whose record kept its place, stay untouched.
        // True is answered only when at least one has changed.
        eachRecordAt(principal, table.entries, table.count, [&](data::ResourceEntry &entry, size_t) {
            const auto segment = resources_.find(entry.record.segment);
            if (segment == resources_.end()) return;
            const auto place = segment->second.find(entry.record.offset);
            if (place == segment->second.end() || place->second == entry.record.offset) return;
            entry.record.offset = place->second;
            isMended = true;
        });
        return isMended;
    }

private:
    // Null unless the engine has it loaded.
    static const Layer *layerOf(const std::byte *principal) {
        CallRecord own;
        const BookFile *const book = bookOfObject(principal);
        const Layer *const layer = book ? LayerFind(*book, OBJOPTOOH(own, principal)) : nullptr;
        return layer && layer->record ? layer : nullptr;
    }

    std::map<uint16_t, Places> resources_; // by the segments that have been packed
};

} // namespace

std::unique_ptr<Compactor> makePacker() {
    return std::make_unique<Packer>();
}

} // namespace engine
