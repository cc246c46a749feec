/*
 * Here objects deal with a chart program that the fixture plays, answering at once or after a
 * chosen time. act() sets an action, and the callback notes the request and the object it was for.
 * oleServerTells() then speaks for the program, and what it says reaches the object when
 * CDBOLENOTICES() is called. The later tests use timers that fire during a wait, to see that
 * others go on, that the user can stop it and that objects may vanish meanwhile.
 */
#include "engine/objects/object_changes.h"
#include "engine/ole/live_objects.h"
#include "engine/ole/ole_test_fixture.h"
#include "engine/ole/server_notices.h"
#include "engine/ole/server_wait.h"
#include "platform/controls.h"
#include "platform/dialogs.h"
#include "platform/ole/servers.h"
#include "platform/registry.h"

namespace engine {
namespace {

using platform::OleMethod, platform::OleNotice, platform::OleStatus;

// A program for charts that does what the test says.
class OleServersTest : public OleTest {
protected:
    OleServersTest() {
        // Lets the tests wait for 15 or even 1000 seconds by the clock without lasting that long.
        platform::setClockJumps(true);
        platform::RegSetValue("Chart", "");
        platform::RegSetValue("Chart\\protocol\\StdFileEditing\\verb\\0", "&Edit");
        platform::RegSetValue("Chart\\protocol\\StdFileEditing\\verb\\1", "&Play");
        platform::setOleServer("Chart", [this](const platform::OleRequest &request) {
            // The object of the latest request is kept, so that a test can let the program speak
            // about it.
            ole = request.object;
            requests += std::to_string(int(request.method)) + ":" + std::to_string(request.verb) + " ";
            // Host names are taken at once even when requests are slow. For the others a timer
            // reports the end, and until then the client has to wait.
            if (!milliseconds || request.method == OleMethod::setHostNames) return OleStatus::ok;
            platform::SetTimer({}, 0, milliseconds,
                               [this, asked = ole](platform::Window, unsigned, unsigned timer, uint32_t) {
                                   // The timer would come again and again, so it is stopped first.
                                   // `asked` is a copy, because `ole` may belong to a later
                                   // request by now, while `outcome` is read only at this moment.
                                   platform::KillTimer({}, timer);
                                   platform::oleRequestDone(asked, outcome);
                               });
            return OleStatus::waitForRelease;
        });
        copyFromProgram(native);
        object = paste();
        EXPECT_TRUE(object) << int{call.status};
    }
    // The callback holds `this`, so it has to go before the fixture does.
    ~OleServersTest() override { platform::setOleServer("Chart", {}); } // the book closes later

    int act(std::string_view action) {
        set(*object, property::action, &action);
        return call.status;
    }
    std::string action() {
        std::string text;
        get(*object, property::action, &text);
        return text;
    }
    bool tellsClient() { // and takes the message
        platform::Message message;
        return PeekMessage(message, window.window(), oleNoticesWait, oleNoticesWait, platform::PM_REMOVE);
    }
    // Ten equal bytes can't be mistaken for the three in `native`, and the value tells which
    // notice brought them.
    std::vector<std::byte> dataWith(int byte) {
        return someOleData("Chart", std::vector<std::byte>(10, std::byte(byte)));
    }

    data::OleObject *object = nullptr;
    // Set by the first request to the program, so a test has to make one before it lets the
    // program tell something.
    platform::OleObject ole;
    std::string requests;
    unsigned milliseconds = 0; // that a request takes
    // Counts only for requests that take time; the others end with ok.
    OleStatus outcome = OleStatus::ok;
};

TEST_F(OleServersTest, AnObjectIsOpenedByTheNamesOfItsVerbs) {
    EXPECT_EQ(action(), "none");
    EXPECT_EQ(act("PLAY"), 0);
    // Each request is noted as method, colon, verb and a blank. `&Play` is registered as verb 1,
    // so `PLAY` must activate with 1.
    EXPECT_EQ(requests.substr(0, 4), std::to_string(int(OleMethod::activate)) + ":1 ");
    EXPECT_TRUE(get(*object, property::isopen));
    // The action reads as the script wrote it, not as the verb is spelled.
    EXPECT_EQ(action(), "PLAY");
    const std::string_view other = "embedded,Chart";
    set(*object, property::reference, &other);
    EXPECT_EQ(call.status, status::openInServer);
    EXPECT_EQ(act("none"), 0);
    EXPECT_FALSE(get(*object, property::isopen));
    EXPECT_EQ(action(), "none");
}

TEST_F(OleServersTest, TwoChangesArriveAndThePageIsPaintedOnce) {
    ASSERT_EQ(act(""), 0);
    // Brings the window up to date, so that the count below covers just the paint for the notices.
    shown();
    const int before = window.paints;
    platform::oleServerTells(ole, OleNotice::changed, dataWith(8));
    platform::oleServerTells(ole, OleNotice::changed, dataWith(9));
    EXPECT_EQ(nativeIn(*object), native) << "nothing happens at once";
    // Two notices post a single message: the first look takes it, the second finds nothing.
    EXPECT_TRUE(tellsClient());
    EXPECT_FALSE(tellsClient());
    CDBOLENOTICES(call);
    EXPECT_EQ(call.status, 0);
    // The later of the two changes is the one that stays.
    EXPECT_EQ(nativeIn(*object), std::vector<std::byte>(10, std::byte{9}));
    EXPECT_EQ(window.paints, before + 1);

    platform::oleServerTells(ole, OleNotice::closed);
    CDBOLENOTICES(call);
    EXPECT_EQ(action(), "none");

    // Whoever is gone by then is passed over.
    ASSERT_EQ(act(""), 0);
    platform::oleServerTells(ole, OleNotice::changed, dataWith(7));
    CDBSENDSELECT(call, client, data::command::clear);
    CDBOLENOTICES(call);
    EXPECT_EQ(call.status, 0);
}

TEST_F(OleServersTest, ANewObjectIsFilledByItsProgram) {
    const std::string_view wanted = "embedded,Chart";
    set(*object, property::reference, &wanted);
    ASSERT_EQ(call.status, 0);
    // The program has delivered nothing yet, so the wanted reference isn't shown.
    EXPECT_EQ(referenceText(*object), "unknown,,,");
    set(*object, property::insertOptions, 1);
    // The first data bring the wanted reference into the record. As the insert option marked the
    // object as new, they also place it at the top left of the page.
    platform::oleServerTells(ole, OleNotice::saved, dataWith(5));
    CDBOLENOTICES(call);
    EXPECT_EQ(referenceText(*object), "embedded,Chart,,");
    EXPECT_EQ(onPage(object->bounds).topLeft(), PagePoint());
    EXPECT_EQ(nativeIn(*object).size(), 10U);

    // One that its program leaves empty goes again.
    act("none");
    set(*object, property::reference, &wanted);
    set(*object, property::insertOptions, 1);
    platform::oleServerTells(ole, OleNotice::closed);
    CDBOLENOTICES(call);
    EXPECT_TRUE(objectsOf(call, *layer->page()).empty());
}

// The box that comes after 16 seconds, if any.
platform::Window waitBox() {
    const platform::Window active = platform::GetActiveWindow();
    // The box is known by its title and has to be the active window. Otherwise the empty window
    // counts as false.
    return platform::GetWindowText(active) == "Waiting For Object's Application" ? active
                                                                                 : platform::Window();
}

TEST_F(OleServersTest, OthersGoOnWhileAProgramWorks) {
    // 15 seconds stay just below the 16 after which the box appears. The timer should tick about
    // 15 times without seeing it.
    milliseconds = 15000;
    int ticks = 0;
    bool wasWaiting = false, hadBox = false;
    platform::SetTimer({}, 0, 1000, [&](platform::Window, unsigned, unsigned, uint32_t) {
        ++ticks;
        // This keeps the answer of the latest tick, while `hadBox` stays true once a box was seen.
        wasWaiting = CDBOLEWAITINGFORSERVER();
        hadBox |= static_cast<bool>(waitBox());
    });
    EXPECT_EQ(act(""), 0);
    EXPECT_TRUE(get(*object, property::isopen));
    EXPECT_GE(ticks, 14);
    EXPECT_TRUE(wasWaiting);
    EXPECT_FALSE(hadBox);
    EXPECT_FALSE(CDBOLEWAITINGFORSERVER());

    // From now on slow requests fail at their end, so closing has to wait and then report the
    // failure as a status.
    outcome = OleStatus::notOpened;
    act("none");
    EXPECT_EQ(call.status, status::serverCannotOpen);
}

TEST_F(OleServersTest, TheUserCanStopWaiting) {
    // 1000 seconds are far beyond the 16 for the box, so the wait ends by the user's button. With
    // one tick a second the count comes to about 16.
    milliseconds = 1'000'000;
    int cancelledAfter = 0;
    platform::SetTimer({}, 0, 1000, [&](platform::Window, unsigned, unsigned, uint32_t) {
        ++cancelledAfter;
        // This is the message a pressed OK button gives its dialog. It is posted, so the timer's
        // procedure returns before the box acts on it.
        if (const platform::Window box = waitBox()) PostMessage(box, platform::WM_COMMAND, platform::IDOK);
    });
    EXPECT_EQ(act(""), status::serverBusy);
    EXPECT_NEAR(cancelledAfter, 16, 1);
    EXPECT_FALSE(waitBox());
    EXPECT_EQ(nativeIn(*object), native);
}

TEST_F(OleServersTest, AnObjectMayGoWhileItsProgramWorks) {
    milliseconds = 3000;
    // The record goes during the wait, so the object is named by a reference and not by its
    // pointer.
    const Reference kept(ReferenceFromObject(call, object));
    platform::SetTimer({}, 0, 1000, [&](platform::Window, unsigned, unsigned timer, uint32_t) {
        platform::KillTimer({}, timer);
        // The outer call is still under way, so the removal gets a record of its own and can't
        // disturb the other's status.
        CallRecord own;
        CDBSENDSELECT(own, client, data::command::clear);
    });
    const std::string_view wanted = "embedded,Chart";
    CDBSETVALUE(call, kept, property::reference, &wanted);
    EXPECT_NE(call.status, 0);
    EXPECT_TRUE(objectsOf(call, *layer->page()).empty());
}

TEST_F(OleServersTest, SelectedObjectsMayGoWhileAProgramWorksOnAnotherOne) {
    const uint32_t first = object->id;
    copyFromProgram(native);
    const uint32_t second = paste()->id;
    copyFromProgram(native);
    const uint32_t third = paste()->id;
    // `id` refers to a variable of the test, which is still there when the timer fires. A
    // parameter by value would be gone by then.
    const auto removeSoon = [&](const uint32_t &id) {
        // The removal comes after one second and a request takes three, so it falls into the first
        // wait.
        milliseconds = 3000;
        platform::SetTimer({}, 0, 1000, [&](platform::Window, unsigned, unsigned timer, uint32_t) {
            platform::KillTimer({}, timer);
            CallRecord own;
            RemoveObjects(own, *layer, {&id, 1});
        });
    };
    selectObjects(client, {first, second, third});
    const std::string_view anything;
    // One of the selected objects vanishes while the action is carried out. The command has to go
    // on with the rest and still succeed.
    removeSoon(first);
    EXPECT_TRUE(CDBSETSELECTPROP(call, client, property::action, &anything)) << int{call.status};
    removeSoon(third);
    EXPECT_TRUE(CDBSENDSELECT(call, client, data::command::clear)) << int{call.status};
    EXPECT_TRUE(objectsOf(call, *layer->page()).empty());
}

} // namespace
} // namespace engine
