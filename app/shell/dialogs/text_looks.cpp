// How letters and paragraphs look: of selected words, of a selected field, or of the next new text.
#include "app/runtime/builtin.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/objects/selecting.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/dialogs.h"
#include "app/shell/dialogs/measures.h"
#include "app/shell/input/focus.h"
#include "engine/editing/focus.h"
#include "engine/editing/selection.h"
#include "engine/text/font_lists.h"
#include "engine/text/fonts.h"
#include "engine/text/looks.h"
#include "engine/text/paragraphs.h"
#include "platform/common_dialogs.h"
#include "platform/controls.h"
#include "platform/windows.h"
#include "utilities/help_context.h"
#include "utilities/texts.h"
#include "utilities/units.h"

#include <algorithm>

namespace app {

using engine::FontDescription;
using engine::ParagraphLook;
using engine::Value;
using platform::LParam;
using platform::LResult;
using platform::Window;
using platform::WParam;
namespace property = engine::property;

namespace {

std::string text(uint16_t number) {
    return std::string(utilities::LOADRESSTR(number).value_or(""));
}
constexpr uint16_t closeLabel = 1156;

// ---- Whose look it is ----

// Selected words come first, then selected objects, then what will be written next.
enum class Subject { words, objects, next };
Subject subjectOf(Program &program) {
    if (selectedText(program.viewers.current()).object) return Subject::words;
    return getSelection(program.runtime).isNull() ? Subject::next : Subject::objects;
}

template<class Look>
Look read(Program &program, uint16_t ofWords, uint16_t ofObjects, const Look &ofNext) {
    Look look = ofNext;
    engine::CallRecord own;
    const engine::Client client = program.viewers.current().instance;
    switch (subjectOf(program)) {
    case Subject::words: CDBGETFOCUSPROP(own, client, ofWords, &look); break;
    case Subject::objects: CDBGETSELECTPROP(own, client, ofObjects, &look); break;
    case Subject::next: break;
    }
    return look;
}

void applyFont(Program &program, const FontDescription &font) {
    engine::CallRecord own;
    const engine::Client client = program.viewers.current().instance;
    const engine::FontChange change{.font = font};
    switch (subjectOf(program)) {
    case Subject::words: CDBSETFOCUSPROP(own, client, property::selectionFormat, &change); break;
    case Subject::objects: CDBSETSELECTPROP(own, client, property::fontDescription, &change); break;
    case Subject::next: program.runtime.drawing.text.font = font; break;
    }
    if (own.status) showError(own.status, platform::MB_OK | platform::MB_ICONEXCLAMATION);
}

void applyParagraph(Program &program, const ParagraphLook &look) {
    engine::CallRecord own;
    const engine::Client client = program.viewers.current().instance;
    switch (subjectOf(program)) {
    case Subject::words: CDBSETFOCUSPROP(own, client, property::paragraphFormat, &look); break;
    case Subject::objects: CDBSETSELECTPROP(own, client, property::paragraphFormat, &look); break;
    case Subject::next: program.runtime.drawing.text.paragraph = look; break;
    }
    if (own.status) showError(own.status, platform::MB_OK | platform::MB_ICONEXCLAMATION);
}

// ---- Letters ----

constexpr int scriptBox = 101;
constexpr int scriptShift = 5; // in the style of a font: 0 normal, 1 below, 2 above the line

struct CharacterDialog {
    Program &program;
    uint8_t script;
};

FontDescription fontFrom(const platform::LOGFONT &chosen, uint8_t script) {
    FontDescription font{};
    engine::FontFillFromDisplay(font, chosen.lfFaceName);
    font.face = chosen.lfFaceName;
    font.height = static_cast<int16_t>(-std::abs(utilities::CYTTOPYT(chosen.lfHeight)));
    font.style = static_cast<uint8_t>((chosen.lfWeight > 699) | (chosen.lfItalic ? 2 : 0) |
                                      (chosen.lfUnderline ? 4 : 0) | (chosen.lfStrikeOut ? 8 : 0) |
                                      script << scriptShift);
    return font;
}

LResult FONTDLGHOOKPROC(Window window, unsigned message, WParam wParam, LParam lParam) {
    using namespace platform;
    if (message == WM_INITDIALOG) {
        const auto &dialog = *lParam.to<const CHOOSEFONT>()->customData.to<const CharacterDialog>();
        SetProp(window, "script", &dialog);
        SetWindowText(window, text(5641));
        for (const uint16_t number : {5043, 5045, 5044})
            SendDlgItemMessage(window, scriptBox, CB_ADDSTRING, 0, text(number).c_str());
        SendDlgItemMessage(window, scriptBox, CB_SETCURSEL, dialog.script, 0);
        return 0;
    }
    if (utilities::DEFHELPHOOK(window, message, wParam, lParam)) return 1;
    const int id = wParam.lo();
    if (message != WM_COMMAND || (id != IDOK && id != fontApplyButton)) return 0;
    auto &dialog = *MessageValue(GetProp(window, "script")).to<CharacterDialog>();
    const int64_t script = SendDlgItemMessage(window, scriptBox, CB_GETCURSEL, 0, 0);
    dialog.script = static_cast<uint8_t>(std::clamp<int64_t>(script, 0, 2));
    LOGFONT chosen;
    SendMessage(window, WM_CHOOSEFONT_GETLOGFONT, 0, &chosen);
    if (std::string_view(chosen.lfFaceName).find('"') != std::string_view::npos) {
        constexpr uint16_t noFont = 4022;
        return showMessage(noFont, MB_OK | MB_ICONEXCLAMATION), 1;
    }
    if (id == IDOK) return 0;
    applyFont(dialog.program, fontFrom(chosen, dialog.script));
    SetDlgItemText(window, IDCANCEL, text(closeLabel));
    return 1;
}

bool characterDialog(Program &program) {
    using namespace platform;
    const FontDescription now = read(program, property::selectionFormat, property::fontDescription,
                                     program.runtime.drawing.text.font);
    LOGFONT font;
    font.lfHeight = static_cast<int16_t>(utilities::PYTTOCYT(now.height));
    font.lfWeight = now.style & 1 ? FW_BOLD : FW_NORMAL;
    font.lfItalic = now.style & 2, font.lfUnderline = now.style & 4, font.lfStrikeOut = now.style & 8;
    std::string_view(now.face).copy(font.lfFaceName, sizeof font.lfFaceName - 1);
    CharacterDialog dialog{program, static_cast<uint8_t>(now.style >> scriptShift & 3)};
    const DialogTemplate layout = systemDialog(762);
    CHOOSEFONT choice{.font = &font,
                      .flags = CF_SCREENFONTS | CF_ENABLEHOOK | CF_ENABLETEMPLATE | CF_INITTOLOGFONTSTRUCT |
                               CF_EFFECTS | CF_APPLY | CF_LIMITSIZE,
                      .customData = &dialog,
                      .hook = FONTDLGHOOKPROC,
                      .dialogTemplate = &layout,
                      .module = program.start.instance,
                      .leastSize = 4,
                      .greatestSize = 1024};
    if (runFontDialog(program, choice)) applyFont(program, fontFrom(font, dialog.script));
    return true;
}

// ---- Paragraphs ----

struct ParagraphDialog {
    Program &program;
    ParagraphLook look;
    int alignments = 4; // that the text can have, from the left one on
};
struct Length {
    int edit, unit;
    int16_t ParagraphLook::*value;
};
constexpr Length lengths[] = {{2423, 2417, &ParagraphLook::firstIndent},
                              {2419, 2428, &ParagraphLook::leftIndent},
                              {2421, 2429, &ParagraphLook::rightIndent},
                              {2414, 2415, &ParagraphLook::tabSpacing}};
constexpr int firstAlignment = 2402, firstSpacing = 2407, leftTabs = 2411, decimalTabs = 2412,
              applyButton = 4;
constexpr uint8_t alignments[] = {0, 1, 2, 3}; // left, right, centre, justify, as the buttons stand

int checkedOf(Window window, int first, int count) {
    for (int i = 0; i < count; ++i)
        if (IsDlgButtonChecked(window, first + i)) return i;
    return 0;
}

void showParagraph(Window window, const ParagraphDialog &dialog) {
    const bool isMetric = dialog.program.runtime.switches.isMetric;
    for (const Length &length : lengths) {
        SendDlgItemMessage(window, length.edit, platform::EM_LIMITTEXT, 6, 0);
        SetDlgItemText(window, length.edit, UnitsToMeasureText(dialog.look.*length.value, isMetric));
        SetDlgItemText(window, length.unit, text(isMetric ? 1012 : 1011));
    }
    const int alignment = dialog.look.alignment < dialog.alignments ? dialog.look.alignment : 0;
    CheckRadioButton(window, firstAlignment, firstAlignment + 3, firstAlignment + alignment);
    for (int i = dialog.alignments; i < 4; ++i) EnableWindow(GetDlgItem(window, firstAlignment + i), false);
    CheckRadioButton(window, firstSpacing, firstSpacing + 2,
                     firstSpacing + std::min<int>(dialog.look.spacing, 2));
    CheckRadioButton(window, leftTabs, decimalTabs, dialog.look.decimalTabs ? decimalTabs : leftTabs);
}

// False: a length can't be read; the user is told, and is where it stands. Lengths that nobody has changed
// stay exact.
bool takeParagraph(Window window, ParagraphDialog &dialog) {
    constexpr uint16_t badNumber = 56;
    const bool isMetric = dialog.program.runtime.switches.isMetric;
    ParagraphLook look = dialog.look;
    for (const Length &length : lengths) {
        const std::string typed = GetDlgItemText(window, length.edit);
        if (typed == UnitsToMeasureText(look.*length.value, isMetric)) continue;
        const std::optional<int> units = MeasureTextToUnits(typed, isMetric);
        if (!units) {
            showError(badNumber, platform::MB_OK | platform::MB_ICONEXCLAMATION);
            SetFocus(GetDlgItem(window, length.edit));
            return false;
        }
        look.*length.value = static_cast<int16_t>(*units);
    }
    look.alignment = alignments[checkedOf(window, firstAlignment, 4)];
    look.spacing = static_cast<uint8_t>(checkedOf(window, firstSpacing, 3));
    look.decimalTabs = IsDlgButtonChecked(window, decimalTabs);
    dialog.look = look;
    applyParagraph(dialog.program, look);
    return true;
}

LResult PARAGRAPHDIALOGPROC(Window window, unsigned message, WParam wParam, LParam lParam) {
    using namespace platform;
    if (message == WM_INITDIALOG) {
        SetWindowLong(window, DWL_USER, lParam);
        showParagraph(window, *lParam.to<const ParagraphDialog>());
        return 1;
    }
    if (message != WM_COMMAND) return 0;
    auto &dialog = *dialogRecord<ParagraphDialog>(window);
    switch (wParam.lo()) {
    case IDOK:
        if (takeParagraph(window, dialog)) EndDialog(window, 1);
        return 1;
    case IDCANCEL: EndDialog(window, 0); return 1;
    case applyButton:
        if (!takeParagraph(window, dialog)) return 1;
        SetDlgItemText(window, IDOK, text(closeLabel));
        EnableWindow(GetDlgItem(window, IDCANCEL), false);
        return 1;
    default: return 0;
    }
}

// Lines that end nowhere, and those of lists, have only a left side.
int possibleAlignments(Program &program) {
    constexpr int wrapped = 1902, singleLine = 1904;
    const auto typeOfText = [&]() -> int64_t {
        engine::CallRecord own;
        const TextSelection text = selectedText(program.viewers.current());
        if (text.object) return CDBGETVALUE(own, text.object, property::fieldtype);
        return CDBGETSELECTPROP(own, program.viewers.current().instance, property::fieldtype);
    };
    const int64_t type = typeOfText();
    return type <= wrapped ? 4 : type == singleLine ? 3 : 1;
}

bool paragraphDialog(Program &program) {
    ParagraphDialog dialog{program,
                           read(program, property::paragraphFormat, property::paragraphFormat,
                                program.runtime.drawing.text.paragraph),
                           possibleAlignments(program)};
    runDialog(program, platform::systemDialog(719), PARAGRAPHDIALOGPROC, &dialog);
    return true;
}

constexpr Command commands[] = {
    {data::DefaultRoutine::CharacterDialog, doing<characterDialog>},
    {data::DefaultRoutine::ParagraphDialog, doing<paragraphDialog>},
};

} // namespace

extern constinit const Feature textLookFeature{{}, commands};

} // namespace app
