// Frames and captions of the three-dimensional look. They lie exactly where the system's own do, which also
// answers for clicks on them.

#include "platform/bitmaps.h"
#include "platform/contexts.h"
#include "platform/drawing.h"
#include "platform/fonts.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/regions.h"
#include "platform/windows.h"
#include "support/look/bevels.h"
#include "support/look/dialog_look.h"

namespace support {

using namespace platform;

namespace {

constexpr ColorRef lightGray = RGB(0xC0, 0xC0, 0xC0);

class FramePainter {
public:
    FramePainter(Window window, const ZorvCtlDialogData &look, bool isActive)
        : window_(window), look_(look), isActive_(isActive),
          style_(static_cast<uint32_t>(GetWindowLong(window, GWL_STYLE))),
          isModal_(GetWindowLong(window, GWL_EXSTYLE) & WS_EX_DLGMODALFRAME), context_(GetWindowDC(window)) {}
    ~FramePainter() { ReleaseDC(window_, context_); }
    FramePainter(const FramePainter &) = delete;
    FramePainter &operator=(const FramePainter &) = delete;

    void paint();

private:
    bool has(uint32_t bits) const { return (style_ & bits) == bits; }
    void bevelEdges(uint16_t flags, const Rect &place) const {
        ZORVCTLDRAW3DEFFECT(context_, flags, place, look_.colours.highlight, look_.colours.shadow);
    }
    ColorRef captionColour() const {
        return GetSysColor(isActive_ ? COLOR_ACTIVECAPTION : COLOR_INACTIVECAPTION);
    }
    void ring(const Rect &outer, int width, ColorRef colour) const;
    void paintThickFrame(Rect &edge) const;
    void paintDialogFrame(Rect &edge) const;
    void paintCaption(const Rect &band) const;
    // One of the system's pictures, or the first of several parts of it.
    void paintBox(const Rect &box, int picture, int parts, bool isPressed, uint16_t raisedEdges,
                  uint16_t sunkenEdges) const;

    Window window_;
    const ZorvCtlDialogData &look_;
    bool isActive_;
    uint32_t style_;
    bool isModal_;
    DeviceContext context_;
};

void FramePainter::ring(const Rect &r, int width, ColorRef colour) const {
    fill(context_, {r.left, r.top, r.right, r.top + width}, colour);
    fill(context_, {r.left, r.bottom - width, r.right, r.bottom}, colour);
    fill(context_, {r.left, r.top + width, r.left + width, r.bottom - width}, colour);
    fill(context_, {r.right - width, r.top + width, r.right, r.bottom - width}, colour);
}

void FramePainter::paintDialogFrame(Rect &edge) const {
    const int width = GetSystemMetrics(SM_CXDLGFRAME);
    ring(edge, width, look_.frameIsUpper ? look_.colours.upper : captionColour());
    bevelEdges(bevel::all | bevel::raised, edge);
    InflateRect(edge, 1 - width, 1 - width);
    if (!look_.frameIsUpper) bevelEdges(bevel::all | bevel::sunken, edge);
    InflateRect(edge, -1, -1);
}

void FramePainter::paintThickFrame(Rect &edge) const {
    // The outline belongs to the width.
    const int width = GetSystemMetrics(SM_CXFRAME) - 1, corner = GetSystemMetrics(SM_CXSIZE) + width;
    const ColorRef black = GetSysColor(COLOR_WINDOWFRAME);
    const Rect all = edge;
    ring(edge, width, look_.colours.upper);
    for (const int x : {all.left + corner, all.right - corner - 1})
        for (const int y : {all.top, all.bottom - width}) fill(context_, {x, y, x + 1, y + width}, black);
    for (const int y : {all.top + corner, all.bottom - corner - 1})
        for (const int x : {all.left, all.right - width}) fill(context_, {x, y, x + width, y + 1}, black);
    InflateRect(edge, 1 - width, 1 - width);
    ring(edge, 1, black);
    InflateRect(edge, -1, -1);
}

void FramePainter::paintBox(const Rect &box, int picture, int parts, bool isPressed, uint16_t raisedEdges,
                            uint16_t sunkenEdges) const {
    fill(context_, box, lightGray);
    const Bitmap bitmap = LoadBitmap({}, picture);
    if (BITMAP facts; GetObject(bitmap, sizeof facts, &facts)) {
        const int width = facts.bmWidth / parts, shift = isPressed ? 1 : 0;
        const DeviceContext memory = CreateCompatibleDC(context_);
        const Bitmap old = SelectObject(memory, bitmap);
        BitBlt(context_, (box.left + box.right - width) / 2 + shift,
               (box.top + box.bottom - facts.bmHeight) / 2 + shift, width - shift, facts.bmHeight - shift,
               memory, 0, 0, SRCCOPY);
        SelectObject(memory, old);
        DeleteDC(memory);
    }
    DeleteObject(bitmap);
    const bool isSunken = isPressed || (isModal_ && look_.frameIsUpper);
    bevelEdges(isSunken ? sunkenEdges | bevel::sunken : raisedEdges | bevel::raised, box);
}

void FramePainter::paintCaption(const Rect &band) const {
    using namespace bevel;
    Rect title = band;
    if (has(WS_SYSMENU)) {
        const Rect box{band.left, band.top, band.left + GetSystemMetrics(SM_CXSIZE) + 1, band.bottom};
        paintBox(box, OBM_CLOSE, 2, isBoxPressed(window_, HTSYSMENU), all, left | top | bottom);
        title.left = box.right;
    }
    const bool isZoomed = style_ & WS_MAXIMIZE;
    for (const auto &[style, picture, hit] :
         {std::tuple{WS_MAXIMIZEBOX, isZoomed ? OBM_RESTORE : OBM_ZOOM, HTZOOM},
          {WS_MINIMIZEBOX, OBM_REDUCE, HTREDUCE}}) {
        if (!has(style)) continue;
        const Rect box{title.right - GetSystemMetrics(SM_CXSIZE), band.top, title.right, band.bottom};
        paintBox(box, picture, 1, isBoxPressed(window_, hit), left | right | bottom, top);
        title.right = box.left;
    }
    fill(context_, title, captionColour());
    const bool isSunken = isModal_ && look_.frameIsUpper;
    bevelEdges(isSunken ? top | right | bottom | sunken : all | raised, title);

    constexpr size_t most = 128;
    const std::string text = GetWindowText(window_).substr(0, most);
    const auto oldFont = SelectObject(context_, GetStockObject(SYSTEM_FONT));
    SetBkMode(context_, TRANSPARENT);
    SetTextColor(context_, GetSysColor(isActive_ ? COLOR_CAPTIONTEXT : COLOR_INACTIVECAPTIONTEXT));
    InflateRect(title, -2, 0);
    // Of a title that is too long, the beginning is shown.
    const bool fits = GetTextExtent(context_, text).width <= title.width();
    DrawText(context_, text, title, (fits ? DT_CENTER : DT_LEFT) | DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX);
    SelectObject(context_, oldFont);
}

void FramePainter::paint() {
    const Rect window = GetWindowRect(window_), client = MapWindowPoints(window_, {}, GetClientRect(window_));
    Rect edge{0, 0, window.width(), window.height()}, inner = client;
    OffsetRect(inner, -window.left, -window.top);
    ExcludeClipRect(context_, inner.left, inner.top, inner.right, inner.bottom);
    if (has(WS_BORDER) || hasDialogFrame(window_) || has(WS_THICKFRAME)) {
        ring(edge, 1, GetSysColor(COLOR_WINDOWFRAME));
        InflateRect(edge, -1, -1);
    }
    if (hasDialogFrame(window_))
        paintDialogFrame(edge);
    else if (has(WS_THICKFRAME))
        paintThickFrame(edge);
    if (has(WS_CAPTION)) {
        const int bottom = edge.top + GetSystemMetrics(SM_CYCAPTION) - 1;
        paintCaption({edge.left, edge.top, edge.right, bottom});
        edge.top = bottom;
    }
    // A menu and scroll bars are the system's.
    if (edge == inner) return;
    OffsetRect(edge, window.left, window.top);
    const Region rest = CreateRectRgnIndirect(edge), cut = CreateRectRgnIndirect(client);
    CombineRgn(rest, rest, cut, RGN_DIFF);
    DefWindowProc(window_, WM_NCPAINT, rest, 0);
    DeleteObject(rest);
    DeleteObject(cut);
}

} // namespace

bool hasDialogFrame(Window window) {
    return GetWindowLong(window, GWL_EXSTYLE) & WS_EX_DLGMODALFRAME ||
           (GetWindowLong(window, GWL_STYLE) & WS_CAPTION) == WS_DLGFRAME;
}

void ZORVCTLNCPAINTDIALOG(Window window, const ZorvCtlDialogData &look, FrameState state) {
    if (!IsWindowVisible(window) || IsIconic(window)) return;
    const bool isActive =
        state == FrameState::asItIs ? GetActiveWindow() == window : state == FrameState::active;
    FramePainter(window, look, isActive).paint();
}

} // namespace support
