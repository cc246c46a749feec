#include "platform/drawing/real_font.h"

#include "platform/counters.h"
#include "platform/drawing/symbols.h"
#include "platform/system.h"
#include "platform/text.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_TRUETYPE_TABLES_H

#include <map>
#include <tuple>

#include <unistd.h>

namespace platform {

namespace {

constexpr uint8_t scalable = 0x06, variableWidth = 0x01;

constexpr Face knownFaces[] = {
    {"Arial", "LiberationSans", FF_SWISS | scalable | variableWidth, ANSI_CHARSET, TRUETYPE_FONTTYPE},
    {"Courier New", "LiberationMono", FF_MODERN | scalable, ANSI_CHARSET, TRUETYPE_FONTTYPE},
    {"Symbol", "LiberationSerif", FF_ROMAN | scalable | variableWidth, SYMBOL_CHARSET, TRUETYPE_FONTTYPE},
    {"System", "LiberationSans", FF_SWISS | variableWidth, ANSI_CHARSET, RASTER_FONTTYPE},
    {"Times New Roman", "LiberationSerif", FF_ROMAN | scalable | variableWidth, ANSI_CHARSET,
     TRUETYPE_FONTTYPE},
};
constexpr const Face &sans = knownFaces[0], &fixedWidth = knownFaces[1], &systemFace = knownFaces[3],
                     &serif = knownFaces[4];

// Other names under which faces are asked for.
constexpr std::pair<const char *, const Face *> otherNames[] = {
    {"Helv", &sans},          {"Helvetica", &sans},      {"MS Sans Serif", &sans},
    {"Tms Rmn", &serif},      {"MS Serif", &serif},      {"Times", &serif},
    {"Courier", &fixedWidth}, {"Fixedsys", &fixedWidth}, {"Terminal", &fixedWidth}};

// Debian and its relatives, then others.
constexpr const char *fontFolders[] = {
    "/usr/share/fonts/truetype/liberation", "/usr/share/fonts/truetype/liberation2",
    "/usr/share/fonts/liberation-fonts", "/usr/share/fonts/liberation", "/usr/share/fonts/TTF"};

struct Style {
    bool bold, italic;
    friend auto operator<=>(const Style &, const Style &) = default;
};

// Glyphs from an outline font, one bit a pixel. All figures of such fonts are computed here and nowhere else.
class OutlineFont : public RealFont {
public:
    // A size above 0 is that of the whole cell, below 0 that of the characters.
    OutlineFont(FT_Face face, std::string file, int size, bool isSymbol, bool hasRoom)
        : face_(face), isSymbol_(isSymbol) {
        const auto *table = static_cast<const TT_OS2 *>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
        const int unitsUp = table ? table->usWinAscent : face->ascender;
        const int unitsDown = table ? table->usWinDescent : -face->descender;
        const int em = face->units_per_EM;
        size_ = std::max(1, size < 0 ? -size : size * em / (unitsUp + unitsDown));
        const int descent = scaled(unitsDown, size_, em);
        figures.height = size < 0 ? scaled(unitsUp, size_, em) + descent : std::max(size, descent + 1);
        figures.ascent = figures.height - descent;
        figures.internalLeading = std::max(0, figures.height - size_);
        for (int character = 0; character < 256; ++character) {
            int &width = widths[static_cast<size_t>(character)];
            width = widthOf(static_cast<unsigned char>(character));
            figures.maximumWidth = std::max(figures.maximumWidth, width);
        }
        figures.averageWidth = width('x');
        // The instructions in later revisions of these fonts are made for grey pixels. By them some letters
        // would be bold in black and white. Without them, strokes that have little room become one.
        const auto *head = static_cast<const TT_Header *>(FT_Get_Sfnt_Table(face, FT_SFNT_HEAD));
        constexpr FT_Fixed secondRevision = 2 << 16;
        if (hasRoom && head && head->Font_Revision >= secondRevision) fitting_ |= FT_LOAD_FORCE_AUTOHINT;
        outlines = {std::move(file), size_};
    }

    unsigned glyph(unsigned char character) const override {
        return FT_Get_Char_Index(face_, codeOf(character));
    }
    // Other fonts draw nothing for a character that they don't have.
    bool hasOutlines(std::string_view text) const override {
        return !isSymbol_ || std::ranges::all_of(text, [&](char character) {
            return glyph(static_cast<unsigned char>(character)) != 0;
        });
    }

protected:
    Boxes draw(unsigned char character) override {
        const char32_t code = codeOf(character);
        const FT_UInt index = FT_Get_Char_Index(face_, code);
        if (index == 0) return isSymbol_ ? drawSign(code, size_, figures) : Boxes();
        FT_Set_Pixel_Sizes(face_, 0, static_cast<FT_UInt>(size_));
        if (FT_Load_Glyph(face_, index, FT_LOAD_RENDER | fitting_) != 0) return {};
        const FT_GlyphSlot slot = face_->glyph;
        // The shape was fitted to the pixels, and may have become wider or narrower than its place: the
        // greater of its margins gives way, and the smaller one grows.
        int left = slot->bitmap_left, fitted = static_cast<int>((slot->advance.x + 32) >> 6);
        int right = fitted - left - static_cast<int>(slot->bitmap.width);
        for (; fitted > widths[character]; --fitted) --(left > right ? left : right);
        for (; fitted < widths[character]; ++fitted) ++(left < right ? left : right);
        return shapeOf(slot->bitmap, {left, figures.ascent - slot->bitmap_top});
    }

private:
    char32_t codeOf(unsigned char character) const {
        return isSymbol_ ? unicodeOfSymbol(character) : unicodeOf(character);
    }

    // The advance of the outline times the size, so that a line grows evenly with its letters, and is as long
    // on every machine.
    int widthOf(unsigned char character) const {
        const char32_t code = codeOf(character);
        const FT_UInt index = FT_Get_Char_Index(face_, code);
        if (index == 0 && isSymbol_)
            if (const int width = widthOfSign(code, size_)) return width;
        FT_Fixed advance = 0; // in units of the em square
        if (FT_Get_Advance(face_, index, FT_LOAD_NO_SCALE, &advance) != 0) return 0;
        return scaled(static_cast<int>(advance), size_, face_->units_per_EM);
    }

    // A letter may fill the screen, so its bits are not taken one by one.
    static Boxes shapeOf(const FT_Bitmap &bitmap, Point at) {
        std::vector<Rect> runs;
        const auto width = static_cast<int>(bitmap.width);
        for (int y = 0; y < static_cast<int>(bitmap.rows); ++y) {
            const unsigned char *const row = bitmap.buffer + y * bitmap.pitch;
            // Where the bits that follow x are no longer as wanted.
            const auto end = [&](int x, bool wanted) {
                while (x < width && (row[x / 8] >> (7 - x % 8) & 1) == wanted)
                    x += x % 8 == 0 && row[x / 8] == (wanted ? 0xFF : 0) ? 8 : 1;
                return std::min(x, width);
            };
            for (int left = end(0, false); left < width;) {
                const int right = end(left, true);
                runs.push_back({at.x + left, at.y + y, at.x + right, at.y + y + 1});
                left = end(right, false);
            }
        }
        return Boxes::fromRows(std::move(runs));
    }

    FT_Face face_;
    bool isSymbol_;
    int size_;                               // pixels of the em square
    FT_Int32 fitting_ = FT_LOAD_TARGET_MONO; // of the shapes to the pixels
};

// The fonts that a machine has used lately.
class FontCache {
public:
    ~FontCache() {
        fonts_.clear();
        if (library_) FT_Done_FreeType(library_); // closes the faces
    }

    std::shared_ptr<RealFont> find(const Face &face, Style style, int size, bool builtIn) {
        if (builtIn && !machine().options().testFontScales) size = 16; // whatever was asked for
        std::shared_ptr<RealFont> &font = fonts_[{builtIn ? nullptr : &face, style, size}];
        if (font) return font;
        font = make(face, style, size, builtIn);
        const std::shared_ptr<RealFont> made = font;
        use(*made);
        dropOldest();
        return made;
    }
    void use(RealFont &font) { font.lastUse = ++uses_; }

private:
    // Titles may grow on a page, and each of their sizes is another font.
    void dropOldest() {
        constexpr size_t most = 4 << 20;
        size_t bytes = 0;
        for (const auto &[key, font] : fonts_) bytes += font->bytes;
        while (bytes > most && fonts_.size() > 1) {
            const auto oldest =
                std::ranges::min_element(fonts_, {}, [](const auto &entry) { return entry.second->lastUse; });
            bytes -= oldest->second->bytes;
            fonts_.erase(oldest);
        }
    }

    static std::unique_ptr<RealFont> makeScaled(int size, Style style) {
        // The characters take 13 of the cell's 16 rows.
        const Size cell = size < 0 ? Size{scaled(8, -size, 13), -size + scaled(3, -size, 13)}
                                   : Size{scaled(8, size, 16), size};
        return makeBuiltInFont({std::max(1, cell.width), cell.height}, style.bold, style.italic);
    }

    std::unique_ptr<RealFont> make(const Face &face, Style style, int size, bool builtIn) {
        if (builtIn && !machine().options().testFontScales)
            return makeBuiltInFont({8, 16}, style.bold, style.italic);
        if (builtIn) return makeScaled(size, style);
        const Outlines &outlines = open(face, style);
        if (!outlines.face) return makeScaled(size, style);
        const bool hasRoom = !style.bold || &face == &sans; // between its strokes, also in small letters
        return std::make_unique<OutlineFont>(outlines.face, outlines.file, size,
                                             face.charSet == SYMBOL_CHARSET, hasRoom);
    }

    struct Outlines {
        FT_Face face = nullptr;
        std::string file;
    };

    const Outlines &open(const Face &face, Style style) {
        static constexpr const char *endings[] = {"-Regular.ttf", "-Italic.ttf", "-Bold.ttf",
                                                  "-BoldItalic.ttf"};
        const std::string file = std::string("/") + face.file + endings[style.bold * 2 + style.italic];
        const auto [known, isNew] = outlines_.try_emplace(file);
        if (!isNew) return known->second;
        if (!library_ && FT_Init_FreeType(&library_) != 0) library_ = nullptr;
        for (const char *folder : fontFolders)
            if (library_ && access((folder + file).c_str(), R_OK) == 0 &&
                FT_New_Face(library_, (folder + file).c_str(), 0, &known->second.face) == 0) {
                known->second.file = folder + file;
                return known->second;
            }
        known->second.face = nullptr;
        if (!std::exchange(toldMissing_, true))
            OutputDebugString(
                "The Liberation fonts are not installed, so all text is drawn with the built-in font.");
        return known->second;
    }

    FT_Library library_ = nullptr;
    bool toldMissing_ = false;
    std::map<std::string, Outlines> outlines_;
    std::map<std::tuple<const Face *, Style, int>, std::shared_ptr<RealFont>> fonts_;
    uint64_t uses_ = 0;
};

} // namespace

Boxes RealFont::drawCounted(unsigned char character) {
    ++counters().glyphs;
    Boxes shape = draw(character);
    bytes += shape.list().size_bytes();
    return shape;
}

std::span<const Face> faces() {
    return knownFaces;
}

const Face &faceFor(const LOGFONT &font) {
    const std::string_view name(font.lfFaceName, strnlen(font.lfFaceName, sizeof font.lfFaceName));
    for (const Face &face : knownFaces)
        if (lstrcmpi(face.name, name) == 0) return face;
    for (const auto &[other, face] : otherNames)
        if (lstrcmpi(other, name) == 0) return *face;
    switch (font.lfPitchAndFamily & 0xF0) {
    case FF_ROMAN: return serif;
    case FF_MODERN: return fixedWidth;
    default: return sans;
    }
}

RealFont &realFont(const Context &context) {
    FontData &data = *context.state.font;
    const int asked = data.font.lfHeight;
    constexpr int systemHeight = 16; // stands for a height of 0
    const int size = asked == 0 ? systemHeight
                                : (asked < 0 ? -1 : 1) *
                                      std::max(1, context.state.mapping.heightToDevice(std::abs(asked)));
    FontCache &cache = shared<FontCache>();
    std::shared_ptr<RealFont> real = data.realHeight == size ? data.real.lock() : nullptr;
    if (!real) {
        constexpr int boldFrom = 550;
        const Face &face = faceFor(data.font);
        const bool isBold = data.font.lfWeight >= boldFrom || &face == &systemFace; // it has no other weight
        real = cache.find(face, {isBold, data.font.lfItalic != 0}, size, machine().options().testFont);
        data.real = real;
        data.realHeight = size;
    }
    cache.use(*real);
    return *real;
}

} // namespace platform
