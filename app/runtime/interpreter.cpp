// The loop that runs cells. It reads from top to bottom in the order of cells.h.
#include "app/runtime/machine_inside.h"

#include "app/runtime/arithmetic.h"
#include "app/runtime/raw_values.h"
#include "app/runtime/text_chunks.h"
#include "engine/values/conversion.h"
#include "engine/values/numbers.h"
#include "engine/values/strings.h"

namespace app {

using engine::Value;

// Runs cells from the start of the activation at depth_ until one without a calling cell is left,
// and returns that one's answer. A handler that deliver enters runs in this same loop: depth_ has
// changed, and leaving it continues after the cell in top->caller. `top`, `frame` and `ip` are
// local copies, so they must be loaded again whenever depth_ changes.
Value Machine::interpret() {
    // One label address for each operation, taken from the list APP_OPERATIONS. RUN uses the
    // number of the operation as the index, so the enumeration must keep the order of that list,
    // and a new operation needs a do_ label here to compile.
    static const void *const labels[] = {
#define X(name) &&do_##name,
        APP_OPERATIONS(X)
#undef X
    };
    engine::CallRecord &call = runtime_.call;
    engine::ScriptHeap &heap = *call.heap;

    // Everything that changes from cell to cell is here; what others may ask for is written back before a
    // call.
    Activation *top = &activations_[depth_];
    std::byte *frame = top->frame;
    const Cell *ip = top->code->cells.data();
    Value answer;

#define RUN() goto *labels[static_cast<size_t>(ip->operation)]
#define NEXT()                                                                                               \
    {                                                                                                        \
        ++ip;                                                                                                \
        RUN();                                                                                               \
    }
// The distance counts from the jumping cell itself, not from the one after it: 1 does the same as
// NEXT, and -3 goes back three cells.
#define JUMP()                                                                                               \
    {                                                                                                        \
        ip += ip->jump;                                                                                      \
        RUN();                                                                                               \
    }
// Calls report failure in call.error and not by their result, so this check has to come before a
// result is relied on.
#define FAIL_ON_ERROR()                                                                                      \
    if (call.error) [[unlikely]]                                                                             \
    goto failed
    // The operands of the cell.
#define A (frame + ip->a)
// Operands are byte offsets into the frame. In some cells c is no offset but a plain number, such
// as the size in copyBytes or the type in coerce; those read ip->c directly.
#define B (frame + ip->b)
#define C (frame + ip->c)

    RUN();

    // ---- Moves ----

do_copyByte:
    // The byte is widened to a word, with a high byte of 0. storeByte below writes one byte only
    // and leaves its neighbour alone.
    put<uint16_t>(A, get<uint8_t>(B));
    NEXT();
do_copyWord:
    put(A, get<uint16_t>(B));
    NEXT();
do_copyLong:
    put(A, get<uint32_t>(B));
    NEXT();
do_copyQuad:
    put(A, get<uint64_t>(B));
    NEXT();
do_copyNumber : {
    // A number is a flag word followed by eight bytes. Both parts are read before either is
    // written, because the places may overlap: with A two bytes above B, writing the flag first
    // would destroy the start of the bits.
    const auto flag = get<uint16_t>(B);
    const auto bits = get<uint64_t>(B + 2);
    put(A, flag);
    put(A + 2, bits);
    NEXT();
}
do_copyBytes:
    std::memmove(A, B, static_cast<size_t>(ip->c));
    NEXT();
do_storeByte:
    put(A, get<uint8_t>(B));
    NEXT();
do_setWord:
    put(A, static_cast<uint16_t>(ip->bits));
    NEXT();
do_setLong:
    put(A, static_cast<uint32_t>(ip->bits));
    NEXT();
do_setQuad:
    put(A, ip->bits);
    NEXT();
do_setNumber:
    put(A, static_cast<uint16_t>(ip->c));
    put(A + 2, ip->bits);
    NEXT();
do_nearAddress:
    // A near address is the distance from the start of the stack in 16 bits, so a place 0x120
    // bytes into it becomes 0x0120. loadIndirect adds the start again.
    put(A, static_cast<uint16_t>(B - runtime_.stack));
    NEXT();
do_farAddress:
    put(A, runtime_.space->addressOf(B));
    NEXT();
do_literal: // a text or real in the code of the running handler
    // The offset fills the low word and call.frame the high one: offset 0x0040 with frame 0x1234
    // gives 0x12340040. The offset must fit into 16 bits, or it would mix with the frame.
    put(A, static_cast<uint32_t>(ip->bits) | uint32_t{call.frame} << 16);
    NEXT();
do_loadIndirect:
    std::memcpy(A, runtime_.stack + get<uint16_t>(B), static_cast<size_t>(ip->c));
    NEXT();
do_loadOuter:
    // Here b counts from the storage of top->texts and not from the frame, so the macro B would
    // give the wrong place. In storeOuter the same holds for a.
    std::memcpy(A, top->texts->storage.data() + ip->b, static_cast<size_t>(ip->c));
    NEXT();
do_storeOuter:
    std::memcpy(top->texts->storage.data() + ip->a, B, static_cast<size_t>(ip->c));
    NEXT();

    // ---- Numbers ----

#define CALCULATE(name, Operation)                                                                           \
    do_##name : {                                                                                            \
        const Number result = calculate<Operation>(call, loadNumber(B), loadNumber(C));                      \
        if (!result.isInteger) FAIL_ON_ERROR();                                                              \
        storeNumber(A, result);                                                                              \
        NEXT();                                                                                              \
    }                                                                                                        \
    do_##name##Integer : {                                                                                   \
        const Number result = calculate<Operation>(call, loadNumber(B), {true, ip->integer});                \
        if (!result.isInteger) FAIL_ON_ERROR();                                                              \
        storeNumber(A, result);                                                                              \
        NEXT();                                                                                              \
    }                                                                                                        \
    do_##name##Real : {                                                                                      \
        const Number result = calculate<Operation>(call, loadNumber(B), {false, 0, ip->real});               \
        FAIL_ON_ERROR();                                                                                     \
        storeNumber(A, result);                                                                              \
        NEXT();                                                                                              \
    }
    // Each line makes three operations: the second operand comes from the frame, or is an integer
    // or a real held in the cell. The first two skip the error check when the result is an
    // integer, so they count on calculate not to record an error together with an integer result.
    CALCULATE(add, Plus)
    CALCULATE(subtract, Minus)
    CALCULATE(multiply, Times)
    CALCULATE(divide, Divide)
#undef CALCULATE

do_less:
    // Stored as a word of 0 or 1, the size that jumpIfTrue and jumpIfFalse read.
    put<uint16_t>(A, isLess(loadNumber(B), loadNumber(C)));
    NEXT();
do_lessEqual:
    put<uint16_t>(A, isLessEqual(loadNumber(B), loadNumber(C)));
    NEXT();
#define JUMP_IF(name, condition)                                                                             \
    do_##name : if (condition) JUMP();                                                                       \
    NEXT();
    // There are only two comparisons, so "above" and "not below" swap the operands: with 5 in B
    // and 3 in the cell, jumpIfAbove asks isLess(3, 5) and jumps.
    JUMP_IF(jumpIfLess, isLess(loadNumber(B), loadNumber(C)))
    JUMP_IF(jumpIfLessEqual, isLessEqual(loadNumber(B), loadNumber(C)))
    JUMP_IF(jumpIfBelow, isLess(loadNumber(B), {true, ip->integer}))
    JUMP_IF(jumpIfNotAbove, isLessEqual(loadNumber(B), {true, ip->integer}))
    JUMP_IF(jumpIfAbove, isLess({true, ip->integer}, loadNumber(B)))
    JUMP_IF(jumpIfNotBelow, isLessEqual({true, ip->integer}, loadNumber(B)))

do_addLong:
    // Added without sign so that overflow wraps around: an integer of -1 becomes 4294967295, and 5
    // plus that is 4 again.
    put(A, get<uint32_t>(B) + static_cast<uint32_t>(ip->integer));
    NEXT();
do_notLessLong:
    put<uint16_t>(A, get<int32_t>(B) >= get<int32_t>(C));
    NEXT();
    JUMP_IF(jumpIfNotLessLong, get<int32_t>(B) >= get<int32_t>(C))
    JUMP_IF(jumpIfLessLong, get<int32_t>(B) < get<int32_t>(C))

    // ---- Conversions ----

do_numberFromLong : {
    const Number number{true, get<int32_t>(B)};
    storeNumber(A, number);
    NEXT();
}
do_numberFromValue : {
    const Value value = get<Value>(B);
    if (value.type() == engine::valueType::integer) [[likely]] {
        storeNumber(A, {true, value.integer()});
        NEXT();
    }
    // The quick path above calls nothing that could fail, so the position is written back only
    // from here on.
    top->at = ip;
    const Number number = numberOf(runtime_, value);
    FAIL_ON_ERROR();
    storeNumber(A, number);
    NEXT();
}
do_convertNumber:
    convertNumber(runtime_, static_cast<uint16_t>(ip->c), B, A);
    FAIL_ON_ERROR();
    NEXT();
do_valueFromNumber : {
    const Number number = loadNumber(B);
    // Only integers between these limits are made into a value directly. A larger or smaller one
    // goes through VALUENEWLONG, which can fail, as can the making of a real.
    if (number.isInteger && number.integer >= engine::smallestInteger &&
        number.integer <= engine::largestInteger) [[likely]] {
        put(A, Value::integer(number.integer));
        NEXT();
    }
    top->at = ip;
    const Value made =
        number.isInteger ? VALUENEWLONG(call, number.integer) : VALUENEWFROMDOUBLE(call, number.real);
    FAIL_ON_ERROR();
    put(A, made);
    NEXT();
}
// The position is written back before `made` is evaluated, and the value is stored only after the
// error check, so A keeps its old content when the making fails.
#define MAKE_VALUE(name, made)                                                                               \
    do_##name : {                                                                                            \
        top->at = ip;                                                                                        \
        const Value value = made;                                                                            \
        FAIL_ON_ERROR();                                                                                     \
        put(A, value);                                                                                       \
        NEXT();                                                                                              \
    }
    MAKE_VALUE(valueFromReal, VALUENEWFROMDOUBLE(call, get<double>(B)))
    MAKE_VALUE(valueFromWord, RawToValue16(runtime_, get<uint16_t>(B), static_cast<engine::TypeCode>(ip->c)))
    MAKE_VALUE(valueFromLong, RawToValue32(runtime_, get<uint32_t>(B), static_cast<engine::TypeCode>(ip->c)))
    MAKE_VALUE(valueFromByte, byteToValue(runtime_, get<uint16_t>(B), static_cast<engine::TypeCode>(ip->c)))

do_coerce : {
    const Value value = get<Value>(B);
    // A value that already has the wanted type passes unchanged and without a call.
    if (value.type() == static_cast<unsigned>(ip->c)) {
        put(A, value);
        NEXT();
    }
    top->at = ip;
    const Value converted = coerce(runtime_, value, static_cast<engine::TypeCode>(ip->c));
    FAIL_ON_ERROR();
    put(A, converted);
    NEXT();
}
do_toRaw:
    top->at = ip;
    valueToRaw(runtime_, get<Value>(B), static_cast<engine::TypeCode>(ip->c), A);
    FAIL_ON_ERROR();
    NEXT();
do_textFromValue : {
    const Value value = get<Value>(B);
    // The type alone is not enough: HeapCheckValue must accept the value too before its text is
    // addressed in place. Everything else takes the slower way through textAddress.
    if (value.type() == engine::valueType::string && HeapCheckValue(heap, value)) [[likely]] {
        put(A, runtime_.space->addressOf(textOf(call, value).data()));
        NEXT();
    }
    top->at = ip;
    const platform::FarAddress text = textAddress(runtime_, value);
    FAIL_ON_ERROR();
    put(A, text);
    NEXT();
}

    // ---- Values and who owns them ----

    MAKE_VALUE(ownLiteral, ownLiteral(runtime_, get<Value>(B)))
do_ownList : {
    const Value value = get<Value>(B);
    if (value.type() != engine::valueType::stack) {
        put(A, value);
        NEXT();
    }
}
// ownList runs on into this label when its value is of type stack, so no cell may be put between
// the two. Other types have passed there without a copy.
do_ownValue : {
    top->at = ip;
    const Value copy = ownCopy(runtime_, get<Value>(B));
    FAIL_ON_ERROR();
    put(A, copy);
    NEXT();
}
do_rejectArray : {
    const Value value = get<Value>(B);
    if (value.type() == engine::valueType::array) {
        engine::CDBSETPLERR(call, 8385);
        goto failed;
    }
    put(A, value);
    NEXT();
}
    MAKE_VALUE(pushSystemValue, pushSystemValue(ip->c))
do_popSystemValue:
    top->at = ip;
    setSystemValue(ip->c, get<Value>(B));
    FAIL_ON_ERROR();
    NEXT();
do_getVariable : {
    const SystemVariable *const variable = variableAt(*ip->variable);
    // The error is checked before the pointer is followed; setVariable keeps the same order.
    FAIL_ON_ERROR();
    put(A, variable->value);
    NEXT();
}
do_setVariable : {
    SystemVariable *const variable = variableAt(*ip->variable);
    FAIL_ON_ERROR();
    top->at = ip;
    runtime_.keepGlobal(variable->value, sound(runtime_, get<Value>(B)));
    FAIL_ON_ERROR();
    NEXT();
}

    // ---- Jumps ----

do_jump:
    JUMP();
    JUMP_IF(jumpIfTrue, get<uint16_t>(B) != 0)
    JUMP_IF(jumpIfFalse, get<uint16_t>(B) == 0)
    JUMP_IF(jumpIfZero, get<uint32_t>(B) == 0)
    JUMP_IF(jumpIfNotZero, get<uint32_t>(B) != 0)
    JUMP_IF(jumpIfBoth, get<uint16_t>(B) != 0 && get<uint16_t>(B + 2) != 0)
do_jumpFar : {
    // The three computed jumps differ in where the code address comes from: from B itself, from a
    // word added to the start of the handler, or from the place that B points to. jumpTo turns the
    // address into a cell. On null, ip has not moved, so the jumping cell is the one recorded as
    // failed.
    const Cell *const target = jumpTo(ip, get<platform::FarAddress>(B));
    if (!target) goto failed;
    ip = target;
    RUN();
}
do_jumpToOffset : {
    const Cell *const target = jumpTo(ip, top->handler->start + get<uint16_t>(B));
    if (!target) goto failed;
    ip = target;
    RUN();
}
do_jumpThrough : {
    const std::byte *const place = runtime_.space->resolve(get<platform::FarAddress>(B), 4);
    // A place that does not resolve is not read; jumpTo gets an empty address instead.
    const Cell *const target = jumpTo(ip, place ? get<platform::FarAddress>(place) : platform::FarAddress());
    if (!target) goto failed;
    ip = target;
    RUN();
}

    // ---- Calls ----

do_callRoutine:
    top->at = ip;
    // B is where the arguments begin and c is their size in bytes. This form drops the result; the
    // next two keep its low word or all of it, so 0x00010005 is stored as 5 by callRoutineWord.
    callOut(ip->adapter, B, ip->c);
    FAIL_ON_ERROR();
    NEXT();
do_callRoutineWord : {
    top->at = ip;
    const uint32_t result = callOut(ip->adapter, B, ip->c);
    FAIL_ON_ERROR();
    put(A, static_cast<uint16_t>(result));
    NEXT();
}
do_callRoutineLong : {
    top->at = ip;
    const uint32_t result = callOut(ip->adapter, B, ip->c);
    FAIL_ON_ERROR();
    put(A, result);
    NEXT();
}
do_send:
do_callNamed:
    // Either a handler is found and entered, or the message has been dealt with here.
    top->at = ip;
    if (const DecodedHandler *const handler = deliver(*ip, frame)) {
        // deliver has made the new activation the current one, so all three copies are loaded
        // again before its first cell runs. The calling cell is not stepped over yet; that happens
        // on the return.
        top = &activations_[depth_];
        frame = top->frame;
        ip = handler->cells.data();
        RUN();
    }
    FAIL_ON_ERROR();
    NEXT();

do_leave:
    answer = engine::nullValue;
    goto returned;
do_leaveValue:
    answer = get<Value>(B);
returned:
    // Also reached from `failed`, with a null answer. leave comes first, while the activation is
    // still the current one, and may replace the answer.
    answer = leave(answer);
    ip = top->caller;
    top = &activations_[--depth_];
    // No calling cell means that the loop ends here. An error still recorded is then left to the
    // caller of interpret, since the check below is not reached.
    if (!ip) return answer;
    frame = top->frame;
    FAIL_ON_ERROR(); // there was no room for the answer
    // A now means the frame of the calling handler and the operand of its call, which is why frame
    // and ip were restored first. Only callNamed with 1 in c wants the answer; after send it is
    // dropped.
    if (ip->operation == Operation::callNamed && ip->c == 1) put(A, answer);
    NEXT();

    // ---- Chunks ----

do_wholeText : {
    const auto address = get<platform::FarAddress>(B);
    put(A, wholeText(textAt(runtime_, address), address));
    NEXT();
}
do_selectChunk : { // the numbers lie on top of the chunk, the last one first
    const bool isRange = ip->c & chunkRange;
    // With a range, the last number is at B, the first at B + 2 and the chunk at B + 4. Without
    // one, a single number serves as both ends and the chunk is at B + 2. The low two bits of c
    // hold the type of chunk.
    const auto to = get<int16_t>(B), from = isRange ? get<int16_t>(B + 2) : to;
    auto chunk = get<ChunkRange>(B + (isRange ? 4 : 2));
    const std::string_view text = textAt(runtime_, platform::FarAddress(chunk.holderWord()));
    selectChunks(runtime_, chunk, text, static_cast<engine::ChunkType>(ip->c & 3), from, to);
    FAIL_ON_ERROR();
    put(A, chunk);
    NEXT();
}
do_chunkText : {
    const auto chunk = get<ChunkRange>(B);
    top->at = ip;
    const std::string_view text = textAt(runtime_, platform::FarAddress(chunk.holderWord()));
    const std::string_view part = textOfChunk(chunk, text);
    // An empty part becomes the null value and no string is made.
    const Value made = part.empty() ? engine::nullValue : VALUENEWSTRING(call, part);
    FAIL_ON_ERROR();
    put(A, made);
    NEXT();
}
do_putChunk : { // the new text lies on top of the chunk
    // The far address of the new text takes the first four bytes, hence the 4.
    const auto chunk = get<ChunkRange>(B + 4);
    top->at = ip;
    const Value made =
        PutIntoTextChunk(call, chunk, textAt(runtime_, platform::FarAddress(chunk.holderWord())),
                         textAt(runtime_, get<platform::FarAddress>(B)), static_cast<Placement>(ip->c));
    FAIL_ON_ERROR();
    put(A, made);
    NEXT();
}
do_objectChunk: // texts of objects come with the objects
    // The same error that runDefaultHandler records for what it cannot carry out.
    engine::CDBSETPLERR(call, 8274);
    goto failed;

    // ---- Errors ----

failed:
    // The rest of the statement is left out.
    top->at = ip;
    // recover answers the cell to go on with, or null when this handler is to end. In that case it
    // is left like one without an answer, and if the error is still recorded, the check after the
    // return leads back here for the calling handler, at its calling cell. In this way an error
    // climbs from handler to handler until one goes on or none is left.
    ip = recover();
    if (ip) RUN();
    answer = engine::nullValue;
    goto returned;
}

} // namespace app
