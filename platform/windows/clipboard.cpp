/*
 * Holds the data that programs copy, one handle for each format, and trades them with the host's
 * clipboard. All of it is one shared record, which a single task opens at a time. Contents from
 * the host only wait there until a program opens the clipboard or asks for its formats while it is
 * closed; then they replace the entries. In the other direction, closing after a change raises a
 * flag in the shared host work, and clipboardIn turns the entries into the form that is asked for.
 * While that flag stands, takeClipboard ignores what the host brings.
 */
#include "platform/clipboard.h"

#include "platform/atoms.h"
#include "platform/bitmaps.h"
#include "platform/drawing/dib_reader.h"
#include "platform/drawing/png.h"
#include "platform/drawing/raster.h"
#include "platform/drawing_objects.h"
#include "platform/host.h"
#include "platform/machine.h"
#include "platform/memory.h"
#include "platform/metafiles.h"
#include "platform/metafiles/stored.h"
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
    // A memory block, but for bitmaps and palettes the number of a drawing object.
    uint16_t handle;
};

struct Clipboard {
    std::vector<Entry> entries; // in the order in which they were set
    Window owner;
    Window opener;
    Task openedBy;                             // 0 while it is closed
    bool changed = false;                      // since it was opened
    std::optional<ClipboardContents> fromHost; // newer than the entries
    AtomTable names;
};

Clipboard &clipboard() {
    return shared<Clipboard>();
}

// A program whose window has gone holds nothing open.
bool isOpen(const Clipboard &board) {
    return board.openedBy && (!board.opener || IsWindow(board.opener));
}
bool isOpenHere(const Clipboard &board) {
    return isOpen(board) && board.openedBy == GetCurrentTask();
}

bool isDrawingObject(unsigned format) {
    return format == CF_BITMAP || format == CF_PALETTE;
}

void release(const Entry &entry) {
    // The metafile goes first, as its handle is read from the block that is freed below.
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

// Belongs to each program that has opened it: whoever ends in the middle of copying has copied that much.
struct ClosedAtEnd {
    // Changes nothing if the task has closed it already or another one has it open, as
    // CloseClipboard checks the task.
    ~ClosedAtEnd() { CloseClipboard(); }
};

void clear(Clipboard &board) {
    // The owner hears of it while the entries are still there. Callers set the new owner
    // afterwards, or the message would go to the wrong window.
    SendMessage(board.owner, WM_DESTROYCLIPBOARD);
    for (const Entry &entry : std::exchange(board.entries, {})) release(entry);
}

// There is one handle for each format.
void put(Clipboard &board, unsigned format, uint16_t handle) {
    const auto known = find(board, format);
    if (known == board.entries.end()) {
        board.entries.push_back({format, handle});
    } else if (known->handle != handle) {
        // In place, so that the format keeps its rank in the enumeration. Setting the same handle
        // again must not come here, as it would free what is being set.
        release(*known);
        known->handle = handle;
    }
}

void add(Clipboard &board, unsigned format, std::span<const std::byte> bytes) {
    const Block block = GlobalAlloc(GMEM_MOVEABLE | GMEM_DDESHARE, bytes.size());
    if (!block) return;
    std::ranges::copy(bytes, blockBytes(block).begin());
    put(board, format, block.number());
}

// Texts end with a NUL; their lines with CR LF inside, and with LF on the host.
void addText(Clipboard &board, unsigned format, std::string_view hosts) {
    std::string text;
    for (const char c : hosts) {
        // A line end that has its CR already gets no second one.
        if (c == '\n' && !text.ends_with('\r')) text += '\r';
        text += c;
    }
    // The size counts the closing NUL, which the string has behind its last character.
    add(board, format, std::as_bytes(std::span(text.c_str(), text.size() + 1)));
}

std::string textIn(Clipboard &board, unsigned format) {
    const auto known = find(board, format);
    if (known == board.entries.end()) return "";
    const auto bytes = blockBytes(Block(known->handle));
    std::string text(reinterpret_cast<const char *>(bytes.data()), bytes.size());
    // Blocks may be longer than their text. Without a NUL, find gives npos and the whole block
    // counts.
    text.resize(std::min(text.find('\0'), text.size()));
    std::erase(text, '\r');
    return text;
}

constexpr unsigned firstNamedFormat = 0xC000;

unsigned richTextFormat() {
    return RegisterClipboardFormat("Rich Text Format");
}

// ---- For machines like this one ----

// In front of each format. Its name follows, "#8" for those that have a number only, and then the data.
struct PassedFormat {
    uint32_t nameLength, dataLength;
};

constexpr size_t beforeHandle = offsetof(METAFILEPICT, hMF);

// Bitmaps and palettes of the display stay here: where they matter, a CF_DIB stands beside them.
std::string everythingIn(const Clipboard &board) {
    std::string all;
    const auto append = [&](std::span<const std::byte> bytes) {
        all.append(reinterpret_cast<const char *>(bytes.data()), bytes.size());
    };
    for (const Entry &entry : board.entries) {
        if (isDrawingObject(entry.format)) continue;
        const Block block(entry.handle);
        const std::string name = board.names.name(static_cast<uint16_t>(entry.format));
        std::span<const std::byte> data = blockBytes(block);
        // A metafile comes itself, in the place of its handle.
        const MetafileWords words = entry.format == CF_METAFILEPICT ? wordsOf(metafileIn(block)) : nullptr;
        // The handle means nothing on another machine, so the picture's data end before it and the
        // records follow.
        if (words) data = data.first(beforeHandle);
        const auto records = words ? std::as_bytes(std::span(*words)) : std::span<const std::byte>();
        const PassedFormat head{static_cast<uint32_t>(name.size()),
                                static_cast<uint32_t>(data.size() + records.size())};
        append(std::as_bytes(std::span(&head, 1)));
        append(std::as_bytes(std::span(name)));
        append(data);
        append(records);
    }
    return all;
}

void addMetafile(Clipboard &board, std::span<const std::byte> data) {
    METAFILEPICT picture;
    if (data.size() < beforeHandle) return;
    std::ranges::copy(data.first(beforeHandle), std::as_writable_bytes(std::span(&picture, 1)).begin());
    const auto records = data.subspan(beforeHandle);
    const Block block = GlobalAlloc(GMEM_MOVEABLE, records.size());
    if (!block) return;
    std::ranges::copy(records, blockBytes(block).begin());
    picture.hMF = SetMetaFileBits(block).number();
    // The picture's block is built only once the metafile has a handle here; without one, the
    // copied records are freed again.
    if (picture.hMF)
        add(board, CF_METAFILEPICT, std::as_bytes(std::span(&picture, 1)));
    else
        GlobalFree(block);
}

// It comes from anywhere. Whoever takes a format looks at its data as at those of a file.
void addEverything(Clipboard &board, std::span<const std::byte> all) {
    const auto take = [&](size_t length) {
        // A length that claims more than is left gets what is left, so nothing is read past the
        // end.
        const auto taken = all.first(std::min(length, all.size()));
        all = all.subspan(taken.size());
        return taken;
    };
    for (PassedFormat head; all.size() >= sizeof head;) {
        std::memcpy(&head, take(sizeof head).data(), sizeof head);
        const auto name = take(head.nameLength), data = take(head.dataLength);
        // Cut short, this format is dropped and the walk ends; those before it stay.
        if (data.size() < head.dataLength) return;
        // Names that no program has asked for mean nothing here.
        const unsigned format = board.names.find({reinterpret_cast<const char *>(name.data()), name.size()});
        // Of the formats with a number only these three are taken; a named one counts from 0xC000.
        if (format == CF_METAFILEPICT)
            addMetafile(board, data);
        else if (format == CF_TEXT || format == CF_DIB || format >= firstNamedFormat)
            add(board, format, data);
    }
}

// What the host has brought is taken in by the first program that looks, since only a task can tell the
// owner.
void takeFromHost(Clipboard &board) {
    if (!board.fromHost || isOpen(board)) return;
    // Emptied before clear sends its message: a window procedure that asks for a format in answer
    // would come in here again.
    const ClipboardContents contents = *std::exchange(board.fromHost, std::nullopt);
    clear(board);
    // The old owner has had its message; what comes from the host belongs to no window.
    board.owner = {};
    for (const auto &[form, bytes] : contents) {
        // Where two forms bring the same format, the later one replaces the earlier in put.
        if (form == ClipboardForm::everything) addEverything(board, std::as_bytes(std::span(bytes)));
        if (form == ClipboardForm::text) addText(board, CF_TEXT, fromUtf8(bytes));
        if (form == ClipboardForm::richText) addText(board, richTextFormat(), bytes);
        if (form == ClipboardForm::picture)
            if (const std::optional<Surface> picture = readPng(bytes))
                add(board, CF_DIB, packedDib(*picture, picture->box(), 0, 0));
    }
}

// A picture as the screen would show it.
std::string pngIn(Clipboard &board) {
    // The first of the three that is found decides: a DIB that cannot be read gives an empty
    // string, even with a bitmap beside it.
    if (const auto known = find(board, CF_DIB); known != board.entries.end()) {
        const std::span<const std::byte> packed = blockBytes(Block(known->handle));
        const std::optional<DibFacts> facts = dibFacts(packed);
        if (!facts || packed.size() < facts->bitsOffset()) return "";
        const auto picture = DibReader::open(packed, packed.subspan(facts->bitsOffset()), DIB_RGB_COLORS);
        // Only lends its colour format to the context; one pixel is enough.
        Surface screenLike({1, 1}, PixelFormat::colour);
        return picture ? writePng(picture->read(Context(screenLike, {}, {}), picture->box()), picture->box())
                       : "";
    }
    if (const auto known = find(board, CF_BITMAP); known != board.entries.end()) {
        const Surface *const picture = surfaceOf(Bitmap(known->handle));
        return picture ? writePng(*picture, picture->box()) : "";
    }
    const auto known = find(board, CF_METAFILEPICT);
    if (known == board.entries.end()) return "";
    const Bitmap drawn = drawnPicture(Block(known->handle));
    const Surface *const picture = surfaceOf(drawn);
    const std::string png = picture ? writePng(*picture, picture->box()) : "";
    // Not before writePng is done, since the picture's pixels belong to this bitmap.
    DeleteObject(drawn);
    return png;
}

} // namespace

// Only keeps the contents, in place of any that still wait; takeFromHost converts them later.
void takeClipboard(ClipboardContents contents) {
    // A program of ours may have copied something meanwhile, which the host has yet to hear of.
    if (!shared<HostWork>().clipboard) clipboard().fromHost = std::move(contents);
}

bool hasClipboard(ClipboardForm form) {
    Clipboard &board = clipboard();
    const auto has = [&](unsigned format) { return find(board, format) != board.entries.end(); };
    switch (form) {
    case ClipboardForm::text: return has(CF_TEXT);
    case ClipboardForm::richText: return has(richTextFormat());
    case ClipboardForm::picture: return has(CF_DIB) || has(CF_BITMAP) || has(CF_METAFILEPICT);
    case ClipboardForm::everything:
        // Rich text goes by a form of its own, so that alone it is no reason for this one.
        return std::ranges::any_of(board.entries, [](const auto &entry) {
            return entry.format >= firstNamedFormat && entry.format != richTextFormat();
        });
    }
    return false;
}

std::string clipboardIn(ClipboardForm form) {
    Clipboard &board = clipboard();
    switch (form) {
    case ClipboardForm::text: return toUtf8(textIn(board, CF_TEXT));
    case ClipboardForm::richText: return textIn(board, richTextFormat());
    case ClipboardForm::picture: return pngIn(board);
    case ClipboardForm::everything: return everythingIn(board);
    }
    return "";
}

bool OpenClipboard(Window window) {
    Clipboard &board = clipboard();
    // Comes before opening, as takeFromHost leaves an open clipboard alone.
    takeFromHost(board);
    if (window && !IsWindow(window)) return false;
    // The same task may open it again with the same window.
    if (isOpen(board) && (board.opener != window || board.openedBy != GetCurrentTask())) return false;
    board.opener = window;
    board.openedBy = GetCurrentTask();
    own<ClosedAtEnd>();
    return true;
}

bool CloseClipboard() {
    Clipboard &board = clipboard();
    // Asks for the task and not for isOpenHere, so that a program can still close after its window
    // has gone.
    if (!board.openedBy || board.openedBy != GetCurrentTask()) return false;
    if (std::exchange(board.changed, false)) {
        // From here takeClipboard refuses the host's contents until this flag is taken down.
        shared<HostWork>().clipboard = true;
        board.fromHost.reset(); // it came while this was being copied
    }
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
    // From here the clipboard frees the handle, when it is replaced or emptied.
    put(board, format, handle);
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
    // 0 asks for the first format; the last one and an unknown one both answer 0, which ends the
    // walk.
    if (!format) return board.entries.front().format;
    const auto known = find(board, format);
    return known != board.entries.end() && known + 1 != board.entries.end() ? (known + 1)->format : 0;
}

int CountClipboardFormats() {
    takeFromHost(clipboard());
    return static_cast<int>(clipboard().entries.size());
}

// Works without opening the clipboard, unlike GetClipboardData.
bool IsClipboardFormatAvailable(unsigned format) {
    takeFromHost(clipboard());
    return find(clipboard(), format) != clipboard().entries.end();
}

unsigned RegisterClipboardFormat(std::string_view name) {
    return clipboard().names.add(name);
}

std::string GetClipboardFormatName(unsigned format) {
    // Formats with a fixed number have no name here and give an empty string.
    return format >= firstNamedFormat && format <= 0xFFFF
               ? clipboard().names.name(static_cast<uint16_t>(format))
               : std::string();
}

} // namespace platform
