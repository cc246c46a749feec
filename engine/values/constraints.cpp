// What a constraint type asks of a value beyond its type: the class of an object, the elements of a list, the
// word of a keyword.
#include "data/classes.h"
#include "data/lookup.h"
#include "engine/classes/names.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "engine/values/objects.h"
#include "engine/values/operations.h"

namespace engine {
namespace {

// A class number without a row in the table counts as not drawn by corners.
bool isDrawnByCorners(uint16_t classId) {
    const data::ObjectClass *const row = data::find(data::classes, &data::ObjectClass::id, classId);
    return row && row->marks & data::classMark::twoPoints;
}

// An object is asked through its reference; a value that is a reference already is asked directly.
uint16_t classOf(CallRecord &call, Value object) {
    return (object.isObject() ? referenceOf(call, object) : object).referenceClass();
}

// An object that can be selected lies in the page or background that is being edited; one that can be dragged
// in either of them.
bool liesInLayer(CallRecord &call, TypeCode wanted, Value value) {
    const Value object = value.isObject() ? referenceOf(call, value) : value;
    const uint16_t classId = object.referenceClass();
    const bool toDrag = wanted == constraintType::draggable;
    // Books and backgrounds are refused before any layer is compared.
    if (object.type() == valueType::bookReference || classId == data::objectClass::Background) return false;
    // A viewer lies in no layer that could be compared: it can be selected but not dragged.
    if (classId == data::objectClass::Viewer) return !toDrag;
    // Hotwords can be selected but not dragged.
    if (toDrag && isHotword(classId)) return false;
    // A record field can be selected only while the background is edited. Dragging it is decided
    // by the layers below.
    if (classId == data::objectClass::RecordField && !toDrag && !call.editsBackground) return false;
    EngineReferences &references = engineReferences();
    // The two layers swap roles with the editing mode. Selecting looks only at the edited one,
    // dragging at both.
    const Value edited = call.editsBackground ? call.background : call.page;
    const Value other = call.editsBackground ? call.page : call.background;
    return references.sameLayer(call, object, edited) ||
           (toDrag && references.sameLayer(call, object, other));
}

// A list whose elements all have a type; a list of one element may stand for that element.
Value checkElements(CallRecord &call, TypeCode elementType, Value value) {
    // A value that is no list is treated as the single element.
    if (!isList(value)) return VALUEAS(call, elementType, value);
    const uint32_t count = STACKGETSIZE(call, value);
    Value result = value;
    for (uint32_t i = 0; i < count; ++i) {
        const Value element = STACKELEMENT(call, value, i);
        const Value converted = VALUEAS(call, elementType, element);
        // The first element that fails makes the whole list fail. A list of one element comes back
        // as the bare converted element, not as a list. An empty list never gets here and passes
        // as it is.
        if (!converted || count == 1) return converted;
        if (converted == element) continue;
        // Copied at the first element that changes, and only then. With a point followed by the
        // text "3,4" and points wanted, element 0 is skipped, and element 1 causes the copy and is
        // replaced in it. Later changes go into the same copy, because result then differs from
        // value.
        if (result == value) result = copyOf(call, call.frame, value); // the list itself stays as it is
        if (!result || !STACKSETELEMENT(call, result, i, converted)) return noValue;
    }
    return result;
}

// Exactly two elements are required, so checkElements cannot reduce the list to a bare element
// here.
Value checkPair(CallRecord &call, TypeCode elementType, Value value) {
    return STACKGETSIZE(call, value) == 2 ? checkElements(call, elementType, value) : noValue;
}

} // namespace

// The value as the wanted type takes it, which accepts its type; noValue when it does not pass.
Value passingValue(CallRecord &call, TypeCode wanted, Value value) {
    namespace object = data::objectClass;
    // The tests below only narrow down what the accepted types let through, so many of them look
    // at graphics alone and pass everything else.
    const auto when = [value](bool passes) { return passes ? value : noValue; };
    const bool isGraphic = value.type() == valueType::graphic || value.type() == valueType::graphicReference;
    // Stays 0 for values that are neither objects nor references, so that classOf is not asked
    // about them.
    const uint16_t classId = value.isObject() || value.isEngineReference() ? classOf(call, value) : 0;
    // Keywords that name kinds of objects carry the same numbers as the classes, which lets the
    // drawing types below compare them with class numbers.
    const uint16_t keyword = value.type() == valueType::keyword ? value.keywordNumber() : 0;

    switch (wanted) {
    case constraintType::windowOrGraphic: return when(!isGraphic || !isHotword(classId));
    case constraintType::selectable:
    case constraintType::draggable: return when(liesInLayer(call, wanted, value));
    case constraintType::fieldish: return when(classInformation().holdsText(classId));
    case constraintType::captioned: return when(classInformation().hasCaption(classId));
    case constraintType::textish:
        return when(classInformation().hasCaption(classId) || classInformation().holdsText(classId) ||
                    isHotword(classId));
    // Whatever is not a graphic passes here without a look at its class.
    case constraintType::bookOrButton: return when(!isGraphic || classId == object::Button);
    case constraintType::button: return when(classId == object::Button);
    case constraintType::buttonOrHotword: return when(classId == object::Button || isHotword(classId));
    case constraintType::plainGraphic: return when(!isHotword(classId));
    // A graphic must not be a hotword, and anything else must be a background.
    case constraintType::backgroundOrGraphic:
        return when(isGraphic ? !isHotword(classId) : classId == object::Background);
    case constraintType::page: return when(classId == object::Page);
    case constraintType::bookOrPage: return when(isOneOf(classId, {object::Book, object::Page}));
    case constraintType::background: return when(classId == object::Background);
    case constraintType::bookOrBackground: return when(isOneOf(classId, {object::Book, object::Background}));
    case constraintType::pageOrGraphic: return when(isGraphic || classId == object::Page);
    // Of the graphics, only those that can hold something pass: fields, groups and record fields.
    case constraintType::container:
        return when(!isGraphic || isOneOf(classId, {object::Field, object::Group, object::RecordField}));
    case constraintType::window:
    case constraintType::viewer: return when(classId == object::Viewer);
    // Null passes too and stands for no parent.
    case constraintType::parentWindow: return when(value.isNull() || classId == object::Viewer);

    // Null passes where commands say for themselves what they make of no objects.
    case constraintType::selectableObjects:
        return value.isNull() ? value : checkElements(call, constraintType::selectable, value);
    case constraintType::objects:
        return value.isNull() ? value : checkElements(call, constraintType::propObject, value);
    case constraintType::points: return checkElements(call, valueType::point, value);
    case constraintType::fileObjects: return checkElements(call, constraintType::fileObject, value);
    case constraintType::fields:
        return value.isNull() ? value : checkElements(call, constraintType::fieldish, value);
    case constraintType::hideableObjects:
        return value.isNull() ? value : checkElements(call, constraintType::hideable, value);
    case constraintType::lineEndStyles: return checkPair(call, keywordType::lineEndStyle, value);
    case constraintType::lineEndSizes: return checkPair(call, constraintType::lineEndSize, value);
    case constraintType::graphicDrawStyles: return checkElements(call, keywordType::graphicDrawStyle, value);
    case constraintType::style:
        // A list with null as its only element passes as a list. checkElements would try to make a
        // style bit of the null and would return a bare element.
        if (STACKGETSIZE(call, value) == 1 && STACKELEMENT(call, value, 0).isNull()) return value;
        return checkElements(call, keywordType::windowStyleBit, value);

    case constraintType::drawable:
        // Defined by what is excluded: a class that is added later counts as drawable until it is
        // named here.
        return when(!isOneOf(keyword, {object::Book, object::Background, object::Page, object::Group,
                                       object::PaintObject, object::Hotword, object::RHOTWORD,
                                       object::Picture, object::WINDOWSEG, object::Viewer, object::ICONRESTAB,
                                       object::ICONRESSEG, object::ICONRES}));
    // Keywords from 58 on pass without a look at the class table; those below need the twoPoints
    // mark in their row.
    case constraintType::twoPointType: return when(keyword >= 58 || isDrawnByCorners(keyword));
    case constraintType::threePointType:
        return when(isOneOf(keyword, {object::Arc, object::Pie, object::Curve}));
    case constraintType::vertexType:
        // A curve is in this list and in the one for three points, so it passes as both.
        return when(isOneOf(keyword, {object::IrregularPolygon, object::AngledLine, object::Curve}));

    case constraintType::pointer:
        // A point is handed on as it is, anything else as a copy that belongs to the current
        // frame.
        return value.type() == valueType::point ? value : copyOf(call, call.frame, value);
    }
    // Types without a case ask nothing beyond the type of the value.
    return value;
}

} // namespace engine
