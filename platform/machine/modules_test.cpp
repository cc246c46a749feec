/*
 * Checks the module calls from loading to unloading: libraries, entries, resources, tasks and
 * programs of the host. Two libraries and a program are registered as static objects, so the tests
 * can load them by name without a file. Their functions leave traces in the shared Log, whose text
 * proves the order and the number of starts and exits. The program then waits on the flag in the
 * shared Running until a test sets it.
 */
#include "platform/modules.h"

#include "platform/clock.h"
#include "platform/controls.h"
#include "platform/machine/script_calls.h"
#include "platform/machine_test_fixture.h"
#include "platform/memory.h"
#include "platform/messages.h"
#include "platform/tasks.h"
#include "platform/windows.h"

#include <array>
#include <cstring>
#include <fstream>
#include <random>
#include <sstream>

#include <sys/stat.h>
#include <unistd.h>

namespace platform {
namespace {

using namespace std::literals;

// A library and a program of the kind that the system is made of.
struct Log {
    std::string text;
};

int addNumbers(int a, int16_t b) {
    return a + b;
}
int lengthOf(std::string_view text) {
    return static_cast<int>(text.size());
}
void takesMore(std::string &text) {
    text = "changed";
}

constexpr std::byte greeting[] = {std::byte{'h'}, std::byte{'i'}};

// Only ADDNUMBERS has a number, and the last resource has a name beside the number 0. The comma in
// start appends to the log and still returns true, which lets the load succeed.
const ModuleRegistration library{
    {.name = "TESTLIB",
     .fileName = "MTESTLIB.DLL",
     .start = [](Module) { return shared<Log>().text += "start ", true; },
     .exit = [] { shared<Log>().text += "exit "; },
     .entries = {{"ADDNUMBERS", addNumbers, 7}, {"LengthOf", lengthOf}, {"TakesMore", takesMore}},
     .resources = {{RT_STRING, 5, greeting}, {RT_RCDATA, 0, greeting, "Page"}}}};
const ModuleRegistration refusing{
    {.name = "REFUSING", .fileName = "REFUSING.DLL", .start = [](Module) { return false; }}};

struct Figures {
    int computed = 0;
};
struct Running {
    std::vector<Module> instances;
    bool end = false;
};

// Keeps a task alive for as long as a test wants. The first instance has no predecessor and
// computes 42 itself; a later one must get its Figures from the previous instance, so 42 in its
// log proves the copy. The show value is returned to make the result of a run visible.
int programMain(const ProgramStart &start) {
    auto &running = shared<Running>();
    running.instances.push_back(start.instance);
    shared<Log>().text += start.commandLine + (start.previous ? " again " : " ");
    if (!GetInstanceData<Figures>(start.previous)) own<Figures>().computed = 42;
    shared<Log>().text += std::to_string(own<Figures>().computed) + ' ';
    waitUntil([&] { return running.end; });
    return start.show;
}
const ModuleRegistration program{
    {.name = "TESTPROG", .fileName = "TESTPROG.EXE", .libraries = {"TESTLIB"}, .main = programMain}};

using ModulesTest = MachineTest;

TEST_F(ModulesTest, LibrariesAreCounted) {
    EXPECT_FALSE(GetModuleHandle("TESTLIB"));
    const Module module = LoadLibrary("mtestlib.dll");
    ASSERT_GE(module.number(), lowestModule);
    EXPECT_EQ(LoadLibrary("C:\\ANYWHERE\\TestLib"), module);
    EXPECT_EQ(GetModuleHandle("testlib.dll"), module);
    EXPECT_EQ(GetModuleUsage(module), 2);
    EXPECT_TRUE(GetModuleFileName(module).ends_with("\\MTESTLIB.DLL"));
    std::string gone;
    whenModuleGoes([&](Module which) { gone += which == module ? "gone" : "?"; });
    FreeLibrary(module);
    EXPECT_EQ(shared<Log>().text, "start ");
    FreeLibrary(module);
    // One call more than there were loads: the count is already 0, so exit must not run again.
    FreeLibrary(module);
    EXPECT_EQ(shared<Log>().text, "start exit ");
    EXPECT_EQ(gone, "gone");
    EXPECT_FALSE(GetModuleHandle("TESTLIB"));

    // Failures come back as small module numbers: 2 for a file that isn't found, 20 for a start
    // that returned false, 11 for a program loaded as a library.
    EXPECT_EQ(LoadLibrary("MAPI.DLL"), Module(2));
    EXPECT_EQ(LoadLibrary("REFUSING"), Module(20));
    EXPECT_EQ(LoadLibrary("TESTPROG"), Module(11));
    const Module gdi = GetModuleHandle("GDI.EXE");
    FreeLibrary(gdi);
    EXPECT_EQ(GetModuleHandle("gdi"), gdi);
    EXPECT_TRUE(GetModuleFileName(GetModuleHandle("DISPLAY")).ends_with("\\QVTRUE.DRV"));
}

TEST_F(ModulesTest, ObjectsLoadOnlyFromListedFolders) {
    std::ofstream(folder() + "/broken.dll") << "not a library";
    EXPECT_EQ(LoadLibrary("C:\\BROKEN.DLL"), Module(2));
    std::ofstream(settings() + "/host.ini") << "[libraries]\nfolders=/nowhere; ~ ;mine\n";
    // With HOME set to the test's folder, the entry ~ in host.ini leads to broken.dll, which then
    // fails with 11 instead of 2. The absolute /nowhere isn't refused, the relative mine is.
    setenv("HOME", folder().c_str(), true);
    Machine other({.root = folder(), .settings = settings(), .temporary = folder()});
    const TaskHere here(other);
    EXPECT_EQ(refusedLibraryFolders(), std::vector<std::string>{"mine"});
    EXPECT_EQ(LoadLibrary("broken.dll"), Module(11));
    EXPECT_EQ(LoadLibrary("C:\\BROKEN.DLL"), Module(11));
}

TEST_F(ModulesTest, EntriesAreFoundByNameNumberAndAddress) {
    const Module module = LoadLibrary("TESTLIB");
    const Entry *add = GetProcAddress(module, "AddNumbers");
    ASSERT_TRUE(add);
    EXPECT_EQ(GetProcAddress(module, 7), add);
    EXPECT_FALSE(GetProcAddress(module, 0));
    EXPECT_FALSE(GetProcAddress(module, "none"));
    EXPECT_EQ(procedure<int(int, int16_t)>(module, "addnumbers"), addNumbers);
    // The type must match exactly, since calling a function through another type is undefined in
    // C++.
    EXPECT_EQ(procedure<int(int, int)>(module, "addnumbers"), nullptr) << "another type";
    EXPECT_EQ(entryAt(entryAddress(*add)), add);
    EXPECT_EQ(entryAt(entryAddress(*add) + 1), nullptr);

    const auto call = [&](const char *name, std::vector<int64_t> words) {
        return GetProcAddress(module, name)->call(words);
    };
    // 0xFFFF is cut to int16_t and becomes -1, so the sum is -5 - 1 = -6.
    EXPECT_EQ(call("AddNumbers", {-5, 0xFFFF}), -6);
    EXPECT_EQ(call("AddNumbers", {1}), std::nullopt);
    EXPECT_EQ(call("TakesMore", {1}), std::nullopt) << "scripts cannot give this";
    const Block block = GlobalAlloc(0, 3);
    // The three bytes have no NUL, so the text must stop at the end of the block.
    std::fill_n(blockBytes(block).begin(), 3, std::byte{'x'});
    EXPECT_EQ(call("LengthOf", {GlobalLock(block).value}), 3);
    EXPECT_EQ(call("LengthOf", {0x12345678}), 0) << "an address that leads nowhere";
    EXPECT_EQ(
        GetProcAddress(GetModuleHandle("KERNEL"), "globalfree")->call(std::vector<int64_t>{block.number()}),
        0);
}

// Whatever a script hands over, the system's own calls must live with it.
TEST_F(ModulesTest, ScriptsCallTheSystemWithPlainWords) {
    const Block block = GlobalAlloc(0, 16);
    const int64_t buffer = GlobalLock(block).value;
    const auto text = [&] { return farSpace().resolveText(FarAddress(static_cast<uint32_t>(buffer))); };
    // Adds no NUL, so the literals carry their own where a text must end. The copy is unchecked:
    // words may have 16 bytes at most.
    const auto write = [&](std::string_view words) {
        std::copy_n(reinterpret_cast<const std::byte *>(words.data()), words.size(),
                    blockBytes(block).begin());
    };
    // The name must exist in USER or KERNEL. Words that the entry doesn't accept show up as -99.
    const auto call = [&](const char *name, std::vector<int64_t> words) {
        const Entry *entry = GetProcAddress(GetModuleHandle("USER"), name);
        if (!entry) entry = GetProcAddress(GetModuleHandle("KERNEL"), name);
        return entry->call(words).value_or(-99);
    };
    const auto makeWindow = [&](const char *name, uint32_t style) {
        return CreateWindow(name, "a title", style, 1, 2, 30, 40, {}, {}, {}).number();
    };
    const int64_t window = makeWindow("STATIC", WS_POPUP), list = makeWindow("LISTBOX", WS_POPUP),
                  edit = makeWindow("EDIT", WS_POPUP), ownerDrawn = makeWindow("LISTBOX", LBS_OWNERDRAWFIXED),
                  comboList = makeWindow("ComboLBox", WS_POPUP);
    EXPECT_EQ(call("GetWindowText", {window, buffer, 5}), 4);
    EXPECT_EQ(text(), "a ti");
    EXPECT_EQ(call("GetWindowText", {window, buffer, 17}), 0) << "the buffer is smaller than it says";
    write("new\0"sv);
    call("SetWindowText", {window, buffer});
    EXPECT_EQ(GetWindowText(Window(window)), "new");
    EXPECT_EQ(call("SendMessage", {list, LB_ADDSTRING, 0, buffer}), 0);
    write("xxxxxxxx");
    EXPECT_EQ(call("SendMessage", {list, LB_GETTEXT, 0, buffer}), 3);
    EXPECT_EQ(text(), "new");
    EXPECT_EQ(call("SendMessage", {edit, EM_REPLACESEL, 0, buffer}), 0);
    // EM_GETLINE finds the room for the line in the first word of the buffer, here 2, so only two
    // characters of "new" are copied.
    write("\x02\0"sv);
    EXPECT_EQ(call("SendMessage", {edit, EM_GETLINE, 0, buffer}), 2);
    EXPECT_EQ(call("GetWindowLong", {window, GWL_STYLE}) & WS_POPUP, WS_POPUP);
    call("GetWindowRect", {window, buffer});
    // Left 1, top 2, right 1 + 30 = 31 (0x1F), bottom 2 + 40 = 42 (0x2A), each a 16-bit word with
    // the low byte first.
    EXPECT_EQ(std::memcmp(blockBytes(block).data(), "\x01\0\x02\0\x1F\0\x2A\0", 8), 0);
    write("key\0"sv);
    EXPECT_EQ(call("WriteProfileString", {buffer, buffer, buffer}), 1);
    // A key of 0 asks for the names of all keys: "key" and its NUL make 4.
    EXPECT_EQ(call("GetProfileString", {buffer, 0, 0, buffer, 16}), 4);

    // A text that fills its block to the last byte doesn't go on in the next one.
    const Block full = GlobalAlloc(0, selectorSize), neighbour = GlobalAlloc(0, 8);
    std::ranges::fill(blockBytes(full), std::byte{'x'});
    // The full block has no NUL to append at, so the call gives 0 and leaves the neighbour's first
    // byte alone.
    EXPECT_EQ(call("lstrcat", {GlobalLock(full).value, buffer}), 0);
    EXPECT_EQ(blockBytes(neighbour)[0], std::byte{0});

    // The list of a combo box is a list like others; one without texts keeps what its owner alone knows.
    write("new\0"sv);
    EXPECT_EQ(call("SendMessage", {comboList, LB_ADDSTRING, 0, buffer}), 0);
    EXPECT_EQ(call("SendMessage", {comboList, LB_FINDSTRINGEXACT, 0, buffer}), 0);
    call("SendMessage", {ownerDrawn, LB_ADDSTRING, 0, buffer});
    EXPECT_EQ(SendMessage(Window(ownerDrawn), LB_GETCOUNT), 0);

    // No word makes a call follow an address of C++, or write outside of its block.
    std::mt19937 random(3);
    for (const std::vector<Entry> &entries : {userCalls(), kernelCalls(), gdiCalls()})
        for (int i = 0; i < 5000; ++i) {
            const Entry &entry = entries[random() % entries.size()];
            const auto word = [&]() -> int64_t {
                // Mixes real windows, offsets 0 to 19 of a block of 16 bytes, small numbers,
                // signed 16-bit values and 32-bit numbers, so calls get past their first checks as
                // well as fail in them.
                switch (random() % 6) {
                case 0: return window;
                case 1: return std::array{list, edit, comboList, ownerDrawn}[random() % 4];
                case 2: return buffer + random() % 20;
                case 3: return random() % 0x500;
                case 4: return static_cast<int16_t>(random());
                default: return random();
                }
            };
            // The number of parameters isn't known here, so words are added one by one until the
            // call accepts them: an entry with three parameters is refused with 0, 1 and 2 words
            // and runs with 3. Entries without a result must report a value too, or the loop would
            // go on to 15 words and the check fail.
            std::vector<int64_t> words;
            while (!entry.call(words) && words.size() < 15) words.push_back(word());
            EXPECT_LT(words.size(), 15u) << entry.name() << " cannot be called by scripts";
        }
}

TEST_F(ModulesTest, ProgramsRunAsTasksWithTheirLibraries) {
    EXPECT_GT(WinExec("C:\\APPS\\testprog.exe  one \"two\"", 7), 32u);
    const Module module = GetModuleHandle("TESTLIB");
    EXPECT_EQ(GetModuleUsage(module), 1);
    EXPECT_GT(WinExec("testprog", 1), 32u);
    // The second instance has an empty command line, hence the two spaces before "again". The
    // single "start" shows that both instances share one loaded TESTLIB, though each adds to its
    // count.
    EXPECT_EQ(shared<Log>().text, "start one \"two\" 42  again 42 ");
    auto &running = shared<Running>();
    ASSERT_EQ(running.instances.size(), 2u);
    EXPECT_NE(running.instances[0], running.instances[1]);
    EXPECT_EQ(moduleOfInstance(running.instances[0]), GetModuleHandle("TESTPROG"));
    EXPECT_EQ(GetModuleUsage(running.instances[0]), 2);
    EXPECT_EQ(GetModuleUsage(module), 2);
    const Task second = taskOfInstance(running.instances[1]);
    // Both instances wait on the same flag, but only the second one looks at it now. The usage of
    // 1 below shows that the first still waits, until wake makes it look again.
    runInTask(second, [&] { running.end = true; });
    EXPECT_FALSE((runUntilIdle(), IsTask(second)));
    EXPECT_EQ(GetModuleUsage(module), 1);
    wake(taskOfInstance(running.instances[0]));
    runUntilIdle();
    EXPECT_FALSE(GetModuleHandle("TESTPROG"));
    EXPECT_TRUE(shared<Log>().text.ends_with("exit "));

    EXPECT_EQ(WinExec("nothing.exe", 1), 2u);
    EXPECT_EQ(WinExec("TESTLIB", 1), 11u);
}

TEST_F(ModulesTest, HostProgramsStartOnlyWhenTheyAreListed) {
    // Writes its working folder and then each argument closed with |, so the output shows exactly
    // how the command line was split.
    std::ofstream(folder() + "/tool") << "#!/bin/sh\n(pwd; printf '%s|' \"$@\") > " << folder() << "/out\n";
    chmod((folder() + "/tool").c_str(), 0755);
    EXPECT_EQ(WinExec("tool.exe x", 1), 2u);
    std::ofstream(settings() + "/host.ini") << "[programs]\ntool=" << folder() << "/tool\n";
    Machine other({.root = folder(), .settings = settings(), .temporary = folder()});
    const TaskHere here(other);
    makeDirectory("C:\\BOOKS");
    setCurrentDirectory("C:\\BOOKS");
    bool ended = false;
    // The quoted argument stays one word, and $(x) arrives unexpanded. C: paths become host paths
    // if the file exists, or at least its folder, as with NEW.TXT; C:\NONE\X has neither and stays
    // as it is.
    EXPECT_GT(WinExec("tool.exe \"a b\" C:\\TOOL $(x) C:\\BOOKS\\NEW.TXT C:\\NONE\\X", 1,
                      [&](int) { ended = true; }),
              32u);
    setClockJumps(true);
    // The callback runs while messages are handled, so the loop must keep fetching them; the sleep
    // gives the other process real time. The output is read only after the program has ended.
    while (!ended) {
        Message message;
        GetMessage(message);
        DispatchMessage(message);
        usleep(1000);
    }
    std::ostringstream text;
    text << std::ifstream(folder() + "/out").rdbuf();
    EXPECT_EQ(text.str(), folder() + "/books\na b|" + folder() + "/tool|$(x)|" + folder() +
                              "/books/new.txt|C:\\NONE\\X|");
}

TEST_F(ModulesTest, ResourcesHaveBytesAnAddressAndAFile) {
    const Module module = LoadLibrary("TESTLIB");
    EXPECT_EQ(LoadString(module, 5), "hi");
    EXPECT_EQ(LoadString(module, 6), "");
    const ResourceData *resource = FindResource(module, 5, RT_STRING);
    EXPECT_EQ(FindResource(module, "#5", RT_STRING), resource);
    EXPECT_EQ(SizeofResource(FindResource(module, "page", RT_RCDATA)), 2u);
    EXPECT_FALSE(FindResource(module, 0, RT_RCDATA)) << "it has a name instead";
    const Block block = LoadResource(module, resource);
    // A second load gives the same block. It belongs to the library, so its size is 0 after
    // FreeLibrary below.
    EXPECT_EQ(LoadResource(module, resource), block);
    EXPECT_EQ(farSpace().resolveText(LockResource(block)), "hi");
    const File file = AccessResource(resource);
    char bytes[4];
    EXPECT_EQ(_lread(file, bytes, 4), 2);
    EXPECT_EQ(_llseek(file, 1, 0), 1);
    EXPECT_EQ(_lwrite(file, "x", 1), -1);
    _lclose(file);
    FreeLibrary(module);
    EXPECT_EQ(GlobalSize(block), 0u);
}

TEST(Machine, RunsAProgramUntilNobodyIsLeft) {
    Machine machine;
    EXPECT_THROW(machine.run("nothing", "", 1), std::runtime_error);
    // Set before the run, so the program's wait ends at once and run returns the show value 5.
    machine.data().get<Running>().end = true;
    EXPECT_EQ(machine.run("TESTPROG", "", 5), 5);
    machine.data().get<Running>().end = false;
    machine.run("TESTPROG", "", 5); // waits for ever, so it is ended
}

} // namespace
} // namespace platform
