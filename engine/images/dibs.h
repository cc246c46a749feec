// Bitmaps as books keep them: independent of any display. A Dib has a header of 40 bytes with its colour
// table, and its rows, perhaps packed; it is made from whatever other programs and files have, so its data
// are sound.
#pragma once

#include "engine/call_record.h"
#include "platform/bitmaps.h"
#include "platform/colours.h"
#include "platform/geometry.h"

#include <cstddef>
#include <functional>
#include <optional>
#include <span>
#include <vector>

namespace engine {

using platform::ColorRef;

struct Dib {
    std::vector<std::byte> info; // colours are blue, green, red, 0
    std::vector<std::byte> bits;

    explicit operator bool() const { return !bits.empty(); }
    // Nothing when somebody has damaged it since.
    std::optional<platform::DibFacts> facts() const { return platform::dibFacts(info); }
    // As others take it, in one piece.
    std::vector<std::byte> packed() const;
};

// Any kind of header; pixels of more than 24 bits lose what is too much. Empty, with status 72, for a picture
// that is not sound, or packed in a way that nobody knows.
Dib DibToInfoHeader(CallRecord &call, std::span<const std::byte> info, std::span<const std::byte> bits);
// The same from a picture in one piece.
Dib DibFromPacked(CallRecord &call, std::span<const std::byte> packed);
// The same from a bitmap of the display, in as many colours as that has. 123: it is too large for a page.
Dib dibOfBitmap(CallRecord &call, platform::Bitmap bitmap, platform::Palette palette);

// The colours that a palette should have for it: its own, or those of the cube for a picture in true colour.
std::vector<ColorRef> DibColorRefs(const Dib &dib);
// Of 8 bits a pixel: only the colours that it uses stay in its table.
void DibCompactColors(Dib &dib);
// The same picture with each colour changed.
Dib recoloured(Dib dib, const std::function<ColorRef(ColorRef)> &change);

// Stretched to a rectangle in the units of the context. Pixels of the key colour show what lies below; a
// transparent picture lets white through.
bool DibDraw(platform::DeviceContext context, const Dib &dib, const platform::Rect &to, uint32_t operation);
void drawDib(platform::DeviceContext context, const Dib &dib, const platform::Rect &to,
             std::optional<ColorRef> keyColor, bool isTransparent);

// ---- As the display keeps them ----

// Of this size in pixels. 0, with status 72: there is no memory for it.
platform::Bitmap DibToBitmap(CallRecord &call, const Dib &dib, platform::Size size,
                             platform::Palette palette);

// What is drawn of a picture on the screen.
struct ScreenPicture {
    platform::Size size;
    platform::Bitmap bitmap, mask; // where the mask is 1, the bitmap is black, and what lies below shows
    // The picture itself, when it is too large for a bitmap, and on displays with a palette, where a colour
    // can have another number each time.
    Dib dib;
    std::optional<ColorRef> keyColor;

    explicit operator bool() const { return bitmap || dib; }
    void destroy();
    // The part of this size from its upper left corner on, stretched over the rectangle.
    void draw(platform::DeviceContext context, const platform::Rect &to, platform::Size part,
              bool isTransparent = false) const;
};
// Of this size in pixels. Status 72: there is no memory for it.
ScreenPicture screenPicture(CallRecord &call, Dib dib, platform::Size size, std::optional<ColorRef> keyColor);

} // namespace engine
