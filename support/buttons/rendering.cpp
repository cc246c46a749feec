/*
 * Draws button faces and pictures with see-through parts, by means of two-colour masks and raster
 * operations. A Source selects the caller's bitmap for reading; a Stencil takes a copy and a mask
 * from it and lays them onto a target, in the picture's colours or in a single one. Shadows and
 * pressed pictures are built from stencils, and BMRDRAWBUTTON composes a whole button in memory. A
 * bitmap fits into one device context at a time, so helpers put back what they selected before the
 * next one needs it.
 */
#include "support/buttons/rendering.h"

#include "platform/bitmaps.h"
#include "platform/drawing.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "support/effects/memory_image.h"

namespace support {
namespace {

using namespace platform;

constexpr Rows checkerboard{0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA};

// The colours of one drawing.
struct Colours {
    // Colours left unset become those of the system, the transparent one that of a window.
    explicit Colours(const TransformInfo &info)
        : transparent(info.transparent.value_or(GetSysColor(COLOR_WINDOW))),
          shadow(info.shadow.value_or(GetSysColor(COLOR_BTNSHADOW))),
          highlight(info.highlight.value_or(GetSysColor(COLOR_BTNHIGHLIGHT))),
          face(info.face.value_or(GetSysColor(COLOR_BTNFACE))) {}
    ColorRef transparent, shadow, highlight, face;
};

bool isMonochrome(DeviceContext context) {
    return GetDeviceCaps(context, BITSPIXEL) == 1;
}

// A two-colour brush paints its 0 bits in the text colour and its 1 bits in the background colour,
// hence the two calls below. RestoreDC gives the caller's colours back.
bool fillWithPattern(DeviceContext to, const Rect &box, const Rows &pattern, ColorRef zeros, ColorRef ones) {
    std::array<std::byte, 16> rows{};
    // Rows of a bitmap fill whole 16-bit words, so a row's byte takes every second place: row 3
    // goes to byte 6.
    for (size_t row = 0; row < 8; ++row) rows[2 * row] = std::byte{pattern[row]};
    const Bitmap bitmap = CreateBitmap(8, 8, 1, 1, rows);
    const Brush brush = CreatePatternBrush(bitmap);
    const int state = SaveDC(to);
    SetTextColor(to, zeros);
    SetBkColor(to, ones);
    const bool isDrawn = FillRect(to, box, brush);
    RestoreDC(to, state);
    DeleteObject(brush);
    DeleteObject(bitmap);
    return isDrawn;
}

void fill(DeviceContext to, const Rect &box, ColorRef colour) {
    // In black and white, shadows would vanish on the face of a button.
    constexpr ColorRef grey = RGB(128, 128, 128);
    if (colour == grey && isMonochrome(to))
        return void(fillWithPattern(to, box, checkerboard, RGB(0, 0, 0), RGB(255, 255, 255)));
    const Brush brush = CreateSolidBrush(colour);
    FillRect(to, box, brush);
    DeleteObject(brush);
}

// Selects a picture's bitmap for as long as it is read.
class Source {
public:
    // An empty part means the whole bitmap. If there is none, the part stays empty and the object
    // tests false.
    Source(DeviceContext like, const Picture &picture)
        : context_(CreateCompatibleDC(like)), before_(SelectObject(context_, picture.bitmap)),
          part(picture.part) {
        BITMAP facts;
        if (IsRectEmpty(part) && GetObject(picture.bitmap, sizeof facts, &facts))
            part = {0, 0, facts.bmWidth, facts.bmHeight};
    }
    ~Source() {
        SelectObject(context_, before_);
        DeleteDC(context_);
    }
    Source(const Source &) = delete;
    Source &operator=(const Source &) = delete;

    explicit operator bool() const { return before_ && !IsRectEmpty(part); }
    DeviceContext context() const { return context_; }

private:
    const DeviceContext context_;
    const Bitmap before_;

public:
    Rect part;
};

// The pixels of a picture, and which of them show: 1 in the mask lets the ground through.
class Stencil {
public:
    // part_ has to be declared before image_, whose size comes from it. Drawing uses up the copy
    // in image_, not the caller's bitmap.
    Stencil(DeviceContext source, const Rect &part, ColorRef transparent)
        : part_(part), image_(source, size()) {
        if (!image_) return;
        BitBlt(image(), 0, 0, size().width, size().height, source, part_.left, part_.top, SRCCOPY);
        mask_ = BMRCREATECOLORMASK(image(), all(), transparent);
    }
    ~Stencil() {
        if (mask_) DeleteObject(mask_);
    }
    Stencil(const Stencil &) = delete;
    Stencil &operator=(const Stencil &) = delete;

    explicit operator bool() const { return bool(image_); }
    DeviceContext image() const { return image_.context(); }
    Size size() const { return part_.size(); }

    // The picture's own colours.
    void draw(DeviceContext to, Point at) const {
        constexpr uint32_t clearWhereMasked = 0x00220326;
        BMRAPPLYCOLORMASK(image(), all(), mask_, clearWhereMasked);
        BMRAPPLYCOLORMASK(to, {at.x, at.y, at.x + size().width, at.y + size().height}, mask_, SRCAND);
        BitBlt(to, at.x, at.y, size().width, size().height, image(), 0, 0, SRCPAINT);
    }
    // Its shape in one colour.
    void draw(DeviceContext to, Point at, ColorRef colour) const {
        fill(image(), all(), colour);
        draw(to, at);
    }

private:
    Rect all() const { return {0, 0, size().width, size().height}; }

    const Rect part_;
    const MemoryImage image_;
    Bitmap mask_;
};

// Answers false, without calling draw, if the bitmap cannot be selected, is empty or cannot be
// copied. What fails inside draw does not show in the answer.
template<class Draw>
bool drawStencil(DeviceContext to, const Picture &picture, const TransformInfo &info, Draw draw) {
    const Colours colours(info);
    const Source source(to, picture);
    if (!source) return false;
    const Stencil stencil(source.context(), source.part, colours.transparent);
    if (!stencil) return false;
    draw(stencil, colours);
    return true;
}

} // namespace

// Values already set stay; the others are fixed at the system's present colours.
void BMRGETDEFAULTTRANSFORMINFO(TransformInfo &info) {
    const Colours colours(info);
    info.transparent = colours.transparent;
    info.shadow = colours.shadow;
    info.highlight = colours.highlight;
    info.face = colours.face;
}

// ---- Parts and masks ----

namespace {

// Runs some work with a bitmap in a context.
template<class Work>
bool withBitmap(Bitmap bitmap, Work work) {
    const DeviceContext context = CreateCompatibleDC({});
    const Bitmap before = SelectObject(context, bitmap);
    if (before) {
        work(context);
        SelectObject(context, before);
    }
    DeleteDC(context);
    return bool(before);
}

// Nested, as copying needs both bitmaps selected at once; done stays false if either is not.
bool copyPart(Bitmap to, const Rect &part, Bitmap from, Point at) {
    bool done = false;
    withBitmap(to, [&](DeviceContext target) {
        done = withBitmap(from, [&](DeviceContext source) {
            BitBlt(target, part.left, part.top, part.width(), part.height(), source, at.x, at.y, SRCCOPY);
        });
    });
    return done;
}

} // namespace

// The caller owns the new bitmap. On failure it is deleted here and the answer is empty.
Bitmap BMREXTRACTBITMAP(Bitmap from, const Rect &part) {
    if (IsRectEmpty(part)) return {};
    const DeviceContext screen = GetDC({});
    const Bitmap made = CreateCompatibleBitmap(screen, part.width(), part.height());
    ReleaseDC({}, screen);
    if (copyPart(made, {0, 0, part.width(), part.height()}, from, {part.left, part.top})) return made;
    DeleteObject(made);
    return {};
}

// The part is a place in the target, while the source is read from its top left corner. The answer
// is the source itself, not a new bitmap.
Bitmap BMRREPLACEBITMAP(Bitmap to, const Rect &part, Bitmap source) {
    return !IsRectEmpty(part) && copyPart(to, part, source, {}) ? source : Bitmap();
}

// The caller must delete the mask. Red, green, green with green as the colour gives 0, 1, 1; for
// black in a two-colour source, 0 and 1 turn into 1 and 0.
Bitmap BMRCREATECOLORMASK(DeviceContext from, const Rect &part, ColorRef colour) {
    const Bitmap mask = CreateBitmap(part.width(), part.height(), 1, 1);
    // A copy in two colours has 1 where a pixel is the background colour of its source. One that has only two
    // itself is copied as it is, with 1 for white.
    const bool isBlack = isMonochrome(from) && GetNearestColor(from, colour) == RGB(0, 0, 0);
    const ColorRef before = SetBkColor(from, colour);
    withBitmap(mask, [&](DeviceContext to) {
        BitBlt(to, 0, 0, part.width(), part.height(), from, part.left, part.top,
               isBlack ? NOTSRCCOPY : SRCCOPY);
    });
    SetBkColor(from, before);
    return mask;
}

// On a coloured target the mask's 0 and 1 take the text and background colours, so these must be
// black and white, or AND and OR would tint the result. The caller's own are put back.
bool BMRAPPLYCOLORMASK(DeviceContext to, const Rect &part, Bitmap mask, uint32_t operation) {
    const ColorRef text = SetTextColor(to, RGB(0, 0, 0)), ground = SetBkColor(to, RGB(255, 255, 255));
    const bool done = withBitmap(mask, [&](DeviceContext from) {
        BitBlt(to, part.left, part.top, part.width(), part.height(), from, 0, 0, operation);
    });
    SetTextColor(to, text);
    SetBkColor(to, ground);
    return done;
}

// ---- Pictures ----

bool BMRDRAWBITMAP(DeviceContext to, Point at, const Picture &picture, const TransformInfo &info) {
    return drawStencil(to, picture, info,
                       [&](const Stencil &stencil, const Colours &) { stencil.draw(to, at); });
}

// A shape is drawn by a stencil of its own, since drawing in one colour uses the picture up.
bool BMRDRAWBITMAPWITHSHADOW(DeviceContext to, Point at, const Picture &picture, const TransformInfo &info) {
    // The shadow goes first, so that the picture covers most of it: with a depth of 2, a picture
    // at 10, 10 has its shadow at 12, 12.
    const Point below{at.x + info.shadowDepth, at.y + info.shadowDepth};
    return drawStencil(to, picture, info,
                       [&](const Stencil &shape, const Colours &colours) {
                           shape.draw(to, below, colours.shadow);
                       }) &&
           BMRDRAWBITMAP(to, at, picture, info);
}

// Works in two passes. The picture goes onto a dark red ground with black as the transparent
// colour, so its black turns dark red; the result goes to the target with the real transparent
// colour. With isRed false the ground is black and the colours stay.
bool BMRDRAWDOWNBITMAPEX(DeviceContext to, Point at, const Picture &picture, const TransformInfo &info,
                         bool isRed) {
    const Source source(to, picture);
    if (!source) return false;
    const Rect all{0, 0, source.part.right - source.part.left, source.part.bottom - source.part.top};
    const MemoryImage work(to, all.size());
    if (!work) return false;
    // What is black gets the other colour.
    fill(work.context(), all, isRed ? RGB(128, 0, 0) : RGB(0, 0, 0));
    Stencil(source.context(), source.part, RGB(0, 0, 0)).draw(work.context(), {});
    Stencil(work.context(), all, Colours(info).transparent).draw(to, at);
    return true;
}

bool BMRDRAWDOWNBITMAP(DeviceContext to, Point at, const Picture &picture, const TransformInfo &info) {
    return BMRDRAWDOWNBITMAPEX(to, at, picture, info, true);
}

// Draws only the shape: first the highlight one pixel lower and to the right, then the shadow over
// it, which leaves a light rim and looks engraved.
bool BMRDRAWSHADOW1(DeviceContext to, Point at, const Picture &picture, const TransformInfo &info) {
    return drawStencil(to, picture, info, [&](const Stencil &shape, const Colours &colours) {
        shape.draw(to, {at.x + 1, at.y + 1}, colours.highlight);
        shape.draw(to, at, colours.shadow);
    });
}

// Leaves a light rim above left and a dark one below right, since the picture is drawn last,
// between them.
bool BMRDRAWSHADOW2(DeviceContext to, Point at, const Picture &picture, const TransformInfo &info) {
    return drawStencil(to, picture, info,
                       [&](const Stencil &shape, const Colours &colours) {
                           shape.draw(to, {at.x - 1, at.y - 1}, colours.highlight);
                           shape.draw(to, {at.x + 1, at.y + 1}, colours.shadow);
                       }) &&
           BMRDRAWBITMAP(to, at, picture, info);
}

bool BMRDRAWBEVEL(DeviceContext to, const Rect &box, bool isRaised, const TransformInfo &info) {
    if (IsRectEmpty(box)) return true;
    const Colours colours(info);
    // Draws nested lines one pixel thick: in a box from 0 to 40 the second runs from 1 to 39. A
    // width of 0 draws nothing.
    const auto edges = [&](ColorRef colour, int width, bool isTopLeft) {
        for (int j = 0; j < width; ++j) {
            const Rect in{box.left + j, box.top + j, box.right - j, box.bottom - j};
            if (isTopLeft) {
                fill(to, {in.left, in.top, in.right, in.top + 1}, colour);
                fill(to, {in.left, in.top, in.left + 1, in.bottom}, colour);
            } else {
                fill(to, {in.left, in.bottom - 1, in.right, in.bottom}, colour);
                fill(to, {in.right - 1, in.top, in.right, in.bottom}, colour);
            }
        }
    };
    edges(colours.highlight, info.bevelWidth, isRaised);
    // The shadow lies at the bottom right when raised and at the top left when sunken. Drawn last,
    // it wins the corners that both share.
    edges(colours.shadow, info.shadowDepth, !isRaised);
    return true;
}

bool BMRDRAWBACKGROUND(DeviceContext to, const Rect &box, const TransformInfo &info) {
    const Colours colours(info);
    if (!info.pattern) return fill(to, box, colours.face), true;
    return fillWithPattern(to, box, *info.pattern, colours.highlight, colours.face);
}

// The frame lies one pixel outside: a box from 10 to 50 is framed from 9 to 51.
bool BMRDRAWFRAMEAROUNDIT(DeviceContext to, const Rect &box) {
    return FrameRect(to, {box.left - 1, box.top - 1, box.right + 1, box.bottom + 1},
                     GetStockObject(BLACK_BRUSH));
}

bool BMRDRAWSTATUSBAR(DeviceContext to, const Rect &box, const TransformInfo &info) {
    if (!BMRDRAWBACKGROUND(to, box, info)) return false;
    const Colours colours(info);
    fill(to, {box.left, box.top + 1, box.right, box.top + 2}, colours.highlight);
    fill(to, {box.left, box.bottom - 1, box.right, box.bottom}, colours.shadow);
    fill(to, {box.left, box.top, box.right, box.top + 1}, colours.shadow);
    TransformInfo thin = info;
    thin.bevelWidth = thin.shadowDepth = 1;
    // The given widths set the margins, while the edge itself is one pixel. With both widths 2, a
    // bar of 200 by 20 gets a sunken field from 2 to 198 across and 4 to 17 down.
    return BMRDRAWBEVEL(to,
                        {box.left + info.shadowDepth, box.top + info.bevelWidth + 2,
                         box.right - info.shadowDepth, box.bottom - info.bevelWidth - 1},
                        false, thin);
}

// The button is painted in memory and copied over in one go, so no half-drawn state is seen. The
// bevel comes after the picture and covers what reaches the edge. An empty box counts as drawn.
bool BMRDRAWBUTTON(DeviceContext to, const Rect &box, const Picture &picture, const TransformInfo &info,
                   uint32_t flags) {
    using namespace buttonFace;
    const Rect all{0, 0, box.right - box.left, box.bottom - box.top};
    if (IsRectEmpty(all)) return true;
    const MemoryImage work(to, all.size());
    if (!work) return false;
    const DeviceContext face = work.context();
    const bool isPressed = flags & pressed;
    // What shows where nothing is painted.
    BitBlt(face, 0, 0, all.right, all.bottom, to, box.left, box.top, SRCCOPY);
    if (!(flags & withoutBackground) && flags & (background | pressed)) {
        TransformInfo ground = info;
        // A pressed button gets a mix of highlight and face, unless the caller brings a pattern.
        if (isPressed && !ground.pattern) ground.pattern = checkerboard;
        BMRDRAWBACKGROUND(face, all, ground);
    }
    if (picture.bitmap) {
        // The temporary Source frees the bitmap at the end of this statement, so that the drawing
        // calls below can select it.
        const Size size = Source(to, picture).part.size();
        // A picture of 24 by 20 in a box of 40 by 40 lands at 8, 10, and at 9, 11 when pressed.
        Point at{(all.right - size.width) / 2, (all.bottom - size.height) / 2};
        if (isPressed) ++at.x, ++at.y;
        // The first match wins: plainImage, then image, then shadowImage.
        if (flags & plainImage || flags == 0)
            BMRDRAWBITMAP(face, at, picture, info);
        else if (flags & image && isPressed)
            BMRDRAWDOWNBITMAPEX(face, at, picture, info, !(flags & blackWhenPressed));
        else if (flags & image)
            BMRDRAWBITMAP(face, at, picture, info);
        else if (flags & shadowImage)
            (flags & outlinedShadow ? BMRDRAWSHADOW2 : BMRDRAWSHADOW1)(face, at, picture, info);
        if (flags & focused)
            DrawFocusRect(face, {at.x - 2, at.y - 2, at.x + size.width + 2, at.y + size.height + 2});
    }
    if (flags & (raised | sunken)) BMRDRAWBEVEL(face, all, flags & raised, info);
    const bool isDrawn = BitBlt(to, box.left, box.top, all.right, all.bottom, face, 0, 0, SRCCOPY);
    // Lies outside the box, so it cannot be part of the image in memory.
    if (flags & framed) BMRDRAWFRAMEAROUNDIT(to, box);
    return isDrawn;
}

} // namespace support
