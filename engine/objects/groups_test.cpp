/*
 * Puts groups through editor commands on a page and compares text pictures of what is left.
 * GroupsTest shares one call record between its helpers, so a test reads the status of the last
 * command there. Ids are given out in sequence from 0 and expected trees spell them out, so an
 * object added in the middle of a test shifts the later ones. The last test goes through 600
 * random commands instead of chosen cases.
 */
#include "engine/objects/groups.h"

#include "data/commands.h"
#include "engine/books/layer_check.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/objects/new_objects.h"
#include "engine/objects/page_test_fixture.h"
#include "engine/scripts/object_scripts.h"
#include "engine/store/arena.h"

#include <map>
#include <random>

namespace engine {
namespace {

namespace command = data::command;

class GroupsTest : public PageTest {
protected:
    int64_t select(uint16_t number, MessageValue a = {}, MessageValue b = {}) {
        return CDBSENDSELECT(call, client, number, a, b);
    }
    PageObject *withId(uint32_t id) {
        const auto found = DispatchSend(call, layer->record, objectMessage::findObject, objectKind::id, id);
        return reinterpret_cast<PageObject *>(found);
    }
    uint32_t group(std::vector<uint32_t> ids) {
        selectObjects(client, std::move(ids));
        select(command::group);
        // On failure 0 comes back, and call.status keeps the reason.
        return call.status ? 0 : threadOf(client)->selected->objects[0];
    }
    void undo() {
        // A second call in a row brings back what the first took away.
        CDBSENDUNDO(call, client, command::undo);
        EXPECT_EQ(call.status, 0);
    }
    uint32_t box(int at) { return add(objectClass::Rectangle, PageRect{at, at, at + 500, at + 300}).id; }
    // What lies where, groups in brackets.
    std::string tree(const std::byte *holder = nullptr) {
        // Without a holder the whole page is taken. Every object adds a space after itself, and
        // each level drops its last one, which makes "0 2 5(1 3) 4".
        std::string text;
        for (const ObjectPlace place : objectsIn(call, holder ? holder : layer->record)) {
            auto *const object = nearRecord(layer->record, place);
            text += std::to_string(object->id);
            if (classOf(object) == objectClass::Group)
                text += "(" + tree(reinterpret_cast<std::byte *>(object)) + ")";
            text += " ";
        }
        if (!text.empty()) text.pop_back();
        return text;
    }
};

TEST_F(GroupsTest, ComeAndGo) {
    std::vector<uint32_t> ids;
    for (int i = 0; i < 5; ++i) ids.push_back(box(i * 600));
    const std::string before = tree();
    const uint32_t inner = group({ids[3], ids[1]});
    // Though picked as 3 and 1, the members lie in list order, and the group stands where the
    // later of them, 3, was.
    const std::string grouped = "0 2 5(1 3) 4";
    EXPECT_EQ(tree(), grouped);
    const std::string_view name = "inner";
    set(*withId(inner), property::name, &name);
    undo(), undo(); // the name, and again
    select(command::ungroup);
    // Members come out at the group's place, so 1 now follows 2 instead of preceding it.
    EXPECT_EQ(tree(), before == "0 1 2 3 4" ? "0 2 1 3 4" : "");
    undo();
    EXPECT_EQ(tree(), grouped);
    // Undoing an ungroup has to bring back the name along with the id and the members.
    std::string named;
    get(*withId(inner), property::name, &named);
    EXPECT_EQ(named, name);
    undo();
    EXPECT_EQ(tree(), "0 2 1 3 4");
    undo();

    const uint32_t outer = group({ids[0], inner});
    EXPECT_EQ(tree(), "2 6(0 5(1 3)) 4");
    undo();
    EXPECT_EQ(tree(), grouped) << "all are where they were";
    undo();
    EXPECT_EQ(tree(), "2 6(0 5(1 3)) 4");
    EXPECT_TRUE(CheckObjects(call, *layer->page()));

    // 1 and 3 are all that group 5 holds, so it would be left with the new group as its one
    // member.
    group({ids[1], ids[3]});
    EXPECT_EQ(call.status, 163) << "a group keeps at least two members";
    group({ids[1], ids[4]});
    EXPECT_EQ(call.status, 163) << "they lie in different lists";
    group({ids[1]});
    EXPECT_EQ(call.status, 62);
    selectObjects(client, {ids[1]});
    select(command::cut);
    EXPECT_EQ(call.status, 163);
    EXPECT_EQ(tree(), "2 6(0 5(1 3)) 4");

    // The box gets id 7 and the group 8. With three members it can lose one, unlike the pair
    // above.
    selectObjects(client, {group({ids[2], ids[4], box(5000)})});
    EXPECT_EQ(tree(), "6(0 5(1 3)) 8(2 4 7)");
    selectObjects(client, {ids[4]});
    select(command::clear);
    EXPECT_EQ(tree(), "6(0 5(1 3)) 8(2 7)");
    undo();
    EXPECT_EQ(tree(), "6(0 5(1 3)) 8(2 4 7)");
    selectObjects(client, {8});
    select(command::ungroup);
    selectObjects(client, {7});
    select(command::clear);
    EXPECT_EQ(tree(), "6(0 5(1 3)) 2 4");

    // Copied, cleared, and back.
    selectObjects(client, {outer});
    select(command::duplicate, 100);
    // Copies get new ids, holders before members: 9 for 6, 10 for 0, 11 for 5, then 12 and 13.
    EXPECT_EQ(tree(), "6(0 5(1 3)) 2 4 9(10 11(12 13))");
    selectObjects(client, {outer});
    select(command::clear);
    EXPECT_EQ(tree(), "2 4 9(10 11(12 13))");
    // Clearing a group takes away what lies in it, however deep, and undo restores it under the
    // same ids.
    EXPECT_EQ(withId(ids[3]), nullptr);
    undo();
    EXPECT_EQ(tree(), "6(0 5(1 3)) 2 4 9(10 11(12 13))");
    EXPECT_NE(withId(ids[3]), nullptr);
}

TEST_F(GroupsTest, AreOpenedByAuthors) {
    std::vector<uint32_t> ids;
    for (int i = 0; i < 3; ++i) ids.push_back(box(i * 600));
    const uint32_t first[] = {ids[0], ids[1]};
    const auto all = DispatchSend(call, layer->record, objectMessage::groupByIds, 2, first);
    EXPECT_EQ(tree(), "3(0 1) 2");
    // editGroup takes the group's place, not its id; 0 closes the open group.
    const uint16_t place = placeOf(*withId(static_cast<uint32_t>(all)));
    const auto isSelected = [&] {
        const auto &selected = threadOf(client)->selected;
        return selected ? selected->objects : std::vector<uint32_t>();
    };
    const auto draw = [&] {
        const PagePoint corners[] = {{3000, 0}, {3500, 500}};
        CDBNEWOBJECT(call, client, objectClass::Rectangle, corners, {});
        EXPECT_EQ(call.status, 0);
    };

    selectObjects(client, {ids[2]});
    select(command::editGroup, place);
    EXPECT_TRUE(isSelected().empty());
    // Only the two members count while the group is open, not object 2 on the page.
    EXPECT_EQ(select(command::selectAll), 2);
    draw();
    EXPECT_EQ(tree(), "3(0 1 4) 2");
    // The boxes ended at 600 + 500 = 1100, so the group has grown to take in what was drawn.
    EXPECT_EQ(withId(3)->bounds.right, 3500);
    select(command::duplicate, 10);
    EXPECT_EQ(tree(), "3(0 1 4 5) 2");
    undo();
    undo();
    undo();
    EXPECT_EQ(tree(), "3(0 1 4) 2");
    selectObjects(client, {4});
    select(command::clear);
    select(command::editGroup, 0);
    undo();
    EXPECT_EQ(tree(), "3(0 1 4) 2") << "where it was, whatever is open now";
    select(command::editGroup, 0);
    // Closing leaves the group itself selected, and the next object drawn lands on the page.
    EXPECT_EQ(isSelected(), std::vector<uint32_t>{3});
    draw();
    EXPECT_EQ(tree(), "3(0 1 4) 2 6");

    // Authors are in the group whose member they select, readers' scripts are not.
    selectObjects(client, {4});
    // isAuthor is set only further down, so reporting a selected member opens nothing yet and 7
    // goes to the page. Once it is set, the same calls put 8 into the group.
    reportSelection(client);
    draw();
    EXPECT_EQ(tree(), "3(0 1 4) 2 6 7");
    instanceOf(client)->isAuthor = true;
    selectObjects(client, {4});
    reportSelection(client);
    draw();
    EXPECT_EQ(tree(), "3(0 1 4 8) 2 6 7");
    CDBVIEWBKGND(call, client);
    EXPECT_EQ(openGroup(*threadOf(client)), nullptr);
}

TEST_F(GroupsTest, NestNoDeeperThanPagesMay) {
    uint32_t deepest = box(0);
    int depth = 0;
    // Each round wraps the last group and a new box in another group, so `deepest` ends up as the
    // one around all the others. The 30 only keeps the loop finite; the limit should break it
    // earlier, with depth counting the groups made.
    for (; depth < 30; ++depth) {
        const uint32_t around = group({deepest, box(100 * depth)});
        if (!around) break;
        deepest = around;
    }
    EXPECT_EQ(call.status, 106);
    EXPECT_EQ(depth, mostGroups);
    // What comes into an open group counts as well.
    const std::string before = tree();
    select(command::editGroup, placeOf(*withId(deepest)));
    // The copy would lie inside the open group. It is mostGroups deep by itself, so that makes one
    // too many.
    selectObjects(client, {deepest});
    select(command::duplicate, 10);
    EXPECT_EQ(call.status, 106);
    EXPECT_EQ(tree(), before);
    EXPECT_TRUE(CheckObjects(call, *layer->page()));
}

TEST_F(GroupsTest, MembersKeepTheirProportions) {
    const uint32_t first = box(0), second = box(1000), third = box(301), all = group({first, second, third});
    EXPECT_EQ(onPage(withId(all)->bounds), (PageRect{0, 0, 1500, 1300}));
    set(*withId(all), property::size, 7, 5);
    // The order changes while the group is only 7 by 5. If that made the squeezed layout the new
    // reference, `third` couldn't come back to exactly 301, 301, 801, 601.
    send(*withId(all), objectMessage::reorderById, third, static_cast<uint16_t>(Reorder::before));
    set(*withId(all), property::size, 1500, 1300);
    EXPECT_EQ(onPage(withId(third)->bounds), (PageRect{301, 301, 801, 601}));
    // One that has moved by itself doesn't go back when the group is resized.
    set(*withId(third), property::position, pack(400, 400));
    set(*withId(all), property::bounds, pack(100, 100), pack(1600, 1400));
    // After its move `third` lay at 400, 400, 900, 700. The group then keeps its size and shifts
    // by 100, and so does `third`.
    EXPECT_EQ(onPage(withId(third)->bounds), (PageRect{500, 500, 1000, 800}));
    set(*withId(second), property::position, pack(3000, 0));
    EXPECT_EQ(withId(all)->bounds.right, 3500);

    const auto colors = [&] {
        std::string text;
        for (const uint32_t id : {first, second, third})
            text += std::to_string(get(*withId(id), property::fillColor)) + " ";
        return text;
    };
    set(*withId(second), property::fillColor, 5);
    // `second` was given its colour separately, so a single undo has to restore each member's own
    // value rather than one for all.
    const std::string before = colors();
    selectObjects(client, {all});
    CDBSETSELECTPROP(call, client, property::fillColor, 77);
    EXPECT_EQ(colors(), "77 77 77 ");
    const size_t changes = threadOf(client)->undo->changes.size();
    undo();
    EXPECT_EQ(colors(), before) << "each its own, at once";
    undo();
    EXPECT_EQ(colors(), "77 77 77 ");
    EXPECT_EQ(threadOf(client)->undo->changes.size(), changes);
}

// Whatever is done, undone and saved, the page is sound, and nothing stays behind in it.
TEST_F(GroupsTest, LeaveNothingBehind) {
    const auto field = [&](int i) {
        // Building stays out of the undo record, so the next undo concerns the command under test.
        const UndoSuspended building;
        PageObject &made = add(objectClass::Field, PageRect{i * 100, 0, i * 100 + 90, 500});
        const std::string name = "field " + std::to_string(i), words = "some words in " + name;
        const std::string_view title = name, characters = words;
        // Length and letter depend on i, so mixed-up scripts show in contents: field 7 gets 2 + 7
        // % 5 = 4 bytes, each an h.
        const ObjectScript script{{}, std::vector<std::byte>(2 + i % 5, std::byte('a' + i % 26))};
        EXPECT_TRUE(set(made, property::name, &title) && set(made, property::text, &characters) &&
                    set(made, property::script, &script));
        return made.id;
    };
    const auto records = [&] {
        // Clearing the low 16 bits of the page's address leads to the 64 KB boundary where its
        // arena begins.
        return Arena(reinterpret_cast<std::byte *>(reinterpret_cast<uintptr_t>(layer->record) &
                                                   ~uintptr_t{0xFFFF}))
            .records();
    };
    const uint32_t before = records() + 2; // the lists of objects and of their ids keep some room
    const auto clearAll = [&] {
        select(command::selectAll);
        select(command::clear);
        closeUndoRecord(client);
    };
    // Over 300 rounds, even one record left behind by each would stand out in the count.
    for (int i = 0; i < 300; ++i) {
        group({field(1), field(2), field(3)});
        clearAll();
    }
    EXPECT_EQ(records(), before);

    reopen("C:\\GROUPS.QVN");
    CDBVIEWPAGE(call, client, pageKind::first);
    layer = threadOf(client)->page;
    // The fixed seed gives the same random numbers in every run, so a failing step can be reached
    // again.
    std::mt19937 random(1);
    const auto allObjects = [&] {
        std::vector<PageObject *> all;
        for (const ObjectPlace place : objectsOf(call, *layer->page()))
            std::ranges::copy(withMembers(*nearRecord(layer->record, place)), std::back_inserter(all));
        return all;
    };
    const auto contents = [&] {
        std::string text = tree();
        for (PageObject *const object : allObjects()) {
            std::string name;
            ObjectScript script;
            get(*object, property::name, &name);
            get(*object, property::script, &script);
            text += "\n" + name + "|" + ::testing::PrintToString(onPage(object->bounds));
            for (const std::byte letter : script.text) text += static_cast<char>(letter);
            if (classOf(object) == objectClass::Field) text += "|" + wordsIn(*object);
        }
        // Reading may leave a status of its own, which mustn't look like the result of a command.
        call.status = 0;
        return text;
    };
    // Some that lie together: on the page, or in one of its groups.
    const auto selectSome = [&](size_t most) {
        // One holder is drawn from the page and its groups, and its list alone supplies the picks,
        // since grouping refuses objects from different lists. The choice may also come out empty.
        std::vector<const std::byte *> holders{layer->record};
        for (PageObject *const object : allObjects())
            if (classOf(object) == objectClass::Group)
                holders.push_back(reinterpret_cast<std::byte *>(object));
        std::vector<uint32_t> ids;
        for (const ObjectPlace place : objectsIn(call, holders[random() % holders.size()]))
            if (random() % 3 == 0 && ids.size() < most) ids.push_back(nearRecord(layer->record, place)->id);
        selectObjects(client, ids);
    };
    for (int i = 0; i < 12; ++i) field(i);
    std::map<uint16_t, int> done;
    for (int step = 0; step < 600; ++step) {
        constexpr uint16_t commands[] = {command::group, command::ungroup, command::clear, command::duplicate,
                                         command::transformAll};
        const uint16_t number = commands[random() % std::size(commands)];
        selectSome(number == command::ungroup ? 1 : 5);
        const std::string before = contents();
        select(number, number == command::clear ? 0 : random() % 7);
        // Kept now, because contents() sets the status back to 0.
        const bool hasFailed = call.status;
        const std::string after = contents();
        SCOPED_TRACE("step " + std::to_string(step) + ", command " + std::to_string(number));
        if (hasFailed) {
            ASSERT_EQ(after, before);
        } else if (after != before) {
            ++done[number];
            undo();
            ASSERT_EQ(contents(), before);
            // About half of the changes are done again, so later steps go on from undone and
            // redone pages alike.
            if (random() % 2) {
                undo();
                ASSERT_EQ(contents(), after);
            }
        }
        ASSERT_TRUE(CheckObjects(call, *layer->page()));
        for (PageObject *const object : allObjects()) {
            if (classOf(object) != objectClass::Group) continue;
            std::vector<uint32_t> members;
            for (const ObjectPlace place : objectsIn(call, reinterpret_cast<std::byte *>(object)))
                members.push_back(nearRecord(object, place)->id);
            selectObjects(client, members);
            // Checks the stored bounds against those of the members when they are selected
            // together.
            ASSERT_EQ(onPage(object->bounds), selectionState(*threadOf(client)).bounds);
        }
        // True at step 0 as well, so the page is saved and compared 12 times in 600 steps.
        if (step % 50 == 0) {
            const std::string saved = contents();
            reopen("C:\\GROUPS.QVN");
            CDBVIEWPAGE(call, client, pageKind::first);
            layer = threadOf(client)->page;
            ASSERT_EQ(contents(), saved);
        }
        // Past 60 objects the page is emptied; below 10 each step adds a field, so the commands
        // soon have something to work on again.
        if (allObjects().size() > 60) clearAll();
        if (allObjects().size() < 10) field(step % 20);
    }
    // A command is counted only when it changed the page, so one that kept failing would leave
    // fewer than five entries.
    EXPECT_EQ(done.size(), 5u) << "each of them has worked";
    clearAll();
    EXPECT_EQ(records(), before);
    EXPECT_EQ(get(*reinterpret_cast<PageObject *>(layer->record), property::objectCount), 0);
}

} // namespace
} // namespace engine
