/*
 * Message boxes and file dialogs share one queue, so their answers must be prepared in the order
 * the dialogs will come.
 */
#include "platform/dialogs/answers.h"

#include "platform/machine.h"

namespace platform {

std::optional<PreparedAnswers::Answer> PreparedAnswers::take(bool forFile) {
    // An answer of the other kind stays in front and blocks those behind it: with a file before
    // IDYES, take(false) gives nothing.
    if (answers.empty() || (answers.front().button == 0) != forFile) return std::nullopt;
    Answer answer = std::move(answers.front());
    answers.pop_front();
    return answer;
}

void prepareAnswer(int button, std::string_view partOfText) {
    shared<PreparedAnswers>().answers.push_back({button, std::string(partOfText)});
}

void prepareFile(std::string_view path) {
    shared<PreparedAnswers>().answers.push_back({0, std::string(path)});
}

std::vector<BoxShown> takeBoxesShown() {
    return std::exchange(shared<PreparedAnswers>().shown, {});
}

int answersLeft() {
    return static_cast<int>(shared<PreparedAnswers>().answers.size());
}

} // namespace platform
