// The variable table of a handler, as the compiler writes it into the code and the debugger reads it.
#pragma once

#include "compiler/tree.h"
#include "compiler/types.h"
#include "data/stored.h"

#include <span>
#include <string_view>
#include <vector>

namespace compiler {

struct VariableTableHeader {
    data::Stored<uint16_t> size, count; // the entries follow, behind them the names, each with a NUL
};

struct VariableTableEntry {
    data::Stored<int16_t> type; // number of the compiler's types
    uint8_t size;               // of its slot
    uint8_t flags;
    data::Stored<int16_t> slot;  // frame offset, or offset in the block beside the frame
    data::Stored<uint16_t> name; // from the start of the names
    data::Stored<int16_t> elementType;
    data::Stored<uint16_t> dimensionCount, isFixed;

    static constexpr uint8_t KIND = 3, BESIDE = 4; // bits of the flags

    DeclarationKind kind() const { return DeclarationKind(flags & KIND); }
};
static_assert(sizeof(VariableTableHeader) == 4 && sizeof(VariableTableEntry) == 14);

struct ListedVariable {
    const VariableTableEntry *entry;
    std::string_view name;
};

// Empty for a damaged table: it comes from a stored script.
inline std::vector<ListedVariable> readVariables(std::span<const uint8_t> table) {
    std::vector<ListedVariable> variables;
    if (table.size() < sizeof(VariableTableHeader)) return variables;
    const auto *header = reinterpret_cast<const VariableTableHeader *>(table.data());
    const auto *entries = reinterpret_cast<const VariableTableEntry *>(header + 1);
    const size_t namesStart = sizeof *header + header->count * sizeof *entries;
    if (namesStart > table.size()) return variables;
    const std::string_view names(reinterpret_cast<const char *>(table.data()) + namesStart,
                                 table.size() - namesStart);
    for (size_t i = 0; i < header->count; ++i) {
        if (!isTypeNumber(entries[i].type) || !isTypeNumber(entries[i].elementType)) return {};
        const std::string_view rest = names.substr(std::min<size_t>(entries[i].name, names.size()));
        variables.push_back({&entries[i], rest.substr(0, rest.find('\0'))});
    }
    return variables;
}

} // namespace compiler
