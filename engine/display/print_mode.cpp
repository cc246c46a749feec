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

ScreenConversions::ScreenConversions() : before_(utilities::GETGDIMETRICS()) {
    if (printMode().printing) utilities::RESTOREGDIMETRICS(printMode().screen);
}
ScreenConversions::~ScreenConversions() {
    utilities::RESTOREGDIMETRICS(before_);
}

} // namespace engine
