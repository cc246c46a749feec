// The walk along a line: where each character lies, how wide it is, and what it looks like. Layout, drawing
// and pointing all go by it, so they always agree.
//
//     for (TextWalk walk(text, line); walk.next();)
//         ... walk.position, walk.character, walk.x, walk.width ...
//
// The text must not change meanwhile.
#pragma once

#include "engine/text/text.h"

#include <string>
#include <vector>

namespace engine {

class TextWalk {
public:
    TextWalk(const Text &text, int line);
    // While the text is laid out: characters that are not on a line yet, the first of them at `x`.
    TextWalk(const Text &text, int position, int x);

    // Goes to the next character. False: there is none.
    bool next();

    int position;
    unsigned char character = 0;
    int x;              // of its left edge, on the page
    int width = 0;      // on the screen
    int pageWidth = 0;  // at the resolution of the book
    int spaceExtra = 0; // of `width`: what was added to a blank so that the line fills its room

    size_t run = 0;
    bool startsRun = false;
    const FontTableEntry *font = nullptr;
    const data::EmbeddedObject *object = nullptr; // stands in the place of the character
    int placeholder = 0;                          // 1 to 3: so does a text

    int right() const { return x + width; }

private:
    void enterRun();

    const Text &text_;
    int end_, runEnd_ = -1;
    int pageX_;
    // Justified lines: of the blanks from `spreadFrom_` on, the first `narrow_` get `extra_`, the others one
    // more.
    int spreadFrom_ = 0, spread_ = 0, narrow_ = 0, extra_ = 0;
};

// What stands in the place of a placeholder (1 the date, 2 the time, 3 the number of the sheet). Nothing has
// been said: a digit has its width.
std::string &placeholderText(int kind);

// Characters that can be drawn by one call: all in one look, with nothing between them but their own widths.
// What is not drawn (tabs and line breaks) is in no piece. A widened blank is one of its own.
struct TextPiece {
    int from = 0, to = 0;
    int x = 0, width = 0;
    int spaceExtra = 0;
    size_t run = 0;
    const FontTableEntry *font = nullptr;
    const data::EmbeddedObject *object = nullptr;
    int placeholder = 0; // in whose place something else is drawn
};
std::vector<TextPiece> TextPieces(const Text &text, int line);

} // namespace engine
