/*
 * Works out where items lie, scrolls and paints them. All places count from top_, the first item
 * shown, which setTop and changed keep between 0 and lastTop(). There are three layouts: lines of
 * one height, lines with heights of their own, and columns filled from top to bottom, where top_
 * moves by whole columns. layOut runs after a change of size, font or item height; it may resize
 * the window, in which case the WM_SIZE that follows finishes the work.
 */
#include "platform/controls/list_box.h"
#include "platform/dialogs/dialog_items.h"
#include "platform/window_record.h"

#include <algorithm>

namespace platform {

namespace {

constexpr int usualTab = 32;    // dialog units
constexpr int usualColumn = 15; // characters
constexpr int margin = 2;       // left of the texts

} // namespace

// ---- Places ----

int ListBox::itemHeight(int index) const {
    return has(LBS_OWNERDRAWVARIABLE) && holds(index) ? at(index).height : height_;
}

int ListBox::rows() const {
    // Whole rows only, and at least 1, because other methods divide by it.
    return std::max(GetClientRect(window()).height() / std::max(height_, 1), 1);
}

Rect ListBox::itemRect(int index) const {
    const Rect client = GetClientRect(window());
    if (has(LBS_MULTICOLUMN)) {
        // With 4 rows and top_ 4, item 9 is in column 9 / 4 - 4 / 4 = 1 and row 1. Columns left of
        // the view get negative numbers.
        const int column = index / rows() - top_ / rows(), row = index % rows();
        const int left = column * columnWidth_, top = row * height_;
        return {left, top, left + columnWidth_, top + height_};
    }
    int top = 0;
    if (!has(LBS_OWNERDRAWVARIABLE)) {
        top = (index - top_) * height_;
    } else {
        // One of the two loops runs: down from top_ to a later item, or up to an earlier one,
        // whose top is then negative.
        for (int i = top_; i < index; ++i) top += itemHeight(i);
        for (int i = index; i < top_; ++i) top -= itemHeight(i);
    }
    return {0, top, client.right, top + itemHeight(index)};
}

int ListBox::itemAt(Point point) const {
    if (items_.empty()) return -1;
    const Rect client = GetClientRect(window());
    // Moved into the window first, so a point outside finds the nearest item, as drag needs.
    point.x = std::clamp(point.x, 0, std::max(client.right - 1, 0));
    point.y = std::clamp(point.y, 0, std::max(client.bottom - 1, 0));
    if (has(LBS_MULTICOLUMN)) {
        const int column = top_ / rows() + point.x / std::max(columnWidth_, 1);
        // The strip below the last whole row counts as that row; without the limit it would lead
        // into the next column.
        return std::min(column * rows() + std::min(point.y / std::max(height_, 1), rows() - 1), count() - 1);
    }
    if (!has(LBS_OWNERDRAWVARIABLE)) return std::min(top_ + point.y / std::max(height_, 1), count() - 1);
    int index = top_;
    // y is the lower edge of the item at index: with heights 10 and 20, a point at 9 is in the
    // first and one at 10 in the second.
    for (int y = itemHeight(index); y <= point.y && index < count() - 1; y += itemHeight(index)) ++index;
    return index;
}

int ListBox::visibleFrom(int top) const {
    const Rect client = GetClientRect(window());
    if (has(LBS_MULTICOLUMN)) return std::max(client.width() / std::max(columnWidth_, 1), 1) * rows();
    if (!has(LBS_OWNERDRAWVARIABLE)) return rows();
    int shown = 0;
    // Counts only items that fit whole: heights 10, 20 and 30 in a window of 35 give 2. The result
    // is at least 1, so that paging and show() get on with items taller than the window.
    for (int y = 0; top + shown < count() && (y += itemHeight(top + shown)) <= client.height();) ++shown;
    return std::max(shown, 1);
}

// The first item when the list is scrolled to its end.
int ListBox::lastTop() const {
    if (has(LBS_MULTICOLUMN)) {
        // Rounded up for a last column that is not full: 10 items in 4 rows make 3 columns, and if
        // 2 show, the last top is item 4.
        const int columns = (count() + rows() - 1) / rows();
        return std::max(columns - visibleFrom(0) / rows(), 0) * rows();
    }
    // Exact for lines of one height: 10 items with 4 showing give 6. For differing heights it is a
    // start near the end, and the loop goes up while the last item still shows whole.
    int top = std::max(count() - visibleFrom(std::max(count() - 1, 0)), 0);
    while (top > 0 && top - 1 + visibleFrom(top - 1) >= count()) --top;
    return top;
}

void ListBox::layOut() {
    if (!isOwnerDrawn()) height_ = Measuring(font()).metrics().tmHeight;
    // Only while no width is set, so one given by LB_SETCOLUMNWIDTH stays.
    if (!columnWidth_) columnWidth_ = usualColumn * dialogUnits(font()).width;
    if (!showWholeLines()) changed(); // else it comes back by WM_SIZE
}

// Cuts the height that the list was given to whole lines. That is done anew when a scroll bar appears or
// goes.
bool ListBox::showWholeLines() {
    const Size now = GetWindowRect(window()).size();
    // A height other than the one set below was wanted by somebody else and becomes the new
    // measure. The uncut height is kept so that repeated cutting does not shrink the list further.
    if (now.height != cutHeight_) givenHeight_ = now.height;
    if (has(LBS_NOINTEGRALHEIGHT | LBS_OWNERDRAWVARIABLE) || height_ <= 0) return false;
    const int frame = now.height - GetClientRect(window()).height(), room = givenHeight_ - frame;
    // Given 105 with a frame of 2 and lines of 16, there is room for 6 lines: 2 + 96 = 98. A
    // window too low for one line keeps its height. cutHeight_ is set before the resize, so the
    // WM_SIZE from it is known as our own.
    cutHeight_ = room < height_ ? givenHeight_ : frame + room / height_ * height_;
    if (cutHeight_ == now.height) return false;
    SetWindowPos(window(), {}, 0, 0, now.width, cutHeight_, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    return true;
}

// ---- Scrolling ----

void ListBox::setTop(int top) {
    top = std::clamp(top, 0, lastTop());
    if (has(LBS_MULTICOLUMN)) top -= top % rows();
    if (std::exchange(top_, top) != top) changed();
}

void ListBox::show(int index) {
    if (index < top_) {
        setTop(index);
    } else if (index >= top_ + visibleFrom(top_)) {
        // Starts near the column that must come last: for item 9 with 4 rows and 2 columns
        // showing, 9 - 8 + 4 = 5, which setTop takes back to 4. Other lists move on from top_ only
        // as far as needed.
        int top = has(LBS_MULTICOLUMN) ? index - visibleFrom(0) + rows() : top_;
        while (index >= top + visibleFrom(top)) ++top;
        setTop(top);
    }
}

void ListBox::showBars() {
    if (!wantsBar_ || heldBack_) return;
    const int bar = has(LBS_MULTICOLUMN) ? SB_HORZ : SB_VERT;
    const int unit = has(LBS_MULTICOLUMN) ? rows() : 1;
    // The bar counts columns or lines, not items; scrolled multiplies the thumb position by the
    // same unit.
    const int last = lastTop() / unit;
    setScrollBar(window(), bar, {0, last, top_ / unit});
    if (!has(LBS_DISABLENOSCROLL)) ShowScrollBar(window(), bar, last > 0); // may lay the list out anew
}

void ListBox::scrolled(int code, int position) {
    // One line or column of the old page stays in view. The sums below may leave the range, as
    // setTop limits them.
    const int unit = has(LBS_MULTICOLUMN) ? rows() : 1, page = std::max(visibleFrom(top_) - unit, unit);
    switch (code) {
    case SB_LINEUP: setTop(top_ - unit); break;
    case SB_LINEDOWN: setTop(top_ + unit); break;
    case SB_PAGEUP: setTop(top_ - page); break;
    case SB_PAGEDOWN: setTop(top_ + page); break;
    case SB_THUMBTRACK:
    case SB_THUMBPOSITION: setTop(position * unit); break;
    case SB_TOP: setTop(0); break;
    case SB_BOTTOM: setTop(lastTop()); break;
    default: break;
    }
}

// ---- Painting ----

void ListBox::redrawItem(int index) const {
    if (!redraws_ || !holds(index)) return;
    Rect box = itemRect(index);
    if (IntersectRect(box, box, GetClientRect(window()))) redraw(box);
}

void ListBox::changed() {
    // Must precede showBars, which passes top_ on as the bar's position.
    top_ = std::clamp(top_, 0, lastTop()); // no blank lines while there are items before the first one
    showBars();
    if (redraws_) redraw();
}

void ListBox::paint(DeviceContext context, const Rect &damaged) {
    const Brush brush = askColours(context, CTLCOLOR_LISTBOX, combo_);
    FillRect(context, damaged, brush);
    SetBkMode(context, TRANSPARENT);
    const Rect client = GetClientRect(window());
    for (int index = top_; index < count(); ++index) {
        const Rect box = itemRect(index);
        // Lines go downwards, so the first one below the damage ends the loop. In columns a later
        // item may be higher up again, so only a column beyond the right edge ends it.
        if (has(LBS_MULTICOLUMN) ? box.left >= client.right : box.top >= damaged.bottom) break;
        Rect visible;
        if (IntersectRect(visible, box, damaged)) paintItem(context, index, box);
    }
}

void ListBox::paintItem(DeviceContext context, int index, const Rect &box) {
    const Item &item = at(index);
    // The list of a combo box marks its caret without having the focus itself; the frame for texts
    // below is left out there.
    const bool selected = item.selected, focus = index == caret_ && (hasFocus() || combo_);
    if (isOwnerDrawn()) {
        const unsigned state =
            (selected ? ODS_SELECTED : 0) | (focus ? ODS_FOCUS : 0) | (isEnabled() ? 0 : ODS_DISABLED);
        DrawItem draw{ownerType(),
                      static_cast<unsigned>(ownerId()),
                      static_cast<unsigned>(index),
                      ODA_DRAWENTIRE,
                      state,
                      self(),
                      context,
                      box,
                      item.data};
        const int level = SaveDC(context); // the owner may leave anything behind
        SendMessage(owner(), WM_DRAWITEM, ownerId(), &draw);
        RestoreDC(context, level);
        return;
    }
    const ColorRef old = GetTextColor(context);
    if (selected) {
        FillRect(context, box, systemBrush(COLOR_HIGHLIGHT));
        SetTextColor(context, GetSysColor(COLOR_HIGHLIGHTTEXT));
    } else if (!isEnabled()) {
        SetTextColor(context, GetSysColor(COLOR_GRAYTEXT));
    }
    drawTabbed(context, item.text, box);
    // The colour is put back because the next item is drawn in the same context.
    SetTextColor(context, old);
    if (focus && !combo_) DrawFocusRect(context, box);
}

void ListBox::drawTabbed(DeviceContext context, std::string_view text, const Rect &box) const {
    // Horizontal dialog units are quarters of the base width: with a base of 8, the usual tab is
    // 32 * 8 / 4 = 64 pixels.
    const int tab = std::max(usualTab * dialogUnits(font()).width / 4, 1);
    int x = 0; // from where the texts begin
    while (true) {
        const size_t end = has(LBS_USETABSTOPS) ? text.find('\t') : text.npos;
        const std::string_view part = text.substr(0, end);
        ExtTextOut(context, box.left + margin + x, box.top, ETO_CLIPPED, &box, part);
        if (end == text.npos) return;
        x += GetTextExtent(context, part).width;
        const auto stop = std::ranges::upper_bound(tabStops_, x);
        // With no stop left beyond x, the next multiple is taken: a part that ends at 70 continues
        // at 128 for a tab of 64.
        x = stop == tabStops_.end() ? (x / tab + 1) * tab : *stop;
        text.remove_prefix(end + 1);
    }
}

} // namespace platform
