/*
 * Keeps the opened books of the `sysbooks` list and tells them when they join or leave it. A new
 * list is opened completely before it replaces the old one, and only then do the books hear of it.
 * Their handlers can change the list again, so messages go out over copies, and a counter lets an
 * overtaken change give up.
 */
#include "app/runtime/messages/system_books.h"

#include "app/runtime/messages/messages.h"
#include "app/runtime/runtime.h"
#include "data/default-handlers.h"
#include "engine/books/books.h"
#include "engine/scripts/handler_cache.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "engine/values/strings.h"
#include "utilities/files.h"

#include <algorithm>
#include <utility>

namespace app {

using engine::Reference;
using engine::Value;

namespace {

// Answers an empty reference, with the error recorded under the name as given, when no path is
// found or the book can't be opened.
Reference open(Runtime &runtime, std::string_view name, bool atStart) {
    engine::CallRecord &call = runtime.call;
    const std::string path = utilities::FILEINWINPATH(name, CDBFILEPATH(call, engine::Client(call.client)));
    Reference book;
    if (!path.empty()) book = Reference(CDBCREATEBOOKREF(call, path, engine::Client(call.client)));
    if (!book) engine::CDBSETPLERR(call, atStart ? 8156 : 8155, name);
    return book;
}

} // namespace

bool SystemBooks::set(Runtime &runtime, Value given, bool atStart) {
    engine::CallRecord &call = runtime.call;
    Value list = given.isNull() ? given : VALUEAS(call, engine::valueType::stack, given);
    if (list) list = CDBADDBOUNDSYSBOOKS(call, list);
    if (!list) return false;
    engine::HCACHEPURGE();

    const uint32_t change = ++changes_;
    const uint32_t count = STACKGETSIZE(call, list);
    Books opened(count);
    for (uint32_t i = count; i-- > 0;) {
        const Value name = VALUEAS(call, engine::valueType::string, STACKELEMENT(call, list, i));
        if (name) opened[i] = open(runtime, engine::VALUECLEANSTRING(textOf(call, name)), atStart);
        // Opening a book may run `set` or `leave`, which raise the counter: if this call has
        // number 6 and finds 7, a later change counts and this one stops before touching the list.
        if (!opened[i] || change != changes_) return false;
    }
    if (!runtime.keepGlobal(names, list)) return false;
    const Books left = std::exchange(books_, std::move(opened));
    engine::HCACHEPURGE();
    // While suspended, the list changes silently; `resume` later sends LinkSysBook to the books it
    // then holds.
    if (suspended_) return true;
    const Books entered = books_;
    tell(runtime, message::LinkSysBook, entered, left);
    tell(runtime, message::UnlinkSysBook, left, entered);
    return true;
}

bool SystemBooks::takeBound(Runtime &runtime) {
    // If the bound books add nothing to the list there is nothing to open; otherwise the whole
    // list is set anew.
    return CDBADDBOUNDSYSBOOKS(runtime.call, names) == names || set(runtime, names);
}

void SystemBooks::leave(Runtime &runtime) {
    // Makes a `set` that is still opening books give up instead of filling the list again.
    ++changes_;
    runtime.keepGlobal(names, engine::nullValue);
    const Books left = std::exchange(books_, {});
    engine::HCACHEPURGE();
    if (!suspended_) tell(runtime, message::UnlinkSysBook, left, {});
}

void SystemBooks::suspend(Runtime &runtime) {
    // The exchange lets a second call pass without telling the books twice.
    if (!std::exchange(suspended_, true)) tell(runtime, message::UnlinkSysBook, Books(books_), {});
}
void SystemBooks::resume(Runtime &runtime) {
    if (std::exchange(suspended_, false)) tell(runtime, message::LinkSysBook, Books(books_), {});
}

void SystemBooks::tell(Runtime &runtime, uint16_t message, const Books &books, const Books &except) const {
    const auto has = [](auto first, auto last, Value book) {
        return std::any_of(first, last,
                           [&](Value other) { return CDBSAMEVALUEP(book, other, engine::Sameness::book); });
    };
    // A book named twice hears the message once, at its first place. For LinkSysBook the present
    // list is asked before each send, as an earlier handler may have removed the book.
    for (auto book = books.begin(); book != books.end(); ++book)
        if (!has(except.begin(), except.end(), *book) && !has(books.begin(), book, *book) &&
            (message != message::LinkSysBook || has(books_.begin(), books_.end(), *book)))
            SendMessageProtected(runtime, message, MessageKind::send, {}, *book);
}

} // namespace app
