// What is in a bitmap resource behind data::ResourceData: a bitmap file, which ends with its pixels, and a
// short record that says how the bitmap is drawn.
#pragma once

#include "data/records.h"
#include "engine/call_record.h"
#include "engine/images/dibs.h"
#include "engine/resources/resource_types.h"
#include "platform/bitmaps.h"
#include "platform/colours.h"

#include <optional>
#include <span>

namespace engine {

// Pixels of the key colour show what lies below.
struct KeyColor {
    bool isUsed = false;
    platform::ColorRef color = 0;
};

struct BitmapParts {
    std::span<const std::byte> info, bits;
    platform::DibFacts facts;
    size_t end = 0; // of the pixels, from the start of the file
    data::BitmapTrailer trailer{};
    bool hasTrailer = false;

    KeyColor keyColor() const;
};
// Nothing when the file is not sound.
std::optional<BitmapParts> bitmapParts(std::span<const std::byte> file);

// The content of a resource from a picture in one piece, as it comes from the clipboard. Empty: it is not
// sound.
ResourceBytes bitmapFile(std::span<const std::byte> packed);
// And back. Empty for any other resource.
Dib dibOf(CallRecord &call, ResourceReference bitmap);
// The record behind the pixels, in new data.
ResourceBytes withTrailer(std::span<const std::byte> file, const BitmapParts &parts,
                          data::BitmapTrailer trailer);

// Both leave a status: 127 for what is no bitmap.
KeyColor keyColorOf(CallRecord &call, ResourceReference bitmap);
bool setKeyColor(CallRecord &call, ResourceReference bitmap, KeyColor key);

} // namespace engine
