// User properties: what scripts add to an object by setting a property that its class doesn't have.
//
// An object has a field for its list, which is 0 while it has none. The list, the names and small values lie
// in the object's own segment, values above a kilobyte in large blocks of the book. Letter case does not
// matter in names. Those that begin with a colon belong to the engine: scripts never see them in a list.
//
// Each call takes the locked record of the object and its field. A list that is damaged fails with status
// 116.
#pragma once

#include "data/records.h"
#include "engine/call_record.h"
#include "engine/store/store.h"
#include "engine/values/stored_values.h"

#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

using UserProperties = Near<data::UserPropertyList>;

// The null value removes the property. Status 54: no name, or a value that can't be stored.
bool UserPropertySet(CallRecord &call, const void *object, UserProperties &list, std::string_view name,
                     Value value);
// The null value when there is no such property.
Value UserPropertyGet(CallRecord &call, const void *object, UserProperties list, std::string_view name);

// The same with the bytes that are stored. No bytes: no such property.
bool setUserPropertyBytes(CallRecord &call, const void *object, UserProperties &list, std::string_view name,
                          std::span<const std::byte> bytes);
std::vector<std::byte> userPropertyBytes(CallRecord &call, const void *object, UserProperties list,
                                         std::string_view name);
// How many bytes there are.
uint32_t UserPropertyInfo(CallRecord &call, const void *object, UserProperties list, std::string_view name);

// The names that scripts may see, as a list value; null when there are none.
Value UserPropertyNames(CallRecord &call, const void *object, UserProperties list);

// All of them, in the order in which they were made.
struct UserPropertyBytes {
    std::string name;
    std::vector<std::byte> bytes;

    bool isInSegment() const; // not in a large block
};
std::vector<UserPropertyBytes> userPropertiesOf(CallRecord &call, const void *object, UserProperties list);
// Gives the references in them other texts, which must be no longer. Such properties keep their place.
void shortenReferences(const void *object, UserProperties list, const ChangeReference &change);
// Before the object goes: gives back the large blocks, too.
bool UserPropertyFree(CallRecord &call, const void *object, UserProperties &list);

} // namespace engine
