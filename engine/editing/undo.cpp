/*
 * Keeps for a thread what its last command changed, and takes it back on request. RecordChange
 * puts each change into the thread's log, where the first one of a new command displaces those of
 * the command before; a group stretches one command over several changes. undo() empties the log
 * and runs its changes, newest first, inside a group, so that what they record on the way becomes
 * the next thing to undo: the redo. Changes that find no room move to a second list, which the
 * next undo tries first. A shared state holds the client with the open group and a count that
 * switches recording off.
 */
#include "engine/editing/undo.h"

#include "data/commands.h"
#include "engine/books/book_file.h"
#include "engine/clients/after_call.h"
#include "engine/clients/client_data.h"
#include "engine/clients/references.h"
#include "engine/clients/target.h"
#include "engine/display/paint_pass.h"
#include "engine/editing/selection.h"
#include "engine/status.h"
#include "engine/store/free_room.h"
#include "utilities/fatal.h"

namespace engine {
namespace {

struct UndoState {
    Client group; // who has opened one
    int suspended = 0;
};
UndoState &undoState() {
    return platform::shared<UndoState>();
}

bool showsSomething(const Thread *thread) {
    return thread && thread->shows != Thread::Shows::nothing;
}

// For whom changes are kept: whoever the engine works for, or else who has opened a group.
Thread *recordingThread() {
    const UndoState &state = undoState();
    if (state.suspended) return nullptr;
    // The thread at work comes first, so a group opened by one client never draws in what is done
    // for another. The group decides only when there is no such thread.
    Thread *const now = context().thread;
    Thread *const thread = now ? now : threadOf(state.group);
    return showsSomething(thread) ? thread : nullptr;
}

UndoLog &logOf(Thread &thread) {
    if (!thread.undo) thread.undo = std::make_shared<UndoLog>();
    return *thread.undo;
}

// Tells the client what can be undone, when it is something else than before.
void report(Thread &thread) {
    UndoLog &log = logOf(thread);
    const Change *const next = log.next();
    const int state = next ? static_cast<int>(pack(next->kind, next->isRedo)) : 0;
    // The kind and the redo mark share one number, so going from undo to redo of the same kind is
    // news, too. The number is stored before the client is called, so a nested report of the same
    // state stays quiet.
    if (std::exchange(log.reported, state) != state)
        CdbNotifyInstance(thread.instance ? thread.instance : thread.number, event::undoState, state);
}

using Changes = decltype(UndoLog::changes);

// What changes hold may be objects that go with them, and others may learn of that.
void forgetChanges(Thread &thread, Changes UndoLog::*which = &UndoLog::changes) {
    if (!thread.undo || (*thread.undo.*which).empty()) return;
    const Client client = thread.number;
    // Moved out of the log before the changes are destroyed: whoever is called meanwhile finds the
    // list empty already. The thread may be gone afterwards, so it is looked up again by its
    // number.
    std::exchange(*thread.undo.*which, {}).clear();
    if (Thread *const still = threadOf(client)) report(*still);
}

// A state that only the object itself can read.
class OwnChange : public Change {
public:
    OwnChange(Reference object, UndoStep step)
        : Change(step.kind), object_(std::move(object)), step_(std::move(step)) {}
    void undo(CallRecord &call) override {
        const Target object(call, object_);
        if (object) DispatchSend(call, object.record(), objectMessage::applyUndoStep, &step_);
    }

private:
    Reference object_;
    UndoStep step_;
};

} // namespace

const Change *UndoLog::next() const {
    // What waits is named only when there is nothing newer, although undo() tries it first.
    const Changes &last = changes.empty() ? waiting : changes;
    return last.empty() ? nullptr : last.back().get();
}

// ---- Recording ----

UndoSuspended::UndoSuspended() {
    ++undoState().suspended;
}
UndoSuspended::~UndoSuspended() {
    --undoState().suspended;
}

bool isRecorded() {
    return recordingThread() != nullptr;
}

void RecordChange(std::unique_ptr<Change> change) {
    Thread *const thread = recordingThread();
    if (!thread) return;
    UndoLog &log = logOf(*thread);
    // Outside a group each change begins a command. Within one only the first does, and asking
    // clears the flag.
    const bool isFirst = !log.openGroups || std::exchange(log.isGroupEmpty, false);
    // Held in a local until the end, so the displaced changes are destroyed only when the new one
    // is in place and reported.
    const Changes before = isFirst ? std::exchange(log.changes, {}) : Changes();
    // The first command after a failed undo may be the one that makes room, so it only sets the
    // flag. The second finds it set and drops what waits.
    const bool isSecondSince = isFirst && std::exchange(log.hasRoomBeenMade, true);
    const Changes late = isSecondSince ? std::exchange(log.waiting, {}) : Changes();
    log.changes.push_back(std::move(change));
    if (!log.openGroups) report(*thread);
}

bool RecordUndoStep(CallRecord &, const void *object, UndoStep step) {
    // Keys reach a text through its reference, for the instance that has them.
    const SavedContext saved;
    // A call may come with an instance but no thread, and would then count as done for nobody.
    if (Context &now = context(); !now.thread && now.instance) now.thread = now.instance->thread;
    if (!isRecorded()) return true;
    CallRecord own;
    Reference reference(ReferenceFromObject(own, object));
    if (reference) RecordChange(std::make_unique<OwnChange>(std::move(reference), std::move(step)));
    return true;
}

// ---- Groups ----

void openUndoGroup(Client client) {
    Thread *const thread = threadOf(client);
    // Neither opening nor closing counts during a suspension, so both ends of a group must lie on
    // the same side of it.
    if (!thread || undoState().suspended) return;
    UndoLog &log = logOf(*thread);
    // Nested groups join the outermost: open, open, close, close takes the count through 1, 2, 1,
    // 0. Older changes stay until something is recorded, so an empty group loses nothing.
    if (log.openGroups++ > 0) return;
    undoState().group = client;
    log.isGroupEmpty = true;
}

void closeUndoGroup(Client client) {
    Thread *const thread = threadOf(client);
    if (!thread || undoState().suspended) return;
    UndoLog &log = logOf(*thread);
    if (log.openGroups == 0) return; // the thread has left its book meanwhile
    if (--log.openGroups > 0) return;
    log.isGroupEmpty = false;
    undoState().group = {};
    report(*thread);
}

UndoGroup::UndoGroup() : UndoGroup(isRecorded() ? recordingThread()->number : Client()) {}
UndoGroup::UndoGroup(Client client) : client_(client) {
    openUndoGroup(client_);
}
UndoGroup::~UndoGroup() {
    closeUndoGroup(client_);
}

void closeUndoRecord(Client client) {
    Thread *const thread = threadOf(client);
    const UndoLog *const log = thread ? thread->undo.get() : nullptr;
    // While the open group is empty, the log still holds what was done before it, and that may go.
    if (log && (log->openGroups == 0 || log->isGroupEmpty)) forgetChanges(*thread);
}

void forgetWaitingUndo(Client client) {
    if (Thread *const thread = threadOf(client)) forgetChanges(*thread, &UndoLog::waiting);
}

void forgetUndo(Client client) {
    for (const auto which : {&UndoLog::waiting, &UndoLog::changes})
        if (Thread *const thread = threadOf(client)) forgetChanges(*thread, which);
}

void forgetUndo(const BookFile &book) {
    // Collected first, since forgetting can call others, who may change the table of threads.
    std::vector<Client> clients;
    clientData().threads.forEach([&](uint16_t, const Thread &thread) {
        if (thread.book == &book) clients.push_back(thread.number);
    });
    for (const Client client : clients) forgetUndo(client);
}

// ---- Undoing ----

namespace {

// The newest first. One that fails is kept, with those before it. Objects that others have deleted since need
// nothing back: that is a failure only when there are no others.
bool takeBack(CallRecord &call, Changes &changes, const Changes &recorded) {
    bool isAnyDone = false;
    for (; !changes.empty(); changes.pop_back()) {
        // Whatever `recorded` gains beyond this size comes from this one change, and gets the
        // opposite redo mark.
        const size_t before = recorded.size();
        const bool isDone = callWithRoom(call, [&] {
            call.status = 0;
            changes.back()->undo(call);
            return !call.status;
        });
        // If one of three objects is gone, its change is passed over and the status ends as 0. If
        // all three are gone, objectNotFound remains.
        if (!isDone && call.status != status::objectNotFound) return false;
        isAnyDone |= isDone;
        for (size_t i = before; i < recorded.size(); ++i) recorded[i]->isRedo = !changes.back()->isRedo;
    }
    if (isAnyDone) call.status = 0;
    return true;
}

void append(Changes &to, Changes more) {
    to.insert(to.end(), std::move_iterator(more.begin()), std::move_iterator(more.end()));
}

// All of them, or none: those that have no room wait for it.
bool undoTogether(CallRecord &call, Client client, UndoLog &log, Changes changes) {
    call.status = 0;
    openUndoGroup(client);
    bool isKept = takeBack(call, changes, log.changes);
    // Say A, B, C are to be undone, and B finds no room after C. What C recorded is undone again,
    // which records C anew; then A and B are appended, and C after them, so the old order holds.
    // The call keeps its failure, as the way back uses a record of its own.
    if (call.status == status::recordTooLarge) {
        CallRecord own;
        Changes undone = std::exchange(log.changes, {});
        isKept = takeBack(own, undone, log.changes);
        append(log.waiting, std::move(changes));
        append(log.waiting, std::exchange(log.changes, {}));
        log.hasRoomBeenMade = false;
    }
    closeUndoGroup(client);
    if (!isKept) closeUndoRecord(client); // half a way back leads nowhere
    return call.status == 0;
}

} // namespace

bool undo(CallRecord &call, Client client) {
    call.status = 0;
    const Thread *const thread = threadOf(client);
    if (!thread || !thread->undo || undoState().suspended) return true;
    // Shares the log, which must outlive the calls below even if the thread gives it up meanwhile.
    const std::shared_ptr<UndoLog> log = thread->undo;
    Changes last = std::exchange(log->changes, {});
    // Whoever has made room for something has changed something else to do so. The next undo concerns both.
    bool isDone = !log->waiting.empty() && undoTogether(call, client, *log, std::exchange(log->waiting, {}));
    if (isDone) {
        // The inverses of what waited go after the changes that made room, so the next undo runs
        // them first.
        append(last, std::exchange(log->changes, {}));
        log->changes = std::move(last);
    } else if (!last.empty()) {
        const bool isMadeAgain = last.back()->isRedo;
        log->hasRoomBeenMade = false; // this is no second command, but takes the first one back
        isDone = undoTogether(call, client, *log, std::move(last));
        // Undoing the command takes its room away again, undoing that undo makes it again: the
        // flag follows.
        if (isDone) log->hasRoomBeenMade = isMadeAgain;
    }
    // The result of the undo has to survive the redrawing, which uses the same call record.
    const uint8_t status = call.status;
    CDBSYNCSCREENS(call, client);
    call.status = status;
    return status == 0;
}

std::shared_ptr<UndoLog> takeUndo(Client client) {
    Thread *const thread = threadOf(client);
    return thread ? std::exchange(thread->undo, {}) : nullptr;
}
void keepUndo(Client client, std::shared_ptr<UndoLog> log) {
    if (Thread *const thread = threadOf(client)) thread->undo = std::move(log);
}

int64_t CDBSENDUNDO(CallRecord &call, Client client, uint16_t command) {
    if (!CdbEnterClient(call, client, ClientKind::any) || !showsSomething(context().thread)) return 0;
    switch (command) {
    case data::command::undo:
        runCall(call, [&] {
            const BookUse use(*context().book);
            return undo(call, client);
        });
        break;
    case data::command::closeRecord: closeUndoRecord(client); break;
    case data::command::openGroup: openUndoGroup(client); return 0;
    case data::command::closeGroup:
        if (logOf(*context().thread).openGroups == 0) utilities::QUORVANEFATAL(__FILE__, __LINE__);
        closeUndoGroup(client);
        break;
    default: break;
    }
    reportSelection(client);
    return 0;
}

} // namespace engine
