/*
 * Starts the program and brings it the steps, as input or as work in its own task. settle is where
 * the stage lets all tasks run until they are idle, collects the boxes shown and throws the first
 * failure it finds. Requests stay in a list, so a script that a dialog holds up can still fail in
 * a later step, under its own line.
 */
#include "platform/scenario/stage.h"

#include "platform/counters.h"
#include "platform/dialogs.h"
#include "platform/modules.h"
#include "platform/scenario.h"
#include "platform/text.h"

#include <utility>

namespace platform {
namespace {

// One line, whatever the box says.
std::string describe(const BoxShown &box) {
    std::string line = box.title + ": " + box.text + " [" + box.answer + "]";
    std::erase(line, '\r');
    for (char &c : line)
        if (c == '\n') c = ' ';
    return toUtf8(line);
}

} // namespace

Stage::Stage(const std::string &program, const std::string &argument) {
    const unsigned started = WinExec(program + ' ' + argument, 1);
    // Below the lowest module the number is an error and not an instance.
    if (started < lowestModule) throw StepFailure{0, program + " cannot be started."};
    program_ = taskOfInstance(Module(static_cast<uint16_t>(started)));
    settle();
}

void Stage::settle() {
    runUntilIdle();
    for (const BoxShown &box : takeBoxesShown()) {
        boxes_ += describe(box) + '\n';
        if (!box.fault.empty()) throw StepFailure{line, describe(box) + ": " + toUtf8(box.fault)};
    }
    for (const auto &request : requests_)
        if (!request->failure.empty()) throw StepFailure{request->line, toUtf8(request->failure)};
    if (counters().faults) throw StepFailure{line, "A program has ended by a failure."};
}

void Stage::checkProgram() const {
    if (hasProgramEnded()) throw StepFailure{line, "The program has ended."};
}

void Stage::use(const std::vector<InputEvent> &events) {
    checkProgram();
    for (const InputEvent &event : events) takeInput(event);
}

std::string Stage::takeBoxes() {
    return std::exchange(boxes_, {});
}

bool Stage::request(const std::function<void()> &work) {
    checkProgram();
    const auto request = std::make_shared<Request>(Request{line});
    requests_.push_back(request);
    // Another task asks and waits for the answer, so the scenario need not.
    const Task asking = startTask("request", [request, work, program = program_] {
        // Holds the work back until the request is marked as begun; wake makes the task look
        // again.
        waitUntil([&] { return request->begun; });
        runInTask(program, [&] {
            try {
                work();
            } catch (const ScriptFailure &failure) {
                request->failure = failure.message;
            }
        });
        request->done = true;
        return 0;
    });
    request->begun = true;
    wake(asking);
    settle();
    // False while the work still waits, for example in a dialog that it has opened.
    return request->done;
}

void Stage::finish() {
    settle();
    if (const auto left = static_cast<size_t>(answersLeft()))
        throw StepFailure{answerLines_[answerLines_.size() - left], "Nothing has asked for this answer."};
}

} // namespace platform
