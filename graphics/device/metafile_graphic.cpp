// Metafiles in windows: drawn anew at each size, in the colours of the palette that they select.
#include "graphics/device/graphic_object.h"
#include "platform/drawing.h"
#include "platform/memory.h"
#include "platform/metafiles.h"
#include "platform/painting.h"

#include <algorithm>
#include <cstring>

namespace graphics {
namespace {

using namespace platform;

// The product is taken in 64 bits, so it can't overflow before the division. Fractions are cut
// off: scaled(25, 96, 1440) is 1. The divisor must not be 0.
constexpr int scaled(int value, int to, int from) {
    return static_cast<int>(int64_t{value} * to / from);
}

class MetafileGraphic : public GraphicObject {
public:
    // The box is not empty. No units per inch: they are pixels.
    MetafileGraphic(Metafile metafile, const Rect &box, int unitsPerInch)
        : metafile_(metafile), box_(box), unitsPerInch_(unitsPerInch) {
        // Both usualSize and draw read the source without asking whether there is one, so it is
        // set from the start.
        source = box;
    }
    ~MetafileGraphic() override { DeleteMetaFile(metafile_); }

private:
    // A width of 1440 units at 1440 to the inch becomes 96 pixels on a screen of 96 pixels to the
    // inch. A very thin picture still gets one pixel.
    Size usualSize() const override {
        const Size units = source->size();
        if (!unitsPerInch_) return units;
        const DeviceContext screen = GetDC({});
        const Size size{scaled(units.width, GetDeviceCaps(screen, LOGPIXELSX), unitsPerInch_),
                        scaled(units.height, GetDeviceCaps(screen, LOGPIXELSY), unitsPerInch_)};
        ReleaseDC({}, screen);
        return {std::max(size.width, 1), std::max(size.height, 1)};
    }

    // The window of the mapping is the whole box, since metafiles may set it themselves.
    void draw(DeviceContext context, Size size) override {
        const Size part = source->size();
        // The mode comes first, since the extents count only in a mode that lets them be set.
        SetMapMode(context, MM_ANISOTROPIC);
        SetWindowOrg(context, box_.left, box_.top);
        SetWindowExt(context, box_.width(), box_.height());
        // Moves and stretches the box so that just the source fills the size. With a box of 0 to
        // 100, a source from 50 to 75 and 200 pixels, the origin is -400 and the extent 800: unit
        // 50 falls on pixel 0 and unit 75 on pixel 200.
        SetViewportOrg(context, scaled(box_.left - source->left, size.width, part.width),
                       scaled(box_.top - source->top, size.height, part.height));
        SetViewportExt(context, std::max(scaled(box_.width(), size.width, part.width), 1),
                       std::max(scaled(box_.height(), size.height, part.height), 1));
        SetStretchBltMode(context, COLORONCOLOR); // unless the metafile sets one
        // Once a palette has been found, later drawings play the metafile in one go.
        if (palette_)
            PlayMetaFile(context, metafile_);
        else
            collectColours(context);
    }

    // Plays it and keeps the colours of the palette that was selected last.
    void collectColours(DeviceContext context) {
        constexpr int mostColours = 256;
        Palette selected;
        std::vector<PALETTEENTRY> colours;
        EnumMetaFile(context, metafile_, [&](MetafileObjects objects, MetafileRecord record) {
            // Played before the palette is looked at, so that the object table and the palette's
            // entries already include what this record does.
            PlayMetaFileRecord(context, objects, record);
            const uint16_t function = record.function();
            const std::span<const uint16_t> parameters = record.parameters();
            // The parameter is an index into the object table, and a damaged file may name one
            // beyond its end.
            if (function == META_SELECTPALETTE && !parameters.empty() && parameters[0] < objects.size())
                selected = Palette(objects[parameters[0]].number());
            else if (function != META_RESIZEPALETTE && function != META_SETPALENTRIES &&
                     function != META_ANIMATEPALETTE)
                return 1;
            // Without room for entries the call only answers their number. A later palette
            // replaces the colours of an earlier one.
            const int count = GetPaletteEntries(selected, 0, {});
            colours.resize(static_cast<size_t>(std::min(count, mostColours)));
            if (count) GetPaletteEntries(selected, 0, colours);
            return 1;
        });
        if (!colours.empty()) palette_ = CreatePalette(colours);
    }

    const Metafile metafile_;
    const Rect box_;
    const int unitsPerInch_;
};

// Copies the records into a block of their own. The metafile takes the block over; only when that
// fails is it freed here.
Metafile metafileFrom(std::span<const std::byte> records) {
    const Block block = GlobalAlloc(GMEM_MOVEABLE, records.size());
    if (!block) return {};
    std::ranges::copy(records, blockBytes(block).begin());
    const Metafile metafile = SetMetaFileBits(block);
    if (!metafile) GlobalFree(block);
    return metafile;
}

// The length that a plain metafile names must be that of the file.
bool isPlainMetafile(std::span<const std::byte> file) {
    constexpr size_t headerBytes = 18, lengthAt = 6;
    if (file.size() < headerBytes) return false;
    uint16_t type;
    uint32_t words;
    std::memcpy(&type, file.data(), sizeof type);
    // The length is counted in words of two bytes, so a file of 500 bytes must say 250. It is
    // doubled in 64 bits, where it can't wrap round.
    std::memcpy(&words, &file[lengthAt], sizeof words);
    return type == 1 && uint64_t{words} * 2 == file.size();
}

} // namespace

// A placeable header gives the box and the units; a file without one is taken as 100 by 100
// pixels. An empty box is refused, because drawing divides by its sides.
std::shared_ptr<GraphicObject> graphicFromMetafile(std::span<const std::byte> file) {
    const auto header = placeableHeader(file);
    const Rect box =
        header ? Rect{header->left, header->top, header->right, header->bottom} : Rect{0, 0, 100, 100};
    if (IsRectEmpty(box) || (!header && !isPlainMetafile(file))) return nullptr;
    const Metafile metafile = metafileFrom(header ? file.subspan(sizeof(PlaceableHeader)) : file);
    if (!metafile) return nullptr;
    return std::make_shared<MetafileGraphic>(metafile, box, header ? header->unitsPerInch : 0);
}

} // namespace graphics
