// Whether the user can see and use the program.
//
// Books may hide or disable their windows and work on, but nobody could answer or close them then. When there
// has been no window in sight for five seconds, the main window comes back. A book that takes it away once
// more is closed, as by the user.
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

    // Asked again and again while a script works. False: its book has to go.
    bool mayGoOn();
    // Whoever waits for something looks as well. As long as no viewer is in sight, a clock does.
    void look();

private:
    void comeBack();

    Program &program_;
    std::optional<uint64_t> unseenSince_;
    unsigned clock_ = 0;
    bool hasBeenSeen_ = false, hasComeBack_ = false;
};

} // namespace app
