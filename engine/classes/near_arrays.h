// Arrays in segments: records full of equal items, named by a field of another record. How many items are in
// use stands there as well; it comes from the file, so an array is looked at only through `itemsOf`.
//
// The record with the field must be locked. An array moves when it is resized: look at it again afterwards.
#pragma once

#include "engine/status.h"
#include "engine/store/store.h"

#include <algorithm>
#include <span>

namespace engine {

// The first `count` items of an array, behind `head` bytes of the same record. Empty, with status 116, when
// the record does not hold as many.
template<class Item, class Record>
std::span<Item> itemsOf(CallRecord &call, const void *inSegment, Near<Record> array, size_t count,
                        size_t head = 0) {
    if (count == 0) return {};
    std::byte *const record =
        nearRecord(inSegment, array.offset, static_cast<uint32_t>(head + count * sizeof(Item)));
    if (record) return {reinterpret_cast<Item *>(record + head), count};
    call.status = status::damaged;
    return {};
}

// How many items a record has room for, whatever the book says.
template<class Item, class Record>
size_t roomIn(const void *inSegment, Near<Record> array, size_t head = 0) {
    const size_t size = nearBytes(inSegment, array.offset).size();
    return size > head ? (size - head) / sizeof(Item) : 0;
}

// Gives an array room for so many items; an empty one without a head is freed. New items are zero. On failure
// the array is as it was.
template<class Item, class Record>
bool resizeArray(CallRecord &call, const void *inSegment, Near<Record> &array, size_t count,
                 size_t head = 0) {
    const auto size = static_cast<uint32_t>(head + count * sizeof(Item));
    Near<void> resized{};
    if (!array)
        resized = size ? OBJNEWNEAR(call, inSegment, size) : resized;
    else if (size)
        resized = OBJREALLOCNEAR(call, inSegment, array, size);
    else if (!OBJFREENEAR(call, inSegment, array))
        return false;
    if (size && !resized) return false;
    array.offset = resized.offset;
    return true;
}

// Room for `count` items in an array whose record tells how many slots it has. It grows in proportion: each
// move leaves a hole of its old size behind.
template<class Item, class Record>
bool makeRoom(CallRecord &call, const void *inSegment, Near<Record> &array, data::Stored<uint16_t> &slots,
              size_t count) {
    if (count <= slots && count <= roomIn<Item>(inSegment, array)) return true;
    if (count > UINT16_MAX) return fail(call, status::recordTooLarge);
    for (const size_t wanted : {std::min<size_t>(count + count / 4 + 4, UINT16_MAX), count})
        if (resizeArray<Item>(call, inSegment, array, wanted)) {
            slots = static_cast<uint16_t>(wanted);
            return true;
        }
    return false;
}
// Gives most of it back when few items are left.
template<class Item, class Record>
void giveRoomBack(const void *inSegment, Near<Record> &array, data::Stored<uint16_t> &slots, size_t count) {
    const size_t wanted = count + count / 4 + 4;
    CallRecord ignored; // an array that stays too large does no harm
    if (slots / 2 > wanted && resizeArray<Item>(ignored, inSegment, array, wanted))
        slots = static_cast<uint16_t>(wanted);
}

// Both move the items behind the place. The last item of the span falls out, or is free afterwards.
template<class Item>
void insertItem(std::span<Item> items, size_t at, const Item &item) {
    std::copy_backward(items.begin() + static_cast<ptrdiff_t>(at), items.end() - 1, items.end());
    items[at] = item;
}
template<class Item>
void eraseItem(std::span<Item> items, size_t at) {
    std::copy(items.begin() + static_cast<ptrdiff_t>(at) + 1, items.end(),
              items.begin() + static_cast<ptrdiff_t>(at));
    items.back() = Item{};
}

} // namespace engine
