/*
 * Brings the visible part of a page into its client window, and holds painting back while the
 * screen is locked. paintClientWindow turns damage into page units for the engine, and paintPage
 * carries out the engine's requests, shifted by the origin or enlarged through an image in memory.
 * Caret and focus frame are kept in ScreenState beside what is really on the screen, so they can
 * be moved or made again. While the screen is locked, damage only gathers there; unlocking in
 * lockScreen runs the transition, the postponed layout and the repainting in a fixed order.
 */
#include "app/shell/viewers/painting.h"

#include "app/shell/program.h"

#include "app/runtime/library/system_property_names.h"
#include "app/runtime/machine/machine.h"
#include "app/shell/viewers/placement.h"
#include "app/shell/viewers/status_bar.h"
#include "app/shell/viewers/transitions.h"
#include "engine/display/display_state.h"
#include "engine/display/paint_pass.h"
#include "platform/drawing.h"
#include "platform/drawing_objects.h"
#include "platform/input.h"
#include "platform/painting.h"
#include "platform/windows.h"
#include "support/effects/memory_image.h"
#include "utilities/units.h"

namespace app {

using platform::DeviceContext;
using platform::Rect;

namespace {

// After a transition into a colour a part of the page brings back the whole.
void endColour(Viewer &viewer) {
    // The colour is cleared as it is tested, so the whole page is invalidated once and not again
    // by each later paint.
    if (!std::exchange(viewer.screen.colour, {})) return;
    InvalidateRect(viewer.client, std::nullopt, false);
    platform::ShowCaret(viewer.client);
}

// The changed part is painted in its own size, and then enlarged at once: so all kinds of objects look alike.
void paintMagnified(Viewer &viewer, engine::PaintRequest &request, const Rect &part) {
    // A request may come without a context. Only one fetched here is released at the end.
    const DeviceContext given = request.context, window = given ? given : platform::GetDC(viewer.client);
    const int factor = viewer.layout.magnification;
    const support::MemoryImage image(window, part.size());
    if (image) {
        const int state = platform::SaveDC(image.context());
        // The objects draw at their places on the page; the shifted origin makes the corner of the
        // part fall on the corner of the image, which is no larger than the part.
        SetWindowOrg(image.context(), part.left, part.top);
        request.context = image.context();
        request.paint(request, &part, platform::SRCCOPY);
        request.context = given;
        // With origin 100 and factor 4, a part from 110 that is 20 wide goes to 40 in the window
        // and becomes 80 wide. The source starts at part.left and not at 0, because the image has
        // the shifted origin.
        StretchBlt(window, (part.left - viewer.layout.origin.x) * factor,
                   (part.top - viewer.layout.origin.y) * factor, part.width() * factor,
                   part.height() * factor, image.context(), part.left, part.top, part.width(), part.height(),
                   platform::SRCCOPY);
        RestoreDC(image.context(), state);
    }
    if (!given) ReleaseDC(viewer.client, window);
    endColour(viewer);
}

} // namespace

void paintPage(Viewer &viewer, engine::PaintRequest &request) {
    if (!IsWindowVisible(viewer.client) || IsIconic(viewer.frame)) return;
    const platform::Size pixels = viewer.layout.seen(GetClientRect(viewer.client).size());
    Rect seen{0, 0, pixels.width, pixels.height};
    OffsetRect(seen, viewer.layout.origin.x, viewer.layout.origin.y);
    // All of this is in pixels of the page. A request that touches nothing visible ends here,
    // before hasPainted is set.
    if (!IntersectRect(seen, seen, request.area)) return;
    viewer.screen.hasPainted = true;
    const platform::WholePicture picture;
    if (viewer.layout.magnification > 1) return paintMagnified(viewer, request, seen);

    const DeviceContext given = request.context;
    if (!given) request.context = platform::GetDC(viewer.client);
    const int state = platform::SaveDC(request.context);
    SetWindowOrg(request.context, viewer.layout.origin.x, viewer.layout.origin.y);
    // Drawing it twice takes it away, whatever the engine paints between.
    const auto invertFrame = [&] {
        if (!IsRectEmpty(viewer.screen.drawnFrame)) DrawFocusRect(request.context, viewer.screen.drawnFrame);
    };
    invertFrame();
    request.paint(request, nullptr, platform::SRCCOPY);
    // The objects' own pictures alone show a page that is complete but for what is drawn into the window.
    if (viewer.screen.colour) IMBITBLT(request, nullptr, platform::SRCCOPY);
    // Must follow the test of the colour above, which it clears.
    endColour(viewer);
    invertFrame();
    RestoreDC(request.context, state);
    if (!given) ReleaseDC(viewer.client, request.context);
    // The request belongs to the caller, so it gets back the context it came with, even if that
    // was none.
    request.context = given;
}

void paintClientWindow(Viewer &viewer) {
    platform::PaintData damage;
    const DeviceContext context = BeginPaint(viewer.client, damage);
    // BeginPaint marks the damage as done, and Windows won't report it again. So it is added to
    // missed, which lockScreen invalidates when it unlocks.
    if (viewer.screen.isLocked) {
        UnionRect(viewer.screen.missed, viewer.screen.missed, damage.rect);
    } else if (!IsRectEmpty(damage.rect) && viewer.page) {
        const platform::Point topLeft = viewer.toPage(damage.rect.topLeft()),
                              bottomRight = viewer.toPage({damage.rect.right, damage.rect.bottom});
        engine::CallRecord own;
        CDBPAINTCLIENT(own, viewer.instance, {topLeft.x, topLeft.y, bottomRight.x, bottomRight.y}, context);
    }
    EndPaint(viewer.client, damage);
}

void paintMat(const Viewer &viewer) {
    platform::PaintData damage;
    const DeviceContext context = BeginPaint(viewer.frame, damage);
    const platform::Brush brush = platform::CreateSolidBrush(viewer.layout.matColor);
    FillRect(context, damage.rect, brush);
    DeleteObject(brush);
    EndPaint(viewer.frame, damage);
}

// Emptying the stored box first makes showCaret see another size, so it creates the caret anew at
// the present magnification instead of only moving it.
void showCaretAgain(Viewer &viewer) {
    showCaret(viewer, std::exchange(viewer.screen.caret, {}));
}

// A box of the same size only moves the caret. A new one starts hidden in Windows and has to be
// shown after it has been placed. It is at least one page pixel wide, even where a narrow box
// rounds to 0.
void showCaret(Viewer &viewer, const Rect &box) {
    const Rect before = std::exchange(viewer.screen.caret, box);
    if (IsRectEmpty(box)) return platform::DestroyCaret();
    const bool isSame = before.size() == box.size();
    if (!isSame)
        platform::CreateCaret(viewer.client, {},
                              std::max(1, utilities::PXTTOCXT(box.width())) * viewer.layout.magnification,
                              utilities::PYTTOCYT(box.height()) * viewer.layout.magnification);
    moveCaret(viewer);
    if (!isSame) platform::ShowCaret(viewer.client);
}

void moveCaret(const Viewer &viewer) {
    if (!IsRectEmpty(viewer.screen.caret))
        platform::SetCaretPos(viewer.toClient(viewer.screen.caret.topLeft()));
}

namespace {

// Brings the dotted rectangle from where it is on the screen to where it should be.
void drawFocusFrame(Viewer &viewer, const Rect &frame) {
    if (viewer.screen.drawnFrame == frame || viewer.layout.magnification > 1) return;
    const DeviceContext context = platform::GetDC(viewer.client);
    SetWindowOrg(context, viewer.layout.origin.x, viewer.layout.origin.y);
    // Drawing inverts pixels, so the old frame is drawn once more to remove it, and then the new
    // one. drawnFrame is replaced in the same step and stays true to the screen.
    for (const Rect &changed : {std::exchange(viewer.screen.drawnFrame, frame), frame})
        if (!IsRectEmpty(changed)) DrawFocusRect(context, changed);
    ReleaseDC(viewer.client, context);
}

} // namespace

// While the screen is locked, only the wish is noted; lockScreen draws the frame when it unlocks.
void showFocusFrame(Viewer &viewer, const Rect &frame) {
    viewer.screen.focusFrame = frame;
    if (!viewer.screen.isLocked) drawFocusFrame(viewer, frame);
}

void lockScreen(Program &program, Viewer &viewer, bool on) {
    // Asking for the present state again does nothing, so calls don't nest: a single unlocking
    // ends any number of lockings.
    if (viewer.screen.isLocked == on || !viewer.isOpen()) return;
    program.runtime.machine->showChanges();
    viewer.screen.isLocked = on;
    namespace displayState = engine::displayState;
    engine::CallRecord own;
    const uint16_t change = on ? displayState::set : displayState::clear;
    CDBDISPLAYSTATE(own, viewer.instance, displayState::holdsUpdates | change);
    if (on) return;
    // Removed before anything else is painted, as it can only be inverted away while the pixels
    // under it are unchanged. focusFrame keeps the wish for the last line.
    drawFocusFrame(viewer, {}); // what lies below it is still the old page
    // Emptied as it is read, so that the next lock starts without old damage.
    const Rect missed = std::exchange(viewer.screen.missed, {});
    if (!IsRectEmpty(missed)) InvalidateRect(viewer.client, missed, false);
    // An effect takes place in the window as it stands; then that gets the size of the new page.
    if (const auto transition = std::exchange(viewer.screen.transition, {}))
        showWithTransition(viewer, *transition);
    // The transition has been taken out of the state by now, so a page size that arrives from here
    // on is laid out at once.
    doPostponed(program, viewer);
    updatePageNumber(viewer); // nobody has told of a page that was turned meanwhile
    CDBSYNCSCREENS(own, viewer.instance);
    drawFocusFrame(viewer, viewer.screen.focusFrame);
}

void lockAllScreens(Program &program, bool on) {
    program.locksScreen = on;
    // Locking concerns one viewer, but another may be current by the time of unlocking; hence the
    // loop over all open ones, where those that aren't locked return at once.
    if (on) return lockScreen(program, program.viewers.current(), true);
    for (Viewer *const viewer : program.viewers.open())
        if (!viewer->isEnteringBook) lockScreen(program, *viewer, false);
}

namespace {

using engine::Value;

Value getLock(Runtime &runtime) {
    return Value::boolean(programOf(runtime).locksScreen);
}
void setLock(Runtime &runtime, Value value) {
    Program &program = programOf(runtime);
    // Any value but true unlocks.
    const bool on = value == Value::boolean(true);
    if (on != program.locksScreen) lockAllScreens(program, on);
}

constexpr SystemProperty properties[] = {{systemProperties::property("syslockscreen"), getLock, setLock}};

} // namespace

extern constinit const Feature lockFeature{{}, {}, properties};

} // namespace app
