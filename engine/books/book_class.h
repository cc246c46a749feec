// The Book class: what a book is beside its pages. Its record is the root of the book file.
#pragma once

#include "engine/classes/class_procedures.h"
#include "platform/geometry.h"

#include <vector>

namespace engine {

struct BookFile;

// Fills the record of a new book, which has one page on one background afterwards.
bool initialiseBook(CallRecord &call, BookFile &book, platform::Size pageSize);

using CustomColors = std::vector<data::StoredColor>; // 64 of them

extern const ClassProcedures bookClass;

} // namespace engine
