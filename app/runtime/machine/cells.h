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

#include "app/runtime/feature.h"
#include "data/code_check.h"
#include "engine/values/code_image.h"

#include <cstdint>
#include <deque>
#include <string_view>
#include <vector>

namespace app {

enum class Operation : uint16_t {
#define OPERATION(name) name,
#include "app/runtime/machine/operations.inc"
#undef OPERATION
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
// What becomes of the answer of a handler.
enum AnswerUse : int { dropped = 0, wanted = 1, wantedButNoArray = 3 };

} // namespace app
