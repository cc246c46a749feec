#include "tools/tireless/checks.h"

#include "app/runtime/machine/machine.h"
#include "app/shell/input/focus.h"
#include "app/shell/program.h"
#include "engine/books/book_file.h"
#include "engine/books/books.h"
#include "engine/display/paint_pass.h"
#include "engine/editing/undo.h"
#include "engine/engine_start.h"
#include "engine/store/examine.h"
#include "engine/values/script_heap.h"
#include "platform/clock.h"
#include "platform/drawing_log.h"
#include "platform/files.h"
#include "platform/machine.h"
#include "platform/painting.h"
#include "platform/surface.h"
#include "platform/text.h"
#include "platform/windows.h"
#include "tools/book_tree.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <memory>
#include <sstream>

namespace tireless {
namespace {

using platform::ScriptFailure;
using platform::StepFailure;

// What is no part of the book itself, and differs after undo and in a copy: how it lies in memory, how far
// its texts are scrolled, and which button is held down.
constexpr std::string_view passing[] = {"percentFreeSpace:", "isChanged:",    "imageInvalid:", "scroll:",
                                        "invert:",           "textoverflow:", "textunderflow:"};

// The book of a client. What refers to the book itself doesn't name its file, so that copies can be compared.
std::string treeOf(engine::Client client, engine::Value book, engine::CallRecord &call) {
    const engine::BookTree tree = bookTree(call, book);
    if (tree.missing) throw ScriptFailure{"The book can't be read: " + std::to_string(tree.missing)};
    const std::string itself = "Book \"" + platform::toUtf8(CDBFILEPATH(call, client)) + '"';
    std::istringstream lines(tree.text);
    std::string text;
    for (std::string line; std::getline(lines, line);) {
        const std::string_view words =
            std::string_view(line).substr(std::min(line.find_first_not_of(' '), line.size()));
        if (std::ranges::any_of(passing, [&](std::string_view one) { return words.starts_with(one); }))
            continue;
        if (const size_t at = line.find(itself); at != line.npos) line.replace(at, itself.size(), "Book");
        text += line + '\n';
    }
    return text;
}

// The first line that differs.
void expectSame(const std::string &what, const std::string &expected, const std::string &got) {
    if (expected == got) return;
    std::istringstream a(expected), b(got);
    std::string lineA, lineB, object;
    while (std::getline(a, lineA) && std::getline(b, lineB) && lineA == lineB)
        if (lineA.find(" id ") != lineA.npos) object = lineA;
    throw ScriptFailure{what + ": in" + object + ", \"" + lineA + "\" has become \"" + lineB + "\""};
}

// What can't be undone: the settings of the book, which pages, backgrounds and viewers it has, the size of
// those, and what readers have checked.
std::vector<std::string> lastingLines(const std::string &tree) {
    std::istringstream lines(tree);
    std::vector<std::string> lasting;
    for (std::string line; std::getline(lines, line);)
        if ((line.starts_with("  ") && line[2] != ' ') || line.starts_with("    size: ") ||
            line.find(" checked: ") != line.npos)
            lasting.push_back(line);
    return lasting;
}

// Lies among what a command has changed, and goes with it.
class Mark : public engine::Change {
public:
    Mark() : Change(0) {}
    void undo(engine::CallRecord &) override {}
};

// Whether there is a command that this hasn't been asked about yet.
bool hasNewCommand(engine::UndoLog &log) {
    const auto isMark = [](const auto &change) {
        return dynamic_cast<const Mark *>(change.get()) != nullptr;
    };
    if (log.changes.empty() || std::ranges::any_of(log.changes, isMark) ||
        std::ranges::any_of(log.waiting, isMark))
        return false;
    log.changes.insert(log.changes.begin(), std::make_unique<Mark>());
    return true;
}

struct OwnHeap {
    OwnHeap() { call.heap = engine::HEAPREGISTER(1 << 20); } // a small one is made sooner
    ~OwnHeap() { engine::HEAPDEREGISTER(call.heap); }
    engine::CallRecord call;
};

// The book in a file, which is sound. None when nobody can open it, since handlers have opened as many
// windows as there can be.
std::optional<std::string> readSound(engine::CallRecord &call, const std::string &path) {
    for (const engine::BookFault &fault : engine::examineBook(call, path).faults)
        throw ScriptFailure{"The saved book is damaged: " + fault.sentence};
    const engine::Client visitor = engine::CDBCREATEINSTANCE(call, {}, true, 0);
    if (!visitor) return std::nullopt;
    std::string saved;
    if (!CDBFILEOPEN(call, visitor, path))
        throw ScriptFailure{"The saved book can't be opened: " + std::to_string(call.status)};
    {
        const engine::Reference book(CDBCREATEBOOKREF(call, {}, visitor));
        saved = treeOf(visitor, book, call);
    }
    CDBFILECLOSE(call, visitor, true);
    CDBDESTROYINSTANCE(call, visitor);
    return saved;
}

// A copy that is saved now and opened again is the same book, and its file is sound.
void checkSaved(engine::Client client, const std::string &now) {
    const std::filesystem::path hostPath = std::filesystem::current_path() / "copy.qvn";
    const std::string path = platform::fromHostPath(hostPath.string());
    OwnHeap own;
    if (!CDBFILESAVEAS(own.call, client, path, {.overwrite = true, .force = true}))
        throw ScriptFailure{"The book can't be saved: " + std::to_string(own.call.status)};
    const std::optional<std::string> saved = readSound(own.call, path);
    std::filesystem::remove(hostPath); // else the user finds it, too
    if (saved) expectSame("The saved book is another one", now, *saved);
}

bool isOneAction(const std::string &step) {
    return !step.starts_with("type ") && !step.starts_with("dblclick ") && step.find(';') == step.npos;
}

// Whoever types goes on typing somewhere, and both the program and the engine know where.
void checkKeyboard(app::Program &program) {
    std::vector<platform::Window> shown, usable;
    const auto note = [&](platform::Window window, platform::MessageValue) {
        if (IsWindowVisible(window)) {
            shown.push_back(window);
            if (IsWindowEnabled(window) && !IsIconic(window)) usable.push_back(window);
        }
        return true;
    };
    EnumTaskWindows(GetWindowTask(program.viewers.main().frame),
                    platform::Callback<bool(platform::Window, platform::MessageValue)>(note), 0);
    if (shown.empty()) throw ScriptFailure{"No window is left"};
    // A dialog takes keys even when the control that had them can't be used any more, and an icon those of
    // its menu.
    const platform::Window focus = platform::GetFocus(), active = platform::GetActiveWindow();
    const bool takesKeys = focus || IsIconic(active) || GetClassName(active) == "#32770";
    if (!takesKeys && !usable.empty()) throw ScriptFailure{"No window has the keyboard"};
    if (focus && (!IsWindowVisible(focus) || !IsWindowEnabled(focus)))
        throw ScriptFailure{"A window has the keyboard that can't be used"};
    for (const app::Viewer *viewer : program.viewers.open()) {
        const engine::Instance *const instance = engine::instanceOf(viewer->instance);
        const engine::Value known =
            instance && instance->focus ? engine::Value(instance->focus->object) : engine::Value();
        if (!app::isSame(viewer->focus, known))
            throw ScriptFailure{"The program and the engine have another focus"};
    }
}

bool waitsForTime() {
    app::Program &program = app::program();
    const auto isChanging = [](const app::Viewer *viewer) { return !viewer->screen.hasPainted; };
    return program.runtime.machine->running() || std::ranges::any_of(program.viewers.open(), isChanging);
}

bool isMenuOpen() {
    constexpr std::string_view openMenu = "#32768";
    platform::Window window = platform::GetWindow({}, platform::GW_CHILD);
    while (window && GetClassName(window) != openMenu) window = GetWindow(window, platform::GW_HWNDNEXT);
    return bool(window);
}

// In menus and dialogs each letter can be a command.
bool goLettersToPage() {
    const auto hasKeyboard = [](const app::Viewer *viewer) { return viewer->client == platform::GetFocus(); };
    return !isMenuOpen() && std::ranges::any_of(app::program().viewers.open(), hasKeyboard);
}

// What the user types between two # must be in a file in the end, if it has come into a book.
void noteWriting(const std::string &step, app::Program &program) {
    constexpr std::string_view typing = "type \"#";
    if (!step.starts_with(typing)) return;
    const std::string words = step.substr(typing.size() - 1, step.size() - typing.size());
    OwnHeap own;
    for (const app::Viewer *viewer : program.viewers.open())
        if (viewer->book && treeOf(viewer->instance, viewer->book, own.call).find(words) != words.npos)
            std::ofstream(words + ".note") << CDBFILEPATH(own.call, viewer->instance);
}

} // namespace

void Checks::look(platform::Stage &stage) {
    const std::string &step = lines_[static_cast<size_t>(stage.line) - 1];
    // Handlers may fail once for each of several messages.
    std::istringstream boxes(stage.takeBoxes());
    for (std::string box, last; std::getline(boxes, box); last = box)
        if (box == last && box.ends_with("[OK]") && isOneAction(step) && !hasHandlers())
            throw StepFailure{stage.line, "Told twice: " + box};

    // Effects and pauses come to their end.
    constexpr uint32_t longEffect = 10'000;
    if (!askForBooks(stage, step, true)) {
        platform::advance(longEffect);
        if (!askForBooks(stage, step, false)) return;
    }
    checkPicture(stage);
}

// False: the program is busy, or waits for time to pass when it may.
bool Checks::askForBooks(platform::Stage &stage, const std::string &step, bool mayWait) {
    struct Question {
        bool isOpen = true, isAnswered = false;
    };
    const auto question = std::make_shared<Question>();
    stage.request([=, this] {
        if (!question->isOpen || (mayWait && waitsForTime())) return;
        checkBooks(step);
        question->isAnswered = true;
    });
    question->isOpen = false; // later there is nothing to compare any more
    return question->isAnswered;
}

// Painting everything anew changes nothing. If it does, the pictures before and after it are left in the
// current folder.
void Checks::checkPicture(platform::Stage &stage) {
    const platform::Surface &screen = platform::screenSurface();
    const auto bytes = static_cast<size_t>(screen.stride()) * static_cast<size_t>(screen.size().height);
    const auto isShown = [&] { return std::memcmp(picture_->row(0), screen.row(0), bytes) == 0; };
    if (!picture_) picture_.emplace(screen.size(), screen.format());
    if (isShown()) return; // it was right
    picture_->copyFrom(screen, platform::Boxes(screen.box()));
    const auto isEffect = std::make_shared<bool>(false);
    const bool isDone = stage.request([isEffect] {
        // A book may begin one at any time, when it is idle.
        if ((*isEffect = app::program().runtime.machine->isInScript())) return;
        // An effect may end in a colour, which stays until something is painted.
        const auto hasColour = [](const app::Viewer *viewer) { return viewer->screen.colour.has_value(); };
        if (std::ranges::any_of(app::program().viewers.open(), hasColour)) return;
        engine::IMDRAW();
        platform::InvalidateRect({});
    });
    const bool isKnown = isDone && !*isEffect;
    if (!isKnown) picture_.reset();
    if (!isKnown || isShown()) return;
    for (int y = 0; y < screen.size().height; ++y)
        for (int x = 0; x < screen.size().width; ++x) {
            if (picture_->pixel(x, y) == screen.pixel(x, y)) continue;
            writePicture(*picture_, "shown.png");
            writePicture(screen, "wanted.png");
            throw StepFailure{stage.line,
                              "The picture is wrong: at " + std::to_string(x) + ' ' + std::to_string(y)};
        }
}

void Checks::checkBooks(const std::string &step) {
    app::Program &program = app::program();
    if (program.phase != app::Program::Phase::running) return;
    checkKeyboard(program);
    noteWriting(step, program);
    OwnHeap own;
    std::map<uint32_t, Book> now;
    for (const app::Viewer *viewer : program.viewers.open()) {
        const engine::Thread *const thread = engine::threadOf(viewer->instance);
        if (!viewer->book || !thread || !thread->book) continue;
        Book &book = now[thread->book->stamp];
        if (!std::exchange(book.window, viewer->instance))
            book.text = treeOf(viewer->instance, viewer->book, own.call);
        // Each window has a log of its own.
        if (!thread->undo || thread->undo->changes.empty()) continue;
        book.canUndo = true;
        if (hasNewCommand(*thread->undo)) book.writer = viewer->instance;
    }
    for (auto &[stamp, book] : now) {
        const auto before = books_.find(stamp);
        if (before != books_.end()) checkUndo(step, before->second, book);
    }
    wasScriptRunning_ = program.runtime.machine->running();
    wentLettersToPage_ = goLettersToPage();
    for (const auto &[stamp, book] : now) {
        const auto before = books_.find(stamp);
        if (before == books_.end() || before->second.text != book.text) checkSaved(book.window, book.text);
    }
    books_ = std::move(now);
}

bool Checks::hasHandlers() const {
    return std::ranges::any_of(
        books_, [](const auto &one) { return one.second.text.find(" script:\n") != std::string::npos; });
}

void Checks::checkUndo(const std::string &step, const Book &was, Book &now) {
    // Scripts change more than can be undone, but for commands as a menu gives them.
    const bool isCommand =
        !step.starts_with("script ") || (step.starts_with("script send ") && step.find(',') == step.npos);
    const bool isWriting = step.starts_with("type ") && wentLettersToPage_;
    const bool isPure = isCommand && (isOneAction(step) || isWriting) && !wasScriptRunning_ && !hasHandlers();
    const bool isChanged = now.text != was.text;
    if (now.writer) {
        if (was.before && was.writer == now.writer && step == "key Ctrl+Z")
            expectSame("Undo doesn't bring back what was", *was.before, now.text);
        // After Undo the next does it again. When nothing has changed, an older change was noted anew.
        if (isPure && isChanged) now.before = was.text;
        return;
    }
    const bool isLasting = !isPure || lastingLines(now.text) != lastingLines(was.text);
    if (isChanged && !isLasting && !now.canUndo) expectSame("It can't be undone", was.text, now.text);
    // What else has changed belongs to the same command, like the next letter.
    now.writer = was.writer;
    const bool isSameCommand = app::program().viewers.current().instance == was.writer;
    if (!isChanged || (!isLasting && isSameCommand)) now.before = was.before;
}

std::string faultInFiles() {
    const std::filesystem::path folder = std::filesystem::current_path();
    platform::MachineOptions options;
    options.settings = folder / "settings";
    platform::Machine machine(options);
    const platform::TaskHere task(machine);
    OwnHeap own;
    CDBINIT(own.call);
    std::string books;
    std::vector<std::filesystem::path> notes;
    for (const auto &entry : std::filesystem::recursive_directory_iterator(folder)) {
        if (entry.path().extension() == ".note") notes.push_back(entry.path());
        if (entry.path().extension() != ".qvn") continue;
        try {
            books += readSound(own.call, platform::fromHostPath(entry.path().string())).value_or("");
        } catch (const ScriptFailure &fault) {
            return fault.message;
        }
    }
    for (const std::filesystem::path &note : notes) {
        if (books.find(note.stem()) != books.npos) continue;
        std::string where;
        std::getline(std::ifstream(note), where);
        return "A change has been lost: " + note.stem().string() + " in " + where;
    }
    return {};
}

} // namespace tireless
