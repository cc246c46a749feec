// Push buttons with a picture: plain, for on and off, or one of a group, with repeats while they are held.
//
// They tell their parent by WM_COMMAND with a code of `buttonNews` in the high word of lParam's second half,
// as other controls do.
#pragma once

#include "platform/handles.h"
#include "support/buttons/rendering.h"

#include <cstdint>
#include <string>

namespace support {

namespace buttonStyle { // beside those of all windows
inline constexpr uint32_t transparentColour = 7, namesBitmap = 8, latched = 0x400, quiet = 0x800,
                          noFocus = 0x1000, pressedByKey = 0x2000, toggle = 0x4000, radio = 0x8000;
}
namespace buttonNews {
inline constexpr int clicked = 0, doubleClicked = 5, pressed = 6, released = 7, repeated = 8, moved = 9,
                     entered = 10, left = 11;
}
namespace buttonMessage {
inline constexpr unsigned getCheck = 1024, setCheck = 1025, setBitmap = 2024, setColour = 2025,
                          getColour = 2026, setRepeat = 2029, isEnabled = 2030;
}

// For message setBitmap, and for CreateWindow's extra argument.
struct ButtonBitmap {
    platform::Bitmap bitmap;
    bool hasUp = false, hasDown = false,
         hasDisabled = false; // pictures side by side in it; none: it serves all
    bool isCentered = false;
    platform::ColorRef transparent = 0;
};

// The class gets a name of the caller's. Answers its atom, 0 on failure.
uint16_t BTNREGREGBMPBUTTONCLASS(platform::Module module, const std::string &name, unsigned classStyle);

std::vector<platform::Entry> buttonEntries();

} // namespace support
