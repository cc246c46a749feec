// Print Report: which record fields of which pages, and how they stand.
#include "app/print/dialogs.h"

#include "app/print/report_fields.h"
#include "app/print/settings.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/dialogs.h"
#include "platform/controls.h"
#include "platform/windows.h"

#include <algorithm>
#include <utility>

namespace app {
namespace {

using data::PrintField;
using platform::Window;

// The buttons for one to four groups across have ids in a row, 2607 to 2610, and the code counts
// with that. The values of printRange serve as ids of radio buttons too, so none of these may be
// renumbered without the dialog's template.
constexpr int availableList = 2604, addButton = 2616, removeButton = 2615, clearButton = 2617,
              chosenList = 2614, columnsButton = 2605, groupsButton = 2606, groupsAcrossBox = 2619,
              firstGroups = 2607, lastGroups = 2610, whereEdit = 2613, whereButton = 2612,
              printerLabel = 2715, previewButton = 2611, optionsButton = 2620, headerButton = 2621,
              footerButton = 2622, setupButton = 2718;

// What the dialog works on: fields and style reach the settings only in take, so Cancel leaves
// those as they were. A field stands in available or in chosen, not in both. runPrintReport fills
// the first four members by their order, and book is made from program, which must stand before
// it.
struct ReportDialog {
    Program &program;
    bool comesBack;
    std::vector<PrintField> available, chosen;
    int range = printRange::background;
    bool hasGroups = false;
    int groupsAcross = 1;
    const PrintedBook book{program};
};

// Fills a list anew. moveField takes the number of a line as an index into the vector, so both
// have to keep the same order.
void showList(Window window, int list, const std::vector<PrintField> &fields, size_t selected) {
    SendDlgItemMessage(window, list, platform::LB_RESETCONTENT, 0, 0);
    for (const PrintField &field : fields)
        SendDlgItemMessage(window, list, platform::LB_ADDSTRING, 0,
                           std::string(std::string_view(field.name)).c_str());
    if (!fields.empty())
        SendDlgItemMessage(window, list, platform::LB_SETCURSEL,
                           static_cast<int64_t>(std::min(selected, fields.size() - 1)), 0);
}
void enableButtons(Window window, const ReportDialog &dialog) {
    EnableWindow(GetDlgItem(window, addButton), !dialog.available.empty());
    for (const int id : {removeButton, clearButton, previewButton, static_cast<int>(platform::IDOK)})
        EnableWindow(GetDlgItem(window, id), !dialog.chosen.empty());
}

// The selected field goes to the end of the other list, and its neighbour is selected.
void moveField(Window window, ReportDialog &dialog, bool isAdded) {
    auto &from = isAdded ? dialog.available : dialog.chosen, &to = isAdded ? dialog.chosen : dialog.available;
    const int fromList = isAdded ? availableList : chosenList, toList = isAdded ? chosenList : availableList;
    // Without a selection the list answers -1, which becomes the largest size_t; so the test below
    // catches it, together with an empty list.
    const auto line = static_cast<size_t>(SendDlgItemMessage(window, fromList, platform::LB_GETCURSEL, 0, 0));
    if (line >= from.size()) return;
    to.push_back(from[line]);
    from.erase(from.begin() + static_cast<ptrdiff_t>(line));
    showList(window, fromList, from, line);
    showList(window, toList, to, to.size() - 1);
    enableButtons(window, dialog);
}
void clearFields(Window window, ReportDialog &dialog) {
    // exchange empties chosen before the loop, and its old content lives on until the loop ends.
    // The fields go behind those already available, not back to where they stood.
    for (const PrintField &field : std::exchange(dialog.chosen, {})) dialog.available.push_back(field);
    showList(window, availableList, dialog.available, 0);
    showList(window, chosenList, dialog.chosen, 0);
    enableButtons(window, dialog);
}

// In columns no number of groups is checked, but groupsAcross is kept, so a change back to groups
// shows it again: 3 checks id 2607 + 3 - 1 = 2609.
void chooseStyle(Window window, ReportDialog &dialog, bool hasGroups) {
    dialog.hasGroups = hasGroups;
    CheckRadioButton(window, columnsButton, groupsButton, hasGroups ? groupsButton : columnsButton);
    EnableWindow(GetDlgItem(window, groupsAcrossBox), hasGroups);
    for (int id = firstGroups; id <= lastGroups; ++id) {
        EnableWindow(GetDlgItem(window, id), hasGroups);
        CheckDlgButton(window, id, hasGroups && id == firstGroups + dialog.groupsAcross - 1);
    }
}
void chooseRange(Window window, ReportDialog &dialog, int range) {
    dialog.range = range;
    CheckRadioButton(window, printRange::thisPage, printRange::background, range);
}

void open(Window window, ReportDialog &dialog) {
    const PrintSettings &settings = printSettings(dialog.program);
    // One more: whoever writes too much is told, and nothing is cut.
    SendDlgItemMessage(window, whereEdit, platform::EM_LIMITTEXT, longestCondition + 1, 0);
    SetDlgItemText(window, whereEdit, settings.conditions);
    const int stored = settings.values.reportRange;
    // If comesBack is false, conditions in the book are offered at once. Otherwise they count only
    // if the stored range used them, so another range chosen with the text still there is kept.
    const bool isWhere = !settings.conditions.empty() && (!dialog.comesBack || stored == printRange::where);
    chooseRange(window, dialog,
                isWhere                          ? printRange::where
                : stored == printRange::thisPage ? printRange::thisPage
                                                 : printRange::background);
    // Has to come before chooseStyle, which checks the button for this number.
    dialog.groupsAcross = settings.values.groupsAcross;
    chooseStyle(window, dialog, settings.values.style == printStyle::groups);
    showList(window, availableList, dialog.available, 0);
    showList(window, chosenList, dialog.chosen, 0);
    enableButtons(window, dialog);
    SetDlgItemText(window, printerLabel, printerLine());
}

// False: the conditions are none, and the dialog stays.
bool take(Window window, ReportDialog &dialog) {
    const std::string where = GetDlgItemText(window, whereEdit);
    // Text is checked even if another range is chosen. This is the one step that can refuse, so it
    // comes first: after a refusal the style and the fields in the settings are untouched.
    if ((dialog.range == printRange::where || !where.empty()) && !takeConditions(dialog.program, where)) {
        platform::SetFocus(GetDlgItem(window, whereEdit));
        return false;
    }
    setPrintStyle(dialog.program, dialog.hasGroups ? printStyle::groups : printStyle::columns);
    setPrintGroupsAcross(dialog.program, dialog.groupsAcross);
    setPrintFields(dialog.program, dialog.chosen);
    return true;
}

platform::LResult PRINTREPORTDIALOGPROC(Window window, unsigned message, platform::WParam wParam,
                                        platform::LParam lParam) {
    using namespace platform;
    if (message == WM_INITDIALOG) {
        // Must be set before open: filling the edit field can send WM_COMMAND back here at once,
        // and that branch reads the record from the window.
        SetWindowLong(window, DWL_USER, lParam);
        open(window, *lParam.to<ReportDialog>());
        return 1;
    }
    if (message != WM_COMMAND) return 0;
    auto &dialog = *dialogRecord<ReportDialog>(window);
    const int id = wParam.lo(), news = lParam.hi();
    switch (id) {
    case IDOK:
    case previewButton:
        // take runs only if endWithoutBook answers false. The id given to EndDialog tells
        // runPrintReport whether to print or to preview; Cancel gives 0, which is neither.
        if (!endWithoutBook(window, dialog.book) && take(window, dialog)) EndDialog(window, id);
        return 1;
    case IDCANCEL: EndDialog(window, 0); return 1;
    case addButton: moveField(window, dialog, true); return 1;
    case removeButton: moveField(window, dialog, false); return 1;
    case clearButton: clearFields(window, dialog); return 1;
    case availableList:
    case chosenList:
        if (news == LBN_DBLCLK) moveField(window, dialog, id == availableList);
        return 1;
    case columnsButton:
    case groupsButton: chooseStyle(window, dialog, id == groupsButton); return 1;
    case printRange::thisPage:
    case printRange::background:
    case printRange::where: chooseRange(window, dialog, id); return 1;
    case whereEdit:
        // The focus tells typing from text that open puts in, which must not disturb the range
        // chosen there.
        if (news == EN_CHANGE && GetFocus() == GetDlgItem(window, id))
            chooseRange(window, dialog, printRange::where);
        return 1;
    case whereButton:
        if (const auto clause = runDefineWhere(dialog.program, GetDlgItemText(window, whereEdit))) {
            SetDlgItemText(window, whereEdit, *clause);
            chooseRange(window, dialog, printRange::where);
        }
        return 1;
    case optionsButton: runPrintOptions(dialog.program, PrintOptions::report); return 1;
    case headerButton:
    case footerButton: runSheetTextDialog(dialog.program, id == footerButton); return 1;
    case setupButton:
        runPrinterSetup(dialog.program);
        SetDlgItemText(window, printerLabel, printerLine());
        return 1;
    default:
        if (id < firstGroups || id > lastGroups) return 0;
        dialog.groupsAcross = id - firstGroups + 1;
        chooseStyle(window, dialog, true);
        return 1;
    }
}

} // namespace

PagesAnswer runPrintReport(Program &program, bool comesBack) {
    constexpr uint16_t noRecordFields = 92;
    const Viewer &shown = program.viewers.current();
    ReportDialog dialog{program, comesBack, recordFieldsOf(shown.background), {}};
    if (dialog.available.empty()) {
        showError(noRecordFields, platform::MB_OK | platform::MB_ICONEXCLAMATION);
        return {};
    }
    // Needs the full list, in which the stored fields are looked up. What it returns has the ids
    // of today, so the next step can take the chosen ones out of available by id.
    dialog.chosen = fieldsOfReport(dialog.available, printSettings(program).fields);
    std::erase_if(dialog.available, [&](const PrintField &field) {
        return std::ranges::any_of(dialog.chosen, [&](const PrintField &one) { return one.id == field.id; });
    });
    const int64_t button = runDialog(program, platform::systemDialog(726), PRINTREPORTDIALOGPROC, &dialog);
    if (button != platform::IDOK && button != previewButton) return {};

    engine::CallRecord own;
    const int current = CDBQUERYVALUE(own, shown.page).position,
              last = static_cast<int>(CDBGETVALUE(own, shown.book, engine::property::pageCount)) - 1;
    const bool isOne = dialog.range == printRange::thisPage;
    PageRange range{isOne ? current : 0, isOne ? current : last, shown.page};
    if (dialog.range == printRange::where) range.conditions = printSettings(program).conditions;
    // take has stored a report style by now, so setPrintRange puts the range into reportRange and
    // leaves pageRange alone.
    setPrintRange(program, dialog.range, range.first, range.last, true);
    return {button == platform::IDOK ? PrintAnswer::print : PrintAnswer::preview, range};
}

} // namespace app
