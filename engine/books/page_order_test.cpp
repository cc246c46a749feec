/*
 * Runs the order on a book record in a new store file, without real pages: entries are made up
 * from their ids. One test compares it with a plain vector through thousands of changes; the
 * others aim at splitting, walking with wrap-around and rearranging, with enough entries to cross
 * the borders of chunks.
 */
#include "engine/books/page_order.h"

#include "engine/status.h"
#include "platform/machine_test_fixture.h"

#include <random>

namespace engine {
namespace {

class PageOrderTest : public platform::MachineTest {
protected:
    // The members depend on each other in the order of their declaration: the file needs the call,
    // the book the file, and the order the locked book. The list is created last, before a test
    // inserts anything.
    PageOrderTest()
        : file(newStoreFile(call, currentBookType)), book(call, file, OBJNEWSEG(call, file, 1, 82)),
          pages(call, *book, LayerKind::page) {
        PageOrder::create(call, *book, LayerKind::page);
    }

    bool insert(size_t position, uint32_t id, uint32_t background = 1) {
        // The id in the upper half makes each reference different. There is no record behind it,
        // so these tests can't use `of`.
        return pages.insert(position, {.layer = ObjRef(id << 16 | 20), .id = id, .background = background});
    }

    CallRecord call;
    StoreFile file;
    Locked<data::Book> book;
    PageOrder pages;
};

TEST_F(PageOrderTest, KeepsUpWithAList) {
    std::mt19937 random(1);
    std::vector<uint32_t> expected;
    for (uint32_t id = 1; id < 4000; ++id) {
        // In turns mostly at the end, or all over the place, so that chunks split, fill up and empty.
        const size_t position = id % 1000 < 500 ? expected.size() : random() % (expected.size() + 1);
        ASSERT_TRUE(insert(position, id)) << int{call.status};
        expected.insert(expected.begin() + static_cast<ptrdiff_t>(position), id);
        if (random() % 4 == 0) {
            // Past id 3000 the front is removed each time, which empties the first chunks, while
            // middle positions are taken before that.
            const size_t removed = id > 3000 ? 0 : random() % expected.size();
            ASSERT_TRUE(pages.remove(removed));
            expected.erase(expected.begin() + static_cast<ptrdiff_t>(removed));
        }
    }
    const auto all = pages.all();
    ASSERT_EQ(all.size(), expected.size());
    for (size_t i = 0; i < expected.size(); ++i) {
        ASSERT_EQ(all[i].id, expected[i]);
        ASSERT_EQ(all[i].position, i);
        ASSERT_EQ(pages.at(i).id, expected[i]);
        ASSERT_EQ(pages.byId(expected[i]).position, i);
    }
    EXPECT_FALSE(pages.at(expected.size()));
    EXPECT_EQ(call.status, status::objectNotFound);
    EXPECT_FALSE(pages.byId(5000));
    EXPECT_EQ(call.status, status::objectNotFound);
    EXPECT_FALSE(pages.remove(expected.size()));
}

TEST_F(PageOrderTest, SplitsAFullChunkInHalves) {
    // SIZE_MAX is cut to the size, so each page goes to the end and the chunk is filled to its
    // limit.
    for (uint32_t id = 1; id <= 256; ++id) insert(SIZE_MAX, id);
    // 256 entries are split into 128 and 128, and the new one at position 10 makes the first 129.
    ASSERT_TRUE(insert(10, 257));
    const auto chunks = nearRecord(book.get(), book->pageOrder)->chunks(2);
    EXPECT_EQ(chunks[0].count, 129);
    EXPECT_EQ(chunks[1].count, 128);
}

TEST_F(PageOrderTest, WalksPastSkippedPagesAndOtherBackgrounds) {
    // 600 pages fill two chunks of 256 and 88 slots of a third, so the walks below cross borders.
    for (uint32_t id = 1; id <= 600; ++id) insert(SIZE_MAX, id, id % 100 == 0 ? 2 : 1);
    for (uint32_t id = 1; id <= 600; ++id) ASSERT_TRUE(pages.setSkipped(id, id != 5 && id != 500));
    EXPECT_EQ(pages.unskipped(0, true).id, 5u);
    EXPECT_EQ(pages.unskipped(5, true).id, 500u);
    // Nothing behind the last page is shown, so the search goes on from the front.
    EXPECT_EQ(pages.unskipped(599, true).id, 5u);
    EXPECT_EQ(pages.unskipped(3, false).id, 500u);
    pages.setSkipped(5, true);
    pages.setSkipped(500, true);
    // Position 42 holds id 43, which comes back because all are skipped.
    EXPECT_EQ(pages.unskipped(42, false).id, 43u);

    EXPECT_EQ(pages.ofBackground(2).id, 100u);
    // Goes on from the place that the call before has left, five matches further.
    EXPECT_EQ(pages.ofBackground(2, 5).id, 600u);
    EXPECT_FALSE(pages.ofBackground(2, 6));
    EXPECT_EQ(pages.besideOnBackground(99, true).id, 200u);
    EXPECT_EQ(pages.besideOnBackground(299, false).id, 200u);
    EXPECT_FALSE(pages.besideOnBackground(99, false));
    EXPECT_FALSE(pages.besideOnBackground(599, true));
    EXPECT_EQ(call.status, status::objectNotFound);
}

TEST_F(PageOrderTest, RearrangesOnlyByAPermutation) {
    for (uint32_t id = 1; id <= 600; ++id) insert(SIZE_MAX, id);
    // The three positions lie in three different chunks; `twice` repeats a source, and `outside`
    // ends one beyond the last page.
    const uint16_t positions[] = {0, 300, 599}, turned[] = {2, 0, 1}, twice[] = {1, 1, 0},
                   outside[] = {0, 3, 600};
    ASSERT_TRUE(pages.rearrange(positions, turned));
    EXPECT_EQ(pages.at(0).id, 600u);
    EXPECT_EQ(pages.at(300).id, 1u);
    EXPECT_EQ(pages.byId(301).position, 599);
    EXPECT_FALSE(pages.rearrange(positions, twice));
    EXPECT_EQ(call.status, status::valueNotAllowed);
    EXPECT_FALSE(pages.rearrange(outside, turned));
    // The refused calls have left the order of the first one.
    EXPECT_EQ(pages.at(0).id, 600u);
}

} // namespace
} // namespace engine
