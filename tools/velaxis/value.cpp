/*
 * Converts each line of input to the type it names and prints the text, a tab and the stored bytes
 * in hex, or the error. One call record with one heap serves all lines, so its error must be reset
 * after each of them, or the next conversion would count as failed.
 */
#include "tools/velaxis/command.h"

#include "engine/values/conversion.h"
#include "engine/values/stored_values.h"
#include "engine/values/strings.h"
#include "platform/text.h"

#include <iostream>

#include <unistd.h>

namespace velaxis {
namespace {

using namespace engine;

// Compares names without regard to case. When nothing matches, type stays as it is and convert
// tries the next table.
template<class Row>
bool findType(const data::Rows<Row> &rows, std::string_view name, TypeCode &type) {
    for (const Row &row : rows)
        if (platform::lstrcmpi(row.name, name) == 0) {
            type = row.number;
            return true;
        }
    return false;
}

Value convert(CallRecord &call, std::string_view typeName, std::string_view text) {
    TypeCode type = 0;
    if (!findType(data::valueTypes, typeName, type) && !findType(data::constraintTypes, typeName, type) &&
        !findType(data::keywordTypes, typeName, type)) {
        CDBSETPLERR(call, errorNumber::noTerm, typeName);
        return noValue;
    }
    const Value given = TextToValue(call, text);
    return call.error ? noValue : VALUEAS(call, type, given);
}

} // namespace

// Each line is a type and a text. Prints the text as that type shows it, or the error, then the stored form.
void value(const Arguments &) {
    // The hint goes to the error stream and only for a terminal, so that it does not mix with the
    // results.
    if (isatty(STDIN_FILENO))
        std::cerr << "Type lines of a type and a text, such as \"point 2,3\"; Ctrl+D ends.\n";
    CallRecord call;
    call.heap = HEAPREGISTER();
    for (std::string line; std::getline(std::cin, line);) {
        const TemporaryValues values(call);
        const std::string words = platform::fromUtf8(line);
        // "point 2,3" is cut at 5 into "point" and "2,3". Without a space the whole line is the
        // type and the text is empty; the limits keep substr from throwing.
        const size_t space = std::min(words.find(' '), words.size());
        const Value converted = convert(call, words.substr(0, space),
                                        std::string_view(words).substr(std::min(space + 1, words.size())));
        const Value shown = converted ? VALUETOSTRING(call, converted) : noValue;
        std::string result = shown ? std::string(textOf(call, shown))
                                   : "error " + std::to_string(call.error.number) + ": " + call.error.message;
        result += '\t';
        if (shown)
            for (const std::byte byte : ValueWriteStored(call, converted)) {
                constexpr char digits[] = "0123456789abcdef";
                result += digits[std::to_integer<int>(byte) >> 4];
                result += digits[std::to_integer<int>(byte) & 15];
            }
        std::cout << platform::toUtf8(result) << "\n";
        CDBRESETPLERR(call);
    }
    HEAPDEREGISTER(call.heap);
}

} // namespace velaxis
