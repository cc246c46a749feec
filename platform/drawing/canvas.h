// For tests of drawing: a small bitmap in a context, whose pixels read as text.
#pragma once

#include "platform/bitmaps.h"
#include "platform/drawing.h"
#include "platform/machine_test_fixture.h"

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// White at first. '.' is white, '#' black, 'r' 'g' 'b' pure red, green and blue, '?' any other colour.
class Canvas {
public:
    explicit Canvas(Size size, bool monochrome = false) : size_(size) {
        context = CreateCompatibleDC();
        const DeviceContext screen = CreateDC("DISPLAY");
        bitmap = monochrome ? CreateBitmap(size.width, size.height, 1, 1)
                            : CreateCompatibleBitmap(screen, size.width, size.height);
        DeleteDC(screen);
        SelectObject(context, bitmap);
        PatBlt(context, 0, 0, size.width, size.height, WHITENESS);
    }
    ~Canvas() {
        DeleteDC(context);
        DeleteObject(bitmap);
    }
    Canvas(const Canvas &) = delete;
    Canvas &operator=(const Canvas &) = delete;

    // One row of letters for each row of pixels, whatever clip and mapping are set.
    std::string text() const {
        std::string text;
        SaveDC(context);
        SelectClipRgn(context, {});
        SetMapMode(context, MM_TEXT);
        SetWindowOrg(context, 0, 0);
        SetViewportOrg(context, 0, 0);
        for (int y = 0; y < size_.height; ++y) {
            for (int x = 0; x < size_.width; ++x) text += letter(GetPixel(context, x, y));
            text += '\n';
        }
        RestoreDC(context, -1);
        return text;
    }
    void set(std::string_view text) {
        int x = 0, y = 0;
        for (const char c : text) {
            if (c == '\n') {
                x = 0;
                ++y;
            } else {
                SetPixel(context, x++, y, colour(c));
            }
        }
    }

    static ColorRef colour(char letter) {
        switch (letter) {
        case '#': return RGB(0, 0, 0);
        case 'r': return RGB(255, 0, 0);
        case 'g': return RGB(0, 255, 0);
        case 'b': return RGB(0, 0, 255);
        default: return RGB(255, 255, 255);
        }
    }
    static char letter(ColorRef colour) {
        for (const char c : {'.', '#', 'r', 'g', 'b'})
            if (Canvas::colour(c) == colour) return c;
        return '?';
    }

    DeviceContext context;
    Bitmap bitmap;

private:
    Size size_;
};

struct Picture {
    const char *what;
    std::function<void(DeviceContext)> draw;
    const char *pixels;
};

// Draws each picture on a fresh white canvas as large as its text.
inline void expectPictures(const std::vector<Picture> &pictures,
                           const std::function<void(DeviceContext)> &prepare = {}) {
    for (const Picture &picture : pictures) {
        const std::string_view pixels = picture.pixels;
        const int width = static_cast<int>(pixels.find('\n'));
        Canvas canvas({width, static_cast<int>(std::count(pixels.begin(), pixels.end(), '\n'))});
        if (prepare) prepare(canvas.context);
        picture.draw(canvas.context);
        EXPECT_EQ(canvas.text(), pixels) << picture.what;
    }
}

} // namespace platform
