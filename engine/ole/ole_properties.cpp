// What scripts ask and want of objects that other programs have made.
#include "data/lookup.h"
#include "engine/books/book_file.h"
#include "engine/classes/class_table.h"
#include "engine/editing/undo.h"
#include "engine/objects/object_changes.h"
#include "engine/objects/page_object.h"
#include "engine/ole/live_objects.h"
#include "engine/ole/ole_objects.h"
#include "engine/ole/server_wait.h"
#include "platform/ole_classes.h"
#include "platform/text.h"
#include "utilities/files.h"

namespace engine {
namespace {

using OleRequest = Request<data::OleObject>;
using platform::OleStatus, platform::OleType;

// The number has to exist in the table of names, as the result of the search is used without a
// test.
std::string_view word(uint16_t text) {
    return *data::findText(data::TextBlock::names, text);
}
namespace actionWord {
// Numbers in the table of names. `primary` and `secondary` stand for verbs 0 and 1, `none` closes
// the object, and `link` is the answer for an open object whose action wasn't noted.
constexpr uint16_t none = 262, primary = 263, secondary = 264, link = 265;
}
bool isSame(std::string_view a, std::string_view b) {
    return platform::lstrcmpi(a, b) == 0;
}

// ---- Size ----

bool tracksSize(const data::OleObject &object) {
    return object.oleFlags & oleFlag::tracksSize;
}
// The flag is stored first, so it holds even if there are no data yet or they can't be loaded.
// Only with a loaded picture is the object fitted at once; otherwise 0 says that nothing needs
// painting.
uint8_t setTracksize(OleRequest object, bool on) {
    setFlag(object->oleFlags, oleFlag::tracksSize, on);
    if (!on || !object->data || !loadOle(object.call, *object)) return 0;
    // The old area has to be marked before fitToPicture() changes the bounds from which it is
    // found.
    DamageObjectExtent(*object);
    fitToPicture(*object);
    return change::picture;
}

// One that follows its picture can be moved, but gets no other size.
int64_t setBounds(OleRequest object, PagePoint topLeft, PagePoint bottomRight) {
    const PageRect now = onPage(object->bounds);
    // At 1440 by 720, the corners (100, 100) and (1540, 820) keep the size and move the object.
    // With (1600, 820) the width would be 1500, so the whole request is dropped, the move
    // included, and the answer is 0 without an error.
    const bool isSameSize =
        bottomRight.x - topLeft.x == now.width() && bottomRight.y - topLeft.y == now.height();
    return tracksSize(*object) && !isSameSize ? 0 : object.passOn();
}
// Asking for the size it already has is passed on as usual; only a different one is dropped.
int64_t setSize(OleRequest object, int16_t width, int16_t height) {
    const PageRect now = onPage(object->bounds);
    return tracksSize(*object) && (width != now.width() || height != now.height()) ? 0 : object.passOn();
}
// The border lies around the picture.
int64_t setLinestyle(OleRequest object, MessageValue) {
    // The new style is set before the object is fitted, so that the fitting can take the new
    // border into account.
    const int64_t answer = object.passOn();
    // liveOle() only finds an object that is already loaded. Nothing is loaded just because a
    // border changes.
    if (tracksSize(*object) && liveOle(*object)) {
        DamageObjectExtent(*object);
        fitToPicture(*object);
        DamageObjectExtent(*object);
    }
    return answer;
}

// ---- Its program ----

bool isopen(const data::OleObject &object) {
    // An object that isn't loaded can't be open, so the question loads nothing. The client library
    // is asked afresh instead of trusting `live->isOpen`.
    const LiveOle *const live = liveOle(object);
    return live && OleQueryOpen(live->object) == OleStatus::ok;
}

bool update(OleRequest object) {
    // Loads the object, has the request finished and then saves the result into the record. The
    // first step that fails ends the chain, so data are saved only after a successful update.
    const LiveOle *const live = loadOle(object.call, *object);
    return live && finishOleRequest(object.call, live->object, OleUpdate(live->object)) &&
           saveOle(object.call, *object);
}

bool setUpdatetype(OleRequest object, uint16_t type) {
    using namespace oleUpdate;
    // Only links have an update type. Other objects answer false here without an error of their
    // own, while a link with an unknown value gets valueNotAllowed.
    if (referenceOf(*object).kind() != OleType::linked) return false;
    if (type != automatic && type != manual) return object.fail(status::valueNotAllowed);
    const LiveOle *const live = loadOle(object.call, *object);
    if (!live || !takeOleStatus(object.call, OleSetLinkUpdateOptions(live->object, type == manual)) ||
        !saveOle(object.call, *object))
        return false;
    // The record takes the type only after the library has accepted it and the data are saved. A
    // link that becomes automatic is updated at once, as it may be behind its document.
    object->updateType = type;
    return type == manual || update(object);
}

bool uptodate(const data::OleObject &) {
    return true;
}
bool setUptodate(OleRequest object, bool now) {
    // Setting true asks for an update. False, or an object that is neither linked nor embedded, is
    // answered with false and starts nothing.
    const OleType type = referenceOf(*object).kind();
    return now && (type == OleType::linked || type == OleType::embedded) && update(object);
}

int64_t oleType(const data::OleObject &object) {
    return static_cast<int64_t>(referenceOf(object).kind());
}

// ---- What is done with it ----

std::string action(const data::OleObject &object) {
    // open() notes the action by name. An object that is open without such a note answers `link`,
    // and one that is closed or not loaded answers `none`.
    const LiveOle *const live = liveOle(object);
    if (!live || !isopen(object)) return std::string(word(actionWord::none));
    return live->action.empty() ? std::string(word(actionWord::link)) : live->action;
}

// -1: its program can't do that.
int verbOf(const data::OleObject &object, std::string_view action) {
    if (action.empty() || isSame(action, word(actionWord::primary))) return 0;
    if (isSame(action, word(actionWord::secondary))) return 1;
    // The fixed words are tried first; other names are looked up among the verbs of the class.
    // With `&Edit` and `&Play` registered, `play` gives 1, the place in the list, which is also
    // the number sent to the program.
    const std::vector<std::string> verbs = platform::oleVerbs(referenceOf(object).className);
    for (size_t i = 0; i < verbs.size(); ++i)
        if (isSame(platform::withoutAmpersands(verbs[i]), action)) return static_cast<int>(i);
    return -1;
}

bool open(OleRequest object, std::string_view action) {
    CallRecord &call = object.call;
    LiveOle *const live = loadOle(call, *object);
    if (!live) return false;
    const platform::OleObject ole = live->object;
    // A busy object and an unknown verb are turned away before the program is asked, so neither
    // leaves a request behind.
    if (isOleBusy(ole)) return object.fail(status::serverBusy);
    const int verb = verbOf(*object, action);
    if (verb < 0) return object.fail(status::noServerAction);
    // Name and path are copied before the request. Others go on while the program works, and the
    // script's text or the book may have changed by the time it is done.
    const std::string name(action.empty() ? word(actionWord::primary) : action);
    const std::string path = bookOfObject(object.record)->path;
    // A finished request isn't enough, the object must also be open. `live` is touched again only
    // after both tests, since the object may go during the wait.
    if (!finishOleRequest(call, ole, OleActivate(ole, verb)) || OleQueryOpen(ole) != OleStatus::ok)
        return false;
    live->isOpen = true;
    live->action = name;
    OleSetHostNames(ole, utilities::fileNameOf(path));
    return false; // nothing of the record has changed
}

bool setAction(OleRequest object, std::string_view action) {
    // `none` is the one word that closes. Everything else goes to open(), the empty text too,
    // which means the primary verb.
    if (!isSame(action, word(actionWord::none))) return open(object, action);
    return closeOle(object.call, *object);
}

void setHostNames(OleRequest object, std::string_view name) {
    constexpr uint16_t untitled = 5037;
    // Only an embedded object that is loaded is told the name. A book without a name goes by a
    // text from the notices.
    const LiveOle *const live = liveOle(*object);
    if (!live || referenceOf(*object).kind() != OleType::embedded) return;
    OleSetHostNames(live->object, name.empty() ? *data::findText(data::TextBlock::notices, untitled) : name);
}

void setInsertOptions(OleRequest object, uint16_t options) {
    constexpr uint16_t newlyInserted = 1;
    // Only the lowest bit counts, and only for a loaded object. The flag later decides in
    // setServerNotice() whether the first data place the object, and in dropBlank() whether an
    // empty one is removed.
    if (LiveOle *const live = liveOle(*object)) live->isNew = options & newlyInserted;
}

// ---- What it is ----

// Scripts see the title of a class instead of its name, unless a comma in it would make two parts of it.
std::string reference(const data::OleObject &object) {
    OleReference reference = referenceOf(object);
    const std::string title = platform::oleTitleOf(reference.className);
    if (title.find(',') == title.npos) reference.className = title;
    return reference.text();
}

bool resolveClass(CallRecord &call, OleReference &reference) {
    // Without a class, the file decides: `linked,,C:\A.CHT,` asks for the class of that file,
    // `embedded,Chart` looks up `Chart`. The name found replaces the one in the caller's
    // reference; finding none is an error.
    const bool isByFile = reference.className.empty() && !reference.document.empty();
    reference.className = isByFile ? platform::oleClassOfFile(reference.document)
                                   : platform::oleClassNamed(reference.className);
    return !reference.className.empty() || fail(call, status::classWithoutServer);
}

// The client library makes what a reference names.
platform::NewOleObject make(const OleReference &reference, const platform::OleHost &host) {
    // The item is used only for links. An embedded object starts blank without a document, and
    // with one it is made from that file.
    if (reference.kind() == OleType::linked)
        return OleCreateLinkFromFile(reference.className, reference.document, reference.item, host);
    return reference.document.empty() ? OleCreate(reference.className, host)
                                      : OleCreateFromFile(reference.className, reference.document, host);
}

bool makeStatic(OleRequest object, const OleReference &reference) {
    // Without data there is no picture to keep, so this fails. The reference is set last, so that
    // an object whose conversion or saving failed doesn't call itself static.
    const LiveOle *const live = object->data ? loadOle(object.call, *object) : nullptr;
    if (!live) return object.fail(status::staticObject);
    return takeOleStatus(object.call, OleObjectConvert(live->object)) && saveOle(object.call, *object) &&
           setReference(object.call, *object, reference);
}

bool makeFrom(OleRequest object, OleReference reference) {
    CallRecord &call = object.call;
    if (!resolveClass(call, reference)) return false;
    BookFile &book = *bookOfObject(object.record);
    // The book hands out a new number, which the host for the new object needs before the object
    // is made. The record takes it only once the replacement has succeeded.
    const auto number =
        static_cast<uint32_t>(DispatchSend(call, book.record.get(), objectMessage::nextNumber));
    const platform::NewOleObject made = make(reference, oleHostOf(book, number));
    LiveOle *const live = replaceOle(call, *object, made);
    if (!live) return false;
    object->number = number;
    // Nothing can be saved before the program has delivered something. Until then the wanted
    // reference waits in `newReference` and the record says `unknown`; setServerNotice() puts it
    // in place with the first data.
    if (OleSaveToStream(live->object).empty()) {
        // It says what it is once its program has filled it.
        live->newReference = reference.text();
        return setReference(call, *object, OleReference::of(OleType::unknown));
    }
    fitToPicture(*object);
    return setReference(call, *object, reference);
}

uint8_t setReferenceText(OleRequest object, std::string_view text) {
    // While the program has it open, the object can't be exchanged under it; the script has to
    // close it first.
    if (isopen(*object)) return object.fail(status::openInServer);
    const OleReference wanted = OleReference::from(text);
    // The word has to be the one that belongs to its kind, apart from case. `text` fails here,
    // before anything has been released.
    const OleReference type = OleReference::of(wanted.kind());
    if (!isSame(wanted.type, type.type)) return object.fail(status::wrongReferenceType);
    DamageObjectExtent(*object);
    switch (wanted.kind()) {
    case OleType::picture: makeStatic(object, wanted); break;
    case OleType::unknown:
        releaseOle(*object);
        freeOleData(*object);
        setReference(object.call, *object, type);
        break;
    default: makeFrom(object, wanted);
    }
    // This is the answer even if nothing could be made; the failure is then in the status of the
    // call.
    return change::picture;
}

// An object as it was.
struct KeptOle {
    // Empty if the object had no data, in which case applyUndoStep() stores none.
    std::vector<std::byte> data;
    OleReference reference;
    PageRect bounds;
};
void applyUndoStep(OleRequest object, const UndoStep *step) {
    const auto &kept = *static_cast<const KeptOle *>(step->state.get());
    // The present state is recorded first, so that this step can be undone in its turn. If that
    // fails, the object is left alone.
    if (!RecordOleUndo(object.call, *object)) return;
    DamageObjectExtent(*object);
    // The live object was made from the data that are about to go, so it is released before them.
    releaseOle(*object);
    freeOleData(*object);
    if (!kept.data.empty()) storeOleData(object.call, *object, kept.data);
    setReference(object.call, *object, kept.reference);
    placeObject(*object, kept.bounds);
    // The kept bounds may lie elsewhere, so the new area is marked as well as the old one.
    DamageObjectExtent(*object);
}

// ---- What its program tells ----

// Its program has closed it before there was anything in it.
void dropBlank(OleRequest object, bool isNew) {
    // `isNew` comes as a copy, because the live object that holds the flag is released here.
    releaseOle(*object);
    freeOleData(*object);
    setReference(object.call, *object, OleReference::of(OleType::unknown));
    // An object that was there before stays on its page as an empty one of unknown type. Only a
    // newly inserted one is removed.
    if (!isNew) return;
    const LayerPointer layer = layerOfObject(object.call, object.record);
    // Copied out of the record, which RemoveObjects() is about to take away.
    const uint32_t id = object->id;
    if (layer) RemoveObjects(object.call, *layer, {&id, 1});
}

uint8_t setServerNotice(OleRequest object, platform::OleNotice notice) {
    using platform::OleNotice;
    LiveOle *live = liveOle(*object);
    if (!live) return 0;
    const platform::OleObject ole = live->object;
    const bool hasEnded = notice == OleNotice::closed;
    if (!waitForOle(object.call, ole)) return 0;
    // Others go on during the wait and may remove the object. It is therefore looked up again by
    // the library's handle, copied beforehand, and not through the record.
    live = liveOle(ole);
    if (!live) return 0;
    if (hasEnded) {
        live->isOpen = false;
        live->action.clear();
        // One that closes with content goes on below, so that its last state is saved. One without
        // content is dropped.
        if (OleSaveToStream(ole).empty()) return dropBlank(object, live->isNew), 0;
    }
    if (notice == OleNotice::renamed) return 0;
    DamageObjectExtent(*object);
    // The first data are here, so the reference that makeFrom() put aside replaces `unknown`. The
    // exchange empties it, so later notices leave the reference alone.
    if (!live->newReference.empty())
        setReference(object.call, *object, OleReference::from(std::exchange(live->newReference, {})));
    if (!saveOle(object.call, *object)) return 0;
    // The flag is cleared only after a successful save, so that a failed one leaves the object new
    // for the next notice. Later data change the size only if the object tracks its picture.
    if (std::exchange(live->isNew, false))
        placeNew(*object);
    else if (tracksSize(*object))
        fitToPicture(*object);
    return change::picture;
}

constexpr MessageAnswer messages[] = {
    answer<objectMessage::applyUndoStep, applyUndoStep>,
};
// The procedures for bounds, size and line style hand on what they allow with passOn().
// `serverNotice` can only be set; it is how a notice from the program reaches its object.
constexpr PropertyAccess properties[] = {
    shows<property::tracksize, tracksSize, setTracksize>,
    setting<property::bounds, setBounds>,
    setting<property::size, setSize>,
    setting<property::linestyle, setLinestyle>,
    has<property::isopen, isopen>,
    has<property::updatetype, &data::OleObject::updateType, setUpdatetype>,
    has<property::uptodate, uptodate, setUptodate>,
    has<property::action, action, setAction>,
    shows<property::reference, reference, setReferenceText>,
    has<property::oleType, oleType>,
    setting<property::hostNames, setHostNames>,
    setting<property::insertOptions, setInsertOptions>,
    {property::serverNotice, nullptr, setAndPaint<setServerNotice>},
};

} // namespace

// Has to be called before the object changes. It keeps the whole data, so undoing needs no
// program, and applyUndoStep() casts the state back to KeptOle, so both must agree on that type.
bool RecordOleUndo(CallRecord &call, const data::OleObject &object) {
    constexpr uint16_t propertySet = 10;
    auto state = std::make_shared<const KeptOle>(
        KeptOle{oleDataOf(object), referenceOf(object), onPage(object.bounds)});
    return RecordUndoStep(call, &object, {propertySet, std::move(state)});
}

constinit const ClassProcedures oleProperties{&pageObjectClass, messages, properties};

} // namespace engine
