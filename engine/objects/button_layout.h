// Where the parts of a button lie, and how many letters of its caption have room.
//
// All lengths are page units. A button measures itself anew each time: its record, its book and its font say
// everything.
#pragma once

#include "data/records.h"
#include "engine/books/page_geometry.h"
#include "engine/text/fonts.h"

#include <string_view>

namespace engine {

namespace buttonStyle { // Button::borderStyle
inline constexpr uint8_t none = 1, rectangle = 2, rounded = 3, shadowed = 4, checkBox = 5, radioButton = 6,
                         pushButton = 7, checkBox3D = 8, radioButton3D = 9, label = 10;
}
namespace buttonFlag { // Button::buttonFlags
inline constexpr uint8_t enabled = 1, highlight = 2, inverted = 4, excludedFromTab = 8, checked = 0x10;
}
namespace captionPosition { // the upper three bits of them
inline constexpr uint8_t automatic = 0, top = 1, bottom = 2, left = 3, right = 4, center = 5;
}

constexpr bool isRadioStyle(uint8_t style) {
    return style == buttonStyle::radioButton || style == buttonStyle::radioButton3D;
}
// Styles with a mark that is checked or not.
constexpr bool isCheckStyle(uint8_t style) {
    return style == buttonStyle::checkBox || style == buttonStyle::checkBox3D || isRadioStyle(style);
}

// Also while it is held.
bool isShownInverted(const data::Button &button);
// The slot that a button shows in its present state, or null.
const data::GraphicSlot *shownGraphic(const data::Button &button);

struct ButtonLayout {
    explicit ButtonLayout(const data::Button &button);

    const data::Button &button;
    const FontTableEntry &font;
    std::string_view caption;
    bool isModern = false; // the three-dimensional look of the book, not the flat one
    const bool isInverted;

    PageRect object; // with the last pixel at its right and lower side
    PageRect inner;  // inside of the border
    PageRect text;   // where the caption is drawn
    PageRect mark;   // graphic, box or circle; empty without one
    // Which of its graphics it shows now; null: none.
    const data::GraphicSlot *graphic = nullptr;
    bool stretches = false; // the graphic fills the room that it has
    int shown = 0;          // characters of the caption that fit, with the marks of mnemonics
    int overflow = 0;       // that don't

    bool is(uint8_t flag) const { return button.buttonFlags & flag; }
    uint8_t style() const { return button.borderStyle; }
    int position() const { return button.buttonFlags >> 5; } // of the caption
    // What shows that the button has the focus.
    PageRect focus() const;

private:
    void chooseGraphic();
    void stretchGraphic(const PageRect &room, int gap);
    void takeBorder();
    void fitCaption();
    void placeInside();
    void placeBesideMark();
};

} // namespace engine
