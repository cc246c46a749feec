#include "data/byte_code.h"

#include <cstring>

namespace data {
namespace {

template<class Number>
Number read(std::span<const std::uint8_t> code, std::size_t offset) {
    Number number;
    std::memcpy(&number, code.data() + offset, sizeof number);
    return number;
}

// Only the mark at the end of a handler has an operand that does not count as a part of it.
std::size_t lengthOf(const Instruction &instruction) {
    return instruction.length + (instruction.number == Opcode::OP_END ? sizeof(std::uint16_t) : 0);
}

} // namespace

CodeStep stepAt(std::span<const std::uint8_t> code, std::size_t offset) {
    if (offset >= code.size() || code[offset] >= std::size(opcodes)) return {};
    const Instruction &instruction = opcodes[code[offset]];
    const std::size_t end = offset + lengthOf(instruction);
    if (instruction.length == 0 || end > code.size()) return {};

    CodeStep step{&instruction, static_cast<std::uint16_t>(offset), static_cast<std::uint16_t>(end)};
    std::size_t at = offset + 1;
    for (std::size_t i = 0; i < instruction.operands.size(); ++i) {
        std::int64_t &operand = step.operands[i];
        switch (instruction.operands[i]) {
        case Operand::byte: operand = code[at++]; break;
        case Operand::word: operand = read<std::uint16_t>(code, at), at += 2; break;
        case Operand::frame: operand = read<std::int16_t>(code, at), at += 2; break;
        case Operand::dword: operand = read<std::uint32_t>(code, at), at += 4; break;
        case Operand::qword: operand = read<std::int64_t>(code, at), at += 8; break;
        case Operand::rel:
            operand = static_cast<std::uint16_t>(at + 2 + read<std::uint16_t>(code, at));
            at += 2;
            break;
        }
    }
    return step;
}

std::string textOf(const CodeStep &step) {
    std::string text(step.instruction->name);
    for (std::size_t i = 0; i < step.instruction->operands.size(); ++i)
        text += " " + std::to_string(step.operands[i]);
    return text;
}

} // namespace data
