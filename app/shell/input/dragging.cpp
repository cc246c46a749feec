/*
 * Carries an object of a book from its page to another object and tells the scripts of both on the
 * way. begin sets up the images and captures the mouse, take feeds moves and the release to
 * moveTo, which changes the target through leaveTarget and enter, and end clears the state before
 * it sends the last messages. Scripts run in between and may end the drag or begin another, so
 * each step that tells something checks generation_ afterwards. pause and goOn take the picture
 * away and bring it back without ending the drag.
 */
#include "app/shell/input/dragging.h"

#include "app/runtime/builtin.h"
#include "app/runtime/objects/object_calls.h"
#include "app/shell/input/drawn_cursors.h"
#include "app/shell/input/focus.h"
#include "app/shell/messages.h"
#include "app/shell/viewers/windows.h"
#include "data/default-handlers.h"
#include "engine/resources/images.h"
#include "engine/resources/resource_values.h"
#include "engine/resources/resources.h"
#include "engine/values/conversion.h"
#include "engine/values/objects.h"
#include "platform/bitmaps.h"
#include "platform/drawing.h"
#include "platform/images.h"
#include "platform/input.h"
#include "platform/painting.h"
#include "platform/windows.h"
#include "support/effects/memory_image.h"

#include <algorithm>

namespace app {

using engine::Reference;
using engine::Value;
using platform::Point;
using platform::Rect;
using platform::Size;
using platform::Window;

// ---- Messages ----

// What the mouse does while a script runs is done afterwards.
template<class Act>
void Dragging::whileTelling(Act act) {
    // A call made while a script runs is dropped, not queued; wanted_ is what survives. If the
    // button is released meanwhile, take has set wanted_ to dropped, and the outer call ends the
    // drag once its script is done. That call tests isOn first, since the script may have ended
    // the drag itself.
    if (isTelling_) return;
    isTelling_ = true;
    act();
    isTelling_ = false;
    const End how = std::exchange(wanted_, End::none);
    if (how != End::none && isOn()) end(how);
}

// Tells an object of the other one, and where the mouse is. False: the drag is over.
bool Dragging::tell(Window client, uint16_t message, const Reference &receiver, const Reference &other) {
    // isOn alone wouldn't do: a script can end this drag and begin the next, and then the steps of
    // the old one must stop too.
    const unsigned generation = generation_;
    if (Viewer *const viewer = program_.viewers.of(client)) {
        engine::CallRecord &call = program_.runtime.call;
        const Value arguments[] = {other ? VALUEFROMCDBVALUE(call, other) : engine::nullValue,
                                   pointValue(call, page_)};
        // Without another object the message goes out with no arguments at all, not with a null in
        // front.
        app::tell(program_, *viewer, message, receiver, std::span(arguments).first(other ? 2 : 0));
    }
    return isOn() && generation_ == generation;
}

// ---- From the beginning to the end ----

void Dragging::begin(Viewer &viewer, const Reference &object, const Ways &ways) {
    if (isOn()) return;
    ++generation_;
    source_ = object;
    sourceClient_ = viewer.client;
    ways_ = ways;
    // Remembered because a script can begin a drag with no button down. goOn cancels for a
    // released button just when it was held here.
    isHeld_ = platform::GetAsyncKeyState(platform::VK_LBUTTON) < 0;
    whileTelling([&] {
        constexpr int notHere = 134, here = 135;
        // Nothing to reset when this fails: the drag is over already, or a newer one has taken its
        // place.
        if (!tell(sourceClient_, message::BeginDrag, source_)) return;
        // The script may have removed the object. The images are read after BeginDrag, so it can
        // still change them.
        if (!isThere(source_) || !prepare(taken_, engine::property::dragImage, here) ||
            !prepare(refused_, engine::property::noDropImage, notHere))
            return reset();
        constexpr unsigned milliseconds = 50;
        SetTimer(sourceClient_, dragTimer, milliseconds);
        SetCapture(sourceClient_);
        // Needed before show, which puts a carried picture around mouse_.
        mouse_ = platform::GetCursorPos();
        show(taken_);
    });
}

bool Dragging::take(unsigned message, Point screen) {
    if (!shown_) return false;
    const bool isReleased = message == platform::WM_LBUTTONUP;
    // Set before whileTelling, which looks at it after the last move. The target is thus brought
    // up to the place of the release before the drop.
    if (isReleased) wanted_ = End::dropped;
    if (isReleased || message == platform::WM_MOUSEMOVE) whileTelling([&] { moveTo(screen); });
    return true; // nothing else is pressed meanwhile
}

void Dragging::moveTo(Point screen) {
    if (ways_.limits && !PtInRect(*ways_.limits, screen)) {
        const Rect &limits = *ways_.limits;
        // The right and bottom edges lie outside the rectangle, hence the 1. The max keeps clamp
        // valid for an empty one: with left and right both 10, its upper bound is 10 and not 9.
        screen = {std::clamp(screen.x, limits.left, std::max(limits.right - 1, limits.left)),
                  std::clamp(screen.y, limits.top, std::max(limits.bottom - 1, limits.top))};
        platform::SetCursorPos(screen);
    }
    mouse_ = screen;
    // The picture is centred on the mouse: one of 32 by 32 with the mouse at 100,100 has its
    // corner at 84,84.
    if (carried_ != Size())
        platform::moveCarriedPicture({screen.x - carried_.width / 2, screen.y - carried_.height / 2});

    // Controls on a page belong to it. Over frames and other programs there is nothing.
    const Window window = platform::WindowFromPoint(screen);
    Viewer *viewer = program_.viewers.of(window);
    if (!viewer) viewer = program_.viewers.of(GetParent(window));
    Reference under;
    if (viewer && viewer->page && viewer->frame != window) {
        page_ = viewer->toPage(ScreenToClient(viewer->client, screen));
        under = objectAt(*viewer, page_);
        // Where no object lies, the page itself is the target.
        if (!under) under = viewer->page;
    }
    if (target_ && isSame(under, target_)) {
        // On a release the drop follows at once, so staying isn't told any more.
        if (wanted_ != End::dropped) tellStaying();
        return;
    }
    if (!leaveTarget()) return;
    // The script that was told of leaving may have closed the viewer. under is set just where
    // there is a viewer, so the pointer needs no test of its own.
    if (under && viewer->isOpen())
        enter(*viewer, under);
    else
        show(refused_);
}

void Dragging::enter(Viewer &viewer, const Reference &object) {
    if (!isThere(object)) return show(refused_);
    // A silent drag takes each object that is still there as a target, without asking it.
    if (!ways_.isSilent) {
        engine::CallRecord &call = program_.runtime.call;
        const Value arguments[] = {VALUEFROMCDBVALUE(call, source_), pointValue(call, page_)};
        const unsigned generation = generation_;
        const std::optional<bool> answer = ask(program_, viewer, message::AllowDrop, object, arguments);
        if (!isOn() || generation_ != generation) return;
        if (!answer) wanted_ = End::cancelled; // an error, which has been shown
        // Covers both a refusal and an error. The object doesn't become target_, so the next move
        // over it asks again.
        if (answer != true) return show(refused_);
    }
    target_ = object;
    targetClient_ = viewer.client;
    show(taken_);
    if (!ways_.isSilent) tell(targetClient_, message::EnterDrop, target_, source_);
}

bool Dragging::leaveTarget() {
    // Emptied before the script runs, so that the object isn't told twice that it was left.
    const Reference left = std::exchange(target_, {});
    return !left || ways_.isSilent || tell(targetClient_, message::LeaveDrop, left, source_);
}

void Dragging::tellStaying() {
    if (target_ && !ways_.isSilent) tell(targetClient_, message::StillOverDrop, target_, source_);
}

void Dragging::stay() {
    if (shown_) whileTelling([&] { tellStaying(); });
}

// All that the last messages need is copied first, because reset clears it. If the drag is
// cancelled or one of the two objects is gone, the target hears LeaveDrop instead of
// ObjectDropped. endDrag goes out for silent drags too, and names the target just after a drop.
// The results of tell are ignored, since it reports an ended drag here.
void Dragging::end(End how) {
    const Reference source = source_, target = target_;
    const Window sourceClient = sourceClient_, targetClient = targetClient_;
    const bool isTold = target && !ways_.isSilent,
               isDropped = how == End::dropped && isThere(source) && isThere(target);
    reset(); // the page is whole again before scripts change it
    if (isTold) tell(targetClient, isDropped ? message::ObjectDropped : message::LeaveDrop, target, source);
    tell(sourceClient, message::endDrag, source, isDropped ? target : Reference());
}

void Dragging::reset() {
    if (!isOn()) return;
    // Makes a tell or enter that is still waiting for its script find that its drag is over.
    ++generation_;
    source_ = target_ = {};
    isTelling_ = false;
    wanted_ = End::none;
    KillTimer(sourceClient_, dragTimer);
    // Comes before the images go, since shown_ points to one of them and its cursor may be on the
    // screen.
    pause();
    for (Image *const image : {&taken_, &refused_}) {
        // Cursors extracted from the book belong to the drag; the usual ones from drawnCursor
        // don't and are left alone.
        if (image->isOfBook) platform::destroyImage(image->cursor);
        *image = {};
    }
}

// ---- Other windows ----

void Dragging::pause() {
    // Another window may have taken the capture meanwhile, and it keeps it.
    if (platform::GetCapture() == sourceClient_) platform::ReleaseCapture();
    if (!shown_) return;
    hide();
    SetCursor(platform::LoadCursor({}, platform::IDC_ARROW));
    platform::nudgeCursor();
}

void Dragging::goOn() {
    if (!isOn() || shown_) return;
    if (isHeld_ && platform::GetAsyncKeyState(platform::VK_LBUTTON) >= 0) {
        wanted_ = End::cancelled;
        // Nothing to do but end: whileTelling does that after the empty act, or leaves it to the
        // one already running.
        return whileTelling([] {});
    }
    SetCapture(sourceClient_);
    show(target_ ? taken_ : refused_);
}

// A drag whose source window goes ends without endDrag, and a target in a closing window is
// dropped without LeaveDrop.
void Dragging::forget(const Viewer &viewer) {
    if (viewer.client == sourceClient_) reset();
    if (viewer.client == targetClient_) target_ = {};
}

// ---- What the mouse carries ----

// False: the book has an image that can't be shown.
bool Dragging::prepare(Image &image, uint16_t property, int usualCursor) const {
    engine::CallRecord &call = program_.runtime.call;
    const Value chosen(static_cast<uint32_t>(CDBGETVALUE(call, source_, property)));
    // A property that can't be read counts as one without an image and gets the usual cursor.
    const engine::ResourceReference resource =
        call.status ? engine::ResourceReference() : resourceBehind(call, chosen);
    if (!resource) {
        image.cursor = drawnCursor(usualCursor);
        return true;
    }
    if (resource.type != engine::resourceType::cursor) {
        // The cursor stays empty here, so show hides the mouse pointer and the picture takes its
        // place.
        image.picture = resource;
        return engine::imageSize(resource) != Size();
    }
    image.cursor = platform::Cursor(static_cast<uint16_t>(RESMGREXTRACTGDI(call, resource)));
    // Marks the cursor for reset to destroy. When extracting fails there is none, and begin gives
    // up the drag.
    image.isOfBook = static_cast<bool>(image.cursor);
    return image.isOfBook;
}

namespace {

// What lies below a picture shows where it looks different on black and on white.
Size carry(engine::ResourceReference picture, Point middle) {
    const Size size = engine::imageSize(picture);
    const Rect all{0, 0, size.width, size.height};
    const platform::DeviceContext screen = platform::GetDC({});
    const support::MemoryImage onBlack(screen, size), onWhite(screen, size);
    ReleaseDC({}, screen);
    const platform::Bitmap shape = platform::CreateBitmap(size.width, size.height, 1, 1);
    const platform::DeviceContext mask = platform::CreateCompatibleDC();
    bool isCarried = false;
    if (onBlack && onWhite && SelectObject(mask, shape)) {
        PatBlt(onBlack.context(), 0, 0, size.width, size.height, platform::BLACKNESS);
        PatBlt(onWhite.context(), 0, 0, size.width, size.height, platform::WHITENESS);
        drawImage(onBlack.context(), picture, all, false);
        drawImage(onWhite.context(), picture, all, false);
        // Combining both drawings by exclusive or leaves white where the background showed through
        // (black against white) and black where the picture covers it (the same colour twice).
        BitBlt(onWhite.context(), 0, 0, size.width, size.height, onBlack.context(), 0, 0,
               platform::SRCINVERT);
        // Copying colours to one bit per pixel turns the background colour, white by default, into
        // 1 and the rest into 0. A pixel that differs just partly therefore counts as picture.
        BitBlt(mask, 0, 0, size.width, size.height, onWhite.context(), 0, 0, platform::SRCCOPY);
        isCarried = platform::carryPicture(onBlack.bitmap(), shape,
                                           {middle.x - size.width / 2, middle.y - size.height / 2});
    }
    // The context goes first, since a bitmap can't be deleted while it is selected into one.
    platform::DeleteDC(mask);
    DeleteObject(shape);
    // An empty size tells show that nothing is carried, and then moveTo and hide leave the carried
    // picture alone.
    return isCarried ? size : Size();
}

} // namespace

void Dragging::show(const Image &image) {
    // Compared by address, so moving between targets that both accept doesn't build the picture
    // again.
    if (shown_ == &image) return;
    hide();
    shown_ = &image;
    if (image.picture) carried_ = carry(image.picture, mouse_);
    SetCursor(image.cursor);
}

void Dragging::hide() {
    if (std::exchange(carried_, {}) != Size()) platform::dropCarriedPicture();
    shown_ = nullptr;
}

// ---- As scripts begin it ----

namespace {

Rect onScreen(const Viewer &viewer, const engine::Rect &page) {
    const Point first = viewer.toClient({page.left, page.top}),
                last = viewer.toClient({page.right, page.bottom});
    const Point corner = ClientToScreen(viewer.client, first), other = ClientToScreen(viewer.client, last);
    return {corner.x, corner.y, other.x, other.y};
}

void drag(Runtime &runtime, Value object, uint16_t isSilent, Value limits) {
    Program &program = programOf(runtime);
    Viewer &viewer = program.viewers.current();
    if (program.dragging.isOn() || !viewer.page) return;
    Dragging::Ways ways{.isSilent = isSilent != 0};
    if (!limits.isNull()) {
        // Limits that aren't a rectangle stop the routine before focus or press have been touched.
        const auto area = engine::VALUEASC<engine::Rect>(runtime.call, engine::valueType::rect, limits);
        if (!area) return;
        ways.limits = onScreen(viewer, *area);
    }
    const Reference source(engine::CDBREFVALUE(objectBehind(runtime, object)));
    if (platform::GetFocus() != viewer.client) SetFocus(viewer.client);
    // Setting the focus can run scripts that close the viewer, so it is tested here and again
    // after the press has ended.
    if (!viewer.isOpen()) return;
    viewer.mouse.endPress(program, viewer);
    if (viewer.isOpen() && source) program.dragging.begin(viewer, source, ways);
}

constexpr Binding routines[] = {{"drag", bind<drag>}};

} // namespace

extern constinit const Feature dragFeature{routines, {}, {}};

} // namespace app
