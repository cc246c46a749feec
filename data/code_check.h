// The check of a handler before it runs for the first time. Compiled scripts come from books, and a book can
// be damaged or made by anybody.
//
// In checked code every step is a known instruction, every jump leads to the start of one, what is popped has
// been pushed, and frame offsets and constants lie where the handler has them. Still to be checked while it
// runs: what values are, and the number of indices and of points that a counted routine finds on the stack.
//
// Between statements the evaluation stack of a handler is empty.
#pragma once

#include "data/byte_code.h"
#include "data/records.h"

#include <optional>
#include <string_view>
#include <vector>

namespace data {

struct CheckedCode {
    std::string_view fault; // why it must not run; empty when it may
    std::uint16_t faultOffset = 0;

    std::vector<CodeStep> steps; // up to OP_END
    // Bytes on the evaluation stack before each step; -1 for one that is never reached.
    std::vector<std::int32_t> depths;
    std::int32_t deepest = 0;

    // The step at an offset; steps.size() when none starts there.
    std::size_t find(std::size_t offset) const;
    // Where the run goes on when the statement around a step has failed. A condition that fails is false, and
    // ends its loop. What should have happened in a viewer that isn't there is passed over. steps.size(): the
    // code is over. Where the stack isn't empty, the statement ends there: by a return, behind the value that
    // the handler was to answer, or by OP_POP_SYSVALUE, which makes another viewer current again.
    std::size_t nextStatement(std::size_t step) const;
    // Where the statements in another viewer end, which begin behind this step; steps.size(): none do.
    std::size_t behindContext(std::size_t step) const;

    // Behind these many bytes every variable of the handler has been set once: other places of the frame are
    // those of statements. In a text that runs in the frame of another handler, its variables beside the
    // frame end at `variablesBeside`.
    std::uint16_t prologueEnd = 0, variablesBeside = 0;

private:
    std::size_t partBehind(std::size_t step) const;
    // Where a part of the code is left by a return, behind its value; the end of the part: nowhere.
    std::size_t returnWithin(std::size_t part, std::size_t end) const;
    std::optional<std::int64_t> temporarySetBy(std::size_t step) const;
    std::size_t behindCondition(std::size_t jump) const;
    bool isTemporary(std::int64_t place) const;
    bool setsSystemValue(std::size_t step, int number) const;
};

// `image` points at the header, behind which `size` bytes are left. `runsInFrame`: the code of `execute` and
// `evaluate`, which uses the frame of another handler and ends by jumping there.
CheckedCode checkHandler(const HandlerImage &image, std::size_t size, bool runsInFrame = false);

} // namespace data
