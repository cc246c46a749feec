/*
 * Works out where the parts of a window's frame lie and uses that layout both to tell which part a
 * point hits and to paint the frame. The layout counts from the window's corner, so screen points
 * and the WM_NCPAINT region are shifted before they meet its rectangles. It is not kept: hit
 * tests, painting and partial repaints compute it anew from the window record. Laying out a menu
 * may send messages that destroy the window, so after frameParts a record is looked up again or
 * left alone. Partial repaints are sent as WM_NCPAINT, which gives the window's own procedure the
 * first say.
 */
#include "platform/frames/frame.h"

#include "platform/bitmaps.h"
#include "platform/default_work.h"
#include "platform/frames/look.h"
#include "platform/frames/scroll_bar.h"
#include "platform/menus/menu_tracking.h"
#include "platform/painting.h"
#include "platform/regions.h"

namespace platform {

namespace {

bool hasThickFrame(const WindowRecord &window) {
    return window.style & WS_THICKFRAME;
}
// WS_CAPTION is WS_BORDER and WS_DLGFRAME together. WS_DLGFRAME without WS_BORDER therefore means
// a dialog frame, while both bits mean a caption.
bool hasDialogFrame(const WindowRecord &window) {
    return (window.extendedStyle & WS_EX_DLGMODALFRAME) ||
           (window.style & (WS_DLGFRAME | WS_BORDER)) == WS_DLGFRAME;
}
// Both bits have to be set; a plain test for non-zero would take a window with just WS_BORDER for
// one with a caption.
bool hasCaption(const WindowRecord &window) {
    return (window.style & WS_CAPTION) == WS_CAPTION;
}

// Where a press sizes the window: near a corner both edges move.
int sizingEdge(const FrameParts &parts, Point point) {
    // A corner reaches as far as the frame plus one caption box. With a frame of 4 and boxes of 18
    // that is 22: in a window of 300 by 200 the point 1, 5 sizes the top left corner, but 1, 100
    // the left edge.
    const int reach = GetSystemMetrics(SM_CXSIZE) + GetSystemMetrics(SM_CXFRAME);
    const bool left = point.x < parts.window.left + reach, right = point.x >= parts.window.right - reach;
    const bool top = point.y < parts.window.top + reach, bottom = point.y >= parts.window.bottom - reach;
    const int frame = GetSystemMetrics(SM_CXFRAME);
    // Corners go first, because a point in a corner would pass the tests for a single edge as
    // well.
    if (top && left) return HTTOPLEFT;
    if (top && right) return HTTOPRIGHT;
    if (bottom && left) return HTBOTTOMLEFT;
    if (bottom && right) return HTBOTTOMRIGHT;
    if (point.x < parts.window.left + frame) return HTLEFT;
    if (point.x >= parts.window.right - frame) return HTRIGHT;
    // hitFrame has ruled out the client area and the other parts before, so a point that is on
    // neither side belongs to the top or the bottom.
    return top ? HTTOP : HTBOTTOM;
}

void paintThickFrame(DeviceContext context, const FrameParts &parts, bool active) {
    const int width = GetSystemMetrics(SM_CXFRAME), box = GetSystemMetrics(SM_CXSIZE);
    Rect edge = parts.window;
    drawOutline(context, edge);
    // Together with the outlines before and after it this makes `width` lines: for a width of 4,
    // two coloured ones between the two others.
    for (int ring = 0; ring < width - 2; ++ring)
        drawOutline(context, edge, active ? COLOR_ACTIVEBORDER : COLOR_INACTIVEBORDER);
    drawOutline(context, edge);
    // Short lines across the frame show where its corners end.
    const Rect &all = parts.window;
    const Brush black = systemBrush(COLOR_WINDOWFRAME);
    // These are the first pixels beyond the corner zones of sizingEdge. With a width of 4, a box
    // of 18 and a window 300 wide they are 22 and 277; the extra 1 is there because right edges
    // are exclusive.
    for (const int x : {all.left + width + box, all.right - width - box - 1}) {
        FillRect(context, {x, all.top, x + 1, all.top + width}, black);
        FillRect(context, {x, all.bottom - width, x + 1, all.bottom}, black);
    }
    for (const int y : {all.top + width + box, all.bottom - width - box - 1}) {
        FillRect(context, {all.left, y, all.left + width, y + 1}, black);
        FillRect(context, {all.right - width, y, all.right, y + 1}, black);
    }
}

void paintDialogFrame(DeviceContext context, const FrameParts &parts, bool active) {
    Rect edge = parts.window;
    drawOutline(context, edge);
    const int width = GetSystemMetrics(SM_CXDLGFRAME);
    for (int ring = 0; ring < width - 1; ++ring)
        drawOutline(context, edge, active ? COLOR_ACTIVECAPTION : COLOR_INACTIVECAPTION);
    // An active window gets the caption colour here too, so the last line merges with the rings;
    // an inactive one is closed off by a line in the frame colour.
    drawOutline(context, edge, active ? COLOR_ACTIVECAPTION : COLOR_WINDOWFRAME);
}

void paintBox(DeviceContext context, const WindowRecord &window, const Rect &box, int hit) {
    // The pressed state comes from trackBox by way of isBoxPressed, so the box follows the mouse
    // simply by being painted again.
    const bool pressed = isBoxPressed(window.window, hit), zoomed = window.style & WS_MAXIMIZE;
    const int picture = hit == HTSYSMENU  ? OBM_CLOSE
                        : hit == HTREDUCE ? OBM_REDUCE
                        : zoomed          ? OBM_RESTORE
                                          : OBM_ZOOM;
    SaveDC(context);
    // The clip is narrowed, not replaced, so the limits set by paintFrame still hold. It also cuts
    // off what sticks out of the box below, and RestoreDC brings the old clip back.
    IntersectClipRect(context, box.left, box.top, box.right, box.bottom);
    Rect place = box;
    // The picture holds two boxes side by side, so it is drawn twice as wide and half of it is
    // clipped. For a box from 4 to 22 it goes from 4 to 40, or from -14 to 22 for a child, which
    // shows the right half.
    if (hit == HTSYSMENU) place.right += box.width(); // the other half is for windows inside others
    if (hit == HTSYSMENU && window.isChild()) OffsetRect(place, -box.width(), 0);
    if (pressed) OffsetRect(place, 1, 1);
    drawSystemBitmap(context, picture, place);
    // The picture has moved by one pixel, which leaves the top row and the left column of the box
    // uncovered; the shadow fills them.
    if (pressed) {
        FillRect(context, {box.left, box.top, box.right, box.top + 1}, systemBrush(COLOR_BTNSHADOW));
        FillRect(context, {box.left, box.top, box.left + 1, box.bottom}, systemBrush(COLOR_BTNSHADOW));
    }
    RestoreDC(context, -1);
}

void paintCaption(DeviceContext context, const WindowRecord &window, const FrameParts &parts) {
    const Rect &band = parts.caption;
    const bool active = window.activeLook;
    // This line lies just below the band, in the row that frameParts leaves free by ending the
    // band one border above the inside.
    FillRect(context, {band.left, band.bottom, band.right, band.bottom + 1}, systemBrush(COLOR_WINDOWFRAME));
    FillRect(context, band, systemBrush(active ? COLOR_ACTIVECAPTION : COLOR_INACTIVECAPTION));

    Rect text = band;
    // Paints a box that is there, draws the line that parts it from the rest of the band, and
    // takes both away from the room for the text.
    const auto box = [&](const Rect &place, int hit) {
        if (IsRectEmpty(place)) return;
        paintBox(context, window, place, hit);
        const bool left = hit == HTSYSMENU;
        const int line = left ? place.right : place.left - 1;
        FillRect(context, {line, band.top, line + 1, band.bottom}, systemBrush(COLOR_WINDOWFRAME));
        if (left)
            text.left = line + 1;
        else
            text.right = std::min(text.right, line);
    };
    box(parts.systemBox, HTSYSMENU);
    box(parts.minimiseBox, HTREDUCE);
    box(parts.maximiseBox, HTZOOM);

    SetTextColor(context, GetSysColor(active ? COLOR_CAPTIONTEXT : COLOR_INACTIVECAPTIONTEXT));
    const int oldMode = SetBkMode(context, TRANSPARENT);
    const Selected font(context, GetStockObject(SYSTEM_FONT));
    InflateRect(text, -2, 0);
    // Text that is too long starts at the left, so that its beginning stays readable; centred, it
    // would lose both ends.
    const bool fits = GetTextExtent(context, window.text).width <= text.width();
    DrawText(context, window.text, text,
             (fits ? DT_CENTER : DT_LEFT) | DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX);
    SetBkMode(context, oldMode);
}

} // namespace

FrameParts frameParts(const WindowRecord &window, Size size) {
    FrameParts parts;
    parts.window = {0, 0, size.width, size.height};
    // An icon has no frame: the other parts stay empty, which callers take as not there.
    if (window.isIconic()) return parts;

    const int border = GetSystemMetrics(SM_CXBORDER);
    const FrameWidths frame = frameWidths(window.style, window.extendedStyle);
    Rect inside{frame.left, frame.top, size.width - frame.right, size.height - frame.bottom};
    if (hasCaption(window)) {
        const int box = GetSystemMetrics(SM_CXSIZE);
        // The width at the top includes the caption, the one at the bottom is the bare frame, so
        // the latter also gives the band's upper edge. With 23 at the top, 4 at the bottom and a
        // border of 1 the band goes from 4 to 22.
        const Rect band{inside.left, frame.bottom, inside.right, inside.top - border};
        parts.caption = band;
        if (window.style & WS_SYSMENU) parts.systemBox = {band.left, band.top, band.left + box, band.bottom};
        // Boxes are placed from the right, the maximise box first. One whose style is missing
        // takes no room, so a lone minimise box moves to the right end.
        int right = band.right;
        for (const auto &[style, place] :
             {std::pair{WS_MAXIMIZEBOX, &parts.maximiseBox}, std::pair{WS_MINIMIZEBOX, &parts.minimiseBox}}) {
            if (!(window.style & style)) continue;
            *place = {right - box, band.top, right, band.bottom};
            right -= box + border;
        }
    }
    // Below the menu's layout just this copy and local values may be read, as `window` may refer
    // to a record that is gone.
    const uint32_t style = window.style; // the menu's owner may be asked, and the window be gone then
    if (const Menu menu = window.menu(); findMenu(menu)) {
        const int height = layOutBar(menu, window.window, inside.width()).size.height;
        parts.menuBar = {inside.left, inside.top, inside.right, inside.top + height};
        inside.top += height;
    }
    // The outer lines of the bars fall on those of the border, the caption or the menu.
    const int shared = (style & (WS_BORDER | WS_THICKFRAME | WS_DLGFRAME)) ? border : 0;
    // A bar moves up by one line to share the one above it. Without anything above, it would begin
    // outside the window at -1.
    const int above = inside.top > 0 ? border : 0;
    const int across = style & WS_VSCROLL ? GetSystemMetrics(SM_CXVSCROLL) : 0;
    const int below = style & WS_HSCROLL ? GetSystemMetrics(SM_CYHSCROLL) : 0;
    const Rect outer = inside;
    // A window smaller than its frame and bars gets an empty client area instead of one with
    // negative size.
    inside.right = std::max(inside.right - across, inside.left);
    inside.bottom = std::max(inside.bottom - below, inside.top);
    // For 300 by 200 with a border of 1 and bars of 17, the inside ends at 282, 182. The vertical
    // bar is then 282, 0 to 300, 183, the horizontal one 0, 182 to 283, 200, and the corner 283,
    // 183 to 299, 199.
    if (across)
        parts.bars[SB_VERT] = {inside.right, outer.top - above, outer.right + shared,
                               below ? inside.bottom + border : outer.bottom + shared};
    if (below)
        parts.bars[SB_HORZ] = {outer.left - shared, inside.bottom,
                               across ? inside.right + border : outer.right + shared, outer.bottom + shared};
    if (across && below)
        parts.corner = {inside.right + border, inside.bottom + border, outer.right, outer.bottom};
    parts.client = {inside.left, inside.top, std::max(inside.right, inside.left),
                    std::max(inside.bottom, inside.top)};
    return parts;
}

int hitFrame(Window window, Point screen) {
    const WindowRecord *record = findWindow(window);
    if (!record) return HTNOWHERE;
    if (!PtInRect(record->rect, screen)) return HTNOWHERE;
    if (record->isIconic()) return HTCAPTION;
    // Points in the client area are answered from the record, without laying out the frame and the
    // messages this may send.
    if (PtInRect(record->client, screen)) return HTCLIENT;
    const Point point = screen - record->rect.topLeft();
    // Read before frameParts, since the record may be gone after it.
    const bool thick = hasThickFrame(*record), zoomed = record->style & WS_MAXIMIZE;
    const FrameParts parts = frameParts(*record, record->rect.size());
    // The order matters: the boxes lie within the caption's band and have to be asked before it.
    const std::pair<const Rect &, int> places[] = {
        {parts.systemBox, HTSYSMENU},    {parts.minimiseBox, HTREDUCE}, {parts.maximiseBox, HTZOOM},
        {parts.caption, HTCAPTION},      {parts.menuBar, HTMENU},       {parts.bars[SB_VERT], HTVSCROLL},
        {parts.bars[SB_HORZ], HTHSCROLL}};
    for (const auto &[place, code] : places)
        if (PtInRect(place, point)) return code;
    if (PtInRect(parts.corner, point)) return thick ? HTSIZE : HTNOWHERE;
    if (thick && !zoomed) return sizingEdge(parts, point);
    // Reached by frames that can't be sized, among them the thick frame of a maximised window.
    return HTBORDER;
}

void paintFrame(Window window, MessageValue region) {
    WindowRecord *record = findWindow(window);
    if (!record || record->isIconic()) return;
    const FrameParts parts = frameParts(*record, record->rect.size());
    record = findWindow(window); // a menu's owner may have been asked
    if (!record) return;

    const DeviceContext context = GetWindowDC(window);
    // A region of 1 stands for the whole frame. Otherwise the low word is a region in screen
    // coordinates; its boxes are copied, so that the caller's region stays as it was, and moved to
    // the window's corner.
    if (const Boxes *asked = region == 1 ? nullptr : regionBoxes(Region(region.lo()))) {
        Boxes boxes = *asked;
        boxes.move(-record->rect.left, -record->rect.top);
        const Region clip = createRegion(std::move(boxes));
        SelectClipRgn(context, clip);
        // SelectClipRgn works with a copy of the region, so this one can go at once.
        DeleteObject(clip);
    }
    // Has to follow SelectClipRgn, which replaces the clip and would let the frame paint over the
    // client area again.
    ExcludeClipRect(context, parts.client.left, parts.client.top, parts.client.right, parts.client.bottom);

    if (hasThickFrame(*record)) {
        paintThickFrame(context, parts, record->activeLook);
    } else if (hasDialogFrame(*record)) {
        paintDialogFrame(context, parts, record->activeLook);
    } else if (record->style & WS_BORDER) {
        Rect edge = parts.window;
        drawOutline(context, edge);
    }
    if (hasCaption(*record)) paintCaption(context, *record, parts);
    if (!IsRectEmpty(parts.menuBar)) {
        const Menu menu = record->menu();
        // frameParts keeps just the bar's rectangle, so the rows are laid out again at the same
        // width. The record is not used after this, as messages may have been sent.
        const MenuLayout layout = layOutBar(menu, window, parts.menuBar.width());
        paintMenu({context, window, menu, layout, parts.menuBar.topLeft(), true, selectedInBar(window)});
    }
    // The bars come after border, caption and menu, because they overlap the lines of these by one
    // border.
    for (const int bar : {SB_HORZ, SB_VERT})
        if (!IsRectEmpty(parts.bars[bar])) paintScrollBar(context, window, bar, parts.bars[bar]);
    if (!IsRectEmpty(parts.corner)) FillRect(context, parts.corner, systemBrush(COLOR_SCROLLBAR));
    ReleaseDC(window, context);
}

void repaintFrame(Window window, const Rect &part) {
    const WindowRecord *record = findWindow(window);
    if (!record || !IsWindowVisible(window) || IsRectEmpty(part)) return;
    Rect screen = part;
    // WM_NCPAINT takes its region in screen coordinates; paintFrame shifts it back.
    OffsetRect(screen, record->rect.left, record->rect.top);
    const Region region = CreateRectRgnIndirect(screen);
    SendMessage(window, WM_NCPAINT, region);
    DeleteObject(region);
}

void repaintCaption(Window window) {
    const WindowRecord *record = findWindow(window);
    if (!record || !hasCaption(*record)) return;
    // The caption of an icon is empty, and repaintFrame then does nothing. It also looks the
    // window up again after the layout.
    repaintFrame(window, frameParts(*record, record->rect.size()).caption);
}

void changeFrame(Window window) {
    // The zeros are ignored because of the flags; SWP_FRAMECHANGED is what makes the client area
    // be computed again.
    SetWindowPos(window, {}, 0, 0, 0, 0,
                 SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
}

void redrawScrollBar(Window window, int bar) {
    // Has to be sorted out first: SB_CTL is 2 and would index past the two bars.
    if (bar == SB_CTL) {
        InvalidateRect(window, std::nullopt, false);
        return;
    }
    const WindowRecord *record = findWindow(window);
    if (record) repaintFrame(window, frameParts(*record, record->rect.size()).bars[bar]);
}

} // namespace platform
