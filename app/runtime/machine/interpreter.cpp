// The loop that runs cells. It reads from top to bottom in the order of cells.h.
#include "app/runtime/machine/machine_inside.h"

#include "app/runtime/library/operators.h"
#include "app/runtime/library/text_chunks.h"
#include "app/runtime/machine/arithmetic.h"
#include "app/runtime/machine/raw_values.h"
#include "app/runtime/objects/object_chunks.h"
#include "engine/values/arrays.h"
#include "engine/values/conversion.h"
#include "engine/values/numbers.h"
#include "engine/values/strings.h"

#include <algorithm>
#include <atomic>
#include <bit>

namespace app {

using engine::Value;

namespace {

// For an integer just the lower 32 bits count, read with their sign, whatever the upper half
// holds: a flag of 1 with bits 0xFFFFFFFF gives -1.0. Without the flag all 64 bits are the double
// itself.
double realOf(uint16_t isInteger, uint64_t bits) {
    return isInteger ? static_cast<int32_t>(bits) : std::bit_cast<double>(bits);
}

// Whether the number fits into the word of a value. The cells below ask this before they hand a
// calculated or converted number to Value::integer. Other numbers go through valueOf or a
// conversion.
bool isSmall(int32_t number) {
    return number >= engine::smallestInteger && number <= engine::largestInteger;
}

// May have to make a new value and can fail, so callers go on with PUT_MADE, which looks at the
// error before it stores anything.
Value valueOf(engine::CallRecord &call, const Number &number) {
    return number.isInteger ? VALUENEWFROMLONG(call, number.integer) : VALUENEWFROMDOUBLE(call, number.real);
}

} // namespace

namespace {

// The size is known when this is compiled, so copying an element of two or four bytes needs no
// loop.
template<size_t size>
void copyItem(std::byte *to, const std::byte *from) {
    std::memcpy(to, from, size);
}
template<>
void copyItem<10>(std::byte *to, const std::byte *from) {
    storeNumber(to, loadNumber(from));
}

// A value that is no more than its word.
bool isPlain(Value value) {
    // Relies on the order of the type codes: whatever code lies up to color counts as plain. The
    // cells for elements copy such values between frame and array without asking who owns them, so
    // a type that refers to something on the heap must not get in here.
    return value.type() <= engine::valueType::color || value.type() == engine::valueType::keyword ||
           value.type() == engine::valueType::rgbColor;
}

} // namespace

// By the routine for elements of any array. Answers where it has left the element.
const std::byte *Machine::callForElement(const Cell &cell, const std::byte *frame, int size, bool sets) {
    // Its arguments: the array, the new element, how many numbers, and the number.
    constexpr int numberSize = 10;
    // Has room for the largest case, setting a number: 4 + 10 + 2 + 2 = 18 bytes. Getting leaves
    // out the element and uses 8, setting a word uses 10. The length handed to callOut is
    // therefore measured from where the last argument ends.
    alignas(8) std::byte given[4 + numberSize + 2 + 2];
    std::byte *at = std::copy_n(frame + cell.b, 4, given);
    if (sets) at = std::copy_n(frame + cell.a, size, at);
    put<uint16_t>(at, 1);
    put(at + 2, get<uint16_t>(frame + cell.c));
    const uint32_t answer = callOut(cell.adapter, given, static_cast<int>(at + 4 - given));
    // A number does not fit into the answer, which then is the offset in the stack where the
    // number lies. Smaller elements come in the answer itself and are put into a place of their
    // own, so that the caller gets a pointer in both cases. When an element is set, nobody reads
    // it.
    if (size == numberSize) return runtime_.stack + static_cast<uint16_t>(answer);
    std::byte *const place = runtime_.stack + Runtime::resultPlace;
    put(place, answer);
    return place;
}

namespace {

// Where each operation is done. Another thread leads all of them to one place when the user wants to stop a
// script that runs on; so loops need not look whether somebody does.
constexpr size_t operationCount = 0
#define OPERATION(name) +1
#include "app/runtime/machine/operations.inc"
#undef OPERATION
    ;
// Shared by all that run scripts and written by another thread, hence atomic. The order is that of
// operations.inc, since a cell's operation is the index.
std::atomic<const void *> operations[operationCount];
// The address of a label can be taken only inside its function, so interpret leaves it here for
// interruptScripts.
std::atomic<const void *> whenInterrupted;

} // namespace

// Stops nothing by itself. It exchanges the addresses, and the loop notices when it goes on to its
// next cell. A routine that is being called is not cut short by this.
void interruptScripts() {
    const void *const place = whenInterrupted;
    if (!place) return; // no script has run yet
    for (auto &operation : operations) operation.store(place, std::memory_order_relaxed);
}

// Runs from the first cell of the top activation until an activation without a calling cell has
// ended, and returns the answer of that one. A script handler that is called from a cell does not
// call this function again: the loop exchanges frame and ip and goes on. An error may still stand
// in the call when this returns.
Value Machine::interpret() {
    // Made from the same list as the count of operations, so index and label agree. A name in that
    // list without its label here does not compile.
    static const void *const labels[] = {
#define OPERATION(name) &&do_##name,
#include "app/runtime/machine/operations.inc"
#undef OPERATION
    };
    // The table is filled before whenInterrupted is set. In the other order an interruption could
    // come in between, and the copying would wipe it out.
    if (!whenInterrupted) { // for the first time
        std::ranges::copy(labels, operations);
        whenInterrupted = &&interrupted;
    }
    engine::CallRecord &call = runtime_.call;

    // What changes from cell to cell. Everything else is fetched when it is needed, so that these stay in
    // registers.
    std::byte *frame = top_->frame;
    // While cells run, the current one is known just to this local variable. That is why many
    // cells store it in top_->at before they call something that may take long, fail or look at
    // the running handlers.
    const Cell *ip = top_->code->cells.data();
    Value answer;

// The address is loaded anew for every cell, which is how an interruption gets noticed. ip has to
// point at the cell to be run already.
#define RUN() goto *operations[static_cast<size_t>(ip->operation)].load(std::memory_order_relaxed)
#define NEXT()                                                                                               \
    {                                                                                                        \
        ++ip;                                                                                                \
        RUN();                                                                                               \
    }
// The distance is counted in cells from the jumping cell itself, not from the one behind it: a
// jump of -4 in cell 10 goes on at cell 6.
#define JUMP()                                                                                               \
    {                                                                                                        \
        ip += ip->jump;                                                                                      \
        RUN();                                                                                               \
    }
// Goes before the result is stored, so that after an error place A still has its old content.
// There must be no else behind it, as it is a bare if.
#define FAIL_ON_ERROR()                                                                                      \
    if (call.error) [[unlikely]]                                                                             \
    goto failed
// Whoever may have made a value ends like this. The new one lies in its place now.
#define COLLECT()                                                                                            \
    if (wantsCollection(*call.heap)) [[unlikely]]                                                            \
    collect()
// The order matters: first the error, as the value may be worthless then, next the storing, and
// the collection last. The cells that use this have set top_->at before.
#define PUT_MADE(made)                                                                                       \
    {                                                                                                        \
        FAIL_ON_ERROR();                                                                                     \
        put(A, made);                                                                                        \
        COLLECT();                                                                                           \
        NEXT();                                                                                              \
    }
    // The operands of the cell.
#define A (frame + ip->a)
// Operands are distances in bytes from the frame. They are read through ip whenever the macro is
// used, so after ip has moved they mean those of another cell.
#define B (frame + ip->b)
#define C (frame + ip->c)

    RUN();

    // ---- Moves ----

do_copyByte:
    // The byte is widened without a sign: 0xFF becomes 255, not -1.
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
    // Both parts are read before either is written, since the two places may overlap.
    const auto flag = get<uint16_t>(B);
    const auto bits = get<uint64_t>(B + 2);
    put(A, flag);
    put(A + 2, bits);
    NEXT();
}
do_copyBytes:
    // Here too the places may overlap, which memcpy would not allow. c is the number of bytes.
    std::memmove(A, B, static_cast<size_t>(ip->c));
    NEXT();
do_storeByte:
    // Writes a single byte and leaves its neighbour alone, unlike copyByte, which fills a word.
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
    // The distance from the beginning of the stack, in 16 bits. loadIndirect goes the other way:
    // it adds such a distance to the stack and copies c bytes from there.
    put(A, static_cast<uint16_t>(B - runtime_.stack));
    NEXT();
do_farAddress:
    put(A, runtime_.space->addressOf(B));
    NEXT();
do_literal: // a text or real in the code of the running handler
    // The offset comes from the cell, but the frame is known only now and becomes the upper half:
    // offset 0x0120 in frame 0x0007 gives 0x00070120. The offset must not reach into that half.
    put(A, static_cast<uint32_t>(ip->bits) | uint32_t{call.frame} << 16);
    NEXT();
do_loadIndirect:
    std::memcpy(A, runtime_.stack + get<uint16_t>(B), static_cast<size_t>(ip->c));
    NEXT();
do_loadOuter:
    // Here b counts from the beginning of the storage of top_->texts, not from the frame, and so
    // does a in storeOuter. top_->texts has to be there for both.
    std::memcpy(A, top_->texts->storage.data() + ip->b, static_cast<size_t>(ip->c));
    NEXT();
do_storeOuter:
    std::memcpy(top_->texts->storage.data() + ip->a, B, static_cast<size_t>(ip->c));
    NEXT();

    // ---- Numbers ----

    // Flag and bits of a number stay apart, or the compiler would put them into memory together.
#define CALCULATE(name, Operation, flag, bits)                                                               \
    do_##name : {                                                                                            \
        const auto leftFlag = get<uint16_t>(B);                                                              \
        const uint64_t leftBits = get<uint64_t>(B + 2), rightBits = bits;                                    \
        const uint16_t rightFlag = flag;                                                                     \
        int32_t integer;                                                                                     \
        if (leftFlag && rightFlag &&                                                                         \
            Operation::integers(static_cast<int32_t>(leftBits), static_cast<int32_t>(rightBits), integer)) { \
            storeInteger(A, integer);                                                                        \
            NEXT();                                                                                          \
        }                                                                                                    \
        const double x = realOf(leftFlag, leftBits), y = realOf(rightFlag, rightBits);                       \
        double real = Operation::reals(x, y);                                                                \
        if (!isPlainReal(real)) [[unlikely]] {                                                               \
            real = calculateChecked(call, Operation::reals, x, y);                                           \
            FAIL_ON_ERROR();                                                                                 \
        }                                                                                                    \
        storeReal(A, real);                                                                                  \
        NEXT();                                                                                              \
    }
// Four cells for each operation, which differ in where the right operand is: a number at C, an
// integer in the cell, a real in the cell, or a long at C. Two integers are tried as integers
// first. If Operation::integers declines, both are calculated as reals. A result that is not a
// plain real is calculated once more by calculateChecked, which can set the error.
#define CALCULATE_WITH_ALL(name, Operation)                                                                  \
    CALCULATE(name, Operation, get<uint16_t>(C), get<uint64_t>(C + 2))                                       \
    CALCULATE(name##Integer, Operation, 1, static_cast<uint32_t>(ip->integer))                               \
    CALCULATE(name##Real, Operation, 0, ip->bits)                                                            \
    CALCULATE(name##Long, Operation, 1, get<uint32_t>(C))

    // Each line makes four labels, here do_add, do_addInteger, do_addReal and do_addLong. A cell
    // reaches them through their names in operations.inc.
    CALCULATE_WITH_ALL(add, Plus)
    CALCULATE_WITH_ALL(subtract, Minus)
    CALCULATE_WITH_ALL(multiply, Times)
    CALCULATE_WITH_ALL(divide, Divide)
    CALCULATE_WITH_ALL(divideWhole, DivideWhole)
    CALCULATE_WITH_ALL(remainder, Remainder)

do_addToValue : {
    // The sum is taken before it is known whether the word holds an integer at all. Unsigned
    // numbers may wrap without harm, and the sum counts only if the type is right and both the
    // added number and the sum are small. Everything else goes through numberOf, which can fail,
    // and may need a new value.
    const Value value = get<Value>(B);
    const auto sum =
        static_cast<int32_t>(static_cast<uint32_t>(value.integer()) + static_cast<uint32_t>(ip->integer));
    if (value.type() == engine::valueType::integer && isSmall(ip->integer) && isSmall(sum)) [[likely]] {
        put(A, Value::integer(sum));
        NEXT();
    }
    top_->at = ip;
    const Number number = calculate<Plus>(call, numberOf(runtime_, value), {true, ip->integer});
    FAIL_ON_ERROR();
    const Value made = valueOf(call, number);
    PUT_MADE(made);
}

// Two integers are compared as such. If one side is a real, the other becomes a double as well,
// which holds every 32-bit integer exactly, so a mixed comparison loses nothing.
#define COMPARE(operator, rightFlag, rightBits)                                                              \
    (get<uint16_t>(B) && (rightFlag) ? get<int32_t>(B + 2) operator static_cast<int32_t>(rightBits)          \
                                     : realOf(get<uint16_t>(B), get<uint64_t>(B + 2))                        \
                                       operator realOf(rightFlag, rightBits))
#define COMPARE_PLACES(operator) COMPARE(operator, get<uint16_t>(C), get<uint64_t>(C + 2))
#define COMPARE_INTEGER(operator) COMPARE(operator, 1, static_cast<uint32_t>(ip->integer))
do_less:
    put<uint16_t>(A, COMPARE_PLACES(<));
    NEXT();
do_lessEqual:
    put<uint16_t>(A, COMPARE_PLACES(<=));
    NEXT();
// The condition is evaluated while ip still points at this cell, and the distance is taken from
// the same cell.
#define JUMP_IF(name, condition)                                                                             \
    do_##name : if (condition) JUMP();                                                                       \
    NEXT();
    JUMP_IF(jumpIfLess, COMPARE_PLACES(<))
    JUMP_IF(jumpIfLessEqual, COMPARE_PLACES(<=))
    JUMP_IF(jumpIfBelow, COMPARE_INTEGER(<))
    JUMP_IF(jumpIfNotAbove, COMPARE_INTEGER(<=))
    JUMP_IF(jumpIfAbove, COMPARE_INTEGER(>))
    JUMP_IF(jumpIfNotBelow, COMPARE_INTEGER(>=))
#define COMPARE_VALUES(name, sign, consequence)                                                              \
    do_##name : {                                                                                            \
        const Value left = get<Value>(B), right = get<Value>(C);                                             \
        bool holds;                                                                                          \
        if (left.type() == engine::valueType::integer && right.type() == engine::valueType::integer)         \
            [[likely]] {                                                                                     \
            holds = left.integer() sign right.integer();                                                     \
        } else {                                                                                             \
            top_->at = ip;                                                                                   \
            holds = orderOf(call, sound(runtime_, left), sound(runtime_, right)) sign 0;                     \
            FAIL_ON_ERROR();                                                                                 \
            COLLECT();                                                                                       \
        }                                                                                                    \
        consequence;                                                                                         \
        NEXT();                                                                                              \
    }
    COMPARE_VALUES(lessValue, <, put<uint16_t>(A, holds))
    COMPARE_VALUES(lessEqualValue, <=, put<uint16_t>(A, holds))
    COMPARE_VALUES(jumpIfLessValue, <, if (holds) JUMP())
    COMPARE_VALUES(jumpIfLessEqualValue, <=, if (holds) JUMP())

do_stepLong:
    // Added without a sign, so that a step beyond the largest long wraps instead of being
    // undefined.
    put(A, get<uint32_t>(B) + static_cast<uint32_t>(ip->integer));
    NEXT();
do_countUp : {
    // The number from before the counting decides. With a limit of 3, going from 2 to 3 jumps
    // back, while going from 3 to 4 leaves the loop with 4 in the counter. With the largest long
    // as limit the counter wraps, but the loop ends all the same. Comparing the new number would
    // go on forever there.
    const auto number = get<int32_t>(A);
    put(A, static_cast<uint32_t>(number) + 1);
    if (number < get<int32_t>(B)) JUMP();
    NEXT();
}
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
    // An integer needs no call. Other types go through numberOf, which can fail, and then A is not
    // written.
    if (value.type() == engine::valueType::integer) [[likely]] {
        storeNumber(A, {true, value.integer()});
        NEXT();
    }
    top_->at = ip;
    const Number number = numberOf(runtime_, value);
    FAIL_ON_ERROR();
    storeNumber(A, number);
    NEXT();
}
do_wordFromLong:
    // One comparison for both ends: 1 to 32767 become 0 to 32766 and pass. 0 wraps to the largest
    // unsigned number and goes the long way, as do negative numbers and those from 32768 on.
    if (get<uint32_t>(B) - 1 < INT16_MAX) [[likely]] { // in the range of all kinds of words
        put(A, get<uint16_t>(B));
        NEXT();
    }
    goto do_convertNumber;
do_longFromNumber:
    // Positive integers are done here. Zero, negative numbers and reals fall through into
    // convertNumber, so the two cells have to stay next to each other.
    if (get<uint16_t>(B) && get<int32_t>(B + 2) > 0) [[likely]] {
        put(A, get<int32_t>(B + 2));
        NEXT();
    }
do_convertNumber:
    // c tells which conversion it is, and it decides what is in range. The source comes before the
    // destination here.
    convertNumber(runtime_, static_cast<uint16_t>(ip->c), B, A);
    FAIL_ON_ERROR();
    NEXT();
do_valueFromNumber : {
    // An integer that is not small takes the same way as a real: valueOf makes a value for it.
    if (get<uint16_t>(B) && isSmall(get<int32_t>(B + 2))) [[likely]] {
        put(A, Value::integer(get<int32_t>(B + 2)));
        NEXT();
    }
    top_->at = ip;
    const Value made = valueOf(call, loadNumber(B));
    PUT_MADE(made);
}
// The expression is put in as it stands, so it is evaluated after top_->at has been set, and what
// it calls finds the right cell there.
#define MAKE_VALUE(name, made)                                                                               \
    do_##name : {                                                                                            \
        top_->at = ip;                                                                                       \
        const Value value = made;                                                                            \
        PUT_MADE(value);                                                                                     \
    }
    MAKE_VALUE(valueFromReal, VALUENEWFROMDOUBLE(call, get<double>(B)))
// Small integers in the range of their type need no call.
#define MAKE_INTEGER(name, Raw, made)                                                                        \
    do_##name : {                                                                                            \
        const auto type = static_cast<engine::TypeCode>(ip->c);                                              \
        const int32_t number = get<Raw>(B);                                                                  \
        if (engine::takesInteger(type, number) && isSmall(number)) [[likely]] {                              \
            put(A, Value::integer(number));                                                                  \
            NEXT();                                                                                          \
        }                                                                                                    \
        top_->at = ip;                                                                                       \
        const Value value = made;                                                                            \
        PUT_MADE(value);                                                                                     \
    }
    // Where words have a sign and where not, they agree as long as they are not below 0.
    MAKE_INTEGER(valueFromWord, int16_t, RawToValue16(runtime_, get<uint16_t>(B), type))
    MAKE_INTEGER(valueFromLong, int32_t, RawToValue32(runtime_, get<uint32_t>(B), type))
    MAKE_VALUE(valueFromByte, byteToValue(runtime_, get<uint16_t>(B), static_cast<engine::TypeCode>(ip->c)))

do_coerceVariable:
    // A null passes whatever the type is. Anything else falls through into coerce.
    if (const Value value = get<Value>(B); value.isNull()) {
        put(A, value);
        NEXT();
    }
do_coerce : {
    const Value value = get<Value>(B);
    // c is compared with the type of the value and also names the type to convert to. A value that
    // has it already is passed on as the same word, without a copy.
    if (value.type() == static_cast<unsigned>(ip->c)) {
        put(A, value);
        NEXT();
    }
    top_->at = ip;
    const Value converted = coerce(runtime_, value, static_cast<engine::TypeCode>(ip->c));
    PUT_MADE(converted);
}
do_toRaw : {
    const auto type = static_cast<engine::TypeCode>(ip->c);
    const Value value = get<Value>(B);
    if (value.type() == engine::valueType::integer && engine::takesInteger(type, value.integer()))
        [[likely]] {
        // Relies on the order of the type codes: those from long_ to plusLong take four bytes at
        // A, all others that accept an integer take two.
        if (type >= engine::constraintType::long_ && type <= engine::constraintType::plusLong)
            put(A, value.integer());
        else
            put(A, static_cast<uint16_t>(value.integer()));
        NEXT();
    }
    top_->at = ip;
    // Writes to A itself, as the size depends on the type. Converting may have made values on the
    // way, so a collection may be due although no value is stored.
    valueToRaw(runtime_, value, type, A);
    FAIL_ON_ERROR();
    COLLECT();
    NEXT();
}
do_textFromValue : {
    const Value value = get<Value>(B);
    // Such a text is not copied: A gets the address where it lies already. Other values, and
    // strings that do not pass the check, go through textAddress.
    if (value.type() == engine::valueType::string && HeapCheckValue(*call.heap, value)) [[likely]] {
        put(A, runtime_.space->addressOf(textOf(call, value).data()));
        NEXT();
    }
    top_->at = ip;
    const platform::FarAddress text = textAddress(runtime_, value);
    PUT_MADE(text);
}

    // ---- Values and who owns them ----

    MAKE_VALUE(ownLiteral, ownLiteral(runtime_, get<Value>(B)))
do_ownList : {
    const Value value = get<Value>(B);
    // Only a stack needs a copy of its own here, and it falls through into ownValue. The others
    // keep their word.
    if (value.type() != engine::valueType::stack) {
        put(A, value);
        NEXT();
    }
}
do_ownValue : {
    top_->at = ip;
    const Value copy = ownCopy(runtime_, get<Value>(B));
    PUT_MADE(copy);
}
do_rejectArray : {
    const Value value = get<Value>(B);
    if (value.type() == engine::valueType::array) goto arrayGiven;
    put(A, value);
    NEXT();
}
// Also reached when a call has answered with an array where none may be. Nothing is stored in A.
arrayGiven:
    engine::CDBSETPLERR(call, engine::errorNumber::arrayMisused);
    goto failed;
do_pushSystemValue : {
    Value value = systemValueAt(ip->c);
    // An engine reference is first made into a value for scripts, which can fail. PUT_MADE goes on
    // to the next cell by itself, so the put below is for the other values. popSystemValue turns
    // the value back with referenceBehind.
    if (value.isEngineReference()) {
        top_->at = ip;
        value = VALUEFROMCDBVALUE(call, value);
        PUT_MADE(value);
    }
    put(A, value);
    NEXT();
}
do_popSystemValue:
    top_->at = ip;
    setSystemValue(ip->c, referenceBehind(sound(runtime_, get<Value>(B))));
    FAIL_ON_ERROR();
    NEXT();
do_getVariable : {
    // Finding the variable can fail, so the error is looked at before the pointer is used.
    // setVariable does the same, and checks again after keepGlobal.
    const SystemVariable *const variable = variableAt(*ip->variable);
    FAIL_ON_ERROR();
    put(A, variable->value);
    NEXT();
}
do_setVariable : {
    SystemVariable *const variable = variableAt(*ip->variable);
    FAIL_ON_ERROR();
    top_->at = ip;
    runtime_.keepGlobal(variable->value, sound(runtime_, get<Value>(B)));
    FAIL_ON_ERROR();
    COLLECT();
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
    // The address comes from the frame, so there may be no cell for it. ip keeps its old value
    // until the target is known, because failed needs it to tell where the error happened. The
    // next two cells do the same.
    const Cell *const target = jumpTo(ip, get<platform::FarAddress>(B));
    if (!target) goto failed;
    ip = target;
    RUN();
}
do_jumpToOffset : {
    // The word counts from the start of the handler's code, so it is made a full address first.
    const Cell *const target = jumpTo(ip, top_->handler->start + get<uint16_t>(B));
    if (!target) goto failed;
    ip = target;
    RUN();
}
do_jumpThrough : {
    // B holds the address of a place that holds the target. If its four bytes cannot be resolved,
    // nothing is read and jumpTo gets an empty address.
    const std::byte *const place = runtime_.space->resolve(get<platform::FarAddress>(B), 4);
    const Cell *const target = jumpTo(ip, place ? get<platform::FarAddress>(place) : platform::FarAddress());
    if (!target) goto failed;
    ip = target;
    RUN();
}

// ---- Elements of arrays ----

#define ELEMENT(Name, size)                                                                                  \
    do_get##Name##Element : {                                                                                \
        const std::byte *element = elementInPlace(call, get<Value>(B), get<uint16_t>(C), size);              \
        if (!element) {                                                                                      \
            top_->at = ip;                                                                                   \
            element = callForElement(*ip, frame, size, false);                                               \
            FAIL_ON_ERROR();                                                                                 \
        }                                                                                                    \
        copyItem<size>(A, element);                                                                          \
        NEXT();                                                                                              \
    }                                                                                                        \
    do_set##Name##Element : {                                                                                \
        if (std::byte *const element = elementInPlace(call, get<Value>(B), get<uint16_t>(C), size)) {        \
            copyItem<size>(element, A);                                                                      \
            NEXT();                                                                                          \
        }                                                                                                    \
        top_->at = ip;                                                                                       \
        callForElement(*ip, frame, size, true);                                                              \
        FAIL_ON_ERROR();                                                                                     \
        NEXT();                                                                                              \
    }
    // Each line makes a cell that gets and one that sets. If elementInPlace finds the element, it
    // is copied directly. If it answers null, the routine for arrays does the work and can set the
    // error. A is the destination when getting and the source when setting.
    ELEMENT(Word, 2)
    ELEMENT(Long, 4)
    ELEMENT(Number, 10)

do_getValueElement : {
    const std::byte *element = elementInPlace(call, get<Value>(B), get<uint16_t>(C), 4, true);
    // Without an element the value is just a stand-by: the condition below looks at the element
    // first, and the routine is called.
    const Value value = element ? get<Value>(element) : Value();
    // What lives in another frame is copied.
    if (element && (isPlain(value) || HEAPVALUETOFRAME(*call.heap, value) == call.frame)) {
        put(A, value);
        NEXT();
    }
    top_->at = ip;
    element = callForElement(*ip, frame, 4, false);
    FAIL_ON_ERROR();
    copyItem<4>(A, element);
    NEXT();
}
do_setValueElement : {
    const Value value = get<Value>(A);
    std::byte *const element = elementInPlace(call, get<Value>(B), get<uint16_t>(C), 4, true);
    // Only plain values are written directly. For a string or a list the routine is called even if
    // the place is known, since more than the word may have to be kept.
    if (element && isPlain(value)) {
        put(element, value);
        NEXT();
    }
    top_->at = ip;
    callForElement(*ip, frame, 4, true);
    FAIL_ON_ERROR();
    NEXT();
}

    // ---- Calls ----

do_callRoutine:
    // A routine may open a dialog, and whoever looks at the handlers meanwhile finds the cell
    // here. B is where its arguments begin, c their length in bytes.
    top_->at = ip;
    callOut(ip->adapter, B, ip->c);
    FAIL_ON_ERROR();
    NEXT();
do_callRoutineWord : {
    top_->at = ip;
    const uint32_t result = callOut(ip->adapter, B, ip->c);
    FAIL_ON_ERROR();
    // Just the lower half of the answer counts for a word.
    put(A, static_cast<uint16_t>(result));
    NEXT();
}
do_callRoutineLong : {
    top_->at = ip;
    const uint32_t result = callOut(ip->adapter, B, ip->c);
    FAIL_ON_ERROR();
    put(A, result);
    NEXT();
}
do_send:
do_callNamed : {
    top_->at = ip;
    const MessageSite &site = *ip->message;
    const Value receiver = referenceBehind(get<Value>(frame + site.receiverPlace));
    // The site remembers what it found last. That holds as long as the receiver is the same and
    // the stamp of the handlers has not changed. If either differs, deliver has to find out who
    // gets the message.
    if (site.handler && site.receiver == receiver && site.stamp == runtime_.handlers.stamp()) [[likely]] {
        // The same as last time.
        const Value target = referenceBehind(get<Value>(frame + site.targetPlace));
        if (!enter(*site.handler, B, site.argumentBytes, ip)) goto failed;
        setSystemValue(systemValue::self, site.holder);
        setSystemValue(systemValue::target, target);
    } else if (!deliver(*ip, frame, answer)) {
        // deliver answers false in two cases: there is an error, or the message is done with
        // already and answer holds the result. If it answers true, a handler has been entered, as
        // by enter above.
        FAIL_ON_ERROR();
        goto answered;
    }
    // top_ is the activation of the called handler now. The calling cell was handed to enter, and
    // the way back leads through top_->caller.
    frame = top_->frame;
    ip = top_->handler->cells.data();
    RUN();
}

do_leave:
    answer = engine::nullValue;
    goto returned;
do_leaveValue:
    answer = get<Value>(B);
returned:
    // Done while top_ is still the activation that ends. The answer may be another value
    // afterwards, and leave can fail.
    answer = leave(answer);
    // Has to be read before top_ goes down. Null means that this activation was not called from a
    // cell, so interpret ends and the answer goes to its caller.
    ip = top_->caller;
    --top_;
    if (!ip) return answer;
    frame = top_->frame;
    FAIL_ON_ERROR(); // there was no room for the answer
answered:
    // In a calling cell c tells what the statement wants: nothing, any value, or any value but an
    // array. ip is the calling cell again, so A is the place in the caller's frame.
    if (ip->c != dropped) {
        if (answer.type() == engine::valueType::array && ip->c == wantedButNoArray) goto arrayGiven;
        put(A, answer);
        COLLECT();
    }
    NEXT();

    // ---- Chunks ----

do_wholeText : {
    const auto address = get<platform::FarAddress>(B);
    put(A, wholeText(textAt(runtime_, address), address));
    NEXT();
}
do_selectChunk : { // the numbers lie on top of the chunk, the last one first
    const bool isRange = ip->c & chunkRange;
    // For a range from 2 to 5 the word at B is 5, the one at B + 2 is 2, and the chunk begins at B
    // + 4. For a single number the chunk begins at B + 2, and from and to are the same.
    const auto to = get<uint16_t>(B), from = isRange ? get<uint16_t>(B + 2) : to;
    auto chunk = get<ChunkRange>(B + (isRange ? 4 : 2));
    const std::string_view text = textAt(runtime_, platform::FarAddress(chunk.holderWord()));
    // Narrows the chunk as it came from the cell before, so chunks within chunks are done one cell
    // after another. The text is needed to find their ends.
    selectChunks(runtime_, chunk, text, static_cast<engine::ChunkType>(ip->c & 3), from, to);
    FAIL_ON_ERROR();
    put(A, chunk);
    NEXT();
}
do_chunkText : {
    const auto chunk = get<ChunkRange>(B);
    top_->at = ip;
    const std::string_view text = textAt(runtime_, platform::FarAddress(chunk.holderWord()));
    const std::string_view part = textOfChunk(chunk, text);
    // An empty part gives null and not an empty string.
    const Value made = part.empty() ? engine::nullValue : VALUENEWSTRING(call, part);
    PUT_MADE(made);
}
do_putChunk : { // the new text lies on top of the chunk
    const auto chunk = get<ChunkRange>(B + 4);
    top_->at = ip;
    // The address of the new text takes the first four bytes, hence the chunk at B + 4. The
    // changed text comes back as a new value for A. putObjectChunk, in contrast, stores nothing in
    // the frame.
    const Value made =
        PutIntoTextChunk(call, chunk, textAt(runtime_, platform::FarAddress(chunk.holderWord())),
                         textAt(runtime_, get<platform::FarAddress>(B)), static_cast<Placement>(ip->c));
    PUT_MADE(made);
}

do_wholeObjectText : {
    top_->at = ip;
    const ChunkRange chunk = wholeObjectText(runtime_, sound(runtime_, get<Value>(B)));
    FAIL_ON_ERROR();
    put(A, chunk);
    NEXT();
}
do_selectObjectChunk : { // as in selectChunk
    const bool isRange = ip->c & chunkRange;
    const auto to = get<uint16_t>(B), from = isRange ? get<uint16_t>(B + 2) : to;
    auto chunk = get<ChunkRange>(B + (isRange ? 4 : 2));
    top_->at = ip;
    selectObjectChunks(runtime_, chunk, static_cast<engine::ChunkType>(ip->c & 3), from, to);
    FAIL_ON_ERROR();
    put(A, chunk);
    NEXT();
}
do_objectChunkText : {
    top_->at = ip;
    const Value made = textOfObjectChunk(runtime_, get<ChunkRange>(B));
    PUT_MADE(made);
}
do_putObjectChunk : { // the new text lies on top of the chunk
    top_->at = ip;
    PutIntoObjectChunk(runtime_, get<ChunkRange>(B + 4), textAt(runtime_, get<platform::FarAddress>(B)),
                       static_cast<Placement>(ip->c));
    FAIL_ON_ERROR();
    NEXT();
}
do_selectedText : {
    top_->at = ip;
    const ChunkRange chunk = selectedText(runtime_);
    FAIL_ON_ERROR();
    put(A, chunk);
    NEXT();
}

// ---- Several cells at once ----

// The operands of the cells behind this one.
#define PLACE(cell, operand) (frame + ip[cell].operand)
// The first cell of a group does the work of those behind it, which keep their own operations. In
// an unusual case it goes to the plain operation of its own, and the others then run one by one.
// So it must decide this before it writes anything. ip moves past the whole group: with a count of
// 2 by three cells.
#define NEXT_BUT(count)                                                                                      \
    {                                                                                                        \
        ip += 1 + (count);                                                                                   \
        RUN();                                                                                               \
    }
do_pushSelfAndTarget : {
    const Value self = systemValues[systemValue::self], target = systemValues[systemValue::target];
    // If either one is an engine reference, the plain cell pushes self, and the next cell pushes
    // target.
    if (self.isEngineReference() || target.isEngineReference()) goto do_pushSystemValue;
    put(A, self);
    put(PLACE(1, a), target);
    NEXT_BUT(1);
}
do_keepIndexAndArray : {
    const auto number = get<uint32_t>(B);
    // The same range as in wordFromLong, 1 to 32767. Outside of it the number is converted there,
    // with its errors, and the next cell copies the array.
    if (number - 1 >= INT16_MAX) [[unlikely]]
        goto do_wordFromLong;
    put(A, static_cast<uint16_t>(number));
    put(PLACE(1, a), get<uint32_t>(PLACE(1, b)));
    NEXT_BUT(1);
}
do_elementByLong : {
    const auto number = get<uint32_t>(B);
    // A negative number is a large one without its sign and gives no element. The word for the
    // number is not stored if all goes well, so nothing later may rely on that place.
    const std::byte *const element =
        number <= INT16_MAX ? elementInPlace(call, get<Value>(PLACE(1, b)), static_cast<uint16_t>(number), 4)
                            : nullptr;
    if (!element) [[unlikely]]
        goto do_wordFromLong;
    put(PLACE(1, a), get<uint32_t>(element));
    NEXT_BUT(1);
}
do_addLongs : {
    const auto left = get<int32_t>(B);
    int32_t sum;
    // Accepts what longFromNumber would take quickly, a sum above 0 without overflow. 2000000000 +
    // 2000000000 does not fit into a long, so the cells run singly and calculate with numbers. The
    // places of the numbers in between stay unwritten here.
    if (__builtin_add_overflow(left, get<int32_t>(PLACE(1, c)), &sum) || sum <= 0) [[unlikely]]
        goto do_numberFromLong;
    put(PLACE(2, a), sum);
    NEXT_BUT(2);
}
// The first cell has the value, the second the integer and the distance. ip moves on before the
// comparison, so the jump is counted from the second cell.
#define JUMP_IF_VALUE(name, sign)                                                                            \
    do_##name : {                                                                                            \
        const Value value = get<Value>(B);                                                                   \
        if (value.type() != engine::valueType::integer) [[unlikely]]                                         \
            goto do_numberFromValue;                                                                         \
        ++ip;                                                                                                \
        if (value.integer() sign ip->integer) JUMP();                                                        \
        NEXT();                                                                                              \
    }
    JUMP_IF_VALUE(jumpIfValueBelow, <)
    JUMP_IF_VALUE(jumpIfValueNotAbove, <=)
    JUMP_IF_VALUE(jumpIfValueAbove, >)
    JUMP_IF_VALUE(jumpIfValueNotBelow, >=)
    // Finds the sum of the value and the number with which the next cell adds it.
#define ADD_VALUE()                                                                                          \
    const Value value = get<Value>(B);                                                                       \
    const std::byte *const number = PLACE(1, b);                                                             \
    int32_t sum;                                                                                             \
    if (value.type() != engine::valueType::integer || !get<uint16_t>(number) ||                              \
        __builtin_add_overflow(get<int32_t>(number + 2), value.integer(), &sum)) [[unlikely]]                \
    goto do_numberFromValue
do_addValue : {
    // Declares value, number and sum in this block. If the value is no integer, the number is a
    // real, or the sum overflows, it leaves for numberFromValue with nothing written.
    ADD_VALUE();
    storeInteger(PLACE(1, a), sum);
    NEXT_BUT(1);
}
do_addValues : {
    ADD_VALUE();
    // The sum may fit into 32 bits and still be too large for the word of a value. Then the plain
    // cells calculate it again and make a value for it.
    if (!isSmall(sum)) [[unlikely]]
        goto do_numberFromValue;
    put(PLACE(2, a), Value::integer(sum));
    NEXT_BUT(2);
}

interrupted: // in place of any cell
    // The table is put right before heedUser is called. Otherwise the next cell would end up here
    // again, and a wish to stop that comes during the call would be wiped out.
    std::ranges::copy(labels, operations);
    top_->at = ip;
    heedUser();
    // ip has not moved, so the cell whose place was taken runs now and none is left out.
    RUN();

    // ---- Errors ----

failed:
    // The rest of the statement is left out.
    top_->at = ip;
    // Answers the cell to go on with, or null if the handler has to end. In that case it leaves
    // with null as its answer. If the error still stands then, the check behind returned brings
    // the calling handler here too, so it passes outwards from handler to handler.
    ip = recover();
    if (ip) RUN();
    answer = engine::nullValue;
    goto returned;
}

} // namespace app
