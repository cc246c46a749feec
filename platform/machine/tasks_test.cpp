/*
 * Checks how tasks of one machine take turns, send each other work, sleep on the machine's clock
 * and end. Each test body is itself a task, so it must wait, yield or send before another task
 * goes on; only startTask runs the new task at once, up to its first wait. Tests pass results
 * through captured locals without locks. The last test mixes all of this at random, with fixed
 * seeds so that a failure can be repeated.
 */
#include "platform/tasks.h"

#include "platform/machine_test_fixture.h"
#include "platform/system.h"

#include <algorithm>
#include <random>
#include <stdexcept>

namespace platform {
namespace {

using TasksTest = MachineTest;

// A task that waits until it is told to go on.
struct Waiter {
    bool go = false;
    Task task;
    std::vector<std::string> log;

    explicit Waiter(std::string name = "waiter") {
        // Started in the body, not in the initializer of task: the new task writes to log before
        // startTask returns, and log is declared after task. The captured this also means that a
        // Waiter must stay in its place.
        task = startTask(name, [this] {
            log.push_back("begins");
            waitUntil([this] { return go; });
            log.push_back("goes on");
            return 0;
        });
    }
};

TEST_F(TasksTest, AStartedTaskHasReachedItsFirstWait) {
    Waiter waiter;
    EXPECT_EQ(waiter.log, std::vector<std::string>{"begins"});
    waiter.go = true;
    wake(waiter.task);
    EXPECT_EQ(waiter.log.size(), 1u) << "waking hands nothing over";
    Yield();
    EXPECT_EQ(waiter.log.back(), "goes on");
    EXPECT_FALSE(IsTask(waiter.task));
}

TEST_F(TasksTest, SentWorkRunsInItsTaskAndAnswersAtOnce) {
    Waiter waiter;
    Task seen, back;
    const Task me = GetCurrentTask();
    EXPECT_TRUE(runInTask(waiter.task, [&] {
        seen = GetCurrentTask();
        // This task is itself still waiting for its answer here, and must take the work meanwhile;
        // otherwise both would wait for each other.
        runInTask(me, [&] { back = GetCurrentTask(); });
    }));
    EXPECT_EQ(seen, waiter.task);
    EXPECT_EQ(back, me);
}

TEST_F(TasksTest, WorkForATaskThatEndsIsGivenBack) {
    Waiter waiter;
    // The work changes what the receiver waits for, so no wake is needed. The task ends in
    // runUntilIdle, and the next send finds nobody and must return false without running its work.
    EXPECT_TRUE(runInTask(waiter.task, [&] { waiter.go = true; }));
    runUntilIdle();
    EXPECT_FALSE(runInTask(waiter.task, [] { FAIL(); }));

    // The receiver fails while the sender waits: the sender goes on, the receiver ends with a report.
    Waiter failing("failing");
    EXPECT_FALSE(runInTask(failing.task, [] { throw std::runtime_error("out of luck"); }));
    runUntilIdle();
    EXPECT_FALSE(IsTask(failing.task));
    ASSERT_FALSE(machineLog().empty());
    EXPECT_NE(machineLog().back().find("out of luck"), std::string::npos);
}

TEST_F(TasksTest, ACallbackRunsWhereItsDataAre) {
    struct Data {
        int value = 3;
    };
    own<Data>().value = 10;
    // The callback is made in this task and called in the other one. It must read the 10 set here;
    // a look into the caller's own data would give 3.
    const Callback<int()> read = [] { return own<Data>().value; };
    int seen = 0;
    startTask("other", [&] {
        seen = read();
        return 0;
    });
    EXPECT_EQ(seen, 10);
}

TEST_F(TasksTest, WhatATaskLeavesIsGivenBackNewestFirst) {
    std::string order;
    startTask("short", [&] {
        atTaskEnd([&] { order += '1'; });
        atTaskEnd([&] { order += '2'; });
        // Registered last, so it runs first. Ending the task again from there must not skip the
        // two older ones.
        atTaskEnd([&] { endTask(0); });
        endTask(7);
        return 0;
    });
    EXPECT_EQ(order, "21");
}

TEST_F(TasksTest, TheClockGoesFromOneTimeToTheNext) {
    std::vector<uint64_t> times;
    for (const uint64_t time : {300, 100, 200})
        startTask("sleeper", [&times, time] {
            EXPECT_FALSE(waitUntil([] { return false; }, time));
            times.push_back(ticksNow());
            return 0;
        });
    advance(250);
    // Each sleeper notes its own time although advance was asked for 250 in one go. The third, due
    // at 300, still sleeps until the clock may jump.
    EXPECT_EQ(times, (std::vector<uint64_t>{100, 200}));
    EXPECT_EQ(ticksNow(), 250u);
    setClockJumps(true);
    waitUntil([&] { return times.size() == 3; }, 1000);
    EXPECT_EQ(times.back(), 300u);
}

TEST_F(TasksTest, AWaitThatNothingCanEndFailsInsteadOfHanging) {
    EXPECT_THROW(waitUntil([] { return false; }), std::logic_error);
    // Also where the one that hangs is a task that was asked for something.
    Waiter waiter;
    EXPECT_FALSE(runInTask(waiter.task, [] { waitUntil([] { return false; }); }));
    // Unsigned subtraction stays right when the tick count wraps round to 0.
    const uint32_t before = GetTickCount();
    while (GetTickCount() - before < 50) {
    } // would never end on a clock that stands still
}

TEST_F(TasksTest, EveryMachineIsAWorldOfItsOwn) {
    struct Counter {
        int value = 0;
    };
    shared<Counter>().value = 5;
    {
        Machine second;
        TaskHere here(second);
        EXPECT_EQ(shared<Counter>().value, 0);
        Waiter left("left behind"); // ended by the machine
    }
    EXPECT_EQ(shared<Counter>().value, 5);
}

TEST_F(TasksTest, WhoMustEndMayStillStartOthers) {
    // Static because the tasks outlive the test body, where a local would be gone. It is set anew
    // below since it keeps its value when the test is repeated.
    static bool go;
    go = false;
    const auto waitForEver = [] {
        waitUntil([] { return false; });
        return 0;
    };
    const Task asked = startTask("asked", waitForEver);
    const Task asking = startTask("asking", [=] {
        waitUntil([] { return go; });
        runInTask(asked, waitForEver);
        for (int i = 0; i < 2; ++i) startTask("late", waitForEver);
        return waitForEver();
    });
    go = true;
    wake(asking);
    Yield();
    // The machine ends them all behind the test.
}

// Tasks that send, wait, start others, end and fail in any order, also while others wait for their answer.
struct Crowd {
    std::mt19937 random;
    Task first = GetCurrentTask();
    std::vector<Task> tasks = {first};
    int steps = 300;

    // One random step out of 64 chances: 40 send, 10 yield, 8 wait, 3 start a task, 2 throw, 1
    // ends the task. The first task ignores the last three, as it runs the test. All tasks share
    // steps, and depth bounds the nesting of sends.
    void act(int depth) {
        if (steps <= 0) return;
        --steps;
        const Task me = GetCurrentTask(), other = tasks[random() % tasks.size()];
        const unsigned choice = random() % 64;
        if (choice < 40) {
            Task seen;
            const bool lives = IsTask(other);
            const bool done = runInTask(other, [&] {
                seen = GetCurrentTask();
                if (depth < 30) act(depth + 1);
            });
            // A living receiver always begins the work, even if it then fails, so only seen is
            // certain; done may be false.
            EXPECT_EQ(seen, lives ? other : Task());
            EXPECT_TRUE(lives || !done);
        } else if (choice < 50) {
            Yield();
        } else if (choice < 58) {
            waitUntil([&] { return random() % 3 == 0; }, ticksNow() + random() % 20);
        } else if (choice < 61) {
            start();
        } else if (me != first) {
            if (choice < 63) throw std::runtime_error("on purpose");
            endTask(0);
        }
        EXPECT_EQ(GetCurrentTask(), me);
    }
    void start() {
        startTask("crowd", [this] {
            tasks.push_back(GetCurrentTask());
            while (steps > 0) act(0);
            return 0;
        });
    }
};

TEST_F(TasksTest, AnyOrderOfSendingWaitingAndEndingComesToAnEnd) {
    setClockJumps(true);
    for (unsigned seed = 0; seed < 10; ++seed) {
        Crowd crowd{std::mt19937(seed)};
        while (crowd.steps > 0) {
            crowd.start();
            crowd.act(0);
        }
        // Crowd tasks hold a pointer to crowd, so it may go only when the test's task is the last
        // one left.
        const auto isAlone = [&] {
            return std::count_if(crowd.tasks.begin(), crowd.tasks.end(), IsTask) == 1;
        };
        while (!isAlone()) waitUntil(isAlone, ticksNow() + 1);
    }
}

} // namespace
} // namespace platform
