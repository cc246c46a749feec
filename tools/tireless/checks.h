// What must hold after each step of a session, whatever has happened in it.
#pragma once

#include "engine/call_record.h"
#include "platform/scenario/stage.h"
#include "platform/surface.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace app {
struct Viewer;
}

namespace tireless {

class Checks {
public:
    explicit Checks(std::vector<std::string> scenario) : lines_(std::move(scenario)) {}

    // After each step of the scenario with these lines.
    void look(platform::Stage &stage);

private:
    bool askForBook(platform::Stage &stage, const std::string &step, bool mayWait);
    void checkPicture(platform::Stage &stage);
    void checkBook(const std::string &step);
    bool hasHandlers() const { return book_.find(" script:\n") != book_.npos; }
    void checkUndo(const std::string &step, const app::Viewer &viewer, const std::string &now);

    const std::vector<std::string> lines_;
    // After the last step:
    std::optional<platform::Surface> picture_;
    std::string book_; // as text
    bool wasScriptRunning_ = false, wentLettersToPage_ = false;
    using Place = std::pair<engine::Client, uint32_t>; // an instance, and the stamp of its book
    Place place_;
    // The command that can be undone there, and the book as it was before; none: that isn't known.
    std::weak_ptr<int> command_;
    std::optional<std::string> before_;
};

// After the program has ended: the books in the current folder are sound, and hold all that was written into
// them. Who writes something notes it by a file, such as "#12#.note", which tells in what. Empty: all is
// well.
std::string faultInFiles();

} // namespace tireless
