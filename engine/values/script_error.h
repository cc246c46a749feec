// Script errors: what a script, its author or its reader is told when a call fails. An error is the number of
// a text, with one argument that the text may show; it stays in the call record until it is reset.
#pragma once

#include "engine/values/value.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace engine {

struct CallRecord;

struct ScriptError {
    // silent: stop the script and say nothing, because everything has been said.
    enum class Kind : uint8_t { none, silent, number, value, text };

    Kind kind = Kind::none;
    uint16_t number = 0;
    std::string message; // complete, in Windows-1252; empty for a silent error or a number without a text

    explicit operator bool() const { return kind != Kind::none; }
};

// The numbers that the calls on values use. The texts stand in data/texts.tsv.
namespace errorNumber {
inline constexpr uint16_t outsideList = 56, noSuchPage = 8011, noTerm = 8017, noColor = 8027,
                          noSuchObject = 8032, noRect = 8042, notValidHere = 8047, noTime = 8049,
                          noDate = 8050, noMemory = 8058, unwritableDate = 8093, unwritableTime = 8094,
                          outOfRange = 8095, emptyList = 8098, mathFault = 8110, noNumber = 8144,
                          noPoint = 8146, otherClass = 8152, notAReference = 8162, noLongerThere = 8186,
                          textTooLong = 8191, noArray = 8267, outsideArray = 8272, notAResource = 8293,
                          otherArray = 8312, arrayMisused = 8385;
}

// Record an error unless there is one already, errors are suppressed, or a conversion is only being tried.
// Number 255 is always silent. A value is shown as its text; a number can be two of 16 bits, for texts that
// show two.
void CDBSETPLERR(CallRecord &call, uint16_t number);
void CDBSETPLERR(CallRecord &call, uint16_t number, int32_t argument);
void CDBSETPLERR(CallRecord &call, uint16_t number, Value argument);
void CDBSETPLERR(CallRecord &call, uint16_t number, std::string_view argument);
void setSilentError(CallRecord &call);
void CDBRESETPLERR(CallRecord &call);

} // namespace engine
