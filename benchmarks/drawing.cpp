// Drawing a whole screen of 1024 x 768, beside a plain copy of its memory, and copies through a clip, beside
// what the clip's rectangles cost alone.
#include "benchmarks/measure.h"

#include "platform/bitmaps.h"
#include "platform/drawing.h"
#include "platform/machine.h"
#include "platform/regions.h"

#include <cstring>
#include <random>
#include <vector>

using namespace platform;

namespace {

constexpr Size screen{1024, 768};

// Kind 0 is a rectangle, 1 an ellipse, and draw() takes anything else for a polygon. Pens and
// brushes come from a common stock of 40 each, so many shapes share them.
struct Shape {
    int kind;
    Rect box;
    Pen pen;
    Brush brush;
};

// Rectangles, ellipses and polygons of all colours, some with patterns, all with outlines.
std::vector<Shape> shapes(int largest) {
    // With a fixed seed each run draws the same page. The order of the calls to random() matters
    // too: another one in between changes all the shapes after it.
    std::mt19937 random(3);
    // Eight rows of one bit per pixel, each row filled up to 16 bits, need these 16 bytes.
    const Bitmap checks = CreateBitmap(8, 8, 1, 1, std::vector<std::byte>(16, std::byte{0xCC}));
    std::vector<Pen> pens;
    std::vector<Brush> brushes;
    for (int i = 0; i < 40; ++i) {
        const ColorRef colour = random() & 0xFFFFFF;
        // Five of the 40 pens are three pixels wide, and ten of the 40 brushes have the pattern.
        pens.push_back(CreatePen(PS_SOLID, i % 8 == 0 ? 3 : 1, colour));
        brushes.push_back(i % 4 == 0 ? CreatePatternBrush(checks) : CreateSolidBrush(colour));
    }
    std::vector<Shape> made;
    for (int i = 0; i < 1000; ++i) {
        // With 75 as the largest, sides run from 10 to 84; with 160, from 10 to 169.
        const int width = 10 + static_cast<int>(random() % largest),
                  height = 10 + static_cast<int>(random() % largest);
        // The remainder stays below the room that is left, so each box lies wholly on the screen.
        // This needs sides smaller than the screen, or the divisor would be zero or negative.
        const int left = static_cast<int>(random() % (screen.width - width));
        const int top = static_cast<int>(random() % (screen.height - height));
        made.push_back(
            {i % 3, {left, top, left + width, top + height}, pens[random() % 40], brushes[random() % 40]});
    }
    return made;
}

void draw(DeviceContext context, const std::vector<Shape> &shapes) {
    // Each round starts from the same white screen, and this fill is part of the measured time.
    PatBlt(context, 0, 0, screen.width, screen.height, WHITENESS);
    for (const Shape &shape : shapes) {
        SelectObject(context, shape.pen);
        SelectObject(context, shape.brush);
        const Rect &box = shape.box;
        switch (shape.kind) {
        case 0: Rectangle(context, box.left, box.top, box.right, box.bottom); break;
        case 1: Ellipse(context, box.left, box.top, box.right, box.bottom); break;
        default: {
            const int middle = (box.left + box.right) / 2;
            // A house with its tip in the middle of the top: a box from 0,0 to 100,60 gives 50,0,
            // then 100,30, 100,60, 0,60 and 0,30. Polygon draws the closing side itself.
            const Point corners[] = {{middle, box.top},
                                     {box.right, (box.top + box.bottom) / 2},
                                     {box.right, box.bottom},
                                     {box.left, box.bottom},
                                     {box.left, (box.top + box.bottom) / 2}};
            Polygon(context, corners);
        }
        }
    }
}

} // namespace

int main() {
    MachineOptions options;
    options.screen = screen;
    Machine machine(options);
    const TaskHere here(machine);
    const DeviceContext context = CreateDC("DISPLAY"), memory = CreateCompatibleDC();
    // A new memory context has only a bitmap of one pixel. The bitmap is made to match the
    // screen's context, since one made to match the memory context would be monochrome.
    SelectObject(memory, CreateCompatibleBitmap(context, screen.width, screen.height));

    std::vector<std::byte> from(screen.width * screen.height * 4), to(from.size());
    const double plainCopy = benchmarks::timeOf(50, [&] {
        std::memcpy(to.data(), from.data(), from.size());
        // Tells the compiler that the copied bytes may be read here. Otherwise it could drop a
        // copy that nobody looks at.
        asm volatile("" : : "r"(to.data()) : "memory");
    });

    for (const int largest : {75, 160}) {
        const std::vector<Shape> page = shapes(largest);
        int64_t area = 0;
        // Adds up whole boxes, also where they overlap or where an ellipse leaves corners free.
        // With 75, sides average 47, so 1,000 shapes cover about 2.8 screens; with 160, about 10.
        for (const Shape &shape : page) area += int64_t{shape.box.width()} * shape.box.height();
        char subject[80];
        std::snprintf(subject, sizeof subject, "page of 1,000 shapes that cover %.1f screens",
                      static_cast<double>(area) / (screen.width * screen.height));
        benchmarks::report(subject, benchmarks::timeOf(10, [&] { draw(context, page); }),
                           "copy of the screen", plainCopy);
    }

    // Used twice: the clip belongs to the context, so the same call later copies through it.
    const auto copyAll = [&] { BitBlt(context, 0, 0, screen.width, screen.height, memory, 0, 0, SRCCOPY); };
    benchmarks::report("copy of the whole screen", benchmarks::timeOf(50, copyAll), "copy of the screen",
                       plainCopy);

    const Region clip = CreateRectRgn(0, 0, 0, 0);
    std::vector<Rect> boxes;
    for (int i = 0; i < 10; ++i) {
        // Steps of 97 and 71 keep the squares of 20 pixels apart, and the last, at 873,639, is
        // still on the screen.
        const Rect box{i * 97, i * 71, i * 97 + 20, i * 71 + 20};
        boxes.push_back(box);
        CombineRgn(clip, clip, CreateRectRgnIndirect(box), RGN_OR);
    }
    // Must be measured before the clip is selected, or these copies would go through it as well.
    const double alone = benchmarks::timeOf(2000, [&] {
        for (const Rect &box : boxes)
            BitBlt(context, box.left, box.top, box.width(), box.height(), memory, box.left, box.top, SRCCOPY);
    });
    SelectClipRgn(context, clip);
    benchmarks::report("the same through a clip of ten small rectangles", benchmarks::timeOf(2000, copyAll),
                       "ten small copies", alone);
}
