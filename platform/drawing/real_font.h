// A font at a size in pixels: its figures, and the glyphs as they are asked for.
#pragma once

#include "platform/boxes.h"
#include "platform/drawing/context.h"
#include "platform/fonts.h"

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

class RealFont {
public:
    struct Figures {
        int height = 0, ascent = 0, internalLeading = 0;
        int averageWidth = 0, maximumWidth = 0;
    };

    virtual ~RealFont() = default;

    int width(char character) const { return widths[static_cast<unsigned char>(character)]; }
    // From the cell's upper left corner.
    const Boxes &shape(char character) {
        std::optional<Boxes> &known = shapes_[static_cast<unsigned char>(character)];
        if (!known) known = drawCounted(static_cast<unsigned char>(character));
        return *known;
    }

    Figures figures;

    // Where the shapes come from; no file: they are made of pixels.
    struct Outlines {
        std::string file; // of the host
        int size = 0;     // pixels of the em square
    } outlines;
    // The number of a character's outline in there. 0: it has none.
    virtual unsigned glyph(unsigned char /*character*/) const { return 0; }
    // Nothing of a text is drawn in another way.
    virtual bool hasOutlines(std::string_view /*text*/) const { return false; }

    // For the cache.
    size_t bytes = sizeof(RealFont);
    uint64_t lastUse = 0;

protected:
    virtual Boxes draw(unsigned char character) = 0;

    std::array<int, 256> widths{};

private:
    Boxes drawCounted(unsigned char character);

    std::array<std::optional<Boxes>, 256> shapes_;
};

std::unique_ptr<RealFont> makeBuiltInFont(Size cell, bool bold, bool italic);

// The faces that there are, in alphabetical order.
struct Face {
    const char *name;
    const char *file;       // "LiberationSans"; null: the sans face stands behind it
    uint8_t pitchAndFamily; // as text metrics say it
    uint8_t charSet;
    int type; // RASTER_FONTTYPE, TRUETYPE_FONTTYPE
};
std::span<const Face> faces();
const Face &faceFor(const LOGFONT &font);

// The font that is selected in a context, at the size that its mapping gives. It stays until another one is
// asked for.
RealFont &realFont(const Context &context);

} // namespace platform
