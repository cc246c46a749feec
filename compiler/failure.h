// How the compiler gives up: the first error ends the compile.
//
// fail() leaves every function between the check and the compile's entry, which turns the error into the
// answer. The exception never crosses the library's border.
#pragma once

#include "compiler/compiler.h"
#include "compiler/tree.h"

namespace compiler {

// Numbers of the messages in data/compile-messages.tsv.
enum class Error : uint8_t {
    NO_MEMORY = 0,
    SYNTAX = 1,
    CONSTANT_TYPE = 2,
    INTEGER_RANGE = 3,
    NO_CONTROL_STRUCTURE = 4,
    NOT_GETTABLE = 5,
    NOT_SETTABLE = 6,
    NO_SUCH_STRUCTURE = 7,
    TOO_LARGE = 8,
    UNTERMINATED_STRING = 9,
    PARSER_STACK = 10,
    INTERNAL = 12,
    TOO_MANY_POINTS_IN_LIST = 15,
    TOO_MANY_ARGUMENTS = 17,
    RETURN_OUTSIDE_GET = 19,
    FORWARD_IN_GET = 20,
    TOO_FEW_POINTS = 21,
    TOO_MANY_POINTS = 22,
    TOO_FEW_ARGUMENTS = 23,
    NO_DIMENSIONS = 24,
    ARRAY_NOT_DECLARED = 25,
    INDEX_COUNT = 26,
    ARRAY_MISUSED = 27,
    DECLARED_TWICE = 28,
    DIMENSION_LIMIT = 30,
    FORWARD_IN_NOTIFY = 31,
    HANDLER_DEFINED_TWICE = 32,
    RETURN_MISSING = 33,
    PARAMETER_DECLARED_TWICE = 34,
    FILL_CLAUSES = 37,
    BREAK_IN_GET = 38,
    FIXED_WITHOUT_SIZES = 39,
    SEND_RECEIVER = 40,
    NOT_A_NUMBER = 41,
};

struct Failure {
    Error error;
    Span place;
    std::string message = {}; // replaces the text of the message; for CONSTANT_TYPE
};

[[noreturn]] inline void fail(Error error, Span place) {
    throw Failure{error, place};
}
[[noreturn]] inline void fail(Error error, const SyntaxNode &node) {
    throw Failure{error, node.span};
}

} // namespace compiler
