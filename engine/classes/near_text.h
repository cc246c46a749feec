// Texts in segments: a record of their own, closed with a NUL.
#pragma once

#include "engine/call_record.h"
#include "engine/store/store.h"

#include <cstring>
#include <string_view>

namespace engine {

// Empty when there is none. It lies in the segment, and moves when its record is resized.
inline std::string_view nearText(const void *inSegment, Near<void> text) {
    const auto *const characters =
        reinterpret_cast<const char *>(text ? nearRecord(inSegment, text.offset, 1) : nullptr);
    if (!characters) return {};
    CallRecord own;
    return {characters, strnlen(characters, recordSize(own, inSegment, text))};
}

// None, with a status, when the segment has no room.
inline Near<void> newNearText(CallRecord &call, const void *inSegment, std::string_view text) {
    const Near<void> made = OBJNEWNEAR(call, inSegment, static_cast<uint32_t>(text.size() + 1));
    if (made) std::memcpy(nearRecord(inSegment, made.offset, 1), text.data(), text.size());
    return made;
}

// Puts another text into a field; an empty one is none. On failure the field has the old text.
inline bool setNearText(CallRecord &call, const void *inSegment, Near<void> &field, std::string_view text) {
    const Near<void> old = field, made = text.empty() ? Near<void>(0) : newNearText(call, inSegment, text);
    if (!made && !text.empty()) return false;
    field = made;
    return !old || OBJFREENEAR(call, inSegment, old);
}

} // namespace engine
