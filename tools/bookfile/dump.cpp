/*
 * Prints the stored bytes of one segment as hexadecimal digits and readable text, after checking
 * the segment number and letting the engine read the file.
 */
#include "tools/bookfile/command.h"

#include "engine/call_record.h"
#include "engine/status.h"
#include "engine/store/examine.h"
#include "platform/files.h"

#include <charconv>
#include <cstdio>
#include <string>

namespace bookfile {

// The bytes of a segment, 16 a line. Each line begins with their offset as near handles count it.
void dump(const Arguments &arguments) {
    constexpr size_t imageStart = 6;
    engine::CallRecord call;
    const std::string &number = arguments[1];
    uint16_t segment = 0;
    const auto read = std::from_chars(number.data(), number.data() + number.size(), segment);
    // The terminating zero of the string is what read.ptr meets after a pure number, so "12x" is
    // refused, and so is 70000, which does not fit 16 bits.
    if (read.ec != std::errc() || *read.ptr) throw console::statusFailure(engine::status::noSegment);
    const auto bytes = engine::readSegment(call, platform::fromHostPath(arguments[0]), segment);
    if (call.status) throw console::statusFailure(call.status);

    // Offsets 0 to 5 are not stored and stay blank. With 12 bytes the end is 18: the row 0000
    // shows bytes 0 to 9, the row 0010 bytes 10 and 11.
    for (size_t line = 0; line < imageStart + bytes.size(); line += 16) {
        std::string hex, text;
        for (size_t at = line; at < line + 16; ++at) {
            const bool stored = at >= imageStart && at < imageStart + bytes.size();
            const unsigned char byte = stored ? std::to_integer<unsigned char>(bytes[at - imageStart]) : ' ';
            char digits[4] = "   ";
            if (stored) std::snprintf(digits, sizeof digits, " %02x", byte);
            hex += digits;
            text += byte >= ' ' && byte < 127 ? static_cast<char>(byte) : '.';
        }
        // In a row of blanks nothing is found, and npos + 1 wraps to 0: the text becomes empty.
        text.resize(text.find_last_not_of(' ') + 1);
        std::printf("%04zx %s  %s\n", line, hex.c_str(), text.c_str());
    }
}

} // namespace bookfile
