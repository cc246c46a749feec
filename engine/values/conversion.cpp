#include "engine/values/conversion.h"

#include "data/classes.h"
#include "data/lookup.h"
#include "engine/values/arrays.h"
#include "engine/values/colors.h"
#include "engine/values/dates.h"
#include "engine/values/keywords.h"
#include "engine/values/lists.h"
#include "engine/values/numbers.h"
#include "engine/values/objects.h"
#include "engine/values/operations.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace engine {
namespace {

const data::ConstraintType &constraint(TypeCode type) {
    return data::constraintTypes[type - constraintType::number];
}

bool accepts(TypeCode wanted, Value value) {
    if (!isConstraintType(wanted)) return false;
    const TypeCode type = value.type() == valueType::keyword ? value.keywordType() : value.type();
    return std::ranges::find(constraint(wanted).accepts, type) != constraint(wanted).accepts.end();
}

// Types that a number becomes without going through text.
bool isNumeric(TypeCode type) {
    return type == valueType::integer || type == valueType::longInteger || type == valueType::double_ ||
           (type >= constraintType::number && type <= constraintType::plusLong) ||
           type == constraintType::nonZeroWord || type == constraintType::lineEndSize ||
           type == constraintType::float_;
}

template<class Datum>
const Datum &datumOf(const CallRecord &call, Value value) {
    return *reinterpret_cast<const Datum *>(HEAPVALUETOPOINTER(*call.heap, value));
}

Value newTextOf(CallRecord &call, int64_t number) {
    char text[24];
    const char *end = std::to_chars(text, text + sizeof text, number).ptr;
    return VALUENEWSTRING(call, {text, static_cast<size_t>(end - text)});
}

// ---- Numbers into the numeric types ----

// A real that is whole, and fits, counts as an integer.
Number numberOf(double real) {
    const auto whole = real >= INT32_MIN && real <= INT32_MAX ? static_cast<int32_t>(real) : 0;
    return whole == real ? Number{true, whole} : Number{false, 0, real};
}

// A number as the wanted type takes it; nothing when it is out of range. Records nothing.
std::optional<Number> fitNumber(CallRecord &call, TypeCode wanted, Number number) {
    if (wanted == valueType::double_ || wanted == constraintType::float_)
        return Number{false, 0, number.isInteger ? number.integer : number.real};
    if (wanted == constraintType::number) return number;
    const std::optional<double> whole =
        number.isInteger ? std::optional<double>(number.integer) : roundedReal(call, number.real);
    const bool bounded = isConstraintType(wanted);
    const double low = bounded ? static_cast<double>(constraint(wanted).low) : INT32_MIN;
    const double high = bounded ? static_cast<double>(constraint(wanted).high) : INT32_MAX;
    if (!whole || !(*whole >= low && *whole <= high)) return std::nullopt;
    return numberOf(*whole);
}

std::optional<Number> numberOf(CallRecord &call, Value value) {
    if (value.type() == valueType::integer) return Number{true, value.integer()};
    if (value.type() == valueType::longInteger) return Number{true, datumOf<int32_t>(call, value)};
    if (value.isNumber()) return numberOf(realOf(call, value));
    if (value.type() == valueType::propertyEnumeration) return numberOf(call, PROPENUMTOINTEGER(call, value));
    return std::nullopt;
}

Value valueOf(CallRecord &call, const Number &number) {
    return number.isInteger ? VALUENEWFROMLONG(call, number.integer) : VALUENEWFROMDOUBLE(call, number.real);
}

Native nativeOf(TypeCode wanted, const Number &number) {
    const double real = number.isInteger ? number.integer : number.real;
    switch (wanted) {
    case constraintType::int_:
    case constraintType::plusInt:
    case constraintType::lineEndSize: return static_cast<int16_t>(number.integer);
    case constraintType::word:
    case constraintType::nonZeroWord: return static_cast<uint16_t>(number.integer);
    case constraintType::dword: return static_cast<uint32_t>(real);
    case constraintType::number: return number;
    case constraintType::float_: return static_cast<float>(real);
    case valueType::double_: return real;
    }
    return number.integer;
}

// ---- The further tests of the constraint types ----

uint16_t classOf(CallRecord &call, Value object) {
    return (object.isObject() ? referenceOf(call, object) : object).referenceClass();
}

bool isOneOf(uint16_t number, std::initializer_list<uint16_t> numbers) {
    return std::ranges::find(numbers, number) != numbers.end();
}

bool isHotword(uint16_t classId) {
    return isOneOf(classId, {data::objectClass::Hotword, data::objectClass::RHOTWORD});
}

// An object that can be selected lies in the page or background that is being edited; one that can be dragged
// in either of them.
bool liesInLayer(CallRecord &call, TypeCode wanted, Value value) {
    const Value object = value.isObject() ? referenceOf(call, value) : value;
    const uint16_t classId = object.referenceClass();
    const bool toDrag = wanted == constraintType::draggable;
    if (object.type() == valueType::bookReference || classId == data::objectClass::Background) return false;
    if (classId == data::objectClass::Viewer) return !toDrag;
    if (toDrag && isHotword(classId)) return false;
    if (classId == data::objectClass::RecordField && !toDrag && !call.editsBackground) return false;
    EngineReferences &references = engineReferences();
    const Value edited = call.editsBackground ? call.background : call.page;
    const Value other = call.editsBackground ? call.page : call.background;
    return references.sameLayer(call, object, edited) ||
           (toDrag && references.sameLayer(call, object, other));
}

// A list whose elements all have a type; a list of one element may stand for that element.
Value checkElements(CallRecord &call, TypeCode elementType, Value value) {
    if (!isList(value)) return VALUEAS(call, elementType, value);
    const uint32_t count = STACKGETSIZE(call, value);
    Value result = value;
    for (uint32_t i = 0; i < count; ++i) {
        const Value element = STACKELEMENT(call, value, i);
        const Value converted = VALUEAS(call, elementType, element);
        if (!converted || count == 1) return converted;
        if (converted == element) continue;
        if (result == value) result = copyOf(call, call.frame, value); // the list itself stays as it is
        if (!result || !STACKSETELEMENT(call, result, i, converted)) return noValue;
    }
    return result;
}

Value checkPair(CallRecord &call, TypeCode elementType, Value value) {
    return STACKGETSIZE(call, value) == 2 ? checkElements(call, elementType, value) : noValue;
}

// The value as the wanted type takes it, which accepts its type; noValue when it does not pass.
Value passing(CallRecord &call, TypeCode wanted, Value value) {
    namespace object = data::objectClass;
    const auto when = [value](bool passes) { return passes ? value : noValue; };
    const bool isGraphic = value.type() == valueType::graphic || value.type() == valueType::graphicReference;
    const uint16_t classId = value.isObject() || value.isEngineReference() ? classOf(call, value) : 0;
    const uint16_t keyword = value.type() == valueType::keyword ? value.keywordNumber() : 0;

    switch (wanted) {
    case constraintType::windowOrGraphic: return when(!isGraphic || !isHotword(classId));
    case constraintType::selectable:
    case constraintType::draggable: return when(liesInLayer(call, wanted, value));
    case constraintType::fieldish: return when(classInformation().holdsText(classId));
    case constraintType::captioned: return when(classInformation().hasCaption(classId));
    case constraintType::textish: return when(classInformation().hasCaption(classId) || isHotword(classId));
    case constraintType::bookOrButton: return when(!isGraphic || classId == object::Button);
    case constraintType::button: return when(classId == object::Button);
    case constraintType::buttonOrHotword: return when(classId == object::Button || isHotword(classId));
    case constraintType::plainGraphic: return when(!isHotword(classId));
    case constraintType::backgroundOrGraphic:
        return when(isGraphic ? !isHotword(classId) : classId == object::Background);
    case constraintType::page: return when(classId == object::Page);
    case constraintType::bookOrPage: return when(isOneOf(classId, {object::Book, object::Page}));
    case constraintType::background: return when(classId == object::Background);
    case constraintType::bookOrBackground: return when(isOneOf(classId, {object::Book, object::Background}));
    case constraintType::pageOrGraphic: return when(isGraphic || classId == object::Page);
    case constraintType::container:
        return when(!isGraphic || isOneOf(classId, {object::Field, object::Group, object::RecordField}));
    case constraintType::window:
    case constraintType::viewer: return when(classId == object::Viewer);
    case constraintType::parentWindow: return when(value.isNull() || classId == object::Viewer);

    case constraintType::selectableObjects: return checkElements(call, constraintType::selectable, value);
    case constraintType::objects: return checkElements(call, constraintType::propObject, value);
    case constraintType::points: return checkElements(call, valueType::point, value);
    case constraintType::fileObjects: return checkElements(call, constraintType::fileObject, value);
    case constraintType::fields:
        return value.isNull() ? value : checkElements(call, constraintType::fieldish, value);
    case constraintType::hideableObjects: return checkElements(call, constraintType::hideable, value);
    case constraintType::lineEndStyles: return checkPair(call, keywordType::lineEndStyle, value);
    case constraintType::lineEndSizes: return checkPair(call, constraintType::lineEndSize, value);
    case constraintType::graphicDrawStyles: return checkElements(call, keywordType::graphicDrawStyle, value);
    case constraintType::style:
        if (STACKGETSIZE(call, value) == 1 && STACKELEMENT(call, value, 0).isNull()) return value;
        return checkElements(call, keywordType::windowStyleBit, value);

    case constraintType::drawable:
        return when(!isOneOf(keyword, {object::Book, object::Background, object::Page, object::Group,
                                       object::PaintObject, object::Hotword, object::RHOTWORD,
                                       object::Picture, object::WINDOWSEG, object::Viewer, object::ICONRESTAB,
                                       object::ICONRESSEG, object::ICONRES}));
    case constraintType::twoPointType:
        return when(keyword >= 58 ||
                    isOneOf(keyword, {object::Rectangle, object::Button, object::Field, object::Ellipse,
                                      object::RoundedRectangle, object::Line, object::Polygon,
                                      object::RecordField, object::Stage, object::ComboBox, object::OLE}));
    case constraintType::threePointType:
        return when(isOneOf(keyword, {object::Arc, object::Pie, object::Curve}));
    case constraintType::vertexType:
        return when(isOneOf(keyword, {object::IrregularPolygon, object::AngledLine, object::Curve}));

    case constraintType::pointer:
        return value.type() == valueType::point ? value : copyOf(call, call.frame, value);
    }
    return value;
}

bool keepsOwnError(TypeCode wanted) {
    return isOneOf(wanted, {constraintType::pointer, constraintType::cursor, constraintType::caretLocation,
                            constraintType::sizeLimit, constraintType::defaultPosition,
                            constraintType::defaultClientSize});
}

// ---- Conversion by way of text ----

Value fromText(CallRecord &call, TypeCode wanted, Value text) {
    if (wanted == valueType::string) return text;
    if (!isConstraintType(wanted)) return VALUEFROMSTRING(call, wanted, text);

    const bool before = std::exchange(call.numberRefused, false);
    Value found;
    {
        const TryOnly attempt(call);
        for (const TypeCode type : constraint(wanted).accepts)
            if ((found = VALUEFROMSTRING(call, type, text))) break;
    }
    const bool noNumber = std::exchange(call.numberRefused, before);
    if (found) return VALUECHECK(call, wanted, found);
    RaiseConversionError(call, noNumber && !keepsOwnError(wanted) ? constraintType::number : wanted, text);
    return noValue;
}

Value convertList(CallRecord &call, TypeCode wanted, Value list, bool &done) {
    done = true;
    if (wanted == valueType::point) {
        const std::optional<Point> point = pointFromList(call, list);
        return point ? VALUENEWPOINT(call, *point) : noValue;
    }
    if (wanted == valueType::rect) {
        const std::optional<Rect> rect = rectFromList(call, list);
        return rect ? VALUENEWRECT(call, *rect) : noValue;
    }
    if (STACKGETSIZE(call, list) == 1) {
        const Value element = STACKELEMENT(call, list, 0);
        if ((element.isNumber() && isNumeric(wanted)) || accepts(wanted, element))
            return VALUECHECK(call, wanted, element);
    }
    done = false;
    return noValue;
}

Value convert(CallRecord &call, TypeCode wanted, Value value) {
    if (value.isNumber() && isNumeric(wanted)) return VALUECHECK(call, wanted, value);
    if (wanted == valueType::stack && !value.isText()) {
        const Value list = VALUENEWSTACK(call);
        return list && (value.isNull() || STACKPUSHONE(call, list, value)) ? list : noValue;
    }
    if (value.type() == valueType::stack && wanted != valueType::rgbColor && wanted != valueType::color) {
        bool done;
        const Value result = convertList(call, wanted, value, done);
        if (done) return result;
    }
    if ((value.type() == valueType::color && wanted == valueType::rgbColor) ||
        (value.type() == valueType::rgbColor && wanted == valueType::color))
        return {wanted, value.payload()};
    if (value.isNull() && isOneOf(wanted, {constraintType::fileObjects, constraintType::graphicDrawStyles}))
        return value; // none of them
    const Value text = VALUETOSTRING(call, value);
    return text ? fromText(call, wanted, text) : noValue;
}

} // namespace

void RaiseConversionError(CallRecord &call, TypeCode wanted, Value value) {
    uint16_t error = 0;
    if (isValueType(wanted))
        error = data::valueTypes[wanted].error;
    else if (isConstraintType(wanted))
        error = constraint(wanted).error;
    else if (const data::KeywordType *set =
                 data::find(data::keywordTypes, &data::KeywordType::number, wanted))
        error = set->error;
    CDBSETPLERR(call, error, value);
}

Value VALUEAS(CallRecord &call, TypeCode wanted, Value value) {
    if (value.type() == wanted || (value.type() == valueType::keyword && value.keywordType() == wanted))
        return value;
    if (accepts(wanted, value)) {
        Value checked;
        {
            const TryOnly attempt(call);
            checked = VALUECHECK(call, wanted, value);
        }
        if (checked) return checked;
    }
    return convert(call, wanted, value);
}

Value VALUECHECK(CallRecord &call, TypeCode wanted, Value value) {
    Value result;
    if (isNumeric(wanted)) {
        const std::optional<Number> number = numberOf(call, value);
        const std::optional<Number> fitting = number ? fitNumber(call, wanted, *number) : std::nullopt;
        if (fitting) return valueOf(call, *fitting);
    } else {
        result = passing(call, wanted, value);
    }
    if (!result) RaiseConversionError(call, wanted, value);
    return result;
}

bool VALUEASC(CallRecord &call, TypeCode wanted, Native &result, Value value) {
    if (isNumeric(wanted)) {
        // Numbers need no value in between, also those written as texts.
        std::optional<Number> number = numberOf(call, value);
        if (!number && value.isText() && isConstraintType(wanted)) {
            const std::optional<double> real = LPSTRTODOUBLE(call, textOf(call, value));
            if (!real) return false;
            number = numberOf(*real);
        }
        if (number) {
            const std::optional<Number> fitting = fitNumber(call, wanted, *number);
            if (fitting) {
                result = nativeOf(wanted, *fitting);
                return true;
            }
            RaiseConversionError(call, wanted, value);
            return false;
        }
    }
    if (wanted == valueType::string && value.isText()) {
        result = textOf(call, value);
        return true;
    }
    const Value converted = VALUEAS(call, wanted, value);
    if (!converted) return false;
    if (isNumeric(wanted)) {
        const std::optional<Number> number = numberOf(call, converted);
        result = nativeOf(wanted, number.value_or(Number{}));
        return number.has_value();
    }
    result = VALUEVALUE(call, converted);
    if (isOneOf(wanted, {valueType::book, valueType::layer, valueType::graphic}))
        engineReferences().add(std::get<Value>(result));
    return true;
}

Native VALUEVALUE(CallRecord &call, Value value) {
    switch (value.type()) {
    case valueType::name:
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
    return value;
}

// ---- Texts ----

bool appendText(CallRecord &call, std::string &text, Value value) {
    const auto numbers = [&](std::initializer_list<int> all) {
        const char *separator = "";
        for (const int number : all) {
            text.append(separator).append(std::to_string(number));
            separator = ",";
        }
        return true;
    };
    const auto append = [&](const std::optional<std::string> &part) {
        if (part) text += *part;
        return part.has_value();
    };
    switch (value.type()) {
    case valueType::name:
        if (value.isNull()) return true;
        [[fallthrough]];
    case valueType::keyword: return appendKeyword(call, text, value);
    case valueType::integer:
    case valueType::longInteger: return numbers({numberOf(call, value)->integer});
    case valueType::handlerReal:
    case valueType::stackReal:
    case valueType::double_: {
        const double real = realOf(call, value);
        if (std::isfinite(real))
            text += textOfReal(real);
        else
            recordNoNumber(call, real);
        return std::isfinite(real);
    }
    case valueType::handlerText:
    case valueType::stackText:
    case valueType::string: text += textOf(call, value); return true;
    case valueType::icon: {
        const auto &datum = datumOf<TextDatum>(call, value);
        text.append(datum.characters, strnlen(datum.characters, datum.length));
        return true;
    }
    case valueType::stackPoint:
    case valueType::point: {
        const Point point = std::get<Point>(VALUEVALUE(call, value));
        return numbers({point.x, point.y});
    }
    case valueType::rect: {
        const Rect &rect = datumOf<Rect>(call, value);
        return numbers({rect.left, rect.top, rect.right, rect.bottom});
    }
    case valueType::rgbColor: {
        const uint32_t color = value.payload();
        return numbers({static_cast<uint8_t>(color), static_cast<uint8_t>(color >> 8),
                        static_cast<uint8_t>(color >> 16)});
    }
    case valueType::color: {
        const ColorTexts parts = COLORSTRINGS(value.payload());
        text += parts.hue + ',' + parts.lightness + ',' + parts.saturation;
        return true;
    }
    case valueType::date:
        return append(
            STRINGFROMDATEWITHFMT(call, datumOf<Date>(call, value), valueSettings(call).dateFormat));
    case valueType::time:
        return append(
            STRINGFROMTIMEWITHFMT(call, datumOf<Time>(call, value), valueSettings(call).timeFormat));
    case valueType::stack: return appendList(call, text, value);
    case valueType::propertyEnumeration: return appendText(call, text, PROPENUMTOSTRING(call, value));
    case valueType::array: CDBSETPLERR(call, 8385); return false;
    case valueType::book:
    case valueType::layer:
    case valueType::graphic:
    case valueType::resourceRef:
    case valueType::bookReference:
    case valueType::layerReference:
    case valueType::graphicReference: {
        const Value shown = engineReferences().toText(call, value);
        if (shown) text += textOf(call, shown);
        return static_cast<bool>(shown);
    }
    }
    return false; // there is no datum that could be shown
}

Value VALUETOSTRING(CallRecord &call, Value value) {
    if (value.isText() || value.isNull()) return value;
    if (value.type() == valueType::integer) return newTextOf(call, value.integer());
    if (value.type() == valueType::double_ && std::isfinite(realOf(call, value))) {
        RealText text;
        return VALUENEWSTRING(call, writeReal(realOf(call, value), text));
    }
    std::string text;
    if (!appendText(call, text, value)) return noValue;
    return text.empty() ? nullValue : VALUENEWSTRING(call, text);
}

Value VALUEFROMSTRING(CallRecord &call, TypeCode type, Value text) {
    if (isKeywordType(type)) return keywordFromText(call, type, text);
    const auto failed = [&] {
        RaiseConversionError(call, type, text);
        return noValue;
    };
    const bool isNumber = isOneOf(type, {valueType::integer, valueType::longInteger, valueType::double_});
    if (text.isNull() && isNumber) {
        call.numberRefused = true;
        type = valueType::double_;
        return failed();
    }
    switch (type) {
    case valueType::name: return nameFromText(call, text);
    case valueType::string: return text;
    case valueType::integer:
    case valueType::propertyEnumeration: {
        const std::optional<int32_t> number = readInteger(call, textOf(call, text));
        if (number && *number >= smallestInteger && *number <= largestInteger) return Value::integer(*number);
        type = valueType::integer;
        return failed();
    }
    case valueType::longInteger: {
        const std::optional<int32_t> number = readInteger(call, textOf(call, text));
        return number ? VALUENEWLONG(call, *number) : failed();
    }
    case valueType::double_: {
        const std::optional<double> number = LPSTRTODOUBLE(call, textOf(call, text));
        return number ? VALUENEWDOUBLE(call, *number) : noValue;
    }
    case valueType::point: {
        const std::optional<Point> point = pointFromText(call, text);
        return point ? VALUENEWPOINT(call, *point) : noValue;
    }
    case valueType::rect: {
        const std::optional<Rect> rect = rectFromText(call, text);
        return rect ? VALUENEWRECT(call, *rect) : noValue;
    }
    case valueType::color:
    case valueType::rgbColor: {
        const std::optional<uint32_t> color = colorFromText(call, text, type == valueType::rgbColor);
        return color ? VALUENEWCOLOR(call, *color, type == valueType::rgbColor) : noValue;
    }
    case valueType::date: {
        const auto date = PSTRTODATEWITHFMT(call, textOf(call, text), valueSettings(call).dateFormat);
        return date ? VALUENEWDATE(call, *date) : noValue;
    }
    case valueType::time: {
        const auto time = PSTRTOTIMEWITHFMT(call, textOf(call, text), valueSettings(call).timeFormat);
        return time ? VALUENEWTIME(call, *time) : noValue;
    }
    case valueType::stack: return listFromText(call, text);
    case valueType::book:
    case valueType::layer:
    case valueType::graphic:
    case valueType::resourceRef:
        return text.isNull() ? failed() : engineReferences().fromText(call, type, text);
    case valueType::stackPoint: type = valueType::point; return failed();
    case valueType::array:
    case valueType::colorTable:
    case valueType::icon:
    case valueType::connection:
    case valueType::query: return failed();
    }
    return noValue;
}

// ---- Life ----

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
        if (call.heap->copyDepth == deepest) {
            CDBSETPLERR(call, 8058);
            return noValue;
        }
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
    const size_t size = ScriptHeap::headerOf(datum).size;
    void *copy = newBlock(call, size, value.type());
    return copy ? HEAPPOINTERTOVALUE(*call.heap, std::memcpy(copy, datum, size)) : noValue;
}

Value VALUECOPY(CallRecord &call, uint16_t frame, Value value) {
    const bool inHeap = value.isHeapValue() || value.type() == valueType::propertyEnumeration;
    return inHeap && HEAPVALUETOFRAME(*call.heap, value) == frame ? value : copyOf(call, frame, value);
}

void VALUEFREE(CallRecord &call, Value value) {
    if (value.isEngineReference()) return engineReferences().release(value);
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

Value releaseFrameKeeping(CallRecord &call, Value result) {
    ScriptHeap &heap = *call.heap;
    const auto below = static_cast<uint16_t>(heap.newest - 1);
    const bool leaf =
        result.isHeapValue() && !isList(result) && !result.isObject() && result.type() != valueType::array;
    std::byte datum[256];
    if (leaf && HEAPVALUETOFRAME(heap, result) == heap.newest) {
        const std::byte *block = HEAPVALUETOPOINTER(heap, result);
        const size_t size = ScriptHeap::headerOf(block).size;
        if (size <= sizeof datum) {
            // Made anew where the frame began, the result costs the frame below no memory of its own.
            std::memcpy(datum, block, size);
            HEAPRELEASEFRAME(heap);
            call.frame = below;
            void *copy = newBlock(call, size, result.type());
            return copy ? HEAPPOINTERTOVALUE(heap, std::memcpy(copy, datum, size)) : noValue;
        }
    }
    result = VALUECOPY(call, below, result);
    HEAPRELEASEFRAME(heap);
    call.frame = below;
    heap.protect(result); // whoever called the handler holds it from now on
    return result;
}

} // namespace engine
