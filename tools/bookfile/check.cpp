#include "tools/bookfile/command.h"

#include "engine/call_record.h"
#include "engine/store/examine.h"
#include "platform/files.h"

#include <iostream>

namespace bookfile {

// Verifies a whole book file; says nothing when it is sound.
void check(const Arguments &arguments) {
    engine::CallRecord call;
    const engine::ExaminedBook book = engine::examineBook(call, platform::fromHostPath(arguments[0]));
    if (call.status) throw console::statusFailure(call.status);
    for (const engine::BookFault &fault : book.faults)
        std::cout << fault.position << ": " << fault.sentence << "\n";
    if (!book.faults.empty()) throw console::Quiet();
}

} // namespace bookfile
