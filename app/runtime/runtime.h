// The script runtime of one program: what all its scripts share, whoever runs them.
#pragma once

#include "app/runtime/feature.h"
#include "app/runtime/library/linked_libraries.h"
#include "app/runtime/library/script_files.h"
#include "app/runtime/messages/system_books.h"
#include "app/runtime/messages/trace_window.h"
#include "app/runtime/script_errors.h"
#include "app/runtime/system_variables.h"
#include "engine/call_record.h"
#include "engine/objects/new_objects.h"
#include "engine/values/dates.h"
#include "engine/values/script_heap.h"
#include "platform/far_space.h"

#include <cstddef>
#include <memory>
#include <vector>

namespace app {

class HandlerSource;
class Machine;
class Shell;

// The numbers behind `random` and `any`: always the same ones after a start with the same seed.
struct RandomNumbers {
    uint32_t state = 1;

    uint16_t next() { // 0 to 32767
        state = state * 214013 + 2531011;
        return state >> 16 & 0x7FFF;
    }
};

// What scripts switch on and off for the whole program. They find what they have set, even where this system
// has nothing that goes by it.
struct ProgramSwitches {
    bool savesChanges = true;      // changed books may be saved
    bool suspendsMessages = false; // until the script ends, it alone sends messages to scripts
    bool isMetric = false;
    bool drawsFromCenter = false, drawsDirect = true, drawsTransparent = false;
    bool recordsHistory = true, showsHotwords = true, usesSystemColors = false;
    bool sendsSystemMessages = false, hasSafePalettes = false;
};

struct Runtime {
    // Throws std::bad_alloc when there is no memory for scripts.
    Runtime(Shell &shell, HandlerSource &handlers, std::span<const Feature *const> features = {});
    ~Runtime();
    Runtime(const Runtime &) = delete;
    Runtime &operator=(const Runtime &) = delete;

    // Puts a copy of a value in the place of one that outlives all handlers (frame 0). False: no memory is
    // left, and the error is recorded. Whoever keeps such a value has it marked in machine/collection.cpp.
    bool keepGlobal(engine::Value &kept, engine::Value value);

    // Passed to every call into the engine. Its frame is that of the running handler.
    engine::CallRecord call;

    platform::FarSpace *const space;
    // The evaluation stack: 64 KB that begin a selector, so that a near address is an offset into them, and
    // room for one more item behind them.
    std::byte *const stack;
    // Where results lie that have no place of their own.
    static constexpr uint16_t resultPlace = 16;

    Shell &shell;
    HandlerSource &handlers;
    const std::span<const Feature *const> features; // what the program adds to the language
    std::vector<const SystemProperty *> properties; // by number, once scripts have asked for one
    ScriptErrors errors;
    // Objects whose scripts can't run any more, and which the user wants to keep all the same.
    std::vector<engine::Reference> deadScripts;
    ProgramSwitches switches;
    SystemVariables variables;
    SystemBooks systemBooks;
    TraceWindow trace;
    RandomNumbers random;
    // A running script has: commands then mean objects, and not the text that has the focus.
    bool hasSelectedObjects = false;
    engine::DrawingStyle drawing; // of the next object that a script draws
    ScriptFiles files;
    LinkedLibraries libraries;
    std::vector<std::string> knownPasswords; // scrambled; books are tried with them
    std::string offeredPassword;             // by the running `go`, clear or scrambled
    std::string numberFormat;                // sysnumberformat, a picture; empty: none
    engine::ValueSettings settings;          // what scripts have made of the reader's conventions
    const std::unique_ptr<Machine> machine;
};

} // namespace app
