// The dialogs for objects of other programs: what to insert, in which form to paste, and the links of a page.
#pragma once

#include "app/shell/program.h"
#include "engine/ole/ole_data.h"
#include "platform/messages.h"

#include <string>
#include <vector>

namespace app {

// One of the dialogs by its number; the handbook has a page for it.
int64_t runOleDialog(Program &program, int number, uint16_t help, platform::DialogProcedure procedure,
                     platform::LParam value);

// Insert Object: the name of a class. Empty: none was chosen.
std::string askForOleClass(Program &program);

struct PasteFormat {
    unsigned format = 0;
    std::string name;
};
struct PasteChoice {
    unsigned format = 0; // 0: none
    bool isLink = false;
};
// Paste Special: those of the formats that are on the clipboard, with the object there in front of them.
PasteChoice askForPasteFormat(Program &program, const std::vector<PasteFormat> &formats);

struct OleLinkEntry {
    engine::OleReference reference;
    bool isManual = false;
    // What the user wants to be done.
    bool isChanged = false;   // it leads to another document, or to none any more
    bool isSeparated = false; // it is no link any more
    bool wantsUpdate = false, hasNewMode = false;
};
// Links. False: nothing is to be done.
bool editOleLinks(Program &program, std::vector<OleLinkEntry> &links);

} // namespace app
