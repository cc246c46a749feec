/*
 * Answers requests for help by running this same program a second time with the handbook as its
 * book, and steering that copy through script statements sent to its frame. Keys and menu commands
 * end up in answer, which starts the handbook if it isn't open, notes who asked, sends the
 * statement for the page and then shows the window. One shared Handbook record holds the window
 * and its readers, and a quit request takes a reader off until the last one closes it. HelpService
 * ties a running program to this: it registers answer and hooks the keyboard.
 */
#include "app/shell/help.h"

#include "app/shell/dialogs/boxes.h"
#include "app/shell/program.h"
#include "app/shell/viewers/windows.h"
#include "data/default-handlers.h"
#include "engine/books/books.h"
#include "engine/status.h"
#include "platform/files.h"
#include "platform/help.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/modules.h"
#include "platform/monitors.h"
#include "platform/tasks.h"
#include "platform/windows.h"
#include "utilities/files.h"

#include <algorithm>
#include <cstring>

namespace app {
namespace {

using platform::HelpCall;
using platform::Task;
using platform::Window;

constexpr uint16_t handbookName = 5696;

// The record outlives the window it describes: frame and path stay set after the handbook has
// closed, so they count for nothing until showsHandbook has tested the frame.
struct Handbook {
    Window frame;
    // Taken once in start, before the window is first moved, and used for each later move.
    platform::Size size; // as the book wants it
    std::string path;
    std::vector<Task> readers; // the programs that have asked for it
};

// ---- The program that shows it ----

// Help files without a path lie beside the program.
std::string pathOf(const Program &program, const std::string &file) {
    // One backslash or colon is enough to count as a path, so C:QV40.HLP stays as it is, while
    // QV40.HLP gets the folder of the program in front.
    if (file.find_first_of("\\:") != file.npos) return file;
    return std::string(utilities::folderOf(GetModuleFileName(program.start.instance))) + file;
}

// What can't be opened is told here, so that no second program has to come for that.
bool tryToOpen(Program &program, const std::string &path) {
    constexpr uint16_t noSuchFile = 4002, notLoadable = 3;
    // A record of its own keeps a failure here out of the record of a script that may be running.
    engine::CallRecord own;
    const bool isBook(engine::Reference(CDBCREATEBOOKREF(own, path, program.viewers.main().instance)));
    // Copied before the clearing call gets the same record, so that the choice of message rests on
    // the opening alone.
    const uint8_t code = own.status;
    CDBCLEARBOOKREFS(own);
    if (!isBook)
        showMessage(code == engine::status::fileNotFound ? noSuchFile : notLoadable,
                    platform::MB_OK | platform::MB_ICONEXCLAMATION, path);
    return isBook;
}

// Finds the first window of the task that has no owner, which leaves out owned ones such as
// dialogs. The callback answers true to go on, so the search stops at the first hit. A task
// without such a window gives an empty Window.
Window firstWindow(Task task) {
    Window found;
    EnumTaskWindows(task,
                    [&](Window window, platform::MessageValue) {
                        if (!GetWindow(window, platform::GW_OWNER)) found = window;
                        return !found;
                    },
                    {});
    return found;
}

// Nobody sees it until it is at its page.
bool start(Program &program, Handbook &handbook, const std::string &path) {
    if (!tryToOpen(program, path)) return false;
    // Both paths are quoted, since a folder with a space in its name would otherwise break the
    // command line apart.
    const std::string command = '"' + GetModuleFileName(program.start.instance) + "\" \"" + path + '"';
    const unsigned started = platform::WinExec(command, platform::SW_HIDE);
    // WinExec answers small numbers for errors, and those must not be taken for an instance.
    if (started < platform::lowestModule) return false;
    const platform::Module instance(static_cast<uint16_t>(started));
    // The frame has to exist by the time WinExec returns. If it doesn't, the empty frame makes
    // start answer false.
    const Window frame = firstWindow(taskOfInstance(instance));
    // Replacing the whole record also empties the list of readers, so answer has to add the one
    // who asks after this.
    handbook = {frame, GetWindowRect(frame).size(), path, {}};
    return static_cast<bool>(frame);
}

// ---- What its script is told ----

std::string quoted(std::string text) {
    // A line break in a key would cut the statement in two. Comparing as unsigned keeps letters
    // above 127, which would be negative as signed characters.
    std::erase_if(text, [](unsigned char character) { return character < ' '; });
    // Quotation marks are doubled. Stepping by two passes the pair just made, or the same mark
    // would be found again without end: a"b has its mark at 1, becomes a""b, and the search goes
    // on at 3.
    for (size_t at = 0; (at = text.find('"', at)) != text.npos; at += 2) text.insert(at, 1, '"');
    return '"' + text + '"';
}

// Gives the message without the "send " that answer puts in front. A context call with number 12
// becomes "showTopic 12"; a command without a case of its own leads to the contents.
std::string messageFor(const HelpCall &call) {
    const std::string topic = ' ' + std::to_string(call.number);
    switch (call.command) {
    case platform::HELP_CONTEXT:
    case platform::HELP_CONTEXTPOPUP: return "showTopic" + topic;
    case platform::HELP_SETCONTENTS: return "setContents" + topic;
    case platform::HELP_HELPONHELP: return "usingHelp";
    case platform::HELP_KEY: return "showKey " + quoted(call.key);
    case platform::HELP_PARTIALKEY: return "showKeys " + quoted(call.key);
    default: return "contents";
    }
}

// Answers whether it could be done.
bool tellScript(const Program &program, Window frame, const std::string &statement) {
    platform::FarSpace &space = *program.runtime.space;
    // The other program gets the text as a far address in a message parameter, so it has to lie in
    // far memory, with its closing zero.
    const platform::FarAddress text = space.allocate(platform::SelectorKind::block, statement.size() + 1);
    if (!text.value) return false;
    std::memcpy(space.pointer(text), statement.c_str(), statement.size() + 1);
    // SendMessage returns after the receiver has dealt with the statement, which is why the block
    // can be released right behind it.
    const bool isDone = SendMessage(frame, program.outsideMessages.execute, 1, text.value) != 0;
    space.release(text);
    return isDone;
}

// ---- Requests ----

// The place is a corner of the screen. Where it is too small for a page, the window covers a part of the
// dialog.
void moveInto(const Handbook &handbook, const platform::Rect &place) {
    const platform::Rect room = platform::roomAround(place);
    const platform::Size size = handbook.size;
    const auto within = [](int from, int length, int begin, int end) {
        // The outer max lets the left and top edges win. In a room from 0 to 1024, a window 400
        // wide wanted at 800 goes to 624; one 1200 wide would get -176 and goes to 0.
        return std::max(begin, std::min(from, end - length));
    };
    MoveWindow(handbook.frame, within(place.left, size.width, room.left, room.right),
               within(place.top, size.height, room.top, room.bottom), size.width, size.height, true);
}

// It opens on the monitor of whoever reads it, in the same place as on the main one.
void moveTo(Handbook &handbook, Window reader) {
    const platform::Rect room = platform::roomAround(reader);
    platform::Rect place = GetWindowRect(handbook.frame);
    const platform::Point corner = platform::roomAround(place).topLeft();
    // Keeps the distance from the corner of the room: a frame at 100,50 in a room that begins at
    // 0,0 goes to -700,50 in one that begins at -800,0.
    OffsetRect(place, room.left - corner.x, room.top - corner.y);
    moveInto(handbook, place);
}

// Tasks that ended without a quit are swept out here, so they can't hold the handbook open. A quit
// from a task that never asked closes nothing, even if the list is empty.
bool leave(Handbook &handbook, Task reader) {
    const bool hasAsked = std::erase(handbook.readers, reader) > 0;
    std::erase_if(handbook.readers, [](Task other) { return !platform::IsTask(other); });
    if (hasAsked && handbook.readers.empty()) PostMessage(handbook.frame, platform::WM_CLOSE);
    return true;
}

// A reader may have opened another book in that window. It is no longer the handbook then.
bool showsHandbook(const Program &program, Window frame) {
    // A disabled frame is waiting for its own dialog, so it passes without being asked. An enabled
    // one has to carry out the statement.
    return IsWindow(frame) && (!IsWindowEnabled(frame) || tellScript(program, frame, "send answerReaders"));
}

bool answer(Program &program, const HelpCall &call) {
    auto &handbook = platform::shared<Handbook>();
    const Task reader = call.window ? GetWindowTask(call.window) : platform::GetCurrentTask();
    // Comes before the path is worked out, so a quit can't start the handbook.
    if (call.command == platform::HELP_QUIT) return leave(handbook, reader);
    const std::string path = pathOf(program, call.file);
    const bool isOpen = handbook.path == path && showsHandbook(program, handbook.frame);
    // Read before start opens another window, so that moveTo gets the window of the one who asked.
    const Window asking = call.window ? call.window : platform::GetActiveWindow();
    if (!isOpen) {
        if (!start(program, handbook, path)) return false;
        moveTo(handbook, asking);
    }
    const Window frame = handbook.frame;
    // The handbook's own calls don't make it a reader, or it would keep itself open.
    if (reader != GetWindowTask(frame) &&
        std::ranges::find(handbook.readers, reader) == handbook.readers.end())
        handbook.readers.push_back(reader);
    if (call.command == platform::HELP_SETWINPOS) return moveInto(handbook, call.place), true;
    // Sent while a newly started window is still hidden. Setting the contents stops after this and
    // leaves the window as it is.
    tellScript(program, frame, "send " + messageFor(call));
    if (call.command == platform::HELP_SETCONTENTS) return true;
    ShowWindow(frame, IsIconic(frame) ? platform::SW_RESTORE : platform::SW_SHOW);
    if (IsWindowEnabled(frame)) SetActiveWindow(frame); // else it has a dialog open itself
    return true;
}

} // namespace

// ---- F1 ----

HelpService::HelpService(Program &program) : program_(program) {
    platform::registerHelp([&program](const HelpCall &call) { return answer(program, call); });
    // The hook covers the task that builds the service, and the filter keeps this, so the service
    // must stay in place until the destructor has unhooked it.
    hook_ = SetWindowsHookEx(
        platform::WH_KEYBOARD,
        [this](int code, platform::WParam key, platform::LParam data) {
            return KEYHOOKPROC(code, key, data);
        },
        program.start.instance, platform::GetCurrentTask());
}

HelpService::~HelpService() {
    // Without a window the request counts for the current task, so the service has to end in the
    // task it served.
    platform::WinHelp({.command = platform::HELP_QUIT});
    UnhookWindowsHookEx(hook_);
}

// Pages get F1 as a key. Everywhere else it asks for help, also while a dialog runs.
platform::LResult HelpService::KEYHOOKPROC(int code, platform::WParam key, platform::LParam data) {
    using namespace platform;
    // Bits of the keystroke data: 31 is set when the key goes up, 29 while Alt is down. The first
    // is made as int64_t because it doesn't fit a positive int.
    constexpr int64_t released = int64_t{1} << 31, withAlt = 1 << 29;
    const Window active = GetActiveWindow();
    const bool asksForHelp = key == VK_F1 && code == HC_ACTION && !(data & (released | withAlt)) &&
                             GetKeyState(VK_SHIFT) >= 0 && GetKeyState(VK_CONTROL) >= 0 && !GetCapture() &&
                             active && !program_.viewers.of(active);
    if (!asksForHelp) return CallNextHookEx(hook_, code, key, data);
    // A held key repeats with KEY_WASDOWN set. The repeats are swallowed too, but ask for nothing
    // more.
    if (!(data & KEY_WASDOWN)) PostMessage(program_.viewers.main().frame, helpWanted);
    // A result other than zero keeps the key from the window it was meant for.
    return 1;
}

// ---- The Help menu ----

namespace {

engine::Value showHelp(Runtime &, const DefaultCall &call) {
    // By the codes of the commands in data/default-handlers.tsv.
    const HelpCall calls[] = {{.command = platform::HELP_CONTENTS},
                              {.command = platform::HELP_PARTIALKEY},
                              {.command = platform::HELP_HELPONHELP},
                              {.command = platform::HELP_KEY, .key = "Your first page"},
                              {.command = platform::HELP_KEY, .key = "Messages: commands"},
                              {.command = platform::HELP_KEY, .key = "Printing"}};
    // The code is used as an index unchecked, so the table and the codes must keep the same order,
    // from 0 to 5. Code 5 asks for the key "Printing".
    HelpCall wanted = calls[call.handler.code];
    wanted.file = textOrNumber(handbookName);
    return engine::Value::boolean(WinHelp(wanted));
}

constexpr Command commands[] = {{data::DefaultRoutine::ShowHelp, showHelp}};

} // namespace

extern constinit const Feature helpFeature{{}, commands};

} // namespace app
