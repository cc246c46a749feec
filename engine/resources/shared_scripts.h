// Scripts that several objects share: resources that each of them names beside its own script. A message that
// the object's own script doesn't answer comes to the shared one, and then to what the object belongs to.
#pragma once

#include "data/records.h"
#include "engine/call_record.h"
#include "engine/resources/resource_types.h"
#include "engine/scripts/object_scripts.h"

#include <span>

namespace engine {

struct BookFile;

// What a locked object names; none for most.
ResourceReference sharedScriptOf(const void *object);
// Where books, pages, backgrounds and viewers keep it; null for all others.
Near<data::SharedScript> *sharedScriptPlace(void *object);

// An empty script, with a status, when there is none. Setting one that has other handlers than before makes
// everybody look for handlers anew.
ObjectScript GetSharedScript(CallRecord &call, ResourceReference resource);
bool SetSharedScript(CallRecord &call, ResourceReference resource, const ObjectScript &script);

// Between a script and the content of such a resource. Nothing is read that isn't there.
ObjectScript scriptInContent(std::span<const std::byte> content);
ResourceBytes contentOfScript(const ObjectScript &script);

// Before and after a resource is replaced: tells who has to know that.
void sharedScriptChanged(const BookFile &book, const ResourceBytes &before, const ResourceBytes &after);

} // namespace engine
