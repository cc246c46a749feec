/*
 * Exercises an index from names to object numbers by adding, finding and removing names in one
 * store file. The fixture starts the index with four buckets and lets tests use plain numbers as
 * owners, so no real objects stand behind them. A lookup that fails gives 0, which is why owners
 * are counted from 1.
 */
#include "engine/books/name_index.h"

#include "engine/status.h"
#include "platform/machine_test_fixture.h"

#include <random>

namespace engine {
namespace {

class NameIndexTest : public platform::MachineTest {
protected:
    NameIndexTest()
        : file(newStoreFile(call, currentBookType)), book(call, file, OBJNEWSEG(call, file, 1, 82)),
          index(newNameIndex(call, book.get(), 4)) {}

    bool add(std::string_view name, uint32_t owner) {
        return addName(call, book.get(), index, name, ObjRef(owner));
    }
    bool remove(std::string_view name, uint32_t owner) {
        return removeName(call, book.get(), index, name, ObjRef(owner));
    }
    uint32_t find(std::string_view name) { return NameIndexLookup(call, book.get(), index, name).number(); }

    // The initializers run in this order and depend on it: file needs call, book needs file, and
    // index needs book.
    CallRecord call;
    StoreFile file;
    Locked<> book;
    Near<NameIndex> index;
};

TEST_F(NameIndexTest, ComparesTheFirst32CharactersWithoutCase) {
    // 31 characters leave room for one more in the comparison. "ab" therefore counts as "a" and is
    // found by "A and more" as owner 2, "c" differs in the last place, and the bare 31 characters
    // match neither.
    const std::string longName(31, 'x');
    EXPECT_TRUE(add("Cover", 1) && add(longName + "ab", 2) && add(longName + "c", 3) && add("COVER", 4));
    EXPECT_EQ(find("cOVER"), 1u);
    EXPECT_EQ(find(longName + "A and more"), 2u);
    EXPECT_EQ(find(longName + "c"), 3u);
    EXPECT_EQ(find(longName), 0u);
    EXPECT_EQ(call.status, status::objectNotFound);
    EXPECT_EQ(find(""), 0u);
    EXPECT_EQ(call.status, status::objectNotFound);

    // The next one with the name answers when the first is gone.
    EXPECT_TRUE(remove("cover", 1));
    EXPECT_EQ(find("Cover"), 4u);
    EXPECT_TRUE(changeName(call, book.get(), index, "Cover", "", ObjRef(4)));
    EXPECT_EQ(find("Cover"), 0u);
}

// The hashes in books tell \xC9 from \xE9, readers don't.
TEST_F(NameIndexTest, FindsLettersWithAccentsInEitherCase) {
    EXPECT_TRUE(add("Caf\xE9 cr\xE8me", 1) && add("\xC9t\xE9", 2));
    for (const char *name : {"CAF\xC9 CR\xC8ME", "caf\xC9 cr\xE8me"}) EXPECT_EQ(find(name), 1u);
    for (const char *name : {"\xC9T\xC9", "\xE9t\xE9"}) EXPECT_EQ(find(name), 2u);
    // Case is ignored but accents are not: plain letters don't find the accented name.
    EXPECT_EQ(find("Cafe creme"), 0u);
}

TEST_F(NameIndexTest, LeavesNothingBehind) {
    std::mt19937 random(1);
    std::vector<std::string> names;
    for (uint32_t i = 0; i < 2000; ++i) {
        // 2000 draws from 3000 numbers repeat some names, so chains with equal names are tested
        // too. The fixed seed makes a failure repeatable.
        names.push_back("Name " + std::to_string(random() % 3000));
        ASSERT_TRUE(add(names.back(), i + 1)) << int{call.status};
    }
    // With equal names any of their owners may answer, so the names are compared and not the
    // owners. Owner i + 1 belongs to names[i], hence the - 1.
    for (uint32_t i = 0; i < names.size(); ++i) EXPECT_EQ(names[find(names[i]) - 1], names[i]);
    std::vector<uint32_t> order(names.size());
    for (uint32_t i = 0; i < order.size(); ++i) order[i] = i;
    std::ranges::shuffle(order, random);
    for (const uint32_t i : order) ASSERT_TRUE(remove(names[i], i + 1)) << int{call.status};
    for (const ObjRef bucket : nearRecord(book.get(), index)->bucket(4)) EXPECT_FALSE(bucket);
}

TEST_F(NameIndexTest, GrowsWhenABucketIsFull) {
    constexpr uint32_t count = 12000;
    for (uint32_t i = 1; i <= count; ++i)
        ASSERT_TRUE(add("Chapter " + std::to_string(i), i)) << i << ": " << int{call.status};
    EXPECT_GT(nearRecord(book.get(), index)->buckets, 4);
    // These names are all different, so the exact owner can be expected, even after entries have
    // moved to other buckets.
    for (uint32_t i = 1; i <= count; ++i) ASSERT_EQ(find("CHAPTER " + std::to_string(i)), i);
}

} // namespace
} // namespace engine
