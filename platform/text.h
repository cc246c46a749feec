// Text: one fixed table of Windows-1252 letters serves every comparison, hash and look-up of the system.
//
// Hashes of names are stored in books, so this table never follows the host's locale.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

// Lower and upper case partners; every other character stays as it is.
unsigned char AnsiLower(unsigned char character);
unsigned char AnsiUpper(unsigned char character);
std::string AnsiLower(std::string_view text);
std::string AnsiUpper(std::string_view text);

bool IsCharAlpha(unsigned char character);
bool IsCharAlphaNumeric(unsigned char character);
bool IsCharUpper(unsigned char character);
bool IsCharLower(unsigned char character);

// Below, at or above 0. The first takes the bytes as unsigned numbers, the other one ignores case and sorts
// as people do: letters with accents stand beside those without. Nothing in books depends on its order.
int lstrcmp(std::string_view a, std::string_view b);
int lstrcmpi(std::string_view a, std::string_view b);

// Stored file names are in the older character set of the system. Each of the 256 codes has one partner
// there, so nothing is lost either way.
std::string AnsiToOem(std::string_view text);
std::string OemToAnsi(std::string_view text);

// Conversion at the host's edge only: file names, console, clipboard, keyboard, text files.
// A character without a place in Windows-1252 becomes the letters that come nearest, or '?'.
char16_t unicodeOf(unsigned char character);
void appendUnicode(std::string &text, char32_t character); // an accent joins the last letter
std::string toUtf8(std::string_view windows1252);
std::string fromUtf8(std::string_view utf8);
bool isUtf8(std::string_view bytes); // nothing in them can't be UTF-8
// What an editor of today has written: UTF-8, UTF-16 with a mark, or Windows-1252.
std::string fromTextFile(std::string_view bytes);

} // namespace platform
