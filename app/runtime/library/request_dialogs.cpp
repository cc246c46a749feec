// The questions of scripts: `request` with up to three buttons, `ask` for a text or a password. What became
// of them stands in `syserror`, too.
#include "app/runtime/builtin.h"
#include "app/runtime/library/request_layout.h"
#include "app/runtime/passwords.h"
#include "app/runtime/script_errors.h"
#include "app/runtime/shell.h"
#include "data/symbols.h"
#include "engine/status.h"
#include "engine/values/strings.h"
#include "platform/controls.h"
#include "platform/dialogs.h"
#include "platform/input.h"
#include "platform/monitors.h"
#include "platform/windows.h"
#include "utilities/texts.h"

namespace app {
namespace {

using engine::Value;
using platform::Window;
using std::string_view;

// The buttons of a request have consecutive numbers, 3803 to 3805; the code counts on from
// firstButton.
constexpr int prompt = 3802, firstButton = 3803, askPrompt = 3806, answerField = 3807;
// One to three buttons give the dialogs 721 to 723.
constexpr uint16_t requestDialog = 720, askDialog = 724; // the first by the number of its buttons
constexpr uint16_t okText = 5040, passwordText = 1080;

// Words that tell how a question ended.
constexpr Value ok(engine::valueType::name, 642), cancel(engine::valueType::name, 26);

// Goes to the dialog procedure by pointer and comes back filled. On the way in, answer is the text
// that the field starts with; it is replaced only when the user confirms, so isAnswered must be
// checked first.
struct Question {
    std::string answer;
    int64_t isAnswered = 0; // -1: there was no dialog
    int buttons = 0;        // of a request
};

// The texts of a script in the places of a template. The views must last until the dialog is laid out.
platform::DialogTemplate withTexts(uint16_t number,
                                   std::initializer_list<std::pair<int, string_view>> texts) {
    // Works on copies of the rows, so data::dialogs stays as it is. A text for a control that the
    // dialog lacks changes nothing, which lets request pass three buttons every time.
    std::vector<platform::DialogRow> rows;
    for (const platform::DialogRow &row : data::dialogs)
        if (row.dialog == number) rows.push_back(row);
    for (const auto &[control, text] : texts)
        for (platform::DialogRow &row : rows)
            if (row.control == control) row.text = text;
    return platform::layOutDialog(rows);
}

Question ask(Runtime &runtime, const platform::DialogTemplate &dialog, platform::DialogProcedure procedure,
             Question question = {}) {
    // The address is that of this function's own parameter and holds only until it returns. The
    // procedures write answer; isAnswered is what they give to EndDialog.
    question.isAnswered = runtime.shell.runDialog(dialog, procedure, &question);
    return question;
}

// The script gets the text of the button without the mark of its access key.
std::string withoutMark(std::string text) {
    // Only the first mark goes, and one at the very end stays: "&Yes" gives "Yes", "R&&D" gives
    // "R&D".
    const size_t mark = text.find('&');
    if (mark != text.npos && mark + 1 < text.size()) text.erase(mark, 1);
    return text;
}

platform::LResult requestProcedure(Window dialog, unsigned message, platform::WParam wParam,
                                   platform::LParam lParam) {
    if (message == platform::WM_INITDIALOG) {
        // Must come first: dialogRecord needs the pointer on the next line already.
        platform::SetWindowLong(dialog, platform::DWL_USER, lParam);
        layOutRequest(dialog, prompt, firstButton, platform::dialogRecord<Question>(dialog)->buttons);
        return 1;
    }
    if (message != platform::WM_COMMAND) return 0;
    // Enter sends IDOK when no button is the default one; it then counts as the first button.
    const int id = wParam.lo() == platform::IDOK ? firstButton : wParam.lo();
    if (id >= firstButton && id < firstButton + 3) {
        platform::dialogRecord<Question>(dialog)->answer = withoutMark(platform::GetDlgItemText(dialog, id));
        platform::EndDialog(dialog, 1);
    } else if (id == platform::IDCANCEL) {
        platform::EndDialog(dialog, 0);
    }
    return 1;
}

// Characters that no password can have are refused while the user types: nobody sees what has become of them.
platform::LResult passwordField(Window field, unsigned message, platform::WParam wParam,
                                platform::LParam lParam) {
    const auto typed = static_cast<char>(wParam.lo());
    // Compared unsigned, since characters above 127 would be negative in a signed char. Control
    // characters such as backspace pass.
    const bool isText = message == platform::WM_CHAR && static_cast<unsigned char>(typed) >= ' ';
    if (isText && passwordCharacters({&typed, 1}).empty()) return platform::MessageBeep(), 0;
    // The window class still knows the field's own procedure, so nothing has to be saved when
    // passwordField takes its place.
    return platform::CallWindowProc(platform::GetClassLong(field, platform::GCL_WNDPROC).procedure(), field,
                                    message, wParam, lParam);
}

// A question with more lines than the screen has room for loses its last ones: the answer must have a place.
void fitScreen(Window dialog) {
    const platform::Rect whole = GetWindowRect(dialog), room = platform::roomAround(dialog);
    int excess = whole.height() - room.height();
    if (excess <= 0) return;
    // Eight vertical dialog units are the height of one line of text, and the cut is rounded up to
    // whole lines: 20 pixels too many at 16 a line take away 32.
    platform::Rect line{0, 0, 4, 8};
    MapDialogRect(dialog, line);
    excess = (excess + line.bottom - 1) / line.bottom * line.bottom;
    const auto change = [&](int control, int lower, int higher) {
        const Window part = GetDlgItem(dialog, control);
        const platform::Rect place = GetWindowRect(part);
        // GetWindowRect answers in screen coordinates, but MoveWindow wants those of the parent
        // for a control.
        const platform::Point corner = ScreenToClient(dialog, {place.left, place.top});
        MoveWindow(part, corner.x, corner.y + lower, place.width(), place.height() + higher, false);
    };
    // The prompt gets shorter, the field moves up by as much, and the dialog shrinks to match and
    // starts at the top of the room.
    change(askPrompt, 0, -excess);
    change(answerField, -excess, 0);
    MoveWindow(dialog, whole.left, room.top, whole.width(), whole.height() - excess, false);
}

platform::LResult askProcedure(Window dialog, unsigned message, platform::WParam wParam,
                               platform::LParam lParam) {
    if (message == platform::WM_INITDIALOG) {
        platform::SetWindowLong(dialog, platform::DWL_USER, lParam);
        fitScreen(dialog);
        platform::SetDlgItemText(dialog, answerField, platform::dialogRecord<Question>(dialog)->answer);
        const Window field = GetDlgItem(dialog, answerField);
        // This procedure serves both questions; the style that askForPassword adds tells them
        // apart.
        if (static_cast<uint32_t>(platform::GetWindowLong(field, platform::GWL_STYLE)) &
            platform::ES_PASSWORD) {
            SendMessage(field, platform::EM_LIMITTEXT, longestPassword);
            SetWindowLong(field, platform::GWL_WNDPROC, passwordField);
        }
        return 1;
    }
    if (message != platform::WM_COMMAND) return 0;
    if (wParam.lo() == platform::IDOK)
        platform::dialogRecord<Question>(dialog)->answer = platform::GetDlgItemText(dialog, answerField);
    if (wParam.lo() == platform::IDOK || wParam.lo() == platform::IDCANCEL)
        platform::EndDialog(dialog, wParam.lo() == platform::IDOK);
    return 1;
}

// Null, when the user has not answered.
Value tellOutcome(Runtime &runtime, const Question &question) {
    // A dialog that never came up is an error, not a cancelled question, and no outcome word is
    // kept for it.
    if (question.isAnswered < 0) {
        CDBSETPLERR(runtime.call, engine::status::noMemory);
        return engine::nullValue;
    }
    // The present error number is passed on as it is; only the word is new.
    keepScriptError(runtime, runtime.errors.number, question.isAnswered ? ok : cancel);
    return question.isAnswered ? TextToValue(runtime.call, question.answer) : engine::nullValue;
}

Value request(Runtime &runtime, string_view text, string_view first, string_view second, string_view third) {
    // A view without data counts as not given, while an empty text that has data still makes a
    // button. The last one given decides: a third without a second makes three.
    const int buttons = third.data() ? 3 : second.data() ? 2 : 1;
    if (!first.data()) first = utilities::LOADRESSTR(okText).value_or("OK");
    const auto dialog = withTexts(
        static_cast<uint16_t>(requestDialog + buttons),
        {{prompt, text}, {firstButton, first}, {firstButton + 1, second}, {firstButton + 2, third}});
    const Question question = ask(runtime, dialog, requestProcedure, {.buttons = buttons});
    // Runs for a cancelled request too, because it keeps the outcome. After that the script gets
    // the word cancel instead of null; without a dialog it stays null.
    const Value answer = tellOutcome(runtime, question);
    return question.isAnswered == 0 ? cancel : answer;
}

// A cancelled question gives null, not the usual text.
Value askText(Runtime &runtime, string_view text, string_view usual) {
    return tellOutcome(runtime, ask(runtime, withTexts(askDialog, {{askPrompt, text}}), askProcedure,
                                    {.answer = std::string(usual)}));
}

Question askForPassword(Runtime &runtime, string_view text) {
    auto dialog = withTexts(askDialog, {{askPrompt, text}});
    dialog.text = utilities::LOADRESSTR(passwordText).value_or("Password");
    for (platform::DialogControl &control : dialog.controls)
        if (control.id == answerField) control.style |= platform::ES_PASSWORD;
    Question question = ask(runtime, dialog, askProcedure);
    // The typed text is taken out, replaced by its scrambled form and overwritten. It is filtered
    // once more as a whole, since pasted characters don't reach passwordField as WM_CHAR. After a
    // cancelled question this scrambles an empty text, so callers must look at isAnswered.
    std::string typed = std::exchange(question.answer, {});
    question.answer = ScramblePassword(passwordCharacters(typed));
    std::ranges::fill(typed, '\0');
    return question;
}
Value askPassword(Runtime &runtime, string_view text) {
    return tellOutcome(runtime, askForPassword(runtime, text));
}

void offerPassword(Runtime &runtime, string_view password) {
    // A later offer replaces the earlier one.
    runtime.offeredPassword = password;
}

constexpr Binding list[] = {
    {"request", bind<request>},
    {"ask", bind<askText>},
    {"askPassword", bind<askPassword>},
    {"offerPassword", bind<offerPassword>},
};

} // namespace

extern constinit const std::span<const Binding> questionRoutines = list;

// The answer is the scrambled form. A cancelled question and a missing dialog both give nothing,
// and unlike askPassword this records neither an error nor an outcome.
std::optional<std::string> AskForPassword(Runtime &runtime, string_view prompt) {
    const Question question = askForPassword(runtime, prompt);
    return question.isAnswered > 0 ? std::optional(question.answer) : std::nullopt;
}

} // namespace app
