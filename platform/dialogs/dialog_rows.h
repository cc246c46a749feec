// The rows of a dialog as the layout reads them: what kind of control each is, by its class and style.
#pragma once

#include "platform/dialogs.h"

#include <string_view>
#include <vector>

namespace platform {

namespace dialogStyle = data::dialogStyle;

enum class ControlKind {
    label,
    text,
    value, // a static control that the program fills
    paragraph,
    icon,
    line,
    field,
    list,
    comboBox,
    openCombo, // its list always shows
    check,
    radio,
    push,
    group,
    picture, // a button with a bitmap
    editor   // any other class
};

struct LayoutRow {
    int index; // of the control in the template
    int id;
    ControlKind kind;
    std::string_view text;
    uint32_t style;
    int limit; // characters of a field; 0: any number

    bool is(uint32_t bits) const { return style & bits; }
    bool isShort() const { return limit && limit <= 8; }
};

LayoutRow readRow(const DialogRow &row, int index);
uint32_t styleOf(const LayoutRow &row);
// Sets of radio buttons, and the push buttons that end the dialog, are groups for the arrow keys. All other
// controls stand alone.
void markGroups(const std::vector<LayoutRow> &rows, std::vector<DialogControl> &controls);
// Radio buttons whose ids lie far apart belong to different sets.
bool sameSet(int id, int other);

} // namespace platform
