// A script that never ends, and a user who has had enough.
#include "app/shell/program_test_fixture.h"
#include "platform/clock.h"
#include "platform/host.h"
#include "platform/input.h"

#include <filesystem>
#include <stdexcept>

namespace app {
namespace {

// Presses Ctrl+Break from time to time while the program works, and Enter when it waits for somebody. After a
// few of these they close the window.
struct ImpatientUser : platform::Host {
    int presses = 0, answers = 0;
    uint64_t lastPress = 0;

    static void press(int key) {
        using platform::InputEvent;
        for (const auto kind : {InputEvent::keyDown, InputEvent::keyUp})
            platform::takeInput({.kind = kind, .key = static_cast<uint16_t>(key)});
    }
    void show(const platform::Surface &, const platform::Boxes &) override {}
    bool serve(std::optional<uint64_t> until) override {
        const uint64_t now = platform::ticksNow();
        const bool isAtWork = until && *until <= now;
        constexpr uint64_t patience = 100;
        if (isAtWork && now - lastPress < patience) return true;
        lastPress = now;
        isAtWork ? ++presses : ++answers;
        press(isAtWork ? platform::VK_CANCEL : platform::VK_RETURN);
        if (answers > 3) platform::takeInput({.kind = platform::InputEvent::closeRequest});
        return true;
    }
};

class EndlessScript : public ProgramTest {
protected:
    int runWith(platform::Host &user) {
        platform::MachineOptions options = testOptions();
        options.headless = false;
        options.root = options.temporary = folder();
        options.settings = settings();
        platform::Machine machine(options);
        return machine.run("QV40RUN", "C:\\ENDLESS.QVN", 1, &user);
    }
};

TEST_F(EndlessScript, TheUserCanStopAScriptThatNeverEnds) {
    giveScript(bookReference(), "to handle firstIdle\n sysSuspend = false\n while true\n"
                                "  send goRound\n end\nend\n"
                                "to handle goRound\n i = 0\n while i < 1000\n  i = i + 1\n end\nend\n");
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\endless.qvn"));
    ImpatientUser user;
    EXPECT_EQ(runWith(user), 0);
    EXPECT_GT(user.presses, 0);
}

// The user's session ends, or the desktop fails, when a script has begun and made this file.
struct FailingDesktop : platform::Host {
    FailingDesktop(std::filesystem::path sign, bool throws) : sign(std::move(sign)), throws(throws) {}
    const std::filesystem::path sign;
    const bool throws;

    void show(const platform::Surface &, const platform::Boxes &) override {}
    bool serve(std::optional<uint64_t>) override {
        if (!std::filesystem::remove(sign)) return true;
        if (throws) throw std::runtime_error("No window can be opened.");
        return false;
    }
};

TEST_F(EndlessScript, EndsWithTheDesktopAndItsBookIsKept) {
    const std::filesystem::path begun = folder() + "/begun", copy = folder() + "/ENDLESS-unsaved.qvn";
    for (const std::string work : {"i = 1", "caption of mainWindow = \"busy\""}) {
        giveScript(bookReference(),
                   "to handle firstIdle\n story of this page = 1\n createFile \"C:\\begun\"\n"
                   " closeFile \"C:\\begun\"\n while true\n  " +
                       work + "\n end\nend\n");
        ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\endless.qvn", {.overwrite = true}));
        FailingDesktop ends(begun, false), fails(begun, true);
        runWith(ends);
        EXPECT_TRUE(std::filesystem::remove(copy)) << work;
        EXPECT_THROW(runWith(fails), std::runtime_error);
        EXPECT_TRUE(std::filesystem::remove(copy)) << work;
    }
}

// Waits until something blue is on the screen, and closes the window; after ten seconds in any case.
struct WatchingUser : platform::Host {
    bool hasSeenIt = false;

    void show(const platform::Surface &screen, const platform::Boxes &) override {
        constexpr uint32_t blue = 0x0000FF;
        for (int y = 0; y < screen.size().height; y += 20)
            for (int x = 0; x < screen.size().width; x += 20) hasSeenIt |= screen.pixel(x, y) == blue;
    }
    bool serve(std::optional<uint64_t>) override {
        constexpr uint64_t patience = 10000;
        if (!hasSeenIt && platform::ticksNow() < patience) return true;
        ImpatientUser::press(platform::VK_RETURN); // "A script is still running. Stop it?"
        platform::takeInput({.kind = platform::InputEvent::closeRequest});
        return true;
    }
};

// The second colour comes too soon after the first one to be painted at once.
TEST_F(EndlessScript, WhatAScriptHasChangedIsSeenWhileItRunsOn) {
    giveScript(bookReference(), "to handle firstIdle\n draw rectangle from 0,0 to 6000,6000\n"
                                " rgbFill of selection = 255,0,0\n rgbFill of selection = 0,0,255\n"
                                " i = 0\n while true\n  i = i + 1\n end\nend\n");
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\endless.qvn"));
    WatchingUser user;
    runWith(user);
    EXPECT_TRUE(user.hasSeenIt);
}

} // namespace
} // namespace app
