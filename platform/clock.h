// The one clock of a machine. Timers, message times, double clicks, the dates of files that the program makes
// and the date functions of scripts all read it.
//
// A headless machine has a manual clock: it begins at 1 January 2000, 12:00, and stands still until somebody
// moves it, or until all tasks wait for a time to come while `jumps` is set.
#pragma once

#include <compare>
#include <cstdint>

namespace platform {

struct DateTime {
    int year = 1980, month = 1, day = 1; // month and day count from 1
    int hour = 0, minute = 0, second = 0, hundredth = 0;
    int weekday = 0; // 0 = Sunday; ignored where a date is set

    friend bool operator==(const DateTime &, const DateTime &) = default;
};

// Milliseconds since the machine was started.
uint64_t ticksNow();
// The same as 32 bits that wrap around; callers subtract unsigned.
uint32_t GetTickCount();
uint32_t messageTime(); // the same, for whoever only notes the time and does not wait for it
DateTime dateNow();

// The form in which stored records and file searches hold a date: (year - 1980) x 512 + month x 32 + day, and
// hour x 2048 + minute x 32 + second / 2.
struct PackedDate {
    uint16_t date = 0, time = 0;
    friend auto operator<=>(const PackedDate &, const PackedDate &) = default;
};
PackedDate packDate(const DateTime &date);
DateTime unpackDate(PackedDate date);
// Seconds since 1970 and local time, by the host's rules.
DateTime fromHostTime(int64_t seconds);
int64_t toHostTime(const DateTime &date);

// A program that runs in a loop until some time has come would never see it on a manual clock. So that clock
// moves by itself when GetTickCount is asked, or a queue is looked at in vain, over and over while no task
// waits.
void lookedInVain();

// For tests and scenarios; the machine must be headless.
void setDate(const DateTime &date);
// Moves the clock on, from one time that a task waits for to the next, and lets the tasks run at each of
// them.
void advance(uint32_t milliseconds);
// Lets all other tasks run until each of them waits.
void runUntilIdle();
// When all tasks wait, the clock jumps to the first time that one of them waits for. So nothing ever sleeps.
void setClockJumps(bool jumps);

} // namespace platform
