// The style runs of a text, taken out to be changed:
//
//     RunList runs(text);
//     for (data::StyleRun &run : runs.range({from, to})) run.format = bold;
//     if (!runs.store()) ...
//
// The text has the new runs when `store` succeeds, and its old ones otherwise. Equal neighbours become one
// run. Formats count those who name them, so a format that FormatFindOrAdd has handed out is still to be
// released.
#pragma once

#include "engine/text/text.h"

#include <climits>
#include <vector>

namespace engine {

// Whether two runs would be one if they were neighbours.
bool sameLook(const data::StyleRun &a, const data::StyleRun &b);
// The look that characters take which are put at a position: that of the one before.
data::StyleRun styleBefore(const Text &text, int position);

class RunList {
public:
    explicit RunList(Text &text);

    // The runs that make up a range, split off from what is around it. Good until the next call.
    std::span<data::StyleRun> range(TextRange range);
    bool store();

private:
    friend class Text;
    size_t split(int position);
    // With so many characters in the place of a range, and their looks.
    std::vector<data::StyleRun> replaced(TextRange range, int count, std::span<const data::StyleRun> styles);

    Text &text_;
    int length_;
    std::vector<data::StyleRun> runs_;
    TextRange changed_{INT_MAX, 0};
};

} // namespace engine
