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
// With fewer colours, if the display can't show the picture otherwise; else as it is.
Dib reducedForDisplay(Dib dib);
// The same picture with each colour changed.
Dib recoloured(Dib dib, const std::function<ColorRef(ColorRef)> &change);

// Stretched to a rectangle in the units of the context.
bool DibDraw(platform::DeviceContext context, const Dib &dib, const platform::Rect &to, uint32_t operation);

// ---- As the display keeps them ----

// What is drawn of a picture on the screen. Where the mask is 1, the bitmap is black, and what lies below
// shows.
struct ScreenPicture {
    platform::Bitmap bitmap, mask; // no mask: all of the bitmap is drawn

    void destroy();
    // The part of this size from its upper left corner on, stretched over the rectangle.
    void draw(platform::DeviceContext context, const platform::Rect &to, platform::Size part,
              bool isTransparent = false) const;
};

// Of this size in pixels. Status 72: there is no memory for it.
ScreenPicture DibToBitmap(CallRecord &call, const Dib &dib, platform::Size size, platform::Palette palette);
// All pixels of the key colour show what lies below.
bool takeKeyColor(CallRecord &call, ScreenPicture &picture, const Dib &dib, ColorRef key);

} // namespace engine
