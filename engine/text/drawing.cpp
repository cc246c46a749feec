/*
 * Draws the lines of a text field on the screen or on paper, and measures or prints as many as fit
 * into a box. The two entry points at the end save the device state and run a LinePainter: one
 * draws the visible lines that touch the clip, the other goes on from a given line and reports
 * where it stopped. A line is built up in layers, and their order matters because selections and
 * some hotwords invert what is already there. Positions stay in page units until shortly before
 * they are drawn. The colour functions serve selected and disabled text and fields with system
 * colours.
 */
#include "engine/text/drawing.h"

#include "engine/books/book_file.h"
#include "engine/clients/clients.h"
#include "engine/display/display_state.h"
#include "engine/display/pressed.h"
#include "engine/display/print_mode.h"
#include "engine/display/record_styles.h"
#include "engine/display/view.h"
#include "engine/engine_start.h"
#include "engine/objects/object_geometry.h"
#include "engine/resources/images.h"
#include "engine/text/caret.h"
#include "engine/text/hotwords.h"
#include "engine/text/lines.h"
#include "engine/text/looks.h"
#include "engine/text/walk.h"
#include "platform/drawing.h"
#include "platform/fonts.h"
#include "platform/metrics.h"
#include "platform/text.h"
#include "utilities/units.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <numeric>

namespace engine {
namespace {

using platform::Rect;
using utilities::PXTTOCXT, utilities::PYTTOCYT;

constexpr ColorRef black = 0, white = 0xFFFFFF, gray = 0x808080, lightGray = 0xC0C0C0;

// Words without the ground of their field stand on white: what is too light there becomes black.
ColorRef readableOnPaper(ColorRef color) {
    // Brightness times ten, weighted 2 to 7 to 1, in whole numbers. Yellow (255, 255, 0) gives
    // 2295, more than 1700, and becomes black; pure red gives 510 and stays.
    const int tenfold =
        2 * platform::GetRValue(color) + 7 * platform::GetGValue(color) + platform::GetBValue(color);
    constexpr int lightest = 170;
    return tenfold > 10 * lightest ? black : color;
}

// Serves one pass over one text. It keeps references to the text, the paint record and its state,
// so these must outlive it, and it looks for hotwords only once, so the runs must not change
// meanwhile.
class LinePainter {
public:
    LinePainter(const Text &text, PaintRecord &paint) : text_(text), state_(paint.dcState), paint_(paint) {
        // Without an instance or a view styleOf() answers plain for each hotword. Inverted ones
        // are still inverted, since mark() asks for that first.
        const Instance *const instance = context().instance;
        showsHotwords_ = instance && instance->view && instance->view->state & displayState::showsHotwords;
        hasHotwords_ = !hotwordsOf(text.runs()).empty();
    }

    void drawAll() {
        if (platform::IsRectEmpty(PartToPixels(text_.area()))) return;
        const Rect area = PartToPixels(MarkedArea(text_));
        platform::IntersectClipRect(hdc(), area.left, area.top, area.right, area.bottom);
        Rect clip;
        // Read back after the field has been cut out, so this box holds only what can really be
        // painted. It decides below which lines are worth the work.
        platform::GetClipBox(hdc(), clip);
        if (platform::IsRectEmpty(clip)) return;
        state_.SetBkModeCached(platform::TRANSPARENT);
        // On paper the words come last: what is drawn over words makes pixels of them.
        const bool hasBaselines = text_.field().layoutFlags & layoutFlag::baselines,
                   isOnPaper = printMode().printing;
        if (hasBaselines && isOnPaper) drawBaselines(clip);
        const bool hasOneLine = text_.is(textFlag::singleLine);
        const int count = LineCount(text_);
        int line = FirstVisibleLine(text_);
        for (; line < count; ++line) {
            const Rect box = lineBox(line);
            // Lines follow each other downwards, so the first one that starts at or below the
            // clip's end finishes the loop.
            if (box.top >= clip.bottom) break;
            // Words may reach below their line's box. With a bottom of 40, a reach of 3 and a clip
            // that starts at 42, 43 is greater than 42 and the line is drawn.
            if (box.bottom + text_.lines().reachesDown > clip.top) draw(line, box);
            if (hasOneLine) break;
        }
        if (hasBaselines && !isOnPaper) drawBaselines(clip);
        // Disabled words are plain black on a monochrome display, see colorOfPiece(). Pixels are
        // left out to set them apart, which has to wait until all is drawn.
        if (isMonochrome() && text_.is(textFlag::disabled)) LeaveOutPixels(state_, clip);
    }

    // Goes on from output.line while lines fit. One that does not fit is left as output.line for
    // the next box, and output.bottom stays below the last that did. If no line is left to begin
    // with, the line becomes -1 and the bottom is the top of the box.
    void print(TextOutput &output) {
        const int count = LineCount(text_), first = output.line;
        output.bottom = output.box.top;
        // `height` is declared here so that the step can add it after a `continue` too; measuring
        // and drawing thus count alike.
        for (int height = 0; output.line < count; ++output.line, output.bottom += height) {
            height = LineHeight(text_, output.line);
            // The first line at the top of the paper is taken even if it is too high; otherwise it
            // would be put off from page to page without end. In a box from 0 to 1000, lines of
            // 400 end at 400 and 800; the third would need 1200 and is left.
            const bool mustFit = output.line > first || !output.isAtTop;
            if (mustFit && output.bottom + height > output.box.bottom) return;
            if (!output.context) continue;
            const int baseline = output.bottom + LineAt(text_, output.line).ascent;
            if (output.asBars) {
                drawBars(output.line, baseline);
                continue;
            }
            // Neither ground nor selection is drawn here, so no piece counts as selected and light
            // colours are made readable.
            for (const TextPiece &piece : TextPieces(text_, output.line))
                piece.object ? drawObject(piece, baseline)
                             : draw(piece, baseline, readableOnPaper(colorOfPiece(piece, false)));
        }
        output.line = -1;
    }

private:
    platform::DeviceContext hdc() const { return state_.hdc(); }

    Rect lineBox(int line) const {
        Rect box = MarkedArea(text_);
        box.top = LineTop(text_, line);
        box.bottom = box.top + LineHeight(text_, line);
        return PartToPixels(box);
    }

    // From below to above: the selected ground, marks that go under words, words and objects, the
    // other marks, the selection. A ground inverted after the words would invert them as well.
    void draw(int line, const Rect &box) {
        const std::vector<bool> &selected = text_.lines().selected;
        const auto index = static_cast<size_t>(line);
        // The list of selected lines may be shorter than the text; a line beyond its end counts as
        // not selected.
        const bool isSelected = text_.selectsLines() && index < selected.size() && selected[index];
        if (isSelected) drawSelectedGround(box);
        const int baseline = LineTop(text_, line) + LineAt(text_, line).ascent;
        if (hasHotwords_) markHotwords(line, box, true);
        for (const TextPiece &piece : TextPieces(text_, line))
            piece.object ? drawObject(piece, baseline)
                         : draw(piece, baseline, colorOfPiece(piece, isSelected));
        if (hasHotwords_) markHotwords(line, box, false);
        if (!paint_.printing) drawSelection(line, box);
    }

    void drawSelectedGround(const Rect &box) {
        if (!text_.is(textFlag::list)) return;
        // Without system colours the ground that is there is inverted, and colorOfPiece() gives
        // the words an inverse colour to match.
        if (!(text_.field().displayFlags & displayFlag::windowsColors)) {
            platform::InvertRect(hdc(), box);
            return;
        }
        FillBox(state_, box, TextGround(text_, true));
    }

    void draw(const TextPiece &piece, int baseline, ColorRef color) {
        state_.SelectFontObject(FontToDraw(*piece.font));
        state_.SetTextColorCached(deviceColor(color));
        const std::string_view words =
            piece.placeholder ? std::string_view(placeholderText(piece.placeholder))
                              : text_.characters().substr(static_cast<size_t>(piece.from),
                                                          static_cast<size_t>(piece.to - piece.from));
        // The y is the top of the letters, so fonts of different sizes share a baseline: at 600 an
        // ascent of 180 starts at 420, one of 300 at 300. A shift above 0 moves the piece down.
        const int x = PXTTOCXT(piece.x), y = PYTTOCYT(baseline - piece.font->ascent + piece.font->shift);
        // The widths already contain spaceExtra, so justification is not set on this way.
        if (printMode().printing) {
            platform::ExtTextOut(hdc(), x, y, 0, nullptr, words, widthsOnPaper(piece, words));
            return;
        }
        // A break count of 1 gives the whole extra to each blank, instead of dividing it among
        // them.
        if (piece.spaceExtra)
            platform::SetTextJustification(hdc(), utilities::FMPXTTOCXT(piece.spaceExtra), 1);
        platform::TextOut(hdc(), x, y, words);
        // The setting stays in the device context and would widen the blanks of the next piece.
        platform::SetTextJustification(hdc(), 0, 0);
    }

    // One for each letter, high ones for capitals. Blanks leave gaps.
    void drawBars(int line, int baseline) {
        for (TextWalk walk(text_, line); walk.next();) {
            // strchr also finds the zero that ends the string, so a character 0 leaves a gap like
            // a blank.
            if (!walk.object && std::strchr("\t\n\r ", walk.character)) continue;
            const bool isHigh = walk.object || platform::IsCharUpper(walk.character);
            // With an ascent of 200 a capital is 160 high and a small letter 100. Of a width of
            // 100 they fill 75 and 80, and the rest separates the bars. An object counts as a
            // capital of its own height.
            const int ascent = walk.object ? int{walk.object->height} : walk.font->ascent,
                      height = isHigh ? ascent - ascent / 5 : ascent / 2,
                      width = walk.width - walk.width / (isHigh ? 4 : 5);
            const int left = PXTTOCXT(walk.x), top = PYTTOCYT(baseline - height);
            platform::PatBlt(hdc(), left, top, PXTTOCXT(walk.x + width) - left, PYTTOCYT(baseline) - top,
                             platform::BLACKNESS);
        }
    }

    // On paper letters have finer widths, and a line is to be as long as on the screen: its blanks take up
    // the rest. Where that would show, the letters share what is left, a dot here and there.
    std::vector<int> widthsOnPaper(const TextPiece &piece, std::string_view words) const {
        const auto blanks = static_cast<int>(std::ranges::count(words, ' ')),
                   letters = static_cast<int>(words.size());
        std::array<int, 256> own;
        // Asks about the font selected in the context, so draw() must have selected the piece's
        // font before.
        platform::GetCharWidth(hdc(), 0, 255, own.data());
        std::vector<int> widths;
        for (const char letter : words) widths.push_back(own[static_cast<unsigned char>(letter)]);

        // The goal is the distance between the two rounded ends of the piece. Beside their
        // justification, blanks give or take at most a quarter of their own width. For a rest of
        // 30 and two blanks of 40 without justification, `most` is 20: the blanks get 20 and the
        // letters share 10. Without blanks `most` is 0 and the letters take it all.
        const int rest = PXTTOCXT(piece.x + piece.width) - PXTTOCXT(piece.x) -
                         std::accumulate(widths.begin(), widths.end(), 0),
                  justified = blanks * utilities::FMPXTTOCXT(piece.spaceExtra), most = blanks * own[' '] / 4,
                  forBlanks = std::clamp(rest - justified, -most, most) + justified;
        // Takes differences of running totals, so the parts add up to the whole exactly: 10 among
        // 4 is 2, 3, 2, 3.
        const auto share = [](int whole, int i, int count) {
            return whole * (i + 1) / count - whole * i / count;
        };
        for (int i = 0, blanksBefore = 0; i < letters; ++i) {
            int &width = widths[static_cast<size_t>(i)];
            // Blanks count as letters here and get their own share on top.
            width += share(rest - forBlanks, i, letters);
            if (words[static_cast<size_t>(i)] == ' ') width += share(forBlanks, blanksBefore++, blanks);
        }
        return widths;
    }

    void drawObject(const TextPiece &piece, int baseline) {
        const BookFile *const book = bookOfObject(&text_.field());
        const int top = baseline - piece.object->height + piece.font->shift;
        const Rect place{PXTTOCXT(piece.x), PYTTOCYT(top), PXTTOCXT(piece.x + piece.width),
                         PYTTOCYT(top + piece.object->height)};
        // The stored number is one above the resource's own, so 0 can mean that there is none;
        // then nothing is drawn.
        if (book && piece.object->resource)
            drawImage(hdc(), *book, piece.object->type, static_cast<uint16_t>(piece.object->resource - 1),
                      place, false);
    }

    // The first case that fits wins. Monochrome displays know black and white only. A hotword
    // shown in colour, underlined or dotted goes before the run's own colour and keeps its colour
    // on a selected line. Disabled text drops both for the field's disabled colour.
    ColorRef colorOfPiece(const TextPiece &piece, bool isSelected) const {
        const data::StyleRun &run = text_.runs()[piece.run];
        if (isMonochrome()) return isSelected && text_.is(textFlag::list) ? white : black;
        const bool isDisabled = text_.is(textFlag::disabled);
        constexpr uint8_t inColor = hotwordFlag::colored | hotwordFlag::underlined | hotwordFlag::dotted;
        if (!isDisabled && run.hotword && styleOf(run.hotword) & inColor)
            return colorOf(text_.book().hotwordColor);
        if (isDisabled || !(run.flags & runFlag::ownColor)) return TextColour(text_, isSelected);
        return isSelected ? TextInverseColour(run.value) : ColorRef{run.value};
    }

    // ---- Hotwords ----

    const data::Hotword *recordOf(HotwordPlace hotword) const {
        return hotword ? nearRecord(text_.inSegment(), hotword) : nullptr;
    }
    // How a hotword is shown, as one of its flags.
    uint8_t styleOf(HotwordPlace place) const {
        const data::Hotword *const hotword = showsHotwords_ ? recordOf(place) : nullptr;
        return hotword ? HotwordStyle(text_.book(), *hotword) : hotwordFlag::plain;
    }

    static bool isInverted(const data::Hotword &hotword) {
        return looksInverted(&hotword, hotword.hotwordFlags & hotwordFlag::inverted);
    }
    // Printers keep words as words unless something is drawn over them. What inverts them must be.
    static bool isBelowWords(const data::Hotword &hotword) {
        // Off paper this is false for each hotword, so the first call of markHotwords() marks
        // nothing and the second, after the words, marks them all.
        return printMode().printing && !isInverted(hotword);
    }

    // Each part of the line that belongs to one. At a line end it stays open.
    void markHotwords(int number, const Rect &box, bool belowWords) {
        const Line &line = LineAt(text_, number);
        const int end = LineTextEnd(text_, number);
        for (int from = line.start; from < end;) {
            // Neighbouring runs of the same hotword are joined, so a change of style inside of it
            // does not split the mark.
            size_t run = text_.runAt(from);
            const HotwordPlace hotword = text_.runs()[run].hotword;
            while (run + 1 < text_.runs().size() && text_.runs()[run + 1].hotword == hotword) ++run;
            const int to = std::min(text_.runEnd(run), end);
            const data::Hotword *const record = recordOf(hotword);
            if (record && isBelowWords(*record) == belowWords) {
                const Rect part{PXTTOCXT(PositionToX(text_, number, from)), box.top,
                                PXTTOCXT(PositionToX(text_, number, to)), box.bottom};
                // For a hotword from 10 to 30 in a line whose text ends at 20, the part is 10 to
                // 20: it begins here but does not end, and a frame gets no right side.
                const TextRange whole = HotwordRange(text_, hotword);
                mark(*record, styleOf(hotword), part, PYTTOCYT(LineTop(text_, number) + line.ascent),
                     whole.from >= from, whole.to <= to);
            }
            from = to;
        }
    }

    void mark(const data::Hotword &hotword, uint8_t style, const Rect &part, int baseline, bool begins,
              bool ends) {
        // Comes before the style, so an inverted hotword gets neither frame nor underline.
        if (isInverted(hotword)) return void(platform::InvertRect(hdc(), part));
        // As thick as a pixel of the screen, also on paper.
        const int thick =
            printMode().printing ? std::max(utilities::FMPYTTOCYT(displayMetrics().pixelHeight), 1) : 1;
        const auto fill = [&](int x, int y, int width, int height) {
            platform::PatBlt(hdc(), x, y, width, height, platform::BLACKNESS);
        };
        if (style == hotwordFlag::framed) {
            fill(part.left, part.top, part.width(), thick);
            fill(part.left, part.bottom - thick, part.width(), thick);
            if (begins) fill(part.left, part.top, thick, part.height());
            if (ends) fill(part.right - thick, part.top, thick, part.height());
        } else if (style == hotwordFlag::underlined || style == hotwordFlag::dotted) {
            const ColorRef color = colorOf(text_.book().hotwordColor);
            // Underlining is a single dash as long as the part. Dots are as long as they are
            // thick, with gaps of the same size: from 0 to 7 with a thickness of 1 they lie at 0,
            // 2, 4 and 6. An empty part does not enter the loop, whose step would then be 0.
            const int length = style == hotwordFlag::dotted ? thick : part.width(), top = baseline + thick;
            for (int x = part.left; x < part.right; x += 2 * length)
                FillBox(state_, {x, top, std::min(x + length, part.right), top + thick}, color);
        }
    }

    // Lists at work have a frame instead.
    void drawSelection(int number, const Rect &box) {
        const TextEdit *const edit = text_.edit();
        if (!edit || edit->mode == TextEdit::unseen) return;
        if (text_.selectsLines()) {
            const bool isActivated = text_.field().layoutFlags & layoutFlag::activated;
            // The focus frame belongs to the current line alone, and only while the field is
            // edited and not activated.
            if (number == edit->line && !isActivated && edit->mode == TextEdit::edited)
                platform::DrawFocusRect(hdc(), box);
            return;
        }
        const Line &line = LineAt(text_, number);
        const TextRange all = edit->selection();
        // Cuts the selection to this line; lines outside of it end up with nothing between the
        // two.
        const int from = std::max(all.from, line.start), to = std::min(all.to, line.end);
        if (from >= to) return;
        const int left = PositionToX(text_, number, from), right = SelectionRight(text_, number, to);
        platform::InvertRect(hdc(), {PXTTOCXT(left), box.top, PXTTOCXT(right), box.bottom});
    }

    // Below each line, and on down to the end of the field.
    void drawBaselines(const Rect &clip) {
        constexpr uint8_t dots = 25;
        state_.SelectPatternBrush(dots, 0, 0xFFFFFF);
        const auto rule = [&](int y) {
            const int row = PYTTOCYT(y);
            if (row >= clip.top && row < clip.bottom)
                platform::PatBlt(hdc(), clip.left, row, clip.width(), 1, platform::PATCOPY);
        };
        int y = text_.area().top;
        // An empty text has no lines to rule, so the even rules below start from the top of the
        // field. Otherwise they go on from the bottom of the last line.
        if (text_.length())
            for (int line = FirstVisibleLine(text_); line < LineCount(text_) && y < text_.area().bottom;
                 ++line)
                rule(y = LineTop(text_, line) + LineHeight(text_, line));
        const LineMetrics metrics = DefaultLineMetrics(text_);
        // At least a pixel: with a step of 0 the loop below would not end.
        const int step = std::max(metrics.ascent + metrics.descent, displayMetrics().pixelHeight);
        // The last one may still round to a row inside.
        while ((y += step) < text_.area().bottom + displayMetrics().pixelHeight) rule(y);
    }

    const Text &text_;
    DCState &state_;
    PaintRecord &paint_;
    bool showsHotwords_, hasHotwords_;
};

} // namespace

// System colours have a pair for this; otherwise a selected line has the inverse of the field's
// own fill.
ColorRef TextGround(const Text &text, bool isSelected) {
    if (text.field().displayFlags & displayFlag::windowsColors)
        return platform::GetSysColor(isSelected ? platform::COLOR_HIGHLIGHT : platform::COLOR_WINDOW);
    const ColorRef fill = colorOf(text.field().fillColor);
    return isSelected ? TextInverseColour(fill) : fill;
}

ColorRef TextColour(const Text &text, bool isSelected) {
    const bool isDisabled = text.is(textFlag::disabled);
    // With system colours, disabled goes before selected.
    if (text.field().displayFlags & displayFlag::windowsColors)
        return platform::GetSysColor(isDisabled   ? platform::COLOR_GRAYTEXT
                                     : isSelected ? platform::COLOR_HIGHLIGHTTEXT
                                                  : platform::COLOR_WINDOWTEXT);
    // Disabled text is light gray, but gray on a light gray fill, where it would vanish. Selection
    // then inverts whatever was chosen.
    const ColorRef color = !isDisabled                                    ? colorOf(text.field().strokeColor)
                           : colorOf(text.field().fillColor) == lightGray ? gray
                                                                          : lightGray;
    return isSelected ? TextInverseColour(color) : color;
}

void TextPrintLines(CallRecord &call, data::Field &field, TextOutput &output) {
    const Text text(call, field, output.box);
    DCState state(output.context);
    PaintRecord paint{.dcState = state, .printing = true};
    // Declared after `state`, so it is undone first, and the clip and background mode set below
    // end with this call.
    const SavedDCState saved(state);
    if (output.context) {
        const platform::Rect box = PartToPixels(output.box);
        // Keeps a line that is higher than the box from being drawn beyond it.
        platform::IntersectClipRect(output.context, box.left, box.top, box.right, box.bottom);
        state.SetBkModeCached(platform::TRANSPARENT);
    }
    LinePainter(text, paint).print(output);
}

void TextDrawLines(const Text &text, PaintRecord &paint) {
    const SavedDCState saved(paint.dcState);
    // drawAll() narrows the clip. If the state could not be saved nothing is drawn, or the caller
    // would be left with that clip.
    if (saved) LinePainter(text, paint).drawAll();
}

} // namespace engine
