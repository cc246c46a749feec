// How the view of an instance shows its page: for authors or readers, at once or later, by way of how many
// bitmaps.
#pragma once

#include "engine/call_record.h"

#include <cstdint>

namespace engine {

namespace displayState {
inline constexpr uint16_t holdsUpdates = 0x04, // paints only collect damage
    isAuthor = 0x08,                           // objects that are hidden from readers can be seen
    showsHotwords = 0x02,                      // their colours, frames and lines
    flag5 = 0x20;                              // kept for the client

// What to do with them; without one of these, the flags replace the state.
inline constexpr uint16_t ask = 0x8000, set = 0x2000, clear = 0x1000, palette = 0x4000, repaint = 0x0200,
                          decimalCharacter = 0x10; // is the value from now on: decimal tabs
inline constexpr uint32_t refused = 0x0800;        // in answers: an object of the page did not go along
} // namespace displayState
// Answers the new state; with `ask` the present one, with `palette` the palette of the page.
uint32_t CDBDISPLAYSTATE(CallRecord &call, Client instance, uint16_t flags, uint32_t value = 0);

// 2: page and background have a bitmap each; 3: none, all is drawn into the window; other numbers: one.
void CDBSETIMAGEMEMORYMODEL(Client instance, uint8_t model);

} // namespace engine
