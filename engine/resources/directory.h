// The resources of one type in a book: pictures, icons, palettes and the like, each with an id, perhaps a
// name, and a count of the objects that use it.
//
// Records keep the id + 1 of a resource, and 0 for none, so the last number is never an id. Who stores an id
// counts the use; a resource that is used can't be removed.
#pragma once

#include "engine/books/book_file.h"
#include "engine/resources/resource_types.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

// All calls leave a status when they fail: 66 when there is no such resource.
class ResourceDirectory {
public:
    // The book must stay open for as long as this lives.
    ResourceDirectory(CallRecord &call, BookFile &book, uint16_t type);

    std::vector<uint16_t> ids() const; // in the order in which they came
    bool has(uint16_t id) const { return find(id) != nullptr; }
    uint16_t named(std::string_view name); // 0: none
    // One with the same name and the same content; 0: none, without a status.
    uint16_t same(std::string_view name, std::span<const std::byte> data);

    std::string name(uint16_t id);
    bool setName(uint16_t id, std::string_view name);
    uint16_t uses(uint16_t id);
    ResourceBytes data(uint16_t id);

    uint16_t add(std::string_view name, std::span<const std::byte> data); // its id, or 0
    bool replace(uint16_t id, std::span<const std::byte> data);
    bool remove(uint16_t id); // status 44 while it is used
    bool use(uint16_t id);
    bool release(uint16_t id);

private:
    using Record = data::ResourceRecord;

    std::span<data::ResourceEntry> entries() const;
    std::span<data::ResourceNameSlot> names() const;
    data::ResourceEntry *find(uint16_t id) const;
    std::string_view nameAt(size_t index) const;
    Locked<Record> record(uint16_t id);
    ResourceBytes dataOf(const Record &record);

    bool begin();
    bool makeRoom();
    uint16_t freeId() const;
    // Puts data into a segment that has room for it.
    ObjRef store(std::span<const std::byte> data);
    ObjRef storeIn(ObjRef segment, std::span<const std::byte> data);
    void drop(ObjRef record);

    CallRecord &call_;
    BookFile &book_;
    uint16_t type_;
    Locked<data::ResourceTable> table_;
    bool isClosed_ = false; // there is no such type, or the table is damaged
};

} // namespace engine
