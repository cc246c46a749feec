// The commands of the Help menu. They open the handbook at their place, in a program of its own beside the
// one that asks. There is one handbook for the whole machine: whoever asks again gets the same window.
#include "app/shell/dialogs/boxes.h"
#include "app/shell/program.h"
#include "platform/files.h"
#include "platform/machine.h"
#include "platform/modules.h"
#include "platform/windows.h"

#include <cstring>

namespace app {
namespace {

constexpr uint16_t handbookName = 5696, noSuchFile = 4002;
// By the codes of the commands in data/default-handlers.tsv.
constexpr const char *pages[] = {"Contents", "Search for a word", "Reading a book", "Your first script",
                                 "Messages: menus"};

struct OpenHandbook {
    platform::Window frame;
};

// False: no handbook is open.
bool turnTo(const Program &program, platform::Window frame, const std::string &page) {
    if (!IsWindow(frame)) return false;
    if (IsIconic(frame)) ShowWindow(frame, platform::SW_RESTORE);
    SetActiveWindow(frame);
    const std::string statement = "go to page \"" + page + '"';
    platform::FarSpace &space = *program.runtime.space;
    const platform::FarAddress text = space.allocate(platform::SelectorKind::block, statement.size() + 1);
    if (!text.value) return true;
    std::memcpy(space.pointer(text), statement.c_str(), statement.size() + 1);
    SendMessage(frame, program.outsideMessages.execute, 1, text.value);
    space.release(text);
    return true;
}

platform::Window firstWindow(platform::Task task) {
    platform::Window found;
    EnumTaskWindows(task,
                    [&](platform::Window window, platform::MessageValue) {
                        if (IsWindowVisible(window)) found = window;
                        return !found;
                    },
                    {});
    return found;
}

engine::Value showHelp(Runtime &runtime, const DefaultCall &call) {
    const Program &own = programOf(runtime);
    const std::string page = pages[call.handler.code];
    platform::Window &frame = platform::shared<OpenHandbook>().frame;
    if (turnTo(own, frame, page)) return engine::Value::boolean(true);

    const std::string program = GetModuleFileName(own.start.instance);
    const std::string book = program.substr(0, program.rfind('\\') + 1) + textOrNumber(handbookName);
    const unsigned started =
        platform::fileFacts(book)
            ? platform::WinExec('"' + program + "\" \"" + book + "\" /page " + page, platform::SW_SHOWNORMAL)
            : platform::fileNotFound;
    constexpr unsigned lowestTask = 33;
    if (started < lowestTask) {
        showMessage(noSuchFile, platform::MB_OK | platform::MB_ICONEXCLAMATION, book);
        return engine::Value::boolean(false);
    }
    frame = firstWindow(platform::taskOfInstance(platform::Module(static_cast<uint16_t>(started))));
    return engine::Value::boolean(true);
}

constexpr Command commands[] = {{data::DefaultRoutine::ShowHelp, showHelp}};

} // namespace

extern constinit const Feature helpFeature{{}, commands};

} // namespace app
