// Turning the pages of the sample books: from the command to the last pixel, with all that their scripts do.
#include "benchmarks/measure.h"
#include "benchmarks/program.h"

#include "app/shell/books/pages.h"
#include "engine/books/navigation.h"
#include "platform/painting.h"

namespace {

// The scenario opens the books in this order and main() counts along with it, so both must go
// through the same list.
constexpr const char *books[] = {"shelf", "tour", "album", "quiz", "people", "sky", "homes"};

// As scripts know it.
std::string pathOf(const std::string &book) {
    // Goes up from the program past its directory to the build: /b/benchmarks/gallery leads to
    // C:\b\samples\tour.qvn.
    const auto build = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
    std::string path = "C:" + (build / "samples" / (book + ".qvn")).string();
    std::ranges::replace(path, '/', '\\');
    return path;
}

void measure(app::Program &program, const std::string &book) {
    app::Viewer &viewer = program.viewers.main();
    engine::CallRecord own;
    const auto pages = static_cast<uint32_t>(CDBGETVALUE(own, viewer.book, engine::property::pageCount));
    double slowest = 0;
    for (uint32_t page = 0; page < pages; ++page)
        slowest = std::max(slowest, benchmarks::timeOf(5, [&] {
                                        // Leaves for the next page, or from the last one for the
                                        // first, and comes back. That makes two turns a round,
                                        // hence the half; the figure is their average. Positions
                                        // count from 0.
                                        goToPageKind(program, viewer, engine::pageKind::position,
                                                     (page + 1) % pages);
                                        goToPageKind(program, viewer, engine::pageKind::position, page);
                                        platform::UpdateWindow(viewer.client);
                                    }) / 2);
    benchmarks::report(("The slowest page of \"" + book + '"').c_str(), slowest, "aim", 10);
}

} // namespace

int main() {
    std::string scenario = "size 1024 768\n";
    for (const char *const book : books)
        scenario += "script go to page 1 of book \"" + pathOf(book) + "\"\nscript measure\n";
    // The pointer moves on with each "script measure", so the nth measurement gets the name of the
    // nth book. There may be no more such lines than books.
    return benchmarks::playProgram(
        scenario, [next = books](app::Program &program) mutable { measure(program, *next++); });
}
