// The decoded form of a handler, which the interpreter runs.
//
// Checked byte code has the same depth of the evaluation stack at each instruction, whichever way led there.
// So everything that it pushes has a fixed place in the frame, and the stack machine becomes one that works
// on places: `s = s + i` is a single cell. Places are distances from the frame base in bytes; code constants
// stand in the cells themselves.
//
// Stored offsets stay the language of everything else: each cell belongs to a step of the stored code, and a
// statement that fails is left by that (data/code_check.h).
#pragma once

#include "app/runtime/builtin.h"
#include "data/code_check.h"
#include "engine/values/code_image.h"

#include <cstdint>
#include <deque>
#include <string_view>
#include <vector>

namespace app {

// Each operation and where its operands stand. `a` is where the result goes, `b` and `c` are read.
#define APP_OPERATIONS(X)                                                                                    \
    /* Moves: from b to a, or a constant to a. */                                                            \
    X(copyByte)                                                                                              \
    X(copyWord)                                                                                              \
    X(copyLong)                                                                                              \
    X(copyQuad)                                                                                              \
    X(copyNumber)                                                                                            \
    X(copyBytes)                                                                                             \
    X(storeByte) X(setWord) X(setLong) X(setQuad) X(setNumber) X(nearAddress) X(farAddress) X(literal)       \
        X(loadIndirect) X(loadOuter) X(storeOuter) /* Numbers: both operands in places, or the right one an  \
                                                      integer or a real in the cell. */                                                                                                    \
        X(add) X(addInteger) X(addReal) X(subtract) X(subtractInteger) X(subtractReal) X(multiply)           \
            X(multiplyInteger) X(multiplyReal) X(divide) X(divideInteger) X(divideReal) X(less) X(lessEqual) \
                X(jumpIfLess) X(jumpIfLessEqual) X(jumpIfBelow) X(jumpIfNotAbove) X(jumpIfAbove)             \
                    X(jumpIfNotBelow) /* the integer in the cell */                                          \
        X(addLong) X(notLessLong) X(jumpIfNotLessLong)                                                       \
            X(jumpIfLessLong) /* Conversions; c is a type code. */                                           \
        X(numberFromLong) X(numberFromValue) X(convertNumber) X(valueFromNumber) X(valueFromReal)            \
            X(valueFromWord) X(valueFromLong) X(valueFromByte) X(coerce) X(toRaw)                            \
                X(textFromValue) /* Values and who owns them. */                                             \
        X(ownLiteral) X(ownList) X(ownValue) X(rejectArray) X(pushSystemValue) X(popSystemValue)             \
            X(getVariable) X(setVariable) /* Jumps: so many cells on. */                                     \
        X(jump) X(jumpIfTrue) X(jumpIfFalse) X(jumpIfZero) X(jumpIfNotZero) X(jumpIfBoth) X(jumpFar)         \
            X(jumpToOffset) X(jumpThrough) /* Calls. The arguments begin at b; c is their size. */           \
        X(callRoutine) X(callRoutineWord) X(callRoutineLong) X(send) X(callNamed) X(leave)                   \
            X(leaveValue) /* Chunks. */                                                                      \
        X(wholeText) X(selectChunk) X(chunkText) X(putChunk) X(objectChunk)

enum class Operation : uint16_t {
#define X(name) name,
    APP_OPERATIONS(X)
#undef X
};

struct MessageSite;
struct VariableSite;

struct Cell {
    Operation operation;
    int16_t a = 0, b = 0, c = 0;
    union {
        uint64_t bits = 0;
        double real;
        struct {
            int32_t jump; // cells from this one
            int32_t integer;
        };
        Adapter *adapter;
        MessageSite *message;
        VariableSite *variable;
    };
};
static_assert(sizeof(Cell) == 16);

// With the kind of chunk in `c`: from one to another.
inline constexpr int chunkRange = 0x100;

} // namespace app
