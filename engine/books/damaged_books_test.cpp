// A book comes from anywhere. Whatever its bytes are, it opens and works, or a call leaves a status.
#include "engine/books/book_pages.h"
#include "engine/books/viewers.h"
#include "engine/classes/class_registry.h"
#include "engine/classes/id_table.h"
#include "engine/clients/shown_book_test_fixture.h"
#include "engine/clients/target.h"
#include "engine/objects/object_list.h"
#include "engine/resources/directory.h"
#include "engine/scripts/object_scripts.h"
#include "engine/text/formats.h"
#include "platform/dialogs.h"
#include "platform/files.h"

#include <random>

namespace engine {
namespace {

using Bytes = std::vector<std::byte>;

// Tests damage a book in two ways. The broad one fills a book with makeBook, changes its bytes at
// random with damage, and lets use work with whatever still opens. The narrow one closes the book,
// changes one known record with damageRecord, and checks after opening what has become of it.
class DamagedBooks : public ShownBookTest {
protected:
    // A rectangle with some of everything that an object can have.
    void addObject(Value page, int number) {
        const Target target(call, page);
        // The page hands out the number, and the object carries it before insertObject puts it in
        // the page.
        const auto id = DispatchSend(call, target.record(), objectMessage::nextId);
        const Near<void> place =
            OBJNEWNEAR(call, target.record(), sizeof(data::Rectangle), objectClass::Rectangle);
        auto *const object = nearRecord(target.record(), ObjectPlace(place.offset));
        object->id = static_cast<uint32_t>(id);
        DispatchSend(call, target.record(), objectMessage::insertObject, 0xFFFF, uint16_t{place.offset});
        ASSERT_EQ(call.status, 0);
        decorate(object, number);
    }
    void decorate(void *object, int number) {
        const std::string_view name = "colour";
        // The number sets the lengths, so that records of many sizes lie in the book. Object 2 of
        // page 11 has number 1102: its text gets 1102 characters and the first part of its script
        // 202 bytes, as 1102 % 900 is 202.
        DispatchSet(call, object, property::userProperty, &name,
                    text(std::string(static_cast<size_t>(number) % 1500, 'x')).word);
        const ObjectScript script{Bytes(static_cast<size_t>(number) % 900), Bytes(600)};
        DispatchSet(call, object, property::script, &script);
        EXPECT_EQ(call.status, 0);
    }

    void makeBook(std::string_view path) {
        for (int i = 0; i < 12; ++i) {
            // Pages 0, 3, 6 and 9 are given noValue, the other eight share the background of the
            // fixture. So the book has pages with a common background beside others.
            const Reference page = addPage(i, i % 3 ? call.background : noValue);
            setName(page, "Page " + std::to_string(i));
            for (int object = 0; object < 3; ++object) addObject(page, i * 100 + object);
            const Target target(call, page);
            decorate(target.record(), i * 200);
        }
        setText(call.book, property::caption, "A book");
        ASSERT_TRUE(CDBFILESAVEAS(call, client, path));
    }

    // Changes bytes, or puts words in the place of others nearby, which are often numbers of the same kind.
    static void damage(Bytes &bytes, std::mt19937 &random, unsigned times) {
        // The margin keeps both the place and the source of a copy within the bytes. With 10000
        // bytes, at runs from 200 to 9798, and a copied word begins at most 199 further on, so it
        // ends at 9998. The first 200 bytes stay as they are. There must be more than 401 bytes,
        // or the modulus is zero or wraps around.
        constexpr size_t near = 200;
        while (times-- > 0) {
            const size_t at = near + random() % (bytes.size() - 2 * near - 1);
            if (random() % 2)
                bytes[at] = std::byte(random());
            else
                std::copy_n(&bytes[at - near + random() % (2 * near)], 2, &bytes[at]);
        }
    }

    // Changes a record in the file of a book that is closed.
    template<class Record>
    void damageRecord(ObjRef place, const std::function<void(Record &)> &change) {
        // The book must be closed, because this opens its file as a plain store, past the checks
        // of CDBFILEOPEN. Callers name Record themselves, since a lambda gives std::function
        // nothing to deduce it from.
        const StoreFile file = OBJFILEOPEN(call, currentBookType, "C:\\DAMAGED.QVN");
        {
            const Locked<Record> record(call, file, place);
            ASSERT_TRUE(record);
            change(*record);
            // Marks the record after the change. The block then ends the lock, before the store
            // file is saved.
            OBJTOUCH(record.get());
        }
        ASSERT_TRUE(saveStoreFile(call, file));
        OBJFILECLOSE(call, file, true);
    }

    // Uses all of a book, and changes it in all ways.
    void use(Client visitor, std::mt19937 &random) {
        // Works on a copy of the call record, so the failures that a damaged book brings about
        // here don't show in the call.status of the test. Nothing checks the results: it is enough
        // that each call comes back.
        CallRecord own = call;
        const Reference book(CDBCREATEBOOKREF(own, {}, visitor));
        // The count comes from the damaged book and may be huge, so 20 is the limit. It isn't read
        // again, though pages come and go in the loop.
        const auto count = std::min<int64_t>(CDBGETVALUE(own, book, property::pageCount), 20);
        for (const uint16_t property : {property::caption, property::customcolors, property::stamp,
                                        property::script, property::password, property::windowCount})
            CDBGETVALUE(own, book, property, {}, 1);
        const MemberVisitor seeAll = [](const MemberDetails &) { return true; };
        const PageEnumeration withNames{true, 1};
        for (const uint16_t message :
             {objectMessage::enumeratePages, objectMessage::enumeratePagesOfBackground,
              objectMessage::enumerateBackgrounds, objectMessage::enumerateViewers})
            CDBSENDVALUE(own, book, message, &seeAll, &withNames);

        for (int position = 0; position < count; ++position) {
            CDBVIEWPAGE(own, visitor, pageKind::position, position);
            const Reference page(CDBCREATEPAGEREF(own, book, pageKind::position, position));
            // A position may be past the end after pages were deleted, or its page may be too
            // damaged to open.
            if (!page) continue;
            const ObjectVisitor look = [&](std::byte *object, uint32_t, uint16_t) {
                const std::string_view name = "colour";
                for (const uint16_t property :
                     {property::userproperties, property::script, property::object, property::handlerList})
                    DispatchGet(own, object, property);
                DispatchGet(own, object, property::userProperty, &name);
                return false;
            };
            CDBSENDVALUE(own, page, objectMessage::enumerate, &look);
            for (const uint16_t property :
                 {property::name, property::objects, property::size, property::objectCount, property::script,
                  property::userproperties, property::percentFreeSpace})
                CDBGETVALUE(own, page, property);
            // makeBook has named pages 0 to 11, so numbers 12 and 13 also try a name that it
            // didn't give.
            const std::string name = "Page " + std::to_string(random() % 14);
            const std::string_view view = name;
            // No Reference owns this value, so it is given back by hand.
            CDBDEREFVALUE(CDBCREATEPAGEREF(own, book, pageKind::name, &view));
            // One change for each page that could be reached. After a deletion the later pages
            // move down while position goes on: if page 3 goes, the old page 4 becomes 3 and is
            // passed over.
            switch (random() % 5) {
            case 0: CDBSETVALUE(own, page, property::name, &view); break;
            case 1: CDBSETVALUE(own, page, property::userProperty, &view, text("new").word); break;
            case 2: CDBSENDVALUE(own, book, objectMessage::deletePage, position); break;
            case 3: CDBSENDVALUE(own, book, objectMessage::movePage, position, random() % 12); break;
            case 4: CDBSENDVALUE(own, book, objectMessage::newPage, 0, position); break;
            }
        }
        // About one book in twenty is saved over its damaged file. That doesn't matter to the next
        // seed, which writes the file anew.
        if (random() % 20 == 0) CDBFILESAVE(own, visitor);
    }
};

TEST_F(DamagedBooks, OpenOrAreRefused) {
    makeBook("C:\\SOUND.QVN");
    const platform::File sound = platform::_lopen("C:\\SOUND.QVN", platform::OF_READ);
    // The sound bytes are read once and stay unchanged, so damage doesn't add up from seed to
    // seed.
    Bytes original(static_cast<size_t>(platform::FileLength(sound)));
    platform::ReadAt(sound, 0, original.data(), original.size());
    platform::_lclose(sound);

    const auto open = [&](Client client, std::span<const std::byte> bytes) {
        const platform::File file = platform::_lcreat("C:\\DAMAGED.QVN", 0);
        platform::WriteAt(file, 0, bytes.data(), bytes.size());
        platform::_lclose(file);
        return CDBFILEOPEN(call, client, "C:\\DAMAGED.QVN");
    };
    // A second client opens the damaged books, while that of the fixture keeps its own book.
    const Client visitor = CDBCREATEINSTANCE(call, {}, true, 0);
    int opened = 0;
    for (unsigned seed = 0; seed < 300; ++seed) {
        // The seed alone decides the damage and the use, and the trace names it, so a failure can
        // be repeated by itself.
        std::mt19937 random(seed);
        Bytes bytes = original;
        // Every fourth seed gives 300 changes, the others between 2 and 8: seed 5 gives 6, seed 7
        // gives 8, seed 8 gives 300.
        damage(bytes, random, seed % 4 ? seed % 8 + 1 : 300);
        SCOPED_TRACE(seed);
        if (!open(visitor, bytes)) {
            EXPECT_NE(call.status, 0);
            continue;
        }
        ++opened;
        use(visitor, random);
        CDBVIEWNONE(call, visitor);
        ASSERT_TRUE(CDBFILECLOSE(call, visitor, true));
    }
    // If nearly all books were refused, the loop would pass without having used any. More than
    // half must open.
    EXPECT_GT(opened, 150);

    // After a broken download it isn't the disk that has failed.
    for (size_t length = 300; length < original.size(); length += 700) {
        // Keeps the first 300, 1000, 1700 and so on bytes. The book may be refused at once, or
        // open and then fail at its first page. Either way the status must be damaged, not one
        // that blames the disk; if the page is there, it must be 0.
        const bool isOpen = open(visitor, std::span(original).first(length));
        const Reference book(isOpen ? CDBCREATEBOOKREF(call, {}, visitor) : noValue);
        const bool hasFirst = isOpen && Reference(CDBCREATEPAGEREF(call, book, pageKind::first));
        EXPECT_EQ(call.status, hasFirst ? 0 : status::damaged) << length;
        if (isOpen) CDBFILECLOSE(call, visitor, true);
    }
    EXPECT_TRUE(CDBDESTROYINSTANCE(call, visitor));
}

// Scripts know objects by their numbers, and pages the fields of their words. Damaged is the number of the
// second of three objects, the table by which they are found, or the number that the next one gets.
TEST_F(DamagedBooks, ObjectsKeepTheirNumbers) {
    // References into the locked page record, so they hold only while damageRecord runs its
    // change.
    struct Numbers {
        data::Stored<uint32_t> &ofSecond;
        data::IdTable &table;
        std::span<data::IdEntry> entries;
        data::Stored<uint32_t> &next;
    };
    // The first two cases change the number in the object itself, the next seven the table, and
    // the last two the number to be given next. The very last also spoils a table entry, so that
    // the two wrongs meet.
    constexpr void (*damages[])(const Numbers &) = {
        [](const Numbers &all) { all.ofSecond = all.entries[0].id; },
        [](const Numbers &all) { all.ofSecond = 1000; },
        [](const Numbers &all) { all.entries[1].id = all.entries[0].id; },
        [](const Numbers &all) { all.entries[1].id = all.entries[2].id; },
        [](const Numbers &all) { all.entries[1].id = 1000; },
        [](const Numbers &all) { all.entries[2].id = 1000; },
        [](const Numbers &all) { all.entries[1].object = all.entries[0].object; },
        [](const Numbers &all) { all.entries[1].object.offset = 0; },
        [](const Numbers &all) { all.table.count = 1; },
        [](const Numbers &all) { all.next = all.entries[0].id; },
        [](const Numbers &all) { all.next = all.entries[0].id, all.entries[1].id = 1000; },
    };
    for (int i = 0; i < 3; ++i) addObject(call.page, i);
    // Taken while the book is open, because damageRecord later needs it to find the page in the
    // closed file.
    const ObjRef place = Target(call, call.page).layer()->reference;
    reopen("C:\\DAMAGED.QVN");
    std::vector<uint32_t> numbers;
    for (const auto &damage : damages) {
        // The loop variable is a reference into the array, so the difference is the index of the
        // case.
        SCOPED_TRACE(&damage - damages);
        ASSERT_TRUE(CDBFILECLOSE(call, client, true));
        damageRecord<data::Page>(place, [&](data::Page &page) {
            const auto entries = idEntries(call, &page, page.ids);
            ASSERT_EQ(entries.size(), 3u);
            // Noted in the first round, before any damage, and the measure for all rounds.
            if (numbers.empty())
                for (const data::IdEntry &entry : entries) numbers.push_back(entry.id);
            const ObjectPlace second = objectsOf(call, page)[1];
            nearRecord(&page, second)->parent = second; // who looks for handlers would go in a circle
            damage({nearRecord(&page, second)->id, *nearRecord(&page, page.ids), entries,
                    nearRecord(&page, page.objects)->nextId});
        });
        ASSERT_TRUE(CDBFILEOPEN(call, client, "C:\\DAMAGED.QVN"));
        // The new variable hides the method of the same name even in its own initializer, hence
        // this->.
        const Target page(call, this->page(pageKind::first));
        ASSERT_TRUE(page) << int{call.status};
        const auto objects = objectsOf(call, *page.layer()->page());
        // The order of the objects gives the expected number for each. The number, the parent and
        // the way back from number to object must all be right again, whichever of them was
        // damaged.
        for (size_t i = 0; i < numbers.size(); ++i) {
            EXPECT_EQ(nearRecord(page.record(), objects[i])->id, numbers[i]);
            EXPECT_EQ(nearRecord(page.record(), objects[i])->parent.offset, principalOffset);
            EXPECT_EQ(objectWithId(*page.layer(), numbers[i]), nearRecord(page.record(), objects[i]));
        }
        // A new object must not get a number that is taken, or a script that names the old one
        // could reach the new one.
        EXPECT_GT(DispatchSend(call, page.record(), objectMessage::nextId), numbers.back());
    }
}

TEST_F(DamagedBooks, TablesTakeMoreOrAreRefused) {
    constexpr uint16_t type = resourceType::bitmap;
    ASSERT_TRUE(ResourceDirectory(call, book(), type).add("sun", Bytes(100)));
    const ObjRef record = book().reference;
    // The header has one reference for each resource type in a row, so the type is the index from
    // the start of resourceTables.
    const ObjRef pictures(OBJGETHDRLONG(
        call, book().file, offsetof(data::BookHeaderArea, resourceTables) + type * sizeof(ObjRef)));
    reopen("C:\\DAMAGED.QVN");
    ASSERT_TRUE(CDBFILECLOSE(call, client, true));
    // The formats now claim to begin where the book record itself does, and the table of bitmaps
    // claims 1000 entries. The first must still take a format; the second must refuse the picture
    // and say damaged.
    damageRecord<data::Book>(record, [](data::Book &book) { book.formats.offset = principalOffset; });
    damageRecord<data::ResourceTable>(pictures, [](data::ResourceTable &table) { table.count = 1000; });
    ASSERT_TRUE(CDBFILEOPEN(call, client, "C:\\DAMAGED.QVN"));
    EXPECT_NE(FormatFindOrAdd(call, *book().record, FontEntry(0).description), 0);
    EXPECT_EQ(ResourceDirectory(call, book(), type).add("moon", Bytes(100)), 0);
    EXPECT_EQ(call.status, status::damaged);
}

// The list of libraries names the registry itself, one of its classes, or a place in the midst of that.
TEST_F(DamagedBooks, LibrariesAreAdded) {
    const ObjRef registry(OBJGETHDRLONG(call, book().file, offsetof(data::BookHeaderArea, classRegistry)));
    reopen("C:\\DAMAGED.QVN");
    for (const int damage : {0, 1, 2}) {
        ASSERT_TRUE(CDBFILECLOSE(call, client, true));
        damageRecord<data::ClassRegistry>(registry, [&](data::ClassRegistry &classes) {
            const uint16_t first = classes.first.offset;
            // The index picks the wrong place for this round. The place of the first class isn't
            // changed itself, so it can be read again in the next round. The cast is needed
            // because first + 2 is an int, which braces don't narrow.
            classes.libraries.offset =
                std::array<uint16_t, 3>{principalOffset, first, static_cast<uint16_t>(first + 2)}[damage];
        });
        ASSERT_TRUE(CDBFILEOPEN(call, client, "C:\\DAMAGED.QVN"));
        ClassRegistry classes(call, book());
        // Adding a library must not write into the classes, so a built-in class must still be
        // found afterwards.
        EXPECT_TRUE(classes.addLibrary("GAUGE.QVX"));
        EXPECT_TRUE(classes.find(objectClass::Field));
    }
}

// Whoever saves a book writes the texts of its windows anew, and frees the old ones.
TEST_F(DamagedBooks, WindowsStayWhenOneTakesTheirListForAText) {
    const ObjRef viewers = book().record->viewers;
    const size_t count = viewerIds(call, *book().record).size();
    reopen("C:\\DAMAGED.QVN");
    ASSERT_TRUE(CDBFILECLOSE(call, client, true));
    damageRecord<data::ViewerList>(viewers, [&](data::ViewerList &list) {
        const Near<data::Viewer> first(idEntries(call, &list, list.viewers)[0].object.offset);
        // The first window now names the start of the list as its text. If saving freed that as an
        // old text, the whole list would go.
        nearRecord(&list, first)->defaultPage.offset = principalOffset;
    });
    ASSERT_TRUE(CDBFILEOPEN(call, client, "C:\\DAMAGED.QVN"));
    // Saves under another name and opens the result, so the windows counted are those that were
    // written.
    reopen("C:\\SAVED.QVN");
    EXPECT_EQ(viewerIds(call, *book().record).size(), count);
}

// Settings for dragging may be shorter than their version has them. An object that goes gives back the
// resources that these name, and what lies behind them stays as it is.
TEST_F(DamagedBooks, ObjectsGoAlone) {
    addObject(call.page, 0);
    const ObjRef place = Target(call, call.page).layer()->reference;
    reopen("C:\\DAMAGED.QVN");
    ASSERT_TRUE(CDBFILECLOSE(call, client, true));
    damageRecord<data::Page>(place, [&](data::Page &page) {
        // The record ends just before sharedScript, yet its version is set to 2. Whoever trusts
        // the version reads on past the end.
        constexpr uint32_t tooShort = offsetof(data::DragDrop, sharedScript);
        data::PageObject &object = *nearRecord(&page, objectsOf(call, page)[0]);
        object.dragDrop.offset = OBJNEWNEAR(call, &page, tooShort).offset;
        nearBytes(&page, object.dragDrop.offset)[offsetof(data::DragDrop, version)] = 2;
        // Puts other records into the page after the short one, for a read or a release past its
        // end to run into.
        for (int i = 0; i < 2; ++i) OBJNEWNEAR(call, &page, 100);
    });
    ASSERT_TRUE(CDBFILEOPEN(call, client, "C:\\DAMAGED.QVN"));
    const Target page(call, this->page(pageKind::first));
    ASSERT_TRUE(page) << int{call.status};
    DispatchSend(call, nearRecord(page.record(), objectsOf(call, *page.layer()->page())[0]),
                 objectMessage::destroy);
    // The arena of the page must still be whole after the object has gone.
    EXPECT_TRUE(OBJARENACHECK(call, page.record(), principalOffset, sizeof(data::Page)));
}

TEST_F(DamagedBooks, BackgroundsStayUntilTheirLastPageGoes) {
    // With the first page, three pages share this background; the page added at 3 isn't given it.
    for (const int position : {1, 2}) addPage(position, call.background);
    const auto backgrounds = [&] { return int{threadOf(client)->book->record->backgroundCount}; };
    addPage(3);
    // The count denies the three pages that use it. Deleting page 0 three times must leave 2, 2
    // and then 1 background, as the shared one goes with its third page and not before.
    layerBehind(call.background)->asBackground()->pageCount = 0;
    for (const int left : {2, 2, 1}) {
        EXPECT_TRUE(backgroundOf(pageAt(0)));
        CDBSENDVALUE(call, call.book, objectMessage::deletePage, 0);
        EXPECT_EQ(backgrounds(), left);
    }
}

// The order of the pages may name another background than the page itself.
TEST_F(DamagedBooks, PagesGoWithTheirBackground) {
    const Reference shown = addPage(1, call.background);
    PageOrder order(call, *book().record, LayerKind::page);
    OrderedLayer entry = order.at(1);
    // Only the entry in the order changes; the page still names its real background. The count of
    // 1 then makes that background go with page 0, though the page in view uses it too.
    entry.background = 1000;
    ASSERT_TRUE(order.remove(1) && order.insert(1, entry));
    layerBehind(call.background)->asBackground()->pageCount = 1;
    ASSERT_TRUE(CDBVIEWPAGE(call, client, pageKind::last));
    CDBSENDVALUE(call, call.book, objectMessage::deletePage, 0);
    // The page in view must have gone along with its background, so its reference finds nothing.
    EXPECT_FALSE(Target(call, shown));
    EXPECT_EQ(call.status, status::objectNotFound);
}

TEST_F(DamagedBooks, BackgroundsArentImportedAsPages) {
    data::Book &record = *book().record;
    // Puts the background into the order of the pages under a page number, and the page count is
    // raised to fit. So the kind of the layer is what is wrong.
    ASSERT_TRUE(PageOrder(call, record, LayerKind::page)
                    .insert(1, {.layer = layerBehind(call.background)->reference, .id = record.nextPageId}));
    ++record.pageCount;
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\DAMAGED.QVN"));
    const Client reader = CDBCREATEINSTANCE(call, {}, true, 0);
    ASSERT_TRUE(CDBFILENEW(call, reader, {5000, 3000}));
    EXPECT_FALSE(CDBFILEMERGE(call, reader, "C:\\DAMAGED.QVN", {}));
    EXPECT_EQ(call.status, status::damaged);
    // A refused merge must leave the reader with the one page it had, not with part of the other
    // book.
    EXPECT_EQ(threadOf(reader)->book->record->pageCount, 1);
    CDBFILECLOSE(call, reader, true);
    CDBDESTROYINSTANCE(call, reader);
}

} // namespace
} // namespace engine
