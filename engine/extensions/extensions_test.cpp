/*
 * Tests how books take in extension libraries, use them, save them and let go of them. The
 * libraries are modules registered within this program under file names such as DIALS.QVX, and
 * adding one to a book runs its init function, which hands class descriptions to REGISTEROBJECT.
 * The tests then draw objects of these classes and reach their properties through references. What
 * libraries and tests have in common, the version of the dials and the notes of calls, lies in
 * platform::shared, so a test must set or clear it before the step that depends on it.
 */
#include "data/commands.h"
#include "engine/books/book_pages.h"
#include "engine/classes/near_text.h"
#include "engine/clients/target.h"
#include "engine/copying/copies.h"
#include "engine/editing/undo.h"
#include "engine/extensions/extension.h"
#include "engine/extensions/libraries.h"
#include "engine/extensions/registration.h"
#include "engine/objects/new_objects.h"
#include "engine/objects/page_test_fixture.h"
#include "platform/metrics.h"
#include "utilities/palettes.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace engine {
namespace {

// A library of which there are two versions. The second one gives its dials a scale.
struct Dial : data::ExtensionObject {
    data::Stored<uint16_t> level;
};
// Building on Dial keeps level in its old place and puts the new fields behind it, as a newer
// version must. The 40 bytes of room make the records clearly longer than those already stored in
// a book.
struct DialWithScale : Dial {
    data::Stored<uint16_t> scale;
    std::array<uint8_t, 40> room;
};
constexpr uint16_t levelNumber = firstLibraryProperty, scaleNumber = levelNumber + 1;

// Always 1, whatever is set, so a test can tell at once which library has answered.
int answerOf(const Dial &) {
    return 1;
}
// The engine has to catch this and turn it into status::extensionFailed.
void failOver(const Dial &, uint16_t) {
    throw std::runtime_error("The other maker has not thought of this.");
}
// A dial leads to no other records, so there is nothing to copy and its page may be packed.
bool copyBlocks(const Dial &, Dial *) {
    return true;
}

constexpr MessageAnswer messages[] = {answer<objectMessage::copyBlocks, copyBlocks>};
constexpr PropertyAccess older[] = {field<levelNumber, &Dial::level>};
constexpr PropertyAccess newer[] = {field<levelNumber, &Dial::level>,
                                    field<scaleNumber, &DialWithScale::scale>};
constexpr PropertyDescription levels[] = {{levelNumber, "level", data::PropertyType::integer}};
constexpr ClassDescription firstDial{
    .name = "dial", .size = ownSize<Dial>, .messages = messages, .properties = older, .descriptions = levels};
// The raised version lets a book tell the two libraries apart: it takes this one for records of
// the first, and refuses the first for records of this one.
constexpr ClassDescription secondDial{
    .name = "dial", .version = 2, .size = ownSize<DialWithScale>, .messages = messages, .properties = newer};

struct Installed {
    int version = 1;
};
// Looks at the version on each call, so a test can exchange the library between closing a book and
// opening it again.
bool initDials(CallRecord &call, const ExtensionInterface &engine, ExtensionRegistration &registration) {
    const bool isOld = platform::shared<Installed>().version == 1;
    return engine.REGISTEROBJECT(call, registration, isOld ? firstDial : secondDial);
}
const platform::ModuleRegistration dials{
    {.name = "DIALS", .fileName = "DIALS.QVX", .entries = {{"QVXInit", initDials}}}};

// Another maker has dials, too, and a class with the name of a property, on which a third library builds.
constexpr PropertyAccess answers[] = {has<levelNumber, answerOf, failOver>};
// Differs from the other makers' "dial" only in its capital letter, which isn't enough to make it
// another name.
constexpr ClassDescription otherDial{.name = "Dial", .size = 2, .properties = answers};
constexpr ClassDescription caption{.name = "caption"};
bool initOthers(CallRecord &call, const ExtensionInterface &engine, ExtensionRegistration &registration) {
    return engine.REGISTEROBJECT(call, registration, otherDial) &&
           engine.REGISTEROBJECT(call, registration, caption);
}
const platform::ModuleRegistration others{
    {.name = "OTHERS", .fileName = "OTHERS.QVX", .entries = {{"QVXInit", initOthers}}}};

// The record holds only the way to the text, which is a piece of memory of its own. That is why
// this class must answer for copying, freeing and streaming.
struct Title : data::ExtensionObject {
    Near<void> text;
};
constexpr uint16_t textNumber = firstLibraryProperty;
std::string_view textOfTitle(const Title &title) {
    return nearText(&title, title.text);
}
bool setTitle(Request<Title> title, std::string_view text) {
    return setNearText(title.call, title.record, title->text, text);
}
// The copy begins with the same bytes, so its field still leads to the text of the original. It is
// cleared first, or setting the new text would touch the old one.
bool copyText(Request<Title> title, Title *copy) {
    copy->text = {};
    return setNearText(title.call, copy, copy->text, textOfTitle(*title));
}
// The text goes before the record that leads to it, and passOn then leaves the rest to the base.
// The call record is its own, so freeing the text doesn't change the status of the request.
int64_t destroyTitle(Request<Title> title) {
    CallRecord own;
    setNearText(own, title.record, title->text, {});
    return title.passOn();
}
// The text comes before what the base writes. readTitle must take things in the same order, or the
// base would read the text as its own data.
int64_t writeTitle(Request<Title> title, WriteBuffer *to) {
    to->putText(textOfTitle(*title));
    return title.passOn();
}
int64_t readTitle(Request<Title> title, ReadBuffer *from) {
    // After streaming, the field still has the place from the original object, which isn't the
    // property of this one.
    title->text = {};
    setNearText(title.call, title.record, title->text, from->text());
    return title.passOn();
}
constexpr MessageAnswer titleMessages[] = {
    answer<objectMessage::copyBlocks, copyText>,
    answer<objectMessage::destroy, destroyTitle>,
    answer<objectMessage::writeStream, writeTitle>,
    answer<objectMessage::readStream, readTitle>,
};
constexpr PropertyAccess titleProperties[] = {has<textNumber, textOfTitle, setTitle>};
// Its base comes from OTHERS, so that library must be in the book first. The size counts from
// ExtensionObject, which fits because caption adds no fields.
constexpr ClassDescription title{.name = "title",
                                 .base = "caption",
                                 .size = ownSize<Title>,
                                 .messages = titleMessages,
                                 .properties = titleProperties};
bool initTitles(CallRecord &call, const ExtensionInterface &engine, ExtensionRegistration &registration) {
    return engine.REGISTEROBJECT(call, registration, title);
}
const platform::ModuleRegistration titles{
    {.name = "TITLES", .fileName = "TITLES.QVX", .entries = {{"QVXInit", initTitles}}}};

// Its first class is sound, its second one is not.
constexpr ClassDescription sound{.name = "sound"}, tooLarge{.name = "huge", .size = 65500};
// The sound class is already registered when the huge one is refused, so the engine has to take it
// back.
bool initFaulty(CallRecord &call, const ExtensionInterface &engine, ExtensionRegistration &registration) {
    return engine.REGISTEROBJECT(call, registration, sound) &&
           engine.REGISTEROBJECT(call, registration, tooLarge);
}
const platform::ModuleRegistration faulty{
    {.name = "FAULTY", .fileName = "FAULTY.QVX", .entries = {{"QVXInit", initFaulty}}}};

bool initThrowing(CallRecord &, const ExtensionInterface &, ExtensionRegistration &) {
    throw std::runtime_error("There is no such lamp.");
}
const platform::ModuleRegistration throwing{
    {.name = "THROWING", .fileName = "THROWING.QVX", .entries = {{"QVXInit", initThrowing}}}};

// What the engine has asked of a library.
struct Calls {
    std::string text;
};
// Puts a space behind each word, hence the space at the end of all expected texts.
void note(std::string_view what) {
    platform::shared<Calls>().text += std::string(what) + ' ';
}

// Objects with windows of their own: here only their numbers.
struct Pane : data::ExtensionObject {
    data::Stored<uint16_t> window;
};
// The window behind serves in both directions: it says what this pane must lie behind, and takes
// the pane's own window for the next one. Panes 1 and 2, asked from front to back, note "1<0 2<1",
// where 0 means that nothing lies in front.
int restack(const Pane &pane, platform::Window *behind, uint16_t) {
    note(std::to_string(pane.window) + "<" + std::to_string(behind->number()));
    *behind = platform::Window(pane.window);
    return 0;
}
int leaveView(const Pane &pane, uint16_t, uint16_t) {
    note("leave" + std::to_string(pane.window));
    return 0;
}
constexpr MessageAnswer paneMessages[] = {answer<objectMessage::restack, restack>,
                                          answer<objectMessage::leave, leaveView>};
constexpr PropertyAccess paneProperties[] = {field<levelNumber, &Pane::window>};
constexpr ClassDescription pane{.name = "pane",
                                .size = ownSize<Pane>,
                                .marks = classMark::ownsWindows,
                                .messages = paneMessages,
                                .properties = paneProperties};
bool initPanes(CallRecord &call, const ExtensionInterface &engine, ExtensionRegistration &registration) {
    return engine.REGISTEROBJECT(call, registration, pane);
}
const platform::ModuleRegistration panes{
    {.name = "PANES", .fileName = "PANES.QVX", .entries = {{"QVXInit", initPanes}}}};

// A library that runs controls of another kind, with one such control.
constexpr ClassDescription slider{.name = "slider"};
// Has no entries of its own: the support library below registers the class in its name.
const platform::ModuleRegistration sliders{{.name = "SLIDERS", .fileName = "SLIDERS.VBX"}};
// Is handed the module of the controls and registers only for SLIDERS. The note shows the mode and
// the number that VbxNewBook has answered, as in "init1,7".
uint16_t vbxInit(CallRecord &call, uint16_t mode, platform::Module library,
                 ExtensionRegistration &registration, uint32_t book) {
    note("init" + std::to_string(mode) + "," + std::to_string(book));
    return library == platform::GetModuleHandle("SLIDERS") && REGISTEROBJECT(call, registration, slider);
}
// The number 7 stands for a book here: VbxNewBook gives it out, and VbxInit and VbxDestroyBook get
// it back. As note returns nothing, the comma passes on the value behind it.
const platform::ModuleRegistration support{
    {.name = "QV40VBX",
     .fileName = "QV40VBX.DLL",
     .entries = {
         {"VbxInit", vbxInit},
         {"VbxLibInit", +[] { note("library"); }},
         {"VbxNewBook", +[] { return note("book"), uint32_t{7}; }},
         {"VbxDestroyBook", +[](uint32_t book) { return note("end" + std::to_string(book)), uint16_t{1}; }},
         {"VbxUnloadLibrary", +[](platform::Module, uint32_t) { return note("unload"), uint16_t{1}; }}}}};

class ExtensionsTest : public PageTest {
protected:
    using BookTest::get;

    AddedLibrary addExtension(std::string_view name) { return addLibrary(call, book(), name); }
    // Answers 0 for a name that the book doesn't know.
    uint16_t classNamed(std::string_view name) {
        const ClassRow *const row = book().classes->find(name);
        return row ? row->id : uint16_t{0};
    }
    // All objects get the same bounds, so tests tell them apart by reference, name or order, never
    // by place on the page. If drawing fails the reference is empty, and call has the status.
    Reference draw(std::string_view name) {
        const PagePoint corners[] = {{100, 100}, {900, 700}};
        return Reference(CDBNEWOBJECT(call, client, classNamed(name), corners, {}));
    }
    // Closes the book and opens it again; the status of that.
    int openAgain(std::string_view path) {
        // The layer belongs to the book that is about to close, so it is let go first and fetched
        // anew after opening. When opening fails it stays empty, and the test mustn't use the
        // page.
        layer = {};
        CDBVIEWNONE(call, client);
        CDBFILECLOSE(call, client, true);
        if (!CDBFILEOPEN(call, client, path)) return call.status;
        CDBVIEWPAGE(call, client, pageKind::first);
        layer = threadOf(client)->page;
        return 0;
    }
    int saveAndOpenAgain(std::string_view path) {
        EXPECT_TRUE(CDBFILESAVEAS(call, client, path, {.overwrite = true})) << int{call.status};
        return openAgain(path);
    }
    // Only classes that came from libraries; those of the system are left out.
    std::vector<std::string> classes() {
        std::vector<std::string> names;
        for (const ClassRow *const row : book().classes->all())
            if (row->extension) names.emplace_back(row->name);
        return names;
    }
    using Names = std::vector<std::string>;
};

TEST_F(ExtensionsTest, NewLibrariesTakeOverOldObjects) {
    ASSERT_EQ(addExtension("c:\\anywhere\\dials.qvx"), AddedLibrary::added) << int{call.status};
    std::vector<Reference> known;
    for (int i = 0; i < 4; ++i) {
        known.push_back(draw("dial"));
        ASSERT_TRUE(known.back()) << int{call.status};
        CDBSETVALUE(call, known.back(), levelNumber, 10 + i);
        setText(known.back(), property::name, "dial" + std::to_string(i));
    }
    // The references lead into the open book and must go before it is closed.
    known.clear();
    ASSERT_EQ(saveAndOpenAgain("C:\\DIALS.QVN"), 0);

    // Looks the dial up by name on each use, since neither a reference nor a class number from
    // before can be relied on after the book was opened again.
    const auto dial = [&](int i) {
        const std::string name = "dial" + std::to_string(i);
        return Reference(CDBCREATEGRAPHICREF(call, page(pageKind::first), classNamed("dial"), name));
    };
    platform::shared<Installed>().version = 2;
    ASSERT_EQ(openAgain("C:\\DIALS.QVN"), 0);
    // Making the old records longer doesn't count as a change by the user.
    EXPECT_FALSE(CDBFILESTATUS(call, client).changed);
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(get(dial(i), levelNumber), 10 + i);
        // The added fields of an old record begin as 0, while the levels 10 to 13 are kept.
        EXPECT_EQ(get(dial(i), scaleNumber), 0);
        CDBSETVALUE(call, dial(i), scaleNumber, 500 + i);
    }
    // No dial was lost or doubled when the records grew.
    EXPECT_EQ(objectsOf(call, *layer->page()).size(), 4u);
    ASSERT_EQ(saveAndOpenAgain("C:\\DIALS.QVN"), 0);
    EXPECT_EQ(get(dial(3), scaleNumber), 503);

    // The old library would lose the scales.
    platform::shared<Installed>().version = 1;
    EXPECT_EQ(openAgain("C:\\DIALS.QVN"), status::extensionUnusable);
    EXPECT_EQ(refusedLibrary(), "DIALS.QVX");
    platform::shared<Installed>().version = 2;
    // The refused attempt has left the file as it was, so the newer library still finds level and
    // scale.
    ASSERT_EQ(openAgain("C:\\DIALS.QVN"), 0);
    EXPECT_EQ(get(dial(0), scaleNumber), 500);
    EXPECT_EQ(get(dial(0), levelNumber), 10);
}

TEST_F(ExtensionsTest, ClassesOfTheSameNameWorkSideBySide) {
    ASSERT_EQ(addExtension("DIALS.QVX"), AddedLibrary::added);
    ASSERT_EQ(addExtension("OTHERS.QVX"), AddedLibrary::added) << int{call.status};
    // Names are compared without regard to case, so "Dial" collides with "dial" and becomes
    // "Dial1"; "caption" collides with a property and becomes "caption1".
    EXPECT_EQ(classes(), Names({"dial", "Dial1", "caption1"}));
    const Reference first = draw("dial"), second = draw("dial1");
    CDBSETVALUE(call, first, levelNumber, 7);
    EXPECT_EQ(get(first, levelNumber), 7);
    EXPECT_EQ(get(second, levelNumber), 1);

    // In another book they have other numbers and names, and objects find their own classes.
    const Client other = CDBCREATEINSTANCE(call, {}, true, 0);
    ASSERT_TRUE(CDBFILENEW(call, other, {5000, 3000}));
    BookFile &target = *threadOf(other)->book;
    // The order is the reverse of the first book's. Here "Dial" keeps its name and the other
    // becomes "dial1", so a copy that went by name or number would end up in the wrong class.
    ASSERT_EQ(addLibrary(call, target, "OTHERS.QVX"), AddedLibrary::added);
    ASSERT_EQ(addLibrary(call, target, "DIALS.QVX"), AddedLibrary::added);
    const Reference targetPage(
        CDBCREATEPAGEREF(call, Reference(CDBCREATEBOOKREF(call, {}, other)), pageKind::first, {}));
    const Reference copy(CDBCOPYOBJECTVALUE(call, first, targetPage)),
        otherCopy(CDBCOPYOBJECTVALUE(call, second, targetPage));
    ASSERT_TRUE(copy && otherCopy) << int{call.status};
    EXPECT_EQ(get(copy, levelNumber), 7);
    EXPECT_EQ(CDBGETCLASSNAMEVALUE(call, copy), "dial1");
    EXPECT_EQ(get(otherCopy, levelNumber), 1);
    // Only one of the two copies belongs to DIALS; the other is counted with OTHERS.
    EXPECT_EQ(libraryDetails(call, target, "dials.qvx").classes.at(0).objects, 1u);
    CDBFILECLOSE(call, other, true);
    CDBDESTROYINSTANCE(call, other);
}

TEST_F(ExtensionsTest, AreRemovedOnlyWhenNobodyNeedsThem) {
    EXPECT_EQ(removeLibrary(call, book(), "others.qvx"), RemovedLibrary::unknown);
    // Titles build on caption, which the book doesn't have yet.
    EXPECT_EQ(addExtension("titles.qvx"), AddedLibrary::failed) << "there is nothing to build on";
    EXPECT_EQ(call.status, status::noClass);
    ASSERT_EQ(addExtension("others.qvx"), AddedLibrary::added);
    EXPECT_EQ(addExtension("others.qvx"), AddedLibrary::known);
    ASSERT_EQ(addExtension("titles.qvx"), AddedLibrary::added);
    const auto remove = [&](std::string_view name) { return removeLibrary(call, book(), name); };
    // No object is drawn yet, but the class title still needs its base.
    EXPECT_EQ(remove("others.qvx"), RemovedLibrary::isNeeded);

    const Reference drawn = draw("title");
    ASSERT_TRUE(drawn) << int{call.status};
    const Reference copied(CDBCOPYOBJECTVALUE(call, drawn, page(pageKind::first)));
    // Both the drawn object and its copy hold the library. Each round checks before it discards,
    // so the second shows that one remaining object is enough.
    for (const Reference &one : {drawn, copied}) {
        EXPECT_EQ(remove("titles.qvx"), RemovedLibrary::inUse);
        const Target target(call, one);
        DiscardNewObject(*reinterpret_cast<PageObject *>(target.record()), layer->record, true);
    }
    // Goes in the reverse order of adding: once titles are gone, nothing builds on OTHERS any
    // more.
    EXPECT_EQ(remove("titles.qvx"), RemovedLibrary::removed);
    EXPECT_EQ(remove("others.qvx"), RemovedLibrary::removed);
    EXPECT_EQ(classes(), Names());
    EXPECT_EQ(saveAndOpenAgain("C:\\BOOK.QVN"), 0);
    EXPECT_EQ(librariesOf(call, book()), Names());
}

TEST_F(ExtensionsTest, TheRegistryOfABookMayNameAnything) {
    ASSERT_EQ(addExtension("dials.qvx"), AddedLibrary::added);
    // Class numbers come from the file and can be anything. Each of these is refused as damage,
    // while 61, put into the same entry below, is accepted. The entry is found by name and
    // library, so a wrong number from one round doesn't hinder the next.
    for (const int id : {int{objectClass::Page}, 300, 59}) {
        {
            ClassRegistry registry(call, book());
            registry.find("dial", "DIALS.QVX")->id = static_cast<uint16_t>(id);
        }
        EXPECT_FALSE(ClassBindingLoad(call, book())) << id;
        EXPECT_EQ(call.status, status::damaged) << id;
    }
    ClassRegistry registry(call, book());
    registry.find("dial", "DIALS.QVX")->id = 61;
    EXPECT_TRUE(ClassBindingLoad(call, book())) << int{call.status};
}

TEST_F(ExtensionsTest, ChangesOfTheirPropertiesCanBeUndone) {
    ASSERT_EQ(addExtension("dials.qvx"), AddedLibrary::added);
    const Reference dial = draw("dial");
    CDBSETVALUE(call, dial, levelNumber, 3);
    {
        // The group ends with the braces, before undo is sent. Undo therefore takes back the step
        // from 3 to 4 and not the earlier one to 3.
        const UndoGroup group(client);
        CDBSETVALUE(call, dial, levelNumber, 4);
    }
    CDBSENDUNDO(call, client, data::command::undo);
    EXPECT_EQ(get(dial, levelNumber), 3);
}

TEST_F(ExtensionsTest, MayThrowWithoutEndingTheProgram) {
    ASSERT_EQ(addExtension("others.qvx"), AddedLibrary::added);
    // With DIALS absent, the name finds the class of OTHERS, whose setter throws.
    const Reference dial = draw("dial");
    CDBSETVALUE(call, dial, levelNumber, 3);
    EXPECT_EQ(call.status, status::extensionFailed);
    // The class still answers after its failure, so one exception doesn't put it out of use.
    EXPECT_EQ(get(dial, levelNumber), 1);

    EXPECT_EQ(addExtension("throwing.qvx"), AddedLibrary::failed);
    EXPECT_EQ(call.status, status::extensionFailed);
}

TEST_F(ExtensionsTest, LeaveNothingBehindWhenTheyAreRefused) {
    EXPECT_EQ(addExtension("faulty.qvx"), AddedLibrary::failed);
    EXPECT_EQ(call.status, status::recordTooLarge);
    EXPECT_EQ(addExtension("nowhere.qvx"), AddedLibrary::failed);
    EXPECT_EQ(call.status, status::extensionUnusable);
    // The length is given because the name has a zero byte inside: 7 letters, the zero and 4
    // characters make 12. Without it the view would end at "nowhere" and test nothing new.
    EXPECT_EQ(addExtension(std::string_view("nowhere\0.qvx", 12)), AddedLibrary::failed);
    EXPECT_EQ(addExtension("QV40BAS"), AddedLibrary::failed) << "a library, but no extension";
    // FAULTY had registered a class before it failed, and that one must be gone as well.
    EXPECT_EQ(classes(), Names());
    EXPECT_EQ(librariesOf(call, book()), Names());
    EXPECT_EQ(saveAndOpenAgain("C:\\BOOK.QVN"), 0);
}

TEST_F(ExtensionsTest, PagesArePackedWithWhatOnlyTheLibraryKnows) {
    ASSERT_EQ(addExtension("others.qvx"), AddedLibrary::added);
    ASSERT_EQ(addExtension("titles.qvx"), AddedLibrary::added);
    // Whether the newest object has another place after its page had many holes and was saved.
    const auto isMovedBySaving = [&] {
        // The 40 titles with 500 characters each lie before the last one. Discarding them leaves
        // about 20,000 bytes of holes, so packing must give the last title another place.
        std::vector<Reference> dropped;
        for (int i = 0; i < 40; ++i)
            setText(dropped.emplace_back(draw("title")), textNumber, std::string(500, 'x'));
        setText(draw("title"), textNumber, "what the book is about");
        const ObjectPlace before = objectsOf(call, *layer->page()).back();
        for (const Reference &one : dropped) {
            const Target target(call, one);
            DiscardNewObject(*reinterpret_cast<PageObject *>(target.record()), layer->record, true);
        }
        dropped.clear();
        EXPECT_EQ(saveAndOpenAgain("C:\\TITLES.QVN"), 0);
        const ObjectPlace now = objectsOf(call, *layer->page()).back();
        // Reads through the record itself. If packing had moved the title without its text, the
        // field would lead to the wrong place and the comparison would fail.
        EXPECT_EQ(textOfTitle(*reinterpret_cast<const Title *>(nearRecord(layer->record, now))),
                  "what the book is about");
        return !(now == before);
    };
    // All objects on the page are titles, which answer copyBlocks with true, so the page is
    // packed.
    EXPECT_TRUE(isMovedBySaving());
    draw("caption1"); // which may lead to anything
    // The caption leaves copyBlocks to the base, which answers 0. A single such object keeps the
    // whole page as it is, with the titles on it.
    EXPECT_FALSE(isMovedBySaving());
}

TEST_F(ExtensionsTest, DamagedCopiesDoNoHarm) {
    ASSERT_EQ(addExtension("others.qvx"), AddedLibrary::added);
    ASSERT_EQ(addExtension("titles.qvx"), AddedLibrary::added);
    const Reference drawn = draw("title");
    setText(drawn, textNumber, "as it was");
    setText(drawn, property::name, "heading");
    PageObject *const object = nearRecord(layer->record, objectsOf(call, *layer->page())[0]);
    const ObjectStream whole = SerialWriteObjects(call, *layer, {&object, 1});
    // Spoils one byte at a time, so lengths, class numbers and text are all hit in turn. Whatever
    // objects still come out are freed at once, and the original must keep its text: a copy that
    // still shared it would destroy it here.
    for (size_t i = 0; i < whole.size(); ++i) {
        ObjectStream damaged = whole;
        damaged[i] ^= std::byte{0xFF};
        std::ranges::for_each(SerialReadObjects(call, *layer, damaged), FreeObject);
        ASSERT_EQ(getText(drawn, textNumber), "as it was") << i;
    }
    // The whole stream must still give exactly one title, which shows that the failures above came
    // from the damage alone.
    const auto copies = SerialReadObjects(call, *layer, whole);
    ASSERT_EQ(copies.size(), 1u);
    EXPECT_EQ(textOfTitle(*reinterpret_cast<const Title *>(copies[0])), "as it was");
    FreeObject(copies[0]);
    // Only the drawn title is left in the count, so the copies read from damaged streams were all
    // given back.
    EXPECT_EQ(libraryDetails(call, book(), "titles.qvx").classes.at(0).objects, 1u);
}

TEST_F(ExtensionsTest, PagesBringTheirLibrariesIntoAnotherBook) {
    ASSERT_EQ(addExtension("dials.qvx"), AddedLibrary::added);
    const Reference drawn = draw("dial");
    CDBSETVALUE(call, drawn, levelNumber, 12);
    // The copied page keeps the numbers of its objects, so this one finds the dial in the other
    // book.
    const auto id = static_cast<uint32_t>(get(drawn, property::idNumber));
    const Client other = CDBCREATEINSTANCE(call, {}, true, 0);
    ASSERT_TRUE(CDBFILENEW(call, other, {5000, 3000}));
    BookFile &target = *threadOf(other)->book;
    const PageTransfer all{.mode = PageTransfer::all};
    // The target has no library of its own here; it must come along with the pages.
    EXPECT_EQ(DispatchSend(call, target.record.get(), objectMessage::transferPages, &book(), &all), 1)
        << int{call.status};
    const Reference copied(
        CDBCREATEPAGEREF(call, Reference(CDBCREATEBOOKREF(call, {}, other)), pageKind::first, {}));
    // Asks the target for the class, since the same class can have another number there.
    const Reference dial(CDBCREATEGRAPHICREF(call, copied, target.classes->find("dial")->id, id));
    EXPECT_EQ(get(dial, levelNumber), 12);
    CDBFILECLOSE(call, other, true);
    CDBDESTROYINSTANCE(call, other);
}

TEST_F(ExtensionsTest, ControlsOfAnotherKindAreLeftToTheirLibrary) {
    // A reference to the shared text, so it shows all later notes, and clearing it clears them for
    // the library, too.
    std::string &calls = platform::shared<Calls>().text;
    ASSERT_EQ(addExtension("sliders.vbx"), AddedLibrary::added) << int{call.status};
    EXPECT_TRUE(draw("slider"));
    EXPECT_EQ(calls, "library book init1,7 ");
    ASSERT_EQ(saveAndOpenAgain("C:\\SLIDERS.QVN"), 0);
    // The text runs on from the check above. Saving and closing add a second start and two ends,
    // and opening adds a third start, so one start remains open.
    EXPECT_EQ(calls, "library book init1,7 library book init1,7 end7 end7 library book init1,7 ");
    calls.clear();
    // The slider must go first, as a library with objects in the book can't be removed.
    DiscardNewObject(*nearRecord(layer->record, objectsOf(call, *layer->page())[0]), layer->record, true);
    EXPECT_EQ(removeLibrary(call, book(), "sliders.vbx"), RemovedLibrary::removed);
    EXPECT_EQ(calls, "unload ");
}

TEST_F(ExtensionsTest, WindowsOfObjectsLieAsTheObjectsDo) {
    ASSERT_EQ(addExtension("panes.qvx"), AddedLibrary::added);
    const Reference back = draw("pane"), front = draw("pane");
    CDBSETVALUE(call, back, levelNumber, 1);
    CDBSETVALUE(call, front, levelNumber, 2);
    std::string &calls = platform::shared<Calls>().text;
    // Drops whatever was noted while the panes were drawn.
    calls.clear();
    const Target target(call, back);
    // Moves the pane that was at the back to index 1, in front of the other.
    DispatchSend(call, layer->record, objectMessage::moveToIndex,
                 placeOf(*reinterpret_cast<PageObject *>(target.record())), 1);
    // Pane 1 is now in front and is asked first, with nothing before it; pane 2 then goes behind
    // it.
    EXPECT_EQ(calls, "1<0 2<1 ");
    calls.clear();
    CDBVIEWNONE(call, client);
    // Leaving runs the other way, from back to front, so pane 2 comes first.
    EXPECT_EQ(calls, "leave2 leave1 ");
    CDBVIEWPAGE(call, client, pageKind::first);
    // Showing the page again puts the windows in order anew, although no object has moved.
    EXPECT_EQ(calls, "leave2 leave1 1<0 2<1 ");
}

TEST_F(ExtensionsTest, EveryServiceHasAnEntry) {
    // Reads the interface as a row of function pointers, which holds as long as it has nothing
    // else in it. An entry that was added but not filled in is then found, and its index is shown.
    const auto *const entries = reinterpret_cast<void (*const *)()>(&extensionInterface);
    for (size_t i = 0; i < sizeof extensionInterface / sizeof *entries; ++i) EXPECT_TRUE(entries[i]) << i;
    EXPECT_EQ(extensionInterface.QVXSENDINST({}, event::systemBooks, {}, {}), 0);
    EXPECT_EQ(extensionInterface.QVXCURRENTCDBID(), client);
    // The largest 16-bit number must stay positive; taken as signed it would show as -1.
    EXPECT_EQ(shown(extensionInterface.QVXCTOVALUE(call, uint16_t{65535})), "65535");
}

TEST_F(ExtensionsTest, DrawInTheColoursOfABook) {
    ASSERT_EQ(addExtension("panes.qvx"), AddedLibrary::added);
    const platform::DeviceContext context = platform::CreateDC("DISPLAY");
    // The text colour has its highest bit set and so names a system colour, while the ground is a
    // colour itself. That covers both ways in which prepareColors reads them.
    const ControlColors control{context, 0x80000000 | platform::COLOR_WINDOWTEXT, 0x123456};
    const Reference pane = draw("pane");
    // Panes don't answer this message, so the base of all extension classes does.
    CDBSENDVALUE(call, pane, objectMessage::prepareColors, &control);
    EXPECT_EQ(call.status, 0);
    EXPECT_EQ(platform::GetTextColor(context), platform::GetSysColor(platform::COLOR_WINDOWTEXT));
    EXPECT_EQ(platform::GetBkColor(context), 0x123456u);
    platform::DeleteDC(context);

    const platform::Palette palette = extensionInterface.QVXGETSTANDARDQVPALETTE(call, layer->record);
    std::vector<platform::PALETTEENTRY> entries(256);
    ASSERT_EQ(platform::GetPaletteEntries(palette, 0, entries), 256);
    // Compares red, green and blue only; the flags of an entry don't matter.
    const auto isThere = [&](platform::ColorRef color) {
        return std::ranges::any_of(entries, [&](const platform::PALETTEENTRY &entry) {
            return platform::RGB(entry.peRed, entry.peGreen, entry.peBlue) == color;
        });
    };
    EXPECT_TRUE(std::ranges::all_of(utilities::baseColours, isThere));
    platform::DeleteObject(palette);
}

} // namespace
} // namespace engine
