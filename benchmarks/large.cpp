// Scripts at the size of real books: long lists, texts and files, pages with many objects. Each subject
// beside ten times a tenth of it: what is much slower than that grows by the square.
#include "app/runtime/script_texts.h"
#include "benchmarks/measure.h"
#include "benchmarks/program.h"

namespace {

// Handlers that prepare, and that are measured.
constexpr struct {
    // Only work is timed. Prepare runs before each round and must cope with what earlier rounds
    // left: the pages to sort are only added up to n and lose their names before they get new
    // ones. As 7919 is a prime that divides no size here, these names are all different and well
    // mixed: with n = 300, page 1 becomes p119.
    const char *subject, *prepare, *work;
    // The n of the full run. It should be divisible by ten, as the smaller run takes exactly a
    // tenth.
    int size;
} subjects[] = {
    {"a list emptied down to null", "l = null\nstep i from 1 to n\n push i onto l\nend",
     "while l <> null\n pop l into x\nend", 50000},
    {"each item of a list", "l = null\nstep i from 1 to n\n push i * 1000 onto l\nend",
     "m = l\nstep i from 1 to n\n x = item i of m\nend", 50000},
    {"each word of a text", "t = \"\"\nstep i from 1 to n\n put \"abc \" after t\nend",
     "step i from 1 to n\n x = word i of t\nend", 15000},
    {"each item of a text", "t = \"\"\nstep i from 1 to n\n put \"abc,\" after t\nend",
     "step i from 1 to n\n x = item i of t\nend", 15000},
    {"each line of a text", "t = \"\"\nstep i from 1 to n\n put \"ab\" & CRLF after t\nend",
     "step i from 1 to n\n x = textLine i of t\nend", 15000},
    {"lines written to a file and read", "",
     "createFile \"lines.txt\"\nstep i from 1 to n\n writeFile \"a line\" & CRLF to \"lines.txt\"\nend\n"
     "closeFile \"lines.txt\"\nopenFile \"lines.txt\"\nstep i from 1 to n\n readFile \"lines.txt\" to "
     "LF\nend\n"
     "step i from 1 to n\n seekFile \"lines.txt\" for i from beginning\nend\ncloseFile \"lines.txt\"",
     100000},
    {"objects moved by their names",
     "send newPage\nstep i from 1 to n\n draw ellipse from 300,300 to 900,900\n"
     " name of selection = \"b\" & i\nend",
     "step i from 1 to n\n position of ellipse (\"b\" & i) = i,i\nend", 500},
    {"words that get a colour",
     "send newPage\ndraw field from 300,300 to 5000,5000\nname of selection = \"f\"\nt = "
     "\"\"\n"
     "step i from 1 to n\n put \"abcde \" after t\nend\ntext of field \"f\" = t",
     "step i from 1 to n\n strokeColor of word i of text of field \"f\" = 0,50,100\nend", 1500},
    {"pages sorted by name",
     "while pageCount of this book < n\n send newPage\nend\nstep i from 1 to n\n name of page i = "
     "null\nend\nstep i from 1 to n\n name of page i = \"p\" & (i "
     "* 7919 mod n)\nend",
     "sort pages 1 to n by text name of this page", 3000},
};

void measure(app::Program &program) {
    using engine::Value;
    app::Runtime &runtime = program.runtime;
    // Holds the script of each subject in turn and receives its messages.
    const engine::Reference book(CDBBOOKOFVALUE(runtime.call, program.viewers.main().page));
    for (const auto &subject : subjects) {
        // Both handlers begin with this. As l and t are system variables, work finds in them what
        // prepare has left, while x and m are gone after each call.
        const std::string start = " n\n system STACK l\n system t\n local x, m\n";
        if (!StoreScriptText(runtime, book,
                             "to handle prepare" + start + subject.prepare + "\nend\nto handle work" + start +
                                 subject.work + "\nend"))
            std::exit(1);
        // Returns the fastest of three rounds. Each prepares anew, because work may use its data
        // up: the list that is emptied is null afterwards.
        const auto timeFor = [&](int size) {
            double least = 1e9;
            for (int round = 0; round < 3; ++round) {
                const Value n[] = {Value::integer(size)};
                SendNamedProtected(runtime, "prepare", app::MessageKind::send, n, book);
                // Starts only now, so that building the data isn't counted.
                const benchmarks::StopWatch watch;
                SendNamedProtected(runtime, "work", app::MessageKind::send, n, book);
                least = std::min(least, watch.milliseconds());
            }
            return least;
        };
        // The small size goes first. Pages are never taken away again, so after the full run a
        // tenth would be sorted in a book that has all 3,000.
        const double tenth = timeFor(subject.size / 10);
        const std::string name = std::to_string(subject.size) + " " + subject.subject;
        // If a tenth takes 2 ms, the other figure is 20 ms. Work that grows evenly takes about 20
        // ms too and is reported as 1.00 times as fast; work that grows by the square takes 200 ms
        // and gets 0.10.
        benchmarks::report(name.c_str(), timeFor(subject.size), "ten times a tenth", 10 * tenth);
    }
}

} // namespace

int main() {
    return benchmarks::playProgram("size 800 600\nscript measure\n", measure);
}
