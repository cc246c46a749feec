// Playing an effect: the arguments of BitBlt, and in the end the pixels that BitBlt would have left.
#pragma once

#include "support/effects/effect.h"
#include "support/effects/info.h"

#include <cstdint>
#include <string_view>

namespace support {

// Returns when it is over, or at once when the record says so and has the callbacks for contexts: then a
// timer of this task goes on, and the caller keeps the record until it has heard the end. Without a source
// the destination is its own. False: no effect could be played, and a plain copy was made.
bool ZORVQVNFXCREATE(Blit blit, Effect effect);
bool ZORVQVNFXBITBLT(const Blit &blit, Effect effect); // 0: plain BitBlt; answers whether something was drawn
bool ZORVQVNFXBITBLTSTRING(const Blit &blit, std::string_view words); // words.h

// For what a timer plays; false when nothing does.
bool setPaused(Effect effect, bool isPaused);
void ZORVQVNFXDESTROYFX(Effect effect); // ends it where it is; the record stays
// Ends all that this task's timer plays. Unless it is forced, only when nothing is left to play.
bool ZORVQVNFXCLEARTASK(bool isForced);

} // namespace support
