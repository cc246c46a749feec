// QV40FLT: describes its filters to the engine, reads and writes their files, and hands on what it is asked.
#include "data/lookup.h"
#include "data/menu_blocks.h"
#include "data/records.h"
#include "engine/resources/resources.h"
#include "filters/filters.h"
#include "platform/files.h"
#include "platform/modules.h"
#include "platform/text.h"

namespace filters {
namespace {

using engine::FilterDescriptor;
namespace resourceType = engine::resourceType;
namespace request = engine::filterRequest;

// ---- Files ----

constexpr size_t largestFile = size_t{256} << 20;

// Gives the whole file or sets the outcome: fileNotOpened when it can't be opened, wrongFormat
// when its length is unsuitable or reading stops early.
std::optional<Bytes> readFile(FilterRequest &asked) {
    platform::OpenFileRecord found;
    const platform::File file =
        platform::OpenFile(asked.name, found, platform::OF_READ | platform::OF_SEARCH);
    if (file == platform::noFile) {
        asked.outcome = FilterOutcome::fileNotOpened;
        return std::nullopt;
    }
    const int64_t length = platform::FileLength(file);
    // The sign is tested before the cast, since a negative length would become a huge one. Empty
    // files and those above 256 MiB are refused without reading.
    const bool fits = length > 0 && static_cast<size_t>(length) <= largestFile;
    Bytes bytes(fits ? static_cast<size_t>(length) : 0);
    const bool isRead = fits && platform::_lread(file, bytes.data(), bytes.size()) == length;
    platform::_lclose(file);
    if (isRead) return bytes;
    asked.outcome = FilterOutcome::wrongFormat;
    return std::nullopt;
}

bool writeFile(FilterRequest &asked, View bytes) {
    if (platform::WriteWholeFile(asked.name, bytes)) return true;
    // The error is that of the last file call, so no other file call may come between the failed
    // write and this line.
    switch (platform::lastFileError()) {
    case platform::accessDenied:
    case platform::writeProtected:
    case platform::sharingViolation: asked.outcome = FilterOutcome::fileNotWritable; break;
    case platform::fileNotFound:
    case platform::pathNotFound:
    case platform::noSuchDrive: asked.outcome = FilterOutcome::fileNotOpened; break;
    default: asked.outcome = FilterOutcome::notWritten;
    }
    return false;
}

// ---- Requests ----

const TypeFilter *filterOf(uint16_t type) {
    switch (type) {
    case resourceType::cursor: return &cursorFilter;
    case resourceType::bitmap: return &bitmapFilter;
    case resourceType::icon: return &iconFilter;
    case resourceType::menuBar: return &menuBarFilter;
    case resourceType::palette: return &paletteFilter;
    case resourceType::sharedScript: return &scriptFilter;
    }
    return nullptr;
}

int64_t import(const TypeFilter &filter, FilterRequest &asked) {
    // The name is checked before the file is opened. It is compared in capitals, so an extension
    // in a TypeFilter must be in capitals too; the empty one is found in any name.
    if (platform::AnsiUpper(asked.name).find(filter.extension) == std::string::npos) {
        asked.outcome = FilterOutcome::wrongFormat;
        return 0;
    }
    std::optional<Bytes> file = readFile(asked);
    if (!file) return 0;
    const std::optional<Bytes> content = filter.fromFile(*std::move(file));
    if (!content) {
        asked.outcome = FilterOutcome::wrongFormat;
        return 0;
    }
    // Bare content goes out alone; otherwise resourceBytes puts the head in front that contentOf
    // later checks and takes off.
    asked.made = asked.isBare ? *content : engine::resourceBytes(asked.type, *content);
    return 1;
}

// The view points into the bytes behind asked.data and lives no longer than they do. Bare data are
// taken as they are; others must have a head with the type that was asked for. Callers stop at an
// empty view.
View contentOf(FilterRequest &asked) {
    if (asked.isBare) return asked.data;
    const auto *const head = recordAt<data::ResourceData>(asked.data, 0);
    if (head && head->type == asked.type) return asked.data.subspan(sizeof(data::ResourceData));
    asked.outcome = FilterOutcome::wrongFormat;
    return {};
}

int64_t exportResource(const TypeFilter &filter, FilterRequest &asked) {
    const View content = contentOf(asked);
    if (content.empty()) return 0;
    const std::optional<Bytes> file = filter.toFile(content);
    if (!file) asked.outcome = FilterOutcome::notWritten;
    return file && writeFile(asked, *file);
}

// Zero can also be a proper answer, to a query for instance; the outcome tells the two apart.
int64_t notHandled(FilterRequest &asked) {
    asked.outcome = FilterOutcome::notHandled;
    return 0;
}

// Finds the filter by type, then the step by message; the result is a number asked for, a handle,
// or 1 for success. A type without a filter and a message that the switch doesn't know both end in
// notHandled.
int64_t FILTERPROC(FilterRequest &asked) {
    const TypeFilter *const filter = filterOf(asked.type);
    if (!filter) return notHandled(asked);
    switch (asked.message) {
    case request::start: return engine::isGraphic(asked.type) ? notHandled(asked) : 0;
    case request::import: return import(*filter, asked);
    case request::importObject:
        if (!filter->makeObject || !import(*filter, asked)) return 0;
        // From here it goes on as makeObject. asked.data now looks at the bytes in asked.made,
        // which therefore must stay until the object exists and are cleared only then.
        asked.data = asked.made;
        [[fallthrough]];
    case request::makeObject: {
        if (!filter->makeObject) return notHandled(asked);
        const View content = contentOf(asked);
        const int64_t made = content.empty() ? 0 : filter->makeObject(content);
        asked.made.clear();
        return made;
    }
    case request::drawPreview:
    case request::drawPreviewInset:
    case request::drawThumbnail:
    case request::drawStretched: {
        const bool isSmall =
            asked.message == request::drawPreview || asked.message == request::drawPreviewInset;
        const bool isStretched = asked.message == request::drawStretched;
        // Previews are for every type, stretched drawing for bitmaps and other graphic types,
        // thumbnails for bitmaps alone: an icon asked for as a thumbnail gets notHandled.
        if (!isSmall && asked.type != resourceType::bitmap && !(isStretched && engine::isGraphic(asked.type)))
            return notHandled(asked);
        const View content = contentOf(asked);
        return content.empty() ? 0 : draw(asked, *filter, content);
    }
    case request::fromObject: {
        if (asked.type != resourceType::bitmap) return notHandled(asked);
        const Bytes content = bitmapFrom(asked);
        if (content.empty()) return asked.outcome = FilterOutcome::notConverted, 0;
        asked.made = engine::resourceBytes(asked.type, content);
        return 1;
    }
    case request::builtInResource:
        if (asked.type != resourceType::menuBar) return notHandled(asked);
        // The block is passed on without resourceBytes, so it must already start with a head. A
        // number without a menu bar gives no bytes and the answer 0.
        asked.made = data::menuBarBlock(asked.code);
        return !asked.made.empty();
    case request::export_: return exportResource(*filter, asked);
    case request::query: {
        // The size is answered below, without the head, but only for filters that have a query
        // function; the others get notHandled even for that.
        if (!filter->query) return notHandled(asked);
        const View content = contentOf(asked);
        return content.empty()                           ? 0
               : asked.code == engine::filterQuery::size ? static_cast<int64_t>(content.size())
                                                         : filter->query(content, asked.code);
    }
    }
    return notHandled(asked);
}

// ---- What the engine is told ----

struct Description {
    uint16_t type;
    uint16_t name; // of the first of three texts: name, description, filter of the file dialog
    const char *pattern;
    bool isManaged, isEditable;
};
// Names take three numbers in a row: icons use 23563 to 23565, so cursors start at 23566.
constexpr Description descriptions[] = {
    {resourceType::icon, 23563, "*.ico", true, false},
    {resourceType::cursor, 23566, "*.cur", true, false},
    {resourceType::bitmap, 23569, "*.bmp;*.dib", true, false},
    {resourceType::menuBar, 23572, "*.mnu", true, true},
    {resourceType::palette, 23575, "*.pal", true, false},
    {resourceType::sharedScript, 23591, "*.txt", false, true},
};

std::span<const FilterDescriptor> QVREGISTERFILTER() {
    // Built at the first call and kept, so the span stays valid after returning. Each descriptor
    // gets the same FILTERPROC, which tells the types apart by asked.type.
    static const std::vector<FilterDescriptor> filters = [] {
        std::vector<FilterDescriptor> made;
        const auto text = [](uint16_t number) {
            return std::string(data::findText(data::TextBlock::flt, number).value_or(""));
        };
        for (const Description &each : descriptions)
            made.push_back({.type = each.type,
                            .procedure = FILTERPROC,
                            .name = text(each.name),
                            .description = text(static_cast<uint16_t>(each.name + 1)),
                            .pattern = each.pattern,
                            .fileFilter = text(static_cast<uint16_t>(each.name + 2)),
                            .isManaged = each.isManaged,
                            .isEditable = each.isEditable});
        return made;
    }();
    return filters;
}

// Nothing else here refers to this object; its construction with the other statics is what
// announces the library and its entry QVREGISTERFILTER by name.
const platform::ModuleRegistration registration({.name = "QV40FLT",
                                                 .fileName = "QV40FLT.DLL",
                                                 .entries = {{"QVREGISTERFILTER", QVREGISTERFILTER}},
                                                 .resources = platform::picturesOf("QV40FLT")});

} // namespace

// Copies, because a view doesn't own its bytes. It never gives nullopt, so with filters that use
// it an export of some content can fail only in writeFile.
std::optional<Bytes> asItIs(View content) {
    return Bytes(content.begin(), content.end());
}

} // namespace filters
