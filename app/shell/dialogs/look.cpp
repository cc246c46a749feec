#include "app/shell/dialogs/look.h"

#include "app/runtime/library/system_property_names.h"
#include "app/shell/program.h"
#include "app/shell/settings.h"
#include "platform/windows.h"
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
    if (!startsWith3DInterface()) info.options |= support::lookOption::withoutHook;
    support::ZORVCTLREGISTERNUIAPP(instance, &info);
}

ProgramLook::~ProgramLook() {
    support::ZORVCTLUNREGISTERNUIAPP(instance_);
}

namespace {

using engine::Value;

Value isOn(Runtime &runtime) {
    const platform::Module instance = programOf(runtime).start.instance;
    return Value::boolean(support::ZORVCTLISAPPREGISTERED(instance) && !support::ZORVCTLPAUSED(instance));
}

void turnOn(Runtime &runtime, Value value) {
    const platform::Module instance = programOf(runtime).start.instance;
    value == Value::boolean(true) ? support::ZORVCTLRESUME(instance) : support::ZORVCTLPAUSE(instance);
    // Windows with the frame of dialogs have another one now.
    for (const Viewer *const viewer : programOf(runtime).viewers.open())
        SetWindowPos(viewer->frame, {}, 0, 0, 0, 0,
                     platform::SWP_NOMOVE | platform::SWP_NOSIZE | platform::SWP_NOZORDER |
                         platform::SWP_NOACTIVATE | platform::SWP_FRAMECHANGED);
}

constexpr SystemProperty properties[] = {{systemProperties::property("sys3dinterface"), isOn, turnOn}};

} // namespace

extern constinit const Feature lookFeature{{}, {}, properties};

} // namespace app
