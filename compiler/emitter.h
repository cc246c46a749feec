// Writes the byte code of one handler: instructions, jumps, constants and debug entries.
//
// It follows the evaluation stack while it writes. Two ways that meet must have left the same bytes there,
// and no expression may need more than the run makes room for; so a fault of code generation shows here, not
// in a run.
#pragma once

#include "compiler/catalogue.h"
#include "compiler/failure.h"
#include "compiler/types.h"
#include "data/opcodes.h"

#include <algorithm>
#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace compiler {

using data::Opcode;

// A place in the code. Jumps may come before it is defined: they are chained through their own operands.
class Label {
public:
    bool isUsed() const { return chain != NONE || position != NONE; }

private:
    friend class Emitter;
    static constexpr int32_t NONE = -1;
    int32_t position = NONE, chain = NONE;
    int32_t depth = NONE; // of the stack at this place; none while nothing leads here
};

// The numbers stand in the debug entry table.
enum class DebugKind : uint8_t { STATEMENT = 0, EXPRESSION = 1, CONDITION = 2, HANDLER = 3, END = 4 };

class Emitter {
public:
    // The collector finds addresses up to here; a call needs as much above what the handler uses.
    static constexpr int MAX_DEPTH = 10000;

    explicit Emitter(bool withDebugEntries);

    // Forgets the last handler.
    void start();

    void op(Opcode opcode);
    void byte(Opcode opcode, unsigned operand);
    void word(Opcode opcode, unsigned operand);
    void dword(Opcode opcode, uint32_t operand);
    void words(Opcode opcode, unsigned first, unsigned second);
    void byteAndWord(Opcode opcode, unsigned first, unsigned second);

    void jump(Opcode opcode, Label &target);
    void define(Label &label);
    // The far address of a place to which other code comes back.
    void pushResume(Label &place);

    void drop(int bytes); // negative: reserves room
    void copy(int bytes); // of what lies on top
    void pushWord(unsigned number);
    void pushLong(int32_t number) { dword(Opcode::OP_PUSH_DWORD, uint32_t(number)); }
    void pushValue(uint32_t value) { dword(Opcode::OP_PUSH_DWORD, value); }
    void pushNumber(int32_t number); // 10 bytes
    void pushReal(double number);    // 8 bytes

    // Makes another type of what lies on top.
    void convert(TypeNumber from, TypeNumber to);
    void toRaw(TypeNumber raw); // from a value
    void loadNumber();          // whose near address lies on top

    // Calls a routine whose arguments are on the stack; of those it takes itself, with the address of its
    // result.
    void call(const Routine &routine);
    void call(int slot) { call(routine(slot)); }
    // Of those that the caller drops.
    void callCounted(int slot, int argumentBytes);

    // Constants: the same bytes are stored once. A text gets a NUL behind it.
    using Constant = uint16_t;
    Constant constant(std::string_view bytes, bool isText);
    void reference(Opcode opcode, Constant constant);
    // The instructions with the record of a name: hash with the kind, then the text.
    void named(Opcode opcode, std::string_view name, unsigned kind, unsigned hashedKind);
    void callNamed(std::string_view name, unsigned kind, int argumentBytes);
    void forwardNamed(std::string_view name, unsigned kind);
    // Calls the handler that the last instruction has found.
    void callHandler(int argumentBytes);
    void systemVariable(Opcode opcode, unsigned cache, Constant name);
    void systemVariable(Opcode opcode, unsigned link, unsigned cache, Constant name);

    void debugEntry(DebugKind kind, Span span) {
        if (withDebugEntries) addDebugEntry(kind, span);
    }

    // A statement begins: nothing lies on the stack. Errors about sizes are reported at its place.
    void beginStatement(Span span);

    // Writes the operand of the instruction at `offset` once more.
    void changeWord(unsigned offset, unsigned operand) { putWord(offset + 1, operand); }

    unsigned position() const { return length; }
    bool isReachable() const { return reachable; }
    int stackDepth() const { return depth; }
    void setStackDepth(int bytes) { depth = bytes; }

    // Ends the handler and answers its code; the constants follow it.
    std::string_view finish(unsigned &codeLength);
    const std::vector<uint8_t> &debugEntries() const { return debug; }

private:
    static constexpr unsigned MAX_LENGTH = 65450;
    static constexpr unsigned LONGEST_INSTRUCTION = 9;
    static constexpr uint16_t END_OF_CHAIN = 0xFFFF;

    struct PoolEntry {
        Label label;
        uint32_t start, length;
        bool isText;
        uint16_t next; // with the same hash; index + 1
    };

    void begin(Opcode opcode) {
        if (length + LONGEST_INSTRUCTION > capacity) grow(LONGEST_INSTRUCTION);
        code[length++] = uint8_t(opcode);
    }
    void addByte(unsigned number) { code[length++] = uint8_t(number); }
    void addWord(unsigned number) {
        putWord(length, number);
        length += 2;
    }
    void putWord(unsigned at, unsigned number) {
        code[at] = uint8_t(number);
        code[at + 1] = uint8_t(number >> 8);
    }
    void addLabel(Label &label);
    void resolve(Label &label);
    void move(int pops, int pushes) {
        depth += pushes - pops;
        if (depth > MAX_DEPTH) tooLarge();
    }
    // What depends on operands is -1 in the table and moved by who knows them.
    void moveBy(Opcode opcode) {
        const data::Instruction &instruction = data::opcodes[int(opcode)];
        move(std::max<int>(instruction.pops, 0), std::max<int>(instruction.pushes, 0));
    }
    void grow(size_t added);
    [[noreturn]] void tooLarge() { fail(Error::TOO_LARGE, place); }
    void addDebugEntry(DebugKind kind, Span span);

    std::unique_ptr<uint8_t[]> code;
    size_t capacity = 0;
    unsigned length = 0;
    int depth = 0;
    bool reachable = true;
    Span place;

    std::string poolBytes;
    std::vector<PoolEntry> pool;
    std::array<uint16_t, 256> firstWithHash{};

    bool withDebugEntries;
    std::vector<uint8_t> debug;
};

} // namespace compiler
