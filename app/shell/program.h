// The program that shows books: what its parts share, and what scripts ask of it.
//
// It lives from the start of its task to the end. Everything runs in that task, and nearly everything can
// send messages to scripts, which may do anything.
#pragma once

#include "app/runtime/error_numbers.h"
#include "app/runtime/messages/object_handlers.h"
#include "app/runtime/runtime.h"
#include "app/runtime/shell.h"
#include "app/shell/books/closing.h"
#include "app/shell/books/history.h"
#include "app/shell/books/stubborn_books.h"
#include "app/shell/dialogs/finding.h"
#include "app/shell/exchange/conversations.h"
#include "app/shell/input/dragging.h"
#include "app/shell/message_loop.h"
#include "app/shell/scripts_from_outside.h"
#include "app/shell/settings.h"
#include "app/shell/viewers/viewer.h"
#include "app/shell/window_translations.h"
#include "engine/resources/resource_types.h"
#include "platform/modules.h"

#include <string>

namespace app {

class ModalWait;

// What the parts of the program add to the language of scripts. The list stands in features.cpp.
extern const std::span<const Feature *const> programFeatures;

class Program final : public Shell {
public:
    explicit Program(const platform::ProgramStart &start);
    ~Program() override;

    // Opens the window with the first page, and runs until the user wants to leave. The exit code.
    int run();
    // Handles the next message, or waits for one. False: the program ends.
    bool handleMessage() { return loop.turn(); }

    const platform::ProgramStart start;
    const OutsideMessages outsideMessages;
    ObjectHandlers handlers;
    Runtime runtime{*this, handlers, programFeatures};
    Settings settings;
    Viewers viewers{runtime};
    MessageLoop loop{*this};

    enum class Phase : uint8_t {
        starting, // the first page is being shown
        running,
        closing
    } phase = Phase::starting;
    Leaving leaving;
    std::vector<AnsweredBook> answeredBooks;
    unsigned booksTaken = 0;   // by the main window: so others know when it has another one
    bool hasShownMain = false; // or a script has said whether to
    bool isActive = false;     // the user works in it
    bool hasBoxOpen = false, hasDialogOpen = false;
    ModalWait *modal = nullptr; // the innermost viewer for which a script waits
    WindowTranslations translations;
    Conversations conversations{*this};
    Dragging dragging{*this};
    History history;
    Finding finding;
    bool locksScreen = false;               // by the wish of a script, until scripts have ended
    platform::Window keyboardWasIn;         // a viewer that is hidden while another program is active
    bool awaitsRelease = false;             // of the button that has closed a viewer (auto_close.h)
    uint16_t cursorNumber = 1;              // see cursors.h
    engine::ResourceReference cursorOfBook; // in place of a number
    platform::Cursor chosenCursor, temporaryCursor;
    std::string *errorInstead = nullptr; // takes the first script error in place of a box

    // ---- What the script runtime needs ----

    bool askBookPassword(Runtime &runtime, engine::Value book, BookPassword kind) override;
    AfterFailure tellFailure(uint8_t status, bool mayRetry) override;
    void showScriptError(Runtime &runtime, const ErrorReport &error) override;
    bool scriptWorksOn(Runtime &runtime) override;
    bool askToStopScript(Runtime &runtime, platform::Interruption wish) override;
    void scriptsHaveEnded(Runtime &runtime) override;
    void showChanges() override;
    void restoreSettings() override;
    platform::Window dialogOwner() override { return viewers.main().frame; }
    platform::Module module() override { return start.instance; }
    bool mayOpenAtStart(const std::vector<std::string> &paths) override;
    bool mayGoOn(uint16_t question) override;
    int64_t runDialog(const platform::DialogTemplate &dialog, platform::DialogProcedure procedure,
                      platform::LParam value) override;
    bool openViewer(Runtime &runtime, engine::Value viewer) override;
    bool closeViewer(Runtime &runtime, engine::Value viewer) override;
    bool showViewer(Runtime &runtime, engine::Value viewer, ShowMode mode) override;
    bool selectViewer(Runtime &runtime, engine::Value viewer) override;
    engine::Value currentViewer() override { return viewers.current().object; }
    std::vector<engine::Value> openViewers() override;
    std::optional<engine::Value> windowProperty(Runtime &runtime, engine::Value viewer,
                                                uint16_t property) override;
    std::optional<bool> setWindowProperty(Runtime &runtime, engine::Value viewer, uint16_t property,
                                          engine::Value value) override;
    bool showScreenElement(Runtime &runtime, uint16_t element, bool on) override;
    bool isScreenElementShown(uint16_t element) override;
    std::optional<platform::Rect> screenElementBounds(uint16_t element) override;
    uint16_t commandForState(uint16_t command) override;
    bool removeShownPage(Runtime &runtime, bool toClipboard) override;
    TextSelection selectedText() override;
    bool selectText(Runtime &runtime, const TextSelection &selection) override;

    // Scripts name a viewer by its object, or by a text. Empty: it is none.
    engine::Reference viewerObject(engine::Value value);

private:
    // The last two books whose passwords the user has given for opening, and the last two for authors.
    struct Granted {
        engine::Reference book;
        BookPassword kind;
    };
    std::vector<Granted> granted_;
    bool refusesBooksAtStart_ = false;      // the user, until the running script has ended
    uint64_t workBegan_ = 0, workSeen_ = 0; // of a script

    bool begin();
    void setSystemBooks(bool atStart); // those with which the program starts
};

// That of the running task.
Program &program();
// That of a runtime, for the functions that a feature binds.
inline Program &programOf(Runtime &runtime) {
    return static_cast<Program &>(runtime.shell);
}
// The default action of a standard message: the function answers whether it has done it.
template<bool (*action)(Program &)>
engine::Value doing(Runtime &runtime, const DefaultCall &) {
    return engine::Value::boolean(action(programOf(runtime)));
}

// The user knows already why something has failed: whatever script runs ends without another word. Always
// false, for whoever hands that on.
bool stopSilently(Program &program);
// Records why a script can't have what it wants. Always false as well.
template<class... Argument>
bool refuse(Program &program, uint16_t error, const Argument &...argument) {
    engine::CDBSETPLERR(program.runtime.call, error, argument...);
    return false;
}

} // namespace app
