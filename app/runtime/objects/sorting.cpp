// `sort` goes through the pages of a book, or through those of the background that is shown, collects the
// keys that a script computes for each, and gives the book its new order.
#include "app/runtime/builtin.h"
#include "app/runtime/machine/raw_values.h"
#include "app/runtime/objects/object_calls.h"
#include "data/classes.h"
#include "data/object-messages.h"
#include "engine/books/book_pages.h"
#include "engine/books/navigation.h"
#include "engine/clients/object_texts.h"
#include "engine/values/dates.h"
#include "engine/values/numbers.h"
#include "engine/values/objects.h"
#include "engine/values/strings.h"
#include "platform/machine.h"
#include "platform/text.h"

#include <numeric>
#include <variant>

namespace app {
namespace {

using engine::CallRecord;
using engine::Value;
using std::string_view;
namespace objectMessage = data::objectMessage;
namespace pageKind = engine::pageKind;

// How keys are compared, as the compiler writes it.
namespace keyOrder {
constexpr uint16_t descending = 1, style = 6, number = 2, name = 4, date = 6;
}

// Nothing for a key that is empty, or not what it should be.
using Key = std::variant<std::monostate, std::string, double, engine::Date>;

struct PageSort {
    uint16_t frame = 0; // of the handler that sorts
    std::vector<uint16_t> orders;
    std::vector<uint16_t> pages; // their numbers, as they stand in the book
    std::vector<std::vector<Key>> keys;
    std::vector<uint16_t> permutation;
};
// A key may be computed by a handler that sorts by itself. Scripts know a sort by its place here, from 1.
struct RunningSorts {
    std::vector<PageSort> sorts;
};

PageSort *findSort(uint32_t number) {
    std::vector<PageSort> &sorts = platform::own<RunningSorts>().sorts;
    return number > 0 && number <= sorts.size() ? &sorts[number - 1] : nullptr;
}

uint32_t StartPageSort(Runtime &runtime, uint16_t, uint16_t, uint16_t) {
    constexpr uint16_t notInBackground = 8132;
    if (runtime.call.editsBackground) return CDBSETPLERR(runtime.call, notInBackground), 0;
    std::vector<PageSort> &sorts = platform::own<RunningSorts>().sorts;
    // An error may have ended a sort before its end.
    std::erase_if(sorts, [&](const PageSort &sort) { return sort.frame >= runtime.call.frame; });
    sorts.push_back({.frame = runtime.call.frame});
    return static_cast<uint32_t>(sorts.size());
}

// The page with a number, of the book or, without a last number, of the background. 0 behind the last one.
// Handlers that compute the keys may turn the page, so the background is that of the page before; at first
// that is the book, and the background the one that is shown.
Value pageInRange(Runtime &runtime, Value before, uint16_t number, uint16_t last) {
    constexpr Value none(0);
    CallRecord &call = runtime.call;
    const Value reference = objectBehind(runtime, before);
    if (!reference) return none;
    CallRecord own;
    const bool isFirst = reference.type() == engine::valueType::bookReference;
    const engine::Reference background(CDBCREATEBKGNDREF(own, isFirst ? call.page : reference));
    if (!background || !CDBSAMEVALUEP(reference, call.book, engine::Sameness::book))
        return CDBSETPLERR(call, errorNumber::noLongerValid, before), none;
    if (number == 0 || (last && number > last)) return none;
    const engine::BackgroundPage ofBackground{.background = CDBQUERYVALUE(own, background).layerId,
                                              .count = static_cast<uint16_t>(number - 1)};
    const engine::Reference page(
        last ? CDBCREATEPAGEREF(own, call.book, pageKind::position, number - 1)
             : CDBCREATEPAGEREF(own, call.book, pageKind::nthOfBackground, &ofBackground));
    return page ? VALUEFROMCDBVALUE(call, page) : none;
}

// Pages are sorted by their first record field when the script says nothing else.
uint32_t SortKeyText(Runtime &runtime, const std::byte *arguments, unsigned) {
    CallRecord &call = runtime.call;
    const Value page = objectBehind(runtime, load<Value>(runtime, arguments));
    CallRecord own;
    const engine::Reference background(CDBCREATEBKGNDREF(own, page));
    const int64_t id = CDBSENDVALUE(own, background, objectMessage::recordFieldAt, 0);
    const engine::Reference field(own.status ? engine::noValue
                                             : CDBCREATEGRAPHICREF(own, page, data::objectClass::RecordField,
                                                                   static_cast<uint32_t>(id)));
    std::string text;
    if (field) CDBGETVALUE(own, field, engine::property::text, &text);
    return textAddress(runtime, text.empty() ? engine::nullValue : VALUENEWSTRING(call, text)).value;
}

Key readKey(CallRecord &call, string_view text, uint16_t order) {
    if (text.empty()) return {};
    const engine::TryOnly trying(call);
    const auto orNothing = [](const auto &value) { return value ? Key(*value) : Key(); };
    switch (order & keyOrder::style) {
    case keyOrder::number: return orNothing(LPSTRTODOUBLE(call, text));
    case keyOrder::date:
        return orNothing(PSTRTODATEWITHFMT(call, text, engine::valueSettings(call).dateFormat));
    default: return std::string(text);
    }
}
void AddSortKey(CallRecord &call, uint16_t page, uint16_t index, uint32_t number, string_view text,
                uint16_t order) {
    Key key = readKey(call, text, order);
    PageSort *const sort = findSort(number);
    if (!sort) return;
    if (index == 0) {
        sort->pages.push_back(page);
        sort->keys.emplace_back();
    }
    if (sort->orders.size() == index) sort->orders.push_back(order);
    if (!sort->keys.empty()) sort->keys.back().push_back(std::move(key));
}

// Below, at or above 0. What has no key comes last in either direction.
int compareKeys(const Key &a, const Key &b, uint16_t order) {
    const bool hasA = a.index() != 0, hasB = b.index() != 0;
    if (!hasA || !hasB) return hasB - hasA;
    const auto *const text = std::get_if<std::string>(&a), *const other = std::get_if<std::string>(&b);
    const int compared = !text || !other                               ? (a > b) - (a < b)
                         : (order & keyOrder::style) == keyOrder::name ? engine::COMPAREASNAME(*text, *other)
                                                                       : platform::lstrcmpi(*text, *other);
    return order & keyOrder::descending ? -compared : compared;
}
uint32_t sortPages(uint32_t number) {
    PageSort *const sort = findSort(number);
    if (!sort) return number;
    sort->permutation.resize(sort->pages.size());
    std::iota(sort->permutation.begin(), sort->permutation.end(), uint16_t{0});
    std::ranges::stable_sort(sort->permutation, [&](uint16_t a, uint16_t b) {
        const std::vector<Key> &first = sort->keys[a], &second = sort->keys[b];
        for (size_t i = 0; i < std::min({first.size(), second.size(), sort->orders.size()}); ++i)
            if (const int compared = compareKeys(first[i], second[i], sort->orders[i])) return compared < 0;
        return false;
    });
    return number;
}

uint32_t ApplyPageOrder(Runtime &runtime, uint32_t number) {
    const PageSort *const sort = findSort(number);
    if (!sort) return number;
    engine::PageRearrangement order{.permutation = sort->permutation};
    for (const uint16_t page : sort->pages) order.positions.push_back(page - 1);
    SendObjectMessage(runtime, runtime.call.book, objectMessage::reorderPages, {}, &order);
    return number;
}
void EndPageSort(uint32_t number) {
    std::vector<PageSort> &sorts = platform::own<RunningSorts>().sorts;
    if (findSort(number)) sorts.resize(number - 1);
}

constexpr Binding list[] = {
    {"StartPageSort", bind<StartPageSort>}, {"pageInRange", bind<pageInRange>},
    {"SortKeyText", {SortKeyText}},         {"AddSortKey", bind<AddSortKey>},
    {"sortPages", bind<sortPages>},         {"ApplyPageOrder", bind<ApplyPageOrder>},
    {"EndPageSort", bind<EndPageSort>},
};

} // namespace

extern constinit const std::span<const Binding> sortingRoutines = list;

} // namespace app
