// Calls of routines and handlers. Calculations are calls, too, until they are decoded.
#include "app/runtime/library/text_chunks.h"
#include "app/runtime/machine/decoder_inside.h"
#include "data/builtins.h"

#include <algorithm>

namespace app {

namespace builtin = data::builtin;

void Decoder::callRoutine(const CodeStep &step) {
    const data::Builtin &routine = data::builtins[step.operands[0]];
    if (calculation(routine) || element(routine, step)) return;
    settle();
    const int32_t arguments = placeAt(depth);
    const int32_t next = checked.depths[index + 1];
    const int pushes = step.instruction->pushes;
    const int32_t size = depth + pushes - next;
    const bool isCounted = routine.countedStep != 0;
    if (isCounted && (size < routine.countedBase || (size - routine.countedBase) % routine.countedStep != 0))
        refuse("a call with the wrong size of its arguments");
    if (!isCounted && size != routine.argumentBytes) refuse("a call with the wrong size of its arguments");
    depth -= size;
    const Operation operation = pushes == 0   ? Operation::callRoutine
                                : pushes == 2 ? Operation::callRoutineWord
                                              : Operation::callRoutineLong;
    emitResult(operation, pushes, arguments, size).adapter = machine.routines[routine.slot];
}

// So are the elements of arrays that have one dimension. The array lies on top, then the new element, how
// many numbers there are, and the number.
bool Decoder::element(const data::Builtin &routine, const CodeStep &step) {
    static constexpr struct {
        uint16_t get, set;
        Operation getElement, setElement;
        int size;
    } kinds[] = {
        {builtin::getArrayWord, builtin::setArrayWord, Operation::getWordElement, Operation::setWordElement,
         wordSize},
        {builtin::getArrayDword, builtin::setArrayDword, Operation::getLongElement, Operation::setLongElement,
         4},
        {builtin::getArrayNumber, builtin::setArrayNumber, Operation::getNumberElement,
         Operation::setNumberElement, numberSize},
        {builtin::getArrayValue, builtin::setArrayValue, Operation::getValueElement,
         Operation::setValueElement, valueSize},
    };
    const auto kind = std::ranges::find_if(
        kinds, [&](const auto &kind) { return routine.slot == kind.get || routine.slot == kind.set; });
    if (kind == std::end(kinds)) return false;
    const bool sets = routine.slot == kind->set;
    const int size = depth + step.instruction->pushes - checked.depths[index + 1];
    if (size != routine.countedBase + routine.countedStep) return false;
    // A number is answered by its address, and fetched from there.
    const bool isFetched = !sets && kind->size == numberSize;
    if (isFetched && (!follow({step.opcode(), Opcode::OP_LOAD_INDIRECT}) || jumpsTo[index + 1])) return false;
    const int32_t array = takePlace(valueSize);
    const int32_t item = sets ? takePlace(kind->size) : 0;
    take(wordSize);
    const int32_t number = takePlace(wordSize);
    if (isFetched) skip(1);
    Cell &cell = sets ? emit(kind->setElement, item, array, number)
                      : emitResult(kind->getElement, kind->size, array, number);
    cell.adapter = machine.routines[routine.slot];
    return true;
}

// The operators on numbers are operations of their own.
bool Decoder::calculation(const data::Builtin &routine) {
    switch (routine.slot) {
    case builtin::opPlus: return arithmetic(Operation::add, 2);
    case builtin::opMinus: return arithmetic(Operation::subtract, 2);
    case builtin::opTimes: return arithmetic(Operation::multiply, 2);
    case builtin::opDivide: return arithmetic(Operation::divide, 2);
    case builtin::opDiv: return arithmetic(Operation::divideWhole, 2);
    case builtin::opMod: return arithmetic(Operation::remainder, 2);
    case builtin::increment: return arithmetic(Operation::add, 1);
    case builtin::decrement: return arithmetic(Operation::subtract, 1);
    case builtin::lessNumber:
    case builtin::lessNumberOld: comparison(true); return true;
    case builtin::lessEqualNumber: comparison(false); return true;
    case builtin::lessValue: valueComparison(true); return true;
    case builtin::lessEqualValue: valueComparison(false); return true;
    default: return false;
    }
}

bool Decoder::arithmetic(Operation operation, int operands) {
    // The result goes to where the code has made room for it, directly above the operands.
    const int32_t home = placeAt(depth - wordSize - operands * numberSize);
    if (!takeAddressOf(home)) return false;
    const Operand right = operands == 1 ? Operand{Operand::Kind::integer, 0, 1} : take(numberSize);
    const int32_t left = takePlace(numberSize);
    settleReadersOf(home, numberSize);
    // Next come the operations with an integer, with a real, and with an integer of 4 bytes.
    const int form = right.isPlace()                        ? 0
                     : right.kind == Operand::Kind::integer ? 1
                     : right.kind == Operand::Kind::real    ? 2
                                                            : 3;
    Cell &cell = emit(static_cast<Operation>(static_cast<int>(operation) + form), home, left, right.place);
    if (form == 1)
        cell.integer = static_cast<int32_t>(right.bits);
    else
        cell.bits = right.bits;
    result = {made->cells.size() - 1, home, numberSize};
    return true;
}

// Finding the handler and calling it are separate instructions, but they always come together.
void Decoder::send(const CodeStep &step) {
    MessageSite &site = made->messages.emplace_back();
    size_t kind = 0; // its operand
    switch (step.opcode()) {
    case Opcode::OP_SEND:
        site.isComputed = true;
        site.namePlace = static_cast<int16_t>(takePlace(valueSize));
        break;
    case Opcode::OP_SEND_NUMBERED: site.number = static_cast<uint16_t>(step.operands[1]); break;
    default: readName(site, step.operands[0]); kind = 1;
    }
    site.kind = static_cast<uint8_t>(step.operands[kind]);
    takeReceiver(site);

    const CodeStep &next = checked.steps[index + 1];
    if (next.opcode() == Opcode::OP_FORWARD) {
        site.ownArguments = true;
        skip(1);
    } else if ((next.opcode() == Opcode::OP_PUSH_BYTE || next.opcode() == Opcode::OP_PUSH_WORD) &&
               checked.steps[index + 2].opcode() == Opcode::OP_CALL) {
        site.argumentBytes = static_cast<uint16_t>(next.operands[0]);
        skip(2);
    } else {
        refuse("a message that is not sent");
    }
    checkArguments(site);
    emit(Operation::send, 0, placeAt(depth), dropped).message = &site;
}

void Decoder::callNamed(const CodeStep &step) {
    constexpr int set = 2;
    MessageSite &site = made->messages.emplace_back();
    readName(site, step.operands[0]);
    site.kind = static_cast<uint8_t>(step.operands[1]);
    if (site.kind != 1 && site.kind != set) refuse("a call of an unknown kind");
    takeReceiver(site);
    const int32_t arguments = placeAt(depth);
    if (step.opcode() == Opcode::OP_FORWARD_BY_NAME) {
        site.ownArguments = true;
    } else {
        site.argumentBytes = static_cast<uint16_t>(step.operands[2] + (site.kind == set ? valueSize : 0));
        checkArguments(site);
        depth -= site.argumentBytes;
    }
    const bool answers = site.kind != set;
    emitResult(Operation::callNamed, answers ? valueSize : 0, arguments, answers ? wanted : dropped).message =
        &site;
}

// Where the search begins lies below to whom the message was sent at first. The arguments follow.
void Decoder::takeReceiver(MessageSite &site) {
    site.targetPlace = static_cast<int16_t>(takePlace(valueSize));
    site.receiverPlace = static_cast<int16_t>(takePlace(valueSize));
    settle();
}

void Decoder::readName(MessageSite &site, int64_t offset) {
    if (static_cast<size_t>(offset) + 2 > constants.size()) refuse("a name outside of the handler");
    site.hash = static_cast<uint16_t>(constants[offset] | constants[offset + 1] << 8);
    site.name = textAt(static_cast<size_t>(offset) + 2, constants.size());
}

void Decoder::checkArguments(const MessageSite &site) {
    constexpr int most = 63 * valueSize;
    if (site.argumentBytes > most || site.argumentBytes % valueSize != 0) refuse("too many arguments");
}

// Messages, and routines that may wait for something meanwhile.
bool Decoder::mayRunScripts(const CodeStep &step) const {
    switch (step.opcode()) {
    case Opcode::OP_CALL_BUILTIN_B:
    case Opcode::OP_CALL_BUILTIN_B_WORD:
    case Opcode::OP_CALL_BUILTIN_B_DWORD:
    case Opcode::OP_CALL_BUILTIN_B_DROP:
    case Opcode::OP_CALL_BUILTIN_B_DROP_WORD:
    case Opcode::OP_CALL_BUILTIN_B_DROP_DWORD:
        return !std::ranges::binary_search(machine.quickRoutines, machine.routines[step.operands[0]]);
    case Opcode::OP_CALL:
    case Opcode::OP_CALL_BY_NAME:
    case Opcode::OP_JUMP_FAR: return true;
    default: return false;
    }
}

// What the steps from one on put on top of the stack, to be taken together with what lies there.
auto Decoder::operandFrom(size_t step) const -> ComputedOperand {
    ComputedOperand operand{step};
    while (!jumpsTo[operand.user] && checked.depths[operand.user + 1] > checked.depths[step])
        operand.runsScripts |= mayRunScripts(checked.steps[operand.user++]);
    return operand;
}

// A list of a system variable is the one from before, whatever a handler does to it that computes the number
// of its element.
bool Decoder::mayChangeBeforeItsElementIsTaken() const {
    if (operandOf(0) != engine::valueType::stack || !isOfSystemVariable()) return false;
    const ComputedOperand number = operandFrom(index + 1);
    const CodeStep &user = checked.steps[number.user];
    return number.runsScripts && user.opcode() == Opcode::OP_CALL_BUILTIN_B_DWORD &&
           user.operands[0] == builtin::getListElement;
}

// `item i of x` makes a text of x, finds the item and makes a value of that. One call does all of it.
bool Decoder::beginsChunkOfValue() {
    if (operandOf(0) != engine::valueType::string ||
        !follow({Opcode::OP_VALUE_TO_RAW, Opcode::OP_CHUNK_FROM_STRING}) || jumpsTo[index + 1])
        return false;
    const ComputedOperand number = operandFrom(index + 2);
    const size_t end = number.user;
    if (checked.steps[end].opcode() != Opcode::OP_CHUNK_SELECT || jumpsTo[end] || jumpsTo[end + 1] ||
        checked.steps[end + 1].opcode() != Opcode::OP_CHUNK_TO_STRING)
        return false;
    if (number.runsScripts) ownTop(Operation::ownList);
    chunksOfValues.push_back(end);
    skip(1);
    drop(valueSize - static_cast<int32_t>(sizeof(ChunkRange)));
    return true;
}
bool Decoder::endsChunkOfValue(int32_t kind) {
    if (chunksOfValues.empty() || chunksOfValues.back() != index) return false;
    chunksOfValues.pop_back();
    callWithValue(app::chunksOfValues[kind & 3], Operation::callRoutineLong, wordSize + sizeof(ChunkRange),
                  valueSize);
    return true;
}
// The items of a list are counted without its text.
bool Decoder::itemCountOfValue() {
    const CodeStep &next = checked.steps[index + 1];
    if (operandOf(0) != engine::valueType::string || next.opcode() != Opcode::OP_CALL_BUILTIN_B_WORD ||
        next.operands[0] != builtin::itemcount || jumpsTo[index + 1])
        return false;
    callWithValue(app::itemCountOfValue, Operation::callRoutineWord, valueSize, wordSize);
    return true;
}
// In place of this step and the next one.
void Decoder::callWithValue(Adapter *adapter, Operation operation, int from, int to) {
    settle();
    const int32_t arguments = placeAt(depth);
    depth -= from;
    emitResult(operation, to, arguments, from).adapter = adapter;
    skip(1);
}

void Decoder::chunk(Operation operation, int from, int to, int32_t detail) {
    settle();
    const int32_t place = placeAt(depth);
    depth -= from;
    emitResult(operation, to, place, detail);
}

} // namespace app
