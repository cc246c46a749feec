// The lines of a text, and where everything lies in its field.
//
// All positions are page units on the page: `Text::area` is the inside of the field, and its first visible
// line begins at its top. Lines are numbered from 0. There is always at least one.
//
// A position where a line breaks between two words belongs to two lines, to the end of one and to the start
// of the next. Whoever has a caret keeps its line beside its position.
#pragma once

#include "engine/text/damage.h"
#include "engine/text/text.h"

#include <climits>
#include <optional>
#include <utility>
#include <vector>

namespace engine {

struct Line {
    int start = 0, end = 0; // `end` lies behind its line break
    int top = 0;            // below that of the first line
    int ascent = 0, descent = 0;
    int width = 0;  // with the blanks at its end
    int blanks = 0; // of which are so much
    bool startsParagraph = false, endsParagraph = false;
    bool hasTab = false;

    int height() const { return ascent + descent; }
    int bottom() const { return top + height(); }
    friend bool operator==(const Line &, const Line &) = default;
};

struct TextLines {
    std::vector<Line> all;
    std::vector<bool> selected; // by line; in lists
    // What shows, see scrolling.h: the first line of a record field, which has other words on each page, and
    // the first character of a text that scrolls sideways.
    int topLine = 0, firstCharacter = 0;
    int roomBehind = 0;        // free below or behind the text since somebody has scrolled: it may stay so
    std::optional<int> unseen; // what showed first, before changes that nobody has seen yet
    int height = 0;            // of all lines together
    bool reachesDown = false;  // letters may reach a pixel into the line below
    TextDamage damage;
    // Characters whose lines are no longer right; nothing: all are. See layout.h.
    std::optional<TextRange> stale = TextRange{0, INT_MAX};

    void layOutAgain() {
        all.clear();
        stale = TextRange{0, INT_MAX};
    }
    // Nothing brings back what showed before.
    void areSeen() {
        if (std::exchange(unseen, std::nullopt)) roomBehind = 0;
    }
};

int LineCount(const Text &text);
const Line &LineAt(const Text &text, int line); // beyond the last one: the last one

// ---- Down the field ----

int FirstVisibleLine(const Text &text);  // Field::topLine, which a change may have moved up
int LineTop(const Text &text, int line); // may lie above or below the area
int LineHeight(const Text &text, int line);
// The line at a height on the page: the first visible one above the area, the last one below the text.
int LineAtHeight(const Text &text, int y);
int LineOfPosition(const Text &text, int position); // of two lines, the one that begins there
// The first line that does not fit completely any more, or the number of lines.
int FirstOverflowingLine(const Text &text);
int LastVisibleLine(const Text &text);   // the same, but never the first visible one: behind it at least
bool IsAllVisible(const Text &text);     // there is nothing to scroll to
int LastPageFirstLine(const Text &text); // with the last line at the bottom

// What a line of the text's default format takes above and below its baseline.
struct LineMetrics {
    int ascent = 0, descent = 0;
};
LineMetrics DefaultLineMetrics(const Text &text);

// ---- Along a line ----

uint8_t LineAlignment(const Text &text, int line); // the last line of a paragraph is not justified
int LineIndent(const Text &text, int line);
int LineAvailWidth(const Text &text, int line);
int LineSlack(const Text &text, int line);   // what is free beside the words, blanks at the end not counted
int LineLeft(const Text &text, int line);    // on the page, where its first character begins
int LineTextEnd(const Text &text, int line); // before its line break
// Where a character begins on its line, and the other way round: a point on the left half of a character
// gives the position before it, one on the right half that behind it. `inside`: always the position before.
int PositionToX(const Text &text, int line, int position);
int LinePositionAtX(const Text &text, int line, int x, bool inside = false);

// Where it ends when it is selected up to a position: an empty line shows that by the width of a letter.
int SelectionRight(const Text &text, int line, int to);

// ---- What changes take up ----

// The area up to the border. Letters keep a pixel free at the right; the mark of a chosen line doesn't.
platform::Rect MarkedArea(const Text &text);

platform::Rect LinesRect(const Text &text, int first, int last);
platform::Rect CharsRect(const Text &text, TextRange range);

} // namespace engine
