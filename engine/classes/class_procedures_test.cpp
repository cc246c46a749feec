/*
 * Checks how messages and properties reach the tables of a class and those of its bases, and how a
 * book keeps the ids of its classes. The fixture hangs lampClass on the row of Rectangle and makes
 * one lamp on the shown page; what lampClass leaves open goes on to lampBase and then to
 * userClass. The last test leaves the lamp aside: it opens the book anew, writes bad ids and links
 * into the locked registry, and loads it again after each.
 */
#include "engine/classes/class_registry.h"
#include "engine/classes/near_text.h"
#include "engine/clients/shown_book_test_fixture.h"

namespace engine {
namespace {

// A lamp has a level from 0 to 3, and a label.
struct Lamp {
    data::Stored<uint32_t> id;
    Near<void> label;
    uint8_t flags; // bits 0-1 level, 2 broken
};

std::string_view label(const Lamp &lamp) {
    return nearText(&lamp, lamp.label);
}
bool setLabel(Request<Lamp> lamp, std::string_view text) {
    return setNearText(lamp.call, lamp.record, lamp->label, text);
}
// False without a status means that nothing changed, so setting the same level twice marks the
// book once. A level above 3 fails before anything is written.
bool setLevel(Request<Lamp> lamp, uint16_t level) {
    if (level > 3) return lamp.fail(status::numberOutOfRange);
    if ((lamp->flags & 3) == level) return false;
    // Bit 2 stays as it is: flags 6 with level 3 gives 4 | 3 = 7.
    lamp->flags = static_cast<uint8_t>((lamp->flags & ~3) | level);
    return true;
}
int level(const Lamp &lamp) {
    return lamp.flags & 3;
}
// Sets the level through the property and not in the flags, so that the range check of setLevel
// holds here, too. The result is read back: level 2 and by 1 give 3, but from level 3 it stays 3,
// as 4 is refused.
int brighten(Request<Lamp> lamp, int by, const Rect *room) {
    if (!room) return static_cast<int>(lamp.passOn()); // the base class knows what a lamp without a room does
    DispatchSet(lamp.call, lamp.record, property::highlight, level(*lamp) + by);
    return level(*lamp);
}
int answerByBase(const std::byte &, int by) {
    return -by;
}

constexpr MessageAnswer baseMessages[] = {answer<objectMessage::moveBy, answerByBase>};
constinit const ClassProcedures lampBase{&userClass, baseMessages, {}};

constexpr MessageAnswer messages[] = {answer<objectMessage::moveBy, brighten>};
constexpr PropertyAccess properties[] = {
    has<property::caption, label, setLabel>,
    has<property::highlight, level, setLevel>,
    has<property::idNumber, &Lamp::id>,
    bits<property::invert, &Lamp::flags, 2>,
};
constinit const ClassProcedures lampClass{&lampBase, messages, properties};

class Classes : public ShownBookTest {
protected:
    // A lamp on the page that is shown. Its class takes the place of one that the book knows.
    Classes() {
        row().procedures = &lampClass;
        const Near<void> place =
            OBJNEWNEAR(call, context().page->record, sizeof(Lamp), objectClass::Rectangle);
        lamp = reinterpret_cast<Lamp *>(nearRecord(context().page->record, place.offset, sizeof(Lamp)));
        // Without this, the first changed() of a test could be true because the lamp was made,
        // even if the set before it did nothing.
        ObjFileClearChanged(call, book().file);
    }
    // The table gives its rows as const; the tests write to this one to swap or drop its
    // procedures.
    ClassRow &row() { return const_cast<ClassRow &>(*book().classes->row(objectClass::Rectangle)); }
    // Reads the mark and takes it back, so each call tells of what happened since the one before.
    // Its own call record leaves the status of the tested call alone.
    bool changed() {
        CallRecord own;
        const bool was = ObjFileInfo(own, book().file).changed;
        ObjFileClearChanged(own, book().file);
        return was;
    }

    Lamp *lamp;
};

TEST_F(Classes, AnswerThroughTheirTables) {
    EXPECT_EQ(DispatchSend(call, lamp, objectMessage::classId), objectClass::Rectangle);

    const std::string_view text = "Hall";
    std::string read;
    DispatchSet(call, lamp, property::caption, &text);
    EXPECT_TRUE(changed());
    EXPECT_EQ(DispatchGet(call, lamp, property::caption, &read), 4);
    EXPECT_EQ(read, "Hall");
    EXPECT_EQ(DispatchGet(call, lamp, property::caption), 4); // only how long it is

    EXPECT_EQ(DispatchSet(call, lamp, property::highlight, 2), 1);
    EXPECT_TRUE(changed());
    // Neither the same level again nor one out of range may mark the book; the check of changed()
    // below covers both.
    DispatchSet(call, lamp, property::highlight, 2);
    DispatchSet(call, lamp, property::highlight, 4);
    EXPECT_EQ(call.status, 56);
    EXPECT_FALSE(changed());
    DispatchSet(call, lamp, property::invert, true);
    EXPECT_EQ(lamp->flags, 6);
    EXPECT_EQ(DispatchGet(call, lamp, property::invert), 1);

    const Rect room;
    // brighten goes from 2 to 3 here. Without a room the message passes on to answerByBase, which
    // gives -1.
    EXPECT_EQ(DispatchSend(call, lamp, objectMessage::moveBy, 1, &room), 3);
    EXPECT_EQ(DispatchSend(call, lamp, objectMessage::moveBy, 1), -1);
}

TEST_F(Classes, LeaveTheRestToTheirBases) {
    EXPECT_EQ(DispatchSend(call, lamp, objectMessage::reorder), 0);
    EXPECT_EQ(call.status, 0);
    for (const DispatchMode mode : {DispatchMode::get, DispatchMode::set}) {
        Dispatch(call, lamp, mode, property::scroll, 1);
        EXPECT_EQ(call.status, 127);
    }
    DispatchSet(call, lamp, property::idNumber, 5); // can only be read
    EXPECT_EQ(call.status, 127);

    EXPECT_EQ(shown(Value(static_cast<uint32_t>(DispatchGet(call, lamp, property::object)))), "Rectangle");
    // Without procedures the row answers 0 and no error, even for a property that the lamp had.
    row().procedures = nullptr;
    EXPECT_EQ(DispatchGet(call, lamp, property::idNumber), 0);
    EXPECT_EQ(call.status, 0);
}

TEST_F(Classes, KeepTheirIdsInTheBook) {
    reopen("C:\\BOOK.QVN");
    ASSERT_TRUE(book().classes);
    // Ids are handed out from 58 on, past those that are taken.
    EXPECT_EQ(book().classes->find("*qvxbase*")->id, 60);
    EXPECT_EQ(book().classes->find("combobox")->id, objectClass::ComboBox);
    EXPECT_EQ(book().classes->row(61), nullptr);
    EXPECT_FALSE(CDBFILESTATUS(call, client).changed);

    // The registry of another book may name anything.
    const ObjRef place(OBJGETHDRLONG(call, book().file, offsetof(data::BookHeaderArea, classRegistry)));
    const Locked<data::ClassRegistry> registry(call, book().file, place);
    auto &first = *nearRecord(registry.get(), registry->first);
    const auto load = [&] {
        ClassBindingLoad(call, book());
        return int{call.status};
    };
    const auto root = [&] {
        for (Near<data::ClassEntry> next = registry->first;; next = nearRecord(registry.get(), next)->next)
            if (nearRecord(registry.get(), next)->id == 60) return nearRecord(registry.get(), next);
    }();
    // enterBuiltIn takes a handed-out id only from 58 to 189, and only while its row is free.
    root->id = objectClass::Page; // which is taken
    EXPECT_EQ(load(), status::damaged);
    root->id = 60;
    EXPECT_EQ(load(), 0);
    // The entry now follows itself. find gives up after 190 entries, one more than the highest id,
    // instead of going round for ever.
    first.next = registry->first; // a chain without an end
    EXPECT_EQ(load(), status::damaged);
    first.next = Near<data::ClassEntry>(65000);
    EXPECT_EQ(load(), status::damaged);
    EXPECT_FALSE(book().classes);
}

} // namespace
} // namespace engine
