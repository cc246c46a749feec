// The class registry of a book: which classes its objects may have, with the id of each, in the book itself.
//
// A book takes its ids along, so that an extension class keeps the id under which its objects were stored.
// From the registry the class table is made whenever the book is opened.
#pragma once

#include "engine/classes/class_table.h"
#include "engine/status.h"

#include <string>
#include <string_view>
#include <vector>

namespace engine {

struct BookFile;

// Gives a new book its registry, and the open book its class table. The book then counts as changed only if
// it did before.
bool ClassBindingCreate(CallRecord &call, BookFile &book);
// For a book that is being opened. Status 255: the registry is damaged. 240: the book needs an extension
// library, or has a class, that isn't there.
bool ClassBindingLoad(CallRecord &call, BookFile &book);

// Living objects of a class in a book; it can't do without the class's library meanwhile.
void countObject(const void *object, int change);

// The registry at work. Its record stays locked meanwhile.
class ClassRegistry {
public:
    ClassRegistry(CallRecord &call, StoreFile file, ObjRef registry);
    ClassRegistry(CallRecord &call, const BookFile &book);
    explicit operator bool() const { return static_cast<bool>(registry_); }
    uint8_t status() const { return call_.status; } // of the last call

    // The first entry that passes. None: status 0 when there is no such entry, else the chain is damaged.
    template<class Passes>
    data::ClassEntry *find(Passes passes) {
        call_.status = 0;
        Near<data::ClassEntry> next = registry_->first;
        for (int left = lastId + 1; next; --left) {
            data::ClassEntry *const entry = nearRecord(registry_.get(), next);
            if (!entry || entry->format != entryFormat || left == 0) {
                call_.status = status::damaged;
                return nullptr;
            }
            if (passes(*entry)) return entry;
            next = entry->next;
        }
        return nullptr;
    }
    data::ClassEntry *find(uint16_t id) {
        return find([id](const data::ClassEntry &entry) { return entry.id == id; });
    }
    data::ClassEntry *find(std::string_view name, std::string_view library);
    std::string_view text(Near<void> name) const;

    // The table with the classes of the system; null with a status.
    std::unique_ptr<ClassTable> makeTable();

    // ---- Extension libraries and system books that the book needs, by their plain names ----

    std::vector<std::string> libraries();
    bool addLibrary(std::string_view name);
    void removeLibrary(std::string_view name);

    // A class that a library brings gets its row, and its entry when the book has none yet. Null, with a
    // status, when the description is no good, or belongs to an older library than the book has known.
    const ClassRow *enter(ClassTable &table, const ClassDescription &description, std::string_view library);
    void remove(ClassTable &table, uint16_t id);
    std::vector<std::byte> dataOf(uint16_t id); // of the class

private:
    static constexpr uint16_t format = 2, entryFormat = 1;
    static constexpr uint16_t firstFreeId = 58, lastId = 189;

    struct NewEntry {
        std::string_view name, uniqueName, library;
        uint16_t id = 0; // of a class with a version it is one that is free
        uint16_t baseId = 0, version = 0;
        uint32_t size = 0;
        std::span<const std::byte> data;
    };
    data::ClassEntry *add(const NewEntry &given);
    void free(Near<data::ClassEntry> place);
    bool setData(data::ClassEntry &entry, std::span<const std::byte> data);
    uint16_t newId();
    bool enterBuiltIn(ClassTable &table, uint16_t id, data::ClassEntry *entry, uint16_t version);
    std::string uniqueName(std::string_view name);

    friend bool ClassBindingCreate(CallRecord &call, BookFile &book);

    CallRecord &call_;
    Locked<data::ClassRegistry> registry_;
};

} // namespace engine
