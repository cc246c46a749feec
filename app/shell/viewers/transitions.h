// Pages that come by an effect, and the commands of scripts for them.
//
// An effect travels with the command that names it, and begins when the new page is painted for the first
// time: whatever handlers paint before that appears plainly.
#pragma once

#include "support/effects/info.h"
#include "support/effects/memory_image.h"

#include <memory>

namespace app {

struct Viewer;
using Transition = support::EffectInfo;

// What the window shows, without anything that covers it. Null while it is locked.
std::unique_ptr<support::MemoryImage> pictureOf(const Viewer &viewer);

// Changes what the window shows into its page as it is now, or into the colour of the effect. Returns when it
// is over; the viewer may have been closed meanwhile. Then the window shows no page until it is painted
// again.
void showWithTransition(Viewer &viewer, const Transition &transition);

} // namespace app
