// Values as books keep them: a 16-bit type, then a form that depends on it. Points, rectangles, dates, lists
// and references are kept as their texts and come back as texts.
//
// What comes from a book may be damaged: a reader never leaves the bytes that it is given, and refuses what
// no writer makes.
#pragma once

#include "engine/call_record.h"

#include <cstddef>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

// What becomes of the text of a reference, or of a list, which may hold some.
using ChangeReference = std::function<std::string(std::string_view)>;

// Empty, with the error recorded, when the value cannot be stored.
std::vector<std::byte> ValueWriteStored(CallRecord &call, Value value, const ChangeReference &change = {});

// noValue when the bytes hold no sound value, or no memory is left. `size` is then 0, else the bytes used.
struct StoredValue {
    Value value;
    size_t size = 0;
};
StoredValue ValueReadStored(CallRecord &call, std::span<const std::byte> stored);

bool mayReferToBooks(Value value); // a reference, or a list or array, which may hold some
// Gives the references in a stored value other texts; all else stays. False: some stay, too, since they would
// be longer than a text can be.
bool changeStoredReferences(std::vector<std::byte> &stored, const ChangeReference &change);

} // namespace engine
