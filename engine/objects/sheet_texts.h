// The header and the footer of printed sheets: the texts of two fields on the scratch page of the book. In
// them may stand three codes, in whose place the date, the time and the number of the sheet are printed.
//
// Scripts write the codes as ~D, ~T and ~P. A text with codes comes back as scripts would build it: marks are
// doubled, and line ends are "&CRLF&" or "&LF&".
#pragma once

#include "engine/books/book_pages.h"

#include <string>
#include <string_view>

namespace engine {

namespace sheetText {
inline constexpr uint32_t header = 0, footer = 1; // the ids of the fields
}

std::string sheetTextOf(BookRequest book, uint32_t which);
bool setSheetText(BookRequest book, uint32_t which, std::string_view text);

} // namespace engine
