// What every object of a book has, whatever its class: user properties and a script. Each class keeps them in
// fields of its own record.
#pragma once

#include "data/records.h"
#include "engine/core/user_properties.h"

#include <cstdint>
#include <optional>

namespace engine {

// Fields of a record, which must stay locked.
struct ObjectParts {
    UserProperties &userProperties;
    data::Stored<uint16_t> &script; // where it is, in the way that the kind tells
    uint8_t &flags;                 // whose lowest two bits are the kind of the script
};

// Nothing for records that are no objects.
std::optional<ObjectParts> partsOf(const void *object);

} // namespace engine
