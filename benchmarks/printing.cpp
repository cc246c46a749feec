// What printing costs beside what a user waits for without a thought: pages, long runs, reports, and the
// preview from the click on its button to the picture.
#include "benchmarks/measure.h"
#include "benchmarks/program.h"

#include "app/print/job.h"
#include "app/print/run.h"

#include <sys/resource.h>

namespace {

// A picture as a camera gives it: no two pixels are alike.
void writePhotograph(const std::string &path) {
    // The header is 14 bytes for the file and 40 for the picture. A row takes 2400 bytes, a
    // multiple of 4, so no padding is written; a width that is not a multiple of 4 would need
    // some.
    constexpr int width = 800, height = 600, header = 54;
    std::string file = "BM";
    // Writes the lowest byte first, as BMP wants it: 40 in four bytes becomes 40, 0, 0, 0.
    const auto add = [&](int value, int bytes) {
        while (bytes-- > 0) file += static_cast<char>(value), value >>= 8;
    };
    // The size of the file, here 1,440,054, a reserved zero, where the pixels start, the size of
    // the second header, then width and height.
    for (const int value : {header + width * height * 3, 0, header, 40, width, height}) add(value, 4);
    add(1, 2);
    add(24, 2);
    for (int i = 0; i < 6; ++i) add(0, 4);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            add(x * 255 / width | y * 255 / height << 8 | (x * y + x) % 251 << 16, 3);
    std::ofstream(path, std::ios::binary) << file;
}

// The steps build on each other in one program, so their order matters: the third removes the
// photograph of the second and fills the field of the first, and the last adds 9,000 pages to the
// 1,000 of the fourth.
const char *const steps[][2] = {{"A page of 40 lines", R"(
script draw field from 300,300 to 8000,5500; name of selection = "words"; clear selection
script local i; step i from 1 to 40; put "The quick brown fox jumps over the lazy dog." & CRLF after text of field "words"; end
)"},
                                {"A page with a photograph", R"(
script importGraphic "photo.bmp"; bounds of selection = 300,300,8000,5500; name of selection = "photo"
)"},
                                {"A page with 30,000 characters", R"(
script clear paintObject "photo"; size of this background = 15000,15000; bounds of field "words" = 150,150,14850,14850; fontSize of field "words" = 5
script local i, s; s = ""; step i from 1 to 6; s = s & "The quick brown fox jumps over the lazy dog. "; end; text of field "words" = null; step i from 1 to 115; put s & CRLF after text of field "words"; end
)"},
                                {"1,000 pages, four on a sheet", R"(
script clear field "words"; size of this background = 9000,6000; printerArrangement = 2,2
script draw recordField from 300,300 to 3000,700; name of last item of objects of this background = "name"; local i; step i from 1 to 999; send newPage; text of recordField "name" = "Number" && i; end
)"},
                                {"A report of 10,000 records", R"(
script local i; step i from 1 to 9000; send newPage; text of recordField "name" = "Number" && i; end
script printerFields = "name"; printerStyle = columns
)"}};

void print(app::Program &program, const char *subject) {
    const benchmarks::StopWatch watch;
    app::PrintJob job(program);
    // A job that does not start, or a result of zero or less, ends the benchmark.
    if (!job.start() || printPages(program, job.printer, job.texts, {0, 20000}) <= 0) std::exit(1);
    job.end();
    rusage used;
    getrusage(RUSAGE_SELF, &used);
    // The time includes the end of the job. Linux gives ru_maxrss in kilobytes and as the peak of
    // the whole process, so the figure can't fall from one step to the next.
    std::printf("%-50s %10.1f ms   %6ld MB at most so far\n", subject, watch.milliseconds(),
                used.ru_maxrss / 1024);
}

} // namespace

int main() {
    // The scripts name the photograph without a folder, so the current directory has to be set
    // before it is written.
    std::filesystem::current_path(std::filesystem::temp_directory_path());
    writePhotograph("photo.bmp");
    std::string file = std::filesystem::current_path().string() + "/printed.pdf";
    // The printer's name takes a path with a drive: /tmp/printed.pdf becomes C:\tmp\printed.pdf.
    std::ranges::replace(file, '/', '\\');
    std::string scenario = "size 640 480\nscript printerName = \"PDF,QVPDF,C:" + file + "\"\n";
    for (const auto &[subject, script] : steps) scenario += std::string(script) + "script measure\n";
    // The first picture of a sheet with 32 pages, and a line of scrolling.
    scenario +=
        "script printerStyle = pages; printerArrangement = 4,8\nscript send PrintPages\nclick 110 195\n"
        "script measure\nclick 442 167\nscript measure\ndblclick 300 200\nscript measure\n"
        "key DownArrow\nscript measure\n";
    // One entry for each measure after the printing steps. A null one reports nothing and just
    // restarts the watch, which keeps the preparation before it out of the next time.
    const char *const waits[] = {nullptr, "The preview of a sheet with 32 pages", nullptr,
                                 "A line of scrolling there"};
    size_t step = 0;
    benchmarks::StopWatch watch;
    const int result = benchmarks::playProgram(scenario, [&](app::Program &program) {
        // Calls 0 to 4 print the steps; call 5 takes waits[0], call 6 the preview in waits[1].
        const size_t at = step++;
        if (at < std::size(steps)) return print(program, steps[at][0]);
        if (const char *const subject = waits[at - std::size(steps)])
            std::printf("%-50s %10.1f ms\n", subject, watch.milliseconds());
        // Last, so that the next time starts after the output here.
        watch = {};
    });
    std::filesystem::remove("photo.bmp");
    std::filesystem::remove("printed.pdf");
    return result;
}
