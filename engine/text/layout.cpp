#include "engine/text/layout.h"

#include "engine/display/print_mode.h"
#include "engine/engine_start.h"
#include "engine/text/scrolling.h"
#include "engine/text/walk.h"
#include "utilities/units.h"

#include <algorithm>
#include <climits>
#include <utility>

namespace engine {
namespace {

using platform::Rect;

int wholePixels(int height) {
    return utilities::FMCYTTOPYT(utilities::FMPYTTOCYT(height));
}

// Where a line may end, after a character.
enum class Break { none, word, line, paragraph };

class LineLayout {
public:
    explicit LineLayout(const Text &text)
        : text_(text), field_(text.field()), characters_(text.characters()),
          standard_(DefaultLineMetrics(text)), pixel_(utilities::CXTTOPXT(1)) {
        if (text.scrollsSideways()) standard_ = highestRun();
    }

    Line lay(int start, bool startsParagraph, int top) {
        Line line{.start = start,
                  .end = start,
                  .top = top,
                  .ascent = standard_.ascent,
                  .descent = standard_.descent,
                  .startsParagraph = startsParagraph};
        const bool wraps = !text_.is(textFlag::singleLine | textFlag::noWrap);
        // A word that is wider than its line is broken.
        if (start == text_.length())
            line.endsParagraph = endsText_ = true;
        else if (!wraps || !takeWords(line))
            takeCharacters(line);
        next_ = line.end;
        if (text_.is(textFlag::singleLine)) line.endsParagraph = endsText_ = true;
        if (!endsText_ && !wraps && characters_[static_cast<size_t>(line.end) - 1] != '\n') {
            // What did not fit is not shown at all.
            line.endsParagraph = true;
            const size_t nextBreak = characters_.find("\r\n", static_cast<size_t>(line.end));
            endsText_ = nextBreak == characters_.npos;
            next_ = static_cast<int>(nextBreak) + 2;
        }
        return line;
    }
    bool endsText() const { return endsText_; } // no line follows the last one
    int next() const { return next_; }

private:
    Break breakAfter(const TextWalk &walk) const {
        if (walk.object) return Break::none;
        switch (walk.character) {
        case '\n': return Break::line;
        case '\r':
            return characters_.substr(static_cast<size_t>(walk.position), 2) == "\r\n" ? Break::paragraph
                                                                                       : Break::none;
        case ' ':
        case '-':
        case '\t': return Break::word;
        default: return Break::none;
        }
    }
    int room(const Line &line) const { return text_.area().width() - field_.rightIndent - indent(line); }
    int indent(const Line &line) const {
        return line.startsParagraph ? field_.firstIndent : field_.leftIndent;
    }
    int left(const Line &line) const { return text_.area().left + indent(line); }

    static LineMetrics metricsOf(const FontTableEntry &font, const data::EmbeddedObject *object) {
        if (object) return {object->height - font.shift, font.descent + font.shift};
        return {font.above, font.below};
    }
    static void raise(LineMetrics &metrics, LineMetrics by) {
        metrics.ascent = std::max(metrics.ascent, by.ascent);
        metrics.descent = std::max(metrics.descent, by.descent);
    }
    static void raise(Line &line, LineMetrics by) {
        if (line.ascent < by.ascent) line.ascent = wholePixels(by.ascent);
        if (line.descent < by.descent) line.descent = wholePixels(by.descent);
    }

    // A line that scrolls sideways keeps its height whatever shows of it.
    LineMetrics highestRun() const {
        LineMetrics highest = standard_;
        for (const data::StyleRun &run : text_.runs())
            if (run.format != plainFormat || run.flags & runFlag::object)
                raise(highest, metricsOf(FontEntry(text_.fontOf(run)), text_.objectOf(run)));
        return highest;
    }

    void endAfter(const TextWalk &walk, Break end, Line &line) {
        line.end = walk.position + (end == Break::paragraph ? 2 : 1);
        line.endsParagraph = end == Break::paragraph;
    }

    // As many words as there is room for. A word counts with the blank behind it; further blanks need no
    // room, or they would have a line of their own when the next word is a long one. False: not even one
    // fits.
    bool takeWords(Line &line) {
        // At the resolution of the book a little is kept free, since screens draw some texts wider. What is
        // one line in its field stays one where that has room.
        const int spare = field_.textFlags & (textFlag::singleLine | textFlag::noWrap) ? 0 : 48;
        const int available = room(line);
        const int pageRoom = available > spare ? available - spare : available;
        int pageUsed = 0;

        struct Word {
            int width = 0, pageWidth = 0;
        } word;
        int blanks = 0;
        LineMetrics metrics{line.ascent, line.descent};
        for (TextWalk walk(text_, line.start, left(line)); walk.next();) {
            if (walk.startsRun) raise(metrics, metricsOf(*walk.font, walk.object));
            const Break end = breakAfter(walk);
            const bool endsLine = end == Break::line || end == Break::paragraph;
            const bool isFurtherBlank = walk.character == ' ' && end == Break::word && word.width == 0 &&
                                        line.blanks > 0 && line.width > line.blanks;
            if (!endsLine) {
                word.width += walk.width;
                word.pageWidth += walk.pageWidth;
                blanks = walk.character == ' ' ? blanks + walk.width : 0;
                if (!isFurtherBlank && (pageRoom - pageUsed - word.pageWidth <= -pixel_ ||
                                        available + field_.rightIndent - line.width - word.width <= -pixel_))
                    return line.end > line.start;
            }
            const bool isLast = walk.position + 1 == text_.length();
            if (end == Break::none && !isLast) continue;

            line.width += word.width;
            line.blanks = blanks;
            pageUsed += word.pageWidth;
            line.hasTab |= walk.character == '\t';
            raise(line, metrics);
            endAfter(walk, end, line);
            if (endsLine) return true;
            if (isLast) line.endsParagraph = endsText_ = true;
            word = {};
        }
        return true;
    }

    // As many characters as there is room for, but at least one. What nobody sees at the end of a line needs
    // no room: its line break, and the blanks behind the last word.
    void takeCharacters(Line &line) {
        const int available = room(line);
        const bool wraps = !text_.is(textFlag::singleLine | textFlag::noWrap);
        for (TextWalk walk(text_, line.start, left(line)); walk.next();) {
            const Break end = breakAfter(walk);
            const bool endsLine = end == Break::line || end == Break::paragraph;
            const bool isSeen = !endsLine && !(wraps && end == Break::word && walk.character == ' ');
            if (isSeen && walk.position > line.start && available < line.width + walk.pageWidth) {
                // An object that is cut off shows as far as it goes, to the end of the line.
                if (walk.object && text_.is(textFlag::singleLine)) {
                    ++line.end;
                    line.width = std::max(line.width, available);
                    line.blanks = 0;
                }
                return;
            }
            if (walk.startsRun) raise(line, metricsOf(*walk.font, walk.object));
            endAfter(walk, end, line);
            if (endsLine) return;
            line.hasTab |= walk.character == '\t';
            line.width += walk.width;
            line.blanks = walk.character == ' ' ? line.blanks + walk.width : 0;
        }
        line.endsParagraph = endsText_ = true;
    }

    const Text &text_;
    const data::Field &field_;
    std::string_view characters_;
    LineMetrics standard_;
    int pixel_;
    bool endsText_ = false;
    int next_ = 0;
};

ptrdiff_t firstLineBehind(const std::vector<Line> &all, int position) {
    return std::ranges::upper_bound(all, position, {}, &Line::start) - all.begin();
}

// Lines that take the place of old ones: of those from `first` to the one before `behind`.
struct FreshLines {
    std::vector<Line> lines;
    size_t first, behind;
};

// From the line before a change to the first line that begins where an old one did.
FreshLines layOut(const Text &text, const TextLines &known, TextRange stale) {
    const std::vector<Line> &all = known.all;
    // A word may move up to the line before.
    const auto first = static_cast<size_t>(std::max<ptrdiff_t>(firstLineBehind(all, stale.from) - 2, 0));
    FreshLines fresh{{}, first, first};
    LineLayout layout(text);
    int start = text.is(textFlag::singleLine) ? known.firstCharacter : all[first].start;
    int top = all[first].top;
    for (bool startsParagraph = all[first].startsParagraph;;) {
        const Line &line = fresh.lines.emplace_back(layout.lay(start, startsParagraph, top));
        start = layout.next();
        top = line.bottom();
        startsParagraph = line.endsParagraph;
        size_t &behind = fresh.behind;
        while (behind < all.size() && (layout.endsText() || all[behind].start < start)) ++behind;
        const bool isKnown = behind < all.size() && all[behind].start == start && start > stale.to &&
                             all[behind].startsParagraph == startsParagraph;
        if (isKnown || layout.endsText()) return fresh;
    }
}

// What the lines of a text looked like before some of them have been replaced.
struct LinesChange {
    int first;        // the first one that looks different
    int movedBy;      // those behind the new ones
    int heightBefore; // of all lines
    // Of a line in whose place a single one has come, with letters that stand as high.
    std::optional<int> widthBefore;
};

LinesChange changeBy(const FreshLines &fresh, const TextLines &known, TextRange stale) {
    const std::vector<Line> &all = known.all;
    // Of the first lines nothing has changed. The last one may have lost a line break that was selected.
    size_t same = 0, first = fresh.first;
    while (same + 1 < fresh.lines.size() && first < fresh.behind && fresh.lines[same].end <= stale.from &&
           fresh.lines[same] == all[first])
        ++same, ++first;
    const Line &last = fresh.lines.back();
    const int bottomBefore = fresh.behind < all.size() ? all[fresh.behind].top : known.height;
    LinesChange change{static_cast<int>(first), last.bottom() - bottomBefore, known.height, std::nullopt};
    if (fresh.lines.size() == same + 1 && fresh.behind == first + 1 && last.start == all[first].start &&
        last.ascent == all[first].ascent)
        change.widthBefore = all[first].width;
    return change;
}

// `last` is the last new line, `from` the first character that has changed.
Rect changedArea(const Text &text, const LinesChange &change, const Line &last, int from) {
    Rect area = text.area();
    area.top = LineTop(text, change.first);
    if (change.movedBy) {
        // Below the text its field may be ruled on.
        if (!(text.field().layoutFlags & layoutFlag::baselines))
            area.bottom = LineTop(text, 0) + std::max(change.heightBefore, text.lines().height);
        return area;
    }
    area.bottom = LineTop(text, 0) + last.bottom();
    const bool staysLeft = LineAlignment(text, change.first) == textAlignment::left &&
                           !(last.hasTab && text.is(textFlag::decimalTabs));
    if (change.widthBefore && staysLeft) {
        // Only what stands behind the first changed character. Slanted letters lean out of their places.
        const int lean = std::max(wholePixels(last.height() / 4), displayMetrics().pixelWidth);
        area.left = PositionToX(text, change.first, std::clamp(from, last.start, last.end)) - lean;
        // An empty line may have been selected.
        const int width = std::max({*change.widthBefore, last.width, last.ascent / 2});
        area.right = LineLeft(text, change.first) + width + lean;
    }
    return area;
}

} // namespace

LineMetrics DefaultLineMetrics(const Text &text) {
    const FontTableEntry &font = FontEntry(FormatFontIndex(text.book(), text.field().defaultFormat));
    const auto spaced = [&](int height) {
        const int spacing = text.field().spacing;
        return wholePixels(spacing == 1 ? height * 3 / 2 : spacing == 2 ? height * 2 : height);
    };
    return {spaced(font.above), spaced(font.below)};
}

void linesChanged(TextLines &lines, TextRange removed, int inserted) {
    std::vector<Line> &all = lines.all;
    // The first line stays, also when it has moved sideways and begins behind the change.
    if (all.size() > 1)
        all.erase(all.begin() + firstLineBehind(all, removed.from),
                  all.begin() + firstLineBehind(all, removed.to));
    const int by = inserted - removed.length();
    for (Line &line : all) {
        if (line.start > removed.from) line.start += by;
        if (line.end > removed.from) line.end += by;
    }

    const TextRange changed{removed.from, removed.from + inserted};
    if (!lines.stale) lines.stale = changed;
    int &from = lines.stale->from, &to = lines.stale->to;
    from = std::min(from, changed.from);
    to = std::max(to >= removed.to && to != INT_MAX ? to + by : to, changed.to);
}

void TextLayoutLines(const Text &text, TextLines &lines) {
    if (!lines.stale) return;
    const ScreenConversions asOnScreen;
    const TextRange stale = *std::exchange(lines.stale, std::nullopt);
    std::vector<Line> &all = lines.all;
    const bool isNew = all.empty();
    if (isNew) all = {Line{.startsParagraph = true}};
    data::Field &field = text.field();
    const int hiddenBefore = all[std::min<size_t>(field.topLine, all.size() - 1)].top;
    lines.firstCharacter = text.scrollsSideways() ? FirstToShow(text, lines) : 0;
    const FreshLines fresh = layOut(text, lines, stale);
    const LinesChange change = changeBy(fresh, lines, stale);

    const size_t countBefore = all.size();
    for (size_t i = fresh.behind; i < all.size(); ++i) all[i].top += change.movedBy;
    const auto at = all.erase(all.begin() + static_cast<ptrdiff_t>(fresh.first),
                              all.begin() + static_cast<ptrdiff_t>(fresh.behind));
    all.insert(at, fresh.lines.begin(), fresh.lines.end());
    lines.height = all.back().bottom();
    lines.selected.resize(all.size());
    const auto reachesDown = [&](const data::StyleRun &run) {
        return FontEntry(text.fontOf(run)).reachesDown;
    };
    lines.reachesDown = lines.reachesDown || std::ranges::any_of(text.runs(), reachesDown);
    field.topLine = static_cast<uint16_t>(text.scrollsSideways() ? 0 : FirstToShow(text, lines));

    if (isNew) return;
    if (change.movedBy || all.size() != countBefore) TextDamageScrollBar(text);
    const bool isScrolled = all[field.topLine].top != hiddenBefore;
    TextDamageRect(text,
                   isScrolled ? text.area() : changedArea(text, change, fresh.lines.back(), stale.from));
}

} // namespace engine
