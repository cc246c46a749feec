/*
 * Puts numbered texts into message boxes and returns the user's answer. showBox first decides
 * whether a question can be put at all, then takes caption and words from textOrNumber, or the
 * caption from the current book, and shows the box. The flag hasBoxOpen in Program spans all of
 * that and turns away requests that arrive meanwhile.
 */
#include "app/shell/dialogs/boxes.h"

#include "app/shell/books/books.h"
#include "app/shell/dialogs/dialogs.h"
#include "app/shell/program.h"
#include "engine/books/books.h"
#include "engine/ole/server_wait.h"
#include "platform/callback.h"
#include "platform/script_messages.h"
#include "platform/windows.h"
#include "utilities/texts.h"

namespace app {
namespace {

// Plain messages come from the book.
std::string captionOfMessages(Program &program) {
    const Viewer &viewer = program.viewers.current();
    std::string caption;
    engine::CallRecord own;
    if (viewer.book) CDBGETVALUE(own, viewer.book, engine::property::caption, &caption);
    // With no book, or a book without a caption, the title made from the file path stands in.
    return caption.empty() ? titleOf(CDBFILEPATH(own, viewer.instance)) : caption;
}

} // namespace

std::string textOrNumber(uint16_t number) {
    constexpr uint16_t missingText = 4029;
    if (const auto text = utilities::LOADRESSTR(number)) return std::string(*text);
    // Should the sentence itself be missing, "%u" leaves the bare number: 86 gives "86".
    return platform::wsprintf(utilities::LOADRESSTR(missingText).value_or("%u"), number);
}

int showBox(uint16_t title, uint16_t text, unsigned style,
            std::span<const platform::FormatArgument> arguments) {
    Program &own = program();
    // While another program is waited for, nobody could answer.
    if (own.hasBoxOpen || engine::CDBOLEWAITINGFORSERVER() || !letScriptAsk(own)) return platform::IDCANCEL;
    // The refusals stand above this line, and nothing returns between here and the reset below. A
    // return added in between would leave later boxes unanswered.
    own.hasBoxOpen = true;
    const std::string caption = title ? textOrNumber(title) : captionOfMessages(own);
    const platform::Window owner = ownerOfQuestions();
    const std::string words = platform::wvsprintf(textOrNumber(text), arguments);
    const platform::SystemQuestion question;
    int answer = MessageBox(owner, words, caption, style);
    // A script has closed the window to which it belonged. The main one stays.
    if (!answer) answer = MessageBox(own.viewers.main().frame, words, caption, style);
    own.hasBoxOpen = false;
    return answer;
}

} // namespace app
