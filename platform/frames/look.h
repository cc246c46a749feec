// How frames, menus and controls look: the few shapes that they are all made of. Colours come from the table
// of system colours.
#pragma once

#include "platform/drawing.h"
#include "platform/fonts.h"
#include "platform/metrics.h"

#include <string>
#include <string_view>

namespace platform {

// A brush of a system colour. It belongs to the machine and follows the colour when that changes.
Brush systemBrush(int colour);

// Selects an object for as long as it lives.
class Selected {
public:
    Selected(DeviceContext context, DrawingObject object)
        : context_(context), old_(SelectObject(context, object)) {}
    ~Selected() { SelectObject(context_, old_); }
    Selected(const Selected &) = delete;
    Selected &operator=(const Selected &) = delete;

private:
    DeviceContext context_;
    DrawingObject old_;
};

// The light and the shadow along the edges of something that stands out, or lies deep. The box becomes what
// is left inside.
void drawBevel(DeviceContext context, Rect &box, int width, bool sunken = false);
// The same for a frame of one pixel.
void drawOutline(DeviceContext context, Rect &box, int colour = COLOR_WINDOWFRAME);

enum class Direction { up, down, left, right };
// A small triangle in the middle of the box.
void drawArrow(DeviceContext context, const Rect &box, Direction direction, int colour);

Size bitmapSize(Bitmap bitmap);
// All of a bitmap; a monochrome one in the context's colours.
void drawBitmap(DeviceContext context, Bitmap bitmap, Point corner);
// One of the bitmaps that come with the system (bitmaps.h), in the middle of the box.
void drawSystemBitmap(DeviceContext context, int id, const Rect &box);

// DrawText in the context's colours, or grayed where that shows on every display.
void drawLabel(DeviceContext context, std::string_view text, Rect box, int format, bool enabled = true);
Size labelSize(DeviceContext context, std::string_view text, int format = DT_SINGLELINE);
// The text for DrawText with DT_WORDBREAK: words that are longer than a line, as paths can be, go on in the
// next one, if possible after a backslash.
std::string withLongWordsCut(DeviceContext context, std::string_view text, int width);

// How wide a dialog must be for its whole title, with the system menu box beside it.
int captionWidth(std::string_view title);

// The letter after a single "&", in lower case; 0 when there is none.
unsigned char accessKey(std::string_view text);

// A context that measures text in a font; 0 is the system font.
class Measuring {
public:
    explicit Measuring(Font font = {});
    ~Measuring();
    Measuring(const Measuring &) = delete;
    Measuring &operator=(const Measuring &) = delete;
    operator DeviceContext() const { return context_; }
    TEXTMETRIC metrics() const;

private:
    DeviceContext context_;
    Font old_;
};

} // namespace platform
