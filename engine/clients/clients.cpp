/*
 * Creates, finds and ends the clients of the engine: instances, which have a window and a view,
 * and threads, which have a book. An instance owns one thread from the start and may have others
 * bound to it, which are counted apart. Most calls first pass CdbEnterClient and then work on the
 * instance, thread and book it has put in the context. The tables and counts are shared by all
 * tasks, so a hook at the end of each task that made instances clears away what it left.
 */
#include "engine/clients/clients.h"

#include "engine/books/book_file.h"
#include "engine/clients/client_data.h"
#include "engine/clients/references.h"
#include "engine/display/view.h"
#include "engine/engine_start.h"
#include "engine/status.h"
#include "platform/machine.h"
#include "platform/tasks.h"
#include "platform/windows.h"

namespace engine {
namespace {

// The lowest bit tells the two kinds apart and half the number is the index in the table: index 3
// is 6 as an instance and 7 as a thread. The highest index, 32767, gives 65535 for a thread, which
// still fits.
constexpr uint16_t numberOfInstance(uint16_t index) {
    return static_cast<uint16_t>(2 * index);
}
constexpr uint16_t numberOfThread(uint16_t index) {
    return static_cast<uint16_t>(2 * index + 1);
}

// A thread with a book counts as one more user of it, which has to be taken back with releaseUser
// before the thread goes.
Thread *newThread(CallRecord &call, Client instance, BookFile *book) {
    ClientData &data = clientData();
    if (data.threadCount == mostThreads) return fail(call, status::tooManyThreads), nullptr;
    const uint16_t index = data.threads.add(std::make_unique<Thread>());
    // The table owns the thread now, so its address is asked for again.
    Thread *const thread = data.threads.find(index);
    ++data.threadCount;
    thread->number = Client(numberOfThread(index));
    thread->instance = instance;
    thread->book = book;
    if (book) addUser(*book);
    return thread;
}

// What every client leaves behind.
void forgetClient(const void *client, Client number) {
    // Needs the address of the client, so this comes before it is removed from its table.
    SavedContext::forget(client);
    // A lock held by a client that is gone could otherwise never be given back by it.
    if (clientData().exclusive == number) clientData().exclusive = {};
}

void removeThread(Thread &thread) {
    forgetClient(&thread, thread.number);
    --clientData().threadCount;
    // The thread is destroyed here, so the reference must not be used afterwards.
    clientData().threads.remove(thread.number.number() / 2);
}

void removeInstance(Instance &instance) {
    forgetClient(&instance, instance.number);
    --clientData().instanceCount;
    clientData().instances.remove(instance.number.number() / 2);
}

struct TaskClients {
    bool known = false; // the engine hears when the task ends
};

// A program has ended without giving back its instances: its unsaved changes are lost, and nothing else.
void dropClients(platform::Task task) {
    ClientData &data = clientData();
    // Threads before instances: the task of a thread is known only through its instance.
    data.threads.forEach([&](uint16_t, Thread &thread) {
        const Instance *const instance = instanceOf(thread.instance);
        if (!instance || instance->task != task) return;
        CallRecord own;
        // Undo and page are let go while the thread still has its book.
        thread.undo = {};
        thread.page = {};
        if (thread.book && thread.book->editor == thread.number) thread.book->editor = {};
        // The thread loses its book before the release runs, so nothing that looks at it meanwhile
        // finds the book there.
        if (thread.book) releaseUser(own, *std::exchange(thread.book, nullptr), true);
        removeThread(thread);
    });
    data.instances.forEach([&](uint16_t, Instance &instance) {
        if (instance.task == task) removeInstance(instance);
    });
}

Instance *newInstance(CallRecord &call, NotificationProcedure notify, BookFile *book) {
    ClientData &data = clientData();
    if (data.instanceCount == mostInstances) return fail(call, status::tooManyInstances), nullptr;
    const uint16_t index = data.instances.add(std::make_unique<Instance>());
    Instance *const instance = data.instances.find(index);
    instance->number = Client(numberOfInstance(index));
    instance->notify = std::move(notify);
    instance->thread = newThread(call, instance->number, book);
    // The instance isn't counted yet, so taking it out of the table is all there is to undo.
    if (!instance->thread) return data.instances.remove(index), nullptr;
    ++data.instanceCount;
    instance->task = platform::GetCurrentTask();
    // Once for each task, however many instances it makes, since dropClients deals with all of
    // them together.
    if (!std::exchange(platform::own<TaskClients>().known, true))
        platform::atTaskEnd([task = instance->task] { dropClients(task); });
    return instance;
}

template<class Passes>
std::vector<Client> instancesThat(Passes passes) {
    // Numbers, not pointers: callers send messages to these clients, and one that is destroyed
    // meanwhile is then simply not found.
    std::vector<Client> found;
    clientData().instances.forEach([&](uint16_t, const Instance &instance) {
        if (passes(instance)) found.push_back(instance.number);
    });
    return found;
}

// A layer counts as shown when it is the page itself or the background behind it.
bool shows(const Thread &thread, const Layer &layer) {
    return thread.page && (thread.page.get() == &layer || thread.page->background == &layer);
}

// The current thread, which must have a book.
Thread *threadWithBook(CallRecord &call, Client client) {
    // Entering the client also sets the context, so after a success callers can use context().book
    // without a test.
    if (!CdbEnterClient(call, client, ClientKind::any)) return nullptr;
    if (!context().book) return fail(call, status::notAllowedNow), nullptr;
    return context().thread;
}

int64_t askToLeaveEditing(const std::vector<Client> &instances) {
    constexpr uint16_t refused = 2;
    for (const Client instance : instances) {
        // The first refusal ends the round: its whole answer goes back and the remaining instances
        // aren't asked. 0 means that none refused.
        const MessageValue answer = CdbNotifyInstance(instance, event::leaveEditing);
        if (answer.lo() == refused) return answer;
    }
    return 0;
}

} // namespace

Instance *instanceOf(Client client) {
    return isThread(client) ? nullptr : clientData().instances.find(client.number() / 2);
}

Thread *threadOf(Client client) {
    if (isThread(client)) return clientData().threads.find(client.number() / 2);
    // The number of an instance stands for its own thread, so calls for either kind of client can
    // work on a thread.
    const Instance *const instance = instanceOf(client);
    return instance ? instance->thread : nullptr;
}

std::vector<Client> allInstances() {
    return instancesThat([](const Instance &) { return true; });
}
std::vector<Client> instancesOfBook(const BookFile &book) {
    // Goes by the instance's own thread. A bound thread with this book doesn't bring its instance
    // in.
    return instancesThat([&](const Instance &instance) { return instance.thread->book == &book; });
}
std::vector<Client> instancesShowing(const Layer &layer) {
    return instancesThat([&](const Instance &instance) { return shows(*instance.thread, layer); });
}

Client instanceWithFocus() {
    const platform::Window window = platform::GetFocus();
    const std::vector<Client> found =
        instancesThat([&](const Instance &instance) { return window && instance.window == window; });
    return found.empty() ? Client() : found.front();
}

// ---- Instances ----

Client CDBCREATEINSTANCE(CallRecord &call, NotificationProcedure notify, bool ownView, uint8_t cacheModel) {
    call.status = 0;
    if (!engineStarted()) return fail(call, status::notInitialised), Client();
    // Asked before the new instance exists, or it would find itself and look for a view that it
    // doesn't have yet.
    const std::vector<Client> others = allInstances();
    Instance *const instance = newInstance(call, std::move(notify), nullptr);
    if (!instance) return {};
    // The first instance of all gets a view of its own even when it didn't ask, as there is none
    // to stand beside. In the shared case cacheModel isn't used.
    if (ownView || others.empty())
        instance->view = newView(cacheModel);
    else
        instance->view = newViewBeside(*instanceOf(others.front())->view);
    return instance->number;
}

Client CDBCLONEINSTANCE(CallRecord &call, Client source, NotificationProcedure notify) {
    if (!CdbEnterClient(call, source, ClientKind::instance)) return {};
    if (!context().book) return fail(call, status::notAllowedNow), Client();
    // The clone's thread joins the book as a further user. The view is new, with only the memory
    // model taken over.
    Instance *const clone = newInstance(call, std::move(notify), context().book);
    if (!clone) return {};
    const Instance &original = *context().instance;
    clone->window = original.window;
    clone->registration = original.registration;
    clone->wantsObjectStates = original.wantsObjectStates;
    clone->view = newView(original.view->memoryModel());
    return clone->number;
}

bool CDBDESTROYINSTANCE(CallRecord &call, Client client) {
    if (!CdbEnterClient(call, client, ClientKind::instance)) return false;
    Instance &instance = *context().instance;
    // The client has to leave its book and destroy its bound threads first. Its own thread isn't
    // in that count and goes with it here.
    if (instance.thread->book) return fail(call, status::notAllowedNow);
    if (instance.boundThreads != 0) return fail(call, status::instanceHasThreads);
    // The thread goes first because it is reached through the instance.
    removeThread(*instance.thread);
    removeInstance(instance);
    return true;
}

// ---- Threads ----

Client CDBCREATETHREAD(CallRecord &call, Client client) {
    if (!CdbEnterClient(call, client, ClientKind::instance)) return {};
    const Thread *const thread = newThread(call, client, nullptr);
    if (!thread) return {};
    // Keeps the instance from being destroyed before this thread; CDBDESTROYTHREAD takes it back.
    ++context().instance->boundThreads;
    return thread->number;
}

Client CDBTHREADFROMINSTANCE(CallRecord &call, Client client) {
    if (!CdbEnterClient(call, client, ClientKind::instance)) return {};
    if (!context().book) return fail(call, status::notAllowedNow), Client();
    // Unlike CDBCREATETHREAD, starts in the book of the instance and so adds a user to it.
    const Thread *const thread = newThread(call, client, context().book);
    if (!thread) return {};
    ++context().instance->boundThreads;
    return thread->number;
}

bool CDBDESTROYTHREAD(CallRecord &call, Client client) {
    if (!CdbEnterClient(call, client, ClientKind::thread)) return false;
    Thread &thread = *context().thread;
    if (thread.book) return fail(call, status::notAllowedNow);
    // Before the removal, as the number of the instance is read from the thread.
    --instanceOf(thread.instance)->boundThreads;
    removeThread(thread);
    return true;
}

// ---- What clients ask for and set ----

uint16_t CDBCLIENTSTATUS(CallRecord &call, Client client) {
    if (!CdbEnterClient(call, client, ClientKind::any)) return 0;
    const Thread &thread = *context().thread;
    // What the thread shows is in the low bits, editing in bit 4, and the high byte is 2 with a
    // book and 1 without. Editing a book with shows at 0 gives 512 + 16 = 528.
    return static_cast<uint16_t>(static_cast<int>(thread.shows) | thread.edits << 4 |
                                 (thread.book ? 2 : 1) << 8);
}

bool CDBEXCLUSIVELOCK(CallRecord &call, Client client, bool on) {
    if (!CdbEnterClient(call, client, ClientKind::any)) return false;
    clientData().exclusive = on ? client : Client();
    return true;
}

bool CDBREGISTERINSTWINDOW(CallRecord &call, Client client, platform::Window window, int64_t registration) {
    if (!CdbEnterClient(call, client, ClientKind::any)) return false;
    // Found through the thread, so a call with the number of a bound thread registers the window
    // for its instance.
    Instance *const instance = instanceOf(context().thread->instance);
    instance->window = window;
    instance->registration = registration;
    return true;
}

bool CDBSETSENDVISIBILITYMSGS(Client client, bool on) {
    // Takes instances only: the number of a thread finds nothing and answers false.
    Instance *const instance = instanceOf(client);
    if (instance) instance->wantsObjectStates = on;
    return instance != nullptr;
}

FileStatus CDBFILESTATUS(CallRecord &call, Client client) {
    if (!threadWithBook(call, client)) return {};
    const BookFile &book = *context().book;
    const StoreFileInfo info = ObjFileInfo(call, book.file);
    return {.changed = info.changed,
            .readOnly = info.readOnly,
            .unnamed = info.unnamed,
            .shared = book.users > 1};
}

void CDBEDITBOOK(CallRecord &call, Client client) {
    Thread *const thread = threadWithBook(call, client);
    if (!thread) return;
    // One editor for each book: notAllowedNow means that this thread edits already, inUse that
    // another client does.
    if (thread->edits)
        call.status = status::notAllowedNow;
    else if (thread->book->editor)
        call.status = status::inUse;
    else {
        thread->book->editor = client;
        thread->edits = true;
    }
}

void CDBVIEWBOOK(CallRecord &call, Client client) {
    Thread *const thread = threadWithBook(call, client);
    if (!thread) return;
    if (!thread->edits)
        call.status = status::notAllowedNow;
    else if (thread->book->editor != client)
        call.status = status::inUse;
    else {
        thread->book->editor = {};
        thread->edits = false;
    }
}

int64_t CDBSENDEDITLEAVETOALLFILEVIEWERS(CallRecord &call, Client client) {
    // The instance that asks is among those asked when its own thread has the book.
    return threadWithBook(call, client) ? askToLeaveEditing(instancesOfBook(*context().book)) : 0;
}
int64_t CDBSENDEDITLEAVETOALLVIEWERS(CallRecord &call) {
    call.status = 0;
    return askToLeaveEditing(allInstances());
}

} // namespace engine
