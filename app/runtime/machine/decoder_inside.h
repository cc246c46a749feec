// The decoder, which is written in three files: the frame and most instructions (decoder.cpp), jumps with
// what decides on them (decoded_jumps.cpp), and calls with the calculations that are calls in stored code
// (decoded_calls.cpp).
#pragma once

#include "app/runtime/machine/cell_writer.h"
#include "app/runtime/machine/machine_inside.h"

#include <initializer_list>
#include <optional>

namespace data {
struct Builtin;
}

namespace app {

using data::CodeStep;
using data::Opcode;

class Decoder : CellWriter {
public:
    Decoder(const Machine &machine, engine::CodeImage &code, const data::HandlerImage &image, size_t size,
            const HostFrame *host, std::vector<uint16_t> breakpoints);
    std::unique_ptr<DecodedHandler> decode();

private:
    struct Jump {
        size_t cell, target;
    };
    [[noreturn]] void refuse(std::string_view fault, size_t offset) {
        throw DecodingFailure{fault, static_cast<uint16_t>(offset)};
    }
    [[noreturn]] void refuse(std::string_view fault) { refuse(fault, checked.steps[index].offset); }
    std::string_view textAt(size_t offset, size_t end) const {
        const char *const text = reinterpret_cast<const char *>(constants.data()) + offset;
        return {text, strnlen(text, end - std::min(offset, end))};
    }

    // ---- The frame ----

    void readPrologue();
    int32_t framePlace(const CodeStep &step, int size);
    void findLabels();
    void findBreakpoints();

    // ---- Several cells at once ----

    void combineCells();
    Operation combined(size_t index) const;
    bool isGoneBehind(size_t index, int32_t place, int32_t size) const;

    // ---- Instructions ----

    void emitJump(Operation operation, int32_t b, int32_t c, size_t target) {
        emit(operation, 0, b, c);
        jumps.push_back({made->cells.size() - 1, target});
    }
    void decodeStep(const CodeStep &step);

    // ---- Groups of instructions ----

    void leaveWithValue();
    void pushLocal(const CodeStep &step, int size);
    void ownTop(Operation operation) { convert(operation, valueSize, valueSize, 0); }
    void convert(Operation operation, int from, int to, int32_t type);
    bool isOfSystemVariable() const;
    void valueToRaw(int32_t type);
    void numberToValue();
    void convertNumber(int32_t code);
    void literal(engine::TypeCode type);
    VariableSite &variableSite(int32_t offset);

    // ---- Places beside the frame ----

    int32_t outerPlace(const CodeStep &step, int size);
    void pushOuter(const CodeStep &step, int size);
    void popOuter(const CodeStep &step, int size);

    // ---- Jumps ----

    void jumpIf(bool when, size_t target);
    // The jump that waits for a comparison. It becomes a part of it.
    struct ConditionalJump {
        bool when;
        size_t target;
    };
    std::optional<ConditionalJump> jumpBehind();
    void comparison(bool isStrict);
    void valueComparison(bool isStrict);
    bool follow(std::initializer_list<Opcode> opcodes) const {
        size_t next = index;
        for (const Opcode opcode : opcodes)
            if (next == checked.steps.size() || checked.steps[next++].opcode() != opcode) return false;
        return true;
    }
    int64_t operandOf(size_t distance) const { return checked.steps[index + distance].operands[0]; }
    bool countingLoop();
    bool countingLoopWithCare();
    bool countUp(size_t variable, size_t limit, size_t loop, size_t more);
    void jumpIfLong(Opcode opcode, size_t target);
    void jumpElsewhere(Operation operation, int size);

    // ---- Calls ----

    void callRoutine(const CodeStep &step);
    bool element(const data::Builtin &routine, const CodeStep &step);
    bool calculation(const data::Builtin &routine);
    bool arithmetic(Operation operation, int operands);
    void send(const CodeStep &step);
    void callNamed(const CodeStep &step);
    void takeReceiver(MessageSite &site);
    void readName(MessageSite &site, int64_t offset);
    void checkArguments(const MessageSite &site);
    void skip(size_t count);
    void chunk(Operation operation, int from, int to, int32_t detail);
    bool mayRunScripts(const CodeStep &step) const;
    struct ComputedOperand {
        size_t user; // the step that takes it
        bool runsScripts = false;
    };
    ComputedOperand operandFrom(size_t step) const;
    bool mayChangeBeforeItsElementIsTaken() const;
    bool beginsChunkOfValue();
    bool endsChunkOfValue(int32_t kind);
    bool itemCountOfValue();
    void callWithValue(Adapter *adapter, Operation operation, int from, int to);

    const Machine &machine;
    const data::HandlerImage &image;
    const HostFrame *host;
    data::CheckedCode checked;
    std::span<const uint8_t> constants;
    std::vector<uint32_t> jumpsTo; // each step: how many places
    std::vector<bool> stopsAt;     // each step: it has a breakpoint
    size_t firstStep = 0;          // behind those that make the frame
    std::vector<Jump> jumps;
    std::vector<size_t> chunksOfValues; // the steps that take them, the innermost last
    size_t index = 0;
};

} // namespace app
