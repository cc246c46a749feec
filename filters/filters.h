// The filters of this library, one for each type of resource. All of them answer requests of the engine
// (engine/resources/filter.h); library.cpp brings each to its function here.
//
// Files come from anywhere: what a number in them leads to is looked at only when it lies inside.
#pragma once

#include "engine/resources/filter.h"

#include <optional>
#include <span>

namespace filters {

using Bytes = std::vector<std::byte>;
using View = std::span<const std::byte>;
using engine::FilterOutcome;
using engine::FilterRequest;

// What a filter does for the resources of its type. Contents are without data::ResourceData.
struct TypeFilter {
    // From the bytes of a file to the content of a resource, which is also asked for its soundness.
    // Nothing: it is no such file.
    std::optional<Bytes> (*fromFile)(Bytes file);
    // And back.
    std::optional<Bytes> (*toFile)(View content);
    int64_t (*makeObject)(View content) = nullptr;
    int64_t (*query)(View content, uint16_t code) = nullptr;
    std::string_view extension = {}; // that the name of a file must have; empty: any
};
extern const TypeFilter cursorFilter, bitmapFilter, iconFilter, menuBarFilter, paletteFilter, scriptFilter;

std::optional<Bytes> asItIs(View content);

// Request fromObject. Empty: it can't be read.
Bytes bitmapFrom(const FilterRequest &asked);
// Requests drawPreview, drawPreviewInset, drawThumbnail and drawStretched.
int64_t draw(const FilterRequest &asked, const TypeFilter &filter, View content);

// ---- Reading ----

// The record at a place, or nothing when the bytes end before its end.
template<class Record>
const Record *recordAt(View bytes, size_t at) {
    return at <= bytes.size() && bytes.size() - at >= sizeof(Record)
               ? reinterpret_cast<const Record *>(bytes.data() + at)
               : nullptr;
}

} // namespace filters
