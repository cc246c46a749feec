// Windows for tests: plain ones that leave everything to the default work, and the log of their messages as
// text.
#pragma once

#include "platform/machine_test_fixture.h"
#include "platform/message_log.h"
#include "platform/painting.h"
#include "platform/windows.h"

#include <map>
#include <set>
#include <string>
#include <vector>

namespace platform {

class WindowTest : public MachineTest {
protected:
    explicit WindowTest(MachineOptions options = testOptions()) : MachineTest(std::move(options)) {
        RegisterClass({.name = "plain", .procedure = DefWindowProc, .background = Brush(6)});
    }

    Window make(const char *name, uint32_t style, const Rect &place, Window parent = {},
                const char *className = "plain") {
        const Window window = CreateWindow(className, name, style, place.left, place.top, place.width(),
                                           place.height(), parent, 0, {});
        names_[window] = name;
        return window;
    }
    // A window without a frame: all of it is client area.
    Window popup(const char *name, const Rect &place, uint32_t style = WS_VISIBLE) {
        return make(name, WS_POPUP | style, place);
    }

    // "a WM_CREATE, b WM_MOVE", without the messages that the pointer causes.
    std::string story(const MessageLog &log) const {
        static const std::set<unsigned> boring = {WM_NCHITTEST, WM_SETCURSOR, WM_GETTEXT, WM_GETTEXTLENGTH};
        std::string text;
        for (const LoggedMessage &message : log.messages()) {
            if (boring.contains(message.number)) continue;
            const auto name = names_.find(message.window);
            text += text.empty() ? "" : ", ";
            text += (name == names_.end() ? "new" : name->second) + " " + messageName(message.number);
            // Activation says the same name for both of its sides.
            if (message.number == WM_NCACTIVATE || message.number == WM_ACTIVATE ||
                message.number == WM_ACTIVATEAPP || message.number == WM_SHOWWINDOW)
                text += " " + std::to_string(message.wParam);
        }
        return text;
    }

    // Does all work that waits, as a program's loop does.
    static void settle() {
        for (Message message; PeekMessage(message, {}, 0, 0, PM_REMOVE);) {
            TranslateMessage(message);
            DispatchMessage(message);
        }
    }

    std::map<Window, std::string> names_;
};

} // namespace platform
