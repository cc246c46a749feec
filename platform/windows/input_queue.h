// Mouse and keys between the host and the tasks. All input of the machine lies in one queue, in order of
// arrival. Whose it is turns out only when its turn has come, since what came before may have moved focus,
// activation or windows.
#pragma once

#include "platform/windows/queue.h"

namespace platform {

// What a key types is known to the host alone. It travels in the key's lParam, above the 32 bits that callers
// know of, until TranslateMessage makes a message of it, with which the key travels.
constexpr int characterShift = 32;
// Menus and buttons listen to keys, also where the keyboard types another alphabet. The parameters are those
// of WM_CHAR or WM_SYSCHAR.
unsigned char letterOfKey(WParam character, LParam details);

std::optional<Message> nextInput(MessageQueue &queue, const MessageFilter &filter, bool remove);

// The press that a window got last, since it held the mouse, comes once more: to what lies under the pointer.
void pressAgain(Window window);

// Alt or F10 went down and reached the default work. Letting it go opens the menu, unless a key or a button
// was pressed meanwhile, whoever got it.
void armMenuKey(int key);
bool releaseMenuKey(int key);

// Windows have come, gone or moved within this part of the screen: if the pointer is there, it finds out.
void sceneChanged(const Rect &touched);

// The deepest window under a point that does not call itself transparent, and its HT code there. A disabled
// top-level window answers for all in it, with HTERROR. A top window that is given hides all others.
struct Hit {
    Window window;
    int code = HTNOWHERE;
};
Hit hitTest(Point screen, Window top = {});

// pointer.cpp. What goes before a button or mouse message: false when nobody is to get it any more.
bool prepareMouse(Window window, int hit, unsigned message, Point point);

} // namespace platform
