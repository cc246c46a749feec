// The names of classes, messages and properties, and what travels with a message.
#pragma once

#include "data/classes.h"
#include "data/object-messages.h"
#include "data/properties.h"
#include "platform/messages.h"

#include <cstdint>

namespace engine {

namespace objectClass = data::objectClass;
namespace classMark = data::classMark;
namespace objectMessage = data::objectMessage;
namespace property = data::property;

constexpr bool isHotword(uint16_t classId) { // in a text of its own, or in one of a record field
    return classId == objectClass::Hotword || classId == objectClass::RHOTWORD;
}
constexpr bool isTextClass(uint16_t classId) { // with words that readers can write in
    return classId == objectClass::Field || classId == objectClass::RecordField ||
           classId == objectClass::ComboBox;
}

constexpr bool isFromLibrary(uint16_t classId) { // or the root of these classes
    return classId >= objectClass::QvxBase;
}

// A number, two packed halves, or the address of something that lives until the message is answered.
using platform::MessageValue;
using platform::pack;

// An object of the page or background at hand.
struct ObjectId {
    uint16_t classId = 0;
    uint32_t id = 0;

    friend bool operator==(const ObjectId &, const ObjectId &) = default;
};

} // namespace engine
