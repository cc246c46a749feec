// How the old values of properties are kept. Each form is read and set in its own way; what has none of them
// (lists, what a caller reads into memory of its own) can't be undone.
#include "engine/books/page_geometry.h"
#include "engine/classes/property_descriptions.h"
#include "engine/clients/references.h"
#include "engine/clients/target.h"
#include "engine/editing/undo.h"
#include "engine/objects/groups.h"
#include "engine/objects/hotword_class.h"
#include "engine/objects/object_points.h"
#include "engine/ole/ole_objects.h"
#include "engine/resources/resource_values.h"
#include "engine/resources/resources.h"
#include "engine/scripts/object_scripts.h"
#include "engine/text/fonts.h"
#include "engine/text/paragraphs.h"
#include "engine/text/text_undo.h"

#include <optional>
#include <variant>

namespace engine {
namespace {

// Both the request for reading and the value: formOf fills in the name, read the bytes.
struct UserProperty {
    std::string name;
    std::vector<std::byte> bytes; // none: the object hadn't got it
};
using OldValue = std::variant<std::monostate, int64_t, Rect, std::string, ObjectShape, ObjectScript,
                              FontDescription, ParagraphLook, UserProperty, KeptResource>;

// The words are kept together with their looks.
bool isInText(uint16_t number) {
    // For these a field keeps a step of its text instead of the single property.
    switch (number) {
    case property::text:
    case property::textRange:
    case property::rangeFace:
    case property::rangeSize:
    case property::rangeStyle:
    case property::rangeColor:
    case property::graphic:
    case property::makeHotword: return true;
    default: return false;
    }
}
bool recordText(CallRecord &call, std::byte *record) {
    constexpr uint16_t propertySet = 10;
    auto &field = *reinterpret_cast<data::Field *>(record);
    // Has to be made before the property is set, as it takes the text as it is now. The record
    // must be that of a field; for a hotword the caller passes its field.
    const UndoStep step = TextUndoStep(Text(call, field), propertySet);
    return RecordUndoStep(call, record, step);
}

// Properties that are several views of one value are kept as that: `number` becomes the one that is set back.
OldValue formOf(const ClassRow &row, const AnyRequest &set, uint16_t &number) {
    // The result is an empty value whose type tells read and setBack which way to go;
    // std::monostate means that the property can't be undone. Only records of drawn classes may be
    // looked at as page objects, so this is asked before any such cast.
    const bool isOnPage = row.is(classMark::drawn);
    switch (number) {
    case property::size:
    case property::backgroundcount:
    case property::customcolors:
    case property::captionshown: return {};
    case property::name:
    case property::caption: return std::string();
    case property::captionText: number = property::caption; return std::string();
    case property::script: return ObjectScript();
    case property::userProperty:
    case property::userPropertyRaw:
        // Set through either property, the raw bytes are what is kept, so a value comes back
        // exactly whatever its form. The name has to be copied, since the caller's string needn't
        // outlive the call.
        number = property::userPropertyRaw;
        return UserProperty{std::string(procedure::argument<std::string_view>(set.a)), {}};
    default: break;
    }
    // Whatever changes the bounds of a shape, one of its points or its ends can change all of them.
    const bool isShape = isOnPage && hasOwnPoints(*reinterpret_cast<data::PageObject *>(set.record));
    // Stays std::monostate for objects without points of their own, so that vertices and line ends
    // of those are simply not kept.
    const OldValue shape = isShape ? OldValue(ObjectShape()) : OldValue();
    if (isOnPage) switch (number) {
        case property::bounds:
        case property::boundsNoNotify:
        // A move is kept as the whole rectangle: setting the position of an object at 0,0,50,50
        // keeps these four numbers under `bounds`.
        case property::position: number = property::bounds; return isShape ? shape : Rect();
        case property::vertices:
        case property::vertexAt:
        case property::polysides: number = property::vertices; return shape;
        case property::lineEnds:
        case property::lineEndStyle:
        case property::lineEndSize: number = property::lineEnds; return shape;
        case property::fontface:
        case property::fontsize:
        case property::fontstyle:
        // Face, size and style are parts of one description, so changing the size alone brings
        // back all of it.
        case property::fontDescription: number = property::fontDescription; return FontDescription();
        case property::paragraphFormat: return ParagraphLook();
        default: break;
        }
    // What has no case above is judged by the declared type of the property. A property the class
    // doesn't describe is not kept.
    const auto description = propertyOfClass(row, number);
    if (!description) return {};
    switch (description->type) {
    case data::PropertyType::logical:
    case data::PropertyType::integer:
    case data::PropertyType::keyword:
    case data::PropertyType::color:
    case data::PropertyType::rgbColor: return int64_t{0};
    case data::PropertyType::resource: return KeptResource();
    case data::PropertyType::string:
        // Those of the system that can be undone stand above.
        return row.extension ? OldValue(std::string()) : OldValue();
    default: return {};
    }
}

// False: the object can't tell.
bool read(const AnyRequest &set, uint16_t number, OldValue &value) {
    std::byte *const object = set.record;
    // Reading has a status of its own, so a property that can't be read doesn't make the caller's
    // command fail. Heap and frame are shared, for values may live there.
    CallRecord own;
    own.heap = set.call.heap;
    own.frame = set.call.frame;
    if (auto *const plain = std::get_if<int64_t>(&value))
        *plain = DispatchGet(own, object, number);
    else if (auto *const rect = std::get_if<Rect>(&value))
        DispatchGet(own, object, number, rect);
    else if (auto *const text = std::get_if<std::string>(&value))
        DispatchGet(own, object, number, text);
    else if (auto *const shape = std::get_if<ObjectShape>(&value))
        *shape = shapeOf(*reinterpret_cast<data::PageObject *>(object));
    else if (auto *const script = std::get_if<ObjectScript>(&value))
        DispatchGet(own, object, number, script);
    else if (auto *const font = std::get_if<FontDescription>(&value))
        DispatchGet(own, object, number, font);
    else if (auto *const paragraphs = std::get_if<ParagraphLook>(&value))
        DispatchGet(own, object, number, paragraphs);
    else if (auto *const user = std::get_if<UserProperty>(&value)) {
        // Without such a property the bytes stay empty, and setting empty bytes later stands for
        // its absence.
        const std::string_view name = user->name;
        DispatchGet(own, object, number, &name, &user->bytes);
    } else if (auto *const old = std::get_if<KeptResource>(&value)) {
        // A resource is read as a value, which takes a heap to resolve. Without one the change
        // goes unrecorded.
        if (!own.heap) return false;
        const Value resource(static_cast<uint32_t>(DispatchGet(own, object, number)));
        *old = keepResource(resourceBehind(own, resource));
    } else
        return false;
    return own.status == 0;
}

// The resource, made anew when it has been removed meanwhile.
ResourceReference bringBack(CallRecord &call, void *object, const KeptResource &old) {
    BookFile *const book = old.reference ? bookOfObject(object) : nullptr;
    // The answer is one more than the number of the resource, so that 0 can mean failure: 5 stands
    // for number 4.
    const uint16_t used = book ? useResource(call, *book, old) : uint16_t{0};
    if (!used) return {};
    // The use was taken only to have the resource present. It is given back here, as the property
    // takes its own when it is set.
    releaseResource(*book, old.reference.type, used);
    return {old.reference.type, static_cast<uint16_t>(used - 1), book->number};
}

// Most forms go through DispatchSet, which lets the old value be recorded before it is replaced.
// That record is the redo.
void setBack(CallRecord &call, void *object, uint16_t number, const OldValue &value) {
    if (const auto *const plain = std::get_if<int64_t>(&value)) {
        DispatchSet(call, object, number, *plain);
    } else if (const auto *const rect = std::get_if<Rect>(&value)) {
        // Bounds travel as two packed points, the upper left and the lower right.
        DispatchSet(call, object, number, pack(rect->left, rect->top), pack(rect->right, rect->bottom));
    } else if (const auto *const text = std::get_if<std::string>(&value)) {
        const std::string_view view = *text;
        DispatchSet(call, object, number, &view);
    } else if (const auto *const shape = std::get_if<ObjectShape>(&value)) {
        // setShape doesn't pass through DispatchSet, so the present shape has to be recorded by
        // hand, and before it is replaced. Without this, undoing a shape could not be undone in
        // turn.
        RecordPropertyUndo({call, static_cast<std::byte *>(object), DispatchMode::set, number, {}, {}});
        setShape(call, *static_cast<data::PageObject *>(object), *shape);
    } else if (const auto *const script = std::get_if<ObjectScript>(&value)) {
        DispatchSet(call, object, number, script);
    } else if (const auto *const font = std::get_if<FontDescription>(&value)) {
        DispatchSet(call, object, number, font);
    } else if (const auto *const paragraphs = std::get_if<ParagraphLook>(&value)) {
        DispatchSet(call, object, number, paragraphs);
    } else if (const auto *const user = std::get_if<UserProperty>(&value)) {
        const std::string_view name = user->name;
        DispatchSet(call, object, number, &name, &user->bytes);
    } else if (const auto *const old = std::get_if<KeptResource>(&value)) {
        const ResourceReference resource = bringBack(call, object, *old);
        // When the resource can't be brought back, the property is set to null rather than left at
        // the newer value.
        DispatchSet(call, object, number, (resource ? resourceValue(call, resource) : nullValue).word);
    }
}

// The kinds of steps, by which clients name what can be undone.
uint16_t kindOf(const ClassRow &row, uint16_t number) {
    struct Kinds {
        uint16_t classId, script, name, caption, other;
    };
    constexpr Kinds layers[] = {{objectClass::Book, 46, 44, 44, 43},
                                {objectClass::Page, 52, 49, 49, 60},
                                {objectClass::Background, 54, 53, 53, 59},
                                {objectClass::Viewer, 70, 68, 69, 70}};
    constexpr Kinds onPage{0, 38, 37, 39, 10};
    // Classes without a row of their own, such as Rectangle, use `onPage`: a new name gives 37
    // there, but 49 on a Page.
    const auto *const layer = std::ranges::find(layers, row.id, &Kinds::classId);
    const Kinds &kinds = layer == std::end(layers) ? onPage : *layer;
    // Expects the number that formOf has settled on, not the one that was set. A change of
    // position arrives as `bounds` and gives 2.
    switch (number) {
    case property::script: return kinds.script;
    case property::name: return kinds.name;
    case property::caption: return kinds.caption;
    case property::bounds: return 2;
    case property::vertices: return 74;
    case property::fontDescription: return 40;
    case property::paragraphFormat: return 48;
    case property::lineEnds: return 75;
    case property::dragImage: return 71;
    case property::noDropImage: return 72;
    default: return kinds.other;
    }
}

bool recordProperty(const AnyRequest &set); // of this object alone

// One old value of one object, held by reference, as the record may have moved or gone by the time
// it is undone. Undoing passes the value to setBack, and the setting records the inverse.
class PropertyChange : public Change {
public:
    PropertyChange(uint16_t kind, Reference object, uint16_t number, OldValue value)
        : Change(kind), object_(std::move(object)), number_(number), value_(std::move(value)) {}
    void undo(CallRecord &call) override {
        const Target object(call, object_);
        if (!object) return;
        std::optional<UndoSuspended> membersKept; // who have changes of their own
        if (classOf(object.record()) == objectClass::Group && !isOfGroupItself(number_)) {
            // Setting this on a group sets it on the members, too, and each of them has a change
            // of its own in the same command. So the group's present value is recorded first, and
            // recording is then suspended; the other way round, nothing would be kept for the
            // group.
            recordProperty({call, object.record(), DispatchMode::set, number_, {}, {}});
            membersKept.emplace();
        }
        setBack(call, object.record(), number_, value_);
    }

private:
    Reference object_;
    uint16_t number_;
    OldValue value_;
};

// Text, OLE references and hotwords have their own ways; the rest becomes a PropertyChange. Where
// nothing can be kept the answer is still true, and the property is set without an undo. Only
// RecordOleUndo can turn it into false.
bool recordProperty(const AnyRequest &set) {
    CallRecord own;
    const ClassRow *const row = ClassRowOf(own, set.record);
    if (!row) return true;
    if (isTextClass(row->id) && isInText(set.number)) return recordText(set.call, set.record);
    if (row->id == objectClass::OLE && set.number == property::reference)
        return RecordOleUndo(set.call, *reinterpret_cast<const data::OleObject *>(set.record));
    // The words of a hotword belong to its field, so the step is recorded there. Without a field
    // there is nothing to keep.
    if (row->procedures == &hotwordClass && isInText(set.number)) {
        data::Field *const field = fieldOfHotword(set.record);
        return !field || recordText(set.call, reinterpret_cast<std::byte *>(field));
    }
    uint16_t number = set.number;
    OldValue value = formOf(*row, set, number);
    // Also ends here when formOf found no form. The change then goes ahead, and an earlier command
    // stays in the log.
    if (!read(set, number, value)) return true;
    // Letters of another size give a combo box another height. It comes back after them, so it is kept first.
    std::optional<UndoGroup> together;
    // Undoing runs backwards: bounds are recorded first and the font second, so the font comes
    // back first and the bounds then correct the height. The group makes them one command and has
    // to stay open until the font is recorded below.
    if (row->id == objectClass::ComboBox && number == property::fontDescription) {
        together.emplace();
        recordProperty({set.call, set.record, DispatchMode::set, property::bounds, {}, {}});
    }
    Reference object(ReferenceFromObject(own, set.record));
    if (object)
        RecordChange(std::make_unique<PropertyChange>(kindOf(*row, number), std::move(object), number,
                                                      std::move(value)));
    return true;
}

} // namespace

bool RecordPropertyUndo(const AnyRequest &set) {
    if (!isRecorded()) return true;
    // Properties of the group itself, such as those isOfGroupItself names, concern no member and
    // are kept like those of a single object.
    if (classOf(set.record) != objectClass::Group || isOfGroupItself(set.number)) return recordProperty(set);
    // What is undone on a group is undone on its members, too. So those get theirs back after it.
    const UndoGroup together;
    std::vector<PageObject *> all = withMembers(*reinterpret_cast<PageObject *>(set.record));
    // With members a and b, the order b, a, group is recorded, and the undo runs group, a, b. Each
    // member thus ends with its own old value instead of the one the group handed down.
    std::ranges::reverse(all);
    // Stops at the first refusal, which then refuses the whole change.
    return std::ranges::all_of(all, [&](PageObject *one) {
        AnyRequest its = set;
        its.record = reinterpret_cast<std::byte *>(one);
        return recordProperty(its);
    });
}

} // namespace engine
