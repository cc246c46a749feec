// Finding pages and backgrounds by name without loading them: a hash table in the book file, one for the
// pages of a book and one for its backgrounds.
//
// Letter case does not matter, and only the first 32 characters count. Several objects may bear one name; the
// index keeps them in the order in which they got it. It says nothing about what stands in the objects
// themselves: whoever names an object tells the index.
//
// The index lies in the segment of the Book record and its buckets in segments of their own. When one of them
// is full, the index is made anew with twice as many, so a new name can move it. Each call takes the index
// from the locked book and leaves a status when it fails: 66 when nobody bears the name, 116 when the index
// is damaged. After a failure everything is as it was before.
#pragma once

#include "data/records.h"
#include "engine/store/store.h"

#include <string_view>

namespace engine {

using data::NameIndex;

Near<NameIndex> newNameIndex(CallRecord &call, const void *book, uint16_t buckets);

// The first object with a name.
ObjRef NameIndexLookup(CallRecord &call, const void *book, Near<NameIndex> index, std::string_view name);
// Nameless objects are not in the index: an empty name adds and removes nothing.
bool addName(CallRecord &call, const void *book, Near<NameIndex> &index, std::string_view name, ObjRef owner);
bool removeName(CallRecord &call, const void *book, Near<NameIndex> index, std::string_view name,
                ObjRef owner);
bool changeName(CallRecord &call, const void *book, Near<NameIndex> &index, std::string_view oldName,
                std::string_view newName, ObjRef owner);

} // namespace engine
