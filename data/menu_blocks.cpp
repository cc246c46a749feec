/*
 * Builds the resource block of one menu bar from the rows that the table of menus has for it. The
 * rows are collected first, because their number fixes where the texts begin: behind the header,
 * the bar record and the items. While the items are made, their texts pile up in one string, and
 * each item keeps 16-bit offsets from the start of the block. At last the block is allocated in
 * its full size and the pieces are laid into it.
 */
#include "data/menu_blocks.h"

#include "data/menus.h"
#include "data/records.h"

#include <algorithm>
#include <iterator>
#include <new>
#include <string>

namespace data {

namespace {

constexpr std::uint16_t popup = 0x10, lastOfLevel = 0x80, separator = 0x800;

} // namespace

std::vector<std::byte> menuBarBlock(std::uint16_t bar) {
    std::vector<MenuRow> rows;
    std::ranges::copy_if(menus, std::back_inserter(rows), [&](const MenuRow &row) { return row.bar == bar; });
    if (rows.empty()) return {};

    const std::size_t textsBegin = sizeof(ResourceData) + sizeof(MenuBar) + rows.size() * sizeof(MenuBarItem);
    std::string texts;
    const auto placeOf = [&](std::string_view text) {
        const std::size_t place = textsBegin + texts.size();
        texts.append(text).push_back('\0');
        return static_cast<std::uint16_t>(place);
    };
    std::vector<MenuBarItem> items;
    for (auto row = rows.begin(); row != rows.end(); ++row) {
        // Rows of one menu may have those of others between them, so the later rows are searched
        // for the same menu instead of looking at the next one.
        const bool isLast =
            std::none_of(row + 1, rows.end(), [&](const MenuRow &later) { return later.menu == row->menu; });
        MenuBarItem &item = items.emplace_back();
        item.text = placeOf(row->text);
        // Offset 0 lies in the header, so it can mean that there is no text.
        item.message = row->message.empty() ? std::uint16_t{0} : placeOf(row->message);
        item.help = row->help.empty() ? std::uint16_t{0} : placeOf(row->help);
        item.flags = static_cast<std::uint16_t>((row->kind == MenuRowKind::popup ? popup : 0) |
                                                (row->kind == MenuRowKind::separator ? separator : 0) |
                                                (isLast ? lastOfLevel : 0));
        item.modifiers = row->modifiers;
        item.key = row->key;
    }

    std::vector<std::byte> block(textsBegin + texts.size());
    auto *const header = new (block.data()) ResourceData;
    header->format = 513;
    header->type = 3;
    header->size = static_cast<std::uint32_t>(block.size());
    auto *const stored = new (block.data() + sizeof(ResourceData)) MenuBar{};
    stored->layout = 1;
    stored->spare[0] = 3; // files of menu bars are known by these two
    stored->spare[2] = 1;
    stored->count = static_cast<std::int16_t>(items.size());
    std::ranges::copy(items, stored->items(items.size()).begin());
    std::ranges::copy(std::as_bytes(std::span(texts)),
                      block.begin() + static_cast<std::ptrdiff_t>(textsBegin));
    return block;
}

} // namespace data
