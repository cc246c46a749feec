/*
 * Finds pages of a book and switches what a client shows: a page, a background alone, or nothing.
 * Lookups that depend on the page order are answered from PageOrder, the others by a message to
 * the book object. A switch to a page first tells the old layers that they are left, then changes
 * the view, then the thread, and at last tells the new page and the client. Messages on the way
 * can change the client's state, so the context is entered again after them and instance and
 * thread are fetched anew.
 */
#include "engine/books/navigation.h"

#include "engine/books/book_file.h"
#include "engine/books/page_order.h"
#include "engine/classes/class_table.h"
#include "engine/clients/after_call.h"
#include "engine/clients/clients.h"
#include "engine/clients/reference_table.h"
#include "engine/clients/references.h"
#include "engine/display/paint_pass.h"
#include "engine/display/view.h"
#include "engine/editing/focus.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/status.h"

namespace engine {
namespace {

bool isOneOf(uint16_t kind, std::initializer_list<uint16_t> kinds) {
    return std::find(kinds.begin(), kinds.end(), kind) != kinds.end();
}

// The kinds that go by positions, from the first or last page or from the key page.
OrderedLayer findByPosition(CallRecord &call, PageOrder &pages, uint16_t kind, MessageValue key) {
    using namespace pageKind;
    const size_t count = pages.size();
    // Wraps to a huge number when there are no pages, but is not used before the check of count
    // has returned.
    const size_t end = count - 1;
    const bool forward = isOneOf(kind, {first, next, firstUnskipped, nextUnskipped});
    if (count == 0) return fail(call, status::objectNotFound), OrderedLayer();

    size_t start = forward ? 0 : end;
    size_t from = start; // the page at which a walk in vain ends
    if (isOneOf(kind, {next, previous, nextUnskipped, previousUnskipped})) {
        // The key holds a reference to a page. One that leads to no layer, or to a layer without a
        // position in the order, ends as "not found".
        Layer *const keyPage = layerBehind(Value(static_cast<uint32_t>(key)));
        const int at = keyPage ? positionOf(call, *keyPage) : -1;
        if (at < 0) return fail(call, status::objectNotFound), OrderedLayer();
        from = static_cast<size_t>(at);
        // Wraps at both ends: of four pages, the one after position 3 is 0 and the one before
        // position 0 is 3.
        start = forward ? (from == end ? 0 : from + 1) : (from == 0 ? end : from - 1);
    }
    if (isOneOf(kind, {first, last, next, previous})) return pages.at(start);
    const OrderedLayer found = pages.unskipped(start, forward);
    // If what unskipped() finds is itself marked as skipped, there was no better page. Then the
    // answer is the page at from: the key page for next and previous, so that the reader stays
    // where he is, or the first or last page for the other two kinds.
    return found && found.isSkipped ? pages.at(from) : found;
}

} // namespace

LayerPointer FindPageLayer(CallRecord &call, BookFile &book, uint16_t kind, MessageValue key) {
    using namespace pageKind;
    if (!openAgain(call, book)) return {};
    PageOrder pages(call, *book.record, LayerKind::page);
    OrderedLayer found;
    // The ranges rest on the numbers in pageKind: 3 to 6 and 15 to 18 go by order. Kind 7, for
    // example, falls through to the find message. A new kind must not land inside these ranges
    // unless findByPosition knows it.
    if (kind == position)
        found = pages.at(key.lo());
    else if ((kind >= first && kind <= last) || (kind >= firstUnskipped && kind <= previousUnskipped))
        found = findByPosition(call, pages, kind, key);
    else
        found.layer = ObjRef(
            static_cast<uint32_t>(DispatchSend(call, book.record.get(), objectMessage::find, kind, key)));
    if (!found.layer) {
        // A status that is already set tells more than "not found" and is kept. Callers therefore
        // clear the status before they search.
        if (!call.status) call.status = status::objectNotFound;
        return {};
    }
    LayerPointer page = layerOf(call, book, found.layer);
    // An answer to the find message fills in the layer alone, without id and position, so a
    // position is kept just for pages that came from the order.
    if (page && found.id) keepPosition(*page, found.position);
    return page;
}

Value CDBCREATEPAGEREF(CallRecord &call, Value book, uint16_t kind, MessageValue key) {
    call.status = 0;
    BookFile *const open = bookBehind(book);
    if (!open) return fail(call, status::wrongType), noValue;
    const LayerPointer page = FindPageLayer(call, *open, kind, key);
    if (!page && kind == pageKind::first) tellCutOff(call, *open); // with that one a book is opened
    return page ? referenceTo(*page) : noValue;
}

Value CDBCREATEBKGNDREF(CallRecord &call, Value page) {
    call.status = 0;
    const Layer *const layer = layerBehind(page);
    if (!layer) return fail(call, status::wrongType), noValue;
    if (!layer->exists()) return fail(call, status::objectNotFound), noValue;
    // A background that is passed instead of a page answers with its own reference.
    return layer->isPage() ? referenceTo(*layer->background) : CDBREFVALUE(page);
}

// ---- Showing ----

namespace {

// Tells the page that is shown, and when that changes too its background, that they are left.
void leaveLayers(Client client, bool leavesBackground) {
    dropFocus(client);
    const SavedContext saved;
    const Instance &instance = *instanceOf(client);
    // These are counted copies, so both layers outlast the messages even if a handler makes the
    // view show something else.
    const LayerPointer page = instance.view->page, background = instance.view->background;
    // Failures end up in a record of their own: a page that can't be loaded or told doesn't keep
    // the client from leaving it.
    CallRecord own;
    // While a background is shown alone it stands in the view as the page too. Without this
    // comparison it would be told here as if it were a page.
    if (page && page.get() != background.get() && LayerLoad(own, *page))
        DispatchSend(own, page->record, objectMessage::leave, 0, client.number());
    if (leavesBackground && background && LayerLoad(own, *background))
        DispatchSend(own, background->record, objectMessage::leave, 0, client.number());
}

void enterPage(Client client, bool entersBackground) {
    const SavedContext saved;
    // Taken from the view, so the new layers must have been put there before.
    const LayerPointer page = instanceOf(client)->view->page;
    // Passed by address; it tells the page whether its background is new in the view as well.
    uint16_t flag = entersBackground;
    CallRecord own;
    DispatchSend(own, page->record, objectMessage::enter, &flag, client.number());
}

void bringViewUpToDate(CallRecord &call, Client client, bool sizeChanged) {
    Instance *instance = instanceOf(client);
    if (!instance) return;
    if (sizeChanged) {
        const platform::Size size = instance->view->pageSize;
        CdbNotifyInstance(client, event::pageSize, size.width, size.height);
        // The handler of the size event may have ended the client, so the instance from before
        // can't be used any more.
        instance = instanceOf(client);
        if (!instance) return;
    }
    CDBSYNCSCREENS(call, client);
    CdbNotifyInstance(client, event::contentsChanged);
}

// The client after it has been told something: it may have gone, or closed its book.
bool enterAgain(CallRecord &call, Client client, const BookFile &book) {
    if (!CdbEnterClient(call, client, ClientKind::any)) return false;
    // Compares the address, so a client that has opened another book meanwhile is refused too.
    return context().book == &book || fail(call, status::notAllowedNow);
}

// True: the client has to be told, once it shows something else.
bool dropSelection(Thread &thread) {
    thread.openGroup.reset();
    return std::exchange(thread.selected, nullptr) != nullptr;
}

bool showPage(CallRecord &call, Client client, const LayerPointer &page, ViewPageMode mode) {
    BookFile &book = *page->book;
    // Lasts until the call ends, past the messages below, after which enterAgain still needs the
    // book to compare with.
    const BookUse use(book);
    // A client without an instance has no view: for it just the thread's state changes, and
    // nothing is drawn or reported.
    const Client viewer = context().instance ? client : Client();
    bool sizeChanged = false, backgroundChanges = true;
    if (viewer) {
        // Between two pages on one background, that background is neither told that it is left nor
        // announced as new to the page that is entered.
        backgroundChanges = context().instance->view->background.get() != page->background;
        // Judged by the thread's page and not by the view's: coming back from the background alone
        // to the same page is no turn, so the waiting undo stays.
        const bool turns = context().thread->page.get() != page.get();
        leaveLayers(viewer, backgroundChanges);
        if (turns) closeUndoRecord(viewer), forgetWaitingUndo(viewer);
        // Up to here view and thread still hold the old page, so a client that is refused now
        // keeps its record of it.
        if (!enterAgain(call, client, book)) return false;
        if (!ShowLayersInView(call, *context().instance, *page, *page->background, sizeChanged)) return false;
    }
    Thread &thread = *context().thread;
    const bool hadSelection = dropSelection(thread);
    thread.page = page;
    thread.shows = Thread::Shows::page;
    if (!CdbEnterClient(call, client, ClientKind::any)) return false;

    // Sent when the view already holds the background but before the page is entered. Clients
    // without a view come through here too, as the return for them follows.
    if (mode == ViewPageMode::newColors)
        DispatchSend(call, page->background->record, objectMessage::windowsColors, 0, client.number());
    if (!viewer) return true;
    enterPage(viewer, backgroundChanges);
    if (hadSelection) reportSelection(viewer);
    // changeOnly leaves out the events for size and contents along with the drawing.
    if (mode != ViewPageMode::changeOnly) bringViewUpToDate(call, viewer, sizeChanged);
    // The page is shown by now; what a handler or the drawing left in the status must not make
    // this look like a failure.
    call.status = 0;
    return true;
}

// That of the page that is shown, alone.
bool showBackground(CallRecord &call, Client client) {
    const LayerPointer page = context().thread->page;
    const BookUse use(*page->book);
    const Client viewer = context().instance ? client : Client();
    bool sizeChanged = false;
    if (viewer) {
        // The background stays in sight, so the page alone is told that it is left.
        leaveLayers(viewer, false);
        closeUndoRecord(viewer);
        if (!enterAgain(call, client, *page->book)) return false;
        // The background takes both places in the view, which is how leaveLayers later recognizes
        // this state.
        if (!ShowLayersInView(call, *context().instance, *page->background, *page->background, sizeChanged))
            return false;
    }
    Thread &thread = *context().thread;
    const bool hadSelection = dropSelection(thread);
    // The thread keeps the page although it isn't drawn, so that one can return to it and tell
    // which page the background belongs to.
    thread.page = page;
    thread.shows = Thread::Shows::background;
    if (viewer && hadSelection) reportSelection(viewer);
    if (viewer) bringViewUpToDate(call, viewer, sizeChanged);
    call.status = 0;
    return true;
}

// Enters a client that works in a book.
bool enterInBook(CallRecord &call, Client client) {
    if (!CdbEnterClient(call, client, ClientKind::any)) return false;
    return context().book || fail(call, status::notAllowedNow);
}

} // namespace

bool CDBVIEWPAGE(CallRecord &call, Client client, uint16_t kind, MessageValue key) {
    if (!enterInBook(call, client)) return false;
    // Searched before anything is left: when there is no such page, the client goes on showing the
    // old one.
    const LayerPointer page = FindPageLayer(call, *context().book, kind, key);
    return page && runCall(call, [&] { return showPage(call, client, page, ViewPageMode::repaint); });
}

bool CDBVIEWPAGEVALUE(CallRecord &call, Client client, Value page, ViewPageMode mode) {
    if (!enterInBook(call, client)) return false;
    const LayerPointer layer(layerBehind(page));
    // Refuses what is no layer, a background, and a page of a book other than the one the client
    // works in.
    if (!layer || !layer->isPage() || layer->book != context().book) return fail(call, status::notFound);
    // Loaded before the old page is told anything, so a page that can't be read leaves the view as
    // it is.
    return LayerLoad(call, *layer) && runCall(call, [&] { return showPage(call, client, layer, mode); });
}

bool CDBVIEWBKGND(CallRecord &call, Client client) {
    if (!enterInBook(call, client)) return false;
    if (context().thread->shows != Thread::Shows::page) return fail(call, status::notAllowedNow);
    return runCall(call, [&] { return showBackground(call, client); });
}

bool CDBVIEWNONE(CallRecord &call, Client client) {
    if (!enterInBook(call, client)) return false;
    const Thread &shown = *context().thread;
    // Refused while the thread edits, and when nothing is shown already, so a second call in a row
    // fails.
    if (shown.edits || shown.shows == Thread::Shows::nothing) return fail(call, status::notAllowedNow);
    forgetUndo(client); // it may hold objects of the book
    if (context().instance) {
        leaveLayers(client, true);
        if (!CdbEnterClient(call, client, ClientKind::any)) return false;
        ClearView(*context().instance);
    }
    // Fetched again, because the leave messages ran after shown was taken.
    Thread &thread = *context().thread;
    const bool hadSelection = dropSelection(thread);
    thread.shows = Thread::Shows::nothing;
    thread.page = {};
    if (hadSelection) reportSelection(client);
    return true;
}

} // namespace engine
