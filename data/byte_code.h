// Walking through byte code: the code area of a HandlerImage (data/records.h), one instruction after the
// other.
//
// The walk trusts nothing. Where an opcode is unknown or an instruction is cut off, there is no step.
#pragma once

#include "data/opcodes.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

namespace data {

struct CodeStep {
    const Instruction *instruction = nullptr;
    std::uint16_t offset = 0;
    std::uint16_t next = 0; // behind the instruction; behind OP_END the constants of the handler begin
    // In the order of the table. A `frame` is signed; a `rel` is the offset at which it points, since
    // distances count modulo 65,536.
    std::array<std::int64_t, 3> operands{};

    explicit operator bool() const { return instruction != nullptr; }
    Opcode opcode() const { return instruction->number; }
};

CodeStep stepAt(std::span<const std::uint8_t> code, std::size_t offset);

// "OP_PUSH_BYTE 5"
std::string textOf(const CodeStep &step);

} // namespace data
