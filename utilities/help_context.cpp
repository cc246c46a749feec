/*
 * Keeps the user's place in the running program's own state and turns it into requests for the
 * handbook. A request carries the place as a path of kind, context and dialog, together with the
 * table of topics that translates such paths, and goes to HELPSHOWHELP. F1 looks for a statement
 * at the caret of a script first and falls back to this place.
 */
#include "utilities/help_context.h"

#include "data/help-topics.h"
#include "platform/common_dialogs.h"
#include "platform/controls.h"
#include "platform/help.h"
#include "platform/machine.h"
#include "platform/text.h"
#include "platform/windows.h"
#include "utilities/help_requests.h"
#include "utilities/statement_key.h"
#include "utilities/texts.h"

namespace utilities {
namespace {

using namespace platform;

constexpr uint16_t helpFile = 5696;

// The table of topics in the form that HELPINTERPRETCONTEXT reads. Each row has a branch of its own: the
// first one that fits counts.
std::span<const std::byte> tableOfTopics() {
    // Built at the first call and then kept, since the answered span only points into it.
    static const std::vector<uint16_t> table = [] {
        constexpr uint16_t any = 0xFFFF, word = sizeof(uint16_t), rootChild = 8, rowSize = 16;
        // Word 0 leads to the root at byte 2, whose child at byte 8 fits any kind; that one's
        // child is the first row, at byte 14.
        std::vector<uint16_t> words = {word, any, 0, rootChild, any, 0, rootChild + 6};
        for (const data::HelpTopic &row : data::helpTopics) {
            const auto begin = static_cast<uint16_t>(words.size() * word);
            const bool isLast = &row == std::end(data::helpTopics) - 1;
            const uint16_t next = isLast ? 0 : begin + rowSize;
            // A context node, its dialog node 6 bytes on and the 32-bit page 12 bytes on, low word
            // first. Rows are siblings: the first at byte 14 leads to the next at 30, the last to
            // 0.
            for (const int64_t each :
                 {int64_t{row.context}, int64_t{next}, int64_t{begin + 6}, int64_t{row.dialog}, int64_t{0},
                  int64_t{begin + 12}, static_cast<int64_t>(row.page), int64_t{0}})
                words.push_back(static_cast<uint16_t>(each));
        }
        return words;
    }();
    return std::as_bytes(std::span(table));
}

std::string helpFileName() {
    // Without the text the name is empty, and HELPSHOWHELP then answers false.
    return std::string(LOADRESSTR(helpFile).value_or(""));
}

// ---- F1 in scripts ----

bool isScript(Window window) {
    const auto is = [](Window tested, std::string_view name) {
        return platform::lstrcmpi(GetClassName(tested), name) == 0;
    };
    const Window parent = GetParent(window);
    return (is(window, "Edit") && is(parent, "QVNCommand")) ||
           (is(window, "BufEditQV40") && is(parent, "ScriptEditorQV40"));
}

std::string keyAtCaret(Window editor) {
    // The low half is where the selection begins, so a selected range counts by its start.
    return statementKey(GetWindowText(editor), MessageValue(SendMessage(editor, EM_GETSEL)).lo());
}

} // namespace

void CXTHELPSETCONTEXT(uint16_t context, uint16_t dialog) {
    HelpContext &current = own<HelpContext>();
    // Each part is tested by itself: helpUnchanged and 5 turn context 9, dialog 1100 into context
    // 9, dialog 5.
    if (context != helpUnchanged) current.context = context;
    if (dialog != helpUnchanged) current.dialog = dialog;
}
void CXTHELPDIALOGDLL(uint16_t dialog) {
    CXTHELPSETCONTEXT(dialogContext, dialog);
}
HelpContext CXTHELPGETCONTEXT() {
    return own<HelpContext>();
}
void CXTHELPRESTORECONTEXT(const HelpContext &saved) {
    own<HelpContext>() = saved;
}

bool CXTHELPSHOWHELP(Window window) {
    const HelpContext &current = own<HelpContext>();
    HelpRequest request{.file = helpFileName(),
                        .table = tableOfTopics(),
                        .path = {current.kind, current.context, current.dialog}};
    // For a hidden window nothing is set here, and the help window isn't moved.
    if (IsWindowVisible(window)) request.beside = GetWindowRect(window);
    return HELPSHOWHELP(window, request, current.context ? HelpWish::topic : HelpWish::start);
}

bool CXTHELPSHOWCONTEXTHELP(Window window, uint16_t context, uint16_t dialog) {
    // Lives until the call below has returned; only then is the former context put back.
    const HelpPlace place(context, dialog);
    return CXTHELPSHOWHELP(window);
}

unsigned CXTHELPGETGLOBALHELPMSG() {
    return HELPGETGLOBALHELPMSGID();
}

LResult DEFHELPHOOK(Window dialog, unsigned message, WParam wParam, LParam) {
    constexpr int ownHelpButton = 3;
    // Answering 0 leaves all other messages to the dialog.
    if (message != WM_COMMAND || (wParam.lo() != commonHelpButton && wParam.lo() != ownHelpButton)) return 0;
    CXTHELPSHOWHELP(dialog);
    return 1;
}

bool PROCESSVALIDF1() {
    const Window active = GetActiveWindow(), focus = GetFocus();
    if (!active || !focus) return false;
    constexpr size_t longestKey = 39;
    const std::string key = isScript(focus) ? keyAtCaret(focus) : "";
    // Longer keys are treated like none and lead to the page of the context.
    if (!key.empty() && key.size() <= longestKey) {
        WinHelp({.window = active, .file = helpFileName(), .command = HELP_PARTIALKEY, .key = key});
        return true;
    }
    // Unlike the Help buttons, F1 doesn't open the start page when no context is set.
    if (!own<HelpContext>().context) return false;
    CXTHELPSHOWHELP(active);
    return true;
}

} // namespace utilities
