/*
 * Turns the checked stack code of a handler, or of a text that runs in the frame of one, into
 * cells. The constructor has the code checked and measures the frame; decode() then counts what
 * leads to each step, goes through the steps in order, fills in the jumps and joins neighbouring
 * cells. Much of what is pushed makes no cell at first: it waits as an operand until a step takes
 * it or settle() puts it in its place. The methods share index, depth and jumpsTo, and cellOfStep
 * ties the steps to their cells.
 */
#include "app/runtime/machine/decoder.h"

#include "app/runtime/machine/decoder_inside.h"
#include "data/constraint-types.h"
#include "engine/values/value.h"

#include <algorithm>

namespace app {
namespace {

// The chunk instructions below add 2 bytes for a number that they take along, and 4 for a value or
// for the two numbers of a range.
constexpr int chunkSize = sizeof(ChunkRange);

} // namespace

Decoder::Decoder(const Machine &machine, engine::CodeImage &code, const data::HandlerImage &image,
                 size_t size, const HostFrame *host, std::vector<uint16_t> breakpoints)
    : machine(machine), image(image), host(host), checked(data::checkHandler(image, size, host)) {
    // This has to come first: all that follows reads the checked steps, and the last of them is
    // taken without asking whether there is one.
    if (!checked.fault.empty()) throw DecodingFailure{checked.fault, checked.faultOffset};
    const auto *header = reinterpret_cast<const std::byte *>(&image);
    made->image = &code;
    // Offsets in the code count from behind the header, so this is the address that offset 0 has.
    // Far code addresses are made by adding to it.
    made->start = code.start() + static_cast<uint32_t>(header + sizeof image - code.bytes().data());
    made->kind = image.kind;
    made->selfPlace = static_cast<int16_t>(image.targetOffset);
    made->image_ = &image;
    made->size_ = size;
    made->isText_ = host;
    made->breakpoints = std::move(breakpoints);
    made->codeBytes = checked.steps.back().next;
    // nameOffset counts from the header, but offsets in the code from behind it. So the size of
    // the constants is also the offset of the handler's name, and names that the code refers to
    // are looked for before that.
    constants = image.code(image.nameOffset - sizeof image);
    made->name = textAt(constants.size(), size);
    if (host) {
        // A text shares the frame of its host and has no first instructions of its own. Its stack
        // goes on where that of the host has got to.
        made->frameBytes = host->stackStart;
    } else {
        readPrologue();
    }
    // The collector looks through this much below the frame base, so it must cover the deepest
    // stack. 40 bytes of frame and 24 of stack make 64. The limit comes from the cells, which hold
    // places in 16 bits.
    made->room = made->frameBytes + checked.deepest;
    if (made->room > INT16_MAX) refuse("more room is needed than there is", 0);
    constexpr int32_t forMore = 64;
    made->neededRoom = std::max(DecodedHandler::leastRoom, made->room + forMore);
}

std::unique_ptr<DecodedHandler> Decoder::decode() {
    // The labels come first, since the breakpoints are added to the counts that they set up.
    findLabels();
    findBreakpoints();
    for (index = 0; index < checked.steps.size(); ++index) {
        if (jumpsTo[index]) beginBlock();
        // One entry for each step, even if it makes no cell or nothing leads to it. The entries
        // never fall, which the searches by cell rely on. It is taken before the cell of a
        // breakpoint, so that a jump to this step stops there as well.
        made->cellOfStep.push_back(static_cast<uint32_t>(made->cells.size()));
        if (checked.depths[index] < 0) continue; // nothing leads here
        // The check has the last word on the depth. What the methods below do to it matters within
        // one step, or a group that is decoded as one.
        depth = checked.depths[index];
        if ((made->frameBytes + depth) % wordSize != 0) refuse("half a word on the stack");
        if (stopsAt[index]) {
            emit(Operation::callRoutine).adapter = reachBreakpoint;
            // Begins anew behind the stop, so that the step isn't joined with anything from before
            // it.
            beginBlock();
        }
        decodeStep(checked.steps[index]);
    }
    // A jump forward leads to a step that had no cell yet when the jump was made, so the distances
    // wait until here. From cell 10 to a step that begins at cell 4 it is -6.
    for (const Jump &jump : jumps)
        made->cells[jump.cell].jump =
            static_cast<int32_t>(made->cellOfStep[jump.target]) - static_cast<int32_t>(jump.cell);
    // Joining changes operations but moves no cell, so the distances and cellOfStep stay right.
    combineCells();
    return std::move(made);
}

// ---- The frame ----

// Every handler begins with the same instructions, which the interpreter does by itself.
void Decoder::readPrologue() {
    const auto &steps = checked.steps;
    if (steps.size() < 3 || steps[0].opcode() != Opcode::OP_ENTER ||
        steps[1].opcode() != Opcode::OP_ENTER_HEAP_FRAME)
        refuse("not the beginning of a handler", 0);
    made->parameterBytes = static_cast<uint8_t>(steps[0].operands[0]);
    if (made->parameterBytes % valueSize != 0) refuse("half a parameter", 0);
    made->frameBytes = image.valueBytes + image.otherBytes;
    // The frame is made by dropping a negative size: with 8 bytes of values and 12 of others, the
    // third step must drop -20. A handler without a frame may lack that step, and then its own
    // code begins one step earlier.
    const bool reserves = steps[2].opcode() == Opcode::OP_DROP && steps[2].operands[0] == -made->frameBytes;
    if (made->frameBytes && !reserves) refuse("a handler without its frame", 0);
    firstStep = reserves ? 3 : 2;
    const int self = made->selfPlace;
    // Zero passes as it is. Otherwise the value at this place and the 4 bytes below it must both
    // lie in the frame: with 20 bytes, anything from -16 to -4 will do.
    if (self != 0 && (self > -valueSize || self - valueSize < -made->frameBytes))
        refuse("a place outside of the frame", 0);
}

// A place that the code names. The check of a handler knows its frame, that of a text does not.
int32_t Decoder::framePlace(const CodeStep &step, int size) {
    const auto place = static_cast<int32_t>(step.operands[0]);
    constexpr int32_t firstArgument = 8;
    // An item must lie wholly in the host's frame or wholly in its parameters. With 20 bytes of
    // frame and 8 of parameters, one of 4 bytes may begin from -20 to -4 or from 8 to 12; the
    // bytes from 0 to 7 belong to neither.
    if (host && (place + size > 0 || place < -host->handler->frameBytes) &&
        (place < firstArgument || place + size > firstArgument + host->handler->parameterBytes))
        refuse("a place outside of the frame");
    return place;
}

// Counts the jumps to each step rather than just marking it, because a counting loop may swallow a
// jump of its own and must know that it was the single one. Jumps in steps that nothing leads to
// count as well; that can only keep steps from being joined.
void Decoder::findLabels() {
    jumpsTo.resize(checked.steps.size());
    for (size_t i = 0; i < checked.steps.size(); ++i) {
        const CodeStep &step = checked.steps[i];
        const auto &kinds = step.instruction->operands;
        for (size_t k = 0; k < kinds.size(); ++k) {
            if (kinds[k] != data::Operand::rel) continue;
            const size_t target = checked.find(static_cast<size_t>(step.operands[k]));
            if (target < jumpsTo.size()) ++jumpsTo[target];
        }
        if (step.opcode() == Opcode::OP_JUMP_FAR) ++jumpsTo[i + 1]; // the run comes back
    }
}

// Nothing that is done at once goes across a breakpoint, as if something jumped there. Some instructions
// only come together: those of a call, a literal and its place, and the first of each handler. One within
// them counts at their beginning, or behind them.
void Decoder::findBreakpoints() {
    // A breakpoint left inside of a group would keep the handler from being decoded: skip()
    // refuses a step that is jumped to, and a literal needs its offset still waiting as a
    // constant.
    stopsAt.resize(checked.steps.size());
    for (const uint16_t offset : made->breakpoints) {
        size_t step = checked.find(offset);
        const auto isAt = [&](size_t place, Opcode opcode) {
            return place < checked.steps.size() && checked.steps[place].opcode() == opcode;
        };
        // With a send at step 7, its push at 8 and the call at 9, a breakpoint on 8 goes back by
        // one and one on 9 by two, so both stop at 7.
        if (isAt(step + 1, Opcode::OP_CALL)) --step;
        if (isAt(step, Opcode::OP_CALL)) step -= 2;
        if (isAt(step, Opcode::OP_FORWARD) || isAt(step, Opcode::OP_PUSH_LITERAL_4) ||
            isAt(step, Opcode::OP_PUSH_LITERAL_5))
            --step;
        // The first steps make no cells, so a stop there moves to the first step behind them.
        step = std::max(step, firstStep);
        if (step >= checked.steps.size()) continue;
        // Two breakpoints that end up at the same step make one stop.
        stopsAt[step] = true;
        ++jumpsTo[step];
    }
}

// ---- Several cells at once ----

// Puts one operation in place of several that follow each other, when nobody else reads what they hand
// on.
void Decoder::combineCells() {
    // Goes forward, because combined() compares the operations of the cells behind with the plain
    // ones, and these must not be joined yet. It looks two cells ahead, so the last two stay as
    // they are.
    for (size_t i = 0; i + 2 < made->cells.size(); ++i) made->cells[i].operation = combined(i);
}

// Answers the operation for the first cell, which then stands for the following ones too. Those
// keep their operands, and a jump to one of them still finds a whole cell. What is handed on
// between them must be gone afterwards, since a joined operation need not write it.
Operation Decoder::combined(size_t index) const {
    const Cell &first = made->cells[index], &second = made->cells[index + 1], &third = made->cells[index + 2];
    switch (first.operation) {
    case Operation::pushSystemValue:
        if (first.c == systemValue::self && second.operation == first.operation &&
            second.c == systemValue::target)
            return Operation::pushSelfAndTarget;
        break;
    case Operation::wordFromLong:
        if (second.operation == Operation::copyLong) return Operation::keepIndexAndArray;
        // The word is the number of the element here. The element itself has 4 bytes and may come
        // to lie over it, which also counts as gone.
        if (second.operation == Operation::getLongElement && second.c == first.a &&
            isGoneBehind(index + 1, first.a, 4))
            return Operation::elementByLong;
        break;
    case Operation::numberFromLong:
        // The sum of two longs that becomes a long again: both the converted left side and the sum
        // are numbers in between, so neither may be read later.
        if (second.operation == Operation::addLong && second.b == first.a &&
            third.operation == Operation::longFromNumber && third.b == second.a &&
            isGoneBehind(index + 2, first.a, 4) && isGoneBehind(index + 2, second.a, 4))
            return Operation::addLongs;
        break;
    case Operation::numberFromValue:
        // Counts from one group of jumps into the other, so both must stand in the same order in
        // operations.inc. The size is 0 because a jump has no result that could cover the number.
        if (second.operation >= Operation::jumpIfBelow && second.operation <= Operation::jumpIfNotBelow &&
            second.b == first.a && isGoneBehind(index + 1, first.a, 0))
            return static_cast<Operation>(static_cast<int>(Operation::jumpIfValueBelow) +
                                          static_cast<int>(second.operation) -
                                          static_cast<int>(Operation::jumpIfBelow));
        // The converted value must be the right side alone. In a sum of the number with itself it
        // would be needed on the left as well.
        if (second.operation != Operation::add || second.c != first.a || second.b == first.a) break;
        // Three cells are tried before two. If the sum doesn't become a value at once, or
        // something in between is still needed, the first two may yet be joined.
        if (third.operation == Operation::valueFromNumber && third.b == second.a &&
            isGoneBehind(index + 2, first.a, valueSize) && isGoneBehind(index + 2, second.a, valueSize))
            return Operation::addValues;
        if (isGoneBehind(index + 1, first.a, numberSize)) return Operation::addValue;
        break;
    default: break;
    }
    return first.operation;
}

// Whether a place of the stack is free again when a cell has run, or taken by its result of this size.
bool Decoder::isGoneBehind(size_t index, int32_t place, int32_t size) const {
    const int32_t result = made->cells[index].a;
    // The result has written over it. One of 4 bytes at -30 covers the places from -30 to -27.
    if (place >= result && place < result + size) return true;
    // The first step that begins behind this cell tells what is left on the stack. If there is
    // none, or nothing leads to it, the answer is no, and the cells stay apart.
    const auto next = std::ranges::lower_bound(made->cellOfStep, static_cast<uint32_t>(index + 1));
    if (next == made->cellOfStep.end()) return false;
    const int32_t left = checked.depths[static_cast<size_t>(next - made->cellOfStep.begin())];
    // The stack grows downwards: if its top is at -26 then, a number at -30 is gone and one at -26
    // is not. Variables lie above the stack, so they count as kept.
    return left >= 0 && place < placeAt(left);
}

// ---- Instructions ----

void Decoder::decodeStep(const CodeStep &step) {
    const auto operand = [&](int i) { return static_cast<int32_t>(step.operands[i]); };
    // Jumps name offsets in the code; from here on they are indexes of steps.
    const auto target = [&](int i) { return checked.find(static_cast<size_t>(step.operands[i])); };
    switch (step.opcode()) {
    case Opcode::OP_ENTER:
    case Opcode::OP_ENTER_HEAP_FRAME: return;

    // A byte fills a whole word of the stack, so it can't wait as a plain reading of its variable
    // like the larger ones.
    case Opcode::OP_PUSH_LOCAL_BYTE: emitResult(Operation::copyByte, 2, framePlace(step, 1)); return;
    case Opcode::OP_PUSH_LOCAL_WORD: return pushLocal(step, 2);
    case Opcode::OP_PUSH_LOCAL_DWORD:
        if (!countingLoopWithCare()) pushLocal(step, 4);
        return;
    case Opcode::OP_PUSH_LOCAL_QWORD: return pushLocal(step, 8);
    case Opcode::OP_PUSH_LOCAL_NUMBER: return pushLocal(step, numberSize);
    case Opcode::OP_PUSH_BYTE:
    case Opcode::OP_PUSH_WORD: return pushConstant(static_cast<uint16_t>(operand(0)), 2);
    case Opcode::OP_PUSH_DWORD: return pushConstant(static_cast<uint32_t>(operand(0)), 4);
    case Opcode::OP_PUSH_QWORD: return pushConstant(static_cast<uint64_t>(step.operands[0]), 8);
    case Opcode::OP_PUSH_NUMBER_BYTE:
    case Opcode::OP_PUSH_NUMBER_WORD:
    case Opcode::OP_PUSH_NUMBER_DWORD:
        // Kept as an integer, so that a calculation or comparison can take it into its own cell. A
        // negative one passes through 32 bits without a sign and is turned back there: -1 waits as
        // 0xFFFFFFFF.
        return push({Operand::Kind::integer, 0, static_cast<uint32_t>(operand(0))}, numberSize);
    case Opcode::OP_PUSH_CODE_NEAR: return pushConstant(static_cast<uint16_t>(operand(0)), 2);
    case Opcode::OP_PUSH_CODE_FAR:
    case Opcode::OP_PUSH_RESUME_FAR:
        return pushConstant((made->start + static_cast<uint32_t>(operand(0))).value, 4);
    case Opcode::OP_PUSH_RESUME_OFFSET: return pushConstant(static_cast<uint16_t>(operand(0)), 2);
    case Opcode::OP_PUSH_LOCAL_ADDR_NEAR: return push({Operand::Kind::address, operand(0)}, 2);
    // Counts from the top of the stack as it is before this push. Calculations get the place for
    // their result this way, and take the address without a cell for it.
    case Opcode::OP_PUSH_STACK_ADDR_NEAR:
        return push({Operand::Kind::address, placeAt(depth) + operand(0)}, 2);
    case Opcode::OP_PUSH_LOCAL_ADDR_FAR: emitResult(Operation::farAddress, 4, operand(0)); return;

    case Opcode::OP_POP_LOCAL_BYTE: {
        const int32_t from = takePlace(2), to = framePlace(step, 1);
        // An earlier push of this variable may still be waiting to read it. It means the old
        // content, so it must be copied before the new one is stored.
        settleReadersOf(to, 1);
        emit(Operation::storeByte, to, from);
        return;
    }
    case Opcode::OP_POP_LOCAL_WORD: return popTo(framePlace(step, 2), 2);
    case Opcode::OP_POP_LOCAL_DWORD: return popTo(framePlace(step, 4), 4);
    case Opcode::OP_POP_LOCAL_QWORD: return popTo(framePlace(step, 8), 8);
    case Opcode::OP_POP_LOCAL_NUMBER: return popTo(framePlace(step, numberSize), numberSize);
    case Opcode::OP_POP_LOCAL_VALUE: ownTop(Operation::ownList); return popTo(framePlace(step, 4), 4);

    case Opcode::OP_DROP:
        // Only the third step of a handler can make the frame. A text has no such beginning, so
        // the same instruction is an ordinary one there.
        if (index != 2 || host || -operand(0) != made->frameBytes)
            drop(operand(0)); // else it makes the frame
        return;
    case Opcode::OP_DUP: return copyTop(operand(0));
    case Opcode::OP_NIP: {
        // Takes both values and puts the upper one back where the lower one was: with the lower at
        // -24 and the upper at -28, it copies from -28 to -24.
        const int32_t top = takePlace(valueSize);
        take(valueSize);
        settle();
        emitResult(Operation::copyLong, valueSize, top);
        return;
    }
    case Opcode::OP_LOAD_INDIRECT: {
        // Types other than these two are fetched as a number of full size.
        const int size = operand(0) == engine::valueType::double_     ? 8
                         : operand(0) == data::constraintType::float_ ? 4
                                                                      : numberSize;
        const int32_t from = takePlace(2);
        emitResult(Operation::loadIndirect, size, from, size);
        return;
    }

    case Opcode::OP_JUMP:
        // A jump to the next step needs no cell, but other ways may meet there, so everything must
        // be in its place.
        if (target(0) == index + 1) return settle();
        // Leaves at once instead of jumping to a step that leaves. The index is compared first,
        // since a target may have no step.
        if (target(0) < checked.steps.size() &&
            checked.steps[target(0)].opcode() == Opcode::OP_LEAVE_RETURN_VALUE)
            return leaveWithValue();
        settle();
        return emitJump(Operation::jump, 0, 0, target(0));
    case Opcode::OP_JUMP_IF_TRUE: return jumpIf(true, target(0));
    case Opcode::OP_JUMP_IF_FALSE: return jumpIf(false, target(0));
    case Opcode::OP_JUMP_IF_BOTH_ZERO:
    case Opcode::OP_JUMP_IF_BOTH_NONZERO:
    case Opcode::OP_JUMP_IF_NONZERO_KEEP: return jumpIfLong(step.opcode(), target(0));
    case Opcode::OP_JUMP_FAR: return jumpElsewhere(Operation::jumpFar, 4);
    case Opcode::OP_JUMP_HANDLER_OFFSET: return jumpElsewhere(Operation::jumpToOffset, 2);
    case Opcode::OP_JUMP_VIA_VARIABLE: return jumpElsewhere(Operation::jumpThrough, 4);

    case Opcode::OP_CALL_BUILTIN_B:
    case Opcode::OP_CALL_BUILTIN_B_WORD:
    case Opcode::OP_CALL_BUILTIN_B_DWORD:
    case Opcode::OP_CALL_BUILTIN_B_DROP:
    case Opcode::OP_CALL_BUILTIN_B_DROP_WORD:
    case Opcode::OP_CALL_BUILTIN_B_DROP_DWORD: return callRoutine(step);
    case Opcode::OP_SEND:
    case Opcode::OP_SEND_NUMBERED:
    case Opcode::OP_SEND_BY_NAME:
    case Opcode::OP_SEND_BY_NAME_NOTIFY: return send(step);
    case Opcode::OP_CALL_BY_NAME:
    case Opcode::OP_FORWARD_BY_NAME: return callNamed(step);

    case Opcode::OP_LEAVE_RETURN:
        settle();
        emit(Operation::leave);
        return;
    case Opcode::OP_LEAVE_RETURN_VALUE: return leaveWithValue();

    case Opcode::OP_INC_DWORD: {
        const int32_t from = takePlace(4);
        emitResult(Operation::stepLong, 4, from).integer = 1;
        return;
    }
    case Opcode::OP_INC_LOCAL_DWORD:
        // Both ways below change the variable where it is, so a push that still waits for its old
        // number has to be copied first.
        settleReadersOf(framePlace(step, 4), 4);
        if (countingLoop()) return;
        emit(Operation::stepLong, operand(0), operand(0)).integer = 1;
        return;
    case Opcode::OP_GE_DWORD: {
        // The top is the left side: after pushing i and then the limit, this asks whether limit >=
        // i. With both at 3 that holds, and a loop goes on.
        const int32_t a = takePlace(4), b = takePlace(4);
        if (const auto jump = jumpBehind())
            return emitJump(jump->when ? Operation::jumpIfNotLessLong : Operation::jumpIfLessLong, a, b,
                            jump->target);
        emitResult(Operation::notLessLong, 2, a, b);
        return;
    }

    case Opcode::OP_NUMBER_TO_VALUE: return numberToValue();
    case Opcode::OP_DOUBLE_TO_VALUE: return convert(Operation::valueFromReal, 8, 4, 0);
    case Opcode::OP_RAW8_TO_VALUE: return convert(Operation::valueFromByte, 2, 4, operand(0));
    case Opcode::OP_RAW16_TO_VALUE: return convert(Operation::valueFromWord, 2, 4, operand(0));
    case Opcode::OP_RAW32_TO_VALUE: return convert(Operation::valueFromLong, 4, 4, operand(0));
    case Opcode::OP_COERCE:
        convert(isOfSystemVariable() ? Operation::coerceVariable : Operation::coerce, 4, 4, operand(0));
        // Comes after the conversion, as it works on the result of that.
        if (mayChangeBeforeItsElementIsTaken()) ownTop(Operation::ownList);
        return;
    case Opcode::OP_VALUE_TO_RAW:
        // Both attempts change nothing when they answer no, so the next one starts from the same
        // state.
        if (!beginsChunkOfValue() && !itemCountOfValue()) valueToRaw(operand(0));
        return;
    case Opcode::OP_CONVERT_NUMBER: return convertNumber(operand(0));
    case Opcode::OP_PUSH_LITERAL_4: return literal(engine::valueType::handlerText);
    case Opcode::OP_PUSH_LITERAL_5: return literal(engine::valueType::handlerReal);
    case Opcode::OP_OWN_LITERAL: return convert(Operation::ownLiteral, 4, 4, 0);
    case Opcode::OP_OWN_IF_TYPE16: return ownTop(Operation::ownList);
    case Opcode::OP_OWN_PERSISTENT: return ownTop(Operation::ownValue);
    case Opcode::OP_REJECT_TYPE17:
        // The call in front can refuse an array by itself: its answer changes from wanted to
        // wantedButNoArray, and this step makes no cell.
        if (Cell *const call = earlierCell(1); call && call->operation == Operation::callNamed) {
            call->c = wantedButNoArray;
            return;
        }
        return convert(Operation::rejectArray, 4, 4, 0);

    case Opcode::OP_PUSH_SYSVALUE:
        if (operand(0) > 9) refuse("no such system value");
        emitResult(Operation::pushSystemValue, 4, 0, operand(0));
        return;
    case Opcode::OP_POP_SYSVALUE: {
        if (operand(0) > 9) refuse("no such system value");
        const int32_t from = takePlace(4);
        settle();
        emit(Operation::popSystemValue, 0, from, operand(0));
        return;
    }
    case Opcode::OP_GET_SYSVAR:
    case Opcode::OP_GET_SYSVAR_OUTER: {
        // The form for an outer handler has one more operand before the offset of the name.
        VariableSite &site = variableSite(operand(step.opcode() == Opcode::OP_GET_SYSVAR ? 1 : 2));
        emitResult(Operation::getVariable, 4).variable = &site;
        return;
    }
    case Opcode::OP_SET_SYSVAR:
    case Opcode::OP_SET_SYSVAR_OUTER: {
        VariableSite &site = variableSite(operand(step.opcode() == Opcode::OP_SET_SYSVAR ? 1 : 2));
        const int32_t from = takePlace(4);
        settle();
        emit(Operation::setVariable, 0, from).variable = &site;
        return;
    }

    case Opcode::OP_PUSH_OUTER_WORD: return pushOuter(step, 2);
    case Opcode::OP_PUSH_OUTER_DWORD: return pushOuter(step, 4);
    case Opcode::OP_PUSH_OUTER_QWORD: return pushOuter(step, 8);
    case Opcode::OP_PUSH_OUTER_NUMBER: return pushOuter(step, numberSize);
    case Opcode::OP_POP_OUTER_WORD: return popOuter(step, 2);
    case Opcode::OP_POP_OUTER_DWORD: return popOuter(step, 4);
    case Opcode::OP_POP_OUTER_QWORD: return popOuter(step, 8);
    case Opcode::OP_POP_OUTER_NUMBER: return popOuter(step, numberSize);
    case Opcode::OP_POP_OUTER_VALUE: ownTop(Operation::ownList); return popOuter(step, 4);

    case Opcode::OP_CHUNK_FROM_STRING: return chunk(Operation::wholeText, 4, chunkSize, 0);
    case Opcode::OP_CHUNK_SELECT:
        if (!endsChunkOfValue(operand(0)))
            chunk(Operation::selectChunk, chunkSize + 2, chunkSize, operand(0));
        return;
    case Opcode::OP_CHUNK_SELECT_RANGE:
        // The flag lies above the kind, so both fit into one field: kind 2 becomes 0x102. The two
        // numbers take 2 bytes each.
        return chunk(Operation::selectChunk, chunkSize + 4, chunkSize, operand(0) | chunkRange);
    case Opcode::OP_CHUNK_TO_STRING: return chunk(Operation::chunkText, chunkSize, 4, 0);
    case Opcode::OP_CHUNK_OP_55: return chunk(Operation::putChunk, chunkSize + 4, 4, operand(0));
    case Opcode::OP_CHUNK_FROM_CONTAINER: return chunk(Operation::wholeObjectText, 4, chunkSize, 0);
    case Opcode::OP_CHUNK_COUNT:
        return chunk(Operation::selectObjectChunk, chunkSize + 2, chunkSize, operand(0));
    case Opcode::OP_CHUNK_OP_54:
        return chunk(Operation::selectObjectChunk, chunkSize + 4, chunkSize, operand(0) | chunkRange);
    case Opcode::OP_CHUNK_TEXT_VALUE: return chunk(Operation::objectChunkText, chunkSize, 4, 0);
    case Opcode::OP_CHUNK_OP_56: {
        settle();
        // The place is that of the top before anything is taken, where the operation finds its
        // arguments. There is no result, unlike with chunk().
        const int32_t place = placeAt(depth);
        depth -= chunkSize + 4;
        emit(Operation::putObjectChunk, 0, place, operand(0));
        return;
    }
    case Opcode::OP_CHUNK_OP_110: return chunk(Operation::selectedText, 0, chunkSize, 0);
    default: refuse("an instruction that handlers can't have");
    }
}

// ---- Groups of instructions ----

void Decoder::leaveWithValue() {
    const int32_t from = takePlace(valueSize);
    settle();
    emit(Operation::leaveValue, 0, from);
}

// Makes no cell: the step that takes the item reads the variable directly. So whatever writes to a
// variable must first call settleReadersOf for it.
void Decoder::pushLocal(const CodeStep &step, int size) {
    push({Operand::Kind::place, framePlace(step, size)}, size);
}

// One item becomes another one.
void Decoder::convert(Operation operation, int from, int to, int32_t type) {
    // This may be the place of a variable. The result goes onto the stack in either case, so the
    // variable keeps what it has.
    const int32_t place = takePlace(from);
    emitResult(operation, to, place, type);
}

// Whether the item on the stack is what a system variable holds.
bool Decoder::isOfSystemVariable() const {
    const Opcode before = checked.steps[index - 1].opcode();
    return before == Opcode::OP_GET_SYSVAR || before == Opcode::OP_GET_SYSVAR_OUTER;
}

void Decoder::valueToRaw(int32_t type) {
    // The size depends on the type, and the check has worked it out: from depth 12 to 18, a value
    // of 4 bytes has become 10. If nothing leads to the next step there is no depth to go by, and
    // the size is 0.
    const int size = checked.depths[index + 1] >= 0 ? checked.depths[index + 1] - depth + valueSize : 0;
    const Operation operation = type == data::constraintType::number ? Operation::numberFromValue
                                : type == engine::valueType::string  ? Operation::textFromValue
                                                                     : Operation::toRaw;
    convert(operation, valueSize, size, type);
}

// `x + 1` of a value is again one, most often.
void Decoder::numberToValue() {
    // Looks back for a value made a number and then a whole number added to it or taken from it.
    // With this step, these become one addToValue.
    Cell *const sum = earlierCell(1), *const number = earlierCell(2);
    const bool adds =
        sum && number && result.place == placeAt(depth) && result.size == numberSize &&
        (sum->operation == Operation::addInteger || sum->operation == Operation::subtractInteger);
    // The number itself is gone then. It may have been kept in a variable before.
    if (!adds || number->operation != Operation::numberFromValue || number->a != sum->b ||
        number->a != placeAt(depth + numberSize) || sum->integer == INT32_MIN ||
        isAwaited(number->a, numberSize))
        return convert(Operation::valueFromNumber, numberSize, valueSize, 0);
    // Read before the cells are cut off, because both pointers lead to cells that are gone
    // afterwards. For `x - 3` the amount is -3.
    const int32_t value = number->b;
    const int32_t amount = sum->operation == Operation::addInteger ? sum->integer : -sum->integer;
    made->cells.resize(made->cells.size() - 2);
    const auto last = static_cast<uint32_t>(made->cells.size());
    // Steps that pointed behind the removed cells now belong to the new one. If cells 10 and 11
    // go, entries of 11 and 12 become 10. As the entries never fall, the way back can stop at the
    // first that fits.
    for (auto step = made->cellOfStep.rbegin(); *step > last; ++step) *step = last;
    take(numberSize);
    emitResult(Operation::addToValue, valueSize, value).integer = amount;
}

void Decoder::convertNumber(int32_t code) {
    // The two low digits are sizes in words, the source before the target: 0x8025 makes 4 bytes
    // into 10, and 0x52 makes 10 into 4.
    const int from = 2 * (code >> 4 & 15), to = 2 * (code & 15);
    constexpr int longToNumber = 0x8025, longToWord = 0x8021, numberToLong = 0x52, signs = 0x0300;
    if ((code & ~signs) != longToNumber)
        return convert((code & ~signs) == longToWord   ? Operation::wordFromLong
                       : (code & 0xFF) == numberToLong ? Operation::longFromNumber
                                                       : Operation::convertNumber,
                       from, to, code);
    // A long that becomes a number isn't converted yet. A constant turns into an integer and a
    // place is marked as that of a long, so that a calculation can use either directly.
    const Operand operand = take(from);
    if (operand.kind == Operand::Kind::constant)
        return push({Operand::Kind::integer, 0, operand.bits}, numberSize);
    push({Operand::Kind::longPlace, operand.place}, numberSize);
}

void Decoder::literal(engine::TypeCode type) {
    const Operand offset = take(2);
    // The offset must still be waiting as a constant, since it goes into the cell together with
    // the type. If it had been put on the stack, it would be known only during the run.
    if (offset.kind != Operand::Kind::constant) refuse("a literal without its place");
    emitResult(Operation::literal, valueSize).bits =
        engine::Value(type, static_cast<uint16_t>(offset.bits)).word;
}

VariableSite &Decoder::variableSite(int32_t offset) {
    // For a record at offset 10, the kind is byte 10 and the name begins at 15.
    constexpr int recordSize = 5; // the kind of the first value, a hash
    if (static_cast<size_t>(offset) + recordSize > constants.size()) refuse("a name outside of the handler");
    // Cells keep pointers to these sites, so the container must leave them where they are when it
    // grows.
    made->variables.push_back({constants[offset], textAt(offset + recordSize, constants.size())});
    return made->variables.back();
}

// ---- Places beside the frame ----

int32_t Decoder::outerPlace(const CodeStep &step, int size) {
    const int64_t place = step.operands[1];
    // Only texts have such storage. With 12 bytes of it, an item of 4 may begin at 8 at the
    // latest.
    if (!host || place < 0 || place + size > host->storageSize) refuse("a place outside of the frame");
    return static_cast<int32_t>(place);
}

void Decoder::pushOuter(const CodeStep &step, int size) {
    // The size is given twice: once for the room on the stack, and once in the cell for the
    // interpreter.
    emitResult(Operation::loadOuter, size, outerPlace(step, size), size);
}

void Decoder::popOuter(const CodeStep &step, int size) {
    const int32_t from = takePlace(size);
    emit(Operation::storeOuter, outerPlace(step, size), from, size);
}

// The next steps belong to this one.
void Decoder::skip(size_t count) {
    for (; count > 0; --count) {
        // Moves index along, so that decode() goes on behind the group. The skipped steps get
        // entries as well; if the caller emits its cell afterwards, they share that one.
        if (jumpsTo[++index]) refuse("a jump into a call");
        made->cellOfStep.push_back(static_cast<uint32_t>(made->cells.size()));
    }
}

size_t DecodedHandler::stepOfCell(const Cell *cell) const {
    // Steps without a cell of their own stand before the one that has it.
    const auto behind = std::ranges::upper_bound(cellOfStep, static_cast<uint32_t>(cell - cells.data()));
    // With the entries 0, 0, 1, 3, cell 0 belongs to step 1, and cells 1 and 2 both belong to step
    // 2.
    return static_cast<size_t>(behind - cellOfStep.begin()) - 1;
}

const data::CheckedCode &DecodedHandler::stored() const {
    // The result of the first check went away with the decoder. It is made again when somebody
    // asks, and then kept, so the image must live as long as this handler.
    if (!stored_) stored_ = std::make_unique<data::CheckedCode>(data::checkHandler(*image_, size_, isText_));
    return *stored_;
}

std::unique_ptr<DecodedHandler> decode(const Machine &machine, engine::CodeImage &code,
                                       const data::HandlerImage &image, size_t size, const HostFrame *host,
                                       std::vector<uint16_t> breakpoints) {
    // A decoder serves once, because decode() hands over the handler that it has built.
    return Decoder(machine, code, image, size, host, std::move(breakpoints)).decode();
}

} // namespace app
