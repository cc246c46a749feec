#include "tools/bookfile/command.h"

#include "engine/call_record.h"
#include "engine/store/examine.h"
#include "platform/files.h"

#include <iostream>

namespace bookfile {

// The segments of a book: number, class, records, size and position, separated by tabs.
void list(const Arguments &arguments) {
    engine::CallRecord call;
    const engine::ExaminedBook book = engine::examineBook(call, platform::fromHostPath(arguments[0]));
    if (call.status) throw console::statusFailure(call.status);
    for (const engine::ExaminedSegment &segment : book.segments)
        std::cout << segment.number << "\t" << segment.classId << "\t" << segment.records << "\t"
                  << segment.length << "\t" << segment.position << "\n";
}

} // namespace bookfile
