// Clients: for whom the engine works.
//
// An instance is one view of a book in a window of a program: it is told what happens by events. A thread is
// a client's hold on a book: which book, which page is shown, whether it may edit. Each instance has a thread
// of its own; more can be bound to it. Every export names its client by a number (a Client), enters it, and
// has thereby a context: the book, page and background that the call is about.
//
// An event calls out of the engine, and the client may do anything meanwhile: turn the page, close the book,
// destroy itself or others. Whoever sends events, or lets scripts, windows and dialogs run, does it inside a
// SavedContext. Afterwards the context is the old one, except that whatever has gone is null in it: look
// again before going on. Pointers to instances, threads, layers and books don't survive such a call.
#pragma once

#include "data/events.h"
#include "engine/books/layers.h"
#include "engine/call_record.h"
#include "engine/classes/names.h"
#include "platform/callback.h"
#include "platform/handles.h"
#include "platform/messages.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace engine {

struct BookFile;
struct Selection; // of objects or pages, by the author (selection.h)
struct UndoLog;   // undo.h
struct View;      // what an instance shows, and how (engine/display/view.h)
struct Focus;     // the object that the keyboard works on (focus.h)
struct TextEdit;  // where the user is in the text that has the focus (engine/text/caret.h)

namespace event = data::event;

// ---- Events ----

// What the engine tells a client. The numbers, and what travels with each, stand in data/events.tsv.
struct Event {
    uint8_t number = 0;
    platform::MessageValue argument; // "A, B" of the table is pack(B, A)
    platform::MessageValue value;
    platform::Window window; // the client's own
};
// The value of event scriptMessage: to whom the message goes, and with what. The argument is its number.
struct ScriptMessage {
    Value object;
    platform::MessageValue a, b;
};
// The argument of event fileRequest: a library works with a text file that a script has open. The answer is
// how many bytes were read or written, or the new position; 0 when that has failed.
struct FileRequest {
    enum class Kind : uint8_t { read = 1, write, seek } kind;
    uint16_t file; // as getFileNumber gives it
    std::span<std::byte> buffer;
    int32_t distance = 0; // of a seek, with
    int from = 0;         // 0 the start, 1 here, 2 the end
};
// The argument of event setCaption: an object of what is shown gets another caption.
struct CaptionRequest {
    ObjectId object;
    std::string_view caption;
};
using NotificationProcedure = platform::Callback<int64_t(const Event &)>;

// ---- Instances and threads ----

enum class ClientKind : uint8_t { any = 1, thread = 2, instance = 3 };

struct Thread {
    enum class Shows : uint8_t { nothing, background, page };

    Client number;
    Client instance;
    BookFile *book = nullptr; // counted among its users
    Shows shows = Shows::nothing;
    bool edits = false;                  // holds the editor slot of its book
    LayerPointer page;                   // shown, or shown last before its background alone
    std::shared_ptr<Selection> selected; // null: nothing. Dropped with every change of the page
    std::optional<uint32_t> openGroup;   // whose members the author works on; dropped likewise (selection.h)
    std::shared_ptr<UndoLog> undo;       // null: nothing has been changed yet

    Layer *layer() const { return shows == Shows::background ? page->background : page.get(); }
};

struct Instance {
    Client number;
    platform::Task task; // whose program it is; it goes with it
    NotificationProcedure notify;
    Thread *thread = nullptr; // its own
    int boundThreads = 0;     // others
    platform::Window window;
    int64_t registration = 0;        // what was given with the window
    int busy = 0;                    // while above 0, event 80 is not delivered
    int64_t replyValue = 0;          // the answer to event 102
    bool keepsWindowOnFocus = false; // its window is not updated when the focus moves
    bool wantsObjectStates = false;  // event 90
    char decimalCharacter = 0;       // for decimal tabs; 0: that of the country
    bool isAuthor = false;           // sees what is hidden from readers, and edits lists as texts
    std::shared_ptr<View> view;
    std::shared_ptr<Focus> focus;       // null: no object has it
    std::shared_ptr<TextEdit> textEdit; // null: no text has the focus
};

inline constexpr size_t mostInstances = 32, mostThreads = 256;

// Null for a stale number.
Instance *instanceOf(Client client);
Thread *threadOf(Client client); // that of an instance too

// ---- The context ----

// The client that was entered last, and what the running call is about. Any of it may be null.
struct Context {
    Instance *instance = nullptr; // null when a thread was entered
    Thread *thread = nullptr;     // null when the call came through a reference
    BookFile *book = nullptr;
    Layer *page = nullptr;
    Layer *background = nullptr;
    bool onBackground = false; // the background is meant, not the page

    Layer *layer() const { return onBackground ? background : page; }
};
Context &context();

// Makes a client current, with its book and what it shows. Statuses: 14 the engine has not been started, 203
// no number, 255 another client has the engine for itself, 29 a stale number or one of the other kind.
bool CdbEnterClient(CallRecord &call, Client client, ClientKind kind);

// Keeps the context for as long as it lives, and brings it back.
class SavedContext {
public:
    SavedContext();
    ~SavedContext();
    SavedContext(const SavedContext &) = delete;
    SavedContext &operator=(const SavedContext &) = delete;

    // Whoever is being destroyed calls this: no context names it any longer.
    static void forget(const void *instanceThreadOrBook);

private:
    Context saved_;
    LayerPointer page_, background_; // keep the layers alive
};

// ---- Sending events ----
//
// All of these save the context. Where several instances are told, those that are gone by their turn are
// passed over.

int64_t CdbNotifyInstance(Client instance, uint8_t number, platform::MessageValue argument = {},
                          platform::MessageValue value = {});
// A script message for an object, by event 80, as soon as no call runs (after_call.h). The object must be
// locked, or named by a reference.
void sendScriptMessage(Client instance, uint16_t number, const void *object, platform::MessageValue a = {},
                       platform::MessageValue b = {});
void sendScriptMessage(Client instance, uint16_t number, Value object, platform::MessageValue a = {},
                       platform::MessageValue b = {});
// To every instance that works in the book.
void CdbNotifyBookViews(const BookFile &book, uint8_t number, platform::MessageValue argument = {},
                        platform::MessageValue value = {});

// ---- Walks ----

// The numbers of all instances, of those that work in a book, and of those that show a page or background:
// a list to go through while anything may happen.
std::vector<Client> allInstances();
std::vector<Client> instancesOfBook(const BookFile &book);
std::vector<Client> instancesShowing(const Layer &layer);
Client instanceWithFocus(); // whose window has the keyboard; none for a window of others

// ---- Exports ----

// `ownView`: with a display of its own; otherwise all such instances share that of the first one.
Client CDBCREATEINSTANCE(CallRecord &call, NotificationProcedure notify, bool ownView, uint8_t cacheModel);
// A new instance on the source's book.
Client CDBCLONEINSTANCE(CallRecord &call, Client source, NotificationProcedure notify);
// Its book must be closed and its other threads gone.
bool CDBDESTROYINSTANCE(CallRecord &call, Client instance);
Client CDBCREATETHREAD(CallRecord &call, Client instance);       // without a book
Client CDBTHREADFROMINSTANCE(CallRecord &call, Client instance); // on the instance's book
bool CDBDESTROYTHREAD(CallRecord &call, Client thread);

// Bits 0-3: what is shown (Thread::Shows), 4-7: 1 while editing, 8-11: 1 without a book, 2 with one.
uint16_t CDBCLIENTSTATUS(CallRecord &call, Client client);
// Until it is given back, the calls of every other client fail with status 255.
bool CDBEXCLUSIVELOCK(CallRecord &call, Client client, bool on);
bool CDBREGISTERINSTWINDOW(CallRecord &call, Client client, platform::Window window, int64_t registration);
bool CDBSETSENDVISIBILITYMSGS(Client instance, bool on);
struct FileStatus {
    bool changed = false, readOnly = false, unnamed = false;
    bool shared = false; // more than one thread works in it
};
FileStatus CDBFILESTATUS(CallRecord &call, Client client);
// One client may edit a book at a time.
void CDBEDITBOOK(CallRecord &call, Client client);
void CDBVIEWBOOK(CallRecord &call, Client client);
// Asks the clients to leave the text that they edit. 2: one refused, and the rest have not been asked.
int64_t CDBSENDEDITLEAVETOALLFILEVIEWERS(CallRecord &call, Client client);
int64_t CDBSENDEDITLEAVETOALLVIEWERS(CallRecord &call);

} // namespace engine
