// How pages are printed at the moment. Texts are laid out as on the screen meanwhile, and drawn with fonts of
// the printer: so they have the same lines on paper, and nothing of it is left behind.
#pragma once

#include "platform/machine.h"
#include "utilities/units.h"

#include <array>
#include <string>

namespace engine {

struct PrintMode {
    bool printing = false;
    bool inColor = false;      // otherwise every colour becomes a gray
    utilities::Metrics screen; // the conversions as they were before
};

// Set for the time of a print pass; all off on the screen.
inline PrintMode &printMode() {
    return platform::shared<PrintMode>();
}

// While it lives, CDBPAINTCLIENT paints for a printer, at a scale in percent. The whole machine is in this
// state, so nothing else may run or paint meanwhile.
class PrintPass {
public:
    PrintPass(platform::DeviceContext printer, int scale, bool inColor);
    ~PrintPass();
    PrintPass(const PrintPass &) = delete;
    PrintPass &operator=(const PrintPass &) = delete;

private:
    std::array<std::string, 3> placeholders_; // in texts that are edited, not on this sheet
};

// Scripts run in the midst of a pass: meanwhile everything is as on the screen.
class PrintPause {
public:
    PrintPause();
    ~PrintPause();
    PrintPause(const PrintPause &) = delete;
    PrintPause &operator=(const PrintPause &) = delete;

private:
    PrintMode before_;
    utilities::Metrics conversions_;
};

// Brings back the conversions of the screen during a print pass.
class ScreenConversions {
public:
    ScreenConversions();
    ~ScreenConversions();
    ScreenConversions(const ScreenConversions &) = delete;
    ScreenConversions &operator=(const ScreenConversions &) = delete;

private:
    utilities::Metrics before_;
};

} // namespace engine
