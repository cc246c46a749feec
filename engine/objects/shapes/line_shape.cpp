// What lines, arcs and curves have in common: their ends.
#include "engine/objects/drawing_style.h"
#include "engine/objects/object_points.h"
#include "engine/objects/page_object.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"

#include <array>

namespace engine {
namespace {

// Lets setEnds stop before it touches the points when nothing would change.
bool isSame(LineEnd a, LineEnd b) {
    return a.style == b.style && a.size == b.size;
}

// A Pie descends from this class, too, and has none.
bool setEnds(ObjectRequest object, LineEnd start, LineEnd finish) {
    // The one place where ends are written; the setters and initialise come through here. False
    // stands for no change.
    LineEnds *const ends = lineEndsOf(*object);
    if (!ends) return object.fail(status::unknownProperty);
    if (isSame(ends->start, start) && isSame(ends->finish, finish)) return false;
    settlePoints(*object); // the ends must not push them aside
    ends->start = start;
    ends->finish = finish;
    // One end with a style is enough. The vertices are refitted after this, when the new ends are
    // in the record.
    ends->present = start.style != lineEnd::none || finish.style != lineEnd::none;
    RefitVertices(*object);
    return true;
}

// A copy, with default ends for a Pie, so that the functions that read need no test for null.
LineEnds endsOf(ObjectRequest object) {
    const LineEnds *const ends = lineEndsOf(*object);
    return ends ? *ends : LineEnds{};
}

// Either pointer may be null if that end is not wanted. The result tells whether the object has
// line ends, as the values alone don't show it.
bool lineEnds(ObjectRequest object, LineEnd *start, LineEnd *finish) {
    if (start) *start = endsOf(object).start;
    if (finish) *finish = endsOf(object).finish;
    return lineEndsOf(*object);
}
// A null pointer keeps the end as it is. A Pie is refused in setEnds.
bool setLineEnds(ObjectRequest object, const LineEnd *start, const LineEnd *finish) {
    const LineEnds now = endsOf(object);
    return setEnds(object, start ? *start : now.start, finish ? *finish : now.finish);
}

// Lists with one element for each end. What can't be read as a number leaves its end as it is.
Value lineEndStyle(ObjectRequest object) {
    const LineEnds ends = endsOf(object);
    const auto style = [](LineEnd end) { return Value::keyword(keywordType::lineEndStyle, end.style); };
    return ValuesToList(object.call, std::array{style(ends.start), style(ends.finish)});
}
Value lineEndSize(ObjectRequest object) {
    const LineEnds ends = endsOf(object);
    return ValuesToList(object.call,
                        std::array{Value::integer(ends.start.size), Value::integer(ends.finish.size)});
}

// Shared by style and size, which differ in the byte they set and the type they are read as.
template<uint8_t LineEnd::*part, auto type>
bool setFromList(ObjectRequest object, Value list) {
    LineEnds ends = endsOf(object);
    const TryOnly trying(object.call);
    uint32_t index = 0;
    for (LineEnd *end : {&ends.start, &ends.finish}) {
        // The index moves on even if an element can't be read, so the second one still belongs to
        // the finish. Numbers above 255 are left out as well: cut to a byte, 300 would become 44.
        const auto number = VALUEASC<uint16_t>(object.call, type, STACKELEMENT(object.call, list, index++));
        if (number && *number <= UINT8_MAX) end->*part = static_cast<uint8_t>(*number);
    }
    return setEnds(object, ends.start, ends.finish);
}

// The ends that the tool has at the moment.
int64_t initialise(ObjectRequest object, const DrawingStyle *tool) {
    // A Pie is passed over here, since setEnds would report an error and spoil its creation.
    if (tool && lineEndsOf(*object)) setEnds(object, tool->lineEnds.start, tool->lineEnds.finish);
    return object.passOn();
}

constexpr MessageAnswer messages[] = {answer<objectMessage::initialise, initialise>};
constexpr PropertyAccess properties[] = {
    has<property::lineEnds, lineEnds, setLineEnds>,
    has<property::lineEndStyle, lineEndStyle, setFromList<&LineEnd::style, keywordType::lineEndStyle>>,
    has<property::lineEndSize, lineEndSize, setFromList<&LineEnd::size, constraintType::word>>,
};

} // namespace

// The parent of arcClass and curveClass, which have no line end properties in their own tables.
constinit const ClassProcedures lineShapeClass{&pageObjectClass, messages, properties};

} // namespace engine
