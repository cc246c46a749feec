/*
 * Records at most one script error per call record until CDBRESETPLERR clears it. Each CDBSETPLERR
 * overload first asks begin, which stores kind and number, and only then turns its argument into
 * the message. So the number stands even where its text cannot be loaded.
 */
#include "engine/values/script_error.h"

#include "engine/call_record.h"
#include "engine/values/conversion.h"
#include "engine/values/strings.h"
#include "platform/format.h"
#include "utilities/texts.h"

namespace engine {
namespace {

using Kind = ScriptError::Kind;

constexpr std::string_view nullText = "<null value>"; // where there is no text to show

// Whether an error may be recorded now; if so, its number is.
bool begin(CallRecord &call, Kind kind, uint16_t number) {
    // The first error wins: a later one, often only a consequence of it, changes nothing.
    if (call.errorsSuppressed || call.error) return false;
    call.error = {number == 255 ? Kind::silent : kind, number, {}};
    return call.error.kind != Kind::silent;
}

void format(CallRecord &call, const platform::FormatArgument &argument) {
    if (const auto text = utilities::LOADRESSTR(call.error.number))
        call.error.message = platform::wsprintf(*text, argument);
}

} // namespace

void CDBSETPLERR(CallRecord &call, uint16_t number) {
    CDBSETPLERR(call, number, 0);
}

void CDBSETPLERR(CallRecord &call, uint16_t number, int32_t argument) {
    if (begin(call, Kind::number, number))
        format(call, platform::FormatArgument::packed(static_cast<uint32_t>(argument)));
}

void CDBSETPLERR(CallRecord &call, uint16_t number, std::string_view argument) {
    // Only a view without data counts as null; an empty text with data stays empty.
    if (begin(call, Kind::text, number)) format(call, argument.data() ? argument : nullText);
}

void CDBSETPLERR(CallRecord &call, uint16_t number, Value argument) {
    if (!begin(call, Kind::value, number)) return;
    Value text;
    {
        // begin has already stored this error, so errors that the conversion reports through
        // CDBSETPLERR cannot replace it.
        const TryOnly attempt(call);
        text = VALUETOSTRING(call, argument);
    }
    if (!text) {
        // What cannot be shown leaves the place open.
        call.error.message = utilities::LOADRESSTR(number).value_or("");
    } else {
        format(call, text.isNull() ? nullText : textOf(call, text));
    }
}

void setSilentError(CallRecord &call) {
    begin(call, Kind::silent, 0);
}

void CDBRESETPLERR(CallRecord &call) {
    call.error = {};
}

} // namespace engine
