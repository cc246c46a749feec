// Whether the user can see the program.
//
// Books may hide their windows and work on, but nobody could answer or close what can't be seen. When there
// has been no window in sight for five seconds, the main window comes back. A book that hides it once more is
// closed, as the user would close it.
#pragma once

#include "platform/handles.h"

#include <cstdint>
#include <optional>

namespace app {

class Program;

// Whether the user can get hold of a window, and isn't only told that it is there.
bool isOnScreen(platform::Window window);

class Sight {
public:
    explicit Sight(Program &program) : program_(program) {}
    ~Sight();
    Sight(const Sight &) = delete;
    Sight &operator=(const Sight &) = delete;

    // Whoever lets time pass looks: the idle program, a script that works, and one that waits for something.
    // As long as no viewer is in sight, a clock does, too.
    void look();

private:
    void comeBack();

    Program &program_;
    std::optional<uint64_t> unseenSince_;
    unsigned clock_ = 0;
    bool hasBeenSeen_ = false, hasComeBack_ = false;
};

} // namespace app
