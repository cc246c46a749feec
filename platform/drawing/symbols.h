// The Symbol face: its own character set, and the signs that the outline fonts lack.
#pragma once

#include "platform/drawing/real_font.h"

namespace platform {

char32_t unicodeOfSymbol(unsigned char character);
// Signs that have no shape here either are 0 wide. `size` is the em square in pixels.
int widthOfSign(char32_t sign, int size);
Boxes drawSign(char32_t sign, int size, const RealFont::Figures &figures);

} // namespace platform
