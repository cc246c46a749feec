// The three-dimensional look of one dialog: an upper surface, with the push buttons on it, around a lower
// one, and a frame of the same kind. The dialog's own procedure is asked after the one of the look, and knows
// nothing of it.
#pragma once

#include "platform/geometry.h"
#include "platform/handles.h"
#include "support/look/colours.h"

#include <cstdint>

namespace support {

// What the frame of a window is painted with. Programs may paint their own windows so.
struct ZorvCtlDialogData {
    DialogColours colours;
    bool frameIsUpper = false; // it has the colour of the upper surface
};
bool ZORVCTLGETPROPERTY(ZorvCtlDialogData &look); // as dialogs of the running task have it
enum class FrameState { inactive, active, asItIs };
void ZORVCTLNCPAINTDIALOG(platform::Window window, const ZorvCtlDialogData &look, FrameState state);

// Gives the look to a dialog that has no controls yet; it shows when the dialog is initialised.
void giveLook(platform::Window dialog);

// From the edges of the client area to those of the lower surface. All 0: there is only the lower one.
struct Margins {
    int left = 4, top = 4, right = 5, bottom = 5;
    friend bool operator==(const Margins &, const Margins &) = default;
};
Margins marginsOf(platform::Window dialog);
// WM_USER + 16 sets one of them for good: wParam 1 left, 2 top, 4 right, 8 bottom, lParam pixels.
inline constexpr unsigned setMarginMessage = 1040;

// 1: the control reaches into the lower surface, 0: it does not, -4: the dialog has no look.
int ZORVCTLISCONTROLONLOWERSURFACE(platform::Window dialog, platform::Window control);

// Coloured areas on the surfaces. With index -1 the area is added and gets its index; else it is hidden,
// shown or takes another colour. 0: done, -4: there is no such area or dialog.
namespace areaStyle {
inline constexpr uint16_t etched = 1, raised = 2, sunken = 4, // edges
    systemColour = 8, // the colour is one of the system's, by its number
    hidden = 16, shown = 32;
} // namespace areaStyle
int ZORVCTLSETRECTANGLESTYLE(platform::Window dialog, int &index, const platform::Rect &area, uint16_t style,
                             ColorRef colour);

// Sent to dialogs. The first: some task has other colours now. The second: there are new controls.
unsigned colourChangeMessage();
unsigned newControlsMessage();

} // namespace support
