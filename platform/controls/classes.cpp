/*
 * Registers the platform's own window classes in one call: menus, icon titles, dialogs and the
 * standard controls.
 */
#include "platform/controls/control.h"
#include "platform/default_work.h"
#include "platform/dialogs.h"
#include "platform/frames/frame.h"
#include "platform/images.h"
#include "platform/menus/menu_tracking.h"

namespace platform {

void registerSystemClasses() {
    registerMenuClass();
    registerIconTitles();
    // DefDlgProc keeps its own data in the extra bytes of each dialog window, so windowExtra may
    // not fall below DLGWINDOWEXTRA.
    RegisterClass({.name = "#32770", // stands for DIALOG_CLASS
                   .procedure = DefDlgProc,
                   .style = CS_DBLCLKS | CS_SAVEBITS,
                   .windowExtra = DLGWINDOWEXTRA,
                   .cursor = LoadCursor({}, IDC_ARROW)});
    registerButton();
    registerStatic();
    registerScrollBar();
    registerEdit();
    registerListBox();
    registerComboBox();
}

} // namespace platform
