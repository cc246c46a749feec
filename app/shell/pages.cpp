#include "app/shell/pages.h"

#include "app/runtime/engine_calls.h"
#include "app/runtime/machine.h"
#include "app/runtime/script_errors.h"
#include "app/shell/books.h"
#include "app/shell/focus.h"
#include "app/shell/layout.h"
#include "app/shell/messages.h"
#include "engine/core/clients.h"
#include "engine/core/navigation.h"
#include "engine/status.h"
#include "engine/values/conversion.h"
#include "engine/values/objects.h"
#include "engine/values/strings.h"

namespace app {

using engine::Reference;
using engine::Value;
namespace property = engine::property;

namespace {

constexpr uint16_t notAReference = 8162, notAPlace = 8135;

bool refuse(Program &program, uint16_t error) {
    engine::CDBSETPLERR(program.runtime.call, error);
    return false;
}

// Whatever runs ends without another word: a handler of one of the messages has failed, and told the user.
bool stopSilently(Program &program) {
    if (program.runtime.machine->isInScript()) engine::setSilentError(program.runtime.call);
    return false;
}

// What a viewer shows, to find out whether a handler has gone elsewhere.
struct Shown {
    uint32_t page, background, book;

    explicit Shown(const Viewer &viewer)
        : page(Value(viewer.page).word), background(Value(viewer.background).word),
          book(Value(viewer.book).word) {}
    bool operator==(const Shown &) const = default;
};

// Scripts enter a book once, however many viewers show it.
bool isShownElsewhere(const Program &program, const Viewer &viewer) {
    return std::ranges::any_of(program.viewers.open(), [&](const Viewer *other) {
        return other != &viewer && other->hasEnteredBook && other->shows(viewer.book);
    });
}

bool tellPage(Program &program, Viewer &viewer, uint16_t message) {
    return tell(program, viewer, message, viewer.page);
}

} // namespace

bool tellLeaving(Program &program, Viewer &viewer, bool background, bool book) {
    if (!viewer.page) return true;
    engine::CallRecord own;
    constexpr int refused = 2;
    if (CDBSENDEDITLEAVETOALLFILEVIEWERS(own, viewer.instance) == refused) return false;
    const Shown before(viewer);
    const auto tellIfStill = [&](bool wanted, uint16_t message) {
        return !wanted || Shown(viewer) != before || tellPage(program, viewer, message);
    };
    if (!tellIfStill(true, message::leavePage) || !tellIfStill(background, message::leaveBackground))
        return false;
    if (!book) return true;
    const bool wasEntered = viewer.hasEnteredBook && !isShownElsewhere(program, viewer);
    if (!tellIfStill(wasEntered, message::leaveBook)) return false;
    viewer.hasEnteredBook = false;
    tell(program, viewer, message::closeWindow, viewer.object);
    return tellIfStill(&viewer == &program.viewers.main(), message::leaveApplication);
}

bool tellEnteringBook(Program &program, Viewer &viewer) {
    const bool isMain = &viewer == &program.viewers.main();
    if (isMain && !tellPage(program, viewer, message::enterApplication)) return false;
    if (!tell(program, viewer, message::openWindow, viewer.object)) return false;
    viewer.hasEnteredBook = true;
    return isShownElsewhere(program, viewer) || tellPage(program, viewer, message::enterBook);
}

bool tellEnteringPage(Program &program, Viewer &viewer, bool background, bool isNew) {
    const Shown before(viewer);
    const auto tellIfStill = [&](bool wanted, uint16_t message) {
        return !wanted || Shown(viewer) != before || tellPage(program, viewer, message);
    };
    return tellIfStill(isNew, message::make) && tellIfStill(background, message::enterBackground) &&
           tellIfStill(true, message::enterPage);
}

void enterAtStart(Program &program) {
    Viewer &viewer = program.viewers.main();
    tellPage(program, viewer, message::enterSystem);
    const bool mayEnter = tellEnteringBook(program, viewer);
    showMainWindow(program);
    if (mayEnter) tellEnteringPage(program, viewer, true, false);
    if (!viewer.focus) moveFocus(program, viewer, engine::focusKind::next);
}

// ---- Showing ----

namespace {

// The page is shown; the viewer keeps it.
void keepPage(Program &program, Viewer &viewer, Reference page, Reference background) {
    viewer.page = std::move(page);
    viewer.background = std::move(background);
    if (&viewer == &program.viewers.current()) program.viewers.makeCurrent(viewer);
}

} // namespace

bool showPage(Program &program, Viewer &viewer, Reference page, PageChange change) {
    engine::CallRecord own;
    Reference background(CDBCREATEBKGNDREF(own, page));
    if (!background) return refuse(program, notAReference);
    const bool changesBackground =
        !viewer.background || !CDBSAMEVALUEP(background, viewer.background, engine::Sameness::object);
    if (!change.opensBook && program.phase != Program::Phase::starting) {
        const Shown before(viewer);
        if (!tellLeaving(program, viewer, changesBackground, false)) return stopSilently(program);
        if (Shown(viewer) != before) return true;
    }

    const bool isViewed = callWithRetry(program.runtime, own, CallKind::viewPage, [&] {
        return CDBVIEWPAGEVALUE(own, viewer.instance, page, engine::ViewPageMode::repaint);
    });
    if (!isViewed) {
        const bool isGone = own.status == engine::status::objectNotFound;
        return refuse(program, isGone ? notAReference : own.status);
    }
    keepPage(program, viewer, std::move(page), std::move(background));
    if (program.phase == Program::Phase::starting) return true;

    const Shown shown(viewer);
    if (change.opensBook && !tellEnteringBook(program, viewer)) return stopSilently(program);
    if (Shown(viewer) != shown) return true;
    if (!tellEnteringPage(program, viewer, changesBackground || change.opensBook, change.isNew))
        return stopSilently(program);
    if (Shown(viewer) == shown && !viewer.focus) moveFocus(program, viewer, engine::focusKind::next);
    return true;
}

bool goToPageKind(Program &program, Viewer &viewer, uint16_t kind, uint32_t key) {
    using namespace engine::pageKind;
    const bool startsHere = kind == next || kind == previous || kind == firstUnskipped ||
                            kind == lastUnskipped || kind == nextUnskipped || kind == previousUnskipped;
    engine::CallRecord own;
    Reference page(CDBCREATEPAGEREF(own, viewer.book, kind, startsHere ? Value(viewer.page).word : key));
    return page ? showPage(program, viewer, std::move(page)) : refuse(program, notAReference);
}

bool goToPlace(Program &program, Viewer &viewer, Value place) {
    engine::CallRecord &call = program.runtime.call;
    if (!place.isEngineReference()) {
        const Value object = place.isObject() ? place : VALUEAS(call, engine::valueType::layer, place);
        place = object && object.isObject() ? referenceOf(call, object) : object;
    }
    if (!place.isEngineReference()) return refuse(program, notAReference);
    const Reference target(engine::CDBREFVALUE(place));
    const bool isBook = target && Value(target).type() == engine::valueType::bookReference;
    engine::CallRecord own;
    if (!isBook) {
        const engine::ReferenceDetails details = CDBQUERYVALUE(own, target);
        if (details.classId == engine::objectClass::Background) {
            engine::CDBSETPLERR(call, notAPlace, VALUEFROMCDBVALUE(call, target));
            return false;
        }
    }
    if (!CDBSAMEVALUEP(target, viewer.book, engine::Sameness::book)) {
        const std::string path = CDBQUERYFILEPATH(own, target);
        Reference page;
        if (!isBook) page = Reference(CDBLAYEROFVALUE(own, target));
        return openIntoViewer(program, viewer, path, page);
    }
    if (isBook) return goToPageKind(program, viewer, engine::pageKind::position, 0);
    Reference page = Value(target).type() == engine::valueType::layerReference
                         ? target
                         : Reference(CDBLAYEROFVALUE(own, target));
    return page ? showPage(program, viewer, std::move(page)) : refuse(program, notAReference);
}

} // namespace app
