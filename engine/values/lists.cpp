/*
 * Keeps a list as a ListDatum block that refers to a second block of slots. Slot 0 is the bottom
 * and element 0 the top, so index i lies in slot count - 1 - i. Pushes go through makeRoom() and
 * add() and put values into the frame of the list; addSpread() first splits points, rectangles,
 * lists and text into parts. As text a list is its elements joined by commas, so one element may
 * hold several items. `plain` counts the slots from the bottom known to hold one item each, and
 * whatever changes a slot below it must lower it.
 */
#include "engine/values/lists.h"

#include "engine/status.h"
#include "engine/values/chunks.h"
#include "engine/values/conversion.h"
#include "engine/values/operations.h"
#include "engine/values/strings.h"

#include <algorithm>
#include <vector>

namespace engine {
namespace {

constexpr size_t mostElements = 65535;

enum class End { top, bottom };

// Makes room for one more element at one end. As much room as the list is long keeps the number of moves
// small.
bool makeRoom(CallRecord &call, Value list, End end) {
    ListDatum &datum = listOf(call, list);
    if (datum.count == mostElements) {
        CDBSETPLERR(call, errorNumber::noMemory);
        return false;
    }
    const uint32_t above = datum.capacity - datum.first - datum.count;
    if (end == End::top ? above > 0 : datum.first > 0) return true;
    const uint32_t room = datum.count + 4;
    // The end that grows gets `room`, the other keeps its free slots, but at most `count` of them.
    // For 4 elements without free slots, a push at the top gives first 0 and capacity 0 + 4 + 8 =
    // 12; at the bottom first is 8 and the capacity again 12.
    const uint32_t first = end == End::bottom ? room : std::min(datum.first, datum.count);
    const uint32_t capacity = first + datum.count + (end == End::top ? room : std::min(above, datum.count));
    // The slots must last as long as the list, so they go into its frame.
    const InFrame inFrame(call, HEAPVALUETOFRAME(*call.heap, list));
    auto *slots = static_cast<Value *>(newBlock(call, capacity * sizeof(Value), valueType::any));
    if (!slots) return false;
    if (datum.slots) {
        std::copy_n(elementsOf(call, datum), datum.count, slots + first);
        QVHEAPFREE(*call.heap, call.heap->base + datum.slots);
    }
    datum.slots = HEAPPOINTERTOVALUE(*call.heap, slots).payload();
    datum.first = first;
    datum.capacity = capacity;
    return true;
}

// Adds a value that is the list's own already.
bool add(CallRecord &call, Value list, Value own, End end) {
    if (!own || !makeRoom(call, list, end)) return false;
    ListDatum &datum = listOf(call, list);
    // Every element is now one slot higher, so what `plain` knew by slot no longer holds.
    if (end == End::bottom) --datum.first, datum.plain = 0;
    ++datum.count;
    elementsOf(call, datum)[end == End::top ? datum.count - 1 : 0] = own;
    return true;
}

bool addCopy(CallRecord &call, Value list, Value value, End end) {
    return add(call, list, copyOf(call, HEAPVALUETOFRAME(*call.heap, list), value), end);
}

// Adds the parts of a value at one end, so that they stand there in their order.
template<class Part, class Make>
bool addParts(CallRecord &call, Value list, const std::vector<Part> &parts, End end, Make make) {
    const InFrame inFrame(call, HEAPVALUETOFRAME(*call.heap, list));
    // At the top the last part goes first: of 3 and 4, 4 is pushed and then 3, which leaves 3 as
    // element 0. At the bottom each part goes below the one before.
    for (size_t i = 0; i < parts.size(); ++i)
        if (!add(call, list, make(parts[end == End::top ? parts.size() - 1 - i : i]), end)) return false;
    return true;
}

std::vector<std::string_view> itemsOf(std::string_view text) {
    std::vector<std::string_view> items;
    for (;;) {
        const size_t length = CDBCHUNKEND(ChunkType::item, text);
        items.push_back(text.substr(0, length));
        if (length == text.size()) return items;
        text.remove_prefix(length + 1);
    }
}

bool addSpread(CallRecord &call, Value list, Value value, End end) {
    const auto coordinates = [&](std::vector<int16_t> numbers) {
        return addParts(call, list, numbers, end, [](int16_t number) { return Value::integer(number); });
    };
    switch (value.type()) {
    case valueType::name:
    case valueType::integer:
    case valueType::handlerReal:
    case valueType::stackReal:
    case valueType::double_:
    case valueType::longInteger:
    case valueType::book:
    case valueType::layer:
    case valueType::graphic: return addCopy(call, list, value, end);
    case valueType::point:
    case valueType::stackPoint: {
        const Point point = std::get<Point>(VALUEVALUE(call, value));
        return coordinates({point.x, point.y});
    }
    case valueType::rect: {
        const Rect rect = std::get<Rect>(VALUEVALUE(call, value));
        return coordinates({rect.left, rect.top, rect.right, rect.bottom});
    }
    case valueType::stack: {
        // A copy of the words, because a list can be pushed onto itself.
        const ListDatum &from = listOf(call, value);
        std::vector<Value> elements(elementsOf(call, from), elementsOf(call, from) + from.count);
        // The slots run from the bottom up, but addParts() wants the parts from the top down.
        std::ranges::reverse(elements);
        return addParts(call, list, elements, end,
                        [&](Value element) { return copyOf(call, call.frame, element); });
    }
    }
    // The other types, text among them, are split at the commas of their text, and each item
    // becomes a value of its own.
    const Value text = VALUETOSTRING(call, value);
    if (!text) return false;
    const std::vector<std::string_view> items = itemsOf(textOf(call, text));
    return addParts(call, list, items, end, [&](std::string_view item) { return TextToValue(call, item); });
}

} // namespace

Value VALUENEWSTACK(CallRecord &call, size_t count) {
    if (count > mostElements) {
        CDBSETPLERR(call, errorNumber::noMemory);
        return noValue;
    }
    uint32_t slots = 0;
    // An empty list has no block of slots; makeRoom() makes one of 4 slots for the first element.
    if (count) {
        void *block = newBlock(call, count * sizeof(Value), valueType::any);
        if (!block) return noValue;
        std::fill_n(static_cast<Value *>(block), count, nullValue);
        slots = HEAPPOINTERTOVALUE(*call.heap, block).payload();
    }
    void *block = newBlock(call, sizeof(ListDatum), valueType::stack);
    if (!block) return noValue;
    const auto size = static_cast<uint32_t>(count);
    return HEAPPOINTERTOVALUE(*call.heap, new (block) ListDatum{size, 0, size, slots, 0});
}

bool STACKSETELEMENT(CallRecord &call, Value list, uint32_t index, Value value) {
    if (!STACKELEMENT(call, list, index)) return false;
    const Value own = copyOf(call, HEAPVALUETOFRAME(*call.heap, list), value);
    if (!own) return false;
    // The old element may be known to others: the collector takes it.
    ListDatum &datum = listOf(call, list);
    const uint32_t slot = datum.count - 1 - index;
    elementsOf(call, datum)[slot] = own;
    // The new element may hold several items, so this slot and those above it must be looked at
    // again.
    datum.plain = std::min(datum.plain, slot);
    return true;
}

void removeElement(CallRecord &call, Value list, uint32_t index) {
    if (index >= STACKGETSIZE(call, list)) return;
    ListDatum &datum = listOf(call, list);
    const uint32_t slot = datum.count - 1 - index;
    Value *const elements = elementsOf(call, datum);
    // With 4 elements, index 1 is slot 2: slot 3 moves down into it, and `plain` is then at most
    // 2.
    std::copy(elements + slot + 1, elements + datum.count, elements + slot);
    --datum.count;
    datum.plain = std::min(datum.plain, slot);
}

// A list goes in as one nested element here, while STACKPUSH() spreads its elements.
bool STACKPUSHONE(CallRecord &call, Value list, Value value) {
    return isList(list) && addCopy(call, list, value, End::top);
}

bool appendBelow(CallRecord &call, Value list, Value value) {
    return isList(list) && addCopy(call, list, value, End::bottom);
}

Value ValuesToList(CallRecord &call, std::span<const Value> values) {
    // Without values the list still has one element, which stays null. Otherwise values[0] becomes
    // the top.
    const Value list = VALUENEWSTACK(call, std::max<size_t>(values.size(), 1));
    bool done = static_cast<bool>(list);
    for (uint32_t i = 0; done && i < values.size(); ++i) done = STACKSETELEMENT(call, list, i, values[i]);
    if (done) return list;
    call.status = status::noMemory;
    return nullValue;
}

Value STACKPOP(CallRecord &call, Value list) {
    if (!STACKGETSIZE(call, list)) {
        CDBSETPLERR(call, errorNumber::emptyList);
        return noValue;
    }
    ListDatum &datum = listOf(call, list);
    --datum.count;
    datum.plain = std::min(datum.plain, datum.count);
    // The word still stands in the slot just above the new count. It is handed out as it is,
    // without a copy into another frame.
    return elementsOf(call, datum)[datum.count];
}

bool STACKPUSH(CallRecord &call, Value list, Value value) {
    return isList(list) && addSpread(call, list, value, End::top);
}

bool StackInsertAtTop(CallRecord &call, Value list, Value value) {
    if (!isList(list)) return false;
    const uint32_t before = listOf(call, list).count;
    if (addSpread(call, list, value, End::bottom)) return true;
    ListDatum &datum = listOf(call, list);
    // Each part added at the bottom took one from `first` and gave one to `count`. If 2 parts went
    // in before the failure, first 6 and count 5 go back to 8 and 3. This holds even if makeRoom()
    // has moved the slots meanwhile.
    datum.first += datum.count - before;
    datum.count = before;
    return false;
}

// ---- The items of its text ----

namespace {

bool isOneItem(std::string_view text) {
    bool isQuoted = false;
    for (const char character : text) {
        if (character == ',' && !isQuoted) return false;
        if (character == '"') isQuoted = !isQuoted;
    }
    // An open quote would swallow the comma before the next element, so such text is not one item.
    return !isQuoted;
}
// Without looking at its text. The names of books stand in quotes.
bool isAlwaysOneItem(Value value) {
    const TypeCode type = value.type();
    return type == valueType::integer || type == valueType::longInteger || value.isObject();
}

// What is known already isn't looked at again.
bool isEachOneItem(CallRecord &call, Value list) {
    const uint32_t count = listOf(call, list).count;
    for (uint32_t slot = listOf(call, list).plain; slot < count; ++slot) {
        const Value element = elementsOf(call, listOf(call, list))[slot];
        std::string text;
        if (!isAlwaysOneItem(element) && (!appendText(call, text, element) || !isOneItem(text))) return false;
        // Noted slot by slot, so a later call resumes where this one stopped. With 5 elements and
        // `plain` at 3, only slots 3 and 4 are looked at.
        listOf(call, list).plain = slot + 1;
    }
    return true;
}

// Goes through the text of a list up to the end of one of its items. Answers how many there are up to there.
size_t readItems(CallRecord &call, Value list, size_t wanted, std::string &item) {
    size_t index = 0;
    bool isQuoted = false, isEmpty = true;
    // Quotes stay open from one element to the next: "a and b" join to "a,b", which is one item.
    const auto read = [&](std::string_view text) {
        isEmpty &= text.empty();
        for (const char character : text) {
            if (character == '"') isQuoted = !isQuoted;
            if (character == ',' && !isQuoted)
                ++index;
            else if (index == wanted)
                item += character;
        }
    };
    std::string text;
    for (uint32_t i = 0, count = STACKGETSIZE(call, list); i < count && index <= wanted; ++i) {
        // The comma counts as text, so two empty elements make two items, while a single empty one
        // makes none.
        if (i) read(",");
        text.clear();
        if (!appendText(call, text, STACKELEMENT(call, list, i))) return 0;
        read(text);
    }
    return isEmpty ? 0 : index + 1;
}

} // namespace

size_t itemCount(CallRecord &call, Value list) {
    const uint32_t count = STACKGETSIZE(call, list);
    std::string item;
    // A single element is always read, because its text may be empty and then counts as no item.
    // The elements a,b and 3 have two commas in their text and so make 3 items.
    return count > 1 && isEachOneItem(call, list) ? count : readItems(call, list, SIZE_MAX, item);
}

Value itemOfList(CallRecord &call, Value list, size_t index) {
    std::string item;
    if (index < STACKGETSIZE(call, list) && isEachOneItem(call, list)) {
        const Value element = STACKELEMENT(call, list, static_cast<uint32_t>(index));
        if (!appendText(call, item, element)) return noValue;
    } else {
        // Past the last item nothing is collected, and TextToValue() gets empty text.
        readItems(call, list, index, item);
    }
    return TextToValue(call, item);
}

// ---- For the general calls ----

Value listFromText(CallRecord &call, Value text) {
    // STACKPUSH() spreads the text: 3,4 gives two elements with 3 on top.
    const Value list = VALUENEWSTACK(call);
    return list && STACKPUSH(call, list, text) ? list : noValue;
}

bool appendList(CallRecord &call, std::string &text, Value list) {
    for (uint32_t i = 0, count = STACKGETSIZE(call, list); i < count; ++i) {
        if (i) text += ',';
        if (!appendText(call, text, STACKELEMENT(call, list, i))) return false;
    }
    return true;
}

Value copyList(CallRecord &call, Value list) {
    const uint32_t count = STACKGETSIZE(call, list);
    const Value copy = VALUENEWSTACK(call, count);
    if (!copy) return noValue;
    for (uint32_t i = 0; i < count; ++i) {
        const Value element = copyOf(call, call.frame, elementsOf(call, listOf(call, list))[i]);
        if (!element) return noValue;
        elementsOf(call, listOf(call, copy))[i] = element;
    }
    // The copy has the same texts in the same slots, so what is known of the one holds for the
    // other.
    listOf(call, copy).plain = listOf(call, list).plain;
    return {list.type(), copy.payload()};
}

void freeList(CallRecord &call, Value list) {
    const ListDatum datum = listOf(call, list);
    // Elements first, then the slots, then the datum: the words in the slots are needed to find
    // the elements.
    for (uint32_t i = 0; i < datum.count; ++i) VALUEFREE(call, elementsOf(call, datum)[i]);
    if (datum.slots) QVHEAPFREE(*call.heap, call.heap->base + datum.slots);
    QVHEAPFREE(*call.heap, HEAPVALUETOPOINTER(*call.heap, list));
}

} // namespace engine
