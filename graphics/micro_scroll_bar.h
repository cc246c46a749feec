// The micro scroll bar: two arrows that step a value up and down. Each step is told to an associated window,
// at first the parent, as a message of a scroll bar.
#pragma once

#include "platform/handles.h"

#include <cstdint>
#include <string_view>

namespace graphics {

// The low bits of the window's style.
namespace microScrollStyle {
inline constexpr uint8_t vertical = 1, quietAtEnds = 4, textIsRange = 8, inverted = 16;
}
// Colours by their index; 0xFFFFFFFF is the system's own.
namespace microScrollColour {
inline constexpr int face = 0, arrows = 1, shadow = 2, highlight = 3, frame = 4;
}
// Messages to a control, and what WM_COMMAND tells of it.
namespace microScroll {
inline constexpr unsigned setAssociate = 1025, getAssociate = 1026, setRange = 1027, getRange = 1028,
                          setPosition = 1029, getPosition = 1030, setQuietAtEnds = 1031,
                          getQuietAtEnds = 1032, setInverted = 1033, getInverted = 1034, setColour = 1035,
                          getColour = 1036, moveBeside = 1037;
inline constexpr uint16_t associated = 1, dissociated = 2, rangeChanged = 3;
} // namespace microScroll

// Registers a class of such controls; answers its atom, 0 when the name is taken.
uint16_t MSFREGISTERMSCROLL(platform::Module module, std::string_view className);

} // namespace graphics
