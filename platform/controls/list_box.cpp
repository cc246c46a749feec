/*
 * Holds the items of a list and answers its window messages. handle sends each message on to the
 * item methods here, to the selection methods or to the layout, and changes of the items end in
 * changed(), which corrects the scroll position and repaints. For owner-drawn lists the owner is
 * asked for heights and, if sorted without texts, for the order. Such a question is a sent message
 * during which the owner may change the list, so indices are checked again after it.
 */
#include "platform/controls/list_box.h"

#include "platform/images.h"
#include "platform/input.h"
#include "platform/text.h"

#include <algorithm>
#include <cstring>

namespace platform {

namespace {

constexpr int mostItems = 32767; // messages count in 16 bits

} // namespace

void ListBox::create(const CreateData &data) {
    // Comes first: owner(), self() and ownerType() depend on it, and askHeight below uses them.
    combo_ = Window(data.parameter.lo());
    redraws_ = !has(LBS_NOREDRAW);
    wantsBar_ = has(WS_VSCROLL | WS_HSCROLL);
    if (has(LBS_OWNERDRAWFIXED)) height_ = askHeight(-1, {});
    layOut();
}

// A combo box hears of everything, whatever the style; other lists speak only with LBS_NOTIFY.
void ListBox::tell(int notification) const {
    if (combo_)
        SendMessage(combo_, WM_COMMAND, id(), pack(window().number(), notification));
    else if (has(LBS_NOTIFY))
        notify(notification);
}

int ListBox::askHeight(int index, MessageValue data) {
    const int usual = Measuring(font()).metrics().tmHeight;
    MeasureItem measure{ownerType(),
                        static_cast<unsigned>(ownerId()),
                        static_cast<unsigned>(index),
                        GetClientRect(window()).width(),
                        usual,
                        data};
    SendMessage(owner(), WM_MEASUREITEM, ownerId(), &measure);
    return std::clamp(measure.height, 1, 255);
}

// ---- Items ----

ListBox::Item ListBox::itemFor(LParam text) const {
    // Without texts the parameter is the item's data and is never read as a pointer. With them,
    // null becomes an empty text.
    if (!hasTexts()) return {.data = text};
    return {.text = text ? text.to<const char>() : ""};
}

int ListBox::compare(const Item &a, const Item &b) const {
    if (hasTexts()) return lstrcmpi(a.text, b.text);
    // Unsorted data can only be equal or not, so this result gives no order; add calls compare for
    // sorted lists only.
    if (!has(LBS_SORT)) return a.data != b.data;
    CompareItem question{ownerType(), static_cast<unsigned>(ownerId()), self(), 0, a.data, 0, b.data};
    return static_cast<int16_t>(SendMessage(owner(), WM_COMPAREITEM, ownerId(), &question));
}

LResult ListBox::add(LParam text) {
    if (!has(LBS_SORT)) return insert(count(), text);
    const Item item = itemFor(text);
    // The owner may be asked, so positions and not iterators are kept.
    int first = 0, last = count();
    // Finds the place behind all items that are not greater, so equal ones stay in order of
    // arrival. Adding "c" to a, c, e: middle 1 is equal, first becomes 2; middle 2 is greater,
    // last becomes 2; "c" goes to 2.
    while (first < last) {
        const int middle = (first + last) / 2;
        // Compares with a copy, since a reference into items_ would dangle if the owner changed
        // the list meanwhile.
        if (compare(item, Item(at(middle))) < 0)
            last = middle;
        else
            first = middle + 1;
        last = std::min(last, count());
    }
    return insert(std::min(first, count()), text);
}

LResult ListBox::insert(int index, LParam text) {
    if (index == -1) index = count();
    if (index < 0 || index > count()) return LB_ERR;
    if (count() >= mostItems) {
        tell(LBN_ERRSPACE);
        return LB_ERRSPACE;
    }
    // The caret stays with its item if that moves down. When inserting right at the caret, this
    // holds only for a selected item; otherwise the caret keeps its index and is then on the new
    // one.
    const bool caretMoves = caret_ > index || (holds(caret_) && caret_ == index && at(caret_).selected);
    items_.insert(items_.begin() + index, itemFor(text));
    if (caretMoves) ++caret_;
    if (anchor_ > index) ++anchor_;
    if (has(LBS_OWNERDRAWVARIABLE)) {
        const int height = askHeight(index, at(index).data);
        // The owner may have removed items while it was asked.
        if (holds(index)) at(index).height = height;
    }
    changed();
    return index;
}

LResult ListBox::remove(int index) {
    if (!holds(index)) return LB_ERR;
    // Copied before the item goes, because the owner is told only after the removal.
    const MessageValue data = at(index).data;
    items_.erase(items_.begin() + index);
    // With three items and the caret on 2, removing 2 puts it on 1. Removing a caret item further
    // up leaves the index, which then means the next item.
    if (caret_ > index || caret_ >= count()) caret_ = std::max(caret_ - 1, 0);
    if (anchor_ > index) --anchor_;
    top_ = std::clamp(top_, 0, std::max(count() - 1, 0));
    if (isOwnerDrawn()) {
        DeleteItem gone{ownerType(), static_cast<unsigned>(ownerId()), static_cast<unsigned>(index), self(),
                        data};
        SendMessage(owner(), WM_DELETEITEM, ownerId(), &gone);
    }
    changed();
    return count();
}

void ListBox::clear() {
    if (isOwnerDrawn()) {
        // Items go one by one so that the owner hears of each. Redrawing is off meanwhile, and the
        // single changed() at the end does it once.
        const bool redrew = std::exchange(redraws_, false);
        while (!items_.empty()) remove(count() - 1);
        redraws_ = redrew;
    }
    items_.clear();
    caret_ = anchor_ = top_ = 0;
    changed();
}

int ListBox::find(int after, LParam text, bool whole) const {
    const Item wanted = itemFor(text);
    for (int i = 1; i <= count(); ++i) {
        // Starts behind `after`, goes round and tries `after` itself last: with 4 items and 2, the
        // order is 3, 0, 1, 2. -1 starts at 0. An empty list never gets to the division.
        const int index = (std::max(after, -1) + i) % count();
        Item candidate = at(index);
        // For a match of the beginning, the candidate is cut to the length of the wanted text.
        if (!whole) candidate.text.resize(std::min(candidate.text.size(), wanted.text.size()));
        if (compare(wanted, candidate) == 0) return index;
    }
    return LB_ERR;
}

LResult ListBox::getText(int index, char *buffer) const {
    if (!holds(index) || !buffer) return LB_ERR;
    const Item &item = at(index);
    if (!hasTexts()) {
        const auto data = static_cast<uint32_t>(item.data);
        std::memcpy(buffer, &data, sizeof data);
        return sizeof data;
    }
    // Copies the terminating zero too but returns the length without it; the buffer must have room
    // for both.
    std::memcpy(buffer, item.text.c_str(), item.text.size() + 1);
    return static_cast<LResult>(item.text.size());
}

// ---- Messages ----

LResult ListBox::handle(unsigned message, WParam wParam, LParam lParam) {
    // Signed, so that 0xFFFF arrives as -1, which means the end for insert and the start for find.
    const int index = static_cast<int16_t>(wParam.lo());
    switch (message) {
    case WM_CREATE:
        if (lParam) create(*lParam.to<CreateData>());
        return 0;
    case WM_DESTROY: clear(); return 0;
    case WM_SIZE: layOut(); return 0;
    case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS;
    case WM_SETREDRAW:
        redraws_ = wParam;
        // Kept apart from redraws_: LBS_NOREDRAW stops the repainting but not the scroll bars,
        // while WM_SETREDRAW holds back both. That is why the bars are brought up to date when it
        // ends.
        heldBack_ = !wParam;
        DefWindowProc(window(), message, wParam, lParam);
        if (redraws_) showBars();
        return 0;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        redrawItem(caret_);
        tell(message == WM_SETFOCUS ? LBN_SETFOCUS : LBN_KILLFOCUS);
        return 0;
    case WM_MOUSEACTIVATE:
        if (combo_) return MA_NOACTIVATE;
        break;
    case WM_SETTEXT: return 0;
    case WM_LBUTTONDOWN: press(lParam.point(), false); return 0;
    case WM_LBUTTONDBLCLK: press(lParam.point(), true); return 0;
    case WM_MOUSEMOVE:
        // A button pressed on the combo box may be held while the mouse moves into the list, so
        // these moves count before any press here.
        if (isTracking() || (combo_ && wParam & MK_LBUTTON)) drag(lParam.point());
        return 0;
    case WM_TIMER:
        // Repeats the drag while the mouse rests outside. WM_CANCELMODE and LIST_OPENED end
        // tracking without stopping the timer, so it is stopped here.
        if (isTracking())
            drag(ScreenToClient(window(), GetCursorPos()));
        else
            KillTimer(window(), scrollTimer);
        return 0;
    case WM_LBUTTONUP: release(lParam.point()); return 0;
    case WM_CANCELMODE:
        tracking_ = false;
        if (combo_) tell(listLeft);
        break;
    case WM_KEYDOWN:
        if (key(static_cast<int>(wParam))) return 0;
        break;
    case WM_CHAR:
        if (letter(static_cast<unsigned char>(wParam))) return 0;
        break;
    case WM_VSCROLL:
    case WM_HSCROLL: scrolled(static_cast<int>(wParam), lParam.lo()); return 0;
    case LIST_OPENED:
        if (wParam)
            SetCapture(window());
        else if (GetCapture() == window())
            ReleaseCapture();
        tracking_ = false;
        return 0;

    case LB_ADDSTRING: return add(lParam);
    case LB_INSERTSTRING: return insert(index, lParam);
    case LB_DELETESTRING: return remove(index);
    case LB_RESETCONTENT: clear(); return 0;
    case LB_GETCOUNT: return count();
    case LB_GETTEXT: return getText(index, lParam.to<char>());
    case LB_GETTEXTLEN:
        if (!holds(index)) return LB_ERR;
        return hasTexts() ? static_cast<LResult>(at(index).text.size()) : LResult(sizeof(uint32_t));
    case LB_GETITEMDATA: return holds(index) ? LResult(at(index).data) : LB_ERR;
    case LB_SETITEMDATA:
        if (!holds(index)) return LB_ERR;
        at(index).data = lParam;
        return LB_OKAY;
    case LB_DIR: return addFiles(LB_ADDSTRING, wParam, lParam);

    case LB_FINDSTRING:
    case LB_FINDSTRINGEXACT:
    case LB_SELECTSTRING: {
        if (hasTexts() && !lParam) return LB_ERR;
        const int found = find(index, lParam, message == LB_FINDSTRINGEXACT);
        if (message == LB_SELECTSTRING && found >= 0) select(found);
        return found;
    }

    case LB_SETCURSEL:
        if (isMultiple()) return LB_ERR;
        // An index outside the list, such as -1, clears the selection and still returns LB_ERR.
        select(holds(index) ? index : -1);
        return holds(index) ? index : LB_ERR;
    case LB_GETCURSEL: return isMultiple() ? (items_.empty() ? LB_ERR : caret_) : current();
    case LB_GETSEL: return holds(index) ? LResult(at(index).selected) : LB_ERR;
    case LB_SETSEL: {
        const int chosen = static_cast<int16_t>(lParam.lo());
        if (!isMultiple()) return LB_ERR;
        if (chosen == -1) {
            selectRange(0, count() - 1, wParam);
            return LB_OKAY;
        }
        if (!holds(chosen)) return LB_ERR;
        setSelected(chosen, wParam);
        // Only selecting moves the caret and anchor; taking a selection away leaves them.
        if (wParam) setCaret(anchor_ = chosen);
        return LB_OKAY;
    }
    case LB_SELITEMRANGE:
        if (!isMultiple()) return LB_ERR;
        selectRange(lParam.lo(), lParam.hi(), wParam);
        return LB_OKAY;
    case LB_GETSELCOUNT:
        return isMultiple() ? LResult(std::ranges::count_if(items_, &Item::selected)) : LB_ERR;
    case LB_GETSELITEMS: {
        if (!isMultiple() || !lParam) return LB_ERR;
        int found = 0;
        // wParam is the room in the caller's array, in items; further selected ones are left out.
        for (int i = 0; i < count() && found < wParam; ++i)
            if (at(i).selected) lParam.to<int>()[found++] = i;
        return found;
    }
    case LB_GETCARETINDEX: return caret_;
    case LB_SETCARETINDEX:
        if (!holds(index)) return LB_ERR;
        moveTo(index, false);
        return LB_OKAY;

    case LB_GETTOPINDEX: return top_;
    case LB_SETTOPINDEX:
        if (!holds(index)) return LB_ERR;
        setTop(index);
        return LB_OKAY;
    case LB_GETITEMRECT:
        if (!holds(index) || !lParam) return LB_ERR;
        *lParam.to<Rect>() = itemRect(index);
        return LB_OKAY;
    case LB_GETITEMHEIGHT: return itemHeight(std::max(index, 0));
    case LB_SETITEMHEIGHT:
        if (has(LBS_OWNERDRAWVARIABLE) && !holds(index)) return LB_ERR;
        (has(LBS_OWNERDRAWVARIABLE) ? at(index).height : height_) =
            std::clamp(static_cast<int>(lParam), 1, 255);
        layOut();
        return LB_OKAY;
    case LB_SETCOLUMNWIDTH:
        columnWidth_ = std::max(static_cast<int>(wParam), 1);
        layOut();
        return 0;
    case LB_SETTABSTOPS:
        if (!has(LBS_USETABSTOPS)) return 0;
        tabStops_ = readTabStops(wParam, lParam);
        changed();
        return 1;
    default: break;
    }
    return Control::handle(message, wParam, lParam);
}

void registerListBox() {
    // Both classes share one procedure; what makes a list part of a combo box is the creation
    // parameter, not the class name. CS_DBLCLKS is needed for WM_LBUTTONDBLCLK to arrive.
    for (const char *name : {"LISTBOX", "ComboLBox"})
        RegisterClass({.name = name,
                       .procedure = controlProcedure<ListBox>,
                       .style = CS_DBLCLKS,
                       .cursor = LoadCursor({}, IDC_ARROW)});
}

} // namespace platform
