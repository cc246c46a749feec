// Metafiles: drawings kept as the calls that made them. They can be drawn again at any size, and are stored
// and exchanged in one old form of 16-bit words.
//
// What is drawn on the context that CreateMetaFile gives becomes records; playing makes calls of them again,
// on any context. Most metafiles come from strangers: records that are cut, or name objects that there are
// not, are left out, and a metafile never draws beyond the clip that it finds.
#pragma once

#include "platform/handles.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string_view>

namespace platform {

// ---- Records ----

// Their numbers, by the calls that they stand for. Parameters are stored in the reverse order of the call, 32
// bits as two words with the low one first.
inline constexpr uint16_t META_SAVEDC = 0x001E, META_RESTOREDC = 0x0127, META_REALIZEPALETTE = 0x0035,
                          META_SETPALENTRIES = 0x0037, META_SELECTPALETTE = 0x0234,
                          META_RESIZEPALETTE = 0x0139, META_ANIMATEPALETTE = 0x0436,
                          META_CREATEPALETTE = 0x00F7, META_SETBKMODE = 0x0102, META_SETMAPMODE = 0x0103,
                          META_SETROP2 = 0x0104, META_SETRELABS = 0x0105, META_SETPOLYFILLMODE = 0x0106,
                          META_SETSTRETCHBLTMODE = 0x0107, META_SETTEXTCHAREXTRA = 0x0108,
                          META_SETTEXTALIGN = 0x012E, META_SETBKCOLOR = 0x0201, META_SETTEXTCOLOR = 0x0209,
                          META_SETTEXTJUSTIFICATION = 0x020A, META_SETWINDOWORG = 0x020B,
                          META_SETWINDOWEXT = 0x020C, META_SETVIEWPORTORG = 0x020D,
                          META_SETVIEWPORTEXT = 0x020E, META_OFFSETWINDOWORG = 0x020F,
                          META_OFFSETVIEWPORTORG = 0x0211, META_SCALEWINDOWEXT = 0x0410,
                          META_SCALEVIEWPORTEXT = 0x0412, META_INTERSECTCLIPRECT = 0x0416,
                          META_EXCLUDECLIPRECT = 0x0415, META_OFFSETCLIPRGN = 0x0220,
                          META_SELECTCLIPREGION = 0x012C, META_CREATEREGION = 0x06FF,
                          META_FILLREGION = 0x0228, META_FRAMEREGION = 0x0429, META_INVERTREGION = 0x012A,
                          META_PAINTREGION = 0x012B, META_SELECTOBJECT = 0x012D, META_DELETEOBJECT = 0x01F0,
                          META_CREATEPENINDIRECT = 0x02FA, META_CREATEFONTINDIRECT = 0x02FB,
                          META_CREATEBRUSHINDIRECT = 0x02FC, META_CREATEBITMAPINDIRECT = 0x02FD,
                          META_CREATEBITMAP = 0x06FE, META_CREATEPATTERNBRUSH = 0x01F9,
                          META_DIBCREATEPATTERNBRUSH = 0x0142, META_POLYGON = 0x0324, META_POLYLINE = 0x0325,
                          META_POLYPOLYGON = 0x0538, META_RECTANGLE = 0x041B, META_ROUNDRECT = 0x061C,
                          META_ELLIPSE = 0x0418, META_ARC = 0x0817, META_PIE = 0x081A, META_CHORD = 0x0830,
                          META_LINETO = 0x0213, META_MOVETO = 0x0214, META_SETPIXEL = 0x041F,
                          META_FLOODFILL = 0x0419, META_EXTFLOODFILL = 0x0548, META_PATBLT = 0x061D,
                          META_BITBLT = 0x0922, META_STRETCHBLT = 0x0B23, META_DIBBITBLT = 0x0940,
                          META_DIBSTRETCHBLT = 0x0B41, META_SETDIBTODEV = 0x0D33, META_STRETCHDIB = 0x0F43,
                          META_TEXTOUT = 0x0521, META_EXTTEXTOUT = 0x0A32, META_DRAWTEXT = 0x062F,
                          META_ESCAPE = 0x0626, META_SETMAPPERFLAGS = 0x0231;

// One record, as it is stored. Whoever sees it before it is played may change its parameters.
class MetafileRecord {
public:
    explicit MetafileRecord(std::span<uint16_t> words) : words_(words) {}
    uint16_t function() const { return words_[2]; }
    std::span<uint16_t> parameters() const { return words_.subspan(3); }

private:
    std::span<uint16_t> words_; // with the length in front, 32 bits in words
};

// ---- Metafiles ----

DeviceContext CreateMetaFile(std::string_view file = {}); // with a name, the metafile is written there, too
Metafile CloseMetaFile(DeviceContext context);            // ends the recording; 0 when it has failed
Metafile GetMetaFile(std::string_view file);              // 0: there is no sound one
Metafile CopyMetaFile(Metafile metafile, std::string_view file = {});
bool DeleteMetaFile(Metafile metafile);
// Between metafiles and blocks with their stored form. Each takes what it is given, unless it answers 0.
Metafile SetMetaFileBits(Block block);
Block GetMetaFileBits(Metafile metafile);

// As it lies on the clipboard and in stored objects. Modes 7 and 8 have extents in hundredths of a
// millimetre.
struct METAFILEPICT {
    int16_t mm = 0, xExt = 0, yExt = 0;
    uint16_t hMF = 0;
};
static_assert(sizeof(METAFILEPICT) == 8);
Metafile metafileIn(Block picture); // that a block with a METAFILEPICT names
// Drawn on white as large as the screen would show it, or larger, so that photographs in it keep their
// pixels.
Bitmap drawnPicture(Block picture);

// In front of metafiles in files that say how large they are.
#pragma pack(push, 1)
struct PlaceableHeader {
    uint32_t key = 0x9AC6CDD7;
    uint16_t handle = 0;
    int16_t left = 0, top = 0, right = 0, bottom = 0;
    uint16_t unitsPerInch = 0;
    uint32_t reserved = 0;
    uint16_t check = 0; // the exclusive-or of the words before
};
#pragma pack(pop)
static_assert(sizeof(PlaceableHeader) == 22);
std::optional<PlaceableHeader> placeableHeader(std::span<const std::byte> file);

// ---- Playing ----

// Pen, brush, font, palette and clip are as before afterwards; mapping, colours and modes are not.
bool PlayMetaFile(DeviceContext context, Metafile metafile);

// Shows each record instead of playing it, with the objects that the metafile has made so far, and answers
// the callback's last result; 0 ends the play.
using MetafileObjects = std::span<DrawingObject>;
int EnumMetaFile(DeviceContext context, Metafile metafile,
                 const std::function<int(MetafileObjects objects, MetafileRecord record)> &callback);
// To be called from there. False: the record was left out.
bool PlayMetaFileRecord(DeviceContext context, MetafileObjects objects, MetafileRecord record);

} // namespace platform
