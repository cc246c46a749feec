/*
 * Turns keyword and name values into words and back with the help of data tables. A keyword holds
 * the type of its set and a number; setOf() finds the set, whose words come from a symbol table or
 * from its own members. Text is tried as a word first and then as a written number, and the way
 * back likewise prefers the word to digits. Property enumerations are lists of two elements under
 * another type, so they depend on the order in which lists count their elements.
 */
#include "engine/values/keywords.h"

#include "data/lookup.h"
#include "engine/values/lists.h"
#include "engine/values/numbers.h"
#include "engine/values/objects.h"
#include "engine/values/operations.h"
#include "engine/values/strings.h"
#include "platform/text.h"

#include <algorithm>

namespace engine {
namespace {

const data::KeywordType *setOf(TypeCode type) {
    return data::find(data::keywordTypes, &data::KeywordType::number, type);
}

std::string symbolName(data::SymbolTable table, uint16_t number) {
    if (table == data::SymbolTable::classes) return classInformation().nameOf(number);
    const data::Symbol *symbol = data::findSymbol(table, number);
    return symbol ? std::string(symbol->name) : std::string();
}

std::optional<uint16_t> symbolNumber(data::SymbolTable table, std::string_view name) {
    if (table == data::SymbolTable::classes) return classInformation().idOf(name);
    const data::Symbol *symbol = data::findSymbol(table, name);
    return symbol ? std::optional(symbol->number) : std::nullopt;
}

std::string_view textFor(std::span<const data::Choice> choices, uint16_t number) {
    const auto found = std::ranges::find(choices, number, &data::Choice::number);
    return found == choices.end() ? std::string_view() : found->text;
}

std::optional<uint16_t> numberFor(std::span<const data::Choice> choices, std::string_view text) {
    // Letter case makes no difference, and of members with the same word the first one counts.
    for (const data::Choice &choice : choices)
        if (platform::lstrcmpi(choice.text, text) == 0) return static_cast<uint16_t>(choice.number);
    return std::nullopt;
}

// Numbers from low to high stand for themselves.
bool isInRange(const data::KeywordType &set, uint16_t number) {
    // A `high` of 0 means that the set has no range, so number 0 is then no member by range
    // either.
    return set.high && number >= set.low && number <= set.high;
}

// A member that was written as a number: the width of a line, a pattern, a cursor, a line spacing.
std::optional<uint16_t> memberWrittenAsNumber(CallRecord &call, const data::KeywordType &set,
                                              std::string_view text) {
    // Only sets with texts for numbers, with a range or with spacing words can be written this
    // way. For the others even a well-formed number is refused.
    if (set.numbers.empty() && !set.high && set.number != keywordType::spacing) return std::nullopt;
    const TryOnly attempt(call);
    const std::optional<double> real = LPSTRTODOUBLE(call, text);
    if (!real) return std::nullopt;
    // Compared as the text of the real, before the rounding below can drop a fraction.
    if (set.number == keywordType::spacing) return numberFor(set.members, textOfReal(*real));
    const std::optional<uint32_t> whole = roundUnsigned(call, *real);
    // Checked before the cast, which would turn 65,537 into 1.
    if (!whole || *whole > 0xFFFF) return std::nullopt;
    if (!set.numbers.empty()) return numberFor(set.numbers, std::to_string(*whole));
    const auto number = static_cast<uint16_t>(*whole);
    return isInRange(set, number) || !textFor(set.members, number).empty() ? std::optional(number)
                                                                           : std::nullopt;
}

} // namespace

std::string KeywordText(Value value) {
    if (value.type() == valueType::name)
        return symbolName(data::SymbolTable::systemWords, value.keywordNumber());
    const data::KeywordType *set = setOf(value.keywordType());
    if (value.type() != valueType::keyword || !set) return {};
    return set->allSymbols ? symbolName(set->symbols, value.keywordNumber())
                           : std::string(textFor(set->members, value.keywordNumber()));
}

Value VALUENEWKEYWORD(CallRecord &, TypeCode type, uint16_t number) {
    const Value value = Value::keyword(type, number);
    const data::KeywordType *set = setOf(type);
    if (!set) return noValue;
    // A number needs no word to be a member: the range or the texts in `numbers` are enough, and
    // appendKeyword() can show it by these.
    return isInRange(*set, number) || !textFor(set->numbers, number).empty() || !KeywordText(value).empty()
               ? value
               : noValue;
}

bool appendKeyword(CallRecord &call, std::string &text, Value value) {
    const uint16_t number = value.keywordNumber();
    std::string word = KeywordText(value);
    if (value.type() == valueType::name) {
        if (word.empty()) CDBSETPLERR(call, errorNumber::noTerm, number);
    } else if (const data::KeywordType *set = setOf(value.keywordType())) {
        // The default cursor shows as its number, as all cursors but the missing one do.
        const bool defaultCursor = set->number == keywordType::cursorType && number == 1;
        // The word goes first, then the text in `numbers`; plain digits come last and need the
        // range, apart from the default cursor.
        if (word.empty()) word = textFor(set->numbers, number);
        if (defaultCursor || (word.empty() && isInRange(*set, number))) word = std::to_string(number);
    }
    if (word.empty()) CDBSETPLERR(call, errorNumber::notValidHere, number);
    text += word;
    return !word.empty();
}

Value keywordFromText(CallRecord &call, TypeCode type, Value text) {
    if (text.isNull()) {
        CDBSETPLERR(call, errorNumber::noTerm, text);
        return noValue;
    }
    const data::KeywordType *set = setOf(type);
    if (!set) return noValue;
    const std::string_view word = VALUECLEANSTRING(textOf(call, text));
    std::optional<uint16_t> number =
        set->allSymbols ? symbolNumber(set->symbols, word) : numberFor(set->members, word);
    // Words go first, so a member whose word is made of digits wins over the same digits read as a
    // number.
    if (!number) number = memberWrittenAsNumber(call, *set, word);
    if (number) return Value::keyword(type, *number);
    CDBSETPLERR(call, set->error, text);
    return noValue;
}

Value nameFromText(CallRecord &call, Value text) {
    // Empty text stands for no name and gives a null value without an error, while an unknown
    // word, or one with number 0, is an error.
    if (textOf(call, text).empty()) return nullValue;
    const std::optional<uint16_t> number = symbolNumber(data::SymbolTable::systemWords, textOf(call, text));
    if (number && *number) return {valueType::name, *number};
    CDBSETPLERR(call, errorNumber::noTerm, text);
    return noValue;
}

// ---- Property enumerations: lists of a number and its word, under a type of their own ----

Value VALUENEWPROPENUM(CallRecord &call, uint16_t number, std::string_view word) {
    // Element 0 is the top of the list. So the word is pushed first and the number after it, which
    // puts them where PROPENUMTOINTEGER() and PROPENUMTOSTRING() read them.
    const Value text = VALUENEWSTRING(call, word);
    const Value list = text ? VALUENEWSTACK(call) : noValue;
    if (!list || !STACKPUSHONE(call, list, text) || !STACKPUSHONE(call, list, Value::integer(number)))
        return noValue;
    // The same block under another type; the list is not copied.
    return {valueType::propertyEnumeration, list.payload()};
}

Value PROPENUMTOINTEGER(CallRecord &call, Value enumeration) {
    return STACKELEMENT(call, enumeration, 0);
}
Value PROPENUMTOSTRING(CallRecord &call, Value enumeration) {
    return STACKELEMENT(call, enumeration, 1);
}

} // namespace engine
