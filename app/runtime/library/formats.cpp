// The statement `format`: numbers, dates and times as a picture wants them, or out of a text that a picture
// describes.
#include "app/runtime/builtin.h"
#include "app/runtime/library/number_picture.h"
#include "engine/values/conversion.h"
#include "engine/values/dates.h"
#include "engine/values/numbers.h"
#include "engine/values/strings.h"

namespace app {
namespace {

using engine::CallRecord;
using engine::Value;
using std::string_view;
namespace valueType = engine::valueType;

template<class Result>
Value textOrNull(CallRecord &call, const Result &text) {
    return text ? VALUENEWSTRING(call, *text) : engine::nullValue;
}

// Without a picture to read with, the value may be a number already. Without one to write with, the picture
// that the script has set holds.
Value formatNumber(Runtime &runtime, Value value, string_view from, string_view as, uint16_t given) {
    CallRecord &call = runtime.call;
    const bool hasFrom = given & 1, hasAs = given & 2;
    std::optional<double> number;
    if (hasAs && !hasFrom) {
        const engine::TryOnly attempt(call);
        number = engine::VALUEASC<double>(call, valueType::double_, value);
    }
    if (!number) {
        const auto text = engine::VALUEASC<string_view>(call, valueType::string, value);
        if (text) number = readNumber(call, *text, hasFrom ? from : runtime.numberFormat);
    }
    if (!number) return engine::nullValue;
    const string_view picture = hasAs ? as : hasFrom ? string_view(runtime.numberFormat) : string_view();
    return picture.empty() ? VALUENEWFROMDOUBLE(call, *number)
                           : textOrNull(call, writeNumber(call, *number, picture));
}

Value formatDate(CallRecord &call, Value value, string_view from, string_view as) {
    std::optional<engine::Date> date;
    if (from.empty())
        date = engine::VALUEASC<engine::Date>(call, valueType::date, value);
    else if (const auto text = engine::VALUEASC<string_view>(call, valueType::string, value))
        date = PSTRTODATEWITHFMT(call, *text, from);
    if (!date) return engine::nullValue;
    return as.empty() ? VALUENEWDATE(call, *date) : textOrNull(call, STRINGFROMDATEWITHFMT(call, *date, as));
}

Value formatTime(CallRecord &call, Value value, string_view from, string_view as) {
    std::optional<engine::Time> time;
    if (from.empty())
        time = engine::VALUEASC<engine::Time>(call, valueType::time, value);
    else if (const auto text = engine::VALUEASC<string_view>(call, valueType::string, value))
        time = PSTRTOTIMEWITHFMT(call, *text, from);
    if (!time) return engine::nullValue;
    return as.empty() ? VALUETOSTRING(call, VALUENEWTIME(call, *time))
                      : textOrNull(call, STRINGFROMTIMEWITHFMT(call, *time, as));
}

// Whether texts fit a picture.
bool isTypeWithFormat(Runtime &runtime, uint16_t type, Value picture, uint16_t,
                      Span<platform::FarAddress> texts) {
    CallRecord &call = runtime.call;
    const auto text = engine::VALUEASC<string_view>(call, valueType::string, picture);
    const bool isDate = type == valueType::date, isTime = type == valueType::time;
    if (!isDate && !isTime && type != engine::constraintType::number)
        CDBSETPLERR(call, engine::errorNumber::notValidHere,
                    Value::keyword(engine::keywordType::valueType, type));
    if (call.error) return false;
    const engine::TryOnly attempt(call);
    for (size_t i = 0; i < texts.size(); ++i) {
        const Value value = engine::TextToValue(call, textAt(runtime, texts[i]));
        const Value made = isDate   ? formatDate(call, value, *text, {})
                           : isTime ? formatTime(call, value, *text, {})
                                    : formatNumber(runtime, value, *text, {}, 1);
        if (!made || made.isNull()) return false;
    }
    return true;
}

constexpr Binding list[] = {
    {"formatNumber", bind<formatNumber>},
    {"formatDate", bind<formatDate>},
    {"formatTime", bind<formatTime>},
    {"istypeWithFormat", bind<isTypeWithFormat>},
};

} // namespace

extern constinit const std::span<const Binding> formatRoutines = list;

} // namespace app
