/*
 * Gives each viewer its menu bar and keeps the window's menu in step with it. A block is read into
 * stored items, a `MenuBar` is built from these, and `updateMenuBar` hands its menu to the frame
 * or takes it away. While the screen is locked only a note is left that this has to be done later,
 * and the bar that the window may still have is kept alive until then.
 */
#include "app/shell/menus/viewer_menus.h"

#include "app/runtime/builtin.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/program.h"
#include "app/shell/viewers/placement.h"
#include "app/shell/viewers/viewer_settings.h"
#include "data/menu_blocks.h"
#include "engine/resources/resource_values.h"
#include "engine/resources/resources.h"
#include "engine/status.h"
#include "platform/menus.h"

namespace app {

namespace {

constexpr uint16_t usualBar = 800;

void setBar(Viewer &viewer, std::unique_ptr<MenuBar> bar) {
    ViewerMenu &own = viewer.menu;
    // With two changes under a locked screen, the first bar stays in `replaced` because the window
    // still has it. The second was never shown and goes when this function returns.
    std::unique_ptr<MenuBar> old = std::exchange(own.bar, std::move(bar));
    // The window may have it until the screen is unlocked.
    if (!own.replaced) own.replaced = std::move(old);
    updateMenuBar(viewer);
}

// By its frame: dialogs and shadowed windows have no room for a bar.
bool hasRoomForBar(const Viewer &viewer) {
    constexpr int shadowed = 3, dialog = 22, withoutMenu = 32;
    const auto description = describe(viewer.object);
    return description && description->borderStyle != shadowed && description->borderStyle != dialog &&
           description->captionBar != withoutMenu;
}

} // namespace

void readMenuBar(Program &program, Viewer &viewer) {
    // The mark works once: this reading is skipped and the next one happens again.
    if (std::exchange(viewer.menu.isKept, false)) return;
    engine::CallRecord &call = program.runtime.call;
    const engine::TemporaryValues values(call);
    const engine::Value named(
        static_cast<uint32_t>(CDBGETVALUE(call, viewer.object, data::property::menubar)));
    // If the property can't be read, it counts as naming no bar: the main viewer then gets the
    // usual one and any other viewer none.
    if (const engine::ResourceReference bar =
            call.status ? engine::ResourceReference() : resourceBehind(call, named))
        takeMenuBar(viewer, RESMGREXTRACT(call, bar));
    else if (&viewer == &program.viewers.main())
        takeMenuBar(viewer, data::menuBarBlock(usualBar));
    else
        setBar(viewer, nullptr);
}

void takeMenuBar(Viewer &viewer, std::span<const std::byte> block) {
    auto stored = readMenuBar(block);
    if (!stored) showError(engine::status::damaged, platform::MB_OK | platform::MB_ICONEXCLAMATION);
    // Asked after the message box, since the viewer need not be open any more by then.
    if (!viewer.isOpen()) return;
    // A damaged block leaves an empty bar, so nothing of the former one stays behind.
    viewer.menu.stored = stored ? std::move(*stored) : std::vector<StoredMenuItem>();
    restoreMenuBar(viewer);
}

void restoreMenuBar(Viewer &viewer) {
    // Builds from the stored items again, so changes made only to the old bar are gone.
    setBar(viewer, std::make_unique<MenuBar>(viewer.menu.stored));
}

void showMenuBar(Viewer &viewer, bool on) {
    viewer.menu.isHidden = !on;
    updateMenuBar(viewer);
}

void updateMenuBar(Viewer &viewer) {
    ViewerMenu &own = viewer.menu;
    // Set and cleared here alike, so an update that goes through also settles one postponed
    // earlier.
    viewer.placement.postponed.menuBar = viewer.screen.isLocked;
    if (viewer.screen.isLocked || viewer.isChild()) return;
    const bool shows =
        own.bar && !own.isHidden && GetMenuItemCount(own.bar->menu) > 0 && hasRoomForBar(viewer);
    const platform::Menu menu = shows ? own.bar->menu : platform::Menu();
    // No menu before and none now: the frame and its layout stay untouched, and no window holds
    // the replaced bar.
    if (!menu && !GetMenu(viewer.frame)) return own.replaced.reset();
    // Noted before `SetMenu`, because a bar that comes or goes changes the space inside the frame.
    const platform::Size room = viewer.layout.room;
    SetMenu(viewer.frame, menu);
    // Only now has the window let go of the old menu.
    own.replaced.reset();
    if (viewer.isOpen()) keepRoom(viewer, room);
}

// A viewer whose own bar is absent or empty uses that of the main viewer, even if its own is
// merely hidden or not. The result can be null when the main viewer has no bar either.
MenuBar *menuBarFor(Program &program, Viewer &viewer) {
    const MenuBar *const own = viewer.menu.bar.get();
    const bool hasMenus = own && GetMenuItemCount(own->menu) > 0;
    return (hasMenus ? viewer : program.viewers.main()).menu.bar.get();
}

} // namespace app
