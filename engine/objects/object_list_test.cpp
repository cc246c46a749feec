/*
 * Sends messages to the record of a page and compares the ids, counts and statuses that come back.
 * The fixture adds objects in three steps, which are to allocate the record beside the page,
 * number it and insert it into the list. The tests then fill a page, move objects within the
 * order, look up and remove them, and enumerate them while the visitor takes objects or the page
 * itself away. Ids count up from 0 on a new page, so an id is also the position of the object in
 * the vector a test keeps.
 */
#include "engine/objects/object_list.h"

#include "data/lookup.h"
#include "engine/clients/shown_book_test_fixture.h"

namespace engine {
namespace {

class ObjectLists : public ShownBookTest {
protected:
    // Puts a new object to the front; its id is its name here.
    ObjectPlace add(uint16_t classId = objectClass::Rectangle) {
        const auto id = static_cast<uint32_t>(send(objectMessage::nextId));
        // The size comes from the table of classes, so the same helper makes rectangles, buttons
        // and fields. The place is an offset within the segment of the page, not a pointer.
        const ObjectPlace place(OBJNEWNEAR(call, layer(),
                                           data::find(data::classes, &data::ObjectClass::id, classId)->size,
                                           classId)
                                    .offset);
        nearRecord(layer(), place)->id = id;
        // With UINT16_MAX as the position the object lands at the front end: five calls give "0 1
        // 2 3 4 ", read from back to front.
        send(objectMessage::insertObject, UINT16_MAX, uint16_t{place.offset});
        EXPECT_EQ(call.status, 0);
        return place;
    }
    std::byte *layer() { return layerBehind(call.page)->record; }
    int64_t send(uint16_t message, MessageValue a = {}, MessageValue b = {}) {
        return DispatchSend(call, layer(), message, a, b);
    }
    // The ids from back to front.
    std::string order() {
        std::vector<ObjectId> ids;
        DispatchGet(call, layer(), property::objects, &ids);
        std::string text;
        for (const ObjectId &object : ids) text += std::to_string(object.id) + " ";
        return text;
    }
};

// A page has 64 KB, a rectangle takes 44 bytes and 8 more in the two lists.
TEST_F(ObjectLists, LeaveTheRoomOfAPageToItsObjects) {
    int count = 0;
    // At 52 bytes an object, 65536 bytes hold 1260 at most, so 2000 rounds are never used up. 1100
    // objects take 57200 bytes, which leaves about 8 KB for everything else on the page.
    for (; count < 2000; ++count) {
        const Near<void> place = OBJNEWNEAR(call, layer(), sizeof(data::Rectangle), objectClass::Rectangle);
        // The page may be full at the record itself or at its entries in the lists. Both ways out
        // must leave the same status.
        if (!place) break;
        nearRecord(layer(), ObjectPlace(place.offset))->id =
            static_cast<uint32_t>(send(objectMessage::nextId));
        send(objectMessage::insertObject, UINT16_MAX, uint16_t{place.offset});
        if (call.status) break;
    }
    EXPECT_EQ(call.status, status::recordTooLarge);
    EXPECT_GT(count, 1100);
}

TEST_F(ObjectLists, KeepTheirOrder) {
    std::vector<uint16_t> objects;
    for (int i = 0; i < 5; ++i) objects.push_back(add().offset);
    // Each row starts from the order that the row before has left, so rows cannot be moved or
    // dropped singly. The third one takes 1 out of "4 1 2 3 0 " and puts it directly after its
    // reference 0. A reference of -1 means none.
    struct {
        int object, reference;
        Reorder mode;
        const char *order;
    } const moves[] = {
        {0, -1, Reorder::behind, "1 2 3 4 0 "}, // to the front
        {4, -1, Reorder::before, "4 1 2 3 0 "}, // to the back
        {1, 0, Reorder::behind, "4 2 3 1 0 "},   {1, 4, Reorder::before, "4 1 2 3 0 "},
        {1, 2, Reorder::forward, "4 1 2 3 0 "}, // the next one is the reference
        {1, -1, Reorder::forward, "4 2 1 3 0 "}, {0, -1, Reorder::forward, "4 2 1 3 0 "},
        {1, -1, Reorder::back, "4 1 2 3 0 "},    {4, -1, Reorder::back, "4 1 2 3 0 "},
    };
    for (const auto &[object, reference, mode, expected] : moves) {
        // The reference travels in the low half and the object to be moved in the high half.
        send(objectMessage::reorder, pack(reference < 0 ? 0 : objects[reference], objects[object]),
             static_cast<int>(mode));
        EXPECT_EQ(order(), expected);
    }
    // An index beyond the end means the front: 4 goes from the first to the last place.
    send(objectMessage::moveToIndex, objects[4], 1000);
    EXPECT_EQ(order(), "1 2 3 0 4 ");
    // Indexes count from 0 at the back, so in "1 2 3 0 4 " object 0 has 3, and 2 with its index 1
    // lies before it.
    EXPECT_EQ(send(objectMessage::indexOf, objects[0]), 3);
    EXPECT_TRUE(send(objectMessage::isBefore, objects[2], objects[0]));

    ObjectOrder before;
    send(objectMessage::orderSnapshot, &before);
    send(objectMessage::reorderById, 1, static_cast<int>(Reorder::behind));
    EXPECT_EQ(order(), "2 3 0 4 1 ");
    send(objectMessage::restoreOrder, &before);
    EXPECT_EQ(order(), "1 2 3 0 4 ");
    // Only the ids 0 to 4 have been given out.
    send(objectMessage::reorderById, 17, static_cast<int>(Reorder::behind));
    EXPECT_EQ(call.status, status::objectNotFound);
}

TEST_F(ObjectLists, FindWhatIsThereAndForgetWhatIsNot) {
    EXPECT_EQ(send(objectMessage::findObject, objectKind::index, 0), 0);
    std::vector<ObjectPlace> objects;
    // Each third object, beginning with the first, is a button: 100 buttons and 200 rectangles.
    for (int i = 0; i < 300; ++i)
        objects.push_back(add(i % 3 ? objectClass::Rectangle : objectClass::Button));
    EXPECT_EQ(send(objectMessage::countOfClass, -1), 300);
    EXPECT_EQ(send(objectMessage::countOfClass, 0), 200);
    EXPECT_EQ(get(call.page, property::buttonCount), 100);
    EXPECT_EQ(send(objectMessage::idOf, objectKind::index, 1000), 299); // the last one

    // The objects with even ids go, 150 of them, so that 4 must be missing and 5 must still be
    // found.
    for (size_t i = 0; i < objects.size(); i += 2)
        send(objectMessage::removeObject, uint16_t{objects[i].offset});
    EXPECT_EQ(send(objectMessage::count), 150);
    EXPECT_EQ(send(objectMessage::findObject, objectKind::id, 4), 0);
    EXPECT_NE(send(objectMessage::findObject, objectKind::id, 5), 0);
    // 0 is also the index of the object at the back, so only the status tells that this one is not
    // in the list.
    EXPECT_EQ(send(objectMessage::indexOf, uint16_t{objects[0].offset}), 0);
    EXPECT_EQ(call.status, status::notInList);

    send(objectMessage::setNextId, {}, UINT32_MAX - 1);
    // UINT32_MAX - 1 is the last id given out; the next request fails and does not start again at
    // 0.
    EXPECT_EQ(send(objectMessage::nextId), UINT32_MAX - 1);
    send(objectMessage::nextId);
    EXPECT_EQ(call.status, status::idsUsedUp);
}

TEST_F(ObjectLists, AreVisitedWhileTheyChange) {
    std::vector<ObjectPlace> objects;
    for (int i = 0; i < 6; ++i) objects.push_back(add());
    std::string seen;
    ObjectVisitor visitor = [&](std::byte *, uint32_t id, uint16_t) {
        seen += std::to_string(id) + " ";
        // Objects 0 and 2 each remove the one that would come next, so 1 and 3 are never visited.
        // 4 stops the walk with true, and 5 is not reached.
        if (id < 3) send(objectMessage::removeObject, uint16_t{objects[id + 1].offset});
        return id == 4;
    };
    EXPECT_EQ(send(objectMessage::enumerate, &visitor), 1);
    EXPECT_EQ(seen, "0 2 4 ");

    // The page itself goes.
    addPage(1);
    visitor = [&](std::byte *, uint32_t, uint16_t) {
        // The visitor deletes the page whose list is being walked. The walk has to end with 0, as
        // if nobody had stopped it, without reading the page again.
        CDBSENDVALUE(call, call.book, objectMessage::deletePage, 0);
        return false;
    };
    EXPECT_EQ(CDBSENDVALUE(call, call.page, objectMessage::enumerate, &visitor), 0);
    EXPECT_EQ(get(call.book, property::pageCount), 1);
    CDBSENDVALUE(call, call.page, objectMessage::count);
    EXPECT_EQ(call.status, status::objectNotFound);
}

} // namespace
} // namespace engine
