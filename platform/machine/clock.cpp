/*
 * Tells ticks and dates, from the host's clocks or from a manual clock that is moved here. A
 * manual clock derives its date from its ticks, so advance() moves both, while setDate() shifts
 * the date alone. On its way advance() lets tasks run at each time that falls due.
 */
#include "platform/clock.h"

#include "platform/machine/machine_inside.h"
#include "platform/tasks.h"

#include <algorithm>
#include <cassert>

#include <time.h>

namespace platform {
namespace {

int64_t milliseconds(clockid_t clock) {
    timespec now;
    clock_gettime(clock, &now);
    return int64_t{now.tv_sec} * 1000 + now.tv_nsec / 1'000'000;
}

MachineClock &manualClock() {
    MachineClock &clock = Machine::Inside::here().clock;
    assert(clock.manual && "the host's clock cannot be moved");
    return clock;
}

} // namespace

uint64_t MachineClock::hostNow() {
    return milliseconds(CLOCK_MONOTONIC);
}

uint64_t ticksNow() {
    return Machine::Inside::here().clock.now();
}

uint32_t GetTickCount() {
    lookedInVain();
    giveHostItsTurn(); // whoever waits for a time in a loop asks for nothing else
    return messageTime();
}

uint32_t messageTime() {
    // Wraps to 0 after 2^32 ms, about 49.7 days.
    return static_cast<uint32_t>(ticksNow());
}

void lookedInVain() {
    constexpr unsigned patience = 100;
    MachineClock &clock = Machine::Inside::here().clock;
    // Once looks has passed 100, each further call adds a tick, so a loop that polls for a time
    // also ends on a manual clock.
    if (clock.manual && ++clock.looks > patience) ++clock.ticks;
}

DateTime fromHostTime(int64_t seconds) {
    const time_t time = seconds;
    tm parts{};
    localtime_r(&time, &parts);
    return {
        parts.tm_year + 1900, parts.tm_mon + 1, parts.tm_mday, parts.tm_hour, parts.tm_min, parts.tm_sec, 0,
        parts.tm_wday};
}

int64_t toHostTime(const DateTime &date) {
    tm parts{};
    parts.tm_year = date.year - 1900;
    parts.tm_mon = date.month - 1;
    parts.tm_mday = date.day;
    parts.tm_hour = date.hour;
    parts.tm_min = date.minute;
    parts.tm_sec = date.second;
    parts.tm_isdst = -1; // as the date itself says
    return mktime(&parts);
}

DateTime dateNow() {
    const MachineClock &clock = Machine::Inside::here().clock;
    const int64_t now =
        clock.manual ? clock.dateAtZero + static_cast<int64_t>(clock.ticks) : milliseconds(CLOCK_REALTIME);
    DateTime date = fromHostTime(now / 1000);
    date.hundredth = static_cast<int>(now % 1000 / 10);
    return date;
}

PackedDate packDate(const DateTime &d) {
    const int year = std::clamp(d.year, 1980, 1980 + 127);
    // The year has seven bits, hence the clamp. 15 March 1996 gives 16 * 512 + 3 * 32 + 15 = 8303.
    // Seconds are halved to fit five bits, so 31 comes back from unpackDate() as 30.
    return {static_cast<uint16_t>((year - 1980) * 512 + d.month * 32 + d.day),
            static_cast<uint16_t>(d.hour * 2048 + d.minute * 32 + d.second / 2)};
}

DateTime unpackDate(PackedDate p) {
    DateTime date{1980 + p.date / 512, p.date / 32 % 16, p.date % 32,
                  p.time / 2048,       p.time / 32 % 64, p.time % 32 * 2};
    date.weekday = fromHostTime(toHostTime(date)).weekday;
    return date;
}

void setDate(const DateTime &date) {
    MachineClock &clock = manualClock();
    // The ticks are taken off here because dateNow() adds them again.
    clock.dateAtZero = toHostTime(date) * 1000 + date.hundredth * 10 - static_cast<int64_t>(clock.ticks);
}

void advance(uint32_t time) {
    MachineClock &clock = manualClock();
    auto &inside = Machine::Inside::here();
    // Fixed before tasks run, since their looks may move the clock too. From 100 with time 50 and
    // dues at 120 and 140, tasks run at 100, 120 and 140, and the clock ends at 150.
    const uint64_t target = clock.ticks + time;
    runUntilIdle();
    for (auto due = inside.nextDue(); due && *due <= target; due = inside.nextDue()) {
        // A due time may have passed already, and the clock must not go back.
        clock.ticks = std::max(clock.ticks, *due);
        runUntilIdle();
    }
    clock.ticks = std::max(clock.ticks, target);
}

void runUntilIdle() {
    auto &inside = Machine::Inside::here();
    inside.wakeDue();
    inside.runOthers();
}

void setClockJumps(bool jumps) {
    manualClock().jumps = jumps;
}

} // namespace platform
