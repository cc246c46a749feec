// What it costs that the class of an object comes from a library: messages and properties of a gauge, and how
// it is hit, beside those of a rectangle. All figures are for 100,000 calls.
#include "benchmarks/measure.h"
#include "benchmarks/shown_page.h"
#include "engine/books/book_file.h"
#include "engine/clients/references.h"
#include "engine/extensions/libraries.h"
#include "engine/objects/new_objects.h"

namespace {

using namespace engine;

constexpr int calls = 100000;

[[noreturn]] void stop(const char *reason) {
    std::cerr << reason << "\n";
    std::exit(1);
}

} // namespace

int main() {
    benchmarks::ShownPage shown(600, 400);
    CallRecord &call = shown.call;
    BookFile &book = *threadOf(shown.client)->book;
    if (addLibrary(call, book, "GAUGE.QVX") != AddedLibrary::added) stop("The sample extension is missing.");
    const auto draw = [&](uint16_t classId) {
        const PagePoint corners[] = {{1000, 1000}, {3000, 2500}};
        const Value object = CDBNEWOBJECT(call, shown.client, classId, corners, {});
        if (!object) stop("An object can't be made.");
        return Reference(object);
    };
    const Reference rectangle = draw(objectClass::Rectangle), gauge = draw(book.classes->find("gauge")->id);

    const auto compare = [&](const char *subject, auto work) {
        const double ours = benchmarks::timeOf(1, [&] { work(Value(gauge)); });
        benchmarks::report(subject, ours, "rectangle",
                           benchmarks::timeOf(1, [&] { work(Value(rectangle)); }));
    };
    compare("a message", [&](Value object) {
        for (int i = 0; i < calls; ++i) CDBSENDVALUE(call, object, objectMessage::buttonDown);
    });
    compare("bounds", [&](Value object) {
        Rect bounds;
        for (int i = 0; i < calls; ++i) CDBGETVALUE(call, object, property::bounds, &bounds);
    });
}
