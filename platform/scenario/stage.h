// Where a scenario plays: the program under test, and what can be done with it. The scenario is a task of the
// same machine, which goes on whenever all others wait.
#pragma once

#include "platform/host.h"
#include "platform/tasks.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace platform {

struct StepFailure {
    int line;
    std::string message; // UTF-8
};

class Stage {
public:
    // Starts a program of ours and lets it run until it waits.
    Stage(const std::string &program, const std::string &argument);

    int line = 0; // of the step that runs

    // Lets all tasks run until they wait. Fails when a script or a program has failed meanwhile, or a box did
    // not get the answer that it asked for.
    void settle();

    void use(const std::vector<InputEvent> &events);    // mouse and keys, in one go
    void noteAnswer() { answerLines_.push_back(line); } // one was prepared for a box to come
    std::string takeBoxes();

    // Does something in the program's task. It may outlast this step, since it may open a dialog that the
    // following ones work in. True: it is done.
    bool request(const std::function<void()> &work);

    bool hasProgramEnded() const { return !IsTask(program_); }

    // After the last step: no answer may be left.
    void finish();

private:
    struct Request {
        int line;
        bool begun = false, done = false;
        std::string failure;
    };
    void checkProgram() const;

    Task program_;
    std::vector<std::shared_ptr<Request>> requests_;
    std::vector<int> answerLines_;
    std::string boxes_;
};

} // namespace platform
