#include "platform/script_messages.h"

#include "platform/common_dialogs.h"
#include "platform/controls.h"
#include "platform/message_log.h"
#include "platform/windows.h"
#include "platform/windows/window_test_fixture.h"

#include <algorithm>

namespace platform {
namespace {

// Of the others, a window would take a number for an address, or a script would read and write where it
// wants.
TEST_F(WindowTest, ScriptsSendWhatCarriesNumbers) {
    RegisterClass({.name = "Own", .procedure = DefWindowProc});
    const unsigned drawn = 0x2000 + WM_DRAWITEM; // handed back to a control
    const struct {
        const char *windowClass;
        unsigned message;
        bool isSent;
    } cases[] = {{"Own", WM_COMMAND, true},
                 {"Own", 1300, true},
                 {"Own", WM_DRAWITEM, false},
                 {"Own", WM_USER + 1, true},
                 {"#32770", WM_CHOOSEFONT_GETLOGFONT, false},
                 {"Own", 2024, false},
                 {"BUTTON", drawn, false},
                 {"LISTBOX", LB_GETCURSEL, true},
                 {"LISTBOX", LB_GETITEMRECT, false},
                 {"Own", RegisterWindowMessage("their own"), true},
                 {"Own", RegisterWindowMessage("QVM_OSPY"), false},
                 {"Own", RegisterWindowMessage("QvnNet IO Message"), false}};
    for (const auto &[windowClass, message, isSent] : cases) {
        const Window window = CreateWindow(windowClass, "", WS_POPUP, 0, 0, 10, 10, {}, {}, {});
        const auto arrives = [&](Window to) {
            MessageLog log;
            sendFromScript(to, static_cast<uint16_t>(message), 1, 2);
            return std::ranges::count(log.messages(), message, &LoggedMessage::number) > 0;
        };
        EXPECT_EQ(arrives(window), isSent) << windowClass << " " << message;
        EXPECT_EQ(postFromScript(window, static_cast<uint16_t>(message), 1, 2), isSent) << message;
        EXPECT_EQ(arrives(HWND_BROADCAST), isSent) << message;
        {
            const SystemQuestion question;
            EXPECT_FALSE(arrives(window)) << "it could be the answer";
            EXPECT_FALSE(postFromScript(window, static_cast<uint16_t>(message), 1, 2));
        }
        DestroyWindow(window);
    }
}

} // namespace
} // namespace platform
