/*
 * Fills a book until no segment number is left and checks that a failed change takes nothing away.
 * A longer script must leave the old one in place, and a page that can't be entered in the order
 * must give back its segment.
 */
#include "engine/books/books_test_fixture.h"
#include "engine/classes/class_table.h"
#include "engine/clients/reference_table.h"
#include "engine/scripts/object_scripts.h"

namespace engine {
namespace {

TEST_F(BookTest, KeepsWhatItHasWhenItIsFull) {
    data::Book *const record = book().record.get();
    const ObjRef background = layerBehind(page(pageKind::first))->background->reference;
    const auto newPage = [&] {
        return DispatchSend(call, record, objectMessage::newPage, background.number(), 9) != 0;
    };
    while (record->pageCount < 256) ASSERT_TRUE(newPage());
    const ObjectScript old{{std::byte(1), std::byte(2)}, {}};
    ASSERT_TRUE(StoreObjectScript(call, record, old));
    // Ends as the last reference that could be made, which is freed below to leave room for
    // exactly one segment.
    ObjRef last{};
    while (const ObjRef made = OBJNEWSEG(call, book().file, 1000, 10)) last = made;
    ASSERT_EQ(call.status, status::noNumberLeft);

    const ObjectScript longer{std::vector<std::byte>(3000), std::vector<std::byte>(3000)};
    EXPECT_FALSE(StoreObjectScript(call, record, longer));
    EXPECT_EQ(call.status, status::noNumberLeft);
    EXPECT_EQ(GetObjectScript(call, record).compiled, old.compiled);

    // Another page would find room, but not its place in the order.
    OBJFREESEG(call, book().file, last.segment);
    EXPECT_FALSE(newPage());
    EXPECT_EQ(call.status, status::noNumberLeft);
    EXPECT_EQ(record->pageCount, 256);
    // Getting the same reference again shows that the failed page has freed it.
    EXPECT_EQ(OBJNEWSEG(call, book().file, 1000, 10), last) << "it has left nothing behind";
}

} // namespace
} // namespace engine
