// The properties of the font that an object has, for all classes with one. A class says how to get and set
// it:
//
//     FontDescription fontOf(ButtonRequest button);
//     // What has changed (FontChange). Answers what else of the picture has (namespace change).
//     uint8_t setFont(ButtonRequest button, uint8_t what, const FontDescription &font);
//     using Font = FontProperties<ButtonRequest, fontOf, setFont>;
//     ...
//     shows<property::fontface, Font::face, Font::setFace>,
#pragma once

#include "engine/classes/class_procedures.h"
#include "engine/text/font_lists.h"
#include "engine/text/looks.h"

#include <string>
#include <string_view>

namespace engine {

template<class Object, auto fontOf, auto setFont>
struct FontProperties {
    static std::string face(Object object) { return std::string(std::string_view(fontOf(object).face)); }
    static uint8_t setFace(Object object, std::string_view face) {
        FontDescription font = fontOf(object);
        FontFillFromDisplay(font, face);
        return setFont(object, FontChange::face, font);
    }

    static int size(Object object) { return fontOf(object).height; }
    static uint8_t setSize(Object object, int16_t points) {
        FontDescription font = fontOf(object);
        font.height = FontHeightFromPoints(points);
        return setFont(object, FontChange::size, font);
    }

    static Value style(Object object) { return FontStyleToList(object.call, fontOf(object)); }
    static uint8_t setStyle(Object object, Value list) {
        FontDescription font = fontOf(object);
        return FontStyleFromList(object.call, font, list) ? setFont(object, FontChange::style, font) : 0;
    }

    static int description(Object object, FontDescription *font) {
        if (font) *font = fontOf(object);
        return 1;
    }
    // A whole font, or one attribute with its value.
    static uint8_t setDescription(Object object, const FontDescription *whole, MessageValue attribute) {
        FontDescription font = whole ? *whole : fontOf(object);
        if (!whole) StyleApply(font, attribute.lo(), attribute.hi());
        return setFont(object, whole ? FontChange::all : FontChange::style, font);
    }
};

} // namespace engine
