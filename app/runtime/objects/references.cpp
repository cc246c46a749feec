// References that scripts write: pages and backgrounds of a book, objects of a page; going from page to page.
#include "app/runtime/builtin.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/objects/object_calls.h"
#include "data/classes.h"
#include "engine/books/navigation.h"
#include "engine/clients/object_texts.h"
#include "engine/engine_start.h"
#include "engine/values/conversion.h"
#include "engine/values/objects.h"
#include "engine/values/strings.h"

namespace app {
namespace {

using engine::CallRecord;
using engine::Value;
using std::string_view;
namespace objectClass = data::objectClass;
namespace pageKind = engine::pageKind;

// Builds references to books, backgrounds, pages and graphics from an id, a name or a place, and
// binds the builders to names in one table. Simple cases hand a kind and a key straight to the
// engine. Page lookups first ask whether the owner is a background: if so, its layer id goes into
// a BackgroundPage key and its book is searched instead. Names that read as numbers and places
// both end in pageAt, which counts from 0. The call record carries the error state, the shown book
// and the shown page through these steps.
constexpr uint16_t notABook = 8134;

// Gives noValue when the engine finds no book behind the reference, so the result can be tested
// like a bool.
Value bookOf(Runtime &runtime, Value reference) {
    const engine::Reference book(CDBBOOKOFVALUE(runtime.call, objectBehind(runtime, reference)));
    return book ? VALUEFROMCDBVALUE(runtime.call, book) : engine::noValue;
}

// An object is swapped for its reference first, since the class is read from a reference. Whatever
// is not an engine reference answers false, and callers then treat the owner as a book.
bool isBackground(Runtime &runtime, Value value) {
    if (value.isObject()) value = referenceOf(runtime.call, value);
    return value.isEngineReference() && value.referenceClass() == objectClass::Background;
}

// ---- Books, backgrounds, objects ----

Value bookByName(CallRecord &call, string_view path) {
    return VALUENEWBOOK(call, path);
}
Value backgroundById(CallRecord &call, Value book, uint32_t id) {
    return VALUENEWLAYER(call, book, objectClass::Background, pageKind::ofBackground, id);
}
Value backgroundByName(CallRecord &call, Value book, string_view name) {
    // The key is the address of the string_view here, where backgroundById passes the number
    // itself; the kind has to match the form of the key.
    return VALUENEWLAYER(call, book, objectClass::Background, pageKind::ofNamedBackground, &name);
}
Value graphicById(CallRecord &call, Value parent, uint32_t id, uint16_t classId) {
    return VALUENEWGRAPHIC(call, parent, classId, id);
}
Value graphicByName(CallRecord &call, Value parent, string_view name, uint16_t classId) {
    return VALUENEWGRAPHIC(call, parent, classId, name);
}

// The class of an extension's controls; each book gives it a number of its own.
uint16_t classOfControl(Runtime &runtime, Value object, string_view name) {
    const Value reference = objectBehind(runtime, object);
    // Without a reference the engine isn't asked and the result is 0. A failed lookup is reported
    // as a missing object under the control's name.
    const uint16_t number = reference ? CDBGETCLASSIDVALUE(runtime.call, reference, name) : 0;
    if (reference && runtime.call.status) CDBSETPLERR(runtime.call, engine::errorNumber::noSuchObject, name);
    return number;
}

// ---- Pages ----

Value pageById(CallRecord &call, Value book, uint32_t id) {
    return VALUENEWLAYER(call, book, objectClass::Page, pageKind::id, id);
}

// Of a book, or of a background: the n-th of its pages.
Value pageAt(Runtime &runtime, Value owner, int position) {
    // The position counts from 0, so callers that hold a reader's page number take 1 off first.
    // For a background the count goes into a key with the layer id, and the search runs in the
    // background's book.
    CallRecord &call = runtime.call;
    if (!isBackground(runtime, owner))
        return VALUENEWLAYER(call, owner, objectClass::Page, pageKind::position, position);
    const uint32_t background = CDBQUERYVALUE(call, objectBehind(runtime, owner)).layerId;
    const engine::BackgroundPage key{.background = background, .count = static_cast<uint16_t>(position)};
    return VALUENEWLAYER(call, bookOf(runtime, owner), objectClass::Page, pageKind::nthOfBackground, &key);
}

// A number is one of those that readers see, from 1.
Value pageByName(Runtime &runtime, Value owner, string_view name) {
    CallRecord &call = runtime.call;
    std::optional<int32_t> number;
    {
        // The guard covers just the trial conversion; the errors set further down lie outside its
        // block.
        const engine::TryOnly trying(call);
        number = engine::VALUEASC<int32_t>(call, engine::constraintType::long_, VALUENEWSTRING(call, name));
    }
    // Text that converts to a number wins over a page name: "3" becomes position 2, and "-3" is an
    // error. "0" falls through and is looked up as a name, like text that is no number.
    if (number && *number != 0) {
        if (*number > 0) return pageAt(runtime, owner, *number - 1);
        CDBSETPLERR(call, engine::errorNumber::noSuchPage, *number);
        return engine::noValue;
    }
    if (!isBackground(runtime, owner))
        return VALUENEWLAYER(call, owner, objectClass::Page, pageKind::name, &name);
    const uint32_t background = CDBQUERYVALUE(call, objectBehind(runtime, owner)).layerId;
    const engine::BackgroundPage key{.background = background, .name = name};
    return VALUENEWLAYER(call, bookOf(runtime, owner), objectClass::Page, pageKind::namedOfBackground, &key);
}

// Places that are not numbers, as the compiler writes them.
namespace place {
// These values arrive as unsigned 16-bit codes and are cast back to signed before the comparison,
// so 0xFFFF is last and 0xFFFC is next.
constexpr int16_t last = -1, any = -2, middle = -3, next = -4; // -5: the previous one
}

Value pageByPosition(Runtime &runtime, Value owner, uint16_t code) {
    const auto position = static_cast<int16_t>(code);
    if (position > 0) return pageAt(runtime, owner, position - 1);
    // Stopping at a missing or zero count also protects the arithmetic below: the remainder would
    // divide by zero, and pages - 1 would wrap around.
    const auto count = GetObjectProp(runtime, owner, data::property::pageCount);
    if (!count || *count == 0) {
        CDBSETPLERR(runtime.call, notABook, owner);
        return engine::noValue;
    }
    const auto pages = static_cast<uint32_t>(*count);
    if (position == place::any) {
        // The first draw has a statement of its own because C++ leaves the order of the operands
        // of | open; this way it is always the one shifted up.
        const uint32_t high = runtime.random.next();
        return pageAt(runtime, owner, static_cast<int>((high << 15 | runtime.random.next()) % pages));
    }
    // The middle rounds down: 5 pages give position 2, 4 pages give position 1. A code that is
    // neither any nor middle ends at the last page.
    return pageAt(runtime, owner, static_cast<int>(position == place::middle ? (pages - 1) / 2 : pages - 1));
}

// From the page that is shown: around the ends of the book, but on a background none comes behind the last
// page, and before the first one the last.
Value pageNeighbour(Runtime &runtime, Value owner, uint16_t code) {
    CallRecord &call = runtime.call;
    // Any code other than next means backwards.
    const bool forward = static_cast<int16_t>(code) == place::next;
    const Value reference = objectBehind(runtime, owner);
    // The neighbour is counted from the page being shown, so the owner has to belong to the book
    // of this call.
    if (!reference || !CDBSAMEVALUEP(reference, call.book, engine::Sameness::book)) {
        CDBSETPLERR(call, errorNumber::noLongerValid, owner);
        return engine::noValue;
    }
    if (!isBackground(runtime, owner))
        return VALUENEWLAYER(call, owner, objectClass::Page, forward ? pageKind::next : pageKind::previous,
                             call.page.word);
    {
        // Finding no neighbour on the background is an expected outcome here, so the search is an
        // attempt whose guard ends before the fallback runs. The key is the position of the shown
        // page, not its reference word as for a whole book.
        const engine::TryOnly attempt(call);
        const uint16_t kind = forward ? pageKind::nextOfBackground : pageKind::previousOfBackground;
        const Value page = VALUENEWLAYER(call, bookOf(runtime, owner), objectClass::Page, kind,
                                         CDBQUERYVALUE(call, call.page).position);
        if (page) return page;
    }
    // Backwards from the first page of a background goes to its last one, found by the page count;
    // forwards ends in null.
    return forward ? engine::nullValue : pageByPosition(runtime, owner, static_cast<uint16_t>(place::last));
}

// Any of these in the general form, which other compilers write. What isn't there is null.
Value makeReference(Runtime &runtime, Value owner, uint32_t key, uint16_t classId, uint16_t form) {
    // The order fixes the numbers that form is compared with: position 0, name 1, neighbour 2, id
    // 3. Inserting or moving an entry changes what existing calls mean.
    enum Form : uint16_t { position, name, neighbour, id };
    CallRecord &call = runtime.call;
    const engine::TryOnly attempt(call);
    // The key is either a number or four bytes that locate a text. Reading it as text waits until
    // a branch asks for it, so a numeric key is never loaded as a string.
    const auto text = [&] { return load<string_view>(runtime, reinterpret_cast<const std::byte *>(&key)); };
    const auto make = [&] {
        switch (classId) {
        case 0xFFFF: return engine::nullValue; // a control of another maker
        // For a book the owner and the form play no part; the key is taken as text.
        case objectClass::Book: return bookByName(call, text());
        case objectClass::Background:
            return form == id ? backgroundById(call, owner, key) : backgroundByName(call, owner, text());
        case objectClass::Page:
            if (form == position) return pageByPosition(runtime, owner, static_cast<uint16_t>(key));
            if (form == neighbour) return pageNeighbour(runtime, owner, static_cast<uint16_t>(key));
            return form == id ? pageById(call, owner, key) : pageByName(runtime, owner, text());
        default:
            return form == id ? graphicById(call, owner, key, classId)
                              : graphicByName(call, owner, text(), classId);
        }
    };
    const Value made = make();
    // A helper's empty result becomes null here, so callers get one answer for whatever could not
    // be made.
    return made ? made : engine::nullValue;
}

// ---- By functions: pages that readers pass over do not count, and behind the last there is none ----

Value pageOrNull(Runtime &runtime, Value from, uint16_t kind, uint32_t key) {
    // Gives null, without setting an error itself, when there is no book, no page, or the page has
    // skipnavigation set. The meaning of key depends on kind: outermostPage passes 0, pageBeside
    // the word of the page it starts from.
    CallRecord &call = runtime.call;
    const engine::Reference book(CDBBOOKOFVALUE(call, objectBehind(runtime, from)));
    if (!book) return engine::nullValue;
    const engine::Reference page(CDBCREATEPAGEREF(call, book, kind, key));
    const bool counts = page && !CDBGETVALUE(call, page, data::property::skipnavigation);
    return counts ? VALUEFROMCDBVALUE(call, page) : engine::nullValue;
}

// For a book the engine searches by kind. For a background the page at that end is fetched by
// position and then tested; value_or(1) treats an unreadable skipnavigation as set, which gives
// null.
template<uint16_t kind>
Value outermostPage(Runtime &runtime, Value owner) {
    if (!isBackground(runtime, owner)) return pageOrNull(runtime, owner, kind, 0);
    const int16_t position = kind == pageKind::lastUnskipped ? place::last : 1;
    const Value page = pageByPosition(runtime, owner, static_cast<uint16_t>(position));
    return page && !GetObjectProp(runtime, page, data::property::skipnavigation).value_or(1)
               ? page
               : engine::nullValue;
}

// Takes a page as an object or a reference; other values are an invalid parameter. The engine's
// search wraps around, so the positions are compared afterwards to drop a page found past the end.
template<uint16_t kind>
Value pageBeside(Runtime &runtime, Value page) {
    CallRecord &call = runtime.call;
    const Value reference = page.isObject() ? referenceOf(call, page) : page;
    if (!reference.isEngineReference()) {
        CDBSETPLERR(call, errorNumber::invalidParameter, page);
        return engine::nullValue;
    }
    const Value found = pageOrNull(runtime, reference, kind, reference.word);
    if (found.isNull()) return found;
    // The search goes on at the other end of the book.
    const int from = CDBQUERYVALUE(call, reference).position,
              to = CDBQUERYVALUE(call, referenceOf(call, found)).position;
    // In a book of 10 pages, next from position 9 may find position 0; 0 > 9 fails and the result
    // is null. Finding the starting page again fails too, as both comparisons are strict.
    return (kind == pageKind::nextUnskipped ? to > from : to < from) ? found : engine::nullValue;
}

// ---- Questions ----

bool isObject(Runtime &runtime, Value objects) {
    const engine::TryOnly trying(runtime.call);
    // The size is tested first, so an empty list is not an object.
    return STACKGETSIZE(runtime.call, objects) > 0 &&
           VALUEAS(runtime.call, engine::constraintType::objects, objects);
}

// The first and last page share one template, as do the next and previous; the kind given here
// sets the direction.
constexpr Binding list[] = {
    {"bookByName", bind<bookByName>},
    {"backgroundById", bind<backgroundById>},
    {"backgroundByName", bind<backgroundByName>},
    {"graphicById", bind<graphicById>},
    {"graphicByName", bind<graphicByName>},
    {"classOfControl", bind<classOfControl>},
    {"pageById", bind<pageById>},
    {"pageByName", bind<pageByName>},
    {"pageByPosition", bind<pageByPosition>},
    {"pageNeighbour", bind<pageNeighbour>},
    {"makeReference", bind<makeReference>},
    {"firstPage", bind<outermostPage<pageKind::firstUnskipped>>},
    {"lastPage", bind<outermostPage<pageKind::lastUnskipped>>},
    {"nextPage", bind<pageBeside<pageKind::nextUnskipped>>},
    {"previousPage", bind<pageBeside<pageKind::previousUnskipped>>},
    {"isObject", bind<isObject>},
    {"systemMetrics", bind<engine::CDBMETRICS>},
};

} // namespace

// A const at namespace scope is private to its source file unless declared extern; the span thus
// makes the unnamed namespace's table reachable from outside.
extern constinit const std::span<const Binding> referenceRoutines = list;

} // namespace app
