// An object of another program for tests, as it comes over the clipboard.
#pragma once

#include "engine/copying/clipboard.h"
#include "engine/objects/pictures_test_fixture.h"
#include "engine/ole/ole_data.h"
#include "platform/clipboard.h"

#include <algorithm>

namespace engine {

// With the picture of `someDrawing`, an inch across.
inline std::vector<std::byte> someOleData(std::string_view className, const std::vector<std::byte> &native) {
    const platform::METAFILEPICT header{platform::MM_ANISOTROPIC, 2540, 1270, 0};
    const auto bytes = std::as_bytes(std::span(&header, 1));
    std::vector<std::byte> picture(bytes.begin(), bytes.end());
    const ImportedPicture drawing = someDrawing();
    std::ranges::copy(withWindow(drawing.data, drawing.frame.frame), std::back_inserter(picture));
    return platform::storedOleContent({.type = platform::OleType::embedded,
                                       .className = className,
                                       .native = native,
                                       .pictureFormat = platform::CF_METAFILEPICT,
                                       .pictureSize = {2540, 1270},
                                       .picture = picture});
}

} // namespace engine
