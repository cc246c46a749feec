// The pictures in data/pictures, in the form in which modules carry them.
#pragma once

#include <span>
#include <string_view>

namespace data {

struct PictureFile {
    std::string_view module, kind, id; // kind: bitmap, icon
    std::span<const unsigned char> bytes;
};
extern const std::span<const PictureFile> pictureFiles;

} // namespace data
