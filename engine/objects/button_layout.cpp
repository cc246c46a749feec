#include "engine/objects/button_layout.h"

#include "engine/books/book_file.h"
#include "engine/classes/class_table.h"
#include "engine/classes/near_text.h"
#include "engine/display/painting.h"
#include "engine/engine_start.h"
#include "engine/text/formats.h"
#include "utilities/units.h"

#include <algorithm>

namespace engine {
namespace {

const FontTableEntry &fontOf(const data::Button &button) {
    BookFile *const book = bookOfObject(&button);
    return FontEntry(book ? FormatFontIndex(*book->record, button.format) : 0);
}

void center(PageRect &rect, const PageRect &in) {
    platform::OffsetRect(rect, in.left + (in.width() - rect.width()) / 2 - rect.left,
                         in.top + (in.height() - rect.height()) / 2 - rect.top);
}
PageRect clipped(const PageRect &rect, const PageRect &to) {
    PageRect both;
    platform::IntersectRect(both, rect, to);
    return both;
}

} // namespace

ButtonLayout::ButtonLayout(const data::Button &button)
    : button(button), font(fontOf(button)), caption(nearText(&button, button.caption)),
      isModern(hasModernLook(button)) {
    object = onPage(button.bounds);
    object.right += pixelsAcross(1);
    object.bottom += pixelsDown(1);
    takeBorder();
    // The mark is as high as the letters.
    if (isCheckStyle(style())) mark = {0, 0, font.ascent, font.ascent};
    fitCaption();
    if (isCheckStyle(style()) || style() == buttonStyle::label)
        placeBesideMark();
    else
        placeInside();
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
        inner = object;
        platform::InflateRect(inner, -cut, -cut);
        break;
    }
    case buttonStyle::shadowed:
        if (width >= pixelsAcross(4)) inner.right -= std::min(pixelsAcross(4), width / 4);
        if (height >= pixelsDown(4)) inner.bottom -= std::min(pixelsDown(4), height / 4);
        break;
    case buttonStyle::pushButton:
        if (!isModern && is(buttonFlag::inverted))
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
    const int available = inner.width() - (mark.width() ? mark.width() + pixelsAcross(is3D ? 6 : 4) : 0);
    int width = style() == buttonStyle::label ? pixelsAcross(8) : 0, marks = 0, at = 0;
    for (; at < count; ++at) {
        if (caption[static_cast<size_t>(at)] == '&') {
            ++marks;
            if (++at == count) break;
        }
        const int wider = width + font.widths[static_cast<unsigned char>(caption[static_cast<size_t>(at)])];
        if (wider > available) break;
        width = wider;
    }
    const int lineHeight = font.ascent + font.descent;
    const bool isTooLow = inner.height() < lineHeight;
    shown = at == marks && !isTooLow ? 0 : at;
    overflow = isTooLow ? count - marks : count - at;
    text = {0, 0, width + font.overhang, lineHeight};
}

void ButtonLayout::placeInside() {
    center(text, inner);
    if (isModern && style() == buttonStyle::pushButton && is(buttonFlag::inverted))
        platform::OffsetRect(text, pixelsAcross(1), pixelsDown(1));
    text = clipped(text, inner);
}

void ButtonLayout::placeBesideMark() {
    const bool isLabel = style() == buttonStyle::label;
    const bool is3D = style() == buttonStyle::checkBox3D || style() == buttonStyle::radioButton3D;
    const int gap = shown && !isLabel ? is3D ? 6 : 4 : 0;
    center(text, object);
    center(mark, object);
    const auto moveX = [](PageRect &rect, int left) { platform::OffsetRect(rect, left - rect.left, 0); };
    const auto moveY = [](PageRect &rect, int top) { platform::OffsetRect(rect, 0, top - rect.top); };
    const auto atRight = [&](const PageRect &rect) {
        return std::max(object.right - rect.width(), object.left);
    };
    const auto atBottom = [&](const PageRect &rect) {
        return std::max(object.bottom - rect.height(), object.top);
    };

    if (isLabel) { // has no mark: the caption goes where the position says
        switch (position()) {
        case captionPosition::top: moveY(text, object.top); break;
        case captionPosition::bottom: moveY(text, atBottom(text)); break;
        case captionPosition::right: moveX(text, atRight(text)); break;
        case captionPosition::center: break;
        default: moveX(text, object.left);
        }
    } else {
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

PageRect ButtonLayout::focus() const {
    const bool fillsButton = isModern && style() == buttonStyle::pushButton;
    PageRect rect = fillsButton ? inner : shown ? text : mark;
    if (!fillsButton && shown) platform::InflateRect(rect, pixelsAcross(1), pixelsDown(1));
    return clipped(rect, inner);
}

} // namespace engine
