/*
 * Finds the topic for a path of numbers and passes wishes on to WinHelp. HELPSHOWHELP looks the
 * wish up among the commands, moves the help window beside the asker's where that applies, and
 * then sends the command, with a topic's number if it needs one. The table brought along is copied
 * into the program's own state, so that later requests can do without. The last functions carry a
 * request for help up to the topmost window as a registered message.
 */
#include "utilities/help_requests.h"

#include "platform/help.h"
#include "platform/machine.h"
#include "platform/monitors.h"
#include "platform/windows.h"

#include <algorithm>
#include <cstring>

namespace utilities {
namespace {

using namespace platform;

// ---- Tables ----

struct LastTable {
    std::vector<std::byte> bytes; // copied, since the caller's may go
};

class TableReader {
public:
    TableReader(std::span<const std::byte> table, std::span<const uint16_t> path)
        : table_(table), path_(path), nodesLeft_(table.size() / nodeSize) {}

    // The root's own number isn't compared: the first number of the path is matched against the
    // root's children.
    uint32_t topic() { return search(at<uint16_t>(at<uint16_t>(0) + child), 0); }

private:
    static constexpr size_t nodeSize = 6, sibling = 2, child = 4;
    static constexpr uint16_t any = 0xFFFF;

    // Whatever lies outside of the table is 0.
    template<class Number>
    Number at(size_t offset) const {
        Number number = 0;
        // The offset is wider than the table's words, so even 0xFFFE plus 4 lies outside instead
        // of wrapping to the start.
        if (offset + sizeof number <= table_.size()) std::memcpy(&number, &table_[offset], sizeof number);
        return number;
    }

    // Tries the siblings from `node` on against one number of the path and goes down a level for
    // each that fits.
    uint32_t search(uint16_t node, size_t level) {
        if (level == path_.size()) return at<uint32_t>(node);
        // A damaged table may lead around for ever.
        for (; node && nodesLeft_; node = at<uint16_t>(node + sibling)) {
            // One budget serves the whole search, through all levels. A table of 50 bytes allows 8
            // visits, enough for a tree whose nodes are each reached once.
            --nodesLeft_;
            const auto number = at<uint16_t>(node);
            if (number != path_[level] && number != any) continue;
            // A branch that ends in 0 isn't final: the next siblings are still tried, so that a
            // node for any number can catch what a more exact one lacks.
            if (const uint32_t topic = search(at<uint16_t>(node + child), level + 1)) return topic;
        }
        return 0;
    }

    std::span<const std::byte> table_;
    std::span<const uint16_t> path_;
    size_t nodesLeft_;
};

// ---- Commands ----

struct WishedCommand {
    HelpWish wish;
    unsigned command;
    // Whether the window may be moved first, and whether the path must be looked up.
    bool hasPlace, needsTopic;
};
constexpr WishedCommand commands[] = {
    {HelpWish::quit, HELP_QUIT, false, false},
    {HelpWish::topic, HELP_CONTEXT, true, true},
    {HelpWish::popup, HELP_CONTEXTPOPUP, false, true},
    {HelpWish::contents, HELP_CONTENTS, true, false},
    {HelpWish::start, HELP_CONTENTS, true, false},
    {HelpWish::helpOnHelp, HELP_HELPONHELP, true, false},
    {HelpWish::setContents, HELP_SETCONTENTS, false, true},
    {HelpWish::setStart, HELP_SETCONTENTS, false, true},
    {HelpWish::key, HELP_KEY, true, false},
};

// The larger part of `begin` to `end` that `from` to `to` leaves free.
std::pair<int, int> largerSide(int begin, int end, int from, int to) {
    // On a tie the side behind wins. With 0 to 1000 and 10 to 60 taken, 940 behind beat 10 in
    // front: 60 to 1000.
    return end - to < from - begin ? std::pair(begin, from) : std::pair(to, end);
}

std::optional<Rect> placeBeside(const Rect &taken) {
    constexpr int leastWidth = 250, leastHeight = 150;
    const Rect room = platform::roomAround(taken);
    const auto [left, right] = largerSide(room.left, room.right, taken.left, taken.right);
    const auto [top, bottom] = largerSide(room.top, room.bottom, taken.top, taken.bottom);
    // Both sides must exceed the least size; exactly 250 or 150 is still too little.
    if (right - left <= leastWidth || bottom - top <= leastHeight) return std::nullopt;
    return Rect{left, top, right, bottom};
}

} // namespace

uint32_t HELPINTERPRETCONTEXT(const HelpRequest &request) {
    std::vector<std::byte> &table = own<LastTable>().bytes;
    // An empty table that is brought along replaces the kept one, too; only a missing one leaves
    // it.
    if (request.table) table.assign(request.table->begin(), request.table->end());
    return TableReader(table, request.path).topic();
}

bool HELPSHOWHELP(Window asker, const HelpRequest &request, HelpWish wish) {
    const auto *const wanted = std::ranges::find(commands, wish, &WishedCommand::wish);
    if (request.file.empty() || wanted == std::end(commands)) return false;
    if (wish == HelpWish::key && request.key.empty()) return false;
    if (wanted->hasPlace && request.beside) {
        // Without enough room the help window is shown where it happens to be.
        const auto place = placeBeside(*request.beside);
        if (place && !WinHelp({.file = request.file, .command = HELP_SETWINPOS, .place = *place}))
            return false;
    }
    // The table is read, and thereby kept, only for wishes that need a topic.
    return WinHelp({.window = asker,
                    .file = request.file,
                    .command = wanted->command,
                    .number = wanted->needsTopic ? HELPINTERPRETCONTEXT(request) : 0,
                    .key = request.key});
}

// ---- The message ----

unsigned HELPGETGLOBALHELPMSGID() {
    // Programs get the same number for the same text, so changing it would cut them off from each
    // other.
    return RegisterWindowMessage("QV40 help: ?!");
}

Window HELPGETTOPLEVELWINDOW(Window window) {
    while (const Window above = GetParent(window)) window = above;
    return window;
}

LResult HELPSENDFORHELP(Window window, uint16_t help) {
    const Window top = HELPGETTOPLEVELWINDOW(window);
    return top ? SendMessage(top, HELPGETGLOBALHELPMSGID(), help) : 0;
}

} // namespace utilities
