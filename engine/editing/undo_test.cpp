/*
 * Tests undo through the commands a client sends, on a page with two rectangles and an angled
 * line. Most cases write the page's objects out as text before and after a command, and compare
 * that text after each undo. Others delete objects behind the log's back, save between a command
 * and its undo, or look at what the log drops. Since a second undo does the command again, the
 * tests count on strict alternation between the two states.
 */
#include "data/commands.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/objects/page_test_fixture.h"

#include <gtest/gtest.h>

namespace engine {
namespace {

namespace command = data::command;

class UndoTest : public PageTest {
protected:
    // The order matters to the tests: ids[1] is the line, the only one made from points, between
    // two rectangles.
    UndoTest() {
        ids.push_back(add(objectClass::Rectangle, {0, 0, 50, 50}).id);
        ids.push_back(
            add(objectClass::AngledLine, std::vector<PagePoint>{{100, 0}, {120, 50}, {150, 10}}).id);
        ids.push_back(add(objectClass::Rectangle, {200, 0, 250, 50}).id);
    }

    // Looked up by id for each use, because a deleted object that comes back needn't have its old
    // address.
    PageObject *object(uint32_t id) {
        const int64_t found =
            DispatchSend(call, layer->record, objectMessage::findObject, objectKind::id, id);
        return reinterpret_cast<PageObject *>(static_cast<intptr_t>(found));
    }
    int64_t select(uint16_t number, MessageValue a = {}, MessageValue b = {}) {
        return CDBSENDSELECT(call, client, number, a, b);
    }
    void undo() {
        CDBSENDUNDO(call, client, command::undo);
        EXPECT_EQ(call.status, 0);
    }
    // All that the commands below can change.
    std::string look() {
        std::string text;
        // Objects are written in the order of the page, so a mere reordering changes the text as
        // well.
        for (const ObjectPlace place : objectsOf(call, *layer->page())) {
            PageObject &one = *nearRecord(layer->record, place);
            std::string name;
            get(one, property::name, &name);
            const PageRect bounds = onPage(one.bounds);
            text += std::to_string(one.id) + name + " " + std::to_string(bounds.left) + "," +
                    std::to_string(bounds.right) + " " + std::to_string(get(one, property::fillColor));
            for (const PagePoint point : VerticesToPage(one))
                text += " (" + std::to_string(point.x) + "," + std::to_string(point.y) + ")";
            if (const LineEnds *const ends = lineEndsOf(one))
                text +=
                    " ends " + std::to_string(ends->start.style) + "," + std::to_string(ends->finish.size);
            // The command below sets "Price". Its effect shows here only because the case of the
            // name doesn't matter.
            const std::string_view user = "price";
            text += " " + std::to_string(get(one, property::userProperty, &user)) + "; ";
        }
        return text;
    }

    std::vector<uint32_t> ids;
};

TEST_F(UndoTest, EveryCommandIsUndoneAndDoneAgain) {
    // The line and one rectangle are selected for each command, so properties that only one of
    // them has are covered along with common ones.
    const std::string_view name = "roof", user = "Price";
    const std::vector<PagePoint> longer{{100, 0}, {120, 50}, {150, 10}, {170, 90}};
    const LineEnd head{1, 2}, tail{2, 3};
    const std::function<void()> commands[] = {
        [&] { CDBSETSELECTPROP(call, client, property::fillColor, 0x0000FF); },
        [&] { CDBSETSELECTPROP(call, client, property::name, &name); },
        [&] { CDBSETSELECTPROP(call, client, property::bounds, pack(7, 8), pack(90, 99)); },
        [&] { CDBSETSELECTPROP(call, client, property::userProperty, &user, Value::integer(5).word); },
        [&] { CDBSETSELECTPROP(call, client, property::vertices, longer.data(), longer.size()); },
        [&] { CDBSETSELECTPROP(call, client, property::lineEnds, &head, &tail); },
        [&] { CDBSETSELECTPROP(call, client, property::layer, 0); },
        [&] { select(command::moveEnd, pack(30, 20)); },
        [&] { // by hand
            select(command::moveStart, pack(1, 1));
            select(command::moveStep, pack(5, 1));
            select(command::moveEnd, pack(5, 1));
        },
        [&] { select(command::reorder, 1); },
        [&] { select(command::align, 1); },
        [&] { select(command::clear); },
        [&] { // several in a group
            CDBSENDUNDO(call, client, command::openGroup);
            select(command::moveEnd, pack(30, 20));
            CDBSETSELECTPROP(call, client, property::fillColor, 0x00FF00);
            // Clearing comes last in the group, so its undo comes first: the objects must exist
            // again before their color and place can return.
            select(command::clear);
            CDBSENDUNDO(call, client, command::closeGroup);
        },
    };
    for (size_t i = 0; i < std::size(commands); ++i) {
        SCOPED_TRACE(i);
        select(command::selectNone);
        for (const uint32_t id : {ids[2], ids[1]}) select(command::addToSelection, placeOf(*object(id)));
        const std::string before = look();
        commands[i]();
        const std::string after = look();
        EXPECT_NE(before, after);
        // Each round is an undo and a redo. The second shows that a redo leaves a log as good as
        // the first one.
        for (int round = 0; round < 2; ++round) {
            undo();
            EXPECT_EQ(look(), before);
            undo();
            EXPECT_EQ(look(), after);
        }
        // Leaves the page as it was, so that the next command starts from the same state.
        undo();
        EXPECT_EQ(look(), before);
    }
}

TEST_F(UndoTest, ObjectsComeBackAfterASave) {
    // Lets go of the page before its book is reopened; it is fetched anew from the thread below.
    layer = {};
    reopen("undone.tbk");
    CDBVIEWPAGE(call, client, pageKind::first);
    layer = threadOf(client)->page;
    const std::string before = look();
    select(command::selectAll);
    select(command::clear);
    EXPECT_EQ(look(), "");
    // The save happens while the objects are deleted, so they can't come back from the file.
    ASSERT_TRUE(CDBFILESAVE(call, client)) << int{call.status};
    undo();
    EXPECT_EQ(look(), before);
    EXPECT_EQ(select(command::kindAt, 2), objectClass::Rectangle) << "what was selected is so again";
}

TEST_F(UndoTest, NothingOfARemovedObjectStaysInItsPage) {
    // Noted beforehand, as the object can't be asked for its place once it is gone.
    const ObjectPlace place(placeOf(*object(ids[0])));
    select(command::addToSelection, int{place.offset});
    select(command::clear);
    EXPECT_EQ(nearRecord(layer->record, place), nullptr);
}

TEST_F(UndoTest, PassesOverWhatOthersHaveDeleted) {
    select(command::selectAll);
    CDBSETSELECTPROP(call, client, property::fillColor, 0x0000FF);
    {
        // Keeps the removal out of the log. Recorded, it would displace the change of color that
        // is to be undone.
        const UndoSuspended others;
        ASSERT_TRUE(RemoveObjects(call, *layer, {&ids[1], 1}));
    }
    // The first undo brings white back, the second the new color. The change of the missing line
    // is passed over both times without an error.
    for (const int64_t color : {0xFFFFFF, 0x0000FF}) {
        undo();
        EXPECT_EQ(get(*object(ids[0]), property::fillColor), color);
        EXPECT_EQ(get(*object(ids[2]), property::fillColor), color);
    }

    select(command::selectAll);
    select(command::duplicate, 10);
    const uint32_t one = selectedObjects(*threadOf(client)).front()->id;
    {
        const UndoSuspended others;
        ASSERT_TRUE(RemoveObjects(call, *layer, {&one, 1}));
    }
    // Two objects and two copies, less the one removed, make three. The undo takes the remaining
    // copy away and passes over the other.
    undo();
    EXPECT_EQ(objectsOf(call, *layer->page()).size(), 2U);
}

TEST_F(UndoTest, OnlyTheLastCommandIsKept) {
    // Makes the client's thread the current one; without it the settings below would be recorded
    // for nobody.
    CdbEnterClient(call, client, ClientKind::any);
    set(*object(ids[0]), property::fillColor, 1);
    set(*object(ids[1]), property::fillColor, 2);
    const std::string after = look();
    // Both settings stand outside a group, so the second displaced the first: only ids[1] gets its
    // old color back.
    undo();
    EXPECT_EQ(get(*object(ids[0]), property::fillColor), 1);
    EXPECT_EQ(get(*object(ids[1]), property::fillColor), 0xFFFFFF);
    { const UndoGroup ofNothing(client); }
    // The empty group before this has displaced nothing, so the redo is still there.
    undo();
    EXPECT_EQ(look(), after);
    CDBSENDUNDO(call, client, command::closeRecord);
    // With the record closed there is nothing left to undo. That is no error, and the page stays
    // as it is.
    undo();
    EXPECT_EQ(look(), after);
}

} // namespace
} // namespace engine
