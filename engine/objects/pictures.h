// The classes of pictures on pages: a PaintObject shows a bitmap, a Picture a metafile. Both have the same
// record.
//
// A bitmap keeps its size when the object gets another one, and shows as much as has room; a metafile is
// drawn as large as its object.
#pragma once

#include "engine/classes/class_procedures.h"
#include "engine/objects/picture_data.h"

namespace engine {

extern const ClassProcedures pictureClass;
extern const ClassProcedures stageClass; // a frame for media: it has the record of a picture, but shows none

struct PaintRecord;

// ---- Drawing (picture_drawing.cpp) ----

void drawPicture(Request<Picture> picture, PaintRecord *paint);

struct MetafileLook {
    bool isTransparent = false, usesPalette = false;
};
// Over a box in pixels.
void drawMetafile(PaintRecord &paint, platform::Metafile metafile, const MetafileFrame &frame,
                  const platform::Rect &box, MetafileLook look);

// ---- New ones ----

// What a program has read from a file, or found on the clipboard.
struct ImportedPicture {
    enum Kind : uint8_t { metafile = 1, bitmap = 2 };
    Kind kind;
    std::vector<std::byte> data; // records; or a bitmap, with or without the header of its file
    MetafileFrame frame{};
    int unitsPerInch =
        0; // of a metafile that has its size from a file; 0: the frame is that of a METAFILEPICT
};

// In the segment of a page or background, not yet among its objects. Null, with a status, when it can't be
// made: 72, this is no picture; 123, it is too large; 154, it is empty.
Picture *newPicture(CallRecord &call, std::byte *parent, const ImportedPicture &from);
Picture *PaintObjectFromBitmap(CallRecord &call, std::byte *parent, platform::Bitmap bitmap,
                               platform::Palette palette);
// From a METAFILEPICT, whose metafile stays as it is.
Picture *PictureFromMetafilePict(CallRecord &call, std::byte *parent, const platform::METAFILEPICT &picture);
// Gives it to one that is there; a bitmap takes a PaintObject. Its place and width stay.
bool replacePicture(CallRecord &call, Picture &picture, const ImportedPicture &by);

} // namespace engine
