/*
 * Keeps the character formats of a book as counted records, named by their offsets and listed in a
 * table. FormatFindOrAdd compares descriptions and counts the record that fits or makes a new one;
 * FormatRelease frees it with its last use. A format's font is locked when its index is first
 * asked for, and goes back when the format is freed or ReleaseBookFonts runs.
 */
#include "engine/text/formats.h"

#include "engine/classes/near_arrays.h"
#include "engine/status.h"

namespace engine {
namespace {

using data::CharacterFormat, data::FormatTable;

// The span points into the table itself, so addFormat fetches it again after resizing the table
// and making the record.
std::span<Near<CharacterFormat>> formatsOf(data::Book &book) {
    CallRecord own;
    const FormatTable *const table = nearRecord(&book, book.formats);
    if (!table) return {};
    return itemsOf<Near<CharacterFormat>>(own, &book, book.formats, table->count, sizeof(FormatTable));
}

// Null for numbers that name no format of this book. What is counted must be looked up here, since a damaged
// run may name any record; for reading, `nearRecord` is enough.
CharacterFormat *counted(data::Book &book, uint16_t format) {
    const auto all = formatsOf(book);
    const bool known = std::ranges::find(all, Near<CharacterFormat>(format)) != all.end();
    return known ? nearRecord(&book, Near<CharacterFormat>(format)) : nullptr;
}
CharacterFormat *readable(const data::Book &book, uint16_t format) {
    return format > plainFormat ? nearRecord(&book, Near<CharacterFormat>(format)) : nullptr;
}

uint16_t addFormat(CallRecord &call, data::Book &book, const FontDescription &description) {
    const size_t count = formatsOf(book).size();
    const FormatTable *const before = nearRecord(&book, book.formats);
    // The table grows when either its stated capacity or the room it really has is used up: with 3
    // formats and a capacity of 3 it is resized for 4.
    if (!before || before->capacity <= count ||
        roomIn<Near<CharacterFormat>>(&book, book.formats, sizeof(FormatTable)) <= count) {
        if (!resizeArray<Near<CharacterFormat>>(call, &book, book.formats, count + 1, sizeof(FormatTable)))
            return 0;
        nearRecord(&book, book.formats)->capacity = static_cast<uint16_t>(count + 1);
    }
    const Near<CharacterFormat> made(OBJNEWNEAR(call, &book, sizeof(CharacterFormat)).offset);
    if (!made) return 0;
    nearRecord(&book, made)->font = description;
    // The count goes up once the record exists, so a failed allocation leaves no empty entry;
    // back() is the new slot only after that.
    nearRecord(&book, book.formats)->count = static_cast<uint16_t>(count + 1);
    formatsOf(book).back() = made;
    return made.offset;
}

} // namespace

uint16_t FormatFindOrAdd(CallRecord &call, data::Book &book, const FontDescription &description) {
    uint16_t found = 0;
    for (const Near<CharacterFormat> each : formatsOf(book)) {
        const CharacterFormat *const format = nearRecord(&book, each);
        if (format && sameFont(format->font, description)) found = each.offset;
    }
    if (!found) found = addFormat(call, book, description);
    if (!found) return 0;
    // Counted before the font is asked for, so that the release below can take the use back, which
    // frees a record that was just made.
    FormatAddRef(book, found);
    if (FormatFontIndex(book, found)) return found;
    FormatRelease(book, found);
    return fail(call, status::noGraphicsMemory);
}

void FormatAddRef(data::Book &book, uint16_t format) {
    CharacterFormat *const record = format > plainFormat ? counted(book, format) : nullptr;
    if (!record) return;
    ++record->uses;
    OBJTOUCH(record);
}

void FormatRelease(data::Book &book, uint16_t format) {
    CharacterFormat *const record = format > plainFormat ? counted(book, format) : nullptr;
    if (!record) return;
    OBJTOUCH(record);
    if (record->uses > 1) {
        --record->uses;
        return;
    }
    // The index stands in the record, so the font must go back before the record is freed.
    UNLOCKFONT(record->fontIndex);
    CallRecord own;
    OBJFREENEAR(own, &book, Near<CharacterFormat>(format));
    const auto all = formatsOf(book);
    // This can't run to the end, since `counted` has found the format in the same table.
    const auto place = std::ranges::find(all, Near<CharacterFormat>(format));
    eraseItem(all, static_cast<size_t>(place - all.begin()));
    --nearRecord(&book, book.formats)->count;
}

FontDescription FormatDescribe(const data::Book &book, uint16_t format) {
    if (const CharacterFormat *const record = readable(book, format)) return record->font;
    return FontEntry(0).description;
}

uint16_t FormatFontIndex(data::Book &book, uint16_t format) {
    CharacterFormat *const record = readable(book, format);
    if (!record) return 0;
    // An index of 0 means that no font is locked yet, so after a failure the next call tries
    // again.
    if (!record->fontIndex) record->fontIndex = FontTableAdd(book, record->font);
    return record->fontIndex;
}

void ReleaseBookFonts(data::Book &book) {
    for (const Near<CharacterFormat> each : formatsOf(book))
        if (CharacterFormat *const format = nearRecord(&book, each)) {
            UNLOCKFONT(format->fontIndex);
            // Without this a later FormatRelease would give the same font back twice.
            format->fontIndex = 0;
        }
}

} // namespace engine
