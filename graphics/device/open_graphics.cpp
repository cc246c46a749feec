/*
 * Keeps the graphics that are open and hands out their ids. Each program has its own list in an
 * InstanceEntry, while the ids and the list of tasks are shared by all programs, so an id is
 * unique across them. keepGraphic marks an id as used; closeGraphic and the end of an
 * InstanceEntry free it again.
 */
#include "graphics/device/open_graphics.h"

#include "platform/machine.h"
#include "platform/modules.h"
#include "platform/script_messages.h"
#include "platform/text.h"
#include "platform/windows.h"

#include <algorithm>
#include <bitset>

namespace graphics {

using namespace platform;

// With a message, the lower 16 bits of the target are a window. Without one, the whole target is
// the address of a procedure, and 0 means that nobody is told.
void Notification::tell(uint16_t code, uint16_t graphic) const {
    if (message)
        tellNews(Window(static_cast<uint16_t>(target)), message, code, graphic);
    else if (const Entry *const procedure = target ? entryAt(FarAddress(target)) : nullptr)
        procedure->call(std::array<int64_t, 3>{code, 0, graphic});
}

namespace {

struct Device {
    std::bitset<0x10000> ids; // those in use; 0 is never one
    // The search goes on from here, so an id that was just freed isn't given out again at once.
    uint16_t last = 0;
    std::vector<Task> tasks;
};

} // namespace

InstanceEntry::InstanceEntry() {
    shared<Device>().tasks.push_back(task);
}
InstanceEntry::~InstanceEntry() {
    std::erase(shared<Device>().tasks, task);
    for (const auto &graphic : graphics) shared<Device>().ids.reset(graphic->id);
}

InstanceEntry *currentInstance() {
    auto &instance = own<InstanceEntry>();
    const auto isHost = [](Window window) {
        const std::string name = GetClassName(window);
        return lstrcmpi(name, "Quorvane") == 0 || lstrcmpi(name, "QVNMain") == 0;
    };
    // Checked by class name at each call, since the window may be gone or its handle may now
    // belong to another one.
    if (!isHost(instance.host)) instance.host = {};
    if (!IsWindow(instance.firstWindow)) instance.firstWindow = {};
    if (instance.host || instance.firstWindow) return &instance;

    EnumTaskWindows(
        GetCurrentTask(),
        [&](Window window, MessageValue) {
            if (isHost(window)) instance.host = window;
            if (!instance.firstWindow && !GetParent(window) && !isDisplayWindow(window))
                instance.firstWindow = window;
            // Goes on after a first window is found, because a host may still follow.
            return !instance.host;
        },
        0);
    if (!instance.host && !instance.firstWindow) return nullptr;
    std::vector<uint16_t> lost; // with the program's earlier windows
    // Collected first, because closing takes entries out of the list that is walked here.
    for (const auto &graphic : instance.graphics)
        if (!IsWindow(graphic->window)) lost.push_back(graphic->id);
    std::ranges::for_each(lost, closeGraphic);
    return &instance;
}

GraphicEntry *findGraphic(uint16_t id) {
    const auto &all = own<InstanceEntry>().graphics;
    const auto found = std::ranges::find(all, id, &GraphicEntry::id);
    return found == all.end() ? nullptr : found->get();
}

GraphicEntry *findGraphic(std::string_view alias) {
    const auto &all = own<InstanceEntry>().graphics;
    const auto found =
        std::ranges::find_if(all, [&](const auto &graphic) { return lstrcmpi(graphic->alias, alias) == 0; });
    return found == all.end() ? nullptr : found->get();
}

GraphicEntry *keepGraphic(std::unique_ptr<GraphicEntry> graphic) {
    auto &[ids, last, tasks] = shared<Device>();
    // Of 65536 ids, 0 is never given, so 65535 can be in use. Without this check the loop below
    // would never end when all are taken.
    if (ids.count() >= ids.size() - 1) return nullptr;
    do ++last;
    while (last == 0 || ids[last]);
    ids.set(last);
    graphic->id = last;
    return own<InstanceEntry>().graphics.emplace_back(std::move(graphic)).get();
}

void closeGraphic(uint16_t id) {
    auto &all = own<InstanceEntry>().graphics;
    const auto found = std::ranges::find(all, id, &GraphicEntry::id);
    if (found == all.end()) return;
    // Out of the table first: nobody finds it while its window goes.
    const std::unique_ptr<GraphicEntry> graphic = std::move(*found);
    all.erase(found);
    shared<Device>().ids.reset(id);
    // The effect is stopped while its window still exists, and whoever waits is told last, when
    // nothing of the graphic is left to find.
    graphic->showing.effect.reset();
    DestroyWindow(graphic->window);
    if (const auto waiting = graphic->showing.whenDone) waiting->tell(completion::aborted, id);
}

void closeAllGraphics() {
    // Ids and not pointers: closing one may close others, and an id that is gone is simply not
    // found.
    std::vector<uint16_t> ids;
    for (const auto &graphic : own<InstanceEntry>().graphics) ids.push_back(graphic->id);
    std::ranges::for_each(ids.rbegin(), ids.rend(), closeGraphic);
}

void closeGraphicsOfAllTasks() {
    // Walks a copy, since the list may change while the tasks run.
    for (const Task task : std::vector(shared<Device>().tasks)) runInTask(task, closeAllGraphics);
}

} // namespace graphics
