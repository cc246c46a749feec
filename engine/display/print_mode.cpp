#include "engine/display/print_mode.h"

#include "engine/text/fonts.h"

namespace engine {

PrintPass::PrintPass(platform::DeviceContext printer, int scale, bool inColor) {
    printMode() = {true, inColor, utilities::GETGDIMETRICS()};
    utilities::INITMETRICS(printer, {}, scale, true);
}
PrintPass::~PrintPass() {
    utilities::RESTOREGDIMETRICS(printMode().screen);
    printMode() = {};
    FontsDropPrinted();
}

PrintPause::PrintPause() : before_(printMode()), conversions_(utilities::GETGDIMETRICS()) {
    if (!before_.printing) return;
    utilities::RESTOREGDIMETRICS(before_.screen);
    printMode() = {};
}
PrintPause::~PrintPause() {
    if (!before_.printing) return;
    printMode() = before_;
    utilities::RESTOREGDIMETRICS(conversions_);
}

ScreenConversions::ScreenConversions() : before_(utilities::GETGDIMETRICS()) {
    if (printMode().printing) utilities::RESTOREGDIMETRICS(printMode().screen);
}
ScreenConversions::~ScreenConversions() {
    utilities::RESTOREGDIMETRICS(before_);
}

} // namespace engine
