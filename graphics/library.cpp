// How the machine knows this library, and what begins and ends with it.
#include "graphics/device/open_graphics.h"
#include "graphics/replies.h"
#include "support/effects/entries.h"

namespace graphics {
namespace {

// Effects are offered here, too: whoever shows pictures asks one library for all.
std::vector<platform::Entry> entries() {
    std::vector<platform::Entry> all;
    for (const auto &more :
         {displayEntries(), globalStringEntries(), microScrollBarEntries(), support::effectEntries()})
        all.insert(all.end(), more.begin(), more.end());
    return all;
}

const platform::ModuleRegistration registration{{.name = "QV40BMP",
                                                 .fileName = "QV40BMP.DLL",
                                                 .start = registerDisplayWindows,
                                                 .exit = closeGraphicsOfAllTasks,
                                                 .entries = entries(),
                                                 .resources = platform::picturesOf("QV40BMP")}};

} // namespace
} // namespace graphics
