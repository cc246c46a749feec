/*
 * Binds a book to the libraries and system books its registry names, and takes them in, describes
 * them or drops them again. What comes in goes through add, which looks for a system book first
 * and otherwise has start load a module; the module then registers its classes through the
 * callbacks here, which fill the registry and the class table. Libraries are matched by the form
 * that plainName gives. Failure is a false or failed result with the reason in call.status, so
 * code that cleans up sets that status aside first. The last name tried stays in a shared Refused,
 * for the message to the user.
 */
#include "engine/extensions/libraries.h"

#include "engine/books/book_file.h"
#include "engine/classes/library_answer.h"
#include "engine/clients/reference_table.h"
#include "engine/extensions/extension.h"
#include "engine/extensions/registration.h"
#include "engine/extensions/vbx.h"
#include "platform/text.h"
#include "utilities/files.h"

#include <algorithm>

namespace engine {

bool REGISTEROBJECT(CallRecord &call, ExtensionRegistration &registration,
                    const ClassDescription &description) {
    // Asked before enter, since afterwards a new class could not be told from an old one. Only new
    // ids are noted, so a refused library takes back none of the classes that the book had before.
    const bool isKnown = registration.registry.find(description.name, registration.library);
    const ClassRow *const row =
        registration.registry.enter(registration.classes, description, registration.library);
    call.status = registration.registry.status();
    if (row && !isKnown) registration.newClasses.push_back(row->id);
    return row != nullptr;
}

namespace {

constexpr std::string_view initEntry = "QVXInit";

struct Refused {
    std::string name;
};

// As books keep it: a NUL is its end.
std::string plainName(std::string_view path) {
    // With no NUL, find gives npos and substr takes the whole text. "D:\EXTRA\tools.vbx" and
    // "TOOLS.VBX" come out the same, which lets names be compared with ==.
    return platform::AnsiUpper(utilities::fileNameOf(path.substr(0, path.find('\0'))));
}

// Empty when there is no such file, or when it is no book.
std::string findSystemBook(std::string_view name, std::string_view beside) {
    constexpr uint32_t olderBookType = 0x03000001;
    const std::string path = utilities::FILEINWINPATH(name, beside);
    // A record of its own takes the status of this look, so the caller's status stays as it was.
    CallRecord own;
    // No path counts as type 0, which is neither of the accepted types, so a missing file and a
    // file that is no book end alike.
    const uint32_t type = path.empty() ? 0 : OBJBOOKVERSION(own, path);
    return type == currentBookType || type == olderBookType ? path : std::string();
}

// What a library brings; nothing stays of it when any of that is refused.
bool start(CallRecord &call, ClassRegistry &registry, ClassTable &classes, const std::string &name,
           std::string_view path) {
    startControls(name);
    const platform::Module module = platform::LoadLibrary(name);
    if (module.number() < platform::lowestModule) return fail(call, status::extensionUnusable);
    LoadedLibrary loaded{name, module};
    ExtensionRegistration registration{registry, classes, name, std::string(path)};
    // A library with the entry registers by itself; one without it goes to VBXINIT, with a book
    // number that is made once and then kept in the class table. An init that returns true but
    // leaves a status counts as refused.
    const bool isTaken = answerOfLibrary(call, name, [&] {
        if (const auto init = platform::procedure<ExtensionInit>(module, initEntry))
            return init(call, extensionInterface, registration) && !call.status;
        if (!classes.vbxBook) classes.vbxBook = VBXNEWBOOK();
        return VBXINIT(call, module, registration, classes.vbxBook);
    });
    if (isTaken) {
        classes.libraries.push_back(std::move(loaded));
        return true;
    }
    // Taken before the cleanup, which may touch call.status. A refusal that gave no status becomes
    // extensionUnusable, so that the failure has one.
    const uint8_t status = call.status ? call.status : status::extensionUnusable;
    for (const uint16_t id : registration.newClasses) registry.remove(classes, id);
    // System books that the library asked for bear its name; those the book itself asked for have
    // an empty library and stay.
    std::erase_if(classes.systemBooks, [&](const BoundBook &bound) { return bound.library == name; });
    return fail(call, status);
}

// By its plain name for a book at a path; or by a name with a folder, which only a system book may have.
bool add(CallRecord &call, ClassRegistry &registry, ClassTable &classes, std::string_view name,
         std::string_view path) {
    call.status = 0;
    // Set before the attempt, so that refusedLibrary has the name whichever step fails. It stays
    // there after a success too.
    platform::shared<Refused>().name = plainName(name);
    if (std::string found = findSystemBook(name, path); !found.empty()) {
        // The empty last part marks a system book that the book itself names; systemBookNamed,
        // libraryDetails and removeLibrary go by it.
        classes.systemBooks.push_back({plainName(name), std::move(found), {}});
        return true;
    }
    return start(call, registry, classes, plainName(name), path);
}

} // namespace

bool REGISTERSYSBOOK(CallRecord &call, ExtensionRegistration &registration, std::string_view path) {
    // Looked for from the place of the book that is taking the library in. The library's name goes
    // along, so that start and removeLibrary can drop the entry with it.
    BoundBook bound{std::string(path), findSystemBook(path, registration.bookPath), registration.library};
    if (bound.path.empty()) return fail(call, status::extensionUnusable);
    std::vector<BoundBook> &known = registration.classes.systemBooks;
    if (std::ranges::find(known, bound) == known.end()) known.push_back(std::move(bound));
    return true;
}

std::string refusedLibrary() {
    return platform::shared<Refused>().name + unsearchedFolders();
}
std::string unsearchedFolders() {
    std::string text;
    // The text is put straight behind a name, hence the leading space. With no refused folder it
    // stays empty.
    for (const std::string &folder : platform::refusedLibraryFolders())
        text += " (host.ini: \"" + folder + "\" is not a full path)";
    return text;
}

bool addLibraries(CallRecord &call, ClassRegistry &registry, BookFile &book) {
    for (const std::string &name : registry.libraries())
        // What a book from elsewhere names may lie in no other folder.
        if (!add(call, registry, *book.classes, plainName(name), book.path)) {
            // Lack of memory and damage keep their own status. Whatever else add left becomes
            // extensionUnusable, the status for which refusedLibrary has the name.
            const bool isItsFault = call.status != status::noMemory && call.status != status::damaged;
            return fail(call, isItsFault ? status::extensionUnusable : call.status);
        }
    // Asked only after the libraries have registered: an entry of the registry that has no row in
    // the class table by now is a class that none of them brought. Its library is then the one to
    // name.
    const data::ClassEntry *const orphan =
        registry.find([&](const data::ClassEntry &entry) { return !book.classes->row(entry.id); });
    if (orphan) platform::shared<Refused>().name = registry.text(orphan->library);
    if (orphan) call.status = status::extensionUnusable;
    return !call.status;
}

AddedLibrary addLibrary(CallRecord &call, BookFile &book, std::string_view name) {
    ClassRegistry registry(call, book);
    if (!registry) return AddedLibrary::failed;
    const std::string plain = plainName(name);
    const std::vector<std::string> known = registry.libraries();
    if (std::ranges::find(known, plain) != known.end()) return AddedLibrary::known;
    const bool hasPlace = !book.path.empty(); // else that will be seen when it gets one
    // The book keeps only the plain name. If "D:\EXTRA\HELP" is a system book there but "HELP" is
    // not found from the book's place, the two results differ and the next opening would miss it.
    // For a library both are empty, and it goes on.
    if (hasPlace && findSystemBook(plain, book.path) != findSystemBook(name, book.path))
        return AddedLibrary::elsewhere;
    if (!registry.addLibrary(plain)) return AddedLibrary::failed;
    if (add(call, registry, *book.classes, name, book.path)) return AddedLibrary::added;
    // The name went into the registry before add, because the classes are registered under it. So
    // a failure has to take it out again, and the status of that failure must outlast the removal.
    const uint8_t status = call.status;
    registry.removeLibrary(plain);
    call.status = status;
    return AddedLibrary::failed;
}

std::string missingBeside(std::string_view path, Value book) {
    const BookFile *const needing = bookOfReference(book);
    // A reference to no book, or a book without a class table, counts as missing nothing.
    if (!needing || !needing->classes) return {};
    for (const BoundBook &bound : needing->classes->systemBooks)
        if (findSystemBook(bound.name, path).empty()) return plainName(bound.name);
    return {};
}

bool bringLibrary(CallRecord &call, BookFile &to, std::string_view name) {
    const std::string plain = plainName(name);
    // A name that leads to a system book from where the other book lies is refused before anything
    // is sent, since it would bring no class.
    if (!findSystemBook(plain, to.path).empty()) return fail(call, status::extensionUnusable);
    // The message carries the address of this view, and the view points into plain; both must live
    // until DispatchSend returns.
    const std::string_view wanted = plain;
    return DispatchSend(call, to.record.get(), objectMessage::addExtension, &wanted) != 0;
}

bool bringLibraries(CallRecord &call, const BookFile &from, BookFile &to) {
    if (&from == &to) return true;
    // Stops at the first one that fails. Libraries brought before it stay in the other book.
    return std::ranges::all_of(from.classes->libraries, [&](const LoadedLibrary &library) {
        return bringLibrary(call, to, library.name());
    });
}

std::vector<std::string> librariesOf(CallRecord &call, const BookFile &book) {
    ClassRegistry registry(call, book);
    return registry ? registry.libraries() : std::vector<std::string>();
}

namespace {

// Whether the book is a system book of that name; then also who has asked for it.
const BoundBook *systemBookNamed(const ClassTable &classes, std::string_view plain) {
    // Goes by the file that was found, not by the name it was asked for with.
    const auto found = std::ranges::find_if(
        classes.systemBooks, [&](const BoundBook &bound) { return plainName(bound.path) == plain; });
    return found == classes.systemBooks.end() ? nullptr : &*found;
}

// Whether a class of another library builds on one of this library.
bool isBaseOfOthers(const ClassTable &classes, std::string_view library) {
    return std::ranges::any_of(classes.all(), [&](const ClassRow *row) {
        const LibraryClass *one = row->extension.get();
        if (!one || one->library == library) return false;
        while (one && one->library != library) one = one->base.get();
        return one != nullptr;
    });
}

} // namespace

LibraryDetails libraryDetails(CallRecord &call, const BookFile &book, std::string_view name) {
    LibraryDetails details;
    const std::string plain = plainName(name);
    ClassRegistry registry(call, book);
    const std::vector<std::string> known = registry ? registry.libraries() : std::vector<std::string>();
    if (std::ranges::find(known, plain) == known.end()) return fail(call, status::notFound), details;
    if (const BoundBook *const bound = systemBookNamed(*book.classes, plain)) {
        details.isSystemBook = true;
        // One that a library asked for can't be removed by itself; it goes when that library does.
        details.mayBeRemoved = bound->library.empty();
        return details;
    }
    for (const ClassRow *const row : book.classes->all()) {
        if (!row->extension || row->extension->library != plain) continue;
        const data::ClassEntry *const entry = registry.find(row->id);
        details.classes.push_back({std::string(row->name), entry ? uint32_t{entry->objectCount} : 0});
    }
    details.mayBeRemoved = !isBaseOfOthers(*book.classes, plain) &&
                           std::ranges::none_of(details.classes, &LibraryDetails::Class::objects);
    return details;
}

RemovedLibrary removeLibrary(CallRecord &call, BookFile &book, std::string_view name) {
    call.status = 0;
    const LibraryDetails details = libraryDetails(call, book, name);
    // Not having the library is an answer here and no error, so the status is cleared again.
    if (call.status == status::notFound) return call.status = 0, RemovedLibrary::unknown;
    if (call.status) return RemovedLibrary::failed;
    if (!details.mayBeRemoved) {
        // Objects are looked at first, so inUse wins when both reasons hold. A system book that a
        // library asked for lists no classes and ends as isNeeded.
        const bool hasObjects = std::ranges::any_of(details.classes, &LibraryDetails::Class::objects);
        return hasObjects ? RemovedLibrary::inUse : RemovedLibrary::isNeeded;
    }
    const std::string plain = plainName(name);
    ClassTable &classes = *book.classes;
    ClassRegistry registry(call, book);
    if (!registry) return RemovedLibrary::failed;
    for (const ClassRow *const row : classes.all())
        if (row->extension && row->extension->library == plain) registry.remove(classes, row->id);
    // Drops what the library asked for, and the name itself where it is a system book of the
    // book's own. An entry that another library made stays.
    std::erase_if(classes.systemBooks, [&](const BoundBook &bound) {
        return bound.library == plain || (bound.library.empty() && plainName(bound.path) == plain);
    });
    std::erase_if(classes.libraries, [&](const LoadedLibrary &loaded) {
        if (loaded.name() != plain) return false;
        // Without the entry the module came in through VBXINIT, so the support library has to hear
        // of it while the module is still in the table.
        if (!platform::GetProcAddress(loaded.module(), initEntry))
            VBXUNLOADLIBRARY(loaded.module(), classes.vbxBook);
        return true;
    });
    registry.removeLibrary(plain);
    return call.status ? RemovedLibrary::failed : RemovedLibrary::removed;
}

} // namespace engine
