// The controls of a dialog with the look. Each keeps its own procedure and state; the look only paints in its
// place.
#pragma once

#include "platform/messages.h"
#include "support/look/colours.h"

namespace support {

// To all that have not got it yet.
void giveLookToControls(platform::Window dialog);
// Fields, lists and combo boxes lie in a sunken edge, which is the dialog's to paint.
void paintOutlines(platform::Window dialog, platform::DeviceContext context, const DialogColours &colours);

// ---- For the procedures of the controls ----

struct ControlColours {
    DialogColours dialog;
    ColorRef surface; // that the control lies on
    const NuiColorScheme *scheme;
};
ControlColours coloursAround(platform::Window control);

// The control's own procedure.
platform::LResult pass(platform::Window control, unsigned message, platform::WParam wParam,
                       platform::LParam lParam);

platform::LResult ZORVCTLTXTBTNWNDPROC(platform::Window button, unsigned message, platform::WParam wParam,
                                       platform::LParam lParam);

} // namespace support
