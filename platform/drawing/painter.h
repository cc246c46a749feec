// One drawing call at work: clips, fills, tells the screen's owner, and notes the call in the log.
#pragma once

#include "platform/drawing/context.h"
#include "platform/drawing/raster.h"
#include "platform/drawing_log.h"

#include <optional>
#include <span>
#include <string_view>

namespace platform {

class Painter {
public:
    // `reach`: where the call's pixels can lie, in pixels of the surface. `reads`: what it takes from the
    // same surface.
    Painter(Context &context, const char *call, const Rect &reach, uint32_t operation = 0,
            std::string_view text = {}, const Rect &reads = {});
    ~Painter();
    Painter(const Painter &) = delete;
    Painter &operator=(const Painter &) = delete;

    // What is left of the reach after clipping; empty when nothing can be drawn.
    const Rect &visible() const { return visible_; }
    explicit operator bool() const { return !IsRectEmpty(visible_); }

    void fill(const Rect &box, const Ink &ink) {
        Rect part;
        if (!IntersectRect(part, box, visible_)) return;
        if (oneBox_)
            fillPart(part, ink);
        else
            context_.clip().eachWithin(part, [&](const Rect &each) { fillPart(each, ink); });
    }
    void fill(const Boxes &boxes, const Ink &ink) {
        for (const Rect &box : boxes.list()) fill(box, ink);
    }

    // Nothing beyond this box is drawn from now on.
    void limitTo(const Rect &box) { IntersectRect(visible_, visible_, box); }

    // For calls that write pixels by themselves.
    void count(int64_t pixels) {
        pixels_ += pixels;
        tellsBoxes_ = false;
    }

private:
    void fillPart(const Rect &part, const Ink &ink) {
        fillBox(*context_.surface, part, ink);
        pixels_ += int64_t{part.width()} * part.height();
        if (tellsBoxes_) note(part, ink);
    }
    void note(const Rect &part, const Ink &ink);

    Context &context_;
    const char *call_;
    const uint32_t operation_;
    const std::string_view text_;
    Rect visible_;
    std::optional<PixelAccess> access_;
    bool oneBox_; // of the clip holds all that is visible
    int64_t pixels_ = 0;
    bool tellsBoxes_; // to the device
    std::vector<PlainBox> boxes_;
};

// What a brush lays down. Nothing for a null brush.
std::optional<Ink> brushInk(const Context &context, const BrushData &brush, Truth table = truthPattern);
// The selected one, by the pen operation.
std::optional<Ink> selectedBrushInk(const Context &context);
// The cell of a pattern or hatched brush, hung on the place of logical (0, 0).
Pattern brushPattern(const Context &context, const BrushData &brush);

// The selected pen, as the drawing calls need it.
struct Stroke {
    explicit Stroke(const Context &context);

    bool nothing = false;
    int width = 1;                // in pixels
    bool insideFrame = false;     // boxed shapes keep the whole width inside
    std::span<const int> dashes;  // on and off by turns, in units of the width; empty for an unbroken line
    std::optional<Ink> ink, gaps; // no gaps: those pixels are left alone
};

} // namespace platform
