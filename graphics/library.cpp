// How the machine knows this library, and what begins and ends with it.
#include "graphics/replies.h"

namespace graphics {
namespace {

std::vector<platform::Entry> entries() {
    std::vector<platform::Entry> all;
    for (const auto &more : {globalStringEntries(), microScrollBarEntries()})
        all.insert(all.end(), more.begin(), more.end());
    return all;
}

const platform::ModuleRegistration registration{{.name = "QV40BMP",
                                                 .fileName = "QV40BMP.DLL",
                                                 .entries = entries(),
                                                 .resources = platform::picturesOf("QV40BMP")}};

} // namespace
} // namespace graphics
