/*
 * These tests import pictures, hang them on buttons by property values, and check what the book
 * does with them. They go through the directory directly for bytes and ids, and through the script
 * calls for use counts, removal, copying into another book, undo and references written as text.
 * The fixture puts two picture files into the test folder and makes the fixture's book the one
 * that calls refer to, so that resources of this book can be named without it.
 */
#include "engine/resources/resources.h"

#include "engine/copying/copies.h"
#include "engine/editing/undo.h"
#include "engine/objects/page_test_fixture.h"
#include "engine/resources/directory.h"
#include "engine/resources/resource_values.h"
#include "platform/files.h"

#include <filesystem>

namespace engine {
namespace {

using resourceType::bitmap;

// One repeated byte makes a wrong length or a mix-up of two pictures visible when compared. It
// goes through resourceBytes, so the result can be compared directly with what a directory gives
// back.
ResourceBytes pictureOf(size_t size, uint8_t filling) {
    return resourceBytes(bitmap, ResourceBytes(size, std::byte(filling)));
}

class ResourcesTest : public PageTest {
protected:
    // The reference to the book stays in a member, so that call.book names a live book for the
    // whole test.
    ResourcesTest() {
        for (const char *const name : {"sun.bmp", "stop.ico"})
            std::filesystem::copy(std::string("tests/resources/") + name, folder());
        call.book = own = bookReference();
    }
    // Gives the size of the written file, by which a test can tell whether removed data has really
    // left the book.
    uint64_t saveAs(std::string_view path) {
        EXPECT_TRUE(CDBFILESAVEAS(call, client, path)) << int{call.status};
        return platform::fileFacts(path)->size;
    }
    ResourceReference import(uint16_t type, std::string_view name, std::string_view file) {
        return RESMGRIMPORT(call, bookReference(), type, name, file);
    }
    Reference own;
    Value valueOf(ResourceReference resource) { return resourceValue(call, resource); }
};

TEST_F(ResourcesTest, KeepTheirBytesWhateverTheirSize) {
    std::vector<size_t> sizes;
    // Sizes go 0, 7, 14 and so on up to 896, then start over at 3, so neighbours differ in length
    // and many lengths occur.
    for (size_t i = 0; i < 300; ++i) sizes.push_back(i * 7 % 900);
    for (const size_t size : {65392, 65393, 200'000, 3}) sizes.push_back(size);
    std::vector<uint16_t> ids;
    for (size_t i = 0; i < sizes.size(); ++i) {
        ids.push_back(ResourceDirectory(call, book(), bitmap)
                          .add("picture " + std::to_string(i), pictureOf(sizes[i], uint8_t(i))));
        // Ids start at 100 and go up by one, so picture 5 has the id 105. The later steps use
        // these ids, hence the test stops here if one is wrong.
        ASSERT_EQ(ids.back(), 100 + i) << int{call.status};
    }
    // Every third picture goes, which leaves gaps between those that stay.
    for (size_t i = 0; i < ids.size(); i += 3)
        EXPECT_TRUE(ResourceDirectory(call, book(), bitmap).remove(ids[i])) << int{call.status};
    // Picture 1 had 7 bytes and grows to 70,000, so it can't stay in the room it had.
    EXPECT_TRUE(ResourceDirectory(call, book(), bitmap).replace(ids[1], pictureOf(70'000, 9)));
    sizes[1] = 70'000;
    reopen("C:\\MANY.QVN");
    for (size_t i = 0; i < ids.size(); ++i) {
        ResourceDirectory directory(call, book(), bitmap);
        const std::string name = "picture " + std::to_string(i);
        // A removed name must give the id 0, and its old id must give empty data.
        EXPECT_EQ(directory.named(name), i % 3 ? ids[i] : 0);
        // The filling is the low byte of the index, so picture 257 is filled with 1. Only picture
        // 1 differs, because it was replaced with nines.
        EXPECT_EQ(directory.data(ids[i]),
                  i % 3 ? pictureOf(sizes[i], i == 1 ? 9 : uint8_t(i)) : ResourceBytes());
    }
}

TEST_F(ResourcesTest, StayWhileTheyAreUsedAndLeaveNothingBehind) {
    const ResourceReference sun = import(bitmap, "sun", "C:\\SUN.BMP");
    ASSERT_TRUE(sun) << int{call.status};
    PageObject &button = add(objectClass::Button, {0, 0, 1500, 1500});
    EXPECT_TRUE(set(button, property::normalgraphic, valueOf(sun).word)) << int{call.status};
    EXPECT_EQ(shown(Value(uint32_t(get(button, property::normalgraphic)))), "bitmap \"sun\"");
    // Setting the property has counted one use, and that use is what makes the removal below fail.
    EXPECT_EQ(RESMGRGETREFCNT(call, sun), 1);
    EXPECT_FALSE(RESMGRDELETE(call, sun));
    EXPECT_EQ(call.status, status::resourceInUse);
    EXPECT_FALSE(set(button, property::normalgraphic, text("moon").word));
    EXPECT_EQ(call.status, status::noResource);

    // The first size is taken while the button still uses the picture. Only when the property is
    // null is the use gone and the removal allowed; the second file must then be more than 300
    // bytes smaller.
    const uint64_t with = saveAs("C:\\WITH.QVN");
    EXPECT_TRUE(set(button, property::normalgraphic, nullValue.word));
    EXPECT_TRUE(RESMGRDELETE(call, sun)) << int{call.status};
    EXPECT_LT(saveAs("C:\\LESS.QVN") + 300, with);
}

// Ten buttons with two uses each are copied one by one. The other book must end up with a single
// icon that has 10 * 2 = 20 uses, not with one icon for each copy.
TEST_F(ResourcesTest, GoAlongIntoOtherBooksOnce) {
    const Client other = CDBCREATEINSTANCE(call, {}, true, 0);
    ASSERT_TRUE(CDBFILENEW(call, other, {6000, 4000}));
    const Reference target(CDBCREATEBOOKREF(call, {}, other));
    const Reference page(CDBCREATEPAGEREF(call, target, pageKind::first, 0));
    const ResourceReference stop = import(resourceType::icon, "stop", "C:\\STOP.ICO");
    for (int i = 0; i < 10; ++i) {
        PageObject &button = add(objectClass::Button, {0, 0, 1500, 1500});
        EXPECT_TRUE(set(button, property::invertgraphic, valueOf(stop).word));
        EXPECT_TRUE(set(button, property::dragImage, valueOf(stop).word));
        const Reference copy(CDBCOPYOBJECTVALUE(call, Reference(ReferenceFromObject(call, &button)), page));
        ASSERT_TRUE(copy) << int{call.status};
        // The 11 characters are exactly the type and the quoted name; whatever follows them isn't
        // compared.
        EXPECT_EQ(shown(Value(uint32_t(CDBGETVALUE(call, copy, property::invertgraphic)))).substr(0, 11),
                  "icon \"stop\"");
    }
    const auto there = RESMGRENUM(call, target, resourceType::icon);
    ASSERT_EQ(there.size(), 1u);
    EXPECT_EQ(RESMGRGETREFCNT(call, there[0]), 20);
    EXPECT_EQ(RESMGREXTRACT(call, there[0]), RESMGREXTRACT(call, stop));
    // The other client lets go of its view first, then of its book, and is destroyed last.
    CDBVIEWNONE(call, other);
    CDBFILECLOSE(call, other, true);
    CDBDESTROYINSTANCE(call, other);
}

// The undo step holds a picture that nobody uses any more and that is then removed, so the first
// undo has to bring back the resource as well as the property. The expected values alternate
// because each further undo takes back the one before it.
TEST_F(ResourcesTest, ComeBackByUndoAlsoWhenTheyAreGone) {
    const ResourceReference used = import(bitmap, "used", "C:\\SUN.BMP");
    PageObject &other = add(objectClass::Button, {0, 0, 1500, 1500});
    EXPECT_TRUE(set(other, property::normalgraphic, valueOf(used).word));
    const ResourceReference sun = import(bitmap, "sun", "C:\\SUN.BMP");
    PageObject &button = add(objectClass::Button, {0, 0, 1500, 1500});
    EXPECT_TRUE(set(button, property::normalgraphic, valueOf(sun).word));
    openUndoGroup(client);
    EXPECT_TRUE(set(button, property::normalgraphic, nullValue.word));
    closeUndoGroup(client);
    EXPECT_FALSE(RESMGRDELETE(call, used)); // and nothing is forgotten
    EXPECT_TRUE(RESMGRDELETE(call, sun)) << int{call.status};
    for (const char *const expected : {"bitmap \"sun\"", "", "bitmap \"sun\""}) {
        EXPECT_TRUE(undo(call, client)) << int{call.status};
        EXPECT_EQ(shown(Value(uint32_t(get(button, property::normalgraphic)))), expected);
    }
}

TEST_F(ResourcesTest, AreFoundByTheirTexts) {
    // This one has no name and gets the id 100, so it is shown by its id. The next gets 101 and is
    // shown by the name it is given afterwards.
    const ResourceReference sun = import(bitmap, "", "C:\\SUN.BMP");
    RESMGRSETNAME(call, import(bitmap, "x", "C:\\SUN.BMP"), "Big Sun");
    // Type words and names are found in either case, but shown as they are stored. 65636 is 65536
    // + 100: cut to 16 bits it would wrongly find the first picture, so it has to fail.
    const struct {
        const char *text, *shown;
    } cases[] = {
        {"bitmap id 100", "bitmap id 100"},
        {"BITMAP \"big sun\"", "bitmap \"Big Sun\""},
        {"bitmap id 101 of book \"\"", "bitmap \"Big Sun\""},
        {"bitmap id 65636", "error 66: Object does not exist."},
        {"picture id 100", "error 8293: Not a valid resource reference: \"picture id 100\"."},
        {"bitmap", "error 8293: Not a valid resource reference: \"bitmap\"."},
    };
    for (const auto &[words, answer] : cases)
        EXPECT_EQ(shown(VALUEAS(call, valueType::resourceRef, text(words))), answer) << words;
    // A copied value must still lead to the same resource.
    EXPECT_EQ(resourceBehind(call, VALUECOPY(call, 0, valueOf(sun))), sun);
}

} // namespace
} // namespace engine
