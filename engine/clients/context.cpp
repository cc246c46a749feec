// The context of the running call: for whom the engine works, and in which book.
#include "engine/books/book_file.h"
#include "engine/clients/client_data.h"
#include "engine/display/view.h"
#include "engine/engine_start.h"
#include "engine/status.h"

#include <algorithm>

namespace engine {

Context &context() {
    return clientData().context;
}

bool CdbEnterClient(CallRecord &call, Client client, ClientKind kind) {
    // A refusal up to the check of the kind leaves the previous context standing. After that it
    // has been replaced, and a failure leaves it filled only as far as the call got.
    call.status = 0;
    if (!engineStarted()) return fail(call, status::notInitialised);
    if (!client) return fail(call, status::noClient);
    const Client exclusive = clientData().exclusive;
    if (exclusive && exclusive != client) return fail(call, status::generalFailure);

    Thread *const thread = threadOf(client);
    // With `any` both kinds pass. Otherwise the two comparisons must agree: an instance's number
    // where a thread is wanted gives true against false, and is refused.
    if (!thread || (kind != ClientKind::any && (kind == ClientKind::thread) != isThread(client)))
        return fail(call, status::wrongClientHandle);

    Context &now = context();
    now = {.instance = isThread(client) ? nullptr : instanceOf(client), .thread = thread};
    if (!thread->book) return true;
    if (!openAgain(call, *thread->book)) return false;
    now.book = thread->book;
    if (thread->page && !thread->page->exists()) { // another client has deleted it
        thread->shows = Thread::Shows::nothing;
        thread->page = {};
        if (now.instance) ClearView(*now.instance);
    }
    if (thread->shows == Thread::Shows::nothing) return true;
    if (!LayerLoad(call, *thread->page)) return false;
    // The page is set even when its background alone is shown; onBackground tells which is meant.
    now.page = thread->page.get();
    now.background = now.page->background;
    now.onBackground = thread->shows == Thread::Shows::background;
    return true;
}

// saved_ must stay declared before the layer pointers, which are initialised from it. Its address
// goes into the list so that forget can reach it.
SavedContext::SavedContext() : saved_(context()), page_(saved_.page), background_(saved_.background) {
    clientData().saved.push_back(&saved_);
}

SavedContext::~SavedContext() {
    std::vector<Context *> &all = clientData().saved;
    all.erase(std::find(all.begin(), all.end(), &saved_));
    context() = saved_;
    // The client may have used up the memory in which they were, or removed the page.
    CallRecord own;
    // exists() is asked first, so that a removed page is not loaded again. The separate record
    // keeps the status of the running call as it was.
    if (page_ && !(page_->exists() && LayerLoad(own, *page_))) context().page = nullptr;
    if (background_ && !(background_->exists() && LayerLoad(own, *background_)))
        context().background = nullptr;
}

void SavedContext::forget(const void *gone) {
    const auto forgetIn = [gone](Context &one) {
        // Without its instance, thread or book a context means nothing and is emptied whole; a
        // lost layer clears just its own field.
        if (one.instance == gone || one.thread == gone || one.book == gone) one = {};
        if (one.page == gone) one.page = nullptr;
        if (one.background == gone) one.background = nullptr;
    };
    forgetIn(context());
    // Otherwise a destructor would later bring back a pointer to what has gone.
    for (Context *saved : clientData().saved) forgetIn(*saved);
}

} // namespace engine
