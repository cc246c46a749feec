/*
 * Keeps the pictures, icons and cursors of books ready for drawing in one shared cache. The public
 * calls go through imageOf, which finds an image by the book's stamp, type and id, or makes it
 * from the resource and puts it in front of the list. Images at the back are destroyed when there
 * are too many or they take too much memory. A pointer from imageOf holds only until the cache
 * changes, so it is used at once and not stored. Whoever changes a resource must call forgetImage,
 * or the old picture goes on being drawn.
 */
#include "engine/resources/images.h"

#include "data/records.h"
#include "engine/books/book_file.h"
#include "engine/display/print_mode.h"
#include "engine/engine_start.h"
#include "engine/images/dibs.h"
#include "engine/resources/bitmap_data.h"
#include "engine/resources/resources.h"
#include "platform/bitmaps.h"
#include "platform/contexts.h"
#include "platform/drawing.h"
#include "platform/images.h"
#include "platform/machine.h"
#include "platform/metrics.h"

#include <algorithm>
#include <list>
#include <optional>

namespace engine {
namespace {

using platform::DeviceContext, platform::Icon, platform::Size;

struct Image {
    uint32_t stamp; // of the book
    uint16_t type, id;
    Size size;
    Icon icon; // cursors, too
    ScreenPicture picture;

    // An estimate for the limit of the cache. Without a dib it takes four bytes per pixel: an icon
    // of 32 by 32 counts as 4096. The sides are widened before they are multiplied, so that the
    // product can't overflow an int.
    size_t bytes() const {
        return picture.dib ? picture.dib.bits.size()
                           : static_cast<size_t>(size.width) * static_cast<size_t>(size.height) * 4;
    }
};

// The one that was used last stands in front.
struct ImageCache {
    static constexpr size_t mostImages = 200, mostBytes = size_t{64} << 20;
    std::list<Image> images;

    // The system's objects go before the list entry, which holds the handles needed to destroy
    // them.
    void erase(std::list<Image>::iterator image) {
        if (image->icon) platform::destroyImage(image->icon);
        image->picture.destroy();
        images.erase(image);
    }
    // Must run after the new image has been put in front. The last remaining image is kept
    // whatever its size, because imageOf returns a pointer to it right afterwards: a single
    // picture of 70 MB stays, though the limit is 64.
    void makeRoom() {
        size_t bytes = 0;
        for (const Image &image : images) bytes += image.bytes();
        while (images.size() > 1 && (images.size() > mostImages || bytes > mostBytes)) {
            bytes -= images.back().bytes();
            erase(std::prev(images.end()));
        }
    }
};
ImageCache &cache() {
    return platform::shared<ImageCache>();
}

// Fills size and picture of the image, and returns false when the resource can't be read, is
// shorter than its head or doesn't yield a dib. The length is tested first because subspan must
// not start behind the end of the data.
bool makePicture(CallRecord &call, ResourceReference bitmap, Image &image) {
    const ResourceBytes data = RESMGREXTRACT(call, bitmap);
    if (call.status || data.size() < sizeof(data::ResourceData)) return false;
    const auto parts = bitmapParts(std::span(data).subspan(sizeof(data::ResourceData)));
    Dib dib = parts ? DibToInfoHeader(call, parts->info, parts->bits) : Dib();
    if (!dib) return false;
    const KeyColor key = parts->keyColor();
    image.size = parts->facts.size;
    image.picture =
        screenPicture(call, std::move(dib), image.size, key.isUsed ? std::optional(key.color) : std::nullopt);
    return bool(image.picture);
}

// Works with a call record of its own, so a failure shows only as an empty result and the status
// of a caller stays as it was.
std::optional<Image> make(const BookFile &book, uint16_t type, uint16_t id) {
    CallRecord own;
    const ResourceReference resource{type, id, book.number};
    Image image{.stamp = book.stamp, .type = type, .id = id};
    if (type == resourceType::bitmap)
        return makePicture(own, resource, image) ? std::optional(image) : std::nullopt;
    const int64_t handle = RESMGREXTRACTGDI(own, resource);
    if (own.status || !handle) return std::nullopt;
    const bool isIcon = type == resourceType::icon;
    image.icon = Icon(static_cast<uint16_t>(handle));
    // The size is what the system uses for icons or cursors, not one that is read from the
    // resource.
    image.size = {platform::GetSystemMetrics(isIcon ? platform::SM_CXICON : platform::SM_CXCURSOR),
                  platform::GetSystemMetrics(isIcon ? platform::SM_CYICON : platform::SM_CYCURSOR)};
    return image;
}

const Image *imageOf(const BookFile &book, uint16_t type, uint16_t id) {
    std::list<Image> &images = cache().images;
    const auto found = std::ranges::find_if(images, [&](const Image &image) {
        return image.stamp == book.stamp && image.type == type && image.id == id;
    });
    if (found != images.end()) {
        // Moves the entry to the front without copying it, so its handles stay with one owner and
        // makeRoom reaches it last.
        images.splice(images.begin(), images, found);
        return &images.front();
    }
    auto made = make(book, type, id);
    // Failures are not kept, so a resource that can't be drawn is tried again at the next call.
    if (!made) return nullptr;
    images.push_front(*made);
    cache().makeRoom();
    return &images.front();
}

// Printers have smaller pixels than the screen, and pages can be printed smaller.
Size onDevice(Size size) {
    if (!printMode().printing) return size;
    // Goes from screen pixels by way of their physical size to pixels of the printer. The result
    // is at least 1, since drawImage divides by it.
    const DisplayMetrics &screen = displayMetrics();
    return {std::max(utilities::FMPXTTOCXT(size.width * screen.pixelWidth), 1),
            std::max(utilities::FMPYTTOCYT(size.height * screen.pixelHeight), 1)};
}

} // namespace

Size imageSize(const BookFile &book, uint16_t type, uint16_t id) {
    const Image *const image = imageOf(book, type, id);
    return image ? image->size : Size{};
}

Size imageSize(ResourceReference image) {
    const BookFile *const book = image ? bookByNumber(image.book) : nullptr;
    return book ? imageSize(*book, image.type, image.id) : Size{};
}

bool drawImage(DeviceContext context, const BookFile &book, uint16_t type, uint16_t id,
               const platform::Rect &rect, bool stretch) {
    const Image *const image = imageOf(book, type, id);
    if (!image) return false;
    // Tested after the image has been looked up, so that false still means that there is nothing
    // to draw, even for an empty rectangle.
    if (platform::IsRectEmpty(rect)) return true;
    const Size own = onDevice(image->size);
    if (image->icon) {
        // Icons are drawn at their own size, whatever stretch says, and are clipped to the
        // rectangle. Saving and restoring the context takes that clipping away again.
        const int level = platform::SaveDC(context);
        platform::IntersectClipRect(context, rect.left, rect.top, rect.right, rect.bottom);
        platform::drawStretched(context, image->icon, rect.left, rect.top, own);
        platform::RestoreDC(context, level);
    } else if (stretch) {
        image->picture.draw(context, rect, image->size);
    } else { // as much of it as has room
        // The target is cut to the rectangle, and the part of the source is scaled to match. If an
        // image 100 pixels wide takes 400 on the printer and the rectangle has 200, then 200 * 100
        // / 400 = 50 source pixels are drawn. Multiplying first matters: 200 / 400 would be 0 in
        // whole numbers.
        const Size to{std::min(own.width, rect.width()), std::min(own.height, rect.height())};
        image->picture.draw(
            context, {rect.left, rect.top, rect.left + to.width, rect.top + to.height},
            {to.width * image->size.width / own.width, to.height * image->size.height / own.height});
    }
    return true;
}
bool drawImage(DeviceContext context, ResourceReference image, const platform::Rect &rect, bool stretch) {
    const BookFile *const book = image ? bookByNumber(image.book) : nullptr;
    return book && drawImage(context, *book, image.type, image.id, rect, stretch);
}

std::vector<platform::ColorRef> imageColors(const BookFile &book, uint16_t type, uint16_t id) {
    const Image *const image = imageOf(book, type, id);
    // Icons and cursors have no dib, so they give an empty list, as does an image that can't be
    // made.
    return image && image->picture.dib ? DibColorRefs(image->picture.dib) : std::vector<platform::ColorRef>();
}

void forgetImage(const BookFile &book, uint16_t type, uint16_t id) {
    std::list<Image> &images = cache().images;
    for (auto image = images.begin(); image != images.end();) {
        // Taken before erase, which makes the iterator of the erased entry invalid.
        const auto next = std::next(image);
        if (image->stamp == book.stamp && image->type == type && image->id == id) cache().erase(image);
        image = next;
    }
}

} // namespace engine
