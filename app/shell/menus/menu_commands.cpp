/*
 * Turns a chosen command number or a keystroke into the message MenuItemSelected for a viewer, and
 * finds the help text of items and popups. Both ways of choosing end in tellChosen, and a choice
 * made by key carries an empty text. A key must also pass isCommandEnabled, while a number given
 * to sendCommand is checked so only for DoHelp. Help is looked for in the item's own entry first
 * and then by number among the stored texts.
 */
#include "app/shell/menus/menu_commands.h"

#include "app/shell/menus/menu_states.h"
#include "app/shell/messages.h"
#include "app/shell/program.h"
#include "data/accelerators.h"
#include "data/default-handlers.h"
#include "data/lookup.h"
#include "engine/values/strings.h"
#include "platform/input.h"
#include "platform/menus.h"
#include "platform/windows.h"

namespace app {

using engine::Value;

namespace {

void tellChosen(Program &program, Viewer &viewer, std::string_view text, std::string_view name) {
    engine::CallRecord &call = program.runtime.call;
    const Value arguments[] = {VALUENEWSTRING(call, text), VALUENEWSTRING(call, name)};
    tell(program, viewer, message::MenuItemSelected, viewer.object, arguments);
}

bool offersHelp(Program &program, Viewer &viewer) {
    MenuBar *const bar = menuBarFor(program, viewer);
    return bar && isCommandEnabled(program, viewer, *bar, message::Contents);
}

} // namespace

void sendCommand(Program &program, Viewer &viewer, int command) {
    MenuBar *const bar = menuBarFor(program, viewer);
    // The bar is asked first. Its numbers begin at 513 and those of messages end at 512, so the
    // two can't be confused.
    if (const MenuEntry *const chosen = bar ? bar->item(command) : nullptr) {
        // Copied, since scripts may change the bar.
        const std::string text = bar->withId(command).cleanText(), name = chosen->message;
        // An item without a message name sends nothing, and its number isn't tried as a message
        // either.
        if (!name.empty()) tellChosen(program, viewer, text, name);
    } else if (const std::string_view name = nameOfMessage(command); !name.empty()) {
        if (command != message::DoHelp || offersHelp(program, viewer)) tellChosen(program, viewer, "", name);
    }
}

// ---- Keys ----

namespace {

// As menu bars store them.
uint8_t modifiersOf(const platform::Message &message) {
    using namespace platform;
    // Bit 29 of lParam in a key message is the platform's mark for a held Alt key.
    constexpr int64_t altIsDown = 1 << 29;
    // Alt counts 1, Shift 2 and Control 4, so Control with Shift gives 6. A negative key state
    // means that the key is down.
    return static_cast<uint8_t>((message.lParam & altIsDown ? 1 : 0) | (GetKeyState(VK_SHIFT) < 0 ? 2 : 0) |
                                (GetKeyState(VK_CONTROL) < 0 ? 4 : 0));
}

} // namespace

int editingCommand(const platform::Message &message) {
    constexpr uint16_t editingKeys = 46;
    const uint8_t modifiers = modifiersOf(message);
    // Modifiers must match exactly: a row for 4 isn't found while Shift makes it 6.
    const auto *const found = std::ranges::find_if(data::accelerators, [&](const data::Accelerator &row) {
        return row.table == editingKeys && row.modifiers == modifiers && row.key == message.wParam.lo();
    });
    return found == std::end(data::accelerators) ? 0 : found->command;
}

bool takesAccelerator(Program &program, const platform::Message &message) {
    using namespace platform;
    if (message.number != WM_KEYDOWN && message.number != WM_SYSKEYDOWN) return false;
    const auto key = static_cast<uint8_t>(message.wParam.lo());
    // Only where the page of a viewer has the keyboard: dialogs and controls need their keys.
    Viewer *const viewer = program.viewers.of(message.window);
    // Returning false leaves the key to the caller, as while the mouse is captured or the frame is
    // disabled or minimized.
    if (!viewer || viewer->client != message.window || GetCapture() || !IsWindowEnabled(viewer->frame) ||
        IsIconic(viewer->frame))
        return false;
    MenuBar *const bar = menuBarFor(program, *viewer);
    if (!bar) return false;
    // A window may use the bar of the main one, but not while that waits for it.
    const Viewer &main = program.viewers.main();
    const bool onlyEdits = bar == main.menu.bar.get() && !IsWindowEnabled(main.frame);
    // The editing command goes first. If it is 0 or disabled, the key still gets its chance in the
    // bar.
    for (const int command :
         {editingCommand(message), onlyEdits ? 0 : bar->withKeys(modifiersOf(message), key)}) {
        if (!command || !isCommandEnabled(program, *viewer, *bar, command)) continue;
        const MenuEntry *const item = bar->item(command);
        tellChosen(program, *viewer, "",
                   item ? std::string(item->message) : std::string(nameOfMessage(command)));
        return true;
    }
    return false;
}

// ---- Help ----

// Commands of one kind share a text.
std::string menuHelp(int number) {
    struct {
        int first, last, shared;
    } constexpr kinds[] = {{229, 235, 228}, {250, 252, 249}, {491, 511, 156}};
    // For example 230 becomes 228. No shared number lies in one of the ranges, so later rounds
    // leave it alone.
    for (const auto &kind : kinds)
        if (number >= kind.first && number <= kind.last) number = kind.shared;
    const auto text = data::findText(data::TextBlock::run, static_cast<uint16_t>(number));
    return std::string(text.value_or(""));
}

std::string menuHelp(Viewer &viewer, int command) {
    const MenuEntry *const item = viewer.menu.bar ? viewer.menu.bar->item(command) : nullptr;
    // Numbers from 513 to 0xEFFF belong to bars, so one without an item has no help.
    if (!item) return command <= 512 || command > MenuBar::lastId ? menuHelp(command) : "";
    if (!item->help.empty() || !item->number) return item->help;
    return menuHelp(commandForState(viewer, item->number));
}

std::string menuHelp(Viewer &viewer, platform::Menu popup) {
    constexpr int firstPopupHelp = 512;
    constexpr int systemMenu = 521;
    if (popup == GetSystemMenu(viewer.frame, false)) return menuHelp(systemMenu);
    const MenuEntry *const entry = viewer.menu.bar ? viewer.menu.bar->popup(popup) : nullptr;
    if (!entry) return {};
    return !entry->help.empty() ? entry->help : entry->number ? menuHelp(firstPopupHelp + entry->number) : "";
}

} // namespace app
