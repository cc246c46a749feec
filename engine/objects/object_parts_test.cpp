/*
 * Checks that the records hanging from page objects, such as names, texts, user properties and
 * scripts, are owned exactly once. One side of the comparison is what the arena of the page holds,
 * the other what a walk from the page record reaches; the two must agree before and after the
 * objects are discarded. A second test copies a field within its page and looks at text, script
 * and lines of the copy.
 */
#include "engine/classes/user_properties.h"
#include "engine/copying/copies.h"
#include "engine/objects/page_test_fixture.h"
#include "engine/scripts/object_scripts.h"
#include "engine/store/arena.h"
#include "engine/store/parts.h"
#include "engine/text/lines.h"

#include <set>

namespace engine {
namespace {

// Calls itself for the parts of each part, so one call from the page goes down the whole tree. A
// place that turns up twice fails the test, because two owners would both free it.
struct Reached {
    const void *inSegment;
    std::set<uint32_t> places;

    template<class Record>
    void operator()(Near<Record> place, size_t count) {
        // A null place is a part that the object does not have.
        if (!place) return;
        EXPECT_TRUE(places.insert(place.offset).second) << place.offset;
        eachPartAt(inSegment, place, count, *this);
    }
};

class ObjectParts : public PageTest {
protected:
    std::set<uint32_t> records() {
        // The segment starts at a multiple of 64 KB, so clearing the low 16 bits of any address in
        // it gives its start: 0x2A0040 leads to 0x2A0000.
        const auto page = reinterpret_cast<uintptr_t>(layer->record);
        std::set<uint32_t> places;
        Arena(reinterpret_cast<std::byte *>(page & ~uintptr_t{0xFFFF}))
            .forEach([&](uint32_t place, auto, auto) { places.insert(place); });
        return places;
    }

    std::set<uint32_t> reachedFromPage() {
        // The walk reports parts, not the record it starts from, so the page is entered
        // beforehand. Otherwise it would be missing on this side only.
        Reached reached{layer->record, {principalOffset}};
        eachPartAt(layer->record, Near<data::Page>(principalOffset), 1, reached);
        return reached.places;
    }

    // Gives the object a part of each kind, so that a kind the walk forgets shows up as a
    // difference. Buttons keep their words as a caption, the others as a text.
    PageObject &addWithParts(uint16_t classId) {
        PageObject &object = add(classId, PageRect{100, 100, 900, 900});
        const std::string_view words = "words of an object";
        set(object, property::name, &words);
        setUserPropertyBytes(call, &object, object.userProperties, "price", std::vector<std::byte>(20));
        const ObjectScript script{.compiled = {}, .text = std::vector<std::byte>(100, std::byte{1})};
        EXPECT_TRUE(SetObjectScript(call, &object, script));
        set(object, classId == objectClass::Button ? property::caption : property::text, &words);
        return object;
    }
};

// A record that the walk misses is lost when a page is packed; one that nobody frees stays in the book for
// ever.
TEST_F(ObjectParts, AreAllFoundFromThePageAndGoWithTheirObject) {
    std::vector<PageObject *> objects;
    for (const uint16_t classId :
         {objectClass::Rectangle, objectClass::Button, objectClass::Field, objectClass::Polygon,
          objectClass::Curve, objectClass::AngledLine, objectClass::Arc})
        objects.push_back(&addWithParts(classId));
    EXPECT_EQ(reachedFromPage(), records());

    // A part that were not freed here would still be in the arena but no longer reachable.
    for (PageObject *const object : objects) DiscardNewObject(*object, layer->record, true);
    EXPECT_EQ(reachedFromPage(), records());
}

TEST_F(ObjectParts, AreCopied) {
    // The line breaks make three lines of the one and leave the other at one, so the counts below
    // show if the lines of two fields were mixed up.
    const std::string_view few = "Few", many = "Many\r\nlines\r\nof words";
    PageObject &other = add(objectClass::Field, PageRect{0, 0, 3000, 3000}),
               &field = add(objectClass::Field, PageRect{0, 0, 3000, 3000});
    set(other, property::text, &few);
    set(field, property::text, &many);
    // A script whose text has been removed still runs.
    const ObjectScript script{.compiled = std::vector<std::byte>(60, std::byte{1}), .text = {}};
    EXPECT_TRUE(SetObjectScript(call, &field, script));

    ASSERT_EQ(CopyObjects(call, *layer, std::vector{&field}, *layer).size(), 1u) << int{call.status};
    // The copy lies in front of everything, at the end of the list.
    PageObject &copy = *nearRecord(layer->record, objectsOf(call, *layer->page()).back());
    EXPECT_EQ(wordsIn(copy), many);
    EXPECT_EQ(GetObjectScript(call, &copy).compiled, script.compiled);
    EXPECT_EQ(LineCount(Text(call, static_cast<data::Field &>(other))), 1) << "it keeps its own lines";
    EXPECT_EQ(LineCount(Text(call, static_cast<data::Field &>(copy))), 3);
}

} // namespace
} // namespace engine
