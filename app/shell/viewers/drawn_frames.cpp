/*
 * Measures, paints and hit-tests the window frames that are not left to the system. frameKind
 * picks a kind from a window's description. After that marginsOf is the one source of
 * measurements: frameAround adds them to a client area, WM_NCCALCSIZE takes them away from a
 * window, and painting and hit-testing place everything by them, so these must change together.
 * Messages come in through handleFrame, where an empty answer passes the message on to the system.
 * A click on a button of the small caption is kept in own<PressedButton>() from press until follow
 * sees the release, and ends as an ordinary WM_SYSCOMMAND.
 */
#include "app/shell/viewers/drawn_frames.h"

#include "app/shell/dialogs/look.h"
#include "app/shell/program.h"
#include "engine/books/viewers.h"
#include "platform/bitmaps.h"
#include "platform/drawing.h"
#include "platform/fonts.h"
#include "platform/input.h"
#include "platform/menus.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/windows.h"
#include "support/look/dialogs.h"

#include <array>

namespace app {
namespace {

using namespace platform;

// A button is one pixel lower than the caption, which leaves the dividing line at the caption's
// foot visible below it.
constexpr int captionHeight = 12, buttonWidth = 14, buttonHeight = 11;
constexpr int buttonPictures = 1883;

uint32_t styleOf(Window window) {
    return static_cast<uint32_t>(GetWindowLong(window, GWL_STYLE));
}

// How much of the window lies on each side of its client area.
Rect marginsOf(const Viewer &viewer) {
    // Two pixels of border on each side, and 12 more for the shadow at the right and the bottom: 2
    // + 12 = 14. drawShadowed uses the same 12.
    if (viewer.frameKind == FrameKind::shadowed) return {2, 2, 14, 14};
    if (viewer.frameKind == FrameKind::smallCaption) {
        const bool isThick = styleOf(viewer.frame) & WS_THICKFRAME;
        // A frame that can't be sized is a single line. With a sizing border of 4 pixels the
        // margins are {4, 16, 4, 4}, as the caption's 12 are added at the top only.
        const int x = isThick ? GetSystemMetrics(SM_CXFRAME) : 1,
                  y = isThick ? GetSystemMetrics(SM_CYFRAME) : 1;
        return {x, y + captionHeight, x, y};
    }
    Rect frame;
    // Around an empty rectangle the system's frame grows outwards, so left and top come out
    // negative and are turned round below: {-4, -23, 4, 4} gives margins of 4, 23, 4 and 4. For a
    // child window GetMenu doesn't give a menu, hence the test before it.
    AdjustWindowRectEx(frame, styleOf(viewer.frame), !viewer.isChild() && GetMenu(viewer.frame),
                       static_cast<uint32_t>(GetWindowLong(viewer.frame, GWL_EXSTYLE)));
    return {-frame.left, -frame.top, frame.right, frame.bottom};
}

void fill(DeviceContext to, const Rect &box, int systemColour) {
    const Brush brush = CreateSolidBrush(GetSysColor(systemColour));
    FillRect(to, box, brush);
    DeleteObject(brush);
}
void outline(DeviceContext to, const Rect &box, int systemColour) {
    const Brush brush = CreateSolidBrush(GetSysColor(systemColour));
    FrameRect(to, box, brush);
    DeleteObject(brush);
}

// Draws around the client area, in units of the window.
template<class Draw>
void drawAround(const Viewer &viewer, Draw draw) {
    // This context covers the whole window with its origin at the window's corner, unlike that of
    // GetDC or BeginPaint, which ends at the client area.
    const DeviceContext context = GetWindowDC(viewer.frame);
    if (!context) return;
    const Size size = GetWindowRect(viewer.frame).size();
    const Rect margins = marginsOf(viewer);
    // Cuts out the client area, so that the callers may fill the whole rectangle without painting
    // over the page.
    ExcludeClipRect(context, margins.left, margins.top, size.width - margins.right,
                    size.height - margins.bottom);
    draw(context, Rect{0, 0, size.width, size.height});
    ReleaseDC(viewer.frame, context);
}

// ---- The border with a shadow ----

void drawShadowed(const Viewer &viewer) {
    const Size size = GetWindowRect(viewer.frame).size();
    // The two strips meet without overlapping: the lower one has the full width, the right one
    // stops 12 pixels above the bottom. They must be painted before the pattern, which only
    // darkens what is already there.
    PaintBelow(viewer.frame, {0, size.height - 12, size.width, size.height});
    PaintBelow(viewer.frame, {size.width - 12, 0, size.width, size.height - 12});
    // Asked again after the strips have been painted, so that no border is drawn for a viewer that
    // is no longer open.
    if (!viewer.isOpen()) return;
    drawAround(viewer, [](DeviceContext context, const Rect &all) {
        const Rect border{0, 0, all.right - 12, all.bottom - 12};
        outline(context, border, COLOR_WINDOWFRAME);
        outline(context, {1, 1, border.right - 1, border.bottom - 1}, COLOR_WINDOWFRAME);
        // Every second pixel of what lies below becomes black.
        constexpr uint32_t blackWherePatternIsBlack = 0x00A000C9;
        // Each row of a bitmap for CreateBitmap takes an even number of bytes, so the 8 rows need
        // 16 and only every other byte carries pixels. Alternating the two values shifts each row
        // by one pixel, which makes a chequered pattern.
        std::array<std::byte, 16> rows{};
        for (size_t row = 0; row < 8; ++row)
            rows[2 * row] = std::byte{row % 2 ? uint8_t{0x55} : uint8_t{0xAA}};
        const Bitmap pattern = CreateBitmap(8, 8, 1, 1, rows);
        const Brush brush = CreatePatternBrush(pattern), before = SelectObject(context, brush);
        // A brush made of a monochrome bitmap takes its colours from the context: 0 bits get the
        // text colour, 1 bits the background colour. The raster operation needs them to be pure
        // black and white, since it combines the bits of pattern and screen by AND: white keeps a
        // pixel, black blackens it.
        SetTextColor(context, RGB(0, 0, 0));
        SetBkColor(context, RGB(255, 255, 255));
        // The shadow begins 8 pixels in from the left and from the top, so that it seems to be
        // cast by the border. In a window of 200 by 100 the lower strip covers x 8 to 200 and y 88
        // to 100, the right one x 188 to 200 and y 8 to 88.
        PatBlt(context, 8, border.bottom, all.right - 8, 12, blackWherePatternIsBlack);
        PatBlt(context, border.right, 8, 12, border.bottom - 8, blackWherePatternIsBlack);
        // The brush has to leave the context before it can be deleted.
        SelectObject(context, before);
        DeleteObject(brush);
        DeleteObject(pattern);
    });
}

// ---- The small caption ----

struct CaptionButton {
    int hit;      // HTSYSMENU, HTZOOM or HTREDUCE
    Point corner; // in the window
    int cell;     // of the picture, as long as it is not pressed
    unsigned command;
};
// The button that holds the mouse at present. An empty window means that none does, which is how
// handleFrame knows whether mouse messages concern it.
struct PressedButton {
    Window window;
    CaptionButton button;
    bool isInside = false;
};

// The buttons are worked out anew from style and size at each call, so that drawing, hit-testing
// and pressing agree without any stored state.
std::vector<CaptionButton> buttonsOf(const Viewer &viewer) {
    const uint32_t style = styleOf(viewer.frame);
    const Rect margins = marginsOf(viewer);
    const int y = margins.top - captionHeight;
    std::vector<CaptionButton> buttons;
    if (style & WS_SYSMENU) buttons.push_back({HTSYSMENU, {margins.left, y}, 0, SC_CLOSE});
    // The boxes are laid out from right to left, each moving the edge by its own width. In a
    // window 200 wide with borders of 4, the edge starts at 196, the zoom box stands at 182 and
    // the reduce box at 168. Without a zoom box the reduce box takes its place.
    int right = GetWindowRect(viewer.frame).width() - margins.right;
    const bool isZoomed = IsZoomed(viewer.frame);
    if (style & WS_MAXIMIZEBOX)
        buttons.push_back(
            {HTZOOM, {right -= buttonWidth, y}, isZoomed ? 6 : 4, isZoomed ? SC_RESTORE : SC_MAXIMIZE});
    if (style & WS_MINIMIZEBOX) buttons.push_back({HTREDUCE, {right -= buttonWidth, y}, 2, SC_MINIMIZE});
    return buttons;
}

void drawButton(DeviceContext context, const CaptionButton &button, bool isPressed) {
    const DeviceContext source = CreateCompatibleDC(context);
    const Bitmap pictures = LoadBitmap(program().start.instance, buttonPictures),
                 before = SelectObject(source, pictures);
    // Each button has two neighbouring cells in the picture, raised and pressed, and isPressed
    // counts as 0 or 1. A pressed restore button is cell 6 + 1 = 7 and starts at x = 98.
    BitBlt(context, button.corner.x, button.corner.y, buttonWidth, buttonHeight, source,
           (button.cell + isPressed) * buttonWidth, 0, SRCCOPY);
    // The old bitmap goes back first, because a bitmap that is still selected into a context can't
    // be deleted.
    SelectObject(source, before);
    DeleteDC(source);
    DeleteObject(pictures);
}

void drawCaptionText(DeviceContext context, const Viewer &viewer, Rect room, bool isActive) {
    // The text is measured again for each character taken off its end, so the limit of 128 also
    // bounds that loop. If there is no room at all, the text ends up empty.
    std::string text = GetWindowText(viewer.frame).substr(0, 128);
    const Font font = CreateFontIndirect({.lfHeight = -9, .lfWeight = FW_BOLD, .lfFaceName = "Arial"}),
               before = SelectObject(context, font);
    while (!text.empty() && GetTextExtent(context, text).width > room.width()) text.pop_back();
    SetBkMode(context, TRANSPARENT);
    SetTextColor(context, GetSysColor(isActive ? COLOR_CAPTIONTEXT : COLOR_INACTIVECAPTIONTEXT));
    // Without DT_NOPREFIX an ampersand in a title would vanish and underline the next character.
    DrawText(context, text, room, DT_CENTER | DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX);
    SelectObject(context, before);
    DeleteObject(font);
}

// Short lines across a frame that can be sized.
void markCorners(DeviceContext context, const Rect &all) {
    const int width = GetSystemMetrics(SM_CXFRAME), height = GetSystemMetrics(SM_CYFRAME),
              x = width + GetSystemMetrics(SM_CXSIZE), y = height + GetSystemMetrics(SM_CYSIZE);
    // The last term keeps both marks equally far from their edges. With x = 22 in a window 200
    // wide they stand in columns 22 and 177, with 22 columns outside each.
    for (const int at : {x, all.right - x - 1}) {
        fill(context, {at, 0, at + 1, height}, COLOR_WINDOWFRAME);
        fill(context, {at, all.bottom - height, at + 1, all.bottom}, COLOR_WINDOWFRAME);
    }
    for (const int at : {y, all.bottom - y - 1}) {
        fill(context, {0, at, width, at + 1}, COLOR_WINDOWFRAME);
        fill(context, {all.right - width, at, all.right, at + 1}, COLOR_WINDOWFRAME);
    }
}

void drawSmallCaption(const Viewer &viewer, bool isActive) {
    drawAround(viewer, [&](DeviceContext context, const Rect &all) {
        const Rect margins = marginsOf(viewer);
        const Rect caption{margins.left, margins.top - captionHeight, all.right - margins.right, margins.top};
        if (styleOf(viewer.frame) & WS_THICKFRAME) {
            // Fills everything outside the client area, the caption included, so it must come
            // before the lines and the caption.
            fill(context, all, isActive ? COLOR_ACTIVEBORDER : COLOR_INACTIVEBORDER);
            markCorners(context, all);
        }
        outline(context, all, COLOR_WINDOWFRAME);
        // A line just outside caption and client area. In a frame that can't be sized the margins
        // are 1, so it falls on the outer line and the border stays one pixel wide.
        outline(context,
                {margins.left - 1, caption.top - 1, caption.right + 1, all.bottom - margins.bottom + 1},
                COLOR_WINDOWFRAME);
        fill(context, caption, isActive ? COLOR_ACTIVECAPTION : COLOR_INACTIVECAPTION);
        fill(context, {caption.left, caption.bottom - 1, caption.right, caption.bottom}, COLOR_WINDOWFRAME);
        // The text gets what the buttons leave. As buttonsOf lists the boxes from right to left,
        // the last one sets the right edge.
        Rect room = caption;
        for (const CaptionButton &button : buttonsOf(viewer)) {
            drawButton(context, button, false);
            if (button.hit == HTSYSMENU)
                room.left += buttonWidth;
            else
                room.right = button.corner.x;
        }
        drawCaptionText(context, viewer, room, isActive);
    });
}

// Answers in the system's hit codes. HTCLIENT here only means that the point isn't in the caption;
// handleFrame turns it into no answer.
int hitSmallCaption(const Viewer &viewer, Point screen) {
    const Rect window = GetWindowRect(viewer.frame), margins = marginsOf(viewer);
    if (!PtInRect(window, screen)) return HTNOWHERE;
    const Point at{screen.x - window.left, screen.y - window.top};
    const Rect caption{margins.left, margins.top - captionHeight, window.width() - margins.right,
                       margins.top};
    if (!PtInRect(caption, at)) return HTCLIENT; // or a border, which the system knows
    // Only x is compared, since the point is known to be in the caption. The line below a button
    // therefore still counts as part of it.
    for (const CaptionButton &button : buttonsOf(viewer))
        if (at.x >= button.corner.x && at.x < button.corner.x + buttonWidth) return button.hit;
    return HTCAPTION;
}

void drawPressed(const PressedButton &pressed) {
    const DeviceContext context = GetWindowDC(pressed.window);
    drawButton(context, pressed.button, pressed.isInside);
    ReleaseDC(pressed.window, context);
}

// Begins a click if the hit code belongs to a button in the caption. Any other code gives false,
// and the system goes on to move or size the window.
bool press(const Viewer &viewer, int hit) {
    for (const CaptionButton &button : buttonsOf(viewer)) {
        if (button.hit != hit) continue;
        own<PressedButton>() = {viewer.frame, button, true};
        drawPressed(own<PressedButton>());
        // With the capture, moves and the release reach this frame even when the mouse has left
        // it; otherwise the button could stay down.
        SetCapture(viewer.frame);
        return true;
    }
    return false;
}

// The mouse moves, or lets the button go.
void follow(bool isReleased) {
    PressedButton &pressed = own<PressedButton>();
    const Rect window = GetWindowRect(pressed.window);
    const Point mouse = GetCursorPos(), corner = pressed.button.corner;
    // The mouse is in screen units, the button's corner in those of the window, so the corner is
    // moved by the window's place.
    const bool isInside =
        PtInRect({window.left + corner.x, window.top + corner.y, window.left + corner.x + buttonWidth,
                  window.top + corner.y + buttonHeight},
                 mouse);
    if (std::exchange(pressed.isInside, isInside && !isReleased) != pressed.isInside) drawPressed(pressed);
    if (!isReleased) return;
    // The state is copied and emptied before anything is sent, because the command may close the
    // window or bring further mouse messages. These then find no pressed button.
    const PressedButton done = std::exchange(pressed, {});
    ReleaseCapture();
    // A release outside the button calls the click off: nothing is sent.
    if (isInside) SendMessage(done.window, WM_SYSCOMMAND, done.button.command, pack(mouse.x, mouse.y));
}

// ---- The frame of dialogs ----

void drawDialogFrame(const Viewer &viewer, support::FrameState state) {
    support::ZorvCtlDialogData look;
    if (ZORVCTLGETPROPERTY(look)) ZORVCTLNCPAINTDIALOG(viewer.frame, look, state);
}

void draw(const Viewer &viewer, std::optional<bool> isActive) {
    // Without a given state the active window decides. WM_NCACTIVATE gives its state explicitly,
    // as it arrives while activation is still changing.
    const bool active = isActive.value_or(GetActiveWindow() == viewer.frame);
    switch (viewer.frameKind) {
    case FrameKind::shadowed: return drawShadowed(viewer);
    case FrameKind::smallCaption: return drawSmallCaption(viewer, active);
    case FrameKind::dialog:
        return drawDialogFrame(viewer, !isActive ? support::FrameState::asItIs
                                       : active  ? support::FrameState::active
                                                 : support::FrameState::inactive);
    case FrameKind::system: return;
    }
}

} // namespace

FrameKind frameKind(const engine::WindowDescription &description) {
    // Two of the numbers are equal but belong to different fields, borderStyle and captionBar. The
    // border is asked first, so a shadowed window doesn't get the small caption as well.
    constexpr int shadowed = 3, dialog = 22, smallCaption = 3;
    if (description.borderStyle == shadowed) return FrameKind::shadowed;
    if (description.borderStyle == dialog && !description.useWindowsColors && hasDialogLook(program()))
        return FrameKind::dialog;
    return description.captionBar == smallCaption ? FrameKind::smallCaption : FrameKind::system;
}

// The reverse of WM_NCCALCSIZE below. With a shadow, a client area of {100, 100, 300, 200} needs
// the window {98, 98, 314, 214}.
Rect frameAround(const Viewer &viewer, const Rect &client) {
    const Rect margins = marginsOf(viewer);
    return {client.left - margins.left, client.top - margins.top, client.right + margins.right,
            client.bottom + margins.bottom};
}

std::optional<LResult> handleFrame(const Viewer &viewer, unsigned message, WParam wParam, LParam lParam) {
    // Icons are left to the system whatever their kind, because the margins describe an open
    // window.
    if (viewer.frameKind == FrameKind::system || IsIconic(viewer.frame)) return std::nullopt;
    const bool isSmall = viewer.frameKind == FrameKind::smallCaption;
    switch (message) {
    case WM_NCCALCSIZE: {
        if (viewer.frameKind == FrameKind::dialog) return std::nullopt;
        Rect &rect = lParam.to<FrameSizes>()->rect;
        const Rect margins = marginsOf(viewer);
        // The rectangle comes in as that of the window and goes back as that of the client area.
        // All values on the right are read before the assignment, so they are still the window's.
        rect = {rect.left + margins.left, rect.top + margins.top,
                std::max(rect.left, rect.right - margins.right),
                std::max(rect.top, rect.bottom - margins.bottom)};
        return 0;
    }
    // Answered without DefWindowProc, which would draw the system's frame.
    case WM_NCPAINT: draw(viewer, std::nullopt); return 0;
    // The answer must be 1 even when the window becomes inactive: 0 would forbid the change.
    case WM_NCACTIVATE: draw(viewer, bool(wParam)); return 1;
    case WM_SETTEXT: {
        // DefWindowProc stores the new text but may also draw the system's caption, so the frame
        // is drawn after it, over the result.
        const LResult answer = DefWindowProc(viewer.frame, message, wParam, lParam);
        draw(viewer, std::nullopt);
        return answer;
    }
    case WM_NCHITTEST: {
        if (!isSmall) return std::nullopt;
        const int hit =
            hitSmallCaption(viewer, {static_cast<int16_t>(lParam.lo()), static_cast<int16_t>(lParam.hi())});
        return hit == HTCLIENT ? std::nullopt : std::optional<LResult>(hit);
    }
    case WM_NCLBUTTONDOWN:
        return isSmall && press(viewer, static_cast<int>(wParam)) ? std::optional<LResult>(0) : std::nullopt;
    case WM_MOUSEMOVE:
    case WM_LBUTTONUP:
        // While a button holds the capture, its moves arrive as ordinary mouse messages of the
        // frame. At other times they belong to the system.
        if (own<PressedButton>().window != viewer.frame) return std::nullopt;
        follow(message == WM_LBUTTONUP);
        return 0;
    // Forgets the button without a command. No answer is given, so that DefWindowProc can still
    // release the capture.
    case WM_CANCELMODE: own<PressedButton>() = {}; return std::nullopt;
    default: return std::nullopt;
    }
}

} // namespace app
