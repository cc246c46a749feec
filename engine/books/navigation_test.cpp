/*
 * Tests how pages are found and shown on a book with four pages. Their names equal their
 * positions, so a search can be checked by the name of its result, and a failed one reads "status
 * 66" or the like. Other tests set pages to be skipped, or compare the events and the status of
 * the client after each switch.
 */
#include "engine/clients/shown_book_test_fixture.h"

namespace engine {
namespace {

class Navigation : public ShownBookTest {
protected:
    // Four pages, the first two on one background, the others on another; each is named by its position.
    Navigation() {
        const Reference second = addPage(1, call.background), third = addPage(2);
        const Reference background = backgroundOf(third);
        const Reference fourth = addPage(3, background);
        for (int i = 0; i < 4; ++i) setName(pageAt(i), std::to_string(i));
        setName(background, "Other");
        // Adding and naming pages may have raised events; the tests should see just their own.
        events.clear();
    }

    std::string found(uint16_t kind, platform::MessageValue key = {}) {
        const Reference reference = page(kind, key);
        return reference ? nameOf(reference) : "status " + std::to_string(call.status);
    }
    // Kinds relative to a page want its reference as key, not its position.
    std::string after(uint16_t kind, int position) { return found(kind, Value(pageAt(position)).word); }
    void skip(int position, bool skipped = true) {
        CDBSETVALUE(call, pageAt(position), property::skipnavigation, skipped);
    }
    std::string shownPage() { return nameOf(Reference(referenceTo(*threadOf(client)->page))); }
};

TEST_F(Navigation, FindsPagesInEveryWay) {
    using namespace pageKind;
    const std::string_view two = "2", other = "OTHER", unknown = "5";
    const uint32_t otherId = CDBQUERYVALUE(call, backgroundOf(pageAt(2))).layerId;
    // The count starts from 0, so 1 asks for the second page on "Other", which is the page named
    // "3".
    BackgroundPage secondOfOther{.background = otherId, .count = 1},
        namedOfOther{.background = otherId, .name = "3"};

    EXPECT_EQ(found(position, 2), "2");
    EXPECT_EQ(found(id, CDBQUERYVALUE(call, pageAt(1)).layerId), "1");
    EXPECT_EQ(found(name, &two), "2");
    EXPECT_EQ(found(first), "0");
    EXPECT_EQ(found(last), "3");
    EXPECT_EQ(after(next, 1), "2");
    EXPECT_EQ(after(next, 3), "0");
    EXPECT_EQ(after(previous, 0), "3");
    EXPECT_EQ(found(ofBackground, otherId), "2");
    EXPECT_EQ(found(ofNamedBackground, &other), "2");
    EXPECT_EQ(found(nextOfBackground, 2), "3");
    EXPECT_EQ(found(previousOfBackground, 1), "0");
    EXPECT_EQ(found(nthOfBackground, &secondOfOther), "3");
    EXPECT_EQ(found(namedOfBackground, &namedOfOther), "3");

    EXPECT_EQ(found(position, 4), "status 66");
    EXPECT_EQ(found(name, &unknown), "status 66");
    // Unlike next, the walk along a background doesn't wrap: page 3 is the last on "Other", and
    // page 2 isn't offered again.
    EXPECT_EQ(found(nextOfBackground, 3), "status 66");
    // 0 is no reference to a page, so there is nothing to start from.
    EXPECT_EQ(found(next, 0), "status 66");
}

TEST_F(Navigation, PassesOverSkippedPages) {
    using namespace pageKind;
    skip(0);
    skip(1);
    skip(2);
    EXPECT_EQ(found(firstUnskipped), "3");
    // The walk from 3 passes 0, 1 and 2 and comes back to 3, the one page that isn't skipped.
    EXPECT_EQ(after(nextUnskipped, 3), "3");
    // From 1 it goes to 0, which is skipped, and on around the end to 3.
    EXPECT_EQ(after(previousUnskipped, 1), "3");
    skip(2, false);
    EXPECT_EQ(found(lastUnskipped), "3");
    EXPECT_EQ(after(previousUnskipped, 3), "2");
    skip(2);
    skip(3);
    EXPECT_EQ(after(nextUnskipped, 1), "1"); // all are skipped: it stays
    EXPECT_EQ(after(previousUnskipped, 1), "1");
    // The plain kinds take no notice of skipping.
    EXPECT_EQ(after(next, 1), "2");
}

TEST_F(Navigation, ShowsPagesAndTellsTheClient) {
    EXPECT_TRUE(CDBVIEWPAGE(call, client, pageKind::last));
    EXPECT_EQ(shownPage(), "3");
    EXPECT_EQ(eventNumbers(), (std::vector{44, 40}));

    // A background of its own size: the new size comes first.
    events.clear();
    // Page 3 is shown, which lies on the other background, so the new size matters to the view
    // only with the next switch.
    CDBSETVALUE(call, backgroundOf(pageAt(0)), property::size, 1440, 2880);
    events.clear();
    EXPECT_TRUE(CDBVIEWPAGE(call, client, pageKind::first));
    EXPECT_EQ(eventNumbers(), (std::vector{46, 44, 40}));
    EXPECT_EQ(events[0].argument, 1440);
    EXPECT_EQ(events[0].value, 2880);

    EXPECT_TRUE(CDBVIEWBKGND(call, client));
    // The last digit follows what is shown: 1 for a background alone, 2 for a page, 0 for nothing.
    EXPECT_EQ(CDBCLIENTSTATUS(call, client), 0x201);
    EXPECT_FALSE(CDBVIEWBKGND(call, client));
    EXPECT_EQ(call.status, 19);
    EXPECT_TRUE(CDBVIEWPAGEVALUE(call, client, pageAt(2), ViewPageMode::repaint));
    EXPECT_EQ(CDBCLIENTSTATUS(call, client), 0x202);
    EXPECT_TRUE(CDBVIEWNONE(call, client));
    EXPECT_EQ(CDBCLIENTSTATUS(call, client), 0x200);
    EXPECT_FALSE(CDBVIEWNONE(call, client));

    // A background is no page, even though its reference leads to a layer.
    EXPECT_FALSE(CDBVIEWPAGEVALUE(call, client, backgroundOf(pageAt(2)), ViewPageMode::repaint));
    EXPECT_EQ(call.status, 2);
}

} // namespace
} // namespace engine
