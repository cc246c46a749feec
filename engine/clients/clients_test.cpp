/*
 * Checks what clients may do to a book, to the engine and to each other, mostly through the
 * exported calls and on one book that the fixture's client shows. Further instances join that book
 * with the same kind of listener, so one list of events records what they are told together. A
 * function put in onEvent gives the listener's answer, and can itself call the engine while
 * another call is still running. The outcome is read from call.status, the events, the context and
 * the positions of the pages shown.
 */
#include "engine/clients/shown_book_test_fixture.h"

#include <random>

namespace engine {
namespace {

class Clients : public ShownBookTest {
protected:
    // A further instance on the same book, which shows its first page.
    Client another() {
        // The book has to be cloned before a page can be shown: without a book CDBVIEWPAGE ends
        // with status 19.
        const Client made = CDBCREATEINSTANCE(call, listener(), true, 0);
        EXPECT_TRUE(CDBFILECLONE(call, made, client)) << int{call.status};
        EXPECT_TRUE(CDBVIEWPAGE(call, made, pageKind::first)) << int{call.status};
        return made;
    }
    // The order counts, since an instance that still has a book can't be destroyed (status 19).
    // Results are not looked at: the random test may call this again for a number that has already
    // gone stale.
    void leave(Client instance) {
        CDBVIEWNONE(call, instance);
        CDBFILECLOSE(call, instance, true);
        CDBDESTROYINSTANCE(call, instance);
    }
    // The parameter is there so that a call can be written as the argument: it has run by the time
    // the status is read.
    int status(bool) const { return call.status; }
    // The position counts from 0 and is worked out from the page itself, so it follows the page
    // when others are inserted before it. The instance must be alive and have a page.
    int shownPage(Client instance) { return positionOf(Reference(referenceTo(*threadOf(instance)->page))); }
};

TEST_F(Clients, AreRefusedWhatIsNotTheirs) {
    // `thread` is bound to the client's instance and has its book; `empty` is an instance with
    // neither book nor procedure.
    const Client thread = CDBTHREADFROMINSTANCE(call, client), empty = CDBCREATEINSTANCE(call, {}, true, 0);
    EXPECT_EQ(status(CDBDESTROYINSTANCE(call, thread)), 29);
    EXPECT_EQ(status(CDBDESTROYTHREAD(call, client)), 29);
    // A number that nobody holds is stale (29), while an empty one is refused before it is looked
    // up (203).
    EXPECT_EQ(status(CDBVIEWNONE(call, Client(77))), 29);
    EXPECT_EQ(status(CDBVIEWNONE(call, {})), 203);
    EXPECT_EQ(status(CDBVIEWPAGE(call, empty, pageKind::first)), 19);
    EXPECT_EQ(status(CDBDESTROYTHREAD(call, thread)), 19); // it has a book
    EXPECT_EQ(status(CDBDESTROYINSTANCE(call, client)), 19);

    // `empty` has no book, so it is the bound thread alone that now keeps it from being destroyed,
    // with status 20 in place of 19.
    CDBCREATETHREAD(call, empty);
    EXPECT_EQ(status(CDBDESTROYINSTANCE(call, empty)), 20);

    // One client may edit a book at a time, and one may have the engine for itself.
    CDBEDITBOOK(call, client);
    EXPECT_EQ(call.status, 0);
    CDBEDITBOOK(call, thread);
    EXPECT_EQ(call.status, 30);
    // The thread never got the editor slot, so it has none to give back.
    CDBVIEWBOOK(call, thread);
    EXPECT_EQ(call.status, 19);
    EXPECT_TRUE(CDBEXCLUSIVELOCK(call, client, true));
    EXPECT_EQ(status(CDBVIEWPAGE(call, thread, pageKind::first)), 255);
    // This call names no client, so it isn't recognised as the holder's and gets 0 with status
    // 255. The same question with the client's number is answered: one page.
    EXPECT_EQ(CDBGETVALUE(call, call.book, property::pageCount), 0);
    EXPECT_EQ(call.status, 255);
    EXPECT_EQ(CDBGETVALUEEX(call, client, call.book, property::pageCount), 1);
    EXPECT_TRUE(CDBEXCLUSIVELOCK(call, client, false));

    // Ends with the first creation that is refused. `client` and `empty` are still there, so the
    // loop can add 30 to reach 32.
    while (CDBCREATEINSTANCE(call, {}, true, 0)) {
    }
    EXPECT_EQ(call.status, 23);
    EXPECT_EQ(allInstances().size(), mostInstances);
    while (CDBCREATETHREAD(call, client)) {
    }
    EXPECT_EQ(call.status, 24);
}

TEST_F(Clients, ShareABookAndGoTheirOwnWays) {
    addPage(1);
    addPage(2);
    const Client other = another();
    // Three pages stand at 0 to 2. The client shows 0, the other instance now 2.
    EXPECT_TRUE(CDBVIEWPAGE(call, other, pageKind::last));
    events.clear();
    const Reference inserted = addPage(0); // both are told: renumbered, changed
    // An event goes round both instances before the next one is sent, hence not 47, 40, 47, 40.
    EXPECT_EQ(eventNumbers(), (std::vector{47, 47, 40, 40}));
    // Both still show the page they had: the one inserted at 0 has moved them from 0 to 1 and from
    // 2 to 3.
    EXPECT_EQ(shownPage(client), 1);
    EXPECT_EQ(shownPage(other), 3);
    EXPECT_TRUE(CDBFILESTATUS(call, client).shared);

    EXPECT_TRUE(CDBVIEWPAGEVALUE(call, client, inserted, ViewPageMode::repaint));
    EXPECT_EQ(shownPage(other), 3);
    leave(other);
    EXPECT_FALSE(CDBFILESTATUS(call, client).shared);
    // The inserted page, to which only this client has turned.
    EXPECT_EQ(shownPage(client), 0);
}

TEST_F(Clients, GetEventsOfTheirOwn) {
    ScriptMessage message{call.page};
    Instance &instance = *instanceOf(client);
    instance.replyValue = 7;
    int64_t sent = 0;
    onEvent = [&](const Event &event) {
        sent = event.value.to<ScriptMessage>()->b;
        return 5;
    };
    // The engine answers this event from the instance's own field. The listener, which would say
    // 5, is not called, and so no event is recorded.
    EXPECT_EQ(CdbNotifyInstance(client, event::replyValue), 7);
    EXPECT_TRUE(events.empty());
    EXPECT_EQ(CdbNotifyInstance(client, event::scriptMessage, 212, &message), 5);
    // While busy is above 0 the message is dropped with the answer 0; it is not kept for later.
    instance.busy = 1;
    EXPECT_EQ(CdbNotifyInstance(client, event::scriptMessage, 212, &message), 0);
    instance.busy = 0;
    // This way goes through afterCall. No call is running here, so the message has been delivered
    // before the next line looks at `sent`, which takes b, the 2.
    sendScriptMessage(client, 212, context().page->record, 1, 2);
    EXPECT_EQ(sent, 2);

    // The first refusal ends the round.
    onEvent = nullptr;
    // The earlier onEvent read each value as a ScriptMessage, so it had to be taken off before
    // other events could arrive.
    const Client other = another();
    events.clear();
    onEvent = [](const Event &event) { return event.number == event::leaveEditing ? 2 : 0; };
    EXPECT_EQ(CDBSENDEDITLEAVETOALLFILEVIEWERS(call, other), 2);
    // Two instances have the book, but the first to be asked answered 2, so the second has no
    // event.
    EXPECT_EQ(events.size(), 1u);
}

TEST_F(Clients, FindNoRemovedPageInTheContext) {
    const Reference page = addPage(1);
    EXPECT_TRUE(CDBVIEWPAGEVALUE(call, client, page, ViewPageMode::repaint));
    // The client deletes the very page it shows, at position 1, while CdbNotifyInstance still
    // holds the context that names it.
    onEvent = [&](const Event &told) {
        return told.number == event::toolNotice ? CDBSENDVALUE(call, call.book, objectMessage::deletePage, 1)
                                                : 0;
    };
    CdbNotifyInstance(client, event::toolNotice);
    EXPECT_EQ(context().page, nullptr);
    // The reference outlives its page, but reading through it gives 0 and status 66.
    EXPECT_EQ(CDBGETVALUE(call, page, property::name), 0);
    EXPECT_EQ(call.status, 66);
}

// Whatever a client does while it is told something, the call that told it ends well.
TEST_F(Clients, MayDoAnythingWhenTheyAreTold) {
    std::mt19937 random;
    // A number from 0 to end - 1. An end of 0 counts as 1, so an empty book gives position 0 and
    // not a division by zero.
    const auto below = [&](int64_t end) { return static_cast<int>(random() % std::max<int64_t>(end, 1)); };
    // The seed fixes the choices of a round, but the book is carried on: a round starts with the
    // pages that the earlier ones have left.
    for (unsigned seed = 0; seed < 200; ++seed) {
        random.seed(seed);
        Client others[] = {another(), another()};
        int depth = 0;
        onEvent = [&](const Event &) -> int64_t {
            // The calls below send events themselves and so come back in here; the third level is
            // the last that acts.
            if (depth == 3) return 0;
            ++depth;
            // A reference, so that case 1 can put a new number in the slot. After case 0 the slot
            // holds a stale one, and later calls with it are simply refused.
            Client &one = others[below(2)];
            const int some = below(CDBGETVALUE(call, call.book, property::pageCount));
            switch (below(9)) {
            case 0: leave(one); break;
            case 1:
                leave(one);
                one = CDBCREATEINSTANCE(call, listener(), true, 0);
                CDBFILECLONE(call, one, client);
                break;
            case 2: CDBVIEWPAGE(call, one, pageKind::next, call.page.word); break;
            case 3: CDBVIEWNONE(call, one); break;
            case 4: CDBVIEWBKGND(call, one); break;
            case 5: CDBVIEWPAGE(call, client, pageKind::position, some); break;
            case 6: CDBSENDVALUE(call, call.book, objectMessage::deletePage, some); break;
            case 7: CDBSENDVALUE(call, call.book, objectMessage::movePage, some, 0); break;
            case 8: CDBSENDVALUE(call, call.book, objectMessage::newPage, 0, some); break;
            }
            --depth;
            return 0;
        };
        for (int i = 0; i < 5; ++i) {
            CDBSENDVALUE(call, call.book, objectMessage::newPage, 0, 0);
            for (const Client &one : others) CDBVIEWPAGE(call, one, pageKind::last);
            CDBSENDVALUE(call, call.book, objectMessage::deletePage, 0);
        }
        onEvent = nullptr;
        // The walk is over all instances and not `others`, because nested events may have
        // overwritten a slot whose instance still lives. onEvent is off by now, so leaving starts
        // nothing new.
        for (const Client one : allInstances())
            if (one != client) leave(one);
        ASSERT_EQ(allInstances(), std::vector{client}) << seed;

        // The book is whole: its order and its counts agree.
        ASSERT_TRUE(CDBVIEWPAGE(call, client, pageKind::first)) << seed;
        const auto pages = static_cast<int>(CDBGETVALUE(call, call.book, property::pageCount));
        for (int i = 0; i < pages; ++i) ASSERT_EQ(positionOf(pageAt(i)), i) << seed;
        // One past the last position there must be no page, or the count would be too low.
        ASSERT_FALSE(pageAt(pages));
    }
}

} // namespace
} // namespace engine
