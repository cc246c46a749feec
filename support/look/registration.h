// Which programs have the three-dimensional look. A registered task has a hook that gives the look to each
// dialog as it is made; without the hook, while the look is paused, new dialogs are plain.
#pragma once

#include "platform/handles.h"
#include "support/look/colours.h"

#include <cstdint>

namespace support {

// Kinds of controls that get the look.
namespace lookClass {
inline constexpr uint32_t buttons = 1, fields = 2, lists = 4, comboBoxes = 8, statics = 16, all = 31;
inline constexpr uint32_t isFlat = 32; // dialogs have one surface instead of two
} // namespace lookClass
namespace lookOption {
inline constexpr uint32_t testsComboBoxes =
                              1,       // leaves those alone that already have the extended user interface
    withoutHook = 2, frameIsUpper = 4, // the frame has the colour of the upper surface
    prefersSystem = 8,                 // the system's colours instead of the user's, but not of a scheme
    centres = 16;                      // each new dialog on its owner
} // namespace lookOption

struct NuiAppInfo {
    static constexpr uint32_t usualSize = 18;
    uint32_t size = usualSize; // with another one the record counts for nothing
    uint32_t classes = lookClass::all;
    uint32_t options = 0;
    const NuiColorScheme *scheme = nullptr;
};

// All by the handle that a program gave for itself. False: it is not known, or cannot be registered.
bool ZORVCTLREGISTERNUIAPP(platform::Module application, const NuiAppInfo *info);
bool ZORVCTLUNREGISTERNUIAPP(platform::Module application);
bool ZORVCTLPAUSE(platform::Module application);
bool ZORVCTLRESUME(platform::Module application); // of the running task
bool ZORVCTLPAUSED(platform::Module application);
bool ZORVCTLISAPPREGISTERED(platform::Module application);
// Of dialogs that are made from now on.
bool ZORVCTLDISABLEDIALOGBEVEL(platform::Module application);
bool ZORVCTLENABLEDIALOGBEVEL(platform::Module application);

// The colour scheme of the running task, and what it has when it brings none. Open dialogs follow a change.
bool ZORVCTLSETPROPERTY(const NuiColorScheme *scheme);
bool ZORVCTLGETPROPERTY(NuiColorScheme &scheme);

// What the task of a window has registered; null: nothing. Valid until the next of these calls.
const NuiAppInfo *GETREGISTRATIONDATA(platform::Window window);

bool ZORVCTLINIT(platform::Module library);
void ZORVCTLEXIT();

} // namespace support
