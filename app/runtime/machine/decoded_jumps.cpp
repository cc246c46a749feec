// Jumps, and the comparisons that decide on them: both together are one cell.
#include "app/runtime/machine/decoder_inside.h"

namespace app {

void Decoder::jumpIf(bool when, size_t target) {
    const int32_t from = takePlace(wordSize);
    settle();
    emitJump(when ? Operation::jumpIfTrue : Operation::jumpIfFalse, from, 0, target);
}

auto Decoder::jumpBehind() -> std::optional<ConditionalJump> {
    const CodeStep &next = checked.steps[index + 1];
    const bool when = next.opcode() == Opcode::OP_JUMP_IF_TRUE;
    if ((!when && next.opcode() != Opcode::OP_JUMP_IF_FALSE) || jumpsTo[index + 1]) return std::nullopt;
    settle();
    skip(1);
    return ConditionalJump{when, checked.find(static_cast<size_t>(next.operands[0]))};
}

// a < b or a <= b
void Decoder::comparison(bool isStrict) {
    const Operand right = take(numberSize);
    const int32_t rightHome = placeAt(depth + numberSize);
    const Operand left = take(numberSize);
    const int32_t leftHome = placeAt(depth + numberSize);
    const auto jump = jumpBehind();
    const bool isRight = right.kind == Operand::Kind::integer && left.isPlace();
    const bool isLeft = left.kind == Operand::Kind::integer && right.isPlace();
    if (jump && (isRight || isLeft)) {
        // By the side of the integer, by a <= b or a < b, and by when to jump.
        static constexpr Operation operations[2][2][2] = {
            {{Operation::jumpIfBelow, Operation::jumpIfNotBelow},
             {Operation::jumpIfNotAbove, Operation::jumpIfAbove}},
            {{Operation::jumpIfAbove, Operation::jumpIfNotAbove},
             {Operation::jumpIfNotBelow, Operation::jumpIfBelow}}};
        emitJump(operations[isRight][isStrict][jump->when], isRight ? left.place : right.place, 0,
                 jump->target);
        made->cells.back().integer = static_cast<int32_t>(isRight ? right.bits : left.bits);
        return;
    }
    const int32_t a = inPlace(left, leftHome, numberSize), b = inPlace(right, rightHome, numberSize);
    if (!jump) {
        emitResult(isStrict ? Operation::less : Operation::lessEqual, wordSize, a, b);
    } else { // "not a < b" is "b <= a"
        emitJump(isStrict == jump->when ? Operation::jumpIfLess : Operation::jumpIfLessEqual,
                 jump->when ? a : b, jump->when ? b : a, jump->target);
    }
}

// The same with values of any type.
void Decoder::valueComparison(bool isStrict) {
    const int32_t b = takePlace(valueSize), a = takePlace(valueSize);
    if (const auto jump = jumpBehind())
        emitJump(isStrict == jump->when ? Operation::jumpIfLessValue : Operation::jumpIfLessEqualValue,
                 jump->when ? a : b, jump->when ? b : a, jump->target);
    else
        emitResult(isStrict ? Operation::lessValue : Operation::lessEqualValue, wordSize, a, b);
}

// The end of a counting loop: the variable goes up, and the loop goes on while it is not above the limit.
bool Decoder::countingLoop() {
    if (!follow({Opcode::OP_INC_LOCAL_DWORD, Opcode::OP_PUSH_LOCAL_DWORD, Opcode::OP_PUSH_LOCAL_DWORD,
                 Opcode::OP_GE_DWORD, Opcode::OP_JUMP_IF_TRUE}) ||
        operandOf(1) != operandOf(0) || operandOf(2) == operandOf(0))
        return false;
    for (size_t i = 1; i <= 4; ++i)
        if (jumpsTo[index + i]) return false;
    return countUp(0, 2, 4, 4);
}

// The same where the variable could run past the range: it is compared before it goes up.
bool Decoder::countingLoopWithCare() {
    if (!follow({Opcode::OP_PUSH_LOCAL_DWORD, Opcode::OP_PUSH_LOCAL_DWORD, Opcode::OP_GE_DWORD,
                 Opcode::OP_JUMP_IF_TRUE, Opcode::OP_INC_LOCAL_DWORD, Opcode::OP_JUMP,
                 Opcode::OP_INC_LOCAL_DWORD}) ||
        operandOf(1) == operandOf(0) || operandOf(4) != operandOf(1) || operandOf(6) != operandOf(1) ||
        checked.find(static_cast<size_t>(operandOf(3))) != index + 6 || jumpsTo[index + 6] != 1)
        return false;
    for (size_t i = 1; i <= 5; ++i)
        if (jumpsTo[index + i]) return false;
    jumpsTo[index + 6] = 0;
    return countUp(1, 0, 5, 6);
}

// The steps that name the variable, the limit and the loop, and how many more belong to this one.
bool Decoder::countUp(size_t variable, size_t limit, size_t loop, size_t more) {
    const int32_t a = framePlace(checked.steps[index + variable], 4);
    const int32_t b = framePlace(checked.steps[index + limit], 4);
    const auto target = static_cast<size_t>(operandOf(loop));
    settle();
    skip(more);
    emit(Operation::countUp, a, b);
    jumps.push_back({made->cells.size() - 1, checked.find(target)});
    return true;
}

void Decoder::jumpIfLong(Opcode opcode, size_t target) {
    const int32_t place = takePlace(4);
    settle();
    if (opcode == Opcode::OP_JUMP_IF_BOTH_ZERO) return emitJump(Operation::jumpIfZero, place, 0, target);
    if (opcode == Opcode::OP_JUMP_IF_BOTH_NONZERO) return emitJump(Operation::jumpIfBoth, place, 0, target);
    // The item stays where it belongs.
    const int32_t home = placeAt(depth + 4);
    if (place != home) emit(Operation::copyLong, home, place);
    emitJump(Operation::jumpIfNotZero, home, 0, target);
}

void Decoder::jumpElsewhere(Operation operation, int size) {
    const int32_t from = takePlace(size);
    settle();
    emit(operation, 0, from, depth);
}

} // namespace app
