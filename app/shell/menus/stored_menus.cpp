/*
 * Turns the bytes of a menu bar into a tree of items. A word after the resource header tells the
 * layout; either reader yields a flat list in which the items of a popup follow it and the last of
 * each level is marked, and `takeLevel` folds that list into the tree. Every read goes through
 * `Block`, which checks it against the end of the bytes. A read that fails makes the whole bar
 * fail, so callers get no half of one.
 */
#include "app/shell/menus/stored_menus.h"

#include "data/records.h"
#include "platform/menus.h"
#include "platform/text.h"

#include <algorithm>

namespace app {

namespace {

constexpr unsigned lastOfLevel = 0x80;
constexpr size_t longestName = 60; // as scripts can name it
// Bounds the recursion of `takeLevel`, which a damaged block could otherwise drive as deep as it
// has popups. The bar itself is depth 0.
constexpr int deepest = 32;

// What stands in a block. Nothing lies outside of it, whatever the block says.
class Block {
public:
    // Only a view: the bytes have to outlive the block and the pointers that `at` hands out.
    explicit Block(std::span<const std::byte> bytes) : bytes_(bytes) {}

    // Null when it doesn't lie within the block as a whole.
    template<class Record>
    const Record *at(size_t offset, size_t count = 1) const {
        // Offsets in a block may be odd, so a record must not need any alignment.
        static_assert(alignof(Record) == 1);
        // The offset is compared first so that the subtraction can't wrap, and dividing avoids a
        // product that could overflow. With 10 bytes, offset 4 and records of 2 bytes, up to 3
        // records fit.
        if (offset > bytes_.size() || count > (bytes_.size() - offset) / sizeof(Record)) return nullptr;
        return reinterpret_cast<const Record *>(bytes_.data() + offset);
    }
    std::optional<unsigned> word(size_t offset) const {
        const auto *const stored = at<data::Stored<uint16_t>>(offset);
        return stored ? std::optional<unsigned>(*stored) : std::nullopt;
    }
    // Up to its NUL.
    std::optional<std::string> text(size_t offset) const {
        if (offset >= bytes_.size()) return std::nullopt;
        const auto rest = bytes_.subspan(offset);
        const auto end = std::ranges::find(rest, std::byte{0});
        // A text that runs to the end of the block without a NUL counts as damage and isn't cut
        // short.
        if (end == rest.end()) return std::nullopt;
        return std::string(reinterpret_cast<const char *>(rest.data()),
                           static_cast<size_t>(end - rest.begin()));
    }
    size_t size() const { return bytes_.size(); }

private:
    std::span<const std::byte> bytes_;
};

// An item in the order in which both layouts have them: those of a popup follow it.
struct FlatItem {
    StoredMenuItem item;
    unsigned id = 0; // in the second layout, by which its tables name it
    bool isLast = false;

    bool isPopup() const { return item.flags & platform::MF_POPUP; }
};
using FlatItems = std::optional<std::vector<FlatItem>>;

// The mark for the last item shares a word with the platform's flags and is taken out of them:
// 0x90 becomes a popup, 0x10, with `isLast` set.
void takeFlags(FlatItem &flat, unsigned stored) {
    flat.isLast = stored & lastOfLevel;
    flat.item.flags = stored & ~lastOfLevel;
}

// ---- A list of items ----

FlatItems readList(const Block &block) {
    const auto *const bar = block.at<data::MenuBar>(sizeof(data::ResourceData));
    if (!bar) return std::nullopt;
    // A negative count is read as 0, which gives a bar without menus.
    const auto count = static_cast<size_t>(std::max<int>(bar->count, 0));
    const auto *const stored =
        block.at<data::MenuBarItem>(sizeof(data::ResourceData) + sizeof(data::MenuBar), count);
    // Checked before the vector is made, so a wrong count can't ask for more items than the block
    // has room for.
    if (!stored) return std::nullopt;
    // Offset 0 means that there is no such text. The item's own text has no such exception.
    const auto optionalText = [&](unsigned offset) { return offset ? block.text(offset) : std::string(); };
    std::vector<FlatItem> items(count);
    for (size_t i = 0; i < count; ++i) {
        const auto text = block.text(stored[i].text), message = optionalText(stored[i].message),
                   help = optionalText(stored[i].help);
        if (!text || !message || !help) return std::nullopt;
        StoredMenuItem &item = items[i].item;
        takeFlags(items[i], stored[i].flags);
        item.text = *text;
        // The offset decides, not the text: a message that is stored but empty stays empty, and
        // only an absent one is made from the item's text.
        item.message = stored[i].message ? message->substr(0, longestName) : cleanMenuName(*text);
        item.help = *help;
        item.modifiers = stored[i].modifiers;
        item.key = stored[i].key;
    }
    return items;
}

// ---- A menu template with tables beside it ----

constexpr unsigned firstPopupId = 512; // popups are numbered as they come

// The second word of the template says how many bytes lie between its header and the first item. A
// popup is stored as flags and text, an item as flags, id and text.
FlatItems readTemplate(const Block &block, size_t begin) {
    constexpr int header = 4;
    const auto distance = block.word(begin + 2);
    if (!distance) return std::nullopt;
    std::vector<FlatItem> items;
    size_t at = begin + header + *distance;
    unsigned nextPopup = firstPopupId;
    // Counts the levels still open. A popup that is itself the last of the bar takes it from 1 to
    // 2 and back to 1, and the last item below it then ends the loop. Each turn moves on by at
    // least 3 bytes or fails, so it can't run forever.
    for (int level = 1; level > 0;) {
        FlatItem &flat = items.emplace_back();
        const auto flags = block.word(at);
        if (!flags) return std::nullopt;
        takeFlags(flat, *flags);
        at += 2;
        if (flat.isPopup()) {
            // Popups have no id in the template. They get 512, 513 and so on in the order of the
            // template, whatever their level, and the table of help names them by these numbers.
            flat.id = nextPopup++;
            ++level;
        } else {
            const auto id = block.word(at);
            if (!id) return std::nullopt;
            flat.id = *id;
            at += 2;
        }
        const auto text = block.text(at);
        if (!text) return std::nullopt;
        flat.item.text = *text;
        at += text->size() + 1;
        if (flat.isLast) --level;
    }
    return items;
}

// Texts for items by their ids: the names of messages, or the lines for the status bar. 0: there are none.
bool takeTexts(const Block &block, unsigned table, std::string StoredMenuItem::*member,
               std::vector<FlatItem> &items) {
    constexpr size_t header = 4, entrySize = 8;
    if (!table) return true;
    const auto count = block.word(table + 2);
    if (!count) return false;
    for (size_t i = 0; i < *count; ++i) {
        const size_t entry = table + header + i * entrySize;
        // The id is the last word read of an entry, so when it lies within the block, the offset
        // and the kind do too.
        const auto offset = block.word(entry + 2), kind = block.word(entry + 4), id = block.word(entry + 6);
        const auto text = id ? block.text(*offset) : std::nullopt;
        if (!text) return false;
        // Only the table of the status bar tells popups and items apart.
        const bool isOfPopup = member == &StoredMenuItem::help && *kind != 0;
        // Several items may share an id, and all of them get the text. An entry whose id no item
        // has changes nothing.
        for (FlatItem &flat : items)
            if (flat.id == *id && flat.isPopup() == isOfPopup) flat.item.*member = *text;
    }
    return true;
}

bool takeKeys(const Block &block, unsigned table, std::vector<FlatItem> &items) {
    constexpr size_t entrySize = 6;
    if (!table) return true;
    const auto count = block.word(table);
    if (!count) return false;
    for (size_t i = 0; i < *count; ++i) {
        const size_t entry = table + 2 + i * entrySize;
        const auto id = block.word(entry), keys = block.word(entry + 2);
        if (!keys) return false;
        // Unlike a text, a key goes to the first item with the id only.
        const auto item = std::ranges::find_if(
            items, [&](const FlatItem &flat) { return !flat.isPopup() && flat.id == *id; });
        if (item == items.end()) continue;
        // The low byte holds the modifiers and the high one the key: 0x4404 is Ctrl, 4, with 0x44,
        // D.
        item->item.modifiers = static_cast<uint8_t>(*keys);
        item->item.key = static_cast<uint8_t>(*keys >> 8);
    }
    return true;
}

FlatItems readWithTables(const Block &block) {
    constexpr size_t sizePlace = 4, templatePlace = 18, keysPlace = 20, namesPlace = 24, helpPlace = 26;
    const auto *const size = block.at<data::Stored<uint32_t>>(sizePlace);
    const auto begin = block.word(templatePlace), keys = block.word(keysPlace),
               names = block.word(namesPlace), help = block.word(helpPlace);
    // `helpPlace` is the farthest of the four words, so if it could be read, the others could as
    // well.
    if (!size || !help) return std::nullopt;
    // A template that would begin where the block ends stands for a bar without menus, not for
    // damage.
    if (*begin == *size) return std::vector<FlatItem>();
    FlatItems items = readTemplate(block, *begin);
    // The template comes first, since the tables refer to items by the ids that it gives them.
    if (!items || !takeKeys(block, *keys, *items) ||
        !takeTexts(block, *names, &StoredMenuItem::message, *items) ||
        !takeTexts(block, *help, &StoredMenuItem::help, *items))
        return std::nullopt;
    for (FlatItem &flat : *items) flat.item.message.resize(std::min(flat.item.message.size(), longestName));
    return items;
}

// Takes the items of a level, with those below them. False: the last one of a level is missing.
bool takeLevel(std::span<FlatItem> &rest, std::vector<StoredMenuItem> &level, int depth) {
    if (depth > deepest) return false;
    while (!rest.empty()) {
        FlatItem &next = rest.front();
        // `rest` is shared by all depths, so after a popup the loop goes on behind everything that
        // was below it.
        rest = rest.subspan(1);
        StoredMenuItem &item = level.emplace_back(std::move(next.item));
        // `next.item` has been moved from, but its flags are a plain number that a move leaves in
        // place, so `isPopup` still answers. The items below come before the test of `isLast`, as
        // they stand between a popup and whatever follows it.
        if (next.isPopup() && !takeLevel(rest, item.items, depth + 1)) return false;
        if (next.isLast) return true;
    }
    return false;
}

} // namespace

std::optional<std::vector<StoredMenuItem>> readMenuBar(std::span<const std::byte> bytes) {
    const Block block(bytes);
    const auto layout = block.word(sizeof(data::ResourceData));
    if (!layout || *layout > 1) return std::nullopt;
    FlatItems items = *layout == 1 ? readList(block) : readWithTables(block);
    if (!items) return std::nullopt;
    std::vector<StoredMenuItem> bar;
    std::span<FlatItem> rest(*items);
    // No items at all is a valid bar, though `takeLevel` would miss the last one in it. Items left
    // over after the end of the top level mean damage.
    if (!rest.empty() && (!takeLevel(rest, bar, 0) || !rest.empty())) return std::nullopt;
    return bar;
}

std::string cleanMenuName(std::string_view text) {
    std::string name;
    for (const char c : text.substr(0, text.find('\t'))) {
        // Digits and apostrophes count only after the first letter or underscore, so "&1
        // letter.qvn" gives "letterqvn".
        const bool mayBegin = platform::IsCharAlpha(c) || c == '_';
        if (mayBegin || (!name.empty() && (platform::IsCharAlphaNumeric(c) || c == '\''))) name += c;
        if (name.size() == longestName) break;
    }
    return name;
}

} // namespace app
