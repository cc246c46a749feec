// The clipboard, as the engine uses it: bytes go there, and bytes come back, perhaps from another program.
// It is opened and closed by each call. Others learn that it changes, so anything may happen meanwhile.
#pragma once

#include "engine/call_record.h"
#include "engine/images/dibs.h"
#include "platform/handles.h"

#include <cstddef>
#include <span>
#include <string>
#include <vector>

namespace engine {

struct BookFile;

struct ClipboardItem {
    unsigned format = 0;
    std::vector<std::byte> data;         // a METAFILEPICT takes its metafile along
    platform::DrawingObject object = {}; // instead, for CF_BITMAP and CF_PALETTE
};

// That for which the engine works: it owns what the engine brings.
platform::Window windowAtWork();

// In place of all that is there. Status 13: there is no memory, 50: another program has the clipboard open.
// What was there then stays.
bool PutOnClipboard(CallRecord &call, std::span<const ClipboardItem> items);
// The same for what comes from a book. It names that by its path, and the book may get another one before it
// comes back.
bool PutOnClipboard(CallRecord &call, const BookFile &from, std::span<const ClipboardItem> items);
// The path by which a stream names this book. Empty: by none, since that path was another book's then.
std::string pathInStream(const BookFile &book, std::span<const std::byte> stream);
// It was taken from the clipboard last, and another program had put it there. That may have the same book
// open, with other changes.
bool isFromOutside(std::span<const std::byte> stream);
// What was copied from a book that had this path before is not this one's.
void bookSavedAs(const BookFile &book, std::string_view path);
// Empty, with status 50, when there is nothing in this format.
std::vector<std::byte> TakeFromClipboard(CallRecord &call, unsigned format);
// A bitmap or palette that belongs to the clipboard, to be copied at once; 0: there is none.
platform::DrawingObject objectOnClipboard(unsigned format);

// A bitmap in all formats that others may want.
void addBitmap(std::vector<ClipboardItem> &to, const Dib &dib);
// A drawing from its stored records, which name their window.
void addDrawing(std::vector<ClipboardItem> &to, std::span<const std::byte> records, platform::Size onPage);
// A bitmap again, from CF_DIB, CF_BITMAP or CF_METAFILEPICT. Status 50: there is none, 72: it can't be drawn,
// 123: it is too large.
Dib bitmapOnClipboard(CallRecord &call, unsigned format);

} // namespace engine
