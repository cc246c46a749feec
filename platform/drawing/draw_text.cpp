// DrawText: lines, words, tabs and underlined letters, on top of the plain text calls.
#include "platform/drawing.h"
#include "platform/drawing/painter.h"
#include "platform/drawing/real_font.h"
#include "platform/fonts.h"

namespace platform {

namespace {

// The text without its "&" marks, and the places of the letters that they underline.
struct Unmarked {
    std::string text;
    std::vector<size_t> underlined;
};

// "&File" becomes "File" with place 0 underlined, "a&&b" becomes "a&b" with none, and a single
// mark at the very end is dropped. The places count in the text without marks.
Unmarked unmark(std::string_view text, int format) {
    Unmarked result;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '&' && !(format & DT_NOPREFIX)) {
            if (++i == text.size()) break;
            if (text[i] != '&') result.underlined.push_back(result.text.size());
        }
        result.text += text[i];
    }
    return result;
}

// Measures text and divides it into lines and pieces. These are views into the caller's text, not
// copies, so that text must outlive them, and a piece's place in it can be found again from its
// address.
class Layout {
public:
    Layout(DeviceContext context, int format, int tabCharacters) : context_(context) {
        TEXTMETRIC metrics;
        GetTextMetrics(context, metrics);
        lineHeight = metrics.tmHeight + (format & DT_EXTERNALLEADING ? metrics.tmExternalLeading : 0);
        // At least 1, because 0 would turn the tabs off again.
        if (format & DT_EXPANDTABS) tab_ = std::max(1, tabCharacters * metrics.tmAveCharWidth);
    }

    // Visits the pieces between tabs with their distance from the line's start; answers the line's width.
    template<class Visit>
    int eachPiece(std::string_view line, Visit visit) const {
        int x = 0;
        for (size_t at = 0;;) {
            const size_t end = tab_ ? std::min(line.find('\t', at), line.size()) : line.size();
            const std::string_view piece = line.substr(at, end - at);
            visit(piece, x);
            x += GetTextExtent(context_, piece).width;
            if (end == line.size()) return x;
            // Moves on to the next stop, even from a place that is on one: with a stop at every
            // 56, both 60 and 56 go to 112.
            x = (x / tab_ + 1) * tab_;
            at = end + 1;
        }
    }
    int width(std::string_view line) const {
        return eachPiece(line, [](std::string_view, int) {});
    }

    // Cuts a paragraph into lines that fit; a word that is too long stays whole.
    void wrap(std::string_view text, int limit, std::vector<std::string_view> &lines) const {
        // With 10 for each character and a limit of 70, "one two three" is cut at its second
        // blank, as "one two" takes just 70. Each turn removes at least the blank at the cut, so
        // the loop ends.
        while (width(text) > limit) {
            size_t cut =
                std::string_view::npos; // the last blank before which the line fits, else the first one
            for (size_t blank = text.find(' '); blank != std::string_view::npos;
                 blank = text.find(' ', blank + 1)) {
                if (cut != std::string_view::npos && width(text.substr(0, blank)) > limit) break;
                cut = blank;
            }
            if (cut == std::string_view::npos) break;
            lines.push_back(text.substr(0, cut));
            // The blanks at the cut belong to neither line.
            text.remove_prefix(std::min(text.find_first_not_of(' ', cut), text.size()));
        }
        lines.push_back(text);
    }

    int lineHeight;

private:
    DeviceContext context_;
    int tab_ = 0; // 0: tabs are characters like any other
};

std::vector<std::string_view> linesOf(const Layout &layout, std::string_view text, int limit, int format) {
    // Line ends stay in the text as characters here.
    if (format & DT_SINGLELINE) return {text};
    std::vector<std::string_view> lines;
    for (size_t at = 0; at <= text.size();) {
        const size_t end = std::min(text.find_first_of("\r\n", at), text.size());
        const std::string_view paragraph = text.substr(at, end - at);
        if (format & DT_WORDBREAK)
            layout.wrap(paragraph, limit, lines);
        else
            lines.push_back(paragraph);
        // The pair of both characters is one line end. Where no line end was found, the step goes
        // past the text's size and ends the loop, so an empty text gives one empty line.
        at = end + (text.substr(end, 2) == "\r\n" ? 2 : 1);
        if (at == text.size()) break; // a line end at the very end begins no new line
    }
    return lines;
}

} // namespace

int DrawText(DeviceContext handle, std::string_view marked, Rect &box, int format) {
    Context *context = findContext(handle);
    if (!context) return 0;
    int tabCharacters = 8;
    if (format & DT_TABSTOP) { // the high byte is a number then
        tabCharacters = format >> 8 & 0xFF;
        // A count of 4 sets the bit that is otherwise DT_CALCRECT, so the flags above the low
        // seven bits are dropped once the count is read.
        format = (format & 0x7F) | DT_EXPANDTABS;
    }
    const Unmarked plain = unmark(marked, format);
    const std::string_view text = plain.text;
    const Layout layout(handle, format, tabCharacters);
    const std::vector<std::string_view> lines = linesOf(layout, text, box.width(), format);
    const int height = static_cast<int>(lines.size()) * layout.lineHeight;

    int y = box.top;
    if (format & DT_SINGLELINE) {
        if (format & DT_VCENTER) y += (box.height() - height) / 2;
        // Wins over DT_VCENTER when both are set.
        if (format & DT_BOTTOM) y = box.bottom - height;
    }
    // Measures and draws nothing. The old width of the box was the limit for wrapping, and a long
    // word can make the new one wider.
    if (format & DT_CALCRECT) {
        int width = 0;
        for (const std::string_view line : lines) width = std::max(width, layout.width(line));
        box.right = box.left + width;
        box.bottom = box.top + height;
        return height;
    }

    // The places below are upper left corners, whatever alignment the program has set; its own
    // comes back at the end.
    const int alignment = SetTextAlign(handle, TA_LEFT | TA_TOP);
    const int clipped = format & DT_NOCLIP ? 0 : ETO_CLIPPED;
    const RealFont::Figures &figures = realFont(*context).figures;
    const auto underline = [&](std::string_view piece, int x) {
        // Marks are counted in the whole text, so the piece's start there is needed to pick the
        // marks that fall in it.
        const size_t start = static_cast<size_t>(piece.data() - text.data());
        for (const size_t index : plain.underlined) {
            if (index < start || index >= start + piece.size()) continue;
            const Point at =
                context->toSurface(Point{x + GetTextExtent(handle, piece.substr(0, index - start)).width, y});
            const int width = realFont(*context).width(text[index]), top = at.y + figures.ascent + 1;
            Painter painter(*context, "DrawText", {at.x, top, at.x + width, top + 1});
            if (clipped) painter.limitTo(inOrder(context->toSurface(box)));
            if (painter)
                painter.fill(painter.visible(), Ink(context->format(), context->pixel(context->state.text)));
        }
    };
    // What is drawn over words makes pixels of them on paper.
    const bool wordsCover = context->state.backgroundMode == OPAQUE;
    for (const std::string_view line : lines) {
        int left = box.left;
        if (format & DT_CENTER) left += (box.width() - layout.width(line)) / 2;
        if (format & DT_RIGHT) left = box.right - layout.width(line);
        layout.eachPiece(line, [&](std::string_view piece, int x) {
            if (!wordsCover) underline(piece, left + x);
            if (!piece.empty()) ExtTextOut(handle, left + x, y, clipped, &box, piece);
            // An opaque background, painted along with the letters, would wipe out a line drawn
            // before them, so here the line comes last.
            if (wordsCover) underline(piece, left + x);
        });
        y += layout.lineHeight;
    }
    SetTextAlign(handle, alignment);
    return height;
}

} // namespace platform
