// What scripts need of the program around them: its windows, dialogs and settings. The program supplies it;
// the console tools and tests use this class as it is, which has no window and answers "not available".
#pragma once

#include "engine/values/value.h"

#include <cstdint>
#include <string>

namespace app {

struct Runtime;

// A script error that has stopped a script.
struct ErrorReport {
    uint16_t number = 0;
    std::string message; // why
    std::string place;   // where: the handler and its object; empty when nobody would learn from it
};

enum class BookPassword : uint8_t { author = 1, save = 2, open = 3 };

class Shell {
public:
    virtual ~Shell() = default;

    // Whether the user knows a password that the book has. Without a user nobody does.
    virtual bool askBookPassword(Runtime &, engine::Value /*book*/, BookPassword) { return false; }

    // Tells the user. Scripts may run meanwhile.
    virtual void showScriptError(Runtime &, const ErrorReport &) {}
    // The outermost handler of an event has ended: saves that were put off can be made, and the viewer that
    // was current when the event began becomes so again.
    virtual void scriptsHaveEnded(Runtime &) {}
};

} // namespace app
