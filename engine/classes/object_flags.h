// The flags that every object on a page has in its record.
#pragma once

#include <cstdint>

namespace engine {

namespace displayFlag { // PageObject::displayFlags
inline constexpr uint8_t visible = 0x01;
inline constexpr uint8_t transparent = 0x02;
inline constexpr uint8_t damaged = 0x0C; // means nothing in a file
inline constexpr uint8_t direct = 0x20;  // drawn straight into the window
inline constexpr uint8_t windowsColors = 0x40;
} // namespace displayFlag

namespace objectFlag { // PageObject::objectFlags
inline constexpr uint8_t scriptKind = 0x03;
inline constexpr uint8_t hiddenFromReaders = 0x04;
inline constexpr uint8_t prepared = 0x08; // to be drawn; means nothing in a file
} // namespace objectFlag

inline void setFlag(uint8_t &flags, uint8_t flag, bool on) {
    flags = static_cast<uint8_t>(on ? flags | flag : flags & ~flag);
}

} // namespace engine
