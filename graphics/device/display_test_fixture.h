// For tests of the display device: a program with a main window, and a folder with pictures.
#pragma once

#include "graphics/library_test_fixture.h"
#include "platform/clock.h"
#include "platform/drawing.h"
#include "platform/painting.h"
#include "platform/windows.h"

#include <filesystem>
#include <string>
#include <utility>

namespace graphics {

using namespace platform;

struct Told {
    std::string text; // "1:2" for each notification: the code and the graphic
};

// In the folder are "sun.bmp" of 48 x 40 pixels, a yellow sun on blue over green ground, "cut.bmp" without
// its end, and "house.wmf" of 192 x 144 pixels.
class Display : public LibraryTest {
protected:
    explicit Display(MachineOptions options = testOptions()) : LibraryTest(std::move(options)) {
        RegisterClass({.name = "QVNMain", .procedure = listen, .background = Brush(6)});
        main = makeMain();
        const std::filesystem::path here(folder());
        std::filesystem::copy_file("tests/resources/sun.bmp", here / "sun.bmp");
        std::filesystem::copy_file("tests/resources/sun.bmp", here / "cut.bmp");
        std::filesystem::resize_file(here / "cut.bmp", 500);
        std::filesystem::copy_file("tests/pictures/house.wmf", here / "house.wmf");
    }

    static Window makeMain() {
        return CreateWindow("QVNMain", "", WS_POPUP | WS_VISIBLE, 0, 0, 600, 400, {}, {}, {});
    }
    std::string tell(const std::string &command) { return ask("QVNBITMAP", {command}); }
    Window windowOf(const std::string &alias) {
        return Window(static_cast<uint16_t>(std::stoi(tell("status " + alias + " window"))));
    }
    static std::string take() { return std::exchange(own<Told>().text, {}); }

    static ColorRef pixel(int x, int y) {
        const DeviceContext screen = GetDC({});
        const ColorRef colour = GetPixel(screen, x, y);
        ReleaseDC({}, screen);
        return colour;
    }
    static void wait(int milliseconds) {
        for (; milliseconds > 0; milliseconds -= 50) {
            advance(50);
            settle();
        }
    }

    static constexpr ColorRef blue = RGB(48, 96, 192), white = RGB(255, 255, 255), red = RGB(255, 0, 0);
    static constexpr unsigned told = 1300;
    Window main;

private:
    static LResult listen(Window window, unsigned message, WParam wParam, LParam lParam) {
        if (message != told) return DefWindowProc(window, message, wParam, lParam);
        own<Told>().text += std::to_string(wParam) + ":" + std::to_string(lParam) + " ";
        return 0;
    }
};

} // namespace graphics
