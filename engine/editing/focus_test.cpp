/*
 * Checks how the focus moves among the objects of a page and what takes it away, and that typing
 * and property changes can be undone. The fixture puts four objects into the same rectangle and
 * keeps their ids in the order of creation, so the tests name objects by the index 0 to 3. The
 * helpers translate between these indices and the engine's calls. They share one call record, and
 * a status left there decides whether an answer counts.
 */
#include "engine/editing/focus.h"

#include "data/commands.h"
#include "engine/clients/target.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/objects/new_objects.h"
#include "engine/objects/object_changes.h"
#include "engine/objects/page_test_fixture.h"

#include <gtest/gtest.h>

namespace engine {
namespace {

class FocusTest : public PageTest {
protected:
    static constexpr uint16_t edited = 2;

    FocusTest() {
        // Index 0 is the field, 1 the rectangle, 2 and 3 are the buttons. The numbers expected
        // below depend on this order.
        for (const uint16_t classId :
             {objectClass::Field, objectClass::Rectangle, objectClass::Button, objectClass::Button}) {
            PageObject &object = add(classId, PageRect{0, 0, 1000, 1000});
            send(object, objectMessage::initialise);
            ids.push_back(object.id);
        }
    }
    // Asks the page for the record at each use, so that nothing but ids has to last from one step
    // of a test to the next.
    PageObject &object(size_t i) {
        const int64_t found =
            DispatchSend(call, layer->record, objectMessage::findObject, objectKind::id, ids[i]);
        return *reinterpret_cast<PageObject *>(static_cast<intptr_t>(found));
    }
    // Which one has it; -1: none.
    int focus() {
        const int64_t id = CDBGETFOCUSPROP(call, client, property::idNumber);
        const auto found = std::ranges::find(ids, static_cast<uint32_t>(id));
        // A failed query counts as none, whatever number it gave. An object that isn't among the
        // four also gives -1.
        return call.status || found == ids.end() ? -1 : static_cast<int>(found - ids.begin());
    }
    // Gives the index that has the focus after the move, or the negated status when the move
    // failed: status 66 becomes -66.
    int move(uint16_t kind) {
        CDBSETFOCUS(call, client, kind, {}, edited);
        return call.status ? -call.status : focus();
    }
    std::string text() {
        std::string text;
        get(object(0), property::text, &text);
        return text;
    }

    std::vector<uint32_t> ids;
};

TEST_F(FocusTest, GoesThroughTheObjectsInTheirOrder) {
    EXPECT_EQ(move(focusKind::first), 0);
    EXPECT_EQ(move(focusKind::next), 2) << "shapes don't take it";
    EXPECT_EQ(move(focusKind::next), 3);
    // The order is a ring: behind 3 comes 0 again, and before 0 lies 3.
    EXPECT_EQ(move(focusKind::next), 0);
    EXPECT_EQ(move(focusKind::previous), 3);
    set(object(3), property::excludetab, true);
    EXPECT_EQ(move(focusKind::first), 0);
    EXPECT_EQ(move(focusKind::previous), 2) << "Tab passes over the last one";
    EXPECT_EQ(move(focusKind::last), 3) << "but it can have the focus";
    constexpr uint16_t label = 23;
    set(object(3), property::borderstyle, label);
    EXPECT_EQ(move(focusKind::last), 2) << "a label can't";
    set(object(2), property::enabled, false);
    // Object 3 is a label and 2 is disabled by now, so the field is the one candidate left.
    EXPECT_EQ(move(focusKind::previous), 0);

    const std::string_view caption = "E&xit";
    set(object(3), property::caption, &caption);
    // The key is the letter behind the ampersand, so this caption answers to x and not to its
    // first letter. The case of the letter doesn't matter.
    Mnemonic wanted{.key = 'e'};
    EXPECT_FALSE(CDBSETFOCUS(call, client, focusKind::findMnemonic, &wanted));
    wanted.key = 'X';
    EXPECT_TRUE(CDBSETFOCUS(call, client, focusKind::findMnemonic, &wanted));
    EXPECT_EQ(wanted.classId, objectClass::Button);
    EXPECT_EQ(focus(), 0) << "it has only been looked for";
    // The search has filled in the kind and the id that this second call needs to move the focus.
    EXPECT_TRUE(CDBSETFOCUS(call, client, wanted.kind, wanted.id));
    EXPECT_EQ(focus(), 3);
    EXPECT_TRUE(CDBSETFOCUS(call, {}, focusKind::ofRecord, &object(0))) << "for who shows it";
    EXPECT_EQ(focus(), 0);

    const std::vector<PagePoint> corners{{0, 0}, {1000, 500}};
    const Reference recordField(CDBNEWOBJECT(call, client, objectClass::RecordField, corners, {}));
    const Target target(call, recordField);
    ASSERT_TRUE(target) << int{call.status};
    EXPECT_TRUE(CDBSETFOCUS(call, client, focusKind::ofRecord, target.record()));
    // The record field is not among the ids of the fixture, so focus() would answer -1 here. Its
    // class is asked for instead.
    EXPECT_EQ(CDBGETFOCUSPROP(call, client, property::object2), objectClass::RecordField);
}

TEST_F(FocusTest, IsLostByWhateverIsHiddenDisabledOrRemoved) {
    EXPECT_EQ(move(focusKind::first), 0);
    set(object(0), property::enabled, false);
    EXPECT_EQ(focus(), -1);
    // The status comes from the query inside focus(), which found nobody.
    EXPECT_EQ(call.status, 108);
    EXPECT_EQ(move(focusKind::first), 2);
    set(object(2), property::readerVisible, false);
    EXPECT_EQ(focus(), -1);
    EXPECT_EQ(move(focusKind::first), 3);
    set(object(2), property::readerVisible, true);
    EXPECT_EQ(move(focusKind::first), 2);
    set(object(2), property::visible, false);
    EXPECT_EQ(focus(), -1);
    EXPECT_EQ(move(focusKind::first), 3);
    ASSERT_TRUE(RemoveObjects(call, *layer, std::array{ids[3]}));
    EXPECT_EQ(focus(), -1);
    // No candidate is left: 0 is disabled, 1 is a shape, 2 is hidden and 3 has been removed.
    EXPECT_EQ(move(focusKind::first), -66);
}

TEST_F(FocusTest, TypingCanBeUndone) {
    EXPECT_EQ(move(focusKind::first), 0);
    // Three calls make one change: the first undo takes back all three letters, and the second one
    // brings them back.
    for (const char key : std::string_view("abc")) CDBSENDFOCUS(call, client, focusCommand::character, key);
    EXPECT_EQ(text(), "abc");
    CDBSENDUNDO(call, client, data::command::undo);
    EXPECT_EQ(text(), "");
    CDBSENDUNDO(call, client, data::command::undo);
    EXPECT_EQ(text(), "abc");
}

TEST_F(FocusTest, SetsOfWordsAndFontsCanBeUndone) {
    const std::string_view words = "One", more = "Two";
    set(object(0), property::text, &words);
    set(object(0), property::fontsize, 10);
    // Read back instead of compared with 10, so the test doesn't depend on how a size is stored.
    const int64_t size = get(object(0), property::fontsize);
    // The fixture has one field, so this selects object 0 alone.
    CDBSENDSELECT(call, client, data::command::selectClass, objectClass::Field);
    CDBSETSELECTPROP(call, client, property::text, &more);
    CDBSENDUNDO(call, client, data::command::undo);
    EXPECT_EQ(text(), "One");
    CDBSETSELECTPROP(call, client, property::fontsize, 24);
    EXPECT_NE(get(object(0), property::fontsize), size);
    CDBSENDUNDO(call, client, data::command::undo);
    EXPECT_EQ(get(object(0), property::fontsize), size);
    EXPECT_EQ(text(), "One");
}

} // namespace
} // namespace engine
