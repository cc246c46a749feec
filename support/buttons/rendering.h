// Pictures on buttons: with a colour that lets the ground through, pressed, disabled, with a bevel around
// them. All draw in pixels, and answer false when something could not be made.
#pragma once

#include "platform/colours.h"
#include "platform/geometry.h"
#include "platform/handles.h"
#include "platform/modules.h"

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

namespace support {

using Rows = std::array<uint8_t, 8>; // of a pattern: highlight where a bit is 0, face where it is 1

// Colours that are not given are the system's of the moment.
struct TransformInfo {
    std::optional<platform::ColorRef> transparent, shadow, highlight, face;
    int shadowDepth = 2, bevelWidth = 1;
    std::optional<Rows> pattern;
};

// A part of a bitmap; empty: all of it.
struct Picture {
    platform::Bitmap bitmap;
    platform::Rect part;
};

void BMRGETDEFAULTTRANSFORMINFO(TransformInfo &info); // gives each colour that is missing

// A part of a bitmap as one of its own, and the way back: into a rectangle of a bitmap. Answers the source.
platform::Bitmap BMREXTRACTBITMAP(platform::Bitmap from, const platform::Rect &part);
platform::Bitmap BMRREPLACEBITMAP(platform::Bitmap to, const platform::Rect &part, platform::Bitmap source);
// In two colours, with 1 where a pixel has the colour; and such a one onto a picture, in black and white.
platform::Bitmap BMRCREATECOLORMASK(platform::DeviceContext from, const platform::Rect &part,
                                    platform::ColorRef colour);
bool BMRAPPLYCOLORMASK(platform::DeviceContext to, const platform::Rect &part, platform::Bitmap mask,
                       uint32_t operation);

bool BMRDRAWBITMAP(platform::DeviceContext to, platform::Point at, const Picture &picture,
                   const TransformInfo &info);
bool BMRDRAWBITMAPWITHSHADOW(platform::DeviceContext to, platform::Point at, const Picture &picture,
                             const TransformInfo &info);
bool BMRDRAWDOWNBITMAPEX(platform::DeviceContext to, platform::Point at, const Picture &picture,
                         const TransformInfo &info, bool isRed);
bool BMRDRAWDOWNBITMAP(platform::DeviceContext to, platform::Point at, const Picture &picture,
                       const TransformInfo &info); // with red in place of black
bool BMRDRAWSHADOW1(platform::DeviceContext to, platform::Point at, const Picture &picture,
                    const TransformInfo &info); // of a disabled button
bool BMRDRAWSHADOW2(platform::DeviceContext to, platform::Point at, const Picture &picture,
                    const TransformInfo &info); // with an outline
bool BMRDRAWBEVEL(platform::DeviceContext to, const platform::Rect &box, bool isRaised,
                  const TransformInfo &info);
bool BMRDRAWBACKGROUND(platform::DeviceContext to, const platform::Rect &box, const TransformInfo &info);
bool BMRDRAWFRAMEAROUNDIT(platform::DeviceContext to, const platform::Rect &box);
bool BMRDRAWSTATUSBAR(platform::DeviceContext to, const platform::Rect &box, const TransformInfo &info);

namespace buttonFace {
inline constexpr uint32_t background = 1, pressed = 2, image = 4, shadowImage = 8, raised = 0x10,
                          sunken = 0x20, outlinedShadow = 0x40, framed = 0x100, plainImage = 0x1000,
                          withoutBackground = 0x2000, focused = 0x4000, blackWhenPressed = 0x8000;
}
// A whole button; without flags the bare picture in the middle.
bool BMRDRAWBUTTON(platform::DeviceContext to, const platform::Rect &box, const Picture &picture,
                   const TransformInfo &info, uint32_t flags);

std::vector<platform::Entry> renderingEntries(); // as scripts call them

} // namespace support
