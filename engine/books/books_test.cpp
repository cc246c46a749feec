/*
 * Drives books through client calls and messages and checks that page order, names, settings and
 * references hold while books are edited, shared, saved, reopened, copied and replaced. The
 * fixture shows a book and keeps references to it and its page in `call`; continueIn moves the
 * client to another file and makes these references anew, so that a test can compare before with
 * after. Each test starts from a fresh fixture, but inside a test the order of steps matters,
 * because later expectations count on which books are open, changed or referred to by then.
 */
#include "data/commands.h"
#include "engine/books/book_pages.h"
#include "engine/clients/shown_book_test_fixture.h"
#include "engine/editing/undo.h"
#include "engine/scripts/object_scripts.h"
#include "engine/store/examine.h"
#include "platform/clock.h"
#include "platform/tasks.h"

#include <random>

namespace engine {
namespace {

// The counts ask `call.book` each time, so after continueIn they are about the book that was
// reopened.
class Books : public ShownBookTest {
protected:
    int pageCount() { return static_cast<int>(get(call.book, property::pageCount)); }
    int backgroundCount() { return static_cast<int>(get(call.book, property::backgroundcount)); }

    // Keeps what `this book` and its page are while the client goes to another file.
    void continueIn(std::string_view path) {
        // Each member is emptied and its reference given back before the file changes, so the
        // fixture no longer holds on to the old book.
        for (Value *reference : {&call.page, &call.background, &call.book})
            CDBDEREFVALUE(std::exchange(*reference, noValue));
        reopen(path);
        // A failed ASSERT leaves only this helper; the test that called it goes on.
        ASSERT_TRUE(CDBVIEWPAGE(call, client, pageKind::first)) << int{call.status};
        // `release` hands the reference over to the plain value in `call`, which has to be given
        // back by hand, as the loop above does.
        call.book = bookReference().release();
        call.page = page(pageKind::first).release();
        call.background = CDBCREATEBKGNDREF(call, call.page);
    }

    // Where each way of navigation leads from each page, by the ids of the pages; -1: nowhere.
    std::vector<int64_t> everyWay() {
        // Four numbers for the whole book, then nine for each page, or ten if it has a name: a
        // book of one unnamed page gives 13. Ids are compared and not references, so lists from
        // before and after a reopening can be set side by side.
        std::vector<int64_t> ways;
        const auto go = [&](uint16_t kind, MessageValue key = {}) {
            const Reference found = page(kind, key);
            ways.push_back(found ? get(found, property::idNumber) : -1);
        };
        for (const uint16_t kind :
             {pageKind::first, pageKind::last, pageKind::firstUnskipped, pageKind::lastUnskipped})
            go(kind);
        for (int position = 0; position < pageCount(); ++position) {
            const Reference from = pageAt(position);
            const std::string name = nameOf(from);
            // The key for a search by name is the address of this view, which in turn points into
            // `name`; both must live until `go` has returned.
            const std::string_view named = name;
            go(pageKind::position, position);
            go(pageKind::id, get(from, property::idNumber));
            if (!name.empty()) go(pageKind::name, &named);
            // The keys differ by kind: these four start from the reference of a page, the two of a
            // background from a position, and ofBackground from the id of a background.
            for (const uint16_t kind :
                 {pageKind::next, pageKind::previous, pageKind::nextUnskipped, pageKind::previousUnskipped})
                go(kind, Value(from).word);
            for (const uint16_t kind : {pageKind::nextOfBackground, pageKind::previousOfBackground})
                go(kind, position);
            go(pageKind::ofBackground, get(backgroundOf(from), property::idNumber));
        }
        return ways;
    }
};

TEST_F(Books, KeepAThousandPagesInOrder) {
    // The fixed seed makes the sequence of numbers the same in each run, so a failure can be
    // repeated.
    std::mt19937 random(1);
    const Reference second = backgroundOf(addPage(1)), third = backgroundOf(addPage(2));
    const Value backgrounds[] = {call.background, second, third};
    // One more than the count, because a page can also be put behind the last one: with 3 pages
    // the positions 0 to 3 come up.
    while (pageCount() < 1000)
        addPage(static_cast<int>(random() % (pageCount() + 1u)), backgrounds[random() % 3]);
    for (int i = 0; i < 300; ++i) {
        const auto any = [&] { return static_cast<int>(random() % static_cast<unsigned>(pageCount())); };
        CDBSENDVALUE(call, call.book, objectMessage::movePage, any(), any());
        CDBSETVALUE(call, pageAt(any()), property::skipnavigation, random() % 2);
        // The number makes each name unique; a name that another page has would be refused.
        ASSERT_TRUE(setName(pageAt(any()), "Chapter " + std::to_string(i)));
        if (i % 5 == 0) CDBSENDVALUE(call, call.book, objectMessage::deletePage, any());
        ASSERT_EQ(call.status, 0);
    }
    // Every fifth of the 300 rounds deletes a page, from round 0 to 295. That makes 60, and 1000
    // less 60 is 940.
    EXPECT_EQ(pageCount(), 940);
    EXPECT_EQ(backgroundCount(), 3);
    // Taken before the book is saved and opened again, so that the comparison covers what the file
    // keeps: order, names, backgrounds and the pages to skip.
    const std::vector<int64_t> before = everyWay();
    continueIn("C:\\BOOK.QVN");
    EXPECT_EQ(pageCount(), 940);
    EXPECT_EQ(everyWay(), before);
    const ExaminedBook file = examineBook(call, "C:\\BOOK.QVN");
    EXPECT_TRUE(file.faults.empty());
}

TEST_F(Books, MovedPagesGoBack) {
    for (const int position : {1, 2, 3}) addPage(position);
    const auto order = [&] {
        std::vector<int64_t> ids;
        for (int i = 0; i < pageCount(); ++i) ids.push_back(get(pageAt(i), property::idNumber));
        return ids;
    };
    const auto before = order();
    // The group makes the move a step that one undo takes back.
    CDBSENDUNDO(call, client, data::command::openGroup);
    CDBSENDVALUE(call, call.book, objectMessage::movePage, 0, 2);
    CDBSENDUNDO(call, client, data::command::closeGroup);
    const auto after = order();
    EXPECT_NE(after, before);
    CDBSENDUNDO(call, client, data::command::undo);
    EXPECT_EQ(order(), before);
    // Undoing once more undoes the undo, so the move stands again.
    CDBSENDUNDO(call, client, data::command::undo);
    EXPECT_EQ(order(), after);
}

TEST_F(Books, RefuseTheSameNameTwice) {
    const Reference second = addPage(1);
    ASSERT_TRUE(setName(call.page, "Cover"));
    // Names are compared without regard to case, and a refused name leaves the page as it was.
    EXPECT_FALSE(setName(second, "COVER"));
    EXPECT_EQ(call.status, status::valueNotAllowed);
    EXPECT_EQ(nameOf(second), "");
    EXPECT_TRUE(setName(backgroundOf(second), "Cover")); // backgrounds have names of their own
    // A page doesn't stand in its own way when its name only changes in case. Emptying the name
    // afterwards frees it for the second page.
    EXPECT_TRUE(setName(call.page, "cover"));
    EXPECT_TRUE(setName(call.page, ""));
    EXPECT_TRUE(setName(second, "Cover"));
    // Deletes the second page, which has the name by now; the next line needs it to be free again.
    CDBSENDVALUE(call, call.book, objectMessage::deletePage, 1);
    // The length 15 is given because a view made from the bare literal would end at the zero byte.
    // The name is kept only up to that byte: five characters of the fifteen.
    EXPECT_TRUE(setName(call.page, std::string_view("Cover\0of a file", 15)));
    EXPECT_EQ(nameOf(call.page), "Cover");
    EXPECT_TRUE(setName(call.page, "Last"));
}

TEST_F(Books, LoseABackgroundWithItsLastPage) {
    // Pages 0 and 1 share a background and page 2 has its own. Deleting page 2 therefore answers
    // 1, and deleting page 1 answers 0, since page 0 still uses the shared one.
    const Reference shared = addPage(1, call.background), own = addPage(2);
    events.clear();
    EXPECT_EQ(CDBSENDVALUE(call, call.book, objectMessage::deletePage, 2), 1);
    EXPECT_EQ(CDBSENDVALUE(call, call.book, objectMessage::deletePage, 1), 0);
    // Each deletion tells 47, 40 and 79 in this order, whether or not a background goes with the
    // page.
    EXPECT_EQ(eventNumbers(), (std::vector<int>{47, 40, 79, 47, 40, 79}));
    EXPECT_EQ(backgroundCount(), 1);
    CDBSENDVALUE(call, call.book, objectMessage::deletePage, 0);
    EXPECT_EQ(call.status, status::onlyPage);

    events.clear();
    addPage(1);
    CDBSENDVALUE(call, call.book, objectMessage::movePage, 1, 1); // nothing happens
    // Position 9 is beyond the end and means the last page, here 1. That page goes to the front
    // and `call.page` comes to stand at 1. The two pairs of events are from adding the page and
    // from this move.
    CDBSENDVALUE(call, call.book, objectMessage::movePage, 9, 0);
    EXPECT_EQ(eventNumbers(), (std::vector<int>{47, 40, 47, 40}));
    EXPECT_EQ(positionOf(call.page), 1);
}

TEST_F(Books, KeepTheirSettings) {
    // What is read back isn't always what was set: a hot word style of 0 comes back as 3. The
    // stamp of 70000 doesn't fit into 16 bits, so a narrower field would show.
    struct {
        uint16_t property;
        int64_t set, stored;
    } const settings[] = {{property::hotwordstyle, 0, 3},
                          {property::hotwordstyle, 4, 4},
                          {property::hotwordcolor, 0x102030, 0x102030},
                          {property::saveonclose, 3, 3},
                          {property::keepMenuBar, 1, 1},
                          {property::solidcolorsenabled, 1, 1},
                          {property::controlStyle, 2, 2},
                          {property::captionshown, 1, 1},
                          {property::stamp, 70000, 70000}};
    for (const auto &[number, set, stored] : settings) {
        CDBSETVALUE(call, call.book, number, set);
        EXPECT_EQ(call.status, 0) << number;
        EXPECT_EQ(get(call.book, number), stored) << number;
    }
    CDBSETVALUE(call, call.book, property::controlStyle, 3);
    EXPECT_EQ(call.status, status::wrongControlStyle);
    ASSERT_TRUE(setText(call.book, property::caption, "My book"));

    // Has to come back byte for byte from the reopened file. It is set and read with 2 as the last
    // argument; reading with 4 is refused.
    const std::string_view password = "\x01scrambled\x02";
    CDBSETVALUE(call, call.book, property::password, &password, 2);
    continueIn("C:\\BOOK.QVN");
    EXPECT_EQ(getText(call.book, property::caption), "My book");
    EXPECT_EQ(get(call.book, property::stamp), 70000);
    std::string kept;
    CDBGETVALUE(call, call.book, property::password, &kept, 2);
    EXPECT_EQ(kept, password);
    CDBGETVALUE(call, call.book, property::password, &kept, 4);
    EXPECT_EQ(call.status, status::valueNotAllowed);
}

TEST_F(Books, AreSharedByTheirClients) {
    continueIn("C:\\BOOK.QVN");
    const Client other = CDBCREATEINSTANCE(call, listener(), true, 0);
    // Another spelling of the same path leads to the same BookFile, as the comparison of pointers
    // shows.
    ASSERT_TRUE(CDBFILEOPEN(call, other, "c:\\book.qvn"));
    EXPECT_EQ(threadOf(other)->book, threadOf(client)->book);
    EXPECT_FALSE(CDBFILEOPEN(call, other, "C:\\BOOK.QVN"));
    EXPECT_EQ(call.status, status::notAllowedNow);
    setName(call.page, "Changed");
    // Discarding loses nothing here, because the book stays open for the first client, and the
    // changed name with it. The second call fails since this client has no book any more.
    ASSERT_TRUE(CDBFILECLOSE(call, other, true)); // the first one still has it
    EXPECT_EQ(nameOf(call.page), "Changed");
    EXPECT_FALSE(CDBFILECLOSE(call, other, true));
    EXPECT_TRUE(CDBDESTROYINSTANCE(call, other));
}

// A reference opens a book that nobody shows. Changes made through it are not lost without a question.
TEST_F(Books, OfOtherProgramsAreTheirOwnBusiness) {
    const std::string_view changed = "changed";
    bool ends = false;
    const platform::Task other = platform::startTask("other", [&] {
        CallRecord theirs;
        const Client viewer = CDBCREATEINSTANCE(theirs, {}, true, 0);
        EXPECT_TRUE(CDBFILENEW(theirs, viewer, {5000, 3000}));
        const Reference book(CDBCREATEBOOKREF(theirs, {}, viewer));
        const Reference page(CDBCREATEPAGEREF(theirs, book, pageKind::first, {}));
        CDBSETVALUE(theirs, page, property::name, &changed);
        // Keeps the other task and its client alive during the question. Two changed books are
        // open then, but only the one of this task is asked about.
        platform::waitUntil([&] { return ends; });
        return 0;
    });
    CDBSETVALUE(call, call.page, property::name, &changed);
    int asked = 0;
    EXPECT_TRUE(CDBQUERYMULTISAVE(call, [&](const BookCloseRequest &) {
        ++asked;
        return SaveAnswer::discard;
    }));
    EXPECT_EQ(asked, 1);
    ends = true;
    // The task refers to local variables of this test, so it has to run to its end before the test
    // returns.
    platform::wake(other);
    platform::runUntilIdle();
}

TEST_F(Books, OpenedByReferencesStayUntilSomebodyIsAsked) {
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\OTHER.QVN"));
    {
        // The reference goes at the end of the block. The book is left changed, with neither a
        // user nor a reference, which is what CDBCLEARBOOKREFS looks for.
        const Reference other(CDBCREATEBOOKREF(call, "C:\\OTHER.QVN", client));
        ASSERT_TRUE(other);
        ASSERT_TRUE(setText(other, property::caption, "Changed"));
    }
    // Without a callback the changed book counts as one to keep, so both books are still open.
    ASSERT_TRUE(CDBCLEARBOOKREFS(call));
    EXPECT_EQ(openBooks().size(), 2u);
    std::vector<std::string> asked;
    SaveAnswer answer = SaveAnswer::cancel;
    // Reads `answer` anew at each question, so the assignment below changes what the next call is
    // told. The path is noted twice: once for cancel, once for save.
    const BookQuerySave ask = [&](const BookCloseRequest &request) {
        asked.push_back(request.path);
        return answer;
    };
    CDBCLEARBOOKREFS(call, ask);
    EXPECT_EQ(openBooks().size(), 2u);
    answer = SaveAnswer::save;
    CDBCLEARBOOKREFS(call, ask);
    EXPECT_EQ(openBooks().size(), 1u);
    EXPECT_EQ(asked, (std::vector<std::string>{"C:\\OTHER.QVN", "C:\\OTHER.QVN"}));
    // The book has been closed, so this opens the file again and shows that the change was saved.
    EXPECT_EQ(getText(Reference(CDBCREATEBOOKREF(call, "C:\\OTHER.QVN", client)), property::caption),
              "Changed");
}

TEST_F(Books, MakeRoomWhenOnlyReferencesHaveOpenedThem) {
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\OTHER.QVN"));
    const Reference other(CDBCREATEBOOKREF(call, "C:\\OTHER.QVN", client));
    ASSERT_TRUE(setText(call.book, property::caption, "Newer"));
    EXPECT_FALSE(CDBFILESAVEAS(call, client, "C:\\OTHER.QVN"));
    EXPECT_EQ(call.status, status::fileExists);
    // The other book has no changes, so it is closed to make room. The reference stays good and
    // opens the new file when it is used next, hence the newer caption.
    EXPECT_TRUE(CDBFILESAVEAS(call, client, "C:\\OTHER.QVN", {.overwrite = true}));
    EXPECT_EQ(getText(other, property::caption), "Newer");
    ASSERT_TRUE(setText(other, property::caption, "Changed"));
    // Now the other book has a change that would be lost, so it isn't closed and the copy is
    // refused.
    EXPECT_FALSE(CDBFILESAVEAS(call, client, "C:\\OTHER.QVN", {.overwrite = true}));
    EXPECT_EQ(call.status, status::targetIsOpenBook);
}

// A script may do that while the user makes room on the disk.
TEST_F(Books, ClosedWhileTheyWaitForRoomAreNotSaved) {
    // A reference of its own, which outlasts the ones that continueIn gives back. It still leads
    // to a BookFile, but the file behind it is closed, and saveBookFile stops at its first check.
    const Reference closed(CDBREFVALUE(call.book));
    continueIn("C:\\OTHER.QVN");
    EXPECT_FALSE(saveBookFile(call, *bookOfReference(closed)));
    EXPECT_EQ(call.status, status::objectNotFound);
}

TEST_F(Books, AreNotWrittenOverAFileThatAnotherProgramHasOpen) {
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\OTHER.QVN"));
    const platform::File held =
        platform::_lopen("C:\\OTHER.QVN", platform::OF_READWRITE | platform::OF_SHARE_EXCLUSIVE);
    // No book can be opened from the held file, so there is none to close and the first status
    // stays the answer.
    EXPECT_FALSE(CDBFILESAVEAS(call, client, "C:\\OTHER.QVN", {.overwrite = true}));
    EXPECT_EQ(call.status, status::targetIsOpenBook);
    platform::_lclose(held);
}

// A new page may get the place and the number of one that was never saved.
TEST_F(Books, OpenedAnewDontTakeOnePageForAnother) {
    continueIn("C:\\BOOK.QVN");
    const Reference discarded = addPage(1);
    ASSERT_TRUE(CDBVIEWNONE(call, client) && CDBFILECLOSE(call, client, true));
    ASSERT_TRUE(CDBFILEOPEN(call, client, "C:\\BOOK.QVN"));
    ASSERT_TRUE(setName(addPage(1), "New"));
    // The new page stands where the discarded one stood, yet the old reference finds nothing
    // instead of the name of the new page. The first page was in the file, and its reference is
    // still equal.
    EXPECT_EQ(nameOf(discarded), "");
    EXPECT_EQ(call.status, status::objectNotFound);
    EXPECT_EQ(Value(page(pageKind::first)), call.page);
}

TEST_F(Books, TakeTheirReferencesAlongToACopy) {
    const Reference second = addPage(1), deleted = addPage(2);
    const Reference background = backgroundOf(second);
    ASSERT_TRUE(setName(second, "Second") && setName(background, "Plain"));
    CDBSENDVALUE(call, call.book, objectMessage::deletePage, 2);
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\COPY.QVN"));
    // Fails while the client has the old book; the same call succeeds once the client has left it.
    EXPECT_FALSE(continueInCopy(call, call.book, "C:\\COPY.QVN")); // it is still open
    ASSERT_TRUE(CDBVIEWNONE(call, client) && CDBFILECLOSE(call, client, true));
    ASSERT_TRUE(continueInCopy(call, call.book, "C:\\COPY.QVN"));
    ASSERT_TRUE(CDBFILEOPEN(call, client, "C:\\COPY.QVN"));
    // The reference was made for the old book and now equals one made for the copy. The page
    // deleted before saving isn't in the copy, so its reference finds nothing.
    EXPECT_EQ(Value(bookReference()), call.book);
    EXPECT_EQ(CDBQUERYFILEPATH(call, second), "C:\\COPY.QVN");
    EXPECT_EQ(nameOf(second) + nameOf(background), "SecondPlain");
    EXPECT_EQ(nameOf(deleted), "");
    EXPECT_EQ(call.status, status::objectNotFound);
}

TEST_F(Books, TakeThePlaceOfTheOneThatTheyReplace) {
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\LETTER.QVN"));
    const Reference letter(CDBCREATEBOOKREF(call, "C:\\LETTER.QVN", client));
    const Reference itsPage(CDBCREATEPAGEREF(call, letter, pageKind::first, {}));
    const Reference page(call.page);
    ASSERT_TRUE(setName(page, "New"));
    // LETTER.QVN is open only through the two references and unchanged, so it can be closed and
    // overwritten.
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\LETTER.QVN", {.overwrite = true})) << int{call.status};
    ASSERT_TRUE(CDBVIEWNONE(call, client) && CDBFILECLOSE(call, client, true));
    ASSERT_TRUE(continueInCopy(call, call.book, "C:\\LETTER.QVN"));
    EXPECT_EQ(nameOf(page), "New");
    EXPECT_TRUE(CDBSAMEVALUEP(letter, call.book, Sameness::book));
    // The reference to the replaced book goes on with the copy, but the one to its page doesn't,
    // even though the copy has a first page too.
    EXPECT_EQ(nameOf(itsPage), "");
    EXPECT_EQ(call.status, status::objectNotFound);
}

} // namespace
} // namespace engine
