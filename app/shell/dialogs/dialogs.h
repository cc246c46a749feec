// Modal dialogs of the program, whoever asks for them.
//
// While one is open no other window of the program takes input. Afterwards the keyboard is where it was, and
// so is the current viewer for the script that has asked.
#pragma once

#include "app/shell/program.h"
#include "platform/common_dialogs.h"
#include "platform/dialogs.h"

#include <functional>
#include <string>
#include <vector>

namespace app {

// The windows of the program that can be used, but one. With `hidden`, also those that may come back to
// sight.
std::vector<platform::Window> usableWindows(platform::Window except, bool hidden = false);

// Keeps windows disabled while the user is asked something in another one.
//
// Such questions nest, and may end in any order: what an outer one keeps disabled stays so for an inner one
// that lasts longer.
class DisabledWindows {
public:
    explicit DisabledWindows(std::vector<platform::Window> windows, platform::Window asking = {});
    ~DisabledWindows();
    DisabledWindows(const DisabledWindows &) = delete;
    DisabledWindows &operator=(const DisabledWindows &) = delete;

    void enable() { arrange(false); } // at once
    void disable() { arrange(true); } // again
    // One that a script has opened meanwhile waits as well, behind the question, unless it belongs to one
    // that is in use.
    static void add(platform::Window window);

private:
    void arrange(bool isNeeded);

    std::vector<platform::Window> windows_;
    bool isNeeded_ = false;
};

// Shows a modal dialog or message box, whoever wants it: they all come through here. A script that asks on
// and on may be ended instead (stubborn_books.h).
platform::DialogEnd askUser(Program &program, platform::Window owner,
                            const std::function<platform::DialogEnd()> &show);

// To which questions belong: the active window, or the front one while the user works elsewhere; not the
// viewer whose handler runs: that may be the one that the user leaves. Before any had the keyboard it is the
// main one: some desktops give none to a question of a window that came without.
platform::Window ownerOfQuestions();

// When others have had the keyboard for a while: the window that had it before gets it back, or one that is
// left when a script has closed that meanwhile.
void returnKeyboard(platform::Window before);

// The value of EndDialog; -1: there is no memory for the dialog, and the user has given up.
int64_t runDialog(Program &program, const platform::DialogTemplate &dialog,
                  platform::DialogProcedure procedure, platform::LParam value);

// The dialogs of the system, as others fill them in; the owner and the Help button are set here. Whoever has
// a hook gives the messages to DEFHELPHOOK there. File dialogs have help contexts of their own
// (data/help-topics.tsv).
bool runFileDialog(Program &program, platform::OPENFILENAME &dialog, bool saves, uint16_t context,
                   uint16_t help);
bool runFontDialog(Program &program, platform::CHOOSEFONT &dialog);

enum class FilePurpose : uint8_t { open, save, run, addExtension };
// Lets the user choose the file of a book, a program to run, or what a book is to have. False: they have not,
// and `path`, which is proposed to whoever saves, is as before.
bool askForFile(Program &program, FilePurpose purpose, std::string &path);

} // namespace app
