// The styles of a record: line style and fill pattern with their colours, wherever its class keeps them.
//
// Page objects have them, and backgrounds a pattern. While a record is shown somewhere it also holds the pen
// and the brush for them (it is realised); the handles in it mean nothing in a file.
#pragma once

#include "engine/classes/class_table.h"
#include "engine/display/pens_and_brushes.h"

namespace engine {

// What the class of a record says about it; nothing at all for a class that its book doesn't know.
const ClassRow &classFacts(const void *record);

struct Style {
    uint8_t penIndex = 0, pattern = 0; // 0: the class has none
    ColorRef stroke = 0, fill = 0;
};

// Points into the record, and holds only as long as that stays where it is.
struct RecordStyles {
    explicit RecordStyles(void *record) : RecordStyles(record, classFacts(record)) {}
    RecordStyles(void *record, const data::ObjectClass &facts);

    // Damaged numbers read as a thin line and a plain fill.
    Style get() const;

    uint8_t *penIndex = nullptr, *pattern = nullptr; // null: the class has none
    data::Stored<uint16_t> *pen = nullptr, *brush = nullptr;
    data::StoredColor *stroke = nullptr, *fill = nullptr;
};

constexpr ColorRef colorOf(data::StoredColor color) {
    return platform::RGB(color.red, color.green, color.blue);
}
constexpr data::StoredColor storedColor(ColorRef color) {
    return {static_cast<uint8_t>(color), static_cast<uint8_t>(color >> 8), static_cast<uint8_t>(color >> 16),
            0};
}

// Takes pen and brush into the record. Status 33: there are none, and it holds neither.
bool lockStyles(CallRecord &call, const RecordStyles &styles);
void unlockStyles(const RecordStyles &styles);

// Both leave the record as it was when they fail. Status 54: no such line style or pattern; 33: no pen or
// brush for it.
bool SetObjectPenAndPattern(CallRecord &call, void *record, int penIndex, int pattern);
bool SetObjectColor(CallRecord &call, void *record, ColorRef color, bool isStroke);

} // namespace engine
