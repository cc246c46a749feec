// Surfaces hold pixels; the screen is one of them. This header is where drawing and windows meet: drawing
// calls know nothing of windows but the area that a context may touch.
#pragma once

#include "platform/boxes.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

namespace platform {

enum class PixelFormat : uint8_t {
    colour, // 32 bits, 0x00RRGGBB; callers are told 24
    index,  // 8 bits, entries of the display's palette
    mono    // 1 bit, the highest of a byte is the leftmost pixel; 0 black, 1 white
};

// As callers are told.
constexpr int bitsPixel(PixelFormat format) {
    return format == PixelFormat::colour ? 24 : format == PixelFormat::index ? 8 : 1;
}

class Surface {
public:
    // All pixels are 0. Fresh memory is dear, so a surface can take over that of a dropped one.
    Surface(Size size, PixelFormat format, std::vector<std::byte> memory = {});
    std::vector<std::byte> takeMemory() && { return std::move(pixels_); }

    Size size() const { return size_; }
    Rect box() const { return {0, 0, size_.width, size_.height}; }
    PixelFormat format() const { return format_; }
    int stride() const { return stride_; } // bytes from one row to the next, a multiple of 8
    static int strideOf(int width, PixelFormat format);
    std::byte *row(int y) { return pixels_.data() + static_cast<size_t>(y) * stride_; }
    const std::byte *row(int y) const { return pixels_.data() + static_cast<size_t>(y) * stride_; }
    uint32_t pixel(int x, int y) const; // in the surface's own format
    void setPixel(int x, int y, uint32_t pixel);

    // Keeps the pixels that both sizes have; new ones are 0.
    void resize(Size size);

    // Moves the pixels of `area` by dx, dy within the surface, as if copied aside first.
    void movePixels(const Boxes &area, int dx, int dy);
    void copyFrom(const Surface &source, const Boxes &area); // same size and format

    // Told by PixelAccess. Only the screen has them: the caret is taken off and put back, and the host learns
    // what to show.
    std::function<void(const Rect &)> beforeDrawing, afterDrawing;

private:
    Size size_;
    PixelFormat format_;
    int stride_;
    std::vector<std::byte> pixels_;
};

// Whoever writes pixels of a surface that may be the screen, or takes them elsewhere, holds one meanwhile.
class PixelAccess {
public:
    PixelAccess(const Surface &surface, const Rect &box) : surface_(surface), box_(box) {
        if (surface_.beforeDrawing) surface_.beforeDrawing(box_);
    }
    ~PixelAccess() {
        if (surface_.afterDrawing) surface_.afterDrawing(box_);
    }
    PixelAccess(const PixelAccess &) = delete;
    PixelAccess &operator=(const PixelAccess &) = delete;

private:
    const Surface &surface_;
    const Rect box_;
};

// The composed screen of the running machine.
Surface &screenSurface();

// The pixels of a bitmap; null when the number is none of a bitmap.
const Surface *surfaceOf(Bitmap bitmap);

// What a context of a window may touch, in pixels of the surface.
struct DrawingArea {
    Point origin;  // where the context's device coordinate (0, 0) lies
    Boxes visible; // cut with the selected clip before anything is drawn
};

// A context on a surface in its fresh state (see drawing.h). `window` is only a label for the drawing log.
DeviceContext openContext(Surface &surface, DrawingArea area, Window window = {});
// The window was moved or covered while the context is held.
void setDrawingArea(DeviceContext context, DrawingArea area);
void closeContext(DeviceContext context);

} // namespace platform
