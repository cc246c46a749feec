// Menu bars as books, files and the system store them. There are two layouts; both are read into one form.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace app {

struct StoredMenuItem {
    std::string text;                  // "&Open...\tCtrl+O"; empty, and no popup: a line between items
    std::string message;               // which an item sends, or the name of a popup; empty: none
    std::string help;                  // for the status bar; empty: that of its message
    unsigned flags = 0;                // as the platform has them (MF_)
    uint8_t modifiers = 0, key = 0;    // that choose it: Alt 1, Shift 2, Ctrl 4; 0: none
    std::vector<StoredMenuItem> items; // of a popup
};

// `block` is the whole resource, header included: the offsets in it count from there. Nothing: it is damaged,
// or of a layout that nobody knows.
std::optional<std::vector<StoredMenuItem>> readMenuBar(std::span<const std::byte> block);

// The name that a text of a menu stands for: "Save &As...\tF12" is SaveAs.
std::string cleanMenuName(std::string_view text);

} // namespace app
