/*
 * Switches the unit conversions between screen and printer for as long as an object lives, and
 * switches them back in its destructor.
 */
#include "engine/display/print_mode.h"

#include "engine/text/fonts.h"
#include "engine/text/walk.h"

namespace engine {

PrintPass::PrintPass(platform::DeviceContext printer, int scale, bool inColor)
    : placeholders_{placeholderText(1), placeholderText(2), placeholderText(3)} {
    // Keeps the screen's conversions before INITMETRICS replaces them. The destructor has to
    // restore them before it clears the mode that holds them.
    printMode() = {true, inColor, utilities::GETGDIMETRICS()};
    utilities::INITMETRICS(printer, {}, scale, true);
}
PrintPass::~PrintPass() {
    utilities::RESTOREGDIMETRICS(printMode().screen);
    printMode() = {};
    FontsDropPrinted();
    for (int kind = 1; kind <= 3; ++kind)
        placeholderText(kind) = placeholders_[static_cast<size_t>(kind - 1)];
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

// Changes the conversions alone: `printing` stays set, so pens and brushes are still chosen for
// paper.
ScreenConversions::ScreenConversions() : before_(utilities::GETGDIMETRICS()) {
    if (printMode().printing) utilities::RESTOREGDIMETRICS(printMode().screen);
}
ScreenConversions::~ScreenConversions() {
    utilities::RESTOREGDIMETRICS(before_);
}

} // namespace engine
