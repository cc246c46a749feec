/*
 * Shows a page or a plain colour in a viewer's window by an effect, and carries out the script
 * commands that ask for one. A command turns its word bits into a Transition; one that ends in a
 * colour goes straight to showWithTransition, while one that names a page hands the Transition to
 * goToPlace. For a page, showWithTransition paints a picture first and lets the effect bring it
 * in; for a colour it keeps a picture of the old content instead. The viewer's screen.colour joins
 * separate statements: a fade to a colour sets it, and the next effect without a colour clears it.
 */
#include "app/shell/viewers/transitions.h"

#include "app/runtime/builtin.h"
#include "app/shell/books/pages.h"
#include "app/shell/viewers/painting.h"
#include "engine/display/paint_pass.h"
#include "engine/status.h"
#include "engine/values/conversion.h"
#include "platform/drawing.h"
#include "platform/input.h"
#include "platform/painting.h"
#include "platform/windows.h"
#include "support/effects/memory_image.h"
#include "support/effects/play.h"
#include "support/effects/words.h"

#include <utility>

namespace app {

using engine::Value;
using platform::DeviceContext;
using platform::Rect;

namespace {

// Which pixel of the page lies in the corner of the client window, when that still has the size that the page
// before it had.
platform::Point originInOldWindow(const Viewer &viewer, platform::Size client) {
    const PageLayout &layout = viewer.layout;
    const platform::Size seen = layout.seen(client), shown = layout.shownSize();
    const bool isCentred = layout.centersPage && (!layout.fitsPage || IsZoomed(viewer.frame));
    // A page 400 pixels wide in a window of 300 starts at (400 - 300) / 2 = 50 if it is centred,
    // otherwise at its origin held between 0 and 100. A centred page of 200 gives -50, which is a
    // margin of 50 pixels before it. The max keeps the upper bound of clamp from falling below the
    // lower one, which clamp doesn't allow.
    const auto along = [&](int page, int seen, int origin, bool fits) {
        return isCentred && fits ? (page - seen) / 2 : std::clamp(origin, 0, std::max(0, page - seen));
    };
    // Whether an axis is centred depends on the room of the layout, not on the client window as it
    // is now, so a page larger than this window can still be centred in it.
    return {along(layout.pageSize.width, seen.width, layout.origin.x, shown.width <= layout.room.width),
            along(layout.pageSize.height, seen.height, layout.origin.y, shown.height <= layout.room.height)};
}

} // namespace

std::unique_ptr<support::MemoryImage> pictureOf(const Viewer &viewer) {
    if (viewer.screen.isLocked) return nullptr;
    const Rect room = GetClientRect(viewer.client);
    const DeviceContext window = platform::GetDC(viewer.client);
    auto picture = std::make_unique<support::MemoryImage>(window, room.size());
    // The colour of an earlier fade takes the place of the mat, and then no page is painted over
    // it.
    const platform::Brush ground =
        platform::CreateSolidBrush(viewer.screen.colour.value_or(viewer.layout.matColor));
    FillRect(picture->context(), room, ground);
    DeleteObject(ground);
    if (!viewer.screen.colour) {
        // The engine wants the visible part in page units. toPage reads layout.origin, so a caller
        // that changes the origin first gets a picture of another part of the page.
        const platform::Point topLeft = viewer.toPage({}),
                              bottomRight = viewer.toPage({room.right, room.bottom});
        engine::CallRecord own;
        // Without a usable image the page is painted into the window itself. The image returned
        // then tests false, and showWithTransition leaves out the effect for it.
        CDBPAINTCLIENT(own, viewer.instance, {topLeft.x, topLeft.y, bottomRight.x, bottomRight.y},
                       *picture ? picture->context() : window);
    }
    ReleaseDC(viewer.client, window);
    return picture;
}

void showWithTransition(Viewer &viewer, const Transition &transition) {
    const Rect room = GetClientRect(viewer.client);
    // This returns before screen.colour is touched, so a fade to black in a hidden or minimized
    // window leaves no colour behind.
    if (!IsWindowVisible(viewer.client) || IsIconic(viewer.frame) || IsRectEmpty(room)) return;
    std::unique_ptr<support::MemoryImage> page, oldPage;
    if (transition.colour) {
        UpdateWindow(viewer.frame);
        // This picture must be taken before screen.colour changes below: afterwards pictureOf
        // would give the new colour, and the effect would have nothing of the page to start from.
        oldPage = pictureOf(viewer);
        // Hiding the caret is counted by the system. From white to black it was hidden already, so
        // it isn't hidden again, and the single ShowCaret below is enough to bring it back.
        if (!std::exchange(viewer.screen.colour, transition.colour))
            platform::HideCaret(viewer.client); // until the page comes back
    } else {
        // After a fade to a colour the page comes back by the effect alone.
        if (std::exchange(viewer.screen.colour, {})) platform::ShowCaret(viewer.client);
        // The origin is changed for the picture only and put back right after it.
        // originInOldWindow still reads the real origin, because arguments are evaluated before
        // exchange stores the new value.
        const platform::Point before =
            std::exchange(viewer.layout.origin, originInOldWindow(viewer, room.size()));
        page = pictureOf(viewer);
        viewer.layout.origin = before;
    }
    const DeviceContext window = platform::GetDC(viewer.client);
    // A missing picture is no obstacle: it is missing for a colour or a locked viewer, and the
    // window then serves as the source. Only a picture that exists but has no usable image stops
    // the effect.
    if (const support::Effect effect = support::ZORVQVNFXCREATEINFO(); effect && (!page || *page)) {
        *support::infoOf(effect) = transition;
        // This has to follow the assignment above, which overwrites the whole info. The context
        // belongs to oldPage, which outlives the effect.
        if (oldPage) support::infoOf(effect)->oldPicture = oldPage->context();
        // Cleared here, so that a true value after the effect means something was painted
        // meanwhile. The window is then painted again, except where the effect led to a colour
        // that still holds.
        viewer.screen.hasPainted = false;
        support::ZORVQVNFXBITBLT({.to = window, .size = room.size(), .from = page ? page->context() : window},
                                 effect);
        support::ZORVQVNFXDESTROYINFO(effect);
        // Another program's script may have turned the page meanwhile: the effect has shown the one before,
        // or a colour that is over.
        if (std::exchange(viewer.screen.hasPainted, true) && (page || !viewer.screen.colour))
            InvalidateRect(viewer.client, std::nullopt, false);
    }
    ReleaseDC(viewer.client, window);
}

namespace {

constexpr uint16_t notAnEffect = 8358, notADestination = 8386;

// What the words of a statement become.
constexpr uint16_t speedWord = 3, slow = 1, fast = 2, endWord = 12, gray = 4, white = 8, destination = 12,
                   sideShift = 4, sideWord = 3, hasPoint = 64;

// Uses the origin and magnification that the viewer has when the statement runs, before goToPlace
// shows another page.
platform::Point onWindow(const Viewer &viewer, engine::Point point) {
    return viewer.toClient({point.x, point.y});
}

Value tryAs(engine::CallRecord &call, engine::TypeCode type, Value value) {
    const engine::TryOnly quietly(call);
    return VALUEAS(call, type, value);
}

// Into a colour, where the statement names no page.
void run(Runtime &runtime, uint16_t words, Value page, Transition transition) {
    Program &program = programOf(runtime);
    Viewer &viewer = program.viewers.current();
    // The two lowest bits hold the speed and the next two the end. Words of 9 are 1 + 8, slow to
    // white; 0 is normal speed to black; 12 in the end bits means that a page is named.
    const uint16_t speed = words & speedWord, end = words & endWord;
    transition.speed = speed == slow   ? support::effectSpeed::slow
                       : speed == fast ? support::effectSpeed::fast
                                       : support::effectSpeed::normal;
    if (end != destination) {
        transition.colour = end == gray    ? platform::RGB(0xC0, 0xC0, 0xC0)
                            : end == white ? platform::RGB(0xFF, 0xFF, 0xFF)
                                           : platform::RGB(0, 0, 0);
        return showWithTransition(viewer, transition);
    }
    // The transition is a local copy, so its address is good only until this call returns.
    goToPlace(program, viewer, page, &transition);
}

void fxDissolve(Runtime &runtime, uint16_t words, Value page) {
    run(runtime, words, page, {.type = support::effect::dissolve});
}
void fxWipe(Runtime &runtime, uint16_t words, Value page) {
    // The side lies in bits 4 and 5, above speed and end: words of 44 are 32 + 12, giving side 2
    // and a named page.
    const auto side = static_cast<uint8_t>(words >> sideShift & sideWord); // in the order of effectStyle
    run(runtime, words, page, {.type = support::effect::wipe, .style = side});
}
void fxZoom(Runtime &runtime, uint16_t words, Value page, engine::Point point) {
    Transition zoom{.type = support::effect::zoom, .style = support::effectStyle::center, .isOutward = true};
    zoom.hasPoint = words & hasPoint;
    if (zoom.hasPoint) zoom.point = onWindow(programOf(runtime).viewers.current(), point);
    run(runtime, words, page, zoom);
}

void transition(Runtime &runtime, std::string_view text, uint16_t words, Value end, engine::Point point) {
    engine::CallRecord &call = runtime.call;
    uint16_t error;
    const support::Effect parsed = support::ZORVQVNFXPARSESTRING(text, &error);
    if (!parsed && error == support::effectWords::noMemory)
        return CDBSETPLERR(call, engine::status::noMemory);
    const Transition *const found = support::infoOf(parsed);
    // The info belongs to the parsed effect, so it is copied before that is destroyed. The error
    // is looked at only afterwards, so the effect is released on both ways out.
    Transition effect = found ? *found : Transition();
    support::ZORVQVNFXDESTROYINFO(parsed);
    if (error) return CDBSETPLERR(call, notAnEffect, text);

    Program &program = programOf(runtime);
    Viewer &viewer = program.viewers.current();
    if (words & hasPoint) effect.hasPoint = true, effect.point = onWindow(viewer, point);
    // Unlike in run, the other end bits choose no colour here: without a destination the page is
    // shown as it is now.
    if ((words & endWord) != destination) return showWithTransition(viewer, effect);
    // A page is tried before a colour. Neither attempt is final, so the error is recorded only
    // when both have failed, and it carries the value from the script.
    if (const Value page = tryAs(call, engine::valueType::layer, end))
        return void(goToPlace(program, viewer, page, &effect));
    const Value colour = tryAs(call, engine::valueType::color, end);
    if (!colour) return CDBSETPLERR(call, notADestination, end);
    effect.colour = engine::VALUEASC<uint32_t>(call, engine::valueType::rgbColor, colour).value_or(0);
    showWithTransition(viewer, effect);
}

constexpr Binding routines[] = {
    {"fxDissolve", bind<fxDissolve>},
    {"fxWipe", bind<fxWipe>},
    {"fxZoom", bind<fxZoom>},
    {"transition", bind<transition>},
};

} // namespace

// A const object is private to its file unless it is declared extern. With constinit it is ready
// before any code runs, whatever the order in which files are initialised.
extern constinit const Feature transitionFeature{routines, {}, {}};

} // namespace app
