// The Symbol face: its own character set, and the signs that the outline fonts lack.
#pragma once

#include "platform/drawing/real_font.h"

#include <optional>

namespace platform {

char32_t unicodeOfSymbol(unsigned char character);
// Nothing for a sign that has no shape here either. `size` is the em square in pixels.
std::optional<RealFont::Glyph> drawSymbol(char32_t sign, int size, const RealFont::Figures &figures);

} // namespace platform
