// Making and destroying windows, with their messages in the order that callers count on.

#include "platform/windows/creation.h"

#include "platform/host.h"
#include "platform/input.h"
#include "platform/menus.h"
#include "platform/monitors.h"
#include "platform/system.h"
#include "platform/tasks.h"
#include "platform/windows/activation.h"
#include "platform/windows/caret.h"
#include "platform/windows/classes.h"
#include "platform/windows/hook_list.h"
#include "platform/windows/painter.h"
#include "platform/windows/positions.h"
#include "platform/windows/queue.h"
#include "platform/windows/screen.h"

#include <algorithm>

namespace platform {

// Window itself is moved up the chain, so each round tests the flags of the window just reached;
// WS_EX_NOPARENTNOTIFY on a parent ends the climb there. The record is looked up anew after every
// message, because the procedure that got it may have destroyed its window.
void tellParents(Window window, unsigned event, MessageValue detail) {
    // Only a press carries a screen point, which has to be converted afresh for each parent's
    // client area.
    const bool press = event != WM_CREATE && event != WM_DESTROY;
    for (const WindowRecord *record = findWindow(window);
         record && !isTopLevel(*record) && !(record->extendedStyle & WS_EX_NOPARENTNOTIFY);
         record = findWindow(window)) {
        window = record->parent->window;
        SendMessage(window, WM_PARENTNOTIFY, event,
                    press ? pack(ScreenToClient(window, detail.point())) : detail);
    }
}

namespace {

// The first window that leaves its place to the system fills the screen, unless a user has other programs
// there; later ones lie across it in steps.
Rect usualPlace(const WindowRecord &screen) {
    const auto others = static_cast<int>(
        std::count_if(screen.children.begin(), screen.children.end(),
                      [](const WindowRecord *window) { return isShownMainWindow(*window); }));
    const Rect room = roomAround(Window());
    if (!others && isUnseen()) return room;
    // The steps start again after eight windows: with a room of 640 by 480, three others give {72,
    // 72, 552, 432}, and eight others give the corner 0, 0 again.
    const int step = others % 8 * 24;
    return {step, step, step + room.width() * 3 / 4, step + room.height() * 3 / 4};
}

// Everything that hangs on a window goes with it.
void cleanUp(Window window) {
    WindowRecord *record = findWindow(window);
    // A window may be gone already: its own last message can end it, and cleaning up a parent
    // takes its children too, though a list made earlier still names them.
    if (!record) return;
    for (const Window child : childrenOf(*record))
        cleanUp(child); // one that came too late for its last message
    removeTimers(window);
    removePosted(window);
    closeContexts(window);
    while (!record->properties.empty()) RemoveProp(window, record->properties.back().first);
    if (caretOwner() == window) DestroyCaret();
    for (const Menu menu : {record->menu(), record->systemMenu}) DestroyMenu(menu);
    if (tree().locked == window) LockWindowUpdate({});
    // The tree must not go on naming a window that no longer exists as active, focused or
    // capturing.
    for (Window *role : {&tree().active, &tree().focus, &tree().capture})
        if (*role == window) *role = {};
    if (record->isVisible()) place(*record, record->rect, record->client, std::nullopt, SWP_HIDEWINDOW);
    // Hiding needs the record in its place in the tree, so unlinking follows it. The table owns
    // the record, so removing it there comes last; record is not valid after that.
    unlink(*record);
    tree().windows.remove(window.number());
}

// WM_DESTROY goes from the top down. The children are read only after the window has answered, so
// that those it destroys or adds in its answer are counted rightly.
void sendDestroy(Window window) {
    SendMessage(window, WM_DESTROY);
    if (const WindowRecord *record = findWindow(window))
        for (const Window child : childrenOf(*record)) sendDestroy(child);
}

// WM_NCDESTROY goes from the bottom up, and each window is cleaned up directly after its own, so a
// parent outlives its children.
void sendLast(Window window) {
    if (WindowRecord *record = findWindow(window)) {
        // From here on DestroyWindow refuses this window, so a procedure that calls it again
        // during the last messages doesn't start a second round.
        record->destroying = true;
        for (const Window child : childrenOf(*record)) sendLast(child);
    }
    SendMessage(window, WM_NCDESTROY);
    cleanUp(window);
}

} // namespace

namespace {

// A window that has heard of nothing yet and cannot be seen; 0 when there are too many.
Window addRecord(std::shared_ptr<ClassRecord> windowClass, const CreateData &data) {
    const Window window(tree().windows.add(std::make_unique<WindowRecord>()));
    WindowRecord *record = findWindow(window);
    if (!record) return {};
    record->window = window;
    record->windowClass = std::move(windowClass);
    record->task = GetCurrentTask();
    record->procedure = record->windowClass->data.procedure;
    record->module = data.module;
    // The window starts hidden and in its normal size. CreateWindowEx applies these bits from its
    // own style argument at the end, while the procedure still sees them in the CreateData.
    record->style = data.style & ~(WS_VISIBLE | sizeStates);
    record->extendedStyle = data.extendedStyle;
    record->menuOrId = data.menuOrId;
    record->text = data.text;
    record->extra = ExtraBytes(record->windowClass->data.windowExtra);

    WindowRecord *given = findWindow(data.parent);
    // Without WS_CHILD the given window only leads to an owner, namely its top-level window, and
    // the new one hangs on the screen. A child without a given parent hangs on the screen too.
    if (!record->isChild() && given) record->owner = topLevelOf(*given).window;
    record->parent = record->isChild() && given ? given : &tree().screen;
    // Places are kept in screen coordinates: a child at 10, 10 in a parent whose origin is 100, 50
    // gets the corner 110, 60. A width of -5 becomes 0, and one of 40000 becomes 32767.
    const Point corner = record->parent->origin() + Point{data.x, data.y};
    record->rect = record->client = {corner.x, corner.y, corner.x + std::clamp(data.width, 0, 32767),
                                     corner.y + std::clamp(data.height, 0, 32767)};
    // A new top-level window stands in front, a new child behind its siblings, so that the controls of a
    // dialog stand in the order of their template.
    link(*record, *record->parent,
         isTopLevel(*record) ? wantedOrder(*record, HWND_TOP).index : record->parent->children.size());
    return window;
}

// Everything that a window hears before it shows. False: it does not come to life.
bool bringToLife(Window window, CreateData &data) {
    if (callHooks(WH_CBT, HCBT_CREATEWND, window, &data)) {
        // No WM_NCDESTROY here, since the window has not had a WM_NCCREATE that it would answer.
        cleanUp(window);
        return false;
    }
    WindowRecord *record = findWindow(window);
    if (!record) return false;
    // WS_CAPTION consists of two bits, of which one alone is just a border, so the whole mask has
    // to be compared.
    if (isTopLevel(*record) && ((data.style & WS_CAPTION) == WS_CAPTION || data.style & WS_THICKFRAME))
        sizeLimits(window);
    if (!SendMessage(window, WM_NCCREATE, 0, &data)) {
        // A refusal at this point brings WM_NCDESTROY but no WM_DESTROY, because WM_CREATE was
        // never sent.
        sendLast(window);
        return false;
    }
    Rect client;
    // Either step can find the window gone, as its procedure has run since the last lookup. Until
    // now the client area was equal to the whole rectangle.
    if (!(record = findWindow(window)) || !(record = layOutFrame(window, record->rect, client, false)))
        return false;
    place(*record, record->rect, client, std::nullopt, 0);
    if (SendMessage(window, WM_CREATE, 0, &data) == -1) {
        // The window has had WM_CREATE, so it goes the full way, with WM_DESTROY before
        // WM_NCDESTROY.
        DestroyWindow(window);
        return false;
    }
    const Rect room = GetClientRect(window);
    SendMessage(window, WM_SIZE, SIZE_RESTORED, pack(room.right, room.bottom));
    if (!(record = findWindow(window))) return false;
    SendMessage(window, WM_MOVE, 0, pack(record->client.topLeft() - record->parent->origin()));
    tellParents(window, WM_CREATE, pack(window.number(), data.menuOrId.lo()));
    // The parents have just run their own code and may have destroyed the new window.
    return IsWindow(window);
}

} // namespace

Window CreateWindow(const NameOrAtom &windowClass, std::string_view text, uint32_t style, int x, int y,
                    int width, int height, Window parent, MessageValue menuOrId, Module module,
                    MessageValue parameter) {
    return CreateWindowEx(0, windowClass, text, style, x, y, width, height, parent, menuOrId, module,
                          parameter);
}

Window CreateWindowEx(uint32_t extendedStyle, const NameOrAtom &className, std::string_view text,
                      uint32_t style, int x, int y, int width, int height, Window parent,
                      MessageValue menuOrId, Module module, MessageValue parameter) {
    std::shared_ptr<ClassRecord> windowClass = findClass(className);
    if (!windowClass || (parent && !IsWindow(parent))) return {};
    ownQueue();
    prepareScreen();

    const Rect usual = usualPlace(tree().screen);
    int firstState = SW_SHOW;
    const bool leavesPlace = x == CW_USEDEFAULT;
    if (leavesPlace) {
        // When x leaves the place to the system, y is no coordinate but the state for the first
        // ShowWindow, unless it is CW_USEDEFAULT as well. It counts only with WS_VISIBLE.
        if (y != CW_USEDEFAULT) firstState = y;
        x = usual.left, y = usual.top;
    }
    // The width decides for both: a height given beside CW_USEDEFAULT is ignored.
    if (width == CW_USEDEFAULT) width = usual.width(), height = usual.height();

    // A string_view need not end in a NUL, but CreateData holds a plain pointer. This copy has to
    // live until bringToLife is done with the data.
    const std::string ownText(text);
    CreateData data{parameter, module, menuOrId, parent,          x,         y,
                    width,     height, style,    ownText.c_str(), className, extendedStyle};
    const Window window = addRecord(std::move(windowClass), data);
    // Users find their first window in the middle, among those of other programs.
    if (window) findWindow(window)->centred = leavesPlace && usual.topLeft() == Point() && !isUnseen();
    if (!window || !bringToLife(window, data)) return {};

    // If both states are asked for, minimising wins.
    if (const uint32_t state = style & sizeStates)
        changeState(window, state & WS_MINIMIZE ? WS_MINIMIZE : WS_MAXIMIZE, SWP_NOZORDER | SWP_NOACTIVATE);
    if (style & WS_VISIBLE) ShowWindow(window, firstState);
    return IsWindow(window) ? window : Window();
}

static void destroyOwned(Window owner) {
    // Owned windows are top-level, so the children of the screen are searched. Destroying one may
    // take others in the list with it, hence the lookup in each round. DestroyWindow refuses
    // windows of another task, so it runs in the task of the owned one.
    for (const Window other : childrenOf(tree().screen)) {
        const WindowRecord *owned = findWindow(other);
        if (owned && owned->owner == owner) runInTask(owned->task, [&] { DestroyWindow(other); });
    }
}

static bool destroy(Window window) {
    WindowRecord *record = findWindow(window);
    if (!record || record->destroying || record->task != GetCurrentTask()) return false;
    if (callHooks(WH_CBT, HCBT_DESTROYWND, window, 0) || !(record = findWindow(window))) return false;
    // Marked only after the hooks have agreed; a window marked before a refusal could never be
    // destroyed again.
    record->destroying = true;
    // The climb starts from the record of this window, so it must come before the window is
    // cleaned up.
    tellParents(window, WM_DESTROY, pack(window.number(), record->menuOrId.lo()));
    ShowWindow(window, SW_HIDE);
    leaveWindow(window);
    destroyOwned(window);
    sendDestroy(window);
    destroyOwned(window); // those that it has made in answer to its end
    sendLast(window);
    return true;
}

bool DestroyWindow(Window window) {
    bool isDone = true;
    untilTaskEnds([&] { isDone = destroy(window); }); // callers are often destructors
    return isDone;
}

void endWindowsOfTask(Task task) {
    // First of all, so that a hook of the ending task can't refuse the end of its windows.
    removeHooks(task);
    // The handles are gathered before anything is destroyed, since destroying changes the table
    // that forEach walks through.
    const auto own = [&] {
        std::vector<Window> all;
        tree().windows.forEach([&](uint16_t, WindowRecord &record) {
            if (record.task == task) all.push_back(record.window);
        });
        return all;
    };
    for (const Window window : own()) {
        try {
            DestroyWindow(window);
        } catch (...) {
            // The task is ending anyway; its other windows still get their last messages.
        }
    }
    for (const Window window : own()) cleanUp(window); // also those that were made meanwhile
    closeContexts(task);
}

} // namespace platform
