#include "platform/clipboard.h"

#include "platform/atoms.h"
#include "platform/drawing_objects.h"
#include "platform/host.h"
#include "platform/machine.h"
#include "platform/memory.h"
#include "platform/metafiles.h"
#include "platform/tasks.h"
#include "platform/text.h"
#include "platform/windows.h"

#include <algorithm>
#include <cstring>
#include <optional>

namespace platform {
namespace {

struct Entry {
    unsigned format;
    uint16_t handle;
};

struct Clipboard {
    std::vector<Entry> entries; // in the order in which they were set
    Window owner;
    Window opener;
    Task openedBy;                       // 0 while it is closed
    bool changed = false;                // since it was opened
    std::optional<std::string> fromHost; // newer than the entries, UTF-8
    AtomTable names;
};

Clipboard &clipboard() {
    return shared<Clipboard>();
}

// A program that has gone, or whose window has, holds nothing open.
bool isOpen(const Clipboard &board) {
    return IsTask(board.openedBy) && (!board.opener || IsWindow(board.opener));
}
bool isOpenHere(const Clipboard &board) {
    return isOpen(board) && board.openedBy == GetCurrentTask();
}

bool isDrawingObject(unsigned format) {
    return format == CF_BITMAP || format == CF_PALETTE;
}

void release(const Entry &entry) {
    if (entry.format == CF_METAFILEPICT) DeleteMetaFile(metafileIn(Block(entry.handle)));
    if (isDrawingObject(entry.format))
        DeleteObject(DrawingObject(entry.handle));
    else
        GlobalFree(Block(entry.handle));
}

auto find(Clipboard &board, unsigned format) {
    return std::find_if(board.entries.begin(), board.entries.end(),
                        [&](const Entry &entry) { return entry.format == format; });
}

void clear(Clipboard &board) {
    SendMessage(board.owner, WM_DESTROYCLIPBOARD);
    for (const Entry &entry : std::exchange(board.entries, {})) release(entry);
}

// What the host has brought is taken in by the first program that looks, since only a task can tell the
// owner. Lines end with CR LF inside, and with LF on the host.
void takeFromHost(Clipboard &board) {
    if (!board.fromHost || isOpen(board)) return;
    std::string text;
    for (const char c : fromUtf8(*std::exchange(board.fromHost, std::nullopt))) {
        if (c == '\n' && !text.ends_with('\r')) text += '\r';
        text += c;
    }
    clear(board);
    board.owner = {};
    if (text.empty()) return; // something that is no text, or cannot be had
    const Block block = GlobalAlloc(GMEM_MOVEABLE | GMEM_DDESHARE, text.size() + 1);
    if (!block) return;
    std::memcpy(blockBytes(block).data(), text.c_str(), text.size() + 1);
    board.entries.push_back({CF_TEXT, block.number()});
}

std::string textForHost(Clipboard &board) {
    const auto known = find(board, CF_TEXT);
    if (known == board.entries.end()) return "";
    const auto bytes = blockBytes(Block(known->handle));
    std::string text(reinterpret_cast<const char *>(bytes.data()), bytes.size());
    text.resize(std::min(text.find('\0'), text.size()));
    std::erase(text, '\r');
    return toUtf8(text);
}

} // namespace

void takeClipboardText(const std::string &utf8) {
    clipboard().fromHost = utf8;
}

bool OpenClipboard(Window window) {
    Clipboard &board = clipboard();
    takeFromHost(board);
    if (window && !IsWindow(window)) return false;
    if (isOpen(board) && (board.opener != window || board.openedBy != GetCurrentTask())) return false;
    board.opener = window;
    board.openedBy = GetCurrentTask();
    return true;
}

bool CloseClipboard() {
    Clipboard &board = clipboard();
    if (!isOpenHere(board)) return false;
    if (std::exchange(board.changed, false)) shared<HostWork>().clipboard = textForHost(board);
    board.openedBy = {};
    return true;
}

bool EmptyClipboard() {
    Clipboard &board = clipboard();
    if (!isOpenHere(board)) return false;
    clear(board);
    board.owner = board.opener;
    board.changed = true;
    return true;
}

uint16_t SetClipboardData(unsigned format, uint16_t handle) {
    Clipboard &board = clipboard();
    if (!isOpenHere(board) || !format || !handle) return 0;
    board.changed = true;
    if (!isDrawingObject(format)) keepBlock(Block(handle)); // it stays when the program has ended
    const auto known = find(board, format);
    if (known == board.entries.end()) {
        board.entries.push_back({format, handle});
    } else if (known->handle != handle) {
        release(*known);
        known->handle = handle;
    }
    return handle;
}

uint16_t GetClipboardData(unsigned format) {
    Clipboard &board = clipboard();
    const auto known = find(board, format);
    return isOpenHere(board) && known != board.entries.end() ? known->handle : 0;
}

unsigned EnumClipboardFormats(unsigned format) {
    Clipboard &board = clipboard();
    if (!isOpenHere(board) || board.entries.empty()) return 0;
    if (!format) return board.entries.front().format;
    const auto known = find(board, format);
    return known != board.entries.end() && known + 1 != board.entries.end() ? (known + 1)->format : 0;
}

int CountClipboardFormats() {
    takeFromHost(clipboard());
    return static_cast<int>(clipboard().entries.size());
}

bool IsClipboardFormatAvailable(unsigned format) {
    takeFromHost(clipboard());
    return find(clipboard(), format) != clipboard().entries.end();
}

unsigned RegisterClipboardFormat(std::string_view name) {
    return clipboard().names.add(name);
}

std::string GetClipboardFormatName(unsigned format) {
    return format >= 0xC000 && format <= 0xFFFF ? clipboard().names.name(static_cast<uint16_t>(format))
                                                : std::string();
}

} // namespace platform
