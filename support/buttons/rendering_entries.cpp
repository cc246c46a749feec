// How scripts call the drawing of buttons: points in two numbers, and a record of 24 bytes for the colours.
#include "support/buttons/rendering.h"

#include "platform/far_space.h"

#include <cstring>

namespace support {
namespace {

using namespace platform;

// What is below 0 in the record is not given.
struct TransformRecord {
    // Signed on purpose: -1 means no colour, while 0 is black and counts as given.
    int32_t transparent, shadow, highlight, face;
    int16_t shadowDepth, bevelWidth;
    uint32_t pattern; // far address of eight rows of 16 bits
};
// The record is copied byte for byte from and to the script's memory, so padding or another field
// size would shift what scripts read: 4 * 4 + 2 * 2 + 4 = 24.
static_assert(sizeof(TransformRecord) == 24);

std::optional<ColorRef> given(int32_t colour) {
    return colour < 0 ? std::nullopt : std::optional(static_cast<ColorRef>(colour));
}

// An address that can't be resolved for all 24 bytes is no error: the drawing goes on with the
// defaults, which are no colours, a shadow of 2, a bevel of 1 and no pattern.
TransformInfo infoAt(FarAddress address) {
    TransformInfo info;
    const std::byte *const bytes = farSpace().resolve(address, sizeof(TransformRecord));
    if (!bytes) return info;
    TransformRecord record;
    // Copied rather than cast, since nothing promises that the script's address is aligned.
    std::memcpy(&record, bytes, sizeof record);
    info.transparent = given(record.transparent);
    info.shadow = given(record.shadow);
    info.highlight = given(record.highlight);
    info.face = given(record.face);
    // A negative depth or width keeps the default, but 0 is taken as it is.
    if (record.shadowDepth >= 0) info.shadowDepth = record.shadowDepth;
    if (record.bevelWidth >= 0) info.bevelWidth = record.bevelWidth;
    // Takes 16 bytes and keeps the first of each pair, at 0, 2, 4 up to 14. Without a readable
    // address the pattern stays missing.
    if (const std::byte *const rows = farSpace().resolve(FarAddress(record.pattern), 2 * sizeof(Rows))) {
        info.pattern.emplace();
        for (size_t row = 0; row < info.pattern->size(); ++row)
            (*info.pattern)[row] = std::to_integer<uint8_t>(rows[2 * row]);
    }
    return info;
}

// Works in place: missing colours are filled in, and a negative depth or width comes back as 2 or
// 1. False if the record can't be written.
bool fillIn(FarAddress address) {
    std::byte *const bytes = farSpace().resolve(address, sizeof(TransformRecord), Access::write);
    if (!bytes) return false;
    TransformInfo info = infoAt(address);
    BMRGETDEFAULTTRANSFORMINFO(info);
    // Dereferences without a test, so it may run only once each colour has been given a value.
    const auto colour = [](std::optional<ColorRef> known) { return static_cast<int32_t>(*known); };
    TransformRecord record;
    // Read again only for the pattern's address, which TransformInfo doesn't hold and which must
    // go back unchanged.
    std::memcpy(&record, bytes, sizeof record);
    record = {colour(info.transparent),
              colour(info.shadow),
              colour(info.highlight),
              colour(info.face),
              static_cast<int16_t>(info.shadowDepth),
              static_cast<int16_t>(info.bevelWidth),
              record.pattern};
    std::memcpy(bytes, &record, sizeof record);
    return true;
}

// The drawing function is a template argument, so each use gives a plain function that can stand
// in the table.
template<auto draw>
bool drawPicture(DeviceContext to, int16_t x, int16_t y, Bitmap bitmap, std::optional<Rect> part,
                 FarAddress info) {
    // A missing part becomes an empty rectangle, which Picture takes as the whole bitmap.
    return draw(to, Point{x, y}, {bitmap, part.value_or(Rect())}, infoAt(info));
}
template<auto draw>
bool drawBox(DeviceContext to, const Rect &box, FarAddress info) {
    return draw(to, box, infoAt(info));
}

// Apart from drawPicture because of the additional flag; any number but 0 means true.
bool drawDown(DeviceContext to, int16_t x, int16_t y, Bitmap bitmap, std::optional<Rect> part,
              FarAddress info, uint16_t isRed) {
    return BMRDRAWDOWNBITMAPEX(to, {x, y}, {bitmap, part.value_or(Rect())}, infoAt(info), isRed);
}
bool drawBevel(DeviceContext to, const Rect &box, uint16_t isRaised, FarAddress info) {
    return BMRDRAWBEVEL(to, box, isRaised, infoAt(info));
}
bool drawButton(DeviceContext to, const Rect &box, Bitmap bitmap, std::optional<Rect> part, FarAddress info,
                uint32_t flags) {
    return BMRDRAWBUTTON(to, box, {bitmap, part.value_or(Rect())}, infoAt(info), flags);
}

} // namespace

// Functions whose parameters scripts can pass as they are stand here directly; those that take a
// Point, Picture or TransformInfo go through an adapter above.
std::vector<Entry> renderingEntries() {
    return {{"BMRGETDEFAULTTRANSFORMINFO", fillIn},
            {"BMREXTRACTBITMAP", BMREXTRACTBITMAP},
            {"BMRREPLACEBITMAP", BMRREPLACEBITMAP},
            {"BMRCREATECOLORMASK", BMRCREATECOLORMASK},
            {"BMRAPPLYCOLORMASK", BMRAPPLYCOLORMASK},
            {"BMRDRAWBITMAP", drawPicture<BMRDRAWBITMAP>},
            {"BMRDRAWBITMAPWITHSHADOW", drawPicture<BMRDRAWBITMAPWITHSHADOW>},
            {"BMRDRAWDOWNBITMAP", drawPicture<BMRDRAWDOWNBITMAP>},
            {"BMRDRAWDOWNBITMAPEX", drawDown},
            {"BMRDRAWSHADOW1", drawPicture<BMRDRAWSHADOW1>},
            {"BMRDRAWSHADOW2", drawPicture<BMRDRAWSHADOW2>},
            {"BMRDRAWBEVEL", drawBevel},
            {"BMRDRAWBACKGROUND", drawBox<BMRDRAWBACKGROUND>},
            {"BMRDRAWFRAMEAROUNDIT", BMRDRAWFRAMEAROUNDIT},
            {"BMRDRAWBUTTON", drawButton},
            {"BMRDRAWSTATUSBAR", drawBox<BMRDRAWSTATUSBAR>}};
}

} // namespace support
