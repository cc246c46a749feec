// What a picture on a page holds: bitmaps and metafiles in its record and beside it, packed where that saves
// space. Both classes keep it in the same way. A record comes from a file: what it says about its data may be
// wrong.
#pragma once

#include "data/records.h"
#include "engine/call_record.h"
#include "engine/images/metafiles.h"

#include <span>
#include <vector>

namespace engine {

using data::Picture;

namespace pictureFlag {
inline constexpr uint8_t inLargeBlock = 0x01, // the data; else they are a record beside the object
    isShown = 0x02,                           // a metafile that is being moved shows its outline
    hasColors = 0x04, isPacked = 0x08, usesKeyColor = 0x10, solidColors = 0x60;
}
namespace pictureKind {
inline constexpr uint16_t none = 0, bitmap = 1, metafile = 2;
}

// With these bytes, in the book of an object. 0 with a status.
uint16_t newLargeBlock(CallRecord &call, const void *object, std::span<const std::byte> bytes);

// Replaces what the picture holds. False, with a status: it is as it was, or holds nothing.
bool PictureStoreData(CallRecord &call, Picture &picture, std::span<const std::byte> data, bool pack);
std::vector<std::byte> PictureLoadData(CallRecord &call, const Picture &picture); // empty with a status
void freePictureData(Picture &picture);

bool storeDib(CallRecord &call, Picture &picture, const Dib &dib);
bool storeMetafile(CallRecord &call, Picture &picture, std::span<const std::byte> records,
                   const MetafileFrame &frame);
Dib dibOf(CallRecord &call, const Picture &picture);
platform::Metafile metafileOf(CallRecord &call, const Picture &picture); // the caller's own
MetafileFrame frameOf(const Picture &picture);
std::optional<ColorRef> keyColorOf(const Picture &picture);
std::vector<ColorRef> colorsOfPicture(const Picture &picture); // for the palette of its page

// ---- As the display shows it ----
//
// The record names a number, which means something while its page is shown.

struct DeviceForm {
    ScreenPicture screen;
    platform::Metafile metafile;
};
const DeviceForm *deviceFormOf(const Picture &picture); // null: it has none
bool realizePicture(CallRecord &call, Picture &picture);
void releasePicture(Picture &picture);

} // namespace engine
