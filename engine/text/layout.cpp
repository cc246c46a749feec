#include "engine/text/layout.h"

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
            if (run.format != plainFormat)
                raise(highest, metricsOf(FontEntry(text_.fontOf(run)), text_.objectOf(run)));
        return highest;
    }

    void endAfter(const TextWalk &walk, Break end, Line &line) {
        line.end = walk.position + (end == Break::paragraph ? 2 : 1);
        line.endsParagraph = end == Break::paragraph;
    }

    // As many words as there is room for. A word counts with the blank behind it. False: not even one fits.
    bool takeWords(Line &line) {
        // At the resolution of the book a little is kept free, since screens draw some texts wider.
        constexpr int spare = 48;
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
            if (!endsLine) {
                word.width += walk.width;
                word.pageWidth += walk.pageWidth;
                blanks = walk.character == ' ' ? blanks + walk.width : 0;
                if (pageRoom - pageUsed - word.pageWidth <= -pixel_ ||
                    available + field_.rightIndent - line.width - word.width <= -pixel_)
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

    // As many characters as there is room for, but at least one.
    void takeCharacters(Line &line) {
        const int available = room(line);
        for (TextWalk walk(text_, line.start, left(line)); walk.next();) {
            if (walk.position > line.start && available < line.width + walk.pageWidth) {
                // An object that is cut off shows as far as it goes.
                if (walk.object && text_.is(textFlag::singleLine)) ++line.end;
                return;
            }
            if (walk.startsRun) raise(line, metricsOf(*walk.font, walk.object));
            const Break end = breakAfter(walk);
            endAfter(walk, end, line);
            if (end == Break::line || end == Break::paragraph) return;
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

std::vector<Line>::iterator firstLineBehind(std::vector<Line> &all, int position) {
    return std::upper_bound(all.begin(), all.end(), position,
                            [](int before, const Line &line) { return before < line.start; });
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
    if (all.size() > 1) all.erase(firstLineBehind(all, removed.from), firstLineBehind(all, removed.to));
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
    const TextRange stale = *std::exchange(lines.stale, std::nullopt);
    std::vector<Line> &all = lines.all;
    const bool isNew = all.empty();
    if (isNew) all = {Line{.startsParagraph = true}};
    data::Field &field = text.field();
    const int hiddenBefore = all[std::min<size_t>(field.topLine, all.size() - 1)].top;
    // A word may move up to the line before.
    const auto behind = firstLineBehind(all, stale.from);
    const size_t first = static_cast<size_t>(std::max<ptrdiff_t>(behind - all.begin() - 2, 0));

    lines.firstCharacter = text.scrollsSideways() ? std::min(lines.firstCharacter, text.length()) : 0;

    LineLayout layout(text);
    std::vector<Line> fresh;
    size_t rest = first; // from here on lines may stay as they are
    int start = text.is(textFlag::singleLine) ? lines.firstCharacter : all[first].start;
    int top = all[first].top;
    for (bool startsParagraph = all[first].startsParagraph;; startsParagraph = fresh.back().endsParagraph) {
        fresh.push_back(layout.lay(start, startsParagraph, top));
        start = layout.next();
        top = fresh.back().bottom();
        while (rest < all.size() && (layout.endsText() || all[rest].start < start)) ++rest;
        if (rest == all.size()) {
            if (layout.endsText()) break;
        } else if (all[rest].start == start && start > stale.to &&
                   all[rest].startsParagraph == fresh.back().endsParagraph) {
            break;
        }
    }

    const auto reachesDown = [&](const data::StyleRun &run) {
        return FontEntry(text.fontOf(run)).reachesDown;
    };
    lines.reachesDown = lines.reachesDown || std::ranges::any_of(text.runs(), reachesDown);

    // Of the first lines nothing has changed. The last one may have lost a line break that was selected.
    size_t same = 0;
    while (same + 1 < fresh.size() && first + same < rest && fresh[same].end <= stale.from &&
           fresh[same] == all[first + same])
        ++same;
    const int movedBy = rest < all.size() ? top - all[rest].top : top - lines.height;
    // One line, whose letters stand as high as before.
    const bool replacesOne = fresh.size() == same + 1 && rest == first + same + 1 &&
                             fresh.back().start == all[first + same].start &&
                             fresh.back().ascent == all[first + same].ascent;
    const int widthBefore = replacesOne ? all[first + same].width : 0;

    const size_t countBefore = all.size();
    for (size_t i = rest; i < all.size(); ++i) all[i].top += movedBy;
    all.erase(all.begin() + static_cast<ptrdiff_t>(first), all.begin() + static_cast<ptrdiff_t>(rest));
    all.insert(all.begin() + static_cast<ptrdiff_t>(first), fresh.begin(), fresh.end());
    const int heightBefore = std::exchange(lines.height, all.back().bottom());
    lines.selected.resize(all.size());
    const bool lostFirstVisible = field.topLine >= all.size();
    if (lostFirstVisible) field.topLine = static_cast<uint16_t>(all.size() - 1);
    if (isNew) return;
    if (movedBy || all.size() != countBefore) TextDamageScrollBar(text);
    if (lostFirstVisible || all[field.topLine].top != hiddenBefore) return TextDamageRect(text, text.area());

    const int line = static_cast<int>(first + same);
    Rect changed = text.area();
    changed.top = LineTop(text, line);
    changed.bottom =
        LineTop(text, 0) + (movedBy ? std::max(heightBefore, lines.height) : fresh.back().bottom());
    // Below the text its field is ruled on.
    if (movedBy && field.layoutFlags & layoutFlag::baselines) changed.bottom = text.area().bottom;
    const bool staysLeft = LineAlignment(text, line) == textAlignment::left &&
                           !(fresh.back().hasTab && text.is(textFlag::decimalTabs));
    if (!movedBy && replacesOne && staysLeft) {
        // Only what stands behind the first changed character. Slanted letters lean out of their places.
        const int from = std::clamp(stale.from, fresh.back().start, fresh.back().end);
        const int lean = wholePixels(fresh.back().height() / 4);
        changed.left = PositionToX(text, line, from) - lean;
        // An empty line may have been selected.
        const int width = std::max({widthBefore, fresh.back().width, fresh.back().ascent / 2});
        changed.right = LineLeft(text, line) + width + lean;
    }
    TextDamageRect(text, changed);
}

} // namespace engine
