/*
 * Measures a button record and works out where its graphic or check mark and its caption lie, how
 * many letters have room and which rectangle shows the focus. The constructor does all of this in
 * one pass, and later steps read what earlier ones left: takeBorder gives the room, chooseGraphic
 * and the constructor the mark, fitCaption the size of the text. One of two placing methods then
 * stretches the graphic where that is wanted, moves both rectangles and clips them. A change of
 * the record therefore needs a new layout.
 */
#include "engine/objects/button_layout.h"

#include "engine/books/book_file.h"
#include "engine/classes/near_text.h"
#include "engine/display/painting.h"
#include "engine/display/pressed.h"
#include "engine/engine_start.h"
#include "engine/resources/images.h"
#include "engine/text/formats.h"
#include "utilities/units.h"

#include <algorithm>

namespace engine {
namespace {

// A button without a book takes entry 0, as there is no book record in which to look up its
// format.
const FontTableEntry &fontOf(const data::Button &button) {
    BookFile *const book = bookOfObject(&button);
    return FontEntry(book ? FormatFontIndex(*book->record, button.format) : 0);
}

// Keeps the size and only moves. An odd unit goes to the right or lower side: a width of 4 in 0 to
// 9 comes to lie at 2 to 6. A rectangle that is too large sticks out at both sides until it is
// clipped.
void center(PageRect &rect, const PageRect &in) {
    platform::OffsetRect(rect, in.left + (in.width() - rect.width()) / 2 - rect.left,
                         in.top + (in.height() - rect.height()) / 2 - rect.top);
}
void moveX(PageRect &rect, int left) {
    platform::OffsetRect(rect, left - rect.left, 0);
}
void moveY(PageRect &rect, int top) {
    platform::OffsetRect(rect, 0, top - rect.top);
}
PageRect clipped(const PageRect &rect, const PageRect &to) {
    PageRect both;
    platform::IntersectRect(both, rect, to);
    return both;
}

} // namespace

// The layout refers to the record and doesn't copy it, so the record must outlive it. The box of a
// check style can be set up only after chooseGraphic, which may find that the graphic can't be
// drawn, and must be there before fitCaption, which takes its width off the room.
ButtonLayout::ButtonLayout(const data::Button &button)
    : button(button), font(fontOf(button)), caption(nearText(&button, button.caption)),
      isModern(hasModernLook(button)), isInverted(isShownInverted(button)) {
    object = onPage(button.bounds);
    object.right += pixelsAcross(1);
    object.bottom += pixelsDown(1);
    takeBorder();
    chooseGraphic();
    // A mark is as high as the letters.
    if (!graphic && isCheckStyle(style())) mark = {0, 0, font.ascent, font.ascent};
    fitCaption();
    if (isCheckStyle(style()) || style() == buttonStyle::label)
        placeBesideMark();
    else
        placeInside();
}

bool isShownInverted(const data::Button &button) {
    return looksInverted(&button, button.buttonFlags & buttonFlag::inverted);
}

// The order of the tests is the order of rank: disabled, inverted, checked, normal. A state whose
// slot is empty falls through to the next, so a disabled and inverted button without a disabled
// graphic shows the inverted one. The result points into the record of the button.
const data::GraphicSlot *shownGraphic(const data::Button &button) {
    const data::ButtonGraphics *const graphics = nearRecord(&button, button.graphics);
    if (!graphics) return nullptr;
    const uint8_t flags = button.buttonFlags;
    if (!(flags & buttonFlag::enabled) && graphics->disabled.resource) return &graphics->disabled;
    if (isShownInverted(button) && graphics->invert.resource) return &graphics->invert;
    if (flags & buttonFlag::checked && isCheckStyle(button.borderStyle) && graphics->checked.resource)
        return &graphics->checked;
    return graphics->normal.resource ? &graphics->normal : nullptr;
}

// One that is gone from the book, or can't be drawn, is none.
void ButtonLayout::chooseGraphic() {
    graphic = shownGraphic(button);
    const BookFile *const book = bookOfObject(&button);
    if (!graphic || !book) return;
    const platform::Size size = imageSize(*book, graphic->type, static_cast<uint16_t>(graphic->resource - 1));
    mark = {0, 0, pixelsAcross(size.width), pixelsDown(size.height)};
    // Dropping the graphic here lets the constructor give a check style its plain box instead.
    if (size.width == 0) graphic = nullptr;
    // The test of graphic comes first for a reason: only a graphic that was found proves that
    // nearRecord gives a record to read the flags from.
    stretches =
        graphic && graphic->type == resourceType::bitmap && nearRecord(&button, button.graphics)->flags & 1;
}

// Beside or below the caption, or all of the room.
void ButtonLayout::stretchGraphic(const PageRect &room, int gap) {
    if (!stretches) return;
    const bool isBeside = position() == captionPosition::left || position() == captionPosition::right ||
                          (position() == captionPosition::automatic &&
                           (isCheckStyle(style()) || style() == buttonStyle::label));
    // The size of the image no longer counts. In a room 100 wide with a caption of 30 and a gap of
    // 4, a graphic beside it becomes 66 wide and keeps the full height. Without a visible caption,
    // or with a centred one, it takes the whole room.
    mark = {0, 0, room.width(), room.height()};
    if (!shown || position() == captionPosition::center) return;
    if (isBeside)
        mark.right = std::max(mark.right - text.width() - pixelsAcross(gap), 0);
    else
        mark.bottom = std::max(mark.bottom - text.height() - pixelsDown(gap), 0);
}

void ButtonLayout::takeBorder() {
    inner = object;
    platform::InflateRect(inner, -pixelsAcross(1), -pixelsDown(1));
    const int width = object.width(), height = object.height();
    switch (style()) {
    case buttonStyle::rounded: {
        constexpr int sixPixels = 90;
        const int cut = std::min(width / std::max(utilities::FMPXTTOCXT(sixPixels), 1),
                                 height / std::max(utilities::FMPYTTOCYT(sixPixels), 1));
        // Starts again from the whole button, as the inset of one pixel made above doesn't apply
        // here. The smaller quotient serves both directions, so the border is equally thick on all
        // sides.
        inner = object;
        platform::InflateRect(inner, -cut, -cut);
        break;
    }
    case buttonStyle::shadowed:
        // The shadow never takes more than a quarter. If four pixels are 60 units, a width of 100
        // gives up 25 and a width of 400 gives up 60.
        if (width >= pixelsAcross(4)) inner.right -= std::min(pixelsAcross(4), width / 4);
        if (height >= pixelsDown(4)) inner.bottom -= std::min(pixelsDown(4), height / 4);
        break;
    // With the pixel taken above, the insets are 3 on all sides, or 4 at the left and top and 1 at
    // the right and bottom for a flat button that is inverted. That moves its face towards the
    // lower right.
    case buttonStyle::pushButton:
        if (!isModern && isInverted)
            inner.left += pixelsAcross(3), inner.top += pixelsDown(3);
        else
            platform::InflateRect(inner, -pixelsAcross(2), -pixelsDown(2));
        break;
    }
}

// A single "&" marks the next character as the key of the button and takes no room, "&&" is one "&".
void ButtonLayout::fitCaption() {
    const auto count = static_cast<int>(caption.size());
    if (!count) return;
    const bool is3D = style() == buttonStyle::checkBox3D || style() == buttonStyle::radioButton3D;
    const bool isBesideMark = isCheckStyle(style()) || style() == buttonStyle::label;
    // A graphic that stretches takes nothing here, because stretchGraphic later gives it what the
    // caption leaves.
    const int taken =
        isBesideMark && !stretches && mark.width() ? mark.width() + pixelsAcross(is3D ? 6 : 4) : 0;
    const int available = inner.width() - taken;
    // A label starts with eight pixels, which become part of the width of its text too.
    int width = style() == buttonStyle::label ? pixelsAcross(8) : 0, marks = 0, at = 0;
    for (; at < count; ++at) {
        if (caption[static_cast<size_t>(at)] == '&') {
            ++marks;
            // A lone "&" at the end has no character to mark. It is passed over, so that it
            // doesn't count as overflow.
            if (++at == count) break;
        }
        const int wider = width + font.widths[static_cast<unsigned char>(caption[static_cast<size_t>(at)])];
        if (wider > available) break;
        width = wider;
    }
    const int lineHeight = font.ascent + font.descent;
    const bool isTooLow = inner.height() < lineHeight;
    // If only marks were passed, no letter fits. For "&File" without any room the loop stops at 1
    // with one mark, so nothing is shown and the overflow is 4.
    shown = at == marks && !isTooLow ? 0 : at;
    overflow = isTooLow ? count - marks : count - at;
    text = {0, 0, width + font.overhang, lineHeight};
}

// Graphic and caption stand in the middle together. Where they have no room, the one that comes second keeps
// its size.
void ButtonLayout::placeInside() {
    if (graphic && !shown) text = {};
    const int gap = shown ? 2 : 0;
    stretchGraphic(inner, gap);
    center(text, inner);
    center(mark, inner);
    const int across = pixelsAcross(gap), down = pixelsDown(gap);
    const int width = mark.width() + across + text.width(), height = mark.height() + down + text.height();
    // The sum of both sizes was taken before the graphic shrinks below. If it exceeds the room,
    // the pair starts at the edge.
    const int left = inner.left + std::max(inner.width() - width, 0) / 2,
              top = inner.top + std::max(inner.height() - height, 0) / 2;
    switch (graphic && shown ? position() : captionPosition::center) {
    case captionPosition::center: break;
    case captionPosition::top:
        moveY(text, top);
        moveY(mark, std::min(text.bottom + down, inner.bottom));
        break;
    case captionPosition::left:
        moveX(text, left);
        moveX(mark, std::min(text.right + across, inner.right));
        break;
    case captionPosition::right:
        // The graphic gives way to the caption here. In a room of 100 with a gap of 2, a caption
        // of 80 cuts a graphic of 40 down to 18: it lies at 0 to 18 and the caption at 20 to 100.
        mark.right = mark.left + std::clamp(inner.width() - across - text.width(), 0, mark.width());
        moveX(mark, left);
        moveX(text, mark.right + across);
        break;
    default:
        mark.bottom = mark.top + std::clamp(inner.height() - down - text.height(), 0, mark.height());
        moveY(mark, top);
        moveY(text, mark.bottom + down);
    }
    // The modern look keeps its border in place while inverted, so the contents move by a pixel to
    // show it.
    if (isModern && style() == buttonStyle::pushButton && isInverted) {
        platform::OffsetRect(text, pixelsAcross(1), pixelsDown(1));
        platform::OffsetRect(mark, pixelsAcross(1), pixelsDown(1));
    }
    text = clipped(text, inner);
    mark = clipped(mark, inner);
}

void ButtonLayout::placeBesideMark() {
    const bool isLabel = style() == buttonStyle::label;
    const bool is3D = style() == buttonStyle::checkBox3D || style() == buttonStyle::radioButton3D;
    const int gap = shown && (!isLabel || graphic) ? is3D ? 6 : 4 : 0;
    stretchGraphic(object, gap);
    center(text, object);
    center(mark, object);
    // Something wider than the button starts at its left edge, so that clipping cuts the end of a
    // caption and not its beginning.
    const auto atRight = [&](const PageRect &rect) {
        return std::max(object.right - rect.width(), object.left);
    };
    const auto atBottom = [&](const PageRect &rect) {
        return std::max(object.bottom - rect.height(), object.top);
    };

    if (isLabel) { // the caption goes where the position says, a graphic to its other side
        switch (position()) {
        case captionPosition::top:
            moveY(text, object.top);
            moveY(mark, text.bottom + pixelsDown(gap));
            break;
        case captionPosition::bottom:
            moveY(text, atBottom(text));
            moveY(mark, std::max(text.top - pixelsDown(gap) - mark.height(), object.top));
            break;
        case captionPosition::right:
            moveX(text, atRight(text));
            moveX(mark, std::max(text.left - pixelsAcross(gap) - mark.width(), object.left));
            break;
        case captionPosition::center: break;
        default: moveX(text, object.left); moveX(mark, text.right + pixelsAcross(gap));
        }
    } else {
        // Here the mark gets its place at the edge first and the caption follows from it, the
        // reverse of a label. The position still names the side of the caption.
        switch (position()) {
        case captionPosition::top:
            moveY(mark, atBottom(mark));
            moveY(text, std::max(mark.top - pixelsDown(gap) - text.height(), object.top));
            break;
        case captionPosition::bottom:
            moveY(mark, object.top);
            moveY(text, mark.bottom + pixelsDown(gap));
            break;
        case captionPosition::left:
            moveX(mark, atRight(mark));
            moveX(text, std::max(mark.left - pixelsAcross(gap) - text.width(), object.left));
            break;
        case captionPosition::center: break;
        default: moveX(mark, object.left); moveX(text, mark.right + pixelsAcross(gap));
        }
    }
    text = clipped(text, object);
    mark = clipped(mark, object);
}

// A modern push button frames its whole face. Others frame the caption with a pixel around it or,
// if no letter is shown, the mark.
PageRect ButtonLayout::focus() const {
    const bool fillsButton = isModern && style() == buttonStyle::pushButton;
    PageRect rect = fillsButton ? inner : shown ? text : mark;
    if (!fillsButton && shown) platform::InflateRect(rect, pixelsAcross(1), pixelsDown(1));
    return clipped(rect, inner);
}

} // namespace engine
