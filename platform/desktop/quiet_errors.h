// The libraries below SDL write to the standard error stream when something is missing. One clear sentence of
// ours says it, so theirs go nowhere while an object of this class lives.
#pragma once

#include <fcntl.h>
#include <unistd.h>

namespace platform {

class QuietErrors {
public:
    QuietErrors() : errors_(dup(STDERR_FILENO)) {
        const int nothing = open("/dev/null", O_WRONLY | O_CLOEXEC);
        dup2(nothing, STDERR_FILENO);
        close(nothing);
    }
    ~QuietErrors() {
        dup2(errors_, STDERR_FILENO);
        close(errors_);
    }
    QuietErrors(const QuietErrors &) = delete;
    QuietErrors &operator=(const QuietErrors &) = delete;

private:
    int errors_;
};

} // namespace platform
