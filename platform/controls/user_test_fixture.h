// A user for tests: presses keys and buttons of the machine. What it does waits in the input queue until the
// program looks, so a whole visit to a modal dialog can be prepared before the dialog is opened.
#pragma once

#include "platform/dialogs.h"
#include "platform/host.h"
#include "platform/input.h"
#include "platform/text.h"
#include "platform/windows/window_test_fixture.h"

#include <initializer_list>
#include <string>
#include <string_view>

namespace platform {

class UserTest : public WindowTest {
protected:
    using WindowTest::WindowTest;

    static void press(int key) {
        takeInput({.kind = InputEvent::keyDown, .key = static_cast<uint16_t>(key)});
    }
    static void release(int key) {
        takeInput({.kind = InputEvent::keyUp, .key = static_cast<uint16_t>(key)});
    }
    // The last key is pressed while the others are held: keys({VK_SHIFT, VK_TAB}).
    static void keys(std::initializer_list<int> all) {
        for (const int key : all) press(key);
        for (auto key = std::rbegin(all); key != std::rend(all); ++key) release(*key);
    }
    static void type(std::string_view text) {
        for (const char letter : text) type(letter, letter);
    }
    // The keys of these letters, on a keyboard that types an alphabet which programs don't know.
    static void typeForeign(std::string_view keys) {
        for (const char key : keys) type(key, '?');
    }
    static void type(char key, char character) {
        press(AnsiUpper(static_cast<unsigned char>(key)));
        takeInput({.kind = InputEvent::character, .character_ = static_cast<unsigned char>(character)});
        release(AnsiUpper(static_cast<unsigned char>(key)));
    }

    static void mouse(InputEvent::Kind kind, Point screen, int button = 0) {
        takeInput({.kind = kind, .point = screen, .button = button});
    }
    static void click(Point screen) {
        mouse(InputEvent::move, screen);
        mouse(InputEvent::press, screen);
        mouse(InputEvent::release, screen);
    }
    static void drag(Point from, Point to) {
        mouse(InputEvent::move, from);
        mouse(InputEvent::press, from);
        mouse(InputEvent::move, to);
        mouse(InputEvent::release, to);
    }
    static Point middleOf(Window window) {
        const Rect rect = GetWindowRect(window);
        return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
    }
};

} // namespace platform
