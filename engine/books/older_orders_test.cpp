/*
 * Builds a book of 600 pages, turns its orders into the old form by hand and saves it. The tests
 * then open that file and compare the ids of the pages, in order, with those noted before. One of
 * them opens it while it can't be written, another while memory runs out at different points.
 */
#include "engine/books/books_test_fixture.h"
#include "engine/books/page_order.h"
#include "engine/classes/near_arrays.h"
#include "platform/files.h"
#include "platform/memory.h"

namespace engine {
namespace {

// A book as it is made today, whose orders have got their old form.
class OlderOrders : public BookTest {
protected:
    static constexpr int count = 600;
    const std::string path = "C:\\OLDER.QVN";

    OlderOrders() {
        const auto background = CDBGETVALUE(call, page(pageKind::first), property::backgroundOfPage);
        // Pages go into the middle, at i / 2, so their order differs from that of their making.
        // For i = 50, 100 and so on to 550 no background is given; these 11 and the first make the
        // 12 that count / 50 expects.
        for (int i = 1; i < count; ++i)
            DispatchSend(call, book().record.get(), objectMessage::newPage, i % 50 ? background : 0, i / 2);
        for (const LayerKind kind : {LayerKind::page, LayerKind::background}) turnOld(kind);
        CDBFILESAVEAS(call, client, path);
        // The ids come from the list that turnOld read before the conversion, as the orders can't
        // be read in the usual way any more.
        ids = pageIds();
        CDBFILECLOSE(call, client, true);
    }
    void turnOld(LayerKind kind) {
        data::Book &record = *book().record;
        const auto place = kind == LayerKind::page ? record.pageOrder : record.backgroundOrder;
        const data::OrderList &list = *nearRecord(&record, place);
        // Must come before the chunks are changed, because PageOrder expects the present form.
        if (kind == LayerKind::page) all = PageOrder(call, record, kind).all();
        for (const auto &listed :
             itemsOf<data::OrderListEntry>(call, &record, place, list.count, sizeof list)) {
            const Locked<data::OrderChunk> chunk(call, book().file, listed.chunk);
            auto *const bytes = reinterpret_cast<std::byte *>(chunk.get()) + sizeof(data::OrderChunk);
            // Drops the 13th byte of each entry and closes the gaps: entry 1 moves from byte 13 to
            // 12, entry 2 from 26 to 24. Going upwards is needed, since source and target overlap.
            for (int i = 0; i < chunk->count; ++i) std::copy_n(bytes + i * 13, 12, bytes + i * 12);
            // Without this flag a chunk counts as old.
            chunk->flags &= static_cast<uint8_t>(~2);
            OBJTOUCH(chunk.get());
        }
    }
    std::vector<uint32_t> pageIds() const {
        std::vector<uint32_t> found;
        for (const OrderedLayer &layer : all) found.push_back(layer.id);
        return found;
    }
    void expectAll() {
        all = PageOrder(call, *book().record, LayerKind::page).all();
        EXPECT_EQ(pageIds(), ids);
        EXPECT_EQ(PageOrder(call, *book().record, LayerKind::background).size(), count / 50);
        // Shows that the entries still lead to pages that can be loaded, not just that their ids
        // are right.
        EXPECT_TRUE(CDBVIEWPAGE(call, client, pageKind::last));
        CDBVIEWNONE(call, client);
    }

    std::vector<OrderedLayer> all;
    std::vector<uint32_t> ids;
};

TEST_F(OlderOrders, AreBroughtUpToDate) {
    // The conversion has to work on a file that can't be written. That file keeps its old form, so
    // the second opening converts it once more.
    platform::setAttributes(path, platform::readOnlyFile);
    ASSERT_TRUE(CDBFILEOPEN(call, client, path)) << int{call.status};
    expectAll();
    ASSERT_TRUE(CDBFILECLOSE(call, client, false)) << int{call.status};
    platform::setAttributes(path, 0);

    ASSERT_TRUE(CDBFILEOPEN(call, client, path)) << int{call.status};
    EXPECT_FALSE(book().isChanged()) << "nobody is asked to save what he has only opened";
    expectAll();
    reopen("C:\\NEWER.QVN");
    expectAll();
}

TEST_F(OlderOrders, StayWhenThatFails) {
    // Lets the first to the seventh allocation fail in turn. Opening may succeed or not; what
    // counts is that the file still opens whole afterwards.
    for (unsigned allocation = 1; allocation < 8; ++allocation) {
        platform::failAllocation(allocation);
        if (CDBFILEOPEN(call, client, path)) CDBFILECLOSE(call, client, true);
        platform::failAllocation(0);
    }
    ASSERT_TRUE(CDBFILEOPEN(call, client, path)) << int{call.status};
    expectAll();
}

} // namespace
} // namespace engine
