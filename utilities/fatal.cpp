/*
 * Reports a fatal error in a system modal box, then either returns to the caller or ends the
 * program.
 */
#include "utilities/fatal.h"

#include "platform/dialogs.h"
#include "platform/format.h"
#include "platform/system.h"
#include "platform/windows.h"

namespace utilities {

void QUORVANEFATAL(const char *where, int line, bool mayContinue) {
    const std::string text = platform::wsprintf(
        mayContinue
            ? "A fatal error has occurred in File '%s' line %d.\nDo you wish to continue?"
            : "A fatal error has occurred in File '%s' line %d.\nPlease restart Windows and try again.\n"
              "Do not save other books before quitting.\n"
              "A fatal error is usually an isolated incident and will not recur.",
        where ? where : "Unknown", line);
    platform::ReleaseCapture(); // or the mouse could not answer the box
    const int answer = platform::MessageBox({}, text, "Quorvane",
                                            platform::MB_SYSTEMMODAL | platform::MB_ICONSTOP |
                                                (mayContinue ? platform::MB_YESNO : platform::MB_OK));
    // Without mayContinue the box has only an OK button, and the program ends whatever the answer
    // is. Otherwise only No ends it, and any other answer lets the caller go on.
    if (!mayContinue || answer == platform::IDNO) platform::FatalAppExit("Quorvane:  Application Fatal Exit");
}

} // namespace utilities
