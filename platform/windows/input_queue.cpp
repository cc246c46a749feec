#include "platform/windows/input_queue.h"

#include "platform/counters.h"
#include "platform/hooks.h"
#include "platform/host.h"
#include "platform/images.h"
#include "platform/input.h"
#include "platform/machine/machine_inside.h"
#include "platform/metrics.h"
#include "platform/tasks.h"
#include "platform/windows/activation.h"
#include "platform/windows/screen.h"
#include "platform/windows/tree.h"

#include <array>
#include <cstdlib>
#include <utility>

namespace platform {
namespace {

using Kind = InputEvent::Kind;

// Down and toggled, by key code; the buttons of the mouse are keys, too.
struct KeyState {
    bool down = false, toggled = false;
};
using Keys = std::array<KeyState, 256>;

struct Waiting {
    InputEvent event;
    uint32_t time;
    uint64_t number;                      // finds it again after messages have been sent
    bool wasDown = false;                 // keys
    uint16_t repeats = 1, characters = 0; // of a key that is held down, joined while nobody takes it
    bool alt = false, control = false;
    bool isOrdinary = false; // a press: it is not what takeInterruption looks for
    Task receiver;           // once it is certain: a hit test has found it, or it was left behind
};

struct Input {
    std::deque<Waiting> waiting;
    uint64_t lastNumber = 0;
    Keys now, read;                  // as the host says, and as of the last message taken
    std::array<bool, 256> pressed{}; // since GetAsyncKeyState asked
    Point pointer;
    struct {
        Window window;
        unsigned message = 0;
        uint32_t time = 0;
        Point point;
        int button = 0;
    } press;           // the last one: the next may be the second of a double click
    Task underPointer; // whose window had the last event of the mouse
    int menuKey = 0;   // went down, and nothing else since
    Cursor cursor;
    int cursorCounter = 0;
};

Input &input() {
    return shared<Input>();
}

bool isMouse(Kind kind) {
    return kind == Kind::move || kind == Kind::press || kind == Kind::release;
}
bool isLossOfKeys(Kind kind) {
    return kind == Kind::keysLost || kind == Kind::left;
}
bool isKey(Kind kind) {
    return kind == Kind::keyDown || kind == Kind::keyUp;
}
bool isTyped(Kind kind) {
    return isKey(kind) || kind == Kind::character;
}

constexpr int buttonKeys[] = {VK_LBUTTON, VK_RBUTTON, VK_MBUTTON};

int keyOf(const InputEvent &event) {
    return isKey(event.kind) ? event.key & 0xFF : buttonKeys[event.button];
}

void press(KeyState &key, bool down) {
    if (down && !key.down) key.toggled = !key.toggled;
    key.down = down;
}

void noteKeys(Keys &keys, const InputEvent &event) {
    if (event.kind == Kind::locks) {
        keys[VK_CAPITAL].toggled = event.capsLock;
        keys[VK_NUMLOCK].toggled = event.numLock;
    } else if (isLossOfKeys(event.kind))
        for (size_t key = VK_BACK; key < keys.size(); ++key) keys[key].down = false;
    else if (event.kind == Kind::press || event.kind == Kind::release || isKey(event.kind))
        press(keys[static_cast<size_t>(keyOf(event))],
              event.kind == Kind::press || event.kind == Kind::keyDown);
}

bool isPress(const InputEvent &event) {
    return event.kind == Kind::press || event.kind == Kind::keyDown;
}

// A task has taken the event, or nobody wants it.
void noteTaken(const InputEvent &event) {
    Input &all = input();
    noteKeys(all.read, event);
    if (isLossOfKeys(event.kind) || (isPress(event) && keyOf(event) != all.menuKey)) all.menuKey = 0;
}

int stateOf(const KeyState &key, bool lowBit) {
    return (key.down ? -0x8000 : 0) | lowBit;
}

// Where keys go. Without a focus window the active one gets them as system keys.
Window keyWindow() {
    return GetFocus() ? GetFocus() : GetActiveWindow();
}

// The task that an event seems to belong to, without asking any window; 0 when nobody wants it.
Task receiverOf(const Waiting &waiting) {
    if (IsTask(waiting.receiver)) return waiting.receiver;
    const Kind kind = waiting.event.kind;
    if (isTyped(kind)) return GetWindowTask(keyWindow());
    const Task given = GetWindowTask(waiting.event.window);
    if (!isMouse(kind)) {
        const auto &tops = tree().screen.children;
        return given               ? given
               : GetActiveWindow() ? GetWindowTask(GetActiveWindow())
               : tops.empty()      ? Task()
                                   : tops.front()->task;
    }
    if (GetCapture()) return GetWindowTask(GetCapture());
    // While a button is held, whoever got the press may still capture the mouse.
    const Task pressed = GetWindowTask(input().press.window);
    if (pressed && !waitsForAnswer(pressed))
        for (const int key : buttonKeys)
            if (input().read[key].down) return pressed;
    if (given) return given;
    const WindowRecord *at = &tree().screen;
    for (bool deeper = true; deeper;) {
        deeper = false;
        for (const WindowRecord *child : at->children) {
            if (!child->isVisible() || !PtInRect(child->rect, waiting.event.point)) continue;
            at = child;
            deeper = !child->isIconic();
            break;
        }
    }
    return at->task;
}

// Nobody is told when the pointer leaves their windows, but they may look for it.
void notePointer(Task task) {
    const Task before = std::exchange(input().underPointer, task);
    if (MessageQueue *const queue = before == task ? nullptr : queueOf(before)) queue->notify();
}

// Wakes whoever the first event is for; what is for nobody goes. A task that waits for another one's answer
// takes its events later: the answer may have to come from the user.
void tellReceiver() {
    auto &waiting = input().waiting;
    while (!waiting.empty() && !queueOf(receiverOf(waiting.front()))) {
        if (isMouse(waiting.front().event.kind)) notePointer({});
        noteTaken(waiting.front().event);
        waiting.pop_front();
    }
    for (const Waiting &event : waiting) {
        const Task receiver = receiverOf(event);
        if (MessageQueue *queue = queueOf(receiver)) queue->notify();
        if (receiver && !waitsForAnswer(receiver)) return;
    }
}

Waiting *find(uint64_t number) {
    for (Waiting &waiting : input().waiting)
        if (waiting.number == number) return &waiting;
    return nullptr;
}

void takeOff(uint64_t number) {
    auto &waiting = input().waiting;
    for (auto entry = waiting.begin(); entry != waiting.end(); ++entry) {
        if (entry->number == number) {
            noteTaken(entry->event);
            waiting.erase(entry);
            break;
        }
        // It came before this one, which may move the keyboard or take the mouse.
        const Task receiver =
            isTyped(entry->event.kind) || isMouse(entry->event.kind) ? receiverOf(*entry) : Task();
        if (waitsForAnswer(receiver)) entry->receiver = receiver;
    }
    if (waiting.empty()) input().read = input().now; // also when keys and their releases went different ways
}

void drop(uint64_t number) {
    takeOff(number);
    tellReceiver();
}

// A key that is held while the program is busy must not work on after it was let go, so its repeats join.
bool joinsLastKey(const InputEvent &event) {
    auto &waiting = input().waiting;
    if (waiting.empty() || waiting.back().event.kind != Kind::keyDown) return false;
    Waiting &last = waiting.back();
    if (event.kind == Kind::keyDown) {
        if (event.key != last.event.key || last.repeats == UINT16_MAX) return false;
        ++last.repeats;
        return true;
    }
    // The host tells the key first and then what it types.
    if (event.kind != Kind::character || last.characters >= last.repeats ||
        (last.characters && event.character_ != last.event.character_))
        return false;
    last.event.character_ = event.character_;
    ++last.characters;
    return true;
}

void append(const InputEvent &event) {
    Input &all = input();
    Waiting waiting{event, messageTime(), ++all.lastNumber};
    waiting.wasDown = isKey(event.kind) && all.now[event.key & 0xFF].down;
    noteKeys(all.now, event);
    waiting.alt = all.now[VK_MENU].down;
    waiting.control = all.now[VK_CONTROL].down;
    if (isPress(event)) all.pressed[static_cast<size_t>(keyOf(event))] = true;
    all.waiting.push_back(waiting);
    tellReceiver();
}

// ---- From events to messages ----

Message keyMessage(const Waiting &waiting) {
    const InputEvent &event = waiting.event;
    const Window window = keyWindow();
    Message message{window, WM_CHAR, event.character_, 1, waiting.time, input().pointer};
    if (event.kind == Kind::character) return message;
    const bool released = event.kind == Kind::keyUp;
    // Alt with Control makes characters on many keyboards.
    const bool system =
        (waiting.alt && !waiting.control) || !GetFocus() || event.key == VK_F10 || event.key == VK_MENU;
    message.number = released ? (system ? WM_SYSKEYUP : WM_KEYUP) : (system ? WM_SYSKEYDOWN : WM_KEYDOWN);
    message.wParam = event.key;
    message.lParam = waiting.repeats | (event.extended ? KEY_EXTENDED : 0) | (waiting.alt ? KEY_ALT : 0) |
                     (waiting.wasDown ? KEY_WASDOWN : 0) | (released ? KEY_RELEASED : 0) |
                     int64_t{event.character_} << characterShift;
    return message;
}

unsigned mouseNumber(const Waiting &waiting, const Hit &hit, bool captured) {
    const InputEvent &event = waiting.event;
    const bool client = captured || hit.code == HTCLIENT;
    if (event.kind == Kind::move) return client ? WM_MOUSEMOVE : WM_NCMOUSEMOVE;
    const auto base = static_cast<unsigned>(event.button) * 3 + (client ? WM_LBUTTONDOWN : WM_NCLBUTTONDOWN);
    if (event.kind == Kind::release) return base + 1;

    const auto &last = input().press;
    const WindowRecord *record = findWindow(hit.window);
    const bool wantsDouble = record && (!client || record->windowClass->data.style & CS_DBLCLKS);
    const Point way = event.point - last.point;
    const bool isSecond = !event.first && last.message == base && last.window == hit.window &&
                          waiting.time - last.time <= 500 &&
                          std::abs(way.x) <= GetSystemMetrics(SM_CXDOUBLECLK) &&
                          std::abs(way.y) <= GetSystemMetrics(SM_CYDOUBLECLK);
    return wantsDouble && isSecond ? base + 2 : base;
}

int heldKeys() {
    const Keys &keys = input().read;
    return (keys[VK_LBUTTON].down ? MK_LBUTTON : 0) | (keys[VK_RBUTTON].down ? MK_RBUTTON : 0) |
           (keys[VK_MBUTTON].down ? MK_MBUTTON : 0) | (keys[VK_SHIFT].down ? MK_SHIFT : 0) |
           (keys[VK_CONTROL].down ? MK_CONTROL : 0);
}

enum class Outcome { found, passedOver, used, notOurs };

Outcome takeKey(const Waiting &waiting, const MessageFilter &filter, bool remove, Message &message) {
    message = keyMessage(waiting);
    const WindowRecord *window = findWindow(message.window);
    if (!window || !isUsable(*window) || window->task != GetCurrentTask()) {
        drop(waiting.number);
        return Outcome::used;
    }
    if (!filter.takes(message)) return Outcome::passedOver;
    // Ctrl+Esc is the system's, whatever programs do with their keys.
    if (remove && waiting.event.kind == Kind::keyDown && waiting.event.key == VK_ESCAPE && waiting.control &&
        !waiting.alt) {
        drop(waiting.number);
        cancelCapture();
        SendMessage(GetActiveWindow(), WM_SYSCOMMAND, SC_TASKLIST);
        return Outcome::used;
    }
    if (isKey(waiting.event.kind) &&
        callHooks(WH_KEYBOARD, remove ? HC_ACTION : HC_NOREMOVE, message.wParam, message.lParam)) {
        drop(waiting.number);
        return Outcome::used;
    }
    if (remove) drop(waiting.number);
    return Outcome::found;
}

Outcome takeMouse(const Waiting &waiting, MessageQueue &queue, const MessageFilter &filter, bool remove,
                  Message &message) {
    const auto wants = [&](unsigned first, unsigned last) {
        for (unsigned number = first; number <= last; ++number)
            if (filter.takes(number)) return true;
        return false;
    };
    if (!wants(WM_MOUSEFIRST, WM_MOUSELAST) && !wants(WM_NCMOUSEMOVE, WM_NCMBUTTONDBLCLK))
        return Outcome::passedOver;

    const Point point = waiting.event.point;
    const bool captured = bool(GetCapture());
    const Hit hit = captured ? Hit{GetCapture(), HTCLIENT} : hitTest(point, waiting.event.window);
    const Task task = GetWindowTask(hit.window);
    if (!task) {
        SetCursor(LoadCursor({}, IDC_ARROW));
        drop(waiting.number);
        return Outcome::used;
    }
    if (task != queue.task) {
        if (Waiting *still = find(waiting.number)) still->receiver = task;
        return Outcome::notOurs;
    }

    const unsigned number = mouseNumber(waiting, hit, captured);
    message = {hit.window, number, 0, 0, waiting.time, point};
    if (!filter.takes(message)) return Outcome::passedOver;
    MouseEvent event{point, hit.window, hit.code};
    if (callHooks(WH_MOUSE, remove ? HC_ACTION : HC_NOREMOVE, number, &event)) {
        drop(waiting.number);
        return Outcome::used;
    }
    if (remove) {
        notePointer(task);
        if (waiting.event.kind == Kind::press)
            input().press = {hit.window, number, waiting.time, point, waiting.event.button};
        drop(waiting.number);
        if (!captured && !prepareMouse(hit.window, hit.code, number, point)) return Outcome::used;
    }
    const bool client = number >= WM_MOUSEFIRST;
    message.wParam = client ? heldKeys() : hit.code;
    message.lParam = pack(client ? ScreenToClient(hit.window, point) : point);
    return Outcome::found;
}

} // namespace

namespace {

// What the user does with the program as a whole.
void obeyUser(const InputEvent &event) {
    switch (event.kind) {
    case Kind::left: return leaveAllWindows();
    case Kind::windowChange: return takeWindowChange(event);
    case Kind::closeRequest: cancelCapture(); return endSession();
    case Kind::newMonitors: return changeMonitors(event.monitors);
    default: return;
    }
}

} // namespace

std::optional<Message> nextInput(MessageQueue &queue, const MessageFilter &filter, bool remove) {
    auto &all = input().waiting;
    for (size_t position = 0; position < all.size();) {
        const Waiting waiting = all[position];
        const Task receiver = receiverOf(waiting);
        Outcome outcome = Outcome::notOurs;
        Message message;
        if (waitsForAnswer(receiver)) {
            if (waiting.event.kind == Kind::release) noteKeys(input().read, waiting.event);
            outcome = Outcome::passedOver;
        } else if (!receiver && position) {
            outcome = Outcome::passedOver; // what comes before it may bring a window to the front
        } else if (!receiver || waiting.event.kind == Kind::keysLost || waiting.event.kind == Kind::locks) {
            drop(waiting.number);
            outcome = Outcome::used;
        } else if (receiver == queue.task) {
            if (isMouse(waiting.event.kind)) {
                outcome = takeMouse(waiting, queue, filter, remove, message);
            } else if (isTyped(waiting.event.kind)) {
                outcome = takeKey(waiting, filter, remove, message);
            } else if (!remove || !filter.takesAll()) {
                outcome =
                    Outcome::passedOver; // a program that only looks for something is not to be disturbed
            } else {
                takeOff(waiting.number);
                obeyUser(waiting.event);
                tellReceiver(); // only now the keys behind it have a window
                outcome = Outcome::used;
            }
        }
        switch (outcome) {
        case Outcome::found: return message;
        case Outcome::passedOver: ++position; break;
        case Outcome::used: break;
        case Outcome::notOurs:
            // Another task must take this one first: it may move the focus to which later keys go.
            tellReceiver();
            return std::nullopt;
        }
    }
    return std::nullopt;
}

void takeInput(const InputEvent &event) {
    Input &all = input();
    InputEvent taken = event;
    if (isMouse(event.kind)) {
        all.pointer = event.point;
        if (event.button < 0 || event.button > 2) return;
        if (event.button < 2 && event.kind != Kind::move && GetSystemMetrics(SM_SWAPBUTTON))
            taken.button ^= 1;
    }
    const bool isPlace = event.kind == Kind::windowChange && event.change == InputEvent::placed;
    if (event.kind == Kind::move || event.kind == Kind::newMonitors || isPlace) { // only the last one counts
        std::erase_if(all.waiting, [&](const Waiting &waiting) {
            const InputEvent &older = waiting.event;
            return older.kind == event.kind && older.change == event.change && older.window == event.window;
        });
    } else if (joinsLastKey(event)) {
        return;
    }
    append(taken);
}

namespace {

// Whether a point lies on the frame of a window.
bool isOnFrame(Point point) {
    const WindowRecord *const window = innermostAt(point);
    return window && isTopLevel(*window) && !window->isIconic() && !PtInRect(window->client, point);
}

// What it wants of a program that is at work. A press on a frame may be one on the box of its menu.
Interruption wishIn(const Waiting &waiting) {
    constexpr uint32_t milliseconds = 500;
    if (messageTime() - waiting.time < milliseconds) return Interruption::none;
    const InputEvent &event = waiting.event;
    const bool stops = event.kind == Kind::keyDown
                           ? event.key == VK_CANCEL
                           : event.kind == Kind::press && !waiting.isOrdinary && isOnFrame(event.point);
    const bool closes = event.kind == Kind::windowChange && event.change == InputEvent::closed &&
                        (!event.window || event.window == GetActiveWindow());
    return event.kind == Kind::closeRequest ? Interruption::close
           : closes                         ? Interruption::closeWindow
           : stops                          ? Interruption::stop
                                            : Interruption::none;
}

Waiting *waitingInterruption() {
    for (Waiting &waiting : input().waiting)
        if (wishIn(waiting) != Interruption::none) return &waiting;
    return nullptr;
}

} // namespace

bool wantsToInterrupt() {
    return waitingInterruption();
}

void pressAgain(Window window) {
    Input &all = input();
    const auto press = std::exchange(all.press, {});
    if (press.window != window) return;
    const InputEvent event{.kind = Kind::press, .point = press.point, .button = press.button};
    all.waiting.push_front({event, press.time, ++all.lastNumber});
    tellReceiver();
}

void armMenuKey(int key) {
    input().menuKey = key;
}

bool releaseMenuKey(int key) {
    if (!key || input().menuKey != key) return false;
    input().menuKey = 0;
    return true;
}

void sceneChanged(const Rect &touched) {
    if (PtInRect(touched, input().pointer)) nudgeCursor();
}

// ---- platform/input.h ----

int GetKeyState(int key) {
    if (key < 0 || key > 255) return 0;
    const KeyState &state = input().read[static_cast<size_t>(key)];
    return stateOf(state, state.toggled);
}

int GetAsyncKeyState(int key) {
    if (key < 0 || key > 255) return 0;
    const auto at = static_cast<size_t>(key);
    return stateOf(input().now[at], std::exchange(input().pressed[at], false));
}

Point GetCursorPos() {
    return input().pointer;
}

void SetCursorPos(Point screen) {
    const Rect &room = tree().screen.rect;
    const Point inside{std::clamp(screen.x, room.left, room.right - 1),
                       std::clamp(screen.y, room.top, room.bottom - 1)};
    shared<HostWork>().pointer = inside;
    takeInput({Kind::move, inside});
}

void nudgeCursor() {
    takeInput({Kind::move, input().pointer});
}

Cursor SetCursor(Cursor cursor) {
    return std::exchange(input().cursor, cursor);
}

int ShowCursor(bool show) {
    return input().cursorCounter += show ? 1 : -1;
}

Cursor shownCursor() {
    return input().cursorCounter >= 0 ? input().cursor : Cursor();
}

void noticeInterruptions(void (*notice)()) {
    Machine::Inside::here().interrupt = notice;
}

Interruption takeInterruption() {
    giveHostItsTurn();
    endIfAsked();
    while (Waiting *const waiting = waitingInterruption()) {
        const uint64_t number = waiting->number;
        const Interruption wish = wishIn(*waiting);
        if (waiting->event.kind == Kind::press) {
            waiting->isOrdinary = true;
            const Hit hit = hitTest(waiting->event.point, waiting->event.window);
            if (hit.code != HTSYSMENU || GetWindowTask(hit.window) != GetCurrentTask()) continue;
        }
        drop(number);
        // That of Alt+F4 would open a menu in whatever the user is asked now.
        std::erase_if(input().waiting, [](const Waiting &other) {
            return isKey(other.event.kind) && other.event.key == VK_MENU;
        });
        return wish;
    }
    return Interruption::none;
}

void MessageBeep(unsigned) {
    ++counters().beeps;
    shared<HostWork>().beep = true;
}

} // namespace platform
