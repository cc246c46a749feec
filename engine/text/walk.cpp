/*
 * Steps through text character by character and gives each its place and width, both as shown and
 * in the measure of the page. A walk over a numbered line also shares out the slack of justified
 * text among its blanks. Tabs depend on where they begin, and decimal tabs on what follows, for
 * which a second walk looks ahead. TextPieces joins the steps into stretches that can be drawn in
 * one go.
 */
#include "engine/text/walk.h"

#include "engine/clients/clients.h"
#include "engine/text/lines.h"
#include "engine/values/dates.h"
#include "platform/machine.h"
#include "utilities/units.h"

#include <array>

namespace engine {
namespace {

constexpr unsigned char tab = '\t', lineFeed = '\n', carriageReturn = '\r';

int onePixel() {
    return utilities::CXTTOPXT(1);
}
// With a spacing of 600, x = 700 leaves 500, and x = 600 a whole 600, since a tab on a stop goes
// to the next one. Without spacing it is 0, which also avoids dividing by zero.
int nextStop(const Text &text, int x) {
    const int spacing = text.field().tabSpacing;
    return spacing ? spacing - x % spacing : 0;
}

// The instance's own character comes first, then that of the country settings, then a point.
unsigned char decimalCharacter(const Text &text) {
    const Thread *const thread = context().thread;
    const Instance *const instance = thread ? instanceOf(thread->instance) : nullptr;
    const std::string &ofCountry = VALUELOADINTLPKT(text.call).decimal;
    const char character = instance && instance->decimalCharacter ? instance->decimalCharacter
                           : ofCountry.empty()                    ? '.'
                                                                  : ofCountry[0];
    return static_cast<unsigned char>(character);
}

// Up to the decimal character of a number, so that numbers below each other stand in line.
int widthBeforeDecimal(const Text &text, int position) {
    const unsigned char sign = decimalCharacter(text);
    int width = 0;
    // Breaking off skips the addition, so the character that ends the number isn't counted. This
    // walk isn't bound to a line and goes on to the end of the text if nothing stops it.
    for (TextWalk walk(text, position, 0); walk.next(); width += walk.width)
        if (walk.character == sign || walk.character == tab || walk.character == lineFeed ||
            walk.character == carriageReturn)
            break;
    return width;
}

// Of a tab at `x` in the area; the text goes on at `position`.
int tabWidth(const Text &text, int x, int position) {
    const data::Field &field = text.field();
    if (field.alignment == textAlignment::right || field.alignment == textAlignment::center)
        return field.tabSpacing / 2;
    const int room = text.area().width() - x;
    if ((field.textFlags & textFlag::tabs) == textFlag::decimalTabs) {
        // With the stop 600 away and 240 of digits before the decimal character, the tab is 360
        // wide. Longer numbers still leave it one pixel.
        const int stop = std::min(nextStop(text, x), room);
        return room <= 0 ? onePixel() : std::max(stop - widthBeforeDecimal(text, position), onePixel());
    }
    const int stop = nextStop(text, x);
    // A stop beyond the edge is cut to the room left: with 500 to go and 300 free, the tab takes
    // 300.
    return stop <= room ? stop : std::max(room, onePixel());
}

} // namespace

// Starts one character early, because next() moves on before it reads.
TextWalk::TextWalk(const Text &text, int position, int x)
    : position(position - 1), x(x), text_(text), end_(text.length()), pageX_(x) {
    // `position` is the parameter here, not the member that is one less.
    run = text.runAt(position);
}

TextWalk::TextWalk(const Text &text, int number)
    : TextWalk(text, LineAt(text, number).start, LineLeft(text, number)) {
    const Line &line = LineAt(text, number);
    end_ = line.end;
    if (LineAlignment(text, number) != textAlignment::justify) return;

    // Only blanks behind the last tab are widened, and none at the end of the line.
    const std::string_view characters = text.characters();
    const auto on =
        characters.substr(static_cast<size_t>(line.start), static_cast<size_t>(line.end - line.start));
    const size_t lastTab = on.rfind('\t'), last = on.find_last_not_of(' ');
    if (last == on.npos) return;
    const size_t first = lastTab == on.npos ? 0 : lastTab + 1;
    // Stops before the last character that isn't a blank, so blanks at the end don't count. The
    // comparison keeps the length from wrapping below zero.
    if (first < last) spread_ = static_cast<int>(std::ranges::count(on.substr(first, last - first), ' '));
    if (!spread_) return;
    spreadFrom_ = line.start + static_cast<int>(first);
    // Slack 11 over 3 blanks gives 3 each with 2 left over, so one blank gets 3 and the other two
    // get 4.
    const int slack = LineSlack(text, number);
    extra_ = slack / spread_;
    narrow_ = spread_ - slack % spread_;
}

void TextWalk::enterRun() {
    const auto runs = text_.runs();
    while (run + 1 < runs.size() && position >= text_.runEnd(run)) ++run;
    // The last run has no end, so that next() doesn't try to enter one behind it.
    runEnd_ = run + 1 < runs.size() ? text_.runEnd(run) : INT_MAX;
    startsRun = true;
    font = &FontEntry(text_.fontOf(runs[run]));
    object = text_.objectOf(runs[run]);
    placeholder = runs[run].flags & runFlag::placeholder;
}

bool TextWalk::next() {
    // The width of the previous character is added first, so after the last step `x` is the right
    // end of what was walked. Another call after false would add it again.
    x += width;
    pageX_ += pageWidth;
    if (++position >= end_) return false;
    startsRun = false;
    // Without a font no run has been entered yet, so the first step does it.
    if (position >= runEnd_ || !font) enterRun();
    character = static_cast<unsigned char>(text_.characters()[static_cast<size_t>(position)]);
    spaceExtra = 0;
    if (object) {
        width = pageWidth = object->width;
    } else if (placeholder) {
        const std::string &shown = placeholderText(placeholder);
        // A placeholder without text is as wide as a zero, so it still takes up room.
        width = shown.empty() ? font->widths['0'] : 0;
        for (const char letter : shown) width += font->widths[static_cast<unsigned char>(letter)];
        pageWidth = width;
    } else if (character == tab) {
        const int left = text_.area().left;
        width = pageWidth = tabWidth(text_, x - left, position + 1);
        // Once the two measures have drifted apart, the same tab has a different distance to its
        // stop in each.
        if (pageX_ != x) pageWidth = tabWidth(text_, pageX_ - left, position + 1);
    } else {
        width = font->widths[character];
        pageWidth = font->pageWidths[character];
        if (character == ' ' && spread_ && position >= spreadFrom_) {
            --spread_;
            // The narrower blanks come first. Only `width` grows; `pageWidth` stays that of the
            // font.
            spaceExtra = narrow_-- > 0 ? extra_ : extra_ + 1;
            width += spaceExtra;
        }
    }
    return true;
}

std::string &placeholderText(int kind) {
    struct Placeholders {
        std::array<std::string, 3> texts;
    };
    // Kinds count from 1 to 3; at() throws for others, 0 included.
    return platform::shared<Placeholders>().texts.at(static_cast<size_t>(kind - 1));
}

std::vector<TextPiece> TextPieces(const Text &text, int line) {
    std::vector<TextPiece> pieces;
    bool goesOn = false;
    for (TextWalk walk(text, line); walk.next();) {
        // These form a piece of their own, and the character behind them starts a new one. "ab cd"
        // with a widened blank gives three pieces, while "ab", a tab and "cd" give two.
        const bool isAlone = walk.object || walk.spaceExtra || walk.placeholder;
        const bool isDrawn = walk.object || (walk.character != tab && walk.character != carriageReturn &&
                                             walk.character != lineFeed);
        if (isDrawn && goesOn && !isAlone && !walk.startsRun) {
            ++pieces.back().to;
            pieces.back().width += walk.width;
        } else if (isDrawn) {
            pieces.push_back({walk.position, walk.position + 1, walk.x, walk.width, walk.spaceExtra, walk.run,
                              walk.font, walk.object, walk.placeholder});
        }
        goesOn = isDrawn && !isAlone;
    }
    return pieces;
}

} // namespace engine
