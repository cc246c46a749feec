// Keys, mouse, cursor and caret. There is one of each in the machine.
#pragma once

#include "platform/geometry.h"
#include "platform/handles.h"

#include <cstdint>

namespace platform {

constexpr int VK_LBUTTON = 1;
constexpr int VK_RBUTTON = 2;
constexpr int VK_CANCEL = 3;
constexpr int VK_MBUTTON = 4;
constexpr int VK_BACK = 8;
constexpr int VK_TAB = 9;
constexpr int VK_RETURN = 13;
constexpr int VK_SHIFT = 16;
constexpr int VK_CONTROL = 17;
constexpr int VK_MENU = 18; // Alt
constexpr int VK_PAUSE = 19;
constexpr int VK_CAPITAL = 20;
constexpr int VK_ESCAPE = 27;
constexpr int VK_SPACE = 32;
constexpr int VK_PRIOR = 33;
constexpr int VK_NEXT = 34;
constexpr int VK_END = 35;
constexpr int VK_HOME = 36;
constexpr int VK_LEFT = 37;
constexpr int VK_UP = 38;
constexpr int VK_RIGHT = 39;
constexpr int VK_DOWN = 40;
constexpr int VK_SNAPSHOT = 44;
constexpr int VK_INSERT = 45;
constexpr int VK_DELETE = 46;
// Digits and letters have the codes of '0' to '9' and 'A' to 'Z'.
constexpr int VK_NUMPAD0 = 96; // to 105
constexpr int VK_MULTIPLY = 106;
constexpr int VK_ADD = 107;
constexpr int VK_SUBTRACT = 109;
constexpr int VK_DECIMAL = 110;
constexpr int VK_DIVIDE = 111;
constexpr int VK_F1 = 112; // to VK_F24
constexpr int VK_F2 = 113;
constexpr int VK_F3 = 114;
constexpr int VK_F4 = 115;
constexpr int VK_F5 = 116;
constexpr int VK_F6 = 117;
constexpr int VK_F7 = 118;
constexpr int VK_F8 = 119;
constexpr int VK_F9 = 120;
constexpr int VK_F10 = 121;
constexpr int VK_F11 = 122;
constexpr int VK_F12 = 123;
constexpr int VK_F24 = 135;
constexpr int VK_NUMLOCK = 144;
constexpr int VK_SCROLL = 145;

// As of the last message that the task took from its queue. Negative: down; bit 0: toggled on.
int GetKeyState(int key);
// As of now. Negative: down; bit 0: pressed since the last call.
int GetAsyncKeyState(int key);

Point GetCursorPos();
void SetCursorPos(Point screen); // makes a mouse move
void nudgeCursor();              // the window under the pointer is asked for its cursor again

// Lasts until the next WM_SETCURSOR. Answers the previous cursor.
Cursor SetCursor(Cursor cursor);
int ShowCursor(bool show); // the counter; the cursor shows from 0 up
// What the user sees now: 0 when none shows.
Cursor shownCursor();

// A picture that is carried over all windows, as that of an object on its way to another place. It steps
// aside for whatever is drawn below it, so no window paints anew because it has moved. The mask has 1 bit a
// pixel; where it is 1 the picture is joined to the screen by exclusive-or, as that of an icon. Both are
// copied. False: they are no bitmaps of one size.
bool carryPicture(Bitmap picture, Bitmap mask, Point screen);
void moveCarriedPicture(Point screen); // where its upper left corner lies now
void dropCarriedPicture();

// The caret is drawn by inverting, is taken off before any drawing into its window and put back after. A new
// one is hidden once; hiding adds up. The calls do nothing for a window that does not own the caret; 0 stands
// for the owner. Width or height 0 counts as 1. With a bitmap, its picture and size are used.
void CreateCaret(Window window, Bitmap bitmap, int width, int height);
void DestroyCaret();
void ShowCaret(Window window);
void HideCaret(Window window);
void SetCaretPos(Point client);
Point GetCaretPos();
// The caret blinks every 530 ms on a host window; a headless machine keeps it steady unless asked.
void setCaretBlink(bool blink);

// ---- Work that goes on for long ----
//
// For a program that may run on without looking for messages, as a script in a loop does. `notice` is called,
// in another thread, when somebody wants it to call takeInterruption, and again until it does.
void noticeInterruptions(void (*notice)());
// Lets the host show the screen and bring input. Answers what the user has wanted for half a second, and
// nobody else hears of it then.
enum class Interruption : uint8_t {
    none,
    stop,        // Ctrl+Break, or a click on the box of a window's menu
    closeWindow, // the active one
    close        // the program
};
Interruption takeInterruption();
bool wantsToInterrupt(); // there is one to take

// One short sound; headless machines count them.
void MessageBeep(unsigned kind = 0);

} // namespace platform
