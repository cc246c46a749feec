// Points, rectangles and icons. The makers answer noValue when the heap is full.
#pragma once

#include "engine/call_record.h"
#include "engine/values/native.h"

#include <cstddef>
#include <span>

namespace engine {

Value VALUENEWPOINT(CallRecord &call, Point point);
Value VALUENEWRECT(CallRecord &call, Rect rect);
Value VALUENEWICON(CallRecord &call, std::span<const std::byte> image);

} // namespace engine
