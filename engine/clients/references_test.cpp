/*
 * Tests references from making them to their end. The first group works on a shown book and checks
 * pages, parents, texts and random words; the second puts objects on a single page and checks
 * searches by name and id, removed objects and numbers that are used again. Status 66 stands for
 * something that is gone or not there, 9 for an object of another class.
 */
#include "engine/clients/object_texts.h"
#include "engine/clients/shown_book_test_fixture.h"
#include "engine/objects/page_test_fixture.h"
#include "engine/scripts/handler_cache.h"
#include "engine/values/conversion.h"

#include <random>

namespace engine {
namespace {

// Adds a round trip through text to the shown book: a text is turned into a reference, and the
// reference into a text with names.
class References : public ShownBookTest {
protected:
    // What a text names, shown again with names; an error in its place.
    std::string read(TypeCode type, std::string_view characters) {
        // A failed conversion gives no value, and shown then turns the error into the text that
        // the table of cases expects.
        const Value found = VALUEFROMSTRING(call, type, text(characters));
        if (!found) return shown(found);
        const Value name =
            OBJECTNAME(call, found, textOption::name | textOption::pageNumber | textOption::layer);
        return shown(name);
    }
};

TEST_F(References, StayWithTheirPages) {
    // Two pages join the one at position 0, then another goes in front, which pushes the moved
    // page from 1 to 2. After the move to 0 it is the first page, and the deleted one is the last,
    // at 3.
    const Reference moved = addPage(1), deleted = addPage(2);
    setName(moved, "Index");
    addPage(0);
    EXPECT_EQ(positionOf(moved), 2);
    CDBSENDVALUE(call, call.book, objectMessage::movePage, 2, 0);
    EXPECT_EQ(positionOf(moved), 0);
    EXPECT_EQ(nameOf(moved), "Index");
    EXPECT_EQ(Value(page(pageKind::first)), Value(moved));

    CDBSENDVALUE(call, call.book, objectMessage::deletePage, positionOf(deleted));
    EXPECT_EQ(call.status, 0);
    // The id is among the properties that need no answer from the class, yet it must fail too,
    // because the page is looked for first.
    for (const uint16_t property : {property::name, property::idNumber, property::script}) {
        CDBGETVALUE(call, deleted, property);
        EXPECT_EQ(call.status, 66) << property;
    }
    EXPECT_FALSE(setName(deleted, "Gone"));
    // The class stands in the reference itself, so it can be told even though the page is gone.
    EXPECT_EQ(CDBQUERYVALUE(call, deleted).classId, 5);
    EXPECT_EQ(call.status, 66);
    EXPECT_FALSE(CDBVIEWPAGEVALUE(call, client, deleted, ViewPageMode::repaint));
}

TEST_F(References, KnowWhatTheyBelongTo) {
    // The second page is put on the background of the first, so both have the same parent. The
    // third is given none and shares no parent with them.
    const Reference second = addPage(1, call.background), third = addPage(2);
    const Reference viewer(CDBCREATEGRAPHICREF(call, call.book, objectClass::Viewer, 0u));
    EXPECT_TRUE(CDBSAMEVALUEP(second, call.page, Sameness::parent));
    EXPECT_FALSE(CDBSAMEVALUEP(third, call.page, Sameness::parent));
    EXPECT_TRUE(CDBSAMEVALUEP(third, viewer, Sameness::book));
    // A viewer lies on no layer, so it shares the book with a page but never the layer.
    EXPECT_FALSE(CDBSAMEVALUEP(third, viewer, Sameness::layer));
    EXPECT_EQ(Value(Reference(CDBPARENTVALUE(call, second))), call.background);
    EXPECT_EQ(Value(Reference(CDBPARENTVALUE(call, call.background))), call.book);
    EXPECT_EQ(Value(Reference(CDBPARENTVALUE(call, viewer))), call.book);
    // A book is the top of the chain and has no parent.
    EXPECT_EQ(CDBPARENTVALUE(call, call.book), noValue);
    EXPECT_EQ(CDBGETCLASSNAMEVALUE(call, viewer), "Viewer");
    EXPECT_EQ(CDBGETCLASSIDVALUE(call, viewer, "recordfield"), 22);
}

TEST_F(References, ReadAndShowAsTexts) {
    const Reference second = addPage(1);
    setName(second, "Index");
    setName(backgroundOf(second), "Plain");
    // The plain text of a reference uses ids, which do not change when pages move; read asks for
    // names and page numbers instead.
    EXPECT_EQ(shown(VALUETOSTRING(call, second)), "Page id 1 of Book \"\"");
    EXPECT_EQ(shown(VALUETOSTRING(call, call.book)), "Book \"\"");

    // The first cases find something, the rest give an error. Page numbers count from 1 and ids
    // from 0, so "page 2" is the page called Index while "page id 0" is the first one, shown as
    // "Page 1" for want of a name. Case and extra spaces make no difference.
    const struct {
        TypeCode type;
        const char *text, *shown;
    } cases[] = {
        {valueType::layer, "this page", "Page 1"},
        {valueType::layer, "page 2", "Page \"Index\""},
        {valueType::layer, " PAGE  \"index\" of book \"\"", "Page \"Index\""},
        {valueType::layer, "page id 0", "Page 1"},
        {valueType::layer, "background \"plain\"", "Background \"Plain\""},
        {valueType::layer, "background id 0", "Background id 0"},
        {valueType::book, "book \"\"", "Book \"\""},
        {valueType::graphic, "viewer id 0", "Viewer id 0 of Book \"\""},

        {valueType::layer, "page 3", "error 8011: Cannot find page number 3."},
        {valueType::layer, "page \"None\"", "error 8012: Cannot find page \"None\"."},
        {valueType::layer, "page id 7", "error 8186: Cannot find page ID 7."},
        {valueType::layer, "background id 7", "error 8026: Cannot find background ID 7."},
        {valueType::layer, "pages 1", "error 8149: Not a page or background: pages 1."},
        {valueType::layer, "page 1 of", "error 8149: Not a page or background: page 1 of."},
        {valueType::book, "book \"\" now", "error 8150: Not a book: book \"\" now."},
        {valueType::book, "book \"C:\\NONE.QVN\"",
         "error 73: File not found. Try using a complete pathname."},
        {valueType::graphic, "button id 12", "error 8162: Not a valid object reference."},
        {valueType::graphic, "button \"OK\" of page 2", "error 8032: There is no object named OK."},
        {valueType::graphic, "knob \"OK\"", "error 8040: Not a graphic object: knob \"OK\"."},
    };
    for (const auto &one : cases) EXPECT_EQ(read(one.type, one.text), one.shown) << one.text;
}

// References come from scripts, which can write any number where a value stands.
TEST_F(References, StandAnyNumber) {
    // A fixed seed gives the same words on every run, so a failure can be repeated.
    std::mt19937 random(1);
    CallRecord own;
    // The calls get a record of their own that shares the heap. The many errors they cause stay
    // out of call, whose status is checked at the end.
    own.heap = call.heap;
    for (int i = 0; i < 20000; ++i) {
        // The type goes from bit 26 up, the class from bit 16 and the number below: type 27, class
        // 5 and number 3 give 1812267011. Small numbers make it likely that some words meet
        // entries in use, with a right or a wrong class.
        const uint32_t type = 26 + random() % 3, classId = random() % 64, number = random() % 24;
        const Value wrong(type << 26 | classId << 16 | number);
        std::string name;
        CDBGETVALUE(own, wrong, property::name, &name);
        CDBQUERYVALUE(own, wrong);
        CDBSAMEVALUEP(wrong, call.page, Sameness::parent);
        // Some of these words may be good by chance. The temporary Reference gives the count back
        // at once, so that none pile up over the rounds.
        Reference(CDBPARENTVALUE(own, wrong));
        Reference(CDBLAYEROFVALUE(own, wrong));
        Reference(CDBCREATEGRAPHICREF(own, wrong, static_cast<uint16_t>(classId), random() % 4));
        Reference(CDBCREATEPAGEREF(own, wrong, pageKind::next, wrong.word));
        CDBVIEWPAGEVALUE(own, client, wrong, ViewPageMode::repaint);
    }
    // The real page must have come through unharmed.
    EXPECT_EQ(nameOf(call.page), "");
    EXPECT_EQ(call.status, 0);
}

// Gives the page of the fixture a reference, so that the calls under test have a parent to start
// from.
class ObjectReferences : public PageTest {
protected:
    ObjectReferences() { call.page = referenceTo(*layer); }
    // call.page is a bare value that gives nothing back by itself. It is emptied before the count
    // is returned, so the destructor of the base finds no used-up reference there.
    ~ObjectReferences() override { CDBDEREFVALUE(std::exchange(call.page, noValue)); }
};

TEST_F(ObjectReferences, FindObjectsByTheNamesThatTheyHaveNow) {
    PageObject *const objects[] = {&add(objectClass::Ellipse, PageRect{0, 0, 720, 720}),
                                   &add(objectClass::Ellipse, PageRect{0, 0, 720, 720})};
    const auto rename = [&](int which, std::string_view name) {
        set(*objects[which], property::name, &name);
    };
    // The first search walks the page, the second fills the map and the third is answered from it,
    // so the result checked is the remembered one. Not found is -1, as 0 is a real id.
    const auto idOf = [&](std::string_view name) {
        // The second time it is known.
        for (int i = 0; i < 2; ++i)
            Reference(CDBCREATEGRAPHICREF(call, call.page, objectClass::Ellipse, name));
        const Reference found(CDBCREATEGRAPHICREF(call, call.page, objectClass::Ellipse, name));
        return found ? static_cast<int>(CDBQUERYVALUE(call, found).id) : -1;
    };
    rename(0, "Sun");
    rename(1, "Moon");
    EXPECT_EQ(idOf("moon"), 1);
    EXPECT_EQ(idOf("star"), -1);
    rename(0, "Moon"); // which lies behind the other one
    // Both are called Moon now, and the first in page order wins. The map from before the change
    // would still have led to 1.
    EXPECT_EQ(idOf("moon"), 0);
    // With the first Moon off the page the name must lead to the second. "Sun" stays unknown,
    // since its only bearer had been renamed.
    DispatchSend(call, layer->record, objectMessage::removeObject, placeOf(*objects[0]));
    EXPECT_EQ(idOf("moon"), 1);
    EXPECT_EQ(idOf("sun"), -1);
}

TEST_F(ObjectReferences, FindObjectsAndNoticeWhenTheyGo) {
    // Both objects get the same name but differ in class, so a search by name has to pass over the
    // rectangle, id 0, to reach the ellipse, id 1.
    PageObject &back = add(objectClass::Rectangle, PageRect{0, 0, 720, 720});
    PageObject &front = add(objectClass::Ellipse, PageRect{0, 0, 720, 720});
    const std::string_view name = "Sun";
    set(back, property::name, &name);
    set(front, property::name, &name);

    const Reference byName(CDBCREATEGRAPHICREF(call, call.page, objectClass::Ellipse, "SUN"));
    const Reference byId(CDBCREATEGRAPHICREF(call, call.page, objectClass::Ellipse, uint32_t{front.id}));
    ASSERT_TRUE(byName);
    // Found by name, by id or from its record, an object has one and the same word, so references
    // can be compared as values.
    EXPECT_EQ(Value(byName), Value(byId));
    EXPECT_EQ(Value(Reference(ReferenceFromObject(call, &front))), Value(byId));
    EXPECT_EQ(Value(Reference(CDBPARENTVALUE(call, byId))), call.page);
    EXPECT_EQ(Value(Reference(CDBLAYEROFVALUE(call, byId))), call.page);
    EXPECT_EQ(getText(byId, property::name), "Sun");
    EXPECT_EQ(CDBGETVALUE(call, byId, property::idNumber), 1);
    EXPECT_TRUE(CDBCLASSTABLEGETBEHAVIOR(call, byId, classMark::drawn));
    EXPECT_FALSE(CDBCLASSTABLEGETBEHAVIOR(call, byId, classMark::focusable));

    // The id exists but belongs to the rectangle, hence status 9. In a search by name the class is
    // part of what is looked for, so a line called Sun is just not there: 66.
    EXPECT_FALSE(Reference(CDBCREATEGRAPHICREF(call, call.page, objectClass::Ellipse, uint32_t{back.id})));
    EXPECT_EQ(call.status, 9);
    EXPECT_FALSE(Reference(CDBCREATEGRAPHICREF(call, call.page, objectClass::Line, "Sun")));
    EXPECT_EQ(call.status, 66);

    // The object leaves the list of the page before its memory is freed. The reference is still
    // held and must notice both.
    DispatchSend(call, layer->record, objectMessage::removeObject, placeOf(front));
    OBJFREENEAR(call, layer->record, Near<void>(placeOf(front)));
    EXPECT_EQ(getText(byId, property::name), "");
    EXPECT_EQ(call.status, 66);
    // The id comes from the reference and not from the freed record.
    EXPECT_EQ(CDBQUERYVALUE(call, byId).id, 1u);
    EXPECT_EQ(call.status, 66);
}

// Caches of handlers know objects by their references, without counting these.
TEST_F(ObjectReferences, TellWhenANumberComesBack) {
    const PageObject &first = add(objectClass::Rectangle, PageRect{0, 0, 720, 720});
    const PageObject &second = add(objectClass::Rectangle, PageRect{0, 0, 720, 720});
    // The Reference ends with the statement, so the word that comes back is no longer counted and
    // its number is free to be given out again.
    const auto wordOf = [&](const PageObject &object) {
        return Value(Reference(ReferenceFromObject(call, &object))).word;
    };
    const uint32_t word = wordOf(first), stamp = handlerStamp();
    // Makes and drops references to the second object until one has the word of the first. Both
    // are rectangles, so the class part is equal and only the number has to come round; the limit
    // ends the loop if it never does.
    int made = 0;
    while (wordOf(second) != word && made < 40000) ++made;
    EXPECT_LT(made, 40000);
    // The same word now means another object. A changed stamp is what tells a cache that what it
    // knew under this word no longer holds.
    EXPECT_NE(handlerStamp(), stamp);
}

} // namespace
} // namespace engine
