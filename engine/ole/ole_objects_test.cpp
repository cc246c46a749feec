/*
 * These tests drive objects of another program through the commands and properties that scripts
 * use: paste, copy, cut, undo, saving and opening again. Most put the fixture's chart data on the
 * clipboard, paste them and then look at the stored bytes, the reference text and the pixels of
 * the window. No chart program runs here, so requests that need one have to fail with a status and
 * leave the record as it was. Damaged data are stored directly in an object, without the
 * clipboard.
 */
#include "engine/ole/ole_objects.h"

#include "engine/clients/target.h"
#include "engine/copying/copies.h"
#include "engine/editing/undo.h"
#include "engine/ole/live_objects.h"
#include "engine/ole/ole_test_fixture.h"
#include "platform/registry.h"

#include <random>

namespace engine {
namespace {

TEST_F(OleTest, AnObjectLooksTheSameWhenItsBookIsOpenedAgain) {
    // Taken before the paste, so that the page after the cut can be compared with it pixel for
    // pixel.
    const std::vector<uint32_t> empty = shown();
    copyFromProgram(native);
    data::OleObject *object = paste();
    ASSERT_TRUE(object) << int{call.status};
    EXPECT_EQ(referenceText(*object), "embedded,Chart,,Range 1");
    EXPECT_EQ(get(*object, property::oleType), int(platform::OleType::embedded));
    const std::vector<uint32_t> before = shown();
    EXPECT_GT(blackIn(before), 300U);

    // The layer is let go before the book is opened again. first() sets it anew and gives a fresh
    // pointer, which has to replace the one from paste().
    layer = {};
    reopen("C:\\OBJECT.QVN");
    object = first();
    EXPECT_EQ(referenceText(*object), "embedded,Chart,,Range 1");
    EXPECT_EQ(nativeIn(*object), native);
    EXPECT_EQ(shown(), before);

    CDBSENDSELECT(call, client, data::command::selectAll);
    CDBSENDSELECT(call, client, data::command::setImageOption, 0);
    EXPECT_LT(blackIn(shown()), blackIn(before)) << "only its outline";
    CDBSENDSELECT(call, client, data::command::setImageOption, 1);
    EXPECT_EQ(shown(), before);
    CDBSENDSELECT(call, client, data::command::cut);
    EXPECT_EQ(shown(), empty);
    CDBSENDUNDO(call, client, data::command::undo);
    EXPECT_EQ(shown(), before);
    // Equal pixels prove only that the picture is back, so the program's own bytes are compared
    // too. The record is looked up again because the cut took the earlier one away.
    EXPECT_EQ(nativeIn(*first()), native);
}

TEST_F(OleTest, MuchDataComesThroughByteForByte) {
    // 200,000 is more than 65,535, so a length or offset cut to 16 bits on the way would show. The
    // fixed seed gives the same bytes in each run.
    std::vector<std::byte> much(200'000);
    std::mt19937 random(1);
    for (std::byte &each : much) each = std::byte(random());
    copyFromProgram(much);
    ASSERT_TRUE(paste()) << int{call.status};
    // As an object of the system, and as other programs see it.
    CDBSENDSELECT(call, client, data::command::copy);
    EXPECT_EQ(TakeFromClipboard(call, platform::oleFormats().native), much);
    // This paste names the format for objects, while paste() in the fixture asks for the native
    // one, so the copy takes another way back into the book.
    ASSERT_EQ(CDBSENDSELECT(call, client, data::command::paste, clipboardFormats().objects), 1);
    EXPECT_EQ(nativeIn(*selected()), much);

    layer = {};
    reopen("C:\\MUCH.QVN");
    const Reference object(ReferenceFromObject(call, first()));
    EXPECT_EQ(nativeIn(*first()), much);
    // A second client with its own book makes this a copy from one book to another, not just from
    // page to page.
    const Client other = CDBCREATEINSTANCE(call, {}, true, 0);
    ASSERT_TRUE(CDBFILENEW(call, other, {5000, 3000}));
    const Reference otherBook(CDBCREATEBOOKREF(call, {}, other));
    const Reference page(CDBCREATEPAGEREF(call, otherBook, pageKind::first));
    const Reference copy(CDBCOPYOBJECTVALUE(call, object, page));
    ASSERT_TRUE(copy) << call.error.number;
    EXPECT_EQ(nativeIn(*reinterpret_cast<data::OleObject *>(Target(call, copy).record())), much);
    CDBFILECLOSE(call, other, true);
    CDBDESTROYINSTANCE(call, other);
}

TEST_F(OleTest, ReferencesKeepTheirParts) {
    struct Case {
        const char *text, *document, *item;
    };
    // In the first case the comma in `a, b.cht` belongs to the file name, and the one before
    // `Range 1` ends it. The fourth has a comma in the name too but no item, and the blanks and
    // the tab around its parts are dropped.
    for (const Case &each :
         {Case{"linked,Chart,C:\\my files\\a, b.cht,Range 1", "C:\\my files\\a, b.cht", "Range 1"},
          Case{"linked,Chart,C:\\a.cht,", "C:\\a.cht", ""}, Case{"linked,Chart,C:\\a.cht", "C:\\a.cht", ""},
          Case{"embedded, Chart\t, C:\\a, b.cht ", "C:\\a, b.cht", ""},
          Case{"embedded,Chart,,Range 1", "", "Range 1"}, Case{"unknown,,,", "", ""}, Case{"", "", ""}}) {
        SCOPED_TRACE(each.text);
        const OleReference reference = OleReference::from(each.text);
        EXPECT_EQ(reference.document, each.document);
        EXPECT_EQ(reference.item, each.item);
        // Blanks may be lost in the first reading, but the text written from it has to read back
        // to the same text.
        EXPECT_EQ(OleReference::from(reference.text()).text(), reference.text());
    }
    copyFromProgram(native);
    data::OleObject *const object = paste(data::command::pasteLink);
    ASSERT_TRUE(object) << int{call.status};
    // `%s` and a byte above 127 have to come through as they are, so the title must not serve as a
    // format on the way.
    platform::RegSetValue("Chart", "100%s \xF6");
    EXPECT_EQ(referenceText(*object), "linked,100%s \xF6,C:\\A, B.CHT,Range 1");
    platform::RegSetValue("Chart", "Charts, large");
    EXPECT_EQ(referenceText(*object), "linked,Chart,C:\\A, B.CHT,Range 1");
}

TEST_F(OleTest, WithoutItsProgramAnObjectStaysAsItIs) {
    copyFromProgram(native);
    data::OleObject *const object = paste();
    ASSERT_TRUE(object);
    // Compared again after the requests below: one that fails must not change the stored data.
    const std::vector<std::byte> before = oleDataOf(*object);
    const auto statusOf = [&](uint16_t property, std::string_view text) {
        set(*object, property, &text);
        return int{call.status};
    };
    EXPECT_EQ(statusOf(property::action, ""), status::classWithoutServer);
    // Now the class and one verb are known, but there is still no program to start. The status
    // therefore moves from classWithoutServer to serverNotStarted.
    platform::RegSetValue("Chart", "");
    platform::RegSetValue("Chart\\protocol\\StdFileEditing\\verb\\0", "&Edit");
    EXPECT_EQ(statusOf(property::action, ""), status::serverNotStarted);
    // `edit` matches `&Edit` without its ampersand and without regard to case, so it gets as far
    // as starting the program. `play` matches no verb and fails before that.
    EXPECT_EQ(statusOf(property::action, "edit"), status::serverNotStarted);
    EXPECT_EQ(statusOf(property::action, "play"), status::noServerAction);
    EXPECT_EQ(statusOf(property::action, "none"), 0);
    EXPECT_EQ(statusOf(property::reference, "embedded,Chart"), status::serverNotStarted);
    EXPECT_EQ(statusOf(property::reference, "linked,Chart,C:\\A.CHT,"), status::serverNotStarted);
    EXPECT_EQ(statusOf(property::reference, "embedded,Other"), status::classWithoutServer);
    EXPECT_EQ(statusOf(property::reference, "text"), status::wrongReferenceType);
    set(*object, property::uptodate, 1);
    EXPECT_EQ(call.status, status::serverNotStarted);
    EXPECT_EQ(oleDataOf(*object), before);
    EXPECT_EQ(referenceText(*object), "embedded,Chart,,Range 1");
    EXPECT_FALSE(get(*object, property::isopen));

    // What needs no program can be done, and undone.
    const std::string_view picture = "Static,Chart,,";
    EXPECT_TRUE(CDBSETSELECTPROP(call, client, property::reference, &picture)) << int{call.status};
    EXPECT_TRUE(nativeIn(*object).empty());
    EXPECT_EQ(statusOf(property::action, ""), status::staticObject);
    CDBSENDUNDO(call, client, data::command::undo);
    EXPECT_EQ(oleDataOf(*object), before);
    EXPECT_EQ(referenceText(*object), "embedded,Chart,,Range 1");
}

// Nobody knows who has made the data.
TEST_F(OleTest, DamagedDataShowACrossedBox) {
    data::OleObject &object = add<data::OleObject>(objectClass::OLE, {100, 100, 1500, 900});
    send(object, objectMessage::initialise);
    // Fifty equal bytes are no readable object, so the window now shows the sign for damaged data,
    // with which each round below is compared.
    ASSERT_TRUE(storeOleData(call, object, std::vector<std::byte>(50, std::byte{9})));
    const std::vector<uint32_t> crossed = shown();
    EXPECT_GT(blackIn(crossed), 500U);
    const std::vector<std::byte> sound = someOleData("Chart", native);
    int drawn = 0;
    for (unsigned seed = 0; seed < 500; ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        std::vector<std::byte> data = sound;
        // Changes one to four bytes at random places. For seeds that 3 divides the data are also
        // cut, to a length from 1 to the full size, so they are not empty.
        for (unsigned times = 1 + random() % 4; times > 0; --times)
            data[random() % data.size()] = std::byte(random());
        if (seed % 3 == 0) data.resize(1 + random() % data.size());
        // Whatever was made from the bytes of the round before has to go before new ones are
        // stored.
        releaseOle(object);
        ASSERT_TRUE(storeOleData(call, object, data));
        DamageObject(object, change::picture);
        drawn += shown() != crossed;
        ASSERT_EQ(call.status, 0);
    }
    // Damage may well lead to the box, but more than 50 of the 500 rounds must show something
    // else. Otherwise the loop would hardly reach the code that draws a picture.
    EXPECT_GT(drawn, 50);
}

TEST_F(OleTest, SizesFollowThePictureWhenTheyAreToldTo) {
    copyFromProgram(native);
    data::OleObject *const object = paste();
    ASSERT_TRUE(object);
    set(*object, property::bounds, pack(300, 300), pack(2300, 2300));
    EXPECT_EQ(onPage(object->bounds), (PageRect{300, 300, 2300, 2300}));
    set(*object, property::tracksize, 1);
    // The object was 2000 by 2000 and shrinks to about 1440 by 720, the size at which the fixture
    // put the drawing on the clipboard.
    const platform::Size size = onPage(object->bounds).size();
    EXPECT_NEAR(size.width, 1440, 20);
    EXPECT_NEAR(size.height, 720, 20);
    set(*object, property::size, 100, 100);
    // The other size is passed over without a change.
    EXPECT_EQ(onPage(object->bounds).size(), size);
    set(*object, property::bounds, pack(0, 0), pack(size.width, size.height));
    // Bounds of exactly the present size only move the object, and that is allowed.
    EXPECT_EQ(onPage(object->bounds), (PageRect{0, 0, size.width, size.height}));
}

} // namespace
} // namespace engine
