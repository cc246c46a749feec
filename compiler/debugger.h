// What the debugger asks of the compiler: which statement stands where, and what the variables of a running
// handler hold.
#pragma once

#include "data/records.h"
#include "engine/call_record.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace compiler {

// An entry of the debug entry table (CompileRequest::debugEntries). Kinds: 0 a statement, 1 an expression, 2
// a condition, 3 the head of a handler or the next round of a loop, 4 the end of a handler.
struct DebugEntry {
    uint8_t kind;
    data::Stored<uint16_t> codeOffset; // from the first instruction of its handler
    data::Stored<uint16_t> textStart, textLength;
};
static_assert(sizeof(DebugEntry) == 7);

// System variables belong to the script machine.
class SystemVariables {
public:
    virtual ~SystemVariables() = default;
    virtual engine::Value read(std::string_view name) = 0;
    virtual void write(std::string_view name, engine::Value value) = 0;
};

// A running handler as the script machine sees it.
struct InspectedHandler {
    engine::CallRecord &call;
    const data::HandlerImage &image;
    std::span<const uint8_t> variables;      // its variable table
    std::byte *frame;                        // its frame base on the evaluation stack
    std::span<const uint8_t> addedVariables; // those that texts have added, and the block in which they lie
    std::byte *added;
    SystemVariables &systemVariables;
    engine::Value target, targetWindow; // of the run
    engine::Value &error;               // what scripts read as sysError
};

struct VariableRow {
    std::string name; // with a letter for its kind: L local, S system, A argument
    std::string text;
    engine::Value value;
};

struct PropertyInformation {
    std::string_view name;
    uint8_t type; // type code of its values
};

} // namespace compiler

extern "C" {

// The entry for a place in the code of the handler whose text begins at or before `handlerStart`; null when
// the table is empty.
const compiler::DebugEntry *COMPILERDEBUGENTRYFROMPCOFFSET(std::span<const uint8_t> table,
                                                           uint16_t codeOffset, uint16_t handlerStart);
// The narrowest entry around a place in the text, else the nearest before it.
const compiler::DebugEntry *COMPILERDEBUGENTRYFROMTEXT(std::span<const uint8_t> table, uint16_t textPosition);

// `it`, the target, its window, sysError, and all variables.
void COMPILERGETVARIABLES(compiler::InspectedHandler &handler, std::vector<compiler::VariableRow> &rows);
// Names without regard to case. False when the value does not fit or the name cannot be set; the script error
// tells. A name that nothing has is ignored.
bool COMPILERSETVARIABLE(compiler::InspectedHandler &handler, std::string_view name, engine::Value value);

// The built-in object properties, counted from 0. False behind the last one.
bool COMPILERPROPINFOFROMINDEX(compiler::PropertyInformation &information, uint16_t index);
}
