// Reading picture files, beside the programs of netpbm: photographs of 2000 x 1500 pixels, and a page as fax
// machines send it.
#include "benchmarks/measure.h"
#include "graphics/readers/picture_file.h"

#include <cmath>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <iterator>
#include <string>
#include <vector>

#include <tiffio.h>

namespace {

// The program's own error output is dropped, so the message here is what the user sees. A failure
// ends the whole benchmark.
void run(const std::string &command) {
    if (std::system((command + " 2> /dev/null").c_str()) == 0) return;
    std::cerr << "This has failed: " << command << "\nThe package netpbm is needed.\n";
    std::exit(1);
}

// Soft hills in no more colours than a GIF file can have.
void writePhotograph(const std::string &path) {
    constexpr int width = 2000, height = 1500;
    std::ofstream file(path, std::ios::binary);
    file << "P6\n" << width << ' ' << height << "\n255\n";
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            // The two sines and the 2 give 0 to 4, so level is a multiple of 4 from 0 to 252: 64
            // values. With the 4 values of grain that makes at most 256 colours, as all three
            // bytes of a pixel depend on these two alone.
            const double hill = std::sin(x * 0.011 + std::sin(y * 0.017)) + std::sin(y * 0.013) + 2;
            const int level = static_cast<int>(hill * 63) & 0xFC, grain = (x * 7 ^ y * 13) & 3;
            for (const int value : {level, (level ^ 0xFC) & 0xF0, grain * 64})
                file.put(static_cast<char>(value));
        }
}

// Lines of small strokes, in the packing of one dimension.
void writeFax(const std::string &path) {
    constexpr uint32_t width = 1728, height = 2200;
    TIFF *const tiff = TIFFOpen(path.c_str(), "w");
    if (!tiff) std::exit(1);
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, height);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 1);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_CCITTRLE);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
    // The whole page is a single strip.
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, height);
    for (uint32_t y = 0; y < height; ++y) {
        // 1728 pixels of one bit are 216 bytes; a new row starts out white.
        std::vector<uint8_t> row(width / 8);
        // Of 32 rows, 20 carry strokes and 12 stay white, with 20 white bytes at each side. Every
        // sixth byte is empty, as between words: i = 24 gives 168 % 6 = 0. The shift is at most 2,
        // so 0x18 becomes at most 0x60 and stays within its byte.
        if (y % 32 < 20)
            for (size_t i = 20; i < row.size() - 20; ++i) row[i] = i * 7 % 6 ? 0x18 << (i + y / 5) % 3 : 0;
        TIFFWriteScanline(tiff, row.data(), y);
    }
    // Closing completes the file, which must happen before it is measured.
    TIFFClose(tiff);
}

using Reader = graphics::ReadPicture(std::span<const std::byte> file, bool forBook);

void measure(const char *subject, Reader *reader, const std::string &path, const std::string &program) {
    // The file is in memory before the clock starts, so our time is for decoding alone; the other
    // program's includes its start and its own reading.
    std::ifstream file(path, std::ios::binary);
    const std::string content{std::istreambuf_iterator<char>(file), {}};
    const double ours = benchmarks::timeOf(1, [&] {
        if (reader(std::as_bytes(std::span(content)), false).error) std::exit(1);
    });
    benchmarks::report(subject, ours, program.c_str(),
                       benchmarks::timeOf(1, [&] { run(program + ' ' + path + " > /dev/null"); }));
}

} // namespace

int main() {
    std::string folder = "/tmp/quorvane-benchmark-XXXXXX";
    if (!mkdtemp(folder.data())) return 1;
    const std::string photograph = folder + "/photograph.ppm", fax = folder + "/fax.tif";
    writePhotograph(photograph);
    writeFax(fax);
    // readPcx appears twice because ppmtopcx writes a palette for so few colours unless -24bit
    // asks for full ones.
    const struct {
        const char *subject;
        Reader *reader;
        const char *maker, *program;
    } kinds[] = {{"GIF", graphics::readGif, "ppmtogif", "giftopnm"},
                 {"PCX, 256 colours", graphics::readPcx, "ppmtopcx", "pcxtoppm"},
                 {"PCX, true colour", graphics::readPcx, "ppmtopcx -24bit", "pcxtoppm"},
                 {"PNG", graphics::readPng, "pnmtopng", "pngtopnm"},
                 {"JPEG", graphics::readJpeg, "pnmtojpeg", "jpegtopnm"}};
    // All kinds share one file name, so each has to be measured before the next maker overwrites
    // it.
    for (const auto &[subject, reader, maker, program] : kinds) {
        const std::string file = folder + "/photograph";
        run(std::string(maker) + ' ' + photograph + " > " + file);
        measure(subject, reader, file, program);
    }
    measure("TIFF, a page from a fax machine", graphics::readTiff, fax, "tifftopnm");
    run("rm -r " + folder);
}
