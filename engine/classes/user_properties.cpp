/*
 * Keeps named values for an object as near records in its segment: a list of slots, each pointing
 * to a name and to a value. A long value lies in a huge block of the file, and its near record
 * then holds only the size and the block number. Properties opens a list for one call and checks
 * it, and the functions below find, read, replace and free slots through it. Script values are
 * written to bytes before they are stored and read back from them, with the path of the object's
 * own book taken out on the way in and put back on the way out.
 */
#include "engine/classes/user_properties.h"

#include "data/lookup.h"
#include "engine/books/book_file.h"
#include "engine/classes/near_arrays.h"
#include "engine/clients/object_texts.h"
#include "engine/clients/reference_table.h"
#include "engine/values/lists.h"
#include "engine/values/stored_values.h"
#include "engine/values/strings.h"
#include "platform/text.h"

#include <cstring>

namespace engine {

using data::UserProperty;
using data::UserPropertyHugeValue;
using data::UserPropertyList;
using data::UserPropertyValue;

namespace {

// Such an entry's value leads to a UserPropertyHugeValue; otherwise it leads to a
// UserPropertyValue with the bytes right behind it.
constexpr uint8_t inLargeBlock = 1; // kind of a property
// Counts the stored bytes without the size in front of them. One more, 1023, and the value goes to
// a large block.
constexpr size_t longestInSegment = 1022;
constexpr size_t moreSlots = 4;

// The list of an object, as long as nothing is added to it.
class Properties {
public:
    // Clears the status of the call, so a caller can tell a missing property from a damaged list
    // by looking at it afterwards. No list at all is fine and leaves no entries. A count above the
    // capacity, or slots that can't be reached, means damage, and then there are no entries
    // either.
    Properties(CallRecord &call, const void *object, UserProperties list) : call_(call), object_(object) {
        call.status = 0;
        if (!list) return;
        const UserPropertyList *const head = nearRecord(object, list);
        std::span<UserProperty> slots;
        if (head && head->count <= head->capacity)
            slots = itemsOf<UserProperty>(call, object, list, head->capacity, sizeof *head);
        if (!slots.empty())
            entries = slots.first(head->count);
        else
            call.status = status::damaged;
    }

    // The hash spares most comparisons of names, but different names may share one, so the name
    // decides. The answer points into the list itself: what is written there is stored, and it is
    // good only until slots are moved or added.
    UserProperty *find(std::string_view name) {
        const uint16_t hash = data::nameHash(name);
        for (UserProperty &entry : entries)
            if (entry.hash == hash && platform::lstrcmpi(nameOf(entry), name) == 0) return &entry;
        return nullptr;
    }

    std::string_view nameOf(const UserProperty &entry) {
        const auto *const name = reinterpret_cast<const char *>(nearRecord(object_, entry.name.offset, 1));
        // The size of the record bounds the search for the end, so a name without a closing zero
        // isn't read beyond it.
        return name ? std::string_view(name, strnlen(name, recordSize(call_, object_, entry.name)))
                    : std::string_view();
    }

    uint32_t sizeOf(const UserProperty &entry) {
        if (const auto *large = largeValue(entry)) return large->size;
        const UserPropertyValue *const value = nearRecord(object_, entry.value);
        return value ? uint32_t{value->size} : 0;
    }

    std::vector<std::byte> bytesOf(const UserProperty &entry) {
        if (const auto *large = largeValue(entry)) {
            const StoreFile file = OBJGETFILE(object_);
            const uint32_t size = hugeBlockSize(call_, file, large->block);
            // The block may be longer than the value, as after overwrite, so the recorded size
            // limits what is read. A block shorter than that size is damage; the bytes are
            // returned all the same, and only the status tells.
            std::vector<std::byte> bytes(std::min<uint32_t>(size, large->size));
            if (size < large->size || HUGEGETDATA(call_, file, large->block, bytes) != bytes.size())
                call_.status = status::damaged;
            return bytes;
        }
        const auto bytes = itemsOf<std::byte>(call_, object_, entry.value, sizeOf(entry), sizeof(uint16_t));
        return {bytes.begin(), bytes.end()};
    }

    // Puts as many bytes, or fewer, in the place of a value. What is left of it is cleared.
    void overwrite(UserProperty &entry, std::vector<std::byte> bytes) {
        const auto size = static_cast<uint32_t>(bytes.size());
        // Filled up with zeros to the old size, so that the old tail is wiped too. When 14 bytes
        // replace 20, 20 are written, the last 6 of them zero, and the recorded size becomes 14.
        bytes.resize(sizeOf(entry));
        if (auto *const large = largeValue(entry)) {
            if (HugeBlockWrite(call_, OBJGETFILE(object_), large->block, bytes)) large->size = size;
        } else if (UserPropertyValue *const value = nearRecord(object_, entry.value)) {
            std::memcpy(value->data(bytes.size()).data(), bytes.data(), bytes.size());
            value->size = static_cast<uint16_t>(size);
        }
        OBJTOUCH(object_);
    }

    // Gives back what a value takes up.
    bool freeValue(const UserProperty &entry) {
        // The block goes first, because its number stands in the near record that is freed after
        // it.
        const auto *const large = largeValue(entry);
        return (!large || HugeBlockFree(call_, OBJGETFILE(object_), large->block)) &&
               OBJFREENEAR(call_, object_, entry.value);
    }

    std::span<UserProperty> entries;

private:
    UserPropertyHugeValue *largeValue(const UserProperty &entry) {
        if (entry.kind != inLargeBlock) return nullptr;
        // The entry declares its value as the small kind. The offset is the same, only the record
        // there is read as another type.
        return nearRecord(object_, Near<UserPropertyHugeValue>(entry.value.offset));
    }

    CallRecord &call_;
    const void *object_;
};

// Stores a value; the answer has no value when that failed.
UserProperty newValue(CallRecord &call, const void *object, std::span<const std::byte> bytes) {
    // Begins with zeros, so an offset of 0 in the answer is the sign of failure on each path.
    UserProperty made{};
    if (bytes.size() <= longestInSegment) {
        const auto size = static_cast<uint32_t>(sizeof(UserPropertyValue) + bytes.size());
        made.value.offset = OBJNEWNEAR(call, object, size).offset;
        if (!made.value) return made;
        UserPropertyValue *const value = nearRecord(object, made.value);
        value->size = static_cast<uint16_t>(bytes.size());
        std::memcpy(value->data(bytes.size()).data(), bytes.data(), bytes.size());
        return made;
    }

    const StoreFile file = OBJGETFILE(object);
    const auto size = static_cast<uint32_t>(bytes.size());
    const uint16_t block = HugeBlockNew(call, file, size);
    if (!block) return made;
    made.kind = inLargeBlock;
    // The near record is asked for only when the whole block has been written, so no entry can
    // lead to a block that is half filled.
    if (HugeBlockWrite(call, file, block, bytes) == size)
        made.value.offset = OBJNEWNEAR(call, object, sizeof(UserPropertyHugeValue)).offset;
    if (made.value)
        *nearRecord(object, Near<UserPropertyHugeValue>(made.value.offset)) = {static_cast<uint8_t>(bytes[0]),
                                                                               size, block};
    else {
        // A record of its own, so that giving the block back doesn't cover the status of the step
        // that failed.
        CallRecord ignored;
        HugeBlockFree(ignored, file, block);
    }
    return made;
}

// A further slot at the end of a list.
UserProperty *addSlot(CallRecord &call, const void *object, UserProperties &list) {
    // Grows by four slots when the list is full or missing: capacity 0 becomes 4, then 8. The slot
    // returned is already counted, so the caller must fill it at once.
    const UserPropertyList *const old = nearRecord(object, list);
    if (!old || old->count == old->capacity) {
        const size_t capacity = (old ? size_t{old->capacity} : 0) + moreSlots;
        if (!resizeArray<UserProperty>(call, object, list, capacity, sizeof *old)) return nullptr;
        nearRecord(object, list)->capacity = static_cast<uint16_t>(capacity);
    }
    // Looked up again, because resizing may have given the list another place.
    UserPropertyList *const head = nearRecord(object, list);
    ++head->count;
    return &head->entries(head->count).back();
}

bool remove(CallRecord &call, const void *object, UserProperties list, std::string_view name) {
    Properties properties(call, object, list);
    const UserProperty *const found = properties.find(name);
    // Removing what isn't there succeeds, unless the list is damaged.
    if (!found) return !call.status;
    // Value and name are freed while found still describes them. After the slot is erased, the
    // same address may hold the next entry.
    if (!properties.freeValue(*found) || !OBJFREENEAR(call, object, found->name)) return false;
    eraseItem(properties.entries, static_cast<size_t>(found - properties.entries.data()));
    --nearRecord(object, list)->count;
    return true;
}

} // namespace

bool setUserPropertyBytes(CallRecord &call, const void *object, UserProperties &list, std::string_view name,
                          std::span<const std::byte> bytes) {
    if (name.empty()) return fail(call, status::valueNotAllowed);
    if (bytes.empty()) return remove(call, object, list, name);

    Properties properties(call, object, list);
    if (call.status) return false;
    // The new value is stored before the old one is freed. When there is no room for it, the
    // property keeps what it had.
    UserProperty made = newValue(call, object, bytes);
    if (!made.value) return false;
    if (UserProperty *found = properties.find(name)) {
        // Copied, because the slot is overwritten before the old value is given back. The name
        // record stays in use, so a property keeps the spelling it was first set with.
        const UserProperty old = *found;
        made.name = old.name;
        made.hash = old.hash;
        *found = made;
        return properties.freeValue(old);
    }
    made.hash = data::nameHash(name);
    made.name = OBJNEWNEAR(call, object, static_cast<uint32_t>(name.size() + 1));
    if (made.name) {
        std::memcpy(nearRecord(object, made.name.offset, 1), name.data(), name.size());
        if (UserProperty *slot = addSlot(call, object, list)) {
            *slot = made;
            return true;
        }
    }
    CallRecord ignored;
    // Opened without a list, just to reach freeValue. The status in call remains that of the
    // failure.
    Properties unlisted(ignored, object, {});
    unlisted.freeValue(made);
    if (made.name) OBJFREENEAR(ignored, object, made.name);
    return false;
}

std::vector<std::byte> userPropertyBytes(CallRecord &call, const void *object, UserProperties list,
                                         std::string_view name) {
    // No bytes may mean a missing property or a damaged list; call.status tells which.
    Properties properties(call, object, list);
    const UserProperty *const found = properties.find(name);
    return found ? properties.bytesOf(*found) : std::vector<std::byte>();
}

uint32_t UserPropertyInfo(CallRecord &call, const void *object, UserProperties list, std::string_view name) {
    Properties properties(call, object, list);
    const UserProperty *const found = properties.find(name);
    return found ? properties.sizeOf(*found) : 0;
}

bool UserPropertySet(CallRecord &call, const void *object, UserProperties &list, std::string_view name,
                     Value value) {
    if (!value || value.isNull()) return setUserPropertyBytes(call, object, list, name, {});
    // Each reference names its book, also the one at hand: another may be there when it is read again.
    const Value before = call.book;
    // The book is taken out of the call while the value is written and put back before any return.
    if (mayReferToBooks(value)) call.book = noValue;
    const BookFile *const keeper = bookOfObject(object);
    const std::vector<std::byte> stored = ValueWriteStored(call, value, [&](std::string_view text) {
        return keeper ? withoutOwnPath(text, keeper->path) : std::string(text);
    });
    call.book = before;
    // Must be caught here: passed on, empty bytes would remove the property instead of reporting
    // the failure.
    if (stored.empty()) return fail(call, status::valueNotAllowed);
    return setUserPropertyBytes(call, object, list, name, stored);
}

Value UserPropertyGet(CallRecord &call, const void *object, UserProperties list, std::string_view name) {
    std::vector<std::byte> stored = userPropertyBytes(call, object, list, name);
    if (stored.empty() || call.status) return nullValue;
    const BookFile *const keeper = bookOfObject(object);
    // Works on the copy just read, so what is stored isn't changed. An object without a book has
    // no path to put in, and its bytes count as whole.
    const bool isWhole = !keeper || changeStoredReferences(stored, [&](std::string_view text) {
        return withOwnPath(call, text, *keeper);
    });
    // Scripts of the book itself understand what is kept, but for others these would be objects of their own.
    if (!isWhole && bookBehind(call.book) != keeper)
        return CDBSETPLERR(call, errorNumber::textTooLong), nullValue;
    const Value value = ValueReadStored(call, stored).value;
    // An error that the reading has raised itself is left to stand; silence without a value means
    // that the bytes make no sense.
    if (!value && !call.error) call.status = status::damaged;
    return value ? value : nullValue;
}

Value UserPropertyNames(CallRecord &call, const void *object, UserProperties list) {
    Properties properties(call, object, list);
    Value names = nullValue;
    for (const UserProperty &entry : properties.entries) {
        const std::string_view name = properties.nameOf(entry);
        if (name.empty() || name.starts_with(':')) continue;
        // The list is made for the first name that may be shown. An object with nothing but hidden
        // properties so answers null, not an empty list.
        if (names.isNull()) names = VALUENEWSTACK(call);
        if (!names || !appendBelow(call, names, VALUENEWSTRING(call, name))) return nullValue;
    }
    return names;
}

bool UserPropertyBytes::isInSegment() const {
    return bytes.size() <= longestInSegment;
}

std::vector<UserPropertyBytes> userPropertiesOf(CallRecord &call, const void *object, UserProperties list) {
    Properties properties(call, object, list);
    std::vector<UserPropertyBytes> all;
    // An entry whose value can't be read in full is still in the answer, so a caller has to look
    // at the status too.
    for (const UserProperty &entry : properties.entries)
        all.push_back({std::string(properties.nameOf(entry)), properties.bytesOf(entry)});
    return all;
}

void shortenReferences(const void *object, UserProperties list, const ChangeReference &change) {
    // Nobody is told of a failure: the status ends with this record.
    CallRecord own;
    Properties properties(own, object, list);
    for (UserProperty &entry : properties.entries) {
        const std::vector<std::byte> before = properties.bytesOf(entry);
        // Changed in a copy, so an entry for which the change fails keeps its old bytes.
        std::vector<std::byte> bytes = before;
        if (changeStoredReferences(bytes, change) && bytes.size() < before.size())
            properties.overwrite(entry, std::move(bytes));
    }
}

bool UserPropertyFree(CallRecord &call, const void *object, UserProperties &list) {
    Properties properties(call, object, list);
    for (const UserProperty &entry : properties.entries)
        if (!properties.freeValue(entry) || !OBJFREENEAR(call, object, entry.name)) return false;
    // The list goes last, since the entries that lead to names and values lie in it. The field is
    // cleared only when everything was freed, and a damaged list keeps its field.
    if (call.status || (list && !OBJFREENEAR(call, object, list))) return false;
    list = {};
    return true;
}

} // namespace engine
