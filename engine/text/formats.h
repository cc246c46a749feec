// Character formats: what the letters of a book's texts and buttons look like.
//
// Equal formats are one record, which counts its uses; it stands beside the book's own record. Runs and
// objects name it by 16 bits. Two of these numbers name no record and need no counting: `plainFormat`, the
// default format of the text in question, and 0, none.
#pragma once

#include "engine/text/fonts.h"

namespace engine {

inline constexpr uint16_t plainFormat = 1;

// A format that looks like this, counted once more. 0: status 72, no font is left, or a status of the store.
uint16_t FormatFindOrAdd(CallRecord &call, data::Book &book, const FontDescription &description);
void FormatAddRef(data::Book &book, uint16_t format);
void FormatRelease(data::Book &book, uint16_t format);

// For numbers without a record, a font of the system.
FontDescription FormatDescribe(const data::Book &book, uint16_t format);
// The number of its font, which is locked when it is first asked for.
uint16_t FormatFontIndex(data::Book &book, uint16_t format);

// Before the book is closed: gives the fonts of all formats back.
void ReleaseBookFonts(data::Book &book);

} // namespace engine
