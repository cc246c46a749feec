/*
 * Opens, runs and ends the one list that a combo box can have on the screen: a list box for
 * readers, an edit control with the items for authors. openComboList leaves the former list, sends
 * enterDropDown and puts off openNow, which builds the windows after the call. From then on the
 * state lies in lists().open; the combo box hands keys and mouse to the list window, and the
 * notices of that window reach COMBOWNDPROC through an owner window. leave and closeComboList
 * empty this state before remove hides the windows, and a posted message destroys them later.
 */
#include "engine/objects/combo_list.h"

#include "data/default-handlers.h"
#include "engine/clients/after_call.h"
#include "engine/clients/references.h"
#include "engine/clients/target.h"
#include "engine/display/paint_pass.h"
#include "engine/engine_start.h"
#include "engine/objects/combo_boxes.h"
#include "engine/text/drawing.h"
#include "engine/text/fonts.h"
#include "engine/text/lines.h"
#include "engine/text/scroll_bar.h"
#include "engine/text/text_stream.h"
#include "engine/text/text_undo.h"
#include "platform/controls.h"
#include "platform/drawing_objects.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/monitors.h"
#include "platform/windows.h"
#include "utilities/units.h"

#include <optional>

namespace engine {
namespace {

using platform::LParam, platform::LResult, platform::Window, platform::WParam;

constexpr const char *windowClass = "ZORVCOMBOBOXQV40";
// Posted by remove to the owner, never sent, so that the code which is still running in either
// window returns before they are destroyed.
constexpr unsigned destroyLater = platform::WM_USER + 1;

// What the owner of a list keeps beside its window.
constexpr int listWindow = 0, groundBrush = sizeof(uint32_t), itemFont = 2 * sizeof(uint32_t),
              windowExtra = 3 * sizeof(uint32_t);

// Copies are cheap and own nothing: the windows are handles, and destroying the owner is what ends
// them. Functions that may run scripts work on a copy, since a script can close the list and empty
// lists().open under them.
struct OpenList {
    FieldName name;
    Reference combo;
    Client client;
    Window owner, list; // the owner hears of what the user does in the list
    std::string before; // the line of the combo box
    // -1 stands for none. chooseItem gets it beside the new item.
    int chosen = -1;    // the item that it was
    UndoStep typed;     // the same, to be brought back by Undo
    // Read when the combo box opens its list and given out again at each WM_CTLCOLOR.
    platform::ColorRef textColor = 0, ground = 0;
    bool isHeld = false;  // with the mouse button that opened it
    bool hasLeft = false; // the mouse, its combo box since then
    bool isText = false;  // `list` is an edit control with the items, which authors change there
};
struct ComboLists {
    std::optional<OpenList> open;
    FieldName closed; // by a press on its combo box, which is still to learn of that
};
ComboLists &lists() {
    return platform::shared<ComboLists>();
}

// Null fits whichever list is open. Otherwise names are compared and not addresses.
bool isOf(const OpenList &list, const void *combo) {
    return !combo || list.name == nameOf(*static_cast<const data::ComboBox *>(combo));
}

int markedItem(const OpenList &list) {
    // -1 when nothing is marked, which callers have to expect.
    return static_cast<int>(SendMessage(list.list, platform::LB_GETCURSEL));
}

// It is in the middle of telling what has happened to it, so it goes later.
void remove(const OpenList &list) {
    // Both windows stay alive after this and are only out of sight. leave depends on that:
    // keepTyped still reads the marked words from the list box afterwards.
    SendMessage(list.list, platform::LIST_OPENED, 0);
    ShowWindow(list.list, platform::SW_HIDE);
    PostMessage(list.owner, destroyLater, 0, 0);
}

std::string markedWords(const OpenList &list) {
    const int item = markedItem(list);
    // Without a marked item the list box answers -1, which becomes 0 here. For "Red" the length is
    // 3, the buffer gets 4 characters because LB_GETTEXT writes a closing zero, and pop_back takes
    // that zero off again. With nothing marked the result is empty.
    const auto length = std::max<int64_t>(SendMessage(list.list, platform::LB_GETTEXTLEN, item), 0);
    std::string words(static_cast<size_t>(length) + 1, '\0');
    if (item >= 0) SendMessage(list.list, platform::LB_GETTEXT, item, words.data());
    words.pop_back();
    return words;
}

bool shows(const OpenList &list, std::string_view words) {
    CallRecord own;
    const Target target(own, list.combo);
    // False as well when the combo box no longer exists.
    return target && Text(own, *reinterpret_cast<data::ComboBox *>(target.record())).characters() == words;
}

// The book has changed when something else stands there, not when somebody has only looked.
void setLine(const OpenList &list, std::string_view words) {
    if (shows(list, words)) return;
    CallRecord own;
    CDBSETVALUEEX(own, list.client, list.combo, property::text, &words);
    CDBSYNCSCREENS(own, list.client);
}

// What the user had typed before an item took its place.
void keepTyped(const OpenList &list) {
    CallRecord own;
    const SavedContext saved;
    const Target target(own, list.combo);
    if (!target || !CdbEnterClient(own, list.client, ClientKind::instance)) return;
    Text text(own, *reinterpret_cast<data::ComboBox *>(target.record()));
    // There is nothing to bring back when the line is not being edited or the marked words are
    // those from before. The line itself cannot be asked, as it shows the item already; that is
    // why the comparison is with `before`.
    if (!text.edit() || text.selectsLines() || markedWords(list) == list.before) return;
    if (!TextUndoRecord(text, list.typed)) return;
    text.edit()->typingStep.reset(); // what is typed now is a step of its own
}

void takeItems(const OpenList &list) {
    // Kept in a string of its own, because `items` is only a view and has to stay valid through
    // the call below.
    const std::string text = GetWindowText(list.list);
    const std::string_view items = text;
    CallRecord own;
    CDBSETVALUEEX(own, list.client, list.combo, property::dropdownitems, &items);
    CDBSYNCSCREENS(own, list.client);
}

// When the combo box has gone with its list, its page still hears of that, and the book.
void tellLeft(const OpenList &list) {
    CallRecord own;
    const bool isThere = static_cast<bool>(Target(own, list.combo));
    sendScriptMessage(list.client, data::message::LeaveDropDown,
                      isThere ? list.combo : Reference(CDBLAYEROFVALUE(own, list.combo)));
}

void leave(ListEnd end) {
    if (!lists().open) return;
    // A copy, since `open` is emptied below while its contents are needed to the end.
    const OpenList list = *lists().open;
    if (list.isText) {
        // Emptied before anything else happens. Hiding the window can take the focus from the edit
        // control, and its EN_KILLFOCUS would otherwise lead here a second time. For authors `end`
        // makes no difference: the text is taken even after Escape.
        lists().open.reset();
        takeItems(list);
        return remove(list);
    }
    // Item and decision are settled before setLine and remove, which change the line and the list.
    // An item counts when it was chosen, or when the list is merely left while the line still
    // reads like the marked item; if the user has typed something else since, the typed words
    // stay.
    const int item = markedItem(list);
    const bool takesItem = end == ListEnd::chosen || (end == ListEnd::left && shows(list, markedWords(list)));
    if (end == ListEnd::givenUp) setLine(list, list.before);
    // Setting the line can run scripts, and one of them may have closed the list already. Then
    // nothing is left to do here.
    if (!isComboListOpen(nullptr)) return;
    lists().open.reset();
    remove(list);
    if (takesItem) {
        // The typed line has to be recorded before the item is chosen, so that Undo finds it as an
        // earlier step.
        keepTyped(list);
        chooseItem(list.client, list.combo, item, list.chosen);
    }
    // Told after the call, with a copy of the list, because `open` is empty by then or holds
    // another one.
    afterCall([=] { tellLeft(list); });
    CallRecord own;
    CDBSYNCSCREENS(own, list.client);
}

platform::Point toScreen(const Instance &instance, PagePoint point) {
    // Goes in two steps: the instance turns page units into pixels of its window, and Windows adds
    // the place of that window on the screen.
    const MessageValue inClient =
        CdbNotifyInstance(instance.number, event::pageToClient, platform::pack(point));
    return ClientToScreen(instance.window, inClient.point());
}

bool isMouseOver(const OpenList &list) {
    CallRecord own;
    const Target target(own, list.combo);
    const Instance *const instance = instanceOf(list.client);
    // Without a combo box or an instance there is no place to compare with, so the mouse counts as
    // being elsewhere.
    if (!target || !instance) return false;
    const PageRect bounds = onPage(reinterpret_cast<const data::ComboBox *>(target.record())->bounds);
    const platform::Point first = toScreen(*instance, {bounds.left, bounds.top}),
                          last = toScreen(*instance, {bounds.right, bounds.bottom});
    // PtInRect leaves out the right and bottom edges, hence the 1. A combo box whose last pixel is
    // at x = 50 gives 51, and a mouse at 50 is still over it.
    return platform::PtInRect({first.x, first.y, last.x + 1, last.y + 1}, platform::GetCursorPos());
}

LResult COMBOWNDPROC(Window window, unsigned message, WParam wParam, LParam lParam) {
    ComboLists &all = lists();
    // False as soon as the list has been left, although the owner lives on until destroyLater
    // arrives. Late notices from its list then fall through to DefWindowProc and cannot touch a
    // list opened meanwhile.
    const bool isOpen = all.open && all.open->owner == window;
    if (message == platform::WM_COMMAND && isOpen) {
        if (all.open->isText) {
            // The edit control is finished when it loses the focus; its other notices need no
            // answer.
            if (lParam.hi() == platform::EN_KILLFOCUS) leave(ListEnd::left);
            return 0;
        }
        switch (lParam.hi()) {
        case platform::LBN_SELCHANGE: // the line shows what is marked
            // setLine gets a copy because scripts may empty `open` while it runs.
            if (markedItem(*all.open) >= 0) setLine(OpenList(*all.open), markedWords(*all.open));
            break;
        case platform::listChosen: leave(ListEnd::chosen); break;
        case platform::listLeft:
            // Not when the user goes to another program.
            if (platform::GetKeyState(platform::VK_LBUTTON) < 0 && isMouseOver(*all.open))
                all.closed = all.open->name;
            // The name has to be noted above before this call, which empties `open`.
            // takeClosingPress asks for it when the same press reaches the combo box.
            leave(ListEnd::left);
            break;
        default: break;
        }
        return 0;
    }
    if (message == platform::WM_CTLCOLOR && isOpen) {
        const platform::DeviceContext context(wParam.lo());
        SetTextColor(context, all.open->textColor);
        SetBkColor(context, all.open->ground);
        // The colours serve for the letters and the ground right behind them, the brush for the
        // rest of the list. The brush stays with the owner, so Windows must not be left to free
        // it.
        return GetWindowLong(window, groundBrush);
    }
    if (message == destroyLater) return DestroyWindow(window), 0;
    if (message == platform::WM_DESTROY) {
        // Its list is no child that would go with it.
        DestroyWindow(Window(static_cast<uint16_t>(GetWindowLong(window, listWindow))));
        // Made in giveLook for this one owner. They are freed after the list box that uses the
        // font has gone.
        DeleteObject(platform::Brush(static_cast<uint16_t>(GetWindowLong(window, groundBrush))));
        DeleteObject(platform::Font(static_cast<uint16_t>(GetWindowLong(window, itemFont))));
        // The owner can also go with its parent window, without leave or closeComboList. Then no
        // dead handles may stay behind in `open`.
        if (isOpen) all.open.reset();
        return 0;
    }
    return DefWindowProc(window, message, wParam, lParam);
}

LResult itemsProcedure(Window window, unsigned message, WParam wParam, LParam lParam) {
    // Handled here and not passed on. The window still exists when leave returns, since its end is
    // only posted.
    if (message == platform::WM_KEYDOWN && wParam == platform::VK_ESCAPE) return leave(ListEnd::left), 0;
    // The class still holds the procedure of ordinary edit controls, because only this one window
    // was given another.
    return CallWindowProc(GetClassLong(window, platform::GCL_WNDPROC).procedure(), window, message, wParam,
                          lParam);
}

// Below the combo box, or above it where the screen ends.
platform::Rect placeFor(const Instance &instance, const data::ComboBox &combo, int height) {
    const PageRect bounds = onPage(combo.bounds);
    const int indent = isEditable(combo) ? comboGap : 0;
    const platform::Point top = toScreen(instance, {bounds.left + indent, bounds.top}),
                          bottom = toScreen(instance, {bounds.right, bounds.bottom});
    const platform::Rect room = platform::roomAround(instance.window);
    // A list taller than the room is cut to it, so that one of the two places below fits.
    height = std::min(height, room.height());
    int y = bottom.y;
    // With a room that ends at 768, a combo box from 680 to 700 and a height of 100, the end would
    // be at 800. So y becomes 680 - 100 + 1 = 581, and the last row of the list, 680, lies on the
    // first row of the combo box. Where there is too little room above, the list starts at the top
    // of the screen's room and covers the combo box.
    if (y + height > room.bottom) y = std::max(top.y - height + 1, room.top);
    return {top.x, y, bottom.x + 1, y + height};
}

const FontTableEntry &fontOf(data::ComboBox &combo) {
    CallRecord own;
    const Text text(own, combo);
    // The font of the first run stands for the whole list, even where later letters of the line
    // have others.
    return FontEntry(text.fontOf(text.runs()[0]));
}

void takeLook(data::ComboBox &combo, OpenList &open) {
    // All of this has to be read before the list shows, as the first marked item already changes
    // the line.
    open.chosen = shownItem(combo);
    CallRecord own;
    const Text text(own, combo);
    open.before = text.characters();
    open.typed = TextUndoStep(text, textChange::typing);
    open.textColor = TextColour(text, false);
    open.ground = TextGround(text, false);
}

int magnificationOf(const Instance &instance) {
    constexpr int inch = 1440;
    const int shown = toScreen(instance, {0, inch}).y - toScreen(instance, {0, 0}).y;
    // Compares the pixels that an inch of the page takes now with those it takes unmagnified. If
    // 1440 units give 96 pixels and 192 are shown, the result is 2. The division drops fractions,
    // and a page shown smaller than normal counts as 1, so that the font never shrinks to nothing.
    return std::max(shown / utilities::FMPYTTOCYT(inch), 1);
}

// The letters are as large as those of the combo box. What is made here goes with the owner.
void giveLook(const OpenList &open, platform::Font font) {
    SetWindowLong(open.owner, groundBrush, platform::CreateSolidBrush(open.ground).number());
    SetWindowLong(open.owner, itemFont, font.number());
    SendMessage(open.list, platform::WM_SETFONT, font.number(), 0);
}

// It has the keyboard. What stands there when the author leaves it are the new items.
void openItemText(const Instance &instance, data::ComboBox &combo, OpenList open) {
    const std::string items(plainWords(&combo, combo.items));
    const FontTableEntry &font = fontOf(combo);
    constexpr int aroundText = 9;
    const int magnification = magnificationOf(instance);
    // Text and room grow by the same factor, so the number of lines that fit stays that of the
    // combo box.
    const int lineHeight = utilities::FMPYTTOCYT(font.ascent + font.descent) * magnification;
    const PageRect place = placeFor(instance, combo, lineHeight * linesShown(combo) + aroundText);
    const uint32_t bar = combo.comboFlags & comboScrolls ? platform::WS_VSCROLL : 0;
    open.isText = true;
    // A popup, as it must be able to take the activation and the keyboard, unlike the owner for
    // readers in openNow.
    open.owner = platform::CreateWindow(windowClass, "", platform::WS_POPUP, place.left, place.top,
                                        place.width(), place.height(), instance.window, 0, {});
    open.list = platform::CreateWindow("EDIT", "",
                                       platform::WS_CHILD | platform::WS_VISIBLE | platform::WS_BORDER |
                                           platform::ES_MULTILINE | platform::ES_AUTOVSCROLL |
                                           platform::ES_AUTOHSCROLL | bar,
                                       0, 0, place.width(), place.height(), open.owner, 0, {});
    // Nothing has been put into `lists()` yet and giveLook has made no brush or font, so the owner
    // is all there is to undo.
    if (!open.list) return void(DestroyWindow(open.owner));
    giveLook(open, FontMagnified(font, magnification));
    SetWindowLong(open.list, platform::GWL_WNDPROC, itemsProcedure);
    SendMessage(open.list, platform::EM_LIMITTEXT, longestFieldText);
    SetWindowText(open.list, items);
    // The handle is copied before `open` is moved away. The focus comes last, when COMBOWNDPROC
    // already knows the list.
    const Window text = open.list;
    ShowWindow(open.owner, platform::SW_SHOW);
    lists().open = std::move(open);
    SetFocus(text);
}

// Scripts have filled it.
void openNow(Client client, const Reference &reference, bool isHeld) {
    CallRecord own;
    const SavedContext saved;
    // Scripts have run since openComboList, so everything is looked up anew: the client, the combo
    // box and whether its page still shows. If one is missing, nothing opens.
    if (!CdbEnterClient(own, client, ClientKind::instance)) return;
    if (platform::GetKeyState(platform::VK_LBUTTON) >= 0) isHeld = false; // a question has had the release
    const Target target(own, reference);
    const Instance *const instance = instanceOf(client);
    if (!target || !instance) return;
    // The page may have been turned meanwhile. A list must not appear for a combo box that this
    // client no longer shows.
    const std::vector<Client> showing = instancesShowing(*target.layer());
    if (std::ranges::find(showing, client) == showing.end()) return;
    auto &combo = *reinterpret_cast<data::ComboBox *>(target.record());
    const std::vector<std::string> items = itemsOf(combo);

    platform::RegisterClass({.name = windowClass, .procedure = COMBOWNDPROC, .windowExtra = windowExtra});
    OpenList open{.name = nameOf(combo), .combo = reference, .client = client, .isHeld = isHeld};
    takeLook(combo, open);
    if (instance->isAuthor) return openItemText(*instance, combo, std::move(open));
    // Without size and never shown; it only receives the notices of the list and keeps its brush
    // and font.
    open.owner =
        platform::CreateWindow(windowClass, "", platform::WS_CHILD, 0, 0, 0, 0, instance->window, 0, {});
    const uint32_t bar = combo.comboFlags & comboScrolls ? platform::WS_VSCROLL : 0;
    // A child of the screen is nobody's top-level window: it is never activated.
    open.list = platform::CreateWindowEx(platform::WS_EX_TOPMOST, "ComboLBox", "",
                                         platform::WS_CHILD | platform::WS_BORDER | platform::LBS_NOTIFY |
                                             platform::LBS_NOINTEGRALHEIGHT | bar,
                                         0, 0, 0, 0, {}, 0, {}, open.owner);
    if (!open.owner || !open.list) return;
    // The list box is no child of the owner, so its handle is kept there for WM_DESTROY to find.
    SetWindowLong(open.owner, listWindow, open.list.number());
    giveLook(open, FontMagnified(fontOf(combo), magnificationOf(*instance)));
    // Asked after giveLook, because the height of a line follows from the font.
    const auto lineHeight = static_cast<int>(SendMessage(open.list, platform::LB_GETITEMHEIGHT));
    for (const std::string &item : items) SendMessage(open.list, platform::LB_ADDSTRING, 0, item.c_str());
    // An editable combo box may hold words that match no item, so the item is searched for by the
    // line and not taken from the record.
    const int chosen = isEditable(combo) ? findItem(items, open.before) : int{combo.selectedItem};
    // An empty list still gets one line. With room for 8 lines, 3 items give 3 and 20 items give
    // 8, the rest being reached by scrolling.
    const int lines = std::clamp(static_cast<int>(items.size()), 1, linesShown(combo));
    const PageRect place = placeFor(*instance, combo, lineHeight * lines + 2);
    const Window list = open.list;
    // Set before the window shows, so that its first notices find their list.
    lists().open = std::move(open);
    SetWindowPos(list, platform::HWND_TOPMOST, place.left, place.top, place.width(), place.height(),
                 platform::SWP_NOACTIVATE | platform::SWP_SHOWWINDOW);
    // With no fitting item the first one is marked. LB_SETCURSEL sends no notice, so the line of
    // the combo box stays as it is.
    SendMessage(list, platform::LB_SETCURSEL, std::max(chosen, 0)); // it scrolls when it knows its size
    // While the button is held this waits for releaseInComboList.
    if (!isHeld) SendMessage(list, platform::LIST_OPENED, 1);
}

} // namespace

void openComboList(const data::ComboBox &record, bool isHeld) {
    // Needs a working instance. Asking again for the list that is open already changes nothing,
    // and its scripts are not called twice.
    if (!context().instance || isComboListOpen(&record)) return;
    CallRecord own;
    const Client client = context().instance->number;
    // A reference and not the address, since the record may move or vanish before openNow runs.
    const Reference reference(ReferenceFromObject(own, &record));
    // The former list ends before the scripts of the new one start, so two are never open
    // together.
    leave(ListEnd::left);
    sendScriptMessage(client, data::message::enterDropDown, reference);
    afterCall([=] { openNow(client, reference, isHeld); });
}

bool isComboListOpen(const void *combo) {
    return lists().open && isOf(*lists().open, combo);
}

void leaveComboList(const void *combo, ListEnd end) {
    if (isComboListOpen(combo)) leave(end);
}

void closeComboList(const void *combo) {
    if (!isComboListOpen(combo)) return;
    // The handles are taken out first because remove needs them after `open` is empty. Unlike
    // leave, this chooses no item, restores no line and sends no message.
    const OpenList list = std::move(*lists().open);
    lists().open.reset();
    remove(list);
}

bool takeClosingPress(const void *combo) {
    // The note is cleared by every question, whatever the answer, so it holds for one press only.
    // A press on another combo box gets false and uses it up as well.
    return std::exchange(lists().closed, {}) == nameOf(*static_cast<const data::ComboBox *>(combo));
}

// ---- What the combo box hands on ----

bool keyInComboList(const void *combo, uint16_t key) {
    if (!isComboListOpen(combo)) return false;
    constexpr uint16_t moving[] = {platform::VK_UP,   platform::VK_DOWN, platform::VK_PRIOR,
                                   platform::VK_NEXT, platform::VK_HOME, platform::VK_END};
    // Other keys stay with the combo box, so that typing, Enter and Escape work there.
    if (std::ranges::find(moving, key) == std::end(moving)) return false;
    // The list box moves its own mark and reports LBN_SELCHANGE, which puts the item into the
    // line.
    SendMessage(lists().open->list, platform::WM_KEYDOWN, key, 0);
    return true;
}

bool showInComboList(const void *combo, int item) {
    if (!isComboListOpen(combo)) return false;
    const Window list = lists().open->list, owner = lists().open->owner;
    SendMessage(list, platform::LB_SETCURSEL, item);
    // A list box is silent about marks that a program sets, so the notice is sent by hand in the
    // form COMBOWNDPROC expects: the window in the low word, the code in the high one. With item
    // -1 nothing is marked and the line stays.
    SendMessage(owner, platform::WM_COMMAND, 0, platform::pack(list.number(), platform::LBN_SELCHANGE));
    return true;
}

// Where the mouse is now counts, not where the combo box has been told. Where the screen has little room the
// list lies over its combo box, and a click there is not for the list.
static void handOn(unsigned message) {
    OpenList &open = *lists().open;
    // Once true it stays true, even when the mouse comes back over the combo box. Until then the
    // list hears nothing of the press, so a plain click to open it cannot pick an item.
    open.hasLeft = open.hasLeft || !isMouseOver(open);
    if (!open.hasLeft) return;
    // Copied because the message can close the list and empty `open`.
    const Window list = open.list;
    SendMessage(list, message, platform::MK_LBUTTON,
                platform::pack(ScreenToClient(list, platform::GetCursorPos())));
}

bool dragInComboList(const void *combo) {
    // True even if handOn kept the movement back: the press belongs to the list as long as it is
    // held.
    if (!isComboListOpen(combo) || !lists().open->isHeld) return false;
    handOn(platform::WM_MOUSEMOVE);
    return true;
}

bool releaseInComboList(const void *combo) {
    // Cleared before the release is handed on, so later movements go to the list directly and a
    // second release is not used here.
    if (!isComboListOpen(combo) || !std::exchange(lists().open->isHeld, false)) return false;
    handOn(platform::WM_LBUTTONUP);
    // Asked again, since the release may have chosen an item and closed the list.
    if (lists().open) SendMessage(lists().open->list, platform::LIST_OPENED, 1); // it was only a click
    return true;
}

} // namespace engine
