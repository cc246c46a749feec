// What the engine and a library of resource filters say to each other. Filters bring resources from files
// into books and back, and make of them what the system can draw.
//
// Such a library has an entry "QVRegisterFilter" (RegisterFilter below), which describes a filter for each
// type of resource that it knows. The engine then sends all its requests to the procedure named there.
#pragma once

#include "data/filter-requests.h"
#include "engine/resources/resource_types.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <cstdint>
#include <span>
#include <string>

namespace engine {

namespace filterRequest = data::filterRequest;

// How a request has ended.
enum class FilterOutcome : uint16_t {
    done = 0,
    notHandled = 1, // the engine does what is usual
    noMemory = 2,
    wrongFormat = 3,
    notWritten = 4,
    notConverted = 5,
    fileNotOpened = 8,
    fileNotWritable = 9,
    notCompiled = 16, // a script that has a text only
};

namespace filterQuery {               // what request `query` asks for
inline constexpr uint16_t size = 0,   // without data::ResourceData
    extent = 1,                       // pack(width, height)
    bitsPerPixel = 2, hotSpot = 3,    // pack(x, y)
    paletteSize = 4, hasPalette = 14; // of a bitmap: 1 when its colours are its own
}
// Where request `fromObject` takes a bitmap from.
namespace bitmapSource {
inline constexpr uint16_t packed = 1, system = 2, packedWithPalette = 3;
}

// The answer is a number; what is made as bytes goes into `made`.
struct FilterRequest {
    uint16_t type = 0, message = 0;
    FilterOutcome outcome = FilterOutcome::done;
    platform::Module instance; // for which system objects are made
    std::span<const std::byte> data = {};
    std::string_view name = {}; // of a file, or of something that the library holds
    bool isBare = false;        // the data comes and goes without data::ResourceData
    uint16_t code = 0;          // filterQuery, bitmapSource or the number of a menu bar

    platform::DeviceContext context = {}; // to draw
    platform::Rect rectangle = {};
    bool keepsPalette = false; // of the context

    platform::Bitmap bitmap = {}; // to make a resource of
    platform::Palette palette = {};

    ResourceBytes made = {};
};
using FilterProcedure = int64_t (*)(FilterRequest &request);

struct FilterDescriptor {
    static constexpr uint16_t presentVersion = 0x0200;

    uint16_t version = presentVersion;
    uint16_t type = 0;
    FilterProcedure procedure = nullptr;
    std::string name, description;
    std::string pattern;    // of its files: "*.bmp;*.dib"
    std::string fileFilter; // for file dialogs: description and pattern by turns, each followed by "|"
    bool isManaged = false; // offered for import and export
    bool isEditable = false;
};
using RegisterFilter = std::span<const FilterDescriptor>();

} // namespace engine
