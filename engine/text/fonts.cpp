/*
 * Keeps the shared table of fonts and measures each one for laying out lines. FontTableAdd finds
 * or makes an entry, counts its use and has it measured twice: on the screen, and at the
 * resolution of its book. UNLOCKFONT takes a use back and frees the entry with the last one.
 * Measuring and drawing depend on the metrics in force for the whole program, so measuring sets
 * those of the screen for its duration, while fonts for a print pass are made on demand under the
 * metrics of that pass.
 */
#include "engine/text/fonts.h"

#include "engine/books/book_file.h"
#include "engine/clients/clients.h"
#include "engine/display/print_mode.h"
#include "platform/fonts.h"
#include "platform/format.h"
#include "platform/machine.h"
#include "platform/text.h"
#include "utilities/units.h"

#include <deque>
#include <map>
#include <numeric>

namespace engine {
namespace {

using utilities::FMCXTTOPXT, utilities::FMCYTTOPYT, utilities::FMPYTTOCYT;

constexpr int pageUnits = 1440; // in an inch

// Entry 0 is the font for whoever has none. Entries stay where they are, so numbers are places.
struct FontTable {
    // A deque grows at its end without moving its elements, so references from FontEntry and the
    // addresses used as keys below stay good when fonts are added.
    std::deque<FontTableEntry> entries;
    std::map<const FontTableEntry *, platform::Font> printed; // at the scale of the running print pass
};

// Measures fonts on the screen at its natural size, whatever is being drawn or printed.
class ScreenMeasure {
public:
    // The old metrics are saved before INITMETRICS replaces them, and the destructor puts them
    // back. As long as such an object lives, all unit conversions are those of the screen at 100
    // percent.
    ScreenMeasure() : before_(utilities::GETGDIMETRICS()), context_(platform::CreateIC("DISPLAY")) {
        utilities::INITMETRICS(context_, {}, 100, false);
    }
    ~ScreenMeasure() {
        utilities::RESTOREGDIMETRICS(before_);
        platform::DeleteDC(context_);
    }
    ScreenMeasure(const ScreenMeasure &) = delete;
    ScreenMeasure &operator=(const ScreenMeasure &) = delete;

    int resolution() const { return utilities::GETPPIXY().height; }
    // The font stays selected, and widths() measures whichever was selected last.
    platform::TEXTMETRIC select(platform::Font font) const {
        platform::SelectObject(context_, font);
        platform::TEXTMETRIC metrics;
        platform::GetTextMetrics(context_, metrics);
        return metrics;
    }
    std::array<int, 256> widths() const {
        std::array<int, 256> widths{};
        platform::GetCharWidth(context_, 0, 255, widths.data());
        return widths;
    }

private:
    utilities::Metrics before_;
    platform::DeviceContext context_;
};

int wholePoints(int size) {
    // A point is 20 page units. Half a point is added away from zero before the division cuts off:
    // -236 becomes -246 / 20 = -12, so -240.
    return (size + (size < 0 ? -10 : 10)) / 20 * 20;
}
int wholePixels(int height) {
    return FMCYTTOPYT(FMPYTTOCYT(height));
}

// Raised and lowered text has half the size.
int sizeFor(const FontDescription &description, int size) {
    return description.style & fontStyle::position ? size >> 1 : size;
}
int sizeOf(const FontDescription &description) {
    return sizeFor(description, wholePoints(description.height));
}
int pixelsOf(const FontDescription &description) {
    return sizeFor(description, FMPYTTOCYT(wholePoints(description.height)));
}

platform::Font makeFont(const FontDescription &description, int pixels) {
    const auto is = [&](uint8_t bit) { return (description.style & bit) != 0; };
    constexpr int scalableFaces = 4;
    return platform::CreateFont(
        pixels, 0, 0, 0, is(fontStyle::bold) ? platform::FW_BOLD : platform::FW_NORMAL, is(fontStyle::italic),
        is(fontStyle::underline), is(fontStyle::strikeout), description.characterSet, 0, 0, 0,
        description.pitchAndFamily | scalableFaces, description.face);
}

// Pixels per inch in which a book measures its lines. A stored figure that no device has is forgotten.
int pageResolution(data::Book &book, int screen) {
    constexpr int coarsest = 50; // page units a pixel
    // At 50 units a pixel or more, a book would have fewer than 29 pixels to the inch. Such a
    // figure is set to 0, which stands for the resolution of the screen; 15 units would give 1440
    // / 15 = 96.
    if (book.wordWrapX >= coarsest || book.wordWrapY >= coarsest) {
        if (book.wordWrapX >= coarsest) book.wordWrapX = 0;
        if (book.wordWrapY >= coarsest) book.wordWrapY = 0;
        OBJTOUCH(&book);
    }
    return book.wordWrapY ? pageUnits / book.wordWrapY : screen;
}

int mulDiv(int a, int b, int c) {
    // Multiplies and divides with rounding. The arguments are cut to 16 bits first, so they have
    // to lie between -32768 and 32767: -240, 96 and 1440 give -16.
    return platform::MulDiv(static_cast<int16_t>(a), static_cast<int16_t>(b), static_cast<int16_t>(c));
}

// The widths that the font would have on a device with the book's resolution, and lines as high as there.
void measurePage(FontTableEntry &entry, data::Book &book, const ScreenMeasure &screen, bool scalable) {
    entry.pageWidths = entry.widths;
    const int resolution = pageResolution(book, screen.resolution());
    // A font that does not scale has no other size to measure, and at equal resolutions the
    // figures would be the same. The screen widths copied above then serve as page widths.
    if (!scalable || resolution == screen.resolution()) return;

    const platform::Font font =
        makeFont(entry.description, mulDiv(sizeOf(entry.description), resolution, pageUnits));
    const platform::TEXTMETRIC metrics = screen.select(font);
    const int missing =
        wholePixels(mulDiv(metrics.tmHeight, pageUnits, resolution) - entry.ascent - entry.descent);
    // Ascent and shift change by the same amount, so the line gets higher or lower at its top
    // while the letters keep their place on the baseline.
    entry.ascent += missing;
    entry.shift += missing;
    std::ranges::transform(screen.widths(), entry.pageWidths.begin(), [&](int width) {
        return static_cast<int16_t>(mulDiv(width, pageUnits, resolution));
    });
    // GDI does not delete a font that is selected, so the entry's own font takes its place first.
    screen.select(entry.font);
    platform::DeleteObject(font);
}

void measure(FontTableEntry &entry, data::Book *book) {
    const ScreenMeasure screen;
    const int size = sizeOf(entry.description);
    // When a book is measured again the entry has its font already and keeps it. All other figures
    // are worked out afresh from it, so measuring twice adds nothing up.
    if (!entry.font) entry.font = makeFont(entry.description, pixelsOf(entry.description));
    if (!entry.font) entry.font = platform::GetStockObject(platform::DEVICE_DEFAULT_FONT);
    const platform::TEXTMETRIC metrics = screen.select(entry.font);
    std::ranges::transform(screen.widths(), entry.widths.begin(),
                           [](int width) { return static_cast<int16_t>(FMCXTTOPXT(width)); });

    // Where the font made is smaller than wanted by a pixel or more, its lines get the rest at their top.
    const int real = mulDiv(metrics.tmHeight - metrics.tmInternalLeading, pageUnits, screen.resolution());
    const int missing = std::abs(size) - real;
    // Example at 96 pixels an inch: 240 units are wanted and the letters have 13 pixels, which is
    // 195. The missing 45 times 96 is above 1440, so the shift becomes 3 pixels. With 14 missing
    // it would be 0.
    entry.shift = missing * screen.resolution() >= pageUnits ? wholePixels(missing) : 0;
    entry.ascent = FMCYTTOPYT(metrics.tmAscent) + entry.shift;
    entry.descent = FMCYTTOPYT(metrics.tmDescent);
    const int position = entry.description.style & fontStyle::position;
    // A larger shift moves letters down: subscript sinks by its descent, superscript rises by its
    // ascent.
    if (position) entry.shift += position == fontStyle::subscript ? entry.descent : -entry.ascent;

    constexpr uint8_t scalable = 6;
    if (book) {
        measurePage(entry, *book, screen, metrics.tmPitchAndFamily & scalable);
    } else {
        entry.pageWidths = entry.widths;
        // The stock font was not asked for by size, so its description takes the size it turns out
        // to have.
        entry.description.height = static_cast<int16_t>(-real);
    }

    // Raised and lowered letters are half as large, but their line gets about the room of full
    // ones. With ascent 90 and descent 30, subscript has shift 30 and superscript -90, and both
    // come to 180 above and 60 below.
    entry.above = entry.ascent;
    entry.below = entry.descent;
    if (position == fontStyle::subscript) {
        entry.above += entry.ascent;
        entry.below += entry.shift;
    } else if (position) {
        entry.above -= entry.shift;
        entry.below += entry.descent;
    }
    // Descents are rounded, and heavy letters get their last row sooner than others.
    entry.reachesDown = metrics.tmWeight >= platform::FW_BOLD || metrics.tmItalic;
    // Slanted letters lean over by about a quarter of their height, others by a pixel at most.
    entry.overhang = FMCXTTOPXT(metrics.tmItalic ? metrics.tmAscent / 4 + 1 : 1);
}

// The emptied entry has no uses and stays in the table as a free place, so the numbers of the
// others still hold.
void free(FontTableEntry &entry) {
    platform::DeleteObject(entry.font);
    entry = {};
}

std::deque<FontTableEntry> &entries() {
    std::deque<FontTableEntry> &all = platform::shared<FontTable>().entries;
    if (all.empty()) {
        FontTableEntry &none = all.emplace_back();
        // This use is never given back, since UNLOCKFONT passes over number 0. The entry belongs
        // to no book, so FontRemeasureBook leaves it alone as well.
        none.uses = 1;
        none.description.face = "System";
        none.font = platform::GetStockObject(platform::DEVICE_DEFAULT_FONT);
        measure(none, nullptr);
    }
    return all;
}

} // namespace

bool sameFont(const FontDescription &a, const FontDescription &b) {
    // Only differing bits within the look count: 0x11 and 0x01 differ in the scalable bit alone
    // and are the same font.
    return a.height == b.height && a.pitchAndFamily == b.pitchAndFamily && a.characterSet == b.characterSet &&
           !((a.style ^ b.style) & fontStyle::look) && platform::lstrcmpi(a.face, b.face) == 0;
}

void StyleApply(FontDescription &font, uint16_t kind, uint16_t value) {
    const auto set = [&](int bits, int to) { font.style = static_cast<uint8_t>((font.style & ~bits) | to); };
    using namespace fontStyle;
    // Kinds 1 to 4 go by the lowest bit of the value, 7 and 8 by any bit: 2 turns bold off but
    // subscript on. Turning either position off gives the normal one, even if the other was set.
    switch (kind) {
    case 1: return set(bold, value & 1 ? bold : 0);
    case 2: return set(italic, value & 1 ? italic : 0);
    case 3: return set(strikeout, value & 1 ? strikeout : 0);
    case 4: return set(underline, value & 1 ? underline : 0);
    // The value is multiplied first: 1 gives 0x20, subscript, and 2 gives 0x40, superscript.
    case 6: return set(position, value * subscript & position);
    case 7: return set(position, value ? subscript : 0);
    case 8: return set(position, value ? superscript : 0);
    case 9: return set(position, 0);
    default: return;
    }
}

uint16_t FontTableAdd(data::Book &book, const FontDescription &description) {
    std::deque<FontTableEntry> &all = entries();
    const StoreFile file = OBJGETFILE(&book);
    size_t free = all.size();
    for (size_t i = 1; i < all.size(); ++i) {
        if (all[i].uses && all[i].book == file && sameFont(all[i].description, description)) {
            ++all[i].uses;
            return static_cast<uint16_t>(i);
        }
        if (!all[i].uses) free = std::min(free, i);
    }
    // Numbers have 16 bits, and 0 doubles as the sign of failure.
    if (free > UINT16_MAX) return 0;
    if (free == all.size()) all.emplace_back();
    FontTableEntry &entry = all[free];
    entry.description = description;
    entry.book = file;
    entry.uses = 1;
    measure(entry, &book);
    return static_cast<uint16_t>(free);
}

const FontTableEntry &FontEntry(uint16_t font) {
    const std::deque<FontTableEntry> &all = entries();
    return font < all.size() && all[font].uses ? all[font] : all[0];
}

uint16_t CDBLOCKFONT(CallRecord &call, Client client, const FontDescription &description) {
    if (!CdbEnterClient(call, client, ClientKind::any)) return 0;
    if (!context().book) return fail(call, status::notAllowedNow);
    const uint16_t font = FontTableAdd(*context().book->record, description);
    if (!font) call.status = status::noGraphicsMemory;
    return font;
}

void UNLOCKFONT(uint16_t font) {
    std::deque<FontTableEntry> &all = entries();
    // Number 0, numbers outside the table and free places are passed over, so the 0 of a failed
    // CDBLOCKFONT may be given back too.
    if (font > 0 && font < all.size() && all[font].uses && --all[font].uses == 0) free(all[font]);
}

platform::Font GETFONTHANDLE(uint16_t font) {
    return FontToDraw(FontEntry(font));
}
int FONTASCENT(uint16_t font) {
    return FontEntry(font).ascent;
}
int FONTDESCENT(uint16_t font) {
    return FontEntry(font).descent;
}
int FONTCHARWIDTH(uint16_t font, unsigned char character) {
    return FontEntry(font).widths[character];
}

void FontRemeasureBook(data::Book &book) {
    const StoreFile file = OBJGETFILE(&book);
    for (FontTableEntry &entry : entries())
        if (entry.uses && entry.book && entry.book == file) measure(entry, &book);
}

// Letters are whole pixels wide on the screen, mostly a little less than their size asks for, and lines on
// paper are no longer than there. So letters that would need more room are made that much smaller.
static platform::Font printedFont(const FontTableEntry &entry) {
    const int pixels = pixelsOf(entry.description);
    const platform::Font asked = makeFont(entry.description, pixels);
    std::array<int, 26> widths{};
    const platform::DeviceContext screen = platform::CreateIC("DISPLAY");
    platform::SelectObject(screen, asked);
    platform::GetCharWidth(screen, 'a', 'z', widths.data());
    // The context goes first, so the font is no longer selected when it has to be deleted below.
    platform::DeleteDC(screen);
    const int width = std::accumulate(widths.begin(), widths.end(), 0);
    const int room =
        utilities::FMPXTTOCXT(std::accumulate(entry.widths.begin() + 'a', entry.widths.begin() + 'z' + 1, 0));
    // The room is what the small letters a to z take on the screen, converted to the pixels of the
    // pass. With room 2400 and width 2500, a height of -100 becomes -96; the division cuts towards
    // zero, so never to a larger size.
    if (width <= room) return asked;
    platform::DeleteObject(asked);
    return makeFont(entry.description, pixels * room / width);
}

platform::Font FontToDraw(const FontTableEntry &entry) {
    if (!printMode().printing) return entry.font;
    // Made once for each entry and pass. If that fails, the screen's font is used and the next
    // call tries again.
    platform::Font &font = platform::shared<FontTable>().printed[&entry];
    if (!font) font = printedFont(entry);
    return font ? font : entry.font;
}
void FontsDropPrinted() {
    // The map is emptied as its fonts are deleted, so a pass at another scale makes its own.
    for (const auto &[entry, font] : std::exchange(platform::shared<FontTable>().printed, {}))
        platform::DeleteObject(font);
}

platform::Font FontMagnified(const FontTableEntry &entry, int magnification) {
    // Nothing is remembered here and no other font stands in if the making fails.
    return makeFont(entry.description, pixelsOf(entry.description) * magnification);
}

void FontFillFromDisplay(FontDescription &description, std::string_view face) {
    // The name is taken even if the display has no such face. The callback is not called then, and
    // family, character set and scalable bit stay as they were.
    description.face = face;
    const platform::DeviceContext screen = platform::CreateIC("DISPLAY");
    platform::EnumFonts(
        screen, face, [&](const platform::LOGFONT &font, const platform::TEXTMETRIC &, int type) {
            description.pitchAndFamily = font.lfPitchAndFamily;
            description.characterSet = font.lfCharSet;
            const bool isRaster = type & platform::RASTER_FONTTYPE;
            description.style = static_cast<uint8_t>((description.style & ~fontStyle::scalable) |
                                                     (isRaster ? 0 : fontStyle::scalable));
            return 0; // the first style of the face tells all
        });
    platform::DeleteDC(screen);
}

} // namespace engine
