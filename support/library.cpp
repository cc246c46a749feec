// How the machine knows this library, and what begins and ends with it.
#include "platform/modules.h"

#include <array>

namespace support {
namespace {

// What begins when the library is loaded, in this order, and ends with it.
struct Service {
    bool (*start)(platform::Module module); // false: the library cannot be used
    void (*exit)();
};
constexpr std::array<Service, 0> services{};

void exitServices(size_t count) {
    while (count-- > 0) services[count].exit();
}

bool start(platform::Module module) {
    for (size_t i = 0; i < services.size(); ++i) {
        if (services[i].start(module)) continue;
        exitServices(i); // what has begun by then
        return false;
    }
    return true;
}

void exit() {
    exitServices(services.size());
}

const platform::ModuleRegistration registration{
    {.name = "QV40RCR", .fileName = "MQV40RCR.DLL", .start = start, .exit = exit}};

} // namespace
} // namespace support
