#include "app/runtime/machine/decoder.h"

#include "app/runtime/machine/cell_writer.h"
#include "app/runtime/machine/machine_inside.h"
#include "data/constraint-types.h"
#include "engine/values/value.h"

#include <algorithm>
#include <cstring>
#include <optional>

namespace app {

using data::CodeStep;
using data::Opcode;

namespace {

constexpr int chunkSize = sizeof(ChunkRange);

} // namespace

class Decoder : CellWriter {
public:
    Decoder(engine::CodeImage &code, const data::HandlerImage &image, size_t size,
            std::span<Adapter *const> routines, const HostFrame *host, std::vector<uint16_t> breakpoints)
        : image(image), routines(routines), host(host), checked(data::checkHandler(image, size, host)) {
        if (!checked.fault.empty()) throw DecodingFailure{checked.fault, checked.faultOffset};
        const auto *header = reinterpret_cast<const std::byte *>(&image);
        made->image = &code;
        made->start = code.start() + static_cast<uint32_t>(header + sizeof image - code.bytes().data());
        made->kind = image.kind;
        made->selfPlace = static_cast<int16_t>(image.targetOffset);
        made->image_ = &image;
        made->size_ = size;
        made->isText_ = host;
        made->breakpoints = std::move(breakpoints);
        made->codeBytes = checked.steps.back().next;
        constants = image.code(image.nameOffset - sizeof image);
        made->name = textAt(constants.size(), size);
        if (host) {
            made->frameBytes = host->stackStart;
        } else {
            readPrologue();
        }
        made->room = made->frameBytes + checked.deepest;
        if (made->room > INT16_MAX) refuse("more room is needed than there is", 0);
        constexpr int32_t forMore = 64;
        made->neededRoom = std::max(DecodedHandler::leastRoom, made->room + forMore);
    }

    std::unique_ptr<DecodedHandler> decode() {
        findLabels();
        findBreakpoints();
        for (index = 0; index < checked.steps.size(); ++index) {
            if (jumpsTo[index]) beginBlock();
            made->cellOfStep.push_back(static_cast<uint32_t>(made->cells.size()));
            if (checked.depths[index] < 0) continue; // nothing leads here
            depth = checked.depths[index];
            if ((made->frameBytes + depth) % wordSize != 0) refuse("half a word on the stack");
            if (stopsAt[index]) {
                emit(Operation::callRoutine).adapter = reachBreakpoint;
                beginBlock();
            }
            decodeStep(checked.steps[index]);
        }
        for (const Jump &jump : jumps)
            made->cells[jump.cell].jump =
                static_cast<int32_t>(made->cellOfStep[jump.target]) - static_cast<int32_t>(jump.cell);
        combineCells();
        return std::move(made);
    }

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

    // Every handler begins with the same instructions, which the interpreter does by itself.
    void readPrologue() {
        const auto &steps = checked.steps;
        if (steps.size() < 3 || steps[0].opcode() != Opcode::OP_ENTER ||
            steps[1].opcode() != Opcode::OP_ENTER_HEAP_FRAME)
            refuse("not the beginning of a handler", 0);
        made->parameterBytes = static_cast<uint8_t>(steps[0].operands[0]);
        if (made->parameterBytes % valueSize != 0) refuse("half a parameter", 0);
        made->frameBytes = image.valueBytes + image.otherBytes;
        const bool reserves =
            steps[2].opcode() == Opcode::OP_DROP && steps[2].operands[0] == -made->frameBytes;
        if (made->frameBytes && !reserves) refuse("a handler without its frame", 0);
        firstStep = reserves ? 3 : 2;
        const int self = made->selfPlace;
        if (self != 0 && (self > -valueSize || self - valueSize < -made->frameBytes))
            refuse("a place outside of the frame", 0);
    }

    // A place that the code names. The check of a handler knows its frame, that of a text does not.
    int32_t framePlace(const CodeStep &step, int size) {
        const auto place = static_cast<int32_t>(step.operands[0]);
        constexpr int32_t firstArgument = 8;
        if (host && (place + size > 0 || place < -host->handler->frameBytes) &&
            (place < firstArgument || place + size > firstArgument + host->handler->parameterBytes))
            refuse("a place outside of the frame");
        return place;
    }

    void findLabels() {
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
    void findBreakpoints() {
        stopsAt.resize(checked.steps.size());
        for (const uint16_t offset : made->breakpoints) {
            size_t step = checked.find(offset);
            const auto isAt = [&](size_t place, Opcode opcode) {
                return place < checked.steps.size() && checked.steps[place].opcode() == opcode;
            };
            if (isAt(step + 1, Opcode::OP_CALL)) --step;
            if (isAt(step, Opcode::OP_CALL)) step -= 2;
            if (isAt(step, Opcode::OP_FORWARD) || isAt(step, Opcode::OP_PUSH_LITERAL_4) ||
                isAt(step, Opcode::OP_PUSH_LITERAL_5))
                --step;
            while (step < firstStep) ++step;
            if (step >= checked.steps.size()) continue;
            stopsAt[step] = true;
            ++jumpsTo[step];
        }
    }

    // ---- Several cells at once ----

    // Puts one operation in place of several that follow each other, when nobody else reads what they hand
    // on.
    void combineCells() {
        for (size_t i = 0; i + 2 < made->cells.size(); ++i) made->cells[i].operation = combined(i);
    }
    Operation combined(size_t index) const {
        const Cell &first = made->cells[index], &second = made->cells[index + 1],
                   &third = made->cells[index + 2];
        switch (first.operation) {
        case Operation::pushSystemValue:
            if (first.c == systemValue::self && second.operation == first.operation &&
                second.c == systemValue::target)
                return Operation::pushSelfAndTarget;
            break;
        case Operation::wordFromLong:
            if (second.operation == Operation::copyLong) return Operation::keepIndexAndArray;
            if (second.operation == Operation::getLongElement && second.c == first.a &&
                isGoneBehind(index + 1, first.a, 4))
                return Operation::elementByLong;
            break;
        case Operation::numberFromLong:
            if (second.operation == Operation::addLong && second.b == first.a &&
                third.operation == Operation::longFromNumber && third.b == second.a &&
                isGoneBehind(index + 2, first.a, 4) && isGoneBehind(index + 2, second.a, 4))
                return Operation::addLongs;
            break;
        case Operation::numberFromValue:
            if (second.operation >= Operation::jumpIfBelow && second.operation <= Operation::jumpIfNotBelow &&
                second.b == first.a && isGoneBehind(index + 1, first.a, 0))
                return static_cast<Operation>(static_cast<int>(Operation::jumpIfValueBelow) +
                                              static_cast<int>(second.operation) -
                                              static_cast<int>(Operation::jumpIfBelow));
            if (second.operation != Operation::add || second.c != first.a || second.b == first.a) break;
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
    bool isGoneBehind(size_t index, int32_t place, int32_t size) const {
        const int32_t result = made->cells[index].a;
        if (place >= result && place < result + size) return true;
        const auto next = std::ranges::lower_bound(made->cellOfStep, static_cast<uint32_t>(index + 1));
        if (next == made->cellOfStep.end()) return false;
        const int32_t left = checked.depths[static_cast<size_t>(next - made->cellOfStep.begin())];
        return left >= 0 && place < placeAt(left);
    }

    // ---- Instructions ----

    void emitJump(Operation operation, int32_t b, int32_t c, size_t target) {
        emit(operation, 0, b, c);
        jumps.push_back({made->cells.size() - 1, target});
    }

    void decodeStep(const CodeStep &step) {
        const auto operand = [&](int i) { return static_cast<int32_t>(step.operands[i]); };
        const auto target = [&](int i) { return checked.find(static_cast<size_t>(step.operands[i])); };
        switch (step.opcode()) {
        case Opcode::OP_ENTER:
        case Opcode::OP_ENTER_HEAP_FRAME: return;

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
            return push({Operand::Kind::integer, 0, static_cast<uint32_t>(operand(0))}, numberSize);
        case Opcode::OP_PUSH_CODE_NEAR: return pushConstant(static_cast<uint16_t>(operand(0)), 2);
        case Opcode::OP_PUSH_CODE_FAR:
        case Opcode::OP_PUSH_RESUME_FAR:
            return pushConstant((made->start + static_cast<uint32_t>(operand(0))).value, 4);
        case Opcode::OP_PUSH_RESUME_OFFSET: return pushConstant(static_cast<uint16_t>(operand(0)), 2);
        case Opcode::OP_PUSH_LOCAL_ADDR_NEAR: return push({Operand::Kind::address, operand(0)}, 2);
        case Opcode::OP_PUSH_STACK_ADDR_NEAR:
            return push({Operand::Kind::address, placeAt(depth) + operand(0)}, 2);
        case Opcode::OP_PUSH_LOCAL_ADDR_FAR: emitResult(Operation::farAddress, 4, operand(0)); return;

        case Opcode::OP_POP_LOCAL_BYTE: {
            const int32_t from = takePlace(2), to = framePlace(step, 1);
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
            if (index != 2 || host || -operand(0) != made->frameBytes)
                drop(operand(0)); // else it makes the frame
            return;
        case Opcode::OP_DUP: return copyTop(operand(0));
        case Opcode::OP_NIP: {
            const int32_t top = takePlace(valueSize);
            take(valueSize);
            settle();
            emitResult(Operation::copyLong, valueSize, top);
            return;
        }
        case Opcode::OP_LOAD_INDIRECT: {
            const int size = operand(0) == 10 ? 8 : operand(0) == 94 ? 4 : numberSize;
            const int32_t from = takePlace(2);
            emitResult(Operation::loadIndirect, size, from, size);
            return;
        }

        case Opcode::OP_JUMP:
            if (target(0) == index + 1) return settle();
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
            settleReadersOf(framePlace(step, 4), 4);
            if (countingLoop()) return;
            emit(Operation::stepLong, operand(0), operand(0)).integer = 1;
            return;
        case Opcode::OP_GE_DWORD: {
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
            return convert(isOfSystemVariable() ? Operation::coerceVariable : Operation::coerce, 4, 4,
                           operand(0));
        case Opcode::OP_VALUE_TO_RAW: return valueToRaw(operand(0));
        case Opcode::OP_CONVERT_NUMBER: return convertNumber(operand(0));
        case Opcode::OP_PUSH_LITERAL_4: return literal(engine::valueType::handlerText);
        case Opcode::OP_PUSH_LITERAL_5: return literal(engine::valueType::handlerReal);
        case Opcode::OP_OWN_LITERAL: return convert(Operation::ownLiteral, 4, 4, 0);
        case Opcode::OP_OWN_IF_TYPE16: return ownTop(Operation::ownList);
        case Opcode::OP_OWN_PERSISTENT: return ownTop(Operation::ownValue);
        case Opcode::OP_REJECT_TYPE17:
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
            return chunk(Operation::selectChunk, chunkSize + 2, chunkSize, operand(0));
        case Opcode::OP_CHUNK_SELECT_RANGE:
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

    void leaveWithValue() {
        const int32_t from = takePlace(valueSize);
        settle();
        emit(Operation::leaveValue, 0, from);
    }

    void pushLocal(const CodeStep &step, int size) {
        push({Operand::Kind::place, framePlace(step, size)}, size);
    }

    void ownTop(Operation operation) { convert(operation, valueSize, valueSize, 0); }

    // One item becomes another one.
    void convert(Operation operation, int from, int to, int32_t type) {
        const int32_t place = takePlace(from);
        emitResult(operation, to, place, type);
    }

    // Whether the item on the stack is what a system variable holds.
    bool isOfSystemVariable() const {
        const Opcode before = checked.steps[index - 1].opcode();
        return before == Opcode::OP_GET_SYSVAR || before == Opcode::OP_GET_SYSVAR_OUTER;
    }

    void valueToRaw(int32_t type) {
        const int size = checked.depths[index + 1] >= 0 ? checked.depths[index + 1] - depth + valueSize : 0;
        const Operation operation = type == data::constraintType::number ? Operation::numberFromValue
                                    : type == engine::valueType::string  ? Operation::textFromValue
                                                                         : Operation::toRaw;
        convert(operation, valueSize, size, type);
    }

    // `x + 1` of a value is again one, most often.
    void numberToValue() {
        Cell *const sum = earlierCell(1), *const number = earlierCell(2);
        const bool adds =
            sum && number && result.place == placeAt(depth) && result.size == numberSize &&
            (sum->operation == Operation::addInteger || sum->operation == Operation::subtractInteger);
        // The number itself is gone then. It may have been kept in a variable before.
        if (!adds || number->operation != Operation::numberFromValue || number->a != sum->b ||
            number->a != placeAt(depth + numberSize) || sum->integer == INT32_MIN ||
            isAwaited(number->a, numberSize))
            return convert(Operation::valueFromNumber, numberSize, valueSize, 0);
        const int32_t value = number->b;
        const int32_t amount = sum->operation == Operation::addInteger ? sum->integer : -sum->integer;
        made->cells.resize(made->cells.size() - 2);
        const auto last = static_cast<uint32_t>(made->cells.size());
        for (auto step = made->cellOfStep.rbegin(); *step > last; ++step) *step = last;
        take(numberSize);
        emitResult(Operation::addToValue, valueSize, value).integer = amount;
    }

    void convertNumber(int32_t code) {
        const int from = 2 * (code >> 4 & 15), to = 2 * (code & 15);
        constexpr int longToNumber = 0x8025, longToWord = 0x8021, numberToLong = 0x52, signs = 0x0300;
        if ((code & ~signs) != longToNumber)
            return convert((code & ~signs) == longToWord   ? Operation::wordFromLong
                           : (code & 0xFF) == numberToLong ? Operation::longFromNumber
                                                           : Operation::convertNumber,
                           from, to, code);
        const Operand operand = take(from);
        if (operand.kind == Operand::Kind::constant)
            return push({Operand::Kind::integer, 0, operand.bits}, numberSize);
        push({Operand::Kind::longPlace, operand.place}, numberSize);
    }

    void literal(engine::TypeCode type) {
        const Operand offset = take(2);
        if (offset.kind != Operand::Kind::constant) refuse("a literal without its place");
        emitResult(Operation::literal, valueSize).bits =
            engine::Value(type, static_cast<uint16_t>(offset.bits)).word;
    }

    VariableSite &variableSite(int32_t offset) {
        constexpr int recordSize = 5; // the kind of the first value, a hash
        if (static_cast<size_t>(offset) + recordSize > constants.size())
            refuse("a name outside of the handler");
        made->variables.push_back({constants[offset], textAt(offset + recordSize, constants.size())});
        return made->variables.back();
    }

    // ---- Places beside the frame ----

    int32_t outerPlace(const CodeStep &step, int size) {
        const int64_t place = step.operands[1];
        if (!host || place < 0 || place + size > host->storageSize) refuse("a place outside of the frame");
        return static_cast<int32_t>(place);
    }
    void pushOuter(const CodeStep &step, int size) {
        emitResult(Operation::loadOuter, size, outerPlace(step, size), size);
    }
    void popOuter(const CodeStep &step, int size) {
        const int32_t from = takePlace(size);
        emit(Operation::storeOuter, outerPlace(step, size), from, size);
    }

    // ---- Jumps ----

    void jumpIf(bool when, size_t target) {
        const int32_t from = takePlace(wordSize);
        settle();
        emitJump(when ? Operation::jumpIfTrue : Operation::jumpIfFalse, from, 0, target);
    }

    // The jump that waits for a comparison. It becomes a part of it.
    struct ConditionalJump {
        bool when;
        size_t target;
    };
    std::optional<ConditionalJump> jumpBehind() {
        const CodeStep &next = checked.steps[index + 1];
        const bool when = next.opcode() == Opcode::OP_JUMP_IF_TRUE;
        if ((!when && next.opcode() != Opcode::OP_JUMP_IF_FALSE) || jumpsTo[index + 1]) return std::nullopt;
        settle();
        skip(1);
        return ConditionalJump{when, checked.find(static_cast<size_t>(next.operands[0]))};
    }

    // a < b or a <= b
    void comparison(bool isStrict) {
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
    void valueComparison(bool isStrict) {
        const int32_t b = takePlace(valueSize), a = takePlace(valueSize);
        if (const auto jump = jumpBehind())
            emitJump(isStrict == jump->when ? Operation::jumpIfLessValue : Operation::jumpIfLessEqualValue,
                     jump->when ? a : b, jump->when ? b : a, jump->target);
        else
            emitResult(isStrict ? Operation::lessValue : Operation::lessEqualValue, wordSize, a, b);
    }

    bool follow(std::initializer_list<Opcode> opcodes) const {
        size_t next = index;
        for (const Opcode opcode : opcodes)
            if (next == checked.steps.size() || checked.steps[next++].opcode() != opcode) return false;
        return true;
    }
    int64_t operandOf(size_t distance) const { return checked.steps[index + distance].operands[0]; }

    // The end of a counting loop: the variable goes up, and the loop goes on while it is not above the limit.
    bool countingLoop() {
        if (!follow({Opcode::OP_INC_LOCAL_DWORD, Opcode::OP_PUSH_LOCAL_DWORD, Opcode::OP_PUSH_LOCAL_DWORD,
                     Opcode::OP_GE_DWORD, Opcode::OP_JUMP_IF_TRUE}) ||
            operandOf(1) != operandOf(0) || operandOf(2) == operandOf(0))
            return false;
        for (size_t i = 1; i <= 4; ++i)
            if (jumpsTo[index + i]) return false;
        return countUp(0, 2, 4, 4);
    }
    // The same where the variable could run past the range: it is compared before it goes up.
    bool countingLoopWithCare() {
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
    bool countUp(size_t variable, size_t limit, size_t loop, size_t more) {
        const int32_t a = framePlace(checked.steps[index + variable], 4);
        const int32_t b = framePlace(checked.steps[index + limit], 4);
        const auto target = static_cast<size_t>(operandOf(loop));
        settle();
        skip(more);
        emit(Operation::countUp, a, b);
        jumps.push_back({made->cells.size() - 1, checked.find(target)});
        return true;
    }

    void jumpIfLong(Opcode opcode, size_t target) {
        const int32_t place = takePlace(4);
        settle();
        if (opcode == Opcode::OP_JUMP_IF_BOTH_ZERO) return emitJump(Operation::jumpIfZero, place, 0, target);
        if (opcode == Opcode::OP_JUMP_IF_BOTH_NONZERO)
            return emitJump(Operation::jumpIfBoth, place, 0, target);
        // The item stays where it belongs.
        const int32_t home = placeAt(depth + 4);
        if (place != home) emit(Operation::copyLong, home, place);
        emitJump(Operation::jumpIfNotZero, home, 0, target);
    }

    void jumpElsewhere(Operation operation, int size) {
        const int32_t from = takePlace(size);
        settle();
        emit(operation, 0, from, depth);
    }

    // ---- Calls ----

    void callRoutine(const CodeStep &step) {
        const data::Builtin &routine = data::builtins[step.operands[0]];
        if (calculation(routine) || element(routine, step)) return;
        settle();
        const int32_t arguments = placeAt(depth);
        const int32_t next = checked.depths[index + 1];
        const int pushes = step.instruction->pushes;
        const int32_t size = depth + pushes - next;
        const bool isCounted = routine.countedStep != 0;
        if (isCounted &&
            (size < routine.countedBase || (size - routine.countedBase) % routine.countedStep != 0))
            refuse("a call with the wrong size of its arguments");
        if (!isCounted && size != routine.argumentBytes)
            refuse("a call with the wrong size of its arguments");
        depth -= size;
        const Operation operation = pushes == 0   ? Operation::callRoutine
                                    : pushes == 2 ? Operation::callRoutineWord
                                                  : Operation::callRoutineLong;
        emitResult(operation, pushes, arguments, size).adapter = routines[routine.slot];
    }

    // So are the elements of arrays that have one dimension. The array lies on top, then the new element, how
    // many numbers there are, and the number.
    bool element(const data::Builtin &routine, const CodeStep &step) {
        static constexpr struct {
            uint16_t get, set;
            Operation getElement, setElement;
            int size;
        } kinds[] = {
            {builtin::getArrayWord, builtin::setArrayWord, Operation::getWordElement,
             Operation::setWordElement, wordSize},
            {builtin::getArrayDword, builtin::setArrayDword, Operation::getLongElement,
             Operation::setLongElement, 4},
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
        if (isFetched && (!follow({step.opcode(), Opcode::OP_LOAD_INDIRECT}) || jumpsTo[index + 1]))
            return false;
        const int32_t array = takePlace(valueSize);
        const int32_t item = sets ? takePlace(kind->size) : 0;
        take(wordSize);
        const int32_t number = takePlace(wordSize);
        if (isFetched) skip(1);
        Cell &cell = sets ? emit(kind->setElement, item, array, number)
                          : emitResult(kind->getElement, kind->size, array, number);
        cell.adapter = routines[routine.slot];
        return true;
    }

    // The operators on numbers are operations of their own.
    bool calculation(const data::Builtin &routine) {
        switch (routine.slot) {
        case builtin::opPlus: return arithmetic(Operation::add, 2);
        case builtin::opMinus: return arithmetic(Operation::subtract, 2);
        case builtin::opTimes: return arithmetic(Operation::multiply, 2);
        case builtin::opDivide: return arithmetic(Operation::divide, 2);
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

    bool arithmetic(Operation operation, int operands) {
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
        Cell &cell =
            emit(static_cast<Operation>(static_cast<int>(operation) + form), home, left, right.place);
        if (form == 1)
            cell.integer = static_cast<int32_t>(right.bits);
        else
            cell.bits = right.bits;
        result = {made->cells.size() - 1, home, numberSize};
        return true;
    }

    // Finding the handler and calling it are separate instructions, but they always come together.
    void send(const CodeStep &step) {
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

    void callNamed(const CodeStep &step) {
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
        emitResult(Operation::callNamed, answers ? valueSize : 0, arguments, answers ? wanted : dropped)
            .message = &site;
    }

    // Where the search begins lies below to whom the message was sent at first. The arguments follow.
    void takeReceiver(MessageSite &site) {
        site.targetPlace = static_cast<int16_t>(takePlace(valueSize));
        site.receiverPlace = static_cast<int16_t>(takePlace(valueSize));
        settle();
    }

    void readName(MessageSite &site, int64_t offset) {
        if (static_cast<size_t>(offset) + 2 > constants.size()) refuse("a name outside of the handler");
        site.hash = static_cast<uint16_t>(constants[offset] | constants[offset + 1] << 8);
        site.name = textAt(static_cast<size_t>(offset) + 2, constants.size());
    }
    void checkArguments(const MessageSite &site) {
        constexpr int most = 63 * valueSize;
        if (site.argumentBytes > most || site.argumentBytes % valueSize != 0) refuse("too many arguments");
    }
    // The next steps belong to this one.
    void skip(size_t count) {
        for (; count > 0; --count) {
            if (jumpsTo[++index]) refuse("a jump into a call");
            made->cellOfStep.push_back(static_cast<uint32_t>(made->cells.size()));
        }
    }

    void chunk(Operation operation, int from, int to, int32_t detail) {
        settle();
        const int32_t place = placeAt(depth);
        depth -= from;
        emitResult(operation, to, place, detail);
    }

    const data::HandlerImage &image;
    const std::span<Adapter *const> routines;
    const HostFrame *host;
    data::CheckedCode checked;
    std::span<const uint8_t> constants;
    std::vector<uint32_t> jumpsTo; // each step: how many places
    std::vector<bool> stopsAt;     // each step: it has a breakpoint
    size_t firstStep = 0;          // behind those that make the frame
    std::vector<Jump> jumps;
    size_t index = 0;
};

size_t DecodedHandler::stepOfCell(const Cell *cell) const {
    // Steps without a cell of their own stand before the one that has it.
    const auto behind = std::ranges::upper_bound(cellOfStep, static_cast<uint32_t>(cell - cells.data()));
    return static_cast<size_t>(behind - cellOfStep.begin()) - 1;
}

const data::CheckedCode &DecodedHandler::stored() const {
    if (!stored_) stored_ = std::make_unique<data::CheckedCode>(data::checkHandler(*image_, size_, isText_));
    return *stored_;
}

std::unique_ptr<DecodedHandler> decode(engine::CodeImage &code, const data::HandlerImage &image, size_t size,
                                       std::span<Adapter *const> routines, const HostFrame *host,
                                       std::vector<uint16_t> breakpoints) {
    return Decoder(code, image, size, routines, host, std::move(breakpoints)).decode();
}

} // namespace app
