// What one part of the program adds to the language of scripts, said by the file that does the work.
//
// A file of the program ends with such lists:
//
//     constexpr Binding routines[] = {{"go", bind<go>}};                  // builtin.h tells how
//     constexpr Command commands[] = {{DefaultRoutine::NewBook, newBook}};
//     constexpr SystemProperty properties[] = {{property("syscursor"), getCursor, setCursor}};
//     extern constinit const Feature cursorFeature{routines, commands, properties};
//
// The program gives all its features to its Runtime. The runtime's own routines and actions work everywhere,
// also at the console; what nobody has brought raises "Cannot execute this command in runtime version".
#pragma once

#include "engine/values/value.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

namespace data {
struct DefaultHandler;
enum class DefaultRoutine : uint8_t;
} // namespace data

namespace app {

struct Runtime;

// What the machine calls for a routine. `arguments` is the top of the stack, `size` the bytes of all
// arguments. Answers what goes into the result register.
using Adapter = uint32_t(Runtime &runtime, const std::byte *arguments, unsigned size);

struct Routine {
    Adapter *adapter;
    const struct Signature *signature = nullptr; // null: it reads the stack by itself
};
struct Binding {
    std::string_view name; // in data/builtins.tsv
    Routine routine;
};

// A standard message that no script has taken. Menu commands are such messages.
struct DefaultCall {
    const data::DefaultHandler &handler;
    engine::Value receiver;
    std::span<const engine::Value> arguments;
    bool isFromMenu; // the user has chosen it; only then it may ask questions
};
// What it does. Answers the null value, unless the message asks for something.
struct Command {
    data::DefaultRoutine routine;
    engine::Value (*run)(Runtime &runtime, const DefaultCall &call);
};

// By its number in data/catalogue.tsv. Both leave the script error when they fail.
struct SystemProperty {
    uint16_t number;
    engine::Value (*get)(Runtime &runtime);
    void (*set)(Runtime &runtime, engine::Value value) = nullptr; // null: it can't be set
};

struct Feature {
    std::span<const Binding> routines;
    std::span<const Command> commands;
    std::span<const SystemProperty> properties;
};

// The row of a list of some features that `is` is looking for, or null.
template<class Row, class Is>
const Row *findInFeatures(std::span<const Feature *const> features, std::span<const Row> Feature::*list,
                          Is is) {
    for (const Feature *const feature : features)
        for (const Row &row : feature->*list)
            if (is(row)) return &row;
    return nullptr;
}

} // namespace app
