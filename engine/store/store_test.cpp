/*
 * Drives the book store with random changes and keeps a second record of what each book must
 * contain in ordinary maps, so that the two can be compared after a save, a copy, a reopening or a
 * failure. A model makes each change in the store and in its maps together. Failures are simulated
 * by a write hook that sees the steps by which files change and can end, fail or merely count
 * them. Tests of interruption repeat one operation with the failure a step later each time, until
 * it runs through untouched. They must take the hook away before they look at the result, and
 * restore the file before the next attempt.
 */
#include "engine/store/store.h"

#include "data/records.h"
#include "engine/call_record.h"
#include "engine/status.h"
#include "engine/store/examine.h"
#include "engine/store/store_data.h"
#include "platform/dialogs.h"
#include "platform/files.h"
#include "platform/machine_test_fixture.h"

#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <random>
#include <thread>

#include <unistd.h>

namespace engine {
namespace {

using Bytes = std::vector<std::byte>;

// Calls on a book begin by clearing the status, so a test must compare call.status before it makes
// the next call with the same record.
class StoreTest : public platform::MachineTest {
protected:
    CallRecord call;

    static Bytes noise(std::mt19937 &random, size_t size) {
        Bytes bytes(size);
        for (std::byte &byte : bytes) byte = std::byte(random());
        return bytes;
    }

    // Works from a path, so it judges what the file holds. A book that could not be examined shows
    // in the status and single faults in the list; both are needed, and each fault becomes a
    // failure of its own with its position.
    void expectSound(std::string_view path) {
        const ExaminedBook book = examineBook(call, path);
        EXPECT_EQ(call.status, 0);
        for (const BookFault &fault : book.faults) ADD_FAILURE() << fault.position << ": " << fault.sentence;
    }

    // Creating the file anew empties one that exists, so nothing of a longer predecessor stays
    // behind the new bytes. The tests rely on this when they put an original back.
    void writeFile(std::string_view path, const Bytes &bytes) {
        const platform::File file = platform::_lcreat(path, 0);
        platform::WriteAt(file, 0, bytes.data(), bytes.size());
        platform::_lclose(file);
    }

    // Into the file as it is, whoever has it open.
    void writeInto(std::string_view path, const Bytes &bytes) {
        // Opening the stream cuts the same host file to nothing and refills it, so a handle that a
        // book already holds sees the new content. Empty bytes leave an empty file.
        std::ofstream(platform::hostPath(path), std::ios::binary)
            .write(reinterpret_cast<const char *>(bytes.data()), static_cast<long>(bytes.size()));
    }

    // While this program waits.
    void inAnotherProgram(const std::function<void(CallRecord &)> &work) {
        // A second machine on a thread of its own stands for the other program; it shares the
        // folder and the settings. The thread is joined before this returns, so the work may use
        // the caller's locals by reference and does not run beside the caller.
        std::thread([&] {
            platform::MachineOptions options = testOptions();
            options.root = options.temporary = folder();
            options.settings = settings();
            platform::Machine other(options);
            // Declared after the machine it refers to, so that it is also destroyed before it.
            const platform::TaskHere here(other);
            CallRecord theirs;
            work(theirs);
        }).join();
    }

    Bytes fileBytes(std::string_view path) {
        const platform::File file = platform::_lopen(path, platform::OF_READ);
        // A negative length counts as 0. Without the clamp, -1 would turn into an enormous size_t
        // and the allocation would fail.
        Bytes bytes(static_cast<size_t>(std::max<int64_t>(platform::FileLength(file), 0)));
        platform::ReadAt(file, 0, bytes.data(), bytes.size());
        platform::_lclose(file);
        return bytes;
    }
};

// A book next to what it must contain.
struct Model {
    // A record of its own, so that the checks here leave the status of the test's own call alone.
    // Copying a model copies the file number and the maps, but opens no second book.
    CallRecord call;
    StoreFile file;
    // The order of the map matters: records of one segment must stand together, because the choice
    // of a record to free looks at the next entry to see whether its segment holds more.
    std::map<ObjRef, Bytes> records;
    // Holds the full length of each block, with zeros where nothing has been written yet.
    std::map<uint16_t, Bytes> large;

    // The store cannot notice a plain memory copy, so the touch has to follow it; otherwise a save
    // could pass the segment over as unchanged. The address must belong to a record that stays
    // locked throughout. A temporary Locked in the argument list lasts long enough, to the end of
    // the full expression.
    void write(std::byte *at, const Bytes &bytes) {
        std::memcpy(at, bytes.data(), bytes.size());
        OBJTOUCH(at);
    }

    // Fatal checks leave just this function, so callers that must stop as well wrap it in
    // ASSERT_NO_FATAL_FAILURE.
    void expectAll() {
        for (const auto &[ref, expected] : records) {
            const Locked<> record(call, file, ref);
            ASSERT_TRUE(record) << "status " << int{call.status};
            // The store may give a record more room than was asked for. Hence the lower bound, and
            // the comparison below covers just the bytes that the model knows.
            ASSERT_GE(recordSize(call, record.get(), Near<void>(ref.offset)), expected.size());
            ASSERT_EQ(std::memcmp(record.get(), expected.data(), expected.size()), 0)
                << std::hex << ref.number();
        }
        for (const auto &[id, expected] : large) {
            // Large blocks, unlike records, must have exactly the length that was asked for.
            ASSERT_EQ(hugeBlockSize(call, file, id), expected.size());
            Bytes bytes(expected.size());
            ASSERT_EQ(HUGEGETDATA(call, file, id, bytes), expected.size());
            ASSERT_TRUE(bytes == expected);
        }
    }

    // One change of a random kind.
    void change(std::mt19937 &random) {
        // About nine sizes in ten lie between 1 and 200, the others between 1 and 9000. A size is
        // never 0.
        const auto size = [&] { return 1 + random() % (random() % 10 ? 200 : 9000); };
        // Needs a map that is not empty, since it divides by its size. The branches below see to
        // that before they pick.
        const auto pick = [&](auto &map) {
            return std::next(map.begin(), static_cast<int>(random() % map.size()));
        };
        const auto noise = [&](size_t count) {
            Bytes bytes(count);
            for (std::byte &byte : bytes) byte = std::byte(random());
            return bytes;
        };
        // Of 100 draws about 10 make a segment, 35 add a record to one, 20 resize, 20 free, 5 make
        // a large block and 10 write or free one. Without records a segment is made whatever was
        // drawn; without large blocks a draw of 90 or more changes nothing.
        const unsigned kind = random() % 100;
        if (records.empty() || kind < 10) {
            Bytes bytes = noise(size());
            const ObjRef ref = OBJNEWSEG(call, file, 1000, static_cast<uint32_t>(bytes.size()));
            ASSERT_TRUE(ref) << int{call.status};
            write(Locked<>(call, file, ref).get(), bytes);
            records[ref] = std::move(bytes);
        } else if (kind < 45) {
            // Stays locked to the end of the branch, because the new record is reached through
            // this address after the allocation.
            const Locked<> neighbour(call, file, pick(records)->first);
            Bytes bytes = noise(size());
            const auto near = OBJNEWNEAR(call, neighbour.get(), static_cast<uint32_t>(bytes.size()), 1001);
            // A full segment is an expected outcome here, with exactly this status. The model then
            // stays as it was, which later checks that the refusal changed nothing.
            ASSERT_EQ(call.status, near ? 0 : status::recordTooLarge);
            if (!near) return;
            write(nearRecord(neighbour.get(), near.offset, 1), bytes);
            // The allocation returns just an offset; the segment is that of the neighbour, so the
            // full reference is put together from both.
            records[{OBJOPTOOH(call, neighbour.get()).segment, near.offset}] = std::move(bytes);
        } else if (kind < 65) {
            const auto at = pick(records);
            const Locked<> record(call, file, at->first);
            // The model keeps the common part and fills any growth with zeros, and so demands the
            // same of the store. A record that goes from 150 to 400 bytes must keep its 150 and
            // read as zero in the other 250.
            Bytes bytes = at->second;
            bytes.resize(size());
            const auto near = OBJREALLOCNEAR(call, record.get(), Near<void>(at->first.offset),
                                             static_cast<uint32_t>(bytes.size()));
            ASSERT_EQ(call.status, near ? 0 : status::recordTooLarge);
            if (!near) return;
            // Taken before the erase, which makes the iterator invalid. The record may have moved
            // within its segment, so it is entered again under the offset that was returned.
            const uint16_t segment = at->first.segment;
            records.erase(at);
            records[{segment, near.offset}] = std::move(bytes);
        } else if (kind < 85) {
            // The first record of a segment goes last: without it a segment cannot be read again.
            auto at = pick(records);
            // If the pick is the first record and the next entry belongs to the same segment, that
            // one is freed instead. A first record that is alone may go.
            if (at->first.offset == principalOffset && std::next(at) != records.end() &&
                std::next(at)->first.segment == at->first.segment)
                ++at;
            ASSERT_TRUE(OBJFREE(call, file, at->first)) << int{call.status};
            records.erase(at);
        } else if (kind < 90) {
            Bytes bytes = noise(1 + random() % 200000);
            const uint16_t id = HugeBlockNew(call, file, static_cast<uint32_t>(bytes.size()));
            ASSERT_NE(id, 0) << int{call.status};
            // Half of the blocks are written whole. The others get a random beginning, which can
            // be empty.
            const size_t part = random() % 2 ? bytes.size() : random() % bytes.size();
            HugeBlockWrite(call, file, id, std::span(bytes).first(part));
            // What was not written must read as zero: of 1000 bytes with 300 written, the model
            // expects zeros from 300 to 999.
            std::fill(bytes.begin() + static_cast<ptrdiff_t>(part), bytes.end(), std::byte(0));
            large[id] = std::move(bytes);
        } else if (!large.empty()) {
            const auto at = pick(large);
            // Draws from 90 to 94 overwrite the beginning of a block and must leave the rest
            // alone; draws from 95 to 99 free it.
            if (kind < 95) {
                const Bytes part = noise(1 + random() % at->second.size());
                ASSERT_EQ(HugeBlockWrite(call, file, at->first, part), part.size());
                std::copy(part.begin(), part.end(), at->second.begin());
            } else {
                ASSERT_TRUE(HugeBlockFree(call, file, at->first));
                large.erase(at);
            }
        }
    }
};

TEST_F(StoreTest, RandomBooksSurviveTinyMemorySavesAndCopies) {
    for (unsigned seed = 0; seed < 4; ++seed) {
        // Limits this low force segments out of memory during the changes, so that records are
        // read back from the work file again and again.
        setStoreLimits({15, 71680});
        std::mt19937 random(seed);
        Model book;
        book.file = newStoreFile(call, currentBookType);
        ASSERT_TRUE(book.file) << int{call.status};
        for (int round = 0; round < 8; ++round) {
            for (int i = 0; i < 600; ++i) ASSERT_NO_FATAL_FAILURE(book.change(random));
            if (round == 0) {
                // A new book has no path and cannot be saved, so the first round gives it one by a
                // copy and goes on with that. Later odd rounds save and keep the book open; even
                // ones close it with its changes and open it again.
                ASSERT_TRUE(OBJFILECOPY(call, book.file, "C:\\BOOK.QVN", true, currentBookType))
                    << int{call.status};
                // The last argument decides about unsaved changes: true drops them, false saves
                // them first.
                ASSERT_TRUE(OBJFILECLOSE(call, book.file, true));
                book.file = OBJFILEOPEN(call, currentBookType, "C:\\BOOK.QVN");
            } else if (round % 2) {
                ASSERT_TRUE(saveStoreFile(call, book.file)) << int{call.status};
            } else {
                ASSERT_TRUE(OBJFILECLOSE(call, book.file, false)) << int{call.status};
                book.file = OBJFILEOPEN(call, currentBookType, "C:\\BOOK.QVN");
            }
            ASSERT_TRUE(book.file) << int{call.status};
            expectSound("C:\\BOOK.QVN");
            ASSERT_NO_FATAL_FAILURE(book.expectAll());
        }
        // Makes sure that the limits had an effect; otherwise the rounds above would have tested
        // memory alone.
        EXPECT_GT(storeCounters().spilled, 100u);
        // A copy has no hole: the only free extent lies behind everything.
        ASSERT_TRUE(OBJFILECOPY(call, book.file, "C:\\COPY.QVN", true, currentBookType)) << int{call.status};
        expectSound("C:\\COPY.QVN");
        ASSERT_TRUE(OBJFILECLOSE(call, book.file, true));
        book.file = OBJFILEOPEN(call, currentBookType, "C:\\COPY.QVN");
        ASSERT_NO_FATAL_FAILURE(book.expectAll());
        // Every record can go, and with the last one of each its segment.
        while (!book.records.empty()) {
            // Going backwards through the map frees the first record of each segment after the
            // others of that segment, as the store requires.
            const auto last = std::prev(book.records.end());
            ASSERT_TRUE(OBJFREE(call, book.file, last->first));
            book.records.erase(last);
        }
        ASSERT_TRUE(OBJFILECLOSE(call, book.file, false));
        expectSound("C:\\COPY.QVN");
        EXPECT_TRUE(examineBook(call, "C:\\COPY.QVN").segments.empty());
    }
}

// The steps build on each other: the files and open books that one check leaves are what the next
// one needs.
TEST_F(StoreTest, EveryRefusalHasItsStatus) {
    const char *const path = "C:\\BOOK.QVN";
    EXPECT_FALSE(OBJFILEOPEN(call, currentBookType, path));
    EXPECT_EQ(call.status, status::fileNotFound);
    EXPECT_FALSE(OBJFILEOPEN(call, currentBookType, "Q:\\BOOK.QVN"));
    EXPECT_EQ(call.status, status::notFound);
    // The file exists now but holds 1000 zeros, so the refusal has to come from its content.
    writeFile(path, Bytes(1000));
    EXPECT_FALSE(OBJFILEOPEN(call, currentBookType, path));
    EXPECT_EQ(call.status, status::notABook);

    const StoreFile fresh = newStoreFile(call, currentBookType);
    EXPECT_FALSE(saveStoreFile(call, fresh));
    EXPECT_EQ(call.status, status::neverSaved);
    EXPECT_EQ(ObjFileName(call, fresh), "");
    EXPECT_EQ(call.status, status::noPath);
    // The zeros are still under this path. Without leave to replace, the copy is refused; with it,
    // the next one takes their place.
    EXPECT_FALSE(OBJFILECOPY(call, fresh, path, false, currentBookType));
    EXPECT_EQ(call.status, status::fileExists);
    ASSERT_TRUE(OBJFILECOPY(call, fresh, path, true, currentBookType));
    EXPECT_EQ(OBJFILETYPE(call, path), currentBookType);
    EXPECT_FALSE(OBJFILEOPEN(call, 0x03000001, path));
    EXPECT_EQ(call.status, status::wrongType);

    const StoreFile book = OBJFILEOPEN(call, currentBookType, path);
    // Another spelling of the path must lead to the same open book and the same number. It is
    // counted twice then, so the first close below leaves it open.
    EXPECT_EQ(OBJFILEOPEN(call, currentBookType, "c:/book.qvn"), book);
    EXPECT_EQ(ObjFileInfo(call, book).openCount, 2);
    EXPECT_TRUE(OBJFILECLOSE(call, book, true));
    // The book is still open once, and a copy must not replace a file that an open book reads
    // from.
    EXPECT_FALSE(OBJFILECOPY(call, fresh, path, true, currentBookType));
    EXPECT_EQ(call.status, status::targetIsOpenBook);
    const auto workFiles = platform::findFiles("C:\\*OBJ*");
    // One work file for each of the two open books, the new one and the one with a path. Neither
    // may be opened as a book itself.
    ASSERT_EQ(workFiles.size(), 2u);
    EXPECT_FALSE(OBJFILEOPEN(call, currentBookType, "C:\\" + workFiles[0].name));
    EXPECT_EQ(call.status, status::targetIsTemporary);

    // Numbers, sizes and counts at their limits.
    EXPECT_EQ(OBJGETHDRLONG(call, book, 238), 0u);
    EXPECT_EQ(call.status, 0);
    OBJGETHDRLONG(call, book, 239);
    EXPECT_EQ(call.status, status::outsideHeader);
    // The largest record is accepted and one byte more is not. It also leaves its segment without
    // room for the 100 bytes that are asked for near it further down.
    const ObjRef first = OBJNEWSEG(call, book, 1, largestRecord);
    EXPECT_EQ(first, ObjRef(0xF000, principalOffset));
    EXPECT_EQ(OBJNEWSEG(call, book, 1, 10), ObjRef(0xE000, principalOffset));
    OBJNEWSEG(call, book, 1, largestRecord + 1);
    EXPECT_EQ(call.status, status::recordTooLarge);
    std::byte *record = nullptr;
    // A segment can be locked 255 times; the next lock must be refused rather than let the count
    // run over. The address from the last good lock is used again below.
    for (int i = 0; i < 255; ++i) record = OBJLOCK(call, book, first);
    EXPECT_NE(record, nullptr);
    EXPECT_EQ(OBJLOCK(call, book, first), nullptr);
    EXPECT_EQ(call.status, status::badLockCount);
    OBJNEWNEAR(call, record, 100);
    EXPECT_EQ(call.status, status::recordTooLarge);
    // No record begins at this offset, which is told apart from a segment number that does not
    // exist.
    EXPECT_EQ(OBJLOCK(call, book, {0xF000, 23}), nullptr);
    EXPECT_EQ(call.status, status::damaged);
    EXPECT_EQ(OBJLOCKSEG(call, book, 3), nullptr);
    EXPECT_EQ(call.status, status::noSegment);
    EXPECT_EQ(hugeBlockSize(call, book, 1), 0u);
    EXPECT_EQ(call.status, status::notFound);
    // This is the second close for two openings, so the book really goes, although its 255 locks
    // are still held. The number is stale afterwards.
    EXPECT_TRUE(OBJFILECLOSE(call, book, true));
    EXPECT_FALSE(OBJFILECLOSE(call, book, true));
    EXPECT_EQ(call.status, status::bookNotOpen);
    EXPECT_EQ(platform::takeBoxesShown().size(),
              3u); // offset, lock count and stale file are faults of the caller

    platform::setAttributes(path, platform::readOnlyFile);
    // A file that is read-only can still be opened and changed in memory; the refusal comes when
    // the changes are to be saved.
    const StoreFile readOnly = OBJFILEOPEN(call, currentBookType, path);
    ASSERT_TRUE(readOnly) << int{call.status};
    EXPECT_TRUE(ObjFileInfo(call, readOnly).readOnly);
    EXPECT_FALSE(OBJFILECOPY(call, fresh, path, true, currentBookType));
    // A copy onto itself under another type fails at the file, and must not leave the open book
    // marked as changed.
    EXPECT_FALSE(OBJFILECOPY(call, readOnly, path, true, 0x03000001));
    EXPECT_EQ(call.status, status::readOnlyFile);
    EXPECT_FALSE(ObjFileInfo(call, readOnly).changed);
    OBJNEWSEG(call, readOnly, 1, 10);
    // A close that cannot save leaves the book open, so that nothing is lost. The caller can still
    // drop the changes, as the next close does.
    EXPECT_FALSE(OBJFILECLOSE(call, readOnly, false));
    EXPECT_EQ(call.status, status::readOnlyFile);
    EXPECT_TRUE(OBJFILECLOSE(call, readOnly, true));
    EXPECT_FALSE(OBJFILECOPY(call, fresh, path, true, currentBookType));
    EXPECT_EQ(call.status, status::readOnlyFile);
    // Unchanged books can be closed, wherever they come from.
    EXPECT_TRUE(OBJFILECLOSE(call, OBJFILEOPEN(call, currentBookType, path), false));
    // Has never been saved, but nothing in it was changed either, so there is nothing to lose and
    // the close succeeds.
    EXPECT_TRUE(OBJFILECLOSE(call, fresh, false));
    EXPECT_TRUE(platform::findFiles("C:\\*OBJ*").empty());
}

TEST_F(StoreTest, WhatHasNotChangedIsNotWritten) {
    std::mt19937 random(3);
    Model book;
    book.file = newStoreFile(call, currentBookType);
    for (int i = 0; i < 2000; ++i) ASSERT_NO_FATAL_FAILURE(book.change(random));
    ASSERT_TRUE(OBJFILECOPY(call, book.file, "C:\\BOOK.QVN", true, currentBookType));
    ASSERT_TRUE(OBJFILECLOSE(call, book.file, true));
    const Bytes original = fileBytes("C:\\BOOK.QVN");

    uint64_t written = 0;
    // Counts bytes for the book's own path alone. Whatever goes to the work file while memory is
    // short is left out.
    platform::setWriteHook([&](const platform::WriteStep &step) {
        if (step.path == "C:\\BOOK.QVN") written += step.length;
        return platform::WriteOutcome();
    });
    setStoreLimits({15, 71680});
    book.file = OBJFILEOPEN(call, currentBookType, "C:\\BOOK.QVN");
    ASSERT_NO_FATAL_FAILURE(book.expectAll());
    // Saving an unchanged book succeeds without writing; the count is checked further down,
    // together with the changes that are dropped.
    EXPECT_TRUE(saveStoreFile(call, book.file));
    // Describes the file as it stays, since the changes made next are dropped by the close.
    const Model before = book;
    for (int i = 0; i < 500; ++i) ASSERT_NO_FATAL_FAILURE(book.change(random));
    EXPECT_TRUE(OBJFILECLOSE(call, book.file, true));
    EXPECT_EQ(written, 0u);
    EXPECT_TRUE(fileBytes("C:\\BOOK.QVN") == original);

    // One changed record: its segment, the nodes above it, the list of free space and the header. What these
    // have left is cleared.
    book = before;
    // The copied model still carries the number of the closed book, so a new one is needed.
    book.file = OBJFILEOPEN(call, currentBookType, "C:\\BOOK.QVN");
    auto &[ref, bytes] = *book.records.begin();
    // Flipping one bit makes sure that the content really differs.
    bytes[0] ^= std::byte(1);
    book.write(Locked<>(call, book.file, ref).get(), bytes);
    EXPECT_TRUE(saveStoreFile(call, book.file));
    const auto segments = examineBook(call, "C:\\BOOK.QVN").segments;
    const auto segment =
        std::find_if(segments.begin(), segments.end(), [&](auto &s) { return s.number == ref.segment; });
    // The factor of two allows for clearing the old places besides writing the new ones, and 2000
    // for all that is not the segment. With a segment of 3000 bytes the count must lie above 3000
    // and below 10000.
    EXPECT_GT(written, segment->length);
    EXPECT_LT(written, 2 * (segment->length + 2000u));
}

TEST_F(StoreTest, WordsOfAnotherRunAreClearedWhenABookIsRead) {
    StoreFile file = newStoreFile(call, currentBookType);
    const ObjRef page = OBJNEWSEG(call, file, data::Page::classId, sizeof(data::Page));
    // Offset of the button, kept from the first call so that later ones find the same record after
    // the page was read again.
    uint16_t place = 0;
    // Looks at two words of one record. The first is expected to depend on where the page came
    // from; the width must stay 77 in each case, which shows that no more than needed is cleared.
    const auto setAndExpect = [&](bool set, uint16_t expected) {
        const Locked<data::Page> record(call, file, page);
        if (set) {
            const auto graphics = OBJNEWNEAR(call, record.get(), sizeof(data::ButtonGraphics));
            place = OBJNEWNEAR(call, record.get(), sizeof(data::Button), data::Button::classId).offset;
            nearRecord(record.get(), Near<data::Button>(place))->graphics.offset = graphics.offset;
        }
        data::Button *const button = nearRecord(record.get(), Near<data::Button>(place));
        data::ButtonGraphics *const graphics = nearRecord(record.get(), button->graphics);
        if (set) graphics->checked.realized = graphics->checked.width = 77;
        EXPECT_EQ(graphics->checked.realized, expected);
        EXPECT_EQ(graphics->checked.width, 77);
    };
    setAndExpect(true, 77);
    ASSERT_TRUE(OBJFILECOPY(call, file, "C:\\BOOK.QVN", true, currentBookType));
    // What has left memory and comes back from the work file is still of this run.
    setStoreLimits({0, 0});
    // With limits of 0, twenty further segments push the page out of memory.
    for (int i = 0; i < 20; ++i) OBJNEWSEG(call, file, 1000, 10);
    EXPECT_GT(storeCounters().spilled, 0u);
    setAndExpect(false, 77);
    OBJFILECLOSE(call, file, true);
    file = OBJFILEOPEN(call, currentBookType, "C:\\BOOK.QVN");
    // The copy was made while the word held 77, yet a book that is opened afresh must show 0.
    setAndExpect(false, 0);
}

TEST_F(StoreTest, ABookBehindAProgramIsABook) {
    std::mt19937 random(4);
    Model book;
    book.file = newStoreFile(call, currentBookType);
    for (int i = 0; i < 300; ++i) ASSERT_NO_FATAL_FAILURE(book.change(random));
    // Eight bytes, then an icon file with one icon of 100 bytes.
    Bytes icon(8 + 6 + 16 + 100);
    // Positions count from the eight leading bytes, numbers are low byte first. Type 1 stands at 8
    // + 2 = 10 and the count of icons at 12; the entry begins at 14 with width and height of 32.
    // Its length of 100 is at 14 + 8 = 22, and at 14 + 12 = 26 the start of the image, 22, which
    // is 6 + 16 from the beginning of the icon file.
    for (const auto &[at, value] : {std::pair{10, 1}, {12, 1}, {14, 32}, {15, 32}, {22, 100}, {26, 22}})
        icon[at] = std::byte(value);
    for (const Bytes &with : {Bytes(), icon}) {
        ASSERT_TRUE(copyAsProgram(call, book.file, "C:\\BOOK.EXE", true, currentBookType, with))
            << int{call.status};
        expectSound("C:\\BOOK.EXE");
        EXPECT_EQ(OBJFILETYPE(call, "C:\\BOOK.EXE"), currentBookType);
        // A copy of the model, so that the changes below do not disturb what is expected of the
        // original in the next pass.
        Model program = book;
        program.file = OBJFILEOPEN(call, currentBookType, "C:\\BOOK.EXE");
        ASSERT_TRUE(program.file) << int{call.status};
        ASSERT_NO_FATAL_FAILURE(program.expectAll());
        for (int i = 0; i < 30; ++i) ASSERT_NO_FATAL_FAILURE(program.change(random));
        // Saves into the program file itself, which must still hold a sound book behind the
        // program.
        EXPECT_TRUE(OBJFILECLOSE(call, program.file, false));
        expectSound("C:\\BOOK.EXE");
    }
    // The entry still promises an image that ends at 8 + 22 + 100 = 130, but the bytes now end at
    // 120, so the icon must be refused.
    icon.resize(120);
    EXPECT_FALSE(copyAsProgram(call, book.file, "C:\\BOOK.EXE", true, currentBookType, icon));
}

// Hardly a result is checked in the rounds: which status comes out depends on the damage. The test
// passes if each call returns.
TEST_F(StoreTest, DamagedBooksEndInAStatus) {
    std::mt19937 random(5);
    Model book;
    book.file = newStoreFile(call, currentBookType);
    for (int i = 0; i < 200; ++i) ASSERT_NO_FATAL_FAILURE(book.change(random));
    ASSERT_TRUE(OBJFILECOPY(call, book.file, "C:\\BOOK.QVN", true, currentBookType));
    const Bytes original = fileBytes("C:\\BOOK.QVN");
    const auto segments = examineBook(call, "C:\\BOOK.QVN").segments;
    for (int round = 0; round < 150; ++round) {
        // Half of the damage hits the header and the first nodes, where most depends on each byte.
        Bytes damaged = original;
        // Odd rounds aim at the first 2000 bytes, even ones at the whole file. Round 21, for
        // example, draws 1 + 5 = 6 places near the beginning and, being divisible by seven, also
        // cuts the file.
        for (int i = 0; i < 1 + round % 8; ++i)
            damaged[random() % (round % 2 ? 2000 : damaged.size())] = std::byte(random());
        if (round % 7 == 0) damaged.resize(random() % damaged.size());
        writeFile("C:\\BOOK.QVN", damaged);
        examineBook(call, "C:\\BOOK.QVN");
        const StoreFile file = OBJFILEOPEN(call, currentBookType, "C:\\BOOK.QVN");
        // A refusal to open is a good outcome; the damage was found early.
        if (!file) continue;
        for (const auto &[ref, bytes] : book.records)
            if (const Locked<> record(call, file, ref); record && random() % 2) {
                OBJNEWNEAR(call, record.get(), random() % 300);
                OBJREALLOCNEAR(call, record.get(), Near<void>(ref.offset), random() % 300);
            }
        for (const auto &[id, bytes] : book.large) {
            // A damaged size can be far too large, so the buffer is limited to the length of the
            // undamaged file.
            Bytes buffer(std::min<size_t>(hugeBlockSize(call, file, id), original.size()));
            HUGEGETDATA(call, file, id, buffer);
            HugeBlockWrite(call, file, id, std::span(original).first(10));
        }
        for (int i = 0; i < 5; ++i) OBJNEWSEG(call, file, 1, random() % 1000);
        // These numbers come from the undamaged book, so some of them may no longer exist in this
        // one.
        for (const ExaminedSegment &segment : segments)
            if (random() % 2) OBJFREESEG(call, file, segment.number);
        OBJFILECOPY(call, file, "C:\\COPY.QVN", true, currentBookType);
        // A save can fail on the damage and then leaves the book open. It has to be closed without
        // its changes, or it would still be open when the next round rewrites the file.
        if (!OBJFILECLOSE(call, file, false)) OBJFILECLOSE(call, file, true);
    }
}

// Ends the process, so to speak, before the n-th step by which files change.
struct Killer {
    // Counted from 0; with -1 no step matches. After an armed run, steps greater than step means
    // that the end was reached, and steps not above step that the operation finished first.
    int step = -1, steps = 0;
    bool power = false; // what was not yet on the disk is lost, too

    void arm(int killBefore, bool powerFails) {
        step = killBefore;
        steps = 0;
        power = powerFails;
        // Keeps a pointer to this object, which must therefore stay in place until the hook is
        // taken away.
        platform::setWriteHook([this](const platform::WriteStep &) {
            platform::WriteOutcome outcome;
            // With step 2, the steps 0 and 1 take place and the third ends the run.
            outcome.end = steps++ == step;
            // Loses unflushed data at the moment of the end alone; steps before it are carried out
            // as usual.
            outcome.dropUnflushed = outcome.end && power;
            return outcome;
        });
    }
    void disarm() { platform::setWriteHook({}); }
};

// Keeps two models of one file, before and after a fixed set of changes. Whatever an interruption
// leaves must match one of them completely, never a mixture.
class KillTest : public StoreTest {
protected:
    static constexpr const char *path = "C:\\BOOK.QVN";
    Model old, changed;
    Killer killer;

    // Makes the old book, with holes and large blocks, and remembers what it holds.
    void makeBook(int changes = 300) {
        // A fixed seed, so the book is the same in each run.
        std::mt19937 random(1);
        old.file = newStoreFile(call, currentBookType);
        for (int i = 0; i < changes; ++i) ASSERT_NO_FATAL_FAILURE(old.change(random));
        ASSERT_TRUE(OBJFILECOPY(call, old.file, path, true, currentBookType));
        ASSERT_TRUE(OBJFILECLOSE(call, old.file, true));
    }
    // Opens it and changes it, always in the same way.
    void changeBook() {
        // Seeded afresh on each call and started from the same old records, so the changes are
        // repeated exactly. This is why the model of the last attempt fits whatever that attempt
        // left in the file.
        std::mt19937 random(2);
        changed = old;
        changed.file = OBJFILEOPEN(call, currentBookType, path);
        for (int i = 0; i < 40; ++i) ASSERT_NO_FATAL_FAILURE(changed.change(random));
        setHeaderLong(call, changed.file, 0, 1); // tells the new book from the old one
    }
    enum Found { oldBook, newBook };
    void expectOneOf(const char *name, std::initializer_list<Found> allowed) {
        // Clears boxes from earlier steps, so that the check below sees those of this opening
        // alone.
        platform::takeBoxesShown();
        const StoreFile file = OBJFILEOPEN(call, currentBookType, name);
        ASSERT_TRUE(file) << int{call.status};
        EXPECT_TRUE(platform::takeBoxesShown().empty()); // no warning
        expectSound(name);
        // The mark in the header, 1 or 0, picks the model. The records are then compared with that
        // one, so a new header over old content would be noticed.
        const Found found = OBJGETHDRLONG(call, file, 0) ? newBook : oldBook;
        Model &model = found == newBook ? changed : old;
        model.file = file;
        model.expectAll();
        EXPECT_NE(std::find(allowed.begin(), allowed.end(), found), allowed.end()) << found;
        // Drops changes, so that looking at the file does not alter it.
        EXPECT_TRUE(OBJFILECLOSE(call, file, true));
    }
};

TEST_F(KillTest, AnInterruptedSaveLeavesTheOldOrTheNewBook) {
    ASSERT_NO_FATAL_FAILURE(makeBook());
    const Bytes original = fileBytes(path);
    for (const bool power : {false, true}) {
        for (int step = 0;; ++step) {
            ASSERT_NO_FATAL_FAILURE(changeBook());
            killer.arm(step, power);
            const bool saved = saveStoreFile(call, changed.file);
            killer.disarm();
            // What is still in memory is given up, as it would be with a process that ended.
            OBJFILECLOSE(call, changed.file, true);
            // The end of the loop: a save of 12 steps is interrupted in passes 0 to 11, and in
            // pass 12 it runs through. Then it must have reported success and the new book must be
            // there.
            if (killer.steps <= step) {
                EXPECT_TRUE(saved);
                expectOneOf(path, {newBook});
                break;
            }
            ASSERT_NO_FATAL_FAILURE(expectOneOf(path, {oldBook, newBook}));
            // The next attempt has to start from the old book again, whichever of the two was
            // found.
            writeFile(path, original);
        }
        writeFile(path, original);
    }
}

// When everything has changed at once, the old book leaves a hole as large as itself. What lies behind it
// moves there with the next saves, and these can be interrupted as well.
TEST_F(KillTest, AFileClosesUpAgain) {
    ASSERT_NO_FATAL_FAILURE(makeBook(1000));
    const size_t length = fileBytes(path).size();
    old.file = OBJFILEOPEN(call, currentBookType, path);
    // Marks each record as changed and leaves its content alone, so the model stays right while
    // everything must be written to a new place.
    for (const auto &[ref, bytes] : old.records) OBJTOUCH(Locked<>(call, old.file, ref).get());
    for (const auto &[id, bytes] : old.large) HugeBlockWrite(call, old.file, id, bytes);
    ASSERT_TRUE(OBJFILECLOSE(call, old.file, false)) << int{call.status};
    Bytes grown = fileBytes(path);
    // Proves that the hole is there before the test relies on it: 400000 bytes would have to
    // become more than 665536.
    EXPECT_GT(grown.size(), length + length / 2 + 0x10000);

    for (int step = 0;; step += 3) {
        ASSERT_NO_FATAL_FAILURE(changeBook());
        // Takes every third step; since the step is alternately even and odd, loss of power
        // alternates as well.
        killer.arm(step, step % 2);
        saveStoreFile(call, changed.file);
        killer.disarm();
        OBJFILECLOSE(call, changed.file, true);
        ASSERT_NO_FATAL_FAILURE(expectOneOf(path, {oldBook, newBook}));
        // Leaves before the grown file is put back, so the finished new book stays in place for
        // the saves that follow.
        if (killer.steps <= step) break;
        writeFile(path, grown);
    }
    changed.file = OBJFILEOPEN(call, currentBookType, path);
    for (int i = 0; i < 3; ++i) {
        // Gives the save something to write. It uses position 4, because the long at 0 tells the
        // two books apart.
        setHeaderLong(call, changed.file, 4, 1);
        ASSERT_TRUE(saveStoreFile(call, changed.file)) << int{call.status};
        expectSound(path);
    }
    ASSERT_NO_FATAL_FAILURE(changed.expectAll());
    // A copy has no holes, so its length is the measure for how far the saved file may still be
    // longer.
    ASSERT_TRUE(OBJFILECOPY(call, changed.file, "C:\\COPY.QVN", true, currentBookType));
    OBJFILECLOSE(call, changed.file, true);
    const size_t least = fileBytes("C:\\COPY.QVN").size();
    EXPECT_LE(fileBytes(path).size(), least + least / 2 + 0x10000);
}

// After a disk that failed when the header was written, nobody knows which book the file has.
TEST_F(KillTest, ASaveAfterAFailedOneLosesNothingEither) {
    ASSERT_NO_FATAL_FAILURE(makeBook());
    const Bytes original = fileBytes(path);
    int writes = 0;
    // The number of steps becomes known as the passes run. The last pass lets the failure lie
    // behind the final step, so it tests a save without one.
    for (int failing = 0; failing <= writes; ++failing) {
        ASSERT_NO_FATAL_FAILURE(changeBook());
        int step = 0;
        platform::setWriteHook([&](const platform::WriteStep &) {
            platform::WriteOutcome outcome;
            // A single step fails and later ones work again, as with a passing fault.
            if (step++ == failing) outcome.error = platform::writeFault;
            return outcome;
        });
        const bool saved = saveStoreFile(call, changed.file);
        writes = std::max(writes, step);
        if (!saved) {
            EXPECT_EQ(call.status, status::readWriteFailure);
            // The second save is interrupted too, at a place spread over its course: pass 5 of 12
            // steps gives 35 % 12 = 11, with loss of power because 5 is odd.
            killer.arm(failing * 7 % writes, failing % 2);
            saveStoreFile(call, changed.file);
        }
        killer.disarm();
        OBJFILECLOSE(call, changed.file, true);
        ASSERT_NO_FATAL_FAILURE(expectOneOf(path, {oldBook, newBook}));
        writeFile(path, original);
    }
}

TEST_F(KillTest, AWrongListOfFreeSpaceCostsNothing) {
    ASSERT_NO_FATAL_FAILURE(makeBook());
    Bytes bytes = fileBytes(path);
    const auto &header = *reinterpret_cast<const data::BookHeader *>(bytes.data());
    auto *const list = reinterpret_cast<data::FreeList *>(&bytes[header.freeListPosition]);
    // The two numbers add up to 2 to the power of 32, 600 + 4294966696. A save that took this
    // entry at its word would write over parts that are in use, and the check at the end would
    // find the book broken.
    list->extents(1)[0] = {600, UINT32_MAX - 599}; // nearly all of the book
    writeFile(path, bytes);
    ASSERT_NO_FATAL_FAILURE(changeBook());
    EXPECT_TRUE(OBJFILECLOSE(call, changed.file, false));
    expectOneOf(path, {newBook});
}

TEST_F(KillTest, ABookOfWhichAnotherHasTakenTheNameIsNotSaved) {
    ASSERT_NO_FATAL_FAILURE(makeBook());
    const Bytes original = fileBytes(path);
    // The open book follows the file that was renamed, while a different file with the same bytes
    // now has the name. Comparing contents could not reveal the change; the identity of the file
    // has to be looked at.
    const auto takeName = [&] {
        const std::string host = platform::hostPath(path);
        std::rename(host.c_str(), (host + ".away").c_str());
        writeInto(path, original);
    };
    for (const bool isWhileSaving : {false, true}) {
        SCOPED_TRACE(isWhileSaving);
        ASSERT_NO_FATAL_FAILURE(changeBook());
        if (isWhileSaving)
            platform::setWriteHook([&, isTaken = false](const platform::WriteStep &) mutable {
                // Happens once, at the first write of the save, after any check that was made
                // before it.
                if (!std::exchange(isTaken, true)) takeName();
                return platform::WriteOutcome();
            });
        else
            takeName();
        EXPECT_FALSE(saveStoreFile(call, changed.file));
        killer.disarm();
        EXPECT_EQ(call.status, status::changedByOthers);
        // The file that has taken the name belongs to somebody else and must be left exactly as it
        // is.
        EXPECT_TRUE(fileBytes(path) == original);
        EXPECT_TRUE(OBJFILECOPY(call, changed.file, "C:\\OTHER.QVN", true, currentBookType));
        // A copy under another name keeps the work, but does not count as a save of this book.
        EXPECT_TRUE(ObjFileInfo(call, changed.file).changed);
        OBJFILECLOSE(call, changed.file, true);
        expectOneOf("C:\\OTHER.QVN", {newBook});
    }
}

TEST_F(KillTest, ABookThatAnotherProgramHasOpenCanBeRead) {
    ASSERT_NO_FATAL_FAILURE(makeBook());
    // Unsaved changes are pending here while the other program reads, so it must see the old book.
    ASSERT_NO_FATAL_FAILURE(changeBook());
    inAnotherProgram([&](CallRecord &theirs) {
        Model seen = old;
        seen.file = OBJFILEOPEN(theirs, currentBookType, path);
        ASSERT_TRUE(seen.file) << int{theirs.status};
        seen.expectAll();
        EXPECT_EQ(ObjFileName(theirs, seen.file), path);
        // The other program may change the book in its memory and copy it elsewhere; just saving
        // over the file is refused.
        OBJNEWSEG(theirs, seen.file, 1000, 10);
        EXPECT_FALSE(saveStoreFile(theirs, seen.file));
        EXPECT_EQ(theirs.status, status::readOnlyFile);
        EXPECT_TRUE(OBJFILECOPY(theirs, seen.file, "C:\\OTHER.QVN", true, currentBookType));
        EXPECT_TRUE(OBJFILECLOSE(theirs, seen.file, true));
    });
    EXPECT_TRUE(OBJFILECLOSE(call, changed.file, false));
    expectOneOf(path, {newBook});
}

TEST_F(KillTest, ABookIntoWhichOthersHaveWrittenIsSavedUnderAnotherName) {
    ASSERT_NO_FATAL_FAILURE(makeBook());
    for (const bool isLarge : {false, true}) {
        if (isLarge) {
            old.file = OBJFILEOPEN(call, currentBookType, path);
            constexpr uint32_t size = 33 << 20; // more than is copied at once
            // The block is never written, so zeros are what the model must expect of its 34603008
            // bytes.
            old.large[HugeBlockNew(call, old.file, size)] = Bytes(size);
            ASSERT_TRUE(OBJFILECLOSE(call, old.file, false));
        }
        const Bytes original = fileBytes(path);
        Bytes longer = original, otherHeader = original;
        // Four ways to disturb the file: one byte longer, the same length with another header, cut
        // to 1000 bytes, and empty.
        longer.push_back(std::byte(0));
        reinterpret_cast<data::BookHeader *>(otherHeader.data())->rootPosition = 0x500;
        const Bytes cut(original.begin(), original.begin() + 1000);
        for (const Bytes &written : {longer, otherHeader, cut, Bytes()}) {
            ASSERT_NO_FATAL_FAILURE(changeBook());
            ASSERT_TRUE(saveStoreFile(call, changed.file)); // while the copy is made, or after it
            // The store makes its copy beside the saves. The wait gives up after 10000 pauses of a
            // millisecond, so a copy that never comes cannot hang the test.
            const ServedFile &file = storeData().books.find(changed.file.number())->files.book;
            for (int i = 0; i < 10000 && !file.hasCopy(); ++i)
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            setHeaderLong(call, changed.file, 4, 1);
            ASSERT_TRUE(saveStoreFile(call, changed.file)); // into both
            // Without a change the save would have nothing to do, and could succeed without
            // looking at the file.
            OBJTOUCH(Locked<>(call, changed.file, changed.records.begin()->first).get());
            writeInto(path, written);
            EXPECT_FALSE(saveStoreFile(call, changed.file));
            EXPECT_EQ(call.status, status::changedByOthers);
            EXPECT_TRUE(fileBytes(path) == written);
            // The file no longer holds the records, so they must come from memory or from the
            // copy.
            ASSERT_NO_FATAL_FAILURE(changed.expectAll());
            EXPECT_TRUE(OBJFILECOPY(call, changed.file, "C:\\OTHER.QVN", true, currentBookType));
            OBJFILECLOSE(call, changed.file, true);
            expectOneOf("C:\\OTHER.QVN", {newBook});
            writeFile(path, original);
        }
    }
}

// Where the host knows no locks, two programs can write to the same book. What changes there goes back and
// forth between two places.
TEST_F(KillTest, ABookThatAnotherProgramHasSavedIsNotSavedOverIt) {
    old.file = newStoreFile(call, currentBookType);
    const ObjRef note = OBJNEWSEG(call, old.file, 1000, 100);
    ASSERT_TRUE(OBJFILECOPY(call, old.file, path, true, currentBookType));
    OBJFILECLOSE(call, old.file, true);
    constexpr const char *copy = "C:\\COPY.QVN";
    // As places alternate, after an even number of saves the book can look in part as it did at
    // the start. Trying one to six saves covers both cases.
    for (int saves = 1; saves <= 6; ++saves) {
        const StoreFile mine = OBJFILEOPEN(call, currentBookType, path);
        // Both books begin from the same bytes. The other program works on a copy, whose content
        // is then put into the file that is still open here.
        writeFile(copy, fileBytes(path));
        const StoreFile theirs = OBJFILEOPEN(call, currentBookType, copy);
        for (int i = 0; i < saves; ++i) {
            OBJTOUCH(Locked<>(call, theirs, note).get());
            ASSERT_TRUE(saveStoreFile(call, theirs));
        }
        OBJFILECLOSE(call, theirs, true);
        writeInto(path, fileBytes(copy));
        OBJTOUCH(Locked<>(call, mine, note).get());
        EXPECT_FALSE(saveStoreFile(call, mine)) << saves;
        EXPECT_EQ(call.status, status::changedByOthers);
        OBJFILECLOSE(call, mine, true);
    }
}

// Books can come with the mark of an interrupted save, which older versions left.
TEST_F(StoreTest, ADoubtfulBookKeepsItsMarkUntilAllOfItIsSound) {
    StoreFile file = newStoreFile(call, currentBookType);
    std::vector<ObjRef> pages;
    for (int i = 0; i < 20; ++i) pages.push_back(OBJNEWSEG(call, file, 1000, 300));
    ASSERT_TRUE(OBJFILECOPY(call, file, "C:\\BOOK.QVN", true, currentBookType));
    OBJFILECLOSE(call, file, true);
    Bytes bytes = fileBytes("C:\\BOOK.QVN");
    reinterpret_cast<data::BookHeader *>(bytes.data())->area.formatFlags = 0x8000;
    for (const ExaminedSegment &segment : examineBook(call, "C:\\BOOK.QVN").segments)
        if (segment.number == pages[5].segment) bytes[segment.position + 8] ^= std::byte(0xFF);
    writeFile("C:\\BOOK.QVN", bytes);

    // Opens the book and checks for the warning in one go; the file stays open for the steps that
    // follow.
    const auto openWarned = [&](bool warned) {
        file = OBJFILEOPEN(call, currentBookType, "C:\\BOOK.QVN");
        const auto boxes = platform::takeBoxesShown();
        ASSERT_EQ(boxes.size(), warned ? 1u : 0u);
        if (!warned) return;
        EXPECT_EQ(boxes[0].text, "The most recent save was interrupted; this book may be corrupted!");
        EXPECT_EQ(boxes[0].title, "C:\\BOOK.QVN");
    };
    openWarned(true);
    // Copying has to read all segments and so meets the damaged one.
    EXPECT_FALSE(OBJFILECOPY(call, file, "C:\\COPY.QVN", true, currentBookType));
    EXPECT_EQ(call.status, status::damaged);
    // The change makes the close write. The save succeeds, but the damaged segment is still there,
    // so the warning must come again.
    OBJNEWSEG(call, file, 1000, 10);
    EXPECT_TRUE(OBJFILECLOSE(call, file, false));
    openWarned(true);
    // With the damaged segment gone the rest is sound, and the next save may take the mark away.
    EXPECT_TRUE(OBJFREESEG(call, file, pages[5].segment));
    EXPECT_TRUE(OBJFILECLOSE(call, file, false));
    openWarned(false);
    OBJFILECLOSE(call, file, true);
    expectSound("C:\\BOOK.QVN");
}

TEST_F(KillTest, TheTargetOfACopyIsTheOldOrTheNewFile) {
    ASSERT_NO_FATAL_FAILURE(makeBook());
    const Bytes original = fileBytes(path);
    for (const bool power : {false, true}) {
        writeFile("C:\\TARGET.QVN", original);
        for (int step = 0;; ++step) {
            ASSERT_NO_FATAL_FAILURE(changeBook());
            killer.arm(step, power);
            const bool copied = OBJFILECOPY(call, changed.file, "C:\\TARGET.QVN", true, currentBookType);
            killer.disarm();
            OBJFILECLOSE(call, changed.file, true);
            const bool finished = killer.steps <= step;
            // Unlike a save, a copy that was cut off at any step must not report success.
            EXPECT_EQ(copied, finished);
            if (finished) break;
            ASSERT_NO_FATAL_FAILURE(expectOneOf("C:\\TARGET.QVN", {oldBook, newBook}));
        }
        expectOneOf("C:\\TARGET.QVN", {newBook});
    }
}

// When the desktop fails, all programs keep at once what hasn't been saved.
TEST_F(KillTest, ACopyDoesNotReplaceWhatAnotherProgramHasJustWritten) {
    ASSERT_NO_FATAL_FAILURE(makeBook());
    ASSERT_NO_FATAL_FAILURE(changeBook());
    const Bytes theirs(10, std::byte(1));
    // The killer serves as a counter here. If the last copy took 5 steps, passes 0 to 4 put the
    // foreign file there before each of them in turn, and pass 5 is not begun.
    for (int step = 0; step == 0 || killer.steps > step; ++step) {
        const std::string host = platform::hostPath("C:\\KEPT.QVN");
        std::filesystem::remove(host);
        killer.steps = 0;
        platform::setWriteHook([&](const platform::WriteStep &) {
            if (killer.steps++ == step) writeInto("C:\\KEPT.QVN", theirs);
            return platform::WriteOutcome();
        });
        // The copy may not replace anything, so it must fail however late the other file appears,
        // even if the name was free when it began.
        EXPECT_FALSE(OBJFILECOPY(call, changed.file, "C:\\KEPT.QVN", false, currentBookType)) << step;
        killer.disarm();
        EXPECT_EQ(call.status, status::fileExists);
        EXPECT_TRUE(fileBytes("C:\\KEPT.QVN") == theirs);
    }
    OBJFILECLOSE(call, changed.file, true);
}

TEST_F(StoreTest, WhatKilledProgramsLeftGoesAfterADay) {
    // Sets the date after the content is written, and returns the file still open, so that the
    // caller decides whether it counts as in use.
    const auto leave = [&](const char *name, platform::DateTime modified) {
        writeFile(name, Bytes(10));
        const platform::File file = platform::_lopen(name, platform::OF_READ);
        platform::setFileDate(file, packDate(modified));
        return file;
    };
    const platform::DateTime old{.year = 1999, .month = 12, .day = 30},
        late{.year = 2000, .month = 1, .day = 1};
    platform::_lclose(leave("C:\\QVNEW01AF.TMP", old));
    platform::_lclose(leave("C:\\QVNEW0002.TMP", late));
    platform::_lclose(leave("C:\\QVNEWEST.TMP", old)); // the user's own
    // Old enough to go, but held open until the copy is done, so it must stay.
    const platform::File used = leave("C:\\QVNEW0003.TMP", old);
    const StoreFile file = newStoreFile(call, currentBookType);
    EXPECT_TRUE(OBJFILECOPY(call, file, "C:\\BOOK.QVN", true, currentBookType));
    OBJFILECLOSE(call, file, true);
    platform::_lclose(used);
    std::string left;
    for (const platform::FoundFile &found : platform::findFiles("C:\\*.TMP")) left += found.name + " ";
    // One file is gone, the old one that nobody used. The others stay because they are recent, in
    // use, or named in another way.
    EXPECT_EQ(left, "QVNEW0002.TMP QVNEW0003.TMP QVNEWEST.TMP ");
}

// Whoever shares the folder could know the name under which a book is written first.
TEST_F(StoreTest, ABookIsNotWrittenThroughSomebodyElsesLink) {
    const StoreFile file = newStoreFile(call, currentBookType);
    // Cuts off the four characters ~OBJ. From ~OBJ0003.TMP this leaves 0003.TMP, and QVNEW0003.TMP
    // is then the name under which the copy would first be written.
    const std::string number = platform::findFiles("C:\\~OBJ*.TMP").at(0).name.substr(4);
    writeFile("C:\\LETTER.TXT", Bytes(10));
    ASSERT_EQ(symlink("letter.txt", platform::hostPath("C:\\QVNEW" + number).c_str()), 0);
    EXPECT_TRUE(OBJFILECOPY(call, file, "C:\\BOOK.QVN", true, currentBookType));
    OBJFILECLOSE(call, file, true);
    // The file behind the link must still hold its ten zeros, while the book has arrived under its
    // own name.
    EXPECT_EQ(fileBytes("C:\\LETTER.TXT"), Bytes(10));
    EXPECT_GT(fileBytes("C:\\BOOK.QVN").size(), 10u);
}

TEST_F(KillTest, AFullDiskLosesNothing) {
    ASSERT_NO_FATAL_FAILURE(makeBook());
    const Bytes original = fileBytes(path);
    // The disk is full at the n-th step that concerns the file; later there is room again.
    int step = 0;
    const auto fillDiskAt = [&](int failing) {
        step = 0;
        platform::setWriteHook([&step, failing](const platform::WriteStep &change) {
            platform::WriteOutcome outcome;
            // Work files have OBJ in their names and are neither counted nor failed, so the number
            // refers to steps on the book's side. One step fails; the disk has room again after
            // it.
            if (change.path.find("OBJ") == std::string::npos && step++ == failing)
                outcome.error = platform::diskFull;
            return outcome;
        });
    };
    for (int failing = 0;; ++failing) {
        ASSERT_NO_FATAL_FAILURE(changeBook());
        fillDiskAt(failing);
        const bool saved = saveStoreFile(call, changed.file);
        platform::setWriteHook({});
        // A save may succeed in spite of a failed step, but it may not fail unless the step was
        // reached.
        EXPECT_TRUE(saved || step > failing); // what comes behind the header may fail
        if (!saved) {
            EXPECT_EQ(call.status, status::diskFull);
            EXPECT_EQ(lastFullDrive(call), 'C');
            EXPECT_TRUE(ObjFileInfo(call, changed.file).changed);
            // A failed save must leave the open book complete and still marked as changed, so that
            // it can be repeated.
            ASSERT_NO_FATAL_FAILURE(changed.expectAll());
            EXPECT_TRUE(saveStoreFile(call, changed.file)) << int{call.status};
        }
        EXPECT_TRUE(OBJFILECLOSE(call, changed.file, false));
        expectOneOf(path, {newBook});
        writeFile(path, original);
        // The chosen step was not reached, so this pass saved without a failure and no later one
        // could differ.
        if (step <= failing) break;
    }
    writeFile("C:\\TARGET.QVN", original);
    ASSERT_NO_FATAL_FAILURE(changeBook());
    bool copied = false;
    // Each pass fails one step later, until a copy needs fewer steps than that and succeeds.
    for (int failing = 0; !copied; ++failing) {
        fillDiskAt(failing);
        copied = OBJFILECOPY(call, changed.file, "C:\\TARGET.QVN", true, currentBookType);
        platform::setWriteHook({});
        EXPECT_EQ(call.status, copied ? 0 : status::diskFull);
        // Until the copy succeeds, the target must keep its old bytes, and the file that was
        // written first must be removed again.
        EXPECT_TRUE(copied || fileBytes("C:\\TARGET.QVN") == original);
        EXPECT_TRUE(platform::findFiles("C:\\QVNEW*.TMP").empty());
    }
    OBJFILECLOSE(call, changed.file, true);
    expectOneOf("C:\\TARGET.QVN", {newBook});
}

} // namespace
} // namespace engine
