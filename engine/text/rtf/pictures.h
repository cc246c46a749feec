// Pictures in rich text. Word processors know metafiles, books keep bitmaps: one becomes the other. Beside
// the metafile stands where a picture comes from, so that it finds back to itself in the book that still has
// it.
#pragma once

#include "engine/books/book_file.h"
#include "engine/resources/resources.h"
#include "platform/geometry.h"

#include <array>
#include <cstddef>
#include <optional>
#include <string>
#include <vector>

namespace engine {

// As a document describes it; the numbers in the order of their words (data/rtf-words.tsv).
struct RtfPicture {
    enum Number {
        mode,
        width,
        height,
        goalWidth,
        goalHeight,
        scaleX,
        scaleY,
        cropTop,
        cropBottom,
        cropLeft,
        cropRight,
        numbers
    };
    std::array<int, numbers> number{0, 0, 0, 0, 0, 100, 100};
    std::string metafile; // its bytes

    enum Text { bookName, bookNumber, session, texts };
    std::array<std::string, texts> text;
    int type = 0, id = 0; // of the resource
};

// Where pictures are fetched that a document only names.
enum class RtfBooks {
    open, // a stranger's document opens no files
    all,
};

// What this book can keep of it. Nothing: it shows nothing.
std::optional<KeptResource> pictureFrom(const BookFile &book, const RtfPicture &picture, RtfBooks books);

// The metafile of a picture of a book. Empty: there is none.
std::vector<std::byte> metafileOf(ResourceReference picture, platform::Size pixels);
// Books have their numbers for as long as the system runs; this names the time.
const std::string &sessionName();

} // namespace engine
