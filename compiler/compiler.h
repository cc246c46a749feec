// The compiler library: Velaxis script text to byte code, and script text to its packed stored form and back.
//
// Every call is complete in itself: it shares nothing with another one, so a compile may start another
// compile. What a call answers belongs to the caller. A failed call leaves an error and nothing else in the
// request; a fault in the compiler itself is such an error too and never ends the program.
//
// Texts are Windows-1252 without zero characters; offsets count characters from the start of the text.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace engine {
struct CallRecord;
}

namespace compiler {

// The longest text, and the end of the last word of a text, that can be compiled or packed.
constexpr size_t MAX_TEXT_LENGTH = 65450;

// A piece of the script text.
struct Span {
    uint16_t start = 0;
    uint16_t length = 0;

    constexpr unsigned end() const { return unsigned(start) + length; }
    bool operator==(const Span &) const = default;
};

// What a text is and what its compile makes; a kind of text, and any of the others added to it.
enum CompileFlags : uint16_t {
    COMPILE_SCRIPT = 1,           // handlers; 0 means the same
    COMPILE_STATEMENTS = 2,       // statements, as the command window and `execute` take them
    COMPILE_EXPRESSION = 3,       // one expression, as `evaluate` takes it
    COMPILE_KIND = 3,             // mask of the kinds
    COMPILE_VARIABLES = 0x04,     // answer the variable table of the first handler
    COMPILE_IN_HANDLER = 0x08,    // run in the frame of CompileRequest::handler; makes no packed text
    COMPILE_COMMAND = 0x10,       // from the command window: an expression is shown there
    COMPILE_BLOCK = 0x20,         // answer the compiled block and the packed text
    COMPILE_DEBUG_ENTRIES = 0x40, // answer the debug entry table
    COMPILE_WRAP = 0x80,          // make the text the body of a handler; so is every text without a frame
    COMPILE_ESCAPE = 0x100, // an older script: words that were names then become names, by an @ in the text
};

enum class CompileStatus : uint8_t {
    SUCCESS = 0,
    SCRIPT_ERROR = 1,
    OUT_OF_MEMORY = 2,
    TOO_LARGE = 3, // or the parser failed
};

// The running handler in whose frame a text is compiled (COMPILE_IN_HANDLER). What it is comes from its image
// and from what its code passes with the text.
struct SuspendedHandler {
    std::span<const uint8_t> variables; // its variable table
    int16_t link = 0;                   // frame offsets of its link record and of its copies of `it` and self
    int16_t it = 0;
    int16_t self = 0;
    uint32_t resume = 0; // the far address at which it goes on behind the text

    // Variables that texts have added to the handler lie in a block beside its frame, to which the link
    // record points. A compile that succeeds brings the table up to date; before the code runs, the block
    // must have storageSize bytes and keep what it holds. All is empty when the handler starts.
    std::vector<uint8_t> addedVariables;
    uint16_t storageSize = 0;
    uint16_t storageKept = 0; // of them, what the next compile leaves alone
};

struct CompileRequest {
    SuspendedHandler *handler = nullptr;

    // The answer. A book holds block and packed text; both are exact formats.
    std::vector<uint8_t> block;
    std::string packedText; // holds zero bytes
    std::vector<uint8_t> debugEntries;
    std::vector<uint8_t> variables;

    // Why there is none: the number of the compiler's message, its text and its place in the script text.
    CompileStatus status = CompileStatus::SUCCESS;
    uint8_t error = 0;
    Span place;
    std::string message; // at most 89 characters
};

} // namespace compiler

// Programs load this library by name and look these entries up, so their names are plain.
extern "C" {

// True on success; else the request tells why.
bool COMPILERCOMPILETEXT(compiler::CompileRequest &request, std::string_view text, uint16_t flags);

// Compile what `execute` and `evaluate` run in the frame of their handler. The answer is a compiled block;
// its only handler is the code, which begins at once and comes back by itself, from an evaluation with the
// value on the stack. A text that does not compile leaves script error 8090.
bool CFUNEXECUTE(engine::CallRecord &call, compiler::SuspendedHandler &handler, std::string_view text,
                 std::vector<uint8_t> &block);
bool CFUNEVALUATE(engine::CallRecord &call, compiler::SuspendedHandler &handler, std::string_view text,
                  std::vector<uint8_t> &block);

// Only packs the text, which need not compile. Of the flags only COMPILE_ESCAPE counts: it marks the packed
// text.
bool COMPILERJUSTSETTEXT(compiler::CompileRequest &request, std::string_view text, uint16_t flags);

// The text of a packed text, which may come from a damaged book: false when it can't be expanded. Bytes
// behind its end mark don't matter.
bool COMPILEREXPANDTEXT(std::string &text, std::string_view packed);

// Hash of a variable's name in the high word, step for the next try in a table of 8123 places in the low
// word.
uint32_t COMPILERHASHVARNAME(std::string_view name);

// Bit 7 switches the trace of the parser on, which goes to the debug output. Returns that bit.
uint16_t COMPILERDEBUG(uint16_t flags);
}
