/*
 * Checks that a field on a background has separate words on each page, and none on the background
 * alone. The fixture puts fields straight into the background's id table and raises its stamp. The
 * tests then move between pages and write and read through Text. Entering the client follows each
 * change of view, before texts are used.
 */
#include "engine/books/page_order.h"
#include "engine/classes/id_table.h"
#include "engine/text/text_test_fixture.h"

namespace engine {
namespace {

class RecordTexts : public TextTest {
protected:
    // On the background of the first page.
    data::Field &addRecordField(uint32_t id) {
        Layer &background = *threadOf(client)->page->background;
        const Near<data::Field> made(
            OBJNEWNEAR(call, background.record, sizeof(data::Field), data::RecordField::classId).offset);
        data::Field &added = *nearRecord(background.record, made);
        added.id = id;
        added.defaultFormat = plainFormat;
        added.bounds = field->bounds;
        EXPECT_TRUE(IdTableAdd(call, background.record, background.asBackground()->ids, id, made));
        // A page whose stamp differs from this one gets its list checked by PageRecordTextsSync.
        ++background.asBackground()->recordFieldStamp;
        return added;
    }
    void view(int position) {
        ASSERT_TRUE(CDBVIEWPAGE(call, client, pageKind::position, position));
        ASSERT_TRUE(CdbEnterClient(call, client, ClientKind::any));
    }
    std::string wordsOf(data::Field &recordField) {
        return std::string(Text(call, recordField).characters());
    }
};

TEST_F(RecordTexts, EachPageHasItsOwn) {
    const uint32_t background = uint32_t{threadOf(client)->page->page()->background.number()};
    ASSERT_TRUE(CDBSENDVALUE(call, bookReference(), objectMessage::newPage, background, 1))
        << int{call.status};
    // The larger id is added first, so the order of making differs from the order of ids.
    data::Field &second = addRecordField(20), &first = addRecordField(10);
    for (const int page : {0, 1}) {
        view(page);
        for (data::Field *each : {&first, &second}) {
            Text text(call, *each);
            ASSERT_TRUE(
                text.insert(0, std::to_string(each->id) + " on page " + std::to_string(page), plain()));
        }
    }
    // The loop ended on page 1, so that page's words are the ones read here.
    EXPECT_EQ(wordsOf(first), "10 on page 1");
    view(0);
    EXPECT_EQ(wordsOf(first), "10 on page 0");
    EXPECT_EQ(wordsOf(second), "20 on page 0");

    // At the background there are no words, and none can be put there.
    ASSERT_TRUE(CDBVIEWBKGND(call, client));
    ASSERT_TRUE(CdbEnterClient(call, client, ClientKind::any));
    EXPECT_EQ(wordsOf(first), "");
    EXPECT_FALSE(Text(call, first).insert(0, "x", plain()));
    EXPECT_EQ(call.status, status::notAllowedNow);

    // The words of a field that is gone go with it, page by page.
    Layer &layer = *threadOf(client)->page->background;
    // Page 1 still carries the earlier stamp, so its list is checked against the ids: the text for
    // 10 has to go and the one for 20 has to stay.
    IdTableRemove(call, layer.record, layer.asBackground()->ids, 10);
    ++layer.asBackground()->recordFieldStamp;
    view(1);
    EXPECT_EQ(wordsOf(second), "20 on page 1");
    EXPECT_EQ(wordsOf(first), "");
}

TEST_F(RecordTexts, OfADamagedPageAreNone) {
    addRecordField(10);
    data::Page &page = *threadOf(client)->page->page();
    // Overwritten by hand so that it no longer leads to the list. The field is then expected to
    // read as empty.
    page.recordTexts.offset = 3;
    ++page.recordFieldStamp;
    view(0);
    EXPECT_EQ(wordsOf(addRecordField(20)), "");
}

// Without ever having been shown.
TEST_F(RecordTexts, TakeTheirLinesWithTheirPage) {
    const uint32_t background = uint32_t{threadOf(client)->page->page()->background.number()};
    data::Field &notes = addRecordField(10);
    const auto linesOnNewPage = [&](std::string_view words) {
        CDBSENDVALUE(call, bookReference(), objectMessage::newPage, background, 1);
        const LayerPointer page =
            layerOf(call, book(), PageOrder(call, *book().record, LayerKind::page).at(1).layer);
        // The new page is put in as the current one without a view. The pointer in page holds the
        // layer until the old one is back.
        Layer *const shown = std::exchange(context().page, page.get());
        // A function of its own, so that the Text ends while the new page is still the current
        // one.
        const int lines = [&] {
            Text text(call, notes);
            text.insert(0, words, plain());
            return LineCount(text);
        }();
        context().page = shown;
        return lines;
    };
    EXPECT_EQ(linesOnNewPage("a\r\nb\r\nc"), 3);
    CDBSENDVALUE(call, bookReference(), objectMessage::deletePage, 1);
    // The second page takes the position of the deleted one. One line, as for an empty text, shows
    // that the three lines from before were not kept.
    EXPECT_EQ(linesOnNewPage(""), 1);
}

// Also behind the page that lies in segment 0 of the book.
TEST_F(RecordTexts, AreNoneOnTheBackgroundAlone) {
    const uint32_t background = uint32_t{threadOf(client)->page->page()->background.number()};
    data::Field &notes = addRecordField(10);
    // Each page goes in at position 0, ahead of those made before.
    for (int page = 0; page < 16; ++page) {
        CDBSENDVALUE(call, bookReference(), objectMessage::newPage, background, 0);
        view(0);
        {
            // The block ends this Text before the view changes to the background, where the same
            // field must count as empty, with 1 line instead of 2.
            Text text(call, notes);
            text.insert(0, "a\r\nb", plain());
            EXPECT_EQ(LineCount(text), 2);
        }
        ASSERT_TRUE(CDBVIEWBKGND(call, client));
        ASSERT_TRUE(CdbEnterClient(call, client, ClientKind::any));
        EXPECT_EQ(LineCount(Text(call, notes)), 1);
    }
}

} // namespace
} // namespace engine
