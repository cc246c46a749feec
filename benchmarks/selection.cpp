// What the author does with many objects at once: selecting, moving, undoing, clearing and copying, beside
// ten. 1,000 are about as many as a page can hold.
#include "benchmarks/measure.h"

#include "data/commands.h"
#include "engine/books/book_file.h"
#include "engine/books/books.h"
#include "engine/books/navigation.h"
#include "engine/classes/class_table.h"
#include "engine/clients/clients.h"
#include "engine/clients/references.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/engine_start.h"
#include "engine/objects/new_objects.h"
#include "platform/machine.h"

namespace {

using namespace engine;
namespace command = data::command;

// With 50 columns of 100 units, 1,000 objects fill 20 rows, so the page is 5,000 by 2,000 units.
// Ten objects take up the start of the first row of a page of the same size.
constexpr int few = 10, many = 1000, size = 100, columns = 50; // page units

// Exits at once without running the destructors of locals, so a failure in measure leaves its
// client and book open until the process ends.
[[noreturn]] void stop(const char *reason) {
    std::fprintf(stderr, "%s\n", reason);
    std::exit(1);
}

// Milliseconds for 1,000 objects.
struct Times {
    // Two fields hold more than one command: clear includes the undo that brings the objects back,
    // and copyPage includes deleting the copy.
    double select = 0, move = 0, undo = 0, clear = 0, cut = 0, paste = 0, copyPage = 0;
};

// Makes its own client and book, so the run with ten and the run with 1,000 share no objects. The
// factor many / count scales each figure to 1,000 objects: 100 for ten, 1 for 1,000.
Times measure(int count) {
    CallRecord call;
    const Client client = CDBCREATEINSTANCE(call, {}, true, 0);
    if (!CDBFILENEW(call, client, {columns * size, many / columns * size}) ||
        !CDBVIEWPAGE(call, client, pageKind::first))
        stop("There is no page.");
    // Otherwise the lists of the page would leave holes as they grow, and it could not hold so many.
    DispatchSend(call, threadOf(client)->page->record, objectMessage::reserve, many);
    for (int i = 0; i < count; ++i) {
        // Object 57, for example, goes to column 7 of row 1, which is x = 700 and y = 100. Boxes
        // are half a cell wide and high, so neighbours don't overlap.
        const int x = i % columns * size, y = i / columns * size;
        const PagePoint corners[] = {{x, y}, {x + size / 2, y + size / 2}};
        CDBDEREFVALUE(CDBNEWOBJECT(call, client, objectClass::Rectangle, corners, {}));
        if (call.status) stop("An object cannot be made.");
    }
    // Checks the status after each command, so that a refused command ends the run instead of
    // giving a short time.
    const auto send = [&](uint16_t number, platform::MessageValue a = {}) {
        const int64_t answer = CDBSENDSELECT(call, client, number, a);
        if (call.status) stop("A command fails.");
        return answer;
    };
    // The moves, the clearing and the first cut act on this selection, so their times mean
    // something only if it holds all the objects.
    if (send(command::selectAll) != count) stop("Not all objects are selected.");

    const int rounds = many / count;
    Times times;
    times.select = benchmarks::timeOf(rounds, [&] { send(command::selectAll); }) * many / count;
    // Changing sign after each move makes the objects swing between two places instead of drifting
    // off the page.
    int by = 15;
    times.move = benchmarks::timeOf(rounds,
                                    [&] {
                                        send(command::moveEnd, platform::pack(by, 0));
                                        by = -by;
                                    }) *
                 many / count;
    // Runs straight after the moves, so that what is undone is a move.
    times.undo = benchmarks::timeOf(rounds, [&] { CDBSENDUNDO(call, client, command::undo); }) * many / count;
    // The undo belongs to the timed step because the next round needs the objects back.
    times.clear = benchmarks::timeOf(rounds,
                                     [&] {
                                         send(command::clear);
                                         CDBSENDUNDO(call, client, command::undo);
                                     }) *
                  many / count;
    // Larger than a real time, so the first round replaces it.
    times.cut = times.paste = 1e9;
    // Cutting empties the page and pasting fills it again, so they must alternate and can't each
    // be repeated alone. Each gets its own watch, and the shortest of seven times counts.
    for (int round = 0; round < 7; ++round) {
        send(command::selectAll);
        const benchmarks::StopWatch cutting;
        send(command::cut);
        times.cut = std::min(times.cut, cutting.milliseconds() * many / count);
        const benchmarks::StopWatch pasting;
        send(command::paste, clipboardFormats().objects);
        times.paste = std::min(times.paste, pasting.milliseconds() * many / count);
    }
    send(command::selectPage);
    // Deleting the copy in the same round keeps the book from growing from one round to the next.
    times.copyPage = benchmarks::timeOf(rounds,
                                        [&] {
                                            send(command::duplicate);
                                            DispatchSend(call, threadOf(client)->book->record.get(),
                                                         objectMessage::deletePage, 1);
                                        }) *
                     many / count;
    // The client stops showing the page before the book closes, and it is destroyed last because
    // both calls before still take it.
    CDBVIEWNONE(call, client);
    CDBFILECLOSE(call, client, true);
    CDBDESTROYINSTANCE(call, client);
    return times;
}

} // namespace

int main() {
    platform::Machine machine;
    const platform::TaskHere here(machine);
    CallRecord call;
    if (!CDBINIT(call)) stop("The engine does not start.");
    const Times ten = measure(few), all = measure(many);
    benchmarks::report("selecting 1,000 objects at once", all.select, "ten at a time", ten.select);
    benchmarks::report("moving 1,000 objects at once", all.move, "ten at a time", ten.move);
    benchmarks::report("undoing the move", all.undo, "ten at a time", ten.undo);
    benchmarks::report("clearing them, and undoing that", all.clear, "ten at a time", ten.clear);
    benchmarks::report("cutting them", all.cut, "ten at a time", ten.cut);
    benchmarks::report("pasting them", all.paste, "ten at a time", ten.paste);
    benchmarks::report("copying their page, and deleting the copy", all.copyPage, "pages of ten",
                       ten.copyPage);
}
