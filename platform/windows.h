// Windows: classes, creation, place, order, activation, focus.
//
// Any call takes any handle: a stale one makes it fail with the value in its comment, or answer 0, false or
// an empty rectangle where nothing is said. Windows are made, moved and destroyed by the task that owns them;
// other calls may come from any task. Nearly every call sends messages, so afterwards any window may be gone.
// Window 0 is the screen where that makes sense. Places of top-level windows count from the screen's corner,
// those of children from the corner of the parent's client area.
#pragma once

#include "platform/messages.h"
#include "platform/window_styles.h"

#include <string>
#include <string_view>

namespace platform {

// Classes and properties go by a name, without regard to case, or by the atom that stands for it.
class NameOrAtom {
public:
    template<class Text>
    requires std::is_convertible_v<Text, std::string_view> NameOrAtom(const Text &name) : name_(name) {}
    NameOrAtom(uint16_t atom) : atom_(atom) {}

    std::string_view name() const { return name_; } // empty: see atom()
    uint16_t atom() const { return atom_; }

private:
    std::string_view name_;
    uint16_t atom_ = 0;
};

// ---- Classes ----

struct WindowClass {
    std::string name;
    WindowProcedure procedure = nullptr;
    uint32_t style = 0; // CS_
    int classExtra = 0, windowExtra = 0;
    Module module; // the class goes with it; none: a class of the system
    Icon icon;
    Cursor cursor;
    Brush background; // a number from 1 to 31 is a system colour + 1
};

constexpr uint16_t DIALOG_CLASS = 32770; // the atom of dialogs

// The class's atom; 0 when the name is taken. The name "#32770" gives that very atom.
uint16_t RegisterClass(const WindowClass &windowClass);
std::string GetClassName(Window window); // as registered

MessageValue GetClassLong(Window window, int offset);
MessageValue SetClassLong(Window window, int offset, MessageValue value); // the old value
uint16_t GetClassWord(Window window, int offset);
uint16_t SetClassWord(Window window, int offset, uint16_t value);

// ---- Creation ----

// What WM_NCCREATE, WM_CREATE and the creation hook are given.
struct CreateData {
    MessageValue parameter;
    Module module;
    MessageValue menuOrId;
    Window parent;
    int x, y, width, height;
    uint32_t style;
    const char *text;
    NameOrAtom windowClass;
    uint32_t extendedStyle;
};

// 0 when WM_NCCREATE answers 0, WM_CREATE answers -1 or a hook refuses. With WS_CHILD the window lies in its
// parent and has an id; else `parent` owns it and it may have a menu.
Window CreateWindow(const NameOrAtom &windowClass, std::string_view text, uint32_t style, int x, int y,
                    int width, int height, Window parent, MessageValue menuOrId, Module module,
                    MessageValue parameter = 0);
Window CreateWindowEx(uint32_t extendedStyle, const NameOrAtom &windowClass, std::string_view text,
                      uint32_t style, int x, int y, int width, int height, Window parent,
                      MessageValue menuOrId, Module module, MessageValue parameter = 0);
bool DestroyWindow(Window window); // by its own task only
void endWindowsOfTask(Task task);  // all that it leaves behind

// Whatever a window procedure does not handle goes here.
LResult DefWindowProc(Window window, unsigned message, WParam wParam, LParam lParam);
// Window procedures are replaced with SetWindowLong(window, GWL_WNDPROC, procedure); this calls the old one.
LResult CallWindowProc(WindowProcedure procedure, Window window, unsigned message, WParam wParam,
                       LParam lParam);

// ---- State ----

bool IsWindow(Window window);
bool IsChild(Window parent, Window window);
bool IsWindowVisible(Window window); // all parents must be visible, too
bool IsWindowEnabled(Window window); // looks at the window alone
bool IsIconic(Window window);
// In place of the one that all windows of its class have; 0: that one again. The caller keeps it.
void setIcon(Window window, Icon icon);
bool IsZoomed(Window window);
bool EnableWindow(Window window, bool enable); // true when it was disabled
bool ShowWindow(Window window, int state);     // SW_; true when it was visible
void CloseWindow(Window window);               // minimises

// Positions -4 to -20 and the extra bytes of the class. A long may hold an address and then has 64 bits; the
// offsets stay those of 16 and 32 bits. Offsets outside answer 0 and change nothing.
MessageValue GetWindowLong(Window window, int offset);
MessageValue SetWindowLong(Window window, int offset, MessageValue value); // the old value
uint16_t GetWindowWord(Window window, int offset);
uint16_t SetWindowWord(Window window, int offset, uint16_t value);

// Through WM_SETTEXT, WM_GETTEXT and WM_GETTEXTLENGTH.
bool SetWindowText(Window window, std::string_view text);
std::string GetWindowText(Window window);
int GetWindowTextLength(Window window);

// Values that anybody hangs on a window; they go with it. GetProp and RemoveProp answer the value.
bool SetProp(Window window, const NameOrAtom &name, MessageValue value);
MessageValue GetProp(Window window, const NameOrAtom &name);
MessageValue RemoveProp(Window window, const NameOrAtom &name);

// ---- Place and order ----

// For insertAfter instead of a sibling.
constexpr Window HWND_TOP{0};
constexpr Window HWND_BOTTOM{1};
constexpr Window HWND_TOPMOST{0xFFFF};
constexpr Window HWND_NOTOPMOST{0xFFFE};

// What WM_WINDOWPOSCHANGING and WM_WINDOWPOSCHANGED are given.
struct WindowPosition {
    Window window, insertAfter;
    int x, y, width, height;
    unsigned flags; // SWP_
};
// What WM_NCCALCSIZE is given: the window's rectangle, to be made into that of the client area. The old ones
// are there when wParam is 1. Coordinates are those of the window's place.
struct FrameSizes {
    Rect rect;
    Rect oldWindow, oldClient;
};
// What WM_GETMINMAXINFO is given, filled in with what is usual.
struct SizeLimits {
    Size maximised;
    Point maximisedPlace;
    Size least, greatest; // while the user drags the frame
};

bool SetWindowPos(Window window, Window insertAfter, int x, int y, int width, int height, unsigned flags);
bool MoveWindow(Window window, int x, int y, int width, int height, bool repaint);
bool BringWindowToTop(Window window);

Rect GetWindowRect(Window window); // on the screen
Rect GetClientRect(Window window); // left and top are 0
// Grows a client rectangle by the frame that DefWindowProc gives such a window, with one row of menu at most.
void AdjustWindowRect(Rect &rect, uint32_t style, bool menu);
void AdjustWindowRectEx(Rect &rect, uint32_t style, bool menu, uint32_t extendedStyle);

// The user holds down a box of the caption (HTSYSMENU, HTREDUCE, HTZOOM): for who paints the frame himself.
bool isBoxPressed(Window window, int hit);

Point ClientToScreen(Window window, Point point);
Point ScreenToClient(Window window, Point point);
Point MapWindowPoints(Window from, Window to, Point point);
Rect MapWindowPoints(Window from, Window to, const Rect &rect);

Window GetParent(Window window);                    // the owner for a popup
Window SetParent(Window window, Window parent);     // the old parent
Window GetWindow(Window window, unsigned relation); // GW_; GW_CHILD of window 0: the front-most top-level one
Window GetLastActivePopup(Window window);           // the window itself when no popup of it was active
// The deepest visible, enabled window there that does not say HTTRANSPARENT.
Window WindowFromPoint(Point screen);

Task GetWindowTask(Window window);
// Top-level windows of a task, front to back, until the callback answers false. Answers its last result.
bool EnumTaskWindows(Task task, const Callback<bool(Window, MessageValue)> &visit, MessageValue value);

// ---- Activation, focus, capture: one of each in the machine. The setters answer the previous one. ----

Window GetActiveWindow();
Window SetActiveWindow(Window window); // 0 when the window is stale, hidden or disabled
Window GetFocus();
Window SetFocus(Window window); // 0: keys are lost
Window GetCapture();
Window SetCapture(Window window);
void ReleaseCapture();

// ---- Scroll bars: SB_HORZ and SB_VERT are a window's own, SB_CTL that of a SCROLLBAR control ----

struct ScrollRange {
    int least = 0, greatest = 0;
    friend bool operator==(const ScrollRange &, const ScrollRange &) = default;
};
void ShowScrollBar(Window window, int bar, bool show);
// An empty range hides a window's own bar; a control draws itself disabled, without a thumb.
void SetScrollRange(Window window, int bar, int least, int greatest, bool redraw);
ScrollRange GetScrollRange(Window window, int bar);
int SetScrollPos(Window window, int bar, int position,
                 bool redraw); // the old position; kept inside the range
int GetScrollPos(Window window, int bar);

} // namespace platform
