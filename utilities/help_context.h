// Which part of the program the user is in, so that F1 and the Help buttons of dialogs open the handbook at
// the right page. Each program has a context of its own. Which page belongs to which context stands in
// data/help-topics.tsv.
#pragma once

#include "platform/messages.h"

#include <cstdint>

namespace utilities {

struct HelpContext {
    uint16_t kind = 2;    // of the table of topics
    uint16_t context = 0; // 0: nobody has said where the user is
    uint16_t dialog = 0;

    friend bool operator==(const HelpContext &, const HelpContext &) = default;
};

constexpr uint16_t helpUnchanged = 0xFFFD; // leaves its part of the context as it is
constexpr uint16_t dialogContext = 2;      // the context of dialogs that are known by their number alone

void CXTHELPSETCONTEXT(uint16_t context, uint16_t dialog);
void CXTHELPDIALOGDLL(uint16_t dialog);
HelpContext CXTHELPGETCONTEXT();
void CXTHELPRESTORECONTEXT(const HelpContext &saved);

// Sets a context for as long as it lives.
class HelpPlace {
public:
    HelpPlace(uint16_t context, uint16_t dialog) { CXTHELPSETCONTEXT(context, dialog); }
    ~HelpPlace() { CXTHELPRESTORECONTEXT(before_); }
    HelpPlace(const HelpPlace &) = delete;
    HelpPlace &operator=(const HelpPlace &) = delete;

private:
    const HelpContext before_ = CXTHELPGETCONTEXT();
};

// Opens the handbook beside the window. False: it can't be shown, and the user has been told.
bool CXTHELPSHOWHELP(platform::Window window);
bool CXTHELPSHOWCONTEXTHELP(platform::Window window, uint16_t context, uint16_t dialog);
// The message by which dialogs ask the window at the very top for help.
unsigned CXTHELPGETGLOBALHELPMSG();

// A hook for dialogs with a Help button. In others the same number may belong to another button.
platform::LResult DEFHELPHOOK(platform::Window dialog, unsigned message, platform::WParam wParam,
                              platform::LParam lParam);

// F1 in a window without a page. In the editors of scripts it opens the handbook at the statement that the
// caret stands in, elsewhere at the page of the context. False: there is nothing to show.
bool PROCESSVALIDF1();

} // namespace utilities
