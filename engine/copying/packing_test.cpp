/*
 * Tests packing by saving a book and comparing streams of its pages: equal streams mean that
 * nothing was lost, while the length of the segment and the bytes of the file show that the holes
 * are gone. The fixture examines the file after each of its saves, and goOn opens the book again,
 * so that what follows comes from there. All changes are drawn from generators with fixed seeds,
 * so a failure can be repeated. Saving may move records, which is why tests keep ids or references
 * across it and look the objects up again.
 */
#include "data/commands.h"
#include "engine/copying/page_stream.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/objects/new_objects.h"
#include "engine/objects/page_test_fixture.h"
#include "engine/scripts/object_scripts.h"
#include "engine/store/examine.h"
#include "platform/dialogs.h"
#include "platform/files.h"

#include <random>

namespace engine {
namespace {

class PackingTest : public PageTest {
protected:
    static constexpr const char *path = "C:\\BOOK.QVN";

    PackingTest() { goOn(); }

    // In a file, with the first page shown.
    void goOn() {
        // Let go first, so that the fixture doesn't hold the old page while the book is opened
        // again.
        layer = {};
        reopen(path);
        CDBVIEWPAGE(call, client, pageKind::first);
        layer = threadOf(client)->page;
    }
    void save() {
        // A failing ASSERT_TRUE leaves only this function; the test that called it goes on.
        ASSERT_TRUE(CDBFILESAVE(call, client)) << int{call.status};
        for (const BookFault &fault : examineBook(call, path).faults)
            ADD_FAILURE() << fault.position << ": " << fault.sentence;
    }
    // The length in the file, not in memory. 0 means that the file has no segment with the number
    // of this page.
    uint32_t lengthOfPage() {
        for (const ExaminedSegment &segment : examineBook(call, path).segments)
            if (segment.number == layer->reference.segment) return segment.length;
        return 0;
    }
    // Searches the raw bytes, so it also finds words in places that no record uses any more. The
    // engine may still have the book open, hence the sharing mode.
    bool fileHas(std::string_view words) {
        const platform::File file = platform::_lopen(path, platform::OF_READ | platform::OF_SHARE_DENY_NONE);
        std::string bytes(static_cast<size_t>(platform::FileLength(file)), '\0');
        platform::ReadAt(file, 0, bytes.data(), bytes.size());
        platform::_lclose(file);
        return bytes.find(words) != std::string::npos;
    }

    PageObject &addSomething(std::mt19937 &random) {
        // Field stands here twice and so comes up twice as often as each of the others.
        constexpr uint16_t classes[] = {objectClass::Rectangle, objectClass::Button, objectClass::Field,
                                        objectClass::Polygon,   objectClass::Curve,  objectClass::Arc,
                                        objectClass::Field,     objectClass::Line};
        const auto left = static_cast<int>(random() % 4000), top = static_cast<int>(random() % 2000);
        PageObject &object =
            add(classes[random() % std::size(classes)], PageRect{left, top, left + 700, top + 500});
        // From 0 to 399 times the same letter, so empty texts occur as well. The answers of the
        // set calls below are not looked at, since one list of properties serves all these
        // classes.
        const std::string words(random() % 400, static_cast<char>('a' + random() % 26));
        const std::string_view view = words, price = "price";
        const std::vector<std::byte> bytes(1 + random() % 100);
        const ObjectScript script{.compiled = {},
                                  .text = std::vector<std::byte>(random() % 300, std::byte{1})};
        set(object, property::name, &view);
        set(object, property::text, &view);
        set(object, property::caption, &view);
        set(object, property::userPropertyRaw, &price, &bytes);
        set(object, property::script, &script);
        return object;
    }
    std::vector<uint32_t> ids() {
        std::vector<uint32_t> ids;
        for (const ObjectPlace place : objectsOf(call, *layer->page()))
            ids.push_back(nearRecord(layer->record, place)->id);
        return ids;
    }

    // What an author does to the objects of the page, or a script.
    void act(std::mt19937 &random) {
        const auto send = [&](uint16_t number, MessageValue a = {}) {
            CDBSENDSELECT(call, client, number, a);
        };
        const std::vector<uint32_t> known = ids();
        // May answer null: the ids were read at the start, and a handler can have removed an
        // object since. The list must not be empty, which the first branch below sees to.
        const auto pick = [&] {
            const auto found = DispatchSend(call, layer->record, objectMessage::findObject, objectKind::id,
                                            known[random() % known.size()]);
            return reinterpret_cast<PageObject *>(found);
        };
        // With fewer than 5 objects there is always a new one. Otherwise 0 to 2 make an object, 3
        // and 4 change one, and 5 to 9 work on a selection.
        const unsigned kind = random() % 10;
        if (known.size() < 5 || kind < 3) {
            const int x = static_cast<int>(random() % 4000);
            const PagePoint corners[] = {{x, 100}, {x + 500, 900}};
            CDBDEREFVALUE(CDBNEWOBJECT(call, client, random() % 2 ? objectClass::Button : objectClass::Field,
                                       corners, {}));
        } else if (kind < 5) {
            // A reference and not a pointer, because each of the calls below can run a handler
            // that saves and so moves the object.
            const Reference object(ReferenceFromObject(call, pick()));
            const std::string words(random() % 900, 'w');
            const std::string_view view = words;
            CDBSETVALUE(call, object, property::name, &view);
            CDBSETVALUE(call, object, property::visible, random() % 2);
            CDBSENDVALUE(call, object, objectMessage::click);
        } else {
            send(data::command::selectNone);
            // The same object may be picked more than once, so the selection can hold fewer than
            // three.
            for (int count = 0; count < 3; ++count)
                if (const PageObject *const object = pick()) // whoever was told may have removed it
                    send(data::command::addToSelection, int{placeOf(*object)});
            if (kind == 5) send(data::command::duplicate, 100);
            if (kind == 6) send(data::command::align, 0);
            if (kind == 7) send(data::command::reorder, 1);
            if (kind == 8) send(data::command::clear);
            // Kind 9 does nothing but undo its selection's surroundings; after 5 to 8 an undo
            // follows about half the time.
            if (kind == 9 || random() % 2) CDBSENDUNDO(call, client, data::command::undo);
        }
    }
};

TEST_F(PackingTest, PagesLoseTheirHolesAndNothingElse) {
    for (unsigned seed = 0; seed < 20; ++seed) {
        std::mt19937 random(seed);
        for (int i = 0; i < 30; ++i) addSomething(random);
        save();
        const uint32_t before = lengthOfPage();
        for (const uint32_t id : ids())
            if (random() % 2) RemoveObjects(call, *layer, {&id, 1});
        CDBSENDUNDO(call, client, data::command::closeRecord);
        const ObjectStream page = SerialWritePage(call, *layer, true);
        save();
        // This compares the page in memory after its records have moved; the same check after goOn
        // compares what was read from the file.
        EXPECT_TRUE(SerialWritePage(call, *layer, true) == page);
        // About half of the 30 objects are gone. The bound allows for uneven draws: a page of
        // 10000 bytes must come out below 7000.
        EXPECT_LT(lengthOfPage(), before * 7 / 10);
        goOn();
        EXPECT_TRUE(SerialWritePage(call, *layer, true) == page);
        // Leaves an empty page for the next seed.
        RemoveObjects(call, *layer, ids());
    }
}

// What has been deleted takes up no room, and can't be read in the file.
TEST_F(PackingTest, DeletedWordsLeaveNothing) {
    save();
    const uint32_t empty = lengthOfPage();
    // The sentence has 32 characters, so the loop stops after 563 copies, at 18016. Twenty rounds
    // of that make 360320, far more than offsets of 16 bits can reach, so the test can't get
    // through unless the room is won back.
    const std::string secret = "The secret of the seventh door. ";
    std::string words;
    while (words.size() < 18000) words += secret;
    const std::string_view all = words, few = "Nothing here.";
    for (int round = 0; round < 20; ++round) {
        const uint32_t id = add(objectClass::Field, PageRect{100, 100, 900, 900}).id;
        const auto field = [&] { // a save may have moved it
            const auto found =
                DispatchSend(call, layer->record, objectMessage::findObject, objectKind::id, id);
            return reinterpret_cast<PageObject *>(found);
        };
        ASSERT_TRUE(set(*field(), property::text, &all)) << int{call.status};
        save();
        EXPECT_TRUE(fileHas(secret));
        // In odd rounds the words go while their field lives on with a shorter text; in even
        // rounds they go together with the field.
        if (round % 2) {
            set(*field(), property::text, &few);
            save();
            EXPECT_FALSE(fileHas(secret));
        }
        RemoveObjects(call, *layer, {&id, 1});
        save();
        EXPECT_FALSE(fileHas(secret));
        // Measured against the empty page from the start, so that small remains can't add up over
        // the rounds.
        EXPECT_LT(lengthOfPage(), empty + 100);
        goOn();
    }
}

// A full page tells its user to delete objects, or to save the book under another name.
TEST_F(PackingTest, AFullPageTakesObjectsAgain) {
    // False when either the field or its text finds no room, which is what ends the loop below.
    const auto addField = [&](size_t length) {
        const PagePoint corners[] = {{100, 100}, {900, 900}};
        const Reference field(CDBNEWOBJECT(call, client, objectClass::Field, corners, {}));
        return field && setText(field, property::text, std::string(length, 'w'));
    };
    while (addField(1500)) {
    }
    EXPECT_EQ(call.status, status::recordTooLarge);
    const std::vector<uint32_t> known = ids();
    // Every second field goes, so the holes lie between fields that stay, and each is about as
    // large as one field of 1500 characters.
    for (size_t i = 0; i < known.size(); i += 2) RemoveObjects(call, *layer, {&known[i], 1});
    EXPECT_FALSE(addField(20000)) << "There are holes, but no large one.";
    goOn();
    // Half of the fields are gone, so the free part should be near 50 percent. The 20000
    // characters that were refused above must now fit, since the holes have become one.
    EXPECT_GT(DispatchGet(call, layer->record, property::percentFreeSpace), 40);
    EXPECT_TRUE(addField(20000)) << int{call.status};
}

TEST_F(PackingTest, WhatIsUndoneAfterASaveIsBackInTheBook) {
    std::mt19937 random(1);
    for (int i = 0; i < 10; ++i) addSomething(random);
    const ObjectStream page = SerialWritePage(call, *layer, true);
    CdbEnterClient(call, client, ClientKind::any);
    RemoveObjects(call, *layer, ids());
    // Packs the page while the removed objects exist only in the undo log. Undo must therefore
    // bring them back without relying on their old places.
    save();
    EXPECT_TRUE(ids().empty());
    CDBSENDUNDO(call, client, data::command::undo);
    save();
    goOn();
    EXPECT_TRUE(SerialWritePage(call, *layer, true) == page);
}

// Whoever is told something may save, in the middle of anything. The page then comes out as it does without
// that.
TEST_F(PackingTest, SavesFromEventsChangeNothing) {
    std::vector<ObjectStream> results;
    for (const bool isSaving : {false, true}) {
        int saves = 0;
        bool isBusy = false;
        instanceOf(client)->wantsObjectStates = true;
        instanceOf(client)->notify = [&](const Event &) -> int64_t {
            // A save can cause events too. The exchange lets only the outermost one save, and
            // later events find the flag cleared again.
            if (!isSaving || std::exchange(isBusy, true)) return 0;
            // With a record of its own the save leaves the status of the interrupted call alone.
            CallRecord own;
            saves += CDBFILESAVE(own, client);
            isBusy = false;
            return 0;
        };
        // The same seed in both passes, so that both draw the same actions.
        std::mt19937 random(5);
        for (int i = 0; i < 80; ++i) act(random);
        // Must hold in the second pass and fail in the first. This proves that saves really
        // happened in between, and not just that the two pages are equal.
        EXPECT_EQ(saves > 50, isSaving);
        instanceOf(client)->notify = {};
        results.push_back(SerialWritePage(call, *layer, false));
        CDBSENDUNDO(call, client, data::command::closeRecord);
        RemoveObjects(call, *layer, ids());
        // The second pass has to begin as the first did, with an empty page and the count of ids
        // set back, or the streams could differ for reasons other than the saves.
        DispatchSend(call, layer->record, objectMessage::setNextId, 0, 0);
        save();
    }
    EXPECT_TRUE(results[0] == results[1]);
}

// Or do anything else, also to the very objects that it is told about.
TEST_F(PackingTest, WhoeverIsToldMayRemoveObjects) {
    std::mt19937 random(7);
    int depth = 0;
    instanceOf(client)->wantsObjectStates = true;
    instanceOf(client)->notify = [&](const Event &) -> int64_t {
        // Two of three events are ignored. Since act() causes events itself, the depth ends the
        // nesting at two handlers within each other.
        if (depth == 2 || random() % 3) return 0;
        ++depth;
        const SavedContext saved;
        CallRecord own;
        const std::vector<uint32_t> known = ids();
        // One in eight saves; of the rest about half remove an object, if there is one, and the
        // others act. The generator is shared with the loop outside, so each draw here shifts what
        // comes later, but in the same way on each run.
        if (random() % 8 == 0)
            CDBFILESAVE(own, client);
        else if (random() % 2 && !known.empty())
            RemoveObjects(own, *layer, {&known[random() % known.size()], 1});
        else
            act(random);
        --depth;
        return 0;
    };
    for (int i = 0; i < 400; ++i) act(random);
    instanceOf(client)->notify = {};
    save();
    // No expected page is known after such a mixture. What can be asked is that the saved book has
    // no faults and gives the same page when it is read again.
    const ObjectStream page = SerialWritePage(call, *layer, true);
    goOn();
    EXPECT_TRUE(SerialWritePage(call, *layer, true) == page);
}

// Before every step by which the file changes, the program is killed, or the power fails.
TEST_F(PackingTest, AKilledSaveLeavesTheOldOrTheNewBook) {
    constexpr int pages = 60;
    std::mt19937 random(1);
    const auto showPage = [&](int position) {
        CDBVIEWPAGE(call, client, pageKind::position, position);
        layer = threadOf(client)->page;
    };
    // Shows one page after another, so `layer` is the last page afterwards.
    const auto contents = [&] {
        std::vector<ObjectStream> all;
        for (int position = 0; position < pages; ++position) {
            showPage(position);
            all.push_back(SerialWritePage(call, *layer, true));
            EXPECT_EQ(call.status, 0);
        }
        return all;
    };
    for (int position = 0; position < pages; ++position) {
        // The book has its first page already, so only positions 1 to 59 are made.
        if (position) DispatchSend(call, book().record.get(), objectMessage::newPage, 0, position);
        showPage(position);
        for (int i = 0; i < 4; ++i) addSomething(random);
    }
    save();
    const std::vector<ObjectStream> oldBook = contents();
    std::vector<ObjectStream> newBook;
    const auto open = [&] {
        EXPECT_TRUE(CDBFILEOPEN(call, client, path)) << int{call.status};
        EXPECT_TRUE(platform::takeBoxesShown().empty()); // no warning
    };
    const auto close = [&] {
        layer = {};
        CDBVIEWNONE(call, client);
        EXPECT_TRUE(CDBFILECLOSE(call, client, true));
    };
    close();
    std::vector<ObjectStream> found;
    // Each round lets the save get one step further: 0 stops it at the first step, 1 at the
    // second. The loop ends when the file holds the new book after opening; an empty newBook
    // forces the first round.
    for (int killed = 0; newBook.empty() || found != newBook; ++killed) {
        SCOPED_TRACE(killed);
        open();
        for (int position = 0; position < pages; ++position) {
            showPage(position);
            // Every round starts from the old book and makes the same changes, as the generator is
            // seeded by the position. That is why newBook needs to be collected only once.
            const std::vector<uint32_t> known = ids();
            if (position % 2) RemoveObjects(call, *layer, std::span(known).first(2));
            std::mt19937 same(static_cast<unsigned>(position));
            addSomething(same);
        }
        if (newBook.empty()) newBook = contents();
        int step = 0;
        platform::setWriteHook([&](const platform::WriteStep &) {
            platform::WriteOutcome outcome;
            outcome.end = step++ == killed;
            // Odd rounds also lose what was not yet flushed, as when the power fails; even rounds
            // only stop the program.
            outcome.dropUnflushed = outcome.end && killed % 2;
            return outcome;
        });
        const bool isSaved = CDBFILESAVE(call, client);
        // Taken away before the book is closed and opened again, so that these steps aren't cut
        // off too.
        platform::setWriteHook({});
        close();
        open();
        found = contents();
        // The old book is accepted only when the save reported failure. The new one may be there
        // even then, if the end came after the change had taken effect. A mixture of both never
        // passes.
        EXPECT_TRUE(found == newBook || (!isSaved && found == oldBook));
        close();
    }
    open();
}

} // namespace
} // namespace engine
