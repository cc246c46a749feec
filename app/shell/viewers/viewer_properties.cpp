/*
 * Lets scripts read and set the properties of a viewer window. One table joins each property
 * number to a function that reads it and, where it can be set, one that sets it; windowProperty
 * and setWindowProperty look the number up and find the open viewer before they call either. No
 * value at all from these two means that the property isn't handled here, while false from a
 * setter means that a script error is recorded. What a closed viewer answers is settled in these
 * two, so the functions in the table can count on an open window.
 */
#include "app/shell/viewers/viewer_properties.h"

#include "app/runtime/engine_calls.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/objects/selecting.h"
#include "app/shell/books/pages.h"
#include "app/shell/input/focus.h"
#include "app/shell/viewers/layout.h"
#include "app/shell/viewers/painting.h"
#include "app/shell/viewers/placement.h"
#include "app/shell/viewers/tiling.h"
#include "app/shell/viewers/viewer_windows.h"
#include "engine/status.h"
#include "engine/text/caret.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "engine/values/objects.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"
#include "platform/input.h"
#include "platform/windows.h"
#include "utilities/units.h"

namespace app {

using engine::Value;
using platform::Point;
using platform::Rect;
namespace property = engine::property;

namespace {

constexpr uint16_t outsideSizes = 8190;

// ---- Reading ----

int16_t half(int number) {
    // Script points hold 16 bits. Too large a number stops at the limit: 40000 becomes 32767
    // instead of wrapping round to -25536.
    return static_cast<int16_t>(std::clamp<int>(number, INT16_MIN, INT16_MAX));
}
Value pointValue(Program &program, Point point) {
    return VALUENEWPOINT(program.runtime.call, {half(point.x), half(point.y)});
}
// For sizes and scroll offsets: unlike Viewer::toPage, it takes no account of the viewer's origin
// and magnification.
Point toPage(Point pixels) {
    return {utilities::CXTTOPXT(pixels.x), utilities::CYTTOPYT(pixels.y)};
}
Point toPixels(Point page) {
    return {utilities::PXTTOCXT(page.x), utilities::PYTTOCYT(page.y)};
}

Value stateOf(Program &, Viewer &viewer) {
    // A state that is still postponed counts already, so a script reads back what it has just set.
    const WindowState state = viewer.placement.postponed.state.value_or(viewer.placement.state);
    return Value::keyword(engine::keywordType::state, static_cast<uint16_t>(state));
}
Value typeOf(Program &, Viewer &viewer) {
    // The truth value serves as the keyword number: 1 for a child window, 0 for any other.
    return Value::keyword(engine::keywordType::type, viewer.isChild());
}
Value boundsOf(Program &program, Viewer &viewer) {
    const Rect place = placeOf(viewer);
    return VALUENEWRECT(program.runtime.call,
                        {half(place.left), half(place.top), half(place.right), half(place.bottom)});
}
Value positionOf(Program &program, Viewer &viewer) {
    return pointValue(program, placeOf(viewer).topLeft());
}
Value sizeOf(Program &program, Viewer &viewer) {
    const Rect place = placeOf(viewer);
    return pointValue(program, {place.width(), place.height()});
}
Value clientSizeOf(Program &program, Viewer &viewer) {
    // The client size is given in page units, while bounds, position and size pass on the numbers
    // of placeOf unchanged.
    const platform::Size client = clientSizeOf(viewer);
    return pointValue(program, toPage({client.width, client.height}));
}
Value mousePositionOf(Program &program, Viewer &viewer) {
    return pointValue(program, mouseOnPage(viewer));
}
platform::Window parentHandleOf(const Viewer &viewer) {
    // As with the state, a parent that is still postponed goes before the one the window has now.
    return viewer.placement.postponed.parent.value_or(GetParent(viewer.frame));
}
Value parentOf(Program &program, Viewer &viewer) {
    // A parent window that belongs to no viewer gives null here, though its handle can still be
    // read as a number.
    const Viewer *const parent = program.viewers.of(parentHandleOf(viewer));
    return parent ? VALUEFROMCDBVALUE(program.runtime.call, parent->object) : engine::nullValue;
}

Value focusOf(Program &program, Viewer &viewer) {
    return viewer.focus ? VALUEFROMCDBVALUE(program.runtime.call, viewer.focus) : engine::nullValue;
}
// The engine takes the range in this form both for reading the selected text and for replacing it.
engine::MessageValue rangeOf(const TextSelection &selection) {
    return platform::pack(selection.start, selection.length);
}
Value selectedTextOf(Program &program, Viewer &viewer) {
    const TextSelection selection = selectedText(viewer);
    // A mere insertion point has no selected text and gives null. selectedTextStateOf asks only
    // for the object, so it still answers there.
    if (!selection.object || selection.length == 0) return engine::nullValue;
    engine::CallRecord own;
    std::string text;
    CDBGETFOCUSPROP(own, viewer.instance, property::textRange, &text, rangeOf(selection));
    return TextToValue(program.runtime.call, text);
}

// First and last character, the lines in which they stand, and whether a hotword is among them.
Value selectedTextStateOf(Program &program, Viewer &viewer) {
    const TextSelection selection = selectedText(viewer);
    if (!selection.object) return engine::nullValue;
    engine::CallRecord &call = program.runtime.call;
    engine::SelectionInfo info;
    CDBGETFOCUSPROP(call, viewer.instance, property::selectionInfo, &info);
    const Value state = engine::VALUENEWSTACK(call);
    // The engine counts characters from 0 and gives the end as the place after the last one;
    // scripts count from 1. The first three characters are 0 and 3 for the engine, and 1 and 3 in
    // the list. The lines go in as they come.
    for (const int number : {info.from + 1, int{info.to}, int{info.firstLine}, int{info.lastLine}})
        appendBelow(call, state, Value::integer(number));
    appendBelow(call, state, Value::boolean(info.touchesHotword));
    return state;
}
Value selectedHotwordsOf(Program &program, Viewer &viewer) {
    engine::CallRecord &call = program.runtime.call;
    std::vector<engine::ObjectId> hotwords;
    // Without selected text in an object the engine isn't asked, and the script gets an empty
    // list, not null.
    if (selectedText(viewer).object)
        CDBGETFOCUSPROP(call, viewer.instance, property::selectionHotwords, nullptr, &hotwords);
    const Value list = engine::VALUENEWSTACK(call);
    for (const engine::ObjectId &hotword : hotwords) {
        const engine::Reference found(CDBCREATEGRAPHICREF(call, viewer.focus, hotword.classId, hotword.id));
        // A hotword for which no reference can be made is left out of the list.
        if (found) appendBelow(call, list, VALUEFROMCDBVALUE(call, found));
    }
    return list;
}
Value selectionOf(Program &program, Viewer &viewer) {
    // getSelection is told of no viewer and works on the current one, so this viewer has to be
    // current for the call. The one from before comes back on return.
    const CurrentViewer current(program.viewers, viewer);
    return getSelection(program.runtime);
}

// ---- Setting. False: the script error is recorded. ----

std::optional<Point> pointFrom(Program &program, Value value) {
    const auto point = engine::VALUEASC<engine::Point>(program.runtime.call, engine::valueType::point, value);
    return point ? std::optional(Point{point->x, point->y}) : std::nullopt;
}
std::optional<bool> truthFrom(Program &program, Value value) {
    const Value truth = VALUEAS(program.runtime.call, engine::keywordType::bool_, value);
    return truth ? std::optional(truth == Value::boolean(true)) : std::nullopt;
}

bool setPosition(Program &program, Viewer &viewer, Value value) {
    const auto place = pointFrom(program, value);
    if (place) moveTo(viewer, *place);
    return place.has_value();
}
bool requireSize(Program &program, Point size) {
    // One check serves both measures, since only the smaller can be the offending one: a size of
    // 300,-20 is refused with -20. Zero is allowed.
    const int least = std::min(size.x, size.y);
    return least >= 0 || refuse(program, outsideSizes, int32_t{least});
}
bool setSize(Program &program, Viewer &viewer, Value value) {
    const auto size = pointFrom(program, value);
    if (!size || !requireSize(program, *size)) return false;
    resize(viewer, {size->x, size->y});
    return true;
}
bool setBounds(Program &program, Viewer &viewer, Value value) {
    const auto given = engine::VALUEASC<engine::Rect>(program.runtime.call, engine::valueType::rect, value);
    if (!given) return false;
    Rect place{given->left, given->top, given->right, given->bottom};
    // The corners may come in any order. No size check follows, so this step is what keeps width
    // and height from being negative.
    utilities::ORIENTRECT(place);
    moveTo(viewer, place.topLeft());
    resize(viewer, place.size());
    return true;
}
bool setClientSize(Program &program, Viewer &viewer, Value value) {
    const auto size = pointFrom(program, value);
    if (!size || !requireSize(program, *size)) return false;
    // The reverse of clientSizeOf: the script gives page units, and fitClient gets pixels.
    const Point client = toPixels(*size);
    fitClient(viewer, {client.x, client.y});
    return true;
}
bool setVisible(Program &program, Viewer &viewer, Value value) {
    const auto shows = truthFrom(program, value);
    // If the value is no truth value, the window is left alone; otherwise the result is that of
    // show.
    return shows && show(program, viewer, *shows ? Showing::active : Showing::hidden);
}
bool setEnabled(Program &program, Viewer &viewer, Value value) {
    const auto enabled = truthFrom(program, value);
    if (!enabled) return false;
    EnableWindow(viewer.frame, *enabled);
    // A disabled window takes no input from keyboard or mouse. If it was the active one, the main
    // viewer becomes active in its place, so that the keyboard still reaches the program.
    if (!*enabled && platform::GetActiveWindow() == viewer.frame)
        SetActiveWindow(program.viewers.main().frame);
    return true;
}
bool setState(Program &program, Viewer &viewer, Value value) {
    const Value state = VALUEAS(program.runtime.call, engine::keywordType::state, value);
    if (!state) return false;
    // The app prefix picks the function that takes a WindowState, not this one of the same name.
    app::setState(program, viewer, static_cast<WindowState>(state.keywordNumber()));
    return true;
}
std::optional<uint16_t> numberFrom(Program &program, Value value) {
    // Only numbers that fit into 16 bits without a sign, 0 to 65535, get through.
    return engine::VALUEASC<uint16_t>(program.runtime.call, engine::constraintType::word, value);
}
bool setParentHandle(Program &program, Viewer &viewer, Value value) {
    const auto parent = numberFrom(program, value);
    return parent && setParent(program, viewer, platform::Window(*parent));
}
bool setParentWindow(Program &program, Viewer &viewer, Value value) {
    constexpr uint16_t notAParent = 8284;
    // Null takes the parent away; it must be caught first, since no viewer stands behind it and it
    // would be refused below.
    if (value.isNull()) return setParent(program, viewer, {});
    const Viewer *const parent = program.viewers.of(viewerBehind(program.runtime, value));
    // A child window lies within the client window of its parent, while any other is tied to the
    // frame. Viewers::of knows a viewer by both, so parentOf finds the same parent in either case.
    if (parent) return setParent(program, viewer, viewer.isChild() ? parent->client : parent->frame);
    return refuse(program, notAParent, value);
}
bool setTileOrderOf(Program &program, Viewer &viewer, Value value) {
    const auto order = numberFrom(program, value);
    if (order) setTileOrder(program, viewer, *order);
    return order.has_value();
}
bool setOnBackground(Program &program, Viewer &viewer, Value value) {
    const auto on = truthFrom(program, value);
    return on && showLevel(program, viewer, *on);
}
// For a property that scripts may set without an error but that changes nothing: the rulers read
// as false whatever was set.
bool ignore(Program &, Viewer &, Value) {
    return true;
}
bool setCurrentPage(Program &program, Viewer &viewer, Value value) {
    // Turning the page may run handlers, and `this page` has to mean the page of this viewer for
    // them.
    const CurrentViewer current(program.viewers, viewer);
    return goToPlace(program, viewer, value);
}
bool setLock(Program &program, Viewer &viewer, Value value) {
    const auto locks = truthFrom(program, value);
    if (locks) lockScreen(program, viewer, *locks);
    return locks.has_value();
}
bool setMousePosition(Program &program, Viewer &viewer, Value value) {
    const auto place = pointFrom(program, value);
    if (!place) return false;
    // The place goes from page units to pixels of the client window, and from there to the screen,
    // which is where the cursor is positioned.
    platform::SetCursorPos(ClientToScreen(viewer.client, viewer.toClient(*place)));
    return true;
}
bool setScroll(Program &program, Viewer &viewer, Value value) {
    const auto origin = pointFrom(program, value);
    if (!origin) return false;
    // The layout keeps its origin in pixels, so the offset is converted first. When scrollTo turns
    // it down, the script hears that the number is out of range.
    return scrollTo(program, viewer, toPixels(*origin)) || refuse(program, engine::status::numberOutOfRange);
}

bool setFocusOf(Program &program, Viewer &viewer, Value value) {
    constexpr uint16_t notAnObject = 8255;
    engine::CallRecord &call = program.runtime.call;
    if (value.isNull()) return moveFocus(program, viewer, engine::focusKind::none);
    // The conversion below replaces the value, but the error for a vanished object should show
    // what the script gave.
    const Value given = value;
    // An object is taken as it is. Anything else is tried as a graphic without the failure
    // counting yet, so that the script gets the error for a value that is no object, not that of
    // the conversion.
    if (!value.isObject()) {
        const engine::TryOnly attempt(call);
        value = VALUEAS(call, engine::valueType::graphic, value);
    }
    if (!value) return refuse(program, notAnObject);
    // Here the value is known to be an object, so a refusal is reported as an object that is no
    // longer valid.
    if (!giveFocus(program, viewer, engine::Reference(engine::CDBREFVALUE(referenceOf(call, value)))))
        return refuse(program, errorNumber::noLongerValid, given);
    if (selectedText(viewer).object) program.runtime.hasSelectedObjects = false; // commands mean the text now
    return true;
}
bool setSelectedText(Program &program, Viewer &viewer, Value value) {
    const TextSelection selection = selectedText(viewer);
    // Text can only be replaced, not inserted: a selection of length 0 is refused like none at
    // all.
    if (!selection.object || selection.length == 0) return refuse(program, errorNumber::nothingSelected);
    const std::string_view text = value.isNull() ? "" : textOf(program.runtime.call, value);
    engine::CallRecord own;
    // The range is fixed before the first attempt, so a repeated call is aimed at the same
    // characters. Null from the script means empty text, which deletes them.
    callWithRetry(program.runtime, own, CallKind::setProperty, [&] {
        return CDBSETFOCUSPROP(own, viewer.instance, property::textRange, rangeOf(selection), &text);
    });
    // The call had a record of its own, so a failure reaches the script only by being passed on
    // here.
    return !own.status || refuse(program, own.status);
}

bool setSelectionOf(Program &program, Viewer &viewer, Value objects) {
    const CurrentViewer current(program.viewers, viewer);
    setSelection(program.runtime, objects);
    // setSelection returns nothing, so its success is read from the error in the script's call
    // record.
    return !program.runtime.call.error;
}

// ---- All of them ----

struct WindowProperty {
    uint16_t number;
    // Plain function pointers, so the table is fixed at compile time; the lambdas in it can stand
    // here because they capture nothing.
    Value (*get)(Program &, Viewer &);
    bool (*set)(Program &, Viewer &, Value); // null: it can't be set
};
// The order of the entries doesn't matter, since find compares the numbers one after another. If a
// number stood here twice, only the first entry would be used.
constexpr WindowProperty properties[] = {
    {property::bounds, boundsOf, setBounds},
    {property::position, positionOf, setPosition},
    {property::size, sizeOf, setSize},
    {property::clientsize, clientSizeOf, setClientSize},
    {property::caption,
     [](Program &program, Viewer &viewer) {
         return TextToValue(program.runtime.call, GetWindowText(viewer.frame));
     },
     nullptr},
    {property::visible,
     [](Program &, Viewer &viewer) { return Value::boolean(IsWindowVisible(viewer.frame)); }, setVisible},
    {property::enabled,
     [](Program &, Viewer &viewer) { return Value::boolean(IsWindowEnabled(viewer.frame)); }, setEnabled},
    {property::state, stateOf, setState},
    {property::type, typeOf, nullptr},
    {property::currentpage,
     [](Program &program, Viewer &viewer) { return VALUEFROMCDBVALUE(program.runtime.call, viewer.page); },
     setCurrentPage},
    {property::isopen, [](Program &, Viewer &) { return Value::boolean(true); }, nullptr},
    {property::windowhandle, [](Program &, Viewer &viewer) { return Value::integer(viewer.frame.number()); },
     nullptr},
    {property::clienthandle, [](Program &, Viewer &viewer) { return Value::integer(viewer.client.number()); },
     nullptr},
    {property::parentWindow, parentOf, setParentWindow},
    {property::parenthandle,
     [](Program &, Viewer &viewer) { return Value::integer(parentHandleOf(viewer).number()); },
     setParentHandle},
    {property::tileOrder,
     [](Program &program, Viewer &viewer) { return Value::integer(tileOrder(program, viewer)); },
     setTileOrderOf},
    {property::magnification,
     [](Program &, Viewer &viewer) { return Value::integer(viewer.layout.magnification); }, setMagnification},
    {property::rulers, [](Program &, Viewer &) { return Value::boolean(false); }, ignore},
    {property::onbackground, [](Program &, Viewer &viewer) { return Value::boolean(viewer.showsBackground); },
     setOnBackground},
    {property::lockscreen, [](Program &, Viewer &viewer) { return Value::boolean(viewer.screen.isLocked); },
     setLock},
    {property::focus, focusOf, setFocusOf},
    {property::selectedText, selectedTextOf, setSelectedText},
    {property::selectedTextState, selectedTextStateOf, nullptr},
    {property::selectedHotwords, selectedHotwordsOf, nullptr},
    {property::selection, selectionOf, setSelectionOf},
    {property::mousePosition, mousePositionOf, setMousePosition},
    {property::pageScroll,
     [](Program &program, Viewer &viewer) { return pointValue(program, toPage(viewer.layout.origin)); },
     setScroll},
};

const WindowProperty *find(uint16_t number) {
    const auto *const found = std::ranges::find(properties, number, &WindowProperty::number);
    return found == std::end(properties) ? nullptr : found;
}

} // namespace

std::optional<Value> windowProperty(Program &program, Value viewer, uint16_t number) {
    const WindowProperty *const found = find(number);
    if (!found) return std::nullopt;
    // Viewers::of finds only open viewers, so below this line the viewer is closed or unknown.
    if (Viewer *const open = program.viewers.of(viewer)) return found->get(program, *open);
    // These questions make sense for a closed viewer too, so they get a plain answer and no error.
    if (number == property::visible || number == property::isopen) return Value::boolean(false);
    if (number == property::windowhandle) return Value::integer(0);
    if (number == property::caption) return std::nullopt; // the book knows what it will be
    // The error goes with a null value rather than with no value, which would say that the
    // property isn't handled here.
    refuse(program, errorNumber::notOpen, viewer);
    return engine::nullValue;
}

std::optional<bool> setWindowProperty(Program &program, Value viewer, uint16_t number, Value value) {
    const WindowProperty *const found = find(number);
    // A property without a setter is treated like an unknown number, so it is for the caller to
    // say what that means.
    if (!found || !found->set) return std::nullopt;
    Viewer *open = program.viewers.of(viewer);
    // Showing a closed viewer opens it. Hiding one succeeds with nothing to do, and a value that
    // is no truth value gives false.
    if (!open && number == property::visible) {
        const auto shows = truthFrom(program, value);
        if (!shows || !*shows) return shows.has_value();
        open = openViewer(program, viewer);
        // Opening may have shown the window already; show is called only if it hasn't. If no
        // viewer could be opened, the result is false.
        return open && (IsWindowVisible(open->frame) || show(program, *open, Showing::active));
    }
    // Setting any other property of a closed viewer is an error, as most reading is.
    return open ? found->set(program, *open, value) : refuse(program, errorNumber::notOpen, viewer);
}

} // namespace app
