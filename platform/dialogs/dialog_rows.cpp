/*
 * Turns the rows of a dialog into kinds of control and into window styles. readRow settles the
 * kind of a row from its class and style bits, and styleOf builds the style from that kind.
 * markGroups comes last, because it adds its bits to styles that are already in the finished
 * controls. It pairs rows and controls by position.
 */
#include "platform/dialogs/dialog_rows.h"

#include "platform/controls.h"

#include <cstdlib>

namespace platform {

namespace {

using Kind = ControlKind;

// The limit itself still counts as near: ids 100 and 120 make one set, 100 and 121 do not.
constexpr int farApart = 20;

// The first test that fits wins, so the order matters: a static control with both the icon and the
// severalLines bit is an icon. "Name:" becomes a label even without the label bit, because of its
// colon.
Kind kindOf(const DialogRow &row) {
    const auto is = [&](uint32_t bits) { return (row.style & bits) != 0; };
    const std::string_view name = row.windowClass;
    if (name == "Static") {
        if (is(dialogStyle::icon)) return Kind::icon;
        if (is(dialogStyle::separatorLine)) return Kind::line;
        if (is(dialogStyle::severalLines)) return Kind::paragraph;
        if (row.text.empty()) return Kind::value;
        return is(dialogStyle::label) || row.text.ends_with(':') ? Kind::label : Kind::text;
    }
    if (name == "Button") {
        if (is(dialogStyle::groupBox)) return Kind::group;
        if (is(dialogStyle::radioButton)) return Kind::radio;
        return is(dialogStyle::checkBox) ? Kind::check : Kind::push;
    }
    if (name == "Edit" || name == "ScrollBar") return Kind::field;
    if (name == "ListBox") return Kind::list;
    if (name == "ComboBox") return is(dialogStyle::simple) ? Kind::openCombo : Kind::comboBox;
    return is(dialogStyle::bitmap) ? Kind::picture : Kind::editor;
}

uint32_t listStyle(const LayoutRow &row) {
    // Tab stops do no harm to texts without tabs.
    uint32_t style = LBS_NOTIFY | LBS_USETABSTOPS;
    style |= row.is(dialogStyle::severalColumns) ? LBS_MULTICOLUMN | WS_HSCROLL : WS_VSCROLL;
    // The variableHeight bit has no effect unless ownerDrawn is set too.
    if (row.is(dialogStyle::ownerDrawn))
        style |= row.is(dialogStyle::variableHeight) ? LBS_OWNERDRAWVARIABLE : LBS_OWNERDRAWFIXED;
    if (row.is(dialogStyle::multipleSelection)) style |= LBS_MULTIPLESEL;
    if (row.is(dialogStyle::extendedSelection)) style |= LBS_EXTENDEDSEL;
    return style;
}

uint32_t classStyle(const LayoutRow &row) {
    constexpr uint32_t combo = WS_TABSTOP | WS_VSCROLL | CBS_AUTOHSCROLL;
    switch (row.kind) {
    case Kind::label: return SS_LEFT;
    case Kind::text:
    case Kind::value:
    case Kind::paragraph: return SS_NOPREFIX;
    case Kind::icon: return SS_ICON;
    case Kind::line: return SS_BLACKRECT;
    case Kind::field: return WS_TABSTOP | WS_BORDER | ES_AUTOHSCROLL;
    case Kind::list: return WS_TABSTOP | WS_BORDER | listStyle(row);
    case Kind::comboBox: return combo | (row.is(dialogStyle::dropDownList) ? CBS_DROPDOWNLIST : CBS_DROPDOWN);
    case Kind::openCombo: return combo | CBS_SIMPLE;
    case Kind::check: return WS_TABSTOP | BS_AUTOCHECKBOX;
    // No WS_TABSTOP here: markGroups gives it to the first button of a set.
    case Kind::radio: return BS_AUTORADIOBUTTON;
    case Kind::push:
        return WS_TABSTOP | (row.is(dialogStyle::defaultPushButton) ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON);
    case Kind::group: return BS_GROUPBOX;
    case Kind::picture: return WS_TABSTOP;
    case Kind::editor: return WS_TABSTOP | WS_BORDER;
    }
    return 0;
}

} // namespace

// The text is a view, so its characters must outlive the LayoutRow.
LayoutRow readRow(const DialogRow &row, int index) {
    return {index, row.control, kindOf(row), row.text, row.style, row.limit};
}

uint32_t styleOf(const LayoutRow &row) {
    uint32_t style = classStyle(row);
    if (!row.is(dialogStyle::hidden)) style |= WS_VISIBLE;
    if (row.is(dialogStyle::disabled)) style |= WS_DISABLED;
    return style;
}

bool sameSet(int id, int other) {
    return std::abs(id - other) <= farApart;
}

// Needs a control for every row, in the same order. A run of push buttons gets WS_GROUP on its
// first one, since the inner loop skips the rest.
void markGroups(const std::vector<LayoutRow> &rows, std::vector<DialogControl> &controls) {
    for (size_t i = 0; i < rows.size(); ++i) {
        controls[i].style |= WS_GROUP;
        if (rows[i].kind == Kind::push) {
            while (i + 1 < rows.size() && rows[i + 1].kind == Kind::push) ++i;
        } else if (rows[i].kind == Kind::radio) {
            controls[i].style |= WS_TABSTOP; // leads into the set
            // Fields may stand between the buttons of a set.
            size_t last = i;
            // Compares with the last button found, not the first, so ids 10, 30 and 50 form one
            // set. Rows between its buttons are skipped and get no WS_GROUP. A group box ends the
            // search.
            for (size_t next = i + 1; next < rows.size() && rows[next].kind != Kind::group; ++next)
                if (rows[next].kind == Kind::radio && sameSet(rows[next].id, rows[last].id)) last = next;
            i = last;
        }
    }
}

} // namespace platform
