// The object store: every object of a book (pages, buttons, tables, scripts, resources) is a record in the
// book's file, and this is the way to all of them.
//
// Between two saves the file on disk is never touched; changes live in memory and, when memory runs short, in
// a temporary file beside it. Closing with `discard` leaves the file byte for byte as it was.
//
// Records lie in segments of up to 64 KB: a page with all its objects is one. A segment is loaded when one of
// its records is locked and may leave memory again as soon as none is. While it is locked
//   - a record stays at its address, whatever else the segment takes in, until it is itself resized or freed;
//   - any pointer into the segment names the segment: calls that take `inSegment` accept every one;
//   - its memory stays even when the segment is freed or the book closed, but it then belongs to no book;
// When a book is saved, its pages are packed: their records get other places and handles, but for the
// principal ones. Pages in which somebody is at work stay as they are until the next save. Whoever keeps a
// pointer or a near handle across a call out of the engine therefore holds a lock of his own (KeepInMemory).
// Records are the bytes of the file: read and write them through the structures of data/records.h, and tell
// the store with OBJTOUCH after writing. What a record says about others (near handles, references, sizes)
// comes from a file and may be wrong: follow near handles with `nearRecord`, never by adding up addresses.
//
// Every call clears the status of the call record first; on failure it leaves a code there and answers 0,
// null or false. 116 always means that the book is damaged.
#pragma once

#include "data/stored.h"
#include "platform/handles.h"

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

namespace engine {

struct CallRecord;

// The names of a record. Both are plain numbers, stored in other records; neither keeps anything in memory.
// ObjRef holds for as long as the record exists, wherever its segment is loaded. Near is for neighbours in
// one segment.
using data::Near;
using data::ObjRef;

struct StoreFileKind {};
using StoreFile = platform::Handle<StoreFileKind>; // an open book, or a new one that has no file yet

inline constexpr uint16_t principalOffset = 20; // of the first record of every segment

// ---- Book files ----

// The type of present books. Other types belong to older ones; the store compares types, the engine judges
// them.
inline constexpr uint32_t currentBookType = 0x04000001;

// Segments whose principal record has one of these classes stay in memory for as long as anything else can
// go. Later calls change nothing.
void OBJINIT(CallRecord &call, std::span<const uint16_t> keptClasses);

// The type of a book file, without opening it as a book. OBJBOOKVERSION also answers for books that are open.
uint32_t OBJFILETYPE(CallRecord &call, std::string_view path);
uint32_t OBJBOOKVERSION(CallRecord &call, std::string_view path);

// Opening a book twice gives the same file, which then wants closing twice. Status 9: the book has another
// type.
StoreFile OBJFILEOPEN(CallRecord &call, uint32_t type, std::string_view path);
// A book without a file: it gets one when it is written with OBJFILECOPY.
StoreFile newStoreFile(CallRecord &call, uint32_t type);
// Saves first, unless told to discard. On failure the book stays open.
bool OBJFILECLOSE(CallRecord &call, StoreFile file, bool discard);

// Writes what has changed into the book's own file.
bool saveStoreFile(CallRecord &call, StoreFile file);
// After status 16: free room may lie in pieces that were too small. Joins them as saving does; false: there
// are none.
bool joinFreeRoom(CallRecord &call);
// Writes the whole book, without holes, into another file. That file is the old or the new one at any moment.
// The open book goes on with its own file: to continue with the copy, open the copy and discard this one;
// segment numbers are the same in both.
bool OBJFILECOPY(CallRecord &call, StoreFile file, std::string_view target, bool overwrite, uint32_t type);
// The same behind a program that starts Quorvane with this book. `icon` is the image of an icon file, or
// empty.
bool copyAsProgram(CallRecord &call, StoreFile file, std::string_view target, bool overwrite, uint32_t type,
                   std::span<const std::byte> icon);

struct StoreFileInfo {
    uint16_t openCount = 0; // as often as the book was opened and not yet closed
    bool changed = false;   // since the last save
    bool readOnly = false;
    bool unnamed = false;      // new, and without a file
    bool endsTooEarly = false; // the last read wanted what lies behind the end of its file
};
StoreFileInfo ObjFileInfo(CallRecord &call, StoreFile file);
void ObjFileClearChanged(CallRecord &call, StoreFile file);
uint32_t storeFileType(CallRecord &call, StoreFile file);
bool setStoreFileType(CallRecord &call, StoreFile file, uint32_t type);
// The full path; status 18 for a book without a file.
std::string ObjFileName(CallRecord &call, StoreFile file);
// Bytes of the file as they are on disk.
bool OBJREADFAR(CallRecord &call, StoreFile file, uint32_t position, std::span<std::byte> buffer);
// The drive that was last found full (status 10), as a capital letter; status 10 when there was none.
char lastFullDrive(CallRecord &call);

// The header of a book has 242 bytes for the engine, read and written 32 bits at a time. Offsets up to 238.
uint32_t OBJGETHDRLONG(CallRecord &call, StoreFile file, uint16_t offset);
uint32_t setHeaderLong(CallRecord &call, StoreFile file, uint16_t offset,
                       uint32_t value); // answers the old value

// One object of the engine hangs on each open book. The store neither reads nor drops it.
void *clientOf(CallRecord &call, StoreFile file);
void *clientOf(const void *inSegment); // null when the pointer lies in no book
void setClientOf(CallRecord &call, StoreFile file, void *client);

// ---- Records ----

// The classes of records are the caller's numbers; each record's stands in the word before it. Sizes are in
// bytes; a record may come out one byte larger, and at least 2. New bytes are zero. Status 16: the segment is
// full.
inline constexpr uint32_t largestRecord = 65516;

// A new segment with its principal record.
ObjRef OBJNEWSEG(CallRecord &call, StoreFile file, uint16_t classId, uint32_t size);
// Frees a record; its segment goes with its last one.
bool OBJFREE(CallRecord &call, StoreFile file, ObjRef record);
bool OBJFREESEG(CallRecord &call, StoreFile file, uint16_t segment);

std::byte *OBJLOCK(CallRecord &call, StoreFile file, ObjRef record);
std::byte *OBJLOCKSEG(CallRecord &call, StoreFile file, uint16_t segment); // its principal record
std::byte *OBJLOCKNEAR(CallRecord &call, const void *inSegment, Near<void> record);
bool OBJUNLOCK(CallRecord &call, const void *record);

// Records beside a locked one. The caller's lock covers them as well.
Near<void> OBJNEWNEAR(CallRecord &call, const void *inSegment, uint32_t size, uint16_t classId = 0);
Near<void> OBJREALLOCNEAR(CallRecord &call, const void *inSegment, Near<void> record, uint32_t size);
bool OBJFREENEAR(CallRecord &call, const void *inSegment, Near<void> record);
// As soon as the segment has no more than one lock. Until then others may still look at the record.
void freeNearLater(const void *inSegment, Near<void> record);
uint32_t recordSize(CallRecord &call, const void *inSegment, Near<void> record);

// Several changes of one segment, of which all happen or none: when `change` answers false, the segment is as
// it was.
bool changeTogether(CallRecord &call, const void *inSegment, const std::function<bool()> &change);

// The record has been written to: its segment belongs into the next save.
void OBJTOUCH(const void *record);

StoreFile OBJGETFILE(const void *inSegment); // none when the pointer does not lie in a segment
// Extension libraries know this call by two names.
ObjRef OBJOPTOOH(CallRecord &call, const void *record);
ObjRef OBJOOTOOH(CallRecord &call, const void *record);
std::byte *OBJPRINCIPALOO(CallRecord &call, const void *inSegment); // adds no lock
uint16_t classOf(const void *record);
bool segmentChanged(CallRecord &call, const void *inSegment);
// Whether a record of at least `size` bytes stands at this offset of a sound segment (else 116).
bool OBJARENACHECK(CallRecord &call, const void *inSegment, uint16_t offset, uint32_t size);
// How large a record could still join the segment, in percent of a full segment.
int freeRoom(CallRecord &call, StoreFile file, ObjRef record);

// The checked way along a near handle: null unless a record of at least `size` bytes stands there.
std::byte *nearRecord(const void *inSegment, uint16_t offset, uint32_t size);

template<class T>
T *nearRecord(const void *inSegment, Near<T> record) {
    return reinterpret_cast<T *>(nearRecord(inSegment, record.offset, sizeof(T)));
}

// All bytes of the record at a place; nothing when there is none.
std::span<uint8_t> nearBytes(const void *inSegment, uint16_t offset);

// For guards.
std::byte *lockRecord(CallRecord &call, StoreFile file, ObjRef record, uint32_t size);
void unlockRecord(const void *record);

// A record that stays in memory for as long as this object lives. Empty, with the status set, when there is
// no such record or it is smaller than a T.
template<class T = std::byte>
class Locked {
public:
    Locked() = default;
    Locked(CallRecord &call, StoreFile file, ObjRef record)
        : record_(reinterpret_cast<T *>(lockRecord(call, file, record, sizeof(T)))) {}
    Locked(Locked &&other) noexcept : record_(std::exchange(other.record_, nullptr)) {}
    Locked &operator=(Locked &&other) noexcept {
        std::swap(record_, other.record_);
        return *this;
    }
    ~Locked() {
        if (record_) unlockRecord(record_);
    }

    T *get() const { return record_; }
    T *operator->() const { return record_; }
    T &operator*() const { return *record_; }
    explicit operator bool() const { return record_ != nullptr; }

private:
    T *record_ = nullptr;
};

// Another lock for a segment that is in memory already. Whatever becomes of the first one, the memory stays,
// and no save gives the records other places.
class KeepInMemory {
public:
    explicit KeepInMemory(const void *inSegment);
    ~KeepInMemory();
    KeepInMemory(const KeepInMemory &) = delete;
    KeepInMemory &operator=(const KeepInMemory &) = delete;

private:
    void *segment_;
};

// ---- Large blocks ----

// Bytes that no segment could hold: pictures, resource data. Ids are 16-bit numbers, 0 is none.
uint16_t HugeBlockNew(CallRecord &call, StoreFile file, uint32_t size);
bool HugeBlockFree(CallRecord &call, StoreFile file, uint16_t id);
// Both start at the block's first byte, stop at its end and answer the number of bytes done.
uint32_t HugeBlockWrite(CallRecord &call, StoreFile file, uint16_t id, std::span<const std::byte> data);
uint32_t HUGEGETDATA(CallRecord &call, StoreFile file, uint16_t id, std::span<std::byte> buffer);
uint32_t hugeBlockSize(CallRecord &call, StoreFile file, uint16_t id); // status 2: no such block

// ---- What the engine supplies ----

// Packs segments when a book is written: it knows the classes, so it can copy records and mend what names
// them. The store asks only where enough room would be won.
class Compactor {
public:
    virtual ~Compactor() = default;

    // Around the packing for one save or copy; `begin` forgets what was moved before. In place, what the
    // engine itself holds to packed records must follow them; a copy leaves the open book as it is. `begin`
    // may refuse: the save then fails with status 13.
    virtual bool begin(StoreFile /*file*/, bool /*inPlace*/) { return true; }
    virtual void end() {}

    // Whether the records of a segment with so many locks may get other places in an open book. The engine
    // knows which locks only keep a page in memory; with more, somebody is at work there.
    virtual bool mayMove(const std::byte * /*principal*/, unsigned /*locks*/) { return true; }
    // They have got them.
    virtual void moved(const std::byte * /*principal*/) {}

    // Copies every record that the principal record `from` leads to into the segment of `to`, which is new,
    // has a principal record of the same class and size, and takes OBJNEWNEAR. False: leave the segment as it
    // is.
    virtual bool copyRecords(const std::byte *from, std::byte *to) = 0;

    // Called for the segments that the header of the written book names, after all others have been packed:
    // changes the references in them that copyRecords made stale. True when something was changed.
    virtual bool mendReferences(StoreFile /*file*/, std::byte * /*principal*/) { return false; }
};
// Null: nothing is worth packing.
void setCompactor(std::unique_ptr<Compactor> compactor);

// How much of all open books stays in memory. Locked segments count, but never leave.
struct StoreLimits {
    uint32_t unchanged = 64; // segments without a lock that are as their file has them
    uint64_t bytes = uint64_t{64} << 20;
};
void setStoreLimits(const StoreLimits &limits);

// Locks that found their segment in memory, locks that had to load it, changed segments that had to leave.
struct StoreCounters {
    uint32_t found = 0, loaded = 0, spilled = 0;
};
StoreCounters storeCounters();

} // namespace engine
