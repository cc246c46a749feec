/*
 * Keeps a chain of entries in the book that ties each class to an id, and builds the class table
 * of the open book from it. ClassBindingLoad takes the registry that the header names, or has
 * ClassBindingCreate make one; both then go through bind, which enters the built-in classes, next
 * the root of the extension classes, and the libraries last. That order matters, because enter
 * looks up the root and the base of a class among the rows that are there. All methods share one
 * call record, and each find sets its status back to 0, so a status has to be looked at before the
 * next search.
 */
#include "engine/classes/class_registry.h"

#include "data/lookup.h"
#include "engine/books/book_file.h"
#include "engine/classes/near_arrays.h"
#include "engine/classes/near_text.h"
#include "engine/extensions/libraries.h"
#include "platform/text.h"

#include <algorithm>
#include <cstddef>

namespace engine {
namespace {

// In the order in which their entries stand in a new registry.
constexpr uint16_t builtInClasses[] = {
    objectClass::ClassTbl,    objectClass::ClassEntry, objectClass::MEMBLOCK,   objectClass::PTABLE,
    objectClass::WINDOWSEG,   objectClass::ICONRESTAB, objectClass::ICONRESSEG, objectClass::ICONRES,
    objectClass::Page,        objectClass::Background, objectClass::OBJTABLE,   objectClass::IDTABLE,
    objectClass::NAMETAB,     objectClass::Rectangle,  objectClass::Ellipse,    objectClass::RoundedRectangle,
    objectClass::Pie,         objectClass::Arc,        objectClass::Polygon,    objectClass::IrregularPolygon,
    objectClass::Line,        objectClass::AngledLine, objectClass::Curve,      objectClass::PaintObject,
    objectClass::Picture,     objectClass::Group,      objectClass::OLE,        objectClass::Stage,
    objectClass::Book,        objectClass::Viewer,     objectClass::Button,     objectClass::Field,
    objectClass::RecordField, objectClass::ComboBox,   objectClass::Hotword,    objectClass::RHOTWORD,
};

constexpr uint16_t handedOut = 1, fixedId = 1; // flag bits of the registry and of an entry
constexpr uint16_t registryAt = offsetof(data::BookHeaderArea, classRegistry);

using NamePlace = data::Stored<uint16_t>;

// Without regard to case, so "Dial" and "DIAL" are one class.
bool isSame(std::string_view a, std::string_view b) {
    return platform::lstrcmpi(a, b) == 0;
}
std::string_view nameOf(uint16_t id) {
    return data::find(data::classes, &data::ObjectClass::id, id)->name;
}

// Zero as long as the header names no registry, which is how ClassBindingLoad knows that it has to
// make one.
ObjRef registryOf(CallRecord &call, const BookFile &book) {
    return ObjRef(OBJGETHDRLONG(call, book.file, registryAt));
}

} // namespace

// ---- Entries ----

ClassRegistry::ClassRegistry(CallRecord &call, StoreFile file, ObjRef registry)
    : call_(call), registry_(call, file, registry) {
    // A record of another class or format is let go at once, so that no method reads it as a
    // registry. Callers have to test the object before they use it.
    if (registry_ &&
        (classOf(registry_.get()) != data::ClassRegistry::classId || registry_->format != format))
        registry_ = {};
    if (!registry_) call.status = status::damaged;
}
ClassRegistry::ClassRegistry(CallRecord &call, const BookFile &book)
    : ClassRegistry(call, book.file, registryOf(call, book)) {}

std::string_view ClassRegistry::text(Near<void> name) const {
    return nearText(registry_.get(), name);
}

// Name and library count together, since two libraries may each bring a class of the same name.
// Built-in classes have an empty library.
data::ClassEntry *ClassRegistry::find(std::string_view name, std::string_view library) {
    return find([&](const data::ClassEntry &entry) {
        return isSame(text(entry.name), name) && isSame(text(entry.library), library);
    });
}

// Goes round the ids 58 to 189 once, 132 tries in all, and gives 0 when each is taken. The search
// goes on from the last id given, so the id of a removed class comes up again only after a full
// round: after 189 nextId is 190, which starts over at 58.
uint16_t ClassRegistry::newId() {
    for (int tries = lastId - firstFreeId; tries >= 0; --tries) {
        uint16_t id = registry_->nextId;
        if (id < firstFreeId || id > lastId) id = firstFreeId;
        registry_->nextId = id + 1;
        // A damaged chain gives null here as well, and the id then passes for free. The walk in
        // add that follows finds the damage.
        if (find(id)) continue;
        registry_->flags |= handedOut;
        registry_->highestId = std::max<uint16_t>(registry_->highestId, id);
        return id;
    }
    return 0;
}

// Nothing stays of an entry that can't be made.
data::ClassEntry *ClassRegistry::add(const NewEntry &given) {
    const bool isFixed = given.version == 0;
    const uint16_t id = isFixed ? given.id : newId();
    if (id == 0 && !isFixed) return fail(call_, status::generalFailure), nullptr;
    // Null with status 0 means an empty chain, where the new entry becomes the first. A damaged
    // chain ends it here, before anything is allocated.
    data::ClassEntry *last = find([](const data::ClassEntry &entry) { return !entry.next; });
    if (call_.status) return nullptr;

    const Near<data::ClassEntry> place(
        OBJNEWNEAR(call_, registry_.get(), sizeof(data::ClassEntry), data::ClassEntry::classId).offset);
    if (!place) return nullptr;
    data::ClassEntry *const entry = nearRecord(registry_.get(), place);
    const bool isWhole = setNearText(call_, registry_.get(), entry->name, given.name) &&
                         setNearText(call_, registry_.get(), entry->uniqueName, given.uniqueName) &&
                         setNearText(call_, registry_.get(), entry->library, given.library) &&
                         setData(*entry, given.data);
    if (!isWhole) {
        const uint8_t status = call_.status;
        free(place);
        call_.status = status;
        return nullptr;
    }
    // The entry joins the chain only at the end, when it is complete: find takes an entry without
    // this format for damage to the whole chain.
    entry->format = entryFormat;
    entry->id = id;
    entry->baseId = given.baseId;
    entry->flags = isFixed ? fixedId : 0;
    entry->objectSize = given.size;
    entry->version = given.version;
    (last ? last->next : registry_->first) = place;
    OBJTOUCH(registry_.get());
    return entry;
}

// Doesn't touch the chain, so the entry must be out of it, or not in it yet. The parts go before
// the entry that holds their places, and failures stay in a call record of their own.
void ClassRegistry::free(Near<data::ClassEntry> place) {
    CallRecord ignored;
    const data::ClassEntry &entry = *nearRecord(registry_.get(), place);
    for (const Near<void> part : {entry.name, entry.uniqueName, entry.library, entry.data})
        if (part) OBJFREENEAR(ignored, registry_.get(), part);
    OBJFREENEAR(ignored, registry_.get(), Near<void>(place.offset));
}

// The row is emptied even when the registry has no entry for the id.
void ClassRegistry::remove(ClassTable &table, uint16_t id) {
    if (id < table.rows_.size()) table.rows_[id] = {};
    data::ClassEntry *const entry = find(id);
    if (!entry) return;
    const Near<data::ClassEntry> place(OBJOPTOOH(call_, entry).offset), next = entry->next;
    // The first walk reached the entry, so this one meets the entry before it without running into
    // damage. Null therefore means that the entry stands first. The link has to lead past it
    // before it is freed.
    data::ClassEntry *const before =
        find([&](const data::ClassEntry &other) { return other.next.offset == place.offset; });
    (before ? before->next : registry_->first) = next;
    free(place);
    OBJTOUCH(registry_.get());
}

// Another size moves the data. Without bytes of its own a class keeps what is there.
bool ClassRegistry::setData(data::ClassEntry &entry, std::span<const std::byte> data) {
    if (data.empty()) return true;
    // The entry keeps the size in 16 bits, so 65535 bytes are the most.
    if (data.size() > UINT16_MAX) return fail(call_, status::recordTooLarge);
    if (entry.dataSize != data.size()) {
        if (!resizeArray<std::byte>(call_, registry_.get(), entry.data, data.size())) return false;
        // Only after the array has its new length, so that the size and the bytes agree even when
        // the call above fails.
        entry.dataSize = static_cast<uint16_t>(data.size());
    }
    // The place is read from the entry again, as the resizing may have changed it.
    std::ranges::copy(data, nearRecord(registry_.get(), entry.data.offset, 1));
    return true;
}

// A copy, which stays good when the registry is unlocked. It is empty both for an unknown class
// and for one without data.
std::vector<std::byte> ClassRegistry::dataOf(uint16_t id) {
    const data::ClassEntry *const entry = find(id);
    if (!entry || !entry->data) return {};
    const auto data = itemsOf<std::byte>(call_, registry_.get(), entry->data, entry->dataSize);
    return {data.begin(), data.end()};
}

// ---- Libraries ----

std::vector<std::string> ClassRegistry::libraries() {
    // The names are copied out, so addLibrary can allocate in the record while it still holds the
    // list.
    std::vector<std::string> names;
    for (const uint16_t name :
         itemsOf<NamePlace>(call_, registry_.get(), registry_->libraries, registry_->libraryCount))
        names.emplace_back(text(Near<void>(name)));
    return names;
}

// A library that is listed already counts as added. Names are compared with case here, unlike
// those of classes.
bool ClassRegistry::addLibrary(std::string_view name) {
    const std::vector<std::string> known = libraries();
    if (call_.status) return false;
    if (std::ranges::find(known, name) != known.end()) return true;
    const Near<void> text = newNearText(call_, registry_.get(), name);
    if (!text) return false;
    const size_t count = known.size() + 1;
    // The text is there before the list grows, and the count goes up last. When the list can't
    // grow, the text is freed and the old list still holds with its old count.
    if (!resizeArray<NamePlace>(call_, registry_.get(), registry_->libraries, count)) {
        CallRecord ignored;
        OBJFREENEAR(ignored, registry_.get(), text);
        return false;
    }
    itemsOf<NamePlace>(call_, registry_.get(), registry_->libraries, count).back() = text.offset;
    ++registry_->libraryCount;
    OBJTOUCH(registry_.get());
    return true;
}

void ClassRegistry::removeLibrary(std::string_view name) {
    const std::vector<std::string> known = libraries();
    const auto at = static_cast<size_t>(std::ranges::find(known, name) - known.begin());
    if (at == known.size()) return;
    const auto places = itemsOf<NamePlace>(call_, registry_.get(), registry_->libraries, known.size());
    CallRecord ignored;
    // Before the item is erased, because the place of the text is known only from it. With three
    // names, erasing the second moves the third up and leaves a count of 2; the array itself isn't
    // made shorter here, and the next addLibrary sets its length.
    OBJFREENEAR(ignored, registry_.get(), Near<void>(uint16_t{places[at]}));
    eraseItem(places, at);
    --registry_->libraryCount;
    OBJTOUCH(registry_.get());
}

// ---- Classes of the system ----

std::unique_ptr<ClassTable> ClassRegistry::makeTable() {
    // Fixed classes are looked up by id, but the root by name, as its id is whatever newId gave it
    // in this book. One class that fails costs the whole table.
    auto table = std::make_unique<ClassTable>();
    for (const uint16_t id : builtInClasses)
        if (!enterBuiltIn(*table, id, find(id), 0)) return nullptr;
    // The root class of extension objects is built in, too, but has no id of its own.
    const bool hasRoot =
        enterBuiltIn(*table, objectClass::QvxBase, find(nameOf(objectClass::QvxBase), {}), 1);
    return hasRoot ? std::move(table) : nullptr;
}

// Gives a built-in class its row, and its entry when the book has none yet.
bool ClassRegistry::enterBuiltIn(ClassTable &table, uint16_t id, data::ClassEntry *entry, uint16_t version) {
    // Relies on the status of the find that the caller has just made: no entry with status 0 means
    // one is to be added, while no entry with a status means a damaged chain, to which nothing may
    // be added.
    const data::ObjectClass &facts = *data::find(data::classes, &data::ObjectClass::id, id);
    // Fixed classes are entered with size 0, so only for the root does the book hold the program
    // to a record size.
    const uint32_t size = version ? facts.size : 0;
    if (!entry && !call_.status)
        entry =
            add({.name = facts.name, .uniqueName = facts.name, .id = id, .version = version, .size = size});
    if (!entry || call_.status) return false;
    if (entry->version != version || entry->objectSize != size)
        return fail(call_, entry->version == version ? status::classSizeDiffers : status::damaged);
    // An id that was handed out lies beyond those of the other classes.
    if (entry->id != id && (entry->id < firstFreeId || entry->id > lastId || table.row(entry->id)))
        return fail(call_, status::damaged);
    ClassRow &row = table.newRow(entry->id);
    static_cast<data::ObjectClass &>(row) = facts;
    // The facts carry the general id of the class, which for the root isn't the one this book gave
    // it. The procedures still go by the general one.
    row.id = entry->id;
    row.nameHash = data::nameHash(row.name);
    row.procedures = builtInProcedures(id);
    return true;
}

// ---- Classes from libraries ----

namespace {

// Whether scripts already read the name as something else: a symbol from one of these tables, or a
// property.
bool isWord(std::string_view name) {
    using data::SymbolTable;
    return std::ranges::any_of(
               std::array{SymbolTable::messages, SymbolTable::keywords, SymbolTable::systemWords,
                          SymbolTable::keys, SymbolTable::resourceTypes, SymbolTable::tools},
               [name](SymbolTable table) { return data::findSymbol(table, name) != nullptr; }) ||
           std::ranges::any_of(data::properties,
                               [name](const data::Property &one) { return isSame(one.name, name); });
}

// One of the same library, or else of any other one.
const ClassRow *baseOf(const ClassTable &table, const ClassDescription &description,
                       std::string_view library) {
    if (const ClassRow *const own = table.find(description.base, library)) return own;
    const auto all = table.all();
    // Extension classes are compared by the name their library gives them, not by the one they got
    // in this book, so a base "Dial" is found even if it is known as "Dial1" here.
    const auto found = std::ranges::find_if(all, [&](const ClassRow *row) {
        return isSame(row->extension ? row->extension->description.name : row->name, description.base);
    });
    return found == all.end() ? nullptr : *found;
}

// What the record of the class takes up. Each of its bases counts with all that it stands on, although that
// is in there already: stored objects are as long as that.
size_t recordSizeFor(const ClassDescription &description, const ClassRow &root, const LibraryClass *base) {
    // With a root of 10 bytes, a class A that adds 4 takes 14. B on A adds 6 and takes 10 + 6 + 14
    // = 30, not 20. C on B adds 2 and takes 10 + 2 + 30 + 14 = 56. Another way of counting would
    // no longer fit the objects that are stored.
    size_t size = root.size + description.size;
    for (; base; base = base->base.get()) size += base->size;
    return size;
}

// The row, which is that of the base so far, gets what the class says of itself.
void describe(ClassRow &row, LibraryClass made) {
    // Other marks in the description are dropped. Those of the base stay in the row, since marks
    // are only added.
    constexpr uint16_t ofItsOwn =
        classMark::focusable | classMark::ownsWindows | classMark::focusNotice | classMark::listener;
    row.marks |= classMark::creatable | (made.description.marks & ofItsOwn);
    // Has to come before the lines below, as the procedures of the row point into this shared
    // record. The record of the base, which the row lets go here, lives on through the base member
    // of the new one.
    row.extension = std::make_shared<const LibraryClass>(std::move(made));
    row.name = row.extension->name;
    row.nameHash = data::nameHash(row.name);
    row.procedures = &row.extension->procedures;
}

} // namespace

// The name by which scripts know the class: its own, unless that means something else in this book.
std::string ClassRegistry::uniqueName(std::string_view name) {
    constexpr size_t longest = 30;
    // Names in the registry count even if their library isn't loaded, so a name once given to a
    // class isn't given to another.
    const auto isTaken = [this](std::string_view wanted) {
        return isWord(wanted) ||
               find([&](const data::ClassEntry &entry) { return isSame(text(entry.uniqueName), wanted); });
    };
    std::string unique(name.substr(0, longest));
    for (int number = 1; isTaken(unique); ++number) {
        const std::string digits = std::to_string(number);
        // The name gives way to the digits, so the whole never exceeds 30 characters: a name of 30
        // keeps 29 before "1" and 28 before "10". A second "Dial" becomes "Dial1", a third
        // "Dial2".
        unique = std::string(name.substr(0, longest - digits.size())) + digits;
    }
    return unique;
}

// Needs a table from makeTable, with the root in it, and the base entered before the classes that
// stand on it. Until add is called the registry stays as it was, so a description refused before
// that leaves no trace.
const ClassRow *ClassRegistry::enter(ClassTable &table, const ClassDescription &description,
                                     std::string_view library) {
    const ClassRow *const root = table.find(nameOf(objectClass::QvxBase));
    const ClassRow *const base = baseOf(table, description, library);
    // Of the built-in classes only the root can be a base.
    if (!base || (base != root && !base->extension)) return fail(call_, status::noClass), nullptr;
    const size_t size = recordSizeFor(description, *root, base->extension.get());
    // Version 0 is no good because add would take the class for a built-in one with a fixed id.
    if (description.name.empty() || !description.version ||
        !ClassProcedures::canList(description.messages, description.properties))
        return fail(call_, status::generalFailure), nullptr;
    if (size > largestRecord) return fail(call_, status::recordTooLarge), nullptr;

    data::ClassEntry *entry = find(description.name, library);
    if (!entry && !call_.status)
        entry = add({.name = description.name,
                     .uniqueName = uniqueName(description.name),
                     .library = library,
                     .baseId = base->id,
                     .version = description.version,
                     .size = description.size,
                     .data = description.data});
    if (!entry) return nullptr;
    // What an older library doesn't know of its objects would be lost.
    if (description.version < entry->version) return fail(call_, status::extensionUnusable), nullptr;
    // Only the bytes that the class itself adds are compared. Going from version 1 with 12 bytes
    // to version 2 with 16 is fine and is noted below; version 2 with 20 bytes after that is
    // refused.
    if (description.version == entry->version && description.size != entry->objectSize)
        return fail(call_, status::classSizeDiffers), nullptr;
    // Before the version is noted, so that an entry whose data can't be stored keeps its old
    // version.
    if (!setData(*entry, description.data)) return nullptr;
    if (entry->version != description.version) {
        entry->version = description.version;
        entry->objectSize = description.size;
        OBJTOUCH(entry);
    }

    const uint16_t id = entry->id;
    const ClassRow *const taken = table.row(id);
    // Compared by address: an equal description in another place doesn't pass for the same one.
    const bool isOwn = taken && taken->extension && &taken->extension->description == &description;
    // The id may come from the file, so it is checked before it picks a row. Otherwise a class
    // could take the row of another.
    if (id <= data::ClassEntry::classId || id > lastId || (taken && !isOwn))
        return fail(call_, status::damaged), nullptr;
    ClassRow &row = table.newRow(id);
    // Starts as a copy of the base, so whatever the class doesn't set itself is inherited. The
    // arguments of describe below still read the extension and the procedures of the base from
    // this row, before describe replaces them.
    row = *base;
    row.id = id;
    row.size = static_cast<uint16_t>(size);
    describe(row, {.description = description,
                   .library = std::string(library),
                   .name = std::string(text(entry->uniqueName)),
                   .size = size,
                   .base = row.extension,
                   .procedures = {row.procedures, description.messages, description.properties}});
    return &row;
}

// ---- The binding of a book ----

namespace {

// Builds the table, and leaves a book that only got its entries as unchanged as it was.
bool bind(CallRecord &call, BookFile &book, ObjRef registry, bool wasChanged) {
    {
        // The block ends the lock on the registry before ClassBindingCreate may have to free its
        // segment.
        ClassRegistry classes(call, book.file, registry);
        book.classes = classes ? classes.makeTable() : nullptr;
        if (book.classes && !addLibraries(call, classes, book)) book.classes = nullptr;
    }
    if (!book.classes && call.status == 0) call.status = status::damaged;
    // A call record of its own, so that clearing the mark doesn't cover the status with which the
    // binding failed.
    CallRecord own;
    if (!wasChanged) ObjFileClearChanged(own, book.file);
    return book.classes != nullptr;
}

} // namespace

bool ClassBindingCreate(CallRecord &call, BookFile &book) {
    // Asked before the first allocation, which would count as a change itself.
    const bool wasChanged = ObjFileInfo(call, book.file).changed;
    const ObjRef registry =
        OBJNEWSEG(call, book.file, data::ClassRegistry::classId, sizeof(data::ClassRegistry));
    if (!registry) return false;
    {
        // This lock must end before bind takes its own. The first id to be tried is 58.
        const Locked<data::ClassRegistry> record(call, book.file, registry);
        record->format = ClassRegistry::format;
        record->highestId = record->nextId = ClassRegistry::firstFreeId;
    }
    if (!bind(call, book, registry, wasChanged)) {
        CallRecord own;
        OBJFREESEG(own, book.file, registry.segment);
        return false;
    }
    // The header gets the registry only once the binding has worked; after a failure it would name
    // a freed segment. bind has already cleared the mark by then, so it is cleared once more for
    // this write.
    setHeaderLong(call, book.file, registryAt, registry.number());
    if (!wasChanged) ObjFileClearChanged(call, book.file);
    return true;
}

bool ClassBindingLoad(CallRecord &call, BookFile &book) {
    const bool wasChanged = ObjFileInfo(call, book.file).changed;
    const ObjRef registry = registryOf(call, book);
    return registry ? bind(call, book, registry, wasChanged) : ClassBindingCreate(call, book);
}

// Does nothing for an object outside a book or a class without an entry, and the caller hears of
// no failure, as the call record is a local one.
void countObject(const void *object, int change) {
    const BookFile *const book = bookOfObject(object);
    CallRecord own;
    if (!book) return;
    ClassRegistry classes(own, *book);
    data::ClassEntry *const entry = classes ? classes.find(classOf(object)) : nullptr;
    if (!entry || (change < 0 && entry->objectCount == 0)) return;
    // A negative change works by wrapping round: -1 becomes 4294967295, and 5 plus that is 4. A
    // count of 0 is left alone above, as it would wrap to the highest number.
    entry->objectCount += static_cast<uint32_t>(change);
    OBJTOUCH(entry);
}

} // namespace engine
