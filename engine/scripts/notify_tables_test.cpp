/*
 * Checks the notify tables on the shown page of a test book: they must follow changes of scripts,
 * of object order and of the objects present, and must grow correctly when the stored capacities
 * are wrong. A helper builds compiled scripts byte by byte, add() puts a rectangle with such a
 * script on the page, and heardBy() turns the lookup's answer into a string of ids to compare.
 */
#include "engine/scripts/notify_tables.h"

#include "data/lookup.h"
#include "engine/clients/shown_book_test_fixture.h"
#include "engine/objects/object_list.h"
#include "engine/scripts/object_scripts.h"

namespace engine {
namespace {

struct Handler {
    uint8_t kind;
    std::string name;
};

// A compiled script whose handlers do nothing.
ObjectScript scriptWith(const std::vector<Handler> &handlers) {
    // The block is a header, then the handler count with one entry each, then the code: for each
    // handler an image followed by its name.
    std::string table, code;
    const auto append = [](std::string &to, const auto &record) {
        to.append(reinterpret_cast<const char *>(&record), sizeof record);
    };
    append(table, static_cast<uint16_t>(handlers.size()));
    for (const Handler &handler : handlers) {
        // The code's size before the image is added is the image's offset from the start of the
        // code: 0 for the first one.
        append(table, data::HandlerEntry{data::nameHash(handler.name), static_cast<uint16_t>(code.size())});
        append(code, data::HandlerImage{.kind = handler.kind, .nameOffset = sizeof(data::HandlerImage)});
        code += handler.name + '\0';
    }
    std::string block;
    append(block, data::CompiledScript{.version = 549,
                                       .tableOffset = sizeof(data::CompiledScript),
                                       .codeOffset =
                                           static_cast<uint16_t>(sizeof(data::CompiledScript) + table.size()),
                                       .notify = 1});
    block += table + code;
    const auto bytes = std::as_bytes(std::span(block));
    return {.compiled = {bytes.begin(), bytes.end()}, .text = {std::byte('x')}};
}

class NotifyTables : public ShownBookTest {
protected:
    data::Page &shownPage() { return *context().page->page(); }

    // A rectangle on the page; answers its record.
    std::byte *add(const std::vector<Handler> &handlers) {
        data::Page &page = shownPage();
        const Near<void> place = OBJNEWNEAR(call, &page, sizeof(data::Rectangle), objectClass::Rectangle);
        auto *const object = nearRecord(&page, place.offset, sizeof(data::Rectangle));
        // Each object gets the page's next id; in the first test they count up from 0, so the
        // expected strings can name them.
        reinterpret_cast<data::PageObject *>(object)->id =
            static_cast<uint32_t>(DispatchSend(call, &page, objectMessage::nextId));
        EXPECT_TRUE(SetObjectScript(call, object, scriptWith(handlers)));
        DispatchSend(call, &page, objectMessage::insertObject, 1000, uint16_t{place.offset});
        EXPECT_EQ(call.status, 0);
        return object;
    }
    // The ids of those who hear of a message, before or after it.
    std::string heardBy(uint8_t kind, std::string_view name) {
        std::string ids;
        for (const data::NotifyItem &item :
             notifiedObjects(call, shownPage(), {.hash = data::nameHash(name), .kind = kind, .name = name}))
            ids += std::to_string(item.id) + ' ';
        return ids;
    }
};

TEST_F(NotifyTables, FollowScriptsAndObjects) {
    using namespace handlerKind;
    std::byte *const first =
        add({{notifyBefore, "buttonClick"}, {send, "buttonClick"}, {notifyAfter, "enterPage"}});
    // Nine objects share one name and the table gets nine names, so both kinds of array outgrow 4
    // and then 8 places.
    for (int i = 0; i < 8; ++i)
        add({{notifyBefore, "ButtonClick"}, {notifyBefore, "extra" + std::to_string(i)}});
    EXPECT_EQ(heardBy(notifyBefore, "BUTTONCLICK"), "0 1 2 3 4 5 6 7 8 ");
    EXPECT_EQ(heardBy(notifyAfter, "enterPage"), "0 ");
    EXPECT_EQ(heardBy(notifyAfter, "buttonClick"), "");
    EXPECT_EQ(shown(Value(static_cast<uint32_t>(DispatchGet(call, first, property::notifybeforemessages)))),
              "buttonClick");

    EXPECT_TRUE(SetObjectScript(call, first, scriptWith({{notifyBefore, "enterPage"}})));
    EXPECT_EQ(heardBy(notifyBefore, "buttonClick"), "1 2 3 4 5 6 7 8 ");
    EXPECT_EQ(heardBy(notifyBefore, "enterPage"), "0 ");
    // The first object had the only handler of this kind, so the whole table is freed.
    EXPECT_FALSE(shownPage().notifyAfter);

    // They hear of it from the back to the front.
    const uint16_t third = objectsOf(call, shownPage())[2].offset;
    // Index 100 is beyond the nine objects, so object 2 goes last; the rebuild enters the objects
    // in their new order, which puts 2 behind 8.
    DispatchSend(call, &shownPage(), objectMessage::moveToIndex, third, 100);
    EXPECT_TRUE(rebuildNotifyTables(call, shownPage()));
    EXPECT_EQ(heardBy(notifyBefore, "buttonClick"), "1 3 4 5 6 7 8 2 ");

    for (int i = 0; i < 9; ++i)
        DispatchSend(call, &shownPage(), objectMessage::removeObject,
                     uint16_t{objectsOf(call, shownPage()).front().offset});
    EXPECT_FALSE(shownPage().notifyBefore);
}

TEST_F(NotifyTables, GrowWhateverRoomTheyClaimToHave) {
    using namespace handlerKind;
    // 0 makes each array look full, and 0x1FFF, the largest count that the mask lets through,
    // makes it look almost empty. The names differ between the rounds, so their objects are
    // counted apart.
    for (const uint16_t claimed : {0, 0x1FFF}) {
        SCOPED_TRACE(claimed);
        const std::string name = "first" + std::to_string(claimed);
        add({{notifyBefore, name}});
        data::NotifyTable &table = *nearRecord(&shownPage(), shownPage().notifyBefore);
        for (const data::NotifySlot &slot : table.slots(table.count))
            nearRecord(&shownPage(), slot.entry)->capacity = claimed;
        table.capacity = claimed;
        reopen("C:\\DAMAGED.QVN");
        CDBVIEWPAGE(call, client, pageKind::first);
        for (int i = 0; i < 9; ++i) add({{notifyBefore, name}, {notifyBefore, name + std::to_string(i)}});
        // One object from before the reopening and nine from after it have the name; heardBy puts
        // a space behind each id, so spaces count objects.
        EXPECT_EQ(std::ranges::count(heardBy(notifyBefore, name), ' '), 10);
        EXPECT_EQ(std::ranges::count(heardBy(notifyBefore, name + "8"), ' '), 1);
    }
}

} // namespace
} // namespace engine
