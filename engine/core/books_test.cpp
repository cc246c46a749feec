/*
 * Checks what a new book holds: one page with the id 0, one background, and no changes to save.
 * The fixture supplies the book and the lookups.
 */
#include "engine/core/books_test_fixture.h"

#include "engine/core/book_pages.h"

#include <random>

namespace engine {
namespace {

class PagesTest : public BookTest {
protected:
    Reference newPage(Value background, int position) {
        const ObjRef existing(background ? static_cast<uint32_t>(0) : 0);
        (void)existing;
        // The answer 0 counts as failure, and the status is shown with it.
        const int64_t made = CDBSENDVALUE(call, bookReference(), objectMessage::newPage, 0, position);
        EXPECT_NE(made, 0) << int{call.status};
        return page(pageKind::position, position);
    }
};

TEST_F(PagesTest, ANewBookHasOnePage) {
    const Reference book = bookReference();
    EXPECT_EQ(get(book, property::pageCount), 1);
    EXPECT_EQ(get(book, property::backgroundcount), 1);
    const Reference first = page(pageKind::first);
    EXPECT_EQ(get(first, property::idNumber), 0);
    EXPECT_EQ(get(first, property::size), pack(5000, 3000));
    // Comes last, so it also shows that reading the properties above changes nothing.
    EXPECT_FALSE(get(book, property::isChanged));
}

} // namespace
} // namespace engine
