// Pictures that are kept as drawings: their sizes, their colours, and how they become bitmaps.
#pragma once

#include "engine/images/dibs.h"
#include "platform/metafiles.h"

#include <vector>

namespace engine {

// The unit in which a metafile counts, and the part of its plane that it fills.
struct MetafileFrame {
    int mapMode = 8; // platform::MM_ANISOTROPIC
    platform::Rect frame;
};

// Between the size that a METAFILEPICT names and page units. Modes 7 and 8 count hundredths of a millimetre;
// only the proportions may be known there, or nothing at all.
platform::Size MetafileExtentToPage(int mapMode, platform::Size extent);
platform::Size PageToMetafileExtent(platform::Size size);

// Those that it asks a palette for. Empty: it has none of its own.
std::vector<ColorRef> MetafilePaletteColors(platform::Metafile metafile);
bool MetafileHasBitmaps(platform::Metafile metafile);

// From its stored records; 0 with status 13 or 72.
platform::Metafile metafileFrom(CallRecord &call, std::span<const std::byte> records);
// Stored records that tell by themselves which part of the plane is the picture: others only learn its size.
std::vector<std::byte> withWindow(std::vector<std::byte> records, const platform::Rect &frame);

// On white, so many pixels large.
Dib MetafileToDib(CallRecord &call, platform::Metafile metafile, const MetafileFrame &frame,
                  platform::Size size, platform::Palette palette);

} // namespace engine
