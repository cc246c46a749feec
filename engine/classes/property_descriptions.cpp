/*
 * Looks up what a class says of its properties and turns the answer into values for scripts. The
 * lookups by number, by name and for the whole list go through one walk, eachProperty, which
 * visits the descriptions of library classes before the built-in tables. Built-in rows are merged
 * with the facts that classes share, library descriptions are taken as they stand. The value
 * makers at the end build their lists in the frame of the call and answer null when an element
 * can't be added.
 */
#include "engine/classes/property_descriptions.h"

#include "data/class-properties.h"
#include "data/lookup.h"
#include "data/properties.h"
#include "engine/classes/class_table.h"
#include "engine/values/lists.h"
#include "engine/values/strings.h"
#include "platform/text.h"

#include <algorithm>
#include <charconv>

namespace engine {
namespace {

// The binary search needs the table sorted by owner. A class without rows gets an empty span.
std::span<const data::ClassProperty> propertiesOf(uint16_t classId) {
    const auto found =
        std::ranges::equal_range(data::classProperties, classId, {}, &data::ClassProperty::owner);
    return {found.begin(), found.end()};
}

// The type and the words change together when the class has its own definition, while name, flags
// and bounds stay the shared ones. A row whose number is not among the shared properties gives
// nothing, and the walk passes over it.
std::optional<PropertyDescription> describe(const data::ClassProperty &own) {
    const data::Property *shared = data::find(data::properties, &data::Property::number, own.property);
    if (!shared) return {};
    PropertyDescription made{shared->number, shared->name, shared->type,    shared->flags,
                             shared->low,    shared->high, shared->keywords};
    if (own.definition != data::PropertyType::none) { // the class has words of its own
        made.type = own.definition;
        made.words = own.keywords;
    }
    return made;
}

// Calls visit(description) for each property until it answers true. A class from a library has those of its
// bases, too.
template<class Visit>
void eachProperty(const ClassRow &row, Visit visit) {
    // From the class itself towards its bases: a search stops at the first match, so a derived
    // class hides a property of the same name or number in a base.
    for (const LibraryClass *one = row.extension.get(); one; one = one->base.get())
        for (const PropertyDescription &own : one->description.descriptions)
            if (visit(own)) return;
    // The id of a library class is not looked up here. Its built-in properties are those of
    // QvxBase.
    for (const data::ClassProperty &own : propertiesOf(row.extension ? objectClass::QvxBase : row.id))
        if (const auto described = describe(own); described && visit(*described)) return;
}

template<class Matches>
std::optional<PropertyDescription> findIn(const ClassRow &row, Matches matches) {
    std::optional<PropertyDescription> found;
    eachProperty(row, [&](const PropertyDescription &one) {
        if (matches(one)) found = one;
        return found.has_value();
    });
    return found;
}

Value makeList(CallRecord &call, std::initializer_list<Value> elements = {}) {
    const Value list = VALUENEWSTACK(call);
    for (const Value element : elements)
        if (!list || !appendBelow(call, list, element)) return nullValue;
    return list;
}

} // namespace

// Words are tried first, without regard to case. Otherwise the whole text must be a decimal
// number: "12a" fails because the reading ends early, 70000 because it doesn't fit. With low 1 and
// high 5, 0 and 6 are refused; with high 0 whatever fits in 16 bits passes.
std::optional<uint16_t> PropertyDescription::numberOf(std::string_view word) const {
    for (const data::Choice &choice : words)
        if (platform::lstrcmpi(choice.text, word) == 0) return choice.number;
    uint16_t number = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
    const bool isNumber = error == std::errc() && end == word.data() + word.size();
    if (!isNumber || (high != 0 && (number < low || number > high))) return {};
    return number;
}

std::optional<PropertyDescription> propertyOfClass(const ClassRow &row, uint16_t number) {
    return findIn(row, [number](const PropertyDescription &one) { return one.number == number; });
}
std::optional<PropertyDescription> propertyOfClass(const ClassRow &row, std::string_view name) {
    return findIn(row,
                  [name](const PropertyDescription &one) { return platform::lstrcmpi(one.name, name) == 0; });
}

std::optional<PropertyDescription> libraryProperty(const ClassRow &row, std::string_view name) {
    const auto found = propertyOfClass(row, name);
    return found && found->number >= firstLibraryProperty ? found : std::nullopt;
}

// Repeats stay in: a property described by both a class and its base is listed twice, the derived
// one first.
std::vector<PropertyDescription> propertiesOfClass(const ClassRow &row) {
    std::vector<PropertyDescription> all;
    eachProperty(row, [&](const PropertyDescription &one) { return all.push_back(one), false; });
    return all;
}

Value propertyNames(CallRecord &call, const ClassRow &row) {
    const Value list = makeList(call);
    for (const PropertyDescription &one : propertiesOfClass(row))
        if (!appendBelow(call, list, VALUENEWSTRING(call, one.name))) return nullValue;
    return STACKGETSIZE(call, list) ? list : nullValue;
}

Value PropertyDescribe(CallRecord &call, const PropertyDescription &property) {
    // Shifts before it masks. The usual flags of 7 set marks 0, 1 and 2, so the five places read
    // 1, 1, 0, 1, 0.
    const auto mark = [&](int bit) { return Value::boolean(property.flags >> bit & 1); };
    const Value zero = Value::integer(0);
    // Marks 2 and 3 have changed places for as long as there have been scripts that read them.
    return makeList(call, {Value::integer(1), mark(0), mark(1), mark(3), mark(2), mark(4), zero,
                           Value::integer(static_cast<int>(property.type)), zero, zero,
                           Value::integer(property.number), mark(7)});
}

Value propertyWords(CallRecord &call, const PropertyDescription &property, PropertyWords which) {
    constexpr uint8_t answersRange = 1 << 6;
    if (!property.hasWords()) return nullValue;
    const Value low = Value::integer(property.low), high = Value::integer(property.high);
    if (which == PropertyWords::range)
        return property.flags & answersRange && property.high != property.low ? makeList(call, {low, high})
                                                                              : nullValue;
    const bool all = which == PropertyWords::all;
    const Value list = all ? makeList(call, {low, high}) : makeList(call);
    for (const data::Choice &choice : property.words) {
        // The number goes in before its word, and each test skips the half that wasn't asked for.
        // For all, low 0, high 1 and a word "on" for 1 give 0, 1, 1, "on".
        const bool added =
            (which == PropertyWords::words || appendBelow(call, list, Value::integer(choice.number))) &&
            (which == PropertyWords::numbers || appendBelow(call, list, VALUENEWSTRING(call, choice.text)));
        if (!added) return nullValue;
    }
    return list;
}

} // namespace engine
