/*
 * Decides which cursor is seen over pages and lets scripts read and set it as syscursor. A
 * script's choice, a number or a cursor resource of the book, goes through choose, which keeps the
 * number, the handle and the resource in Program in step. showCursor reads that state and picks by
 * precedence, with the mouse of the viewer deciding when nothing else does. WaitCursor lays the
 * hourglass over all of it for a while.
 */
#include "app/shell/input/cursors.h"
#include "app/runtime/error_numbers.h"

#include "app/runtime/library/system_property_names.h"
#include "app/shell/input/drawn_cursors.h"
#include "app/shell/program.h"
#include "engine/resources/resource_values.h"
#include "engine/resources/resources.h"
#include "engine/values/conversion.h"
#include "platform/images.h"
#include "platform/input.h"
#include "platform/windows.h"

namespace app {
namespace {

// The numbers run without a gap: 2 to 12 for the 11 entries of ofSystem, 13 to 44 for the 32 of
// ofProgram. An entry added to ofSystem would need firstOfProgram moved along.
constexpr uint16_t usualCursor = 1, firstOfSystem = 2, firstOfProgram = 13, overHotwords = 44;
// The first number that setCursorNumber refuses. A longer ofProgram would make it a valid one.
constexpr uint16_t ofBook = 45; // no number of a cursor: one that a book has
constexpr uint16_t unknownCursor = 8202, notLoaded = 4024;

constexpr int ofSystem[] = {platform::IDC_ARROW,  platform::IDC_IBEAM,    platform::IDC_WAIT,
                            platform::IDC_CROSS,  platform::IDC_UPARROW,  platform::IDC_SIZE,
                            platform::IDC_ICON,   platform::IDC_SIZENWSE, platform::IDC_SIZENESW,
                            platform::IDC_SIZEWE, platform::IDC_SIZENS};
constexpr int ofProgram[] = {106, 108, 103, 104, 105, 109, 107, 101, 115, 116, 117, 118, 119, 120, 114, 113,
                             122, 124, 126, 128, 121, 123, 125, 127, 110, 111, 129, 130, 131, 132, 133, 136};

// The old cursor is destroyed after the new one is on show, and just when it came from a book: the
// exchange stores the new source and tests the old. Other cursors aren't destroyed here.
void choose(Program &program, uint16_t number, platform::Cursor cursor, engine::ResourceReference source) {
    const platform::Cursor before = std::exchange(program.chosenCursor, cursor);
    program.cursorNumber = number;
    showCursor(program, program.viewers.current());
    if (std::exchange(program.cursorOfBook, source)) platform::destroyImage(before); // it is shown no longer
    platform::nudgeCursor(); // the mouse may be over a dialog, which has its own
}

} // namespace

bool setCursorNumber(Program &program, uint16_t number) {
    if (number >= firstOfProgram + std::size(ofProgram)) return refuse(program, unknownCursor);
    platform::Cursor cursor;
    // Number 13 gives ofProgram[0], which is 106, and number 4 gives ofSystem[2], the hourglass.
    if (number >= firstOfProgram)
        cursor = drawnCursor(ofProgram[number - firstOfProgram]);
    else if (number >= firstOfSystem)
        cursor = platform::LoadCursor({}, ofSystem[number - firstOfSystem]);
    // Numbers 0 and 1 have no cursor to load, so an empty one is a failure from 2 on. Refusing
    // before choose leaves the old cursor in place.
    if (!cursor && number > usualCursor) return refuse(program, notLoaded, int32_t{number});
    choose(program, number, cursor, {});
    return true;
}

void showCursor(const Program &program, const Viewer &viewer) {
    if (program.temporaryCursor)
        SetCursor(program.temporaryCursor);
    else if (program.dragging.isShown())
        SetCursor(program.dragging.cursor());
    else if (program.cursorNumber != usualCursor)
        SetCursor(program.chosenCursor);
    else if (viewer.mouse.isOverHotword())
        SetCursor(drawnCursor(ofProgram[overHotwords - firstOfProgram]));
    else
        SetCursor(
            platform::LoadCursor({}, viewer.mouse.isOverText() ? platform::IDC_IBEAM : platform::IDC_ARROW));
}

// What was there before is kept, so these can be nested: the inner one puts back the hourglass of
// the outer. They have to end in reverse order.
WaitCursor::WaitCursor(Program &program) : program_(program), before_(program.temporaryCursor) {
    program.temporaryCursor = platform::LoadCursor({}, platform::IDC_WAIT);
    SetCursor(program.temporaryCursor);
}

WaitCursor::~WaitCursor() {
    program_.temporaryCursor = before_;
    platform::nudgeCursor();
}

// ---- As scripts choose it ----

namespace {

using engine::Value;

Value getCursor(Runtime &runtime) {
    const engine::ResourceReference source = programOf(runtime).cursorOfBook;
    // While a book's cursor is chosen, scripts get the resource, so the number ofBook doesn't
    // reach them.
    if (source) return resourceValue(runtime.call, source);
    return Value::keyword(engine::keywordType::cursorType, programOf(runtime).cursorNumber);
}
void setCursor(Runtime &runtime, Value value) {
    Program &program = programOf(runtime);
    engine::CallRecord &call = runtime.call;
    const Value chosen = VALUEAS(call, engine::constraintType::cursor, value);
    if (!chosen) return;
    const engine::ResourceReference source = resourceBehind(call, chosen);
    if (!source) {
        const Value number = VALUEAS(call, engine::keywordType::cursorType, chosen);
        if (number) setCursorNumber(program, number.keywordNumber());
        return;
    }
    if (source.type != engine::resourceType::cursor)
        return CDBSETPLERR(call, errorNumber::notAResourceType, value);
    const int64_t made = RESMGREXTRACTGDI(call, source);
    if (!made) return CDBSETPLERR(call, notLoaded, value);
    // The extracted cursor is handed over with its source, which marks it to be destroyed at the
    // next choice.
    choose(program, ofBook, platform::Cursor(static_cast<uint16_t>(made)), source);
}

constexpr SystemProperty properties[] = {{systemProperties::property("syscursor"), getCursor, setCursor}};

} // namespace

extern constinit const Feature cursorFeature{{}, {}, properties};

} // namespace app
