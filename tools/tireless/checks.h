// What must hold after each step of a session, whatever has happened in it.
#pragma once

#include "engine/call_record.h"
#include "platform/scenario/stage.h"
#include "platform/surface.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace tireless {

class Checks {
public:
    explicit Checks(std::vector<std::string> scenario) : lines_(std::move(scenario)) {}

    // After each step of the scenario with these lines.
    void look(platform::Stage &stage);

private:
    // An open book after the last step.
    struct Book {
        std::string text;
        engine::Client window; // one of those that show it
        bool canUndo = false;
        // The window whose last command can be undone, and the text before it; none: that isn't known.
        engine::Client writer;
        std::optional<std::string> before;
    };

    bool askForBooks(platform::Stage &stage, const std::string &step, bool mayWait);
    void checkPicture(platform::Stage &stage);
    void checkBooks(const std::string &step);
    bool hasHandlers() const;
    void checkUndo(const std::string &step, const Book &was, Book &now);

    const std::vector<std::string> lines_;
    // After the last step:
    std::optional<platform::Surface> picture_;
    std::map<uint32_t, Book> books_; // by their stamps
    bool wasScriptRunning_ = false, wentLettersToPage_ = false;
};

// After the program has ended: the books in the current folder are sound, and hold all that was written into
// them. Who writes something notes it by a file, such as "#12#.note", which tells in what. Empty: all is
// well.
std::string faultInFiles();

} // namespace tireless
