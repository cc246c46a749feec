// The compiled form of a script while it grows, handler by handler (CompiledScript in data/records.h), and
// the debug entry table beside it.
#pragma once

#include "compiler/failure.h"
#include "data/records.h"

#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace compiler {

class ScriptBlock {
public:
    // `code` is the byte code with its constants; the offset of the name is filled in. A script has one
    // handler of each kind for a name.
    void append(data::HandlerImage image, std::string_view code, std::string_view name, Span place,
                const std::vector<uint8_t> &debugEntries);

    std::vector<uint8_t> block(bool hasPackedText) const;
    std::vector<uint8_t> debugEntries() const; // empty when no handler has any

private:
    std::vector<data::HandlerEntry> table;
    std::vector<uint16_t> before; // the entry before this one with the same place in `last`; index + 1
    std::array<uint16_t, 256> last{};
    std::string area;
    std::vector<uint8_t> debug;
    uint32_t standardHandlers = 0;
    bool hasNotify = false;
};

} // namespace compiler
