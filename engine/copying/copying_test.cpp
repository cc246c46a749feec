/*
 * Checks that copies of pages, objects and viewers equal what they were made from, or fail and
 * leave nothing behind. The fixture holds two books: `client` shows the source, `other` the
 * destination. The helpers last, decorate, write and showPictures serve the objects on `layer`,
 * which fillPage leaves on the page it has built. Many comparisons are made on streams: a copy is
 * written again and its bytes are held against the first stream. To test a lack of room, a record
 * or book is filled until nothing fits, and then blocks are given back one at a time.
 */
#include "engine/books/book_pages.h"
#include "engine/books/viewers.h"
#include "engine/classes/near_text.h"
#include "engine/clients/reference_table.h"
#include "engine/copying/copies.h"
#include "engine/copying/object_stream.h"
#include "engine/copying/page_stream.h"
#include "engine/copying/viewer_stream.h"
#include "engine/objects/page_test_fixture.h"
#include "engine/objects/pictures_test_fixture.h"
#include "engine/ole/ole_test_fixture.h"
#include "engine/resources/directory.h"
#include "engine/resources/resource_values.h"
#include "engine/resources/resources.h"
#include "engine/resources/shared_scripts.h"
#include "engine/scripts/object_scripts.h"
#include "engine/store/examine.h"
#include "engine/text/hotwords.h"
#include "engine/text/looks.h"
#include "platform/files.h"

#include <random>

namespace engine {
namespace {

class CopyingTest : public PageTest {
protected:
    CopyingTest() {
        other = CDBCREATEINSTANCE(call, {}, true, 0);
        EXPECT_TRUE(CDBFILENEW(call, other, {6000, 4000}));
    }
    ~CopyingTest() override {
        CDBVIEWNONE(call, other);
        CDBFILECLOSE(call, other, true);
        CDBDESTROYINSTANCE(call, other);
    }

    // Something of all that an object can have.
    void decorate(PageObject &object, int number) {
        SCOPED_TRACE(number);
        const std::string_view name = "object", price = "price", picture = ":IMAGELIST";
        EXPECT_TRUE(set(object, property::name, &name)) << int{call.status};
        // `number` varies sizes and contents, so that no two objects that fillPage puts on a layer
        // are alike. An odd one gets 100 bytes in each user property, an even one 5000. The second
        // part of the script grows with it: 400 bytes for number 1, 7200 for 18, which is the
        // group.
        const std::vector<std::byte> bytes(number % 2 ? 100 : 5000, std::byte(number));
        EXPECT_TRUE(set(object, property::userPropertyRaw, &price, &bytes)) << int{call.status};
        EXPECT_TRUE(set(object, property::userPropertyRaw, &picture, &bytes)) << int{call.status};
        EXPECT_TRUE(set(object, property::defaultAllowDrop, 1)) << int{call.status};
        const ObjectScript script{std::vector<std::byte>(size_t{20}, std::byte(number)),
                                  std::vector<std::byte>(static_cast<size_t>(number * 400), std::byte{1})};
        EXPECT_TRUE(set(object, property::script, &script)) << int{call.status};
        EXPECT_EQ(call.status, 0);
    }
    void write(PageObject &field, std::string_view words) {
        set(field, property::text, &words);
        // The field must be of class Field, as the cast doesn't check it, and its words must reach
        // past the ranges below. The coloured range overlaps both bold ones, so letters differ by
        // one look or by two.
        Text text(call, static_cast<data::Field &>(field));
        TextRangeSetFormat(text, {2, 5}, {FontChange::style, {.style = fontStyle::bold}});
        TextSetRangeColor(text, {4, 9}, 0xFF);
        TextRangeSetFormat(text, {7, 8}, {FontChange::style, {.style = fontStyle::bold}});
        EXPECT_EQ(call.status, 0);
    }
    // A page on a background of its own, with objects of all classes on both.
    void fillPage() {
        // Background 0 asks for a new one. The page goes to position 1, behind the first, and is
        // then shown, so that the thread of the client holds it.
        DispatchSend(call, book().record.get(), objectMessage::newPage, 0, 1);
        CDBVIEWPAGE(call, client, pageKind::position, 1);
        const LayerPointer page = threadOf(client)->page;
        // The background is filled first, so `layer` is the page when the loop ends, as the lines
        // after it need.
        for (const bool onBackground : {true, false}) {
            layer = onBackground ? LayerPointer(page->background) : page;
            int number = 0;
            for (const uint16_t classId :
                 {objectClass::Rectangle, objectClass::Ellipse, objectClass::RoundedRectangle,
                  objectClass::Button, objectClass::Field, objectClass::Line, objectClass::Arc,
                  objectClass::Pie, objectClass::Stage}) {
                // The boxes stand side by side: the first from 100 to 500, the ninth, with
                // `number` 8, from 4100 to 4500. `number` goes up before decorate gets it, so
                // decorations count from 1.
                PageObject &object = add(classId, PageRect{100 + 500 * number, 100, 500 + 500 * number, 600});
                decorate(object, ++number);
            }
            for (const uint16_t classId : {objectClass::Polygon, objectClass::IrregularPolygon,
                                           objectClass::AngledLine, objectClass::Curve})
                decorate(
                    add(classId, std::vector<PagePoint>{{100, 900}, {500, 1200}, {900, 900}, {1000, 1500}}),
                    ++number);
            for (const ImportedPicture &picture : {somePixels(5), somePixels(50), someDrawing()}) {
                PageObject *const object = newPicture(call, layer->record, picture);
                EXPECT_TRUE(object && PutInFront(call, layer->record, *object)) << int{call.status};
                decorate(*object, ++number);
            }
            auto &ole = add<data::OleObject>(objectClass::OLE, {100, 1600, 900, 2000});
            EXPECT_TRUE(storeOleData(call, ole, someOleData("Chart", std::vector<std::byte>(3000))));
            setReference(call, ole, OleReference::from("embedded,Chart,,"));
            decorate(ole, ++number);
            const std::vector<uint32_t> ids{last(objectClass::Ellipse)->id, last(objectClass::Curve)->id};
            DispatchSend(call, layer->record, objectMessage::group, &ids);
            EXPECT_EQ(call.status, 0);
            decorate(*last(objectClass::Group), ++number);
        }
        const std::string_view name = "about";
        DispatchSet(call, page->record, property::name, &name);
        DispatchSet(call, page->record, property::skipnavigation, 1);
        write(*last(objectClass::Field), "words of a field");
        layer = LayerPointer(page->background);
        for (const std::string_view field : {"first", "second", "third"})
            set(add(objectClass::RecordField, PageRect{100, 2000, 900, 2500}), property::name, &field);
        layer = page;
    }
    // On a button, for dragging, and between words.
    void showPictures() {
        // Adds a bitmap of 50 equal bytes. The three calls pass different values, so that a
        // mixed-up picture would show in a stream.
        const auto picture = [&](int filling) {
            const ResourceBytes data =
                resourceBytes(resourceType::bitmap, ResourceBytes(size_t{50}, std::byte(filling)));
            const uint16_t id = ResourceDirectory(call, book(), resourceType::bitmap).add("picture", data);
            return resourceValue(call, {resourceType::bitmap, id, book().number}).word;
        };
        EXPECT_TRUE(set(*last(objectClass::Button), property::normalgraphic, picture(1)));
        EXPECT_TRUE(set(*last(objectClass::Line), property::dragImage, picture(2)));
        EXPECT_TRUE(set(*last(objectClass::Field), property::graphic, pack(3, 0), picture(3)));
    }
    // Later finds replace earlier ones, so the last in the list wins; null when the layer has none
    // of this class. The walk starts anew each time, because places change when records are
    // packed.
    PageObject *last(uint16_t classId) {
        PageObject *found = nullptr;
        for (const ObjectPlace place : objectsOf(call, *layer->page()))
            if (PageObject *const object = nearRecord(layer->record, place); classOf(object) == classId)
                found = object;
        return found;
    }
    BookFile &otherBook() { return *threadOf(other)->book; }
    ObjRef firstBackground() { // the background of its first page
        const ObjRef page(static_cast<uint32_t>(
            DispatchSend(call, otherBook().record.get(), objectMessage::find, pageKind::position, 0)));
        const Locked<data::Page> record(call, otherBook().file, page);
        return record->background;
    }
    // Position 9 is beyond the pages the other book has in these tests, so the page goes to the
    // end. Without `background`, the one in the stream is found again or added. An empty answer
    // means failure, with a status.
    ObjRef adopt(const ObjectStream &stream, ObjRef background = {}) {
        PageAdoption adoption{.position = 9, .background = background};
        DispatchSend(call, otherBook().record.get(), objectMessage::adoptPage, &stream, &adoption);
        return adoption.page;
    }

    Client other;
};

TEST_F(CopyingTest, APageIsTheSameInAnotherBook) {
    fillPage();
    const ObjectStream stream = SerialWritePage(call, *layer, true);
    ASSERT_FALSE(stream.empty()) << int{call.status};
    const ObjRef page = adopt(stream);
    ASSERT_TRUE(page) << int{call.status};
    const LayerPointer copy = layerOf(call, otherBook(), page);
    const ObjectStream again = SerialWritePage(call, *copy, true);
    // Both are the second pages of their books, so they have the same ids. Only the stamps of the books
    // differ.
    ASSERT_EQ(stream.size(), again.size());
    // The first difference should be the 4 byte stamp, and behind it all must be equal. When
    // nothing differs, `first` is the end and nothing is skipped.
    const auto [first, second] = std::ranges::mismatch(stream, again);
    const auto stamp = std::min<ptrdiff_t>(sizeof(uint32_t), stream.end() - first);
    EXPECT_TRUE(std::equal(first + stamp, stream.end(), second + stamp));

    // At home it finds its background again, and so does a page in its own book.
    EXPECT_EQ(otherBook().record->backgroundCount, 2);
    EXPECT_TRUE(adopt(again));
    EXPECT_EQ(otherBook().record->backgroundCount, 2);
    EXPECT_EQ(getText(referenceTo(*copy), property::name), "about");

    // Another program that has the book open may have changed the background there, or it is changed here.
    const ClipboardItem item{clipboardFormats().pageAndBackground, again};
    // This PutOnClipboard names no book, so the hash isn't recorded as copied here, and
    // TakeFromClipboard marks the stream as one from outside.
    const auto adoptFromOutside = [&] {
        return PutOnClipboard(call, {&item, 1}) && adopt(TakeFromClipboard(call, item.format));
    };
    EXPECT_TRUE(adoptFromOutside());
    EXPECT_EQ(otherBook().record->backgroundCount, 2);
    // Who only reads there, fills and chooses in fields.
    std::byte *const background = copy->background->record;
    const std::string_view words = "read";
    for (const ObjectPlace place : objectsOf(call, *copy->background->page()))
        if (PageObject *const object = nearRecord(background, place); classOf(object) == objectClass::Field)
            set(*object, property::text, &words);
    EXPECT_TRUE(adoptFromOutside());
    EXPECT_EQ(otherBook().record->backgroundCount, 2);
    const std::string_view changed = "changed", noName;
    // With a new name the background differs from the one in the stream, so that one is added as
    // the third.
    DispatchSet(call, background, property::name, &changed);
    EXPECT_TRUE(adoptFromOutside());
    EXPECT_EQ(otherBook().record->backgroundCount, 3);
    // The name is taken away again, as fillPage gave none, so the colour alone makes the
    // difference that adds a fourth.
    reinterpret_cast<data::Background *>(background)->fillColor = {200, 100, 50, 0};
    DispatchSet(call, background, property::name, &noName);
    EXPECT_TRUE(adoptFromOutside());
    EXPECT_EQ(otherBook().record->backgroundCount, 4);
}

TEST_F(CopyingTest, AnotherProgramMayHaveChangedAPicture) {
    constexpr std::byte old{0x55}, changed{0x56};
    const ResourceBytes data = resourceBytes(resourceType::bitmap, ResourceBytes(size_t{50}, old));
    const uint16_t id = ResourceDirectory(call, book(), resourceType::bitmap).add("picture", data);
    PageObject *const button = &add(objectClass::Button, {100, 100, 900, 900});
    ASSERT_TRUE(set(*button, property::normalgraphic,
                    resourceValue(call, {resourceType::bitmap, id, book().number}).word));
    const ObjectStream stream = SerialWriteObjects(call, *layer, {&button, 1});
    ObjectStream theirs = stream;
    // The 50 equal bytes of the picture are found in the stream and replaced, as if the other
    // program had edited the bitmap; the rest stays the same.
    std::ranges::fill(std::ranges::search_n(theirs, 50, old), changed);
    const auto pictures = [&] { return ResourceDirectory(call, book(), resourceType::bitmap).ids().size(); };
    // Read directly, the stream was not taken from the clipboard, so it counts as an older state
    // of this book, and its picture gives way to the one here.
    EXPECT_EQ(SerialReadObjects(call, *layer, theirs).size(), 1u);
    EXPECT_EQ(pictures(), 1u) << "it has been changed here since";
    const ClipboardItem item{clipboardFormats().objects, theirs};
    ASSERT_TRUE(PutOnClipboard(call, {&item, 1}));
    // The same bytes taken from the clipboard count as from outside, so their picture comes along
    // as a second one.
    EXPECT_EQ(SerialReadObjects(call, *layer, TakeFromClipboard(call, item.format)).size(), 1u);
    EXPECT_EQ(pictures(), 2u);
}

// What the packer doesn't find is lost.
TEST_F(CopyingTest, APageIsTheSameWhenItHasBeenPacked) {
    fillPage();
    showPictures();
    const auto goOn = [&] {
        // Emptied first, since `layer` would keep hold of a page while its book is opened anew.
        layer = {};
        reopen("C:\\BOOK.QVN");
        CDBVIEWPAGE(call, client, pageKind::position, 1);
        layer = threadOf(client)->page;
    };
    goOn();
    write(*last(objectClass::Field), std::string(2000, 'w'));
    // Both ids are taken before anything is removed. The gaps left by the polygon and the long
    // text let packing move what lies behind them.
    const std::array<uint32_t, 2> gone{last(objectClass::Polygon)->id, last(objectClass::Field)->id};
    RemoveObjects(call, *layer, gone);
    const ObjectStream page = SerialWritePage(call, *layer, true);
    const ObjectPlace place(placeOf(*last(objectClass::AngledLine)));
    ASSERT_TRUE(CDBFILESAVE(call, client));
    // If nothing had moved, the comparison below would prove nothing about packing.
    EXPECT_NE(placeOf(*last(objectClass::AngledLine)), place.offset);
    EXPECT_TRUE(SerialWritePage(call, *layer, true) == page);
    goOn();
    EXPECT_TRUE(SerialWritePage(call, *layer, true) == page);
}

TEST_F(CopyingTest, ObjectsComeWholeOrNotAtAll) {
    fillPage();
    showPictures();
    {
        // The inner block ends the Text before the field is written to a stream.
        Text text(call, static_cast<data::Field &>(*last(objectClass::Field)));
        EXPECT_TRUE(HotwordCreate(text, {2, 6})) << int{call.status};
    }
    const std::string_view items = "one\r\ntwo", line = "two";
    PageObject &combo = add(objectClass::ComboBox, {100, 2000, 900, 2500});
    set(combo, property::dropdownitems, &items);
    set(combo, property::text, &line);
    const auto newPage = [&] {
        DispatchSend(call, book().record.get(), objectMessage::newPage, 0, 9);
        return FindPageLayer(call, book(), pageKind::last, {});
    };
    const LayerPointer there = newPage(), empty = newPage();
    // Where a script or picture lies depends on the room, too.
    const auto onEmptyPage = [&](const ObjectStream &stream) {
        // Both sides of a comparison pass through the same empty page, so they are laid out in the
        // same room. The ids are kept, as new ones would differ, and the copies are freed, so that
        // the page is empty for the next stream.
        const std::vector<PageObject *> copies = SerialReadObjects(call, *empty, stream, ObjectIds::kept);
        const ObjectStream copied = SerialWriteObjects(call, *empty, copies);
        std::ranges::for_each(copies, FreeObject);
        return copied;
    };

    // Small blocks fill the record of the page until no more fits.
    std::vector<Near<void>> blocks;
    while (const Near<void> block = OBJNEWNEAR(call, there->record, 16)) blocks.push_back(block);
    for (const ObjectPlace place : objectsOf(call, *layer->page())) {
        PageObject *const object = nearRecord(layer->record, place);
        const ObjectStream stream = SerialWriteObjects(call, *layer, {&object, 1});
        if (stream.empty()) continue; // this class can't travel
        std::vector<PageObject *> copies;
        size_t freed = 0;
        // After each failure one more block of 16 bytes is freed, so from try to try the reading
        // gets further before the room runs out.
        for (; copies.empty() && freed < blocks.size(); ++freed) {
            OBJFREENEAR(call, there->record, blocks[freed]);
            copies = SerialReadObjects(call, *there, stream, ObjectIds::kept);
        }
        ASSERT_EQ(copies.size(), 1U) << classOf(object);
        // An object that came without one of its parts would give another stream.
        EXPECT_TRUE(onEmptyPage(SerialWriteObjects(call, *there, copies)) == onEmptyPage(stream))
            << classOf(object);
        FreeObject(copies.front());
        // The freed room is taken again, so the next object starts with a full record too.
        for (size_t i = 0; i < freed; ++i) blocks[i] = OBJNEWNEAR(call, there->record, 16);
    }
}

TEST_F(CopyingTest, PagesAndViewersBringTheirResourcesOrStayAway) {
    const auto resource = [&](uint16_t type) {
        const ResourceBytes data = resourceBytes(type, ResourceBytes(size_t{50}));
        const uint16_t id = ResourceDirectory(call, book(), type).add("mine", data);
        return resourceValue(call, {type, id, book().number}).word;
    };
    DispatchSet(call, layer->record, property::sharedscript, resource(resourceType::sharedScript));
    ASSERT_TRUE(sharedScriptOf(layer->record)) << int{call.status};
    const ObjectStream page = SerialWritePage(call, *layer, true);
    const uint32_t main = book().record->mainViewer;
    DispatchSet(call, LockedViewer(call, *book().record, main).get(), property::icon,
                resource(resourceType::icon));
    const ObjectStream viewer = SerialWriteViewers(call, book(), {&main, 1});

    BookFile &full = otherBook();
    // Segments are made until the book can give no more, so what comes has to wait for numbers
    // that are freed for it.
    std::vector<ObjRef> segments;
    while (const ObjRef made = OBJNEWSEG(call, full.file, 1000, 10)) segments.push_back(made);
    // Frees one segment after a failure and tries again, so `come` meets the shortage at different
    // steps. noNumberLeft is the one status it may leave. When the segments run out, the answer is
    // empty and the assertions below fail.
    const auto untilItComes = [&](auto come) {
        for (auto made = come(); !segments.empty(); made = come()) {
            if (made) return made;
            EXPECT_EQ(call.status, status::noNumberLeft);
            OBJFREESEG(call, full.file, segments.back().segment);
            segments.pop_back();
        }
        return decltype(come())();
    };
    const uint32_t window = untilItComes([&] {
        const std::vector<uint32_t> ids = SerialReadViewers(call, full, viewer);
        return ids.empty() ? uint32_t{0} : ids[0];
    });
    ASSERT_TRUE(window);
    // The viewer may stay away, but it must not come without its icon.
    EXPECT_TRUE(LockedViewer(call, *full.record, window)->icon);
    const LayerPointer copy = layerOf(call, full, untilItComes([&] { return adopt(page); }));
    ASSERT_TRUE(copy);
    EXPECT_TRUE(sharedScriptOf(copy->record));

    // The looks of letters lie beside the record of the book.
    PageObject *button = &add(objectClass::Button, {100, 100, 900, 900});
    EXPECT_TRUE(set(*button, property::normalgraphic, resource(resourceType::bitmap)));
    set(*button, property::fontsize, 30);
    // All remaining segments go, so that numbers are no longer what is lacking; then the record of
    // the book itself is filled.
    while (!segments.empty()) {
        OBJFREESEG(call, full.file, segments.back().segment);
        segments.pop_back();
    }
    while (OBJNEWNEAR(call, full.record.get(), 16)) {
    }
    // The looks of the button's letters find no room there, so nothing may be added, not even the
    // button without them.
    EXPECT_TRUE(CopyObjects(call, *layer, {&button, 1}, *copy).empty());
    EXPECT_EQ(call.status, status::recordTooLarge);
}

TEST_F(CopyingTest, ADrawingBecomesABitmapWithAllThatItHasOrStays) {
    Picture *const drawing = newPicture(call, layer->record, someDrawing());
    ASSERT_TRUE(drawing && PutInFront(call, layer->record, *drawing));
    decorate(*drawing, 3);
    std::vector<Near<void>> blocks;
    while (const Near<void> block = OBJNEWNEAR(call, layer->record, 16)) blocks.push_back(block);
    // A failed conversion must leave the drawing whole for the next try. The body frees the last
    // block and the loop then drops it from the list; a conversion that succeeds ends the loop
    // before either.
    for (; !blocks.empty() && !send(*drawing, objectMessage::convertToBitmap, client); blocks.pop_back()) {
        EXPECT_EQ(call.status, status::recordTooLarge);
        OBJFREENEAR(call, layer->record, blocks.back());
    }
    const PageObject *const bitmap = last(objectClass::PaintObject);
    ASSERT_TRUE(bitmap);
    EXPECT_EQ(nearText(bitmap, bitmap->name), "object");
    EXPECT_TRUE(bitmap->script && bitmap->userProperties && bitmap->dragDrop);
}

// A page that comes alone finds the fields for its words by their names, wherever these lie on its new
// background.
TEST_F(CopyingTest, WordsFindTheirRecordFields) {
    fillPage();
    const auto fieldNamed = [&](const Layer &background, std::string_view name) {
        const auto found =
            DispatchSend(call, background.record, objectMessage::findObject, objectKind::name, &name);
        return reinterpret_cast<PageObject *>(found);
    };
    // The words of a record field belong to a page, although the field lies on the background, so
    // the client that shows the page has to be at work when they are set.
    CdbEnterClient(call, client, ClientKind::any);
    const std::string_view names[] = {"first", "second", "third"};
    for (const std::string_view name : names)
        set(*fieldNamed(*layer->background, name), property::text, &name);
    const ObjectStream stream = SerialWritePage(call, *layer, false);

    CDBVIEWPAGE(call, other, pageKind::first);
    const LayerPointer background(threadOf(other)->page->background);
    layer = background;
    // The order differs and a stranger stands among them. Matched by order, "third" would get the
    // words of "first".
    for (const std::string_view name : {"third", "another", "first", "second"})
        set(add(objectClass::RecordField, PageRect{100, 2000, 900, 2500}), property::name, &name);
    const ObjRef page = adopt(stream, background->reference);
    ASSERT_TRUE(page) << int{call.status};
    CDBVIEWPAGE(call, other, pageKind::position, 1);
    CdbEnterClient(call, other, ClientKind::any);
    for (const std::string_view name : names) EXPECT_EQ(wordsIn(*fieldNamed(*background, name)), name);
    EXPECT_EQ(wordsIn(*fieldNamed(*background, "another")), "");
    // The test entered the clients by itself, so it clears the context before the fixture takes
    // them down.
    context() = {};
}

TEST_F(CopyingTest, PagesComeFromAnotherBook) {
    fillPage();
    const auto background = layer->page()->background;
    // The source then has 5 pages, of which pages 2 to 5 share one background.
    for (int i = 0; i < 3; ++i)
        DispatchSend(call, book().record.get(), objectMessage::newPage, background.number(), 9);
    const std::string path = "C:\\SOURCE.QVN";
    ASSERT_TRUE(CDBFILESAVEAS(call, client, path));
    const auto counts = [&] {
        return std::pair<int, int>(otherBook().record->pageCount, otherBook().record->backgroundCount);
    };
    EXPECT_TRUE(CDBFILEMERGE(call, other, path, {.position = 1})) << int{call.status};
    // The one page there and 5 more make 6; its one background and 2 more make 3.
    EXPECT_EQ(counts(), std::pair(6, 3));
    EXPECT_TRUE(CDBFILEMERGE(call, other, path, {.mode = PageTransfer::range, .first = 2, .last = 4}));
    // Pages 2 to 4 add three pages but a single background.
    EXPECT_EQ(counts(), std::pair(9, 4)) << "they share one";
    EXPECT_TRUE(CDBFILEMERGE(
        call, other, path,
        {.mode = PageTransfer::rangeOnBackground, .first = 5, .last = 5, .background = firstBackground()}));
    EXPECT_EQ(counts(), std::pair(10, 4));

    // Pages count from 1 here: 0 is none, 2 to 1 runs backwards, and 6 is past the last.
    for (const auto &[first, last] : {std::pair<uint16_t, uint16_t>{0, 1}, {2, 1}, {5, 6}}) {
        EXPECT_FALSE(
            CDBFILEMERGE(call, other, path, {.mode = PageTransfer::range, .first = first, .last = last}));
        EXPECT_EQ(call.status, 56);
    }
    EXPECT_FALSE(CDBFILEMERGE(call, other, "C:\\NONE.QVN", {}));
    EXPECT_NE(call.status, 0);
    // The disk now seems to have 100 bytes left. The limit is lifted again below, or the next
    // steps would meet it too.
    platform::setFreeSpace(100);
    EXPECT_FALSE(CDBFILEMERGE(call, other, path, {}));
    EXPECT_EQ(call.status, 46);
    platform::setFreeSpace(std::nullopt);
    CDBVIEWNONE(call, other);
    CDBFILECLOSE(call, other, true);
    // Now `other` has the source itself open, and a book can't be merged into itself.
    CDBFILEOPEN(call, other, path);
    EXPECT_FALSE(CDBFILEMERGE(call, other, path, {}));
    EXPECT_EQ(call.status, 105);
}

TEST_F(CopyingTest, ScriptsCopyObjectsPagesAndViewers) {
    fillPage();
    const Reference field(ReferenceFromObject(call, last(objectClass::Field))), page(referenceTo(*layer));
    const Reference otherBook(CDBCREATEBOOKREF(call, {}, other));
    const Reference otherPage(CDBCREATEPAGEREF(call, otherBook, pageKind::first));
    const Reference copy(CDBCOPYOBJECTVALUE(call, field, otherPage, 50));
    ASSERT_TRUE(copy) << call.error.number;
    std::string words;
    CDBGETVALUE(call, copy, property::text, &words);
    EXPECT_EQ(words, "words of a field");
    Rect from, to;
    CDBGETVALUE(call, field, property::bounds, &from);
    CDBGETVALUE(call, copy, property::bounds, &to);
    EXPECT_EQ(to.left - from.left, 50);
    // The temporary gives its counted reference back at once; the copy stays in the book, which
    // has 2 pages from then on.
    EXPECT_TRUE(Reference(CDBCOPYOBJECTVALUE(call, page, otherPage)));
    EXPECT_EQ(CDBGETVALUE(call, otherBook, property::pageCount), 2);

    const uint32_t viewerId = book().record->mainViewer;
    const Reference viewer(referenceToViewer(call, book(), viewerId));
    const std::string_view caption = "A window";
    CDBSETVALUE(call, viewer, property::caption, &caption);
    const Reference window(CDBCOPYOBJECTVALUE(call, viewer, otherBook));
    ASSERT_TRUE(window) << call.error.number;
    CDBGETVALUE(call, window, property::caption, &words);
    EXPECT_EQ(words, caption);

    // A viewer to a page, an object to an object, a book to a page, and an object to a book: none
    // of them fits. The error is reset each time, so that no turn can pass with the error of the
    // one before.
    for (const auto &[source, place] : {std::pair<Value, Value>{viewer, otherPage},
                                        {field, field},
                                        {otherBook, otherPage},
                                        {field, otherBook}}) {
        EXPECT_FALSE(CDBCOPYOBJECTVALUE(call, source, place));
        EXPECT_EQ(call.error.number, 8381);
        CDBRESETPLERR(call);
    }
}

// A stream can come from any program.
TEST_F(CopyingTest, DamagedStreamsLeaveNothing) {
    fillPage();
    showPictures();
    const ObjectStream sound = SerialWritePage(call, *layer, true);
    BookFile &book = otherBook();
    // Counts the segments and records in a saved copy of the book, and its huge blocks with
    // numbers 1 to 99. What a refused or deleted page leaves behind shows up as a difference.
    const auto contents = [&] {
        EXPECT_TRUE(OBJFILECOPY(call, book.file, "C:\\COPY.QVN", true, currentBookType));
        const ExaminedBook examined = examineBook(call, "C:\\COPY.QVN");
        EXPECT_TRUE(examined.faults.empty());
        size_t records = 0;
        for (const ExaminedSegment &segment : examined.segments) records += segment.records;
        for (uint16_t id = 1; id < 100; ++id) records += hugeBlockSize(call, book.file, id) != 0;
        return std::pair(examined.segments.size(), records);
    };
    const auto deletePage = [&] {
        DispatchSend(call, book.record.get(), objectMessage::deletePage, 1);
        // The pictures that came with a page outlive it and are removed one by one. That can
        // overwrite the status, so the one from deletePage is kept and put back for the caller to
        // check.
        const uint8_t status = call.status;
        ResourceDirectory pictures(call, book, resourceType::bitmap);
        for (const uint16_t id : pictures.ids()) EXPECT_TRUE(pictures.remove(id)) << int{call.status};
        call.status = status;
    };
    ASSERT_TRUE(adopt(sound));
    deletePage(); // a table for formats stays
    const auto before = contents();
    int arrived = 0;
    for (unsigned seed = 0; seed < 2000; ++seed) {
        SCOPED_TRACE(seed);
        // With a generator for each seed, a failure can be repeated from its seed alone.
        std::mt19937 random(seed);
        ObjectStream stream = sound;
        // One to four changes are made: either one random byte, or 4 bytes copied from elsewhere
        // in the stream, which gives likely values in the wrong place. Near the end fewer are
        // copied: 2 when `at` is 2 before the end.
        for (unsigned times = 1 + random() % 4; times > 0; --times) {
            const size_t at = random() % stream.size();
            if (random() % 2)
                stream[at] = std::byte(random());
            else
                std::copy_n(&stream[random() % (stream.size() - 4)], std::min<size_t>(4, stream.size() - at),
                            &stream[at]);
        }
        // 200 of the 2000 streams are also cut short, perhaps to nothing.
        if (seed % 10 == 0) stream.resize(random() % stream.size());
        if (const ObjRef page = adopt(stream)) {
            ++arrived;
            // A page that was accepted must also bear being read, so it is written out again.
            if (const LayerPointer copy = layerOf(call, book, page)) SerialWritePage(call, *copy, true);
            deletePage();
            ASSERT_EQ(call.status, 0);
        } else {
            ASSERT_NE(call.status, 0);
        }
        ASSERT_EQ(book.record->pageCount, 1);
    }
    // If nearly all streams were refused, the test would say little about pages that arrive
    // changed.
    EXPECT_GT(arrived, 200);
    EXPECT_EQ(contents(), before);
}

} // namespace
} // namespace engine
