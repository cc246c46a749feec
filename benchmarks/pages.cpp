// A book with 50,000 pages beside one with 100: whatever is done to one page must not cost more in the large
// one.
#include "benchmarks/measure.h"

#include "engine/books/books.h"
#include "engine/books/navigation.h"
#include "engine/clients/clients.h"
#include "engine/clients/references.h"
#include "engine/engine_start.h"
#include "platform/files.h"
#include "platform/machine.h"

#include <cstdlib>
#include <iostream>
#include <random>
#include <string>

namespace {

using namespace engine;

// mkdtemp writes the final name over the X's in path itself, so the string has to be a member that
// can be changed. The destructor removes the directory with the books in it.
struct Folder {
    std::string path = "/tmp/quorvane-benchmark-XXXXXX";
    Folder() {
        if (!mkdtemp(path.data())) std::exit(1);
    }
    ~Folder() { std::system(("rm -r " + path).c_str()); }
};

class Book {
public:
    Book() {
        CDBINIT(call_);
        client_ = CDBCREATEINSTANCE(call_, {}, true, 0);
    }

    void make(const std::string &path, int pages) {
        check(CDBFILENEW(call_, client_, {8000, 6000}));
        book_ = Reference(CDBCREATEBOOKREF(call_, {}, client_));
        // A new book already has a page. Its background is what the pages between the chapters
        // share.
        const Value first = CDBCREATEPAGEREF(call_, book_, pageKind::first);
        const auto background = CDBGETVALUE(call_, first, property::backgroundOfPage);
        // Counts from 1 because the first page exists: 100 pages take 99 rounds. Pages 10, 20 and
        // so on pass 0 in place of the shared background.
        for (int i = 1; i < pages; ++i) {
            // Every tenth page begins a chapter of its own looks.
            check(CDBSENDVALUE(call_, book_, objectMessage::newPage, i % 10 ? background : 0, i));
            const Reference page(CDBCREATEPAGEREF(call_, book_, pageKind::position, i));
            // The calls get the address of a string_view, so the text and the view both have to
            // live until the call is over.
            const std::string name = nameOf(i);
            const std::string_view view = name;
            CDBSETVALUE(call_, page, property::name, &view);
            check(call_.status == 0);
        }
        check(CDBFILESAVEAS(call_, client_, platform::fromHostPath(path)));
    }

    void open(const std::string &path) {
        check(CDBFILEOPEN(call_, client_, platform::fromHostPath(path)));
        check(CDBVIEWPAGE(call_, client_, pageKind::last));
        book_ = Reference(CDBCREATEBOOKREF(call_, {}, client_));
    }

    // Rounds in different places, each in milliseconds.
    double find(uint16_t kind, int pages) {
        // Page i was named "Chapter i" at position i, so one number serves as name and as expected
        // position. The search by id passes that number as the id, and check ends the run if
        // another page comes back.
        const benchmarks::StopWatch watch;
        for (int i = 0; i < rounds; ++i) {
            const int wanted = any(pages);
            const std::string name = nameOf(wanted);
            const std::string_view view = name;
            const Reference page(
                CDBCREATEPAGEREF(call_, book_, kind, kind == pageKind::id ? MessageValue(wanted) : &view));
            check(page && CDBQUERYVALUE(call_, page).position == wanted);
        }
        return watch.milliseconds() / rounds;
    }
    // Each round leaves the book one page longer, while the places are still drawn from the
    // original number of pages.
    double insert(int pages) {
        const benchmarks::StopWatch watch;
        for (int i = 0; i < rounds; ++i)
            check(CDBSENDVALUE(call_, book_, objectMessage::newPage, 0, any(pages)));
        return watch.milliseconds() / rounds;
    }

private:
    static constexpr int rounds = 100;

    static std::string nameOf(int page) { return "Chapter " + std::to_string(page); }
    // Gives 1 to pages - 1, for 100 pages 1 to 99. Page 0 is left out, as make gives it no name.
    // There must be at least two pages, or the division would be by zero.
    int any(int pages) { return 1 + static_cast<int>(random_() % static_cast<unsigned>(pages - 1)); }
    void check(bool done) {
        if (done) return;
        std::cerr << "status " << int{call_.status} << "\n";
        std::exit(1);
    }

    CallRecord call_;
    Client client_;
    Reference book_;
    // The fixed seed makes each process draw the same places for the same number of pages.
    std::mt19937 random_{1};
};

constexpr int small = 100, large = 50000;

// One round, in a process of its own.
int measure(const std::string &what, const std::string &path, int pages) {
    platform::Machine machine;
    const platform::TaskHere task(machine);
    Book book;
    // Making a book returns before the watch starts and prints no time.
    if (what == "make") return book.make(path, pages), 0;
    const benchmarks::StopWatch watch;
    book.open(path);
    const double opened = watch.milliseconds();
    std::printf("%f\n", what == "open"   ? opened
                        : what == "name" ? book.find(pageKind::name, pages)
                        : what == "id"   ? book.find(pageKind::id, pages)
                                         : book.insert(pages));
    // _Exit does not flush the streams, so without this line a number still in the buffer would be
    // lost.
    std::fflush(stdout);
    std::_Exit(0); // nothing is saved
}

} // namespace

int main(int count, char **words) {
    // With three words after its name (what to do, the file, the number of pages) the process does
    // one round. Otherwise it is the parent that makes the books and reports.
    if (count == 4) return measure(words[1], words[2], std::atoi(words[3]));
    const Folder folder;
    const auto path = [&](int pages) {
        // Starts with a space so that it can follow a command directly: "open" becomes "open", the
        // path of 100.qvn, and 100.
        return " " + folder.path + "/" + std::to_string(pages) + ".qvn " + std::to_string(pages);
    };
    const std::string self = words[0];
    for (const int pages : {small, large})
        if (std::system((self + " make" + path(pages)).c_str())) return 1;
    const auto best = [&](const char *what, int pages) { return benchmarks::best(10, what + path(pages)); };
    for (const auto &[subject, what] :
         {std::pair("Open a book of 50,000 pages, show the last", "open"),
          std::pair("Find one of its pages by name", "name"), std::pair("Find one by id", "id"),
          std::pair("Insert a page with a new background", "insert")})
        benchmarks::report(subject, best(what, large), "100 pages", best(what, small));
}
