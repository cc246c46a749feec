/*
 * Builds the table that gives scripts the window, menu, dialog, input, message, clipboard and
 * rectangle calls by name. A platform function whose arguments and result suit a script stands
 * there as it is. The others are wrapped: the wrapper reads words or text at a far address, calls
 * the platform function with C++ values and stores the answer back at a far address. Some wrappers
 * also narrow what a script may reach, such as window offsets, properties and timers. Four local
 * functions each list a group, and userCalls joins them with the drawing calls.
 */
#include "platform/machine/script_calls.h"

#include "platform/atoms.h"
#include "platform/clipboard.h"
#include "platform/clock.h"
#include "platform/dialogs.h"
#include "platform/images.h"
#include "platform/input.h"
#include "platform/menus.h"
#include "platform/messages.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/script_messages.h"
#include "platform/text.h"
#include "platform/windows.h"

#include <array>

namespace platform {
namespace {

using Text = std::string_view;

// Points that the call changes in their place.
template<Point (*change)(Window, Point)>
void movePoint(Window window, FarAddress place) {
    // Reads x and y as two words and later writes the result over them. With ClientToScreen and a
    // client area that begins at (100, 50), the words 5, 6 become 105, 56.
    const std::vector<int> words = wordsAt(place, 2);
    const Point moved = change(window, {words[0], words[1]});
    storeWords(place, std::array{moved.x, moved.y});
}

// For calls that return a Point in C++ but fill one in for a script: x goes first, then y, the
// order in which movePoint reads them.
void storePoint(FarAddress to, Point point) {
    storeWords(to, std::array{point.x, point.y});
}

// The extra bytes of windows, and their procedures, hold addresses of C++.
bool isPlainOffset(int offset) {
    // Only the style, the extended style and the id pass. For every other offset the callers
    // answer 0 and leave the window alone, so a script neither sees nor replaces such an address.
    return offset == GWL_STYLE || offset == GWL_EXSTYLE || offset == GWW_ID;
}

// What a menu item shows: the flags tell what the last argument of its calls is.
MenuContent menuContent(unsigned flags, FarAddress content) {
    // The order of the tests counts: with both flags set, the owner draws the item. Its value is
    // handed on as the bare 32-bit number and is never read as an address here.
    if (flags & MF_OWNERDRAW) return MenuContent::drawnByOwner(content.value);
    // A bitmap handle is the low word of the argument: 0x00031234 gives the bitmap 0x1234.
    if (flags & MF_BITMAP) return Bitmap(static_cast<uint16_t>(content.value));
    // With neither flag the argument is the address of a text. It ends at its zero byte or where
    // the readable bytes end; a null or unreadable address gives an empty text.
    return farSpace().resolveText(content);
}

// Library code keeps addresses in properties, so those of scripts have names of their own.
std::string scriptName(Text name) {
    // A script that asks for "icon" gets "script icon", so it cannot read a C++ address that is
    // kept under "icon", nor overwrite or remove it. SetProp, GetProp and RemoveProp must all use
    // this name, or a script would not find what it has set.
    return "script " + std::string(name);
}

// An entry pairs the name that scripts use with a function. The plus sign before a lambda turns it
// into a plain function pointer, the same kind of value as the named functions beside it; this
// works only while the lambda captures nothing.
std::vector<Entry> windowCalls() {
    return {
        {"IsWindow", IsWindow},
        {"IsChild", IsChild},
        {"IsWindowVisible", IsWindowVisible},
        {"IsWindowEnabled", IsWindowEnabled},
        {"IsIconic", IsIconic},
        {"IsZoomed", IsZoomed},
        {"ShowWindow", ShowWindow},
        {"CloseWindow", CloseWindow},
        {"DestroyWindow", DestroyWindow},
        {"EnableWindow", EnableWindow},
        {"MoveWindow", MoveWindow},
        {"SetWindowPos", SetWindowPos},
        {"BringWindowToTop", BringWindowToTop},
        {"GetWindowRect", +[](Window window, FarAddress rect) { storeRect(rect, GetWindowRect(window)); }},
        {"GetClientRect", +[](Window window, FarAddress rect) { storeRect(rect, GetClientRect(window)); }},
        {"ClientToScreen", movePoint<ClientToScreen>},
        {"ScreenToClient", movePoint<ScreenToClient>},
        {"MapWindowPoints",
         +[](Window from, Window to, FarAddress points, uint16_t count) {
             // Two words for each point: a count of 3 reads 6 words, and the loop stops at 0, 2
             // and 4. The product is unsigned int, so even the greatest count, 65,535, does not
             // overflow. With a count of 0 the loop does nothing.
             std::vector<int> words = wordsAt(points, count * 2u);
             for (size_t i = 0; i < words.size(); i += 2) {
                 const Point moved = MapWindowPoints(from, to, Point{words[i], words[i + 1]});
                 words[i] = moved.x;
                 words[i + 1] = moved.y;
             }
             // All points go back in one piece to the place they came from, after the last one has
             // been mapped.
             storeWords(points, words);
         }},
        {"AdjustWindowRect", AdjustWindowRect},
        {"AdjustWindowRectEx", AdjustWindowRectEx},
        {"GetParent", GetParent},
        {"SetParent", SetParent},
        {"GetWindow", GetWindow},
        {"GetLastActivePopup", GetLastActivePopup},
        {"WindowFromPoint", WindowFromPoint},
        {"GetWindowTask", GetWindowTask},
        {"GetWindowLong",
         +[](Window window, int offset) {
             // A refused offset answers 0, which a script cannot tell from a real value of 0.
             return isPlainOffset(offset) ? static_cast<uint32_t>(GetWindowLong(window, offset)) : 0;
         }},
        {"SetWindowLong",
         +[](Window window, int offset, uint32_t value) {
             // For a refused offset nothing is set and the answer is 0. A new offset must be
             // allowed in isPlainOffset, which serves reading and writing alike; check that it
             // holds no address before adding it.
             return isPlainOffset(offset) ? static_cast<uint32_t>(SetWindowLong(window, offset, value)) : 0;
         }},
        {"GetWindowWord",
         +[](Window window, int offset) { return offset < 0 ? GetWindowWord(window, offset) : uint16_t{0}; }},
        {"SetWindowWord",
         +[](Window window, int offset, uint16_t value) {
             // Writing is narrower than reading: GetWindowWord lets every negative offset through,
             // but only the id can be changed. Offsets from 0 up are the window's extra bytes and
             // are refused in both directions.
             return offset == GWW_ID ? SetWindowWord(window, offset, value) : uint16_t{0};
         }},
        {"GetClassWord",
         +[](Window window, int offset) { return offset < 0 ? GetClassWord(window, offset) : uint16_t{0}; }},
        {"GetClassName", +[](Window window, FarAddress buffer,
                             int size) { return storeText(buffer, size, GetClassName(window)); }},
        {"SetWindowText", SetWindowText},
        {"GetWindowText", +[](Window window, FarAddress buffer,
                              int size) { return storeText(buffer, size, GetWindowText(window)); }},
        {"GetWindowTextLength", GetWindowTextLength},
        {"SetProp",
         +[](Window window, Text name, uint16_t value) { return SetProp(window, scriptName(name), value); }},
        {"GetProp",
         +[](Window window, Text name) { return static_cast<uint16_t>(GetProp(window, scriptName(name))); }},
        {"RemoveProp",
         +[](Window window, Text name) {
             // Scripts set properties as 16-bit values, so cutting the result to 16 bits loses
             // nothing of what they stored.
             return static_cast<uint16_t>(RemoveProp(window, scriptName(name)));
         }},
        {"GetActiveWindow", GetActiveWindow},
        {"SetActiveWindow", SetActiveWindow},
        {"GetFocus", GetFocus},
        {"SetFocus", SetFocus},
        {"GetCapture", GetCapture},
        {"SetCapture", SetCapture},
        {"ReleaseCapture", ReleaseCapture},
        {"GetSystemMetrics", GetSystemMetrics},
        {"GetSysColor", GetSysColor},
        {"ShowScrollBar", ShowScrollBar},
        {"SetScrollRange", SetScrollRange},
        {"GetScrollRange",
         +[](Window window, int bar, FarAddress least, FarAddress greatest) {
             // The two ends go to two separate addresses, one word each, so a script need not keep
             // them side by side.
             const ScrollRange range = GetScrollRange(window, bar);
             storeWords(least, std::array{range.least});
             storeWords(greatest, std::array{range.greatest});
         }},
        {"SetScrollPos", SetScrollPos},
        {"GetScrollPos", GetScrollPos},
        // painting; what is drawn with stands in GDI
        {"GetDC", GetDC},
        {"GetWindowDC", GetWindowDC},
        {"ReleaseDC", ReleaseDC},
        {"InvalidateRect", InvalidateRect},
        {"ValidateRect", ValidateRect},
        {"UpdateWindow", UpdateWindow},
        {"LockWindowUpdate", LockWindowUpdate},
    };
}

// The three calls that set an item's content take its last argument as a bare far address, since
// only the flags tell whether it is a number, a bitmap or a text.
std::vector<Entry> menuAndDialogCalls() {
    return {
        {"CreateMenu", CreateMenu},
        {"CreatePopupMenu", CreatePopupMenu},
        {"DestroyMenu", DestroyMenu},
        {"InsertMenu",
         +[](Menu menu, int item, unsigned flags, uint16_t id, FarAddress content) {
             // The same flags go to menuContent and to InsertMenu, so that the content and the
             // item's type agree. AppendMenu and ModifyMenu below do likewise.
             return InsertMenu(menu, item, flags, id, menuContent(flags, content));
         }},
        {"AppendMenu",
         +[](Menu menu, unsigned flags, uint16_t id, FarAddress content) {
             return AppendMenu(menu, flags, id, menuContent(flags, content));
         }},
        {"ModifyMenu",
         +[](Menu menu, int item, unsigned flags, uint16_t id, FarAddress content) {
             return ModifyMenu(menu, item, flags, id, menuContent(flags, content));
         }},
        {"RemoveMenu", RemoveMenu},
        {"DeleteMenu", DeleteMenu},
        {"CheckMenuItem", CheckMenuItem},
        {"EnableMenuItem", EnableMenuItem},
        {"GetMenuState", GetMenuState},
        {"GetMenuString",
         +[](Menu menu, int item, FarAddress buffer, int size, unsigned flags) {
             // GetMenuString returns the text itself and never sees the script's buffer. storeText
             // gets the buffer and its size, and its result is the script's answer. The other
             // calls that fetch a text work in the same way.
             return storeText(buffer, size, GetMenuString(menu, item, flags));
         }},
        {"GetMenuItemCount", GetMenuItemCount},
        {"GetMenuItemID", GetMenuItemID},
        {"GetSubMenu", GetSubMenu},
        {"GetMenu", GetMenu},
        {"SetMenu", SetMenu},
        {"DrawMenuBar", DrawMenuBar},
        {"GetSystemMenu", GetSystemMenu},
        {"MessageBox", MessageBox},
        {"GetDlgItem", GetDlgItem},
        {"GetDlgCtrlID", GetDlgCtrlID},
        {"SetDlgItemText", SetDlgItemText},
        {"GetDlgItemText", +[](Window dialog, int id, FarAddress buffer,
                               int size) { return storeText(buffer, size, GetDlgItemText(dialog, id)); }},
        {"SetDlgItemInt", SetDlgItemInt},
        {"SendDlgItemMessage",
         +[](Window dialog, int id, uint16_t message, uint16_t wParam, uint32_t lParam) {
             // Finds the control first, then takes the same way as a script's SendMessage, so both
             // treat wParam and lParam alike.
             return sendFromScript(GetDlgItem(dialog, id), message, wParam, lParam);
         }},
        {"CheckDlgButton", CheckDlgButton},
        {"CheckRadioButton", +[](Window dialog, int16_t first, int16_t last,
                                 int16_t chosen) { return CheckRadioButton(dialog, first, last, chosen); }},
        {"IsDlgButtonChecked", IsDlgButtonChecked},
        {"GetDialogBaseUnits", +[] { return static_cast<uint32_t>(GetDialogBaseUnits()); }},
    };
}

// Positions come from scripts as two numbers or go to them through an address, while the C++ side
// uses Point. LoadCursor takes its cursor by number only; the argument is not resolved as a text.
std::vector<Entry> inputCalls() {
    return {
        {"GetKeyState", GetKeyState},
        {"GetAsyncKeyState", GetAsyncKeyState},
        {"GetCursorPos", +[](FarAddress point) { storePoint(point, GetCursorPos()); }},
        {"SetCursorPos",
         +[](int x, int y) {
             // A statement without return, so this call gives the script no result. SetCaretPos
             // below is the same.
             SetCursorPos(Point{x, y});
         }},
        {"SetCursor", SetCursor},
        {"ShowCursor", ShowCursor},
        {"LoadCursor", +[](Module module, uint32_t id) { return LoadCursor(module, static_cast<int>(id)); }},
        {"CreateCaret", CreateCaret},
        {"DestroyCaret", DestroyCaret},
        {"SetCaretPos",
         +[](int x, int y) {
             SetCaretPos(Point{x, y});
         }},
        {"GetCaretPos", +[](FarAddress point) { storePoint(point, GetCaretPos()); }},
        {"ShowCaret", ShowCaret},
        {"HideCaret", HideCaret},
        {"MessageBeep", MessageBeep},
    };
}

std::vector<Entry> otherCalls() {
    return {
        // clock, timers, messages
        {"GetTickCount", GetTickCount},
        {"SetTimer",
         +[](Window window, unsigned id, unsigned period, FarAddress procedure) {
             // A timer of a script can only report to a window. With a procedure, whose far
             // address is no C++ function that could be called, or without a window, no timer is
             // set and the answer is 0.
             return procedure || !window ? 0 : SetTimer(window, id, period);
         }},
        {"KillTimer", KillTimer},
        {"SendMessage", sendFromScript},
        {"PostMessage", postFromScript},
        {"PostQuitMessage", PostQuitMessage},
        {"RegisterWindowMessage", RegisterWindowMessage},
        {"GetMessageExtraInfo", GetMessageExtraInfo},
        // clipboard and atoms
        {"OpenClipboard", OpenClipboard},
        {"CloseClipboard", CloseClipboard},
        {"EmptyClipboard", EmptyClipboard},
        {"SetClipboardData", SetClipboardData},
        {"GetClipboardData", GetClipboardData},
        {"EnumClipboardFormats", EnumClipboardFormats},
        {"CountClipboardFormats", CountClipboardFormats},
        {"IsClipboardFormatAvailable", IsClipboardFormatAvailable},
        {"RegisterClipboardFormat", RegisterClipboardFormat},
        {"GlobalAddAtom", GlobalAddAtom},
        {"GlobalFindAtom", GlobalFindAtom},
        {"GlobalDeleteAtom", GlobalDeleteAtom},
        {"GlobalGetAtomName", +[](uint16_t atom, FarAddress buffer,
                                  int size) { return storeText(buffer, size, GlobalGetAtomName(atom)); }},
        // texts and rectangles
        {"lstrcmp", lstrcmp},
        {"lstrcmpi", lstrcmpi},
        {"SetRect", SetRect},
        {"SetRectEmpty", SetRectEmpty},
        {"EqualRect", EqualRect},
        {"IsRectEmpty", IsRectEmpty},
        {"OffsetRect", OffsetRect},
        {"InflateRect", InflateRect},
        {"PtInRect", PtInRect},
        {"IntersectRect", IntersectRect},
        {"UnionRect", UnionRect},
        {"SubtractRect", SubtractRect},
    };
}

} // namespace

// Makes a new list at each call. Names are not compared, so one that stands in two groups would be
// in the result twice.
std::vector<Entry> userCalls() {
    std::vector<Entry> all;
    // The braces hold the five lists until the loop ends, so the reference stays valid. Their
    // elements are const, so the entries are copied, in the order of the groups. A new group of
    // calls must be added here to reach the scripts.
    for (const auto &calls :
         {windowCalls(), menuAndDialogCalls(), inputCalls(), otherCalls(), drawingCallsOfUser()})
        all.insert(all.end(), calls.begin(), calls.end());
    return all;
}

} // namespace platform
