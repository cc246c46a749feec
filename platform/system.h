// Facts about the machine as a whole, and its log.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// Low word: major version in the low byte, minor in the high one (3.10). High word: 6.0, major in the high
// byte.
uint32_t GetVersion();
uint32_t GetWinFlags(); // protected and enhanced mode

inline constexpr int GFSR_SYSTEMRESOURCES = 0, GFSR_GDIRESOURCES = 1, GFSR_USERRESOURCES = 2;
int GetFreeSystemResources(int kind); // percent

// For tests of what happens when resources run out.
void setFreeSystemResources(int percent);

// Shows the text in a box in front of everything, and ends the task.
[[noreturn]] void FatalAppExit(std::string_view text);
// Ends the running task from within, whatever it is doing: its stack is unwound by a TaskEnds. It is no
// std::exception, so that nobody catches it by accident: only whoever made the task, and untilTaskEnds.
[[noreturn]] void endTask(int exitCode);
struct TaskEnds {
    int exitCode;
};
// For destructors, which can't be left by it. Whatever changes windows may run scripts and ask something, and
// the task may be ended meanwhile; then the rest of the work is left undone, and it ends when it next waits.
template<class Work>
void untilTaskEnds(const Work &work) {
    try {
        work();
    } catch (const TaskEnds &) {
    }
}

// One line for whoever looks after the machine: to the standard error stream, or into the log of a headless
// machine, where tests find it.
void OutputDebugString(std::string_view text);
const std::vector<std::string> &machineLog();

} // namespace platform
