/*
 * Keeps the bytes of a picture beside its record or in a large block of the file, run-length
 * packed where the encoder gives a result, and turns them back into bitmaps and metafiles.
 * storeDib and storeMetafile write through PictureStoreData and put the colours in a second block;
 * dibOf and metafileOf read through PictureLoadData, which checks the stored sizes before it uses
 * them. The flags inLargeBlock and isPacked decide how the data field and the sizes are read, so
 * they change together with them. realizePicture puts the form for the display in a shared table
 * and its number in the record, and releasePicture undoes both.
 */
#include "engine/objects/picture_data.h"

#include "engine/classes/object_flags.h"
#include "engine/display/record_styles.h"
#include "engine/objects/object_geometry.h"
#include "engine/status.h"
#include "engine/store/run_length_codec.h"
#include "engine/store/store.h"
#include "platform/handle_table.h"
#include "platform/machine.h"
#include "utilities/units.h"

#include <algorithm>
#include <cstring>

namespace engine {
namespace {

using data::PictureColors;

std::span<const uint8_t> numbers(std::span<const std::byte> bytes) {
    return {reinterpret_cast<const uint8_t *>(bytes.data()), bytes.size()};
}

// Longer data would fill the segment of the page.
constexpr size_t mostBesideObject = 1024;

// Returns 0 when there is no room, upon which PictureStoreData turns to a large block. The failure
// stays in a call record of its own, so the caller's status is untouched.
uint16_t storeNear(const Picture &picture, std::span<const std::byte> bytes) {
    CallRecord own; // a full segment is no fault
    const Near<void> place = OBJNEWNEAR(own, &picture, static_cast<uint32_t>(bytes.size()));
    if (place) std::ranges::copy(numbers(bytes), nearBytes(&picture, place.offset).begin());
    return place.offset;
}

// The header block: 40 bytes, then colours of 4 bytes each.
bool storeColors(CallRecord &call, Picture &picture, std::span<const std::byte> block) {
    // The block must hold at least the header, or the subtraction for the colour count would wrap.
    // A block of 104 bytes gives (104 - 40) / 4 = 16 colours.
    const auto size = static_cast<uint32_t>(block.size());
    const Near<void> place = picture.colors ? OBJREALLOCNEAR(call, &picture, picture.colors, size)
                                            : OBJNEWNEAR(call, &picture, size);
    if (!place) return false;
    picture.colors.offset = place.offset;
    std::ranges::copy(numbers(block), nearBytes(&picture, place.offset).begin());
    picture.colorCount =
        static_cast<uint16_t>((block.size() - sizeof(PictureColors)) / sizeof(data::StoredColor));
    setFlag(picture.pictureFlags, pictureFlag::hasColors, picture.colorCount != 0);
    return true;
}

std::span<const std::byte> colorBlock(const Picture &picture) {
    // The block may be longer than what is used, so it is cut to the header and colorCount
    // colours. If it is missing or too short for that count, the result is empty, and callers need
    // not check the count themselves.
    const std::span<const uint8_t> block = nearBytes(&picture, picture.colors.offset);
    const size_t size = sizeof(PictureColors) + picture.colorCount * sizeof(data::StoredColor);
    return picture.colors && block.size() >= size ? std::as_bytes(block.first(size))
                                                  : std::span<const std::byte>();
}

struct DeviceForms {
    platform::HandleTable<DeviceForm> table;
};

} // namespace

// ---- Data ----

uint16_t newLargeBlock(CallRecord &call, const void *object, std::span<const std::byte> bytes) {
    const StoreFile file = OBJGETFILE(object);
    const uint16_t block = HugeBlockNew(call, file, static_cast<uint32_t>(bytes.size()));
    if (!block || HugeBlockWrite(call, file, block, bytes) == bytes.size()) return block;
    // The half-written block is given back under a separate call record, so that the status of the
    // failed write remains for the caller.
    CallRecord own;
    HugeBlockFree(own, file, block);
    return 0;
}

bool PictureStoreData(CallRecord &call, Picture &picture, std::span<const std::byte> data, bool pack) {
    std::vector<uint8_t> coded;
    if (pack) coded = RleEncode(numbers(data), data.size());
    const bool isPacked = !coded.empty();
    const std::span<const std::byte> bytes = isPacked ? std::as_bytes(std::span(coded)) : data;
    // The length after packing decides: 3000 bytes that pack to 900 go beside the object, while
    // 1100 go to a large block, as do short data that find no room here.
    uint16_t place = bytes.size() > mostBesideObject ? uint16_t{0} : storeNear(picture, bytes);
    const bool isLarge = !place;
    if (isLarge) place = newLargeBlock(call, &picture, bytes);
    if (!place) return false;
    // The old data go only after the new are stored, so a failure above leaves the picture as it
    // was. This must also come before the assignments, because it reads the old place and flag and
    // clears the sizes.
    freePictureData(picture);
    picture.data = place;
    // This is the unpacked length in both cases; packedSize is 0 when the data are stored as they
    // are.
    picture.dataSize = static_cast<uint32_t>(data.size());
    picture.packedSize = isPacked ? static_cast<uint32_t>(bytes.size()) : 0;
    setFlag(picture.pictureFlags, pictureFlag::inLargeBlock, isLarge);
    setFlag(picture.pictureFlags, pictureFlag::isPacked, isPacked);
    return true;
}

std::vector<std::byte> PictureLoadData(CallRecord &call, const Picture &picture) {
    const auto damaged = [&] { return fail(call, status::damaged), std::vector<std::byte>(); };
    const bool isPacked = picture.pictureFlags & pictureFlag::isPacked;
    const size_t size = isPacked ? picture.packedSize : picture.dataSize;
    std::vector<std::byte> bytes;
    if (picture.pictureFlags & pictureFlag::inLargeBlock) {
        const StoreFile file = OBJGETFILE(&picture);
        // An empty picture counts as damaged too. The size is compared with the real block before
        // the buffer is made, so a wrong number in the record does not ask for huge memory.
        if (!size || hugeBlockSize(call, file, picture.data) < size) return damaged();
        bytes.resize(size);
        if (HUGEGETDATA(call, file, picture.data, bytes) != size) return damaged();
    } else {
        const std::span<const uint8_t> record = nearBytes(&picture, picture.data);
        if (!size || record.size() < size) return damaged();
        bytes.assign(std::as_bytes(record).begin(),
                     std::as_bytes(record).begin() + static_cast<ptrdiff_t>(size));
    }
    if (!isPacked) return bytes;
    constexpr size_t mostFromByte = 124; // two bytes stand for 248 at most
    // Checked before the buffer is made: 10 packed bytes can give 1240 at most, so a dataSize of
    // 5000 is refused.
    if (picture.dataSize > bytes.size() * mostFromByte) return damaged();
    std::vector<uint8_t> unpacked(picture.dataSize);
    if (RleDecode(numbers(bytes), unpacked) != unpacked.size()) return damaged();
    const auto result = std::as_bytes(std::span(unpacked));
    return {result.begin(), result.end()};
}

void freePictureData(Picture &picture) {
    CallRecord own;
    // The place is cleared as it is read, so a second call frees nothing. The flag that tells the
    // two kinds of storage apart is still needed here and is cleared last.
    if (const uint16_t place = std::exchange(picture.data, uint16_t{0})) {
        if (picture.pictureFlags & pictureFlag::inLargeBlock)
            HugeBlockFree(own, OBJGETFILE(&picture), place);
        else
            OBJFREENEAR(own, &picture, Near<void>(place));
    }
    picture.dataSize = picture.packedSize = 0;
    setFlag(picture.pictureFlags, pictureFlag::inLargeBlock | pictureFlag::isPacked, false);
}

// ---- Bitmaps and metafiles ----

bool storeDib(CallRecord &call, Picture &picture, const Dib &dib) {
    if (!dib || !PictureStoreData(call, picture, dib.bits, true) || !storeColors(call, picture, dib.info))
        return false;
    const auto facts = dib.facts();
    picture.kind = pictureKind::bitmap;
    picture.format = 0;
    // Pixels become page units here, and realizePicture turns them back into pixels.
    const int width = utilities::FMCXTTOPXT(facts->size.width),
              height = utilities::FMCYTTOPYT(facts->size.height);
    picture.imageSize = {stored(width), stored(height)};
    return true;
}

bool storeMetafile(CallRecord &call, Picture &picture, std::span<const std::byte> records,
                   const MetafileFrame &frame) {
    constexpr uint16_t metafileFormat = 3;
    if (records.empty()) return fail(call, status::metafileWithoutData);
    if (!PictureStoreData(call, picture, records, true)) return false;
    picture.kind = pictureKind::metafile;
    picture.format = metafileFormat;
    picture.mapMode = static_cast<uint16_t>(frame.mapMode);
    picture.reference = stored(frame.frame);
    // A count left from an earlier bitmap would not describe this picture, so it is 0 until
    // storeColors sets the new one.
    picture.colorCount = 0;
    const platform::Metafile metafile = metafileOf(call, picture);
    // Starts with a zeroed header, so that the colours begin at the same offset as in a bitmap's
    // block. Three palette colours make 40 + 12 = 52 bytes.
    std::vector<std::byte> block(sizeof(PictureColors));
    for (const ColorRef color : MetafilePaletteColors(metafile)) {
        const auto bytes = std::as_bytes(std::span(&color, 1)); // red, green, blue, 0
        block.insert(block.end(), bytes.begin(), bytes.end());
    }
    platform::DeleteMetaFile(metafile);
    return storeColors(call, picture, block);
}

Dib dibOf(CallRecord &call, const Picture &picture) {
    const auto info = colorBlock(picture);
    if (picture.kind != pictureKind::bitmap || info.empty()) return fail(call, status::damaged), Dib();
    return {{info.begin(), info.end()}, PictureLoadData(call, picture)};
}

platform::Metafile metafileOf(CallRecord &call, const Picture &picture) {
    const std::vector<std::byte> records = PictureLoadData(call, picture);
    return records.empty() ? platform::Metafile() : metafileFrom(call, records);
}

MetafileFrame frameOf(const Picture &picture) {
    return {picture.mapMode, onPage(picture.reference)};
}

std::optional<ColorRef> keyColorOf(const Picture &picture) {
    return picture.pictureFlags & pictureFlag::usesKeyColor ? std::optional(colorOf(picture.fillColor))
                                                            : std::nullopt;
}

std::vector<ColorRef> colorsOfPicture(const Picture &picture) {
    std::vector<ColorRef> colors;
    const auto block = colorBlock(picture);
    if (picture.kind == pictureKind::bitmap) return DibColorRefs({{block.begin(), block.end()}, {}});
    // With an empty block the condition fails at once and the list stays empty; an incomplete
    // colour at the end is not read.
    for (size_t at = sizeof(PictureColors); at + sizeof(ColorRef) <= block.size(); at += sizeof(ColorRef)) {
        ColorRef color;
        std::memcpy(&color, block.data() + at, sizeof color);
        colors.push_back(color & 0xFFFFFF);
    }
    return colors;
}

// ---- As the display shows it ----

const DeviceForm *deviceFormOf(const Picture &picture) {
    // The table owns the form, so the pointer is good only until releasePicture.
    return platform::shared<DeviceForms>().table.find(picture.realized);
}

bool realizePicture(CallRecord &call, Picture &picture) {
    // The old form goes first, since its number is overwritten below. If realizing then fails, the
    // picture is left without a form.
    releasePicture(picture);
    DeviceForm form;
    if (picture.kind == pictureKind::bitmap) {
        Dib dib = dibOf(call, picture);
        const auto facts = dib.facts();
        if (!dib || !facts) return fail(call, status::damaged);
        const platform::Size size{utilities::FMPXTTOCXT(picture.imageSize.x),
                                  utilities::FMPYTTOCYT(picture.imageSize.y)};
        // A record without a usable size is shown at the bitmap's own size in pixels.
        const bool hasSize = size.width > 0 && size.height > 0;
        form.screen = screenPicture(call, std::move(dib), hasSize ? size : facts->size, keyColorOf(picture));
        if (!form.screen) return false;
    } else if (picture.kind == pictureKind::metafile) {
        form.metafile = metafileOf(call, picture);
        if (!form.metafile) return false;
        setFlag(picture.pictureFlags, pictureFlag::isShown, true);
    } else {
        return true;
    }
    picture.realized =
        platform::shared<DeviceForms>().table.add(std::make_unique<DeviceForm>(std::move(form)));
    return true;
}

void releasePicture(Picture &picture) {
    // The number is set to 0 as it is taken, so the record does not keep pointing at a form that
    // is gone.
    const auto form =
        platform::shared<DeviceForms>().table.remove(std::exchange(picture.realized, uint16_t{0}));
    if (!form) return;
    form->screen.destroy();
    platform::DeleteMetaFile(form->metafile);
}

} // namespace engine
