#include "platform/clipboard.h"

#include "platform/atoms.h"
#include "platform/drawing_objects.h"
#include "platform/machine.h"
#include "platform/memory.h"
#include "platform/tasks.h"
#include "platform/windows.h"

#include <algorithm>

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
    Task openedBy; // 0 while it is closed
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

void release(const Entry &entry) {
    if (entry.format == CF_BITMAP || entry.format == CF_PALETTE)
        DeleteObject(DrawingObject(entry.handle));
    else
        GlobalFree(Block(entry.handle));
}

auto find(Clipboard &board, unsigned format) {
    return std::find_if(board.entries.begin(), board.entries.end(),
                        [&](const Entry &entry) { return entry.format == format; });
}

} // namespace

bool OpenClipboard(Window window) {
    Clipboard &board = clipboard();
    if (window && !IsWindow(window)) return false;
    if (isOpen(board) && (board.opener != window || board.openedBy != GetCurrentTask())) return false;
    board.opener = window;
    board.openedBy = GetCurrentTask();
    return true;
}

bool CloseClipboard() {
    Clipboard &board = clipboard();
    if (!isOpenHere(board)) return false;
    board.openedBy = {};
    return true;
}

bool EmptyClipboard() {
    Clipboard &board = clipboard();
    if (!isOpenHere(board)) return false;
    SendMessage(board.owner, WM_DESTROYCLIPBOARD);
    for (const Entry &entry : std::exchange(board.entries, {})) release(entry);
    board.owner = board.opener;
    return true;
}

uint16_t SetClipboardData(unsigned format, uint16_t handle) {
    Clipboard &board = clipboard();
    if (!isOpenHere(board) || !format || !handle) return 0;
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
    return static_cast<int>(clipboard().entries.size());
}

bool IsClipboardFormatAvailable(unsigned format) {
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
