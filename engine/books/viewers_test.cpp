/*
 * Tests viewers through the calls that clients use, on top of a fixture that shows a book and
 * gathers the events sent to its client. Viewers are made by a message to the book and then
 * reached by reference, and outcomes are read from the status of the shared call record. The last
 * test instead writes straight into a locked record to imitate an older book, so there the lock
 * must end before the book is reopened.
 */
#include "engine/books/viewers.h"

#include "data/commands.h"
#include "engine/clients/shown_book_test_fixture.h"
#include "engine/clients/target.h"
#include "engine/editing/selection.h"
#include "engine/resources/directory.h"
#include "engine/resources/resource_values.h"
#include "engine/resources/resources.h"
#include "engine/resources/shared_scripts.h"

namespace engine {
namespace {

class Viewers : public ShownBookTest {
protected:
    // The reference of a new viewer.
    Reference add() {
        const int64_t id = CDBSENDVALUE(call, call.book, objectMessage::newViewer);
        EXPECT_EQ(call.status, 0);
        return Reference(
            CDBCREATEGRAPHICREF(call, call.book, objectClass::Viewer, static_cast<uint32_t>(id)));
    }
    // Answers the status of this one set. The call clears it on entry, so an earlier refusal can't
    // leak into the next check.
    int set(Value viewer, uint16_t property, MessageValue value) {
        CDBSETVALUE(call, viewer, property, value);
        return call.status;
    }
};

TEST_F(Viewers, BeginWithTheUsualSettings) {
    const Reference viewer = add();
    struct {
        uint16_t property;
        int64_t value;
    } const settings[] = {{property::borderstyle, 20},
                          {property::style, 30},
                          {property::autosize, 1},
                          {property::centerClient, 1},
                          {property::hideondeactivate, 1},
                          {property::imageBuffers, 1},
                          {property::authorStatusBar, 1},
                          {property::readerStatusBar, 0},
                          {property::matcolor, 0x808080},
                          {property::captionBar, 2},
                          {property::largestSize, pack(1024, 768)}};
    // The property number is printed on failure, since one line checks the whole table.
    for (const auto &[number, value] : settings) EXPECT_EQ(get(viewer, number), value) << number;
}

TEST_F(Viewers, AcceptOnlyWhatAWindowCanHave) {
    const Reference viewer = add();
    // Image buffers are refused on both sides of the range: 3 and -1 fail, 2 is taken.
    EXPECT_EQ(set(viewer, property::imageBuffers, 3), status::numberOutOfRange);
    EXPECT_EQ(set(viewer, property::imageBuffers, -1), status::numberOutOfRange);
    EXPECT_EQ(set(viewer, property::imageBuffers, 2), 0);
    EXPECT_EQ(set(viewer, property::borderstyle, 2), status::numberOutOfRange);
    EXPECT_EQ(set(viewer, property::borderstyle, 21), 0);
    // A new viewer has 1024 by 768 as its largest size. A width of 1025 is one too many even with
    // a height of 10, while a smallest size equal to the largest is accepted.
    EXPECT_EQ(set(viewer, property::smallestSize, pack(1025, 10)), status::numberOutOfRange);
    EXPECT_EQ(set(viewer, property::smallestSize, pack(1024, 768)), 0);
    // A long name is no failure: setting 40 characters succeeds and 32 of them remain.
    ASSERT_TRUE(setName(viewer, std::string(40, 'n')));
    EXPECT_EQ(nameOf(viewer), std::string(32, 'n'));
    EXPECT_EQ(set(viewer, property::icon, nullValue.word), 0);
    EXPECT_EQ(set(viewer, property::icon, Value::integer(1).word), status::noResource);
}

TEST_F(Viewers, TellTheirWindows) {
    const Reference viewer = add(), other = add();
    // Only the first viewer gets a window here, so changes to the other one should bring no event.
    CDBREGISTERINSTWINDOW(call, client, {}, Value(viewer).word);
    // Drops what making the viewers and registering the window may have sent, so that the counts
    // below start from nothing.
    events.clear();
    set(viewer, property::autoClose, 1);
    set(viewer, property::style, 31);
    set(other, property::style, 31);
    set(viewer, property::imageBuffers, 9);
    // Four sets, two events: the other viewer has no window, and 9 image buffers are refused. The
    // assertion ends the test on a wrong count, before events are read by index.
    ASSERT_EQ(eventNumbers(), (std::vector<int>{event::viewerSetting, event::viewerSetting}));
    EXPECT_EQ(events[0].argument, 13);
    EXPECT_EQ(events[1].argument, 1);
}

TEST_F(Viewers, CanBeCleared) {
    const Reference viewer = add(), other = add();
    // Clears by way of the selection, as an editing client does: select the viewer by its id,
    // check that a viewer is what was selected, then clear.
    const auto clear = [&](Value viewer) {
        CDBSENDSELECT(call, client, data::command::addViewer, get(viewer, property::idNumber));
        EXPECT_EQ(CDBSENDSELECT(call, client, data::command::kindAt, 0), objectClass::Viewer);
        CDBSENDSELECT(call, client, data::command::clear);
        return int{call.status};
    };
    EXPECT_EQ(clear(viewer), 0);
    get(viewer, property::style);
    EXPECT_EQ(call.status, status::objectNotFound);
    EXPECT_EQ(get(other, property::style), 30);
    // The main viewer and two added ones make three; one was cleared, so two remain.
    EXPECT_EQ(get(call.book, property::windowCount), 2);
    const Reference main(CDBCREATEGRAPHICREF(call, call.book, objectClass::Viewer, 0u));
    EXPECT_EQ(clear(main), status::valueNotAllowed);
    EXPECT_EQ(get(main, property::style), 30);
}

TEST_F(Viewers, OfOlderBooksAreBroughtUpToDate) {
    uint32_t id;
    {
        // Lives in a block of its own, so that the record is released before the book is reopened.
        const Target target(call, add());
        auto *const record = reinterpret_cast<data::Viewer *>(target.record());
        // The id outlasts reopening; the reference is made anew from it and the reopened book.
        id = record->id;
        record->version = 513;
        record->options = 0xFF;
        record->bars = 0x25;
        record->style = 0x20;
        record->sharedScript.offset = 1; // there stood the default type
        // The fields were written directly, past the setters that would mark the record as
        // changed.
        OBJTOUCH(record);
    }
    reopen("C:\\OLDER.QVN");
    const Reference viewer(CDBCREATEGRAPHICREF(call, bookReference(), objectClass::Viewer, id));
    const Target target(call, viewer);
    auto *const record = reinterpret_cast<data::Viewer *>(target.record());
    const uint16_t script =
        ResourceDirectory(call, book(), resourceType::sharedScript).add("greet", ResourceBytes(size_t{50}));
    EXPECT_EQ(set(viewer, property::sharedscript,
                  resourceValue(call, {resourceType::sharedScript, script, book().number}).word),
              0);
    EXPECT_EQ(sharedScriptOf(record).id, script);
    // The old record had all eight low option bits set, yet automatic closing must read as off:
    // old bits may not be taken for newer options.
    EXPECT_EQ(get(viewer, property::autoClose), 0);
    EXPECT_EQ(record->version, 516);
    EXPECT_EQ(get(viewer, property::defaulttype), 1);
    EXPECT_EQ(get(viewer, property::captionBar), 3);
    // A version beyond the current 516 is not brought up to date but reported as damage.
    record->version = 600;
    get(viewer, property::autoClose);
    EXPECT_EQ(call.status, status::damaged);
}

} // namespace
} // namespace engine
