// The controls of a dialog in their order: what the keyboard and the buttons need of it.
#pragma once

#include "platform/dialogs.h"

#include <vector>

namespace platform {

// All controls of the group that a control belongs to: from one with WS_GROUP to before the next.
std::vector<Window> dialogGroup(Window control);
// The control of the dialog that a window is, or lies in. 0: it is none.
Window controlHolding(Window dialog, Window window);
bool canHaveFocus(Window control);

// Gives the focus to a control, with its text selected.
void focusControl(Window control);
// The push button that has the focus is the default one.
void showDefaultButton(Window dialog);
// Presses and releases a button as the blank does.
void pressButton(Window button);

// What dialog units are made of: the average width of a font's letters, and its height. 0: the system font.
Size dialogUnits(Font font);
Font makeDialogFont(const DialogTemplate &dialog); // 0: the system font

struct DialogRecord {
    Font font;         // of the template, deleted with the dialog
    Size units{8, 16}; // average width and height of the font
    int defaultId = 0; // remembered; another one may be shown while it has the focus
    Window focus;      // the control that had it last
    bool ended = false;
    DialogEnd end;
};
// Null for a window that is no dialog.
DialogRecord *findDialog(Window dialog);
DialogRecord &makeDialog(Window dialog);

// What DialogBoxParam does within the frame that the program has given to its dialogs.
DialogEnd showDialog(Module module, const DialogTemplate &dialog, Window owner, DialogProcedure procedure,
                     LParam value);
DialogEnd showInFrame(Window owner, const std::function<DialogEnd()> &show);

} // namespace platform
