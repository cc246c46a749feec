#include "engine/objects/groups.h"

#include "data/commands.h"
#include "engine/books/layer_check.h"
#include "engine/copying/copies.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/objects/page_test_fixture.h"
#include "engine/store/arena.h"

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
        return call.status ? 0 : threadOf(client)->selected->objects[0];
    }
    void undo() {
        CDBSENDUNDO(call, client, command::undo);
        EXPECT_EQ(call.status, 0);
    }
    uint32_t box(int at) { return add(objectClass::Rectangle, PageRect{at, at, at + 500, at + 300}).id; }
    // What lies where, groups in brackets.
    std::string tree(const std::byte *holder = nullptr) {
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
    const std::string grouped = "0 2 5(1 3) 4";
    EXPECT_EQ(tree(), grouped);
    const std::string_view name = "inner";
    set(*withId(inner), property::name, &name);
    undo(), undo(); // the name, and again
    select(command::ungroup);
    EXPECT_EQ(tree(), before == "0 1 2 3 4" ? "0 2 1 3 4" : "");
    undo();
    EXPECT_EQ(tree(), grouped);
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

    group({ids[1], ids[3]});
    EXPECT_EQ(call.status, 163) << "a group keeps at least two members";
    group({ids[1], ids[4]});
    EXPECT_EQ(call.status, 112);
    selectObjects(client, {ids[1]});
    select(command::cut);
    EXPECT_EQ(call.status, 163);
    EXPECT_EQ(tree(), "2 6(0 5(1 3)) 4");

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
    EXPECT_EQ(tree(), "6(0 5(1 3)) 2 4 9(10 11(12 13))");
    selectObjects(client, {outer});
    select(command::clear);
    EXPECT_EQ(tree(), "2 4 9(10 11(12 13))");
    EXPECT_EQ(withId(ids[3]), nullptr);
    undo();
    EXPECT_EQ(tree(), "6(0 5(1 3)) 2 4 9(10 11(12 13))");
    EXPECT_NE(withId(ids[3]), nullptr);
}

TEST_F(GroupsTest, NestNoDeeperThanPagesMay) {
    uint32_t deepest = box(0);
    int depth = 0;
    for (; depth < 30; ++depth) {
        const uint32_t around = group({deepest, box(100 * depth)});
        if (!around) break;
        deepest = around;
    }
    EXPECT_EQ(call.status, 106);
    EXPECT_EQ(depth, mostGroups);
    EXPECT_TRUE(CheckObjects(call, *layer->page()));
}

TEST_F(GroupsTest, MembersKeepTheirProportions) {
    const uint32_t first = box(0), second = box(1000), third = box(301), all = group({first, second, third});
    EXPECT_EQ(onPage(withId(all)->bounds), (PageRect{0, 0, 1500, 1300}));
    set(*withId(all), property::size, 7, 5);
    set(*withId(all), property::size, 1500, 1300);
    EXPECT_EQ(onPage(withId(third)->bounds), (PageRect{301, 301, 801, 601}));
    // One that has moved by itself doesn't go back when the group is resized.
    set(*withId(third), property::position, pack(400, 400));
    set(*withId(all), property::bounds, pack(100, 100), pack(1600, 1400));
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
    const std::string before = colors();
    selectObjects(client, {all});
    CDBSETSELECTPROP(call, client, property::fillColor, 77);
    EXPECT_EQ(colors(), "77 77 77 ");
    undo();
    EXPECT_EQ(colors(), before) << "each its own, at once";
    undo();
    EXPECT_EQ(colors(), "77 77 77 ");
}

// Whatever is done, undone and saved, the page is sound, and nothing stays behind in it.
TEST_F(GroupsTest, LeaveNothingBehind) {
    const auto field = [&](int i) {
        PageObject &made = add(objectClass::Field, PageRect{i * 100, 0, i * 100 + 90, 500});
        const std::string_view words = "some words in a group", name = "name";
        set(made, property::text, &words);
        set(made, property::name, &name);
        return made.id;
    };
    const auto records = [&] {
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
    for (int i = 0; i < 300; ++i) {
        group({field(1), field(2), field(3)});
        clearAll();
    }
    EXPECT_EQ(records(), before);

    reopen("C:\\GROUPS.QVN");
    CDBVIEWPAGE(call, client, pageKind::first);
    layer = threadOf(client)->page;
    std::mt19937 random(1);
    for (int i = 0; i < 12; ++i) field(i);
    for (int step = 0; step < 600; ++step) {
        std::vector<uint32_t> ids;
        for (const ObjectPlace place : objectsOf(call, *layer->page()))
            if (random() % 3 == 0) ids.push_back(nearRecord(layer->record, place)->id);
        selectObjects(client, ids);
        switch (random() % 8) {
        case 0: select(command::group); break;
        case 1:
            if (!ids.empty()) selectObjects(client, {ids[0]});
            select(command::ungroup);
            break;
        case 2: select(command::clear); break;
        case 3: select(command::duplicate, 10); break;
        case 4: field(step % 20); break;
        case 5: ASSERT_TRUE(CDBFILESAVE(call, client)); break;
        default: CDBSENDUNDO(call, client, command::undo);
        }
        ASSERT_TRUE(CheckObjects(call, *layer->page())) << "step " << step;
        if (objectsOf(call, *layer->page()).size() > 40) clearAll();
    }
    clearAll();
    EXPECT_EQ(records(), before);
    EXPECT_EQ(get(*reinterpret_cast<PageObject *>(layer->record), property::objectCount), 0);
}

} // namespace
} // namespace engine
