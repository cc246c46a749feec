// Where a handler keeps its words while it runs.
//
// Values lie first below the frame base, at -4, -8 ..., because the collector counts them from there;
// everything else follows. Temporaries of statements come last and share their place with those of later
// statements.
//
// A text that runs in the frame of a suspended handler has no room of its own there: its words lie in a block
// beside the frame, from offset 0 up.
#pragma once

#include "compiler/failure.h"

#include <algorithm>
#include <cstdint>

namespace compiler {

constexpr int NO_SLOT = INT32_MAX; // 0 is a place beside the frame

class Frame {
public:
    // `used` bytes of the block beside the frame are taken already.
    Frame(bool isBeside, int used) : isBeside(isBeside), start(used), size(used) {}

    int addValue() {
        valueBytes += 4;
        return add(4);
    }
    int add(int bytes) {
        size += bytes;
        most = std::max(most, size);
        if (most > MAX_SIZE) fail(Error::TOO_LARGE, Span{});
        return isBeside ? size - bytes : -size;
    }

    int valueSize() const { return valueBytes; }
    int otherSize() const { return most - start - valueBytes; }
    int end() const { return most; } // with temporaries
    int kept() const { return size; }

private:
    friend class TemporaryScope;
    static constexpr int MAX_SIZE = 32000;

    bool isBeside;
    int start, size, most = size, valueBytes = 0;
};

// Gives back what statements inside its lifetime have taken.
class TemporaryScope {
public:
    explicit TemporaryScope(Frame &frame) : frame(frame), size(frame.size) {}
    ~TemporaryScope() { frame.size = size; }
    TemporaryScope(const TemporaryScope &) = delete;
    TemporaryScope &operator=(const TemporaryScope &) = delete;

private:
    Frame &frame;
    int size;
};

} // namespace compiler
