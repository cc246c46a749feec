/*
 * Makes counted references to viewers and objects, tells what a reference names, and carries gets,
 * sets and sends to the class of the object. A search describes its object in a Wanted and walks
 * the members of a group or field, or asks the KnownNames of a page or background; what it finds
 * becomes a reference by class and id. Each use of a reference goes through useNow: a Target finds
 * and holds the record, enter makes its surroundings current, Dispatch lets the class answer, and
 * the old context comes back. Both caches of names are shared state and hold only while the book's
 * stamp, the layer and the count of name changes stay the same.
 */
#include "engine/clients/references.h"

#include "data/lookup.h"
#include "engine/books/viewers.h"
#include "engine/classes/class_table.h"
#include "engine/clients/after_call.h"
#include "engine/clients/client_data.h"
#include "engine/clients/reference_table.h"
#include "engine/clients/target.h"
#include "engine/display/view.h"
#include "engine/objects/hotword_class.h"
#include "engine/objects/object_list.h"
#include "engine/status.h"
#include "engine/values/strings.h"
#include "platform/machine.h"
#include "platform/text.h"

namespace engine {
namespace {

// Only the first 32 characters of a name count. Two names that differ from the 33rd on are the
// same to every search here, so matches and keyOf must cut at the same length.
constexpr size_t longestName = 32;

// Fields and record fields can have only hotwords as members. findObject relies on this to refuse
// other classes without walking the field.
bool holdsHotwords(uint16_t classId) {
    return classId == objectClass::Field || classId == objectClass::RecordField;
}

// What an object is looked for by.
struct Wanted {
    // The id counts only while byName is false, the name only while it is true. The name is a view
    // of the caller's text, which must outlive the search.
    uint16_t classId;
    uint32_t id = 0;
    std::string_view name = {};
    // A flag of its own, because an empty name can be looked for too and must not turn into a
    // search by id.
    bool byName = false;

    // The hotword classes stand in for one another: whoever asks for one also gets an object of
    // another. That is why createReference takes the class from the object it found and not from
    // what was asked for.
    bool matches(CallRecord &call, std::byte *object) const {
        const uint16_t found = classOf(object);
        if (found != classId && !(isHotword(classId) && isHotword(found))) return false;
        // The id is read as that of a hotword whatever the class is, which relies on the records
        // having their id at the same place.
        if (!byName) return reinterpret_cast<const data::Hotword *>(object)->id == id;
        std::string own;
        DispatchGet(call, object, property::name, &own);
        return platform::lstrcmpi(std::string_view(own).substr(0, longestName),
                                  name.substr(0, longestName)) == 0;
    }
};

// The first of the objects that a layer, group or field holds.
std::byte *findMember(CallRecord &call, std::byte *holder, const Wanted &wanted, uint16_t flags) {
    // The visitor answers true from the first match on, which ends the walk. Flags of 0 are for
    // the members of a group or field, onlyTheList for those of a whole layer.
    std::byte *found = nullptr;
    const ObjectVisitor visit = [&](std::byte *object, uint32_t, uint16_t) {
        // Reading the name of one member may fail. With a record of its own that failure stays out
        // of the caller's status, which the test after the walk relies on.
        CallRecord own;
        if (wanted.matches(own, object)) found = object;
        return found != nullptr;
    };
    DispatchSend(call, holder, objectMessage::enumerate, &visit, pack(0, flags));
    // A status that the walk itself has left says more than "not found", so it is kept.
    if (!found && !call.status) call.status = status::objectNotFound;
    return found;
}

// Scripts name the same objects of a page over and over, and there can be thousands. From the second time on,
// all names on the page are known, until one of them may lead elsewhere.
class KnownNames {
public:
    // The first search after a change walks the page and stops at the match. The second, with
    // nothing changed, enters every name in the map, and from the third on only the map is asked.
    // A page that changes between searches thus never pays for a full map.
    std::byte *find(CallRecord &call, const Layer &layer, const Wanted &wanted) {
        const std::tuple now(layer.book->stamp, layer.id, nameChanges());
        // Stores the new state and compares the old one in a single step. Another page, another
        // book or one more name change is enough to start over.
        if (std::exchange(known_, now) != now) {
            ids_.clear();
            return findMember(call, layer.record, wanted, enumerate::onlyTheList);
        }
        // Empty means not filled yet. A page without objects leaves the map empty and is walked
        // again at each search, which costs little.
        if (ids_.empty()) {
            // Answers false for each object so that the walk reaches the last one. Ids are kept
            // and not addresses, since a record can move or go.
            const ObjectVisitor enter = [&](std::byte *object, uint32_t id, uint16_t) {
                ids_[nameOf(object)].push_back(id);
                return false;
            };
            DispatchSend(call, layer.record, objectMessage::enumerate, &enter,
                         pack(0, enumerate::onlyTheList));
        }
        // The key only narrows the choice. If a rectangle and an ellipse are both called "Sun",
        // both ids stand under "sun", and matches picks by class.
        const auto named = ids_.find(keyOf(wanted.name));
        if (named != ids_.end())
            for (const uint32_t id : named->second) {
                // The ids are tried in page order, so of several matches the first on the page
                // wins, just as in a plain walk. An id that leads to no object is passed over.
                CallRecord own;
                auto *const object = reinterpret_cast<std::byte *>(objectWithId(layer, id));
                if (object && wanted.matches(own, object)) return object;
            }
        return fail(call, status::objectNotFound), nullptr;
    }

private:
    // Lower case makes the map ignore case as lstrcmpi does in matches. Names to enter and names
    // to look up must both come through here.
    static std::string keyOf(std::string_view name) {
        return platform::AnsiLower(name.substr(0, longestName));
    }
    static std::string nameOf(std::byte *object) {
        CallRecord own;
        std::string name;
        DispatchGet(own, object, property::name, &name);
        return keyOf(name);
    }

    std::tuple<uint32_t, uint32_t, uint32_t> known_; // the book, the page, and the changes up to then
    std::unordered_map<std::string, std::vector<uint32_t>> ids_; // in the order in which the page has them
};

// Only a reference to a book will do as the parent. The book has to be open before its record is
// touched.
Value findViewer(CallRecord &call, Value parent, const Wanted &wanted) {
    BookFile *const book = bookBehind(parent);
    if (!book) return fail(call, status::wrongType), noValue;
    if (!openAgain(call, *book)) return noValue;
    // The viewer is locked just until its id is read. Even when found by name the reference keeps
    // the id, so a later change of the name does not matter to it.
    const LockedViewer viewer = wanted.byName ? LockedViewer(call, *book->record, wanted.name)
                                              : LockedViewer(call, *book->record, wanted.id);
    return viewer ? referenceToViewer(call, *book, viewer->id) : noValue;
}

// Makes current what a call through a reference is about.
void enter(const Target &target, Client client) {
    // Overwrites the whole context, so the caller needs a SavedContext around it. For a page both
    // page and background are set; for a background page stays null and onBackground is true; for
    // a book or viewer only the instance and the book are set.
    Context &now = context();
    now = {.instance = instanceOf(client), .book = &target.book()};
    Layer *const layer = target.layer();
    if (!layer) return;
    now.onBackground = !layer->isPage();
    now.page = layer->isPage() ? layer : nullptr;
    now.background = layer->isPage() ? layer->background : layer;
}

// In a field, group or record field, or anywhere on a page or background.
std::byte *findObject(CallRecord &call, Value parent, Layer &layer, const Wanted &wanted) {
    // A parent that is a group or field is searched through its own record. With any other parent
    // the whole layer is searched: by id directly, by name through the caches.
    const uint16_t parentClass = parent.referenceClass();
    if (parent.type() == valueType::graphicReference &&
        (holdsHotwords(parentClass) || parentClass == objectClass::Group)) {
        if (holdsHotwords(parentClass) && !isHotword(wanted.classId))
            return fail(call, status::objectNotFound), nullptr;
        // The target keeps the record of the group or field in place during the walk. If it cannot
        // be had, the status it left is the answer.
        const Target holder(call, parent);
        const SavedContext saved; // a record field has other hotwords on each page
        if (holder) enter(holder, {});
        return holder ? findMember(call, holder.record(), wanted, 0) : nullptr;
    }
    if (!wanted.byName) return objectOn(call, layer, wanted.classId, wanted.id);
    // The search by name reads the record of the layer, so that has to be loaded first.
    if (!LayerLoad(call, layer)) return nullptr;
    Layer &holder = holderOf(layer, wanted.classId);
    // Backgrounds use the cache at 0 and pages the one at 1. With a single cache, searching a page
    // and its background in turn would empty it each time.
    return platform::shared<std::array<KnownNames, 2>>()[holder.isPage()].find(call, holder, wanted);
}

// The reference is made with the layer of the parent, not with the one where the record lies. A
// record field found through a page therefore stays tied to that page, though its record is on the
// background.
Value createReference(CallRecord &call, Value parent, const Wanted &wanted) {
    call.status = 0;
    if (wanted.classId == objectClass::Viewer) return findViewer(call, parent, wanted);
    // Holds a count on the layer, so that it stays while the search runs code of the classes.
    const LayerPointer layer(layerOfReference(parent));
    if (!layer) return fail(call, status::objectNotFound), noValue;
    const std::byte *const object = findObject(call, parent, *layer, wanted);
    if (!object) return noValue;
    return referenceTo(call, *layer, classOf(object), reinterpret_cast<const data::Hotword *>(object)->id);
}

} // namespace

// ---- Making them ----

Value CDBCREATEGRAPHICREF(CallRecord &call, Value parent, uint16_t classId, uint32_t id) {
    return createReference(call, parent, {.classId = classId, .id = id});
}
Value CDBCREATEGRAPHICREF(CallRecord &call, Value parent, uint16_t classId, std::string_view name) {
    return createReference(call, parent, {.classId = classId, .name = name, .byName = true});
}

// Tells two failures apart: a value that is no reference has the wrong type, while a reference
// whose book is not to be found gives status 66. The answer carries a count of its own.
Value CDBBOOKOFVALUE(CallRecord &call, Value reference) {
    call.status = 0;
    if (!reference.isEngineReference()) return fail(call, status::wrongType), noValue;
    BookFile *const book = bookOfReference(reference);
    return book ? referenceTo(*book) : (fail(call, status::objectNotFound), noValue);
}

// Takes objects only; books, pages, backgrounds and viewers give a wrong type. Since the reference
// counts its layer, the layer can outlast the page itself, hence the question whether it still
// exists.
Value CDBLAYEROFVALUE(CallRecord &call, Value object) {
    call.status = 0;
    const ObjectReference *const found = objectBehind(object);
    if (!found || !found->layer) return fail(call, status::wrongType), noValue;
    return found->layer->exists() ? referenceTo(*found->layer)
                                  : (fail(call, status::objectNotFound), noValue);
}

// Climbs one step: from a hotword to its field, from an object to its group or layer, from a page
// to its background, from a background or viewer to the book. A book has no parent, which is no
// error: noValue comes with status 0.
Value CDBPARENTVALUE(CallRecord &call, Value reference) {
    call.status = 0;
    if (bookBehind(reference)) return noValue;
    if (const Layer *layer = layerBehind(reference))
        return layer->isPage() ? referenceTo(*layer->background) : referenceTo(*layer->book);
    const ObjectReference *const object = objectBehind(reference);
    if (!object) return fail(call, status::wrongType), noValue;
    // No layer means a viewer. The book is known from the reference alone, so the viewer is not
    // looked up.
    if (!object->layer) return referenceTo(*object->book);

    const Target target(call, reference);
    if (!target) return noValue;
    // The field is named with the layer of the hotword's reference, so a hotword in a record field
    // of a page leads to that page's record field.
    if (isHotword(object->classId)) {
        const data::Field *const field = fieldOfHotword(target.record());
        return field ? referenceTo(call, *target.layer(), classOf(field), field->id)
                     : (fail(call, status::damaged), noValue);
    }
    // The parent is an offset within the segment of the layer. If it equals the offset of the
    // layer's own record, the object lies directly there; otherwise it must lead to a group's
    // record. For a record field the holder is the background, even if its reference names a page.
    const Near<void> parent = reinterpret_cast<const data::PageObject *>(target.record())->parent;
    Layer &holder = holderOf(*target.layer(), object->classId);
    if (parent.offset == holder.reference.offset) return referenceTo(holder);
    // Checks that enough of a record lies at the offset to read a class and an id. An offset that
    // leads nowhere is reported as damage instead of being followed.
    const std::byte *const found = nearRecord(target.record(), parent.offset, sizeof(data::Hotword));
    if (!found) return fail(call, status::damaged), noValue;
    return referenceTo(call, holder, classOf(found), reinterpret_cast<const data::Hotword *>(found)->id);
}

// Goes the other way, from a record to a reference. Books and viewers are dealt with first because
// they lie on no layer.
Value ReferenceFromObject(CallRecord &call, const void *object) {
    call.status = 0;
    BookFile *const book = bookOfObject(object);
    if (!book) return fail(call, status::objectNotFound), noValue;
    const uint16_t classId = classOf(object);
    switch (classId) {
    case objectClass::Book: return referenceTo(*book);
    case objectClass::Viewer:
        return referenceToViewer(call, *book, static_cast<const data::Viewer *>(object)->id);
    default: break;
    }
    LayerPointer layer = layerOfObject(call, object);
    if (!layer) return noValue;
    if (classId == objectClass::Page || classId == objectClass::Background) return referenceTo(*layer);
    // A record field stands for the one of the page that is current.
    const Context &now = context();
    // If page 3 is current and the field lies on its background, the reference names the field of
    // page 3. While the background itself is current, or a page with another background, it names
    // the field of the background.
    if (classId == objectClass::RecordField && now.page && now.page->background == layer.get() &&
        !now.onBackground)
        layer = LayerPointer(now.page);
    return referenceTo(call, *layer, classId, static_cast<const data::Hotword *>(object)->id);
}

// ---- What they name ----

ReferenceDetails CDBQUERYVALUE(CallRecord &call, Value reference) {
    // Fills in first what the reference knows by itself, then what needs the record. So class and
    // id are still there when the object is gone, and the Target supplies the status.
    call.status = 0;
    ReferenceDetails details{.classId = reference.referenceClass()};
    if (!reference.isEngineReference()) return fail(call, status::wrongType), ReferenceDetails();
    if (Layer *layer = layerOfReference(reference)) {
        details.layerId = layer->id;
        details.layerClass = layer->isPage() ? objectClass::Page : objectClass::Background;
        // A negative position is given as 0.
        details.position = std::max(positionOf(call, *layer), 0);
    }
    if (const ObjectReference *object = objectBehind(reference)) {
        details.id = object->id;
        const Target target(call, reference);
        if (target) details.offset = OBJOPTOOH(call, target.record()).offset;
    }
    return details;
}

std::string CDBQUERYFILEPATH(CallRecord &call, Value reference) {
    call.status = 0;
    const BookFile *const book = bookOfReference(reference);
    return book ? book->path : (fail(call, status::objectNotFound), std::string());
}

namespace {

// The class table belongs to an open book, so the book is opened again if need be. Null always
// comes with a reason: here the status for no book, otherwise that of the opening.
const ClassTable *classesOf(CallRecord &call, Value reference) {
    BookFile *const book = bookOfReference(reference);
    if (!book) return fail(call, status::noClassTable), nullptr;
    return openAgain(call, *book) ? book->classes.get() : nullptr;
}

} // namespace

std::string CDBGETCLASSNAMEVALUE(CallRecord &call, Value reference) {
    call.status = 0;
    const ClassTable *const classes = classesOf(call, reference);
    const uint16_t classId = reference.referenceClass();
    // All hotword classes go by the one name in the row of Hotword.
    const ClassRow *const row =
        classes ? classes->row(isHotword(classId) ? objectClass::Hotword : classId) : nullptr;
    return row ? std::string(row->name) : std::string();
}

uint16_t CDBGETCLASSIDVALUE(CallRecord &call, Value reference, std::string_view name) {
    call.status = 0;
    const ClassTable *const classes = classesOf(call, reference);
    const ClassRow *const row = classes ? classes->find(name) : nullptr;
    // Keeps the status of a book that could not be opened; only a table that was searched in vain
    // gives noClass.
    if (!row && !call.status) call.status = status::noClass;
    return row ? row->id : 0;
}

std::optional<PropertyDescription> CDBPROPERTYOFVALUE(CallRecord &call, Value reference,
                                                      std::string_view name) {
    call.status = 0;
    const ClassTable *const classes = classesOf(call, reference);
    const ClassRow *const row = classes ? classes->row(reference.referenceClass()) : nullptr;
    return row ? libraryProperty(*row, name) : std::nullopt;
}

// False can also mean that there was no table or no such class. The status tells a missing table
// from a mark that is not set.
bool CDBCLASSTABLEGETBEHAVIOR(CallRecord &call, Value reference, uint16_t mark) {
    call.status = 0;
    const ClassTable *const classes = classesOf(call, reference);
    const ClassRow *const row = classes ? classes->row(reference.referenceClass()) : nullptr;
    return row && row->is(mark);
}

// Compares without a call record, so there is no status to ask: values that are no references are
// simply not the same, not even two equal numbers.
bool CDBSAMEVALUEP(Value a, Value b, Sameness mode) {
    const BookFile *const book = bookOfReference(a);
    const Layer *const layer = layerOfReference(a), *const other = layerOfReference(b);
    switch (mode) {
    case Sameness::book: return book && book == bookOfReference(b);
    case Sameness::layer: return layer && layer == other;
    case Sameness::object: // its class may have changed since one of them was made
        if (a == b) return a.isEngineReference();
        // Two words can differ in their class and still lead to one entry, which then decides.
        return a.type() == b.type() && objectBehind(a) && objectBehind(a) == objectBehind(b);
    case Sameness::parent: break;
    default: return false;
    }
    // Books have no parent to share. After this test b has the type and book of a, so if a names a
    // page or background, b does as well and its layer can be read.
    if (!book || book != bookOfReference(b) || a.type() != b.type() || bookBehind(a)) return false;
    if (layerBehind(a)) return layer->background == other->background;
    // Viewers pass here, since neither has a layer, and then share their book as parent. Objects
    // must lie on the same layer before their parents are worth finding.
    if (layer != other) return false;
    CallRecord own;
    const Reference parent(CDBPARENTVALUE(own, a)), otherParent(CDBPARENTVALUE(own, b));
    return parent && Value(parent) == Value(otherParent);
}

// ---- Using them ----

Target::Target(CallRecord &call, Value reference) {
    // Goes from the book inwards: find it, mark it as used, open it, then get at the record. An
    // early return leaves the record null, and callers test the target before they use it.
    call.status = 0;
    book_ = bookOfReference(reference);
    if (!book_) {
        call.status = reference.isEngineReference() ? status::objectNotFound : status::wrongType;
        return;
    }
    use_.emplace(*book_);
    if (!openAgain(call, *book_)) return;
    const ObjectReference *const object = objectBehind(reference);
    layer_ = LayerPointer(layerOfReference(reference));
    if (!layer_ && !object) {
        record_ = reinterpret_cast<std::byte *>(book_->record.get());
    } else if (!layer_) {
        // The lock of this viewer ends with the block. The list of viewers is therefore locked in
        // the target too, which keeps the record valid for as long as the target lives.
        const LockedViewer viewer(call, *book_->record, object->id);
        if (viewer) viewers_ = Locked<>(call, book_->file, book_->record->viewers);
        record_ = reinterpret_cast<std::byte *>(viewer.get());
    } else if (object) {
        record_ = recordOf(call, *object);
    } else if (LayerLoad(call, *layer_)) {
        record_ = layer_->record;
    }
    atWork_.emplace(record_);
}

namespace {

// What a get is about is made current only where the answer may depend on it.
bool needsContext(uint16_t number, uint16_t classId) {
    // A property missing from the table counts as one that needs the context: setting it for
    // nothing only costs time, leaving it out could give a wrong answer.
    const data::Property *const row = data::find(data::properties, &data::Property::number, number);
    if (!row || row->context == data::GetContext::current) return true;
    return row->context == data::GetContext::hotword && classId == objectClass::RHOTWORD;
}

// A get changes nothing to show. Messages and properties missing from the tables count as changing
// something, so the views are refreshed.
bool refreshesViews(DispatchMode mode, uint16_t number, MessageValue b) {
    if (mode == DispatchMode::get) return false;
    if (mode == DispatchMode::send) {
        const auto *const row = data::find(data::objectMessages, &data::ObjectMessage::number, number);
        return !row || row->refresh;
    }
    // Who moves many vertices one by one says so, and repaints at the end.
    if (number == property::vertexAt && b.hi() != 0) return false;
    const data::Property *const row = data::find(data::properties, &data::Property::number, number);
    return !row || row->refresh;
}

// What can be told without asking the class.
std::optional<int64_t> answerAtOnce(CallRecord &call, const Target &target, Value object, DispatchMode mode,
                                    uint16_t number) {
    // An empty answer means that the class has to be asked. It must not be mixed up with 0, which
    // is a proper answer, such as the id of the first page or the position of something that is no
    // page.
    Layer *const layer = layerBehind(object);
    if (mode == DispatchMode::send && number == objectMessage::position)
        return layer ? positionOf(call, *layer) : 0;
    if (mode != DispatchMode::get) return {};
    switch (number) {
    case property::idNumber: {
        const ObjectReference *const known = objectBehind(object);
        return known ? known->id : layer ? layer->id : 0;
    }
    case property::object: return VALUENEWSTRING(call, CDBGETCLASSNAMEVALUE(call, object)).word;
    case property::object2: return object.referenceClass();
    case property::bookOfLayer: return layer ? target.book().reference.number() : 0;
    default: return {};
    }
}

// Gets, sets and sends alike: finds the object, lets its class answer, and puts the context back.
int64_t useNow(CallRecord &call, Client client, Value object, DispatchMode mode, uint16_t number,
               MessageValue a, MessageValue b) {
    // While one client is exclusive, all others are refused, also calls that name no client. Both
    // refusals come before the target is made, so they do not open a book.
    call.status = 0;
    const Client exclusive = clientData().exclusive;
    if (exclusive && exclusive != client) return fail(call, status::generalFailure);
    if (client && !instanceOf(client)) return fail(call, status::wrongClientHandle);
    const Target target(call, object);
    if (!target) return 0;
    if (const auto answer = answerAtOnce(call, target, object, mode, number)) return *answer;

    // Declared after the target and so destroyed before it: the caller's context is back before
    // the record is let go. Answers given at once leave before this and never touch the context.
    const SavedContext saved;
    const uint16_t classId = object.referenceClass();
    if (mode != DispatchMode::get || needsContext(number, classId)) enter(target, client);
    const int64_t answer = Dispatch(call, target.record(), mode, number, a, b);
    if (target.layer() && refreshesViews(mode, number, b)) {
        // The views are brought up to date even if the class reported a failure. The separate
        // record keeps the outcome of the refresh from replacing the status of the call. Books and
        // viewers have no layer and skip this.
        CallRecord own;
        RefreshViewsOfLayers(own, *target.layer());
    }
    return answer;
}

int64_t use(CallRecord &call, Client client, Value object, DispatchMode mode, uint16_t number, MessageValue a,
            MessageValue b) {
    // Gets run directly. Sets and sends go through runCall, which is handed the whole call to
    // carry out.
    const auto now = [&] { return useNow(call, client, object, mode, number, a, b); };
    return mode == DispatchMode::get ? now() : runCall(call, now);
}

} // namespace

int64_t CDBGETVALUEEX(CallRecord &call, Client instance, Value object, uint16_t property, MessageValue a,
                      MessageValue b) {
    return use(call, instance, object, DispatchMode::get, property, a, b);
}
int64_t CDBSETVALUEEX(CallRecord &call, Client instance, Value object, uint16_t property, MessageValue a,
                      MessageValue b) {
    return use(call, instance, object, DispatchMode::set, property, a, b);
}
int64_t CDBSENDVALUEEX(CallRecord &call, Client instance, Value object, uint16_t message, MessageValue a,
                       MessageValue b) {
    return use(call, instance, object, DispatchMode::send, message, a, b);
}
// The forms without an instance pass an empty client. That skips the check of the handle, but not
// the refusal while another client is exclusive.
int64_t CDBGETVALUE(CallRecord &call, Value object, uint16_t property, MessageValue a, MessageValue b) {
    return use(call, {}, object, DispatchMode::get, property, a, b);
}
int64_t CDBSETVALUE(CallRecord &call, Value object, uint16_t property, MessageValue a, MessageValue b) {
    return use(call, {}, object, DispatchMode::set, property, a, b);
}
int64_t CDBSENDVALUE(CallRecord &call, Value object, uint16_t message, MessageValue a, MessageValue b) {
    return use(call, {}, object, DispatchMode::send, message, a, b);
}

} // namespace engine
