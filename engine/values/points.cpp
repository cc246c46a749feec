/*
 * Makes points, rectangles and icons in the heap, and reads points and rectangles from texts and
 * lists. Both readers are templates over the number of coordinates, two or four, and yield an
 * array that point or rect turns into the named fields. A reading either delivers every coordinate
 * or nothing.
 */
#include "engine/values/points.h"

#include "engine/values/conversion.h"
#include "engine/values/datum.h"
#include "engine/values/lists.h"
#include "engine/values/numbers.h"
#include "engine/values/operations.h"
#include "engine/values/strings.h"

#include <array>

namespace engine {
namespace {

template<size_t count>
using Coordinates = std::array<int16_t, count>;

// Numbers between commas; one comma may follow the last. Fractions are rounded, -32,768 is refused.
template<size_t count>
std::optional<Coordinates<count>> readCoordinates(CallRecord &call, Value text, uint16_t error) {
    Coordinates<count> coordinates;
    std::string_view rest = textOf(call, text);
    size_t done = 0;
    {
        // The attempt ends with this block, before the error for the whole text is recorded below.
        const TryOnly attempt(call);
        for (; done < count; ++done) {
            const size_t comma = rest.find(',');
            // Fields may be broken over lines.
            std::string_view field = rest.substr(0, comma);
            while (!field.empty() && std::string_view(" \t\r\n\v\f").find(field[0]) != std::string_view::npos)
                field.remove_prefix(1);
            const std::optional<double> real = LPSTRTODOUBLE(call, field);
            const std::optional<int32_t> number = real ? VALUEROUND(call, *real) : std::nullopt;
            // Leaving early keeps done below count, which is how a bad field, a refused fraction
            // or a number out of range is noticed after the loop.
            if (!number || *number < -32767 || *number > 32767) break;
            coordinates[done] = static_cast<int16_t>(*number);
            // Without a comma the rest becomes empty, so a missing coordinate is then read from an
            // empty field and refused. For a point, "10,20," leaves nothing and passes, while
            // "10,20,30" leaves "30" and fails.
            rest.remove_prefix(comma == rest.npos ? rest.size() : comma + 1);
        }
    }
    if (done == count && rest.empty()) return coordinates;
    CDBSETPLERR(call, error, text);
    return std::nullopt;
}

template<size_t count>
std::optional<Coordinates<count>> listCoordinates(CallRecord &call, Value list, uint16_t error) {
    // Values that are no lists have size 0 and are refused here too.
    if (STACKGETSIZE(call, list) != count) {
        CDBSETPLERR(call, error, list);
        return std::nullopt;
    }
    Coordinates<count> coordinates;
    for (uint32_t i = 0; i < count; ++i) {
        const auto number = VALUEASC<int16_t>(call, constraintType::int_, STACKELEMENT(call, list, i));
        // Unlike a wrong size, an element that does not convert gets no point or rectangle error
        // here.
        if (!number) return std::nullopt;
        coordinates[i] = *number;
    }
    return coordinates;
}

std::optional<Point> point(const std::optional<Coordinates<2>> &c) {
    return c ? std::optional(Point{(*c)[0], (*c)[1]}) : std::nullopt;
}
std::optional<Rect> rect(const std::optional<Coordinates<4>> &c) {
    // The order is left, top, right, bottom. It is taken as given: left may be greater than right.
    return c ? std::optional(Rect{(*c)[0], (*c)[1], (*c)[2], (*c)[3]}) : std::nullopt;
}

} // namespace

std::optional<Point> pointFromText(CallRecord &call, Value text) {
    return point(readCoordinates<2>(call, text, errorNumber::noPoint));
}
std::optional<Rect> rectFromText(CallRecord &call, Value text) {
    return rect(readCoordinates<4>(call, text, errorNumber::noRect));
}
std::optional<Point> pointFromList(CallRecord &call, Value list) {
    return point(listCoordinates<2>(call, list, errorNumber::noPoint));
}
std::optional<Rect> rectFromList(CallRecord &call, Value list) {
    return rect(listCoordinates<4>(call, list, errorNumber::noRect));
}

Value VALUENEWPOINT(CallRecord &call, Point point) {
    void *block = newBlock(call, sizeof point, valueType::point);
    return block ? HEAPPOINTERTOVALUE(*call.heap, new (block) Point(point)) : noValue;
}
Value VALUENEWRECT(CallRecord &call, Rect rect) {
    void *block = newBlock(call, sizeof rect, valueType::rect);
    return block ? HEAPPOINTERTOVALUE(*call.heap, new (block) Rect(rect)) : noValue;
}

Value VALUENEWICON(CallRecord &call, std::span<const std::byte> image) {
    // The bytes lie like the characters of a text.
    if (image.size() > longestText) {
        CDBSETPLERR(call, errorNumber::noMemory);
        return noValue;
    }
    void *block = newBlock(call, TextDatum::size(image.size()), valueType::icon);
    if (!block) return noValue;
    auto *datum = new (block) TextDatum{static_cast<uint16_t>(image.size()), {}};
    // An empty span may have a null pointer, which memcpy does not allow even for a length of 0.
    if (!image.empty()) std::memcpy(datum->characters, image.data(), image.size());
    // Ends the bytes with a zero, as in a text; the block must have room for this one byte beyond
    // the image.
    datum->characters[image.size()] = 0;
    return HEAPPOINTERTOVALUE(*call.heap, block);
}

} // namespace engine
