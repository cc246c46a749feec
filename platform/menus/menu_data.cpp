// Menus as they are stored in programs and books. A header of two words, version 0 and the distance from its
// end to the first item; then items: flags (2 bytes), command (2 bytes, absent for popups), text closed with
// NUL. The items of a popup follow it; flag 0x80 marks the last item of each level.
#include "platform/menus.h"

#include <algorithm>

namespace platform {

namespace {

constexpr unsigned lastItem = 0x80;
constexpr int deepest = 32;

class MenuReader {
public:
    explicit MenuReader(std::span<const std::byte> data) : data_(data) {}

    bool readHeader() {
        const std::optional<unsigned> version = word(), offset = word();
        return version == 0u && offset && skip(*offset);
    }

    // False when the data end too early or are nested too deep.
    bool readLevel(Menu menu, int depth) {
        while (depth < deepest) {
            const std::optional<unsigned> flags = word();
            if (!flags) return false;
            unsigned id = 0;
            if (!(*flags & MF_POPUP)) {
                const std::optional<unsigned> command = word();
                if (!command) return false;
                id = *command;
            }
            const std::optional<std::string_view> label = text();
            if (!label) return false;
            if (*flags & MF_POPUP) {
                const Menu popup = CreatePopupMenu();
                if (!AppendMenu(menu, *flags & ~lastItem, popup.number(), *label)) {
                    DestroyMenu(popup);
                    return false;
                }
                if (!readLevel(popup, depth + 1)) return false;
            } else {
                AppendMenu(menu, *flags & ~lastItem, id, *label);
            }
            if (*flags & lastItem) return true;
        }
        return false;
    }

private:
    std::optional<unsigned> word() {
        if (data_.size() < 2) return std::nullopt;
        const unsigned value = std::to_integer<unsigned>(data_[0]) | std::to_integer<unsigned>(data_[1]) << 8;
        skip(2);
        return value;
    }
    std::optional<std::string_view> text() {
        const auto end = std::ranges::find(data_, std::byte{0});
        if (end == data_.end()) return std::nullopt;
        const std::string_view found(reinterpret_cast<const char *>(data_.data()),
                                     static_cast<size_t>(end - data_.begin()));
        skip(found.size() + 1);
        return found;
    }
    bool skip(size_t bytes) {
        if (bytes > data_.size()) return false;
        data_ = data_.subspan(bytes);
        return true;
    }

    std::span<const std::byte> data_;
};

} // namespace

Menu LoadMenuIndirect(std::span<const std::byte> data) {
    MenuReader reader(data);
    if (!reader.readHeader()) return {};
    const Menu menu = CreateMenu();
    if (!reader.readLevel(menu, 0)) {
        DestroyMenu(menu);
        return {};
    }
    return menu;
}

} // namespace platform
