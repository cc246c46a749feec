/*
 * Holds the records of menus in one table and carries out the calls that make, change, query and
 * destroy them. A handle is looked up anew by findMenu, and findItem turns an item number into a
 * MenuPlace, record and index, on which the other calls work. New content passes through makeItem,
 * which decides what kind of item it becomes and refuses cycles. Inserting or removing an item
 * first closes an open popup that shows the menu, since its layout goes by index; changes in place
 * only repaint.
 */
#include "platform/frames/frame.h"
#include "platform/machine.h"
#include "platform/menus/menu_record.h"
#include "platform/menus/menu_tracking.h"
#include "platform/tasks.h"
#include "platform/window_record.h"

#include <algorithm>

namespace platform {

namespace {

struct Menus {
    HandleTable<MenuRecord> table;
};

// Made with a task's first menu: what is left of them goes with the task.
struct MenusOfTask {
    MenusOfTask() {
        // The handles are gathered first, so the table does not change while it is walked. A popup
        // may be in the list and go with its holder before its turn comes; DestroyMenu then
        // answers false and nothing is lost.
        atTaskEnd([] {
            std::vector<Menu> left;
            shared<Menus>().table.forEach([&](uint16_t number, const MenuRecord &menu) {
                if (menu.task == GetCurrentTask()) left.push_back(Menu(number));
            });
            for (const Menu menu : left) DestroyMenu(menu);
        });
    }
};

// A menu must not open itself, however deep.
bool holds(const MenuRecord *menu, const MenuRecord &wanted) {
    // A stale popup gives a null record, which holds nothing. If A opens B and B opens C, putting
    // A into C calls this with A and C, goes down through B, meets C and answers true. As makeItem
    // asks here before each new popup item, the recursion ends.
    return menu == &wanted || (menu && std::ranges::any_of(menu->items, [&](const MenuItem &item) {
                                   return item.is(MF_POPUP) && holds(findMenu(item.popup), wanted);
                               }));
}

// The flags an item stores. MF_BYPOSITION and other bits that only direct a call fall away.
constexpr unsigned kept = MF_GRAYED | MF_DISABLED | MF_BITMAP | MF_CHECKED | MF_POPUP | MF_MENUBARBREAK |
                          MF_MENUBREAK | MF_OWNERDRAW | MF_SEPARATOR | MF_HELP;

// Nothing when the popup is stale or holds the menu itself.
std::optional<MenuItem> makeItem(const MenuRecord &menu, unsigned flags, unsigned id,
                                 const MenuContent &content) {
    MenuItem item{flags & kept, id, {}, content};
    if (item.is(MF_POPUP)) {
        item.popup = Menu(static_cast<uint16_t>(id));
        const MenuRecord *const popup = findMenu(item.popup);
        // An item without text, bitmap, owner drawing or command becomes a separator, even if
        // MF_SEPARATOR was not given.
        if (!popup || holds(popup, menu)) return std::nullopt;
    } else if (!item.is(MF_BITMAP | MF_OWNERDRAW) && content.text().empty() && !id) {
        item.flags |= MF_SEPARATOR;
    }
    return item;
}

// Changes the bits of `mask`; answers the old ones.
int setState(Menu menu, int item, unsigned flags, unsigned mask) {
    const MenuPlace place = findItem(menu, item, flags);
    if (!place) return -1;
    const unsigned old = place.item().flags;
    // Bits outside the mask stay, and MF_BYPOSITION in `flags` does no harm. With 0x0009 stored,
    // unchecking leaves 0x0001 and answers 0x0008.
    place.item().flags = (old & ~mask) | (flags & mask);
    if (place.item().flags != old) repaintOpenMenus();
    return static_cast<int>(old & mask);
}

} // namespace

MenuRecord *findMenu(Menu menu) {
    return shared<Menus>().table.find(menu.number());
}

MenuPlace findItem(Menu menu, int item, unsigned flags) {
    MenuRecord *record = findMenu(menu);
    if (!record) return {};
    if (flags & MF_BYPOSITION) {
        if (item < 0 || static_cast<size_t>(item) >= record->items.size()) return {};
        return {record, static_cast<size_t>(item)};
    }
    // Searches depth first, so of equal commands the first in order wins. A popup item is entered
    // but never matched by its own id, and separators are passed over; both can be found by
    // position only. The place names the record that really holds the item, which may be a
    // popup's, and is good only until that record's items change.
    for (size_t i = 0; i < record->items.size(); ++i) {
        const MenuItem &candidate = record->items[i];
        if (candidate.is(MF_POPUP)) {
            if (const MenuPlace inside = findItem(candidate.popup, item, flags)) return inside;
        } else if (candidate.id == static_cast<unsigned>(item) && !candidate.is(MF_SEPARATOR)) {
            return {record, i};
        }
    }
    return {};
}

Menu CreateMenu() {
    own<MenusOfTask>();
    auto record = std::make_unique<MenuRecord>();
    record->task = GetCurrentTask();
    return Menu(shared<Menus>().table.add(std::move(record)));
}

Menu CreatePopupMenu() {
    return CreateMenu();
}

bool DestroyMenu(Menu menu) {
    // The session compares record addresses, so it must be told while the record still exists. The
    // record then leaves the table before its popups are destroyed in turn.
    if (const MenuRecord *known = findMenu(menu)) closeIfOpen(*known);
    const std::unique_ptr<MenuRecord> record = shared<Menus>().table.remove(menu.number());
    if (!record) return false;
    for (const MenuItem &item : record->items)
        if (item.is(MF_POPUP)) DestroyMenu(item.popup);
    return true;
}

bool IsMenu(Menu menu) {
    return findMenu(menu);
}

bool InsertMenu(Menu menu, int item, unsigned flags, unsigned id, const MenuContent &content) {
    MenuRecord *record = findMenu(menu);
    if (!record) return false;
    MenuPlace place = findItem(menu, item, flags);
    if (!place) {
        // By position, a missing place appends: 7 in a menu of three items becomes index 3. By
        // command only -1 appends, and an unknown command fails.
        if (!(flags & MF_BYPOSITION) && item != -1) return false;
        place = {record, record->items.size()};
    }
    const std::optional<MenuItem> made = makeItem(*place.menu, flags, id, content); // it may lie in a popup
    if (!made) return false;
    closeIfOpen(*place.menu);
    place.menu->items.insert(place.menu->items.begin() + static_cast<std::ptrdiff_t>(place.index), *made);
    return true;
}

bool AppendMenu(Menu menu, unsigned flags, unsigned id, const MenuContent &content) {
    return InsertMenu(menu, -1, flags | MF_BYPOSITION, id, content);
}

bool ModifyMenu(Menu menu, int item, unsigned flags, unsigned id, const MenuContent &content) {
    const MenuPlace place = findItem(menu, item, flags);
    const std::optional<MenuItem> made = place ? makeItem(*place.menu, flags, id, content) : std::nullopt;
    if (!made) return false;
    const MenuItem old = std::exchange(place.item(), *made);
    // The old popup goes only when the new item does not open it too; otherwise changing just the
    // text of a popup item would destroy its menu.
    if (old.is(MF_POPUP) && old.popup != made->popup) DestroyMenu(old.popup);
    repaintOpenMenus();
    return true;
}

bool RemoveMenu(Menu menu, int item, unsigned flags) {
    const MenuPlace place = findItem(menu, item, flags);
    if (!place) return false;
    closeIfOpen(*place.menu);
    place.menu->items.erase(place.menu->items.begin() + static_cast<std::ptrdiff_t>(place.index));
    return true;
}

bool DeleteMenu(Menu menu, int item, unsigned flags) {
    const MenuPlace place = findItem(menu, item, flags);
    if (!place) return false;
    // After this the item holds a stale popup until RemoveMenu finds the same item again and
    // erases it.
    if (place.item().is(MF_POPUP)) DestroyMenu(place.item().popup);
    return RemoveMenu(menu, item, flags);
}

bool ChangeMenu(Menu menu, int item, const MenuContent &content, unsigned id, unsigned flags) {
    // MF_APPEND has the value of MF_OWNERDRAW and MF_CHANGE that of MF_HILITE, so the action bit
    // is taken out before the flags go on to the item. MF_INSERT is 0 and can't be tested, hence
    // the last line.
    if (flags & MF_APPEND) return AppendMenu(menu, flags & ~MF_APPEND, id, content);
    if (flags & MF_DELETE) return DeleteMenu(menu, item, flags);
    if (flags & MF_CHANGE) return ModifyMenu(menu, item, flags & ~MF_CHANGE, id, content);
    if (flags & MF_REMOVE) return RemoveMenu(menu, item, flags);
    return InsertMenu(menu, item, flags, id, content);
}

int CheckMenuItem(Menu menu, int item, unsigned flags) {
    return setState(menu, item, flags, MF_CHECKED);
}

int EnableMenuItem(Menu menu, int item, unsigned flags) {
    return setState(menu, item, flags, MF_GRAYED | MF_DISABLED);
}

int GetMenuState(Menu menu, int item, unsigned flags) {
    const MenuPlace place = findItem(menu, item, flags);
    if (!place) return -1;
    const MenuItem &found = place.item();
    if (!found.is(MF_POPUP)) return static_cast<int>(found.flags);
    // Flags above the low byte give way to the count: a plain popup of five items answers 0x0510.
    return static_cast<int>((found.flags & 0xFF) | static_cast<unsigned>(GetMenuItemCount(found.popup)) << 8);
}

std::string GetMenuString(Menu menu, int item, unsigned flags) {
    const MenuPlace place = findItem(menu, item, flags);
    return place ? place.item().content.text() : std::string();
}

int GetMenuItemCount(Menu menu) {
    const MenuRecord *record = findMenu(menu);
    return record ? static_cast<int>(record->items.size()) : -1;
}

int GetMenuItemID(Menu menu, int position) {
    const MenuPlace place = findItem(menu, position, MF_BYPOSITION);
    return place && !place.item().is(MF_POPUP) ? static_cast<int>(place.item().id) : -1;
}

Menu GetSubMenu(Menu menu, int position) {
    // Items without MF_POPUP have an empty popup, so no test of the flag is needed.
    const MenuPlace place = findItem(menu, position, MF_BYPOSITION);
    return place ? place.item().popup : Menu();
}

Menu GetMenu(Window window) {
    const WindowRecord *record = findWindow(window);
    return record ? record->menu() : Menu();
}

bool SetMenu(Window window, Menu menu) {
    WindowRecord *record = findWindow(window);
    // Menu 0 passes and takes the bar away; a stale menu is refused before anything changes.
    if (!record || record->isChild() || (menu && !IsMenu(menu))) return false;
    record->menuOrId = menu;
    changeFrame(window);
    return true;
}

void DrawMenuBar(Window window) {
    changeFrame(window);
}

} // namespace platform
