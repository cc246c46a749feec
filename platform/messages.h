// Messages: how windows and tasks talk.
//
// Each task has its own queue; only the running task looks into it. Sending calls the receiver's window
// procedure at once, in the thread of the task that owns the window, and may re-enter the caller; afterwards
// any window may be gone. Posting appends to the queue of the window's task. A stale window is refused: posts
// fail, sends answer 0.
#pragma once

#include "platform/callback.h"
#include "platform/clock.h"
#include "platform/geometry.h"
#include "platform/handles.h"
#include "platform/message_numbers.h"

#include <cstdint>
#include <string_view>
#include <type_traits>

namespace platform {

using LResult = int64_t;

class MessageValue;
using WParam = MessageValue;
using LParam = MessageValue;
// Runs in the task that owns the window.
using WindowProcedure = LResult (*)(Window window, unsigned message, WParam wParam, LParam lParam);
// Answers 0 for "default work, please".
using DialogProcedure = WindowProcedure;

// A parameter of a message: a number, a handle, two packed halves, or the address of a structure that lives
// until the message is answered. Values from scripts and files are cut to 16 or 32 bits before they get here.
class MessageValue {
public:
    constexpr MessageValue() = default;
    template<class Number>
    requires(std::is_integral_v<Number> || std::is_enum_v<Number>) constexpr MessageValue(Number number)
        : bits_(static_cast<int64_t>(number)) {}
    template<class Kind>
    constexpr MessageValue(Handle<Kind> handle) : bits_(handle.number()) {}
    template<class T>
    MessageValue(T *address) : bits_(reinterpret_cast<intptr_t>(address)) {}
    constexpr MessageValue(std::nullptr_t) {}

    constexpr operator int64_t() const { return bits_; }
    constexpr uint16_t lo() const { return static_cast<uint16_t>(bits_); }
    constexpr uint16_t hi() const { return static_cast<uint16_t>(bits_ >> 16); }
    constexpr Point point() const { return {static_cast<int16_t>(lo()), static_cast<int16_t>(hi())}; }
    WindowProcedure procedure() const {
        return reinterpret_cast<WindowProcedure>(static_cast<intptr_t>(bits_));
    }
    // The structure or text whose address travels here: lParam.to<CreateData>()->style.
    template<class T>
    T *to() const {
        return reinterpret_cast<T *>(static_cast<intptr_t>(bits_));
    }

private:
    int64_t bits_ = 0;
};

// Two halves of 16 bits in one value: pack(x, y), pack(control.number(), EN_CHANGE).
constexpr MessageValue pack(int lo, int hi) {
    return static_cast<uint32_t>(static_cast<uint16_t>(lo)) | static_cast<uint32_t>(static_cast<uint16_t>(hi))
                                                                  << 16;
}
constexpr MessageValue pack(Point point) {
    return pack(point.x, point.y);
}

struct Message {
    Window window;
    unsigned number = WM_NULL;
    WParam wParam;
    LParam lParam;
    uint32_t time = 0; // ticks
    Point point;       // pointer on the screen
};

// Owner-drawn items of menus and controls (WM_DRAWITEM and its kin).
struct DrawItem {
    unsigned type, id, item, action, state;
    Window window; // the control, or the menu's number
    DeviceContext context;
    Rect rect;
    LParam data;
};
struct MeasureItem {
    unsigned type, id, item;
    int width, height; // the answer
    LParam data;
};
struct DeleteItem {
    unsigned type, id, item;
    Window window;
    LParam data;
};
struct CompareItem {
    unsigned type, id;
    Window window;
    unsigned item1;
    LParam data1;
    unsigned item2;
    LParam data2;
};

// ---- The queue ----
//
// A retrieval looks in this order: work sent by other tasks is done, posted messages, WM_QUIT, mouse and
// keys, WM_PAINT of the first damaged window, WM_TIMER of the timer longest due. The baton is handed on only
// here, in WaitMessage, in Yield and in sends to other tasks.

constexpr Window HWND_BROADCAST{0xFFFF}; // all top-level windows, for SendMessage and PostMessage

constexpr unsigned PM_NOREMOVE = 0;
constexpr unsigned PM_REMOVE = 1;
constexpr unsigned PM_NOYIELD = 2;

// Waits for a message of the window and its children (0: all of the task) and in the range of numbers (0, 0:
// all). False for WM_QUIT, which comes with any filter.
bool GetMessage(Message &message, Window window = {}, unsigned first = 0, unsigned last = 0);
// Does not wait. WM_QUIT is found only when the range is open or holds it.
bool PeekMessage(Message &message, Window window, unsigned first, unsigned last, unsigned how);
// Returns as soon as something has come since the last look at the queue.
void WaitMessage();
// Puts WM_CHAR or WM_SYSCHAR of a key message first in the queue. False: the key makes no character.
bool TranslateMessage(const Message &message);
// Also takes messages that never were in a queue.
LResult DispatchMessage(const Message &message);

LResult SendMessage(Window window, unsigned message, WParam wParam = 0, LParam lParam = 0);
// False for a stale window and when 10,000 messages wait; then the caller keeps what the message carries.
bool PostMessage(Window window, unsigned message, WParam wParam = 0, LParam lParam = 0);
void PostQuitMessage(int exitCode);

// The same number from 0xC000 on for the same name in all tasks, ignoring case; 0 when there is none left.
unsigned RegisterWindowMessage(std::string_view name);
// Only pen support asks; there is none.
inline LResult GetMessageExtraInfo() {
    return 0;
}

// For tests: how many posted messages a queue holds; 0 makes every post fail.
void setQueueLimit(size_t messages);

// ---- Timers ----

using TimerProcedure = Callback<void(Window window, unsigned message, unsigned id, uint32_t ticks)>;

// Starts or restarts the timer `id` of a window and answers the id. Without a window the id is ignored and a
// new one answered. The procedure, if any, runs from DispatchMessage instead of the window's. 0: stale
// window.
unsigned SetTimer(Window window, unsigned id, unsigned milliseconds, TimerProcedure procedure = nullptr);
// Also takes back its WM_TIMER if that has not been dispatched. False: there is no such timer.
bool KillTimer(Window window, unsigned id);

} // namespace platform
