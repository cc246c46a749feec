/*
 * Opens and closes the viewers that books describe. Opening leads from the description through a
 * cloned engine client and its windows to the first page, and the window is shown only once a page
 * is there. Closing asks and tells scripts first, and then destroy takes the window and the client
 * apart. Scripts that run on the way may close the viewer themselves, so isOpen is asked again
 * after them. Errors meant for scripts go into the call record of the runtime, while many engine
 * calls use a local one.
 */
#include "app/shell/viewer_windows.h"

#include "app/runtime/script_errors.h"
#include "app/shell/books.h"
#include "app/shell/layout.h"
#include "app/shell/notifications.h"
#include "app/shell/pages.h"
#include "app/shell/windows.h"
#include "engine/values/conversion.h"
#include "engine/values/objects.h"
#include "engine/values/strings.h"
#include "platform/painting.h"
#include "platform/windows.h"

namespace app {

using engine::Reference;
using engine::Value;

namespace {

// The page that the viewer names, or the first one of its book.
Reference pageToShow(Program &program, const Viewer &viewer) {
    constexpr uint16_t badDefaultPage = 8383;
    engine::CallRecord &call = program.runtime.call;
    engine::CallRecord own;
    std::string name;
    CDBGETVALUE(own, viewer.object, engine::property::defaultpage, &name);
    if (!name.empty()) {
        const engine::ProtectedSection section(*call.heap);
        Value page = engine::noValue;
        {
            const engine::TryOnly attempt(call);
            page = VALUEFROMSTRING(call, engine::valueType::layer, VALUENEWSTRING(call, name));
        }
        const Value reference = page && page.isObject() ? referenceOf(call, page) : engine::noValue;
        // The name may also lead to a page of another book. Like a name that leads to no page, it
        // is reported, and the first page is shown instead.
        if (reference && CDBSAMEVALUEP(reference, viewer.book, engine::Sameness::book))
            return Reference(engine::CDBREFVALUE(reference));
        engine::CDBSETPLERR(call, badDefaultPage, std::string_view(name));
        ReportPendingScriptError(program.runtime);
    }
    return Reference(CDBCREATEPAGEREF(own, viewer.book, engine::pageKind::first));
}

// DestroyWindow sends messages to the window before it returns, and the viewer can still be found
// by its handles then. Its references are therefore cleared first, so that those messages meet no
// book or page. The client is closed last, through the copy of its handle.
void destroy(Viewer &viewer) {
    engine::CallRecord own;
    const engine::Client instance = std::exchange(viewer.instance, {});
    const platform::Window frame = viewer.frame;
    viewer.mouse.reset();
    viewer.page = viewer.background = viewer.object = viewer.book = {};
    DestroyWindow(frame);
    viewer.frame = viewer.client = {};
    CDBVIEWNONE(own, instance);
    CDBFILECLOSE(own, instance, true);
    CDBDESTROYINSTANCE(own, instance);
}

} // namespace

Viewer *openViewer(Program &program, Value object) {
    if (Viewer *const open = program.viewers.of(object)) return open;
    engine::CallRecord own;
    engine::WindowDescription description;
    CDBSENDVALUE(own, object, engine::objectMessage::describe, &description);
    const std::string path = own.status ? std::string() : CDBQUERYFILEPATH(own, object);

    // The list holds pointers to the records, so `owner` stays valid when it grows.
    Viewer &owner = program.viewers.current(), &viewer = program.viewers.add();
    viewer.instance = CDBCLONEINSTANCE(
        own, owner.instance, [&program](const engine::Event &event) { return answerEngine(program, event); });
    // A child lies inside the client window of its owner; any other window is owned by the frame.
    const bool isChild = frameStyle(description).style & platform::WS_CHILD;
    if (own.status || !createWindows(program, viewer, &description, isChild ? owner.client : owner.frame)) {
        engine::CDBSETPLERR(program.runtime.call, own.status);
        return nullptr;
    }
    viewer.object = Reference(engine::CDBREFVALUE(object));
    viewer.book = Reference(CDBCREATEBOOKREF(own, {}, viewer.instance));
    CDBREGISTERINSTWINDOW(own, viewer.instance, viewer.client, object.word);
    readDescription(program, viewer);
    const bool isShown = showPage(program, viewer, pageToShow(program, viewer), {.opensBook = true});
    if (!viewer.isOpen()) return nullptr;
    // When showPage fails but some page is there, the viewer stays; it is taken down only when it
    // has none.
    if (!isShown && !viewer.page) {
        destroy(viewer);
        return nullptr;
    }
    placeWindow(program, viewer, description);
    ShowWindow(viewer.frame, platform::SW_SHOW);
    UpdateWindow(viewer.frame);
    // Showing and painting send messages at once, so the viewer may be closed again by now.
    return viewer.isOpen() ? &viewer : nullptr;
}

bool closeViewer(Program &program, Viewer &viewer) {
    constexpr uint16_t notForMainWindow = 8382;
    if (!viewer.isOpen()) return true;
    if (&viewer == &program.viewers.main()) {
        engine::CDBSETPLERR(program.runtime.call, notForMainWindow);
        return false;
    }
    // The question about changes comes first: if the answer is no, scripts have not yet been told
    // of leaving.
    if (!mayLeaveBook(program, viewer) || !tellLeaving(program, viewer, true, true)) return false;
    // A handler of the leaving messages may have closed it already, and destroy must not run
    // twice.
    if (viewer.isOpen()) destroy(viewer);
    return true;
}

void closeOtherViewers(Program &program, const Viewer &except) {
    // The loop goes through a list of its own, as handlers may close viewers meanwhile. Those are
    // skipped, because shows() is false for a closed one.
    for (Viewer *const viewer : program.viewers.open()) {
        if (viewer == &except || viewer == &program.viewers.main() || !viewer->shows(except.book)) continue;
        // The answer does not count here: unlike in closeViewer, the viewer closes in any case.
        tellLeaving(program, *viewer, true, true);
        if (viewer->isOpen()) destroy(*viewer);
    }
}

} // namespace app
