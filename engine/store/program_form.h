// A book behind a program: one file that starts Quorvane with the book it carries.
//
// Such a file begins like any program of its kind ("MZ", then a header "NE" with a table of resources). One
// of the resources says where the header of the book stands. What runs here is the first line of the file,
// which is also a line for the shell.
#pragma once

#include "engine/store/served_file.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace engine {

inline constexpr uint16_t programMagic = 0x5A4D;

// Where the book begins. False: the file is another program, or a library.
bool findBookInProgram(ServedFile &file, uint32_t &base);

// The program in front of a book, which begins right behind it. `icon` is empty or the image of an icon file
// behind 8 other bytes; up to 4 icons of it become the program's. Nothing when it is no such image.
std::optional<std::vector<std::byte>> makeProgram(std::span<const std::byte> icon);

} // namespace engine
