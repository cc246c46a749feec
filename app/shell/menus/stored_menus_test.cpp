/*
 * Checks the reader of stored menu bars against the system's own blocks, a small block of the
 * older layout built by hand, and thousands of damaged copies. The block built here serves twice:
 * its fields are checked one by one, and then it is one of the two that get damaged.
 */
#include "app/shell/menus/stored_menus.h"

#include "data/menu_blocks.h"
#include "platform/menus.h"

#include <gtest/gtest.h>

#include <random>

namespace app {
namespace {

TEST(StoredMenus, NamesAreWhatIsLeftOfATextWithoutSigns) {
    struct {
        const char *text, *name;
    } const cases[] = {
        {"Save &As...\tCtrl+Shift+S", "SaveAs"},
        {"&1 letter.qvn", "letterqvn"},
        {"_tool's 2", "_tool's2"},
        {"\tF3", ""},
    };
    for (const auto &one : cases) EXPECT_EQ(cleanMenuName(one.text), one.name);
}

TEST(StoredMenus, TheSystemsBarsCanBeRead) {
    const auto bar = readMenuBar(data::menuBarBlock(800));
    ASSERT_TRUE(bar);
    ASSERT_EQ(bar->size(), 6u);
    const StoredMenuItem &file = bar->front();
    EXPECT_EQ(file.message, "file");
    EXPECT_EQ(file.items.back().text, "E&xit");
    EXPECT_EQ(file.items[1].key, 'S');
    const StoredMenuItem &text = (*bar)[4];
    // The last entry of the fifth menu is a popup, so this also covers a level below a menu.
    EXPECT_EQ(text.items.back().items.size(), 3u);
}

// The older layout: a menu template, and tables for names, help and keys that name items by their ids.
std::vector<std::byte> blockWithTemplate() {
    std::vector<std::byte> block;
    // Low byte first, as the reader expects its words.
    const auto word = [&](unsigned value) {
        block.push_back(std::byte(value));
        block.push_back(std::byte(value >> 8));
    };
    const auto text = [&](std::string_view characters) {
        for (const char c : characters) block.push_back(std::byte(c));
        block.push_back({});
    };
    const auto set = [&](size_t at, size_t value) {
        block[at] = std::byte(value);
        block[at + 1] = std::byte(value >> 8);
    };
    // 28 bytes, enough for the last place that the reader looks at, the word at 26. The places are
    // filled in as the parts get their offsets.
    for (int i = 0; i < 14; ++i) word(0);
    set(18, block.size());
    word(0), word(0);
    // Both a popup and the last of its level: the bar ends here, but its two items still follow.
    word(0x10 | 0x80), text("&Tools");
    word(0), word(7), text("&Count");
    word(0x80), word(9), text("&Draw");
    set(20, block.size());
    // One entry: item 9 has Ctrl, 4, with D. The reader doesn't look at the last word.
    word(1), word(9), word('D' << 8 | 4), word(0);
    const size_t name = block.size();
    text("countAll");
    set(24, block.size());
    word(0), word(1), word(0), word(static_cast<unsigned>(name)), word(0), word(7);
    const size_t help = block.size();
    text("For work.");
    set(26, block.size());
    // Kind 1 makes 512 mean the first popup and not an item with that id.
    word(0), word(1), word(0), word(static_cast<unsigned>(help)), word(1), word(512);
    set(4, block.size());
    return block;
}

TEST(StoredMenus, TheOlderLayoutNamesItsItemsByTheirIds) {
    std::vector<std::byte> block = blockWithTemplate();
    const auto bar = readMenuBar(block);
    ASSERT_TRUE(bar && bar->size() == 1 && bar->front().items.size() == 2);
    EXPECT_EQ(bar->front().help, "For work.");
    EXPECT_EQ(bar->front().items[0].message, "countAll");
    EXPECT_EQ(bar->front().items[1].key, 'D');
    EXPECT_EQ(bar->front().items[1].modifiers, 4);

    // The size was written as the low word at 4, and copying it over the template's offset makes
    // the two equal.
    block[18] = block[4], block[19] = block[5]; // the template begins where the block ends
    const auto empty = readMenuBar(block);
    EXPECT_TRUE(empty && empty->empty());
}

TEST(StoredMenus, DamagedBarsAreRefusedOrRead) {
    std::mt19937 random(1);
    for (const std::vector<std::byte> &whole : {data::menuBarBlock(803), blockWithTemplate()}) {
        int refused = 0;
        for (int i = 0; i < 5000; ++i) {
            std::vector<std::byte> block = whole;
            for (int byte = 0; byte < 4; ++byte) block[random() % block.size()] = std::byte(random());
            if (random() % 4 == 0) block.resize(random() % block.size());
            // `resize` alone would keep the old memory, where a read past the new end could go
            // unnoticed by a memory checker.
            block.shrink_to_fit();
            refused += !readMenuBar(block);
        }
        // Both bounds matter: a reader that refused everything, or accepted everything, would fail
        // here for each of the two blocks.
        EXPECT_GT(refused, 0);
        EXPECT_LT(refused, 5000);
    }
}

} // namespace
} // namespace app
