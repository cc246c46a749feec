// What every object of a book has, whatever its class: user properties and a script. Each class keeps them in
// fields of its own record.
#pragma once

#include "data/records.h"
#include "engine/classes/class_procedures.h"
#include "engine/classes/user_properties.h"

#include <cstdint>
#include <functional>
#include <optional>

namespace engine {

struct HandlerInScript;

// Fields of a record, which must stay locked.
struct ObjectParts {
    UserProperties &userProperties;
    data::Stored<uint16_t> &script; // where it is, in the way that the kind tells
    uint8_t &flags;                 // whose lowest two bits are the kind of the script
};

// Nothing for records that are no objects.
std::optional<ObjectParts> partsOf(const void *object);

// The base of all classes of objects, which answers for these parts. A script travels as an ObjectScript
// (object_scripts.h), a list of handlers asks for one kind.
extern const ClassProcedures partsClass;
// Messages listHandlers and walkHandlers (the notify handlers alone) take the address of one: false stops.
using HandlerVisitor = std::function<bool(const HandlerInScript &)>;

} // namespace engine
