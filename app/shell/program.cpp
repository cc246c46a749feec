#include "app/shell/program.h"

#include "app/print/settings.h"
#include "app/print/spooler.h"
#include "app/runtime/error_box.h"
#include "app/runtime/machine/inspection.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/passwords.h"
#include "app/shell/books/books.h"
#include "app/shell/books/pages.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/dialogs.h"
#include "app/shell/dialogs/look.h"
#include "app/shell/dialogs/splash.h"
#include "app/shell/help.h"
#include "app/shell/input/focus.h"
#include "app/shell/input/hotwords.h"
#include "app/shell/menus/menu_states.h"
#include "app/shell/notifications.h"
#include "app/shell/viewers/modal_viewers.h"
#include "app/shell/viewers/painting.h"
#include "app/shell/viewers/placement.h"
#include "app/shell/viewers/viewer_properties.h"
#include "app/shell/viewers/viewer_windows.h"
#include "app/shell/viewers/windows.h"
#include "engine/books/books.h"
#include "engine/display/paint_pass.h"
#include "engine/engine_start.h"
#include "engine/extensions/libraries.h"
#include "engine/values/strings.h"
#include "platform/format.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/painting.h"
#include "platform/text.h"
#include "platform/windows.h"
#include "utilities/files.h"
#include "utilities/texts.h"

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
    const ProgramLook look(start.instance); // before anything could open a dialog
    Program program(start);
    return program.run();
}

const platform::ModuleRegistration registration({.name = "QV40RUN",
                                                 .fileName = "QV40RUN.EXE",
                                                 .libraries = {"MQV40RCR.DLL", "QV40BAS.DLL"},
                                                 .main = main,
                                                 .resources = platform::picturesOf("QV40RUN")});

} // namespace

Program &program() {
    return *platform::own<Running>().program;
}

Program::Program(const platform::ProgramStart &start) : start(start) {
    platform::own<Running>().program = this;
    platform::setDocumentFolder([this] {
        engine::CallRecord own;
        return std::string(utilities::folderOf(CDBFILEPATH(own, engine::Client(runtime.call.client))));
    });
    platform::surroundDialogs(
        [this](platform::Window owner, const std::function<platform::DialogEnd()> &show) {
            return askUser(*this, owner, show);
        });
}

Program::~Program() {
    platform::surroundDialogs({});
    // The user's session has ended, or something has failed: maybe the desktop itself.
    if (!platform::machine().options().headless) keepUnsaved(*this);
    phase = Phase::closing; // nobody is told any more, also when the program is ended where it stands
    endWindowsOfTask(platform::GetCurrentTask()); // scripts may have put some of them elsewhere
    platform::own<Running>().program = nullptr;
    platform::setDocumentFolder({});
}

// ---- Start ----

bool Program::begin() {
    const engine::TemporaryValues values(runtime.call);
    std::string path = bookOnCommandLine(start.commandLine);
    path = path.empty() ? startupBook() : bookToOpen(path);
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
    showHotwords(*this, main);
    engine::ScriptError notOpened; // told when there is a window to tell it in
    if (!openFirstBook(*this, main, path)) {
        if (path.empty()) return false;
        notOpened = runtime.call.error;
        ResetScriptError(runtime);
        if (!openFirstBook(*this, main, {})) return false;
    }
    setSystemBooks(true);
    ReportPendingScriptError(runtime);
    phase = Phase::running;
    enterAtStart(*this);
    if (notOpened && notOpened.kind != engine::ScriptError::Kind::silent)
        showScriptError(runtime, {notOpened.number, notOpened.message, {}});
    return true;
}

int Program::run() {
    const HelpService help(*this);
    if (!begin()) {
        const uint16_t reason = runtime.call.error.number; // a full disk, for example
        showError(reason ? reason : startFailed, platform::MB_OK | platform::MB_ICONEXCLAMATION);
        return 1;
    }
    while (handleMessage()) {
    }
    runtime.systemBooks.leave(runtime); // their scripts need the program to be whole
    // Text files that they have not closed may want room on the disk.
    std::string path;
    for (FileState state; (state = runtime.files.flush(path)) != FileState::done;)
        if (showError(errorOf(state), platform::MB_RETRYCANCEL | platform::MB_ICONEXCLAMATION, path) !=
            platform::IDRETRY)
            break;
    return loop.exitCode;
}

// ---- What the script runtime needs ----

AfterFailure Program::tellFailure(uint8_t status, bool mayRetry) {
    // Whoever starts the program or runs a script from outside tells of the error in their own way.
    if (phase == Phase::starting || errorInstead || hasBoxOpen) return AfterFailure::handBack;
    const unsigned style = mayRetry ? platform::MB_RETRYCANCEL | platform::MB_ICONQUESTION : platform::MB_OK;
    if (status == engine::status::extensionUnusable) {
        showError(errorNumber::extensionNotAdded, style, engine::refusedLibrary());
        return AfterFailure::stop;
    }
    return showError(status, style) == platform::IDRETRY ? AfterFailure::retry : AfterFailure::stop;
}

// For whoever has only this line to go by: the place, and the statement when a handler has failed.
static std::string inOneLine(Runtime &runtime, const ErrorReport &error) {
    std::string place = error.place;
    const size_t depth = runningHandlers(runtime);
    const std::string statement = depth ? inspectHandler(runtime, depth).statement : std::string();
    if (!statement.empty()) {
        if (place.ends_with('.')) place.pop_back();
        place += (place.empty() ? "" : ": ") + statement.substr(0, statement.find_first_of("\r\n"));
    }
    return error.message + (place.empty() ? "" : " (" + place + ")");
}

void Program::showScriptError(Runtime &, const ErrorReport &error) {
    if (errorInstead) {
        if (errorInstead->empty()) *errorInstead = inOneLine(runtime, error);
        return;
    }
    const platform::Window owner = viewers.main().frame;
    const AfterError wanted = showErrorBox(owner, start.instance, error);
    if (wanted != AfterError::cancel)
        MessageBox(owner, wanted == AfterError::variables ? variablesText(runtime) : traceText(runtime),
                   utilities::LOADRESSTR(errorCaption).value_or(""), platform::MB_OK);
}

// As long as a script works, nobody can answer the question that is open.
bool Program::scriptWorksOn(Runtime &) {
    constexpr uint64_t patience = 2000, rest = 500;
    const uint64_t now = platform::ticksNow();
    if (now - std::exchange(workSeen_, now) > rest) workBegan_ = now;
    return hasBoxOpen ? now - workBegan_ < patience : bringBackWindow(*this);
}

bool Program::askToStopScript(Runtime &, platform::Interruption wish) {
    constexpr uint16_t stopQuestion = 7101;
    if (hasBoxOpen || leaving.isByForce) return true; // the user can't be asked, and waits; or has decided
    const Viewer *const active = viewers.of(platform::GetActiveWindow());
    if (showMessage(stopQuestion, platform::MB_YESNO | platform::MB_ICONQUESTION) != platform::IDYES)
        return false;
    const bool isAnother = active && active != &viewers.main();
    if (wish == platform::Interruption::closeWindow && isAnother)
        PostMessage(active->frame, platform::WM_SYSCOMMAND, platform::SC_CLOSE);
    else if (wish != platform::Interruption::stop)
        leaving.isWanted = true;
    return true;
}

void Program::restoreSettings() {
    restorePrintSettings(*this);
    setSystemBooks(false);
}

void Program::setSystemBooks(bool atStart) {
    const std::string &names = settings.systemBooks;
    runtime.systemBooks.set(runtime, names.empty() ? engine::nullValue : VALUENEWSTRING(runtime.call, names),
                            atStart);
}

bool stopSilently(Program &program) {
    if (program.runtime.machine->isInScript()) engine::setSilentError(program.runtime.call);
    return false;
}

// As much of its end as a line of a box has room for, on any screen.
static std::string cutInFront(std::string path) {
    constexpr int narrowest = 400;
    const platform::DeviceContext screen = platform::GetDC({});
    const auto isTooLong = [&] { return GetTextExtent(screen, path).width > narrowest; };
    if (isTooLong()) path.insert(0, "...");
    while (isTooLong()) path.erase(3, 1);
    ReleaseDC({}, screen);
    return path;
}

bool Program::mayOpenAtStart(const std::vector<std::string> &paths) {
    constexpr uint16_t product = 1143, question = 7103; // a title of the book could turn the question round
    constexpr unsigned style = platform::MB_YESNO | platform::MB_DEFBUTTON2 | platform::MB_ICONEXCLAMATION |
                               platform::MB_SYSTEMMODAL;
    std::string lines;
    for (const std::string &path : paths) lines += '\n' + cutInFront(path);
    const platform::FormatArgument shown(lines);
    // A script that asks again and again would have its way in the end.
    refusesBooksAtStart_ =
        refusesBooksAtStart_ || showBox(product, question, style, {&shown, 1}) != platform::IDYES;
    return !refusesBooksAtStart_;
}

bool Program::mayGoOn(uint16_t question) {
    using namespace platform;
    constexpr uint16_t isLastPage = 7006; // this one says no
    if (question == isLastPage) return showMessage(question, MB_OK | MB_ICONSTOP), false;
    constexpr uint16_t losesScript = 4013, cannotBeUndone = 7007; // these warn, the others ask
    return question == losesScript || question == cannotBeUndone
               ? showMessage(question, MB_OKCANCEL | MB_ICONEXCLAMATION) == IDOK
               : showMessage(question, MB_YESNO | MB_ICONSTOP) == IDYES;
}

void Program::scriptsHaveEnded(Runtime &) {
    if (!runtime.machine->running()) endLeftSpooler(*this); // else one waits, and goes on printing afterwards
    lockAllScreens(*this, false);
    refusesBooksAtStart_ = leaving.isSameScript = false;
    // Whatever has changed without being shown at once, like a new object.
    for (const Viewer *const viewer : viewers.open()) {
        engine::CallRecord own;
        if (viewers.showing(viewer->book) == viewer) CDBSYNCSCREENS(own, viewer->instance);
    }
}

void Program::showChanges() {
    for (const Viewer *const viewer : viewers.open()) engine::RequestPaint(viewer->instance);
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
    if (kind == BookPassword::save) return true; // who saves is asked each time
    constexpr int most = 2;
    if (std::ranges::count(granted_, kind, &Granted::kind) == most)
        granted_.erase(std::ranges::find(granted_, kind, &Granted::kind));
    granted_.push_back({Reference(CDBREFVALUE(book)), kind});
    return true;
}

int64_t Program::runDialog(const platform::DialogTemplate &dialog, platform::DialogProcedure procedure,
                           platform::LParam value) {
    return app::runDialog(*this, dialog, procedure, value);
}

// Counted, since scripts may run before it is used.
Reference Program::viewerObject(Value value) {
    return Reference(CDBREFVALUE(viewerBehind(runtime, value)));
}

bool Program::openViewer(Runtime &, Value viewer) {
    const Reference object = viewerObject(viewer);
    return object && app::openViewer(*this, object) && !runtime.errors.leavesAll;
}
bool Program::closeViewer(Runtime &, Value viewer) {
    Viewer *const open = viewers.of(viewerObject(viewer));
    return !open || app::closeViewer(*this, *open);
}
bool Program::showViewer(Runtime &, Value value, ShowMode mode) {
    Viewer *const viewer = viewers.of(viewerObject(value));
    if (!viewer) return false;
    if (mode == ShowMode::modal) return letScriptAsk(*this) && showModal(*this, *viewer);
    return show(*this, *viewer, mode == ShowMode::notActive ? Showing::inactive : Showing::active);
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

TextSelection Program::selectedText() {
    return app::selectedText(viewers.current());
}
bool Program::selectText(Runtime &, const TextSelection &selection) {
    return app::selectText(*this, viewers.current(), selection);
}

namespace {

constexpr uint16_t statusBarElement = 29, firstStatusPart = 30, lastStatusPart = 32;

bool isStatusPart(uint16_t element) {
    return element >= firstStatusPart && element <= lastStatusPart;
}

} // namespace

bool Program::showScreenElement(Runtime &, uint16_t element, bool on) {
    if (element == statusBarElement)
        showStatusBar(viewers.current(), on);
    else if (isStatusPart(element))
        showStatusPart(viewers.current(), static_cast<StatusPart>(element - firstStatusPart), on);
    else
        return refuse(*this, errorNumber::notInRuntimeVersion);
    return true;
}
bool Program::isScreenElementShown(uint16_t element) {
    const Viewer &viewer = viewers.current();
    return isStatusPart(element) ? viewer.statusBar.hasPart[element - firstStatusPart]
                                 : element == statusBarElement && hasStatusBar(viewer);
}
std::optional<platform::Rect> Program::screenElementBounds(uint16_t element) {
    const platform::Window bar = viewers.current().statusBar.window;
    if (element != statusBarElement) return std::nullopt;
    return bar ? GetWindowRect(bar) : platform::Rect();
}

uint16_t Program::commandForState(uint16_t command) {
    return app::commandForState(viewers.current(), command);
}
bool Program::removeShownPage(Runtime &, bool toClipboard) {
    return app::removeShownPage(*this, viewers.current(), toClipboard);
}

} // namespace app
