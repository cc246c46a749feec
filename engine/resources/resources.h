// What is done with the resources of books: by scripts, by the program and by the objects that show them.
//
// Filters (filter.h) know the files. Whatever changes a resource here tells the windows of its book.
#pragma once

#include "engine/call_record.h"
#include "engine/resources/resource_types.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace engine {

struct BookFile;

// ---- For scripts and programs ----
//
// Books are given by their references. All leave a status: 66, there is no such resource.

ResourceReference RESMGRIMPORT(CallRecord &call, Value book, uint16_t type, std::string_view name,
                               std::string_view file);
// A bitmap from a picture in one piece, as the clipboard has it.
ResourceReference importPicture(CallRecord &call, Value book, std::span<const std::byte> packed);
bool RESMGREXPORT(CallRecord &call, ResourceReference resource, std::string_view file);
// With its name. Status 132: it is in that book.
ResourceReference RESMGRCOPY(CallRecord &call, Value book, ResourceReference resource);
bool RESMGRDELETE(CallRecord &call, ResourceReference resource); // status 44: it is used
bool replaceResource(CallRecord &call, ResourceReference resource, std::string_view file);
// Status 95: the other one has another type.
bool replaceResource(CallRecord &call, ResourceReference resource, ResourceReference by);
bool replaceResource(CallRecord &call, ResourceReference resource, const ResourceBytes &data);

ResourceBytes RESMGREXTRACT(CallRecord &call, ResourceReference resource);
// A cursor, icon, bitmap or palette of the system, which the caller destroys.
int64_t RESMGREXTRACTGDI(CallRecord &call, ResourceReference resource);
std::vector<ResourceReference> RESMGRENUM(CallRecord &call, Value book, uint16_t type);
ResourceReference findResource(CallRecord &call, Value book, uint16_t type, uint32_t id);
ResourceReference findResource(CallRecord &call, Value book, uint16_t type, std::string_view name);

std::string RESMGRGETNAME(CallRecord &call, ResourceReference resource);
bool RESMGRSETNAME(CallRecord &call, ResourceReference resource, std::string_view name);
uint16_t RESMGRGETREFCNT(CallRecord &call, ResourceReference resource);
// Asks the filter; `code` is a filterQuery.
int64_t queryResource(CallRecord &call, ResourceReference resource, uint16_t code);

// A resource of something that its type holds.
ResourceBytes resourceBytes(uint16_t type, std::span<const std::byte> content);

// ---- For who keeps one ----

// Resources that have come into a book for something that may still fail: when it has, they go again.
class NewResources {
public:
    NewResources() = default;
    NewResources(NewResources &&other) noexcept : resources_(std::exchange(other.resources_, {})) {}
    NewResources &operator=(NewResources &&other) noexcept {
        std::swap(resources_, other.resources_);
        return *this;
    }
    ~NewResources(); // removes those that nobody uses

    void add(ResourceReference resource) { resources_.push_back(resource); }

private:
    std::vector<ResourceReference> resources_;
};

// Counts a use. One of another book comes into this one first, unless there is the same already. The answer
// is what records keep: the id + 1, or 0 with a status.
uint16_t useResource(CallRecord &call, BookFile &book, ResourceReference resource);
uint16_t useResource(CallRecord &call, BookFile &book, uint16_t type, std::string_view name,
                     std::span<const std::byte> data, NewResources *made = nullptr);
void releaseResource(BookFile &book, uint16_t type, uint16_t stored);

// All that brings a resource back, also when it has been removed meanwhile.
struct KeptResource {
    ResourceReference reference; // none: there was none
    std::string name;
    ResourceBytes data;
};
KeptResource keepResource(ResourceReference resource);
uint16_t useResource(CallRecord &call, BookFile &book, const KeptResource &resource,
                     NewResources *made = nullptr);

} // namespace engine
