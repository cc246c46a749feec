// Fields of records that name a resource of the book: an icon, a menu bar, a palette, a shared script.
//
// There are no resources yet: every field reads as the null value, and only null can be set.
#pragma once

#include "engine/classes/class_procedures.h"

namespace engine {

inline Value ResourceRefValue(uint16_t /*stored*/) {
    return nullValue;
}
inline bool ResolveResourceReference(const AnyRequest &request, data::Stored<uint16_t> &stored, Value value) {
    if (value && !value.isNull()) return request.fail(status::notAvailable);
    stored = 0;
    return true;
}

} // namespace engine
