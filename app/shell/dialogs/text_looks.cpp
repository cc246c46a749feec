// How letters and paragraphs look: of selected words, of a selected field, or of the next new text.
#include "app/runtime/builtin.h"
#include "app/runtime/objects/chosen_texts.h"
#include "app/runtime/objects/editing_commands.h"
#include "app/runtime/objects/object_calls.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/dialogs.h"
#include "app/shell/dialogs/measures.h"
#include "data/default-handlers.h"
#include "platform/common_dialogs.h"
#include "platform/controls.h"
#include "platform/windows.h"
#include "utilities/help_context.h"
#include "utilities/texts.h"
#include "utilities/units.h"

#include <algorithm>

namespace app {

using engine::FontChange;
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
    // A text that can't be found comes out empty.
    return std::string(utilities::LOADRESSTR(number).value_or(""));
}
constexpr uint16_t closeLabel = 1156;

void tellFailure(uint8_t status) {
    if (status) showError(status, platform::MB_OK | platform::MB_ICONEXCLAMATION);
}

// ---- Letters ----

constexpr int scriptBox = 101;
constexpr int scriptShift = 5; // in the style of a font: 0 normal, 1 below, 2 above the line
constexpr unsigned greyed = 2; // a check box
constexpr std::pair<int, uint8_t> effects[] = {{platform::fontStrikeOutBox, engine::fontStyle::strikeout},
                                               {platform::fontUnderlineBox, engine::fontStyle::underline}};

// Lives on the stack of characterDialog while the font dialog runs; the hook reaches it through a
// window property.
struct CharacterDialog {
    ChosenTexts &texts;
    engine::CommonFont font;
    FontChange shown{}, chosen{}; // at first, or when it was applied last; and then
};

// What the dialog says. Where the letters differ it is blank until somebody chooses.
FontChange shownIn(Window window) {
    using namespace engine::fontStyle;
    // The bits in what and styles say which parts of font mean something. A blank face, a height
    // of 0, a weight of 0, a grey box or an empty script list each leave their bits out.
    platform::LOGFONT font;
    SendMessage(window, platform::WM_CHOOSEFONT_GETLOGFONT, 0, &font);
    FontChange shown{.what = FontChange::style, .styles = 0};
    if (const std::string_view face = font.lfFaceName; !face.empty()) {
        shown.what |= FontChange::face;
        engine::FontFillFromDisplay(shown.font, face);
        // Set after the call, so that the name is the one the dialog gave.
        shown.font.face = face;
    }
    if (font.lfHeight) {
        shown.what |= FontChange::size;
        // Stored as a negative number whatever the sign of the conversion, so that equal sizes
        // compare equal in apply.
        shown.font.height = static_cast<int16_t>(-std::abs(utilities::CYTTOPYT(font.lfHeight)));
    }
    shown.font.style = 0;
    const auto say = [&](bool isSaid, uint8_t bits, int style) {
        if (!isSaid) return;
        // styles marks the bits as known, and style holds their values. A known bit may well be
        // off, which is not the same as an unknown one.
        shown.styles |= bits;
        shown.font.style = static_cast<uint8_t>(shown.font.style | style);
    };
    // Bold and italic are chosen together in one list, so they are known together. A weight of 700
    // without italic marks both as known and sets only bold.
    say(font.lfWeight != 0, bold | italic, (font.lfWeight > 699 ? bold : 0) | (font.lfItalic ? italic : 0));
    for (const auto &[box, bit] : effects) {
        const unsigned state = IsDlgButtonChecked(window, box);
        say(state != greyed, bit, state ? bit : 0);
    }
    const auto script = static_cast<int>(SendDlgItemMessage(window, scriptBox, platform::CB_GETCURSEL, 0, 0));
    // The position in the list is the value: entry 2 gives 2 << 5 = 64. Without a selection it is
    // negative, and nothing is said.
    say(script >= 0, position, script << scriptShift);
    return shown;
}

// What the user has not changed stays exactly as it is.
void apply(CharacterDialog &dialog) {
    // What is chosen now becomes what was shown, so that the next Apply is compared with this one
    // and not with the beginning.
    const FontChange before = std::exchange(dialog.shown, dialog.chosen);
    FontChange change = dialog.chosen;
    const auto keep = [&](uint8_t part, bool isSame) {
        // A part is dropped only if it was known before and is still the same. One that was blank
        // and has now been filled in counts as a change.
        if (before.what & part && isSame) change.what &= static_cast<uint8_t>(~part);
    };
    keep(FontChange::face, std::string_view(before.font.face) == std::string_view(change.font.face));
    keep(FontChange::size, before.font.height == change.font.height);
    // A bit stays if it was unknown before or if its value differs. With known bits 011, a style
    // of 001 before and 011 now, the mask clears 001 and keeps 010.
    change.styles &= static_cast<uint8_t>(~before.styles | (before.font.style ^ change.font.style));
    tellFailure(dialog.texts.setFont(change));
}

// The controls are filled in already.
void beginFontDialog(Window window, CharacterDialog &dialog) {
    using namespace platform;
    const uint8_t style = dialog.font.font.style, mixed = dialog.font.mixedStyles;
    // The system's own font dialog owns this window, so the pointer is kept as a named property.
    SetProp(window, "font", &dialog);
    SetWindowText(window, text(5641));
    // The order has to follow the stored values 0, 1 and 2, since the position in the list is
    // taken as the value.
    for (const uint16_t number : {5043, 5045, 5044})
        SendDlgItemMessage(window, scriptBox, CB_ADDSTRING, 0, text(number).c_str());
    // A style of 64 gives 64 >> 5 & 3 = 2. Where the letters differ, -1 leaves the list blank.
    SendDlgItemMessage(window, scriptBox, CB_SETCURSEL,
                       mixed & engine::fontStyle::position ? -1 : style >> scriptShift & 3, 0);
    for (const auto &[box, bit] : effects) {
        if (!(mixed & bit)) continue;
        // Only a box whose letters differ gets the third state. It starts out grey, and the user
        // can click back to grey to leave the letters alone.
        SendDlgItemMessage(window, box, BM_SETSTYLE, BS_AUTO3STATE, 0);
        CheckDlgButton(window, box, greyed);
    }
    // Has to come last: it records the controls as they now stand, and apply measures changes
    // against that.
    dialog.shown = shownIn(window);
}

LResult FONTDLGHOOKPROC(Window window, unsigned message, WParam wParam, LParam lParam) {
    using namespace platform;
    if (message == WM_INITDIALOG) {
        beginFontDialog(window, *lParam.to<const CHOOSEFONT>()->customData.to<CharacterDialog>());
        // With 0 the system goes on with its own part of the setup.
        return 0;
    }
    if (utilities::DEFHELPHOOK(window, message, wParam, lParam)) return 1;
    const int id = wParam.lo();
    if (message != WM_COMMAND || (id != IDOK && id != fontApplyButton)) return 0;
    auto &dialog = *MessageValue(GetProp(window, "font")).to<CharacterDialog>();
    dialog.chosen = shownIn(window);
    if (std::string_view(dialog.chosen.font.face).find('"') != std::string_view::npos) {
        constexpr uint16_t noFont = 4022;
        // The face can be typed freely, and one with a quotation mark is refused. The 1 keeps the
        // message from the system's dialog, which therefore stays open.
        return showMessage(noFont, MB_OK | MB_ICONEXCLAMATION), 1;
    }
    // The system closes the dialog itself. characterDialog then applies what was put into chosen
    // here.
    if (id == IDOK) return 0;
    apply(dialog);
    // What has been applied isn't taken back by leaving the dialog, so the button no longer says
    // Cancel.
    SetDlgItemText(window, IDCANCEL, text(closeLabel));
    return 1;
}

void characterDialog(Program &program, ChosenTexts &texts) {
    using namespace platform;
    CharacterDialog dialog{.texts = texts, .font = texts.font()};
    const FontDescription &now = dialog.font.font;
    LOGFONT font;
    font.lfHeight = static_cast<int16_t>(utilities::PYTTOCYT(now.height));
    const bool hasStyle = !(dialog.font.mixedStyles & (engine::fontStyle::bold | engine::fontStyle::italic));
    // A weight of 0 stands for letters that differ in bold or italic; shownIn reads it the same
    // way.
    font.lfWeight = !hasStyle ? 0 : now.style & engine::fontStyle::bold ? FW_BOLD : FW_NORMAL;
    font.lfItalic = hasStyle && now.style & engine::fontStyle::italic;
    font.lfUnderline = (now.style & engine::fontStyle::underline) != 0;
    font.lfStrikeOut = (now.style & engine::fontStyle::strikeout) != 0;
    // copy writes no null at the end, so a longer name is cut to leave room for one.
    std::string_view(now.face).copy(font.lfFaceName, sizeof font.lfFaceName - 1);
    const DialogTemplate layout = systemDialog(762);
    // The template brings in the list for the script position, and the hook serves it and the
    // Apply button. Sizes from 4 to 1024 points are accepted.
    CHOOSEFONT choice{.font = &font,
                      .flags = CF_SCREENFONTS | CF_ENABLEHOOK | CF_ENABLETEMPLATE | CF_INITTOLOGFONTSTRUCT |
                               CF_EFFECTS | CF_APPLY | CF_LIMITSIZE,
                      .customData = &dialog,
                      .hook = FONTDLGHOOKPROC,
                      .dialogTemplate = &layout,
                      .module = program.start.instance,
                      .leastSize = 4,
                      .greatestSize = 1024};
    // True after OK. Changes made with Apply have already gone to the texts, and dialog.shown has
    // moved on with them.
    if (runFontDialog(program, choice)) apply(dialog);
}

// ---- Paragraphs ----

struct ParagraphDialog {
    ChosenTexts &texts;
    bool isMetric;
    std::vector<ParagraphLook> looks;
    int alignments = 4; // that the text can have, from the left one on

    // What all have in common. Where they differ nothing is shown, and nothing changes.
    template<class Item>
    std::optional<Item> common(Item ParagraphLook::*item) const {
        // looks must hold at least one paragraph, since the first is what the others are compared
        // with. Indents of 720 and 720 give 720; 720 and 360 give nothing.
        const bool differs = std::ranges::any_of(
            looks, [&](const ParagraphLook &look) { return look.*item != looks.front().*item; });
        return differs ? std::nullopt : std::optional(looks.front().*item);
    }
    // takeParagraph calls this again to see whether a field was edited, so the same units have to
    // give the same text.
    std::string lengthText(int16_t ParagraphLook::*length) const {
        const std::optional<int16_t> units = common(length);
        return units ? UnitsToMeasureText(*units, isMetric) : "";
    }
};
struct Length {
    int edit, unit;
    int16_t ParagraphLook::*value;
};
// Showing and reading both go through this table, so a further length needs just a row here.
constexpr Length lengths[] = {{2423, 2417, &ParagraphLook::firstIndent},
                              {2419, 2428, &ParagraphLook::leftIndent},
                              {2421, 2429, &ParagraphLook::rightIndent},
                              {2414, 2415, &ParagraphLook::tabSpacing}};
constexpr int firstAlignment = 2402, lastAlignment = 2405, // left, right, centre, justify, as they are stored
    firstSpacing = 2407, lastSpacing = 2409, leftTabs = 2411, decimalTabs = 2412, applyButton = 4;

std::optional<uint8_t> checkedOf(Window window, int first, int last) {
    // The distance from the first button is the stored value: 2404 less 2402 is 2. When the
    // paragraphs differ and nobody has chosen, no button is checked and the result is empty.
    for (int button = first; button <= last; ++button)
        if (IsDlgButtonChecked(window, button)) return static_cast<uint8_t>(button - first);
    return {};
}

void showParagraph(Window window, const ParagraphDialog &dialog) {
    for (const Length &length : lengths) {
        SendDlgItemMessage(window, length.edit, platform::EM_LIMITTEXT, 6, 0);
        SetDlgItemText(window, length.edit, dialog.lengthText(length.value));
        SetDlgItemText(window, length.unit, text(dialog.isMetric ? 1012 : 1011));
    }
    // With 3 possible alignments only the last button is switched off, with 1 the last three.
    for (int i = dialog.alignments; i < 4; ++i) EnableWindow(GetDlgItem(window, firstAlignment + i), false);
    // An alignment that this text can't have is shown as the first one: with 1 possible and 2
    // stored, button 2402 is checked.
    if (const auto alignment = dialog.common(&ParagraphLook::alignment))
        CheckRadioButton(window, firstAlignment, lastAlignment,
                         firstAlignment + (*alignment < dialog.alignments ? *alignment : 0));
    // Values above 2 share the last button.
    if (const auto spacing = dialog.common(&ParagraphLook::spacing))
        CheckRadioButton(window, firstSpacing, lastSpacing, firstSpacing + std::min<int>(*spacing, 2));
    if (const auto hasDecimalTabs = dialog.common(&ParagraphLook::decimalTabs))
        CheckRadioButton(window, leftTabs, decimalTabs, *hasDecimalTabs ? decimalTabs : leftTabs);
}

// False: a length can't be read; the user is told, and is where it stands. Lengths that nobody has changed
// stay exact.
bool takeParagraph(Window window, ParagraphDialog &dialog) {
    constexpr uint16_t badNumber = 56;
    std::vector<std::pair<int16_t ParagraphLook::*, int16_t>> changed;
    for (const Length &length : lengths) {
        const std::string typed = GetDlgItemText(window, length.edit);
        // The text may be rounded, so reading back an untouched field could shift the length a
        // little. Comparing the texts avoids that.
        if (typed == dialog.lengthText(length.value)) continue;
        const std::optional<int> units = MeasureTextToUnits(typed, dialog.isMetric);
        if (!units) {
            showError(badNumber, platform::MB_OK | platform::MB_ICONEXCLAMATION);
            SetFocus(GetDlgItem(window, length.edit));
            // Nothing has been applied up to here, so one bad length leaves the paragraphs as they
            // were.
            return false;
        }
        changed.emplace_back(length.value, static_cast<int16_t>(*units));
    }
    const std::optional<uint8_t> alignment = checkedOf(window, firstAlignment, lastAlignment),
                                 spacing = checkedOf(window, firstSpacing, lastSpacing),
                                 tabs = checkedOf(window, leftTabs, decimalTabs);
    tellFailure(dialog.texts.changeParagraphs([&](ParagraphLook &look) {
        for (const auto &[length, units] : changed) look.*length = units;
        // Without a checked button each paragraph keeps its own value, so mixed paragraphs stay
        // mixed.
        look.alignment = alignment.value_or(look.alignment);
        look.spacing = spacing.value_or(look.spacing);
        if (tabs) look.decimalTabs = *tabs;
    }));
    // Read again, so that after Apply the next comparison starts from the new lengths.
    dialog.looks = dialog.texts.paragraphs();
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
        // The dialog stays open when a length can't be read.
        if (takeParagraph(window, dialog)) EndDialog(window, 1);
        return 1;
    case IDCANCEL: EndDialog(window, 0); return 1;
    case applyButton:
        if (!takeParagraph(window, dialog)) return 1;
        // Applied changes aren't taken back, so Cancel goes off and OK takes over the closing
        // label. It still takes what is typed after this.
        SetDlgItemText(window, IDOK, text(closeLabel));
        EnableWindow(GetDlgItem(window, IDCANCEL), false);
        return 1;
    default: return 0;
    }
}

// Lines that end nowhere, and those of lists, have only a left side.
int possibleAlignments(const ChosenTexts &texts) {
    constexpr int wrapped = 1902, singleLine = 1904;
    const engine::Reference holder = texts.paragraphHolder();
    engine::CallRecord own;
    // Without a holder the text is treated as wrapped, and four alignments are possible.
    const int64_t type = holder ? CDBGETVALUE(own, holder, property::fieldtype) : wrapped;
    // Type 1904 loses justify; the remaining types above 1902 are left with the first alignment.
    return type <= wrapped ? 4 : type == singleLine ? 3 : 1;
}

void paragraphDialog(Program &program, ChosenTexts &texts) {
    ParagraphDialog dialog{texts, program.runtime.switches.isMetric, texts.paragraphs(),
                           possibleAlignments(texts)};
    runDialog(program, platform::systemDialog(719), PARAGRAPHDIALOGPROC, &dialog);
}

// ---- What scripts and menus do ----

// For each object that a script names, or else for what is selected.
template<void (*dialog)(Program &, ChosenTexts &), bool prefersWords>
Value showFor(Runtime &runtime, const DefaultCall &call) {
    Program &program = programOf(runtime);
    // With prefersWords, a text that is being edited goes before the objects that the script
    // names.
    if (call.arguments.empty() || (prefersWords && editedText(runtime).object)) {
        ChosenTexts texts(runtime);
        dialog(program, texts);
        return Value::boolean(true);
    }
    for (const Value objects : call.arguments) {
        // An argument may stand for several objects, and the dialog opens for them one after the
        // other.
        forEachObject(runtime, objects, [&](Value object) {
            const Value reference = object.isObject() ? objectBehind(runtime, object) : object;
            // Something other than a graphic reference sets the script's error, and no dialog
            // opens for it.
            if (reference.type() != engine::valueType::graphicReference)
                return CDBSETPLERR(runtime.call, engine::errorNumber::notValidHere, object);
            ChosenTexts texts(runtime, engine::Reference(engine::CDBREFVALUE(reference)));
            dialog(program, texts);
        });
        // An error ends the round, so later arguments get no dialog. Cancelling a dialog sets none
        // here, and the next one follows.
        if (runtime.call.error) return Value::boolean(false);
    }
    return Value::boolean(true);
}

constexpr Command commands[] = {
    {data::DefaultRoutine::CharacterDialog, showFor<characterDialog, true>},
    {data::DefaultRoutine::ParagraphDialog, showFor<paragraphDialog, false>},
};

} // namespace

extern constinit const Feature textLookFeature{{}, commands};

} // namespace app
