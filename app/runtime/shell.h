// What scripts need of the program around them: its windows, books, dialogs and settings. The program
// supplies it; the console tools and tests use this class as it is, which has no window and answers "not
// available".
//
// Calls that fail answer false and have recorded the script error. Most of them send messages to scripts, so
// afterwards another page may be shown, or another book.
#pragma once

#include "engine/books/navigation.h"
#include "engine/values/value.h"
#include "platform/dialogs.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace app {

struct Runtime;

// A script error that has stopped a script.
struct ErrorReport {
    uint16_t number = 0;
    std::string message; // why
    std::string place;   // where: the handler and its object; empty when nobody would learn from it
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

// A key as the messages KeyDown and KeyChar tell it.
struct KeyPress {
    int code = 0; // a VK_ number, or the character
    bool isCharacter = false, shift = false, control = false;
};

// How a book is written to another file.
struct BookCopy {
    enum class Existing : uint8_t { ask, keep, replace } existing = Existing::ask; // a file of that name
    bool asProgram = false; // a file that starts the system with this book
};

// Where a viewer shows its page, for scripts that measure.
struct ViewerPlace {
    platform::Window frame, client; // 0: the viewer is not open
    platform::Point scroll;         // in pixels
    int magnification = 1;
};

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
    // The outermost handler of an event has ended: saves that were put off can be made, and the viewer that
    // was current when the event began becomes so again.
    virtual void scriptsHaveEnded(Runtime &) {}

    // ---- Dialogs ----

    // The window of the program; 0: there are none.
    virtual platform::Window dialogOwner() { return {}; }
    virtual platform::Module module() { return {}; }
    // Waits until the user has dealt with a dialog. The value of EndDialog, -1 when there is no memory for
    // it.
    virtual int64_t runDialog(const platform::DialogTemplate &dialog, platform::DialogProcedure procedure,
                              platform::LParam value);

    // ---- Pages, in the current viewer ----

    // By the kinds of engine/books/navigation.h that need no key, as next and last; or by position and id.
    virtual bool goToPage(Runtime &runtime, uint16_t /*kind*/, uint32_t /*key*/ = 0) {
        return notAvailable(runtime);
    }
    // A reference to a book, page or object, or what can be made into one. Another book is opened.
    virtual bool goTo(Runtime &runtime, engine::Value) { return notAvailable(runtime); }
    virtual bool goBack(Runtime &runtime) { return notAvailable(runtime); }
    // Makes a page behind the current one, on its background or on a new one, and shows it.
    virtual bool newPage(Runtime &runtime, bool /*onNewBackground*/ = false) { return notAvailable(runtime); }

    // ---- Books, in the current viewer ----

    virtual bool newBook(Runtime &runtime) { return notAvailable(runtime); }
    // Without a path the user is asked for one, but saveBook saves a book that has a file there.
    virtual bool openBook(Runtime &runtime, std::string_view /*path*/ = {}) { return notAvailable(runtime); }
    virtual bool saveBook(Runtime &runtime) { return notAvailable(runtime); }
    virtual bool saveBookAs(Runtime &runtime, std::string_view /*path*/ = {}, const BookCopy & = {}) {
        return notAvailable(runtime);
    }
    // Lets the user choose a book or program, and starts it beside this one.
    virtual bool runProgram(Runtime &runtime) { return notAvailable(runtime); }
    // The program ends when the running scripts have, unless the user wants to keep a changed book open.
    virtual bool requestExit(Runtime &runtime) { return notAvailable(runtime); }

    // ---- Viewers, by their objects ----

    virtual bool openViewer(Runtime &runtime, engine::Value /*viewer*/) { return notAvailable(runtime); }
    virtual bool closeViewer(Runtime &runtime, engine::Value /*viewer*/) { return notAvailable(runtime); }
    // It is open. Nothing happens when it can be seen already, unless it is to be modal.
    virtual bool showViewer(Runtime &runtime, engine::Value /*viewer*/, ShowMode) {
        return notAvailable(runtime);
    }
    // Those of the current viewer, where the page is larger.
    virtual void showScrollBars(bool) {}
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

    // Nothing: the value names no viewer.
    virtual std::optional<ViewerPlace> findViewer(Runtime &, engine::Value /*viewer*/) { return {}; }
    // The viewer to which a window belongs, and the object at a point of an open viewer; null when there is
    // none.
    virtual engine::Value viewerOf(Runtime &, platform::Window) { return engine::nullValue; }
    virtual engine::Value objectAt(Runtime &, engine::Value /*viewer*/, platform::Point) {
        return engine::nullValue;
    }

    // ---- Keys, mouse and screen ----

    // What a key does that no script has taken: it moves the focus or edits a text. False: nothing.
    virtual bool handleKey(Runtime &, const KeyPress &) { return false; }

    // What is selected in the text with the focus. Selecting gives the text the focus.
    virtual TextSelection selectedText() { return {}; }
    virtual bool selectText(Runtime &runtime, const TextSelection &) { return notAvailable(runtime); }

    // By its number in scripts, for all viewers: 0 none, 1 the usual one.
    virtual uint16_t cursor() { return 1; }
    virtual bool setCursor(Runtime &runtime, uint16_t /*number*/) { return notAvailable(runtime); }
    // While it is locked, changes of the page are not painted.
    virtual bool isScreenLocked() { return false; }
    virtual bool lockScreen(Runtime &runtime, bool /*on*/) { return notAvailable(runtime); }

protected:
    static bool notAvailable(Runtime &runtime);
};

} // namespace app
