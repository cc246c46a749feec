// Objects whose records say something wrong of their class, their parts or their lengths: a page opens and
// works, or is refused. Sanitizers see more than this test itself.
#include "data/commands.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/objects/new_objects.h"
#include "engine/objects/page_test_fixture.h"
#include "engine/store/arena.h"
#include "engine/store/examine.h"
#include "platform/files.h"

#include <random>

namespace engine {
namespace {

namespace command = data::command;
using Bytes = std::vector<std::byte>;

// makePage draws a page with many classes of objects, recordsIn finds where its records lie in the
// saved file, and damage changes words there. The test writes each damaged copy with write and
// lets use edit and draw the page, if it can be viewed.
class DamagedPages : public PageTest {
protected:
    int64_t select(uint16_t number, MessageValue a = {}, MessageValue b = {}) {
        return CDBSENDSELECT(call, client, number, a, b);
    }

    void makePage() {
        using Points = std::vector<PagePoint>;
        // Boxes are drawn from two corners, paths from a course of three points.
        const Points corners{{1000, 1000}, {1900, 1600}}, course{{1000, 1000}, {1300, 1010}, {1900, 1600}};
        constexpr uint16_t boxes[] = {
            objectClass::Rectangle, objectClass::Ellipse,  objectClass::RoundedRectangle,
            objectClass::Line,      objectClass::Polygon,  objectClass::Button,
            objectClass::Field,     objectClass::ComboBox, objectClass::RecordField};
        constexpr uint16_t paths[] = {objectClass::Arc, objectClass::Pie, objectClass::AngledLine,
                                      objectClass::Curve, objectClass::IrregularPolygon};
        const auto draw = [&](uint16_t classId, const Points &points) {
            ASSERT_TRUE(Reference(CDBNEWOBJECT(call, client, classId, points, {}))) << classId;
        };
        for (const uint16_t classId : boxes) draw(classId, corners);
        for (const uint16_t classId : paths) draw(classId, course);
        select(command::selectAll);
        const std::string_view name = "price", words = "one two three";
        CDBSETSELECTPROP(call, client, property::userProperty, &name, text(std::string(50, 'x')).word);
        CDBSETSELECTPROP(call, client, property::name, &name);
        // Text goes to the text classes alone, and one by one, unlike the properties above, which
        // the whole selection gets.
        for (const ObjectPlace place : objectsOf(call, *layer->page()))
            if (PageObject &object = *nearRecord(layer->record, place); isTextClass(classOf(&object)))
                set(object, property::text, &words);
        select(command::selectClass, objectClass::Rectangle);
        select(command::duplicate);
        // Selecting the class again takes in both the rectangle and its duplicate, so the group
        // has two members.
        select(command::selectClass, objectClass::Rectangle);
        select(command::group);
        ASSERT_EQ(call.status, 0);
    }

    // The places of all records of the page in the file, and their sizes.
    struct Place {
        size_t at, size;
    };
    std::vector<Place> recordsIn(const Bytes &book) {
        // A segment in memory begins with 6 bytes that the file doesn't have. The image leaves
        // room for them so that offsets fit, and they are taken off again for the place in the
        // file: offset 50 in a segment stored at 2000 is byte 2044.
        constexpr uint32_t notStored = 6;
        std::vector<Place> places;
        // The segments come from the file on disk, the bytes from the argument, so both must be
        // the same book.
        for (const ExaminedSegment &segment : examineBook(call, "C:\\SOUND.QVN").segments) {
            if (segment.classId != objectClass::Page) continue;
            Bytes image(notStored + segment.length);
            std::copy_n(&book[segment.position], segment.length, &image[notStored]);
            Arena(image.data()).forEach([&](uint32_t record, uint16_t, uint32_t size) {
                places.push_back({segment.position + record - notStored, size});
            });
        }
        return places;
    }

    // Gives a record another class, or puts another word into it: one from elsewhere, as handles are, or a
    // limit.
    static void damage(Bytes &book, std::span<const Place> records, std::mt19937 &random) {
        const auto anyWord = [&] {
            const Place &record = records[random() % records.size()];
            // The last byte is left out so that a word of two bytes ends within the record: with
            // size 10 the offsets are 0 to 8. Half of the time it is among the first 8, where a
            // long record would otherwise seldom be hit.
            return record.at + random() % std::min<size_t>(record.size - 1, random() % 2 ? 8 : record.size);
        };
        for (unsigned changes = 1 + random() % 3; changes > 0; --changes) {
            const uint16_t numbers[] = {0, 1, 0x7FFF, 0xFFFF, static_cast<uint16_t>(random())};
            uint16_t word = numbers[random() % std::size(numbers)];
            size_t at = anyWord();
            // Half of the time a word from another place in the records replaces the number, which
            // gives values that look right but belong elsewhere.
            if (random() % 2) std::memcpy(&word, &book[anyWord()], sizeof word);
            if (random() % 3 == 0) {
                // The class stands in the two bytes before the record. It gets a number from 0 to
                // QvxBase inclusive.
                at = records[random() % records.size()].at - sizeof word;
                word = random() % (objectClass::QvxBase + 1);
            }
            std::memcpy(&book[at], &word, sizeof word);
        }
    }

    static void write(const Bytes &book) {
        const platform::File file = platform::_lcreat("C:\\DAMAGED.QVN", 0);
        platform::WriteAt(file, 0, book.data(), book.size());
        platform::_lclose(file);
    }

    void use(std::mt19937 &random) {
        const platform::DeviceContext screen = platform::CreateDC("DISPLAY");
        for (int step = 0; step < 8; ++step) {
            constexpr uint16_t commands[] = {command::duplicate, command::group, command::ungroup,
                                             command::clear,     command::copy,  command::paste};
            // Each step selects anew, since the command before may have removed, grouped or added
            // objects.
            select(command::selectAll);
            select(command::moveEnd, pack(20, 20));
            select(commands[random() % std::size(commands)]);
            if (random() % 3 == 0) CDBSENDUNDO(call, client, command::undo);
            // Fetched after the commands, which may have changed what the page has, so that the
            // loop below goes over its present objects.
            layer = threadOf(client)->page;
            DCState state(screen);
            PaintRecord paint{.dcState = state};
            for (const ObjectPlace place : objectsOf(call, *layer->page())) {
                PageObject *const object = nearRecord(layer->record, place);
                const std::string_view words = "other words";
                // A place may lead to no record. Text is changed before drawing, so the new words
                // have to be laid out with whatever the damage has left.
                if (object && isTextClass(classOf(object))) set(*object, property::text, &words);
                if (object) DrawObject(call, paint, *object);
            }
        }
        platform::DeleteDC(screen);
        layer = {};
    }
};

TEST_F(DamagedPages, OpenOrAreRefused) {
    makePage();
    // The fixture lets go of the page before it leaves the view; use does the same at its end.
    layer = {};
    CDBVIEWNONE(call, client);
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\SOUND.QVN"));
    ASSERT_TRUE(CDBFILECLOSE(call, client, true));
    Bytes sound;
    {
        const platform::File file = platform::_lopen("C:\\SOUND.QVN", platform::OF_READ);
        sound.resize(static_cast<size_t>(platform::FileLength(file)));
        platform::ReadAt(file, 0, sound.data(), sound.size());
        platform::_lclose(file);
    }
    const std::vector<Place> records = recordsIn(sound);
    // Makes sure that the page was really found and gives the damage enough to choose from.
    ASSERT_GT(records.size(), 50u);

    // One wrong class is enough, of an object or of the page itself.
    const auto classAt = [](Bytes &book, const Place &record) -> data::Stored<uint16_t> & {
        return reinterpret_cast<data::Stored<uint16_t> *>(&book[record.at])[-1];
    };
    for (const auto &[was, becomes] : {std::pair{objectClass::Polygon, objectClass::Picture},
                                       std::pair{objectClass::Page, objectClass::Background}}) {
        Bytes damaged = sound;
        // Both classes are there to be found: makePage draws a polygon, and the page is a record
        // of its own segment.
        const auto record =
            std::ranges::find_if(records, [&](const Place &place) { return classAt(damaged, place) == was; });
        classAt(damaged, *record) = becomes;
        write(damaged);
        // Exactly one fault: the wrong class must be noticed, and must not make sound records look
        // faulty.
        EXPECT_EQ(examineBook(call, "C:\\DAMAGED.QVN").faults.size(), 1u) << was;
    }

    int opened = 0;
    for (unsigned seed = 0; seed < 400; ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        Bytes damaged = sound;
        damage(damaged, records, random);
        write(damaged);
        // The damage is within the page, so the book itself must open. A refusal may come only
        // when the page is viewed, and then with the status damaged.
        ASSERT_TRUE(CDBFILEOPEN(call, client, "C:\\DAMAGED.QVN")) << int{call.status};
        if (CDBVIEWPAGE(call, client, pageKind::first)) {
            ++opened;
            use(random);
            CDBVIEWNONE(call, client);
            // After all that use did, the page must be fit to save, and the saved book is examined
            // again.
            EXPECT_TRUE(CDBFILESAVEAS(call, client, "C:\\USED.QVN", {.overwrite = true})) << int{call.status};
            // A wrong class may stay where nobody asks for one.
            for (const BookFault &fault : examineBook(call, "C:\\USED.QVN").faults)
                EXPECT_NE(fault.sentence.find("its class"), fault.sentence.npos) << fault.sentence;
        } else {
            EXPECT_EQ(call.status, status::damaged);
        }
        CDBVIEWNONE(call, client);
        ASSERT_TRUE(CDBFILECLOSE(call, client, true));
    }
    // At least half of the pages must be usable, or the test would show little but refusals.
    EXPECT_GT(opened, 200);
}

} // namespace
} // namespace engine
