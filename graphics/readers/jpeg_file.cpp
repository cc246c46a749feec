// JPEG files: photographs.
#include "graphics/readers/new_picture.h"

#include <algorithm>
#include <csetjmp>
#include <cstdio> // for jpeglib.h
#include <utility>
#include <vector>

#include <jpeglib.h>

#include <jerror.h>

namespace graphics {
namespace {

// ---- The library ----

class Decoder {
public:
    Decoder() {
        info.err = jpeg_std_error(&errors_);
        errors_.error_exit = giveUp;
        errors_.emit_message = hear;
        info.client_data = this;
        require(run([&] { jpeg_create_decompress(&info); }));
        progress_.progress_monitor = watch;
        info.progress = &progress_;
    }
    ~Decoder() { jpeg_destroy_decompress(&info); }
    Decoder(const Decoder &) = delete;
    Decoder &operator=(const Decoder &) = delete;

    // False: the library has given up. It leaves `work` by a jump, so nothing in there may need a destructor.
    template<class Work>
    [[gnu::noinline]] bool run(const Work &work) {
        if (setjmp(wayOut_)) return false;
        work();
        return true;
    }

    jpeg_decompress_struct info{};

private:
    [[noreturn]] static void giveUp(j_common_ptr common) {
        std::longjmp(static_cast<Decoder *>(common->client_data)->wayOut_, 1);
    }
    // A picture whose end is missing would be half grey.
    static void hear(j_common_ptr common, int) {
        if (common->err->msg_code == JWRN_JPEG_EOF) giveUp(common);
    }
    // Each turn over the picture costs time, and a small file could ask for any number.
    static void watch(j_common_ptr common) {
        constexpr int mostTurns = 100;
        if (reinterpret_cast<j_decompress_ptr>(common)->input_scan_number > mostTurns) giveUp(common);
    }

    jpeg_error_mgr errors_{};
    jpeg_progress_mgr progress_{};
    std::jmp_buf wayOut_{};
};

// ---- How the camera was held ----

constexpr int notes = JPEG_APP0 + 1; // the segment with what the camera knows

// 1: upright. 2 to 8 are turned or mirrored. The notes are a small TIFF file in either order of bytes.
int orientationIn(std::span<const uint8_t> segment) {
    constexpr uint8_t name[] = {'E', 'x', 'i', 'f', 0, 0};
    constexpr uint32_t upright = 1, last = 8, orientation = 0x0112, entryLength = 12;
    if (segment.size() < sizeof name + 8 || !std::ranges::equal(segment.first(sizeof name), name))
        return upright;
    const auto tiff = segment.subspan(sizeof name);
    const bool isBigEndian = tiff[0] == 'M';
    const auto number = [&](size_t at, size_t length) {
        uint32_t value = 0;
        for (size_t i = 0; i < length && at + i < tiff.size(); ++i)
            value |= uint32_t{tiff[at + i]} << 8 * (isBigEndian ? length - 1 - i : i);
        return value;
    };
    const size_t table = number(4, 4), count = number(table, 2);
    for (size_t i = 0; i < count; ++i) {
        const size_t entry = table + 2 + i * entryLength;
        if (entry + entryLength > tiff.size()) break;
        if (number(entry, 2) != orientation) continue;
        const uint32_t value = number(entry + 8, 2);
        return static_cast<int>(value >= upright && value <= last ? value : upright);
    }
    return upright;
}
int orientationOf(const jpeg_decompress_struct &info) {
    for (const jpeg_marker_struct *each = info.marker_list; each; each = each->next)
        if (const int found = orientationIn({each->data, each->data_length}); found != 1) return found;
    return 1;
}

struct Measures {
    int width, height, depth;
};

NewPicture turned(NewPicture &picture, const Measures &is, int orientation) {
    const bool isOnItsSide = orientation >= 5;
    const int width = isOnItsSide ? is.height : is.width, height = isOnItsSide ? is.width : is.height;
    const int bytes = is.depth / 8;
    // The corner of the file's rows that belongs into the upper left.
    const bool fromRight = orientation == 2 || orientation == 3 || orientation == 7 || orientation == 8,
               fromBottom = orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7;
    NewPicture result(width, height, is.depth, false);
    for (int y = 0; y < height; ++y) {
        uint8_t *to = result.row(y);
        for (int x = 0; x < width; ++x, to += bytes) {
            int fromX = isOnItsSide ? y : x, fromY = isOnItsSide ? x : y;
            if (fromRight) fromX = is.width - 1 - fromX;
            if (fromBottom) fromY = is.height - 1 - fromY;
            std::copy_n(picture.row(fromY) + fromX * bytes, bytes, to);
        }
    }
    return result;
}

// ---- The picture ----

int depthOf(const jpeg_decompress_struct &info) {
    return info.out_color_space == JCS_GRAYSCALE ? 8 : 24;
}

// The largest size in which it is small enough.
void shrink(jpeg_decompress_struct &info) {
    constexpr unsigned smallest = 8;
    for (info.scale_num = info.scale_denom = 1;; info.scale_denom *= 2) {
        jpeg_calc_output_dimensions(&info);
        if (isSmallEnough(info.output_width, info.output_height, depthOf(info)) ||
            info.scale_denom == smallest)
            return;
    }
}

// Inks: all programs that write such files store them the other way round, and say that they are one of them.
void mix(std::span<const uint8_t> inks, bool isInverted, uint8_t *row) {
    const auto light = [&](size_t at) { return isInverted ? inks[at] : 255 - inks[at]; };
    for (size_t x = 0; x < inks.size() / 4; ++x)
        for (size_t i = 0; i < 3; ++i)
            row[3 * x + 2 - i] = static_cast<uint8_t>(light(4 * x + i) * light(4 * x + 3) / 255);
}

NewPicture read(std::span<const std::byte> file, bool forBook) {
    Decoder decoder;
    jpeg_decompress_struct &info = decoder.info;
    require(decoder.run([&] {
        jpeg_mem_src(&info, reinterpret_cast<const unsigned char *>(file.data()), file.size());
        jpeg_save_markers(&info, notes, 0xFFFF);
        jpeg_read_header(&info, TRUE);
        const bool isGrey = info.jpeg_color_space == JCS_GRAYSCALE, hasInks = info.num_components == 4;
        info.out_color_space = isGrey ? JCS_GRAYSCALE : hasInks ? JCS_CMYK : JCS_EXT_BGR;
        if (forBook) shrink(info);
        jpeg_calc_output_dimensions(&info);
    }));
    // Pictures that are refined in several turns lie in memory as a whole.
    constexpr uint64_t mostInTurns = 100'000'000;
    require(!jpeg_has_multiple_scans(&info) || uint64_t{info.image_width} * info.image_height <= mostInTurns,
            pictureError::tooLarge);

    const bool hasInks = info.out_color_space == JCS_CMYK;
    const Measures size{static_cast<int>(info.output_width), static_cast<int>(info.output_height),
                        depthOf(info)};
    NewPicture picture(size.width, size.height, size.depth, false);
    std::vector<uint8_t> inks(hasInks ? 4 * size_t{info.output_width} : 0);
    require(decoder.run([&] {
        jpeg_start_decompress(&info);
        while (info.output_scanline < info.output_height) {
            uint8_t *const row = picture.row(info.output_scanline);
            uint8_t *to = hasInks ? inks.data() : row;
            jpeg_read_scanlines(&info, &to, 1);
            if (hasInks) mix(inks, info.saw_Adobe_marker, row);
        }
    }));
    const int orientation = orientationOf(info);
    NewPicture upright = orientation == 1 ? std::move(picture) : turned(picture, size, orientation);
    if (size.depth == 8) upright.setGreys();
    return upright;
}

} // namespace

ReadPicture readJpeg(std::span<const std::byte> file, bool forBook) {
    return attempt([&] { return read(file, forBook); });
}

} // namespace graphics
