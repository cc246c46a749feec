// The names of classes, messages and properties, and what travels with a message.
#pragma once

#include "data/classes.h"
#include "data/object-messages.h"
#include "data/properties.h"
#include "platform/messages.h"

namespace engine {

namespace objectClass = data::objectClass;
namespace classMark = data::classMark;
namespace objectMessage = data::objectMessage;
namespace property = data::property;

// A number, two packed halves, or the address of something that lives until the message is answered.
using platform::MessageValue;
using platform::pack;

} // namespace engine
