// Menus: bars, popups and their items.
//
// A menu belongs to the task that made it and goes with it, with the window it is attached to, or with the
// menu that holds it as a popup. Calls fail for a stale menu or a missing item; nothing is changed then.
//
// While a menu is open its window gets WM_INITMENU, WM_INITMENUPOPUP before a popup shows, WM_MENUSELECT for
// each item passed, and after it has closed WM_COMMAND by post. So item states may be set in
// WM_INITMENUPOPUP.
#pragma once

#include "platform/geometry.h"
#include "platform/handles.h"
#include "platform/messages.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace platform {

constexpr unsigned MF_ENABLED = 0;
constexpr unsigned MF_STRING = 0;
constexpr unsigned MF_GRAYED = 0x0001;
constexpr unsigned MF_DISABLED = 0x0002;
constexpr unsigned MF_BITMAP = 0x0004;
constexpr unsigned MF_CHECKED = 0x0008;
constexpr unsigned MF_POPUP = 0x0010;
constexpr unsigned MF_MENUBARBREAK = 0x0020; // a new column, with a line between
constexpr unsigned MF_MENUBREAK = 0x0040;    // a new column
constexpr unsigned MF_HILITE = 0x0080;
constexpr unsigned MF_OWNERDRAW = 0x0100;
constexpr unsigned MF_SEPARATOR = 0x0800;
constexpr unsigned MF_SYSMENU = 0x2000;     // WM_MENUSELECT: the item lies in the system menu
constexpr unsigned MF_HELP = 0x4000;        // at the right end of a bar
constexpr unsigned MF_MOUSESELECT = 0x8000; // WM_MENUSELECT: chosen with the mouse

// How `item` names an item: by its command, also inside popups, or by its place, from 0.
constexpr unsigned MF_BYCOMMAND = 0;
constexpr unsigned MF_BYPOSITION = 0x0400;

// What ChangeMenu does.
constexpr unsigned MF_INSERT = 0;
constexpr unsigned MF_CHANGE = 0x0080;
constexpr unsigned MF_APPEND = 0x0100;
constexpr unsigned MF_DELETE = 0x0200;
constexpr unsigned MF_REMOVE = 0x1000;

// What an item shows: a text ("&Open...\tCtrl+O": & marks the access key, a tab the key text), a bitmap with
// MF_BITMAP, or whatever the owner draws with MF_OWNERDRAW, for which the value is kept.
class MenuContent {
public:
    MenuContent() = default;
    template<class Text>
    requires std::is_convertible_v<Text, std::string_view> MenuContent(const Text &text)
        : text_(std::string_view(text)) {}
    MenuContent(Bitmap bitmap) : bitmap_(bitmap) {}
    static MenuContent drawnByOwner(MessageValue value) {
        MenuContent content;
        content.value_ = value;
        return content;
    }

    const std::string &text() const { return text_; }
    Bitmap bitmap() const { return bitmap_; }
    MessageValue value() const { return value_; }

private:
    std::string text_;
    Bitmap bitmap_;
    MessageValue value_;
};

Menu CreateMenu();
Menu CreatePopupMenu();
bool DestroyMenu(Menu menu); // its popups as well
bool IsMenu(Menu menu);

// A menu as it is stored: version and offset, then the items of each level (see menu_data.cpp). 0 when the
// data are not sound.
Menu LoadMenuIndirect(std::span<const std::byte> data);

// `id` is the command, or with MF_POPUP the number of the menu that opens. Position -1 appends.
bool InsertMenu(Menu menu, int item, unsigned flags, unsigned id, const MenuContent &content = {});
bool AppendMenu(Menu menu, unsigned flags, unsigned id = 0, const MenuContent &content = {});
bool ModifyMenu(Menu menu, int item, unsigned flags, unsigned id, const MenuContent &content = {});
bool RemoveMenu(Menu menu, int item, unsigned flags); // a popup stays alive
bool DeleteMenu(Menu menu, int item, unsigned flags); // a popup is destroyed
// The older form of all five.
bool ChangeMenu(Menu menu, int item, const MenuContent &content, unsigned id, unsigned flags);

// These two answer the old state, -1 for a missing item.
int CheckMenuItem(Menu menu, int item, unsigned flags);
int EnableMenuItem(Menu menu, int item, unsigned flags);
// -1 for a missing item; for a popup the high byte holds the number of its items.
int GetMenuState(Menu menu, int item, unsigned flags);
std::string GetMenuString(Menu menu, int item, unsigned flags); // with & and key text
int GetMenuItemCount(Menu menu);                                // -1 for a stale menu
int GetMenuItemID(Menu menu, int position);                     // -1 for a popup
Menu GetSubMenu(Menu menu, int position);                       // 0 unless it is a popup

Menu GetMenu(Window window);
bool SetMenu(Window window, Menu menu); // lays the frame out anew; the old menu lives on
void DrawMenuBar(Window window);        // after changes to an attached bar

// The window's own copy of the system menu; `reset` gives the standard one back and answers 0.
Menu GetSystemMenu(Window window, bool reset);

constexpr unsigned TPM_LEFTBUTTON = 0;
constexpr unsigned TPM_RIGHTBUTTON = 2; // this button chooses, too
constexpr unsigned TPM_LEFTALIGN = 0;   // the point is the popup's left, middle or right
constexpr unsigned TPM_CENTERALIGN = 4;
constexpr unsigned TPM_RIGHTALIGN = 8;
// Shows a popup at a point of the screen and returns when it has closed; by then the window's WM_COMMAND is
// posted. A click inside `keepOpen` (screen coordinates) does not close it.
bool TrackPopupMenu(Menu menu, unsigned flags, int x, int y, Window window,
                    std::optional<Rect> keepOpen = std::nullopt);

} // namespace platform
