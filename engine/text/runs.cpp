/*
 * Changes the looks of a text on a copy of its runs. A caller has the copy cut at the ends of a
 * range, edits the runs between, and puts the list back in one go; replacing characters hands the
 * list out instead. The first run starts at 0, and the cutting relies on that.
 */
#include "engine/text/runs.h"

#include <algorithm>

namespace engine {

using data::StyleRun;

bool sameLook(const StyleRun &a, const StyleRun &b) {
    // Placeholders and objects stay runs of their own, even beside an equal one. The value matters
    // only with the flag for an own colour.
    constexpr uint8_t alone = runFlag::placeholder | runFlag::object;
    return a.format == b.format && a.hotword == b.hotword && !((a.flags | b.flags) & alone) &&
           a.flags == b.flags && (!(a.flags & runFlag::ownColor) || a.value == b.value);
}

StyleRun styleBefore(const Text &text, int position) {
    if (position == 0) return {0, plainFormat, {}, 0, 0};
    StyleRun style = text.runs()[text.runAt(position - 1)];
    style.flags &= runFlag::ownColor;
    if (!style.flags) style.value = 0;
    return style;
}

RunList::RunList(Text &text)
    : text_(text), length_(text.length()), runs_(text.runs().begin(), text.runs().end()) {
    runs_[0].start = 0;
}

// Gives the index of the run that starts at the position. With starts 0 and 10, position 4 puts a
// copy at index 1. At the end of the text nothing is added.
size_t RunList::split(int position) {
    const auto at =
        std::ranges::lower_bound(runs_, position, {}, [](const StyleRun &run) { return int{run.start}; });
    const size_t run = static_cast<size_t>(at - runs_.begin());
    if (position >= length_ || (at != runs_.end() && at->start == position)) return run;
    StyleRun rest = runs_[run - 1];
    rest.start = static_cast<uint16_t>(position);
    runs_.insert(at, rest);
    return run;
}

std::span<StyleRun> RunList::range(TextRange range) {
    if (range.isEmpty()) return {};
    changed_ = {std::min(changed_.from, range.from), std::max(changed_.to, range.to)};
    // The start is cut first: the second cut lies behind it and can't move its index.
    const size_t first = split(range.from), behind = split(range.to);
    return std::span(runs_).subspan(first, behind - first);
}

std::vector<StyleRun> RunList::replaced(TextRange range, int count, std::span<const StyleRun> styles) {
    const size_t first = split(range.from), behind = split(range.to);
    // With 5 characters in the place of {4, 6}, a run at 10 moves to 13.
    for (StyleRun &run : std::span(runs_).subspan(behind))
        run.start = static_cast<uint16_t>(run.start - range.length() + count);
    const auto end = runs_.erase(runs_.begin() + static_cast<ptrdiff_t>(first),
                                 runs_.begin() + static_cast<ptrdiff_t>(behind));
    if (count > 0) {
        const auto added = runs_.insert(end, styles.begin(), styles.end());
        added->start = 0;
        for (StyleRun &run : std::span(added, styles.size()))
            run.start = static_cast<uint16_t>(range.from + run.start);
    }
    return std::move(runs_);
}

bool RunList::store() {
    if (!text_.storeRuns(runs_, length_)) return false;
    if (changed_.from < changed_.to) text_.changed(changed_, changed_.length());
    return true;
}

} // namespace engine
