/*
 * Implements the COMBOBOX window class as a frame around two other windows: a list that holds the
 * entries and, unless the kind is CBS_DROPDOWNLIST, an edit field. Messages about entries are
 * passed to the list, those about text to the field, and both report back through WM_COMMAND to
 * fromList and fromField. committed_ remembers which entry is shown, and before_ what Escape
 * brings back. A list that drops down is entered in a shared OpenList, so that closeListIn can
 * close it from anywhere by sending WM_CANCELMODE.
 */
#include "platform/controls/list_box.h"
#include "platform/default_work.h"
#include "platform/images.h"
#include "platform/input.h"
#include "platform/monitors.h"
#include "platform/window_record.h"

#include <algorithm>
#include <cstring>

namespace platform {

namespace {

constexpr uint32_t kindBits = 3;
constexpr int fieldId = 1001, listId = 1000;
constexpr int fieldFrame = 6; // what a field is higher than its text

// Messages that the list answers under a number of its own.
constexpr std::pair<unsigned, unsigned> listMessages[] = {
    {CB_GETCOUNT, LB_GETCOUNT},       {CB_GETCURSEL, LB_GETCURSEL},
    {CB_GETLBTEXT, LB_GETTEXT},       {CB_GETLBTEXTLEN, LB_GETTEXTLEN},
    {CB_FINDSTRING, LB_FINDSTRING},   {CB_FINDSTRINGEXACT, LB_FINDSTRINGEXACT},
    {CB_GETITEMDATA, LB_GETITEMDATA}, {CB_SETITEMDATA, LB_SETITEMDATA}};

// The one list that is open in the machine.
struct OpenList {
    Window combo;
};

class ComboBox : public Control {
public:
    using Control::Control;
    LResult handle(unsigned message, WParam wParam, LParam lParam) override;

private:
    uint32_t kind() const { return style() & kindBits; }
    bool hasField() const { return kind() != CBS_DROPDOWNLIST; } // one to type into
    bool hasButton() const { return kind() != CBS_SIMPLE; }
    // Read from the window itself, not from a flag, so hiding the list is all it takes to count as
    // closed.
    bool isOpen() const { return hasButton() && IsWindowVisible(list_); }
    bool isOwnerDrawn() const { return style() & (CBS_OWNERDRAWFIXED | CBS_OWNERDRAWVARIABLE); }

    void takeBar();
    void create();
    void layOut();
    int fieldHeight() const;
    Rect buttonBox() const;
    void setFont(WParam font, LParam redraws);

    void open(bool show);
    void showList();
    void close(bool chosen);
    void takeBack();
    bool key(unsigned message, int code); // that the list takes, whoever has the focus
    void fromField(int notification);
    void fromList(int notification);
    void itemCame(int index);
    void itemWent(int index);
    void commit();
    void showChoice();
    std::string choice() const;
    LResult toList(unsigned message, WParam wParam = 0, LParam lParam = 0) const {
        return SendMessage(list_, message, wParam, lParam);
    }
    void focusMoved(Window to);

    void paint(DeviceContext context, const Rect &damaged) override;
    void paintChoice(DeviceContext context, Rect box);

    Window field_, list_;
    // listHeight_ is the room for the open list, outside the window's own height. itemHeight_ is
    // the height inside the field; 0 means that the font decides.
    int listHeight_ = 0, itemHeight_ = 0;
    struct Choice {
        int index = -1;
        std::string text; // of the field
    };
    // -1 if the shown text is no entry. It can differ from the list's selection until commit or
    // close brings them together.
    int committed_ = -1; // what the field shows
    Choice before_;      // the list opened, or something was typed since
    // focused_ covers the window, its field and its list as one.
    bool listHasBar_ = false, extended_ = false, focused_ = false;
};

// The field of a combo box leaves some keys to it.
LResult fieldProcedure(Window window, unsigned message, WParam wParam, LParam lParam) {
    const Window combo = GetParent(window);
    // Subclassing changed the procedure of this window only; the class still has the original one,
    // so it needn't be stored.
    const WindowProcedure usual = GetClassLong(window, GCL_WNDPROC).procedure();
    // The combo box sees keys first. An answer other than 0 means that it has used the key, and
    // the field never learns of it.
    if ((message == WM_KEYDOWN || message == WM_SYSKEYDOWN) && SendMessage(combo, message, wParam, lParam))
        return 0;
    const LResult answer = CallWindowProc(usual, window, message, wParam, lParam);
    // Adds what the combo box wants, so that a dialog leaves it Return and Escape while the list
    // is open.
    if (message == WM_GETDLGCODE) return answer | SendMessage(combo, message, wParam, lParam);
    return answer;
}

// The scroll bar that the style asks for is the list's.
void ComboBox::takeBar() {
    // Has to happen at WM_NCCREATE, before the frame is measured. layOut compares and sets heights
    // as if client area and window were of one size, which a border or bar would spoil.
    if (WindowRecord *record = findWindow(window())) {
        listHasBar_ = record->style & WS_VSCROLL;
        record->style &= ~(WS_VSCROLL | WS_HSCROLL | WS_BORDER);
    }
}

void ComboBox::create() {
    const uint32_t own = style();
    uint32_t list = LBS_NOTIFY | WS_BORDER | (listHasBar_ ? WS_VSCROLL : 0);
    constexpr std::pair<uint32_t, uint32_t> styles[] = {{CBS_SORT, LBS_SORT},
                                                        {CBS_OWNERDRAWFIXED, LBS_OWNERDRAWFIXED},
                                                        {CBS_OWNERDRAWVARIABLE, LBS_OWNERDRAWVARIABLE},
                                                        {CBS_HASSTRINGS, LBS_HASSTRINGS},
                                                        {CBS_NOINTEGRALHEIGHT, LBS_NOINTEGRALHEIGHT}};
    for (const auto &[mine, its] : styles)
        if (own & mine) list |= its;
    const Module module(GetWindowWord(window(), GWW_HINSTANCE));
    if (hasField()) {
        const uint32_t scrolls = own & CBS_AUTOHSCROLL ? ES_AUTOHSCROLL : 0;
        // Created without a size; layOut gives it one when WM_SIZE arrives.
        field_ = CreateWindowEx(WS_EX_NOPARENTNOTIFY, "EDIT", "", WS_CHILD | WS_VISIBLE | WS_BORDER | scrolls,
                                0, 0, 0, 0, window(), fieldId, module);
        SetWindowLong(field_, GWL_WNDPROC, fieldProcedure);
    }
    if (hasButton())
        // A child of the screen is nobody's top-level window: it is never activated.
        list_ = CreateWindowEx(WS_EX_TOPMOST, "ComboLBox", "", WS_CHILD | list, 0, 0, 0, 0, {}, 0, module,
                               window());
    else
        list_ = CreateWindowEx(WS_EX_NOPARENTNOTIFY, "ComboLBox", "", WS_CHILD | WS_VISIBLE | list, 0, 0, 0,
                               0, window(), listId, module, window());
    if (isOwnerDrawn()) itemHeight_ = static_cast<int>(toList(LB_GETITEMHEIGHT));
    const WindowRecord *const record = findWindow(window()); // its owner was asked
    // Text given at creation is in the record. GetWindowText would ask the field, which is still
    // empty at this point.
    if (record && hasField() && !isOwnerDrawn()) SetWindowText(field_, record->text);
}

int ComboBox::fieldHeight() const {
    // With a text height of 16 the field is 16 + 6 = 22 high.
    return (itemHeight_ ? itemHeight_ : Measuring(font()).metrics().tmHeight) + fieldFrame;
}

Rect ComboBox::buttonBox() const {
    const Rect box = GetClientRect(window());
    return {box.right - GetSystemMetrics(SM_CXVSCROLL) - 1, box.top, box.right, box.bottom};
}

// Without an open list the window is as high as its field; the rest of the height that it is given is the
// list's.
void ComboBox::layOut() {
    const Rect box = GetClientRect(window());
    const int height = fieldHeight();
    if (hasButton()) {
        if (box.height() != height) {
            // A window made 100 high with a field of 22 keeps 78 for the list and shrinks to 22.
            // The second call finds the height right and places the field.
            listHeight_ = std::max(box.height() - height, 0);
            SetWindowPos(window(), {}, 0, 0, box.width(), height, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
            return; // and comes back by WM_SIZE
        }
        const int lines = GetSystemMetrics(SM_CXBORDER); // button and field share one
        // Without a field this leaves the choice to paintChoice, which draws in the same place.
        MoveWindow(field_, 0, 0, buttonBox().left + lines, height, true);
    } else {
        MoveWindow(field_, 0, 0, box.width(), height, true);
        MoveWindow(list_, 0, height - 1, box.width(), box.height() - height + 1, true);
    }
    redraw();
}

void ComboBox::setFont(WParam font, LParam redraws) {
    if (field_) SendMessage(field_, WM_SETFONT, font, redraws);
    toList(WM_SETFONT, font, redraws);
    // Must be measured before the base class takes the new font, because fieldHeight changes with
    // it.
    const int total = GetClientRect(window()).height() + listHeight_;
    Control::handle(WM_SETFONT, font, redraws);
    // The field has another height now; together they keep theirs.
    if (hasButton()) listHeight_ = std::max(total - fieldHeight(), 0);
    // layOut would take the difference between the old and new field for the list's height. With
    // 22 and 78 and a new field of 26, the list should get 74, but layOut would make it 0; so the
    // value is put back afterwards.
    const int kept = listHeight_;
    layOut();
    listHeight_ = kept;
}

// ---- The choice ----

std::string ComboBox::choice() const {
    const LResult index = toList(LB_GETCURSEL), length = toList(LB_GETTEXTLEN, index);
    // Entries of an owner-drawn list without CBS_HASSTRINGS are the program's data, not text, and
    // must not be read as such.
    if (index < 0 || length < 0 || (isOwnerDrawn() && !(style() & CBS_HASSTRINGS))) return {};
    // One character more for the terminating zero that LB_GETTEXT writes; it is taken off again
    // below.
    std::string text(static_cast<size_t>(length) + 1, '\0');
    toList(LB_GETTEXT, index, text.data());
    text.pop_back();
    return text;
}

void ComboBox::showChoice() {
    // Takes over the list's selection without a notification. Messages with which a program sets
    // the choice come straight here; what the user does goes through commit.
    committed_ = static_cast<int>(toList(LB_GETCURSEL));
    if (hasField()) {
        SetWindowText(field_, choice());
        SendMessage(field_, EM_SETSEL, 0, pack(0, -1));
    } else {
        redraw();
    }
}

// What is chosen stays so, at another place.
void ComboBox::itemCame(int index) {
    for (int *const chosen : {&committed_, &before_.index})
        if (index <= *chosen) ++*chosen;
}

void ComboBox::itemWent(int index) {
    if (index == committed_) redraw();
    // If entry 1 goes, a choice at 3 becomes 2; if the chosen entry itself goes, nothing is
    // chosen.
    for (int *const chosen : {&committed_, &before_.index}) {
        if (index == *chosen)
            *chosen = -1;
        else if (index < *chosen)
            --*chosen;
    }
}

void ComboBox::commit() {
    // Compared first, because showChoice overwrites committed_. The parent is told afterwards and
    // so finds the new text in the field.
    const bool changed = committed_ != toList(LB_GETCURSEL);
    showChoice();
    if (changed) notify(CBN_SELCHANGE);
}

void ComboBox::open(bool show) {
    // Asking for the state that already holds does nothing and sends no notifications.
    if (!hasButton() || show == isOpen()) return;
    if (show)
        showList();
    else
        close(true);
}

void ComboBox::showList() {
    // Only one list may be open, and OpenList has room for one, so another must be closed before
    // this one is entered.
    closeListIn({});
    // The parent may fill the list now, which is why entries are counted and the text compared
    // only afterwards. It may also destroy the combo box, hence the next test.
    notify(CBN_DROPDOWN);
    if (!IsWindow(window())) return; // else it would be remembered as open
    const std::string text = field_ ? GetWindowText(field_) : "";
    if (field_ && text != choice()) { // a program has set it
        // A text that is no entry gives -1, which also clears the selection in the list.
        committed_ = static_cast<int>(toList(LB_FINDSTRINGEXACT, -1, text.c_str()));
        toList(LB_SETCURSEL, committed_);
    }
    // Keeps the text besides the index, because a typed text need not be in the list.
    before_ = {committed_, text};
    const Rect box = GetWindowRect(window());
    const int count = std::max(static_cast<int>(toList(LB_GETCOUNT)), 1);
    const int item = std::max(static_cast<int>(toList(LB_GETITEMHEIGHT)), 1);
    // Two pixels are for the border. With entries 16 high and room for 78, three entries make 50,
    // ten are cut to 78 and an empty list gets 18. The inner max keeps the upper limit from
    // falling below the lower one, which std::clamp doesn't allow.
    const int height = std::clamp(count * item + 2, item + 2, std::max(listHeight_, item + 2));
    SetWindowPos(list_, HWND_TOPMOST, box.left, box.bottom - 1, box.width(), height, SWP_NOACTIVATE);
    Rect place = GetWindowRect(list_); // it has cut itself to whole lines
    // Above and below, list and field share one line. For a field from 500 to 522 and a list 66
    // high that doesn't fit below, the top is 500 - 66 + 1 = 435.
    if (const Rect room = roomAround(window()); place.bottom > room.bottom)
        place.top = std::max(box.top - place.height() + 1, room.top); // above the field
    // Shown only now that the place is final, so that it isn't seen jumping.
    SetWindowPos(list_, {}, place.left, place.top, 0, 0,
                 SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_SHOWWINDOW);
    // Repeated after sizing, since setting the selection scrolls it into view and that depends on
    // the height.
    if (committed_ >= 0) toList(LB_SETCURSEL, committed_);
    toList(LIST_OPENED, 1);
    shared<OpenList>().combo = window();
    redraw();
}

void ComboBox::close(bool chosen) {
    if (!isOpen()) return;
    // The entry is cleared and the list hidden before anybody is notified, so a close that comes
    // back from the parent finds nothing open.
    shared<OpenList>() = {};
    toList(LIST_OPENED, 0);
    ShowWindow(list_, SW_HIDE);
    // Puts the list's selection back to what the field shows; otherwise an entry merely passed
    // over would remain selected.
    if (!chosen) toList(LB_SETCURSEL, committed_);
    // The parent hears the end of the selection first, then CBN_SELCHANGE from commit if something
    // changed, and CBN_CLOSEUP last.
    notify(chosen ? CBN_SELENDOK : CBN_SELENDCANCEL);
    if (chosen && toList(LB_GETCURSEL) >= 0) commit();
    notify(CBN_CLOSEUP);
    redraw();
}

// What the arrows have chosen as they moved, which everybody was told.
void ComboBox::takeBack() {
    // Called before close, which then finds committed_ restored. If the arrows changed nothing, no
    // notification is sent.
    if (std::exchange(committed_, before_.index) == before_.index) return;
    toList(LB_SETCURSEL, committed_);
    if (field_) SetWindowText(field_, before_.text);
    notify(CBN_SELCHANGE);
}

void ComboBox::fromList(int notification) {
    switch (notification) {
    case LBN_SELCHANGE: commit(); break;
    case LBN_DBLCLK: notify(CBN_DBLCLK); break;
    case LBN_ERRSPACE: notify(CBN_ERRSPACE); break;
    case LBN_SETFOCUS: // only of a list that always shows: the field takes it back
        SetFocus(field_);
        break;
    // A list that always shows can't be closed, so there a choice is only committed.
    case listChosen: hasButton() ? close(true) : commit(); break;
    case listLeft: close(false); break;
    default: break;
    }
}

void ComboBox::fromField(int notification) {
    switch (notification) {
    case EN_SETFOCUS: focusMoved(field_); break;
    // The notification doesn't say where the focus went, so it is asked for.
    case EN_KILLFOCUS: focusMoved(GetFocus()); break;
    case EN_UPDATE: notify(CBN_EDITUPDATE); break;
    case EN_CHANGE: {
        // The list follows what is typed.
        const std::string text = GetWindowText(field_);
        const LResult exact = toList(LB_FINDSTRINGEXACT, -1, text.c_str());
        // Only an exact match is selected; a beginning that matches merely scrolls. With Paris and
        // Prague in the list, typing Pra selects nothing but brings Prague to the top.
        const LResult near = exact >= 0 || text.empty() ? exact : toList(LB_FINDSTRING, -1, text.c_str());
        toList(LB_SETCURSEL, exact);
        if (near >= 0) toList(LB_SETTOPINDEX, near);
        committed_ = static_cast<int>(exact);
        // Typing sets a new point of return, so Escape undoes later arrow keys but not the typed
        // text.
        before_ = {committed_, text};
        notify(CBN_EDITCHANGE);
        break;
    }
    case EN_ERRSPACE: notify(CBN_ERRSPACE); break;
    default: break;
    }
}

void ComboBox::focusMoved(Window to) {
    // Without a field, field_ is empty and would equal an empty window; testing to first keeps a
    // focus that went nowhere from counting as inside.
    const bool inside = to == window() || (to && (to == field_ || to == list_));
    // Moves between the window, its field and its list end here, so the parent hears of the focus
    // only when it enters or leaves the whole.
    if (inside == focused_) return;
    focused_ = inside;
    if (!inside) close(false);
    redraw();
    notify(inside ? CBN_SETFOCUS : CBN_KILLFOCUS);
}

bool ComboBox::key(unsigned message, int code) {
    const bool alt = message == WM_SYSKEYDOWN;
    // Alt with an up or down arrow works in both modes. Otherwise the extended mode opens by the
    // down arrow and the usual one toggles by F4.
    const bool opensOrCloses = alt         ? code == VK_DOWN || code == VK_UP
                               : extended_ ? code == VK_DOWN && !isOpen()
                                           : code == VK_F4;
    if (hasButton() && opensOrCloses) {
        open(!isOpen());
        return true;
    }
    if (alt) return false;
    if (isOpen() && (code == VK_RETURN || code == VK_ESCAPE)) {
        if (code == VK_ESCAPE) takeBack();
        close(code == VK_RETURN);
        return true;
    }
    const bool moves = code == VK_UP || code == VK_DOWN || code == VK_PRIOR || code == VK_NEXT;
    const bool jumps = code == VK_HOME || code == VK_END || code == VK_LEFT || code == VK_RIGHT;
    // Home, End, Left and Right move the caret where there is a field, so they go to the list only
    // without one.
    if (!moves && (hasField() || !jumps)) return false;
    // The list reports the new selection as a notification, and that leads to commit; nothing is
    // updated here.
    toList(WM_KEYDOWN, code == VK_LEFT ? VK_UP : code == VK_RIGHT ? VK_DOWN : code);
    return true;
}

LResult ComboBox::handle(unsigned message, WParam wParam, LParam lParam) {
    for (const auto &[mine, its] : listMessages)
        if (message == mine) return toList(its, wParam, lParam);
    switch (message) {
    case WM_NCCREATE: takeBar(); break;
    case WM_CREATE: create(); return 0;
    case WM_DESTROY:
        // Must come before the list is destroyed, because isOpen asks whether the list is visible.
        if (isOpen()) shared<OpenList>() = {};
        // A list that drops down is no child of this window and wouldn't be destroyed along with
        // it.
        DestroyWindow(list_);
        return 0;
    case WM_SIZE: layOut(); return 0;
    case WM_SETFONT: setFont(wParam, lParam); return 0;
    case WM_ENABLE:
        if (field_) EnableWindow(field_, wParam);
        close(false);
        break;
    case WM_CANCELMODE: close(false); break;
    case WM_GETDLGCODE: {
        // wParam is the key in question. With the list closed, Return and Escape are left to the
        // dialog.
        const bool needed = isOpen() && (wParam == VK_RETURN || wParam == VK_ESCAPE);
        return DLGC_WANTARROWS | DLGC_WANTCHARS | (needed ? DLGC_WANTALLKEYS : 0);
    }
    // Field and list ask their parent for colours, and that is this window; the program expects
    // the question at its own.
    case WM_CTLCOLOR: return SendMessage(parent(), message, wParam, lParam);
    case WM_COMMAND:
        if (Window(lParam.lo()) == field_)
            fromField(lParam.hi());
        else
            fromList(static_cast<int16_t>(lParam.hi()));
        return 0;

    case WM_SETFOCUS:
        if (field_) {
            SendMessage(field_, EM_SETSEL, 0, pack(0, -1));
            // The field reports EN_SETFOCUS, and focusMoved is called from there.
            SetFocus(field_);
        } else {
            focusMoved(window());
        }
        return 0;
    case WM_KILLFOCUS:
        // With a field this is only the passing of the focus to it, or the field's own
        // notification tells of the loss.
        if (!field_) focusMoved(Window(wParam.lo()));
        return 0;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
        // The 1 is meant for fieldProcedure, which then keeps the key from the field.
        if (key(message, static_cast<int>(wParam))) return 1;
        if (field_) return 0; // goes on in the field
        break;
    case WM_CHAR:
        if (!field_) toList(message, wParam, lParam);
        return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        // In the field area the edit window handles the mouse; only the button opens the list.
        // Without a field the whole window does.
        if (hasField() && !PtInRect(buttonBox(), lParam.point())) return 0;
        SetFocus(field_ ? field_ : window());
        open(!isOpen());
        return 0;

    case WM_SETTEXT: return field_ ? SendMessage(field_, message, wParam, lParam) : LResult(CB_ERR);
    case WM_GETTEXTLENGTH:
        return field_ ? SendMessage(field_, message, wParam, lParam) : static_cast<LResult>(choice().size());
    case WM_GETTEXT: {
        if (field_) return SendMessage(field_, message, wParam, lParam);
        if (wParam <= 0 || !lParam) return 0;
        // wParam counts the terminating zero. With room for 5, Prague is cut to Prag and the
        // answer is 4.
        const std::string text = choice().substr(0, static_cast<size_t>(wParam) - 1);
        std::memcpy(lParam.to<char>(), text.c_str(), text.size() + 1);
        return static_cast<LResult>(text.size());
    }
    case WM_CUT:
    case WM_COPY:
    case WM_PASTE:
    case WM_CLEAR:
    case WM_UNDO: return field_ ? SendMessage(field_, message, wParam, lParam) : 0;

    case CB_GETEDITSEL: return field_ ? SendMessage(field_, EM_GETSEL) : LResult(CB_ERR);
    case CB_SETEDITSEL: return field_ ? SendMessage(field_, EM_SETSEL, 0, lParam) : LResult(CB_ERR);
    case CB_LIMITTEXT:
        if (field_) SendMessage(field_, EM_LIMITTEXT, wParam);
        return 1;
    case CB_ADDSTRING:
    case CB_INSERTSTRING: {
        const LResult index =
            toList(message == CB_ADDSTRING ? LB_ADDSTRING : LB_INSERTSTRING, wParam, lParam);
        // A sorted list decides on the place itself, so the index is taken from its answer and not
        // from wParam.
        if (index >= 0) itemCame(static_cast<int>(index));
        return index;
    }
    case CB_DIR: return addFiles(CB_ADDSTRING, wParam, lParam);
    case CB_DELETESTRING: {
        const LResult left = toList(LB_DELETESTRING, wParam);
        // Only after success: a failed deletion must not shift the remembered indexes.
        if (left >= 0) itemWent(static_cast<int16_t>(wParam.lo()));
        return left;
    }
    case CB_RESETCONTENT:
        toList(LB_RESETCONTENT);
        showChoice();
        return CB_OKAY;
    case CB_SETCURSEL: {
        const LResult index = toList(LB_SETCURSEL, wParam);
        showChoice();
        return index;
    }
    case CB_SELECTSTRING: {
        const LResult index = toList(LB_SELECTSTRING, wParam, lParam);
        // If nothing is found the field keeps its text, unlike CB_SETCURSEL, where a failure or -1
        // leads to showing the list's selection as it then is.
        if (index >= 0) showChoice();
        return index;
    }
    case CB_SHOWDROPDOWN: open(wParam); return 1;
    case CB_GETDROPPEDSTATE: return isOpen();
    case CB_GETDROPPEDCONTROLRECT: {
        Rect all = GetWindowRect(window());
        // Answers with the room reserved for the list, not with its present height.
        if (hasButton()) all.bottom += listHeight_;
        if (lParam) *lParam.to<Rect>() = all;
        return CB_OKAY;
    }
    case CB_GETITEMHEIGHT:
        // Index -1 stands for the field instead of an entry, here and in CB_SETITEMHEIGHT.
        if (static_cast<int16_t>(wParam.lo()) == -1) return fieldHeight() - fieldFrame;
        return toList(LB_GETITEMHEIGHT, wParam);
    case CB_SETITEMHEIGHT:
        if (static_cast<int16_t>(wParam.lo()) != -1) return toList(LB_SETITEMHEIGHT, wParam, lParam);
        itemHeight_ = static_cast<int>(lParam);
        layOut();
        return CB_OKAY;
    case CB_SETEXTENDEDUI: extended_ = wParam; return CB_OKAY;
    case CB_GETEXTENDEDUI: return extended_;
    default: break;
    }
    return Control::handle(message, wParam, lParam);
}

// ---- Painting ----

void ComboBox::paint(DeviceContext context, const Rect &) {
    // Of CBS_SIMPLE, field and list are windows that paint themselves.
    if (!hasButton()) return;
    const Rect box = GetClientRect(window());
    Rect button = buttonBox();
    drawOutline(context, button);
    FillRect(context, button, systemBrush(COLOR_BTNFACE));
    Rect face = button;
    drawBevel(context, face, 1, isOpen());
    // An arrow that points at a line: something opens here.
    const int ink = isEnabled() ? COLOR_BTNTEXT : COLOR_GRAYTEXT, middle = (button.left + button.right) / 2;
    // Moved up by two pixels to leave room for the line, which lies three below the middle and is
    // seven wide.
    drawArrow(context, {button.left, button.top - 2, button.right, button.bottom - 2}, Direction::down, ink);
    const int line = (button.top + button.bottom) / 2 + 3;
    FillRect(context, {middle - 3, line, middle + 4, line + 1}, systemBrush(ink));
    // Ends one pixel inside the button's box, so that both outlines share a line.
    if (!hasField()) paintChoice(context, {box.left, box.top, buttonBox().left + 1, box.bottom});
}

void ComboBox::paintChoice(DeviceContext context, Rect box) {
    const Brush brush = askColours(context, CTLCOLOR_EDIT);
    drawOutline(context, box);
    FillRect(context, box, brush);
    InflateRect(box, -2, -2);
    // While the list is open the highlight is shown there, not here as well.
    const bool marked = focused_ && !isOpen();
    const LResult index = toList(LB_GETCURSEL);
    if (isOwnerDrawn()) {
        // With nothing chosen only the empty background remains; the parent isn't asked to draw
        // entry -1.
        if (index < 0) return;
        const unsigned state = (marked ? ODS_SELECTED | ODS_FOCUS : 0) | (isEnabled() ? 0 : ODS_DISABLED);
        DrawItem item{ODT_COMBOBOX,
                      static_cast<unsigned>(id()),
                      static_cast<unsigned>(index),
                      ODA_DRAWENTIRE,
                      state,
                      window(),
                      context,
                      box,
                      toList(LB_GETITEMDATA, index)};
        SendMessage(parent(), WM_DRAWITEM, id(), &item);
        return;
    }
    SetBkMode(context, TRANSPARENT);
    if (marked) {
        FillRect(context, box, systemBrush(COLOR_HIGHLIGHT));
        SetTextColor(context, GetSysColor(COLOR_HIGHLIGHTTEXT));
        DrawFocusRect(context, box);
    }
    ++box.left;
    // DT_NOPREFIX shows an ampersand in an entry as it is instead of underlining the next letter.
    drawLabel(context, choice(), box, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX, isEnabled());
}

} // namespace

void closeListIn(Window window) {
    const Window combo = shared<OpenList>().combo;
    // An empty window means whichever list is open; otherwise only one that belongs to the window
    // or to a combo box inside it. WM_CANCELMODE closes without taking over a selection that isn't
    // committed yet.
    if (combo && (!window || combo == window || IsChild(window, combo))) SendMessage(combo, WM_CANCELMODE);
}

void registerComboBox() {
    // No redraw styles are needed: WM_SIZE leads to layOut, which redraws by itself.
    RegisterClass({.name = "COMBOBOX",
                   .procedure = controlProcedure<ComboBox>,
                   .style = CS_DBLCLKS,
                   .cursor = LoadCursor({}, IDC_ARROW)});
}

} // namespace platform
