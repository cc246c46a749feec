/*
 * Carries messages and property gets and sets to the procedures of an object's class. Dispatch
 * looks up the class row through the object's book, then climbs from the row's procedures along
 * their bases until one answers; a procedure that calls passOn resumes that climb above itself.
 * Classes from extension libraries answer inside a guard that turns an exception into a status.
 * The table behind the rows can also be searched by name.
 */
#include "engine/classes/class_table.h"

#include "data/lookup.h"
#include "engine/books/book_file.h"
#include "engine/classes/library_answer.h"
#include "engine/editing/undo.h"
#include "platform/text.h"

namespace engine {
namespace {

// The first class from here on that has something to say.
int64_t letAnswer(const ClassProcedures *procedures, AnyRequest &request) {
    for (; procedures; procedures = procedures->base()) {
        if (const Procedure found = procedures->find(request.mode, request.number)) {
            // Noted before the call, because passOn goes on from the base of whatever stands here.
            request.answeredBy = procedures;
            return found(request);
        }
    }
    return 0;
}

int64_t letAnswer(const ClassRow &row, AnyRequest &request) {
    // The answer may be to take the class out of the book.
    const std::shared_ptr<const LibraryClass> library = row.extension;
    const auto answer = [&] { return letAnswer(row.procedures, request); };
    return library ? answerOfLibrary(request.call, library->library, answer) : answer();
}

// What is selected in a text is no property of its object: the text keeps how it was before such a set.
bool concernsSelection(uint16_t number) {
    return number >= property::currentHotword && number < firstLibraryProperty;
}

} // namespace

int64_t AnyRequest::passOn() {
    return letAnswer(answeredBy->base(), *this);
}

int64_t Dispatch(CallRecord &call, void *object, DispatchMode mode, uint16_t number, MessageValue a,
                 MessageValue b) {
    call.status = 0;
    // The class id stands with the record itself, so this is answered without a row, even for a
    // class that the book doesn't know.
    if (mode == DispatchMode::send && number == objectMessage::classId) return classOf(object);
    const ClassRow *const row = ClassRowOf(call, object);
    if (!row) return 0;
    const KeepInMemory kept(object); // it may delete itself
    AnyRequest request{call, static_cast<std::byte *>(object), mode, number, a, b};
    if (mode != DispatchMode::set || concernsSelection(number)) return letAnswer(*row, request);
    // Must come before the set, as the old value is gone afterwards. When it fails, the object
    // stays unchanged and the answer is 0.
    if (!RecordPropertyUndo(request)) return 0;
    const UndoSuspended others; // what follows from a set follows from its undoing, too
    return letAnswer(*row, request);
}

int64_t DispatchSend(CallRecord &call, void *object, uint16_t message, MessageValue a, MessageValue b) {
    return Dispatch(call, object, DispatchMode::send, message, a, b);
}
int64_t DispatchGet(CallRecord &call, void *object, uint16_t property, MessageValue a, MessageValue b) {
    return Dispatch(call, object, DispatchMode::get, property, a, b);
}
int64_t DispatchSet(CallRecord &call, void *object, uint16_t property, MessageValue a, MessageValue b) {
    return Dispatch(call, object, DispatchMode::set, property, a, b);
}
int64_t DispatchSend(CallRecord &call, StoreFile file, ObjRef object, uint16_t message, MessageValue a,
                     MessageValue b) {
    const Locked<> record(call, file, object);
    return record ? DispatchSend(call, record.get(), message, a, b) : 0;
}

const ClassRow *ClassTable::find(std::string_view name) const {
    // The hash only spares comparisons: different names may share one, so the text decides.
    const uint16_t hash = data::nameHash(name);
    for (const ClassRow &row : rows_)
        if (row.known && row.nameHash == hash && platform::lstrcmpi(row.name, name) == 0) return &row;
    return nullptr;
}

const ClassRow *ClassTable::find(std::string_view name, std::string_view library) const {
    const auto isMeant = [&](const ClassRow &row) {
        // A library's class goes by the name in its description, not by that of its row. A system
        // class has an empty library name here.
        const std::string_view ownName = row.extension ? row.extension->description.name : row.name;
        const std::string_view ownLibrary = row.extension ? row.extension->library : std::string_view();
        return row.known && platform::lstrcmpi(ownName, name) == 0 &&
               platform::lstrcmpi(ownLibrary, library) == 0;
    };
    const auto found = std::ranges::find_if(rows_, isMeant);
    return found == rows_.end() ? nullptr : &*found;
}

ClassRow &ClassTable::newRow(uint16_t classId) {
    // The id is the index: id 70 in a table of 61 rows makes it 71 long, and 61 to 69 stay
    // unknown. Growing beyond the reserved `mostClasses` would move the rows and break the
    // pointers already given out.
    if (rows_.size() <= classId) rows_.resize(classId + 1u);
    rows_[classId].known = true;
    return rows_[classId];
}

std::vector<const ClassRow *> ClassTable::all() const {
    std::vector<const ClassRow *> known;
    for (const ClassRow &row : rows_)
        if (row.known) known.push_back(&row);
    return known;
}

const ClassRow *ClassRowOf(CallRecord &call, const void *object) {
    const BookFile *const book = bookOfObject(object);
    const ClassRow *const row = book && book->classes ? book->classes->row(classOf(object)) : nullptr;
    // On success the status stays as it was, so a caller that wants to read it clears it first, as
    // Dispatch does.
    if (!row) call.status = book && book->classes ? status::noClass : status::generalFailure;
    return row;
}

} // namespace engine
