/*
 * Opens viewers besides the main one, hides and shows them with the program, and takes them apart
 * again. openViewer settles object and page before it adds a record, then creates the window,
 * applies the settings and shows the page. Closing goes through closeBooks, with tellClosing,
 * stayOpen and destroyWindow as its steps; forgetWindow empties the record after the window has
 * gone. Scripts run in between and may close or open viewers themselves, so isClosing and isOpen
 * are checked again and again.
 */
#include "app/shell/viewers/viewer_windows.h"
#include "app/shell/input/hotwords.h"

#include "app/runtime/engine_calls.h"
#include "app/runtime/script_errors.h"
#include "app/runtime/script_texts.h"
#include "app/shell/books/books.h"
#include "app/shell/books/closing.h"
#include "app/shell/books/pages.h"
#include "app/shell/messages.h"
#include "app/shell/notifications.h"
#include "app/shell/viewers/modal_viewers.h"
#include "app/shell/viewers/placement.h"
#include "app/shell/viewers/tiling.h"
#include "app/shell/viewers/viewer_settings.h"
#include "app/shell/viewers/windows.h"
#include "data/default-handlers.h"
#include "engine/books/book_pages.h"
#include "engine/books/navigation.h"
#include "engine/clients/object_texts.h"
#include "engine/values/objects.h"
#include "platform/images.h"
#include "platform/windows.h"

namespace app {

using engine::Reference;
using engine::Value;

namespace {

// The page that a viewer object names, or nothing. It may lie in another book, if the user may open that.
Reference defaultPage(Program &program, const Reference &object) {
    // Questions whose failure doesn't matter go to this record. The search for the page uses the
    // program's own, where the script error is set later.
    engine::CallRecord own;
    std::string name;
    CDBGETVALUE(own, object, engine::property::defaultpage, &name);
    if (name.empty()) return {};

    engine::CallRecord &call = program.runtime.call;
    Reference page;
    {
        // The braces end the attempt before an error is set in the same record.
        const engine::TryOnly attempt(call);
        const Reference book(CDBBOOKOFVALUE(own, object));
        page = Reference(CDBVALUELAYERFROMSTRBOOK(call, name, book));
    }
    if (page) {
        const Reference book(CDBBOOKOFVALUE(own, page));
        // A page in the viewer's own book needs no password. A page in another book without it
        // ends in the same error as a name that leads nowhere.
        if (CDBSAMEVALUEP(book, object, engine::Sameness::book) ||
            KnowsBookPassword(program.runtime, book, BookPassword::open))
            return page;
    }
    constexpr uint16_t badDefaultPage = 8383;
    ResetScriptError(program.runtime);
    engine::CDBSETPLERR(call, badDefaultPage, std::string_view(name));
    // A script that deals with errors itself finds it in sysError.
    const ScriptErrors &errors = program.runtime.errors;
    const bool isKept = program.runtime.machine->isInScript() && !errors.suspend && !errors.leavesAll;
    (isKept ? HandlePendingScriptError : ReportPendingScriptError)(program.runtime);
    return {};
}

// A bad default page has recorded its error by now, but the viewer still opens, with the first
// page of its book.
Reference pageToShow(Program &program, const Reference &object) {
    if (Reference page = defaultPage(program, object)) return page;
    engine::CallRecord own;
    const Reference book(CDBBOOKOFVALUE(own, object));
    return findPage(program, own, book, engine::pageKind::first);
}

// Makes the record with its window, and opens the book there.
bool create(Program &program, Viewer &viewer, const Reference &object, const Reference &page,
            const engine::WindowDescription &description) {
    engine::CallRecord own;
    constexpr uint8_t oneBitmap = 1;
    // A child lies in the client area of its owner, while another window belongs to the owner's
    // frame. withDependents follows these links when the owner closes.
    viewer.instance = callWithRetry(program.runtime, own, CallKind::general, [&] {
        return CDBCREATEINSTANCE(
            own, [&program](const engine::Event &event) { return answerEngine(program, event); }, true,
            oneBitmap);
    });
    if (!viewer.instance) return refuse(program, own.status);
    showHotwords(program, viewer);
    // The owner may be on its way out.
    Viewer &current = program.viewers.current();
    const Viewer &owner = current.isClosing ? program.viewers.main() : current;
    const bool isChild = frameStyle(description).style & platform::WS_CHILD;
    if (!createWindows(program, viewer, &description, isChild ? owner.client : owner.frame)) {
        // There is no window yet whose end could clean up, so the instance is destroyed here and
        // the record loses it in the same step.
        CDBDESTROYINSTANCE(own, std::exchange(viewer.instance, {}));
        return false;
    }
    if (program.hasBoxOpen && !isChild) DisabledWindows::add(viewer.frame);
    viewer.object = object;
    return shareBook(program, viewer, page);
}

} // namespace

// The record is added only once object and page are known, so those refusals leave nothing behind.
// Settings and page size come before placeWindow, and the page is viewed before the scripts are
// told that it is entered.
Viewer *openViewer(Program &program, Value value) {
    if (Viewer *const open = program.viewers.of(value)) {
        // A closing viewer can't be opened again from its own closing handlers; the script gets an
        // error instead.
        if (open->isClosing) refuse(program, errorNumber::isBeingClosed);
        return open->isClosing ? nullptr : open;
    }
    const Reference object(engine::CDBREFVALUE(value));
    const auto description = describe(object);
    if (!description) return refuse(program, engine::status::objectNotFound), nullptr;
    Reference page = pageToShow(program, object);
    if (!page) return refuse(program, engine::status::pageNotFound), nullptr;

    Viewer &viewer = program.viewers.add();
    if (!create(program, viewer, object, page, *description)) {
        // create can also fail after the window was made, when the book can't be shared; then the
        // window has to go too.
        if (viewer.isOpen()) destroyWindow(program, viewer);
        return nullptr;
    }
    readSettings(program, viewer);
    readMenuBar(program, viewer);
    showStatusBar(viewer, description->readerStatusBar);
    viewer.layout.pageSize = pageSizeOf(page);
    placeWindow(program, viewer, *description);
    setState(program, viewer, static_cast<WindowState>(description->defaultState));
    if (description->tile) tile(program, viewer, static_cast<Edge>(description->tile));
    if (!viewPage(program, viewer, std::move(page))) {
        destroyWindow(program, viewer);
        return nullptr;
    }
    tellEntering(program, viewer, {.opensBook = true, .opensWindow = true});
    // The handlers that were just told may have closed the viewer.
    return viewer.isOpen() ? &viewer : nullptr;
}

void showViewersOfBook(Program &program) {
    std::vector<Reference> wanted;
    const Reference book = program.viewers.main().book;
    engine::CallRecord own;
    // The viewers are collected before the first is opened, because opening runs scripts that
    // could change the book during the enumeration.
    const engine::MemberVisitor collect = [&](const engine::MemberDetails &viewer) {
        engine::CallRecord call;
        Reference object(CDBCREATEGRAPHICREF(call, book, engine::objectClass::Viewer, viewer.id));
        if (CDBGETVALUE(call, object, engine::property::autoshow)) wanted.push_back(std::move(object));
        return true;
    };
    CDBSENDVALUE(own, book, engine::objectMessage::enumerateViewers, &collect);
    for (const Reference &object : wanted) {
        if (!program.viewers.main().shows(book)) return; // a handler has opened another one
        // create takes the current viewer as owner, so the main one has to be current, whatever
        // the last opened window made of that.
        const CurrentViewer owner(program.viewers, program.viewers.main());
        if (Viewer *const viewer = openViewer(program, object)) show(program, *viewer, Showing::active);
        ReportPendingScriptError(program.runtime);
    }
}

void hideWithProgram(Program &program) {
    const auto goes = [&](const Viewer &viewer) {
        engine::CallRecord own;
        return !viewer.isChild() && &viewer != &program.viewers.main() && !viewer.screen.isLocked &&
               IsWindowVisible(viewer.frame) &&
               CDBGETVALUE(own, viewer.object, engine::property::hideondeactivate);
    };
    std::vector<Viewer *> going = program.viewers.open();
    std::erase_if(going, [&](const Viewer *viewer) { return !goes(*viewer); });
    // The user needs one to come back to.
    const std::vector<platform::Window> usable = usableWindows({});
    const auto stays = [&](platform::Window window) {
        return std::ranges::find(going, window, &Viewer::frame) == going.end();
    };
    // If every usable window were to go, the enabled ones stay and only disabled ones are hidden.
    // With A enabled and B disabled, both going and only A usable, A stays and B goes. Without a
    // usable window nothing is hidden.
    if (std::ranges::none_of(usable, stays))
        std::erase_if(going,
                      [&](const Viewer *viewer) { return usable.empty() || IsWindowEnabled(viewer->frame); });
    // Noted before the windows are hidden, since Windows activates another window when the active
    // one disappears.
    const Viewer *const active = program.viewers.active;
    program.keyboardWasIn =
        std::ranges::find(going, active) == going.end() ? platform::Window() : active->frame;
    for (Viewer *const viewer : going) {
        viewer->isHiddenWithProgram = true;
        ShowWindow(viewer->frame, platform::SW_HIDE);
    }
}

void showWithProgram(Program &program) {
    for (Viewer *const viewer : program.viewers.open())
        if (std::exchange(viewer->isHiddenWithProgram, false)) ShowWindow(viewer->frame, platform::SW_SHOWNA);
    SetActiveWindow(std::exchange(program.keyboardWasIn, {}));
}

bool isInSight(const Program &program) {
    return std::ranges::any_of(program.viewers.open(), [](const Viewer *viewer) {
        return IsWindowVisible(viewer->frame) || viewer->isHiddenWithProgram;
    });
}

// ---- Closing ----

std::vector<Viewer *> withDependents(Program &program, const std::vector<Viewer *> &viewers) {
    std::vector<Viewer *> all;
    // A window is opened after the one to which it belongs, mostly; the order only has to be good enough to
    // tell scripts about.
    const std::vector<Viewer *> open = program.viewers.open();
    // Each window climbs through its parents and owners, starting with itself, until it meets one
    // of viewers; stopping there keeps it from being listed twice. If A was opened before B and B
    // belongs to A, closing A gives B, A.
    for (auto candidate = open.rbegin(); candidate != open.rend(); ++candidate)
        for (platform::Window window = (*candidate)->frame; window; window = GetParent(window))
            if (const Viewer *const above = program.viewers.of(window);
                above && std::ranges::find(viewers, above) != viewers.end()) {
                all.push_back(*candidate);
                break;
            }
    return all;
}

void tellClosing(Program &program, Viewer &viewer) {
    // Set before any script is told: from here on openViewer refuses this viewer, closeViewer has
    // nothing to do, and create doesn't choose it as owner.
    viewer.isClosing = true;
    if (program.viewers.active == &viewer) {
        program.viewers.active = nullptr;
        engine::CallRecord &call = program.runtime.call;
        const Value arguments[] = {VALUEFROMCDBVALUE(call, viewer.object)};
        tell(program, viewer, message::LeaveWindow, viewer.object, arguments);
    }
    tellLeaving(program, viewer, true, true);
    tell(program, viewer, message::CloseWindow, viewer.object);
    tellShowing(program, viewer, false);
}

// Takes back the marks of tellClosing without telling scripts anything. The viewer becomes the
// active one again only if it still has the focus.
void stayOpen(Program &program, Viewer &viewer) {
    if (!viewer.isOpen()) return;
    viewer.isClosing = false;
    viewer.hasEnteredBook = true;
    viewer.told.isShown = IsWindowVisible(viewer.frame);
    if (platform::GetFocus() == viewer.client) program.viewers.active = &viewer;
}

void destroyWindow(Program &program, Viewer &viewer) {
    if (!viewer.isOpen()) return;
    viewer.isClosing = true;
    // A script may be waiting for this viewer, and the tiling holds it at an edge; both are
    // settled while the window still exists.
    stopWaitingFor(program, viewer);
    if (viewer.tiling.edge != Edge::none) tile(program, viewer, Edge::none);
    DestroyWindow(viewer.frame);
}

void forgetWindow(Viewer &viewer) {
    DestroyWindow(std::exchange(viewer.statusBar.entryField, {}));
    // Mouse and dragging are dealt with while the record still has its window and page.
    viewer.mouse.reset(viewer);
    program().dragging.forget(viewer);
    engine::CallRecord own;
    // The instance is kept aside while the record is emptied, so the record refers to nothing of
    // the book by the time the engine closes the file. The view goes first and the instance last,
    // because the calls between need it.
    const engine::Client instance = std::exchange(viewer.instance, {});
    viewer.frame = viewer.client = {};
    destroyImage(std::exchange(viewer.icon, {}));
    viewer.menu = {};
    viewer.statusBar = {};
    viewer.page = viewer.background = viewer.object = viewer.book = viewer.focus = {};
    CDBVIEWNONE(own, instance);
    CDBFILECLOSE(own, instance, true);
    CDBDESTROYINSTANCE(own, instance);
}

// True also when the viewer is closed already or just being closed, so a handler may ask for it
// again. False means that the main window was named or that closeBooks didn't go through.
bool closeViewer(Program &program, Viewer &viewer) {
    Viewer &main = program.viewers.main();
    if (&viewer == &main) return refuse(program, errorNumber::notForMainWindow);
    if (!viewer.isOpen() || viewer.isClosing) return true;
    if (!closeBooks(program, {.windows = {&viewer}})) return false;
    if (!program.viewers.current().isOpen()) program.viewers.makeCurrent(main);
    return true;
}

} // namespace app
