#include "engine/classes/class_registry.h"

#include "data/lookup.h"
#include "engine/books/book_file.h"
#include "engine/classes/near_arrays.h"
#include "engine/classes/near_text.h"
#include "engine/status.h"
#include "platform/text.h"
#include "utilities/files.h"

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

constexpr uint16_t registryFormat = 2, entryFormat = 1;
constexpr uint16_t firstFreeId = 58, lastId = 189;
constexpr uint16_t handedOut = 1, fixedId = 1; // flag bits of the registry and of an entry
constexpr uint16_t registryAt = offsetof(data::BookHeaderArea, classRegistry);
constexpr uint8_t registryDamaged = status::damaged;

std::string_view plainName(std::string_view path) {
    return path.substr(path.find_last_of("\\/:") + 1);
}

// Empty when there is no such file, or when it is no book.
std::string findSystemBook(std::string_view name, std::string_view beside) {
    std::string path = utilities::FILEINWINPATH(name, beside);
    CallRecord own;
    if (!path.empty() && OBJBOOKVERSION(own, path) != currentBookType) path.clear();
    return path;
}

} // namespace

// The registry at work. Its record stays locked meanwhile.
class ClassRegistry {
public:
    ClassRegistry(CallRecord &call, StoreFile file, ObjRef registry)
        : call_(call), registry_(call, file, registry) {
        if (registry_ &&
            (classOf(registry_.get()) != data::ClassRegistry::classId || registry_->format != registryFormat))
            registry_ = {};
        if (!registry_) call.status = registryDamaged;
    }
    explicit operator bool() const { return static_cast<bool>(registry_); }
    data::ClassRegistry &record() { return *registry_; }

    // The first entry that passes. None: status 0 when there is no such entry, else the chain is damaged.
    template<class Passes>
    data::ClassEntry *find(Passes passes) {
        call_.status = 0;
        Near<data::ClassEntry> next = registry_->first;
        for (int left = lastId + 1; next; --left) {
            data::ClassEntry *const entry = nearRecord(registry_.get(), next);
            if (!entry || entry->format != entryFormat || left == 0) {
                call_.status = registryDamaged;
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

    // The other files that the book needs: system books, and extension libraries.
    std::vector<std::string> libraries() {
        std::vector<std::string> names;
        for (const uint16_t name : itemsOf<data::Stored<uint16_t>>(
                 call_, registry_.get(), registry_->libraries, registry_->libraryCount))
            names.emplace_back(nearText(registry_.get(), Near<void>(name)));
        return names;
    }
    bool addLibrary(std::string_view name) {
        const std::vector<std::string> known = libraries();
        if (call_.status) return false;
        if (std::ranges::find(known, name) != known.end()) return true;
        const Near<void> text = newNearText(call_, registry_.get(), name);
        if (!text) return false;
        const size_t count = known.size() + 1;
        if (!resizeArray<data::Stored<uint16_t>>(call_, registry_.get(), registry_->libraries, count)) {
            CallRecord ignored;
            OBJFREENEAR(ignored, registry_.get(), text);
            return false;
        }
        itemsOf<data::Stored<uint16_t>>(call_, registry_.get(), registry_->libraries, count).back() =
            text.offset;
        ++registry_->libraryCount;
        OBJTOUCH(registry_.get());
        return true;
    }

    // For a book at a path.
    std::unique_ptr<ClassTable> makeTable(std::string_view path) {
        auto table = std::make_unique<ClassTable>();
        for (const uint16_t id : builtInClasses)
            if (!enter(*table, id, find(id), 0)) return nullptr;

        // The root class of extension objects is built in, too, but has no id of its own.
        const auto isRoot = [this](const data::ClassEntry &entry) {
            return !entry.library && nearText(registry_.get(), entry.name) == nameOf(objectClass::QvxBase);
        };
        if (!enter(*table, objectClass::QvxBase, find(isRoot), 1)) return nullptr;

        const auto isMissing = [&](const data::ClassEntry &entry) { return !table->row(entry.id); };
        if (find(isMissing)) call_.status = status::extensionUnusable;
        if (call_.status) return nullptr;
        // What a book from elsewhere names lies beside it, or where the system looks, but in no other folder.
        for (const std::string &name : libraries()) {
            std::string found = findSystemBook(plainName(name), path);
            if (found.empty()) return fail(call_, status::extensionUnusable), nullptr;
            table->systemBooks.push_back(std::move(found));
        }
        return call_.status ? nullptr : std::move(table);
    }

private:
    static std::string_view nameOf(uint16_t id) {
        return data::find(data::classes, &data::ObjectClass::id, id)->name;
    }

    // Gives a built-in class its row, and its entry when the book has none yet.
    bool enter(ClassTable &table, uint16_t id, data::ClassEntry *entry, uint16_t version) {
        const data::ObjectClass &facts = *data::find(data::classes, &data::ObjectClass::id, id);
        const uint32_t size = version ? facts.size : 0;
        if (call_.status || (!entry && !(entry = newEntry(facts, version, size)))) return false;
        if (entry->version != version || entry->objectSize != size)
            return fail(call_, entry->version == version ? status::classSizeDiffers : registryDamaged);
        // An id that was handed out lies beyond those of the other classes.
        if (entry->id != id && (entry->id < firstFreeId || entry->id > lastId || table.row(entry->id)))
            return fail(call_, registryDamaged);

        if (table.rows_.size() <= entry->id) table.rows_.resize(entry->id + 1u);
        ClassRow &row = table.rows_[entry->id];
        static_cast<data::ObjectClass &>(row) = facts;
        row.id = entry->id;
        row.known = true;
        row.nameHash = data::nameHash(row.name);
        row.procedures = builtInProcedures(id);
        return true;
    }

    data::ClassEntry *newEntry(const data::ObjectClass &facts, uint16_t version, uint32_t size) {
        const bool isFixed = version == 0;
        const uint16_t id = isFixed ? facts.id : newId();
        data::ClassEntry *last = find([](const data::ClassEntry &entry) { return !entry.next; });
        if (id == 0 && !isFixed) call_.status = registryDamaged;
        if (call_.status) return nullptr;

        const Near<data::ClassEntry> place(
            OBJNEWNEAR(call_, registry_.get(), sizeof(data::ClassEntry), data::ClassEntry::classId).offset);
        const Near<void> name = place ? newNearText(call_, registry_.get(), facts.name) : Near<void>(0);
        const Near<void> unique = name ? newNearText(call_, registry_.get(), facts.name) : Near<void>(0);
        if (!unique) return nullptr; // the whole registry is dropped
        data::ClassEntry *const entry = nearRecord(registry_.get(), place);
        entry->format = entryFormat;
        entry->id = id;
        entry->name = name;
        entry->uniqueName = unique;
        entry->flags = isFixed ? fixedId : 0;
        entry->objectSize = size;
        entry->version = version;
        (last ? last->next : registry_->first) = place;
        OBJTOUCH(registry_.get());
        return entry;
    }

    uint16_t newId() {
        for (int tries = lastId - firstFreeId; tries >= 0; --tries) {
            uint16_t id = registry_->nextId;
            if (id < firstFreeId || id > lastId) id = firstFreeId;
            registry_->nextId = id + 1;
            if (find(id)) continue;
            registry_->flags |= handedOut;
            registry_->highestId = std::max<uint16_t>(registry_->highestId, id);
            return id;
        }
        return 0;
    }

    CallRecord &call_;
    Locked<data::ClassRegistry> registry_;
};

namespace {

ObjRef registryOf(CallRecord &call, const BookFile &book) {
    return ObjRef(OBJGETHDRLONG(call, book.file, registryAt));
}

// Builds the table, and leaves a book that only got its entries as unchanged as it was.
bool bind(CallRecord &call, BookFile &book, ObjRef registry, bool wasChanged) {
    {
        ClassRegistry classes(call, book.file, registry);
        book.classes = classes ? classes.makeTable(book.path) : nullptr;
    }
    if (!book.classes && call.status == 0) call.status = registryDamaged;
    CallRecord own;
    if (!wasChanged) ObjFileClearChanged(own, book.file);
    return book.classes != nullptr;
}

} // namespace

bool ClassBindingCreate(CallRecord &call, BookFile &book) {
    const bool wasChanged = ObjFileInfo(call, book.file).changed;
    const ObjRef registry =
        OBJNEWSEG(call, book.file, data::ClassRegistry::classId, sizeof(data::ClassRegistry));
    if (!registry) return false;
    {
        const Locked<data::ClassRegistry> record(call, book.file, registry);
        record->format = registryFormat;
        record->highestId = record->nextId = firstFreeId;
    }
    if (!bind(call, book, registry, wasChanged)) {
        CallRecord own;
        OBJFREESEG(own, book.file, registry.segment);
        return false;
    }
    setHeaderLong(call, book.file, registryAt, registry.number());
    if (!wasChanged) ObjFileClearChanged(call, book.file);
    return true;
}

bool ClassBindingLoad(CallRecord &call, BookFile &book) {
    const bool wasChanged = ObjFileInfo(call, book.file).changed;
    const ObjRef registry = registryOf(call, book);
    return registry ? bind(call, book, registry, wasChanged) : ClassBindingCreate(call, book);
}

void countObject(const void *object, int change) {
    const BookFile *const book = bookOfObject(object);
    CallRecord own;
    if (!book) return;
    ClassRegistry classes(own, book->file, registryOf(own, *book));
    data::ClassEntry *const entry = classes ? classes.find(classOf(object)) : nullptr;
    if (!entry || (change < 0 && entry->objectCount == 0)) return;
    entry->objectCount += static_cast<uint32_t>(change);
    OBJTOUCH(entry);
}

bool bindSystemBook(CallRecord &call, BookFile &book, std::string_view name) {
    const std::string path = findSystemBook(name, book.path);
    if (path.empty()) return fail(call, status::extensionUnusable);
    ClassRegistry classes(call, book.file, registryOf(call, book));
    if (!classes || !classes.addLibrary(platform::AnsiUpper(plainName(path)))) return false;
    std::vector<std::string> &known = book.classes->systemBooks;
    if (std::ranges::find(known, path) == known.end()) known.push_back(path);
    return true;
}

} // namespace engine
