/*
 * Keeps the keyboard focus of each instance: decides which objects may have it, walks them in the
 * order of Tab, moves it, and hands commands to the object that has it. CDBSETFOCUS turns a kind
 * and a key into an object, drops the old focus, stores the new one in the instance and then tells
 * the object. Messages can run code that changes the focus or closes the instance, so shared
 * pointers to the focus are copied and instances are looked up again after such calls. Changes end
 * with the screens synchronised first, then the caret and, when the focus itself moved, the focus
 * reported to the client.
 */
#include "engine/editing/focus.h"

#include "engine/classes/class_table.h"
#include "engine/clients/reference_table.h"
#include "engine/clients/target.h"
#include "engine/display/paint_pass.h"
#include "engine/objects/fields.h"
#include "engine/objects/object_list.h"
#include "engine/objects/page_object.h"
#include "engine/text/hotwords.h"
#include "engine/text/keys.h"
#include "engine/text/text.h"
#include "platform/frames/look.h"
#include "platform/text.h"
#include "utilities/fatal.h"

namespace engine {
namespace {

// Travels in the low word of the first argument of message `focus`, with the former mode in the
// high word. showFocusFrame reads both back.
enum Reason : uint16_t { lost, gained, modeChanged, refreshed };

struct Command {
    uint16_t number, message;
};
// CDBSENDFOCUS searches this by number, and a number that isn't here ends in its fatal branch. A
// new command therefore needs a row here as well as a constant. 0x1053 is focusCommand::replace.
constexpr Command commands[] = {
    {focusCommand::buttonDown, objectMessage::buttonDown},
    {focusCommand::mouseMove, objectMessage::mouseMove},
    {focusCommand::buttonUp, objectMessage::buttonUp},
    {focusCommand::character, objectMessage::character},
    {focusCommand::keyDown, objectMessage::keyDown},
    {focusCommand::cut, objectMessage::cut},
    {focusCommand::copy, objectMessage::copy},
    {focusCommand::clear, objectMessage::clear},
    {focusCommand::paste, objectMessage::paste},
    {focusCommand::autoScroll, objectMessage::autoScroll},
    {focusCommand::doubleClick, objectMessage::doubleClick},
    {0x1050, objectMessage::search},
    {0x1053, objectMessage::replaceSelection},
    {0x1058, objectMessage::insertPlaceholder},
    {0x1059, objectMessage::setPlaceholder1},
    {0x105A, objectMessage::setPlaceholder2},
    {0x105B, objectMessage::setPlaceholder3},
    {0x107E, objectMessage::insertGraphic},
    {0x1087, objectMessage::selectCommand2},
};

// ---- Who can have it ----

} // namespace

// The tests go from the class to the object to its surroundings. An author may focus what readers
// can't see or use, so readerVisible and enabled count for readers only; visible counts for both.
bool takesFocus(void *object, bool isAuthor) {
    CallRecord own;
    const ClassRow *const row = ClassRowOf(own, object);
    const auto has = [&](uint16_t property) { return DispatchGet(own, object, property) != 0; };
    if (!row || !row->is(classMark::focusable) || !has(property::visible)) return false;
    if (row->id == objectClass::RecordField && context().onBackground)
        return false; // its words are on the pages
    if (!ParentChainVisible(*static_cast<const PageObject *>(object))) return false;
    if (!isAuthor && !has(property::readerVisible)) return false;
    // Texts and buttons are judged by enabled. Objects of other focusable classes answer for
    // themselves through property takesFocus, for authors too.
    if (isTextClass(row->id) || row->id == objectClass::Button) return isAuthor || has(property::enabled);
    return has(property::takesFocus);
}

namespace {

// Null while the background is shown alone.
Layer *shownPage() {
    return context().onBackground ? nullptr : context().page;
}

// The order of Tab: what lies on the background comes before the page, from the back to the front.
class Walk {
public:
    // Without a focus there is no place to go on from, so a step starts at the edge too. For
    // `previous` with no focus, isForward_ is false and isFromEdge_ and isStep_ are true: the list
    // is reversed and its front is taken, which is the last object Tab would reach.
    Walk(uint16_t kind, const Focus *focus)
        : isForward_(kind != focusKind::last && kind != focusKind::previous),
          isFromEdge_(kind == focusKind::first || kind == focusKind::last || kind == focusKind::firstOfAll ||
                      !focus),
          isStep_(kind == focusKind::next || kind == focusKind::previous) {
        if (focus) present_ = focus->object;
    }

    // All that can have the focus, and the present one in any case.
    std::vector<Reference> objects() const {
        CallRecord own;
        std::vector<Reference> objects;
        Layer *const background = context().background, *const page = shownPage();
        for (Layer *const layer : {background, page}) {
            // True only for a background with a different page shown over it. When the background
            // is shown alone, page is null and its fields are ordinary stops.
            const bool isBehindPage = page && layer == background && page != background;
            const ObjectVisitor collect = [&](std::byte *object, uint32_t, uint16_t classId) {
                const ClassRow *const row = ClassRowOf(own, object);
                if (row && row->is(classMark::focusable) && isCandidate(object, classId, isBehindPage))
                    objects.emplace_back(ReferenceFromObject(own, object));
                // False lets the enumeration go on, since all candidates are wanted; the visitor
                // in objectWithMnemonic returns true to stop at its first hit.
                return false;
            };
            if (layer) DispatchSend(own, layer->record, objectMessage::enumerate, &collect);
        }
        if (!isForward_) std::ranges::reverse(objects);
        return objects;
    }

    // The next one; after the last comes the first.
    Reference find() const {
        // With A on the background and B, C on the page, `next` from C finds the end and wraps to
        // A. `previous` from A works on the reversed list C, B, A and wraps to C. If the present
        // object is the only candidate, the answer is that object itself.
        const std::vector<Reference> all = objects();
        if (all.empty() || isFromEdge_) return all.empty() ? Reference() : all.front();
        const auto present = std::ranges::find_if(
            all, [&](const Reference &object) { return CDBSAMEVALUEP(object, present_, Sameness::object); });
        // The present object wasn't enumerated, so there is no place to go on from. CDBSETFOCUS
        // turns the empty answer into status::objectNotFound.
        if (present == all.end()) return {};
        return std::next(present) == all.end() ? all.front() : *std::next(present);
    }

private:
    bool isCandidate(std::byte *object, uint16_t classId, bool isBehindPage) const {
        // The present focus marks the place from which the walk goes on, whatever it is.
        CallRecord own;
        // This comes before takesFocus because the present object may have been hidden or disabled
        // meanwhile. Without it in the list, find() would have nothing to step from.
        if (!isFromEdge_ &&
            CDBSAMEVALUEP(Reference(ReferenceFromObject(own, object)), present_, Sameness::object))
            return true;
        const bool isAuthor = context().instance->isAuthor;
        if (!takesFocus(object, isAuthor)) return false;
        // A page that begins with a label doesn't begin with a frame around its words.
        constexpr bool andTakesPart = true;
        if (classId == objectClass::Button && !isAuthor &&
            !DispatchGet(own, object, property::enabled, andTakesPart))
            return false;
        // first, last and firstOfAll stop here, so they also reach buttons with excludetab and
        // fields behind the page.
        if (!isStep_) return true;
        if (classId == objectClass::Button) return !DispatchGet(own, object, property::excludetab);
        // A step from a present focus passes over a plain field of the background while a page
        // lies over it. Record fields have another class and remain stops.
        return isFromEdge_ || !(isBehindPage && classId == objectClass::Field);
    }

    const bool isForward_, isFromEdge_, isStep_;
    // Empty when there is no focus; isFromEdge_ is then true, and neither find() nor isCandidate()
    // compares with it.
    Reference present_;
};

// ---- Telling ----

void tellObject(Client client, const Reference &object, Reason reason, uint16_t before, uint16_t mode) {
    // The call record is its own, so a failure of the object here doesn't overwrite the status of
    // the caller's call. An empty reference is passed over.
    CallRecord own;
    if (object) CDBSENDVALUEEX(own, client, object, objectMessage::focus, pack(reason, before), mode);
}

void reportCaret(Client client) {
    Instance *const instance = instanceOf(client);
    if (!instance || !instance->focus) return;
    CaretState state;
    const TextEdit *const edit = instance->textEdit.get();
    // Outside edited mode the state keeps its empty box, which reports that a caret shown earlier
    // is gone.
    if (edit && edit->mode == TextEdit::edited) state = {edit->box, edit->selection().length()};
    // Only the box is compared, so a change in the number of selected characters alone sends no
    // event. The new box is stored before the client is told, so a report made during the event
    // doesn't repeat it.
    if (std::exchange(instance->focus->caret, state.box) != state.box)
        CdbNotifyInstance(client, event::caret, &state);
}

void reportFocus(Client client) {
    const Instance *const instance = instanceOf(client);
    if (!instance) return;
    // Without a focus the state stays at its defaults, and the client learns from them that
    // nothing has it. Unlike the caret, this is sent without comparing it with the last report.
    FocusState state;
    if (const Focus *const focus = instance->focus.get())
        state = {focus->classId, focus->mode, focus->object};
    CdbNotifyInstance(client, event::focus, &state);
}

void bringUpToDate(Client client) {
    CallRecord own;
    // The caret is read only after the screens have been synchronised, so the reported box is the
    // one the text edit has then.
    CDBSYNCSCREENS(own, client);
    reportCaret(client);
}

// Enters an instance that shows something. False, perhaps without a status: there is nothing to do.
bool enter(CallRecord &call, Client client) {
    return CdbEnterClient(call, client, ClientKind::instance) &&
           context().thread->shows != Thread::Shows::nothing;
}
// Returns a copy of the reference, so callers can go on using the object even if a message they
// send takes the focus away. An empty answer leaves the status of the failed entry, or
// status::noFocus.
Reference focusOf(CallRecord &call, Client client) {
    if (!enter(call, client)) return {};
    const auto focus = context().instance->focus;
    if (!focus) return fail(call, status::noFocus), Reference();
    return focus->object;
}

bool findMnemonic(CallRecord &call, Client client, Mnemonic &wanted) {
    const Reference object = objectWithMnemonic(call, client, wanted.key, wanted.staysOnPage);
    // Without a match the details are default ones, so the answer's fields are overwritten rather
    // than left from an earlier search.
    const ReferenceDetails details = object ? CDBQUERYVALUE(call, object) : ReferenceDetails();
    wanted.id = details.id;
    wanted.classId = details.classId;
    wanted.kind = object ? focusKindFor(details) : focusKind::none;
    return bool(object);
}

// The record must belong to a focusable class; null or another class is a fatal error of the
// caller, not a status. The record is turned into an id and a kind, and CDBSETFOCUS is entered
// again with those.
bool focusRecord(CallRecord &call, Client client, const void *record, uint16_t mode) {
    const ClassRow *const row = record ? ClassRowOf(call, record) : nullptr;
    if (!row || !row->is(classMark::focusable)) {
        utilities::QUORVANEFATAL(__FILE__, __LINE__);
        return false;
    }
    const Reference object(ReferenceFromObject(call, record));
    const Target target(call, object);
    if (!target) return false;
    if (!client) {
        // Without a client, the first instance that shows the object's layer gets the focus. If
        // none shows it, nothing is moved.
        const std::vector<Client> showing = instancesShowing(*target.layer());
        if (showing.empty()) return false;
        client = showing.front();
    }
    const ReferenceDetails details = CDBQUERYVALUE(call, object);
    return CDBSETFOCUS(call, client, focusKindFor(details), details.id, mode);
}

} // namespace

void showTyped(Client client) {
    const Instance *const instance = instanceOf(client);
    const TextEdit *const edit = instance ? instance->textEdit.get() : nullptr;
    const std::shared_ptr<Focus> focus = edit && edit->unpainted ? instance->focus : nullptr;
    // The old and the new mode are equal here, whereas CDBSETFOCUS sends modeChanged only when
    // they differ. While more typing is pending nothing is sent, so the characters go on waiting.
    if (focus && !TypingPending()) tellObject(client, focus->object, modeChanged, focus->mode, focus->mode);
}

namespace {

// Names the shared storage that showFocusFrame fills and whose address goes out with the event.
struct FocusRectangle {
    platform::Rect pixels;
};

} // namespace

void showFocusFrame(const PageObject &object, MessageValue how, MessageValue mode, PageRect frame) {
    constexpr uint16_t hasKeyboard = 2;
    const Instance *const instance = context().instance;
    if (!instance) return;
    const std::byte *const holder = holderOf(object);
    // While the background is shown alone, an object held by a page isn't on the screen and must
    // not get a frame.
    const bool isBelow = context().onBackground && holder && classOf(holder) == objectClass::Page;
    const bool isShown = how.lo() != lost && mode.lo() == hasKeyboard && !IsRectEmpty(frame) &&
                         object.displayFlags & displayFlag::visible && !isBelow;
    std::array<PagePoint, 2> corners{{{frame.left, frame.top}, {frame.right, frame.bottom}}};
    PageToDevicePoints(corners);
    platform::Rect &shared = platform::shared<FocusRectangle>().pixels;
    // Cleared first, because the storage keeps the last frame: when nothing is to be shown, the
    // client must find an empty rectangle, not the old one.
    shared = {};
    if (isShown) shared = {corners[0].x, corners[0].y, corners[1].x, corners[1].y};
    // Reason 0 goes with the empty rectangle. An object that gains the focus from mode 0 gives
    // pack(1, 0); one that is merely refreshed in mode 2 gives pack(2, 2).
    const MessageValue reason = !isShown             ? MessageValue(0)
                                : how.lo() == gained ? pack(gained, how.hi())
                                                     : pack(hasKeyboard, hasKeyboard);
    CdbNotifyInstance(instance->number, event::focusRectangle, &shared, reason);
}

// ---- Moving it ----

uint16_t focusKindFor(const ReferenceDetails &object) {
    // A record field belongs to its page, but lies on the background.
    const bool isOnPage =
        object.layerClass == objectClass::Page && object.classId != objectClass::RecordField;
    // The kind also chooses the layer in which CDBSETFOCUS looks up the id, so the exception for
    // record fields decides whether they are found.
    return isOnPage ? focusKind::onPage : focusKind::onBackground;
}

bool CDBSETFOCUS(CallRecord &call, Client client, uint16_t kind, MessageValue key, uint16_t mode) {
    if (kind == focusKind::findMnemonic) return findMnemonic(call, client, *key.to<Mnemonic>());
    if (kind == focusKind::ofRecord) return focusRecord(call, client, key.to<const void>(), mode);
    if (!enter(call, client)) return false;
    // This copy keeps the old focus alive after dropFocus has taken it out of the instance; its
    // mode is still needed for the gained message.
    const std::shared_ptr<Focus> before = context().instance->focus;
    if (kind == focusKind::none) return dropFocus(client), true;

    Reference object;
    if (kind == focusKind::same) {
        if (!before) return true;
        object = before->object;
    } else if (kind == focusKind::onPage || kind == focusKind::onBackground) {
        // The page is null while the background is shown alone. The lookup then gives 0, and the
        // call returns false without touching the old focus.
        Layer *const layer = kind == focusKind::onPage ? shownPage() : context().background;
        const auto id = static_cast<uint32_t>(key);
        void *const record = reinterpret_cast<void *>(static_cast<intptr_t>(
            layer ? DispatchSend(call, layer->record, objectMessage::findObject, objectKind::id, id) : 0));
        if (!record) return false;
        // Refused before anything is dropped, so the old focus stays as it was.
        if (!takesFocus(record, context().instance->isAuthor)) return fail(call, status::focusRefused);
        object = Reference(ReferenceFromObject(call, record));
    } else {
        object = Walk(kind, before.get()).find();
        if (!object) return fail(call, status::objectNotFound);
    }

    // The object keeps the focus, so it gets neither lost nor gained, and the text edit that
    // dropFocus would release lives on. Going from mode 0 to 2 sends one modeChanged; the same
    // mode again sends none.
    if (before && CDBSAMEVALUEP(object, before->object, Sameness::object)) {
        const uint16_t old = std::exchange(before->mode, mode);
        if (old != mode) tellObject(client, object, modeChanged, old, mode);
    } else {
        dropFocus(client);
        // dropFocus sends a message and events, and what they run may close the instance or set
        // another focus. So the instance is looked up afresh, and a focus found there is left
        // alone.
        Instance *const instance = instanceOf(client);
        if (!instance || instance->focus) return true; // somebody has been quicker
        // Stored before the object is told, so that code run by the gained message already finds
        // the new focus in the instance.
        instance->focus = std::make_shared<Focus>(Focus{object, Value(object).referenceClass(), mode, {}});
        tellObject(client, object, gained, before ? before->mode : 0, mode);
    }
    bringUpToDate(client);
    reportFocus(client);
    call.status = 0;
    return true;
}

Reference objectWithMnemonic(CallRecord &call, Client client, char key, bool staysOnPage) {
    if (!enter(call, client)) return {};
    const std::shared_ptr<Focus> focus = context().instance->focus;
    const bool isPageOnly =
        staysOnPage && focus && focusKindFor(CDBQUERYVALUE(call, focus->object)) == focusKind::onPage;
    const bool isAuthor = context().instance->isAuthor;
    const unsigned char wanted = platform::AnsiLower(static_cast<unsigned char>(key));
    Reference found;
    const ObjectVisitor look = [&](std::byte *object, uint32_t, uint16_t classId) {
        // takesFocus leaves out disabled buttons for readers, while an author can still reach them
        // by their letter.
        if (classId != objectClass::Button || !takesFocus(object, isAuthor)) return false;
        CallRecord own;
        std::string caption;
        DispatchGet(own, object, property::caption, &caption);
        if (platform::accessKey(caption) != wanted) return false;
        found = Reference(ReferenceFromObject(own, object));
        return true;
    };
    // The background is searched first, and a hit there keeps the page from being searched: if
    // both have a button for the same letter, the one on the background wins.
    for (Layer *const layer : {isPageOnly ? nullptr : context().background, shownPage()})
        if (layer && !found) DispatchSend(call, layer->record, objectMessage::enumerate, &look);
    return found;
}

Reference behindFocus(CallRecord &call, Client client) {
    return enter(call, client) ? Walk(focusKind::next, context().instance->focus.get()).find() : Reference();
}

Reference focusOfNewPage(CallRecord &call, Client client, Value button) {
    if (!enter(call, client)) return {};
    // The order is the preference, as the smallest rank wins. Among equals min_element keeps the
    // first, which is the one Tab reaches first.
    enum Rank { textOfPage, recordText, sameButton, anything };
    const auto rankOf = [&](const Reference &object) {
        if (CDBSAMEVALUEP(object, button, Sameness::object)) return sameButton;
        const Target target(call, object);
        if (!target || !isTextClass(classOf(target.record()))) return anything;
        const auto &text = *reinterpret_cast<const data::Field *>(target.record());
        // An activated text ranks with the rest, so it doesn't draw the keys away from the button
        // that had them.
        if (isActivated(text)) return anything;
        if (focusKindFor(CDBQUERYVALUE(call, object)) == focusKind::onPage) return textOfPage;
        // What is written into another text of the background stands on all its pages.
        return classOf(&text) == objectClass::RecordField ? recordText : anything;
    };
    // With no focus given, the walk starts at the edge: fields behind the page are listed too, but
    // buttons with excludetab aren't. If a record field, the old button and a page text are
    // listed, their ranks 1, 2 and 0 choose the page text.
    const std::vector<Reference> objects = Walk(focusKind::next, nullptr).objects();
    const auto found = std::ranges::min_element(objects, {}, rankOf);
    return found == objects.end() ? Reference() : *found;
}

void dropFocus(Client client) {
    Instance *const instance = instanceOf(client);
    // Taken out of the instance before anything is sent, so a nested dropFocus finds nothing and
    // the object hears of its loss once.
    const std::shared_ptr<Focus> before = instance ? std::exchange(instance->focus, nullptr) : nullptr;
    if (!before) return;
    const SavedContext saved;
    tellObject(client, before->object, lost, before->mode, 0);
    // Released only after the lost message, so the object can still work with its text edit while
    // it handles that. The instance is looked up again because the message may have closed it.
    if (Instance *const still = instanceOf(client)) still->textEdit = nullptr;
    // reportCaret returns early once the instance has no focus, so the end of a visible caret has
    // to be reported here.
    if (!IsRectEmpty(before->caret)) {
        CaretState none;
        CdbNotifyInstance(client, event::caret, &none);
    }
    bringUpToDate(client);
    reportFocus(client);
}

namespace {

// Most objects change while nothing has the focus, or something else: those cost little. A record field is
// the same on all pages of its background.
std::vector<Client> whoseFocusIs(const void *object) {
    std::vector<Client> clients;
    LayerPointer layer;
    for (const Client client : allInstances()) {
        const Instance *const instance = instanceOf(client);
        // The class is compared first because it needs no lookup; for most changes the loop ends
        // here.
        if (!instance || !instance->focus || instance->focus->classId != classOf(object)) continue;
        CallRecord own;
        // Looked up once, for the first instance that passes the cheap test, and reused for the
        // others.
        if (!layer) layer = layerOfObject(own, object);
        const ObjectReference *const focus = objectBehind(instance->focus->object);
        // An id alone doesn't identify an object, so the layers must match too. holderOf gets the
        // class because a record field referred to by its page has its holder on the background.
        if (focus && focus->id == static_cast<const PageObject *>(object)->id &&
            &holderOf(*focus->layer, focus->classId) == layer.get())
            clients.push_back(client);
    }
    return clients;
}

} // namespace

void RefreshFocusOfObject(const void *object) {
    const std::vector<Client> clients = whoseFocusIs(object);
    if (clients.empty()) return;
    const SavedContext saved;
    for (const Client client : clients) {
        const Instance *const instance = instanceOf(client);
        // The list was made before any message was sent. An earlier turn of the loop may have
        // closed this instance or taken its focus, so both are checked again.
        const std::shared_ptr<Focus> focus = instance ? instance->focus : nullptr;
        if (!focus) continue;
        bool stays = false;
        {
            // The block ends the life of the target before the object is told or the focus
            // dropped.
            CallRecord own;
            const Target target(own, focus->object);
            stays = target && takesFocus(target.record(), instance->isAuthor);
        }
        if (!stays) {
            dropFocus(client);
            continue;
        }
        // The mode is sent as both old and new, since nothing about it changes; the object only
        // has to look again at its state.
        tellObject(client, focus->object, refreshed, focus->mode, focus->mode);
        reportCaret(client);
        reportFocus(client);
    }
}

void dropFocusOn(const void *object) {
    for (const Client client : whoseFocusIs(object)) dropFocus(client);
}

// Only the caret is reported afterwards: class, mode and object are the same as before. The
// screens aren't synchronised from here.
void FocusDisplayUpdate(Client client) {
    const Instance *const instance = instanceOf(client);
    const std::shared_ptr<Focus> focus = instance ? instance->focus : nullptr;
    if (!focus) return;
    tellObject(client, focus->object, refreshed, focus->mode, focus->mode);
    reportCaret(client);
}

// ---- Using it ----

int64_t CDBSENDFOCUS(CallRecord &call, Client client, uint16_t command, MessageValue a, MessageValue b) {
    const auto *const known = std::ranges::find(commands, command, &Command::number);
    if (known == std::end(commands)) {
        utilities::QUORVANEFATAL(__FILE__, __LINE__);
        return 0;
    }
    const Reference object = focusOf(call, client);
    if (!object) return 0;
    int64_t answer = 0;
    // The message is sent again as long as tellHotwordsThatGo returns true, and the answer is that
    // of the last round. The object was fetched before the loop, so all rounds go to the same one,
    // even if the focus moves.
    do answer = CDBSENDVALUEEX(call, client, object, known->message, a, b);
    while (tellHotwordsThatGo(client, object));
    // The caller must see the status of its own command, so it is kept across the update of the
    // screens and the reports.
    const uint8_t status = call.status;
    bringUpToDate(client);
    call.status = status;
    return answer;
}

int64_t CDBGETFOCUSPROP(CallRecord &call, Client client, uint16_t property, MessageValue a, MessageValue b) {
    const Reference object = focusOf(call, client);
    // Reading needs no update of the screen. An answer of 0 may be the property's value or mean
    // that there is no focus; the status tells them apart.
    return object ? CDBGETVALUEEX(call, client, object, property, a, b) : 0;
}

int64_t CDBSETFOCUSPROP(CallRecord &call, Client client, uint16_t property, MessageValue a, MessageValue b) {
    const Reference object = focusOf(call, client);
    if (!object) return 0;
    const int64_t answer = CDBSETVALUEEX(call, client, object, property, a, b);
    const uint8_t status = call.status;
    bringUpToDate(client);
    call.status = status;
    return answer;
}

} // namespace engine
