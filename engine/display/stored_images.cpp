/*
 * Paints a page or background into bitmaps of its own, packs the pixels and keeps them in a block
 * of the book's file. A user property of the layer lists the pictures, and each entry names its
 * block and describes the display it was made for. Storing replaces the entry with the same
 * description, and reading goes from the list to that entry and on to its block. An entry holds
 * its block by id alone, so whoever drops the entry has to free the block too.
 */
#include "engine/display/stored_images.h"

#include "engine/books/pages.h"
#include "engine/classes/user_properties.h"
#include "engine/clients/clients.h"
#include "engine/display/page_bitmaps.h"
#include "engine/display/paint_pass.h"
#include "engine/display/view.h"
#include "engine/engine_start.h"
#include "engine/status.h"
#include "engine/store/lz_codec.h"
#include "engine/store/store.h"
#include "platform/bitmaps.h"
#include "platform/clock.h"
#include "platform/contexts.h"
#include "platform/drawing.h"

#include <algorithm>
#include <cstring>
#include <tuple>

namespace engine {
namespace {

using data::ImageEntry, data::ImageList, data::Page;

constexpr std::string_view listName = ":IMAGELIST"; // a user property
constexpr uint16_t version = 3;
// While it is set, the pictures count as invalid even when the size is still right. Dropping them
// clears it.
constexpr uint8_t outOfDate = 0x20; // flag of the layer

// ---- The list ----

struct Images {
    platform::Size size; // of the layer when they were taken; page units
    std::vector<ImageEntry> entries;
};

// A list that is missing, too short for its head or of another version reads as empty, without a
// failure of its own.
Images imagesOf(CallRecord &call, const Page &layer) {
    const std::vector<std::byte> bytes = userPropertyBytes(call, &layer, layer.userProperties, listName);
    ImageList list;
    if (bytes.size() < sizeof list) return {};
    std::memcpy(&list, bytes.data(), sizeof list);
    if (list.version != version) return {};
    Images images{{list.width, list.height}, {}};
    // The count is not taken at its word: if it says 10 and the bytes hold 2 entries and a half, 2
    // are read.
    images.entries.resize(std::min<size_t>(list.count, (bytes.size() - sizeof list) / sizeof(ImageEntry)));
    std::memcpy(images.entries.data(), bytes.data() + sizeof list,
                images.entries.size() * sizeof(ImageEntry));
    return images;
}

bool keep(CallRecord &call, Page &layer, const Images &images) {
    ImageList list;
    list.version = version;
    list.width = static_cast<uint16_t>(images.size.width);
    list.height = static_cast<uint16_t>(images.size.height);
    list.count = static_cast<uint16_t>(images.entries.size());
    std::vector<std::byte> bytes(sizeof list + images.entries.size() * sizeof(ImageEntry));
    std::memcpy(bytes.data(), &list, sizeof list);
    std::memcpy(bytes.data() + sizeof list, images.entries.data(), bytes.size() - sizeof list);
    return setUserPropertyBytes(call, &layer, layer.userProperties, listName, bytes);
}

void describeDisplay(ImageEntry &entry) {
    const platform::DeviceContext screen = platform::CreateIC("DISPLAY");
    entry.planes = static_cast<uint8_t>(platform::GetDeviceCaps(screen, platform::PLANES));
    entry.bitsPerPixel = static_cast<uint8_t>(platform::GetDeviceCaps(screen, platform::BITSPIXEL));
    entry.pixelsPerInchX = static_cast<uint16_t>(displayMetrics().pixelsPerInchX);
    entry.pixelsPerInchY = static_cast<uint16_t>(displayMetrics().pixelsPerInchY);
    entry.driver = "QVSCREEN";
    platform::DeleteDC(screen);
}

// The result points into `entries`, and holds until that vector grows or goes away.
auto forThisDisplay(std::vector<ImageEntry> &entries) {
    const auto display = [](const ImageEntry &entry) {
        return std::tuple(uint8_t{entry.planes}, uint8_t{entry.bitsPerPixel}, uint16_t{entry.pixelsPerInchX},
                          uint16_t{entry.pixelsPerInchY}, std::string_view(entry.driver));
    };
    ImageEntry own;
    describeDisplay(own);
    return std::ranges::find_if(entries,
                                [&](const ImageEntry &entry) { return display(entry) == display(own); });
}

// ---- Taking a picture ----

// Painted anew, in bitmaps that nobody else has. Null: there is nothing on it.
std::shared_ptr<PageBitmaps> paintAlone(Instance &instance, bool ofBackground) {
    const std::shared_ptr<View> shown = instance.view, alone = newView(1);
    alone->background = shown->background;
    // For a picture of the background, the background takes the place of the page as well, so that
    // no page objects get into it.
    alone->page = ofBackground ? shown->background : shown->page;
    alone->pageSize = shown->pageSize;
    alone->state = shown->state;
    const DrawLists &lists = *alone->drawLists();
    if (lists[level::background].empty() && lists[level::page].empty()) return nullptr;
    alone->damageAll(level::background);
    // The painting is told just the number of the instance, so the new view has to stand in for
    // the shown one meanwhile. It must be put back before anything else uses the instance.
    instance.view = alone;
    PaintRequest request{.instance = instance.number};
    IMDRAWLEVELS(request, nullptr, platform::SRCCOPY);
    instance.view = shown;
    return alone->bitmaps->stateOf(level::page) ? alone->bitmaps : nullptr;
}

// Its rows as the display has them, and what else is to be known of them.
std::vector<uint8_t> pixelsOf(const PageBitmap &painted, ImageEntry &entry) {
    platform::BITMAP facts;
    platform::GetObject(painted.bitmap(), sizeof facts, &facts);
    std::vector<uint8_t> pixels(static_cast<size_t>(facts.bmWidthBytes) *
                                static_cast<size_t>(facts.bmHeight));
    platform::GetBitmapBits(painted.bitmap(), std::as_writable_bytes(std::span(pixels)));
    entry.width = static_cast<uint16_t>(facts.bmWidth);
    entry.height = static_cast<uint16_t>(facts.bmHeight);
    // Rows are counted in words of two bytes: 1332 bytes make 666. storedImage() doubles them
    // again to check the size.
    entry.rowWords = static_cast<uint16_t>(facts.bmWidthBytes / 2);
    entry.decodedSize = entry.bitsSize = static_cast<uint32_t>(pixels.size());
    return pixels;
}

void setDate(ImageEntry &entry) {
    const platform::DateTime now = platform::dateNow();
    entry.year = static_cast<uint16_t>(now.year);
    entry.month = static_cast<uint8_t>(now.month);
    entry.day = static_cast<uint8_t>(now.day);
    entry.weekday = static_cast<uint8_t>(now.weekday);
    entry.hour = static_cast<uint8_t>(now.hour);
    entry.minute = static_cast<uint8_t>(now.minute);
    entry.second = static_cast<uint8_t>(now.second);
    entry.hundredths = static_cast<uint8_t>(now.hundredth);
}

// The new block is written first, then the list that names it, and the old block is freed last. So
// until the new list is kept, the old picture of this display can still be reached, unless it was
// invalid.
void store(CallRecord &call, Page &layer, ImageEntry entry, std::span<const uint8_t> coded) {
    const StoreFile file = OBJGETFILE(&layer);
    entry.codedLength = entry.blockSize = static_cast<uint32_t>(coded.size());
    entry.block = HugeBlockNew(call, file, entry.codedLength);
    if (!entry.block) return;
    const bool isWritten = HugeBlockWrite(call, file, entry.block, std::as_bytes(coded)) == coded.size();
    // Has to happen before the list is read below; otherwise that would still name blocks which
    // are freed here.
    if (isWritten && storedImagesAreInvalid(call, layer)) dropStoredImages(call, layer);
    Images images = imagesOf(call, layer);
    images.size = layerSize(call, &layer);
    const auto before = forThisDisplay(images.entries);
    // Taken now, because the entry is overwritten below, and adding one would make `before`
    // useless.
    const uint16_t old = before == images.entries.end() ? uint16_t{0} : uint16_t{before->block};
    if (before == images.entries.end())
        images.entries.push_back(entry);
    else
        *before = entry;
    const bool isKept = isWritten && keep(call, layer, images);
    CallRecord own;
    // If all went well the old block is needless, or 0 when there was none; if not, it is the new
    // one. The separate call record keeps the status of a failure for the caller.
    if (const uint16_t needless = isKept ? old : uint16_t{entry.block}) HugeBlockFree(own, file, needless);
    if (isKept) OBJTOUCH(&layer);
}

} // namespace

void CDBIMAGESTORE(CallRecord &call, Client client, bool ofBackground, bool stores,
                   const StoringProgress &progress) {
    const SavedContext saved;
    if (!CdbEnterClient(call, client, ClientKind::instance)) return;
    const View *const view = shownView(client);
    // The comma with void() lets one line set the status and leave a function that returns
    // nothing.
    if (!view) return fail(call, status::notAllowedNow), void();
    const LayerPointer layer = ofBackground ? view->background : view->page;
    if (!stores) return dropStoredImages(call, *layer->page());
    ImageEntry entry;
    std::vector<uint8_t> pixels;
    if (const auto painted = paintAlone(*context().instance, ofBackground))
        pixels = pixelsOf((*painted)[0], entry);
    // A layer with nothing on it is no failure: nothing is stored, and no status is set here.
    if (pixels.empty()) return;
    const auto coded =
        LzEncode(pixels, [&](size_t done) { return !progress || progress(pixels.size(), done); });
    if (!coded) return fail(call, status::stoppedByUser), void();
    if (!layer->record) return; // `progress` has let somebody delete it
    describeDisplay(entry);
    setDate(entry);
    store(call, *layer->page(), entry, *coded);
}

std::vector<ImageEntry> storedImages(CallRecord &call, Page &layer) {
    return imagesOf(call, layer).entries;
}

bool storedImagesAreInvalid(CallRecord &call, Page &layer) {
    const Images images = imagesOf(call, layer);
    // Without entries there is nothing to be invalid, whatever the flag says.
    return !images.entries.empty() && (layer.flags & outOfDate || images.size != layerSize(call, &layer));
}

void dropStoredImages(CallRecord &call, Page &layer) {
    for (const ImageEntry &entry : storedImages(call, layer)) {
        CallRecord own; // one that is gone already doesn't keep the others
        HugeBlockFree(own, OBJGETFILE(&layer), entry.block);
    }
    // A layer that never had a list isn't given an empty one.
    if (UserPropertyInfo(call, &layer, layer.userProperties, listName))
        setUserPropertyBytes(call, &layer, layer.userProperties, listName, {});
    // Otherwise pictures that are stored later would count as invalid at once.
    setFlag(layer.flags, outOfDate, false);
}

platform::Bitmap storedImage(CallRecord &call, Page &layer) {
    std::vector<ImageEntry> entries = storedImages(call, layer);
    const auto entry = forThisDisplay(entries);
    if (entry == entries.end()) return {};
    // Reckoned from the entry and compared with both sizes in it before any memory is taken: 666
    // words and 200 rows must give 266400 bytes. The bitmap is made from exactly that many.
    const size_t size = size_t{entry->rowWords} * 2 * entry->height;
    if (size != entry->bitsSize || entry->decodedSize < size)
        return fail(call, status::damaged), platform::Bitmap();
    std::vector<uint8_t> coded(hugeBlockSize(call, OBJGETFILE(&layer), entry->block)), pixels(size);
    HUGEGETDATA(call, OBJGETFILE(&layer), entry->block, std::as_writable_bytes(std::span(coded)));
    // A picture that unpacks to fewer bytes is refused as well, rather than shown in part.
    if (call.status || LzDecode(coded, pixels) != size)
        return fail(call, status::damaged), platform::Bitmap();
    return platform::CreateBitmap(entry->width, entry->height, entry->planes, entry->bitsPerPixel,
                                  std::as_bytes(std::span(pixels)));
}

} // namespace engine
