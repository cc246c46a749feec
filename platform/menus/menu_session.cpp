/*
 * Runs menus while they are open. A MenuSession keeps a stack of levels, with the bar or the first
 * popup in front and each further popup behind the level it was opened from. Sessions form a list
 * through outer_, whose head is shared; the free functions start there, and each session passes
 * painting, repainting and closing on outwards. Messages sent to the owner run its code, so
 * windows, menus and levels are checked again afterwards. A choice is only stored, and the
 * destructor posts it once the popups are gone.
 */
#include "platform/menus/menu_session.h"

#include "platform/frames/frame.h"
#include "platform/frames/look.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/menus/menu_tracking.h"
#include "platform/monitors.h"
#include "platform/painting.h"
#include "platform/system.h"

namespace platform {

namespace {

struct OpenMenus {
    // The session begun last, or null when no menu is open.
    MenuSession *session = nullptr;
};

LResult menuProcedure(Window window, unsigned message, WParam wParam, LParam lParam) {
    switch (message) {
    case WM_PAINT: {
        PaintData paint;
        const DeviceContext context = BeginPaint(window, paint);
        // A popup window keeps nothing itself; the sessions find the level by its window.
        // BeginPaint and EndPaint run even without a session, since otherwise the area would stay
        // invalid and WM_PAINT would come again.
        if (const MenuSession *session = shared<OpenMenus>().session) session->paint(window, context);
        EndPaint(window, paint);
        return 0;
    }
    // Says that the background is done, as paintMenu fills the whole menu itself.
    case WM_ERASEBKGND: return 1;
    // A click in a popup must not take activation away from the owner.
    case WM_MOUSEACTIVATE: return MA_NOACTIVATE;
    default: return DefWindowProc(window, message, wParam, lParam);
    }
}

} // namespace

bool isMenuOpen() {
    return shared<OpenMenus>().session;
}

int selectedInBar(Window window) {
    const MenuSession *session = shared<OpenMenus>().session;
    return session ? session->selectedInBar(window) : MenuSession::none;
}

void repaintOpenMenus() {
    if (const MenuSession *session = shared<OpenMenus>().session) session->repaint();
}

void closeIfOpen(const MenuRecord &menu) {
    if (MenuSession *session = shared<OpenMenus>().session) session->closeIfOpen(menu);
}

void closeMenuOf(Window owner) {
    if (MenuSession *session = shared<OpenMenus>().session) session->closeMenuOf(owner);
}

void registerMenuClass() {
    // Must have run before a popup is shown, since showPopup makes its windows from this class.
    RegisterClass({.name = menuClass, .procedure = menuProcedure, .style = CS_SAVEBITS});
}

MenuSession::MenuSession(Window owner)
    : owner_(owner), pointer_(GetCursorPos()), outer_(std::exchange(shared<OpenMenus>().session, this)) {}

MenuSession::~MenuSession() {
    untilTaskEnds([&] { closeFrom(0); });
    // Two programs may have menus open, and that of the first may end first.
    MenuSession **link = &shared<OpenMenus>().session;
    while (*link != this) link = &(*link)->outer_;
    *link = outer_;
    // The session has left the list by now, so selectedInBar no longer asks it. Flags 0xFFFF with
    // menu 0 tell the owner that the menu has closed, and this comes before the command is posted.
    untilTaskEnds([&] { SendMessage(owner_, WM_MENUSELECT, 0, pack(0xFFFF, 0)); });
    if (!chosen_) return;
    if (chosen_->system)
        PostMessage(owner_, WM_SYSCOMMAND, chosen_->id, pack(pointer_));
    else
        PostMessage(owner_, WM_COMMAND, chosen_->id);
}

bool MenuSession::enterBar() {
    const WindowRecord *record = findWindow(owner_);
    if (!record) return false;
    hasBar_ = true;
    // A minimized window shows no bar, so the level gets an empty menu and the whole icon serves
    // as the system box. The level is pushed even then, because the system menu opens from level
    // 0.
    const Menu menu = record->isIconic() ? Menu() : record->menu();
    SendMessage(owner_, WM_INITMENU, menu ? menu : GetSystemMenu(owner_, false));
    // The owner may have destroyed its window while answering, so the record is looked up again
    // before each further use.
    if (!(record = findWindow(owner_))) return false;
    const FrameParts parts = frameParts(*record, record->rect.size());
    if (!(record = findWindow(owner_))) return false;
    box_ = record->isIconic() ? Rect{0, 0, record->rect.width(), record->rect.height()} : parts.systemBox;
    levels_.push_back({menu, {}, layOutBar(menu, owner_, parts.menuBar.width()), parts.menuBar.topLeft()});
    return true;
}

bool MenuSession::enterPopup(Menu menu, Point corner, unsigned alignment) {
    SendMessage(owner_, WM_INITMENU, menu);
    SendMessage(owner_, WM_INITMENUPOPUP, menu, pack(0, 0));
    // Laid out only after both messages, so that items changed by the owner are measured as they
    // are now. For x = 300 and width 120 the left edge becomes 240 when centered and 180 when
    // aligned right.
    Level level{menu, {}, layOutPopup(menu, owner_), corner};
    const int width = level.layout.size.width;
    if (alignment & TPM_CENTERALIGN) level.corner.x -= width / 2;
    if (alignment & TPM_RIGHTALIGN) level.corner.x -= width;
    levels_.push_back(std::move(level));
    showPopup(last());
    return last().window != Window();
}

// A script may move the window while its menu is open.
Point MenuSession::cornerOf(const Level &level) const {
    // The corner of a bar counts from its window, so it follows when that moves; a popup's corner
    // is already on the screen.
    return isBar(level) ? GetWindowRect(owner_).topLeft() + level.corner : level.corner;
}

const MenuItem *MenuSession::itemOf(const Level &level, int index) const {
    // The pointer leads into the menu's record and is good only until its items change. A stale
    // menu or a negative index gives null.
    const MenuPlace place = findItem(level.menu, index, MF_BYPOSITION);
    return place ? &place.item() : nullptr;
}

Menu MenuSession::popupOf(const Level &level, int index) const {
    if (index == systemBox) return GetSystemMenu(owner_, false);
    const MenuItem *item = itemOf(level, index);
    return item && item->is(MF_POPUP) && !item->is(MF_GRAYED | MF_DISABLED) ? item->popup : Menu();
}

MenuSession::Spot MenuSession::at(Point screen) const {
    // Goes from the innermost popup outwards, as later ones lie on top. A point on an outline or
    // below a short column still belongs to its level, without an item, and hides what is beneath.
    for (size_t i = levels_.size(); i-- > 0;) {
        const Level &level = levels_[i];
        const Point inside = screen - cornerOf(level);
        if (const int item = level.layout.itemAt(inside); item != none) return {static_cast<int>(i), item};
        const Size size = level.layout.size;
        if (PtInRect({0, 0, size.width, size.height}, inside)) return {static_cast<int>(i), none};
    }
    return hasBar_ && PtInRect(box_, screen - GetWindowRect(owner_).topLeft()) ? Spot{0, systemBox} : Spot{};
}

void MenuSession::announce(const Level &level, int item) const {
    const bool system = item == systemBox || (findMenu(level.menu) && findMenu(level.menu)->isSystemMenu);
    // The state of the item is added to these: a checked command chosen with the mouse in an
    // ordinary popup gives 0x8088. If the item has gone meanwhile, nothing is sent.
    unsigned flags = (system ? MF_SYSMENU : 0) | (byMouse_ ? MF_MOUSESELECT : 0) | MF_HILITE;
    MessageValue id;
    if (item == systemBox) {
        flags |= MF_POPUP;
        id = GetSystemMenu(owner_, false);
    } else if (const MenuItem *found = itemOf(level, item)) {
        flags |= found->flags;
        id = found->is(MF_POPUP) ? MessageValue(found->popup) : MessageValue(found->id);
    } else {
        return;
    }
    SendMessage(owner_, WM_MENUSELECT, id, pack(static_cast<int>(flags), level.menu.number()));
}

void MenuSession::repaint(const Level &level, int item) {
    if (item < 0 || static_cast<size_t>(item) >= level.layout.items.size()) return;
    Rect box = level.layout.items[static_cast<size_t>(item)];
    // A popup is painted at once in its own window. A bar has none and lies in the owner's frame,
    // so its box is shifted to window coordinates.
    if (level.window) {
        InvalidateRect(level.window, box, false);
        UpdateWindow(level.window);
    } else {
        OffsetRect(box, level.corner.x, level.corner.y);
        repaintFrame(owner_, box);
    }
}

void MenuSession::select(size_t index, int item) {
    Level &level = levels_[index];
    // Selecting the same item again keeps the popup it opened, at index + 1, and closes only what
    // lies deeper. Another item closes that popup too.
    if (level.selected == item) return closeFrom(index + 2);
    closeFrom(index + 1);
    // The new selection is stored before either box is repainted, because painting reads it from
    // the level.
    const int old = std::exchange(level.selected, item);
    repaint(level, old);
    repaint(level, item);
    if (item >= 0 && level.window) bringIntoView(level, item);
    if (item != none) announce(level, item);
}

// A popup wider than the screen moves until the column shows, with a strip of the next one: there the mouse
// leads on.
void MenuSession::bringIntoView(Level &level, int item) {
    constexpr int strip = 16;
    const Rect &box = level.layout.items[static_cast<size_t>(item)];
    const Rect room = roomAround(owner_);
    const int width = level.layout.size.width;
    const int left = std::max(box.left - strip, 0), right = std::min(box.right + strip, width);
    // The left limit is applied last and wins when the column and its strips don't fit. On a
    // screen from 0 to 640, a popup 900 wide at 0 with a column from 600 to 750 moves to -126, so
    // that 766 falls on the right edge. A popup that fits the screen is never moved.
    const int corner = std::max(std::min(level.corner.x, room.right - right), room.left - left);
    if (width <= room.width() || corner == level.corner.x) return;
    level.corner.x = corner;
    SetWindowPos(level.window, {}, corner, level.corner.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void MenuSession::closeFrom(size_t index) {
    while (levels_.size() > index) {
        Level level = std::move(levels_.back());
        // The level leaves the stack before its window is destroyed or the frame repainted, so
        // neither finds it still selected.
        levels_.pop_back();
        const int old = std::exchange(level.selected, none);
        if (!level.window) repaint(level, old);
        if (level.window) DestroyWindow(level.window);
    }
}

void MenuSession::showPopup(Level &level) {
    const Size size = level.layout.size;
    const Rect room = roomAround(owner_);
    // The left and top limits are applied last, so a popup too big for the screen keeps its upper
    // left corner visible. The moved corner is stored, as hit testing relies on it.
    level.corner.x = std::max(std::min(level.corner.x, room.right - size.width), room.left);
    level.corner.y = std::max(std::min(level.corner.y, room.bottom - size.height), room.top);
    level.window = CreateWindowEx(WS_EX_TOPMOST, menuClass, "", WS_POPUP, level.corner.x, level.corner.y,
                                  size.width, size.height, owner_, 0, {});
    SetWindowPos(level.window, HWND_TOPMOST, 0, 0, 0, 0,
                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE | SWP_SHOWWINDOW);
    UpdateWindow(level.window);
}

// Whoever is told that a popup opens may change the bar, and even take the popup away.
bool MenuSession::isStillThere(Menu popup) {
    if (!IsMenu(popup) || !IsWindow(owner_)) return false;
    Level &bar = levels_.front();
    if (!hasBar_ || bar.selected == systemBox) return true;
    // With a popup already open from the bar, that one is sought there, as the new popup lies
    // deeper. Its item may have moved: if one was inserted before it, the selection follows from 1
    // to 2.
    const Menu menu = GetMenu(owner_), opened = levels_.size() > 1 ? levels_[1].menu : popup;
    MenuLayout layout = layOutBar(menu, owner_, bar.layout.size.width);
    // Counting down from the last item ends at `none` when no item opens the popup; the answer is
    // then false and the caller ends the session.
    int place = std::max(GetMenuItemCount(menu), 0) - 1; // the bar may have gone
    while (place != none && GetSubMenu(menu, place) != opened) --place;
    if (menu != bar.menu || place != bar.selected || layout.items != bar.layout.items) {
        bar.menu = menu;
        bar.layout = std::move(layout);
        bar.selected = place;
        DrawMenuBar(owner_);
    }
    return place != none;
}

bool MenuSession::open(size_t index, bool selectFirst) {
    const int item = levels_[index].selected;
    const Menu popup = popupOf(levels_[index], item);
    if (!popup) return false;
    // Whatever lies behind this level was opened from its selected item, so the popup is already
    // showing.
    if (levels_.size() > index + 1) return true;
    if (item == systemBox) updateSystemMenu(owner_);
    SendMessage(owner_, WM_INITMENUPOPUP, popup, pack(std::max(item, 0), item == systemBox));
    // The owner may have ended the session or changed the levels while it answered.
    if (over_ || levels_.size() != index + 1) return false;
    if (!isStillThere(popup)) {
        finish();
        return false;
    }

    Level next{popup, {}, layOutPopup(popup, owner_), {}};
    const Level &from = levels_[index];
    if (item == systemBox) {
        next.corner = GetWindowRect(owner_).topLeft() + Point{box_.left, box_.bottom};
        // Puts the popup above the icon: with the icon's top at 400 and a popup 120 high, it runs
        // from 280 to 400.
        if (IsIconic(owner_)) next.corner.y -= box_.height() + next.layout.size.height;
    } else {
        const Rect &box = from.layout.items[static_cast<size_t>(item)];
        const Point corner = cornerOf(from);
        // A popup opened from another overlaps it by one pixel, and starting one pixel higher lets
        // its first row, below a border of one, line up with the item.
        next.corner =
            corner + (isBar(from) ? Point{box.left, box.bottom} : Point{box.right - 1, box.top - 1});
        // Where there is no room below the bar or beside the popup, the other side is taken.
        const Rect room = roomAround(owner_);
        if (isBar(from) && next.corner.y + next.layout.size.height > room.bottom)
            next.corner.y = std::max(corner.y + box.top - next.layout.size.height, room.top);
        if (!isBar(from) && next.corner.x + next.layout.size.width > room.right)
            next.corner.x = corner.x + box.left - next.layout.size.width;
    }
    // `from` refers into the stack, which may move as it grows, so it must not be used after this.
    levels_.push_back(std::move(next));
    wasOpen_ = true;
    showPopup(last());
    if (selectFirst) step(1);
    return true;
}

void MenuSession::choose() {
    const Level &level = last();
    if (popupOf(level, level.selected)) {
        open(levels_.size() - 1, true);
        return;
    }
    const MenuItem *item = itemOf(level, level.selected);
    // Grayed items and separators leave the menu open, as does a popup item that can't be opened.
    if (!item || !item->canBeChosen() || item->is(MF_POPUP)) return;
    const MenuRecord *record = findMenu(level.menu);
    // The command is copied, because the menu may no longer exist when the destructor posts it.
    chosen_ = Chosen{item->id, record && record->isSystemMenu};
    finish();
}

void MenuSession::selectBox(bool fromMouse) {
    // Set before select, which passes it on in WM_MENUSELECT.
    byMouse_ = fromMouse;
    if (IsRectEmpty(box_)) return finish();
    select(0, systemBox);
    open(0, !fromMouse);
}

void MenuSession::paint(Window window, DeviceContext context) const {
    for (const Level &level : levels_)
        if (level.window == window)
            return paintMenu({context, owner_, level.menu, level.layout, {}, false, level.selected});
    // The window procedure asks only the newest session, so windows of earlier ones are reached
    // through here.
    if (outer_) outer_->paint(window, context);
}

void MenuSession::repaint() const {
    for (const Level &level : levels_)
        if (level.window) InvalidateRect(level.window, std::nullopt, false);
    if (outer_) outer_->repaint();
}

void MenuSession::closeIfOpen(const MenuRecord &menu) {
    // A bar does not count, having no window here, so changing an attached bar does not close its
    // session.
    const auto shows = [&](const Level &level) { return level.window && findMenu(level.menu) == &menu; };
    if (std::ranges::any_of(levels_, shows)) close();
    if (outer_) outer_->closeIfOpen(menu);
}

void MenuSession::closeMenuOf(Window owner) {
    // Only sessions begun from this window's bar end; a popup shown at a point for the same owner
    // stays.
    if (owner_ == owner && hasBar_ && !levels_.empty()) {
        levels_.front().selected = none; // where its item was there may be another one
        close();
    }
    if (outer_) outer_->closeMenuOf(owner);
}

void MenuSession::close() {
    finish();
    PostMessage(owner_, WM_NULL); // the loop may wait for a message
}

} // namespace platform
