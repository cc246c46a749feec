// The classes of an open book, and the way to an object's class.
//
// Each record has its class id in the word before it. A book has one row for each class that its objects may
// have; the ids up to 60 mean the same in every book, those of extension libraries belong to one book alone:
// never compare them across books.
//
// Messages and properties reach an object through these calls. They clear the status first, as every call
// does. The object is given by a pointer, when the caller has it locked, or by its reference, and is then
// locked for the call.
#pragma once

#include "data/records.h"
#include "engine/classes/class_description.h"
#include "engine/classes/class_procedures.h"
#include "engine/classes/loaded_library.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

int64_t Dispatch(CallRecord &call, void *object, DispatchMode mode, uint16_t number, MessageValue a = {},
                 MessageValue b = {});
int64_t DispatchSend(CallRecord &call, void *object, uint16_t message, MessageValue a = {},
                     MessageValue b = {});
int64_t DispatchGet(CallRecord &call, void *object, uint16_t property, MessageValue a = {},
                    MessageValue b = {});
int64_t DispatchSet(CallRecord &call, void *object, uint16_t property, MessageValue a = {},
                    MessageValue b = {});
int64_t DispatchSend(CallRecord &call, StoreFile file, ObjRef object, uint16_t message, MessageValue a = {},
                     MessageValue b = {});

// What message `enumerate` takes as the address in `a`: called for each object; true stops.
using ObjectVisitor = std::function<bool(std::byte *object, uint32_t id, uint16_t classId)>;

// One class: the facts of data/classes.tsv (size, marks, where styles lie in the record), and
// what serves it in this book.
struct ClassRow : data::ObjectClass {
    const ClassProcedures *procedures = nullptr; // null: nothing answers
    bool known = false;                          // false: no class has this id
    uint16_t nameHash = 0;
    std::shared_ptr<const LibraryClass> extension; // null: a class of the system

    bool is(uint16_t mark) const { return marks & mark; }
};

// A system book that the book needs: by which name it is looked for, where it was found, and the library that
// has asked for it (empty: the book itself).
struct BoundBook {
    std::string name, path, library;

    friend bool operator==(const BoundBook &, const BoundBook &) = default;
};

class ClassTable {
public:
    ClassTable() { rows_.reserve(mostClasses); } // so that rows stay where they are
    // Null for an id that the book doesn't know.
    const ClassRow *row(uint16_t classId) const {
        return classId < rows_.size() && rows_[classId].known ? &rows_[classId] : nullptr;
    }
    // By name, letter case ignored.
    const ClassRow *find(std::string_view name) const;
    // By the name that its library has given it; empty: a class of the system.
    const ClassRow *find(std::string_view name, std::string_view library) const;
    std::vector<const ClassRow *> all() const;

    std::vector<BoundBook> systemBooks;
    std::vector<LoadedLibrary> libraries;
    std::shared_ptr<const uint32_t> vbxBook; // for controls of another kind (engine/extensions/vbx.h)

private:
    friend class ClassRegistry;
    static constexpr uint16_t mostClasses = 190;
    ClassRow &newRow(uint16_t classId);

    std::vector<ClassRow> rows_;
};

// Status 1 for a class that the object's book doesn't know, 255 where there is no class table at all.
const ClassRow *ClassRowOf(CallRecord &call, const void *object);

// The procedures of the built-in classes that have been written, by class id; null for the others.
const ClassProcedures *builtInProcedures(uint16_t classId);

// Bases without objects of their own.
extern const ClassProcedures baseClass;       // QVXBASE: messages answer 0, properties end in status 127
extern const ClassProcedures userClass;       // QVXUSER: what all described classes have in common
extern const ClassProcedures bookObjectClass; // QVXBOBJ: for objects on pages

} // namespace engine
