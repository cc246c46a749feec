// What becomes of a script error. A call that fails records one in the call record; the machine looks at it
// before the next statement.
//
// While `suspend` is set, as scripts find it, the error is shown and ends everything that runs. Otherwise it
// is kept in `syserror` and `syserrornumber`, and the script goes on with its next statement. Only calls
// that nest too deeply always end all scripts.
#pragma once

#include "engine/values/value.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace app {

struct Runtime;

struct ScriptErrors {
    bool suspend = true;                    // syssuspend
    engine::Value text = engine::nullValue; // syserror, a value of frame 0
    uint16_t number = 0;                    // syserrornumber
    std::string faultyText;                 // where the last text is wrong that did not compile
    std::string faultyLine;                 // and what stands there
    std::string_view runningText;           // the statements that ExecuteScriptText runs
    // One is being shown: what fails meanwhile is only kept.
    bool busy = false;
    // `break to system`, calls without end, or the user: everything that runs ends.
    bool leavesAll = false;
    bool breaksToSystem = false; // it was the first of them
    bool endsLater = false;      // an EndingPutOff lives
    // How the last handler ended that was called from outside of scripts, or by a routine.
    enum class RunEnd : uint8_t { regular, error, breakToSystem } lastRun = RunEnd::regular;
};

// While it lives, errors are not shown: whoever runs the script asks for them afterwards.
class ErrorsKept {
public:
    ErrorsKept(ScriptErrors &errors, bool keeps = true) : errors_(errors), before_(errors.suspend) {
        if (keeps) errors.suspend = false;
    }
    ~ErrorsKept() { errors_.suspend = before_; }
    ErrorsKept(const ErrorsKept &) = delete;
    ErrorsKept &operator=(const ErrorsKept &) = delete;

private:
    ScriptErrors &errors_;
    const bool before_;
};

// While it lives, the error that ends the running scripts stands aside, so that others hear of what these
// have done until then. Not when everything ends, and not again for what these do: where each page that is
// entered turns to the next one, there would be no end.
class EndingPutOff {
public:
    explicit EndingPutOff(Runtime &runtime);
    ~EndingPutOff();
    EndingPutOff(const EndingPutOff &) = delete;
    EndingPutOff &operator=(const EndingPutOff &) = delete;

private:
    Runtime &runtime_;
    const bool isEnding_;
};

// Leaves the running scripts up to where the innermost run began. Thrown past built-in routines, so they hold
// what they must give back in objects.
struct ScriptAbort {};

// Deals with the error in the call record, which is empty afterwards. Throws a ScriptAbort when it ends the
// script.
void HandlePendingScriptError(Runtime &runtime);
// The same for whoever has run a script from outside: the error is shown and nothing is thrown. While other
// scripts wait for that one, a silent error is left that ends them.
void ReportPendingScriptError(Runtime &runtime);
// For an error that a caller has dealt with.
void ResetScriptError(Runtime &runtime);
// Keeps an error for scripts to read.
void keepScriptError(Runtime &runtime, uint16_t number, engine::Value text);
// What scripts are expected to test: a word, like `no such file`, with its number. 0: all went well.
namespace outcomeWord {
inline constexpr uint16_t noSuchFile = 559, readOnly = 560, fileExists = 627, fileNotOpen = 643;
}
void keepOutcome(Runtime &runtime, uint16_t word = 0);

} // namespace app
