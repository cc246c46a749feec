/*
 * Tests packing through whole books: while one is copied to another file and while one is saved in
 * place. A small compactor copies the texts of a page, notes their old and new places, and later
 * corrects the index with these notes. The fixture builds a page with five holes and an index that
 * points to one of the remaining texts, so a reference that was not mended shows up as a wrong
 * letter.
 */
#include "engine/call_record.h"
#include "engine/store/examine.h"
#include "engine/store/store.h"
#include "platform/machine_test_fixture.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <random>

namespace engine {
namespace {

// A page of this test names ten texts beside it; an index, which the header names, refers to one text of it.
struct Page {
    Near<char> texts[10];
};
constexpr uint16_t pageClass = 2000, indexClass = 2001;

class PageCompactor : public Compactor {
public:
    bool begin(StoreFile, bool) override {
        // Places from an earlier round would send references to the wrong offsets.
        moved_.clear();
        return true;
    }
    bool copyRecords(const std::byte *from, std::byte *to) override {
        CallRecord call;
        // Segments of other classes are declined, and Packing then drops the image it had begun.
        if (classOf(from) != pageClass) return false;
        for (int i = 0; i < 10; ++i) {
            const Near<char> old = reinterpret_cast<const Page *>(from)->texts[i];
            if (!old) continue;
            const uint32_t size = recordSize(call, from, old);
            const Near<char> text(OBJNEWNEAR(call, to, size).offset);
            if (!text) return false;
            std::memcpy(nearRecord(to, text), nearRecord(from, old), size);
            reinterpret_cast<Page *>(to)->texts[i] = text;
            // The key is the old place with its segment. The offset is enough as the value,
            // because the packed segment keeps its number.
            moved_[{OBJOPTOOH(call, from).segment, old.offset}] = text.offset;
        }
        return true;
    }
    bool mendReferences(StoreFile, std::byte *principal) override {
        // True is returned just for a record that was altered, since Packing touches the record on
        // that answer.
        if (classOf(principal) != indexClass) return false;
        auto &reference = *reinterpret_cast<ObjRef *>(principal);
        const auto moved = moved_.find(reference);
        if (moved == moved_.end()) return false;
        reference.offset = moved->second;
        return true;
    }

private:
    std::map<ObjRef, uint16_t> moved_;
};

class CompactionTest : public platform::MachineTest {
protected:
    // Members are initialised in this order: the file needs the call, and both segments need the
    // file.
    CallRecord call;
    StoreFile file = newStoreFile(call, currentBookType);
    ObjRef page = OBJNEWSEG(call, file, pageClass, sizeof(Page));
    ObjRef index = OBJNEWSEG(call, file, indexClass, sizeof(ObjRef));

    void SetUp() override {
        const Locked<Page> record(call, file, page);
        for (int i = 0; i < 10; ++i) {
            const auto text = OBJNEWNEAR(call, record.get(), 1000);
            std::memset(nearRecord(record.get(), text.offset, 1000), 'a' + i, 1000);
            record->texts[i].offset = text.offset;
        }
        // Frees texts 0, 2, 4, 6 and 8, so that the holes lie between the texts that stay and
        // these have to move.
        for (int i = 0; i < 9; i += 2) {
            OBJFREENEAR(call, record.get(), record->texts[i]);
            record->texts[i] = {};
        }
        *Locked<ObjRef>(call, file, index) = {page.segment, record->texts[7].offset};
        // Without this entry in the header, mendReferences would not come upon the index.
        setHeaderLong(call, file, 20, index.number());
        setCompactor(std::make_unique<PageCompactor>());
    }
    // Works for the book and its copy alike, as segments keep their numbers. Text 7 is read
    // through the index, and 'a' + 7 is 'h'.
    void expectTexts(StoreFile in) {
        const Locked<Page> record(call, in, page);
        for (int i = 0; i < 10; ++i) {
            const char *text = nearRecord(record.get(), record->texts[i]);
            ASSERT_EQ(text != nullptr, i % 2 == 1);
            if (!text) continue;
            EXPECT_EQ(std::string(text, 1000), std::string(1000, static_cast<char>('a' + i)));
        }
        const Locked<char> seven(call, in, *Locked<ObjRef>(call, in, index));
        EXPECT_EQ(*seven, 'h');
    }
    uint32_t lengthOfPage(const char *path) {
        for (const ExaminedSegment &segment : examineBook(call, path).segments)
            if (segment.number == page.segment) return segment.length;
        return 0;
    }
};

TEST_F(CompactionTest, WrittenBooksHaveNoHoles) {
    // Cleared so that the check below can show that copying does not mark the source as changed.
    ObjFileClearChanged(call, file);
    ASSERT_TRUE(OBJFILECOPY(call, file, "C:\\COPY.QVN", true, currentBookType)) << int{call.status};
    // Five texts of 1000 bytes are left, which leaves less than 100 bytes for everything else;
    // with the holes it would be over 10,000.
    EXPECT_LT(lengthOfPage("C:\\COPY.QVN"), 5100u);
    EXPECT_TRUE(examineBook(call, "C:\\COPY.QVN").faults.empty());
    expectTexts(file); // the open book stays as it is
    EXPECT_FALSE(ObjFileInfo(call, file).changed);
    const StoreFile copy = OBJFILEOPEN(call, currentBookType, "C:\\COPY.QVN");
    expectTexts(copy);

    // In place: the page loses two more texts while somebody holds it.
    const Locked<Page> held(call, copy, page);
    for (const int i : {1, 3}) {
        OBJFREENEAR(call, held.get(), held->texts[i]);
        held->texts[i] = {};
    }
    ASSERT_TRUE(saveStoreFile(call, copy)) << int{call.status};
    // Texts 5, 7 and 9 remain, 3000 bytes, so the page was packed although it is locked.
    EXPECT_LT(lengthOfPage("C:\\COPY.QVN"), 3100u);
    EXPECT_TRUE(examineBook(call, "C:\\COPY.QVN").faults.empty());
    // Read through the lock taken before the save, which must still lead to the page after its
    // texts have moved.
    EXPECT_EQ(*nearRecord(held.get(), held->texts[5]), 'f');
    EXPECT_EQ(*Locked<char>(call, copy, *Locked<ObjRef>(call, copy, index)), 'h');
}

// Years of editing leave small holes, and only some of the segments stay in memory. Making the packed image
// of one wants room, which must not come from the very segment that is read.
TEST_F(CompactionTest, SegmentsStayWhileTheyArePacked) {
    constexpr int pages = 150;
    std::vector<ObjRef> refs;
    for (int i = 0; i < pages; ++i) {
        refs.push_back(OBJNEWSEG(call, file, pageClass, sizeof(Page)));
        const Locked<Page> record(call, file, refs.back());
        for (auto &text : record->texts) text.offset = OBJNEWNEAR(call, record.get(), 100).offset;
        std::memset(nearRecord(record.get(), record->texts[9]), i, 100);
        // A hole of 100 bytes is above the limit of 50 for copies, but too small to be packed in
        // place, where 512 bytes or a fifth of the used room is asked for.
        OBJFREENEAR(call, record.get(), record->texts[0]);
        record->texts[0] = {};
    }
    // With no compactor the first copy keeps its holes, so the rounds below have something to
    // pack.
    setCompactor(nullptr);
    ASSERT_TRUE(OBJFILECOPY(call, file, "C:\\OLD.QVN", true, currentBookType));
    setCompactor(std::make_unique<PageCompactor>());
    const StoreFile old = OBJFILEOPEN(call, currentBookType, "C:\\OLD.QVN");
    std::vector<ObjRef> read = refs;
    std::mt19937 random;
    for (int round = 0; round < 20; ++round) {
        std::shuffle(read.begin(), read.end(), random);
        // The lock ends at once. Reading in a new order each round varies which segments are in
        // memory when the copy begins.
        for (const ObjRef ref : read) Locked<Page>(call, old, ref);
        ASSERT_TRUE(OBJFILECOPY(call, old, "C:\\COPY.QVN", true, currentBookType)) << int{call.status};
        EXPECT_TRUE(examineBook(call, "C:\\COPY.QVN").faults.empty());
    }
    // Opened after the last round, because copyBook refuses a target that is open as another book.
    const StoreFile copy = OBJFILEOPEN(call, currentBookType, "C:\\COPY.QVN");
    for (int i = 0; i < pages; ++i) {
        const Locked<Page> record(call, copy, refs[i]);
        // The cast matches what memset stored, as i goes beyond 127.
        EXPECT_EQ(*nearRecord(record.get(), record->texts[9]), static_cast<char>(i));
    }
}

} // namespace
} // namespace engine
