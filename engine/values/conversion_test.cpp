/*
 * Checks how values turn into other types, how numbers, colors, dates and times survive the way
 * through text, and which script error a failure leaves. The tests work on the one call record of
 * their fixture, which carries the first error, the current page and background, and the settings
 * in force. Table rows go from a text through two conversions to a shown text, so one string tells
 * either the result or the error. Other tests call single conversions and look at type, number or
 * error directly. Tests that depend on national settings or on the clock set these before they
 * convert.
 */
#include "engine/values/colors.h"
#include "engine/values/dates.h"
#include "engine/values/keywords.h"
#include "engine/values/numbers.h"
#include "engine/values/objects.h"
#include "engine/values/values_test_fixture.h"
#include "platform/clock.h"
#include "platform/ini.h"

#include <cmath>
#include <random>

namespace engine {
namespace {

// Objects whose text is the name of their class; there is one of each, all on the page and background shown.
struct OneOfEach : EngineReferences {
    // Both calls do nothing, since the objects here exist only as a class number and an id inside
    // the value, with nothing to keep alive or to free.
    void add(Value) override {}
    void release(Value) override {}
    // Class 22 counts as lying on the background and other classes as lying on the page; a layer
    // of class 4 is the background. The answer is true when both sides agree: class 22 with layer
    // 4 gives true, class 22 with layer 5 gives false.
    bool sameLayer(CallRecord &, Value object, Value layer) override {
        const bool onBackground = object.referenceClass() == 22;
        return onBackground == (layer.referenceClass() == 4);
    }
    // An object value is first turned into its reference, because the class number is read from
    // there; a value that already is a reference is used directly. The name comes from the class
    // table, which is why the text "button" comes back as "Button".
    Value toText(CallRecord &call, Value object) override {
        const Value reference = object.isObject() ? referenceOf(call, object) : object;
        return VALUENEWSTRING(call, classInformation().nameOf(reference.referenceClass()));
    }
    // Reads a class name as the one object of that class. It succeeds only if the name is known
    // and its class belongs to the wanted type: "page" asked for as a book is a known class but a
    // layer, so it fails with the error for books.
    Value fromText(CallRecord &call, TypeCode type, Value text) override {
        const std::optional<uint16_t> found = classInformation().idOf(textOf(call, text));
        // An empty optional equals no number, so an unknown name falls through to graphic here.
        // That choice has no effect, because the test of found below turns the name down.
        const TypeCode kind = found == 1                 ? valueType::book
                              : found == 4 || found == 5 ? valueType::layer
                                                         : valueType::graphic;
        // The type code of a reference lies 6 above that of its object type. The class goes into
        // the upper 16 bits and the id 2 into the lower ones: class 5 gives 0x50002, the same
        // payload that the constructor below gives the current page. The unsigned factor keeps the
        // product of a large class number from overflowing an int.
        if (found && kind == type)
            return VALUEFROMCDBVALUE(call, {static_cast<TypeCode>(kind + 6), *found * 0x10000u + 2});
        // The error names the wanted type and not the class that was found. The caller sees
        // noValue and finds the reason in the call record.
        RaiseConversionError(call, type, text);
        return noValue;
    }
};

// Adds to the common fixture a known set of objects and a current page and background, so that
// conversions to object types and tests such as "selectable" have something to work with.
class ConversionTest : public ValuesTest {
protected:
    // Must run before any conversion that touches objects, because reading, showing and placing
    // them goes through the references installed here. Ownership passes to the engine with the
    // unique pointer.
    ConversionTest() {
        setEngineReferences(std::make_unique<OneOfEach>());
        // The shift binds tighter than the or, so this is class 5 with id 2. The ids match those
        // that fromText hands out, so the text "page" means the current page and "background" the
        // current background.
        call.page = {valueType::layerReference, 5 << 16 | 2};
        call.background = {valueType::layerReference, 4 << 16 | 2};
    }
    // Converts a text into one type and that into another; shows the result or the error.
    std::string converted(std::string_view characters, TypeCode first, TypeCode wanted) {
        // An empty text in the table stands for the null value, not for a string of no characters.
        // That is why the errors of such rows speak of "<null value>".
        const Value start = characters.empty() ? nullValue : text(characters);
        // For rows that start as a string this step leaves the text as it is; for the others it
        // builds the value that the second step is really about, such as a stack or a color.
        const Value value = VALUEAS(call, first, start);
        // If the first step failed, the second is left out and noValue is shown, which brings up
        // the error of the first step. Because the record keeps its first error, a failure must be
        // cleared once it is shown, or the next row would show it again.
        return shown(value ? VALUEAS(call, wanted, value) : noValue);
    }
};

// Keeps the rows short. The standard string type stays within reach because it is written with its
// namespace throughout.
constexpr TypeCode string = valueType::string;

// Many rows sit on both sides of a limit, so change them in pairs. Rounding adds a half and takes
// the next lower whole number: 2.5 becomes 3 but -2.5 becomes -2. The limits apply after that:
// 32767.4 is accepted as an int, 32767.5 would be 32768 and fails, and -0.4 is a valid word
// because it becomes 0. A text read as the value type integer gets no such rounding, so "1.5"
// fails there and "3.7" as int_ gives 4.
const struct {
    // What the script would have written. Blanks around list items, signs, a currency mark before
    // or a percent sign after a number are part of what is tested, so they must not be tidied up.
    std::string_view text;
    // The two steps, each a value type, a constraint type or a keyword type. "0,100,0" read as a
    // color and then asked for as rgbColor gives "255,255,255": a color text holds hue, lightness
    // and saturation, and full lightness is white whatever the hue.
    TypeCode first, wanted;
    // The usual spelling of the result, not that of the input: "IT" comes back as "it", "-0x10" as
    // "-16" and "ON" as "true". A failure reads "error", its number and its message. The form
    // "error 0: " means that the conversion was refused without any error being recorded.
    std::string_view result;
} cases[] = {
    {"none", string, valueType::name, "none"},
    {"IT", string, valueType::name, "it"},
    {"nonsense", string, valueType::name, "error 8017: Not a valid Velaxis term: nonsense."},
    {"", string, valueType::name, ""},
    {"33554431", string, valueType::integer, "33554431"},
    {"33554432", string, valueType::integer, "error 8142: Outside the range -32768 to 32767: 33554432."},
    {"-0x10", string, valueType::integer, "-16"},
    {"1.000", string, valueType::integer, "1"},
    {"1.5", string, valueType::integer, "error 8142: Outside the range -32768 to 32767: 1.5."},
    {"abc", string, valueType::integer, "error 8144: Not a number: abc."},
    {"", string, valueType::integer, "error 8144: Not a number: <null value>."},
    {"240,50,100", string, valueType::color, "240,50,100"},
    {"360,100,0", string, valueType::color, "0,100,0"},
    {"0,101,0", string, valueType::color, "error 8027: Not a valid color: 0,101,0."},
    {"1,2", string, valueType::color, "error 8027: Not a valid color: 1,2."},
    {"1,2,3,4", string, valueType::color, "error 8027: Not a valid color: 1,2,3,4."},
    {"red", string, valueType::color, "error 8027: Not a valid color: red."},
    {"", string, valueType::color, "error 8144: Not a number: <null value>."},
    {"any text", string, valueType::string, "any text"},
    {"-1.5", string, valueType::double_, "-1.5"},
    {"1e15", string, valueType::double_, "1e+015"},
    {"5e-2", string, valueType::double_, "5e-002"},
    {".0", string, valueType::double_, "0"},
    {"$ 12", string, valueType::double_, "12"},
    {"- 5 %", string, valueType::double_, "-5"},
    {"$12%", string, valueType::double_, "error 8144: Not a number: $12%."},
    {"$-5", string, valueType::double_, "-5"},
    {"-$5", string, valueType::double_, "error 8144: Not a number: -$5."},
    {"1e400", string, valueType::double_, "error 8144: Not a number: 1e400."},
    {"0x1F", string, valueType::double_, "31"},
    {"", string, valueType::double_, "error 8144: Not a number: <null value>."},
    {"2147483647", string, valueType::longInteger, "2147483647"},
    {"3000000000", string, valueType::longInteger,
     "error 8140: Outside the range -2147483648 to 2147483647: 3000000000."},
    {" 10 , 20", string, valueType::point, "10,20"},
    {"10,20,", string, valueType::point, "10,20"},
    {"10,20,30", string, valueType::point, "error 8146: Not a valid list of two numbers: 10,20,30."},
    {"1.5,2", string, valueType::point, "2,2"},
    {"32767,-32767", string, valueType::point, "32767,-32767"},
    {"0,-32768", string, valueType::point, "error 8146: Not a valid list of two numbers: 0,-32768."},
    {"", string, valueType::point, "error 8146: Not a valid list of two numbers: <null value>."},
    {"1,2,3,4", string, valueType::rect, "1,2,3,4"},
    {"1,2,3", string, valueType::rect, "error 8042: Not a valid list of four numbers: 1,2,3."},
    {"3/4/1999", string, valueType::date, "3/4/99"},
    {"2/29/99", string, valueType::date, "error 8050: Not a date: 2/29/99."},
    {"2/29/2000", string, valueType::date, "2/29/00"},
    {"13/1/99", string, valueType::date, "error 8050: Not a date: 13/1/99."},
    {"", string, valueType::date, "error 8050: Not a date: <null value>."},
    {"1:02:03 PM", string, valueType::time, "1:02:03 PM"},
    {"12:00:00 am", string, valueType::time, "12:00:00 AM"},
    {"13:00:00 PM", string, valueType::time, "error 8049: Not a time: 13:00:00 PM."},
    {"1:2", string, valueType::time, "error 8049: Not a time: 1:2."},
    {"a,b,c", string, valueType::stack, "a,b,c"},
    {"a,\"b,c\",", string, valueType::stack, "a,\"b,c\","},
    {"plain", string, valueType::stack, "plain"},
    {"", string, valueType::stack, ""},
    {"1", string, valueType::array, "error 8267: Not an array: 1."},
    {"1", string, valueType::colorTable, "error 8216: Not a valid list of colors: 1."},
    {"1", string, valueType::icon, "error 8217: Not an icon: 1."},
    {"book", string, valueType::book, "Book"},
    {"page", string, valueType::book, "error 8150: Not a book: page."},
    {"", string, valueType::book, "error 8150: Not a book: <null value>."},
    {"background", string, valueType::layer, "Background"},
    {"button", string, valueType::graphic, "Button"},
    {"nothing", string, valueType::graphic, "error 8040: Not a graphic object: nothing."},
    {"icon", string, valueType::resourceRef, "error 8293: Not a valid resource reference: \"icon\"."},
    {"1", string, valueType::connection, "error 8257: Not a valid connection: 1."},
    {"1", string, valueType::any, "error 0: "},
    {"12.7,0,255", string, valueType::rgbColor, "12,0,255"},
    {"256,0,0", string, valueType::rgbColor, "error 8027: Not a valid color: 256,0,0."},
    {" 1 , 2 , 3 ", string, valueType::rgbColor, "1,2,3"},
    {"7", string, valueType::propertyEnumeration, "7"},
    {"1", string, valueType::handlerReal, "error 0: "},
    {"1,2", string, valueType::stackPoint, "error 8146: Not a valid list of two numbers: 1,2."},
    {"book", string, valueType::bookReference, "error 0: "},
    {"3.0", string, constraintType::number, "3"},
    {"3.5", string, constraintType::number, "3.5"},
    {"3000000000", string, constraintType::number, "3000000000"},
    {"abc", string, constraintType::number, "error 8144: Not a number: abc."},
    {"3.7", string, constraintType::int_, "4"},
    {"-32768", string, constraintType::int_, "-32768"},
    {"32767.4", string, constraintType::int_, "32767"},
    {"32767.5", string, constraintType::int_, "error 8142: Outside the range -32768 to 32767: 32767.5."},
    {"abc", string, constraintType::int_, "error 8144: Not a number: abc."},
    {"1,2", string, constraintType::int_, "error 8144: Not a number: 1,2."},
    {"-1", string, constraintType::word, "error 8018: Outside the range 0 to 65535: -1."},
    {"-0.4", string, constraintType::word, "0"},
    {"65535.4", string, constraintType::word, "65535"},
    {"65535.5", string, constraintType::word, "error 8018: Outside the range 0 to 65535: 65535.5."},
    {"32767", string, constraintType::plusInt, "32767"},
    {"-1", string, constraintType::plusInt, "error 8143: Outside the range 0 to 32767: -1."},
    {"-2147483648", string, constraintType::long_, "-2147483648"},
    {"2147483647.4", string, constraintType::long_, "2147483647"},
    {"2147483648", string, constraintType::long_,
     "error 8140: Outside the range -2147483648 to 2147483647: 2147483648."},
    {"4000000000", string, constraintType::dword, "4000000000"},
    {"-1", string, constraintType::dword, "error 8215: Outside the range 0 to 4294967295: -1."},
    {"-0.6", string, constraintType::dword, "error 8215: Outside the range 0 to 4294967295: -0.6."},
    {"0", string, constraintType::plusLong, "error 8141: Outside the range 1 to 2147483647: 0."},
    {"1", string, constraintType::plusLong, "1"},
    {"0", string, constraintType::nonZeroWord, "error 8153: Outside the range 1 to 65535: 0."},
    {"65535", string, constraintType::nonZeroWord, "65535"},
    {"9", string, constraintType::lineEndSize, "9"},
    {"10", string, constraintType::lineEndSize, "error 8310: Not a valid line end size: 10."},
    {"0.5", string, constraintType::float_, "0.5"},
    {"page", string, constraintType::fileObject, "Page"},
    {"toolbar", string, constraintType::fileObject, "toolbar"},
    {"nothing", string, constraintType::fileObject, "error 8151: Not an object: nothing."},
    {"Hotword", string, constraintType::windowOrGraphic,
     "error 8148: Not a window or movable object: Hotword."},
    {"button", string, constraintType::windowOrGraphic, "Button"},
    {"book", string, constraintType::propObject, "Book"},
    {"button", string, constraintType::selectable, "Button"},
    {"page", string, constraintType::selectable, "Page"},
    {"background", string, constraintType::selectable, "error 8016: Not a selectable object: Background."},
    {"recordfield", string, constraintType::selectable, "error 8016: Not a selectable object: RecordField."},
    {"viewer", string, constraintType::selectable, "Viewer"},
    {"book", string, constraintType::selectable, "error 8016: Not a selectable object: book."},
    {"button", string, constraintType::draggable, "Button"},
    {"recordfield", string, constraintType::draggable, "RecordField"},
    {"viewer", string, constraintType::draggable, "error 8363: Not an object that can be dragged: Viewer."},
    {"hotword", string, constraintType::draggable, "error 8363: Not an object that can be dragged: Hotword."},
    {"combobox", string, constraintType::fieldish, "ComboBox"},
    {"button", string, constraintType::fieldish,
     "error 8230: Not a field, record field or combo box: Button."},
    {"button", string, constraintType::captioned, "Button"},
    {"combobox", string, constraintType::captioned,
     "error 8231: Not an object with text or a caption: ComboBox."},
    {"hotword", string, constraintType::textish, "Hotword"},
    {"button", string, constraintType::textish, "Button"},
    {"line", string, constraintType::textish, "error 8232: Not an object that holds text: Line."},
    {"book", string, constraintType::bookOrButton, "Book"},
    {"button", string, constraintType::bookOrButton, "Button"},
    {"field", string, constraintType::bookOrButton, "error 8233: Not a book or button: Field."},
    {"button", string, constraintType::button, "Button"},
    {"field", string, constraintType::button, "error 8234: Not a button: Field."},
    {"hotword", string, constraintType::buttonOrHotword, "Hotword"},
    {"field", string, constraintType::buttonOrHotword, "error 8235: Not a button or hotword: Field."},
    {"hotword", string, constraintType::plainGraphic, "error 8040: Not a graphic object: Hotword."},
    {"line", string, constraintType::plainGraphic, "Line"},
    {"background", string, constraintType::backgroundOrGraphic, "Background"},
    {"page", string, constraintType::backgroundOrGraphic,
     "error 8236: Not a background or graphic object: Page."},
    {"line", string, constraintType::backgroundOrGraphic, "Line"},
    {"button,field", string, constraintType::selectableObjects, "Button,Field"},
    {"button,book", string, constraintType::selectableObjects, "error 8016: Not a selectable object: book."},
    {"page", string, constraintType::page, "Page"},
    {"background", string, constraintType::page, "error 8025: Value not a page."},
    {"book", string, constraintType::bookOrPage, "Book"},
    {"background", string, constraintType::bookOrPage, "error 8135: Not a book or page: Background."},
    {"background", string, constraintType::background, "Background"},
    {"page", string, constraintType::background, "error 8242: Not a background: Page."},
    {"page", string, constraintType::bookOrBackground, "error 8134: Not a book or background: Page."},
    {"book", string, constraintType::bookOrBackground, "Book"},
    {"button,page,book", string, constraintType::objects, "Button,Page,Book"},
    {"button,nothing", string, constraintType::objects,
     "error 8019: This item does not have properties: nothing."},
    {"1", string, constraintType::points, "error 8146: Not a valid list of two numbers: 1."},
    {"", string, constraintType::fileObjects, ""},
    {"button,page", string, constraintType::fileObjects, "Button,Page"},
    {"", string, constraintType::fields, ""},
    {"field", string, constraintType::fields, "Field"},
    {"field,button", string, constraintType::fields,
     "error 8230: Not a field, record field or combo box: Button."},
    {"line", string, constraintType::drawable, "Line"},
    {"page", string, constraintType::drawable, "error 8248: Not an object type that can be drawn: Page."},
    {"group", string, constraintType::container, "Group"},
    {"line", string, constraintType::container,
     "error 8079: Not an object that can hold other objects: Line."},
    {"page", string, constraintType::container, "Page"},
    {"line", string, constraintType::twoPointType, "Line"},
    {"arc", string, constraintType::twoPointType, "error 8043: Wrong number of vertices for this object."},
    {"arc", string, constraintType::threePointType, "Arc"},
    {"line", string, constraintType::threePointType, "error 8043: Wrong number of vertices for this object."},
    {"curve", string, constraintType::vertexType, "Curve"},
    {"line", string, constraintType::vertexType, "error 8043: Wrong number of vertices for this object."},
    {"1,2", string, constraintType::pointer, "1,2"},
    {"x", string, constraintType::pointer, "error 8311: Not a valid pointer: x."},
    {"sysmenu", string, constraintType::style, "sysmenu"},
    {"sysmenu,minbox", string, constraintType::style, "sysmenu,minbox"},
    {"x", string, constraintType::style, "error 8283: Not a valid window style: x."},
    {"viewer", string, constraintType::window, "Viewer"},
    {"button", string, constraintType::window, "error 8227: Not a valid window object: Button."},
    {"default", string, constraintType::cursor, "1"},
    {"12", string, constraintType::cursor, "12"},
    {"45", string, constraintType::cursor, "error 8226: Not a valid cursor type: 45."},
    {"x", string, constraintType::cursor, "error 8226: Not a valid cursor type: x."},
    {"x", string, constraintType::queryOrConnection, "error 8258: Not a valid query: x."},
    {"", string, constraintType::graphicDrawStyles, ""},
    {"x", string, constraintType::graphicDrawStyles,
     "error 8298: Not a valid drawing style for a button graphic: x."},
    {"openHead,none", string, constraintType::lineEndStyles, "openHead,none"},
    {"openHead", string, constraintType::lineEndStyles, "error 8309: Not a valid line end style: openHead."},
    {"x,y", string, constraintType::lineEndStyles, "error 8309: Not a valid line end style: x."},
    {"1,2", string, constraintType::lineEndSizes, "1,2"},
    {"1,10", string, constraintType::lineEndSizes, "error 8310: Not a valid line end size: 10."},
    {"button", string, constraintType::graphicOrQuery, "Button"},
    {"button", string, constraintType::anyGraphic, "Button"},
    {"x", string, constraintType::anyGraphic, "error 8040: Not a graphic object: x."},
    {"home", string, constraintType::caretLocation, "home"},
    {"1,2", string, constraintType::caretLocation, "1,2"},
    {"x", string, constraintType::caretLocation, "error 8314: Not a valid caret location: x"},
    {"1,2", string, constraintType::anyPoint, "1,2"},
    {"1,2,3,4", string, constraintType::anyRect, "1,2,3,4"},
    {"x", string, constraintType::anyString, "x"},
    {"page", string, constraintType::bookOrLayer, "Page"},
    {"x", string, constraintType::bookOrLayer, "error 8147: Not a book, page or background: x."},
    {"statusbar", string, constraintType::hideable, "statusbar"},
    {"button", string, constraintType::hideable, "Button"},
    {"x", string, constraintType::hideable, "error 8326: Not a window or object that can be hidden: x."},
    {"page", string, constraintType::pageOrGraphic, "Page"},
    {"background", string, constraintType::pageOrGraphic,
     "error 8329: Not a page or graphic object: Background."},
    {"line", string, constraintType::pageOrGraphic, "Line"},
    {"statusbar,button", string, constraintType::hideableObjects, "statusbar,Button"},
    {"viewer", string, constraintType::viewer, "Viewer"},
    {"line", string, constraintType::viewer, "error 8343: Not a window: Line."},
    {"none", string, constraintType::sizeLimit, "none"},
    {"1,2", string, constraintType::sizeLimit, "1,2"},
    {"x", string, constraintType::sizeLimit, "error 8341: Not a valid minimum or maximum size: x."},
    {"center", string, constraintType::defaultPosition, "center"},
    {"sizetopage", string, constraintType::defaultClientSize, "sizetopage"},
    {"a,b", string, constraintType::listOrArray, "a,b"},
    {"x", string, constraintType::nothing, "error 8047: Value \"x\" is not valid in this context."},
    {"viewer", string, constraintType::parentWindow, "Viewer"},
    {"", string, constraintType::parentWindow, ""},
    {"ON", string, keywordType::bool_, "true"},
    {"false", string, keywordType::bool_, "false"},
    {"yes", string, keywordType::bool_, "error 8136: Not true or false: yes."},
    {"text", string, keywordType::recType, "error 8138: Not a valid text format: text."},
    {"fixed", string, keywordType::recType, "fixed"},
    {"nonsense", string, keywordType::recType, "error 8138: Not a valid text format: nonsense."},
    {"plain", string, keywordType::fontStyle, "regular"},
    {"bold", string, keywordType::fontStyle, "bold"},
    {"6", string, keywordType::lineStyle, "6"},
    {"5", string, keywordType::lineStyle, "error 8220: Not a valid line style: 5."},
    {"0", string, keywordType::lineStyle, "none"},
    {"dotted", string, keywordType::lineStyle, "dotted"},
    {"128", string, keywordType::pattern, "128"},
    {"129", string, keywordType::pattern, "error 8196: Not a valid pattern: 129."},
    {"253", string, keywordType::pattern, "none"},
    {"solidFill", string, keywordType::pattern, "solidFill"},
    {"BUTTON", string, keywordType::objectType, "Button"},
    {"x", string, keywordType::objectType, "error 8243: Not a valid object or object type: x."},
    {"1.5", string, keywordType::spacing, "1.5"},
    {"1.50", string, keywordType::spacing, "1.5"},
    {"1.25", string, keywordType::spacing, "error 8221: Not a valid line spacing style: 1.25."},
    {"44", string, keywordType::cursorType, "44"},
    {"45", string, keywordType::cursorType, "error 8226: Not a valid cursor type: 45."},
    {"default", string, keywordType::cursorType, "1"},
    {"none", string, keywordType::cursorType, "none"},
    {"character", string, keywordType::fillType, "char"},
    {"char", string, keywordType::fillType, "char"},
    {"long", string, keywordType::valueType, "LONG"},
    {"clip", string, keywordType::resType, "clip"},
    {"magnify", string, keywordType::sysTool, "magnify"},
    {"end", string, keywordType::caretLocationWord, "end"},
    {"Win95", string, keywordType::controlStyle, "Win95"},
    {"nowhere", string, keywordType::windowName, "error 8227: Not a valid window object: nowhere."},
    {"0,100,0", valueType::color, valueType::rgbColor, "255,255,255"},
    {"255,0,0", valueType::rgbColor, valueType::color, "0,50,100"},
    {"0,0,255", valueType::rgbColor, valueType::color, "240,50,100"},
    {"5", valueType::integer, valueType::stack, "5"},
    {"5", valueType::integer, valueType::color, "error 8027: Not a valid color: 5."},
    {"5", valueType::stack, constraintType::int_, "5"},
    {"5,6", valueType::stack, constraintType::int_, "error 8144: Not a number: 5,6."},
    {"3,4", valueType::stack, valueType::point, "3,4"},
    {"3,4,5", valueType::stack, valueType::point, "error 8146: Not a valid list of two numbers: 3,4,5."},
    {"1,2,3,4", valueType::stack, valueType::rect, "1,2,3,4"},
    {"1,2,3", valueType::stack, valueType::rgbColor, "1,2,3"},
    {"1,2", valueType::point, valueType::stack, "1,2"},
    {"1,2", valueType::point, valueType::rect, "error 8042: Not a valid list of four numbers: 1,2."},
    {"1,2", valueType::point, valueType::string, "1,2"},
    {"2.5", valueType::double_, valueType::integer, "3"},
    {"-2.5", valueType::double_, valueType::integer, "-2"},
    {"-2.6", valueType::double_, valueType::longInteger, "-3"},
    {"true", keywordType::bool_, constraintType::int_, "error 8144: Not a number: true."},
    {"true", keywordType::bool_, valueType::string, "true"},
    {"button", valueType::graphic, valueType::stack, "Button"},
    {"button", valueType::graphic, constraintType::number, "error 8144: Not a number: Button."},
    {"3/4/1999", valueType::date, valueType::time, "error 8049: Not a time: 3/4/99."},
    {"7", valueType::integer, keywordType::pattern, "7"},
    {"", valueType::stack, valueType::string, ""},
    {"a,,b", valueType::stack, valueType::string, "a,,b"},
};

// Takes the rows in order on one call record.
TEST_F(ConversionTest, Table) {
    // EXPECT lets the loop go on after a failure, so one run reports every row that differs. The
    // type codes are widened to int so that they are printed as numbers.
    for (const auto &c : cases)
        EXPECT_EQ(converted(c.text, c.first, c.wanted), c.result)
            << c.text << " as " << int{c.first} << " as " << int{c.wanted};
}

// Checks the template that hands out C++ forms. A small integer that the wanted type accepts takes
// its short path without a Native; the texts, reals and keywords here go the long way through the
// variant.
TEST_F(ConversionTest, GivesTheFormsOfCpp) {
    // Rounds to the nearest number: -3.2 plus a half is -2.7, and the next lower whole number is
    // -3.
    EXPECT_EQ(VALUEASC<int16_t>(call, constraintType::int_, text("-3.2")), int16_t{-3});
    // 4e9 lies above the largest signed 32-bit number but below 4294967295, so it shows that a
    // dword is handled without a sign on the whole way.
    EXPECT_EQ(VALUEASC<uint32_t>(call, constraintType::dword, VALUENEWDOUBLE(call, 4e9)), 4000000000u);
    EXPECT_EQ(VALUEASC<double>(call, valueType::double_, text("0.25")), 0.25);
    EXPECT_EQ(VALUEASC<Point>(call, valueType::point, text("3,4")), (Point{3, 4}));
    // A keyword comes out as its number within its keyword type, here 3 for "bottom".
    EXPECT_EQ(VALUEASC<uint16_t>(call, keywordType::align, text("bottom")), uint16_t{3});
    // A string view is no integral form, so even a small integer has to be converted to text
    // first. The view points to characters it does not own and must not outlive them.
    EXPECT_EQ(VALUEASC<std::string_view>(call, valueType::string, Value::integer(12)), "12");
    // Null is acceptable as a string and gives an empty view, whereas the table shows it failing
    // as a number.
    EXPECT_EQ(VALUEASC<std::string_view>(call, valueType::string, nullValue), "");
    // Hue 0 with lightness 50 and saturation 100 is pure red. The result 0xFF shows that red is
    // kept in the lowest byte.
    EXPECT_EQ(VALUEASC<uint32_t>(call, valueType::color, text("0,50,100")), 0xFFu);
    // Such a value carries a number and a text together: asked for as an int it gives 3, and shown
    // to the user it gives "center".
    const Value option = VALUENEWPROPENUM(call, 3, "center");
    EXPECT_EQ(VALUEASC<int16_t>(call, constraintType::int_, option), int16_t{3});
    EXPECT_EQ(shown(option), "center");
    // The empty optional only says that the conversion failed; the reason is in the call record,
    // where the next line looks for it.
    EXPECT_FALSE(VALUEASC<int16_t>(call, constraintType::int_, text("x")));
    EXPECT_EQ(call.error.number, 8144);
}

// Errors that follow from an earlier one must not hide it, so a second failure leaves the record
// untouched until someone resets it.
TEST_F(ConversionTest, TheFirstErrorStaysUntilItIsReset) {
    // Records the error for the range of a word. The failure on the next line has a different
    // message, so the check after it can tell which one was kept.
    VALUEAS(call, constraintType::word, Value::integer(-1));
    VALUEAS(call, valueType::point, text("x"));
    EXPECT_EQ(call.error.message, "Outside the range 0 to 65535: -1.");
    // Needed before each further part of this test, since otherwise the error already recorded
    // would win over the new one.
    CDBRESETPLERR(call);
    EXPECT_FALSE(call.error);

    // Number 255 marks an error that stops the script without telling the user, so its kind is
    // silent and the text passed along is dropped.
    CDBSETPLERR(call, 255, "never shown");
    EXPECT_EQ(call.error.kind, ScriptError::Kind::silent);
    EXPECT_EQ(call.error.message, "");
    CDBRESETPLERR(call);
    // When the value has no text, the message keeps its placeholder. Failing to show a value must
    // not replace the error that was being reported.
    CDBSETPLERR(call, 8139, Value(valueType::connection, 0)); // cannot be shown
    EXPECT_EQ(call.error.message, "Not a string: %.100s.");
    CDBRESETPLERR(call);
    {
        // Errors recorded while this object lives are taken back when it goes out of scope. It
        // needs a name: an unnamed one would end in the same statement, before the conversion
        // runs.
        const TryOnly attempt(call);
        VALUEAS(call, valueType::point, text("x"));
    }
    // Must stand outside the block, because the error is dropped only when the block ends.
    EXPECT_FALSE(call.error);
}

// Checks which of integer, long integer and real is chosen for a number. From a real, a form is
// used only when the number lies strictly inside its limits, so the limits themselves move on to
// the next larger form.
TEST_F(ConversionTest, NumbersTakeTheSmallestFormThatHoldsThem) {
    const struct {
        // 33554430 is still an integer, while 33554431, which is 2 to the 25th less one, already
        // becomes a long integer. In the same way 2147483646 is a long integer and 2147483647
        // stays a real.
        double number;
        TypeCode type;
    } forms[] = {{33554430, valueType::integer},   {33554431, valueType::longInteger},
                 {-0.0, valueType::integer},       {2147483646, valueType::longInteger},
                 {2147483647, valueType::double_}, {0.5, valueType::double_},
                 {-33554431, valueType::integer},  {-33554432, valueType::longInteger}};
    for (const auto &form : forms) {
        // The result type depends on the number alone: 0.5 needs a real, and -0.0 becomes the
        // integer 0.
        const Value value = VALUENEWFROMDOUBLE(call, form.number);
        EXPECT_EQ(value.type(), form.type) << form.number;
        // Whatever form was chosen, no digit may be lost. Negative and positive zero compare
        // equal, so the lost sign of -0.0 passes.
        EXPECT_EQ(realOf(call, value), form.number);
    }
    // Coming from a long, the lower limit itself still counts as an integer, unlike the same
    // number coming from a real in the table above.
    EXPECT_EQ(VALUENEWFROMLONG(call, -33554432).type(), valueType::integer);
    // With this set, a number with a fraction is refused instead of rounded. The refusal is quiet:
    // 2.5 gives no number and records no error, while 3 passes.
    call.integralOnly = true;
    EXPECT_FALSE(VALUEROUND(call, 2.5));
    EXPECT_EQ(VALUEROUND(call, 3), 3);
    EXPECT_FALSE(call.error);
    // A real value must be finite; infinity is reported as an overflow at the moment the value
    // would be made.
    EXPECT_EQ(shown(VALUENEWDOUBLE(call, INFINITY)), "error 8110: Error: Overflow.");
}

// Whatever a script shows as a number, it also reads, as exactly as 15 digits allow.
TEST_F(ConversionTest, RealsReadBackFromTheirTexts) {
    // The fixed seed gives the same numbers on each run, so a failure can be repeated.
    std::mt19937_64 random(7);
    for (int i = 0; i < 20'000; ++i) {
        double number;
        const uint64_t bits = random();
        // Taking random bits as a real spreads the numbers over the whole range of exponents,
        // which random numbers from an interval would not do. Copying the bytes is the permitted
        // way to look at them as another type.
        std::memcpy(&number, &bits, sizeof number);
        // Every second round uses an everyday number instead. The shift leaves 24 bits with sign,
        // so the result lies between -8388.608 and 8388.607 and has at most three decimals.
        if (i % 2) number = static_cast<double>(static_cast<int64_t>(bits) >> 40) / 1000;
        // Random bits can also form infinities and values that are no number, which have no text
        // to read back. Zero and numbers too close to it are left out by the same line.
        if (!std::isfinite(number) || std::abs(number) < 1e-300) continue;
        const std::string text = textOfReal(number);
        const std::optional<double> back = LPSTRTODOUBLE(call, text);
        ASSERT_TRUE(back) << text;
        char exact[32];
        // One digit before the point and 14 after it make 15 significant digits. The longest
        // result takes 22 characters and the closing zero, so the buffer has room.
        snprintf(exact, sizeof exact, "%.14e", number);
        // A real may need 17 digits to come back exactly, so the random ones are compared with
        // their own value rounded to 15 digits, not with the number itself.
        ASSERT_EQ(*back, strtod(exact, nullptr)) << text;
        // These numbers have at most seven significant digits, so 15 are more than enough and they
        // must come back without any difference.
        if (i % 2) {
            ASSERT_EQ(*back, number) << text;
        }
    }
    // The largest power of ten that 15 digits can write out in full; the table shows 1e15 already
    // with an exponent.
    EXPECT_EQ(textOfReal(100000000000000), "100000000000000");
    EXPECT_EQ(textOfReal(-1234567.25), "-1234567.25");
    // The digits go on without end, so the fifteenth is rounded up from 6 to 7.
    EXPECT_EQ(textOfReal(2.0 / 3), "0.666666666666667");
    EXPECT_EQ(textOfReal(1e-300), "1e-300");
}

// Sends random colors through their text of hue, lightness and saturation and compares red, green
// and blue afterwards.
TEST_F(ConversionTest, ColorsKeepTheirLightnessAndSaturationOnTheWayThroughText) {
    std::mt19937 random(3);
    for (int i = 0; i < 20'000; ++i) {
        // The mask keeps the three color bytes and clears the highest one.
        const uint32_t color = random() & 0xFFFFFF;
        // The text is made and read by the general calls, so this covers the same way that a
        // script takes when it stores a color as text.
        const Value back =
            VALUEFROMSTRING(call, valueType::color, VALUETOSTRING(call, VALUENEWCOLOR(call, color, false)));
        // Goes through the three channels, one byte each. Converting to the other color model and
        // back rounds, so a channel may be off by up to 2 of 255.
        for (int shift = 0; shift < 24; shift += 8)
            ASSERT_NEAR(static_cast<int>(color >> shift & 0xFF),
                        static_cast<int>(back.payload() >> shift & 0xFF), 2)
                << color;
    }
}

// Checks that texts of numbers, dates and times follow the national settings, and that the
// settings of a call go before them.
TEST_F(ConversionTest, FollowsTheNationalConventions) {
    // Naming the pair once is enough for the list to find its element type. The entries ask for
    // day before month, a 24-hour clock with a leading zero, a point between the parts of a time,
    // and no mark for the morning. They must be written before the first conversion below.
    for (const auto &[key, value] : {std::pair{"sCurrency", "DM"},
                                     {"sShortDate", "dd.MM.yyyy"},
                                     {"sTime", "."},
                                     {"iTime", "1"},
                                     {"iTLZero", "1"},
                                     {"s1159", ""}})
        platform::WriteProfileString("intl", key, value);
    // The currency mark may follow the number after a blank, and its case does not matter.
    EXPECT_EQ(converted("5 dm", string, constraintType::int_), "5");
    // Once the mark is "DM", the dollar sign is an ordinary wrong character, though it was
    // accepted in the table.
    EXPECT_EQ(converted("$5", string, constraintType::int_), "error 8144: Not a number: $5.");
    // Reading is more lenient than writing: a single digit and a blank are accepted, but the
    // result has two digits for day and month as the format demands.
    EXPECT_EQ(converted("4. 3.1999", string, valueType::date), "04.03.1999");
    EXPECT_EQ(converted("7.05.09", string, valueType::time), "07.05.09");

    // The call record holds only the address of these settings. So the format assigned after the
    // pointer still counts, and the object has to exist for as long as conversions use it.
    ValueSettings german;
    call.settings = &german;
    german.dateFormat = "d. M yyyy";
    // A single M stands for the full name of the month when written, yet the short form "dec" is
    // understood when read.
    EXPECT_EQ(converted("24. dec 1999", string, valueType::date), "24. December 1999");
}

// Checks pictures, the patterns for dates and times, in both directions: fixed examples first,
// then random dates that are written, read and written again.
TEST_F(ConversionTest, PicturesWriteAndReadDatesAndTimes) {
    // An afternoon hour and one-digit parts, so that 12-hour clocks, leading zeros and the order
    // of day and month all show in the text.
    const Date date{1999, 2, 3, {14, 5, 6}};
    const struct {
        std::string_view picture, text;
        // What the text alone can tell. Parts that the picture leaves out are not restored:
        // without a time the result is midnight, and without seconds these are zero.
        Date readsAs;
    } pictures[] = {
        {"MMM d, yyyy", "Feb 3, 1999", {1999, 2, 3, {}}},
        {"M dd yy", "February 03 99", {1999, 2, 3, {}}},
        {"m/d/y h:min:sec AMPM", "2/3/1999 2:05:06 PM", date},
        {"yyyy-mm-dd hh24.min", "1999-02-03 14.05", {1999, 2, 3, {14, 5, 0}}},
        {"seconds", "918050706", date},
        {"{d} of M", "3 of February", {1999, 2, 3, {}}}, // of the current year
    };
    // The example without a year takes the current one, so the clock must be set before the loop
    // or the result would change from year to year.
    platform::setDate({1999, 12, 31});
    for (const auto &p : pictures) {
        // Writing starts from the same full date for each picture. For "seconds", 10625 days since
        // the start of 1970 make 918000000, and 14:05:06 adds 50706, which gives 918050706.
        EXPECT_EQ(STRINGFROMDATEWITHFMT(call, date, p.picture), std::string(p.text));
        EXPECT_EQ(PSTRTODATEWITHFMT(call, p.text, p.picture), p.readsAs) << p.picture;
    }
    // Whatever is written can be read.
    std::mt19937 random(1);
    // Each round takes one random date through all the pictures of the inner loop.
    for (int i = 0; i < 2000; ++i) {
        // The result is narrowed to one byte, so count must not exceed 256; the largest used here
        // is 200.
        const auto below = [&](unsigned count) { return static_cast<uint8_t>(random() % count); };
        const auto year = static_cast<uint16_t>(1900 + below(200));
        // Days stop at 28 so that the date exists in every month, February included. The values in
        // braces are worked out from left to right, so the seed fixes the dates.
        const Date any{
            year, uint8_t(1 + below(12)), uint8_t(1 + below(28)), {below(24), below(60), below(60)}};
        // Several pictures have no separators, so reading must know from the picture how many
        // digits belong to each part.
        for (const std::string_view picture : {"yymmdd", "yyyymmddhh24minsec", "ddMMMyy", "m/d/yy",
                                               "h24:min:sec AMPM", "hh:minAMPM", "seconds"}) {
            // The text is taken out without a test because writing a valid date is expected to
            // succeed.
            const std::string written = *STRINGFROMDATEWITHFMT(call, any, picture);
            const std::optional<Date> read = PSTRTODATEWITHFMT(call, written, picture);
            ASSERT_TRUE(read) << picture << ": " << written;
            // The texts are compared, not the dates, since most pictures drop something: "yymmdd"
            // keeps neither the century nor the time. What the picture does hold must come out the
            // same again.
            ASSERT_EQ(STRINGFROMDATEWITHFMT(call, *read, picture), written);
            // This picture alone holds the full date and time, so here the date itself must
            // return. The years 1900 to 2099 lie on both sides of 1970, so the count may also be
            // below zero.
            if (picture == "seconds") {
                ASSERT_EQ(read, any);
            }
        }
    }
    // With h the clock has 12 hours, so 14 is refused even though the mark PM would agree with it.
    EXPECT_FALSE(PSTRTODATEWITHFMT(call, "14:05 PM", "h:min AMPM"));
    // The text fits the picture, but the day does not exist in that month, so the date as a whole
    // is checked as well.
    EXPECT_FALSE(PSTRTODATEWITHFMT(call, "Feb 30, 1999", "MMM d, yyyy"));
    // The date is checked before it is written: month 13 fails although the picture asks for the
    // day only.
    EXPECT_FALSE(STRINGFROMDATEWITHFMT(call, {1999, 13, 1, {}}, "d"));
    // The hour 0 is written as 12 on a 12-hour clock.
    EXPECT_EQ(STRINGFROMTIMEWITHFMT(call, {0, 5, 0}, "h:min AMPM"), "12:05 AM");
    // Takes both texts as dates and answers below zero when the first is the earlier one.
    EXPECT_LT(VALUECOMPAREDATE(call, text("2/3/99"), text("2/4/99")), 0);
}

} // namespace
} // namespace engine
