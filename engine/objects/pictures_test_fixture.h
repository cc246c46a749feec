// Pictures for tests: pixels that no codec can make smaller, and a drawing that is larger than its frame.
#pragma once

#include "engine/objects/pictures.h"
#include "platform/drawing.h"
#include "platform/memory.h"

#include <cstring>

namespace engine {

// The rows are padded to multiples of four bytes, as a DIB needs: with side 5, 15 bytes of colour
// take a stride of 16. The pixels start right after the header, and their values come from their
// offsets, so two calls with the same side give equal pictures.
inline ImportedPicture somePixels(int side) {
    const platform::BITMAPINFOHEADER header{.biWidth = side, .biHeight = side, .biBitCount = 24};
    const size_t stride = static_cast<size_t>(3 * side + 3) / 4 * 4;
    std::vector<std::byte> dib(sizeof header + stride * static_cast<size_t>(side));
    std::memcpy(dib.data(), &header, sizeof header);
    for (size_t i = sizeof header; i < dib.size(); ++i) dib[i] = static_cast<std::byte>(i * i >> 4);
    return {.kind = ImportedPicture::bitmap, .data = dib};
}

// The rectangle reaches to 150 across, while the frame given below ends at 100.
inline ImportedPicture someDrawing() {
    const platform::DeviceContext context = platform::CreateMetaFile();
    platform::Ellipse(context, 0, 0, 90, 90);
    platform::Rectangle(context, 50, 50, 150, 99);
    const platform::Block block = platform::GetMetaFileBits(platform::CloseMetaFile(context));
    const auto bytes = platform::blockBytes(block);
    // A copy, since the bytes still lie in the block that is freed next.
    const std::vector<std::byte> records(bytes.begin(), bytes.end());
    platform::GlobalFree(block);
    return {.kind = ImportedPicture::metafile,
            .data = records,
            .frame = {platform::MM_ANISOTROPIC, {0, 0, 100, 100}}};
}

} // namespace engine
