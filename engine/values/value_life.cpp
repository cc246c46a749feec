// How values are read, copied into frames and freed.
#include "engine/values/conversion.h"
#include "engine/values/datum.h"
#include "engine/values/keywords.h"
#include "engine/values/lists.h"
#include "engine/values/numbers.h"
#include "engine/values/objects.h"
#include "engine/values/operations.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"

namespace engine {

Native VALUEVALUE(CallRecord &call, Value value) {
    switch (value.type()) {
    case valueType::name:
        // The null value carries the type of a name, as 0x04000001 >> 26 is 1. Without this line
        // it would come out as the name number 1 instead of the empty text.
        if (value.isNull()) return std::string_view();
        return value.keywordNumber();
    case valueType::keyword: return value.keywordNumber();
    case valueType::integer: return value.integer();
    case valueType::longInteger: return datumOf<int32_t>(call, value);
    case valueType::color:
    case valueType::rgbColor: return value.payload();
    case valueType::handlerText:
    case valueType::stackText:
    case valueType::string: return textOf(call, value);
    case valueType::handlerReal:
    case valueType::stackReal:
    case valueType::double_: return realOf(call, value);
    case valueType::stackPoint: {
        Point point;
        const std::byte *bytes = call.heap->space->resolve(addressInPlace(*call.heap, value), sizeof point);
        if (bytes) std::memcpy(&point, bytes, sizeof point);
        return point;
    }
    case valueType::point: return datumOf<Point>(call, value);
    case valueType::rect: return datumOf<Rect>(call, value);
    case valueType::date: return datumOf<Date>(call, value);
    case valueType::time: return datumOf<Time>(call, value);
    case valueType::book:
    case valueType::layer:
    case valueType::graphic: return referenceOf(call, value);
    case valueType::propertyEnumeration:
        return static_cast<uint16_t>(PROPENUMTOINTEGER(call, value).integer());
    }
    // Types without a native form, lists and arrays among them, come back as the value itself.
    return value;
}

// Makes a copy even when the value already lies in `frame`; VALUECOPY is the one that spares it.
// Texts, reals and points read in place become heap values of the ordinary types, so the copy no
// longer depends on the code or stack they stood in. Values held wholly in their word need no
// copy.
Value copyOf(CallRecord &call, uint16_t frame, Value value) {
    const InFrame inFrame(call, frame);
    switch (value.type()) {
    case valueType::name:
    case valueType::integer:
    case valueType::color:
    case valueType::keyword:
    case valueType::rgbColor: return value;
    case valueType::handlerText:
    case valueType::stackText: return VALUENEWSTRING(call, textOf(call, value));
    case valueType::handlerReal:
    case valueType::stackReal: return VALUENEWDOUBLE(call, realOf(call, value));
    case valueType::stackPoint: return VALUENEWPOINT(call, std::get<Point>(VALUEVALUE(call, value)));
    case valueType::stack:
    case valueType::propertyEnumeration:
    case valueType::array: {
        // Whoever nests lists this deep would use up the stack of every function that walks through them.
        constexpr unsigned deepest = 1000;
        // The depth is counted in the heap because the nesting runs through copyList and
        // copyArray, which take no depth. A copy that would be number 1001 within the others fails
        // with noMemory.
        if (call.heap->copyDepth == deepest) {
            CDBSETPLERR(call, errorNumber::noMemory);
            return noValue;
        }
        // Must be matched by the decrement below on every way out. A return in between would lower
        // the limit for all later copies on this heap.
        ++call.heap->copyDepth;
        const Value copy = value.type() == valueType::array ? copyArray(call, value) : copyList(call, value);
        --call.heap->copyDepth;
        return copy;
    }
    case valueType::book:
    case valueType::layer:
    case valueType::graphic: return VALUEFROMCDBVALUE(call, referenceOf(call, value));
    case valueType::bookReference:
    case valueType::layerReference:
    case valueType::graphicReference: return VALUEFROMCDBVALUE(call, value);
    }
    if (!value.isHeapValue()) return noValue;
    // Any other datum is one block without references.
    const std::byte *datum = HEAPVALUETOPOINTER(*call.heap, value);
    // The whole block is copied as bytes. A new type whose datum names other blocks needs a case
    // of its own above, or both copies would share those blocks and free them twice.
    const size_t size = ScriptHeap::headerOf(datum).size;
    void *copy = newBlock(call, size, value.type());
    return copy ? HEAPPOINTERTOVALUE(*call.heap, std::memcpy(copy, datum, size)) : noValue;
}

// May answer the very value it was given, when that already lies in the frame. Whoever means to
// free the result apart from the original needs copyOf.
Value VALUECOPY(CallRecord &call, uint16_t frame, Value value) {
    // A property enumeration has type 33, beyond the 32 types that isHeapValue can test, so it is
    // named here.
    const bool inHeap = value.isHeapValue() || value.type() == valueType::propertyEnumeration;
    return inHeap && HEAPVALUETOFRAME(*call.heap, value) == frame ? value : copyOf(call, frame, value);
}

void VALUEFREE(CallRecord &call, Value value) {
    // The engine's own references are no heap values and go back to their keeper before the heap
    // is asked.
    if (value.isEngineReference()) return engineReferences().release(value);
    // Values held in their word, and whatever the heap does not accept, end here without effect.
    // Lists, arrays and references then need their own ways, since more than one block or a
    // counted slot may hang on them.
    if (!HeapCheckValue(*call.heap, value)) return;
    if (isList(value))
        freeList(call, value);
    else if (value.type() == valueType::array)
        freeArray(call, value);
    else if (value.isObject())
        freeReference(*call.heap, value);
    else
        QVHEAPFREE(*call.heap, HEAPVALUETOPOINTER(*call.heap, value));
}

// Checks what a word names, not only its type. Engine references are refused, heap values must
// pass the heap's check, and a keyword must be one that VALUENEWKEYWORD would make.
bool VALUEVALIDATE(CallRecord &call, Value value) {
    const TypeCode type = value.type();
    if (value.isEngineReference() || type > valueType::propertyEnumeration) return false;
    if (value.isHeapValue() || type == valueType::propertyEnumeration)
        return HeapCheckValue(*call.heap, value);
    return type != valueType::keyword || VALUENEWKEYWORD(call, value.keywordType(), value.keywordNumber());
}

void *VALUENEW(CallRecord &call, size_t size) {
    return newBlock(call, size, valueType::any);
}
void VALUEDISPOSE(CallRecord &call, void *block) {
    QVHEAPFREE(*call.heap, block);
}

// Ends the newest frame and hands `result` to the frame below, so there must be one below.
// Whichever way is taken, the datum is read or copied before the frame goes.
Value releaseFrameKeeping(CallRecord &call, Value result) {
    ScriptHeap &heap = *call.heap;
    // Call it once on each path, and only when `result` is no longer read: its datum may lie in
    // the frame that goes. The call's frame number has to follow the heap's.
    const auto leave = [&] {
        HEAPRELEASEFRAME(heap);
        call.frame = heap.newest;
    };
    // True when the datum already lies in the frame below; then nothing needs to move.
    const bool stays = result.isHeapValue() && HEAPVALUETOFRAME(heap, result) == heap.newest - 1;
    // Short texts and numbers are made anew where the frame began: they cost the frame below no memory of its
    // own.
    char characters[256];
    // Up to 256 characters wait in a local buffer while the frame goes. Longer texts take the
    // general way at the end.
    if (!stays && result.isText() && VALUESTRINGLENGTH(call, result) <= sizeof characters) {
        const std::string_view text = textOf(call, result);
        const std::string_view copy(characters, text.copy(characters, sizeof characters));
        leave();
        return VALUENEWSTRING(call, copy);
    }
    // Plain integers are left out, as their number lies in the word. Long integers pass through a
    // double unharmed, since it holds all 32-bit integers exactly.
    if (!stays && result.isNumber() && result.type() != valueType::integer) {
        const double real = realOf(call, result);
        leave();
        return result.type() == valueType::longInteger ? VALUENEWLONG(call, static_cast<int32_t>(real))
                                                       : VALUENEWDOUBLE(call, real);
    }
    // The copy is made in the lower frame while the newest still stands, because the original may
    // lie there. When memory runs out, the frame is left all the same and the answer is noValue.
    result = VALUECOPY(call, static_cast<uint16_t>(heap.newest - 1), result);
    leave();
    return result;
}

} // namespace engine
