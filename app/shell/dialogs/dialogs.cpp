/*
 * Runs modal dialogs and keeps the other windows of the program out of use while a question is
 * open. runDialog and the common dialogs go through runModal, which chooses the owner, sets the
 * help place and tries again when memory was short. askUser surrounds the showing itself: it
 * disables the other windows, calls what shows the question, enables them again and only then
 * returns the keyboard. The DisabledWindows objects share one Questions record, from which arrange
 * works out what has to be disabled at the moment. askForFile fills in a file dialog by its
 * purpose and completes the name that comes back.
 */
#include "app/shell/dialogs/dialogs.h"

#include "app/shell/books/stubborn_books.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/messages.h"
#include "platform/common_dialogs.h"
#include "platform/files.h"
#include "platform/modules.h"
#include "platform/system.h"
#include "platform/text.h"
#include "platform/windows.h"
#include "utilities/files.h"
#include "utilities/help_context.h"

#include <ranges>

namespace app {

using platform::Window;

// The windows come in the order in which they are enumerated, and callers take the first for the
// front one. Disabled windows are left out, so those that an outer question holds are missing
// here.
std::vector<Window> usableWindows(Window except, bool hidden) {
    std::vector<Window> usable;
    const auto collect = [&](Window window, platform::MessageValue) {
        if (window != except && (hidden || IsWindowVisible(window)) && IsWindowEnabled(window))
            usable.push_back(window);
        return true;
    };
    EnumTaskWindows(platform::GetCurrentTask(), collect, {});
    return usable;
}

namespace {

// The pointers in `all` are not owned: each DisabledWindows enters itself when it is made and
// takes itself out when it goes.
struct Questions {
    std::vector<DisabledWindows *> all; // the innermost one is the last
    std::vector<Window> disabled;       // by the innermost one that is needed
};

bool contains(const std::vector<Window> &windows, Window window) {
    return std::ranges::find(windows, window) != windows.end();
}

} // namespace

DisabledWindows::DisabledWindows(std::vector<Window> windows, Window asking) : windows_(std::move(windows)) {
    Questions &questions = platform::own<Questions>();
    // The list handed in usually lacks what outer questions have disabled already, so that is
    // added here. Otherwise arrange would enable those windows as soon as this question becomes
    // the innermost.
    std::ranges::copy(questions.disabled, std::back_inserter(windows_));
    // This comes after the copy, so that a window disabled by an outer question can ask as well:
    // it is no longer wanted, and disable() enables it.
    std::erase(windows_, asking);
    questions.all.push_back(this);
    disable();
}

DisabledWindows::~DisabledWindows() {
    // Hands the windows over to the next outer question that is still needed, or frees them. The
    // pointer has to leave the list in the destructor too, because arrange follows the pointers it
    // finds there.
    platform::untilTaskEnds([this] { enable(); });
    std::erase(platform::own<Questions>().all, this);
}

void DisabledWindows::arrange(bool isNeeded) {
    isNeeded_ = isNeeded;
    Questions &questions = platform::own<Questions>();
    // The search runs from the back, so the latest question that is still needed decides alone. If
    // the outer one holds windows 1 and 2 and the inner one 1, 2 and 3, the end of the inner one
    // enables 3 and leaves 1 and 2 as they are.
    const auto innermost =
        std::ranges::find(questions.all.rbegin(), questions.all.rend(), true, &DisabledWindows::isNeeded_);
    const std::vector<Window> wanted =
        innermost == questions.all.rend() ? std::vector<Window>() : (*innermost)->windows_;
    const std::vector<Window> before = std::exchange(questions.disabled, {});
    for (const Window window : before)
        if (!contains(wanted, window)) EnableWindow(window, true);
    for (const Window window : wanted) {
        const bool stays = contains(before, window);
        // A window that was disabled for some other reason is not recorded, and so is not enabled
        // by mistake when the question ends.
        if (stays || IsWindowEnabled(window)) questions.disabled.push_back(window);
        if (!stays) EnableWindow(window, false);
    }
}

void DisabledWindows::add(Window window) {
    const std::vector<DisabledWindows *> &questions = platform::own<Questions>().all;
    if (questions.empty() || IsWindowEnabled(GetWindow(window, platform::GW_OWNER))) return;
    // Adding the window to the list changes nothing yet; arrange then disables it.
    questions.back()->windows_.push_back(window);
    questions.back()->arrange(true);
    // The new window is disabled by now and so not among the usable ones. Raising these from the
    // back to the front puts them above it and keeps their order.
    for (const Window asking : usableWindows({}) | std::views::reverse) BringWindowToTop(asking);
}

Window ownerOfQuestions() {
    const Window active = platform::GetActiveWindow();
    if (GetWindowTask(active) == platform::GetCurrentTask()) return active;
    Viewers &viewers = program().viewers;
    const std::vector<Window> usable = usableWindows({});
    // The main frame also serves when no window can be used.
    return usable.empty() || !viewers.hadKeyboard ? viewers.main().frame : usable.front();
}

void returnKeyboard(Window before) {
    // Setting the focus normally makes the window around it active, and then nothing is left to
    // do. Only when no window is active does the first usable one take over.
    if (IsWindow(before) && IsWindowVisible(before)) SetFocus(before);
    if (platform::GetActiveWindow()) return;
    if (const std::vector<Window> left = usableWindows({}); !left.empty()) SetActiveWindow(left.front());
}

platform::DialogEnd askUser(Program &program, Window owner,
                            const std::function<platform::DialogEnd()> &show) {
    if (!letScriptAsk(program)) return {};
    // Read before the windows are disabled, since a disabled window does not keep the focus.
    Window focus = platform::GetFocus();
    if (!focus && program.viewers.active) focus = program.viewers.active->client; // the user works elsewhere
    // The block ends the pause and enables the windows before the keyboard goes back.
    // returnKeyboard could not use them while they are disabled, as usableWindows skips such
    // windows.
    const platform::DialogEnd end = [&] {
        const ScriptPause pause(program);
        // None that is hidden now must cover it: some come back with the program, and scripts show others
        // while the program itself asks.
        const DisabledWindows others(usableWindows(owner, program.hasBoxOpen || !program.isActive));
        return show();
    }();
    if (program.runtime.machine->isInScript()) questionHasGone(program, !end.isClosed);
    returnKeyboard(focus);
    return end;
}

namespace {

// Runs a dialog, again when there was no memory for it and the user has made some. Help is about that dialog
// meanwhile.
template<class Run>
auto runModal(Program &program, uint16_t context, uint16_t help, const Run &run)
    -> decltype(run(Window()).second) {
    constexpr uint16_t lowMemory = 4014;
    const utilities::HelpPlace place(context, help);
    const Window owner = ownerOfQuestions();
    // The former value is put back at the end, so a dialog inside another leaves the flag set for
    // the outer one.
    const bool isInside = std::exchange(program.hasDialogOpen, true);
    for (;;) {
        // `run` gives a pair: whether the attempt is settled, and the value for the caller. That
        // value is returned as well when the user gives up, so the caller sees the failure.
        const auto [isDone, value] = run(owner);
        // showBox answers Cancel when it cannot show its box, and so the loop ends then, too,
        // instead of trying for ever.
        if (isDone || showError(lowMemory, platform::MB_RETRYCANCEL | platform::MB_ICONEXCLAMATION) !=
                          platform::IDRETRY) {
            program.hasDialogOpen = isInside;
            return value;
        }
    }
}

} // namespace

int64_t runDialog(Program &program, const platform::DialogTemplate &dialog,
                  platform::DialogProcedure procedure, platform::LParam value) {
    const auto number = static_cast<uint16_t>(dialog.number);
    return runModal(program, utilities::dialogContext, number, [&](Window owner) {
        const int64_t answer = DialogBoxParam(program.start.instance, dialog, owner, procedure, value);
        // DialogBoxParam gives -1 when the dialog could not be made. Whoever calls EndDialog with
        // -1 would set off the question about memory.
        return std::pair(answer != -1, answer);
    });
}

template<class Dialog, class Choose>
static bool runCommonDialog(Program &program, Dialog &dialog, uint16_t context, uint16_t help,
                            Choose choose) {
    // A hook that the caller has set stays.
    if (!dialog.hook) dialog.hook = utilities::DEFHELPHOOK;
    return runModal(program, context, help, [&](Window owner) {
        dialog.owner = owner;
        // False means that the user has cancelled or that the dialog failed. Only the extended
        // error tells them apart, and only a lack of memory leads to another attempt; other
        // failures count as a settled "no".
        const bool answer = choose(dialog);
        return std::pair(answer || platform::CommDlgExtendedError() != platform::CDERR_MEMALLOCFAILURE,
                         answer);
    });
}
bool runFileDialog(Program &program, platform::OPENFILENAME &dialog, bool saves, uint16_t context,
                   uint16_t help) {
    // Without OFN_ENABLEHOOK the system would ignore the hook that runCommonDialog sets.
    dialog.flags |= platform::OFN_SHOWHELP | platform::OFN_ENABLEHOOK;
    return runCommonDialog(program, dialog, context, help,
                           saves ? platform::GetSaveFileName : platform::GetOpenFileName);
}
bool runFontDialog(Program &program, platform::CHOOSEFONT &dialog) {
    constexpr uint16_t help = 1000;
    dialog.flags |= platform::CF_SHOWHELP | platform::CF_ENABLEHOOK;
    return runCommonDialog(program, dialog, utilities::dialogContext, help, platform::ChooseFont);
}

// ---- Files ----

namespace {

constexpr uint16_t product = 1143, bookExtension = 1142, systemBookExtension = 1252;

bool isExtension(std::string_view extension, std::string_view wanted) {
    return platform::lstrcmpi(extension, wanted) == 0;
}

// Others belong to the name: "diary.jan".
bool hasBookExtension(std::string_view path) {
    const std::string_view extension = utilities::extensionOf(path);
    return isExtension(extension, textOrNumber(bookExtension)) ||
           isExtension(extension, textOrNumber(systemBookExtension)) || isExtension(extension, ".exe");
}

platform::OPENFILENAME dialogFor(FilePurpose purpose, const std::string &path) {
    constexpr uint16_t anyBook = 1037, openFilter = 1038, saveTitle = 1140, saveFilter = 1141,
                       runFilter = 1237, runTitle = 1245, extensionTitle = 1152, anyExtension = 1153,
                       extensionFilter = 1154;
    using namespace platform;
    // These flags suit the purposes that need an existing file. Saving replaces them below.
    OPENFILENAME dialog{.flags = OFN_HIDEREADONLY | OFN_FILEMUSTEXIST};
    switch (purpose) {
    case FilePurpose::open:
        dialog.filter = textOrNumber(openFilter);
        dialog.file = textOrNumber(anyBook);
        // The system wants the extension without its dot, which the text includes.
        dialog.defaultExtension = textOrNumber(bookExtension).substr(1);
        break;
    case FilePurpose::run:
        dialog.title = textOrNumber(runTitle);
        dialog.filter = textOrNumber(runFilter);
        // Filters are counted from 1, so this is the second one.
        dialog.filterIndex = 2;
        dialog.defaultExtension = "exe";
        break;
    case FilePurpose::addExtension:
        dialog.title = textOrNumber(extensionTitle);
        dialog.filter = textOrNumber(extensionFilter);
        dialog.file = textOrNumber(anyExtension);
        // It opens in a folder where no books can be saved, so the current one stays.
        dialog.flags |= OFN_NOCHANGEDIR;
        // From other folders only system books can be taken.
        if (const auto folders = platform::libraryFolders(); !folders.empty())
            dialog.initialDirectory = folders.front();
        break;
    case FilePurpose::save: {
        const std::string_view extension = utilities::extensionOf(path);
        const std::string usual = textOrNumber(bookExtension);
        // Assigned, not added: a new name must be possible, so only the folder has to exist.
        dialog.flags = OFN_HIDEREADONLY | OFN_PATHMUSTEXIST;
        dialog.title = textOrNumber(saveTitle);
        dialog.filter =
            wsprintf(textOrNumber(saveFilter), textOrNumber(product), usual.substr(1), usual.substr(1));
        // The extension is the tail of the path, so for "a.exe" the replacement starts at 5 - 4 =
        // 1 and exchanges four characters.
        dialog.file = path;
        // A book that is a program, too, is saved as a book again.
        if (isExtension(extension, ".exe"))
            dialog.file.replace(path.size() - extension.size(), extension.size(), usual);
        // The second filter also decides which extension askForFile appends to a new name.
        if (isExtension(extension, textOrNumber(systemBookExtension))) dialog.filterIndex = 2;
        break;
    }
    }
    // The system expects null characters between the parts of a filter; the texts have bars in
    // their place.
    std::ranges::replace(dialog.filter, '|', '\0');
    return dialog;
}

} // namespace

bool askForFile(Program &program, FilePurpose purpose, std::string &path) {
    // Kept to tell a new name from the proposed one. The proposal is taken as it stands, whatever
    // its extension, while a newly typed "diary.jan" gets the extension that goes with the chosen
    // filter.
    const std::string before = path;
    platform::OPENFILENAME dialog = dialogFor(purpose, path);
    const bool saves = purpose == FilePurpose::save;
    constexpr uint16_t opens = 9, savesBook = 10, books = 1100, programs = 1112, extensions = 1131;
    const uint16_t help = purpose == FilePurpose::run            ? programs
                          : purpose == FilePurpose::addExtension ? extensions
                                                                 : books;
    // The dialog works on its own copy of the name, so `path` is untouched when the user cancels.
    if (!runFileDialog(program, dialog, saves, saves ? savesBook : opens, help)) return false;
    path = dialog.file;
    // Among all files, a new name without an extension is that of a system book.
    if (saves && path != before && !hasBookExtension(path))
        path += textOrNumber(dialog.filterIndex == 1 ? bookExtension : systemBookExtension);
    return true;
}

} // namespace app
