#include "tools/tireless/checks.h"

#include "app/runtime/machine/machine.h"
#include "app/shell/input/focus.h"
#include "app/shell/notifications.h"
#include "app/shell/program.h"
#include "data/default-handlers.h"
#include "engine/books/book_file.h"
#include "engine/books/books.h"
#include "engine/clients/target.h"
#include "engine/display/paint_pass.h"
#include "engine/editing/undo.h"
#include "engine/engine_start.h"
#include "engine/objects/combo_list.h"
#include "engine/objects/page_object.h"
#include "engine/store/examine.h"
#include "engine/text/caret.h"
#include "engine/text/walk.h"
#include "engine/values/script_heap.h"
#include "platform/clock.h"
#include "platform/drawing_log.h"
#include "platform/files.h"
#include "platform/machine.h"
#include "platform/menus/menu_tracking.h"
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

// Nobody can check what is disabled.
void expectEnabled(const std::string &before, const std::string &after) {
    std::istringstream a(before), b(after);
    std::string lineA, lineB, object;
    for (bool isTurned = false; std::getline(a, lineA) && std::getline(b, lineB);) {
        if (lineB.find(" id ") != lineB.npos) object = lineB, isTurned = false;
        const size_t at = lineB.find(" checked: ");
        isTurned |= at != lineB.npos && lineA != lineB && lineA.find(" checked: ") == at;
        if (isTurned && lineB.ends_with(" enabled: false"))
            throw ScriptFailure{"A click has checked what is disabled:" + object};
    }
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

// Each window has a log of its own.
bool canUndoIn(engine::Client window) {
    const engine::Thread *const thread = engine::threadOf(window);
    return thread && thread->undo && !thread->undo->changes.empty();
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

// The page or background in a window; null: none.
const engine::Layer *shownIn(engine::Client window) {
    const engine::Thread *const thread = engine::threadOf(window);
    return thread && thread->page ? thread->layer() : nullptr;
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

// An effect shows the next page there.
bool isChanging(const app::Viewer *viewer) {
    return IsWindowVisible(viewer->client) && !viewer->screen.hasPainted;
}

bool waitsForTime() {
    app::Program &program = app::program();
    return program.runtime.machine->running() || std::ranges::any_of(program.viewers.open(), isChanging);
}

// A popup, or a bar in which something is selected.
bool isMenuOpen() {
    platform::Window window = platform::GetWindow({}, platform::GW_CHILD);
    while (window && GetClassName(window) != platform::menuClass)
        window = GetWindow(window, platform::GW_HWNDNEXT);
    return window || platform::selectedInBar(platform::GetActiveWindow()) != -1;
}

// In menus, dialogs and open lists each letter can be a command, and windows are moved by keys.
bool goLettersToPage() {
    const auto hasKeyboard = [](const app::Viewer *viewer) {
        return viewer->client == platform::GetFocus() && !IsIconic(viewer->frame);
    };
    return !isMenuOpen() && !platform::GetCapture() && !engine::isComboListOpen(nullptr) &&
           !app::program().hasDialogOpen && std::ranges::any_of(app::program().viewers.open(), hasKeyboard);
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

// ---- What a reader sees ----

// Goes through the texts that a window shows.
void forEachText(const app::Viewer &viewer, const std::function<void(engine::Text &)> &look) {
    const engine::SavedContext saved;
    OwnHeap own;
    if (!viewer.page || !CdbEnterClient(own.call, viewer.instance, engine::ClientKind::instance)) return;
    const engine::ObjectVisitor visitor = [&](std::byte *object, uint32_t, uint16_t classId) {
        auto &field = *reinterpret_cast<data::Field *>(object);
        if (!engine::isTextClass(classId) || !engine::ParentChainVisible(field)) return false;
        engine::Text text(own.call, field);
        look(text);
        return false;
    };
    for (const engine::Reference *layer : {&viewer.background, &viewer.page}) {
        if (viewer.showsBackground && layer == &viewer.page) continue;
        const engine::Target target(own.call, *layer);
        if (target) DispatchSend(own.call, target.record(), engine::objectMessage::enumerate, &visitor);
    }
}

Scrolled howScrolled(const engine::Text &text) {
    const int top = FirstVisibleLine(text);
    const engine::Line &line = LineAt(text, top);
    if (!text.scrollsSideways()) {
        const int room = text.area().height(), shown = LineAt(text, LineCount(text) - 1).bottom() - line.top;
        return {line.top, top ? LineHeight(text, top - 1) : 0, room, room - shown};
    }
    Scrolled now{.room = LineAvailWidth(text, 0)};
    for (engine::TextWalk walk(text, 0, 0); walk.next() && walk.position < line.start;) {
        now.hidden = walk.right();
        now.last = walk.width;
    }
    // A letter more or less doesn't matter.
    if (LineTextEnd(text, 0) == text.length()) now.free = now.room - line.width - line.height() / 2;
    return now;
}

bool isInSight(const engine::Text &text, int position, int line) {
    const platform::Rect &area = text.area();
    const int top = LineTop(text, line), bottom = top + LineHeight(text, line);
    if (area.width() < bottom - top) return true; // no letter has room there
    if (top < area.top || (bottom > area.bottom && line != FirstVisibleLine(text))) return false;
    // With the letter that Backspace takes next.
    const int start = LineAt(text, line).start;
    return !text.scrollsSideways() ||
           (position >= start + (start > 0) && PositionToX(text, line, position) <= area.right);
}

// What a double click picks are letters of the line below the mouse, if it has any.
bool isPickedAt(const engine::Text &text, int y) {
    int line = 0;
    while (line + 1 < LineCount(text) && LineAt(text, line).bottom() <= y) ++line;
    const engine::TextRange picked = text.edit()->selection();
    return picked.isEmpty() ||
           std::max(picked.from, LineAt(text, line).start) < std::min(picked.to, LineTextEnd(text, line));
}

// Whether something has been taken away where the caret stands now.
bool hasDeleted(const Writing &was, const Writing &now) {
    const std::string_view words = now.words;
    const auto caret = static_cast<size_t>(now.caret);
    return now.selected.isEmpty() && words.size() < was.words.size() &&
           was.words.starts_with(words.substr(0, caret)) && was.words.ends_with(words.substr(caret));
}

// Letters come to the caret, or in the place of what is selected. There may not be room for all of them.
std::string wordsWith(std::string letters, const Writing &was, size_t length) {
    const auto selected = static_cast<size_t>(was.selected.length()), kept = was.words.size() - selected;
    letters.resize(std::min(letters.size(), std::max(length, kept) - kept));
    return std::string(was.words).replace(static_cast<size_t>(was.selected.from), selected, letters);
}

// As much as tells which text it is.
std::string beginningOf(std::string words) {
    constexpr size_t most = 60;
    words.resize(std::min(words.size(), most));
    std::ranges::replace(words, '\r', '/');
    std::ranges::replace(words, '\n', '/');
    return '"' + platform::toUtf8(words) + '"';
}

bool startsWithAny(std::string_view step, std::initializer_list<std::string_view> words) {
    return std::ranges::any_of(words, [&](std::string_view word) { return step.starts_with(word); });
}

} // namespace

void Checks::look(platform::Stage &stage) {
    const std::string &step = lines_[static_cast<size_t>(stage.line) - 1];
    // Handlers may fail once for each of several messages.
    std::istringstream boxes(stage.takeBoxes());
    wasTold_ = !boxes.str().empty();
    for (std::string box, last; std::getline(boxes, box); last = box)
        if (box == last && box.ends_with("[OK]") && isOneAction(step) && !hasHandlers())
            throw StepFailure{stage.line, "Told twice: " + box};

    // Effects and pauses come to their end.
    constexpr uint32_t longEffect = 10'000;
    if (!askForBooks(stage, step, true)) {
        platform::advance(longEffect);
        if (!askForBooks(stage, step, false)) {
            wentLettersToPage_ = false; // who knows
            return;
        }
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
        // A book may begin one at any time, when it is idle. So may the handbook, in a program of its own.
        const auto look = [&] {
            const app::Program &program = app::program();
            *isEffect |= program.runtime.machine->isInScript() ||
                         std::ranges::any_of(program.viewers.open(), isChanging);
        };
        look();
        const platform::Task front = GetWindowTask(platform::GetActiveWindow());
        if (front && front != platform::GetCurrentTask()) platform::runInTask(front, look);
        if (*isEffect) return;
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
        if (!canUndoIn(viewer->instance)) continue;
        book.canUndo = true;
        if (hasNewCommand(*thread->undo)) book.writer = viewer->instance;
    }
    for (auto &[stamp, book] : now) {
        const auto before = books_.find(stamp);
        if (before != books_.end()) checkUndo(step, before->second, book);
        if (before != books_.end() && step.starts_with("release ") && !hasHandlers())
            expectEnabled(before->second.text, book.text);
        book.shown = shownIn(book.writer);
    }
    checkTexts(step);
    const auto answer = [this](const engine::Event &event) {
        if (event.number == engine::event::scriptMessage && event.argument.lo() == data::message::ButtonClick)
            checkClick(*event.value.to<const engine::ScriptMessage>());
        return app::answerEngine(app::program(), event);
    };
    for (const app::Viewer *viewer : program.viewers.open())
        if (engine::Instance *const instance = engine::instanceOf(viewer->instance))
            instance->notify = answer;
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
    const bool isChanged = now.text != was.text, isTurned = shownIn(was.writer) != was.shown;
    const bool isUndone = step == "key Ctrl+Z" && was.before && wentLettersToPage_ && !hasHandlers();
    if (now.writer) {
        if (was.before && was.writer == now.writer && step == "key Ctrl+Z")
            expectSame("Undo doesn't bring back what was", *was.before, now.text);
        // After Undo the next does it again. When nothing has changed, an older change was noted anew.
        if (isPure && isChanged) now.before = isWriting && hasDeleted_ ? was.before : was.text;
        return;
    }
    const bool isLasting = !isPure || lastingLines(now.text) != lastingLines(was.text);
    if (isChanged && !isLasting && !now.canUndo) expectSame("It can't be undone", was.text, now.text);
    // What else has changed belongs to the same command, like the next letter.
    now.writer = was.writer;
    const bool isSameCommand = app::program().viewers.current().instance == was.writer;
    if (isUndone && isSameCommand && !isTurned && !wasTold_)
        expectSame("Undo does nothing", *was.before, now.text);
    // Who only clicks elsewhere, or leaves a text, can still undo.
    const bool isGivenUp =
        !canUndoIn(was.writer) && (startsWithAny(step, {"script ", "key Alt+"}) || !wentLettersToPage_);
    if (!isTurned && !isGivenUp && (!isChanged || (!isLasting && isSameCommand))) now.before = was.before;
}

// Faults must not be thrown out of the midst of the engine: the last one is told.
void Checks::checkTexts(const std::string &step) {
    const bool isKey = startsWithAny(step, {"key ", "type "}) && wentLettersToPage_ && !wasScriptRunning_;
    const bool isByMouse = !startsWithAny(step, {"key ", "type ", "script "});
    const auto isInBook = [&](std::string_view words) {
        return std::ranges::any_of(
            books_, [&](const auto &one) { return one.second.text.find(words) != std::string::npos; });
    };
    const std::string_view scrolling = "scroll of";
    const bool speaksOfScrolling = step.find(scrolling) != step.npos || isInBook(scrolling);
    std::string fault = std::exchange(clickFault_, "");
    std::optional<Writing> writing;
    std::map<TextPlace, Scrolled> texts;
    const auto lookAt = [&](const app::Viewer &viewer, const engine::Text &text) {
        const auto report = [&](const std::string &what) {
            fault = what + ": in " + beginningOf(std::string(text.characters()));
        };
        const TextPlace place{text.segment(), engine::nameOf(text.field())};
        const auto known = texts_.find(place);
        Scrolled &now = texts[place] = howScrolled(text);
        const Scrolled before = known == texts_.end() ? now : known->second;
        const bool isOnPurpose = known == texts_.end() || speaksOfScrolling || step == "key Next" ||
                                 (isByMouse && engine::hasScrollBar(text.field()));
        now.wasFree = isOnPurpose ? now.free : now.hidden <= before.hidden ? before.wasFree : 0;
        if (now.isTooFar()) report("Words are out of sight though there is room");

        const engine::TextEdit *const edit = text.edit();
        const bool isRead = text.selectsLines() || text.field().layoutFlags & engine::layoutFlag::activated;
        if (!edit || edit->mode != engine::TextEdit::edited || isRead) return;
        const engine::TextRange selected = edit->selection();
        if (selected.to > shownPosition(text, text.length())) return; // by a script, where nobody sees it
        writing = Writing{place, std::string(text.characters()), edit->caret, selected};
        const platform::Point mouse = app::mouseOnPage(viewer);
        // Else the click has come to something that lies above the text.
        const bool isPicked = !writing_ || writing_->selected != selected;
        if (step.starts_with("dblclick ") && isPicked && wentLettersToPage_ && !hasHandlers() &&
            PtInRect(text.area(), mouse) && !isPickedAt(text, mouse.y - text.area().top + before.hidden))
            report("A double click has picked something else");
        if (!isKey || !writing_ || writing_->place != place) return;
        // What is selected at once is seen from its start.
        const bool isAtOnce = !selected.isEmpty() && step.find("Shift") == step.npos;
        const int position = isAtOnce ? selected.from : edit->caret;
        if (writing != writing_ &&
            !isInSight(text, position, isAtOnce ? LineOfPosition(text, position) : edit->line))
            report("The caret is out of sight");
        // Combo boxes have a list for these keys.
        const bool isMove = step.ends_with("Arrow") || step == "key Home" || step == "key End";
        if (isMove && isAtOnce && !text.is(engine::textFlag::comboBox))
            report("What the caret has left is still selected");
    };
    for (const app::Viewer *viewer : app::program().viewers.open())
        forEachText(*viewer, [&](const engine::Text &text) { lookAt(*viewer, text); });

    const bool goesOn = isKey && writing && writing_ && writing->place == writing_->place;
    hasDeleted_ = goesOn && step != "key Ctrl+Z" && hasDeleted(*writing_, *writing);
    if (goesOn && step.starts_with("type ") && !isInBook("handle key") && writing->words != writing_->words) {
        constexpr size_t before = std::string_view("type \"").size();
        const std::string wanted =
            wordsWith(step.substr(before, step.size() - before - 1), *writing_, writing->words.size());
        if (writing->words != wanted)
            fault = "Letters have landed elsewhere: " + beginningOf(writing->words) + " instead of " +
                    beginningOf(wanted);
    }
    writing_ = std::move(writing);
    texts_ = std::move(texts);
    if (!fault.empty()) throw ScriptFailure{fault};
}

// A click comes to what lies below the mouse. Handlers may have moved that since the button went down.
void Checks::checkClick(const engine::ScriptMessage &click) {
    OwnHeap own;
    engine::Rect bounds;
    if (click.object.type() == engine::valueType::layerReference ||
        !CDBGETVALUE(own.call, click.object, engine::property::bounds, &bounds))
        return;
    std::string place = "bounds: ";
    for (const int side : {bounds.left, bounds.top, bounds.right}) place += std::to_string(side) + ',';
    place += std::to_string(bounds.bottom) + '\n';
    const auto wasThere = [&](const auto &book) { return book.second.text.find(place) != place.npos; };
    platform::Rect near{bounds.left, bounds.top, bounds.right, bounds.bottom};
    constexpr int thickLine = 8; // reaches out of the bounds
    platform::InflateRect(near, engine::pixelsAcross(thickLine), engine::pixelsDown(thickLine));
    if (!PtInRect(near, click.a.point()) && std::ranges::any_of(books_, wasThere))
        clickFault_ = "A click has pressed something else than what lies below it";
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
