#include "platform/menus/menu_tracking.h"

#include "platform/frames/frame.h"
#include "platform/frames/look.h"
#include "platform/frames/mouse_loop.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/painting.h"
#include "platform/text.h"

#include <optional>
#include <vector>

namespace platform {

namespace {

constexpr int none = -1;
constexpr int systemBox = -2; // stands before the first item of a bar

class MenuSession {
public:
    explicit MenuSession(Window owner);
    ~MenuSession();
    MenuSession(const MenuSession &) = delete;
    MenuSession &operator=(const MenuSession &) = delete;

    void enterBar();
    bool enterPopup(Menu menu, Point corner, unsigned alignment);
    bool enterByLetter(unsigned char letter);
    void press(Point point);
    void openSystemMenu() { selectBox(true); }
    void run(unsigned buttons, std::optional<Rect> keepOpen);

    void paint(Window window, DeviceContext context) const;
    int selectedInBar(Window window) const {
        if (hasBar_ && owner_ == window && !levels_.empty()) return levels_.front().selected;
        return outer_ ? outer_->selectedInBar(window) : none;
    }

private:
    // An open popup, or the bar, which is always the first one and has no window.
    struct Level {
        Menu menu;
        Window window;
        MenuLayout layout;
        Point corner; // on the screen
        int selected = none;
    };
    struct Spot {
        int level = none, item = none;
    };

    Level &last() { return levels_.back(); }
    bool isBar(const Level &level) const { return hasBar_ && &level == &levels_.front(); }
    const MenuItem *itemOf(const Level &level, int index) const;
    Menu popupOf(const Level &level, int index) const;

    Spot at(Point screen) const;
    void select(size_t level, int item);
    void repaint(const Level &level, int item);
    bool open(size_t level, bool selectFirst);
    void closeFrom(size_t level);
    void showPopup(Level &level);
    void choose();
    void finish() { over_ = true; }
    void selectBox(bool fromMouse);

    void onMove(Point point);
    void onRelease(Point point);
    bool onKey(int key); // false: it may be a letter
    void onLetter(unsigned char letter);
    void step(int direction);
    void sideways(int direction);
    void announce(const Level &level, int item) const;

    Window owner_;
    bool hasBar_ = false;
    Rect box_; // of the system menu, on the screen
    Rect keepOpen_;
    std::vector<Level> levels_;
    Point pointer_;
    bool moved_ = false, pressed_ = false; // since the menu was opened
    bool wasOpen_ = false, over_ = false, byMouse_ = false;
    uint32_t boxPressed_ = 0; // when, for the double click that closes the window
    struct Chosen {
        unsigned id;
        bool system;
    };
    std::optional<Chosen> chosen_;
    MenuSession *outer_;
};

struct OpenMenus {
    MenuSession *session = nullptr;
};

LResult menuProcedure(Window window, unsigned message, WParam wParam, LParam lParam) {
    switch (message) {
    case WM_PAINT: {
        PaintData paint;
        const DeviceContext context = BeginPaint(window, paint);
        if (const MenuSession *session = shared<OpenMenus>().session) session->paint(window, context);
        EndPaint(window, paint);
        return 0;
    }
    case WM_ERASEBKGND: return 1;
    case WM_MOUSEACTIVATE: return MA_NOACTIVATE;
    default: return DefWindowProc(window, message, wParam, lParam);
    }
}

MenuSession::MenuSession(Window owner)
    : owner_(owner), pointer_(GetCursorPos()), outer_(std::exchange(shared<OpenMenus>().session, this)) {}

MenuSession::~MenuSession() {
    closeFrom(0);
    shared<OpenMenus>().session = outer_;
    SendMessage(owner_, WM_MENUSELECT, 0, pack(0xFFFF, 0));
    if (!chosen_) return;
    if (chosen_->system)
        PostMessage(owner_, WM_SYSCOMMAND, chosen_->id, pack(pointer_));
    else
        PostMessage(owner_, WM_COMMAND, chosen_->id);
}

void MenuSession::enterBar() {
    const WindowRecord *record = findWindow(owner_);
    if (!record) return;
    hasBar_ = true;
    const Menu menu = record->isIconic() ? Menu() : record->menu();
    SendMessage(owner_, WM_INITMENU, menu ? menu : GetSystemMenu(owner_, false));
    if (!(record = findWindow(owner_))) return;
    const FrameParts parts = frameParts(*record, record->rect.size());
    if (!(record = findWindow(owner_))) return;
    const Point corner = record->rect.topLeft();
    if (record->isIconic())
        box_ = record->rect;
    else if (!IsRectEmpty(parts.systemBox))
        box_ = {parts.systemBox.left + corner.x, parts.systemBox.top + corner.y,
                parts.systemBox.right + corner.x, parts.systemBox.bottom + corner.y};
    levels_.push_back(
        {menu, {}, layOutBar(menu, owner_, parts.menuBar.width()), corner + parts.menuBar.topLeft()});
}

bool MenuSession::enterPopup(Menu menu, Point corner, unsigned alignment) {
    SendMessage(owner_, WM_INITMENU, menu);
    SendMessage(owner_, WM_INITMENUPOPUP, menu, pack(0, 0));
    Level level{menu, {}, layOutPopup(menu, owner_), corner};
    const int width = level.layout.size.width;
    if (alignment & TPM_CENTERALIGN) level.corner.x -= width / 2;
    if (alignment & TPM_RIGHTALIGN) level.corner.x -= width;
    levels_.push_back(std::move(level));
    showPopup(last());
    return last().window != Window();
}

const MenuItem *MenuSession::itemOf(const Level &level, int index) const {
    const MenuPlace place = findItem(level.menu, index, MF_BYPOSITION);
    return place ? &place.item() : nullptr;
}

Menu MenuSession::popupOf(const Level &level, int index) const {
    if (index == systemBox) return GetSystemMenu(owner_, false);
    const MenuItem *item = itemOf(level, index);
    return item && item->is(MF_POPUP) && !item->is(MF_GRAYED | MF_DISABLED) ? item->popup : Menu();
}

MenuSession::Spot MenuSession::at(Point screen) const {
    for (size_t i = levels_.size(); i-- > 0;) {
        const Level &level = levels_[i];
        const Point inside = screen - level.corner;
        if (const int item = level.layout.itemAt(inside); item != none) return {static_cast<int>(i), item};
        const Size size = level.layout.size;
        if (PtInRect({0, 0, size.width, size.height}, inside)) return {static_cast<int>(i), none};
    }
    return hasBar_ && PtInRect(box_, screen) ? Spot{0, systemBox} : Spot{};
}

void MenuSession::announce(const Level &level, int item) const {
    const bool system = item == systemBox || (findMenu(level.menu) && findMenu(level.menu)->isSystemMenu);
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
    if (level.window) {
        InvalidateRect(level.window, box, false);
        UpdateWindow(level.window);
    } else {
        const Point inWindow = level.corner - GetWindowRect(owner_).topLeft();
        OffsetRect(box, inWindow.x, inWindow.y);
        repaintFrame(owner_, box);
    }
}

void MenuSession::select(size_t index, int item) {
    Level &level = levels_[index];
    if (level.selected == item) return closeFrom(index + 2);
    closeFrom(index + 1);
    const int old = std::exchange(level.selected, item);
    repaint(level, old);
    repaint(level, item);
    if (item != none) announce(level, item);
}

void MenuSession::closeFrom(size_t index) {
    while (levels_.size() > index) {
        Level level = std::move(levels_.back());
        levels_.pop_back();
        const int old = std::exchange(level.selected, none);
        if (!level.window) repaint(level, old);
        if (level.window) DestroyWindow(level.window);
    }
}

void MenuSession::showPopup(Level &level) {
    const Size size = level.layout.size;
    const int width = GetSystemMetrics(SM_CXSCREEN), height = GetSystemMetrics(SM_CYSCREEN);
    level.corner.x = std::max(std::min(level.corner.x, width - size.width), 0);
    level.corner.y = std::max(std::min(level.corner.y, height - size.height), 0);
    level.window = CreateWindowEx(WS_EX_TOPMOST, "#32768", "", WS_POPUP, level.corner.x, level.corner.y,
                                  size.width, size.height, owner_, 0, {});
    SetWindowPos(level.window, HWND_TOPMOST, 0, 0, 0, 0,
                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE | SWP_SHOWWINDOW);
    UpdateWindow(level.window);
}

bool MenuSession::open(size_t index, bool selectFirst) {
    const int item = levels_[index].selected;
    const Menu popup = popupOf(levels_[index], item);
    if (!popup) return false;
    if (levels_.size() > index + 1) return true;
    if (item == systemBox) updateSystemMenu(owner_);
    SendMessage(owner_, WM_INITMENUPOPUP, popup, pack(std::max(item, 0), item == systemBox));
    if (over_ || levels_.size() != index + 1) return false;

    Level next{popup, {}, layOutPopup(popup, owner_), {}};
    const Level &from = levels_[index];
    if (item == systemBox) {
        next.corner = {box_.left, box_.bottom};
        if (IsIconic(owner_)) next.corner.y = box_.top - next.layout.size.height;
    } else {
        const Rect &box = from.layout.items[static_cast<size_t>(item)];
        next.corner =
            from.corner + (isBar(from) ? Point{box.left, box.bottom} : Point{box.right - 1, box.top - 1});
        // Where there is no room below the bar or beside the popup, the other side is taken.
        if (isBar(from) && next.corner.y + next.layout.size.height > GetSystemMetrics(SM_CYSCREEN))
            next.corner.y = std::max(from.corner.y + box.top - next.layout.size.height, 0);
        if (!isBar(from) && next.corner.x + next.layout.size.width > GetSystemMetrics(SM_CXSCREEN))
            next.corner.x = from.corner.x + box.left - next.layout.size.width;
    }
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
    if (!item || !item->canBeChosen() || item->is(MF_POPUP)) return;
    const MenuRecord *record = findMenu(level.menu);
    chosen_ = Chosen{item->id, record && record->isSystemMenu};
    finish();
}

void MenuSession::selectBox(bool fromMouse) {
    byMouse_ = fromMouse;
    if (IsRectEmpty(box_)) return finish();
    select(0, systemBox);
    open(0, !fromMouse);
}

// --- the mouse

void MenuSession::press(Point point) {
    pointer_ = point;
    pressed_ = byMouse_ = true;
    const Spot spot = at(point);
    if (spot.item == systemBox) {
        const uint32_t now = GetTickCount();
        if (levels_.front().selected == systemBox && levels_.size() > 1) {
            // The second press of a double click closes the window, or opens an icon.
            if (now - boxPressed_ <= 500) chosen_ = Chosen{IsIconic(owner_) ? SC_RESTORE : SC_CLOSE, true};
            return finish();
        }
        boxPressed_ = now;
        return selectBox(true);
    }
    if (spot.level == none) {
        if (!PtInRect(keepOpen_, point)) finish();
        return;
    }
    const auto level = static_cast<size_t>(spot.level);
    if (isBar(levels_[level]) && levels_[level].selected == spot.item && levels_.size() > 1) return finish();
    select(level, spot.item);
    open(level, false);
}

void MenuSession::onMove(Point point) {
    if (point == pointer_) return; // a window appeared or went under the pointer
    pointer_ = point;
    moved_ = true;
    byMouse_ = true;
    const Spot spot = at(point);
    if (spot.level == none) {
        if (!isBar(last())) select(levels_.size() - 1, none);
        return;
    }
    const auto level = static_cast<size_t>(spot.level);
    // In a bar the pointer changes the popup, but opens none by itself.
    if (isBar(levels_[level]) && (!wasOpen_ || spot.item == none)) return;
    select(level, spot.item);
    open(level, false);
}

void MenuSession::onRelease(Point point) {
    onMove(point); // the last one may not have come
    if (over_) return;
    const Spot spot = at(point);
    if (spot.level == none) {
        if (moved_ && !PtInRect(keepOpen_, point)) finish();
        return;
    }
    if (spot.item == none || spot.item == systemBox) return;
    const auto level = static_cast<size_t>(spot.level);
    if (!moved_ && !pressed_) return; // this ends the press that opened the menu
    select(level, spot.item);
    if (!popupOf(levels_[level], spot.item)) choose();
}

// --- keys

void MenuSession::step(int direction) {
    const size_t index = levels_.size() - 1;
    const int count = static_cast<int>(levels_[index].layout.items.size());
    int item = levels_[index].selected;
    if (item < 0 && direction < 0) item = count;
    for (int tries = 0; tries < count; ++tries) {
        item = (item + direction + count) % count;
        const MenuItem *found = itemOf(levels_[index], item);
        if (found && !found->is(MF_SEPARATOR)) return select(index, item);
    }
}

void MenuSession::sideways(int direction) {
    if (levels_.size() > 1 || !hasBar_) {
        Level &level = last();
        if (direction > 0 && popupOf(level, level.selected)) {
            open(levels_.size() - 1, true);
            return;
        }
        // To the next column of the same popup.
        if (level.selected >= 0) {
            const Rect &box = level.layout.items[static_cast<size_t>(level.selected)];
            const int x = direction > 0 ? box.right : box.left - 1;
            if (const int item = level.layout.itemAt({x, (box.top + box.bottom) / 2}); item != none)
                return select(levels_.size() - 1, item);
        }
        const size_t first = hasBar_ ? 2 : 1;
        if (direction < 0 && levels_.size() > first) return closeFrom(levels_.size() - 1);
        if (!hasBar_) return;
    }
    // To the next item of the bar; the box of the system menu stands before the first one.
    const bool opened = levels_.size() > 1;
    const int count = static_cast<int>(levels_.front().layout.items.size());
    const int places = count + !IsRectEmpty(box_);
    if (!places) return;
    int item = levels_.front().selected;
    const int place = item == systemBox ? count : item;
    item = (place + direction + places) % places;
    select(0, item == count ? systemBox : item);
    if (opened) open(0, true);
}

bool MenuSession::onKey(int key) {
    byMouse_ = false;
    const bool inBar = hasBar_ && levels_.size() == 1;
    switch (key) {
    case VK_ESCAPE:
        if (levels_.size() == 1) {
            finish();
            break;
        }
        closeFrom(levels_.size() - 1);
        wasOpen_ = levels_.size() > 1;
        break;
    case VK_MENU:
    case VK_F10: finish(); break;
    case VK_LEFT: sideways(-1); break;
    case VK_RIGHT: sideways(1); break;
    case VK_UP:
    case VK_DOWN:
        if (inBar)
            open(0, true);
        else
            step(key == VK_UP ? -1 : 1);
        break;
    case VK_HOME:
    case VK_END:
        if (inBar) break;
        select(levels_.size() - 1, none);
        step(key == VK_HOME ? 1 : -1);
        break;
    case VK_RETURN: choose(); break;
    case VK_TAB: break;
    default: return false;
    }
    return true;
}

void MenuSession::onLetter(unsigned char letter) {
    const size_t index = levels_.size() - 1;
    letter = AnsiLower(letter);
    const int count = static_cast<int>(levels_[index].layout.items.size());
    int found = none;
    // By access key; else by first letter, from the selected item on.
    for (int i = 0; i < count && found == none; ++i)
        if (const MenuItem *item = itemOf(levels_[index], i);
            item && accessKey(item->content.text()) == letter)
            found = i;
    bool onlyOne = true;
    if (found == none) {
        const int from = std::max(levels_[index].selected, none);
        for (int i = 1; i <= count; ++i) {
            const int candidate = (from + i + count) % count;
            const MenuItem *item = itemOf(levels_[index], candidate);
            const std::string &text = item ? item->content.text() : std::string();
            if (text.empty() || accessKey(text) || AnsiLower(static_cast<unsigned char>(text[0])) != letter)
                continue;
            if (found == none)
                found = candidate;
            else
                onlyOne = false;
        }
    }
    if (found == none) {
        const LResult answer = SendMessage(
            owner_, WM_MENUCHAR, letter,
            pack(index || !hasBar_ ? static_cast<int>(MF_POPUP) : 0, levels_[index].menu.number()));
        const LParam packed = answer;
        if (over_ || packed.hi() > 2) return;
        if (packed.hi() == 0) return MessageBeep();
        if (packed.hi() == 1) return finish();
        found = packed.lo();
        if (found >= count) return;
    }
    select(index, found);
    if (onlyOne) choose();
}

bool MenuSession::enterByLetter(unsigned char letter) {
    if (!letter) {
        if (levels_.front().layout.items.empty())
            selectBox(false);
        else
            select(0, 0);
        return true;
    }
    if (letter == ' ') {
        selectBox(false);
        return true;
    }
    onLetter(letter);
    return levels_.front().selected != none || chosen_;
}

// --- the loop

void MenuSession::run(unsigned buttons, std::optional<Rect> keepOpen) {
    keepOpen_ = keepOpen.value_or(Rect());
    MouseLoop loop(owner_);
    const auto finished = [&] { return over_ || levels_.empty() || !IsWindow(owner_); };
    bool idle = false;
    for (Message message; !finished();) {
        if (!idle && !PeekMessage(message, {}, 0, 0, PM_NOREMOVE | PM_NOYIELD)) {
            idle = true;
            SendMessage(owner_, WM_ENTERIDLE, 2, last().window);
            continue;
        }
        if (!loop.next(message)) break;
        idle = idle && message.number == WM_TIMER;
        switch (message.number) {
        case WM_MOUSEMOVE: onMove(message.point); break;
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK: press(message.point); break;
        case WM_LBUTTONUP: onRelease(message.point); break;
        case WM_RBUTTONDOWN:
        case WM_RBUTTONDBLCLK:
            if (buttons & TPM_RIGHTBUTTON) press(message.point);
            break;
        case WM_RBUTTONUP:
            if (buttons & TPM_RIGHTBUTTON) onRelease(message.point);
            break;
        case WM_KEYDOWN:
        case WM_SYSKEYDOWN:
            if (!onKey(static_cast<int>(message.wParam))) TranslateMessage(message);
            break;
        case WM_CHAR:
        case WM_SYSCHAR: onLetter(static_cast<unsigned char>(message.wParam)); break;
        case WM_KEYUP:
        case WM_SYSKEYUP: break;
        default: MouseLoop::pass(message);
        }
    }
}

void MenuSession::paint(Window window, DeviceContext context) const {
    for (const Level &level : levels_)
        if (level.window == window)
            return paintMenu({context, owner_, level.menu, level.layout, {}, false, level.selected});
    if (outer_) outer_->paint(window, context);
}

} // namespace

int selectedInBar(Window window) {
    const MenuSession *session = shared<OpenMenus>().session;
    return session ? session->selectedInBar(window) : none;
}

void registerMenuClass() {
    RegisterClass({.name = "#32768", .procedure = menuProcedure, .style = CS_SAVEBITS});
}

void openMenuByMouse(Window window, Point press) {
    MenuSession session(window);
    session.enterBar();
    session.press(press);
    session.run(TPM_LEFTBUTTON, std::nullopt);
}

void openMenuByKey(Window window, unsigned char letter) {
    MenuSession session(window);
    session.enterBar();
    if (session.enterByLetter(letter)) session.run(TPM_LEFTBUTTON, std::nullopt);
}

bool TrackPopupMenu(Menu menu, unsigned flags, int x, int y, Window window, std::optional<Rect> keepOpen) {
    if (!IsMenu(menu) || !IsWindow(window)) return false;
    MenuSession session(window);
    if (!session.enterPopup(menu, {x, y}, flags)) return false;
    session.run(flags, keepOpen);
    return true;
}

} // namespace platform
