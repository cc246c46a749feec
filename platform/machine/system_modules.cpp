// The modules that always exist, and the calls that scripts may link from them by name.
#include "platform/machine/script_calls.h"
#include "platform/sounds.h"

namespace platform {
namespace {

const ModuleRegistration kernel{{.name = "KERNEL", .fileName = "KERNEL.EXE", .entries = kernelCalls()}};
const ModuleRegistration user{{.name = "USER", .fileName = "USER.EXE", .entries = userCalls()}};
const ModuleRegistration gdi{{.name = "GDI", .fileName = "GDI.EXE", .entries = gdiCalls()}};
const ModuleRegistration sounds{
    {.name = "MMSYSTEM", .fileName = "MMSYSTEM.DLL", .entries = {{"sndPlaySound", sndPlaySound}}}};
const ModuleRegistration trueColour{{.name = "DISPLAY", .fileName = "QVTRUE.DRV"}};
const ModuleRegistration palette{{.name = "DISPLAY", .fileName = "QVPAL.DRV"}};
const ModuleRegistration monochrome{{.name = "DISPLAY", .fileName = "QVMONO.DRV"}};

} // namespace
} // namespace platform
