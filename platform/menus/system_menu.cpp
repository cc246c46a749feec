/*
 * Builds a window's system menu on first request, keeps its handle in the window's record and
 * greys the commands that do not fit the window's present state. The rows are chosen from the
 * style once, when the menu is made; a later style change alters only what is greyed until a reset
 * discards the menu.
 */
#include "platform/menus/menu_record.h"
#include "platform/window_record.h"

namespace platform {

namespace {

constexpr uint32_t changesSize = WS_THICKFRAME | WS_MINIMIZEBOX | WS_MAXIMIZEBOX;

// A window whose size never changes can only be moved and closed.
Menu makeSystemMenu(const WindowRecord &window) {
    struct Row {
        unsigned command;
        const char *text;
        bool always;
    };
    constexpr Row rows[] = {{SC_RESTORE, "&Restore", false},
                            {SC_MOVE, "&Move", true},
                            {SC_SIZE, "&Size", false},
                            {SC_MINIMIZE, "Mi&nimize", false},
                            {SC_MAXIMIZE, "Ma&ximize", false},
                            {0, "", false},
                            {SC_CLOSE, "&Close\tAlt+F4", true},
                            {0, "", false},
                            {SC_TASKLIST, "S&witch To...\tCtrl+Esc", false}};
    const Menu menu = CreatePopupMenu();
    // One of the three style bits is enough for all rows: with only WS_MINIMIZEBOX, Size and
    // Maximize are added too, and updateSystemMenu greys them.
    for (const Row &row : rows)
        if (row.always || window.style & changesSize) AppendMenu(menu, MF_STRING, row.command, row.text);
    if (MenuRecord *record = findMenu(menu)) record->isSystemMenu = true;
    return menu;
}

} // namespace

Menu GetSystemMenu(Window window, bool reset) {
    WindowRecord *record = findWindow(window);
    if (!record) return {};
    if (reset) {
        // The record is emptied before the menu is destroyed, so it does not name a dying menu.
        // The next call without reset builds a new one.
        DestroyMenu(std::exchange(record->systemMenu, {}));
        return {};
    }
    // Also replaces a menu that was destroyed elsewhere.
    if (!IsMenu(record->systemMenu)) record->systemMenu = makeSystemMenu(*record);
    return record->systemMenu;
}

void updateSystemMenu(Window window) {
    const WindowRecord *record = findWindow(window);
    if (!record) return;
    // Both can hold at once, and iconic then wins: Move and Maximize are allowed despite
    // WS_MAXIMIZE, the latter if its box exists.
    const bool iconic = record->isIconic(), zoomed = record->style & WS_MAXIMIZE;
    const auto allow = [&](unsigned command, bool allowed) {
        EnableMenuItem(record->systemMenu, static_cast<int>(command), allowed ? MF_ENABLED : MF_GRAYED);
    };
    allow(SC_RESTORE, iconic || zoomed);
    allow(SC_MOVE, iconic || !zoomed);
    allow(SC_SIZE, record->style & WS_THICKFRAME && !iconic && !zoomed);
    allow(SC_MINIMIZE, record->style & WS_MINIMIZEBOX && !iconic);
    allow(SC_MAXIMIZE, record->style & WS_MAXIMIZEBOX && (iconic || !zoomed));
}

} // namespace platform
