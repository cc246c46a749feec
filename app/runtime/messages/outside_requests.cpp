/*
 * Lets a caller outside the scripts run statements or have an expression evaluated, with far
 * addresses for everything it passes. ExecuteRequest runs a text; EvaluateRequest reads a small
 * record, evaluates the expression named there, turns the value into the bytes of a C type and
 * writes them where the record says. Both copy their text before any script runs and answer 1 for
 * success and 0 for failure.
 */
#include "app/runtime/messages/outside_requests.h"

#include "app/runtime/run_text.h"
#include "app/runtime/runtime.h"
#include "app/runtime/script_errors.h"
#include "engine/values/conversion.h"
#include "engine/values/strings.h"

#include <cmath>
#include <cstring>
#include <string>

namespace app {

using engine::Value;
using platform::FarAddress;

namespace {

// For a value that is a number but does not fit the form asked for.
constexpr uint16_t wrongArgument = 8172;

// Forms 0 to 4 are the places in `integers`, so `dword` must follow its last index.
enum Form : uint16_t { dword = 5, float_, double_, pointer, text, none };

// The limits have 64 bits so that signed and unsigned ranges compare alike.
struct Integer {
    int64_t least, most;
    size_t size;
};
// The order is the number of the form; a new row would shift the meaning of the others.
constexpr Integer integers[] = {{INT8_MIN, INT8_MAX, 1},
                                {0, UINT8_MAX, 1},
                                {INT16_MIN, INT16_MAX, 2},
                                {0, UINT16_MAX, 2},
                                {INT32_MIN, INT32_MAX, 4}};

template<class T>
std::string bytesOf(const T &item, size_t size = sizeof(T)) {
    // With a smaller size these are the low bytes, as the processor stores them first: 258 in two
    // bytes is 02 01.
    return {reinterpret_cast<const char *>(&item), size};
}

bool evaluate(Runtime &runtime, std::string_view expression, uint16_t form, FarAddress place, uint16_t room) {
    const engine::CodePointer compiled = CompileExpressionText(runtime, expression);
    const Value value = compiled ? EvaluateCompiledExpression(runtime, compiled) : engine::nullValue;
    if (!hasRunToItsEnd(runtime)) return false;
    // The expression has run for its effects alone. Leaving here also keeps `room - 1u` below from
    // wrapping at 0.
    if (form >= none || (form == text && room == 0)) return true;
    std::optional<std::string> answer = ValueToCType(runtime.call, value, form);
    if (!answer) return false;
    if (form == text) {
        // Cuts the text to leave a byte for the closing zero: with room for 4, "hello" becomes
        // "hel" and the zero.
        answer->resize(std::min<size_t>(answer->size(), room - 1u));
        answer->push_back('\0');
    }
    // The whole length is checked for writing first, so an answer is written completely or not at
    // all.
    std::byte *const to =
        runtime.space->resolve(place, static_cast<uint32_t>(answer->size()), platform::Access::write);
    if (to) std::memcpy(to, answer->data(), answer->size());
    return to;
}

} // namespace

std::optional<std::string> ValueToCType(engine::CallRecord &call, Value value, uint16_t form) {
    namespace valueType = engine::valueType;
    const auto refuse = [&] { return CDBSETPLERR(call, wrongArgument), std::nullopt; };
    if (form < std::size(integers)) {
        const auto number = engine::VALUEASC<int32_t>(call, engine::constraintType::long_, value);
        if (!number) return std::nullopt;
        const auto &[least, most, size] = integers[form];
        return *number < least || *number > most ? refuse() : std::optional(bytesOf(*number, size));
    }
    if (form == pointer) {
        const auto point = engine::VALUEASC<engine::Point>(call, valueType::point, value);
        if (!point) return std::nullopt;
        // x and y become the two halves of the address; a negative one wraps, so -1 gives 65535.
        return bytesOf(FarAddress(static_cast<uint16_t>(point->x), static_cast<uint16_t>(point->y)));
    }
    if (form == text) {
        const Value characters = VALUEAS(call, valueType::string, value);
        return characters ? std::optional(std::string(textOf(call, characters))) : std::nullopt;
    }
    // `dword` goes through double as well, since a signed long ends at 2147483647 and 3000000000
    // must pass.
    const auto number = engine::VALUEASC<double>(call, valueType::double_, value);
    if (!number) return std::nullopt;
    if (form == double_) return bytesOf(*number);
    if (form == float_) return bytesOf(static_cast<float>(*number));
    // Refuses negative, too large and broken numbers such as 2.5, and also NaN, which is unequal
    // to itself.
    if (*number < 0 || *number > UINT32_MAX || std::floor(*number) != *number) return refuse();
    return bytesOf(static_cast<uint32_t>(*number));
}

int ExecuteRequest(Runtime &runtime, bool goesOn, FarAddress statements) {
    const std::string text(runtime.space->resolveText(statements)); // the script may change what lies there
    const engine::TemporaryValues values(runtime.call);
    const ErrorsKept kept(runtime.errors, goesOn);
    const bool isDone = !text.empty() && ExecuteScriptText(runtime, text);
    // An empty text counts as failure too, without anything having run.
    if (!isDone) ReportPendingScriptError(runtime);
    return isDone;
}

int EvaluateRequest(Runtime &runtime, bool goesOn, FarAddress question) {
    constexpr uint32_t size = 12;
    const std::byte *const record = runtime.space->resolve(question, size);
    if (!record) return 0;
    FarAddress expression, place;
    uint16_t form, room;
    // The fields lie without gaps, 4 + 2 + 4 + 2 = 12 bytes, and are copied one by one so that
    // alignment does not matter.
    std::memcpy(&expression, record, 4);
    std::memcpy(&form, record + 4, 2);
    std::memcpy(&place, record + 6, 4);
    std::memcpy(&room, record + 10, 2);

    const std::string text(runtime.space->resolveText(expression));
    const engine::TemporaryValues values(runtime.call);
    const ErrorsKept kept(runtime.errors, goesOn);
    const bool isDone = evaluate(runtime, text, form, place, room);
    // Unlike in ExecuteRequest, the error is dropped and not reported; the caller learns of it by
    // the 0.
    if (!isDone) ResetScriptError(runtime);
    return isDone;
}

} // namespace app
