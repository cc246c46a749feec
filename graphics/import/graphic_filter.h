// What the program and an import filter say to each other. A filter reads the pictures of one kind of file.
//
// ZORV.INI lists the filters: a description of the files, and the library with their extension. Such a
// library has three entries with these names.
#pragma once

#include "platform/files.h"
#include "platform/geometry.h"
#include "platform/metafiles.h"

#include <span>
#include <string>
#include <vector>

namespace graphics {

namespace graphicFilter { // how `ImportGr` ends
inline constexpr uint16_t done = 0, noPicture = 5307, cancelled = 5355;
}

struct GraphicFile {
    std::string path;
    platform::File file; // open for reading, at its beginning
};
// The box is a part of the metafile's plane, in so many units to the inch.
struct FilteredPicture {
    platform::Metafile metafile;
    platform::Rect box;
    int unitsPerInch = 0;
};

// Asks for what the filter does (2: it imports). Its settings come back in a block, which later calls bring
// along.
using GetFilterInfo = uint16_t(uint16_t kind, platform::Block &preferences);
// Lets the user change them.
using GetFilterPref = uint16_t(platform::Window owner, platform::Block &preferences);
// `printer`: a context that answers questions about the usual printer, or none.
using ImportGr = uint16_t(platform::DeviceContext printer, const GraphicFile &file, FilteredPicture &picture,
                          platform::Block preferences);

// An entry more, "ReadPicture", for those who want the pixels: in one piece, or empty.
using ReadPixels = std::vector<std::byte>(std::span<const std::byte> file);

} // namespace graphics
