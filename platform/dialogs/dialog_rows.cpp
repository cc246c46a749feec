#include "platform/dialogs/dialog_rows.h"

#include "platform/controls.h"

#include <cstdlib>

namespace platform {

namespace {

using Kind = ControlKind;

constexpr int farApart = 20;

Kind kindOf(const LayoutRow &row, std::string_view windowClass) {
    if (windowClass == "Static") {
        if (row.says("icon")) return Kind::icon;
        if (row.says("separator line")) return Kind::line;
        if (row.says("several lines")) return Kind::paragraph;
        if (row.text.empty()) return Kind::value;
        return row.says("label") || row.text.ends_with(':') ? Kind::label : Kind::text;
    }
    if (windowClass == "Button") {
        if (row.says("group box")) return Kind::group;
        if (row.says("radio")) return Kind::radio;
        return row.says("check box") ? Kind::check : Kind::push;
    }
    if (windowClass == "Edit" || windowClass == "ScrollBar") return Kind::field;
    if (windowClass == "ListBox") return Kind::list;
    if (windowClass == "ComboBox") return row.says("simple") ? Kind::openCombo : Kind::comboBox;
    return row.says("bitmap") ? Kind::picture : Kind::editor;
}

uint32_t listStyle(const LayoutRow &row) {
    constexpr std::pair<std::string_view, uint32_t> words[] = {
        {"owner-drawn, variable", LBS_OWNERDRAWVARIABLE},
        {"owner-drawn, several", LBS_OWNERDRAWFIXED},
        {"several columns", LBS_MULTICOLUMN},
        {"multiple selection", LBS_MULTIPLESEL},
        {"extended selection", LBS_EXTENDEDSEL},
        {"tab stop", LBS_USETABSTOPS}};
    uint32_t style = LBS_NOTIFY | (row.says("several columns") ? WS_HSCROLL : WS_VSCROLL);
    for (const auto &[word, bit] : words)
        if (row.says(word)) style |= bit;
    return style;
}

uint32_t classStyle(const LayoutRow &row) {
    switch (row.kind) {
    case Kind::label: return SS_LEFT;
    case Kind::text:
    case Kind::value:
    case Kind::paragraph: return SS_NOPREFIX;
    case Kind::icon: return SS_ICON;
    case Kind::line: return SS_BLACKRECT;
    case Kind::field: return WS_TABSTOP | WS_BORDER | ES_AUTOHSCROLL;
    case Kind::list: return WS_TABSTOP | WS_BORDER | listStyle(row);
    case Kind::comboBox:
        return WS_TABSTOP | WS_VSCROLL | CBS_AUTOHSCROLL |
               (row.says("drop-down list") ? CBS_DROPDOWNLIST : CBS_DROPDOWN);
    case Kind::openCombo: return WS_TABSTOP | WS_VSCROLL | CBS_AUTOHSCROLL | CBS_SIMPLE;
    case Kind::check: return WS_TABSTOP | BS_AUTOCHECKBOX;
    case Kind::radio: return BS_AUTORADIOBUTTON;
    case Kind::push: return WS_TABSTOP | (row.says("default") ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON);
    case Kind::group: return BS_GROUPBOX;
    case Kind::picture: return WS_TABSTOP;
    case Kind::editor: return WS_TABSTOP | WS_BORDER;
    }
    return 0;
}

} // namespace

int LayoutRow::numberBefore(std::string_view word) const {
    const size_t end = style.find(word);
    if (end == style.npos) return 0;
    size_t start = end;
    while (start > 0 && style[start - 1] >= '0' && style[start - 1] <= '9') --start;
    return std::atoi(std::string(style.substr(start, end - start)).c_str());
}

bool LayoutRow::isApart() const {
    if (says("outside") || says("same place") || says("hidden frame") || says("marker")) return true;
    return says("hidden") && kind != Kind::text; // a hidden text marks a place to draw in
}

LayoutRow readRow(const DialogRow &row, int index) {
    LayoutRow read{index, row.control, Kind::text, row.text, row.style};
    read.kind = kindOf(read, row.windowClass);
    return read;
}

uint32_t styleOf(const LayoutRow &row) {
    uint32_t style = classStyle(row);
    if (!row.says("hidden") && !row.says("marker")) style |= WS_VISIBLE;
    if (row.says("disabled at first")) style |= WS_DISABLED;
    return style;
}

bool sameSet(int id, int other) {
    return std::abs(id - other) <= farApart;
}

void markGroups(const std::vector<LayoutRow> &rows, std::vector<DialogControl> &controls) {
    for (size_t i = 0; i < rows.size(); ++i) {
        controls[i].style |= WS_GROUP;
        if (rows[i].kind == Kind::push) {
            while (i + 1 < rows.size() && rows[i + 1].kind == Kind::push) ++i;
        } else if (rows[i].kind == Kind::radio) {
            controls[i].style |= WS_TABSTOP; // leads into the set
            // Fields may stand between the buttons of a set.
            size_t last = i;
            for (size_t next = i + 1; next < rows.size() && rows[next].kind != Kind::group; ++next)
                if (rows[next].kind == Kind::radio && sameSet(rows[next].id, rows[last].id)) last = next;
            i = last;
        }
    }
}

} // namespace platform
