// What a headless machine answers in the place of its user, and what it would have shown.
#pragma once

#include "platform/dialogs.h"

#include <deque>
#include <optional>

namespace platform {

struct PreparedAnswers {
    struct Answer {
        int button = 0;   // 0: a file; or answeredLater
        std::string text; // a part that the box must have, or the path
    };
    std::deque<Answer> answers;
    std::vector<BoxShown> shown;

    // Takes the next one, if it is of this kind.
    std::optional<Answer> take(bool forFile);
};

} // namespace platform
