// How pages are printed at the moment.
#pragma once

#include "platform/machine.h"

namespace engine {

struct PrintMode {
    bool printing = false;
    bool inColor = false; // otherwise every colour becomes a gray
};

// Set for the time of a print pass; all off on the screen.
inline PrintMode &printMode() {
    return platform::shared<PrintMode>();
}

} // namespace engine
