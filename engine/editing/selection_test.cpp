/*
 * Checks the selection of a page as a client sees it, by sending commands and comparing what comes
 * back. Each test starts with three shapes on the page and sends its commands through one client.
 * Answers arrive by three routes: the value a command returns, the status left in the call, and
 * the selection state that the client's handler stores whenever a selection event comes in. Undo
 * is checked by comparing an object's geometry or layer before and after. The tests name objects
 * by place or id, and look the object up again when they need its current contents.
 */
#include "engine/editing/selection.h"

#include "data/commands.h"
#include "engine/editing/undo.h"
#include "engine/objects/object_transforms.h"
#include "engine/objects/page_test_fixture.h"
#include "engine/objects/shapes/arc_figure.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <utility>
#include <vector>

namespace engine {
namespace {

namespace command = data::command;

class SelectionTest : public PageTest {
protected:
    // Lays out two rectangles with an ellipse between them, each 50 wide and 100 apart: x runs 0
    // to 50, 100 to 150 and 200 to 250. Expected counts and bounds in the tests follow from this
    // row. The handler is set after the shapes are added, and it copies the state out of the
    // event, so the last one can still be read once the event is over.
    SelectionTest() {
        for (int i = 0; i < 3; ++i)
            places.push_back(placeOf(
                add(i == 1 ? objectClass::Ellipse : objectClass::Rectangle, {i * 100, 0, i * 100 + 50, 50})));
        instanceOf(client)->notify = [this](const Event &event) -> int64_t {
            if (event.number == event::selection) last = *event.argument.to<const SelectionState>();
            return 0;
        };
    }
    // The handler installed by the constructor writes to a member of this class, which is
    // destroyed before the base fixture is. A handler that captures nothing takes its place, so an
    // event sent during the base's teardown can't reach it.
    ~SelectionTest() override {
        instanceOf(client)->notify = [](const Event &) { return 0; };
    }

    int64_t select(uint16_t number, MessageValue a = {}, MessageValue b = {}) {
        return CDBSENDSELECT(call, client, number, a, b);
    }
    std::vector<int64_t> selected() {
        std::vector<int64_t> ids;
        // The count isn't asked for: the index rises until the call reports a non-zero status,
        // which marks the end of the selection. An empty selection thus gives an empty list at
        // index 0.
        for (int i = 0;; ++i) {
            const int64_t id = select(command::idAt, i);
            if (call.status) return ids;
            ids.push_back(id);
        }
    }
    PageObject &at(size_t i) { return *nearRecord(layer->record, ObjectPlace(places[i])); }

    std::vector<uint16_t> places;
    SelectionState last;
};

TEST_F(SelectionTest, EndsWithThePageAndTellsTheClient) {
    select(command::addToSelection, places[0]);
    EXPECT_EQ(last.count, 1U);
    CDBSENDVALUE(call, bookReference(), objectMessage::newPage, 0, 1);
    EXPECT_TRUE(CDBVIEWPAGE(call, client, pageKind::last));
    EXPECT_EQ(last.count, 0U);
}

TEST_F(SelectionTest, KeepsTheOrderOfThePageAndTellsTheClient) {
    select(command::addToSelection, places[2]);
    EXPECT_EQ(last.kind, objectClass::Rectangle);
    select(command::addToSelection, places[0]);
    // Adding the same object twice leaves it in the selection once. The bounds join x 0 to 50 with
    // x 200 to 250, giving 0 to 250, and the kind is several although both are rectangles.
    select(command::addToSelection, places[0]);
    EXPECT_EQ(selected(), (std::vector<int64_t>{at(0).id, at(2).id}));
    EXPECT_EQ(last.kind, SelectionState::several);
    EXPECT_EQ(last.count, 2U);
    EXPECT_EQ(last.bounds, (PageRect{0, 0, 250, 50}));
    select(command::dropFromSelection, places[0]);
    EXPECT_EQ(selected(), (std::vector<int64_t>{at(2).id}));
    select(command::selectPage);
    EXPECT_EQ(last.kind, SelectionState::page);
    EXPECT_EQ(select(command::kindAt, 0), SelectionState::page);
}

TEST_F(SelectionTest, TellsWhoAsksWhatComesAndGoes) {
    std::vector<std::pair<int64_t, ObjectStateEvent>> told;
    // Takes the place of the fixture's handler, so the stored selection state is no longer updated
    // in this test.
    instanceOf(client)->notify = [&](const Event &event) -> int64_t {
        if (event.number == event::objectState)
            told.emplace_back(event.argument, *event.value.to<ObjectStateEvent>());
        return 1;
    };
    const auto change = [&] {
        const PageObject &object = add(objectClass::Rectangle, {0, 0, 50, 50});
        // The id is copied while the object still exists, since the reference can't be relied on
        // after the removal.
        const uint32_t id = object.id;
        DispatchSend(call, layer->record, objectMessage::removeObject, placeOf(object));
        return id;
    };
    change();
    EXPECT_TRUE(told.empty());

    CDBSETSENDVISIBILITYMSGS(client, true);
    const uint32_t id = change();
    ASSERT_EQ(told.size(), 2u);
    for (size_t i = 0; i < told.size(); ++i) {
        const auto &[kind, event] = told[i];
        EXPECT_EQ(kind, i + 1); // it has come, and gone
        EXPECT_EQ(event.id, id);
        EXPECT_EQ(event.classId, objectClass::Rectangle);
        EXPECT_EQ(event.parentClass, objectClass::Page);
        EXPECT_EQ(event.layerId, layer->page()->id);
        EXPECT_FALSE(event.onBackground);
        EXPECT_TRUE(event.state);
    }

    // Into a group, and out of it again.
    const ObjectPlace places[] = {ObjectPlace(placeOf(add(objectClass::Rectangle, {0, 0, 50, 50}))),
                                  ObjectPlace(placeOf(add(objectClass::Ellipse, {0, 0, 50, 50})))};
    // The name travels in the event, which lets the ellipse's move into the group be picked out
    // from everything else told.
    setText(Reference(ReferenceFromObject(call, nearRecord(layer->record, places[1]))), property::name,
            "ball");
    for (const ObjectPlace place : places) select(command::addToSelection, uint16_t{place.offset});
    told.clear();
    select(command::group);
    const auto isBall = [](const auto &one) { return one.first == 3 && one.second.name == "ball"; };
    const auto moved = std::ranges::find_if(told, isBall);
    ASSERT_NE(moved, told.end());
    EXPECT_EQ(moved->second.parentClass, objectClass::Group);

    told.clear();
    CDBSENDVALUE(call, bookReference(), objectMessage::newPage, 0, 1);
    const auto isPage = [](const auto &one) { return one.second.classId == objectClass::Page; };
    EXPECT_EQ(std::ranges::count_if(told, isPage), 1);
}

TEST_F(SelectionTest, GivesShapesBackTheirForm) {
    // These points span x 1000 to 3000 and y 1000 to 2500, exactly the box each object is created
    // with.
    const PagePoint points[] = {{1000, 1000}, {1500, 1000}, {3000, 2500}};
    const LineEnd none{}, head{lineEnd::filledHead, 30};
    // Flattens all that a transform may alter into one list of points, so that a single comparison
    // covers vertices, bounds, arc centre and line ends. The two end styles are stored as if they
    // were a coordinate pair.
    const auto look = [](PageObject &object) {
        std::vector<PagePoint> all = VerticesToPage(object);
        const PageRect bounds = onPage(object.bounds);
        all.insert(all.end(), {bounds.topLeft(), {bounds.right, bounds.bottom}});
        if (data::ArcPath *const arc = arcPathOf(object)) all.push_back(onPage(arc->centre));
        if (const LineEnds *const ends = lineEndsOf(object))
            all.push_back({ends->start.style, ends->finish.style});
        return all;
    };
    for (uint16_t classId = objectClass::Ellipse; classId <= objectClass::Curve; ++classId) {
        PageObject &object = add(classId, {1000, 1000, 3000, 2500});
        if (arcPathOf(object)) send(object, objectMessage::initialise, nullptr, points);
        if (hasVertexList(object)) ReplaceVertices(call, object, points);
        if (lineEndsOf(object)) set(object, property::lineEnds, &none, &head);
        const auto before = look(object);
        // A second undo brings the change back, and the third takes it away again. The object is
        // then in its first form, so the next step can be compared with the same starting list.
        const auto takesBack = [&](const std::string &what) {
            const auto after = look(object);
            CDBSENDUNDO(call, client, command::undo);
            EXPECT_EQ(look(object), before) << "class " << classId << ", " << what;
            CDBSENDUNDO(call, client, command::undo);
            EXPECT_EQ(look(object), after) << "class " << classId << ", again " << what;
            CDBSENDUNDO(call, client, command::undo);
        };
        selectObjects(client, {object.id});
        for (int transform = 0; transform < transforms; ++transform) {
            // Those that a box does not show are no changes, and can't be undone.
            const bool shows = hasOwnPoints(object) || swapsAxes(static_cast<Transform>(transform));
            // The comma sends the transform in every case, while only the second operand decides
            // whether undo is checked.
            if (select(command::transformAll, transform), shows)
                takesBack("turned " + std::to_string(transform));
        }
        for (int handle = 0; handle < 8; ++handle) {
            select(command::resizeStart, pack(2500, -2100), handle);
            // Start and end together count as one change, since a single undo must restore the
            // form from before the pull.
            select(command::resizeEnd, 0, handle);
            takesBack("pulled at " + std::to_string(handle));
        }
        set(object, property::bounds, pack(0, 0), pack(500, 4000));
        takesBack("stretched");
    }
}

TEST_F(SelectionTest, FindsWhatItIsAskedFor) {
    EXPECT_EQ(select(command::selectClass, objectClass::Rectangle), 2);
    // The box covers x 90 to 260, which takes in the shapes at 100 and 200 but not the one at 0.
    EXPECT_EQ(select(command::selectInside, pack(90, 0), pack(260, 60)), 2);
    EXPECT_EQ(select(command::countClass, objectClass::Ellipse), 1);
    EXPECT_EQ(select(command::selectAll), 3);
    set(at(1), property::visible, false);
    EXPECT_EQ(last.count, 2U) << "what is hidden is not selected any longer";
    EXPECT_EQ(select(command::selectAll), 2);
    // The hidden ellipse can't be added by its place either; the call ends with status 113.
    select(command::addToSelection, places[1]);
    EXPECT_EQ(call.status, 113);
}

TEST_F(SelectionTest, LosesWhatAnotherClientRemoves) {
    select(command::selectAll);
    const Client other = CDBCLONEINSTANCE(call, client, {});
    CDBVIEWPAGE(call, other, pageKind::first);
    DispatchSend(call, layer->record, objectMessage::removeObject, places[1]);
    EXPECT_EQ(last.count, 2U);
    CDBDESTROYINSTANCE(call, other);
}

TEST_F(SelectionTest, TakesBackThatAnObjectWentToTheFront) {
    constexpr int toFront = 0;
    DispatchSend(call, layer->record, objectMessage::reorderById, uint32_t{at(0).id}, toFront);
    // Layers count from the back, so the front of three objects is 2. The place still finds the
    // same object after the reordering.
    EXPECT_EQ(get(at(0), property::layer), 2);
    CDBSENDUNDO(call, client, command::undo);
    EXPECT_EQ(get(at(0), property::layer), 0);
}

TEST_F(SelectionTest, SetsWhateverHasTheProperty) {
    const auto line = add(objectClass::Line, PageRect{0, 100, 50, 150}).id;
    select(command::selectAll);
    // The return value counts the objects that took the property: one line out of four selected
    // objects.
    EXPECT_EQ(CDBSETSELECTPROP(call, client, property::lineEndStyle, 0), 1) << "only lines have ends";
    EXPECT_EQ(CDBGETSELECTPROP(call, client, property::fillColor), 0);
    EXPECT_EQ(call.status, 55);
    select(command::selectNone);
    CDBGETSELECTPROP(call, client, property::fillColor);
    EXPECT_EQ(call.status, 67);
    select(command::selectClass, objectClass::Line);
    EXPECT_EQ(CDBGETSELECTPROP(call, client, property::idNumber), line);
}

TEST_F(SelectionTest, OneObjectAnswersForItself) {
    EXPECT_EQ(select(command::selectCommand3), 1) << "nothing is in the way when nothing is selected";
    // The answer is 1 only with exactly one object selected; none and three both give 0.
    EXPECT_EQ(select(command::buttonDown), 0);
    select(command::addToSelection, places[0]);
    EXPECT_EQ(select(command::buttonDown), 1);
    select(command::selectAll);
    EXPECT_EQ(select(command::buttonDown), 0);
}

} // namespace
} // namespace engine
