/*
 * Lets the user pick extensions of the book at hand and hands back their names; taking them out of
 * the book is left to the caller. chooseExtensionsToRemove keeps a Dialog on its stack and runs
 * the box with a pointer to it, which the window procedure stores at WM_INITDIALOG and uses for
 * WM_COMMAND. The list box and installed_ hold the same names in the same order, so that one index
 * serves both: begin fills the two and take shortens them together.
 */
#include "app/shell/dialogs/remove_extension.h"

#include "app/shell/books/extensions.h"
#include "app/shell/dialogs/dialogs.h"
#include "platform/controls.h"
#include "platform/format.h"
#include "platform/modules.h"
#include "platform/windows.h"
#include "utilities/files.h"
#include "utilities/help_context.h"

#include <array>

namespace app {
namespace {

using namespace platform;

namespace control {
constexpr int installed = 4575, location = 4576, classes = 4577, remove = 4578, more = 4579, less = 4580,
              end = 4581, file = 4582, locationLabel = 4583, fileLabel = 4584, removed = 4585;
}
constexpr std::array details{control::locationLabel, control::location, control::fileLabel, control::file,
                             control::classes};

// Its drive and its last folder, when there are more.
std::string shortened(const std::string &folder) {
    // Up to 17 characters are shown whole. "C:\TOOLS\EXTRAS\GRAPHS" has 22 and becomes
    // "C:\...\GRAPHS".
    constexpr size_t longest = 17;
    return folder.size() <= longest ? folder
                                    : folder.substr(0, 2) + "\\...\\" + folder.substr(folder.rfind('\\') + 1);
}

class Dialog {
public:
    explicit Dialog(Program &program) : program_(program) {}

    void begin(Window window);
    LResult command(int id, int notification);
    const std::vector<std::string> &removed() const { return removed_; }

private:
    LResult send(int id, unsigned message, WParam wParam = 0, LParam lParam = 0) const {
        return SendDlgItemMessage(window_, id, message, wParam, lParam);
    }
    void enable(int id, bool on) const { EnableWindow(GetDlgItem(window_, id), on); }
    void show(int id, bool on) const { ShowWindow(GetDlgItem(window_, id), on ? SW_SHOW : SW_HIDE); }
    std::string selected() const;
    std::string folderOf(const std::string &name) const;

    void expand(bool on);
    void showDetails();
    void take();

    Program &program_;
    Window window_;
    bool isExpanded_ = false;
    // removed_ is the result: take adds to it, and IDCANCEL empties it.
    std::vector<std::string> installed_, removed_;
};

void Dialog::begin(Window window) {
    window_ = window;
    installed_ = extensionsOf(program_.runtime.call.book);
    // LB_INSERTSTRING with -1 appends without sorting, even in a sorted list box. LB_ADDSTRING
    // could sort, and the indexes would no longer fit installed_.
    for (const std::string &name : installed_) send(control::installed, LB_INSERTSTRING, -1, name.c_str());
    // Nothing is selected yet. showDetails decides on Remove and More later, while OK waits until
    // take has removed something.
    for (const int id : {IDOK, control::remove, control::more}) enable(id, false);
    show(control::removed, false); // they are kept here
    const int tab = 85;
    send(control::classes, LB_SETTABSTOPS, 1, &tab);
    expand(false);
}

// The dialog ends where its details would begin, or behind them.
void Dialog::expand(bool on) {
    isExpanded_ = on;
    for (const int id : details) show(id, on);
    show(control::more, !on);
    show(control::less, on);
    const Rect whole = GetWindowRect(window_), inner = GetClientRect(window_);
    // The lower edge of the dialog is the top of a control: the end marker when expanded, the
    // first hidden detail otherwise.
    const int top = GetWindowRect(GetDlgItem(window_, on ? control::end : control::location)).top;
    const int frame = whole.height() - inner.height();
    const int titleHeight = ClientToScreen(window_, {0, 0}).y - whole.top;
    // Frame less title height is the border below the client area. With a window 330 high, a
    // client area of 300 that begins 25 down, and the control 200 down, the new height is 200 +
    // (30 - 25) = 205.
    SetWindowPos(window_, {}, 0, 0, whole.width(), top - whole.top + (frame - titleHeight),
                 SWP_NOMOVE | SWP_NOZORDER);
}

std::string Dialog::selected() const {
    // LB_GETCURSEL gives a negative number when nothing is selected; the name is empty then.
    const int64_t index = send(control::installed, LB_GETCURSEL);
    return index < 0 ? std::string() : installed_.at(static_cast<size_t>(index));
}

std::string Dialog::folderOf(const std::string &name) const {
    engine::CallRecord own;
    const Module module = GetModuleHandle(name);
    // A loaded extension is asked for its own path; one that isn't loaded is looked up by way of
    // the book.
    const std::string path =
        module ? GetModuleFileName(module)
               : utilities::FILEINWINPATH(name, CDBQUERYFILEPATH(own, program_.runtime.call.book));
    return path.substr(0, path.rfind('\\'));
}

void Dialog::showDetails() {
    const std::string name = selected();
    engine::CallRecord own;
    const engine::LibraryDetails found = extensionDetails(own, program_.runtime.call.book, name);
    enable(control::remove, !name.empty() && found.mayBeRemoved);
    for (const int id : {control::more, control::less}) enable(id, !found.isSystemBook);
    // A system book has no details to show, so the dialog folds up if it stood open.
    if (found.isSystemBook) return isExpanded_ ? expand(false) : void();
    SetDlgItemText(window_, control::location, shortened(folderOf(name)));
    SetDlgItemText(window_, control::file, name);
    send(control::classes, LB_RESETCONTENT);
    send(control::classes, LB_ADDSTRING, 0, "Control\tReference Count");
    for (const engine::LibraryDetails::Class &one : found.classes) {
        constexpr size_t longest = 20;
        const std::string line = wsprintf("%s\t%lu", one.name.substr(0, longest), one.objects);
        send(control::classes, LB_ADDSTRING, 0, line.c_str());
    }
}

void Dialog::take() {
    const int64_t index = send(control::installed, LB_GETCURSEL);
    if (index < 0) return;
    // selected() has to run before the erase, while the list box and installed_ still agree.
    removed_.push_back(selected());
    installed_.erase(installed_.begin() + index);
    send(control::installed, LB_DELETESTRING, index);
    for (const int id : {control::location, control::file}) SetDlgItemText(window_, id, "");
    send(control::classes, LB_RESETCONTENT);
    // Deleting the selected line leaves no selection, so the buttons that act on one go off until
    // the next choice.
    for (const int id : {control::remove, control::more, control::less}) enable(id, false);
    enable(IDOK, true);
    // The Remove button has just been disabled. If it kept the focus, the keyboard would reach
    // nothing.
    SetFocus(GetDlgItem(window_, IDOK));
    SendMessage(window_, DM_SETDEFID, IDOK);
}

LResult Dialog::command(int id, int notification) {
    switch (id) {
    case control::installed:
        if (notification == LBN_SELCHANGE) showDetails();
        return 1;
    case control::remove: take(); return 1;
    case control::more:
    case control::less: expand(id == control::more); return 1;
    // Both ways out end the dialog with 1; what tells them apart is that Cancel leaves removed_
    // empty.
    case IDCANCEL: removed_.clear(); [[fallthrough]];
    case IDOK: EndDialog(window_, 1); return 1;
    }
    return 0;
}

LResult DEINSTALLDIALOGPROC(Window window, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_INITDIALOG) {
        auto *const dialog = lParam.to<Dialog>();
        SetWindowLong(window, DWL_USER, dialog);
        dialog->begin(window);
        return 1;
    }
    auto *const dialog = dialogRecord<Dialog>(window);
    if (utilities::DEFHELPHOOK(window, message, wParam, lParam)) return 1;
    // Messages that come before WM_INITDIALOG find no Dialog yet.
    return dialog && message == WM_COMMAND ? dialog->command(wParam.lo(), lParam.hi()) : 0;
}

} // namespace

std::vector<std::string> chooseExtensionsToRemove(Program &program) {
    constexpr int number = 2950;
    Dialog dialog(program);
    runDialog(program, systemDialog(number), DEINSTALLDIALOGPROC, &dialog);
    return dialog.removed();
}

} // namespace app
