// A menu bar, and what scripts know of its items: by which names, and which message each one sends.
//
// The menu itself belongs to the platform and is the only place where texts, marks and order stand. Its items
// have numbers between those of messages (up to 512) and those of the system (from 0xF000).
#pragma once

#include "app/shell/menus/stored_menus.h"
#include "platform/handles.h"

#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace app {

// An item or a popup.
struct MenuEntry {
    std::string message; // which an item sends; the name of a popup
    std::string help;    // for the status bar; empty: that of the message
    uint16_t number = 0; // of the message, or of the popup's name; 0: a script's own
};

// Where an item or popup stands.
struct MenuPlace {
    platform::Menu menu;
    int position = 0;

    explicit operator bool() const { return static_cast<bool>(menu); }
    platform::Menu popup() const; // 0: it is none
    int id() const;               // -1: it is a popup
    bool isSeparator() const;
    std::string text() const;
    std::string cleanText() const;
};

class MenuBar {
public:
    static constexpr int firstId = 513, lastId = 0xEFFF;

    // An empty bar, or one with these items.
    explicit MenuBar(std::span<const StoredMenuItem> items = {});
    ~MenuBar();
    MenuBar(const MenuBar &) = delete;
    MenuBar &operator=(const MenuBar &) = delete;

    const platform::Menu menu;
    bool isChanged = false; // by a script

    // Null: a line between items, or nothing of this bar.
    MenuEntry *item(int id);
    MenuEntry *popup(platform::Menu popup);
    MenuEntry *entry(const MenuPlace &place);
    // The item that these keys choose, or 0.
    int withKeys(uint8_t modifiers, uint8_t key) const;
    bool hasHelpMenu() const;

    // By the name of the message, or else by the text; letter case is ignored. `in` looks in one menu,
    // `below` also in its popups, and finds only items.
    MenuPlace in(platform::Menu menu, std::string_view name);
    MenuPlace below(platform::Menu menu, std::string_view name);
    MenuPlace withId(int id) const;
    MenuPlace ofPopup(platform::Menu popup) const;

    // Both put something before a place, or at the end of the menu for position -1. An item without a text is
    // a line. False: there is no room.
    bool insertItem(const MenuPlace &before, const std::string &text, MenuEntry entry, unsigned flags = 0);
    bool insertPopup(const MenuPlace &before, const std::string &text, MenuEntry entry, unsigned flags = 0);
    void remove(const MenuPlace &place); // with all below it

private:
    struct Keys {
        uint8_t modifiers, key;
        friend auto operator<=>(const Keys &, const Keys &) = default;
    };
    void add(platform::Menu to, std::span<const StoredMenuItem> items);
    int newId();
    void forget(const MenuPlace &place);

    std::map<int, MenuEntry> items_; // by their numbers
    std::map<platform::Menu, MenuEntry> popups_;
    std::map<Keys, int> keys_;
    int nextId_ = firstId;
};

// The number of a name among messages or menus, 0 when it has none, and the name of a message, or nothing.
uint16_t numberOfMessage(std::string_view name);
uint16_t numberOfMenu(std::string_view name);
std::string_view nameOfMessage(int number);

} // namespace app
