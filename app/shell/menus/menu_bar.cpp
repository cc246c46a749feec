/*
 * Builds a Windows menu from stored items and remembers beside it what Windows doesn't: the
 * message, help and number of each entry, and the keys that stand for an item. Items are found by
 * their id, popups by their handle, so whatever is inserted or removed has to go through MenuBar
 * for these tables to match the menu. A MenuPlace is only a menu with a position in it, and
 * another item may be there after a change. Searches walk the menu itself and look up entries on
 * the way.
 */
#include "app/shell/menus/menu_bar.h"

#include "data/lookup.h"
#include "platform/menus.h"
#include "platform/text.h"

#include <algorithm>

namespace app {

using platform::Menu;

// An unknown name gives 0, here and for menus.
uint16_t numberOfMessage(std::string_view name) {
    const data::Symbol *const symbol = data::findSymbol(data::SymbolTable::messages, name);
    return symbol ? symbol->number : uint16_t{0};
}
uint16_t numberOfMenu(std::string_view name) {
    const data::Symbol *const symbol = data::findSymbol(data::SymbolTable::menus, name);
    return symbol ? symbol->number : uint16_t{0};
}
std::string_view nameOfMessage(int number) {
    const data::Symbol *const symbol =
        number < MenuBar::firstId
            ? data::findSymbol(data::SymbolTable::messages, static_cast<uint16_t>(number))
            : nullptr;
    return symbol ? symbol->name : std::string_view();
}

// ---- Places ----

Menu MenuPlace::popup() const {
    return GetSubMenu(menu, position);
}
int MenuPlace::id() const {
    return GetMenuItemID(menu, position);
}
bool MenuPlace::isSeparator() const {
    // Popups must be ruled out first: for them Windows puts the number of items into the high byte
    // of the state, and 8 items would look like MF_SEPARATOR.
    return !popup() && GetMenuState(menu, position, platform::MF_BYPOSITION) & platform::MF_SEPARATOR;
}
std::string MenuPlace::text() const {
    return GetMenuString(menu, position, platform::MF_BYPOSITION);
}
std::string MenuPlace::cleanText() const {
    return cleanMenuName(text());
}

// ---- Making and changing it ----

MenuBar::MenuBar(std::span<const StoredMenuItem> items) : menu(platform::CreateMenu()) {
    add(menu, items);
}
MenuBar::~MenuBar() {
    DestroyMenu(menu); // in vain when its window has gone and taken it along
}

void MenuBar::add(Menu to, std::span<const StoredMenuItem> items) {
    // Position -1 appends, so whatever has just been inserted is the last item of the menu.
    const MenuPlace end{to, -1};
    for (const StoredMenuItem &item : items) {
        if (item.flags & platform::MF_POPUP) {
            // The contents are added only if the popup is there; otherwise they are left out with
            // it.
            if (insertPopup(end, item.text, {item.message, item.help, numberOfMenu(item.message)},
                            item.flags))
                add(GetSubMenu(to, GetMenuItemCount(to) - 1), item.items);
            continue;
        }
        insertItem(end, item.text, {item.message, item.help, numberOfMessage(item.message)}, item.flags);
        // If several items want the same keys, the first one keeps them.
        if (item.modifiers)
            keys_.try_emplace({item.modifiers, item.key}, GetMenuItemID(to, GetMenuItemCount(to) - 1));
    }
}

// Numbers of items that have gone are used again only when there are no others: a click on one may still
// wait.
int MenuBar::newId() {
    // All ids are in use. The loop below relies on this check, as it would never end otherwise.
    if (items_.size() > static_cast<size_t>(lastId - firstId)) return 0;
    while (items_.contains(nextId_)) nextId_ = nextId_ == lastId ? firstId : nextId_ + 1;
    // After the last id it starts again at the first.
    return std::exchange(nextId_, nextId_ == lastId ? firstId : nextId_ + 1);
}

bool MenuBar::insertItem(const MenuPlace &before, const std::string &text, MenuEntry entry, unsigned flags) {
    flags |= platform::MF_BYPOSITION;
    // An item without text becomes a separator, which uses up no id and has no entry.
    if (text.empty() || flags & platform::MF_SEPARATOR)
        return InsertMenu(before.menu, before.position, flags | platform::MF_SEPARATOR, 0);
    const int id = newId();
    if (!id || !InsertMenu(before.menu, before.position, flags, static_cast<unsigned>(id), text))
        return false;
    items_.emplace(id, std::move(entry));
    return true;
}

bool MenuBar::insertPopup(const MenuPlace &before, const std::string &text, MenuEntry entry, unsigned flags) {
    const Menu popup = platform::CreatePopupMenu();
    if (popup && InsertMenu(before.menu, before.position,
                            flags | platform::MF_BYPOSITION | platform::MF_POPUP, popup.number(), text)) {
        // Windows may give a new popup the handle of one that has gone; the new entry then
        // replaces the old.
        popups_.insert_or_assign(popup, std::move(entry));
        return true;
    }
    // No menu has taken the popup over, so nobody else would destroy it.
    DestroyMenu(popup);
    return false;
}

void MenuBar::remove(const MenuPlace &place) {
    // Must come first: it reads ids and popups from the menu, and they are gone after the
    // deletion.
    forget(place);
    DeleteMenu(place.menu, place.position, platform::MF_BYPOSITION);
}

void MenuBar::forget(const MenuPlace &place) {
    if (const Menu popup = place.popup()) {
        // Everything inside a popup goes with it, at any depth.
        for (int i = GetMenuItemCount(popup) - 1; i >= 0; --i) forget({popup, i});
        popups_.erase(popup);
        return;
    }
    const int id = place.id();
    items_.erase(id);
    // The id may be given out again, and keys left behind would then set off another item.
    std::erase_if(keys_, [&](const auto &keys) { return keys.second == id; });
}

// ---- Finding ----

MenuEntry *MenuBar::item(int id) {
    const auto found = items_.find(id);
    return found == items_.end() ? nullptr : &found->second;
}
MenuEntry *MenuBar::popup(Menu popup) {
    const auto found = popups_.find(popup);
    return found == popups_.end() ? nullptr : &found->second;
}
MenuEntry *MenuBar::entry(const MenuPlace &place) {
    const Menu opened = place.popup();
    return opened ? popup(opened) : item(place.id());
}

int MenuBar::withKeys(uint8_t modifiers, uint8_t key) const {
    // 0 means that no item has these keys.
    const auto found = keys_.find({modifiers, key});
    return found == keys_.end() ? 0 : found->second;
}

bool MenuBar::hasHelpMenu() const {
    static const uint16_t help = numberOfMenu("help");
    return std::ranges::any_of(popups_, [](const auto &popup) { return popup.second.number == help; });
}

MenuPlace MenuBar::in(Menu menu, std::string_view name) {
    const std::string wanted = cleanMenuName(name);
    if (wanted.empty()) return {};
    // Looks only at this menu, not into its popups. The first pass compares message names and the
    // second the visible texts, so a matching name wins even if an item further up shows the same
    // text.
    const int count = GetMenuItemCount(menu);
    for (int i = 0; i < count; ++i)
        if (const MenuEntry *const found = entry(MenuPlace{menu, i});
            found && platform::lstrcmpi(found->message, wanted) == 0)
            return {menu, i};
    for (int i = 0; i < count; ++i)
        if (platform::lstrcmpi(MenuPlace{menu, i}.cleanText(), wanted) == 0) return {menu, i};
    return {};
}

namespace {

// The first place in a menu and its popups that is meant.
template<class Is>
MenuPlace findPlace(Menu menu, Is is) {
    const int count = GetMenuItemCount(menu);
    for (int i = 0; i < count; ++i) {
        const MenuPlace place{menu, i};
        // A popup is tried before its contents, and these before what follows it.
        if (is(place)) return place;
        if (const Menu popup = place.popup())
            if (const MenuPlace found = findPlace(popup, is)) return found;
    }
    return {};
}

} // namespace

MenuPlace MenuBar::below(Menu menu, std::string_view name) {
    const std::string wanted = cleanMenuName(name);
    if (wanted.empty()) return {};
    // Unlike in(), this searches at every depth and finds only items: a popup has no id of its
    // own, so no entry turns up for it, and the second search leaves popups out expressly.
    const MenuPlace found = findPlace(menu, [&](const MenuPlace &place) {
        const MenuEntry *const entry = item(place.id());
        return entry && platform::lstrcmpi(entry->message, wanted) == 0;
    });
    return found ? found : findPlace(menu, [&](const MenuPlace &place) {
        return !place.popup() && platform::lstrcmpi(place.cleanText(), wanted) == 0;
    });
}

MenuPlace MenuBar::withId(int id) const {
    return findPlace(menu, [&](const MenuPlace &place) { return place.id() == id; });
}
MenuPlace MenuBar::ofPopup(Menu popup) const {
    return findPlace(menu, [&](const MenuPlace &place) { return place.popup() == popup; });
}

} // namespace app
