// What the record of an object of another program says: a text that tells what it is, and the data of that
// program in a large block of the book. A record comes from a file: what it says may be wrong.
#pragma once

#include "data/records.h"
#include "engine/call_record.h"
#include "platform/colours.h"
#include "platform/ole.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

namespace oleFlag { // OleObject::oleFlags
inline constexpr uint8_t tracksSize = 0x01, isShown = 0x04, rgbQuads = 0x08, paletteInvalid = 0x10;
}

namespace oleUpdate { // OleObject::updateType, of links
inline constexpr uint16_t automatic = 115, manual = 116;
}

// As it stands in records and in the property `reference`: type,class,document,item.
struct OleReference {
    std::string type; // a word, of which the first letter counts
    std::string className, document, item;

    // The name of a document may hold commas.
    static OleReference from(std::string_view text);
    static OleReference of(platform::OleType type);
    platform::OleType kind() const;
    std::string text() const;
};
OleReference referenceOf(const data::OleObject &object);
bool setReference(CallRecord &call, data::OleObject &object, const OleReference &reference);

// Empty when there is none.
std::vector<std::byte> oleDataOf(const data::OleObject &object);
// Takes the place of what was there. False, with a status: that stays.
bool storeOleData(CallRecord &call, data::OleObject &object, std::span<const std::byte> data);
void freeOleData(data::OleObject &object);

// Takes the colours of the picture into the record, for the palette of the page.
void storeOleColors(data::OleObject &object, const platform::OleContent &content);
std::vector<platform::ColorRef> colorsOfOle(const data::OleObject &object);

} // namespace engine
