// Books with pictures: opening one that holds 1,000 beside one without, and bringing a picture from a file,
// beside reading the file alone.
#include "benchmarks/measure.h"

#include "engine/books/books.h"
#include "engine/clients/clients.h"
#include "engine/clients/references.h"
#include "engine/engine_start.h"
#include "engine/resources/images.h"
#include "engine/resources/resources.h"
#include "platform/bitmaps.h"
#include "platform/contexts.h"
#include "platform/files.h"
#include "platform/machine.h"

#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iostream>
#include <string>
#include <vector>

namespace {

using namespace engine;

// Ends the process at the first failed call, so that no time is reported for work that was not
// done.
void check(bool good) {
    if (good) return;
    std::cerr << "A step of the benchmark has failed.\n";
    std::exit(1);
}

struct Folder {
    std::string path = "/tmp/quorvane-benchmark-XXXXXX";
    Folder() {
        if (!mkdtemp(path.data())) std::exit(1);
    }
    ~Folder() { std::system(("rm -r " + path).c_str()); }
};

// Writes a BMP of 24 bits and returns its path in the form that the platform's file calls take.
std::string writePicture(const std::string &path, int width, int height) {
    const platform::BITMAPINFOHEADER info{.biWidth = width, .biHeight = height, .biBitCount = 24};
    // Rows are rounded up to a multiple of 4 bytes: a width of 50 would need 150 and take 152. The
    // pixels begin after the 14 bytes of the file header and the info header.
    const size_t row = (static_cast<size_t>(width) * 3 + 3) / 4 * 4, bits = 14 + sizeof info;
    // The vector starts as zeros, so the header fields that are not copied below stay zero.
    std::vector<char> file(bits + row * static_cast<size_t>(height));
    for (size_t i = bits; i < file.size(); ++i) file[i] = static_cast<char>(i * 7 / 3);
    // Stored with the low byte first, this is "BM".
    const uint16_t signature = 0x4D42;
    const auto size = static_cast<uint32_t>(file.size()), offset = static_cast<uint32_t>(bits);
    std::memcpy(&file[0], &signature, 2);
    std::memcpy(&file[2], &size, 4);
    std::memcpy(&file[10], &offset, 4);
    std::memcpy(&file[14], &info, sizeof info);
    std::ofstream(path, std::ios::binary).write(file.data(), static_cast<std::streamsize>(file.size()));
    return platform::fromHostPath(path);
}

// Reads through the platform's own file calls, and opens and closes the file in each round. An
// empty file counts as a failure.
double readFile(const std::string &path) {
    return benchmarks::timeOf(5, [&] {
        const platform::File file = platform::_lopen(path, platform::OF_READ);
        std::vector<std::byte> bytes(static_cast<size_t>(platform::FileLength(file)));
        check(platform::_lread(file, bytes.data(), bytes.size()) > 0);
        platform::_lclose(file);
    });
}

void measure(const Folder &folder) {
    CallRecord call;
    check(CDBINIT(call));
    const Client client = CDBCREATEINSTANCE(call, {}, true, 0);
    // The large one has 2000 x 1750 x 3 = 10,500,000 bytes of pixels, the 10 MB of the report.
    const std::string small = writePicture(folder.path + "/small.bmp", 60, 50),
                      large = writePicture(folder.path + "/large.bmp", 2000, 1750),
                      screen = writePicture(folder.path + "/screen.bmp", 1024, 768);
    double opening[2];
    for (const int pictures : {0, 1000}) {
        const std::string path =
            platform::fromHostPath(folder.path + "/book" + std::to_string(pictures) + ".qvn");
        check(CDBFILENEW(call, client, {8000, 6000}));
        {
            // The inner block ends the life of this reference before the book is saved and closed.
            const Reference book(CDBCREATEBOOKREF(call, {}, client));
            // The same small file comes in under the names "0" to "999"; with 0 pictures the loop
            // does nothing.
            for (int i = 0; i < pictures; ++i)
                check(static_cast<bool>(
                    RESMGRIMPORT(call, book, resourceType::bitmap, std::to_string(i), small)));
        }
        check(CDBFILESAVEAS(call, client, path) && CDBFILECLOSE(call, client, true));
        // The book without pictures goes to opening[0], the one with 1,000 to opening[1]. Closing
        // is part of the time, as each round has to open the book afresh.
        opening[pictures != 0] = benchmarks::timeOf(
            20, [&] { check(CDBFILEOPEN(call, client, path) && CDBFILECLOSE(call, client, true)); });
    }
    benchmarks::report("opening a book with 1,000 pictures", opening[1], "one without", opening[0]);

    // This book stays open for both import measurements below, so what they bring in is added to
    // the same one.
    check(CDBFILENEW(call, client, {8000, 6000}));
    const Reference book(CDBCREATEBOOKREF(call, {}, client));
    const double import = benchmarks::timeOf(
        5, [&] { check(static_cast<bool>(RESMGRIMPORT(call, book, resourceType::bitmap, "", large))); });
    benchmarks::report("importing a picture of 10 MB", import, "reading the file", readFile(large));

    // Made before the clock starts, so the time covers the import and the drawing but not the
    // context.
    const platform::DeviceContext context = platform::CreateDC("DISPLAY");
    const double show = benchmarks::timeOf(5, [&] {
        const ResourceReference picture = RESMGRIMPORT(call, book, resourceType::bitmap, "", screen);
        check(drawImage(context, picture, {0, 0, 1024, 768}, false));
    });
    benchmarks::report("importing and showing 1024 x 768 pixels", show, "reading the file", readFile(screen));
}

} // namespace

int main() {
    // Declared first and so destroyed last: the directory goes after the task and the machine have
    // ended.
    const Folder folder;
    platform::Machine machine;
    const platform::TaskHere task(machine);
    measure(folder);
}
