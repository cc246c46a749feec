// The undo log: each thread keeps what the author did last, so that it can be taken back. What undoing
// changes is kept in turn: a second undo does it again.
//
// Something is one command of the author, or all that happens between the opening and the closing of a group.
// Only what is done for a thread that shows something is kept. Scripts work through references, for no
// thread: theirs is kept while a group is open.
#pragma once

#include "engine/classes/class_procedures.h"
#include "engine/clients/clients.h"

#include <memory>
#include <vector>

namespace engine {

// ---- For classes ----

// Called before a property is set, so that the old value can be kept. False, with the status set: the change
// can't be undone, and must not happen.
bool RecordPropertyUndo(const AnyRequest &set);

// What an object keeps of itself before it changes in a way of its own. To undo that, it gets message
// `applyUndoStep` with the address of the step; it then records its present state as the next step.
struct UndoStep {
    uint16_t kind = 0;
    std::shared_ptr<const void> state; // null again as soon as the step can't be undone any more
};
// Calls the client, so anything may have happened afterwards. Answers as above.
bool RecordUndoStep(CallRecord &call, const void *object, UndoStep step);

// ---- For those who change books in other ways ----

// Something that has been changed. It goes when it can no longer be undone.
class Change {
public:
    explicit Change(uint16_t kind) : kind(kind) {}
    virtual ~Change() = default;
    Change(const Change &) = delete;
    Change &operator=(const Change &) = delete;

    // Brings back what was, and records how to get here again.
    virtual void undo(CallRecord &call) = 0;

    const uint16_t kind; // clients show the name of what can be undone
    bool isRedo = false; // what it changes back was an undo
};

struct UndoLog {
    std::vector<std::unique_ptr<Change>> changes; // of the last command, the newest at the end
    // For room, which the next command may make: the next undo takes both back.
    std::vector<std::unique_ptr<Change>> waiting;
    bool hasRoomBeenMade = false; // by a command since they wait
    int openGroups = 0;
    bool isGroupEmpty = false; // the open one: what was done before it can still be undone
    int reported = 0;          // what the client has been told

    const Change *next() const; // what can be undone; null: nothing
};

bool isRecorded(); // whether changes are kept now
void RecordChange(std::unique_ptr<Change> change);

// While it lives, nothing is recorded: for changes that belong to a larger one.
class UndoSuspended {
public:
    UndoSuspended();
    ~UndoSuspended();
    UndoSuspended(const UndoSuspended &) = delete;
    UndoSuspended &operator=(const UndoSuspended &) = delete;
};

// Several changes that are undone at once: those of a client, or of whoever changes something now.
class UndoGroup {
public:
    UndoGroup();
    explicit UndoGroup(Client client);
    ~UndoGroup();
    UndoGroup(const UndoGroup &) = delete;
    UndoGroup &operator=(const UndoGroup &) = delete;

private:
    Client client_;
};

// ---- For clients ----

void openUndoGroup(Client client);
void closeUndoGroup(Client client);
// What was done until now stays as it is. Within a group nothing is closed: it is one command.
void closeUndoRecord(Client client);
// The same in any case: for a thread that leaves its book, and for all threads of one.
void forgetUndo(Client client);
void forgetUndo(const BookFile &book);
// What waits for room, when a thread turns the page: nobody can make any from there.
void forgetWaitingUndo(Client client);
bool undo(CallRecord &call, Client client);
// A thread that leaves its book for a copy of it, in which the references to the old one hold, can go on
// undoing there.
std::shared_ptr<UndoLog> takeUndo(Client client);
void keepUndo(Client client, std::shared_ptr<UndoLog> log);

// Commands undo, closeRecord, openGroup and closeGroup.
int64_t CDBSENDUNDO(CallRecord &call, Client client, uint16_t command);

} // namespace engine
