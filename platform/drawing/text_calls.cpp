/*
 * Creates fonts, measures text and draws it. Measuring and drawing share one way of adding up
 * character widths, so the extent reported for a text matches the space it takes when drawn
 * without explicit widths. Widths are added in device pixels and turned into logical units only
 * for the caller. Both output calls end in drawText, which places the text, works out the area it
 * touches, and then paints pixels, passes letters to the device, or does both.
 */
#include "platform/drawing.h"
#include "platform/drawing/painter.h"
#include "platform/drawing/real_font.h"
#include "platform/fonts.h"
#include "platform/text.h"

#include <cmath>
#include <cstring>
#include <numbers>

namespace platform {

Font CreateFontIndirect(const LOGFONT &font) {
    return addObject<FontKind>(std::make_unique<FontData>(font));
}

// Packs the separate values into a LOGFONT and leaves the rest to CreateFontIndirect.
Font CreateFont(int height, int width, int escapement, int orientation, int weight, bool italic,
                bool underline, bool strikeOut, int charSet, int outPrecision, int clipPrecision, int quality,
                int pitchAndFamily, std::string_view face) {
    // Sizes are clamped, so 40000 becomes 32767 and does not wrap to a negative height. The byte
    // fields below just keep their low 8 bits.
    const auto word = [](int value) { return static_cast<int16_t>(std::clamp(value, -32768, 32767)); };
    const auto byte = [](int value) { return static_cast<uint8_t>(value); };
    LOGFONT font{word(height),        word(width),        word(escapement),    word(orientation),
                 word(weight),        byte(italic),       byte(underline),     byte(strikeOut),
                 byte(charSet),       byte(outPrecision), byte(clipPrecision), byte(quality),
                 byte(pitchAndFamily)};
    // One byte stays free for the ending zero, which copy does not write itself; it is there
    // because the initialisation above zeroes the array. Longer names are cut.
    face.copy(font.lfFaceName, sizeof font.lfFaceName - 1);
    return CreateFontIndirect(font);
}

// ---- Measuring ----

namespace {

// The only character that receives the extra space of justified text; it is also reported as
// tmBreakChar.
constexpr char breakCharacter = ' ';

// How far the characters of a text go, in pixels, with all that the context adds to them.
class Advances {
public:
    // Takes the spacing from the context once, in pixels. What is left over is used up along the
    // way, so every pass over a text needs a new object.
    explicit Advances(const Context &context)
        : font_(realFont(context)),
          extra_(context.state.mapping.widthToDevice(context.state.characterExtra)) {
        // Without breaks there is nothing to share out, and the divisions below would divide by
        // zero.
        if (context.state.breakCount < 1) return;
        const int total = context.state.mapping.widthToDevice(context.state.breakExtra);
        // 10 pixels over 4 breaks give 2 each with 2 left over, so the spaces get 3, 3, 2 and 2.
        // For -10 both results are negative and the spaces get -3, -3, -2 and -2.
        breakExtra_ = total / context.state.breakCount;
        rest_ = total % context.state.breakCount;
    }

    // Has to be called once per character in the order of the text, since each space may take a
    // pixel from the rest.
    int next(char character) {
        int width = font_.width(character) + extra_;
        if (character == breakCharacter) {
            width += breakExtra_;
            // This is the sign of the rest: 1, -1, or 0 once it is used up.
            const int step = (rest_ > 0) - (rest_ < 0); // the first ones share what is left over
            width += step;
            rest_ -= step;
        }
        return width;
    }
    int width(std::string_view text) {
        int sum = 0;
        for (const char character : text) sum += next(character);
        return sum;
    }

private:
    RealFont &font_;
    int extra_, breakExtra_ = 0, rest_ = 0;
};

// Measures the font selected in the context, so EnumFonts has to select a font before it can ask
// about it. Pixel figures are converted to logical units and cut to 16 bits.
TEXTMETRIC metricsOf(const Context &context) {
    const RealFont::Figures &figures = realFont(context).figures;
    const Mapping &mapping = context.state.mapping;
    const LOGFONT &font = context.state.font->font;
    const Face &face = faceFor(font);
    const bool builtIn = machine().options().testFont;
    const auto high = [&](int pixels) { return static_cast<int16_t>(mapping.heightToLogical(pixels)); };
    const auto wide = [&](int pixels) { return static_cast<int16_t>(mapping.widthToLogical(pixels)); };
    TEXTMETRIC metrics;
    metrics.tmHeight = high(figures.height);
    metrics.tmAscent = high(figures.ascent);
    // Taken as a difference rather than converted by itself, so that ascent and descent add up to
    // the height exactly, whatever the rounding.
    metrics.tmDescent = static_cast<int16_t>(metrics.tmHeight - metrics.tmAscent);
    metrics.tmInternalLeading = high(figures.internalLeading);
    metrics.tmAveCharWidth = wide(figures.averageWidth);
    metrics.tmMaxCharWidth = wide(figures.maximumWidth);
    // Only two weights are reported: 549 still counts as normal, 550 as bold.
    metrics.tmWeight = font.lfWeight >= 550 ? FW_BOLD : FW_NORMAL;
    metrics.tmItalic = font.lfItalic;
    metrics.tmUnderlined = font.lfUnderline;
    metrics.tmStruckOut = font.lfStrikeOut;
    metrics.tmFirstChar = metrics.tmDefaultChar = metrics.tmBreakChar = breakCharacter;
    metrics.tmLastChar = 255;
    metrics.tmPitchAndFamily = builtIn ? uint8_t{FF_MODERN} : face.pitchAndFamily;
    metrics.tmCharSet = builtIn ? uint8_t{ANSI_CHARSET} : face.charSet;
    metrics.tmDigitizedAspectX = metrics.tmDigitizedAspectY = 96;
    return metrics;
}

} // namespace

// On an unknown handle it answers false and leaves metrics as they were.
bool GetTextMetrics(DeviceContext handle, TEXTMETRIC &metrics) {
    const Context *context = findContext(handle);
    if (context) metrics = metricsOf(*context);
    return context;
}

std::string GetTextFace(DeviceContext handle) {
    const Context *context = findContext(handle);
    if (!context) return {};
    const LOGFONT &font = context->state.font->font;
    // The length is bounded by the array, so a name that fills it without an ending zero is not
    // read past its end.
    const std::string name(font.lfFaceName, strnlen(font.lfFaceName, sizeof font.lfFaceName));
    // A name that was asked for comes back as it is, even if another face stands in for it. Only a
    // font without a name reports the face chosen for it.
    return name.empty() ? faceFor(font).name : name;
}

// Writes last - first + 1 values, for which the caller must have room. They are bare character
// widths, without the extra spacing that GetTextExtent includes.
bool GetCharWidth(DeviceContext handle, int first, int last, int *widths) {
    const Context *context = findContext(handle);
    if (!context || first < 0 || last > 255 || first > last) return false;
    const RealFont &font = realFont(*context);
    // The counter is an int, so the loop also ends when last is 255.
    for (int c = first; c <= last; ++c)
        *widths++ = context->state.mapping.widthToLogical(font.width(static_cast<char>(c)));
    return true;
}

// The whole width is converted once, so rounding does not build up per character. The height is
// that of the font even for an empty text, and escapement is not considered.
Size GetTextExtent(DeviceContext handle, std::string_view text) {
    const Context *context = findContext(handle);
    if (!context) return {};
    const Mapping &mapping = context->state.mapping;
    return {mapping.widthToLogical(Advances(*context).width(text)),
            mapping.heightToLogical(realFont(*context).figures.height)};
}

int EnumFonts(DeviceContext handle, std::string_view wanted,
              const Callback<int(const LOGFONT &, const TEXTMETRIC &, int type)> &callback) {
    Context *context = findContext(handle);
    if (!context || !callback) return 0;
    struct Found {
        LOGFONT font;
        TEXTMETRIC metrics;
        int type;
    };
    std::vector<Found> found; // first, since the callback may do anything to the context
    // Kept to put the caller's font back after each measurement.
    const Selected<FontData> selected = context->state.font;
    for (const Face &face : faces()) {
        if (!wanted.empty() && lstrcmpi(face.name, wanted) != 0) continue;
        // A wanted face is reported in four styles. Without a name, the break at the end of the
        // loop leaves one entry per face, the normal upright one.
        for (const auto &[weight, italic] :
             {std::pair{FW_NORMAL, 0}, {FW_NORMAL, 1}, {FW_BOLD, 0}, {FW_BOLD, 1}}) {
            LOGFONT font;
            std::string_view(face.name).copy(font.lfFaceName, sizeof font.lfFaceName - 1);
            font.lfWeight = static_cast<int16_t>(weight);
            font.lfItalic = static_cast<uint8_t>(italic);
            font.lfCharSet = face.charSet;
            font.lfPitchAndFamily = face.pitchAndFamily;
            FontData data(font);
            // The local font is in the context only while metricsOf runs. It must be out again
            // before data ends with this round of the loop.
            context->state.font = Selected(&data);
            const TEXTMETRIC metrics = metricsOf(*context);
            context->state.font = selected;
            font.lfHeight = metrics.tmHeight;
            font.lfWidth = metrics.tmAveCharWidth;
            found.push_back({font, metrics, face.type});
            if (wanted.empty()) break;
        }
    }
    // Answers what the last callback returned. A 0 stops the listing, and 0 is also the answer if
    // no face matched.
    int result = 0;
    for (const Found &each : found)
        if ((result = callback(each.font, each.metrics, each.type)) == 0) break;
    return result;
}

// ---- Drawing ----

namespace {

// Words run upwards, or in any other direction, around the point where they were put.
class Turn {
public:
    // The angle counts tenths of a degree, so 1800 is half a turn.
    Turn(Point around, int tenthsOfDegrees)
        : around_(around), cosine_(std::cos(tenthsOfDegrees * std::numbers::pi / 1800)),
          sine_(std::sin(tenthsOfDegrees * std::numbers::pi / 1800)) {}

    // Since y grows downwards, positive angles turn upwards: at 900 a point 10 to the right of the
    // centre lands 10 above it.
    Point operator()(Point p) const {
        const double x = p.x - around_.x, y = p.y - around_.y;
        return {around_.x + static_cast<int>(std::lround(x * cosine_ + y * sine_)),
                around_.y + static_cast<int>(std::lround(y * cosine_ - x * sine_))};
    }
    // All pixels of the turned box lie in there.
    Rect reach(const Rect &box) const {
        const Point corners[] = {(*this)({box.left, box.top}), (*this)({box.right, box.top}),
                                 (*this)({box.left, box.bottom}), (*this)({box.right, box.bottom})};
        const auto [left, right] = std::ranges::minmax(corners, {}, &Point::x);
        const auto [top, bottom] = std::ranges::minmax(corners, {}, &Point::y);
        // The corners were rounded to whole pixels, so one more on each side makes up for it.
        return {left.x - 1, top.y - 1, right.x + 1, bottom.y + 1};
    }
    // Turns the middle of a pixel back.
    bool isIn(const Rect &box, int x, int y) const {
        // Uses the turn in the opposite direction. At 900 around {0, 0}, pixel {0, -10} has its
        // middle at 0.5 and -9.5 and comes back to column 9.5, row 0.5.
        const double right = x + 0.5 - around_.x, down = y + 0.5 - around_.y;
        const double column = around_.x + right * cosine_ - down * sine_,
                     row = around_.y + right * sine_ + down * cosine_;
        // Left and top belong to the box, right and bottom do not, so boxes side by side do not
        // share pixels.
        return column >= box.left && column < box.right && row >= box.top && row < box.bottom;
    }
    void fill(Painter &painter, const Rect &box, const Ink &ink) const {
        Rect part;
        IntersectRect(part, reach(box), painter.visible());
        for (int y = part.top; y < part.bottom; ++y) {
            // A turned box has no dents, so it covers at most one unbroken run in each row. A row
            // that misses it ends with from equal to to.
            int from = part.left;
            while (from < part.right && !isIn(box, from, y)) ++from;
            int to = from;
            while (to < part.right && isIn(box, to, y)) ++to;
            painter.fill(Rect{from, y, to, y + 1}, ink);
        }
    }

private:
    Point around_;
    double cosine_, sine_;
};

// Places the text in surface pixels, moves the current position if asked, and then paints. It
// answers false only for an unknown handle; text that ends up invisible still succeeds.
bool drawText(DeviceContext handle, const char *call, int x, int y, int options, const Rect *logicalBox,
              std::string_view text, std::span<const int> widths) {
    Context *context = findContext(handle);
    if (!context) return false;
    // The device gets the call in the caller's own coordinates, before the current position
    // changes below.
    if (context->device) context->device->text({x, y}, options, logicalBox, text, widths);
    ContextState &state = context->state;
    RealFont &font = realFont(*context);

    // Calls visit(index, distance from the first character) and answers the whole width.
    const auto eachPlace = [&](auto visit) {
        Advances advances(*context);
        int place = 0, logical = 0;
        for (size_t i = 0; i < text.size(); ++i) {
            visit(i, place);
            // Given widths are summed in logical units and the sum is converted, so rounding does
            // not add up: at 1.5 pixels a unit, widths 1 and 1 end at 3, not at 2 or 4. Characters
            // beyond the given widths go on with the font's own.
            place = i < widths.size() ? state.mapping.widthToDevice(logical += widths[i])
                                      : place + advances.next(text[i]);
        }
        return place;
    };
    // A first pass only for the width, which the alignment needs before anything can be placed.
    const int width = eachPlace([](size_t, int) {});

    const bool moves = state.textAlign & TA_UPDATECP;
    const Point around = context->toSurface(moves ? state.position : Point{x, y});
    const int escapement = state.font->font.lfEscapement;
    const Turn turn(around, escapement);
    Point at = around;
    // TA_CENTER contains the bit of TA_RIGHT, so the masked value is compared whole; testing the
    // single bit would take centred text for right-aligned. TA_BASELINE and TA_BOTTOM below are
    // related in the same way.
    switch (state.textAlign & TA_CENTER) {
    case TA_RIGHT: at.x -= width; break;
    case TA_CENTER: at.x -= width / 2; break;
    default: break;
    }
    switch (state.textAlign & TA_BASELINE) {
    case TA_BOTTOM: at.y -= font.figures.height; break;
    case TA_BASELINE: at.y -= font.figures.ascent; break;
    default: break;
    }
    const Rect cell{at.x, at.y, at.x + width, at.y + font.figures.height};
    // The position moves to where the next text should join: on by the width, back by it when
    // right-aligned, not at all when centred. Turned text moves it along its slanted line, so both
    // coordinates change.
    if (moves) {
        const int align = state.textAlign & TA_CENTER;
        const int step = align == TA_RIGHT ? -width : align == TA_CENTER ? 0 : width;
        if (escapement)
            state.position = state.mapping.toLogical(turn(around + Point{step, 0}) - context->area.origin);
        else
            state.position.x += state.mapping.widthToLogical(step);
    }

    const Rect box = logicalBox ? inOrder(context->toSurface(*logicalBox)) : Rect{};
    const bool isClipped = logicalBox && (options & ETO_CLIPPED);
    const bool fillsBox = logicalBox && (options & ETO_OPAQUE);
    const bool hasLines = state.font->font.lfUnderline || state.font->font.lfStrikeOut;
    const uint32_t pixel = context->pixel(state.text);
    // The device can take letters instead of pixels, but only upright text whose characters all
    // have outlines.
    const bool printsLetters =
        !escapement && context->device && context->device->takesLetters() && font.hasOutlines(text);

    // Collects the area that will be painted. Letters for the device need no pixels of their own,
    // so without a background or lines it is empty. The turn comes before the clipping because the
    // caller's box is not turned, and an opaque box is added even if the text is empty.
    Rect reach = cell;
    if (!printsLetters)
        InflateRect(reach, font.figures.height, font.figures.height); // a glyph may reach beyond its cell
    else if (state.backgroundMode != OPAQUE && !hasLines)
        reach = {};
    if (escapement) reach = turn.reach(reach);
    if (text.empty()) reach = {};
    if (isClipped) IntersectRect(reach, reach, box);
    if (fillsBox) UnionRect(reach, reach, box);

    const auto putLetters = [&] {
        PlacedLetters letters{state.font->real.lock(), text, {}, pixel, cell, isClipped ? box : everywhere};
        eachPlace([&](size_t, int place) { letters.places.push_back({at.x + place, at.y}); });
        context->device->letters(*context, letters);
    };
    Painter painter(*context, call, reach, 0, text);
    // No painter means no pixels to paint, but the device must still get its letters.
    if (!painter) {
        if (printsLetters) putLetters();
        return true;
    }
    const Ink background(context->format(), context->pixel(state.background));
    // Filled before the text, which would otherwise disappear beneath it.
    if (fillsBox) painter.fill(box, background);
    if (logicalBox && (options & ETO_CLIPPED)) painter.limitTo(box);
    const auto fill = [&](const Rect &part, const Ink &with) {
        escapement ? turn.fill(painter, part, with) : painter.fill(part, with);
    };
    if (state.backgroundMode == OPAQUE) fill(cell, background);

    const Ink ink(context->format(), pixel);
    if (!printsLetters)
        eachPlace([&](size_t i, int place) {
            // The boxes of a shape are relative to the corner of their character, so a copy of
            // each is moved into place.
            for (Rect part : font.shape(text[i]).list()) {
                OffsetRect(part, at.x + place, at.y);
                fill(part, ink);
            }
        });
    // Lines below and through the text run over its whole width, inside the cell.
    const RealFont::Figures &figures = font.figures;
    // A height of 40 gives 2 pixels, and small fonts still get 1.
    const int thickness = std::max(1, figures.height / 16);
    const auto line = [&](int row) {
        // With a height of 16, an ascent of 15 and a thickness of 1, the underline asks for row 16
        // and is held at 15.
        const int top = cell.top + std::min(row, figures.height - thickness);
        fill(Rect{cell.left, top, cell.right, top + thickness}, ink);
    };
    if (state.font->font.lfUnderline) line(figures.ascent + 1);
    // Two thirds of the ascent down from the top: row 8 for an ascent of 12.
    if (state.font->font.lfStrikeOut) line(figures.ascent - figures.ascent / 3);
    if (printsLetters) putLetters();
    return true;
}

} // namespace

bool TextOut(DeviceContext context, int x, int y, std::string_view text) {
    return drawText(context, "TextOut", x, y, 0, nullptr, text, {});
}

bool ExtTextOut(DeviceContext context, int x, int y, int options, const Rect *box, std::string_view text,
                std::span<const int> widths) {
    return drawText(context, "ExtTextOut", x, y, options, box, text, widths);
}

} // namespace platform
