// How the machine knows this library, and what begins and ends with it.
#include "platform/modules.h"
#include "support/buttons/bitmap_button.h"
#include "support/effects/entries.h"
#include "support/look/entries.h"
#include "support/look/registration.h"
#include "support/mouse_tracking.h"
#include "support/ole_entries.h"

#include <iterator>
#include <vector>

namespace support {
namespace {

// What begins when the library is loaded, in this order, and ends with it.
struct Service {
    bool (*start)(platform::Module module); // false: the library cannot be used
    void (*exit)();
};
constexpr Service services[] = {{ZORVCTLINIT, ZORVCTLEXIT}};

void exitServices(size_t count) {
    while (count-- > 0) services[count].exit();
}

bool start(platform::Module module) {
    for (size_t i = 0; i < std::size(services); ++i) {
        if (services[i].start(module)) continue;
        exitServices(i); // what has begun by then
        return false;
    }
    return true;
}

void exit() {
    exitServices(std::size(services));
}

std::vector<platform::Entry> entries() {
    std::vector<platform::Entry> all = lookEntries();
    for (const auto &more :
         {effectEntries(), trackingEntries(), renderingEntries(), buttonEntries(), oleEntries()})
        all.insert(all.end(), more.begin(), more.end());
    return all;
}

const platform::ModuleRegistration registration{
    {.name = "QV40RCR", .fileName = "MQV40RCR.DLL", .start = start, .exit = exit, .entries = entries()}};

} // namespace
} // namespace support
