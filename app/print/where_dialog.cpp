// Define Where: puts a condition for record fields together from lists.
#include "app/print/dialogs.h"

#include "app/print/report_fields.h"
#include "app/runtime/run_text.h"
#include "app/runtime/script_errors.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/dialogs.h"
#include "platform/controls.h"
#include "platform/windows.h"

#include <sstream>

namespace app {
namespace {

using platform::Window;

// The kinds are one unbroken range of buttons, and showClause takes their texts by the same
// distance from the first, so buttons and texts must keep the same order.
constexpr int clauseText = 3106, fieldList = 3108, operatorList = 3107, comparisonEdit = 3105,
              compareAs = 3109, firstKind = 3101, lastKind = 3104;

// clause is built anew by showClause at each change of a control; take checks it, and
// runDefineWhere returns it. Lines of the field list are indices into fields.
struct WhereDialog {
    Program &program;
    const std::vector<data::PrintField> fields; // as in their list
    std::string clause;
    std::string before; // what stands in the dialog that has opened this one
};

std::string chosenIn(Window window, int list) {
    const auto line = SendDlgItemMessage(window, list, platform::LB_GETCURSEL, 0, 0);
    if (line < 0) return {};
    // One more than the length, for the zero that the list box writes at the end. The resize below
    // cuts it off again.
    std::string text(
        static_cast<size_t>(SendDlgItemMessage(window, list, platform::LB_GETTEXTLEN, line, 0)) + 1, '\0');
    text.resize(
        static_cast<size_t>(SendDlgItemMessage(window, list, platform::LB_GETTEXT, line, text.data())));
    return text;
}

// As a text of the language: marks inside are doubled.
std::string inMarks(std::string_view text) {
    // The text say "hi" becomes "say ""hi""".
    std::string result = "\"";
    for (const char character : text)
        result += character == '"' ? std::string("\"\"") : std::string(1, character);
    return result + '"';
}

// Only blanks mean an empty text, since an empty box is a mistake. Who has typed the marks, too, gets no
// others.
std::string compared(std::string_view typed) {
    if (typed.find_first_not_of(' ') == typed.npos) return inMarks({});
    // The size is checked so that a single mark doesn't count as both the opening and the closing
    // one. It is then part of the text and gets doubled.
    const bool hasMarks = typed.size() > 1 && typed.front() == '"' && typed.back() == '"';
    return inMarks(hasMarks ? typed.substr(1, typed.size() - 2) : typed);
}

// For the other comparisons a kind can be chosen. For these showClause disables the buttons and
// adds no kind to the clause.
bool takesKind(const std::string &comparison) {
    return comparison != "is in" && comparison != "is not in" && comparison != "contains";
}

// One in a group is not, nor one below another of the same name.
bool isFoundByName(const WhereDialog &dialog, const data::PrintField &field) {
    engine::CallRecord own;
    const engine::Value background = dialog.program.viewers.current().background;
    const auto id = static_cast<uint32_t>(int32_t{field.id});
    // The field is looked up by its id and by its name. Only if both lead to the same object may
    // the clause use the name; otherwise showClause writes the id, which can't mean another field.
    const engine::Reference byId(CDBCREATEGRAPHICREF(own, background, engine::objectClass::RecordField, id)),
        byName(CDBCREATEGRAPHICREF(own, background, engine::objectClass::RecordField,
                                   std::string_view(field.name)));
    return byName && CDBSAMEVALUEP(byId, byName, engine::Sameness::object);
}

// Reads all controls and writes the whole clause, both into the dialog's record and onto the
// screen. Whatever changes a control has to end here, since take compiles the clause as it was
// last written and doesn't read the controls again for it.
void showClause(Window window, WhereDialog &dialog) {
    constexpr uint16_t prefix = 5524, firstKindText = 5516;
    const auto line =
        static_cast<size_t>(SendDlgItemMessage(window, fieldList, platform::LB_GETCURSEL, 0, 0));
    std::string field;
    // With no line selected the number is huge and field stays empty. The clause is then shown
    // unfinished, and take refuses it.
    if (line < dialog.fields.size()) {
        const std::string name(std::string_view(dialog.fields[line].name));
        field = (isFoundByName(dialog, dialog.fields[line])
                     ? inMarks(name)
                     : "ID " + std::to_string(int32_t{dialog.fields[line].id})) +
                ' ';
    }
    const std::string comparison = chosenIn(window, operatorList);
    const bool hasKind = takesKind(comparison);
    for (int kind = firstKind; kind <= lastKind; ++kind) EnableWindow(GetDlgItem(window, kind), hasKind);
    EnableWindow(GetDlgItem(window, compareAs), hasKind);

    // Each part brings its own blank. With a field City that is found by its name, the comparison
    // contains and Par typed, the prefix is followed by "City" contains "Par" and a blank.
    dialog.clause = textOrNumber(prefix) + field + (comparison.empty() ? "" : comparison + ' ') +
                    compared(GetDlgItemText(window, comparisonEdit)) + ' ';
    // A button can stay checked while it is disabled, so hasKind is asked as well.
    for (int kind = firstKind; kind <= lastKind; ++kind)
        if (hasKind && IsDlgButtonChecked(window, kind))
            dialog.clause += textOrNumber(static_cast<uint16_t>(firstKindText + kind - firstKind));
    SetDlgItemText(window, clauseText, dialog.clause);
}

// False: something is missing or wrong, and the dialog stays.
bool take(Window window, WhereDialog &dialog) {
    constexpr uint16_t noComparison = 1242, badSyntax = 4033, replaceIt = 5504;
    // An empty box is refused before anything is compiled, because showClause has turned it into
    // an empty text in marks, which the compiler couldn't tell from blanks typed on purpose.
    if (GetDlgItemText(window, comparisonEdit).empty())
        return refuseControl(window, comparisonEdit, noComparison), false;
    if (chosenIn(window, fieldList).empty()) return refuseControl(window, fieldList, badSyntax), false;
    if (chosenIn(window, operatorList).empty()) return refuseControl(window, operatorList, badSyntax), false;
    // Compiled only to see whether it can be; the code isn't kept. The failure leaves a script
    // error behind, which is reset because the user gets a message at the control instead.
    if (!CompileExpressionText(dialog.program.runtime, dialog.clause)) {
        ResetScriptError(dialog.program.runtime);
        return refuseControl(window, comparisonEdit, badSyntax), false;
    }
    if (dialog.before.empty()) return true;
    // Yes keeps the new clause. No puts the old one back and still closes the dialog as if by OK,
    // so the caller receives what it already had. Cancel returns to the dialog with the new clause
    // untouched.
    const int answer =
        showMessage(replaceIt, platform::MB_YESNOCANCEL | platform::MB_ICONQUESTION, dialog.before);
    if (answer == platform::IDNO) dialog.clause = dialog.before;
    return answer != platform::IDCANCEL;
}

platform::LResult DEFINEWHEREDIALOGPROC(Window window, unsigned message, platform::WParam wParam,
                                        platform::LParam lParam) {
    using namespace platform;
    if (message == WM_INITDIALOG) {
        constexpr uint16_t operators = 5503;
        constexpr int longest = 156;
        // Stored first, because dialogRecord fetches the record from here for each later command.
        SetWindowLong(window, DWL_USER, lParam);
        auto &dialog = *lParam.to<WhereDialog>();
        for (const data::PrintField &field : dialog.fields)
            SendDlgItemMessage(window, fieldList, LB_ADDSTRING, 0,
                               std::string(std::string_view(field.name)).c_str());
        // The comparisons come as one text with commas between them. takesKind compares the chosen
        // line letter by letter, so its three names must match the words in this text.
        std::istringstream words(textOrNumber(operators));
        for (std::string word; std::getline(words, word, ',');)
            SendDlgItemMessage(window, operatorList, LB_ADDSTRING, 0, word.c_str());
        SendDlgItemMessage(window, comparisonEdit, EM_LIMITTEXT, longest, 0);
        // Before showClause, which reads the checked button for the end of the clause.
        CheckRadioButton(window, firstKind, lastKind, firstKind);
        showClause(window, dialog);
        return 1;
    }
    if (message != WM_COMMAND) return 0;
    auto &dialog = *dialogRecord<WhereDialog>(window);
    const int id = wParam.lo(), news = lParam.hi();
    if (id == IDOK) {
        if (take(window, dialog)) EndDialog(window, 1);
    } else if (id == IDCANCEL) {
        EndDialog(window, 0);
    } else if (id >= firstKind && id <= lastKind) {
        // The buttons are checked by hand here, and showClause must come after, or the clause
        // would name the kind chosen before.
        CheckRadioButton(window, firstKind, lastKind, id);
        showClause(window, dialog);
    } else if ((id == comparisonEdit && news == EN_CHANGE) ||
               ((id == fieldList || id == operatorList) && news == LBN_SELCHANGE)) {
        showClause(window, dialog);
    } else {
        return 0;
    }
    return 1;
}

} // namespace

// Nothing if the dialog was cancelled. Otherwise the clause to be used, which is before itself
// when the user chose not to replace it.
std::optional<std::string> runDefineWhere(Program &program, const std::string &before) {
    WhereDialog dialog{program, recordFieldsOf(program.viewers.current().background), {}, before};
    if (runDialog(program, platform::systemDialog(709), DEFINEWHEREDIALOGPROC, &dialog) != 1)
        return std::nullopt;
    return dialog.clause;
}

} // namespace app
