/*
 * Turns mouse and key messages into moves through an open menu. An entry function makes a session
 * on its stack, enters a bar or popup, and lets run hand messages to the handlers until the menu
 * is over, its levels are gone or the owner's window no longer exists. The handlers share levels_,
 * whose last element takes the keys, and change it through select, open and closeFrom. Entering
 * must succeed before press or run, because these read the first or last level without asking
 * whether there is one.
 */
#include "platform/menus/menu_tracking.h"

#include "platform/frames/look.h"
#include "platform/frames/mouse_loop.h"
#include "platform/input.h"
#include "platform/menus/menu_session.h"
#include "platform/text.h"
#include "platform/windows/input_queue.h"

namespace platform {

// ---- The mouse ----

void MenuSession::press(Point point) {
    pointer_ = point;
    pressed_ = byMouse_ = true;
    const Spot spot = at(point);
    if (spot.item == systemBox) {
        // The difference is unsigned, so it stays right when the tick counter wraps: 5 -
        // 0xFFFFFFFB is 10.
        const uint32_t now = GetTickCount();
        if (levels_.front().selected == systemBox && levels_.size() > 1) {
            // The second press of a double click closes the window, or opens an icon.
            if (now - boxPressed_ <= 500) chosen_ = Chosen{IsIconic(owner_) ? SC_RESTORE : SC_CLOSE, true};
            // A press that comes too late for a double click still ends the menu, but with nothing
            // chosen.
            return finish();
        }
        boxPressed_ = now;
        return selectBox(true);
    }
    if (spot.level == none) {
        if (!PtInRect(keepOpen_, point)) finish();
        return;
    }
    // The level is kept as an index, since a reference into the vector would not survive its
    // growth when a popup opens.
    const auto level = static_cast<size_t>(spot.level);
    // A press on the bar item whose popup is open puts the menu away again.
    if (isBar(levels_[level]) && levels_[level].selected == spot.item && levels_.size() > 1) return finish();
    // open is told the level but not the item, so the selection has to be made first.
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
        // Outside the menu a popup loses its selection, while the bar keeps its own so that the
        // keys still have a place to start from.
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
    // The move just made up may itself have ended the menu.
    if (over_) return;
    const Spot spot = at(point);
    if (spot.level == none) {
        if (moved_ && !PtInRect(keepOpen_, point)) finish();
        return;
    }
    // Behind the items of a bar there is nothing to wait for: the next key is meant for the window.
    if (spot.item == none && levels_.size() == 1 && hasBar_) return finish();
    if (spot.item == none || spot.item == systemBox) return;
    const auto level = static_cast<size_t>(spot.level);
    // press sets pressed_ and onMove sets moved_. With neither set, a popup opened under the
    // pointer would otherwise choose an item at once.
    if (!moved_ && !pressed_) return; // this ends the press that opened the menu
    select(level, spot.item);
    if (!popupOf(levels_[level], spot.item)) choose();
}

// ---- Keys ----

void MenuSession::step(int direction) {
    const size_t index = levels_.size() - 1;
    const int count = static_cast<int>(levels_[index].layout.items.size());
    int item = levels_[index].selected;
    // With nothing selected, Up starts behind the end: of 4 items it tries (4 - 1 + 4) % 4 = 3
    // first. Down starts from -1 and gets 0. The count of tries ends the search in a popup of
    // separators, and an empty one never reaches the division.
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
            // The right edge is already outside the box, the left edge is not, hence the - 1. A
            // box from 80 to 160 is left at x = 160 or x = 79, at half its height.
            const int x = direction > 0 ? box.right : box.left - 1;
            if (const int item = level.layout.itemAt({x, (box.top + box.bottom) / 2}); item != none)
                return select(levels_.size() - 1, item);
        }
        // With a bar, levels 0 and 1 are the bar and its popup, and Left there goes along the bar.
        // Only a popup further down is closed by Left; without a bar that starts at the second
        // popup.
        const size_t first = hasBar_ ? 2 : 1;
        if (direction < 0 && levels_.size() > first) return closeFrom(levels_.size() - 1);
        if (!hasBar_) return;
    }
    // To the next item of the bar; the box of the system menu stands before the first one.
    const bool opened = levels_.size() > 1;
    const int count = static_cast<int>(levels_.front().layout.items.size());
    // The box takes the place after the last item, which in a ring is also the one before the
    // first. With 3 items and a box, Left from item 0 gives (0 - 1 + 4) % 4 = 3, the box, and
    // Right from there gives 0.
    const int places = count + !IsRectEmpty(box_);
    if (!places) return;
    int item = levels_.front().selected;
    const int place = item == systemBox ? count : item;
    item = (place + direction + places) % places;
    select(0, item == count ? systemBox : item);
    // If a popup was open, that of the new item follows with its first item selected; otherwise
    // only the selection moves.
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
        // Back in the bar, the pointer must not open popups again just by passing over the items.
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
        // From no selection, step finds the first item going down and the last going up, past
        // separators.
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
        // A selected system box is -2 and would shift the search, so it counts as none. From item
        // 1 of 3 the order is 2, 0, 1: the selected item comes last.
        const int from = std::max(levels_[index].selected, none);
        for (int i = 1; i <= count; ++i) {
            const int candidate = (from + i + count) % count;
            const MenuItem *item = itemOf(levels_[index], candidate);
            const std::string &text = item ? item->content.text() : std::string();
            // An item with an access key answers to that key alone, not to its first letter.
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
        // The window has named an item by its place. onlyOne is still true here, so the item is
        // chosen as well.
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
    // False tells the caller not to start the loop: the letter has led to nothing.
    return levels_.front().selected != none || chosen_;
}

// ---- The loop ----

void MenuSession::run(unsigned buttons, std::optional<Rect> keepOpen) {
    // Without a rectangle this one is empty and contains no point, so a press outside the menu
    // ends it.
    keepOpen_ = keepOpen.value_or(Rect());
    MouseLoop loop(owner_);
    const auto finished = [&] { return over_ || levels_.empty() || !IsWindow(owner_); };
    bool idle = false;
    for (Message message; !finished();) {
        // The owner hears once that the menu is idle, then the loop goes on to next. The test for
        // the end comes again in between, because the owner may do anything in its answer.
        if (!idle && !PeekMessage(message, {}, 0, 0, PM_NOREMOVE | PM_NOYIELD)) {
            idle = true;
            SendMessage(owner_, WM_ENTERIDLE, 2, last().window);
            continue;
        }
        if (!loop.next(message)) break;
        // A timer does not end the idle time; otherwise each tick would bring another
        // WM_ENTERIDLE.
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
            // A key that onKey leaves alone is translated and comes back as a character for
            // onLetter.
            if (!onKey(static_cast<int>(message.wParam))) TranslateMessage(message);
            break;
        case WM_CHAR:
        case WM_SYSCHAR: onLetter(letterOfKey(message.wParam, message.lParam)); break;
        case WM_KEYUP:
        case WM_SYSKEYUP: break;
        default: MouseLoop::pass(message);
        }
    }
}

void openMenuByMouse(Window window, Point press) {
    MenuSession session(window);
    if (!session.enterBar()) return;
    // The first press came before the session, so it is handed over here and the loop sees what
    // follows it.
    session.press(press);
    session.run(TPM_LEFTBUTTON, std::nullopt);
}

void openMenuByKey(Window window, unsigned char letter) {
    if (GetKeyState(VK_LBUTTON) < 0) return; // whoever follows the mouse waits for its release
    MenuSession session(window);
    if (session.enterBar() && session.enterByLetter(letter)) session.run(TPM_LEFTBUTTON, std::nullopt);
}

// False means that the popup never came up. Leaving it without a choice still gives true.
bool TrackPopupMenu(Menu menu, unsigned flags, int x, int y, Window window, std::optional<Rect> keepOpen) {
    if (!IsMenu(menu) || !IsWindow(window)) return false;
    MenuSession session(window);
    if (!session.enterPopup(menu, {x, y}, flags)) return false;
    session.run(flags, keepOpen);
    return true;
}

} // namespace platform
