/*
 * Keeps track of programs and libraries: what has registered itself in the process, and what each
 * machine has loaded of it. A name is looked up among the registrations, and if it is unknown, a
 * shared object is loaded, whose static objects then register themselves. LoadLibrary counts the
 * users of a library, while WinExec gives each run of a program its own instance beside the shared
 * program record. Failures come back as small numbers in place of a module. Entries and resources
 * are found through the same records.
 */
#include "platform/modules.h"

#include "data/picture_files.h"
#include "platform/files/file_system.h"
#include "platform/handle_table.h"
#include "platform/machine/host_programs.h"
#include "platform/machine/machine_inside.h"
#include "platform/memory.h"
#include "platform/system.h"
#include "platform/tasks.h"
#include "platform/text.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <mutex>
#include <unordered_map>

#include <dlfcn.h>

namespace platform {
namespace {

// What has described itself in this process, for all its machines. It changes only while the host loads a
// shared object.
struct Registry {
    std::mutex mutex;
    // Not owned. Each registration enters itself when it is constructed and leaves when it is
    // destroyed.
    std::vector<const ModuleRegistration *> all;
};
Registry &registry() {
    static auto &registry = *new Registry; // the last registrations go after all statics of this library
    return registry;
}

// Serves for modules and for instances of programs. Both refer to the same registration, and only
// the number in `module` tells them apart.
struct ModuleRecord {
    const ModuleRegistration &registration;
    Module module;                      // itself, or the program of an instance
    Task task;                          // of an instance
    int users = 0;                      // -1: it always exists
    std::vector<Module> libraries = {}; // loaded for it
    // Blocks already made by LoadResource, which remove() frees.
    std::unordered_map<const ResourceData *, Block> resources = {};

    const ModuleDescription &description() const { return registration.description; }
    // A program at 40 holds 40 in its own record and is none. Its instance at 41 also holds 40,
    // which differs from 41.
    bool isInstance(uint16_t number) const { return module.number() != number; }
};

struct Modules {
    Modules();
    HandleTable<ModuleRecord> table{lowestModule + 1}; // 32 and below are failures
    std::vector<std::function<void(Module)>> watchers;
    // Entries in the form of addresses: the n-th byte of this block stands for the n-th of them.
    FarAddress entryBlock;
    // Entries are only ever appended, so an address once given out keeps its meaning.
    std::vector<const Entry *> entries;
};

// Null for a number that is in no record, which includes the error numbers that LoadLibrary may
// answer.
ModuleRecord *find(Module module) {
    return shared<Modules>().table.find(module.number());
}

// A name as callers give it: perhaps with a path, perhaps with an extension.
std::string_view plainName(std::string_view name) {
    // If there is no separator, npos + 1 is 0 and the name stays whole. C:\LIB\TOOLS.DLL becomes
    // TOOLS.DLL here and TOOLS in the next line, which cuts at the first dot.
    name = name.substr(name.find_last_of("\\/:") + 1);
    return name.substr(0, name.find('.'));
}

// Path and extension do not count, nor does case. A module that is known already is thus found by
// a name that gives another folder.
bool isCalled(const ModuleRegistration &registration, std::string_view name) {
    const std::string_view plain = plainName(name);
    return lstrcmpi(registration.description.name, plain) == 0 ||
           lstrcmpi(plainName(registration.description.fileName), plain) == 0;
}

// The test runs under the lock, so it must not register anything or search again. Loading a shared
// object must happen outside it for the same reason, since the new registrations take the lock
// themselves.
template<class Test>
const ModuleRegistration *findRegistration(Test test) {
    Registry &all = registry();
    const std::lock_guard guard(all.mutex);
    const auto it = std::find_if(all.all.begin(), all.all.end(), test);
    return it == all.all.end() ? nullptr : *it;
}

// Absolute and without symbolic links, so that two names of one file compare equal. An empty
// answer means that the file does not exist, which findObject uses as its test. realpath allocates
// the result, hence the free.
std::string realName(const std::string &file) {
    char *real = realpath(file.c_str(), nullptr);
    const std::string result = real ? real : "";
    std::free(real);
    return result;
}

// The shared object for a name: in the program's folder and the listed ones, nowhere else. Its file may have
// the name itself, or the host's extension.
std::string findObject(std::string_view name) {
    const bool hasFolder = name.find_first_of("\\/:") != std::string_view::npos;
    // A folder in the name does not widen the search. It only picks one of the listed folders, and
    // if it is none of them, nothing is found.
    const std::string wanted = hasFolder ? fullPath(name.substr(0, name.find_last_of("\\/:") + 1)) : "";
    const std::string_view file = name.substr(name.find_last_of("\\/:") + 1);
    // The program's folder need not lie on any drive.
    for (const std::string &own : {std::string(file), std::string(plainName(file)) + ".so"}) {
        const std::string beside = programFolder() + '/' + own;
        // An empty name must be left out here, as it would stand for the program's folder itself,
        // which exists.
        if (!hasFolder && !own.empty() && !realName(beside).empty()) return beside;
    }
    for (const std::string &folder : libraryFolders()) {
        if (hasFolder && folder != wanted) continue;
        // TOOLS.DLL is tried under that name first, then as TOOLS.SO.
        for (const std::string &candidate : {std::string(file), std::string(plainName(file)) + ".SO"})
            if (const Place place = locate(folder + '\\' + candidate); place.exists) return place.host;
    }
    return "";
}

// What is known by a name, after loading its shared object if need be. Otherwise `error` tells why not.
const ModuleRegistration *provide(std::string_view name, uint16_t &error) {
    // Known registrations come first, so a shared object is not looked for again once it has
    // registered a module of that name.
    if (const auto *known = findRegistration([&](const auto *r) { return isCalled(*r, name); })) return known;
    const std::string file = findObject(name);
    error = fileNotFound;
    if (file.empty()) return nullptr;
    // Set before the step that may fail, and left so if the object loads but registers nothing.
    // Callers may look at `error` only when the answer is null.
    error = 11;
    // Global, so that a type of ours is the same one in all shared objects.
    if (!dlopen(file.c_str(), RTLD_NOW | RTLD_GLOBAL)) {
        OutputDebugString(dlerror());
        return nullptr;
    }
    // Searched by file and not by name, because the module inside may call itself something else.
    // Registrations keep the real name, so this side needs it, too.
    return findRegistration([&, real = realName(file)](const auto *r) { return r->file == real; });
}

Modules::Modules() {
    // The file name of the display tells its format: callers store it with saved pictures.
    const ScreenFormat format = machine().options().format;
    const char *display = format == ScreenFormat::trueColour ? "QVTRUE"
                          : format == ScreenFormat::palette  ? "QVPAL"
                                                             : "QVMONO";
    // These modules exist from the start. One that has not registered itself is passed over
    // without an error.
    for (const char *name : {"KERNEL", "USER", "GDI", display})
        if (const auto *found = findRegistration([&](const auto *r) { return isCalled(*r, name); })) {
            // Not done through add(), which asks for the shared Modules that are still being
            // constructed here.
            const Module module(table.add(std::make_unique<ModuleRecord>(ModuleRecord{*found})));
            table.find(module.number())->module = module;
            // Keeps release() from ever counting it down, and LoadLibrary from counting it up.
            table.find(module.number())->users = -1;
        }
}

// The new record refers to itself and has no users yet. The caller must count the first user, or
// make it an instance by setting `module` to the program. The answer is null if the table gives no
// number.
Module add(const ModuleRegistration &registration) {
    auto &table = shared<Modules>().table;
    const Module module(table.add(std::make_unique<ModuleRecord>(ModuleRecord{registration})));
    if (module) find(module)->module = module;
    return module;
}

void remove(Module module) {
    Modules &modules = shared<Modules>();
    // The record leaves the table first, so watchers get a number that find() no longer knows. The
    // module must exist, since the record is used unchecked.
    const auto record = modules.table.remove(module.number());
    for (const auto &[resource, block] : record->resources) GlobalFree(block);
    for (const auto &watcher : modules.watchers) watcher(module);
}

// False when one of them fails; then none is loaded.
bool loadAll(const ModuleDescription &description, std::vector<Module> &loaded) {
    for (const char *name : description.libraries) {
        const Module library = LoadLibrary(name);
        if (library.number() < lowestModule) {
            OutputDebugString(std::string(description.name) + " needs " + name + ", which cannot be loaded.");
            // What was loaded so far is given back, the latest first.
            for (; !loaded.empty(); loaded.pop_back()) FreeLibrary(loaded.back());
            return false;
        }
        loaded.push_back(library);
    }
    return true;
}

// Drops one user of a module; the last one takes it along.
void release(Module module) {
    ModuleRecord *record = find(module);
    // Unknown modules and those that always exist are left alone, and so is one that still has
    // users after this one.
    if (!record || record->users < 0 || --record->users > 0) return;
    // Called while the libraries it needs are still loaded.
    if (record->description().exit) record->description().exit();
    // Taken out of the record, which remove() destroys. The libraries themselves go last, in
    // reverse order, since they were there before the module.
    const std::vector<Module> libraries = std::move(record->libraries);
    remove(module);
    std::for_each(libraries.rbegin(), libraries.rend(), FreeLibrary);
}

Module loaded(const ModuleRegistration &registration) {
    Module module;
    shared<Modules>().table.forEach([&](uint16_t number, const ModuleRecord &record) {
        // Compares the address of the registration, not its name. Instances have the same
        // registration and must be left out.
        if (&record.registration == &registration && !record.isInstance(number)) module = Module(number);
    });
    return module;
}

} // namespace

ModuleRegistration::ModuleRegistration(ModuleDescription given)
    : description(std::move(given)), file([this] {
          Dl_info holder{};
          // Asks which loaded file contains this very object, so a registration must be a static
          // of its module. One on the heap or the stack would lie in no file.
          dladdr(this, &holder);
          return realName(holder.dli_fname ? holder.dli_fname : "");
      }()) {
    Registry &all = registry();
    const std::lock_guard guard(all.mutex);
    all.all.push_back(this);
}

ModuleRegistration::~ModuleRegistration() {
    Registry &all = registry();
    const std::lock_guard guard(all.mutex);
    // Runs when the shared object or the process goes, so that no search meets a dangling pointer.
    std::erase(all.all, this);
}

std::string programFolder() {
    // The link leads to the running program, so /opt/app/run gives /opt/app, whatever the current
    // directory is.
    const std::string program = realName("/proc/self/exe");
    return program.substr(0, program.rfind('/'));
}

std::vector<std::string> libraryFolders() {
    // The program's own folder stands first, and findObject searches in this order.
    std::vector<std::string> folders = {fromHostPath(programFolder())};
    for (const std::string &folder : shared<FileSystem>().rules().libraryFolders)
        folders.push_back(fromHostPath(folder));
    std::erase(folders, ""); // on no drive
    return folders;
}

std::vector<std::string> refusedLibraryFolders() {
    std::vector<std::string> folders;
    // Only the encoding changes. Unlike the library folders, these are not turned into paths on a
    // drive.
    for (const std::string &folder : shared<FileSystem>().rules().refusedFolders)
        folders.push_back(fromUtf8(folder));
    return folders;
}

std::vector<ResourceData> picturesOf(std::string_view module) {
    std::vector<ResourceData> found;
    for (const data::PictureFile &file : data::pictureFiles) {
        if (file.module != module) continue;
        // The bytes are a view of the built-in data, not a copy.
        ResourceData picture{.type = file.kind == "icon" ? RT_ICON : RT_BITMAP,
                             .bytes = std::as_bytes(file.bytes)};
        const auto [end, error] =
            std::from_chars(file.id.data(), file.id.data() + file.id.size(), picture.id);
        // An id of 12 has become a number above. One such as ARROW cannot be read as a number and
        // serves as the name.
        if (error != std::errc()) picture.name = file.id;
        found.push_back(picture);
    }
    return found;
}

// Finds only what is loaded already and leaves the count of users unchanged.
Module GetModuleHandle(std::string_view name) {
    Module module;
    shared<Modules>().table.forEach([&](uint16_t number, const ModuleRecord &record) {
        if (!module && !record.isInstance(number) && isCalled(record.registration, name))
            module = Module(number);
    });
    return module;
}

std::string GetModuleFileName(Module module) {
    const ModuleRecord *record = find(module);
    if (!record) return "";
    const std::string &file = record->registration.file;
    const std::string folder = fromHostPath(file.substr(0, file.rfind('/')));
    // The root of a drive may end with its backslash already, and a second one must not follow.
    // The file name is the one from the description, not that of the shared object.
    return folder + (folder.ends_with('\\') ? "" : "\\") + record->description().fileName;
}

int GetModuleUsage(Module module) {
    // An instance is asked about its program, so the answer is the number of running instances.
    // Modules that always exist have -1, which becomes 1.
    const ModuleRecord *record = find(moduleOfInstance(module));
    return record ? std::abs(record->users) : 0;
}

Module LoadLibrary(std::string_view name) {
    uint16_t error = 0;
    const ModuleRegistration *registration = provide(name, error);
    if (!registration) return Module(error);
    // A program cannot be loaded as a library.
    if (registration->description.main) return Module(11);
    if (const Module module = loaded(*registration)) {
        // A second load only adds a user. The start function does not run again.
        if (ModuleRecord *record = find(module); record->users >= 0) ++record->users;
        return module;
    }
    const Module module = add(*registration);
    if (!module) return Module(8);
    // Entered and counted before its own libraries are loaded. If A needs B and B needs A, the
    // inner call finds A and counts a second user, where it would otherwise go round without end.
    find(module)->users = 1;
    const ModuleDescription &description = registration->description;
    std::vector<Module> libraries;
    // loadAll has already given back what it had loaded, so only the module itself is left to
    // remove.
    if (!loadAll(description, libraries)) return remove(module), Module(fileNotFound);
    find(module)->libraries = libraries;
    // Comes last, when the libraries are in place and recorded. A module without a start function
    // counts as started.
    if (!description.start || description.start(module)) return module;
    // Not release(), which would call the exit function of a module that has not started.
    remove(module);
    std::for_each(libraries.rbegin(), libraries.rend(), FreeLibrary);
    return Module(20);
}

void FreeLibrary(Module module) {
    // An instance is not a library: it is removed by RunningProgram when its task ends.
    if (const ModuleRecord *record = find(module); record && !record->isInstance(module.number()))
        release(module);
}

void whenModuleGoes(std::function<void(Module)> work) {
    // Watchers stay as long as the Modules do, and they are called in the order in which they
    // came.
    shared<Modules>().watchers.push_back(std::move(work));
}

// ---- Entries ----

const Entry *GetProcAddress(Module module, std::string_view name) {
    // An instance will do as well as its program, as both records lead to the same description.
    const ModuleRecord *record = find(module);
    if (record)
        for (const Entry &entry : record->description().entries)
            if (lstrcmpi(entry.name(), name) == 0) return &entry;
    return nullptr;
}

const Entry *GetProcAddress(Module module, uint16_t ordinal) {
    const ModuleRecord *record = find(module);
    // The ordinal 0 finds nothing, even if an entry has 0 as its own.
    if (record && ordinal)
        for (const Entry &entry : record->description().entries)
            if (entry.ordinal() == ordinal) return &entry;
    return nullptr;
}

// Gives an entry an address that callers can keep in place of a function pointer; entryAt leads
// back. The third entry gets the start of the block plus 2, and asking again for the same entry
// gives the same address.
FarAddress entryAddress(const Entry &entry) {
    Modules &modules = shared<Modules>();
    auto it = std::find(modules.entries.begin(), modules.entries.end(), &entry);
    if (it == modules.entries.end()) {
        FarSpace &space = farSpace();
        if (!modules.entryBlock) modules.entryBlock = space.allocate(SelectorKind::code, 0, selectorSize);
        // The block grows by one byte for each entry. When the selector is full or cannot grow,
        // the answer is a null address and the list stays as it was, so bytes and entries keep in
        // step.
        if (modules.entries.size() == selectorSize ||
            !space.resize(modules.entryBlock, modules.entries.size() + 1))
            return FarAddress();
        space.setAccess(modules.entryBlock, Access::read);
        it = modules.entries.insert(it, &entry);
    }
    return modules.entryBlock + static_cast<uint32_t>(it - modules.entries.begin());
}

const Entry *entryAt(FarAddress address) {
    const Modules &modules = shared<Modules>();
    // For an address below the block the unsigned difference wraps round to a huge number, so the
    // one comparison with the size refuses both sides.
    const uint32_t index = address.value - modules.entryBlock.value;
    return modules.entryBlock && index < modules.entries.size() ? modules.entries[index] : nullptr;
}

// ---- Programs ----

namespace {

// The first object of a program's task, so the last to go: what is held for the task is given back when
// nothing of it is left, and before any other task runs.
struct RunningProgram {
    Module instance;
    ~RunningProgram() {
        const ModuleRecord *record = find(instance);
        if (!record) return;
        // Copied, because remove() destroys the record while the list and the program's number are
        // still needed. The program is released last, so its exit function may run then if this
        // was its last instance.
        const std::vector<Module> libraries = record->libraries;
        const Module program = record->module;
        std::for_each(libraries.rbegin(), libraries.rend(), FreeLibrary);
        remove(instance);
        release(program);
    }
};

unsigned startProgram(const ModuleRegistration &registration, const std::string &commandLine, int show) {
    Module program = loaded(registration);
    if (!program) program = add(registration);
    Module previous;
    // Looks for another run of the same program before the new instance is entered. If there are
    // several, the one visited last is taken.
    shared<Modules>().table.forEach([&](uint16_t number, const ModuleRecord &record) {
        if (record.isInstance(number) && record.module == program) previous = Module(number);
    });
    const Module instance = add(registration);
    if (!program || !instance) return 8;
    ++find(program)->users;
    // From here on the record counts as an instance, no longer as a second module of this
    // registration.
    find(instance)->module = program;

    unsigned result = instance.number();
    // Read here, in the task of the caller, because the new task has a directory of its own and is
    // to begin in this one.
    const std::string folder = currentDirectory();
    const Task task = startTask(registration.description.name,
                                [&, start = ProgramStart{instance, previous, commandLine, show}] {
                                    const auto main = registration.description.main;
                                    own<RunningProgram>().instance = start.instance;
                                    find(start.instance)->task = GetCurrentTask();
                                    setCurrentDrive(folder[0]);
                                    setCurrentDirectory(folder);
                                    std::vector<Module> libraries;
                                    // The task ends with -1 before its main has run, and through
                                    // `result` the caller of WinExec learns that the start failed.
                                    if (!loadAll(registration.description, libraries))
                                        return result = fileNotFound, -1;
                                    find(start.instance)->libraries = std::move(libraries);
                                    return main(start);
                                });
    if (task) return result;
    // Without a task there is no RunningProgram to clean up, so the instance and the use of the
    // program are given back here.
    remove(instance);
    release(program);
    return 8;
}

} // namespace

unsigned WinExec(std::string_view commandLine, int show, std::function<void(int status)> whenEnded) {
    const bool quoted = commandLine.starts_with('"');
    // The search starts at 1 to pass over an opening quote. In "C:\A B.EXE" x the closing quote is
    // at 11, so the name is the ten characters from 1 on, and the rest begins at 12.
    const size_t end = std::min(commandLine.find(quoted ? '"' : ' ', 1), commandLine.size());
    const std::string_view name = commandLine.substr(quoted, end - quoted);
    // If the closing quote is missing, end + 1 would lie beyond the text, and substr would throw.
    std::string_view rest = commandLine.substr(std::min(end + quoted, commandLine.size()));
    rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));

    uint16_t error = 0;
    const ModuleRegistration *registration = provide(name, error);
    if (registration && registration->description.main)
        return startProgram(*registration, std::string(rest), show);
    // It is known, but a library has no main to run.
    if (registration) return 11;
    // Only a name that gave no module may stand for a program of the host, and only if the rules
    // list it. Otherwise the reason found by provide() is the answer. `whenEnded` is used in this
    // case alone.
    const std::string host = shared<FileSystem>().rules().program(plainName(name));
    return host.empty() ? error : startHostProgram(host, rest, std::move(whenEnded));
}

Module moduleOfInstance(Module instance) {
    const ModuleRecord *record = find(instance);
    // A module that is no instance refers to itself, so callers may pass either kind.
    return record ? record->module : Module();
}

Task taskOfInstance(Module instance) {
    const ModuleRecord *record = find(instance);
    return record ? record->task : Task();
}

DataSet *instanceData(Module instance) {
    // Null when the module is no instance or its task is gone. The data belongs to the task, so
    // the pointer must not be kept beyond it.
    TaskRecord *task = Machine::Inside::here().tasks.find(taskOfInstance(instance).number());
    return task ? &task->data : nullptr;
}

// ---- Resources ----

ResourceName::ResourceName(std::string_view text) : name(text) {
    if (!text.starts_with('#')) return;
    const char *const end = text.data() + text.size();
    // #12 becomes the number 12 without a name. In #12x the digits do not reach the end, so the
    // whole text remains the name, and FindResource goes by that.
    if (std::from_chars(text.data() + 1, end, id).ptr == end) name.clear();
}

const ResourceData *FindResource(Module module, const ResourceName &name, uint16_t type) {
    const ModuleRecord *record = find(module);
    if (record)
        for (const ResourceData &resource : record->description().resources)
            if (resource.type == type && lstrcmpi(resource.name, name.name) == 0 &&
                (!name.name.empty() || resource.id == name.id))
                return &resource;
    return nullptr;
}

Block LoadResource(Module module, const ResourceData *resource) {
    // Instances use the record of their program, so that all of them share one block for a
    // resource.
    ModuleRecord *record = find(moduleOfInstance(module));
    if (!record || !resource) return Block();
    Block &block = record->resources[resource];
    // Allocated and filled at the first request only. If the allocation fails, a null block is
    // kept and answered, and the next request tries again.
    if (!GlobalSize(block) && (block = GlobalAlloc(GMEM_MOVEABLE | GMEM_DDESHARE, resource->bytes.size())))
        std::copy(resource->bytes.begin(), resource->bytes.end(), blockBytes(block).begin());
    return block;
}

FarAddress LockResource(Block block) {
    return GlobalLock(block);
}

uint64_t SizeofResource(const ResourceData *resource) {
    return resource ? resource->bytes.size() : 0;
}

File AccessResource(const ResourceData *resource) {
    // The file reads from the bytes of the resource, with no need to load a block first.
    return resource ? openBytes(resource->bytes) : noFile;
}

std::string LoadString(Module module, uint16_t id) {
    const ResourceData *resource = FindResource(module, id, RT_STRING);
    if (!resource) return "";
    // The length comes from the resource, as its bytes need not end with NUL.
    return {reinterpret_cast<const char *>(resource->bytes.data()), resource->bytes.size()};
}

} // namespace platform
