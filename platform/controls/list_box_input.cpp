/*
 * Turns keys, letters and mouse messages into a new caret and selection. Most ways lead through
 * moveTo, which applies the rules of the selection style, and setSelected notes real changes in
 * changed_. Keys clear that flag first and notify right after the move; a mouse press clears it,
 * and release notifies once for the whole drag. A combo box is told of a choice or of leaving the
 * list instead of a mouse selection change.
 */
#include "platform/controls/list_box.h"
#include "platform/frames/frame.h"
#include "platform/input.h"
#include "platform/windows/input_queue.h"

#include <algorithm>

namespace platform {

namespace {

constexpr unsigned scrollPause = 50;

} // namespace

int ListBox::current() const {
    const auto found = std::ranges::find_if(items_, &Item::selected);
    return found == items_.end() ? LB_ERR : static_cast<int>(found - items_.begin());
}

void ListBox::setSelected(int index, bool selected) {
    // An index outside the list is ignored, which select(-1) relies on. Setting the same state
    // again must not set changed_, or a notification would follow without a change.
    if (!holds(index) || at(index).selected == selected) return;
    at(index).selected = selected;
    changed_ = true;
    redrawItem(index);
}

// The item with the focus frame.
void ListBox::setCaret(int index) {
    // Exchanged before redrawing, so that both items are painted for the new caret.
    const int old = std::exchange(caret_, index);
    if (old == index) return;
    redrawItem(old);
    redrawItem(index);
}

// The only one that is selected; -1: none.
void ListBox::select(int index) {
    for (int i = 0; i < count(); ++i)
        if (i != index) setSelected(i, false);
    setSelected(index, true);
    // With no selection the caret still needs a place and goes to the first item.
    setCaret(std::max(index, 0));
    anchor_ = caret_;
    if (index >= 0) show(index);
}

void ListBox::selectRange(int first, int last, bool selected) {
    if (first > last) std::swap(first, last);
    for (int i = std::max(first, 0); i <= std::min(last, count() - 1); ++i) setSelected(i, selected);
}

// The keyboard goes to an item; `extend` selects all from the anchor to it.
void ListBox::moveTo(int index, bool extend) {
    if (!holds(index)) return;
    if (!isMultiple()) {
        select(index);
    } else if (has(LBS_EXTENDEDSEL)) {
        const int anchor = anchor_;
        if (extend) {
            // The anchor stays, so the range can turn round: with anchor 2, going to 5 selects 2
            // to 5, and then going to 1 leaves 1 and 2.
            for (int i = 0; i < count(); ++i)
                setSelected(i, i >= std::min(anchor, index) && i <= std::max(anchor, index));
            setCaret(index);
            show(index);
        } else {
            select(index);
        }
    } else {
        // With LBS_MULTIPLESEL alone, moving does not select; the space bar or a click does.
        setCaret(index);
        show(index);
    }
}

int ListBox::step(int code) const {
    // A page is one item less than what shows, so one stays in view, but at least 1 so that the
    // key still moves.
    const int page = std::max(visibleFrom(top_) - 1, 1), column = has(LBS_MULTICOLUMN) ? rows() : 1;
    switch (code) {
    case VK_UP: return -1;
    case VK_DOWN: return 1;
    case VK_LEFT: return -column;
    case VK_RIGHT: return column;
    case VK_PRIOR: return -page;
    case VK_NEXT: return page;
    case VK_HOME: return -count();
    case VK_END: return count();
    default: return 0;
    }
}

bool ListBox::key(int code) {
    if (has(LBS_WANTKEYBOARDINPUT)) {
        const auto answer =
            static_cast<int16_t>(SendMessage(owner(), WM_VKEYTOITEM, code, pack(window().number(), caret_)));
        // -2 means that the owner has done everything, 0 or more names the item to go to, and -1
        // leaves the key to the code below.
        if (answer == -2) return true;
        if (answer >= 0) {
            moveTo(answer, false);
            return true;
        }
    }
    if (items_.empty()) return false;
    changed_ = false;
    if (const int way = step(code)) {
        // If nothing is selected yet, the first arrow selects the caret's item itself: with the
        // caret on 0, Down selects 0 and not 1.
        const bool nothingYet = !isMultiple() && current() < 0;
        const int next = nothingYet && std::abs(way) == 1 ? caret_ : caret_ + way;
        // The clamp turns the steps of Home and End, a whole count, into the first and last item.
        moveTo(std::clamp(next, 0, count() - 1), GetKeyState(VK_SHIFT) < 0);
    } else if (code == VK_SPACE && isMultiple()) {
        setSelected(caret_, !at(caret_).selected);
        anchor_ = caret_;
    } else {
        return false;
    }
    if (changed_) tell(LBN_SELCHANGE);
    return true;
}

bool ListBox::letter(unsigned char code) {
    if (code < ' ' || items_.empty() || (code == ' ' && isMultiple())) return false;
    int found = LB_ERR;
    if (has(LBS_WANTKEYBOARDINPUT) && !hasTexts()) {
        found =
            static_cast<int16_t>(SendMessage(owner(), WM_CHARTOITEM, code, pack(window().number(), caret_)));
        if (found == -2) return true;
    }
    if (found < 0 && hasTexts()) {
        const char text[] = {static_cast<char>(code), '\0'};
        // The search starts behind the present item, so repeating a letter goes through all items
        // that begin with it.
        found = find(isMultiple() ? caret_ : current(), text, false);
    }
    if (found < 0) return false;
    changed_ = false;
    moveTo(found, false);
    if (changed_) tell(LBN_SELCHANGE);
    return true;
}

void ListBox::press(Point point, bool doubled) {
    const Rect client = GetClientRect(window());
    if (isDropDown() && GetCapture() == window() && !PtInRect(client, point)) {
        // The list of a combo box holds the mouse: its own bar is served here, and a press elsewhere closes
        // it. That press counts where it lands, but the button of the combo box would open the list again.
        const Point screen = ClientToScreen(window(), point);
        if (hitFrame(window(), screen) == HTVSCROLL) {
            SendMessage(window(), WM_NCLBUTTONDOWN, HTVSCROLL, pack(screen));
            // Serving the bar may have cost the list the capture. It is taken again only if the
            // list is still open.
            if (IsWindowVisible(window())) SetCapture(window());
        } else {
            tell(listLeft);
            if (WindowFromPoint(screen) != combo_) pressAgain(window());
        }
        return;
    }
    if (!combo_ && !takeFocus()) return;
    const int index = itemAt(point);
    if (index < 0) return;
    // The first press of the pair has already selected the item. In a combo box the second counts
    // as a press like any other.
    if (doubled && !combo_) return tell(LBN_DBLCLK);

    changed_ = false;
    tracking_ = dragSelects_ = true;
    SetCapture(window());
    const bool shift = GetKeyState(VK_SHIFT) < 0, control = GetKeyState(VK_CONTROL) < 0;
    if (!isMultiple() || (has(LBS_EXTENDEDSEL) && !control)) {
        moveTo(index, shift);
    } else {
        // Toggles one item and leaves the rest. dragSelects_ is off so that moving on does not
        // replace the selection with a range.
        setCaret(index);
        anchor_ = index;
        setSelected(index, !at(index).selected);
        dragSelects_ = false;
    }
}

void ListBox::drag(Point point) {
    const Rect client = GetClientRect(window());
    const bool inside = PtInRect(client, point);
    if (!tracking_) {
        if (!inside) return; // still on the way from the button of the combo box
        tracking_ = dragSelects_ = true;
    }
    // Outside, the timer calls drag again and again, so the list scrolls on while the mouse rests.
    if (inside)
        KillTimer(window(), scrollTimer);
    else
        SetTimer(window(), scrollTimer, scrollPause);
    if (point.y < client.top && top_ > 0) setTop(top_ - 1);
    if (point.y >= client.bottom) setTop(top_ + 1);
    const int index = itemAt(point);
    // itemAt gives the nearest item for a point outside, so the selection follows the scrolling at
    // the edge.
    if (index >= 0 && index != caret_ && dragSelects_) moveTo(index, true);
}

void ListBox::release(Point point) {
    const bool inside = PtInRect(GetClientRect(window()), point);
    if (isTracking() || (combo_ && inside)) drag(point); // the last move may not have come
    if (!std::exchange(tracking_, false)) return;
    KillTimer(window(), scrollTimer);
    // An opened list of a combo box keeps the capture, since it must notice a press elsewhere.
    if (!isDropDown() && GetCapture() == window()) ReleaseCapture();
    if (!combo_ && std::exchange(changed_, false)) tell(LBN_SELCHANGE);
    // Letting go outside an opened list chooses nothing and leaves it open; a list that always
    // shows reports the choice anyway.
    if (combo_ && (inside || !isDropDown())) tell(listChosen);
}

} // namespace platform
