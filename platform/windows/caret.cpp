/*
 * Shows the one text caret of the machine by inverting pixels of the screen. Its state is shared
 * by all tasks, and `drawn` holds exactly the pixels inverted at the moment, since inverting the
 * same ones again is what removes it. The public calls change the state and then let refresh()
 * bring the screen in line. Whoever draws must keep the caret out of the way meanwhile, either
 * with a CaretPause or with takeCaretOff() and putCaretBack() around a single drawing call.
 */
#include "platform/windows/caret.h"

#include "platform/bitmaps.h"
#include "platform/drawing/raster.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/monitors.h"
#include "platform/tasks.h"
#include "platform/windows/screen.h"
#include "platform/windows/tree.h"

#include <algorithm>

namespace platform {
namespace {

constexpr uint64_t blinkTime = 530;

struct Caret {
    Window window;
    Boxes shape; // from its own corner
    Point place; // in the client area
    // Counts, so each HideCaret needs its own ShowCaret; the caret shows only at 0.
    int hidden = 0;
    // How many CaretPause objects are alive.
    int pauses = 0;
    bool blinks = !machine().options().headless;
    bool phase = true; // false: it has blinked away
    uint64_t nextBlink = 0;
    Boxes drawn;           // the pixels that are inverted now
    bool takenOff = false; // for the drawing call that runs
};

Caret &caret() {
    return shared<Caret>();
}

void invert(const Boxes &pixels) {
    const CarriedPause carried(pixels.bounds());
    Surface &screen = screenSurface();
    const Ink ink(screen.format(), 0, truthInvert);
    for (const Rect &box : pixels.list()) fillBox(screen, onSurface(box), ink);
    noteScreenChange(pixels.bounds());
}

// Emptying `drawn` afterwards makes a second call harmless; inverting twice would bring the caret
// back.
void erase(Caret &caret) {
    if (caret.drawn.empty()) return;
    invert(caret.drawn);
    caret.drawn = Boxes();
}

// Brings the screen to what it should show.
void refresh(Caret &caret) {
    // Comes first, with the pixels as they were drawn, because window, place or shape may have
    // changed since.
    erase(caret);
    WindowRecord *window = findWindow(caret.window);
    if (!window || caret.hidden > 0 || caret.pauses || !caret.phase || isHeldBack(*window)) return;
    caret.drawn = caret.shape;
    const Point corner = window->client.topLeft() + caret.place;
    caret.drawn.move(corner.x, corner.y);
    // The clipped pixels are what is kept, so a later erase touches nothing that was covered at
    // the time of drawing.
    caret.drawn &= visibleClient(*window);
    if (!caret.drawn.empty()) invert(caret.drawn);
}

// Begins with the visible half, so a caret that has just moved or appeared can be seen for a full
// period.
void startBlink(Caret &caret) {
    caret.phase = true;
    caret.nextBlink = ticksNow() + blinkTime;
}

// The pixels of a caret's picture that invert what is there.
Boxes shapeOf(Bitmap bitmap) {
    const Surface *const picture = surfaceOf(bitmap);
    if (!picture) return Boxes();
    std::vector<Rect> runs;
    for (int y = 0; y < picture->size().height; ++y)
        for (int x = 0; x < picture->size().width; ++x) {
            // Collects runs of set pixels. A row 0 1 1 0 1 at y = 0 gives {1, 0, 3, 1} and {4, 0,
            // 5, 1}; the outer ++x steps over the unset pixel that ended a run.
            const int left = x;
            while (x < picture->size().width && picture->pixel(x, y)) ++x;
            if (x > left) runs.push_back({left, y, x, y + 1});
        }
    return Boxes::fromRows(std::move(runs));
}

// Callers name the window, or 0 for whichever has the caret; other tasks must not touch it.
bool mayChange(const Caret &caret, Window window) {
    return caret.window && (!window || window == caret.window) &&
           GetWindowTask(caret.window) == GetCurrentTask();
}

} // namespace

Window caretOwner() {
    return caret().window;
}

// No value means that this task need not wake up for the caret.
std::optional<uint64_t> nextBlink(Task task) {
    const Caret &c = caret();
    if (!c.blinks || !c.window || c.hidden > 0 || GetWindowTask(c.window) != task) return std::nullopt;
    return c.nextBlink;
}

void blinkCaret() {
    Caret &c = caret();
    if (!c.blinks || !c.window || c.hidden > 0 || ticksNow() < c.nextBlink) return;
    // Worked out before startBlink(), which sets the phase to visible. The next blink counts from
    // now, so blinks that were missed are not made up for.
    const bool next = !c.phase;
    startBlink(c);
    c.phase = next;
    refresh(c);
}

CaretPause::CaretPause() : carried_(tree().screen.rect) {
    Caret &c = caret();
    // The count has already risen when refresh() runs, so it only erases. Nested pauses find
    // nothing left to do.
    if (!c.pauses++) refresh(c);
}

CaretPause::~CaretPause() {
    Caret &c = caret();
    // Only the end of the outermost pause draws the caret again.
    if (!--c.pauses) refresh(c);
}

void takeCaretOff(const Rect &touched) {
    Caret &c = caret();
    if (!c.drawn.touches(touched)) return;
    erase(c);
    // Remembered so that putCaretBack() redraws only after a call that really removed the caret.
    c.takenOff = true;
}

void putCaretBack() {
    Caret &c = caret();
    if (std::exchange(c.takenOff, false)) refresh(c);
}

void CreateCaret(Window window, Bitmap bitmap, int width, int height) {
    const WindowRecord *record = findWindow(window);
    if (!record || record->task != GetCurrentTask()) return;
    Caret &c = caret();
    erase(c);
    c.window = window;
    // A width or height of 0 becomes 1 pixel. With a bitmap both are ignored.
    c.shape = bitmap ? shapeOf(bitmap) : Boxes({0, 0, std::max(width, 1), std::max(height, 1)});
    c.place = {};
    // A new caret stays hidden until the first ShowCaret.
    c.hidden = 1;
}

void DestroyCaret() {
    Caret &c = caret();
    if (!mayChange(c, {})) return;
    erase(c);
    c.window = {};
}

void ShowCaret(Window window) {
    Caret &c = caret();
    if (!mayChange(c, window) || !c.hidden) return;
    // After two calls of HideCaret the first ShowCaret merely counts from 2 to 1.
    if (--c.hidden) return;
    startBlink(c);
    refresh(c);
}

void HideCaret(Window window) {
    Caret &c = caret();
    if (!mayChange(c, window)) return;
    ++c.hidden;
    refresh(c);
}

void SetCaretPos(Point client) {
    Caret &c = caret();
    // Setting the same place again must not restart the blinking.
    if (!mayChange(c, {}) || c.place == client) return;
    c.place = client;
    startBlink(c);
    refresh(c);
}

Point GetCaretPos() {
    return caret().place;
}

void setCaretBlink(bool blink) {
    Caret &c = caret();
    c.blinks = blink;
    // Makes the caret visible first; if blinking were switched off during the dark half, it would
    // otherwise stay away.
    startBlink(c);
    refresh(c);
}

} // namespace platform
