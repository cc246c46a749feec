// QVGRF.FLT: brings photographs and other pictures of pixels into books.
#include "graphics/import/graphic_filter.h"
#include "graphics/readers/picture_file.h"
#include "platform/bitmaps.h"
#include "platform/contexts.h"
#include "platform/drawing.h"
#include "platform/modules.h"
#include "utilities/palettes.h"

#include <string_view>
#include <vector>

namespace graphics {
namespace {

constexpr uint16_t unknownKind = 5301;

// Gets the whole file with one read. A negative length, more than 256 MiB or a short read gives an
// empty vector; `readerFor` finds no beginning in that, so `ImportGr` answers `unknownKind`.
std::vector<std::byte> contentOf(platform::File file) {
    constexpr int64_t longest = 256 << 20;
    const int64_t length = platform::FileLength(file);
    if (length < 0 || length > longest) return {};
    std::vector<std::byte> bytes(static_cast<size_t>(length));
    platform::_llseek(file, 0, 0);
    if (platform::_lread(file, bytes.data(), bytes.size()) != length) return {};
    return bytes;
}

using Reader = ReadPicture(std::span<const std::byte> file, bool forBook);

// Many files have the extension of another kind, so their beginning counts.
Reader *readerFor(std::span<const std::byte> file) {
    // A beginning can't hold a zero byte, because a view made from a literal ends there. A file
    // shorter than a beginning doesn't match it.
    constexpr struct {
        std::string_view beginning;
        Reader *reader;
    } kinds[] = {{"GIF", readGif},  {"\x89PNG", readPng}, {"\xFF\xD8", readJpeg},
                 {"II*", readTiff}, {"MM", readTiff},     {"\n", readPcx}};
    const std::string_view text(reinterpret_cast<const char *>(file.data()), file.size());
    for (const auto &[beginning, reader] : kinds)
        if (text.starts_with(beginning)) return reader;
    return nullptr;
}

// For screens with 256 colours: those in which books show true colour there. Pictures with a colour table
// bring their own.
platform::Palette photographPalette() {
    std::vector<platform::ColorRef> cube;
    // Counts in base six, with red slowest and blue fastest, in steps of 51: 100 has the digits 2,
    // 4, 4 and gives 102, 204, 204. The last, 215, gives 255 three times.
    for (int i = 0; i < 6 * 6 * 6; ++i)
        cube.push_back(platform::RGB(i / 36 * 51, i / 6 % 6 * 51, i % 6 * 51));
    return utilities::paletteOf(cube);
}

// Entered below as "ReadPicture". An unknown beginning gives an empty vector, not an error number.
std::vector<std::byte> readPixels(std::span<const std::byte> file) {
    Reader *const reader = readerFor(file);
    return reader ? reader(file, true).dib : std::vector<std::byte>();
}

// Answers 1 for kind 2 and 0 for another kind; the block stays as it was.
uint16_t GetFilterInfo(uint16_t kind, platform::Block &) {
    constexpr uint16_t imports = 2;
    return kind == imports;
}

uint16_t GetFilterPref(platform::Window, platform::Block &) {
    return graphicFilter::done; // there is nothing to choose
}

uint16_t ImportGr(platform::DeviceContext, const GraphicFile &file, FilteredPicture &picture,
                  platform::Block) {
    const std::vector<std::byte> bytes = contentOf(file.file);
    Reader *const reader = readerFor(bytes);
    if (!reader) return unknownKind;
    const ReadPicture read = reader(bytes, true);
    const auto facts = platform::dibFacts(read.dib);
    // A known beginning doesn't mean a readable picture, so the reader's own verdict chooses
    // between the two errors. `picture` is still untouched here.
    if (!facts) return read.isUnknownKind ? unknownKind : graphicFilter::noPicture;
    const auto [width, height] = facts->size;

    const platform::DeviceContext records = platform::CreateMetaFile();
    const platform::Palette palette = facts->colours ? platform::Palette() : photographPalette();
    // Selected before the pixels are drawn, so that the metafile sets these colours first when it
    // is played.
    if (palette) platform::SelectPalette(records, palette, false);
    platform::SetStretchBltMode(records, platform::COLORONCOLOR);
    // Source and target have the same size, which makes one pixel one unit of the metafile. Any
    // scaling is left to whoever plays it.
    platform::StretchDIBits(records, 0, 0, width, height, 0, 0, width, height,
                            std::span(read.dib).subspan(facts->bitsOffset()), read.dib,
                            platform::DIB_RGB_COLORS, platform::SRCCOPY);
    picture.metafile = platform::CloseMetaFile(records);
    // After closing, when no recording context has it selected any more, and before the check, so
    // that both ways out release it.
    platform::DeleteObject(palette);
    if (!picture.metafile) return graphicFilter::noPicture;
    picture.box = {0, 0, width, height};
    const platform::DeviceContext screen = platform::CreateIC("DISPLAY");
    // The screen's pixels to the inch set the natural size: at 96, a picture 480 pixels wide
    // measures 5 inches.
    picture.unitsPerInch = platform::GetDeviceCaps(screen, platform::LOGPIXELSX);
    platform::DeleteDC(screen);
    return graphicFilter::done;
}

const platform::ModuleRegistration registration{{.name = "QVGRF",
                                                 .fileName = "QVGRF.FLT",
                                                 .entries = {{"GetFilterInfo", GetFilterInfo},
                                                             {"GetFilterPref", GetFilterPref},
                                                             {"ImportGr", ImportGr},
                                                             {"ReadPicture", readPixels}}}};

} // namespace
} // namespace graphics
