// Commands that act on the world around a book: other programs, time, and the files of books.
#include "app/runtime/builtin.h"
#include "app/runtime/engine_calls.h"
#include "app/runtime/library/programs.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/script_texts.h"
#include "app/runtime/shell.h"
#include "engine/books/book_pages.h"
#include "engine/books/books.h"
#include "engine/clients/reference_table.h"
#include "engine/status.h"
#include "engine/store/store.h"
#include "engine/values/strings.h"
#include "platform/clock.h"
#include "platform/input.h"
#include "platform/sounds.h"
#include "platform/tasks.h"

namespace app {
namespace {

using engine::Value;
using std::string_view;

constexpr uint16_t isUntitled = 8177;

// ---- Time ----

void beep(uint16_t count) {
    for (; count > 0; --count) platform::MessageBeep();
}

// The user can end it like any script that goes on for too long.
template<uint64_t milliseconds>
void pause(Runtime &runtime, uint32_t count) {
    // The longest sleep in one go, in milliseconds, so that heedUser gets its turn about ten times
    // a second even in a long pause.
    constexpr uint64_t step = 100;
    // The extra millisecond makes up for the one that has already begun: 2 seconds end 2001 after
    // the clock's present count. A count of 0 ends at once, without a look at the user. The
    // product is taken in 64 bits, where the largest count still fits.
    const uint64_t end = platform::ticksNow() + (count ? count * milliseconds + 1 : 0);
    for (uint64_t now; (now = platform::ticksNow()) < end; runtime.machine->heedUser())
        platform::standStill(std::min(end - now, step));
}

bool playSound(string_view file, bool waits) {
    // Without SND_ASYNC the call returns when the sound is over. SND_NODEFAULT keeps the system
    // from playing its default sound for a file that it can't find.
    return platform::sndPlaySound(file, platform::SND_NODEFAULT | (waits ? 0 : platform::SND_ASYNC));
}

// ---- Saving ----

void save(Runtime &runtime, Value value) {
    engine::CallRecord &call = runtime.call;
    const Value book = objectBehind(runtime, value);
    if (!book) return;
    // Comes before the password, so nobody is asked for one when the book has no file to be saved
    // to.
    if (CDBQUERYFILEPATH(call, book).empty()) return CDBSETPLERR(call, isUntitled);
    if (!KnowsBookPassword(runtime, book, BookPassword::save)) return;
    engine::BookFile *const file = engine::bookOfReference(book);
    const auto saveFile = [&] { return saveBookFile(call, *file); };
    // The test of `file` must stay in front, because saveFile dereferences it. A book without a
    // BookFile is left alone, with no error from here.
    if (file && !callWithRetry(runtime, call, CallKind::saveBook, saveFile)) CDBSETPLERR(call, call.status);
}

// ---- Book files ----

// Which version of the system wrote a book; null for those that it doesn't tell of.
Value bookVersion(engine::CallRecord &call, string_view name) {
    static constexpr struct {
        uint32_t type;
        string_view version;
    } versions[] = {{0x1C421371, "1.0"},
                    {0x1C421372, "1.5"},
                    {0x02000003, "3.0"},
                    {0x03000001, "3.0 MM"},
                    {engine::currentBookType, "4.0"}};
    // No row has the type 0, so an empty name ends in null without a look at any file.
    const uint32_t type = name.empty() ? 0 : OBJBOOKVERSION(call, name);
    call.status = 0; // whatever else it is, it is no book
    for (const auto &known : versions)
        if (known.type == type) return VALUENEWSTRING(call, known.version);
    return engine::nullValue;
}

// Pages of another book, behind the current one.
void importFrom(Runtime &runtime, Value value, engine::PageTransfer transfer) {
    engine::CallRecord &call = runtime.call;
    const Value book = objectBehind(runtime, value);
    if (!book || !KnowsBookPassword(runtime, book, BookPassword::open)) return;
    const std::string path = CDBQUERYFILEPATH(call, book);
    if (path.empty()) return CDBSETPLERR(call, isUntitled);
    // With the current page at position 3, the new pages start at 4.
    transfer.position = static_cast<uint16_t>(CDBQUERYVALUE(call, call.page).position + 1);
    transfer.background = engine::ObjRef(
        static_cast<uint32_t>(CDBGETVALUE(call, call.page, engine::property::backgroundOfPage)));
    callWithRetry(runtime, call, CallKind::general,
                  [&] { return CDBFILEMERGE(call, call.client, path, transfer); });
    // The error names the value that the script gave, not the path that was found for it.
    if (call.status) CDBSETPLERR(call, call.status, value);
}
void importBook(Runtime &runtime, Value book) {
    importFrom(runtime, book, {});
}
void importPages(Runtime &runtime, uint16_t first, uint16_t last, Value book, uint16_t withoutBackground) {
    // Any number but 0 in withoutBackground chooses rangeOnBackground.
    importFrom(
        runtime, book,
        {.mode = withoutBackground ? engine::PageTransfer::rangeOnBackground : engine::PageTransfer::range,
         .first = first,
         .last = last});
}

// Both pauses are one template with a different unit: a tick is 10 milliseconds, so 5 ticks are
// 50.
constexpr Binding list[] = {
    {"beep", bind<beep>},
    {"playsound", bind<playSound>},
    {"pause", bind<pause<1000>>},
    {"pauseTicks", bind<pause<10>>},
    {"run", bind<StartProgram>},
    {"save", bind<save>},
    {"bookVersion", bind<bookVersion>},
    {"importBook", bind<importBook>},
    {"importPages", bind<importPages>},
};

} // namespace

extern constinit const std::span<const Binding> commandRoutines = list;

} // namespace app
