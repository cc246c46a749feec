/*
 * Takes a viewer from one page to another and tells scripts of it: showPage sends the leaving
 * messages, then turnTo views the page, records it in the history and sends the entering messages.
 * goToPageKind and goToPlace find the page first, and goToPlace hands a page of another book to
 * openIntoViewer. Handlers that run in between may turn the page themselves, so a Shown made
 * beforehand tells whether to go on or to leave things as the handler has put them. Making and
 * removing pages and changing the level work on the same viewer fields.
 */
#include "app/shell/books/pages.h"

#include "app/runtime/builtin.h"
#include "app/runtime/engine_calls.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/script_errors.h"
#include "app/shell/books/books.h"
#include "app/shell/books/history.h"
#include "app/shell/input/focus.h"
#include "app/shell/messages.h"
#include "app/shell/viewers/painting.h"
#include "app/shell/viewers/placement.h"
#include "app/shell/viewers/viewer_windows.h"
#include "data/commands.h"
#include "data/default-handlers.h"
#include "engine/books/navigation.h"
#include "engine/clients/clients.h"
#include "engine/editing/selection.h"
#include "engine/status.h"
#include "engine/values/conversion.h"
#include "engine/values/objects.h"
#include "engine/values/strings.h"
#include "platform/painting.h"

namespace app {

using engine::Reference;
using engine::Value;
namespace property = engine::property;
using RunEnd = ScriptErrors::RunEnd;

namespace {

// Told for a background, which goToPlace doesn't take as a place to go.
constexpr uint16_t notAPlace = 8135;

// What a viewer shows, to find out whether a handler has gone elsewhere.
class Shown {
public:
    // Copies the page and the book but holds the viewer by reference, so it must be made before
    // the handlers run, and the viewer object must outlive it.
    explicit Shown(const Viewer &viewer) : viewer_(viewer), page_(viewer.page), book_(viewer.book) {}
    bool still() const { return viewer_.isOpen() && isSame(viewer_.page, page_) && isSameBook(); }
    bool isSameBook() const { return viewer_.shows(book_); }

private:
    const Viewer &viewer_;
    const Reference page_, book_;
};

// Scripts enter a book once, however many viewers show it.
bool isShownElsewhere(const Program &program, const Viewer &viewer) {
    // The viewer itself is left out, so its own hasEnteredBook, which tellEnteringBook sets just
    // before asking, doesn't change the answer.
    return std::ranges::any_of(program.viewers.open(), [&](const Viewer *other) {
        return other != &viewer && other->hasEnteredBook && other->shows(viewer.book);
    });
}

// Answers how the handler has ended, if there is one.
RunEnd tellObject(Program &program, Viewer &viewer, uint16_t message, Value object,
                  std::span<const Value> arguments = {}) {
    // Reset first, because without a handler the end of an older run would be taken for the end of
    // this one.
    program.runtime.errors.lastRun = RunEnd::regular;
    tell(program, viewer, message, object, arguments);
    return program.runtime.errors.lastRun;
}
RunEnd tellPage(Program &program, Viewer &viewer, uint16_t message) {
    return tellObject(program, viewer, message, viewer.page);
}

} // namespace

// Sends LeavePage, then LeaveBackground and LeaveBook where they are due, and for a main viewer
// that leaves its book also CloseWindow and LeaveApplication. False means that the viewer has to
// stay. True doesn't mean that it still shows the same page: callers such as showPage compare that
// for themselves.
bool tellLeaving(Program &program, Viewer &viewer, bool background, bool book) {
    if (!viewer.page) return true;
    engine::CallRecord own;
    constexpr int refused = 2;
    // Whoever writes in another window goes on writing there.
    const bool hadKeyboard = program.viewers.active == &viewer;
    if (hadKeyboard ? CDBSENDEDITLEAVETOALLFILEVIEWERS(own, viewer.instance) == refused
                    : !moveFocus(program, viewer, engine::focusKind::none))
        return false;
    // Made after the focus has been given up, as scripts may have run by then; the messages below
    // concern the page shown from here on.
    const Shown shown(viewer);
    // An error has been told and doesn't hold the user on a page; `break to system` does.
    const auto mayGo = [&](bool isWanted, uint16_t message) {
        // Once a handler has gone elsewhere, the remaining messages are skipped and count as
        // granted.
        if (!isWanted || !shown.still()) return true;
        program.runtime.errors.lastRun = RunEnd::regular;
        tellLeft(program, viewer, message, viewer.page);
        return program.runtime.errors.lastRun != RunEnd::breakToSystem;
    };
    if (!mayGo(true, message::LeavePage) || !mayGo(background, message::LeaveBackground)) return false;
    if (!book) return true;
    if (!mayGo(!isShownElsewhere(program, viewer), message::LeaveBook)) return false;
    // Lets EnterBook be told again the next time. This comes after LeaveBook, because a viewer
    // that is held there is still in the book.
    viewer.hasEnteredBook = false;
    if (&viewer != &program.viewers.main()) return true;
    // How this handler ends isn't looked at; LeaveApplication can still hold the viewer.
    tell(program, viewer, message::CloseWindow, viewer.object);
    return mayGo(true, message::LeaveApplication);
}

namespace {

// Stricter than leaving: a handler that ends in any way but the regular one stops the entering.
bool tellEnteringBook(Program &program, Viewer &viewer, bool opensWindow) {
    const bool isMain = &viewer == &program.viewers.main();
    const Shown shown(viewer);
    if (isMain && tellPage(program, viewer, message::EnterApplication) != RunEnd::regular) return false;
    if (opensWindow && shown.isSameBook() &&
        tellObject(program, viewer, message::OpenWindow, viewer.object) != RunEnd::regular)
        return false;
    // A handler that has opened another book has had everything told of that.
    if (!shown.isSameBook() || viewer.hasEnteredBook) return true;
    // Set before EnterBook is told, so that another viewer which its handler opens on the same
    // book finds the book entered and doesn't tell it again.
    viewer.hasEnteredBook = true;
    // The test above compares the book alone. If a handler has turned the page within it,
    // EnterBook goes to the page shown now.
    return isShownElsewhere(program, viewer) ||
           tellPage(program, viewer, message::EnterBook) == RunEnd::regular;
}

bool tellEnteringPage(Program &program, Viewer &viewer, bool background, bool isNew) {
    const Shown shown(viewer);
    // A message that isn't wanted, or whose page has been left meanwhile, counts as passed. The
    // handler that turned the page has had the new one entered by way of turnTo.
    const auto mayStay = [&](bool isWanted, uint16_t message) {
        return !isWanted || !shown.still() || tellPage(program, viewer, message) == RunEnd::regular;
    };
    return mayStay(isNew, message::Make) && mayStay(background, message::EnterBackground) &&
           mayStay(true, message::EnterPage);
}

} // namespace

// Runs after the page is in view. A false answer means that a handler has stopped the entering; it
// doesn't bring the old page back.
bool tellEntering(Program &program, Viewer &viewer, PageChange change) {
    const Shown shown(viewer);
    if (change.opensBook) {
        // Nobody has entered the background yet, so a handler that turns the page doesn't spare that.
        const bool before = std::exchange(viewer.isEnteringBook, true);
        const bool mayStay = tellEnteringBook(program, viewer, change.opensWindow);
        // Puts the old value back rather than false, since this may run inside a handler of a book
        // that is still being entered.
        viewer.isEnteringBook = before;
        // Comes before mayStay is looked at, so that the screen doesn't stay locked, nor the main
        // window hidden, when a handler has stopped the entering.
        if (change.unlocksScreen) lockScreen(program, viewer, false);
        if (&viewer == &program.viewers.main()) showMainWindow(program);
        if (!mayStay) return stopSilently(program);
    }
    if (!shown.still()) return true;
    // isEnteringBook covers the turn made from a handler of tellEnteringBook: its own change may
    // say that the background is the same, yet EnterBackground is still due.
    const bool background = change.changesBackground || change.opensBook || viewer.isEnteringBook;
    if (!tellEnteringPage(program, viewer, background, change.isNew)) return stopSilently(program);
    // A focus that a handler has set stays. Otherwise focusOfNewPage picks one, given the button
    // that had the focus on the old page.
    if (shown.still() && !viewer.focus) {
        engine::CallRecord own;
        giveFocus(program, viewer, focusOfNewPage(own, viewer.instance, change.button));
        // The letter of a key whose script has turned the page isn't meant for it.
        platform::Message letter;
        // Takes one WM_CHAR at most; further letters stay in the queue.
        PeekMessage(letter, viewer.client, platform::WM_CHAR, platform::WM_CHAR,
                    platform::PM_REMOVE | platform::PM_NOYIELD);
    }
    return true;
}

void enterAtStart(Program &program) {
    Viewer &viewer = program.viewers.main();
    // The first page hasn't come through turnTo, which records the others, so it is recorded here.
    recordPage(program, viewer);
    engine::CallRecord &call = program.runtime.call;
    const Value arguments[] = {VALUENEWSTRING(call, program.start.commandLine)};
    const bool isReady =
        tellObject(program, viewer, message::EnterSystem, viewer.page, arguments) == RunEnd::regular;
    if (isReady)
        tellEntering(program, viewer, {.opensBook = true, .opensWindow = true, .unlocksScreen = true});
    // Reached as well when the handler of EnterSystem hasn't ended regularly: the main window
    // appears then too, but the entering messages and showViewersOfBook are left out.
    showMainWindow(program);
    if (isReady) showViewersOfBook(program);
}

// ---- Showing ----

namespace {

// Empty if there is no background to be had; viewPage and showPage then refuse before the viewer
// has changed.
Reference backgroundOf(Program &program, const Reference &page) {
    return Reference(callWithRetry(program.runtime, CallKind::sendMessage,
                                   [&](engine::CallRecord &call) { return CDBCREATEBKGNDREF(call, page); }));
}
// The page itself, or that of an object.
Reference pageOf(Program &program, const Reference &object) {
    // A layer reference comes back as it is, whatever its class. That is why goToPlace refuses
    // backgrounds before it asks here.
    if (Value(object).type() == engine::valueType::layerReference) return object;
    return Reference(callWithRetry(program.runtime, CallKind::sendMessage,
                                   [&](engine::CallRecord &call) { return CDBLAYEROFVALUE(call, object); }));
}

} // namespace

// With a transition, it locks the screen and calls itself without one. The viewer's page and
// background are set after the engine has shown the page, so a refusal leaves them on the old one.
bool viewPage(Program &program, Viewer &viewer, Reference page, const Transition *transition) {
    if (transition) {
        // Does any painting that is due first, so that the picture taken next isn't out of date.
        UpdateWindow(viewer.frame);
        const auto oldPage = pictureOf(viewer); // the effect begins with it
        // The new one is painted when the screen is unlocked, by whoever has locked it.
        const bool wasLocked = viewer.screen.isLocked;
        lockScreen(program, viewer, true);
        viewer.screen.transition = *transition;
        if (oldPage) viewer.screen.transition->oldPicture = oldPage->context();
        const bool isViewed = viewPage(program, viewer, std::move(page));
        // Dropped before the lock is set back, as without a new page there is nothing for the
        // effect to lead to.
        if (!isViewed) viewer.screen.transition.reset();
        lockScreen(program, viewer, wasLocked);
        return isViewed;
    }
    engine::CallRecord own;
    Reference background = backgroundOf(program, page);
    if (!background) return refuse(program, engine::errorNumber::notAReference);
    const bool isViewed = callWithRetry(program.runtime, own, CallKind::viewPage, [&] {
        return CDBVIEWPAGEVALUE(own, viewer.instance, page, engine::ViewPageMode::repaint);
    });
    if (!isViewed) {
        // Both statuses mean that the reference leads nowhere, and they are told as one error.
        // Others are told as they are.
        const bool isGone =
            own.status == engine::status::objectNotFound || own.status == engine::status::pageNotFound;
        return refuse(program, isGone ? engine::errorNumber::notAReference : own.status);
    }
    viewer.page = std::move(page);
    viewer.background = std::move(background);
    // The engine has been given a page to view, so a viewer that was on the background level is on
    // the page level again.
    viewer.showsBackground = false;
    if (&viewer == &program.viewers.current()) program.viewers.makeCurrent(viewer);
    return true;
}

namespace {

// Empty unless the focus is on a button. showPage passes the button on to tellEntering, for the
// choice of the new focus.
Reference focusedButton(const Viewer &viewer) {
    const bool isButton = viewer.focus && Value(viewer.focus).referenceClass() == engine::objectClass::Button;
    return isButton ? viewer.focus : Reference();
}

// The old one has been left.
bool turnTo(Program &program, Viewer &viewer, Reference page, PageChange change,
            const Transition *transition = nullptr) {
    if (!viewPage(program, viewer, std::move(page), transition)) return false;
    // Recorded before the handlers run: if entering page A sends the reader on to page B, the
    // history gets A and then B, in the order they were shown.
    recordPage(program, viewer);
    return tellEntering(program, viewer, change);
}

} // namespace

// False if the leaving was refused, the page can't be viewed or a handler stopped the entering. If
// a leaving handler has gone elsewhere, its page stays, the one asked for is given up, and the
// answer is true.
bool showPage(Program &program, Viewer &viewer, Reference page, bool isNew, const Transition *transition) {
    const Reference background = backgroundOf(program, page);
    if (!background) return refuse(program, engine::errorNumber::notAReference);
    // Found out before the leaving, because LeaveBackground depends on it. A viewer that has no
    // background yet counts as changing it.
    const bool changesBackground =
        !viewer.background || !CDBSAMEVALUEP(background, viewer.background, engine::Sameness::object);
    const Shown before(viewer);
    // Taken now, since leaving may take the focus away.
    const Reference button = focusedButton(viewer);
    if (!tellLeaving(program, viewer, changesBackground, false)) return stopSilently(program);
    if (!before.still()) return true;
    return turnTo(program, viewer, std::move(page),
                  {.changesBackground = changesBackground, .isNew = isNew, .button = button}, transition);
}

Reference findPage(Program &program, engine::CallRecord &call, Value book, uint16_t kind,
                   platform::MessageValue key) {
    return Reference(callWithRetry(program.runtime, call, CallKind::general,
                                   [&] { return CDBCREATEPAGEREF(call, book, kind, key); }));
}

bool goToPageKind(Program &program, Viewer &viewer, uint16_t kind, uint32_t key) {
    using namespace engine::pageKind;
    // These kinds count from the page at hand, so the viewer's page takes the place of the key,
    // and a key from the caller is ignored.
    const bool startsHere = kind == next || kind == previous || kind == firstUnskipped ||
                            kind == lastUnskipped || kind == nextUnskipped || kind == previousUnskipped;
    engine::CallRecord own;
    Reference page = findPage(program, own, viewer.book, kind, startsHere ? Value(viewer.page).word : key);
    return page ? showPage(program, viewer, std::move(page))
                : refuse(program, engine::errorNumber::notAReference);
}

// Takes a reference, an object or a value that converts to a page. A book stands for its first
// page, and an object for the page it is on.
bool goToPlace(Program &program, Viewer &viewer, Value place, const Transition *transition) {
    engine::CallRecord &call = program.runtime.call;
    if (!place.isEngineReference()) {
        const Value object = place.isObject() ? place : VALUEAS(call, engine::valueType::layer, place);
        place = object && object.isObject() ? referenceOf(call, object) : object;
    }
    if (!place.isEngineReference()) return refuse(program, engine::errorNumber::notAReference);
    const Reference target(engine::CDBREFVALUE(place));
    const bool isBook = target && Value(target).type() == engine::valueType::bookReference;
    engine::CallRecord own;
    if (!isBook) {
        const engine::ReferenceDetails details = CDBQUERYVALUE(own, target);
        if (details.classId == engine::objectClass::Background)
            return refuse(program, notAPlace, VALUEFROMCDBVALUE(call, target));
    }
    Reference page =
        isBook ? findPage(program, own, target, engine::pageKind::first) : pageOf(program, target);
    if (!page) return refuse(program, engine::errorNumber::notAReference);
    // Within the same book, turning the page is enough. For another one, openIntoViewer gets the
    // file path along with the page.
    if (CDBSAMEVALUEP(target, viewer.book, engine::Sameness::book))
        return showPage(program, viewer, std::move(page), false, transition);
    return openIntoViewer(program, viewer, CDBQUERYFILEPATH(own, target), std::move(page), transition);
}

// ---- Making and removing pages ----

namespace {

// Behind the current one, on its background or on a new one. Readers who have to stay on theirs get none:
// there would be one more with each try.
bool makePage(Program &program, bool onNewBackground) {
    Viewer &viewer = program.viewers.current();
    const Shown before(viewer);
    if (!tellLeaving(program, viewer, onNewBackground, false)) return stopSilently(program);
    if (!before.still()) return true;
    engine::CallRecord own;
    // Asked after the leaving, whose handlers may have added or removed pages. Behind the page at
    // position 4 the new one goes to 5, and findPage looks for it there.
    const int position = CDBQUERYVALUE(own, viewer.page).position + 1;
    // 0 asks for a new background; otherwise the new page gets that of the current one.
    const int64_t background =
        onNewBackground ? 0 : CDBGETVALUE(own, viewer.page, property::backgroundOfPage);
    callWithRetry(program.runtime, own, CallKind::sendMessage, [&] {
        return CDBSENDVALUE(own, viewer.book, engine::objectMessage::newPage, background, position);
    });
    Reference page;
    if (!own.status) page = findPage(program, own, viewer.book, engine::pageKind::position, position);
    if (!page) return refuse(program, own.status);
    return turnTo(program, viewer, std::move(page), {.changesBackground = onNewBackground, .isNew = true});
}
bool newPage(Program &program) {
    return makePage(program, false);
}
bool newBackground(Program &program) {
    return makePage(program, true);
}

} // namespace

// Tells Destroy, turns the viewer to a neighbouring page and deletes last, so scripts can still
// stop the removal on the way. The sole page of a book and a page shown in another viewer are
// refused at the outset.
bool removeShownPage(Program &program, Viewer &viewer, bool toClipboard) {
    engine::CallRecord &call = program.runtime.call;
    // Copies, because the viewer's own fields change with the turn below, while the page to delete
    // must stay the same.
    const Reference page = viewer.page, background = viewer.background, book = viewer.book;
    const auto isShown = [&](const Viewer *in) {
        return in->page && CDBSAMEVALUEP(in->page, page, engine::Sameness::layer);
    };
    const auto isShownElsewhere = [&] {
        return std::ranges::any_of(program.viewers.open(),
                                   [&](const Viewer *other) { return other != &viewer && isShown(other); });
    };
    engine::CallRecord own;
    const int64_t count = CDBGETVALUE(own, book, property::pageCount);
    if (count == 1) return refuse(program, engine::status::onlyPage);
    if (isShownElsewhere()) return refuse(program, engine::status::inUse);
    // With no other page on it, the background is told Destroy as well, and before the page is.
    if (CDBGETVALUE(own, background, property::pageCount) == 1)
        app::tellObject(program.runtime, background, message::Destroy);
    if (!call.error) app::tellObject(program.runtime, page, message::Destroy);
    if (call.error) return false;

    // Scripts that are told of it may turn the page, remove it, or show it again.
    const bool isLast = CDBQUERYVALUE(own, page).position == count - 1;
    if (isShown(&viewer) &&
        !goToPageKind(program, viewer, isLast ? engine::pageKind::previous : engine::pageKind::next))
        return false;
    // Asked anew, as the turn has run scripts that may have added or removed pages, and the
    // deletion below goes by position.
    const int position = CDBQUERYVALUE(own, page).position;
    // The page can't be queried any more, which is taken to mean that a script has removed it: the
    // work is done.
    if (own.status) return true;
    // A handler may have gone back to the page or shown it in another viewer, so both are checked
    // again right before the deletion.
    if (isShown(&viewer) || isShownElsewhere()) return refuse(program, engine::status::inUse);
    if (toClipboard && !CDBSENDSELECT(call, call.client, data::command::copy, Value(page).word)) {
        // Kept aside, because showing the page again runs scripts and calls that may overwrite the
        // status in the shared record.
        const uint8_t status = call.status;
        showPage(program, viewer, page);
        return refuse(program, status);
    }
    SendObjectMessage(program.runtime, book, engine::objectMessage::deletePage, position);
    return !call.error;
}

// ---- What scripts and menus do ----

namespace {

// The code of the default handler is the page kind, so one function serves several commands for
// turning pages.
Value turnPage(Runtime &runtime, const DefaultCall &call) {
    Program &program = programOf(runtime);
    return Value::boolean(goToPageKind(program, program.viewers.current(), call.handler.code));
}
void go(Runtime &runtime, Value place) {
    Program &program = programOf(runtime);
    goToPlace(program, program.viewers.current(), place);
    // An offered password serves for this one go, whether it has succeeded or not.
    runtime.offeredPassword.clear();
}

// Turns pages one after the other, as long as nothing stops it. 0: all, until the first one comes again.
void flip(Runtime &runtime, uint16_t count) {
    Program &program = programOf(runtime);
    Viewer &viewer = program.viewers.current();
    const Reference start = viewer.page;
    engine::CallRecord own;
    const auto pages = static_cast<int>(CDBGETVALUE(own, viewer.book, property::pageCount));
    if (pages < 2) return;
    // With five pages, one of them skipped, the fourth turn is back at the start and ends a flip
    // through all. The page count is the upper bound, in case the start is itself skipped and
    // doesn't come round again.
    for (int left = count ? count : pages; left > 0; --left) {
        if (!goToPageKind(program, viewer, engine::pageKind::nextUnskipped) || !viewer.isOpen() ||
            runtime.call.error)
            return;
        if (!count && isSame(viewer.page, start)) return;
    }
}
void flipAll(Runtime &runtime) {
    flip(runtime, 0);
}

constexpr Binding routines[] = {
    {"go", bind<go>},
    {"flip", bind<flip>},
    {"flipAll", bind<flipAll>},
};
// Makes a function of each level, in the form that the command table takes.
template<bool background>
bool showLevelOf(Program &program) {
    return showLevel(program, program.viewers.current(), background);
}

constexpr Command commands[] = {
    {data::DefaultRoutine::ShowBackgroundLevel, doing<showLevelOf<true>>},
    {data::DefaultRoutine::ShowPageLevel, doing<showLevelOf<false>>},
    {data::DefaultRoutine::GoToPage, turnPage},
    {data::DefaultRoutine::NewPage, doing<newPage>},
    {data::DefaultRoutine::NewBackground, doing<newBackground>},
};

} // namespace

extern constinit const Feature pageFeature{routines, commands};

// Answers true without doing anything if the viewer has no page or is on the wanted level already.
// This is looked at again once the focus has been given up, as scripts may have run meanwhile.
bool showLevel(Program &program, Viewer &viewer, bool background) {
    const auto isDone = [&] { return !viewer.page || viewer.showsBackground == background; };
    if (isDone()) return true;
    const Shown shown(viewer);
    if (viewer.focus && !moveFocus(program, viewer, engine::focusKind::none)) return stopSilently(program);
    if (!shown.still() || isDone()) return true; // whoever was left has gone elsewhere
    engine::CallRecord own;
    viewer.showsBackground = background; // scripts that hear of it may go elsewhere
    const bool done =
        background ? CDBVIEWBKGND(own, viewer.instance)
                   : CDBVIEWPAGEVALUE(own, viewer.instance, viewer.page, engine::ViewPageMode::repaint);
    if (!done) {
        // isDone was false, so the viewer was on the other level before, and the negation restores
        // just that.
        viewer.showsBackground = !background;
        return refuse(program, own.status);
    }
    updatePageNumber(viewer);
    if (&viewer == &program.viewers.current()) program.viewers.makeCurrent(viewer);
    return true;
}

} // namespace app
