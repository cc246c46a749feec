// What the runtime itself needs of the program around it: errors and passwords, dialogs, the viewers and the
// text with the focus. What else scripts can do with a program is brought by its features (feature.h).
//
// The console tools and tests use this class as it is, which has no window and answers "not available". Calls
// that fail answer false and have recorded the script error. Most of them send messages to scripts, so
// afterwards another page may be shown, or another book.
#pragma once

#include "engine/values/value.h"
#include "platform/dialogs.h"
#include "platform/handles.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace platform {
enum class Interruption : uint8_t;
}

namespace app {

struct Runtime;

// A script error that has stopped a script.
struct ErrorReport {
    uint16_t number = 0;
    std::string message; // why
    std::string place;   // where: the handler and its object; empty when nobody would learn from it
    std::string line;    // of a text that does not compile: the line that is wrong, with its number
};

// What follows when a call of the engine has failed.
enum class AfterFailure : uint8_t {
    handBack, // the user has not been told: the caller deals with the status
    stop,     // they have been told
    retry,
};

// How a viewer is shown, as the compiler numbers it.
enum class ShowMode : uint8_t {
    active = 1,
    modal = 2,     // the rest of the program, and the script, wait until it has gone
    notActive = 4, // the keyboard stays where it is
};

enum class BookPassword : uint8_t { author = 1, save = 2, open = 3 };

// Characters of a text on the page.
struct TextSelection {
    engine::Value object = engine::noValue; // its field; noValue: no text has the focus
    uint16_t start = 0, length = 0;
};

class Shell {
public:
    virtual ~Shell() = default;

    // ---- Errors and passwords ----

    // Whether the user knows a password that the book has. Without a user nobody does.
    virtual bool askBookPassword(Runtime &, engine::Value /*book*/, BookPassword) { return false; }

    // Tells the user why a call of the engine has failed, by its status, and may offer to make it again.
    virtual AfterFailure tellFailure(uint8_t /*status*/, bool /*mayRetry*/) { return AfterFailure::handBack; }

    // Tells the user. Scripts may run meanwhile.
    virtual void showScriptError(Runtime &, const ErrorReport &) {}
    // A script has worked for a while: called again and again until it has done. False: it keeps the user
    // from the program, who is to be asked whether it may go on.
    virtual bool scriptWorksOn(Runtime &) { return true; }
    // Whether the user wants to stop a script that runs on and on. They have asked for that, or want to
    // leave.
    virtual bool askToStopScript(Runtime &, platform::Interruption) { return false; }
    // The outermost handler of an event has ended: saves that were put off can be made, and the viewer that
    // was current when the event began becomes so again.
    virtual void scriptsHaveEnded(Runtime &) {}
    // Paints what a script has changed on pages and what was not painted at once (Machine::mayScreenWait).
    virtual void showChanges() {}
    // `restore system`: what the program keeps for scripts is as it was at the start.
    virtual void restoreSettings() {}

    // Whether the user wants these books to be open from now on whenever the program starts.
    virtual bool mayOpenAtStart(const std::vector<std::string> & /*paths*/) { return true; }

    // ---- Dialogs ----

    // The window of the program; 0: there are none.
    virtual platform::Window dialogOwner() { return {}; }
    virtual platform::Module module() { return {}; }
    // Asks before a command of a menu destroys something, by the number of the question.
    virtual bool mayGoOn(uint16_t /*question*/) { return true; }
    // Waits until the user has dealt with a dialog. The value of EndDialog, -1 when there is no memory for
    // it.
    virtual int64_t runDialog(const platform::DialogTemplate &dialog, platform::DialogProcedure procedure,
                              platform::LParam value);

    // ---- Viewers, by their objects ----

    virtual bool openViewer(Runtime &runtime, engine::Value /*viewer*/) { return notAvailable(runtime); }
    virtual bool closeViewer(Runtime &runtime, engine::Value /*viewer*/) { return notAvailable(runtime); }
    // It is open. Nothing happens when it can be seen already, unless it is to be modal.
    virtual bool showViewer(Runtime &runtime, engine::Value /*viewer*/, ShowMode) {
        return notAvailable(runtime);
    }
    // `this page` and `this book` are those of this viewer from now on. False: it is not open.
    virtual bool selectViewer(Runtime &runtime, engine::Value /*viewer*/) { return notAvailable(runtime); }
    virtual engine::Value currentViewer() { return engine::nullValue; }
    // The main one first.
    virtual std::vector<engine::Value> openViewers() { return {}; }
    // The properties that only a window knows, as bounds and visible. Nothing: it is none of them, and the
    // object answers itself.
    virtual std::optional<engine::Value> windowProperty(Runtime &, engine::Value /*viewer*/,
                                                        uint16_t /*property*/) {
        return std::nullopt;
    }
    virtual std::optional<bool> setWindowProperty(Runtime &, engine::Value /*viewer*/, uint16_t /*property*/,
                                                  engine::Value /*value*/) {
        return std::nullopt;
    }

    // ---- In the current viewer ----

    // Its bars and their parts, by the numbers of their words (statusBar is 29). False, with the script error
    // recorded: there is no such thing here.
    virtual bool showScreenElement(Runtime &runtime, uint16_t /*element*/, bool /*on*/) {
        return notAvailable(runtime);
    }
    virtual bool isScreenElementShown(uint16_t /*element*/) { return false; }
    // On the screen. Nothing: it has no window of its own.
    virtual std::optional<platform::Rect> screenElementBounds(uint16_t /*element*/) { return std::nullopt; }

    // What a command of a menu means at the moment, by the number of its message: there may be something to
    // redo in place of to undo.
    virtual uint16_t commandForState(uint16_t command) { return command; }
    // Takes the page out of its book, once another one is shown, perhaps to the clipboard.
    virtual bool removeShownPage(Runtime &runtime, bool /*toClipboard*/) { return notAvailable(runtime); }
    // What is selected in the text with the focus. Selecting gives the text the focus.
    virtual TextSelection selectedText() { return {}; }
    virtual bool selectText(Runtime &runtime, const TextSelection &) { return notAvailable(runtime); }

protected:
    static bool notAvailable(Runtime &runtime);
};

} // namespace app
