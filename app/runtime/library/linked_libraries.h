// Functions of libraries that scripts have linked, and call by names of their own.
//
//     linkDLL "USER"
//         INT screenSize = GetSystemMetrics(INT)
//     end
//     put screenSize(0)
//
// The declaration tells the types, which the compiler writes down as the instructions of such a call. They
// are read here, not run: a book can't bring an address along.
#pragma once

#include "engine/values/value.h"
#include "platform/modules.h"
#include "platform/text.h"

#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace app {

struct Runtime;

class LinkedLibraries {
public:
    ~LinkedLibraries();

    // All leave the script error when they fail. What was linked before a faulty entry stays.
    void link(Runtime &runtime, std::string_view library, std::span<const uint8_t> declaration);
    void unlink(Runtime &runtime, std::string_view library);
    void unlink(Runtime &runtime, std::span<const std::string> names, std::string_view library);

    // The last one that was linked comes first.
    std::vector<std::string> functionsOf(std::string_view library) const;
    std::vector<std::string> files() const;

    // Nothing: no function is linked under this name.
    std::optional<engine::Value> call(Runtime &runtime, std::string_view name,
                                      std::span<const engine::Value> arguments);

private:
    // How a result becomes a value.
    enum class Result : uint8_t { none, byte, word, dword, float_, double_, text };
    struct Function {
        platform::Module library;
        const platform::Entry *entry = nullptr;
        std::vector<engine::TypeCode> arguments;
        Result result = Result::none;
        engine::TypeCode type{}; // of the result
        int uses = 1, number = 0;
    };
    struct Library {
        platform::Module module;
        int links = 0;
    };
    struct IgnoreCase {
        using is_transparent = void;
        bool operator()(std::string_view a, std::string_view b) const { return platform::lstrcmpi(a, b) < 0; }
    };

    static std::optional<Function> read(std::span<const uint8_t> call);
    Library *find(std::string_view library);
    void drop(size_t library);

    std::vector<Library> libraries_; // in the order in which they were linked
    std::map<std::string, Function, IgnoreCase> functions_;
    int lastNumber_ = 0; // of functions, in the order in which they were linked
};

engine::Value linkedFiles(Runtime &runtime); // of sysLinkedDLLs

} // namespace app
