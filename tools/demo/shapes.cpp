/*
 * Paints a fixed page of sample graphics into the device context it is given: hatched boxes,
 * filled outlines, stars, line styles, text and an overlapping disc. Each group selects its pen
 * and brush through a scoped object that puts the previous ones back, so no group inherits the
 * tools of another. Fill mode, background mode and raster operation lie outside that scope and are
 * set directly.
 */
#include "tools/demo/demo.h"

#include "platform/fonts.h"

#include <cmath>
#include <numbers>
#include <vector>

namespace demo {

namespace {

// Pen and brush for as long as the object lives.
class Ink {
public:
    Ink(DeviceContext context, Pen pen, Brush brush)
        : context_(context), pen_(pen), brush_(brush), oldPen_(SelectObject(context, pen)),
          oldBrush_(SelectObject(context, brush)) {}
    ~Ink() {
        // The old tools go back first, because GDI doesn't delete a pen or brush that is still
        // selected.
        SelectObject(context_, oldPen_);
        SelectObject(context_, oldBrush_);
        DeleteObject(pen_);
        DeleteObject(brush_);
    }
    // A copy would delete the same pen and brush a second time.
    Ink(const Ink &) = delete;
    Ink &operator=(const Ink &) = delete;

private:
    DeviceContext context_;
    Pen pen_;
    Brush brush_;
    Pen oldPen_;
    Brush oldBrush_;
};

constexpr ColorRef red = RGB(200, 40, 40), green = RGB(40, 150, 60), blue = RGB(40, 70, 200),
                   yellow = RGB(250, 210, 60), black = RGB(0, 0, 0);

std::vector<Point> star(Point middle, int radius) {
    std::vector<Point> points;
    for (int i = 0; i < 5; ++i) {
        // For i = 0 this is -π/2, straight up since y grows downwards; each step adds 144 degrees,
        // so the edges cross.
        const double angle = (i * 4 - 2.5) * std::numbers::pi / 5; // every second corner
        points.push_back({middle.x + static_cast<int>(std::lround(radius * std::cos(angle))),
                          middle.y + static_cast<int>(std::lround(radius * std::sin(angle)))});
    }
    return points;
}

void writeText(DeviceContext context, Point corner, int height, const char *face, const char *text) {
    const Font font =
        CreateFont(height, 0, 0, 0, FW_NORMAL, false, false, false, ANSI_CHARSET, 0, 0, 0, 0, face);
    const Font old = SelectObject(context, font);
    TextOut(context, corner.x, corner.y, text);
    SelectObject(context, old);
    DeleteObject(font);
}

} // namespace

void paintShapes(DeviceContext context) {
    SetBkMode(context, TRANSPARENT);
    for (int hatch = HS_HORIZONTAL; hatch <= HS_DIAGCROSS; ++hatch) {
        const Ink ink(context, CreatePen(PS_SOLID, 1, black), CreateHatchBrush(hatch, blue));
        Rectangle(context, 20 + hatch * 60, 20, 70 + hatch * 60, 70);
    }
    {
        const Ink ink(context, CreatePen(PS_INSIDEFRAME, 4, green), CreateSolidBrush(yellow));
        Ellipse(context, 20, 85, 120, 155);
        RoundRect(context, 140, 85, 240, 155, 30, 30);
        // Arcs run counterclockwise by default, from the top to the right, so the upper right
        // quarter is left out.
        Pie(context, 260, 85, 360, 155, {310, 85}, {360, 120});
    }
    // ALTERNATE (1) leaves the star's middle empty, centred at x = 70; WINDING (2) fills it, at
    // 180.
    for (const int mode : {ALTERNATE, WINDING}) {
        const Ink ink(context, CreatePen(PS_SOLID, 2, red), CreateSolidBrush(yellow));
        SetPolyFillMode(context, mode);
        Polygon(context, star({70 + (mode - 1) * 110, 215}, 45));
    }
    for (int style = PS_SOLID; style <= PS_DASHDOTDOT; ++style) {
        // Dashed and dotted styles need a pen no wider than 1.
        const Ink ink(context, CreatePen(style, 1, blue), {});
        MoveTo(context, 240, 180 + style * 14);
        LineTo(context, 360, 180 + style * 14);
    }
    writeText(context, {20, 275}, 30, "Times New Roman", "Serif, ");
    writeText(context, {120, 275}, 30, "Arial", "sans, ");
    writeText(context, {200, 275}, 30, "Courier New", "fixed");
    // Drawn by exclusive-or: the colours below show through.
    const int old = SetROP2(context, R2_NOTXORPEN);
    const Ink ink(context, CreatePen(PS_NULL, 0, black), CreateSolidBrush(red));
    Ellipse(context, 330, 130, 430, 230);
    SetROP2(context, old);
}

} // namespace demo
