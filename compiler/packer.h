// The packed form in which books keep script text: frequent words are codes, line breaks and blanks are
// counted, and a word that stood a short while before is a reference to it.
//
// Every text unpacks to itself. Packed text can come from a damaged book, so unpacking checks everything that
// it reads.
#pragma once

#include <string>
#include <string_view>

namespace compiler {

// The packed text with its end byte, or nothing when it would not fit into a book (65,535 bytes). `escaped`
// marks the text of an older script whose names were escaped.
std::string packText(std::string_view text, bool escaped);

// False when this is no packed text.
bool unpackText(std::string &text, std::string_view packed);

} // namespace compiler
