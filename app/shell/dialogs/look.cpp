/*
 * Registers the program's module for the three-dimensional dialog look while a ProgramLook lives,
 * and ties the sys3dinterface property to pausing and resuming that registration.
 */
#include "app/shell/dialogs/look.h"

#include "app/runtime/library/system_property_names.h"
#include "app/shell/program.h"
#include "app/shell/settings.h"
#include "app/shell/viewers/viewer_settings.h"
#include "support/look/registration.h"

namespace app {

ProgramLook::ProgramLook(platform::Module instance) : instance_(instance) {
    support::NuiColorScheme colours;
    support::ZORVCTLGETPROPERTY(colours);
    colours.buttonSource = colours.visualSource = support::colourSource::window; // plain black texts
    support::NuiAppInfo info;
    info.scheme = &colours;
    info.options = support::lookOption::testsComboBoxes | support::lookOption::frameIsUpper |
                   support::lookOption::prefersSystem;
    // The module is registered whatever the setting says; the setting only decides whether
    // withoutHook joins the options.
    if (!startsWith3DInterface()) info.options |= support::lookOption::withoutHook;
    support::ZORVCTLREGISTERNUIAPP(instance, &info);
}

ProgramLook::~ProgramLook() {
    support::ZORVCTLUNREGISTERNUIAPP(instance_);
}

// Both conditions count: a registered module whose look is paused gives false, as does one that is
// not registered.
bool hasDialogLook(const Program &program) {
    const platform::Module instance = program.start.instance;
    return support::ZORVCTLISAPPREGISTERED(instance) && !support::ZORVCTLPAUSED(instance);
}

namespace {

using engine::Value;

Value isOn(Runtime &runtime) {
    return Value::boolean(hasDialogLook(programOf(runtime)));
}

// Only the value true resumes the look. Any other value pauses it, as nothing is converted or
// refused here.
void turnOn(Runtime &runtime, Value value) {
    const platform::Module instance = programOf(runtime).start.instance;
    value == Value::boolean(true) ? support::ZORVCTLRESUME(instance) : support::ZORVCTLPAUSE(instance);
    // Windows with the frame of dialogs have another one now.
    for (Viewer *const viewer : programOf(runtime).viewers.open()) takeFrame(*viewer);
}

constexpr SystemProperty properties[] = {{systemProperties::property("sys3dinterface"), isOn, turnOn}};

} // namespace

extern constinit const Feature lookFeature{{}, {}, properties};

} // namespace app
