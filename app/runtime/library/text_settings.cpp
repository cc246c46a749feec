#include "app/runtime/library/text_settings.h"

#include "app/runtime/error_numbers.h"
#include "engine/editing/focus.h"
#include "engine/status.h"
#include "engine/text/font_lists.h"
#include "engine/values/conversion.h"
#include "engine/values/numbers.h"
#include "engine/values/points.h"

namespace app {

using engine::CallRecord;
using engine::Value;

void setNewStyle(Runtime &runtime, Value list) {
    if (!FontStyleFromList(runtime.call, runtime.drawing.text.font, list))
        CDBSETPLERR(runtime.call, engine::errorNumber::notValidHere, list);
}

// In halves: the records say 0 for 1, 1 for 1.5 and 2 for 2.
Value getLineSpacing(Runtime &runtime) {
    return VALUENEWFROMDOUBLE(runtime.call, 1 + runtime.drawing.text.paragraph.spacing / 2.0);
}
void setLineSpacing(Runtime &runtime, Value value) {
    const auto wanted = engine::VALUEASC<double>(runtime.call, engine::valueType::double_, value);
    if (!wanted) return;
    const double spacing = (*wanted - 1) * 2;
    if (spacing != 0 && spacing != 1 && spacing != 2)
        return CDBSETPLERR(runtime.call, engine::errorNumber::notValidHere, value);
    runtime.drawing.text.paragraph.spacing = static_cast<uint8_t>(spacing);
}

Value getCaretLocation(CallRecord &call) {
    CallRecord own;
    uint32_t place = 0;
    CDBGETFOCUSPROP(own, call.client, engine::property::selectionLine, nullptr, &place);
    if (!place) return engine::nullValue;
    return VALUENEWPOINT(call, {static_cast<int16_t>(place >> 16), static_cast<int16_t>(place)});
}
void setCaretLocation(CallRecord &call, Value value) {
    constexpr uint16_t noText = 8313, notALocation = 8314;
    engine::Point place{1, 0};
    if (value.type() == engine::valueType::keyword) {
        if (value.keywordNumber()) place = {-1, -1}; // the end
    } else if (const auto point = engine::VALUEASC<engine::Point>(call, engine::valueType::point, value)) {
        if (point->x <= 0 || point->y < 0) return CDBSETPLERR(call, notALocation, value);
        place = *point;
    } else {
        return;
    }
    CallRecord own;
    CDBSETFOCUSPROP(own, call.client, engine::property::selectionLine, engine::pack(place.y, place.x));
    switch (own.status) {
    case 0: return;
    case engine::status::unknownProperty: return CDBSETPLERR(call, errorNumber::cannotSet);
    case engine::status::numberOutOfRange: return CDBSETPLERR(call, notALocation, value);
    case engine::status::noFocus: return CDBSETPLERR(call, noText);
    default: return CDBSETPLERR(call, own.status);
    }
}

} // namespace app
