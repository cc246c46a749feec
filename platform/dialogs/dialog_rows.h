// The rows of a dialog as the layout reads them: what kind of control each is, by its class and the words of
// its style.
#pragma once

#include "platform/dialogs.h"

#include <string_view>
#include <vector>

namespace platform {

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
    std::string_view text, style;

    bool says(std::string_view word) const { return style.find(word) != style.npos; }
    // The number in "at most 6 characters" and "6 characters are read"; 0: there is none.
    int characters() const { return numberBefore(" characters"); }
    // Takes no room of its own: another control's, or none.
    bool isApart() const;

private:
    int numberBefore(std::string_view word) const;
};

LayoutRow readRow(const DialogRow &row, int index);
uint32_t styleOf(const LayoutRow &row);
// Sets of radio buttons, and the push buttons that end the dialog, are groups for the arrow keys. All other
// controls stand alone.
void markGroups(const std::vector<LayoutRow> &rows, std::vector<DialogControl> &controls);
// Radio buttons whose ids lie far apart belong to different sets.
bool sameSet(int id, int other);

} // namespace platform
