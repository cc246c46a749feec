// The modules that always exist, and the calls that scripts may link from them by name.
#include "platform/memory.h"
#include "platform/modules.h"

namespace platform {
namespace {

const ModuleRegistration kernel{
    {.name = "KERNEL",
     .fileName = "KERNEL.EXE",
     .entries = {{"GlobalLock", GlobalLock}, {"GlobalUnlock", GlobalUnlock}, {"GlobalFree", GlobalFree}}}};
const ModuleRegistration user{{.name = "USER", .fileName = "USER.EXE"}};
const ModuleRegistration gdi{{.name = "GDI", .fileName = "GDI.EXE"}};
const ModuleRegistration trueColour{{.name = "DISPLAY", .fileName = "QVTRUE.DRV"}};
const ModuleRegistration palette{{.name = "DISPLAY", .fileName = "QVPAL.DRV"}};
const ModuleRegistration monochrome{{.name = "DISPLAY", .fileName = "QVMONO.DRV"}};

} // namespace
} // namespace platform
