// Messages that extensions send to scripts, with data in C++ form (engine event runScript).
#pragma once

#include "engine/values/value.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

namespace app {

struct Runtime;

// How extensions name their types.
enum class ExtensionType : uint16_t {
    byte = 0,
    word = 1,
    integer = 2, // 16 bits
    dword = 3,
    longInteger = 4, // 32 bits
    float_ = 5,
    double_ = 6,
    text = 7, // ends with a NUL
    logical = 100,
    value = 200 // a value word, as it is
};

struct ExtensionArgument {
    ExtensionType type;
    const void *datum;
};

struct ExtensionMessage {
    engine::Value receiver = engine::nullValue;
    uint16_t number = 0; // of a standard message; 0: by its name
    std::string_view name;
    std::span<const ExtensionArgument> arguments;

    // Where the answer goes, and in which form. Without room for one it is a message, else a question: a get
    // handler answers. A text is cut to its room.
    ExtensionType resultType = ExtensionType::value;
    std::span<std::byte> result;
};

// True when something other than null has come back. `status` tells why not: 9 a type that there is not, 13
// no memory, 107 an answer of another type, 255 an argument without a datum. A message that nobody answers is
// no failure.
bool SendExtensionMessage(Runtime &runtime, const ExtensionMessage &message, uint8_t &status);

} // namespace app
