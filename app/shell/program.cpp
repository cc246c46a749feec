#include "app/shell/program.h"

#include "app/runtime/engine_calls.h"
#include "app/runtime/error_box.h"
#include "app/runtime/library/programs.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/passwords.h"
#include "app/shell/books/books.h"
#include "app/shell/books/pages.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/dialogs.h"
#include "app/shell/dialogs/splash.h"
#include "app/shell/input/cursors.h"
#include "app/shell/input/focus.h"
#include "app/shell/messages.h"
#include "app/shell/notifications.h"
#include "app/shell/viewers/layout.h"
#include "app/shell/viewers/modal_viewers.h"
#include "app/shell/viewers/painting.h"
#include "app/shell/viewers/placement.h"
#include "app/shell/viewers/viewer_properties.h"
#include "app/shell/viewers/viewer_windows.h"
#include "app/shell/viewers/windows.h"
#include "engine/engine_start.h"
#include "engine/values/objects.h"
#include "engine/values/strings.h"
#include "platform/format.h"
#include "platform/machine.h"
#include "platform/text.h"
#include "platform/windows.h"
#include "utilities/files.h"

namespace app {

using engine::Reference;
using engine::Value;

namespace {

struct Running {
    Program *program = nullptr;
};

constexpr uint16_t startFailed = 4040;

// The one argument, which may stand in quotes.
std::string bookOnCommandLine(const std::string &commandLine) {
    const size_t first = commandLine.find_first_not_of(" \t");
    if (first == commandLine.npos) return {};
    const bool isQuoted = commandLine[first] == '"';
    const size_t begin = first + isQuoted;
    return commandLine.substr(begin, commandLine.find_first_of(isQuoted ? "\"" : " \t", begin) - begin);
}

int main(const platform::ProgramStart &start) {
    Program program(start);
    return program.run();
}

const platform::ModuleRegistration registration({.name = "QV40RUN", .fileName = "QV40RUN.EXE", .main = main});

} // namespace

Program &program() {
    return *platform::own<Running>().program;
}

Program::Program(const platform::ProgramStart &start) : start(start) {
    platform::own<Running>().program = this;
}

Program::~Program() {
    phase = Phase::closing; // nobody is told any more, also when the program is ended where it stands
    for (Viewer *const viewer : viewers.open())
        if (viewer->isOpen()) DestroyWindow(viewer->frame);
    platform::own<Running>().program = nullptr;
}

// ---- Start ----

bool Program::begin() {
    std::string path = bookOnCommandLine(start.commandLine);
    path = path.empty() ? startupBook() : withBookExtension(path);
    SplashWindow splash;
    if (path.empty()) splash.show(start.instance);

    engine::CallRecord own;
    if (!CDBINIT(own)) return false;
    registerWindowClasses(start.instance);
    settings.readAtStart(runtime.switches);

    Viewer &main = viewers.main();
    constexpr uint8_t twoBitmaps = 2;
    main.instance = CDBCREATEINSTANCE(
        own, [this](const engine::Event &event) { return answerEngine(*this, event); }, true, twoBitmaps);
    if (!main.instance || !createWindows(*this, main)) return false;
    viewers.makeCurrent(main);
    engine::ScriptError notOpened; // told when there is a window to tell it in
    if (!openFirstBook(*this, main, path)) {
        notOpened = runtime.call.error;
        ResetScriptError(runtime);
        if (path.empty() || !openFirstBook(*this, main, {})) return false;
    }
    if (settings.systemBooks.empty())
        runtime.systemBooks.takeBound(runtime);
    else
        runtime.systemBooks.set(runtime, VALUENEWSTRING(runtime.call, settings.systemBooks), true);
    ReportPendingScriptError(runtime);
    phase = Phase::running;
    enterAtStart(*this);
    if (notOpened && notOpened.kind != engine::ScriptError::Kind::silent)
        showScriptError(runtime, {notOpened.number, notOpened.message, {}});
    return true;
}

int Program::run() {
    if (!begin()) {
        showError(startFailed, platform::MB_OK | platform::MB_ICONEXCLAMATION);
        return 1;
    }
    while (handleMessage()) {
    }
    runtime.systemBooks.leave(runtime); // their scripts need the program to be whole
    return loop.exitCode;
}

// ---- What scripts ask for ----

AfterFailure Program::tellFailure(uint8_t status, bool mayRetry) {
    // Whoever starts the program or runs a script from outside tells of the error in their own way.
    if (phase == Phase::starting || errorInstead || hasBoxOpen) return AfterFailure::handBack;
    const unsigned style = mayRetry ? platform::MB_RETRYCANCEL | platform::MB_ICONQUESTION : platform::MB_OK;
    return showError(status, style) == platform::IDRETRY ? AfterFailure::retry : AfterFailure::stop;
}

void Program::showScriptError(Runtime &, const ErrorReport &error) {
    if (errorInstead) {
        if (errorInstead->empty())
            *errorInstead = error.message + (error.place.empty() ? "" : " (" + error.place + ")");
        return;
    }
    showErrorBox(viewers.main().frame, start.instance, error);
}

void Program::scriptsHaveEnded(Runtime &) {
    lockScreen(runtime, false);
    // Whatever has changed without being shown at once, like a new object.
    engine::CallRecord own;
    CDBSYNCSCREENS(own, viewers.current().instance);
}

bool Program::goToPage(Runtime &, uint16_t kind, uint32_t key) {
    return goToPageKind(*this, viewers.current(), kind, key);
}
bool Program::goTo(Runtime &, Value place) {
    return goToPlace(*this, viewers.current(), place);
}

bool Program::askBookPassword(Runtime &runtime, Value book, BookPassword kind) {
    constexpr uint16_t prompt = 1049, wrongPassword = 4003; // behind the first come what the kinds are for
    const auto isSame = [&](const Granted &given) {
        return given.kind == kind && CDBSAMEVALUEP(given.book, book, engine::Sameness::book);
    };
    if (std::ranges::any_of(granted_, isSame)) return true;
    engine::CallRecord own;
    std::string stored;
    CDBGETVALUE(own, book, engine::property::password, &stored, kind);
    const std::string purpose = textOrNumber(static_cast<uint16_t>(prompt + static_cast<int>(kind)));
    const auto typed = AskForPassword(runtime, platform::wsprintf(textOrNumber(prompt), purpose));
    if (!typed) return false;
    if (platform::lstrcmpi(UnscramblePassword(*typed), UnscramblePassword(stored)) != 0) {
        showMessage(wrongPassword, platform::MB_OK | platform::MB_ICONEXCLAMATION);
        return false;
    }
    // Who saves is asked each time.
    if (kind != BookPassword::save) granted_.push_back({Reference(CDBREFVALUE(book)), kind});
    return true;
}

int64_t Program::runDialog(const platform::DialogTemplate &dialog, platform::DialogProcedure procedure,
                           platform::LParam value) {
    return app::runDialog(*this, dialog, procedure, value);
}

bool Program::newPage(Runtime &, bool onNewBackground) {
    Viewer &viewer = viewers.current();
    engine::CallRecord own;
    const int position = CDBQUERYVALUE(own, viewer.page).position + 1;
    const int64_t background =
        onNewBackground ? 0 : CDBGETVALUE(own, viewer.page, engine::property::backgroundOfPage);
    callWithRetry(runtime, own, CallKind::sendMessage, [&] {
        return CDBSENDVALUE(own, viewer.book, engine::objectMessage::newPage, background, position);
    });
    Reference page;
    if (!own.status) page = findPage(*this, own, viewer.book, engine::pageKind::position, position);
    if (page) return showPage(*this, viewer, std::move(page), true);
    return refuse(*this, own.status);
}

bool Program::newBook(Runtime &) {
    return openIntoViewer(*this, viewers.current(), {});
}
bool Program::openBook(Runtime &, std::string_view path) {
    std::string chosen(path);
    if (chosen.empty() && !askForFile(*this, FilePurpose::open, chosen)) return false;
    return openIntoViewer(*this, viewers.current(), withBookExtension(chosen));
}
bool Program::saveBook(Runtime &) {
    Viewer &viewer = viewers.current();
    engine::CallRecord own;
    return saveViewerBook(*this, viewer, CDBFILEPATH(own, viewer.instance));
}
bool Program::saveBookAs(Runtime &, std::string_view path, const BookCopy &how) {
    return saveViewerBook(*this, viewers.current(), std::string(path), how);
}
bool Program::runProgram(Runtime &runtime) {
    std::string path;
    if (!askForFile(*this, FilePurpose::run, path)) return false;
    const std::string extension = platform::AnsiLower(utilities::extensionOf(path));
    std::string line = '"' + path + '"';
    if (extension == ".qvn" || extension == ".sbk")
        line = '"' + GetModuleFileName(start.instance) + "\" " + line;
    StartProgram(runtime, line, false);
    return !runtime.call.error;
}
bool Program::requestExit(Runtime &) {
    wantsToLeave = true;
    PostMessage(viewers.main().frame, platform::WM_NULL); // the loop of messages may be waiting for one
    return true;
}

// Counted, since scripts may run before it is used.
Reference Program::viewerObject(Value value) {
    return Reference(CDBREFVALUE(viewerBehind(runtime, value)));
}

std::optional<ViewerPlace> Program::findViewer(Runtime &, Value value) {
    const Reference object = viewerObject(value);
    if (!object) return std::nullopt;
    const Viewer *const viewer = viewers.of(object);
    return viewer ? ViewerPlace{viewer->frame, viewer->client, viewer->origin} : ViewerPlace{};
}
Value Program::viewerOf(Runtime &, platform::Window window) {
    for (; window; window = GetParent(window))
        if (const Viewer *const viewer = viewers.of(window))
            return VALUEFROMCDBVALUE(runtime.call, viewer->object);
    return engine::nullValue;
}
Value Program::objectAt(Runtime &, Value value, platform::Point page) {
    const Viewer *const viewer = viewers.of(viewerObject(value));
    const Reference object = viewer ? app::objectAt(*viewer, page) : Reference();
    return object ? VALUEFROMCDBVALUE(runtime.call, object) : engine::nullValue;
}

bool Program::openViewer(Runtime &, Value viewer) {
    const Reference object = viewerObject(viewer);
    return object && app::openViewer(*this, object) && !runtime.call.error;
}
bool Program::closeViewer(Runtime &, Value viewer) {
    Viewer *const open = viewers.of(viewerObject(viewer));
    return !open || app::closeViewer(*this, *open);
}
bool Program::showViewer(Runtime &, Value value, ShowMode mode) {
    Viewer *const viewer = viewers.of(viewerObject(value));
    if (!viewer) return false;
    if (mode == ShowMode::modal) return showModal(*this, *viewer);
    return show(*this, *viewer, mode == ShowMode::notActive ? Showing::inactive : Showing::active);
}
void Program::showScrollBars(bool on) {
    viewers.current().wantsBars = on;
    layOut(viewers.current());
}
bool Program::selectViewer(Runtime &, Value viewer) {
    if (Viewer *const open = viewers.of(viewerObject(viewer))) {
        viewers.makeCurrent(*open);
        return true;
    }
    return refuse(*this, errorNumber::notOpen, viewer);
}
std::vector<Value> Program::openViewers() {
    std::vector<Value> objects;
    for (const Viewer *const viewer : viewers.open()) objects.push_back(viewer->object);
    return objects;
}
std::optional<Value> Program::windowProperty(Runtime &, Value viewer, uint16_t property) {
    return app::windowProperty(*this, viewerObject(viewer), property);
}
std::optional<bool> Program::setWindowProperty(Runtime &, Value viewer, uint16_t property, Value value) {
    return app::setWindowProperty(*this, viewerObject(viewer), property, value);
}

bool Program::handleKey(Runtime &, const KeyPress &key) {
    return typeIntoFocus(*this, viewers.current(), key);
}

TextSelection Program::selectedText() {
    return app::selectedText(viewers.current());
}
bool Program::selectText(Runtime &, const TextSelection &selection) {
    return app::selectText(*this, viewers.current(), selection);
}

bool Program::setCursor(Runtime &, uint16_t number) {
    return setCursorNumber(*this, number);
}

bool Program::lockScreen(Runtime &, bool on) {
    locksScreen = on;
    if (on)
        app::lockScreen(*this, viewers.current(), true);
    else
        for (Viewer *const viewer : viewers.open())
            if (!viewer->isEnteringBook) app::lockScreen(*this, *viewer, false);
    return true;
}

} // namespace app
