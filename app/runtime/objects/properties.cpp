// The properties of objects that the system knows, by the families in which scripts pass them. The compiler
// knows the number and the family of each; most go to the object as they are.
#include "data/properties.h"
#include "app/runtime/builtin.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/script_texts.h"
#include "app/runtime/shell.h"
#include "data/builtins.h"
#include "data/catalogue.h"
#include "data/classes.h"
#include "data/lookup.h"
#include "engine/books/book_class.h"
#include "engine/books/page_geometry.h"
#include "engine/clients/object_texts.h"
#include "engine/display/line_ends.h"
#include "engine/display/paint_pass.h"
#include "engine/objects/object_list.h"
#include "engine/text/font_lists.h"
#include "engine/values/colors.h"
#include "engine/values/conversion.h"
#include "engine/values/objects.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"
#include "platform/format.h"

#include <array>
#include <bit>
#include <tuple>

namespace app {

namespace builtin = data::builtin;
namespace {

using engine::CallRecord;
using engine::MessageValue;
using engine::Value;
using std::string_view;
namespace property = data::property;
namespace objectClass = data::objectClass;

// Error numbers used here directly: the first for a rectangle that liesOnPaper refuses, the second
// for a value that can't serve as a resource.
constexpr uint16_t beyondPage = 8399, notAResource = 8404;

// The class can be read from an engine reference, so an object value is turned into one first. A
// value that is still no reference counts as no page.
bool isPage(Runtime &runtime, Value object) {
    if (object.isObject()) object = referenceOf(runtime.call, object);
    return object.isEngineReference() && object.referenceClass() == objectClass::Page;
}

// The last pixel belongs to the bounds of a bar.
std::optional<Value> placeOfBar(Runtime &runtime, Value bar, uint16_t number) {
    // Without bounds from the shell there is no answer, and the callers of askWindow go on to ask
    // the engine.
    const auto place = runtime.shell.screenElementBounds(bar.keywordNumber());
    if (!place) return std::nullopt;
    const auto point = [&](int x, int y) {
        return VALUENEWPOINT(runtime.call, {static_cast<int16_t>(x), static_cast<int16_t>(y)});
    };
    switch (number) {
    case property::bounds:
        // A bar with left 0 and right 100 reports bounds that end at 99, while its size comes from
        // width() without that subtraction.
        return VALUENEWRECT(
            runtime.call, {static_cast<int16_t>(place->left), static_cast<int16_t>(place->top),
                           static_cast<int16_t>(place->right - 1), static_cast<int16_t>(place->bottom - 1)});
    case property::position: return point(place->left, place->top);
    case property::size: return point(place->width(), place->height());
    default: return std::nullopt;
    }
}

// What only the window of a viewer knows.
std::optional<Value> askWindow(Runtime &runtime, Value object, uint16_t number) {
    // Bars are sorted out before viewerBehind is asked. An empty result from here means "not known
    // to a window", and the getters then turn to GetObjectProp.
    if (isScreenElement(object)) return placeOfBar(runtime, object, number);
    const Value viewer = viewerBehind(runtime, object);
    return viewer ? runtime.shell.windowProperty(runtime, viewer, number) : std::nullopt;
}

// An error that tells the author more than the one that the engine has left.
void replaceError(CallRecord &call, uint16_t error, uint16_t better, Value argument) {
    // Another error, or none, stays as it is, so a caller may run this after an attempt without
    // first checking whether it failed.
    if (call.error.number != error) return;
    CDBRESETPLERR(call);
    CDBSETPLERR(call, better, argument);
}

// This form goes past the windows of viewers. It serves values that the engine alone keeps, such
// as plain numbers, vertices and custom colours.
template<class Set>
void setEach(Runtime &runtime, Value objects, Set set) {
    forEachAble(runtime, objects, set);
}
// The window of a viewer may take the value instead; `asValue` makes it.
template<class AsValue, class Set>
void setEach(Runtime &runtime, Value objects, uint16_t number, AsValue asValue, Set set) {
    forEachAble(runtime, objects, [&](Value object) {
        const Value viewer = viewerBehind(runtime, object);
        // The window comes first, and `set` runs when there is no viewer or the window declines.
        // `asValue` is called just for viewers, so no script value is made for other objects.
        if (!viewer || !runtime.shell.setWindowProperty(runtime, viewer, number, asValue())) set(object);
    });
}

// ---- Logical ----

bool getSwitch(Runtime &runtime, Value object, uint16_t number) {
    // placeOfBar knows places and sizes but not visibility, so this question goes to the shell
    // before askWindow.
    if (isScreenElement(object) && number == property::visible)
        return runtime.shell.isScreenElementShown(object.keywordNumber());
    // An answer from the window counts as true just when it equals the boolean true; other values
    // read as false. A property that the engine doesn't answer is false too.
    if (const auto known = askWindow(runtime, object, number)) return *known == Value::boolean(true);
    return GetObjectProp(runtime, object, number).value_or(0) != 0;
}
// All but texts and groups answer clicks anyway.
bool canBeActivated(Runtime &runtime, Value object) {
    const Value reference = objectBehind(runtime, object);
    const uint16_t classId = reference.isEngineReference() ? reference.referenceClass() : 0;
    return classId == objectClass::Field || classId == objectClass::RecordField ||
           classId == objectClass::Group;
}

// The window of a viewer gets the value first. What it leaves goes to the shell for the visibility
// of a bar, and otherwise to the engine.
void setSwitch(Runtime &runtime, Value objects, bool value, uint16_t number) {
    setEach(
        runtime, objects, number, [&] { return Value::boolean(value); },
        [&](Value object) {
            // `activated` is skipped without an error for objects that canBeActivated rejects, so
            // a script can set it on a mixed list of objects.
            if (isScreenElement(object) && number == property::visible)
                runtime.shell.showScreenElement(runtime, object.keywordNumber(), value);
            else if (number != property::activated || canBeActivated(runtime, object))
                SetObjectProp(runtime, object, number, value);
        });
}

// ---- Numbers ----

uint16_t getNumber(Runtime &runtime, Value object, uint16_t number) {
    // The place of a page is its number; scripts count from 1.
    if (number == property::layer && isPage(runtime, object)) number = property::pagenumber;
    // The change from layer to page number has to come before this, because the window and the
    // engine are both asked with the new number.
    if (const auto known = askWindow(runtime, object, number)) {
        // A keyword, such as a state, goes out as its own number. Other answers are converted to a
        // word, and 0 stands for one that can't be.
        if (known->type() == engine::valueType::keyword) return known->keywordNumber();
        return engine::VALUEASC<uint16_t>(runtime.call, engine::constraintType::word, *known).value_or(0);
    }
    const auto answer = GetObjectProp(runtime, object, number);
    // Leaving here keeps the + 1 below from applying: a failed request gives 0, which stays
    // distinct from the first place, 1.
    if (!answer) return 0;
    const auto value = static_cast<int>(*answer);
    // The engine counts layers and pages from 0, so a stored 4 reaches the script as 5. setNumber
    // takes the 1 off again.
    switch (number) {
    case property::layer:
    case property::pagenumber: return static_cast<uint16_t>(value + 1);
    case property::fontsize: return static_cast<uint16_t>(engine::PointsFromFontHeight(value));
    }
    return static_cast<uint16_t>(value);
}

// `to` counts from 0, as the engine does. The message goes to the book that holds the page, with
// the old and the new place; a page already there, or one whose place can't be read, sends
// nothing.
void movePage(Runtime &runtime, Value page, int to) {
    const auto from = GetObjectProp(runtime, page, property::pagenumber);
    if (!from || *from == to) return;
    const engine::Reference book(CDBBOOKOFVALUE(runtime.call, objectBehind(runtime, page)));
    SendObjectMessage(runtime, book, data::objectMessage::movePage, *from, to);
}

// The value arrives as scripts count. The window of a viewer gets it unchanged, and the engine
// gets it less 1 for layers and page numbers.
void setNumber(Runtime &runtime, Value objects, uint16_t value, uint16_t number) {
    const auto asValue = [&] {
        // getNumber reads a keyword back by its number, so a state has to reach the window as a
        // keyword and not as an integer.
        return number == property::state ? Value::keyword(engine::keywordType::state, value)
                                         : Value::integer(value);
    };
    setEach(runtime, objects, number, asValue, [&](Value object) {
        const bool countsFromOne = number == property::layer || number == property::pagenumber;
        // 0 is refused here because the subtraction below would turn it into place -1.
        if (countsFromOne && value == 0)
            return CDBSETPLERR(runtime.call, engine::errorNumber::outOfRange, Value::integer(value));
        // Pages change place through a message to their book; other objects have their layer set
        // directly.
        if (countsFromOne && isPage(runtime, object)) return movePage(runtime, object, value - 1);
        // The bool counts as 1 or 0: a layer of 3 is stored as 2, while a 3 for another property
        // stays 3.
        SetObjectProp(runtime, object, number, value - countsFromOne);
    });
    // This stands after the loop, so it runs once for the call and not once per object.
    if (number == property::controlStyle) engine::IMDRAW(); // the look of all buttons and scroll bars
}

// The template argument fixes the width and sign in which the engine's answer reaches the script.
// An unanswered property reads as 0.
template<class Number>
Number getPlain(Runtime &runtime, Value object, uint16_t number) {
    return static_cast<Number>(GetObjectProp(runtime, object, number).value_or(0));
}
// No window is asked here: the number goes to the engine for each object that forEachAble passes
// on.
template<class Number>
void setPlain(Runtime &runtime, Value objects, Number value, uint16_t number) {
    setEach(runtime, objects, [&](Value object) { SetObjectProp(runtime, object, number, value); });
}

// ---- Places ----

Value getRectangle(Runtime &runtime, Value object, uint16_t number) {
    // A window's answer is returned as it comes. Otherwise the engine fills `rect`, and its return
    // value tells whether the rectangle may be used; if not, the script gets null.
    if (const auto known = askWindow(runtime, object, number)) return *known;
    engine::Rect rect;
    return GetObjectProp(runtime, object, number, &rect) ? VALUENEWRECT(runtime.call, rect)
                                                         : engine::nullValue;
}

// Beyond this an object can't be converted to pixels and back. Scripts of objects are not told that others
// have moved or sized them: only authors do that by hand.
bool liesOnPaper(const engine::Rect &rect) {
    // One pixel is 7200 / 96 = 75 units, so the farthest coordinate is 32767 - 75 = 32692. That
    // leaves room for one pixel of rounding within 16 bits: 32692 passes and 32693 does not.
    constexpr int pixel = 7200 / 96, farthest = INT16_MAX - pixel;
    const auto lies = [](int coordinate) { return std::abs(coordinate) <= farthest; };
    return lies(rect.left) && lies(rect.top) && lies(rect.right) && lies(rect.bottom);
}

void setRectangle(Runtime &runtime, Value objects, Value rectangle, uint16_t number) {
    CallRecord &call = runtime.call;
    // The conversion is done once, ahead of the loop, so a value that is no rectangle changes none
    // of the objects.
    const auto rect = engine::VALUEASC<engine::Rect>(call, engine::valueType::rect, rectangle);
    if (!rect) return;
    const auto asValue = [&] { return rectangle; };
    setEach(runtime, objects, number, asValue, [&](Value object) {
        // The limit guards what goes to the engine. A rectangle that the window of a viewer has
        // already taken doesn't come this far.
        if (!liesOnPaper(*rect)) return CDBSETPLERR(call, beyondPage, object);
        // The corners travel as two packed words, left with top and right with bottom.
        SetObjectProp(runtime, object, number, engine::pack(rect->left, rect->top),
                      engine::pack(rect->right, rect->bottom));
    });
}

// Pages take their size from their background or book.
bool isPaper(Runtime &runtime, Value object) {
    // setPoint limits the size of these two classes alone; sizes of other objects go to the engine
    // unchecked.
    const Value reference = objectBehind(runtime, object);
    return reference.isEngineReference() && (reference.referenceClass() == objectClass::Book ||
                                             reference.referenceClass() == objectClass::Background);
}
// Both sides must lie between 1 and 14 * 1440 = 20160. A size of (0,500) fails by its smaller
// side, and (500,20161) by its larger.
bool isPaperSize(engine::Point size) {
    constexpr int largest = 14 * 1440;
    return std::min(size.x, size.y) > 0 && std::max(size.x, size.y) <= largest;
}

// The error carries the point as text, for example "(0,500)", so that the author sees which value
// was refused.
void outOfRange(CallRecord &call, engine::Point point) {
    CDBSETPLERR(call, engine::errorNumber::outOfRange, platform::wsprintf("(%d,%d)", point.x, point.y));
}

// The engine packs both coordinates into one answer, x in the low half and y in the high half. The
// casts to int16_t bring back negative values: 0xFFFF becomes -1. Without an answer the point is
// (0,0).
engine::Point getPoint(Runtime &runtime, Value object, uint16_t number) {
    if (const auto known = askWindow(runtime, object, number))
        return engine::VALUEASC<engine::Point>(runtime.call, engine::valueType::point, *known)
            .value_or(engine::Point());
    const MessageValue point = GetObjectProp(runtime, object, number).value_or(0);
    return {static_cast<int16_t>(point.lo()), static_cast<int16_t>(point.hi())};
}
void setPoint(Runtime &runtime, Value objects, engine::Point point, uint16_t number) {
    const auto asValue = [&] { return VALUENEWPOINT(runtime.call, point); };
    setEach(runtime, objects, number, asValue, [&](Value object) {
        // A size goes to the engine as two separate arguments, while other points go packed into
        // one. The two forms must not be mixed up.
        if (number != property::size)
            SetObjectProp(runtime, object, number, engine::pack(point.x, point.y));
        else if (isPaper(runtime, object) && !isPaperSize(point))
            outOfRange(runtime.call, point);
        else
            SetObjectProp(runtime, object, number, point.x, point.y);
    });
}

// ---- Texts ----

Value getText(Runtime &runtime, Value object, uint16_t number) {
    CallRecord &call = runtime.call;
    if (const auto known = askWindow(runtime, object, number)) return *known;
    // A resource reference is used as it stands; other values are first turned into the object
    // behind them.
    const bool isResource = object.type() == engine::valueType::resourceRef;
    const Value reference = isResource ? object : objectBehind(runtime, object);
    if (!reference) return engine::nullValue;
    // Scripts are read by routines of their own, one for shared scripts and one for those of
    // objects, and not through GetObjectProp. setText divides them in the same way.
    if (number == property::script) {
        const Value text =
            isResource ? ReadSharedScriptText(runtime, reference) : ReadScriptText(runtime, reference);
        return text ? text : engine::nullValue;
    }
    // The name of a book is the path of its file, so it is not asked of the object.
    if (number == property::name && reference.type() == engine::valueType::bookReference)
        return TextToValue(call, CDBQUERYFILEPATH(call, reference));
    // Here the answer itself is a script value, and no text buffer is filled as it is for the
    // properties below.
    if (number == property::object) {
        const auto name = GetObjectProp(runtime, object, number);
        return name ? Value(static_cast<uint32_t>(*name)) : engine::nullValue;
    }
    std::string text;
    return GetObjectProp(runtime, object, number, &text) ? TextToValue(call, text) : engine::nullValue;
}

// Counts the characters that setText lets through. `object` must be a reference, because the limit
// of a caption depends on its class: 78 for books and viewers, 255 for others.
size_t longestText(uint16_t number, Value object) {
    switch (number) {
    case property::fontface: return 30;
    case property::name: return 32;
    case property::caption: {
        const int kind = object.referenceClass();
        return kind == objectClass::Book || kind == objectClass::Viewer ? 78 : 255;
    }
    }
    return engine::longestText;
}

void setText(Runtime &runtime, Value objects, string_view text, uint16_t number) {
    const auto asValue = [&] { return TextToValue(runtime.call, text); };
    setEach(runtime, objects, number, asValue, [&](Value object) {
        const bool isResource = object.type() == engine::valueType::resourceRef;
        const Value reference = isResource ? object : objectBehind(runtime, object);
        if (!reference) return;
        // The limit is tested per object, since one call may address several classes: a caption of
        // 100 characters suits a field but is refused for a book.
        if (text.size() > longestText(number, reference))
            return CDBSETPLERR(runtime.call, engine::errorNumber::textTooLong, text);
        // These routines take the script text in place of SetObjectProp, as the counterpart of the
        // readers in getText.
        if (number == property::script)
            isResource ? StoreSharedScriptText(runtime, reference, text)
                       : StoreScriptText(runtime, reference, text);
        else
            SetObjectProp(runtime, reference, number, &text);
    });
}

// ---- Lists ----

Value objectsOn(Runtime &runtime, Value layer) {
    // The engine gives bare pairs of class and id; together with the reference of the layer they
    // become references that scripts can use. An empty layer gives an empty list, a failed request
    // gives null.
    CallRecord &call = runtime.call;
    std::vector<engine::ObjectId> ids;
    const Value reference = objectBehind(runtime, layer);
    if (!reference || !GetObjectProp(runtime, reference, property::objects, &ids)) return engine::nullValue;
    const Value list = engine::VALUENEWSTACK(call);
    for (const engine::ObjectId &object : ids)
        appendBelow(call, list, VALUENEWGRAPHIC(call, reference, object.classId, object.id));
    return list;
}

// Builds a new list and leaves the given one unchanged. An element that can't be read as an
// integer ends the loop, and the result holds what was converted before it.
template<class Convert>
Value convertNumbers(CallRecord &call, Value list, Convert convert) {
    const Value made = engine::VALUENEWSTACK(call);
    for (uint32_t i = 0; i < STACKGETSIZE(call, list); ++i) {
        const auto number =
            engine::VALUEASC<int16_t>(call, engine::constraintType::int_, STACKELEMENT(call, list, i));
        if (!number) break;
        appendBelow(call, made, Value::integer(convert(*number)));
    }
    return made;
}

// The open viewers that show a page, or any page of a book.
Value viewersOf(Runtime &runtime, Value shown, uint16_t number) {
    CallRecord &call = runtime.call;
    const Value reference = objectBehind(runtime, shown);
    if (!reference) return engine::nullValue;
    const bool ofBook = number == property::windows;
    // `windows` is answered for books and `shownBy` for pages. Other pairings are reported as not
    // supported.
    if (reference.referenceClass() != (ofBook ? objectClass::Book : objectClass::Page))
        return CDBSETPLERR(call, errorNumber::notSupported, shown), engine::nullValue;
    const Value list = engine::VALUENEWSTACK(call);
    for (const Value viewer : runtime.shell.openViewers()) {
        const auto page = runtime.shell.windowProperty(runtime, viewer, property::currentpage);
        const auto sameness = ofBook ? engine::Sameness::book : engine::Sameness::layer;
        // Viewers without a current page are passed over. For a book the comparison stops at the
        // book, so a viewer counts whichever of its pages it shows.
        if (page && page->isObject() && CDBSAMEVALUEP(referenceOf(call, *page), reference, sameness))
            appendBelow(call, list, VALUEFROMCDBVALUE(call, viewer));
    }
    return list;
}

// A window has the corners of its bounds.
Value cornersOf(Runtime &runtime, Value bounds) {
    return VALUEAS(runtime.call, engine::valueType::stack, bounds);
}

// What the frame of a viewer has; each word stands for one bit.
Value windowStyleWords(CallRecord &call, int64_t style) {
    // The words come in the fixed order 8, 2, 4, 16: a style of 6 gives the words for 2 and 4.
    // Other bits are left out, and a style of 0 gives an empty list.
    const Value list = engine::VALUENEWSTACK(call);
    for (const uint16_t bit : {8, 2, 4, 16})
        if (style & bit) appendBelow(call, list, Value::keyword(engine::keywordType::windowStyleBit, bit));
    return list;
}
// Reverses windowStyleWords. A single word serves as well as a list, and the bits are joined: the
// words for 2 and 16 make 18. Null adds nothing.
uint16_t windowStyleFrom(CallRecord &call, Value list) {
    uint16_t style = 0;
    const auto add = [&](Value word) {
        if (word.isNull()) return; // none at all
        style |= VALUEAS(call, engine::keywordType::windowStyleBit, word).keywordNumber();
    };
    if (!engine::isList(list)) add(list);
    for (uint32_t i = 0; engine::isList(list) && i < STACKGETSIZE(call, list); ++i)
        add(STACKELEMENT(call, list, i));
    return style;
}

Value getList(Runtime &runtime, Value object, uint16_t number) {
    // Windows are asked for their bounds here, because the vertices of a viewer or bar are derived
    // from them.
    if (number == property::vertices)
        if (const auto bounds = askWindow(runtime, object, property::bounds))
            return cornersOf(runtime, *bounds);
    if (const auto known = askWindow(runtime, object, number)) return *known;
    if (number == property::objects) return objectsOn(runtime, object);
    if (number == property::windows || number == property::shownBy) return viewersOf(runtime, object, number);
    const auto answer = GetObjectProp(runtime, object, number);
    if (!answer) return engine::nullValue;
    // The style comes as a number of bits and not as a list, so it has to be caught before the
    // answer is taken for a script value below.
    if (number == property::style) return windowStyleWords(runtime.call, *answer);
    const Value list(static_cast<uint32_t>(*answer));
    return number == property::lineEndSize ? convertNumbers(runtime.call, list, engine::lineEndSizeInScripts)
                                           : list;
}

// The list is flat, x and y in turn. Everything is checked and converted before the loop, so a bad
// list leaves the objects as they were.
void setVertices(Runtime &runtime, Value objects, Value list) {
    CallRecord &call = runtime.call;
    const uint32_t count = STACKGETSIZE(call, list);
    if (count % 2) return CDBSETPLERR(call, errorNumber::wrongVertices);
    // Six numbers make three points: elements 4 and 5 become x and y of the point with index 2.
    std::vector<engine::PagePoint> points(count / 2);
    for (uint32_t i = 0; i < count; ++i) {
        const auto coordinate =
            engine::VALUEASC<int16_t>(call, engine::constraintType::int_, STACKELEMENT(call, list, i));
        if (!coordinate) return;
        (i % 2 ? points[i / 2].y : points[i / 2].x) = *coordinate;
    }
    setEach(runtime, objects, [&](Value object) {
        // The engine gets a pointer and a count, so `points` must outlive the loop. Its general
        // range error is exchanged for one that speaks of vertices.
        if (!SetObjectProp(runtime, object, property::vertices, points.data(), points.size()))
            replaceError(call, engine::status::numberOutOfRange, errorNumber::wrongVertices, object);
    });
}

void setList(Runtime &runtime, Value objects, Value list, uint16_t number) {
    if (number == property::vertices) return setVertices(runtime, objects, list);
    // The words are joined into one number first. It then goes straight to the engine, without
    // asking the window.
    if (number == property::style)
        return setPlain<uint16_t>(runtime, objects, windowStyleFrom(runtime.call, list), number);
    // Converted once for all objects; getList applies the opposite conversion when it reads the
    // sizes.
    if (number == property::lineEndSize)
        list = convertNumbers(runtime.call, list, engine::lineEndSizeFromScripts);
    setEach(
        runtime, objects, number, [&] { return list; },
        [&](Value object) {
            // Just a failed font style has its error exchanged, and then only if it is
            // notAsRequested. Other properties keep what the engine reported.
            if (SetObjectProp(runtime, object, number, list.word) || number != property::fontstyle) return;
            replaceError(runtime.call, errorNumber::notAsRequested, errorNumber::notAFontStyle, list);
        });
}

// ---- Other values ----

Value parentOf(Runtime &runtime, Value object) {
    // Asking for the parent also writes runtime.systemBooks.forwarding: an object without a parent
    // is stored there, and one with a parent clears it. A plain read of the property has this
    // effect too.
    CallRecord &call = runtime.call;
    const Value reference = objectBehind(runtime, object);
    if (!reference) return engine::nullValue;
    const engine::Reference parent(CDBPARENTVALUE(call, reference));
    // The status tells a failed request from an object that has no parent. The first is an error,
    // the second gives null further down.
    if (call.status) return CDBSETPLERR(call, engine::errorNumber::notAReference, object), engine::nullValue;
    // Behind a book come the system books, or those that follow it when it is one of them.
    runtime.systemBooks.forwarding = parent ? engine::noValue : reference;
    return parent ? VALUEFROMCDBVALUE(call, parent) : engine::nullValue;
}

// Sizes and places of viewers are points, or words for those that the system finds.
struct PointOrWord {
    // `property` holds the number of a word, or 0 when the coordinates under `point` count.
    // `words` is the keyword type to which the number belongs.
    uint16_t property, point;
    engine::TypeCode words;
};
constexpr PointOrWord pointsOrWords[] = {
    {property::maximumsize, property::largestSize, engine::keywordType::sizeLimitWord},
    {property::minimumsize, property::smallestSize, engine::keywordType::sizeLimitWord},
    {property::defaultclientsize, property::defaultClientSizePoint,
     engine::keywordType::defaultClientSizeWord},
    {property::defaultposition, property::defaultPositionPoint, engine::keywordType::defaultPositionWord},
};
// A null pointer means that the property is an ordinary one, and getValue and setValue go on with
// their other cases.
const PointOrWord *findPointOrWord(uint16_t number) {
    const auto *const found = std::ranges::find(pointsOrWords, number, &PointOrWord::property);
    return found == std::end(pointsOrWords) ? nullptr : found;
}

// A word other than 0 decides and the point is not read. With 0 the coordinates come from the
// companion property.
Value getPointOrWord(Runtime &runtime, Value object, const PointOrWord &which) {
    const auto word = GetObjectProp(runtime, object, which.property);
    if (!word) return engine::nullValue;
    return *word ? Value::keyword(which.words, static_cast<uint16_t>(*word))
                 : VALUENEWPOINT(runtime.call, getPoint(runtime, object, which.point));
}

void setPointOrWord(Runtime &runtime, Value objects, Value value, const PointOrWord &which) {
    CallRecord &call = runtime.call;
    std::optional<engine::Point> point;
    {
        // The value may rightly be a word, so failing to be a point is just a trial here. The
        // block ends the trial before the conversion to a word is made.
        const engine::TryOnly trying(call);
        point = engine::VALUEASC<engine::Point>(call, engine::valueType::point, value);
    }
    // A point with a negative side, such as (-1,50), is refused before an object is touched.
    if (point && std::min(point->x, point->y) < 0) return outOfRange(call, *point);
    // With a point, null takes the place of the word and passes the test below, as null is a value
    // here. What the test stops is a word that could not be converted.
    const Value word = point ? engine::nullValue : VALUEAS(call, which.words, value);
    if (!word) return;
    setEach(runtime, objects, [&](Value object) {
        // The coordinates go first, and the 0 that makes them count follows only if they were
        // taken. Otherwise the object would announce a point that it hasn't got.
        if (!point || SetObjectProp(runtime, object, which.point, engine::pack(point->x, point->y)))
            SetObjectProp(runtime, object, which.property, point ? 0 : word.keywordNumber());
    });
}

// The colours that authors mix for a book: a value that only another book takes.
Value getCustomColors(Runtime &runtime, Value book) {
    // Each stored colour is taken over bit by bit as a 32-bit number, the form from which the
    // colour table is made.
    engine::CustomColors stored;
    if (!GetObjectProp(runtime, book, property::customcolors, &stored)) return engine::nullValue;
    std::vector<uint32_t> colors;
    for (const data::StoredColor &color : stored) colors.push_back(std::bit_cast<uint32_t>(color));
    return VALUENEWCOLORTABLE(runtime.call, colors);
}
void setCustomColors(Runtime &runtime, Value books, Value table) {
    if (table.type() != engine::valueType::colorTable) return;
    const auto *const colors =
        reinterpret_cast<const data::StoredColor *>(HEAPVALUETOPOINTER(*runtime.call.heap, table));
    const engine::CustomColors stored(colors, colors + 64);
    setEach(runtime, books,
            [&](Value book) { SetObjectProp(runtime, book, property::customcolors, &stored); });
}

// Where a message goes that a handler passes on: to the script that its object shares, then further up.
Value forwardTarget(Runtime &runtime, Value object) {
    const Activation *const running = runtime.machine->running();
    // When the running handler itself belongs to a shared script, the shared step is skipped.
    // Otherwise the message would come back to that same script instead of moving up.
    const bool isShared = running && running->handler->image && running->handler->image->isShared;
    const Value reference = isShared ? engine::noValue : objectBehind(runtime, object);
    Value shared = engine::nullValue;
    if (reference) {
        // The question runs on a call record of its own, so a failure leaves no error in the
        // script's call. Heap and frame are shared, so that the value found belongs to the same
        // heap.
        engine::CallRecord own;
        own.heap = runtime.call.heap;
        own.frame = runtime.call.frame;
        shared = Value(static_cast<uint32_t>(CDBGETVALUE(own, reference, property::sharedscript)));
        if (own.status) shared = engine::nullValue;
    }
    // Without a shared script the message goes to the parent, and parentOf notes for the system
    // books when there is none.
    if (!shared || shared.isNull()) return parentOf(runtime, object);
    // The object returned is the one that was passed in, so this note is what tells that its
    // shared script is meant and not its own.
    runtime.systemBooks.forwardingToShared = reference;
    return object;
}

// Goes by the type in the property table, so a new resource property needs no change here. A
// number that the table lacks counts as no resource.
bool holdsResource(uint16_t number) {
    const data::Property *const found = data::find(data::properties, &data::Property::number, number);
    return found && found->type == data::PropertyType::resource;
}

Value getValue(Runtime &runtime, Value object, uint16_t number) {
    namespace option = engine::textOption;
    // The special properties have to be caught before the general path below, because they need
    // more than a single request to the window or the engine.
    if (const PointOrWord *const which = findPointOrWord(number))
        return getPointOrWord(runtime, object, *which);
    if (number == property::customcolors) return getCustomColors(runtime, object);
    if (number == property::forwardTarget) return forwardTarget(runtime, object);
    if (number == property::parent) return parentOf(runtime, object);
    if (number == property::uniqueName) {
        const Value reference = objectBehind(runtime, object);
        if (!reference) return engine::nullValue;
        const bool isGraphic = reference.type() == engine::valueType::graphicReference;
        // Graphics are named with their layer; for other references the book is added to the name.
        return OBJECTNAME(runtime.call, reference, isGraphic ? option::layer : option::layer | option::book);
    }
    // From here on the property is an ordinary one: the window answers first, then the engine,
    // whose answer is taken as a script value as it stands.
    if (const auto known = askWindow(runtime, object, number)) return *known;
    const auto value = GetObjectProp(runtime, object, number);
    return value ? Value(static_cast<uint32_t>(*value)) : engine::nullValue;
}
// A text that is no reference is the name of a resource.
void setResource(Runtime &runtime, Value objects, Value given, uint16_t number) {
    CallRecord &call = runtime.call;
    Value resource = given;
    if (given.isText()) {
        // A text that can't be turned into a reference is no error yet: it stays in `resource` as
        // it was given, and the engine gets it as a name.
        const engine::TryOnly trying(call);
        const Value converted = VALUEAS(call, engine::valueType::resourceRef, given);
        if (converted) resource = converted;
    } else if (!given.isNull() && given.type() != engine::valueType::resourceRef) {
        // Null and references pass unchanged. Values of other types are refused before the loop,
        // so no object is altered.
        return CDBSETPLERR(call, notAResource, given);
    }
    setEach(
        runtime, objects, number, [&] { return resource; },
        [&](Value object) {
            SetObjectProp(runtime, object, number, resource.word);
            // The error names what the script has passed and not what the conversion made of it.
            replaceError(call, engine::status::noResource, notAResource, given);
        });
}

// The order matters: pairs of point and word, custom colours and resources have setters of their
// own, and the rest goes to the window or the engine unchanged.
void setValue(Runtime &runtime, Value objects, Value value, uint16_t number) {
    if (const PointOrWord *const which = findPointOrWord(number))
        return setPointOrWord(runtime, objects, value, *which);
    if (number == property::customcolors) return setCustomColors(runtime, objects, value);
    if (holdsResource(number)) return setResource(runtime, objects, value, number);
    setEach(
        runtime, objects, number, [&] { return value; },
        [&](Value object) { SetObjectProp(runtime, object, number, value.word); });
}

// ---- Which routine serves which property ----

constexpr uint16_t firstProperty = 0x4000, lastProperty = 0x4288;

// Slots in the table of builtins. -1 means that there is no such routine, and it can't match a
// slot in requireServed, because slots are unsigned.
struct Routines {
    int16_t get = -1, set = -1;
};
// Filled while compiling and indexed by the number less firstProperty, so 0x4000 lies at 0 and
// 0x4288 at 648. A catalogue entry outside this range stops the compilation, so both limits must
// follow the catalogue.
constexpr auto routinesOfProperties = [] {
    std::array<Routines, lastProperty - firstProperty + 1> routines;
    for (const data::CatalogueEntry &entry : data::catalogue)
        if (entry.kind == data::CatalogueKind::objectProperty)
            routines[entry.number - firstProperty] = {entry.get, entry.set};
    // Just the getter is set by hand; the setter stays as the catalogue has it.
    routines[property::forwardTarget - firstProperty].get = builtin::GetValueProp; // for `forward`
    return routines;
}();

// Each property comes in one form, and the engine writes and reads what it is given as such. A damaged script
// may name another property than its routine is for.
bool requireServed(Runtime &runtime, uint16_t slot, uint16_t number) {
    // The range is tested before the table is indexed, since the number comes from the script.
    // Numbers outside it end in the same error as a wrong routine.
    if (number >= firstProperty && number <= lastProperty) {
        const Routines &routines = routinesOfProperties[number - firstProperty];
        // One test serves reading and writing alike, as the calling routine may be either of the
        // two.
        if (routines.get == slot || routines.set == slot) return true;
    }
    CDBSETPLERR(runtime.call, errorNumber::damagedScript);
    return false;
}

// The number of the property is the last argument of all these routines.
template<uint16_t slot, auto function>
struct Serving;
// Takes the parameter types apart so that one check fits all signatures. A new routine must keep
// the number of the property last, or another argument would be tested in its place.
template<uint16_t slot, class Result, class... Parameters, Result (*function)(Runtime &, Parameters...)>
struct Serving<slot, function> {
    static Result call(Runtime &runtime, Parameters... parameters) {
        // For setSwitch the parameters are objects, value and number, so index 2 is tested. When
        // refused, the routine doesn't run and the script gets an empty result, such as 0 or
        // false.
        if (!requireServed(runtime, slot, std::get<sizeof...(Parameters) - 1>(std::tie(parameters...))))
            return Result();
        return function(runtime, parameters...);
    }
};
// The slot is given once and yields both the name of the binding and the value that requireServed
// compares, so the two can't drift apart.
template<uint16_t slot, auto function>
constexpr Binding serve = {data::builtins[slot].name, bind<Serving<slot, function>::call>};

// Pairs each slot with the function for its form of value. The templates differ in number type
// alone: 16 bits signed, 32 bits signed, and 32 bits unsigned for colours.
constexpr Binding list[] = {
    serve<builtin::GetBoolProp, getSwitch>,
    serve<builtin::SetBoolProp, setSwitch>,
    serve<builtin::GetIntProp, getNumber>,
    serve<builtin::SetIntProp, setNumber>,
    serve<builtin::GetSignedIntProp, getPlain<int16_t>>,
    serve<builtin::SetSignedIntProp, setPlain<int16_t>>,
    serve<builtin::GetLongProp, getPlain<int32_t>>,
    serve<builtin::SetLongProp, setPlain<int32_t>>,
    serve<builtin::GetColorProp, getPlain<uint32_t>>,
    serve<builtin::SetColorProp, setPlain<uint32_t>>,
    serve<builtin::GetRectProp, getRectangle>,
    serve<builtin::SetRectProp, setRectangle>,
    serve<builtin::GetPointProp, getPoint>,
    serve<builtin::SetPointProp, setPoint>,
    serve<builtin::GetStringProp, getText>,
    serve<builtin::SetStringProp, setText>,
    serve<builtin::GetListProp, getList>,
    serve<builtin::SetListProp, setList>,
    serve<builtin::GetValueProp, getValue>,
    serve<builtin::SetValueProp, setValue>,
};

} // namespace

// `extern` makes the constant visible to other files, which a const at namespace level isn't by
// itself. `constinit` has it ready before any code runs at startup.
extern constinit const std::span<const Binding> objectPropertyRoutines = list;

} // namespace app
