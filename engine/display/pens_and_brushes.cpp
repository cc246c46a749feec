/*
 * Hands out pens and brushes and counts their users, so that equal requests share one drawing
 * object. LOCKPATTERN and LockPen check the index, turn the colours into what the display takes,
 * and ask a SharedObjects table, which makes an object only for a new key. Every successful lock
 * needs its own UNLOCKPATTERN or UnlockPen, and the last one deletes the object. Stock brushes
 * bypass the table, so giving them back changes nothing.
 */
#include "engine/display/pens_and_brushes.h"

#include "engine/books/book_file.h"
#include "engine/clients/clients.h"
#include "engine/display/fill_patterns.h"
#include "engine/display/print_mode.h"
#include "engine/engine_start.h"
#include "platform/bitmaps.h"
#include "platform/drawing.h"
#include "platform/system.h"
#include "utilities/fatal.h"
#include "utilities/palettes.h"
#include "utilities/units.h"

#include <array>
#include <map>
#include <tuple>
#include <unordered_map>

namespace engine {
namespace {

using platform::Brush, platform::Pen, platform::Handle;

constexpr int fewestFreeResources = 8; // percent

// Drawing objects by what they look like, each with the number of its users.
template<class Kind>
class SharedObjects {
public:
    using Key = std::tuple<uint8_t, ColorRef, ColorRef, unsigned>;

    // Below 8 percent of free resources a new object is refused, while one that exists is still
    // shared. An empty handle, from a refusal or a failing make, is not recorded and needs no
    // unlock.
    template<class Make>
    Handle<Kind> lock(const Key &key, Make make) {
        if (const auto found = byKey_.find(key); found != byKey_.end()) {
            ++users_[found->second.number()].count;
            return found->second;
        }
        if (platform::GetFreeSystemResources(platform::GFSR_GDIRESOURCES) < fewestFreeResources) return {};
        const Handle<Kind> made = make();
        // The entry remembers its place in byKey_, so that unlock gets from the handle back to the
        // key. Iterators of a std::map stay valid while other entries come and go.
        if (made) users_[made.number()] = {1, byKey_.emplace(key, made).first};
        return made;
    }

    // Stock objects are not in the table: nobody counts them.
    void unlock(Handle<Kind> object) {
        const auto found = users_.find(object.number());
        if (found == users_.end() || --found->second.count > 0) return;
        byKey_.erase(found->second.place);
        users_.erase(found);
        platform::DeleteObject(object);
    }

private:
    std::map<Key, Handle<Kind>> byKey_;
    struct Users {
        int count = 0;
        typename std::map<Key, Handle<Kind>>::iterator place;
    };
    std::unordered_map<uint16_t, Users> users_;
};

struct PensAndBrushes {
    SharedObjects<platform::PenKind> pens;
    SharedObjects<platform::BrushKind> brushes;
    unsigned printerBrushes = 0; // made so far
};
PensAndBrushes &inUse() {
    return platform::shared<PensAndBrushes>();
}

// In black and white. Contexts show it in their text and background colours.
platform::Bitmap patternBitmap(uint8_t pattern) {
    std::array<std::byte, 16> rows{}; // padded to 2 bytes
    const FillPattern &picture = fillPatterns.at(pattern - 1u);
    // Only the even bytes carry the picture. The bits are inverted because a 0 shows in the text
    // colour and a 1 in the background colour: 0xF0 becomes 0x0F, with the four stroke pixels on
    // the left.
    for (size_t y = 0; y < picture.size(); ++y) rows[2 * y] = static_cast<std::byte>(~picture[y]);
    return platform::CreateBitmap(8, 8, 1, 1, rows);
}

Brush makePatternBrush(uint8_t pattern, ColorRef stroke, ColorRef fill) {
    const platform::Bitmap picture = patternBitmap(pattern);
    platform::Bitmap coloured = picture;
    // Otherwise the monochrome bitmap itself becomes the brush, and stroke and fill are not used
    // here.
    if (!isMonochrome() && !printMode().printing) {
        // This bitmap belongs to the display metrics and is painted over for each brush, so only
        // `picture` is deleted below.
        coloured = displayMetrics().pattern;
        const platform::DeviceContext from = platform::CreateCompatibleDC(),
                                      to = platform::CreateCompatibleDC();
        platform::SelectObject(from, picture);
        platform::SelectObject(to, coloured);
        platform::SetTextColor(to, stroke);
        platform::SetBkColor(to, fill);
        platform::BitBlt(to, 0, 0, 8, 8, from, 0, 0, platform::SRCCOPY);
        platform::DeleteDC(from);
        platform::DeleteDC(to);
    }
    const Brush brush = platform::CreatePatternBrush(coloured);
    platform::DeleteObject(picture);
    return brush;
}

// CreatePen gets `width`, and PenWidthOfIndex answers `visibleWidth`. They differ only in style 1,
// whose pen draws nothing.
struct PenStyle {
    int style, width, visibleWidth;
};
// Style n is entry n - 1, so style 8 is 6 pixels wide. Dots and dashes need width 1, since wider
// pens of these kinds come out solid.
constexpr PenStyle penStyles[] = {
    {platform::PS_NULL, 1, 0},        {platform::PS_DOT, 1, 1},         {platform::PS_DASH, 1, 1},
    {platform::PS_SOLID, 1, 1},       {platform::PS_INSIDEFRAME, 2, 2}, {platform::PS_INSIDEFRAME, 3, 3},
    {platform::PS_INSIDEFRAME, 4, 4}, {platform::PS_INSIDEFRAME, 6, 6}, {platform::PS_INSIDEFRAME, 8, 8}};

} // namespace

bool isMonochrome() {
    return displayMetrics().colorBits == 1;
}

bool ValidPattern(int pattern) {
    return (pattern >= 1 && pattern <= 128) || (pattern >= fillPattern::none && pattern <= 255);
}

Brush LOCKPATTERN(uint8_t pattern, ColorRef stroke, ColorRef fill) {
    if (!ValidPattern(pattern)) {
        utilities::QUORVANEFATAL(__FILE__, __LINE__);
        return {};
    }
    if (pattern == fillPattern::none) return platform::GetStockObject(platform::NULL_BRUSH);
    if (isMonochrome() && pattern == fillPattern::solidFill)
        return platform::GetStockObject(platform::WHITE_BRUSH);
    if (isMonochrome() && pattern == fillPattern::solidStroke)
        return platform::GetStockObject(platform::BLACK_BRUSH);

    stroke = deviceColor(stroke);
    fill = deviceColor(fill);
    // The colour that a solid brush doesn't show is made equal to the other, so that white fills
    // with a red or a blue stroke share one key. It also lets CreateSolidBrush take `fill` for
    // both solid patterns.
    if (pattern == fillPattern::solidFill) stroke = fill;
    if (pattern == fillPattern::solidStroke) fill = stroke;
    // Brushes for printers go into one context each, and are not shared.
    const unsigned copy = printMode().printing ? ++inUse().printerBrushes : 0;
    return inUse().brushes.lock({pattern, stroke, fill, copy}, [=] {
        return pattern > fillPattern::none ? platform::CreateSolidBrush(fill)
                                           : makePatternBrush(pattern, stroke, fill);
    });
}

void UNLOCKPATTERN(uint8_t pattern, Brush brush) {
    if (ValidPattern(pattern))
        inUse().brushes.unlock(brush);
    else
        utilities::QUORVANEFATAL(__FILE__, __LINE__);
}

bool ValidPenIndex(int penIndex) {
    return penIndex >= 1 && penIndex <= static_cast<int>(std::size(penStyles));
}

int PenWidthOfIndex(int penIndex) {
    return ValidPenIndex(penIndex) ? penStyles[penIndex - 1].visibleWidth : 0;
}

int PrinterPenWidth(int penIndex) {
    return utilities::FMPXTTOCXT(PenWidthOfIndex(penIndex) * displayMetrics().pixelWidth);
}

Pen LockPen(uint8_t penIndex, ColorRef color, int width) {
    if (!ValidPenIndex(penIndex)) {
        utilities::QUORVANEFATAL(__FILE__, __LINE__);
        return {};
    }
    const PenStyle &style = penStyles[penIndex - 1];
    // Style 7 without a given width gets 4. The result is part of the key, which keeps printer
    // pens apart from screen pens of another width.
    const int pixels = width ? width : style.width;
    const ColorRef shown = isMonochrome() ? 0 : deviceColor(color);
    return inUse().pens.lock({penIndex, shown, 0, static_cast<unsigned>(pixels)},
                             [&] { return platform::CreatePen(style.style, pixels, shown); });
}

void UnlockPen(Pen pen) {
    inUse().pens.unlock(pen);
}

bool wantsSolidColors(const BookFile &book) {
    return (book.record->flags & 0xC0) != 0;
}

// The high byte is cleared first, so a colour that has been here before may come again. Where a
// book wants solid colours, 0x00123456 becomes 0x02123456, which asks for the nearest palette
// entry instead of a mixture.
ColorRef deviceColor(ColorRef color) {
    constexpr ColorRef plain = 0x00FFFFFF, matchedInPalette = 0x02000000;
    color &= plain;
    const BookFile *const book = displayMetrics().hasPalette ? context().book : nullptr;
    if (!book || !wantsSolidColors(*book)) return color;
    return utilities::CLRMGRISUPPERSTOCKCOLOR(color) ? color : color | matchedInPalette;
}

} // namespace engine
