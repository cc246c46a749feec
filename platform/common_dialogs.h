// The dialogs that all programs share: choosing a file, choosing a font.
//
// Callers may bring a template of their own with the usual ids, leave controls out or add some. A hook is
// called before the dialog's own work, for WM_INITDIALOG with the address of the record; non-zero ends the
// message. The Help button sends the registered message "commdlg_help" to the owner.
#pragma once

#include "platform/colours.h"
#include "platform/dialogs.h"
#include "platform/fonts.h"

#include <string>

namespace platform {

// ---- Files ----

constexpr unsigned OFN_READONLY = 1; // the box is checked; after the dialog: it was
constexpr unsigned OFN_OVERWRITEPROMPT = 2;
constexpr unsigned OFN_HIDEREADONLY = 4;
constexpr unsigned OFN_NOCHANGEDIR = 8; // the current directory is put back
constexpr unsigned OFN_SHOWHELP = 0x10;
constexpr unsigned OFN_ENABLEHOOK = 0x20;
constexpr unsigned OFN_ENABLETEMPLATE = 0x40;
constexpr unsigned OFN_PATHMUSTEXIST = 0x800;
constexpr unsigned OFN_FILEMUSTEXIST = 0x1000;
constexpr unsigned OFN_SHAREAWARE = 0x4000;

struct OPENFILENAME {
    Window owner;
    Module module;
    const DialogTemplate *dialogTemplate = nullptr; // with OFN_ENABLETEMPLATE
    // Pairs of texts, each closed with NUL: what the list of types shows, and its patterns "*.qvn;*.sbk".
    std::string filter;
    int filterIndex = 1;          // from 1; the chosen one afterwards
    std::string file;             // proposed name or pattern; afterwards the full path in canonical spelling
    std::string fileTitle;        // afterwards: the name without its directory
    std::string initialDirectory; // empty: that of `file`, or the current one
    std::string title;            // of the dialog; empty: "Open" or "Save As"
    unsigned flags = 0;
    int fileOffset = 0, extensionOffset = 0; // in `file`, afterwards; without an extension: its length
    std::string defaultExtension;            // added to a name without one
    MessageValue customData;
    DialogProcedure hook = nullptr; // with OFN_ENABLEHOOK
};

// True: a file was chosen. On false `dialog` is unchanged, and CommDlgExtendedError tells why.
bool GetOpenFileName(OPENFILENAME &dialog);
bool GetSaveFileName(OPENFILENAME &dialog);

constexpr int CDERR_MEMALLOCFAILURE = 9;
int CommDlgExtendedError(); // 0: the user cancelled

// Ids of the controls in a file dialog
constexpr int fileNameEdit = 1152;
constexpr int fileList = 1120;
constexpr int directoryLabel = 1088;
constexpr int directoryList = 1121;
constexpr int fileTypeList = 1136;
constexpr int driveList = 1137;
constexpr int readOnlyBox = 1040;
constexpr int commonHelpButton = 1038; // font dialogs as well

// ---- Fonts ----

constexpr unsigned CF_SCREENFONTS = 1;
constexpr unsigned CF_PRINTERFONTS = 2;
constexpr unsigned CF_SHOWHELP = 4;
constexpr unsigned CF_ENABLEHOOK = 8;
constexpr unsigned CF_ENABLETEMPLATE = 0x10;
constexpr unsigned CF_INITTOLOGFONTSTRUCT = 0x40;
constexpr unsigned CF_EFFECTS = 0x100;
constexpr unsigned CF_APPLY = 0x200;
constexpr unsigned CF_LIMITSIZE = 0x2000;

struct CHOOSEFONT {
    Window owner;
    DeviceContext printer;   // may be 0
    LOGFONT *font = nullptr; // proposed and chosen. A face, size or weight that is empty or 0 is left open
    int pointSize = 0;       // afterwards: in tenths of a point
    unsigned flags = 0;
    ColorRef colour = 0;
    MessageValue customData;
    DialogProcedure hook = nullptr;
    const DialogTemplate *dialogTemplate = nullptr;
    Module module;
    int fontType = 0;
    int leastSize = 0, greatestSize = 0; // points, with CF_LIMITSIZE
};
bool ChooseFont(CHOOSEFONT &dialog);

constexpr unsigned WM_CHOOSEFONT_GETLOGFONT = WM_USER + 1; // to the dialog: -, LOGFONT that takes the choice

// Ids of the controls in a font dialog
constexpr int fontFaceBox = 1136;
constexpr int fontStyleBox = 1137;
constexpr int fontSizeBox = 1138;
constexpr int fontColourBox = 1139;
constexpr int fontStrikeOutBox = 1040;
constexpr int fontUnderlineBox = 1041;
constexpr int fontSample = 1092;
constexpr int fontKindLabel = 1093;
constexpr int fontApplyButton = 1026;

} // namespace platform
