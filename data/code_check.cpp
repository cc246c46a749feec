#include "data/code_check.h"

#include "data/builtins.h"
#include "data/constraint-types.h"
#include "data/types.h"
#include "data/value-types.h"

#include <algorithm>
#include <optional>

namespace data {
namespace {

constexpr int FIRST_ARGUMENT = 8; // frame offset
constexpr int VALUE = 4;
constexpr int FIRST_KEYWORD_TYPE = 128; // of the numbers of types

int rawSizeOf(int typeCode) {
    for (const Type &type : types)
        if (type.runtimeCode == typeCode) return type.runtimeSize;
    return typeCode >= FIRST_KEYWORD_TYPE ? 2 : 4;
}

bool isPush(const CodeStep &step) {
    return step.opcode() == Opcode::OP_PUSH_BYTE || step.opcode() == Opcode::OP_PUSH_WORD;
}

class Check {
public:
    Check(const HandlerImage &image, std::size_t size, bool runsInFrame)
        : image(image), runsInFrame(runsInFrame) {
        if (image.nameOffset < sizeof image || image.nameOffset - sizeof image > size) {
            refuse("no such code", 0);
        } else {
            code = image.code(image.nameOffset - sizeof image);
            result.prologueEnd = image.prologueEnd;
            result.variablesBeside = image.otherBytes;
            if (readSteps()) follow(0);
            followMissingViewers();
        }
    }

    CheckedCode result;

private:
    void refuse(std::string_view fault, std::size_t offset) {
        if (!result.fault.empty()) return;
        result.fault = fault;
        result.faultOffset = static_cast<std::uint16_t>(offset);
    }

    bool readSteps() {
        for (std::size_t offset = 0;;) {
            const CodeStep step = stepAt(code, offset);
            if (!step) {
                refuse("no instruction", offset);
                return false;
            }
            result.steps.push_back(step);
            offset = step.next;
            if (step.opcode() == Opcode::OP_END) break;
            if (!step.instruction->emitted) refuse("an instruction that scripts don't have", step.offset);
        }
        result.depths.assign(result.steps.size(), -1);
        return true;
    }

    // Every way through the code from a step that finds the stack empty, each step once.
    void follow(std::size_t beginning) {
        reach(beginning, 0);
        while (!waiting.empty() && result.fault.empty()) {
            const std::size_t index = waiting.back();
            waiting.pop_back();
            visit(index);
        }
    }

    // Who finds no such viewer goes on behind the statements for it. Nobody else may come there, when these
    // end by a jump; and where the handler is over, there is no way on.
    void followMissingViewers() {
        for (std::size_t i = 0; i < result.steps.size() && result.fault.empty(); ++i) {
            const std::size_t end = result.depths[i] < 0 ? result.steps.size() : result.behindContext(i);
            if (end == result.steps.size() || result.depths[end] >= 0) continue;
            const CheckedCode before = result;
            follow(end);
            if (result.fault.empty()) continue;
            result = before;
            waiting.clear();
        }
    }

    void reach(std::size_t index, std::int32_t depth) {
        if (index >= result.steps.size()) return refuse("a jump into an instruction", 0);
        std::int32_t &known = result.depths[index];
        if (known == depth) return;
        if (known != -1) return refuse("two ways with different stacks", result.steps[index].offset);
        known = depth;
        waiting.push_back(index);
    }

    void visit(std::size_t index) {
        const CodeStep &step = result.steps[index];
        if (step.opcode() == Opcode::OP_END) return refuse("an end without a return", step.offset);
        checkOperands(step);
        const auto [pops, pushes] = effect(index);
        std::int32_t depth = result.depths[index] - pops;
        if (depth < 0) return refuse("more is popped than was pushed", step.offset);
        depth += pushes;
        result.deepest = std::max(result.deepest, depth);

        switch (step.opcode()) {
        case Opcode::OP_JUMP: return reach(result.find(step.operands[0]), depth);
        case Opcode::OP_JUMP_IF_TRUE:
        case Opcode::OP_JUMP_IF_FALSE:
        case Opcode::OP_JUMP_IF_BOTH_ZERO:
        case Opcode::OP_JUMP_IF_BOTH_NONZERO: reach(result.find(step.operands[0]), depth); break;
        case Opcode::OP_JUMP_IF_NONZERO_KEEP: reach(result.find(step.operands[0]), depth + VALUE); break;
        case Opcode::OP_JUMP_FAR: // comes back behind the jump, from an evaluation with a value
            if (runsInFrame && result.steps[index + 1].opcode() == Opcode::OP_END) return;
            if (result.steps[index + 1].opcode() == Opcode::OP_NIP) depth += VALUE;
            break;
        case Opcode::OP_PUSH_RESUME_FAR:
            if (result.find(step.operands[0]) == result.steps.size())
                refuse("a jump into an instruction", step.offset);
            break;
        case Opcode::OP_RETURN_VALUE:
        case Opcode::OP_RETURN:
        case Opcode::OP_LEAVE_RETURN:
        case Opcode::OP_LEAVE_RETURN_VALUE: return;
        default: break;
        }
        reach(index + 1, depth);
    }

    struct Effect {
        std::int32_t pops, pushes;
    };

    // Where the table leaves it to the operands.
    Effect effect(std::size_t index) {
        const CodeStep &step = result.steps[index];
        const auto operand = [&](int i) { return static_cast<std::int32_t>(step.operands[i]); };
        const Instruction &instruction = *step.instruction;
        switch (step.opcode()) {
        case Opcode::OP_DROP:
            if (isFrame(index)) return {0, 0};
            return operand(0) < 0 ? Effect{0, -operand(0)} : Effect{operand(0), 0};
        case Opcode::OP_DUP:
            if (result.depths[index] < operand(0)) refuse("more is copied than was pushed", step.offset);
            return {0, operand(0)};
        case Opcode::OP_LEAVE_RETURN_VALUE: return {VALUE, 0};
        case Opcode::OP_CALL: return {6 + pushedBefore(index, 1), 0};
        case Opcode::OP_CALL_BUILTIN_B_DROP:
        case Opcode::OP_CALL_BUILTIN_B_DROP_WORD:
        case Opcode::OP_CALL_BUILTIN_B_DROP_DWORD: {
            const Builtin &called = builtins[routine(step)];
            // With many points or texts their size does not fit into the operand.
            const bool isLong = called.slot == builtin::draw || called.slot == builtin::expandstring;
            const std::int32_t count = isLong ? pushedBefore(index, called.slot == builtin::draw ? 3 : 1) : 0;
            return {isLong ? called.countedBase + called.countedStep * count : operand(1),
                    instruction.pushes};
        }
        case Opcode::OP_CALL_BUILTIN_B:
        case Opcode::OP_CALL_BUILTIN_B_WORD:
        case Opcode::OP_CALL_BUILTIN_B_DWORD:
            return {builtins[routine(step)].argumentBytes, instruction.pushes};
        case Opcode::OP_LOAD_INDIRECT:
            return {2, operand(0) == valueType::double_ ? 8 : operand(0) == constraintType::float_ ? 4 : 10};
        case Opcode::OP_VALUE_TO_RAW: return {VALUE, rawSizeOf(operand(0))};
        case Opcode::OP_CALL_BY_NAME: // kind 2 sets a property, to the value on top
            return {2 * VALUE + operand(2) + (operand(1) == 2 ? VALUE : 0), operand(1) == 2 ? 0 : VALUE};
        case Opcode::OP_FORWARD_BY_NAME: return {2 * VALUE, operand(1) == 1 ? VALUE : 0};
        case Opcode::OP_CONVERT_NUMBER: return {2 * (operand(0) >> 4 & 15), 2 * (operand(0) & 15)};
        default: return {instruction.pops, instruction.pushes};
        }
    }

    // The instruction that makes room for the words of the handler, which stay below its evaluation stack.
    bool isFrame(std::size_t index) const {
        return frameSize() > 0 && index > 0 &&
               result.steps[index - 1].opcode() == Opcode::OP_ENTER_HEAP_FRAME &&
               result.steps[index].opcode() == Opcode::OP_DROP &&
               result.steps[index].operands[0] == -frameSize();
    }
    std::int64_t frameSize() const { return image.valueBytes + image.otherBytes; }

    int routine(const CodeStep &step) {
        const std::int64_t slot = step.operands[0];
        if (slot < std::ssize(builtins) && builtins[slot].callKind == static_cast<int>(step.opcode()))
            return static_cast<int>(slot);
        refuse("no such routine", step.offset);
        return 0;
    }

    // A number that stands in the code itself, so many steps before.
    std::int32_t pushedBefore(std::size_t index, std::size_t steps) {
        if (index >= steps && isPush(result.steps[index - steps]))
            return static_cast<std::int32_t>(result.steps[index - steps].operands[0]);
        refuse("a call without the size of its arguments", result.steps[index].offset);
        return 0;
    }

    void checkOperands(const CodeStep &step) {
        const Instruction &instruction = *step.instruction;
        const bool isFrameAccess = step.opcode() != Opcode::OP_DROP &&
                                   step.opcode() != Opcode::OP_PUSH_STACK_ADDR_NEAR &&
                                   !instruction.operands.empty() && instruction.operands[0] == Operand::frame;
        if (isFrameAccess) {
            const bool isOuter = instruction.operands.size() > 1 && instruction.operands[1] == Operand::frame;
            const bool isCache = !isOuter && instruction.operands.size() > 1;
            const int size = isOuter ? 10 : isCache ? 4 : std::max(instruction.pops, instruction.pushes);
            checkFrame(step, size);
        }
        for (std::size_t i = 0; i < instruction.operands.size(); ++i)
            if (instruction.operands[i] == Operand::rel && !isJump(step) &&
                (step.operands[i] < result.steps.back().next ||
                 step.operands[i] >= static_cast<int>(code.size())))
                refuse("a constant outside of the handler", step.offset);
    }

    static bool isJump(const CodeStep &step) {
        switch (step.opcode()) {
        case Opcode::OP_JUMP:
        case Opcode::OP_JUMP_IF_TRUE:
        case Opcode::OP_JUMP_IF_FALSE:
        case Opcode::OP_JUMP_IF_BOTH_ZERO:
        case Opcode::OP_JUMP_IF_BOTH_NONZERO:
        case Opcode::OP_JUMP_IF_NONZERO_KEEP:
        case Opcode::OP_PUSH_RESUME_OFFSET:
        case Opcode::OP_PUSH_RESUME_FAR: return true;
        default: return false;
        }
    }

    void checkFrame(const CodeStep &step, int size) {
        if (runsInFrame) return; // the handler that it belongs to knows
        const std::int64_t start = step.operands[0];
        const std::int64_t slots = result.steps.size() > 2 && isFrame(2) ? frameSize() : 0;
        const int parameters =
            result.steps[0].opcode() == Opcode::OP_ENTER ? static_cast<int>(result.steps[0].operands[0]) : 0;
        const bool isLocal = start >= -slots && start + size <= 0;
        const bool isParameter = start >= FIRST_ARGUMENT && start + size <= FIRST_ARGUMENT + parameters;
        if (!isLocal && !isParameter) refuse("a place outside of the frame", step.offset);
    }

    const HandlerImage &image;
    bool runsInFrame;
    std::span<const std::uint8_t> code;
    std::vector<std::size_t> waiting;
};

} // namespace

std::size_t CheckedCode::find(std::size_t offset) const {
    const auto found = std::ranges::lower_bound(steps, offset, {}, &CodeStep::offset);
    return found != steps.end() && found->offset == offset ? found - steps.begin() : steps.size();
}

namespace {

// The place of a variable or temporary that a step reads or sets. Those beside the frame follow all in it.
constexpr std::int64_t BESIDE = 0x10000;
std::optional<std::int64_t> placeOf(const CodeStep &step) {
    const auto &kinds = step.instruction->operands;
    if (kinds.empty() || kinds.front() != Operand::frame || kinds.back() != Operand::frame) return {};
    if (step.opcode() == Opcode::OP_DROP || step.opcode() == Opcode::OP_PUSH_STACK_ADDR_NEAR) return {};
    return kinds.size() == 1 ? step.operands[0] : BESIDE + step.operands[1];
}
bool setsPlace(const CodeStep &step) {
    return step.instruction->pops > 0;
}

// System values: the viewer in which scripts go on, and the one to which they return.
constexpr int WINDOW = 6, CONTEXT = 9;

bool isConditionalJump(const CodeStep &step) {
    return step.opcode() == Opcode::OP_JUMP_IF_TRUE || step.opcode() == Opcode::OP_JUMP_IF_FALSE ||
           step.opcode() == Opcode::OP_JUMP_IF_BOTH_ZERO;
}

} // namespace

bool CheckedCode::isTemporary(std::int64_t place) const {
    if (place >= 0) return place >= BESIDE + variablesBeside;
    for (std::size_t i = 0; i < steps.size() && steps[i].offset < prologueEnd; ++i)
        if (placeOf(steps[i]) == place && setsPlace(steps[i])) return false;
    return prologueEnd != 0; // a text has its temporaries beside the frame
}

// The first step behind one that finds the stack empty. Statements begin there, but also parts of them.
std::size_t CheckedCode::partBehind(std::size_t step) const {
    while (++step < steps.size()) {
        if (depths[step] != 0) continue;
        // A condition that becomes a value: its 0 is taken away before the 1 comes.
        const CodeStep &before = steps[step - 1];
        const bool isInside = before.opcode() == Opcode::OP_DROP && before.operands[0] == 2 &&
                              steps[step].opcode() == Opcode::OP_PUSH_BYTE;
        if (!isInside) break;
    }
    return step;
}

// Where a condition leads that is false as a whole. Its parts, which `and` and `or` join, jump to the end of
// the condition, to other parts, or away; the last one jumps away.
std::size_t CheckedCode::behindCondition(std::size_t jump) const {
    for (;;) {
        const std::size_t target = find(steps[jump].operands[0]);
        std::size_t later = target - 1;
        if (target > jump) {
            if (later == jump || !isConditionalJump(steps[later])) return target;
        } else { // back to the beginning of a loop, which is over now
            later = partBehind(jump + 1) - 1;
            if (!isConditionalJump(steps[later]) || find(steps[later].operands[0]) != target) return jump + 1;
        }
        jump = later;
    }
}

bool CheckedCode::setsSystemValue(std::size_t step, int number) const {
    return step < steps.size() && steps[step].opcode() == Opcode::OP_POP_SYSVALUE &&
           steps[step].operands[0] == number;
}

// `in VIEWER` keeps the viewer that was current in a place of the frame. Where its statements end, that place
// is read for the last time before another statement uses it.
std::size_t CheckedCode::behindContext(std::size_t beginning) const {
    if (!setsSystemValue(beginning, WINDOW)) return steps.size();
    const auto keeps = [&](std::size_t step) {
        return steps[step].opcode() == Opcode::OP_PUSH_SYSVALUE && steps[step].operands[0] == CONTEXT;
    };
    std::size_t kept = beginning;
    while (kept > 0 && !keeps(kept - 1)) --kept;
    const auto place = setsPlace(steps[kept]) ? placeOf(steps[kept]) : std::nullopt;
    std::size_t end = steps.size();
    for (std::size_t i = beginning; place && i < steps.size(); ++i) {
        if (placeOf(steps[i]) != place) continue;
        if (setsPlace(steps[i])) break;
        if (setsSystemValue(i + 1, CONTEXT)) end = i;
    }
    return end;
}

std::size_t CheckedCode::returnWithin(std::size_t part, std::size_t end) const {
    for (std::size_t i = part; i < end; ++i) {
        const bool isJump = steps[i].opcode() == Opcode::OP_JUMP;
        const std::size_t exit = isJump ? find(steps[i].operands[0]) : i;
        const bool returns = depths[i] == VALUE && exit < steps.size() &&
                             steps[exit].opcode() == Opcode::OP_LEAVE_RETURN_VALUE;
        if (!returns) continue;
        // Two steps may make another viewer current again first.
        const bool changesViewer = setsSystemValue(i - 1, CONTEXT) && depths[i - 2] == VALUE;
        return changesViewer ? i - 2 : i;
    }
    return end;
}

std::optional<std::int64_t> CheckedCode::temporarySetBy(std::size_t step) const {
    const auto place = placeOf(steps[step]);
    return place && setsPlace(steps[step]) && isTemporary(*place) ? place : std::nullopt;
}

// A statement has one part or several, which hand values on in temporaries. So the next statement begins with
// the first part that needs nothing of those that are passed over.
std::size_t CheckedCode::nextStatement(std::size_t failed) const {
    std::vector<std::int64_t> missing; // temporaries that nobody has set
    const auto readsMissing = [&](const CodeStep &step) {
        const auto place = placeOf(step);
        return place && !setsPlace(step) && std::ranges::count(missing, *place) != 0;
    };
    for (std::size_t part = failed;;) {
        const std::size_t end = partBehind(part), last = end - 1;
        if (const std::size_t way = returnWithin(part, end); way < end) return way;
        const bool isInOtherViewer = part == failed && failed < last && depths[failed] >= VALUE;
        if (isInOtherViewer && setsSystemValue(last, CONTEXT)) return last;
        if (setsSystemValue(last, WINDOW)) {
            const std::size_t behind = behindContext(last);
            return behind < steps.size() && depths[behind] == 0 ? behind : steps.size();
        }
        for (std::size_t i = part; i < end; ++i)
            if (const auto place = temporarySetBy(i)) missing.push_back(*place);

        part = isConditionalJump(steps[last]) ? behindCondition(last) : end;
        if (part == steps.size()) return part;
        const auto next = std::span(steps).subspan(part, partBehind(part) - part);
        if (!temporarySetBy(last) && std::ranges::none_of(next, readsMissing)) return part;
    }
}

CheckedCode checkHandler(const HandlerImage &image, std::size_t size, bool runsInFrame) {
    return std::move(Check(image, size, runsInFrame).result);
}

} // namespace data
