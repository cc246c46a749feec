/*
 * Keeps a hash table of names inside a book file. A slot of the index refers to a bucket, a
 * segment with entries sorted by hash; each entry leads to a name record with the list of its
 * owners. Looking up tries the name's own hash first and then those of its other spellings. Adding
 * makes buckets as they are needed, and when one is too large the whole index is rebuilt with
 * twice the slots. Removing takes away the owner, then the emptied name, then the emptied bucket.
 */
#include "engine/books/name_index.h"

#include "engine/classes/near_arrays.h"
#include "platform/text.h"

#include <cstring>
#include <set>
#include <string>
#include <utility>
#include <vector>

namespace engine {
namespace {

using data::NameBucket;
using data::NameBucketEntry;
using data::NameRecord;

// Comparing uses all 32 characters, the hash only the first 31. Names that differ in the last one
// alone share a hash and are told apart in Bucket::find.
constexpr size_t longestName = 32;

// Stored in books, so it stays as it is: letters other than A to Z keep their case, and codes have a sign.
uint16_t hashOf(std::string_view name) {
    unsigned sum = 0;
    for (const char character : name.substr(0, longestName - 1)) {
        const bool isCapital = character >= 'A' && character <= 'Z';
        const int code = static_cast<signed char>(character + (isCapital ? 'a' - 'A' : 0));
        sum += static_cast<unsigned>(code * code);
    }
    return static_cast<uint16_t>(sum);
}

// The hashes that other spellings of a name have, since letters with accents count with their case.
std::set<uint16_t> otherHashesOf(std::string_view name) {
    const uint16_t own = hashOf(name);
    std::set<uint16_t> hashes = {own};
    for (const char character : name.substr(0, longestName - 1)) {
        const std::string_view letter(&character, 1);
        // A copy, because the set grows while its former members are gone through.
        const std::set<uint16_t> before = hashes;
        for (const std::string &spelling : {platform::AnsiLower(letter), platform::AnsiUpper(letter)})
            for (const uint16_t hash : before)
                hashes.insert(static_cast<uint16_t>(hash - hashOf(letter) + hashOf(spelling)));
    }
    // The caller has tried this one already.
    hashes.erase(own);
    return hashes;
}

uint16_t hashIn(const NameBucketEntry &entry) {
    return entry.hash;
}

// One bucket, locked as long as this lives. Entries are sorted by hash, and those with equal
// hashes stand in the order in which they were added. Resizing can move the array of entries, so
// it is fetched anew through entries() afterwards.
class Bucket {
public:
    Bucket(CallRecord &call, StoreFile file, ObjRef record) : call_(call), bucket_(call, file, record) {}

    explicit operator bool() const { return static_cast<bool>(bucket_); }
    size_t count() const { return bucket_->count; }

    // The place of the entry for a name; the number of entries when there is none.
    size_t find(uint16_t hash, std::string_view name) {
        name = name.substr(0, longestName);
        const auto entries = this->entries();
        auto at = std::ranges::lower_bound(entries, hash, {}, hashIn);
        for (; at != entries.end() && at->hash == hash; ++at)
            if (const NameRecord *record = recordAt(*at);
                record && platform::lstrcmpi(nameOf(*record), name) == 0)
                return static_cast<size_t>(at - entries.begin());
        return bucket_->count;
    }

    // Only for an entry whose record recordAt has accepted, as it has after a successful find.
    std::span<ObjRef> owners(size_t entry) {
        const NameRecord *const record = recordAt(entries()[entry]);
        return itemsOf<ObjRef>(call_, bucket_.get(), record->owners, record->ownerCount);
    }

    // A known name just gets one more owner. A new one gets its record and owner first and its
    // entry last, so until then nothing refers to the new parts, and a failure can free them in
    // reverse order.
    bool add(uint16_t hash, std::string_view name, ObjRef owner) {
        const size_t found = find(hash, name);
        if (call_.status) return false;
        if (found < bucket_->count) return addOwner(*recordAt(entries()[found]), owner);

        const size_t length = std::min(name.size(), longestName) + 1;
        const Near<NameRecord> place(
            OBJNEWNEAR(call_, bucket_.get(), static_cast<uint32_t>(sizeof(NameRecord) + length)).offset);
        if (!place) return false;
        NameRecord *const record = nearRecord(bucket_.get(), place);
        record->length = static_cast<uint16_t>(length);
        std::ranges::copy(name.substr(0, length), record->name(length).begin());

        const size_t count = bucket_->count;
        if (addOwner(*record, owner)) {
            if (resizeArray<NameBucketEntry>(call_, bucket_.get(), bucket_->entries, count + 1)) {
                bucket_->count = static_cast<uint16_t>(count + 1);
                const auto entries = this->entries();
                // The last place is new and not yet filled, so only the first `count` entries are
                // searched. Behind equal hashes: among 5, 9, 9 a new 9 goes to place 3, a new 5 to
                // place 1.
                const auto behind = std::ranges::upper_bound(entries.first(count), hash, {}, hashIn);
                insertItem(entries, static_cast<size_t>(behind - entries.begin()), {hash, place});
                return true;
            }
            freePart(record->owners);
        }
        freePart(place);
        return false;
    }

    // Calls visit(name, owner) for all until it answers false.
    template<class Visit>
    bool forEach(Visit visit) {
        for (size_t entry = 0; entry < entries().size(); ++entry) {
            const NameRecord *const record = recordAt(entries()[entry]);
            if (!record) return false;
            const std::string name(nameOf(*record));
            const auto owners = this->owners(entry);
            if (!std::ranges::all_of(owners, [&](ObjRef owner) { return visit(name, owner); })) return false;
        }
        // Entries or owners that cannot be read may just look like an empty list, so the status
        // has the last word.
        return !call_.status;
    }

    bool remove(size_t entry, ObjRef owner) {
        // A copy, since eraseItem moves the following entries over this place and the name is
        // needed again at the end.
        const NameBucketEntry removed = entries()[entry];
        NameRecord &record = *recordAt(removed);
        const auto owners = this->owners(entry);
        const auto found = std::ranges::find(owners, owner);
        if (found == owners.end()) return fail(call_, status::damaged);
        // The gap is closed before the array shrinks, as shrinking cuts off its end. If the owner
        // is listed twice, only the first mention goes.
        eraseItem(owners, static_cast<size_t>(found - owners.begin()));
        --record.ownerCount;
        if (!resizeArray<ObjRef>(call_, bucket_.get(), record.owners, record.ownerCount)) return false;
        if (record.ownerCount) return true;

        eraseItem(entries(), entry);
        --bucket_->count;
        return resizeArray<NameBucketEntry>(call_, bucket_.get(), bucket_->entries, bucket_->count) &&
               OBJFREENEAR(call_, bucket_.get(), removed.name);
    }

private:
    std::span<NameBucketEntry> entries() {
        return itemsOf<NameBucketEntry>(call_, bucket_.get(), bucket_->entries, bucket_->count);
    }
    NameRecord *recordAt(const NameBucketEntry &entry) {
        NameRecord *const record = nearRecord(bucket_.get(), entry.name);
        // The fixed part has to lie within the segment before its length may be read; only then
        // can the record be tested together with its name.
        if (record && nearRecord(bucket_.get(), entry.name.offset, sizeof *record + record->length))
            return record;
        call_.status = status::damaged;
        return nullptr;
    }
    // The stored length has one more than the characters: "Abc" has 4, and a name of 32 has 33, of
    // which 32 are read. The name ends earlier at a zero byte.
    static std::string_view nameOf(const NameRecord &record) {
        const auto stored = record.name(std::min<size_t>(record.length, longestName));
        const auto *const characters = reinterpret_cast<const char *>(stored.data());
        return {characters, strnlen(characters, stored.size())};
    }
    bool addOwner(NameRecord &record, ObjRef owner) {
        const uint16_t count = record.ownerCount;
        if (!resizeArray<ObjRef>(call_, bucket_.get(), record.owners, count + 1u)) return false;
        // Raised only after the array has grown, so a failure leaves the record as it was. The new
        // owner goes to the back, and lookups answer with the front one.
        record.ownerCount = static_cast<uint16_t>(count + 1);
        itemsOf<ObjRef>(call_, bucket_.get(), record.owners, count + 1u).back() = owner;
        return true;
    }
    // After a failure whose status stays.
    void freePart(Near<void> part) {
        CallRecord ignored;
        OBJFREENEAR(ignored, bucket_.get(), part);
    }

    CallRecord &call_;
    Locked<NameBucket> bucket_;
};

// Where the index keeps the reference of the bucket for a hash.
ObjRef *slotOf(CallRecord &call, const void *book, Near<NameIndex> place, uint16_t hash) {
    call.status = 0;
    NameIndex *const index = nearRecord(book, place);
    const auto slots =
        index ? itemsOf<ObjRef>(call, book, place, index->buckets, sizeof *index) : std::span<ObjRef>();
    if (!slots.empty()) return &slots[hash % slots.size()];
    call.status = status::damaged;
    return nullptr;
}

} // namespace

// The number of buckets must not be 0: slotOf takes an index without slots for a damaged one.
Near<NameIndex> newNameIndex(CallRecord &call, const void *book, uint16_t buckets) {
    const Near<void> place =
        OBJNEWNEAR(call, book, static_cast<uint32_t>(sizeof(NameIndex) + buckets * sizeof(ObjRef)));
    const Near<NameIndex> index(place.offset);
    if (place) nearRecord(book, index)->buckets = buckets;
    return index;
}

namespace {

// None, without a status: nobody bears the name in the spellings that have this hash.
ObjRef lookUp(CallRecord &call, const void *book, Near<NameIndex> index, std::string_view name,
              uint16_t hash) {
    const ObjRef *const slot = slotOf(call, book, index, hash);
    if (!slot || !*slot) return {};
    Bucket bucket(call, OBJGETFILE(book), *slot);
    if (!bucket) return {};
    const size_t found = bucket.find(hash, name);
    const auto owners = found < bucket.count() ? bucket.owners(found) : std::span<ObjRef>();
    return owners.empty() ? ObjRef() : owners.front();
}

} // namespace

ObjRef NameIndexLookup(CallRecord &call, const void *book, Near<NameIndex> index, std::string_view name) {
    call.status = 0;
    ObjRef found = name.empty() ? ObjRef() : lookUp(call, book, index, name, hashOf(name));
    // Other spellings may lie in other buckets, so each hash is a search of its own. An error ends
    // them all, lest damage pass for a missing name.
    if (!found && !call.status)
        for (const uint16_t hash : otherHashesOf(name))
            if (found = lookUp(call, book, index, name, hash); found || call.status) break;
    if (!found && !call.status) call.status = status::objectNotFound;
    return found;
}

namespace {

bool add(CallRecord &call, const void *book, Near<NameIndex> index, std::string_view name, ObjRef owner) {
    const uint16_t hash = hashOf(name);
    ObjRef *const slot = slotOf(call, book, index, hash);
    if (!slot) return false;
    const StoreFile file = OBJGETFILE(book);
    const bool isNew = !*slot;
    const ObjRef place =
        isNew ? OBJNEWSEG(call, file, NameBucket::classId, sizeof(NameBucket)) : ObjRef(*slot);
    if (!place) return false;
    Bucket bucket(call, file, place);
    if (bucket && bucket.add(hash, name, owner)) {
        // The slot learns of a new bucket only when the name is in it; otherwise the segment is
        // freed again below. The slot lies in the book's segment, so that is the one to touch.
        if (isNew) {
            *slot = place;
            OBJTOUCH(book);
        }
        return true;
    }
    CallRecord ignored;
    if (isNew) OBJFREESEG(ignored, file, place.segment);
    return false;
}

std::vector<ObjRef> bucketsOf(const void *book, Near<NameIndex> index) {
    CallRecord own;
    const auto slots = itemsOf<ObjRef>(own, book, index, nearRecord(book, index)->buckets, sizeof(NameIndex));
    std::vector<ObjRef> buckets;
    std::ranges::copy_if(slots, std::back_inserter(buckets), [](ObjRef bucket) { return bool(bucket); });
    return buckets;
}

// The buckets go first, since only the index knows where they are.
void freeIndex(const void *book, Near<NameIndex> index) {
    CallRecord ignored;
    for (const ObjRef bucket : bucketsOf(book, index)) OBJFREESEG(ignored, OBJGETFILE(book), bucket.segment);
    OBJFREENEAR(ignored, book, index);
}

// Puts an index with twice as many buckets in the place of one.
bool grow(CallRecord &call, const void *book, Near<NameIndex> &index) {
    constexpr size_t mostBuckets = 4096;
    const size_t buckets = nearRecord(book, index)->buckets * 2u;
    // From 4096 slots it would go to 8192, so it is refused there. This also ends the loop in
    // addName, for names with the same hash share a bucket however many slots there are.
    if (buckets > mostBuckets) return fail(call, status::recordTooLarge);
    const Near<NameIndex> made = newNameIndex(call, book, static_cast<uint16_t>(buckets));
    if (!made) return false;
    for (const ObjRef old : bucketsOf(book, index)) {
        Bucket bucket(call, OBJGETFILE(book), old);
        // add() clears the status it is given, so it gets its own; an error from reading the old
        // bucket would be lost otherwise.
        CallRecord own;
        const bool done = bucket && bucket.forEach([&](std::string_view name, ObjRef owner) {
            return add(own, book, made, name, owner);
        });
        if (done) continue;
        if (own.status) call.status = own.status;
        freeIndex(book, made);
        return false;
    }
    freeIndex(book, std::exchange(index, made));
    return true;
}

} // namespace

bool addName(CallRecord &call, const void *book, Near<NameIndex> &index, std::string_view name,
             ObjRef owner) {
    call.status = 0;
    // Only a bucket that is too large leads to another try, after grow has put a larger index in
    // place. An empty name skips the loop and succeeds.
    while (!name.empty() && !add(call, book, index, name, owner))
        if (call.status != status::recordTooLarge || !grow(call, book, index)) return false;
    return true;
}

// The name must have the spelling under which it was added, at least in its accented letters: only
// its own hash is tried, and a name that is not found there counts as damage.
bool removeName(CallRecord &call, const void *book, Near<NameIndex> index, std::string_view name,
                ObjRef owner) {
    const uint16_t hash = hashOf(name);
    ObjRef *const slot = slotOf(call, book, index, hash);
    if (!slot) return false;
    if (name.empty()) return true;
    if (!*slot) return fail(call, status::damaged);
    const StoreFile file = OBJGETFILE(book);
    {
        Bucket bucket(call, file, *slot);
        if (!bucket) return false;
        const size_t found = bucket.find(hash, name);
        if (found == bucket.count()) return fail(call, status::damaged);
        if (!bucket.remove(found, owner)) return false;
        if (bucket.count()) return true;
    }
    if (!OBJFREESEG(call, file, slot->segment)) return false;
    *slot = ObjRef();
    OBJTOUCH(book);
    return true;
}

bool changeName(CallRecord &call, const void *book, Near<NameIndex> &index, std::string_view oldName,
                std::string_view newName, ObjRef owner) {
    // The new name comes first, so when there is no room for it the old one is still there. Adding
    // may move the index, and removeName then gets the new place. If only the case of A to Z
    // differs, both names share a record: owners A, B become A, B, A and then B, A.
    return addName(call, book, index, newName, owner) && removeName(call, book, index, oldName, owner);
}

} // namespace engine
