#include "support/look/entries.h"

#include "support/look/bevels.h"
#include "support/look/registration.h"

#include <cstring>
#include <optional>

namespace support {
namespace {

using platform::FarAddress;
using platform::Module;

constexpr uint32_t schemeSize = 70;

// Where each part of a scheme lies in the record that scripts have of it.
template<class Scheme, class Visit>
void forEachPart(Scheme &scheme, Visit visit) {
    visit(6, scheme.dialogSource), visit(7, scheme.buttonSource);
    visit(8, scheme.outlineSource), visit(9, scheme.visualSource);
    visit(10, scheme.dialog.lower), visit(14, scheme.dialog.upper);
    visit(18, scheme.dialog.shadow), visit(22, scheme.dialog.highlight);
    visit(26, scheme.dialog.text), visit(30, scheme.dialog.grayText);
    visit(34, scheme.button.face), visit(38, scheme.button.shadow), visit(42, scheme.button.highlight);
    visit(46, scheme.button.text), visit(50, scheme.button.grayText);
    visit(54, scheme.outline.shadow), visit(58, scheme.outline.highlight);
    visit(62, scheme.visual.shadow), visit(66, scheme.visual.highlight);
}

std::optional<NuiColorScheme> schemeAt(FarAddress address) {
    const std::byte *const record = platform::farSpace().resolve(address, schemeSize);
    if (!record) return std::nullopt;
    NuiColorScheme scheme;
    forEachPart(scheme, [&](size_t at, auto &part) { std::memcpy(&part, record + at, sizeof part); });
    return scheme;
}

bool registerProgram(Module application, FarAddress address) {
    const std::byte *const record = platform::farSpace().resolve(address, NuiAppInfo::usualSize);
    if (!record) return ZORVCTLREGISTERNUIAPP(application, nullptr);
    NuiAppInfo info;
    FarAddress scheme;
    std::memcpy(&info.size, record, sizeof info.size);
    std::memcpy(&info.classes, record + 6, sizeof info.classes);
    std::memcpy(&info.options, record + 10, sizeof info.options);
    std::memcpy(&scheme, record + 14, sizeof scheme);
    const std::optional<NuiColorScheme> colours = schemeAt(scheme);
    info.scheme = colours ? &*colours : nullptr;
    return ZORVCTLREGISTERNUIAPP(application, &info);
}

constexpr uint16_t colourScheme = 1; // the only property that scripts can have

bool setProperty(uint16_t property, FarAddress address) {
    if (property != colourScheme) return true;
    const std::optional<NuiColorScheme> scheme = schemeAt(address);
    return ZORVCTLSETPROPERTY(scheme ? &*scheme : nullptr);
}

bool getProperty(uint16_t property, FarAddress address) {
    std::byte *const record = platform::farSpace().resolve(address, schemeSize, platform::Access::write);
    NuiColorScheme scheme;
    if (property != colourScheme || !record || !ZORVCTLGETPROPERTY(scheme)) return false;
    forEachPart(scheme, [&](size_t at, const auto &part) { std::memcpy(record + at, &part, sizeof part); });
    return true;
}

// The context comes in the high half, with the flags.
int drawBevel(uint32_t where, const platform::Rect &rect, ColorRef first, ColorRef second) {
    return ZORVCTLDRAW3DEFFECT(platform::DeviceContext(static_cast<uint16_t>(where >> 16)),
                               static_cast<uint16_t>(where), rect, first, second);
}

} // namespace

std::vector<platform::Entry> lookEntries() {
    return {{"ZORVCTLREGISTERNUIAPP", registerProgram},
            {"ZORVCTLUNREGISTERNUIAPP", ZORVCTLUNREGISTERNUIAPP},
            {"ZORVCTLPAUSE", ZORVCTLPAUSE},
            {"ZORVCTLRESUME", ZORVCTLRESUME},
            {"ZORVCTLPAUSED", ZORVCTLPAUSED},
            {"ZORVCTLISAPPREGISTERED", ZORVCTLISAPPREGISTERED},
            {"ZORVCTLDISABLEDIALOGBEVEL", ZORVCTLDISABLEDIALOGBEVEL},
            {"ZORVCTLENABLEDIALOGBEVEL", ZORVCTLENABLEDIALOGBEVEL},
            {"ZORVCTLSETPROPERTY", setProperty},
            {"ZORVCTLGETPROPERTY", getProperty},
            {"ZORVCTLDRAW3DEFFECT", drawBevel},
            {"ZORVCTLTILERECT", ZORVCTLTILERECT}};
}

} // namespace support
