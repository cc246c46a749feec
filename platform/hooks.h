// Hooks see keys, mouse messages, creation and activation before anybody else, and may swallow or refuse
// them. The newest hook is called first; it alone decides whether the next older one is asked. A hook's
// procedure runs in the task that set it.
#pragma once

#include "platform/messages.h"

namespace platform {

constexpr int WH_KEYBOARD = 2; // wParam key, lParam as in WM_KEYDOWN
constexpr int WH_CBT = 5;      // creation and activation: HCBT_ codes, wParam window
constexpr int WH_MOUSE = 7;    // wParam message number, lParam MouseEvent

// Codes of keyboard and mouse hooks: the message is taken out, or only looked at.
constexpr int HC_ACTION = 0;
constexpr int HC_NOREMOVE = 3;

constexpr int HCBT_CREATEWND = 3; // lParam CreateData; before the first message of the window
constexpr int HCBT_DESTROYWND = 4;
constexpr int HCBT_ACTIVATE = 5;
constexpr int HCBT_SETFOCUS = 9;

struct MouseEvent {
    Point point;
    Window window;
    int hit; // HT code
    LParam extra = 0;
};

// Non-zero swallows the event or refuses the act.
using HookProcedure = Callback<LResult(int code, WParam wParam, LParam lParam)>;

// For one task, or all of them (0). 0: no such kind of hook.
Hook SetWindowsHookEx(int kind, HookProcedure procedure, Module module, Task task);
bool UnhookWindowsHookEx(Hook hook); // also inside the hook itself
// Asks the next older hook; 0 when there is none.
LResult CallNextHookEx(Hook hook, int code, WParam wParam, LParam lParam);

// Runs the hooks of a kind for the running task: non-zero when one of them swallows or refuses.
LResult callHooks(int kind, int code, WParam wParam, LParam lParam);

} // namespace platform
