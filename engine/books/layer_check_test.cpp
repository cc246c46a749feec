/*
 * Builds one sound page, then spoils one field at a time and expects the check to refuse it, with
 * a few harmless changes that must pass. Each change is undone before the next. At the end the
 * damage stays in the page, and viewing it after the book is reopened has to fail with the same
 * status.
 */
#include "engine/books/layer_check.h"

#include "engine/objects/page_test_fixture.h"

namespace engine {
namespace {

// A page with a rectangle, and a group that holds another one.
class LayerCheck : public PageTest {
protected:
    template<class Record>
    Record &make(uint16_t classId) {
        const Near<void> place = OBJNEWNEAR(call, layer->record, sizeof(Record), classId);
        return *nearRecord(layer->record, Near<Record>(place.offset));
    }
    uint16_t placeOf(const void *record) { return OBJOPTOOH(call, record).offset; }

    // With another value in a field of the page's records.
    template<class Field>
    int statusWith(Field &field, int value) {
        const Field before = field;
        field = Field(static_cast<uint16_t>(value));
        CheckObjects(call, *layer->page());
        field = before;
        return call.status;
    }
};

TEST_F(LayerCheck, RefusesPagesWhoseListsLeadAstray) {
    PageObject &single = add(objectClass::Rectangle, PageRect{0, 0, 300, 300});
    auto &inGroup = make<data::Rectangle>(objectClass::Rectangle);
    auto &member = make<data::GroupMember>(0);
    auto &group = make<data::Group>(objectClass::Group);
    member.object.offset = placeOf(&inGroup);
    group.members.offset = placeOf(&member);
    group.memberCount = 1;
    for (PageObject *const object : {static_cast<PageObject *>(&inGroup), static_cast<PageObject *>(&group)})
        object->id = static_cast<uint32_t>(DispatchSend(call, layer->record, objectMessage::nextId));
    // Only the group goes into the page's list. The inner rectangle is reached through the group's
    // member alone, since an object may lie in one place only.
    DispatchSend(call, layer->record, objectMessage::insertObject, 1, placeOf(&group));
    ASSERT_TRUE(CheckObjects(call, *layer->page())) << int{call.status};

    data::ObjectTable &table = *nearRecord(layer->record, layer->page()->objects);
    ObjectPlace &first = objectsOf(call, *layer->page())[0];
    constexpr int nowhere = 0xFFF0;
    EXPECT_EQ(statusWith(first, nowhere), status::damaged);
    EXPECT_EQ(statusWith(first, placeOf(&group)), status::damaged) << "twice in the list";
    EXPECT_EQ(statusWith(first, placeOf(layer->record)), status::damaged) << "the page in itself";
    EXPECT_EQ(statusWith(table.count, table.capacity + 1), status::damaged);
    EXPECT_EQ(statusWith(group.memberCount, 1000), status::damaged);
    EXPECT_EQ(statusWith(member.object, placeOf(&single)), status::damaged) << "on the page and in a group";
    // The value it has already: the page still passes, so the refusals above came from the changed
    // fields and each was put back.
    EXPECT_EQ(statusWith(member.object, placeOf(&inGroup)), 0);
    // The class id stands in the two bytes in front of the record, so index -1 from its start
    // reaches it.
    auto &classId = reinterpret_cast<data::Stored<uint16_t> *>(&single)[-1];
    EXPECT_EQ(statusWith(classId, objectClass::Picture), status::damaged)
        << "its record is too short for that";
    EXPECT_EQ(statusWith(classId, 0), status::damaged);
    EXPECT_EQ(statusWith(classId, objectClass::Ellipse), 0);

    member.object.offset = placeOf(&group); // in itself
    OBJTOUCH(layer->record);
    // LayerLoad returns at once while a record is in memory, so the page has to be let go before
    // the damage can be met on loading.
    layer = {};
    reopen("C:\\DAMAGED.QVN");
    EXPECT_FALSE(CDBVIEWPAGE(call, client, pageKind::first));
    EXPECT_EQ(call.status, status::damaged);
}

} // namespace
} // namespace engine
