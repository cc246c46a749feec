/*
 * Draws and runs the bar at the bottom of a viewer's frame. Its parts are mere rectangles, which
 * partsOf() computes afresh from the bar's width and state; painting, hit testing and partial
 * repaints go by them and so agree. Only the field for a page number is a window, which lives from
 * beginEntry() to endEntry(). The functions that set a text store it and invalidate its part
 * alone, while barProcedure() hands clicks to press() and release(), which post menu commands or
 * begin, finish and cancel an entry.
 */
#include "app/shell/viewers/status_bar.h"

#include "app/shell/books/pages.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/program.h"
#include "app/shell/viewers/layout.h"
#include "app/shell/viewers/placement.h"
#include "app/shell/viewers/viewer.h"
#include "data/default-handlers.h"
#include "engine/books/navigation.h"
#include "engine/values/dates.h"
#include "platform/controls.h"
#include "platform/drawing.h"
#include "platform/fonts.h"
#include "platform/images.h"
#include "platform/input.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/windows.h"
#include "support/look/bevels.h"

namespace app {

using platform::Point;
using platform::Rect;
using platform::Window;

namespace {

constexpr const char *className = "QvornStatusBar";
constexpr int height = 27, partHeight = 21, buttonWidth = 20, gap = 4;

// These values index Parts::buttons and the signs in drawSign() and are kept in
// StatusBar::pressed, so the order has to match everywhere. There -1 means no button.
enum Button { previous, next, cancel, confirm, buttonCount };

// ---- Where the parts lie. Empty ones are not there. ----

struct Parts {
    Rect page, entryLabel, entryField, text, position;
    std::array<Rect, buttonCount> buttons;
};

int widthOf(std::string_view text) {
    // Measures with the font that paint() selects; with another one the parts would not fit their
    // texts. The screen's context has to be given back.
    const platform::DeviceContext context = platform::GetDC({});
    SelectObject(context, GetStockObject(platform::ANSI_VAR_FONT));
    const int width = GetTextExtent(context, text).width;
    ReleaseDC({}, context);
    return width;
}
std::string entryLabel() {
    constexpr uint16_t goToPage = 5041;
    return textOrNumber(goToPage);
}

// The two ends close in on each other, so the order of the calls decides who gets room first. With
// a width of 300 they start at 4 and 296: the next button takes 276 to 296, the previous one 257
// to 277, and the right end moves to 253.
Parts partsOf(const StatusBar &bar) {
    constexpr int top = 2;
    const int width = GetClientRect(bar.window).width();
    Parts parts;
    int left = gap, right = width - gap;
    const auto fromLeft = [&](int partWidth, int space) {
        // A part from the left is cut off at the right end, not dropped like those from the right.
        const Rect part{left, top, std::min(left + partWidth, right), top + partHeight};
        left = part.right + space;
        return part;
    };
    // In a narrow window the parts at the right give way.
    const auto fromRight = [&](int partWidth, int space) {
        if (right - partWidth < left) return Rect();
        const Rect part{right - partWidth, top, right, top + partHeight};
        right = part.left - space;
        return part;
    };
    const auto has = [&](StatusPart part) { return bar.hasPart[static_cast<size_t>(part)]; };
    // An entry takes the place of the page number, even if that part has been hidden meanwhile.
    if (bar.entryField) {
        parts.entryLabel = fromLeft(widthOf(entryLabel()), gap);
        parts.entryField = fromLeft(widthOf("65535") + 2 * gap, gap);
        // A space of -1 makes two neighbours overlap by one pixel, so that their borders form one
        // line.
        parts.buttons[cancel] = fromLeft(buttonWidth, -1);
        parts.buttons[confirm] = fromLeft(buttonWidth, gap);
    } else if (has(StatusPart::pageNumber)) {
        // The width comes from a fixed sample, not from the present text. So no part moves when a
        // text changes, and setText() can repaint just one.
        parts.page = fromLeft(widthOf("65535 of 65535") + 2 * gap, gap);
    }
    if (has(StatusPart::buttons)) {
        parts.buttons[next] = fromRight(buttonWidth, -1);
        parts.buttons[previous] = fromRight(buttonWidth, gap);
    }
    if (has(StatusPart::indicators)) {
        parts.position = fromRight(widthOf("1234567890,") + 2 * gap, gap);
        // The text gets what the others have left, and is dropped when that is 20 pixels or less.
        if (right - left > buttonWidth) parts.text = {left, top, right, top + partHeight};
    }
    return parts;
}

void repaint(const StatusBar &bar, const Rect &part) {
    // Nothing needs erasing, as paint() fills the background itself.
    if (bar.isShown && !IsRectEmpty(part)) InvalidateRect(bar.window, part, false);
}
void repaintAll(const StatusBar &bar) {
    if (bar.isShown) InvalidateRect(bar.window, std::nullopt, false);
}

// ---- Painting ----

void drawText(platform::DeviceContext context, Rect place, std::string_view text) {
    DrawText(context, text, place,
             platform::DT_SINGLELINE | platform::DT_VCENTER | platform::DT_LEFT | platform::DT_NOPREFIX);
}

void drawBevel(platform::DeviceContext context, const Rect &place, uint16_t style) {
    support::ZORVCTLDRAW3DEFFECT(context, support::bevel::all | style, place,
                                 platform::GetSysColor(platform::COLOR_BTNHIGHLIGHT),
                                 platform::GetSysColor(platform::COLOR_BTNSHADOW));
}

void drawFramed(platform::DeviceContext context, const Rect &place, std::string_view text) {
    if (IsRectEmpty(place)) return;
    drawBevel(context, place, support::bevel::sunken);
    Rect inside = place;
    InflateRect(inside, -gap, -1);
    // Keeps a long text off the bevel and the neighbouring parts. The clipping has to be lifted
    // afterwards, or the next part would be cut to this one.
    IntersectClipRect(context, inside.left, inside.top, inside.right, inside.bottom);
    drawText(context, inside, text);
    SelectClipRgn(context, {});
}

// An arrow to the left or the right, a cross or a tick, around the middle of its button.
void drawSign(platform::DeviceContext context, int button, Point middle) {
    static constexpr Point left[] = {{-3, 0}, {2, -5}, {2, 5}}, right[] = {{3, 0}, {-2, -5}, {-2, 5}},
                           cross[] = {{-4, -4}, {-2, -4}, {0, -2}, {2, -4}, {4, -4}, {1, 0},
                                      {4, 4},   {2, 4},   {0, 2},  {-2, 4}, {-4, 4}, {-1, 0}},
                           tick[] = {{-4, 0}, {-2, 0}, {-1, 2}, {3, -4}, {5, -4}, {0, 5}, {-2, 5}};
    // In the order of Button. The points are offsets from the middle: around (267, 12) the left
    // arrow has its tip at (264, 12) and its back corners at (269, 7) and (269, 17).
    const std::span<const Point> signs[] = {left, right, cross, tick};
    std::vector<Point> points;
    for (const Point point : signs[button]) points.push_back(middle + point);
    Polygon(context, points);
}

void drawButtons(platform::DeviceContext context, const StatusBar &bar, const Parts &parts) {
    SelectObject(context, GetStockObject(platform::BLACK_BRUSH));
    for (int i = 0; i < buttonCount; ++i) {
        const Rect &place = parts.buttons[i];
        if (IsRectEmpty(place)) continue;
        const bool isPressed = bar.pressed == i;
        drawBevel(context, place, isPressed ? support::bevel::sunken : support::bevel::raised);
        // As a number isPressed is 1 or 0, so the sign of a pressed button moves one pixel right
        // and down.
        drawSign(context, i,
                 {(place.left + place.right) / 2 + isPressed, (place.top + place.bottom) / 2 + isPressed});
    }
}

// Goes through the whole bar each time; BeginPaint() limits what reaches the screen to the invalid
// area, which keeps a repaint of one part small.
void paint(const StatusBar &bar) {
    platform::PaintData data;
    const platform::DeviceContext context = BeginPaint(bar.window, data);
    const Rect all = GetClientRect(bar.window);
    support::fill(context, all, platform::GetSysColor(platform::COLOR_BTNFACE));
    support::fill(context, {0, 0, all.right, 1}, platform::GetSysColor(platform::COLOR_BTNHIGHLIGHT));
    SelectObject(context, GetStockObject(platform::ANSI_VAR_FONT));
    SetTextColor(context, platform::GetSysColor(platform::COLOR_BTNTEXT));
    SetBkMode(context, platform::TRANSPARENT);
    if (bar.help) {
        drawText(context, {gap, 0, all.right - 3, all.bottom}, *bar.help);
    } else {
        const Parts parts = partsOf(bar);
        drawFramed(context, parts.page, bar.page);
        drawFramed(context, parts.text, bar.text);
        drawFramed(context, parts.position, bar.position);
        if (bar.entryField) drawText(context, parts.entryLabel, entryLabel());
        drawButtons(context, bar, parts);
    }
    EndPaint(bar.window, data);
}

// ---- Entering a page number ----

void endEntry(Viewer &viewer) {
    // The field is forgotten before anything else happens: SetFocus() below sends it WM_KILLFOCUS,
    // and fieldProcedure() would otherwise end the entry a second time and destroy the window
    // twice.
    const Window field = std::exchange(viewer.statusBar.entryField, {});
    if (!field) return;
    if (platform::GetFocus() == field) SetFocus(viewer.client);
    DestroyWindow(field);
    repaintAll(viewer.statusBar);
}

void goToEntered(Program &program, Viewer &viewer) {
    // The text must be read before endEntry() destroys the field. An empty one just closes it.
    const int number = std::atoi(GetWindowText(viewer.statusBar.entryField).c_str());
    const bool isEmpty = GetWindowText(viewer.statusBar.entryField).empty();
    endEntry(viewer);
    if (isEmpty) return;
    const CurrentViewer current(program.viewers, viewer);
    // Users count pages from 1, positions start at 0: 7 asks for position 6. 0 is refused here,
    // before the subtraction could wrap around.
    if (number < 1 ||
        !goToPageKind(program, viewer, engine::pageKind::position, static_cast<uint32_t>(number - 1)))
        platform::MessageBeep();
    ResetScriptError(program.runtime);
}

// Only digits can be typed. The field goes with the keyboard.
platform::LResult fieldProcedure(Window window, unsigned number, platform::WParam wParam,
                                 platform::LParam lParam) {
    Program &own = program();
    // The field is a child of the bar, and the bar one of the viewer's frame, hence two steps up.
    Viewer *const viewer = own.viewers.of(GetParent(GetParent(window)));
    if (viewer && viewer->statusBar.entryField == window) {
        // Losing the keyboard cancels the entry. A click on the bar's buttons doesn't take it
        // away, as press() only captures the mouse, so the field is still there when release()
        // wants its number.
        if (number == platform::WM_KILLFOCUS) return endEntry(*viewer), 0;
        if (number == platform::WM_CHAR) {
            const auto key = static_cast<char>(wParam.lo());
            // Enter and Escape are not passed on; an edit control of one line would beep at them.
            if (key == '\r') return goToEntered(own, *viewer), 0;
            if (key == platform::VK_ESCAPE) return endEntry(*viewer), 0;
            if (key != '\b' && (key < '0' || key > '9')) return 0;
        }
    }
    return viewer ? CallWindowProc(viewer->statusBar.fieldProcedure, window, number, wParam, lParam)
                  : DefWindowProc(window, number, wParam, lParam);
}

void beginEntry(Program &program, Viewer &viewer) {
    using namespace platform;
    StatusBar &bar = viewer.statusBar;
    if (bar.entryField) return;
    constexpr int fieldId = 4, mostDigits = 5;
    // partsOf() makes room for the field only once entryField is set. So the window is made
    // without a size and hidden, and gets its place below.
    bar.entryField =
        CreateWindow("EDIT", "", WS_CHILD, 0, 0, 0, 0, bar.window, fieldId, program.start.instance);
    if (!bar.entryField) return;
    // The procedure it had is kept, for fieldProcedure() leaves all ordinary editing to it.
    bar.fieldProcedure = SetWindowLong(bar.entryField, GWL_WNDPROC, fieldProcedure).procedure();
    SendMessage(bar.entryField, WM_SETFONT, GetStockObject(ANSI_VAR_FONT));
    SendMessage(bar.entryField, EM_LIMITTEXT, mostDigits);
    const Rect place = partsOf(bar).entryField;
    SetWindowPos(bar.entryField, {}, place.left, place.top + 3, place.width(), place.height() - 6,
                 SWP_NOZORDER | SWP_SHOWWINDOW);
    SetFocus(bar.entryField);
    repaintAll(bar);
}

// ---- The mouse ----

int buttonAt(const StatusBar &bar, Point point) {
    // Where two buttons overlap, the first in the order of Button gets the point: previous before
    // next, cancel before confirm.
    const Parts parts = partsOf(bar);
    const auto found =
        std::ranges::find_if(parts.buttons, [&](const Rect &place) { return PtInRect(place, point); });
    return found == parts.buttons.end() ? -1 : static_cast<int>(found - parts.buttons.begin());
}

void setPressed(StatusBar &bar, int button) {
    const int before = std::exchange(bar.pressed, button);
    const Parts parts = partsOf(bar);
    // Both the button let go and the one now pressed look different; -1 has nothing to repaint.
    for (const int changed : {before, button})
        if (changed >= 0) repaint(bar, parts.buttons[changed]);
}

void press(Program &program, Viewer &viewer, Point point) {
    StatusBar &bar = viewer.statusBar;
    if (const int button = buttonAt(bar, point); button >= 0) {
        setPressed(bar, button);
        // With the mouse captured the release arrives here even outside the bar, so a button can't
        // stay pressed.
        SetCapture(bar.window);
    } else if (!viewer.showsBackground && PtInRect(partsOf(bar).page, point)) {
        beginEntry(program, viewer);
    }
}

// Scripts may answer the commands of the menu for which the first two stand.
void release(Program &program, Viewer &viewer, Point point) {
    const int pressed = viewer.statusBar.pressed;
    if (pressed < 0) return;
    // Comes before the action, while the layout still has the pressed button: endEntry() takes
    // cancel and confirm away.
    setPressed(viewer.statusBar, -1);
    platform::ReleaseCapture();
    // Letting go elsewhere does nothing. The same holds if the entry ended while its button was
    // down, since buttonAt() then no longer finds it.
    if (buttonAt(viewer.statusBar, point) != pressed) return;
    switch (pressed) {
    case previous: PostMessage(viewer.frame, platform::WM_COMMAND, message::Previous); break;
    case next: PostMessage(viewer.frame, platform::WM_COMMAND, message::Next); break;
    case confirm: goToEntered(program, viewer); break;
    default: endEntry(viewer);
    }
}

platform::LResult barProcedure(Window window, unsigned number, platform::WParam wParam,
                               platform::LParam lParam) {
    Program &own = program();
    Viewer *const viewer = own.viewers.of(GetParent(window));
    // While CreateWindow() runs, statusBar.window isn't set yet, so the first messages of the bar
    // take this way.
    if (!viewer || viewer->statusBar.window != window) return DefWindowProc(window, number, wParam, lParam);
    switch (number) {
    case platform::WM_PAINT: paint(viewer->statusBar); return 0;
    // Claims the background is erased, which avoids flicker before paint() fills it.
    case platform::WM_ERASEBKGND: return 1;
    case platform::WM_LBUTTONDOWN:
    // The class asks for double clicks, so the second of two quick presses comes as one. Treated
    // as a press, it turns another page.
    case platform::WM_LBUTTONDBLCLK: press(own, *viewer, lParam.point()); return 0;
    case platform::WM_LBUTTONUP: release(own, *viewer, lParam.point()); return 0;
    default: return DefWindowProc(window, number, wParam, lParam);
    }
}

void setText(StatusBar &bar, std::string StatusBar::*member, std::string text, Rect Parts::*part) {
    // The text is stored in any case, so it is right when the bar is shown or the help goes away.
    // An unchanged one costs no repaint.
    if (std::exchange(bar.*member, text) != text && bar.isShown && !bar.help)
        repaint(bar, partsOf(bar).*part);
}

} // namespace

void registerStatusBar(platform::Module module) {
    platform::RegisterClass({.name = className,
                             .procedure = barProcedure,
                             .style = platform::CS_HREDRAW | platform::CS_VREDRAW | platform::CS_DBLCLKS,
                             .module = module,
                             .cursor = platform::LoadCursor({}, platform::IDC_ARROW)});
}

void showStatusBar(Viewer &viewer, bool on) {
    StatusBar &bar = viewer.statusBar;
    // Only the wish is noted while the screen is locked; hasStatusBar() already answers by it.
    if (viewer.screen.isLocked) return void(viewer.placement.postponed.statusBar = on);
    if (bar.isShown == on || !viewer.isOpen()) return;
    constexpr int barId = 60;
    using namespace platform;
    if (!bar.window)
        bar.window = CreateWindow(className, "", WS_CHILD | WS_CLIPSIBLINGS | WS_CLIPCHILDREN | WS_BORDER, 0,
                                  0, 0, 0, viewer.frame, barId, program().start.instance);
    if (!bar.window) return;
    // Must be read before isShown changes, as it is the room that the page is to keep.
    const Size room = viewer.layout.room;
    bar.isShown = on;
    if (!on) endEntry(viewer);
    ShowWindow(bar.window, on ? SW_SHOWNA : SW_HIDE);
    // The number isn't kept up while the bar is hidden, so it is caught up on here, after isShown
    // is set.
    updatePageNumber(viewer);
    keepRoom(viewer, room);
    layOut(viewer);
}

bool hasStatusBar(const Viewer &viewer) {
    // A postponed wish goes before the present state. Thus two toggles under a lock cancel each
    // other out.
    return viewer.placement.postponed.statusBar.value_or(viewer.statusBar.isShown);
}

void showStatusPart(Viewer &viewer, StatusPart part, bool on) {
    viewer.statusBar.hasPart[static_cast<size_t>(part)] = on;
    repaintAll(viewer.statusBar);
}

void updatePageNumber(Viewer &viewer) {
    if (!viewer.statusBar.isShown || !viewer.page) return;
    constexpr uint16_t background = 5035, of = 5039;
    engine::CallRecord own;
    const auto numbers = [&] {
        const auto count = CDBGETVALUE(own, viewer.book, engine::property::pageCount);
        return std::to_string(CDBQUERYVALUE(own, viewer.page).position + 1) + textOrNumber(of) +
               std::to_string(count);
    };
    // The background has no number, so the book is asked only for a page: position 1 of two pages
    // reads as 2 of 2.
    setText(viewer.statusBar, &StatusBar::page, viewer.showsBackground ? textOrNumber(background) : numbers(),
            &Parts::page);
}

void showStatusText(Viewer &viewer, std::string_view text) {
    constexpr size_t longest = 127;
    // Cut to 127 bytes. Unlike the page and the mouse position, it is taken even while the bar is
    // hidden.
    setText(viewer.statusBar, &StatusBar::text, std::string(text.substr(0, longest)), &Parts::text);
}

void showMousePosition(Viewer &viewer, Point page) {
    if (!viewer.statusBar.isShown) return;
    // Where a comma separates lists, the point (11, 20) is told as 11;20, otherwise as 11,20.
    const bool isCommaTaken = VALUELOADINTLPKT(program().runtime.call).list == ",";
    setText(viewer.statusBar, &StatusBar::position,
            std::to_string(page.x) + (isCommaTaken ? ";" : ",") + std::to_string(page.y), &Parts::position);
}

void showMenuHelp(Viewer &viewer, std::optional<std::string> help) {
    StatusBar &bar = viewer.statusBar;
    if (bar.help == help) return;
    bar.help = std::move(help);
    if (!bar.isShown) return;
    repaintAll(bar);
    // Paints at once; WM_PAINT would otherwise wait until no other messages are left.
    UpdateWindow(bar.window);
}

int statusBarHeight(const Viewer &viewer) {
    return viewer.statusBar.isShown ? height - 1 : 0;
}

Rect placeStatusBar(const Viewer &viewer, Rect room) {
    if (!viewer.statusBar.isShown) return room;
    room.bottom = std::max(room.top, room.bottom - statusBarHeight(viewer));
    // Its outline shows only above.
    MoveWindow(viewer.statusBar.window, room.left - 1, room.bottom, room.width() + 2, height, true);
    return room;
}

// ---- Its command ----

namespace {

bool toggleStatusBar(Program &program) {
    Viewer &viewer = program.viewers.current();
    showStatusBar(viewer, !hasStatusBar(viewer));
    return true;
}

constexpr Command commands[] = {{data::DefaultRoutine::ToggleStatusBar, doing<toggleStatusBar>}};

} // namespace

extern constinit const Feature statusBarFeature{{}, commands};

} // namespace app
