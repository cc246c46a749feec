// Modules: programs and libraries, the entries by which others call them, and the resources that they carry.
//
// Each of ours describes itself by one ModuleRegistration, a static object in its shared object. A library is
// found by name, with or without extension or path, ignoring case; its file lies beside the program or in a
// folder that the user has listed (platform/files/host_rules.h), and nowhere else.
//
// A library's `start` and `exit` run once in each machine, at its first load and its last free. The Module of
// a running program is its instance: every task has one of its own.
#pragma once

#include "platform/far_space.h"
#include "platform/files.h"
#include "platform/handles.h"
#include "platform/machine.h"
#include "platform/script_arguments.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeinfo>
#include <utility>
#include <vector>

namespace platform {

// A function that a module offers under a name or an ordinal.
class Entry {
public:
    template<class Result, class... Arguments>
    Entry(const char *name, Result (*function)(Arguments...), uint16_t ordinal = 0)
        : name_(name), ordinal_(ordinal), type_(&typeid(Result(Arguments...))),
          function_(reinterpret_cast<void (*)()>(function)) {
        if constexpr ((requires { &ScriptArgument<Arguments>::from; } && ...) &&
                      (std::is_void_v<Result> || requires { &ScriptArgument<Result>::to; }))
            call_ = &callByWords<Result, Arguments...>;
    }

    std::string_view name() const { return name_; }
    uint16_t ordinal() const { return ordinal_; }

    // The function itself; null when it has another type.
    template<class Signature>
    Signature *as() const {
        return *type_ == typeid(Signature) ? reinterpret_cast<Signature *>(function_) : nullptr;
    }
    // As scripts call it: numbers, handles and far addresses, each in one word. Nothing when the number of
    // arguments is wrong, or when the function takes what scripts cannot give.
    std::optional<int64_t> call(std::span<const int64_t> arguments) const {
        return call_ ? call_(function_, arguments) : std::nullopt;
    }

private:
    using Call = std::optional<int64_t> (*)(void (*)(), std::span<const int64_t>);

    template<class Result, class... Arguments>
    static std::optional<int64_t> callByWords(void (*function)(), std::span<const int64_t> words) {
        if (words.size() != sizeof...(Arguments)) return std::nullopt;
        const auto typed = reinterpret_cast<Result (*)(Arguments...)>(function);
        return [&]<size_t... I>(std::index_sequence<I...>)->int64_t {
            if constexpr (std::is_void_v<Result>)
                return typed(ScriptArgument<Arguments>::from(words[I])...), 0;
            else
                return ScriptArgument<Result>::to(typed(ScriptArgument<Arguments>::from(words[I])...));
        }
        (std::index_sequence_for<Arguments...>());
    }

    const char *name_;
    uint16_t ordinal_;
    const std::type_info *type_;
    void (*function_)();
    Call call_ = nullptr;
};

// Types of resources by their historic numbers; others are the module's own.
inline constexpr uint16_t RT_CURSOR = 1, RT_BITMAP = 2, RT_ICON = 3, RT_MENU = 4, RT_DIALOG = 5,
                          RT_STRING = 6, RT_ACCELERATOR = 9, RT_RCDATA = 10, RT_GROUP_CURSOR = 12,
                          RT_GROUP_ICON = 14;

struct ResourceData { // a string resource is the text alone, without a NUL
    uint16_t type = 0, id = 0;
    std::span<const std::byte> bytes;
    std::string_view name = {}; // in letters, instead of the id
};

// The bitmaps and icons of a module that lie in data/pictures.
std::vector<ResourceData> picturesOf(std::string_view module);

// What callers ask for a resource by: its number, which may also stand in a text, "#123", or its name.
struct ResourceName {
    ResourceName(int number) : id(static_cast<uint16_t>(number)) {}
    ResourceName(std::string_view text);
    ResourceName(const char *text) : ResourceName(std::string_view(text)) {}

    uint16_t id = 0;
    std::string name; // empty: the number counts
};

struct ProgramStart {
    Module instance, previous; // previous: of a task that already runs the same program, or 0
    std::string commandLine;   // without the program's name
    int show = 1;
};

struct ModuleDescription {
    const char *name;                            // "QV40RCR"
    const char *fileName;                        // "MQV40RCR.DLL"
    std::vector<const char *> libraries = {};    // loaded before it and freed after it
    int (*main)(const ProgramStart &) = nullptr; // a program
    bool (*start)(Module) = nullptr;             // a library; false: it cannot be used
    void (*exit)() = nullptr;
    std::vector<Entry> entries = {};
    std::vector<ResourceData> resources = {};
};

class ModuleRegistration {
public:
    explicit ModuleRegistration(ModuleDescription given);
    ~ModuleRegistration();
    ModuleRegistration(const ModuleRegistration &) = delete;
    ModuleRegistration &operator=(const ModuleRegistration &) = delete;

    const ModuleDescription description;
    const std::string file; // the host's name of the program or shared object that holds it
};

std::string programFolder(); // the host folder in which the running program and its libraries lie
// Where libraries and programs are looked for, canonical: that folder, then those that the user has listed.
std::vector<std::string> libraryFolders();
std::vector<std::string> refusedLibraryFolders(); // which the user has not listed by a full path

Module GetModuleHandle(std::string_view name); // 0 unless it is loaded
std::string GetModuleFileName(Module module);  // full path in canonical spelling
int GetModuleUsage(Module module);             // tasks and libraries that hold it

// Counted. Below 32 it has failed: 2 not found, 8 no memory, 11 not a library of ours, 20 its start refused.
// What a program's description lists is freed with its task. Everything else stays until it is freed, since
// libraries also load for the good of all tasks.
Module LoadLibrary(std::string_view name);
inline constexpr uint16_t lowestModule = 32;
void FreeLibrary(Module module);
// Runs when a module goes, after its exit function.
void whenModuleGoes(std::function<void(Module)> work);

// Names ignore case. Null when there is none.
const Entry *GetProcAddress(Module module, std::string_view name);
const Entry *GetProcAddress(Module module, uint16_t ordinal);
template<class Signature>
Signature *procedure(Module module, std::string_view name) {
    const Entry *entry = GetProcAddress(module, name);
    return entry ? entry->template as<Signature>() : nullptr;
}
// An entry in the 32 bits of a stored procedure address, and back; null for any other address.
FarAddress entryAddress(const Entry &entry);
const Entry *entryAt(FarAddress address);

// Starts a program of ours as a new task and returns when it waits for its first message, or has ended. Host
// programs start only when the user has listed them (platform/files/host_rules.h). Above 32: started.
// 2 file not found, 3 path not found, 8 no memory, 11 not a program.
//
// When a host program has ended, this task calls `whenEnded` at the next turn of its message loop, or soon
// after. A status of 0 means that all went well.
unsigned WinExec(std::string_view commandLine, int show, std::function<void(int status)> whenEnded = {});

// The module that an instance belongs to, which is the same for all tasks of a program; else the module
// itself.
Module moduleOfInstance(Module instance);
Task taskOfInstance(Module instance);
// Copies the T of another instance into the T of this task (see own<T>()). False when it is gone.
DataSet *instanceData(Module instance);
template<class T>
bool GetInstanceData(Module instance) {
    DataSet *theirs = instanceData(instance);
    if (theirs) own<T>() = theirs->get<T>();
    return theirs != nullptr;
}

// Resources. C++ code takes the bytes; a block is for whoever needs a far address.
// Names ignore case. Null when there is none.
const ResourceData *FindResource(Module module, const ResourceName &name, uint16_t type);
Block LoadResource(Module module,
                   const ResourceData *resource); // the same block each time, until the module goes
FarAddress LockResource(Block block);
uint64_t SizeofResource(const ResourceData *resource);
File AccessResource(const ResourceData *resource);  // read-only, at position 0
std::string LoadString(Module module, uint16_t id); // empty when there is none

} // namespace platform
