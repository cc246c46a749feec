/*
 * Paints, into a bitmap in memory, an approximation of what a window covers, without reading the
 * screen. It begins with the desktop colour, then walks the list of windows below the given one
 * and draws each as ground, frame or icon, from the lowest up, so that higher ones paint over
 * lower ones. Window rectangles stay in screen coordinates during the walk and are moved to the
 * image's corner only for drawing. What windows paint inside themselves is not reproduced.
 */
#include "support/effects/behind.h"

#include "platform/bitmaps.h"
#include "platform/drawing.h"
#include "platform/images.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/windows.h"

namespace support {
namespace {

using namespace platform;

void fill(DeviceContext to, const Rect &box, int systemColour) {
    const Brush brush = CreateSolidBrush(GetSysColor(systemColour));
    FillRect(to, box, brush);
    DeleteObject(brush);
}

// The ground and the frame of a window, or its icon. The context begins at the corner of the image.
void drawWindow(DeviceContext to, Window window, const Rect &box) {
    // A minimised window whose class has no icon falls through and is drawn as ground and frame.
    if (IsIconic(window))
        if (const Icon icon(static_cast<uint16_t>(GetClassWord(window, GCW_HICON))); icon)
            return void(DrawIcon(to, box.left + 2, box.top + 2, icon));
    // The class holds either a brush or a system colour plus 1. COLOR_WINDOW, 5, is stored as 6,
    // and 6 - 1 gives the colour back; 0 means no ground.
    const auto ground = static_cast<uint16_t>(GetClassWord(window, GCW_HBRBACKGROUND));
    constexpr uint16_t lastColour = 31; // a colour of the system + 1
    if (ground && ground <= lastColour)
        fill(to, box, ground - 1);
    else if (ground)
        FillRect(to, box, Brush(ground));

    const auto style = static_cast<uint32_t>(GetWindowLong(window, GWL_STYLE));
    if (!(style & (WS_BORDER | WS_THICKFRAME))) return;
    const Brush line = CreateSolidBrush(GetSysColor(COLOR_WINDOWFRAME));
    if (style & WS_THICKFRAME) {
        const int wide = GetSystemMetrics(SM_CXFRAME), high = GetSystemMetrics(SM_CYFRAME);
        fill(to, {box.left, box.top, box.right, box.top + high}, COLOR_INACTIVEBORDER);
        fill(to, {box.left, box.bottom - high, box.right, box.bottom}, COLOR_INACTIVEBORDER);
        fill(to, {box.left, box.top, box.left + wide, box.bottom}, COLOR_INACTIVEBORDER);
        fill(to, {box.right - wide, box.top, box.right, box.bottom}, COLOR_INACTIVEBORDER);
        // The inner line lies on the innermost units of the border: with a width of 4 it is at
        // left + 3 and at right - 4.
        FrameRect(to, {box.left + wide - 1, box.top + high - 1, box.right - wide + 1, box.bottom - high + 1},
                  line);
    }
    FrameRect(to, box, line);
    DeleteObject(line);
}

// The lowest first, each before its children. `first` and all below it.
void drawFrom(DeviceContext to, Window first, const Rect &area, const Rect &seen) {
    if (!first) return;
    // Goes down the list before drawing, so the lowest window is painted first.
    drawFrom(to, GetWindow(first, GW_HWNDNEXT), area, seen);
    Rect part, box = GetWindowRect(first);
    // Returns before the children, so those of a hidden window or one out of sight are left out
    // too.
    if (!IsWindowVisible(first) || !IntersectRect(part, seen, box)) return;
    // Saved and restored around each window, or its clipping would also cut the windows drawn
    // after it.
    const int state = SaveDC(to);
    OffsetRect(part, -area.left, -area.top);
    OffsetRect(box, -area.left, -area.top);
    IntersectClipRect(to, part.left, part.top, part.right, part.bottom);
    drawWindow(to, first, box);
    RestoreDC(to, state);
    // Back to screen coordinates, because the children compare it with their own rectangles. They
    // can't show outside the visible part of their parent.
    OffsetRect(part, area.left, area.top);
    if (!IsIconic(first)) drawFrom(to, GetWindow(first, GW_CHILD), area, part);
}

} // namespace

Bitmap ZORVQVNFXBEHINDBMP(Window window) {
    const Rect area = GetWindowRect(window);
    const DeviceContext like = GetDC(window), context = CreateCompatibleDC(like);
    const Bitmap image = CreateCompatibleBitmap(like, area.width(), area.height());
    ReleaseDC(window, like);
    const Bitmap before = SelectObject(context, image);
    // Selecting fails if the image could not be made; then nothing is drawn and the caller gets 0.
    if (before) {
        fill(context, {0, 0, area.width(), area.height()}, COLOR_BACKGROUND);
        drawFrom(context, GetWindow(window, GW_HWNDNEXT), area, area);
        // The image has to leave the context before the caller can use or delete it.
        SelectObject(context, before);
    }
    DeleteDC(context);
    return image;
}

} // namespace support
