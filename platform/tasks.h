// Tasks and the baton, as the rest of the platform layer uses them. Programs need only machine.h and
// messages.h.
#pragma once

#include "platform/callback.h"
#include "platform/clock.h"
#include "platform/handles.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

namespace platform {

// The one place where a task waits, whatever it waits for: runs the work that other tasks send meanwhile,
// hands the baton on, and returns true once ready() is true, false when the machine's clock reaches `until`
// (see ticksNow) first. A condition is asked only while the task holds the baton, any number of times, so it
// must change nothing. Whoever makes it true calls wake().
bool waitUntil(const std::function<bool()> &ready, std::optional<uint64_t> until = std::nullopt);

// For a program that looks for something again and again instead of waiting: it rests as waitUntil does, but
// at most for 5 milliseconds. A clock that is moved by hand goes on by that much when all others wait as
// well.
void restBetweenLooks(const std::function<bool()> &ready, std::optional<uint64_t> until);

// Lets time pass and keeps the baton: no other task runs meanwhile, and nobody gets an answer from this one.
void standStill(uint64_t milliseconds);

// Something that a task may be waiting for has changed.
void wake(Task task);

// Hands the baton to any task that has work, and comes back. Returns at once when none has.
bool Yield();

bool IsTask(Task task);
// It has sent something to another task, and looks for no message before it has the answer.
bool waitsForAnswer(Task task);
// Ends the running task where it stands when the machine wants that. Whoever waits is ended anyway.
void endIfAsked();
// The running task is being ended where it stands. Destructors still run, and must start nothing that waits.
bool isTaskEnding();

// Starts a task and returns when it waits for its first message, or has ended. 0: the host refuses a thread.
// An exception that leaves `main` ends the task with a line in the log.
Task startTask(const std::string &name, std::function<int()> main);

// Bytes that are left of the host's stack of the running thread: for whatever calls itself as deeply as it is
// asked to.
size_t hostStackLeft();

// Called at the end of each task, in its thread, newest first: what belongs to the task is given back here.
void atTaskEnd(std::function<void()> work);

// For calls that draw, look for messages or ask for the time: lets the host show the screen and bring input
// when its turn has come, 16 ms after the last. Costs a look at the clock.
void giveHostItsTurn();
// Whether its turn has come. On a headless machine never: what is painted there doesn't hang on its speed.
bool isHostsTurn();

} // namespace platform
