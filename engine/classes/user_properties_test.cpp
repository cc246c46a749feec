/*
 * Runs user properties against a real store file with one page, through the same calls that the
 * engine makes. The first test sets, replaces, removes and lists properties by name. The second
 * copies them as bytes to another page and then compares free room and block size to see that
 * nothing is left behind.
 */
#include "engine/classes/user_properties.h"

#include "engine/status.h"
#include "engine/values/values_test_fixture.h"

namespace engine {
namespace {

class UserPropertiesTest : public ValuesTest {
protected:
    // The file is declared before the page because the page is made in it, and so the page is also
    // unlocked before the file goes.
    UserPropertiesTest()
        : file(newStoreFile(call, currentBookType)), page(call, file, OBJNEWSEG(call, file, 5, 79)) {}

    bool set(std::string_view name, Value value) {
        return UserPropertySet(call, page.get(), list(), name, value);
    }
    std::string get(std::string_view name) { return shown(UserPropertyGet(call, page.get(), list(), name)); }
    UserProperties &list() { return page->userProperties; }

    StoreFile file;
    Locked<data::Page> page;
};

TEST_F(UserPropertiesTest, KeepsValuesOfAllSizesByName) {
    // A text takes 5 bytes more than its characters; from 1,023 bytes on it leaves the page.
    for (const size_t length : {1, 1017, 1018, 65000}) {
        const std::string characters(length, 'x');
        // Each round replaces the value of the same property, so there is one entry throughout and
        // it moves from the page to a large block on the way.
        ASSERT_TRUE(set("Story", text(characters)));
        EXPECT_EQ(get("sTORY"), characters);
        EXPECT_EQ(UserPropertyInfo(call, page.get(), list(), "story"), length + 5);
        // Looks below the interface, since the size alone doesn't tell where a value lies. 1017
        // characters make 1022 bytes, the most that stay in the page.
        const data::UserProperty &entry = nearRecord(page.get(), list())->entries(1)[0];
        EXPECT_EQ(entry.kind, length > 1017 ? 1 : 0);
    }
    // With "Story" these make ten entries, so the list has to grow from 4 slots to 8 and then 12.
    for (int i = 0; i < 9; ++i) ASSERT_TRUE(set("number " + std::to_string(i), Value::integer(i)));
    EXPECT_EQ(get("number 8"), "8");

    // Another letter case than when it was set, and from the middle of the list: the names
    // expected below show that the rest keep their order.
    ASSERT_TRUE(set("Number 3", nullValue));
    EXPECT_EQ(get("number 3"), "");
    EXPECT_EQ(get("number 4"), "4");
    ASSERT_TRUE(set(":hidden", Value::integer(1)));
    EXPECT_EQ(shown(UserPropertyNames(call, page.get(), list())),
              "Story,number 0,number 1,number 2,number 4,number 5,number 6,number 7,number 8");
    EXPECT_FALSE(set("", Value::integer(1)));
    EXPECT_EQ(call.status, status::valueNotAllowed);
}

TEST_F(UserPropertiesTest, CopiesAndFreesEverything) {
    const Locked<data::Page> other(call, file, OBJNEWSEG(call, file, 5, 79));
    // Measured while the other page has no properties. The same figure at the end means that list,
    // names and values were all given back.
    const int roomBefore = freeRoom(call, file, OBJOPTOOH(call, other.get()));
    set("small", text("a"));
    set("large", text(std::string(3000, 'b')));
    for (const auto &[name, bytes] : userPropertiesOf(call, page.get(), list()))
        ASSERT_TRUE(setUserPropertyBytes(call, other.get(), other->userProperties, name, bytes));
    ASSERT_TRUE(UserPropertyFree(call, page.get(), list()));
    EXPECT_FALSE(list());
    EXPECT_EQ(get("small"), "");

    // "large" was set second, so it is entry 1 of 2. Its block number must be read now, as the
    // record that holds it is freed below.
    const uint16_t block =
        nearRecord(other.get(),
                   Near<data::UserPropertyHugeValue>(
                       nearRecord(other.get(), other->userProperties)->entries(2)[1].value.offset))
            ->block;
    EXPECT_EQ(shown(UserPropertyGet(call, other.get(), other->userProperties, "large")).size(), 3000u);
    ASSERT_TRUE(UserPropertyFree(call, other.get(), other->userProperties));
    EXPECT_EQ(freeRoom(call, file, OBJOPTOOH(call, other.get())), roomBefore);
    EXPECT_EQ(hugeBlockSize(call, file, block), 0u);
}

} // namespace
} // namespace engine
