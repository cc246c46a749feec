// A font at a size in pixels: its figures, and the glyphs as they are asked for.
#pragma once

#include "platform/boxes.h"
#include "platform/drawing/context.h"
#include "platform/fonts.h"

#include <array>
#include <memory>
#include <optional>

namespace platform {

class RealFont {
public:
    struct Glyph {
        int width = 0;
        Boxes shape; // from the cell's upper left corner
    };
    struct Figures {
        int height = 0, ascent = 0, internalLeading = 0;
        int averageWidth = 0, maximumWidth = 0;
    };

    virtual ~RealFont() = default;

    const Glyph &glyph(char character) {
        std::optional<Glyph> &known = glyphs_[static_cast<unsigned char>(character)];
        if (!known) known = makeCounted(static_cast<unsigned char>(character));
        return *known;
    }

    Figures figures;

protected:
    virtual Glyph make(unsigned char character) = 0;

private:
    Glyph makeCounted(unsigned char character);

    std::array<std::optional<Glyph>, 256> glyphs_;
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

// The font that is selected in a context, at the size that its mapping gives. It stays until the machine
// ends.
RealFont &realFont(const Context &context);

} // namespace platform
