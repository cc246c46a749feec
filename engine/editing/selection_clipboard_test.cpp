/*
 * Sends cut, copy, paste and undo as a client would and counts the objects or viewers after the
 * steps. The tests cover plain objects, objects that can lie on backgrounds alone, viewers, and
 * streams with damaged bytes. The clipboard and the undo record carry over from step to step
 * within a test, so the steps can't be reordered. Statuses are read from the shared call record
 * right after the command they belong to.
 */
#include "engine/editing/selection_clipboard.h"

#include "data/commands.h"
#include "engine/books/viewers.h"
#include "engine/clients/reference_table.h"
#include "engine/copying/clipboard.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/engine_start.h"
#include "engine/objects/page_test_fixture.h"

#include <random>

namespace engine {
namespace {

namespace command = data::command;

class SelectionClipboardTest : public PageTest {
protected:
    int64_t select(uint16_t number, MessageValue a = {}, MessageValue b = {}) {
        return CDBSENDSELECT(call, client, number, a, b);
    }
    int count(const Layer &of) {
        return static_cast<int>(DispatchSend(call, of.record, objectMessage::count));
    }
    void undo() { CDBSENDUNDO(call, client, command::undo); }
};

TEST_F(SelectionClipboardTest, ObjectsGoAndComeBack) {
    for (int i = 0; i < 3; ++i) add(objectClass::Rectangle, {i * 100, 0, i * 100 + 50, 50});
    // The rectangles begin at 0, 100 and 200 and are 50 wide. From 90 to 400 the first one is
    // outside, and the other two are selected.
    select(command::selectInside, pack(90, 0), pack(400, 60));
    EXPECT_EQ(select(command::cut), 1);
    EXPECT_EQ(count(*layer), 1);
    EXPECT_EQ(selectionState(*threadOf(client)).undoKind, objectsChange::cut);
    undo();
    EXPECT_EQ(count(*layer), 3);
    EXPECT_EQ(selectedObjects(*threadOf(client)).size(), 2U);
    // Undoing the undo cuts them again, which leaves one object. The clipboard still has the two
    // for the paste that follows.
    undo();
    EXPECT_EQ(count(*layer), 1);
    EXPECT_EQ(select(command::paste, clipboardFormats().objects), 1);
    EXPECT_EQ(count(*layer), 3);
    EXPECT_EQ(selectedObjects(*threadOf(client)).size(), 2U);
    undo();
    EXPECT_EQ(count(*layer), 1);

    select(command::selectPage);
    // A page can be copied but not cut, so the command answers 0 and leaves a status.
    EXPECT_EQ(select(command::cut), 0);
    EXPECT_EQ(call.status, 30);
    select(command::selectNone);
    select(command::copy);
    EXPECT_EQ(call.status, 67);
    // The failed copy has put nothing there: the clipboard still holds rectangles in the format of
    // objects, and no page.
    select(command::paste, clipboardFormats().page);
    EXPECT_EQ(call.status, 50);
}

// They can lie on backgrounds alone, whatever is shown.
TEST_F(SelectionClipboardTest, RecordFieldsFindTheBackground) {
    CDBVIEWBKGND(call, client);
    // From here on the fixture's layer is the background, and count() is told by its argument
    // which of the two to look at.
    layer = LayerPointer(threadOf(client)->layer());
    add(objectClass::RecordField, {0, 0, 500, 500});
    add(objectClass::Rectangle, {0, 0, 500, 500});
    select(command::selectAll);
    ASSERT_EQ(select(command::copy), 1) << int{call.status};
    CDBVIEWPAGE(call, client, pageKind::first);
    const LayerPointer page = threadOf(client)->page;
    // The stream has one object of each kind. The rectangle comes to the page, the record field
    // joins the two objects on the background, which makes three.
    EXPECT_EQ(select(command::paste, clipboardFormats().objects), 1);
    EXPECT_EQ(count(*page), 1);
    EXPECT_EQ(count(*layer), 3);
    undo();
    EXPECT_EQ(count(*page), 0);
    EXPECT_EQ(count(*layer), 2);

    // Takes pieces of 16 from the background's record until it gives no more, so that the record
    // field finds no room while the rectangle still could.
    while (OBJNEWNEAR(call, layer->record, 16)) {
    }
    EXPECT_EQ(select(command::paste, clipboardFormats().objects), 0);
    EXPECT_EQ(call.status, status::recordTooLarge);
    EXPECT_EQ(count(*page), 0) << "all come, or none";
}

TEST_F(SelectionClipboardTest, ViewersAreCopied) {
    const auto viewer = static_cast<uint32_t>(addViewer(call, *book().record));
    const size_t before = viewerIds(call, *book().record).size();
    // Puts the viewer made above into the selection; it makes no new one.
    select(command::addViewer, viewer);
    ASSERT_EQ(select(command::cut), 1) << int{call.status};
    EXPECT_EQ(viewerIds(call, *book().record).size(), before - 1);
    EXPECT_EQ(select(command::paste, clipboardFormats().viewer), 1) << int{call.status};
    EXPECT_EQ(viewerIds(call, *book().record).size(), before);
}

TEST_F(SelectionClipboardTest, DamagedObjectsLeaveNothing) {
    add(objectClass::Field, {0, 0, 500, 500});
    add(objectClass::Polygon, std::vector<PagePoint>{{0, 0}, {500, 0}, {500, 500}, {0, 500}});
    select(command::selectAll);
    select(command::copy);
    const std::vector<std::byte> sound = TakeFromClipboard(call, clipboardFormats().objects);
    // Compared at the end: whatever a failed paste left in the record would show as less free
    // space.
    const int64_t room = DispatchGet(call, layer->record, property::percentFreeSpace);
    for (unsigned seed = 0; seed < 2000; ++seed) {
        SCOPED_TRACE(seed);
        // Each round has its own seed, so one that fails can be repeated alone with the number
        // from the trace.
        std::mt19937 random(seed);
        ClipboardItem item{clipboardFormats().objects, sound};
        // Overwrites none to three bytes. Below, one stream in five is also cut to a length
        // between 1 and its full size.
        for (unsigned times = random() % 4; times > 0; --times)
            item.data[random() % sound.size()] = std::byte(random());
        if (seed % 5 == 0) item.data.resize(1 + random() % sound.size());
        ASSERT_TRUE(PutOnClipboard(call, {&item, 1}));
        if (select(command::paste, item.format) && count(*layer) != 2) undo(); // else it was nothing
        ASSERT_EQ(count(*layer), 2);
    }
    // The undo record may still keep something of the last paste. It is closed before the free
    // space is compared.
    closeUndoRecord(client);
    EXPECT_EQ(DispatchGet(call, layer->record, property::percentFreeSpace), room);
}

} // namespace
} // namespace engine
