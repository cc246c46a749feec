#include "engine/resources/images.h"

#include "data/records.h"
#include "engine/books/book_file.h"
#include "engine/engine_start.h"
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

using platform::Bitmap, platform::DeviceContext, platform::Icon, platform::Size;

struct Image {
    uint32_t stamp; // of the book
    uint16_t type, id;
    Size size;
    Icon icon;     // cursors, too
    Bitmap bitmap; // with black where the mask is 1
    Bitmap mask;   // none: all of the bitmap is drawn

    size_t bytes() const { return static_cast<size_t>(size.width) * static_cast<size_t>(size.height) * 4; }
};

// The one that was used last stands in front.
struct ImageCache {
    static constexpr size_t mostImages = 200, mostBytes = size_t{64} << 20;
    std::list<Image> images;

    void erase(std::list<Image>::iterator image) {
        if (image->icon) platform::destroyImage(image->icon);
        if (image->bitmap) platform::DeleteObject(image->bitmap);
        if (image->mask) platform::DeleteObject(image->mask);
        images.erase(image);
    }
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

// A bitmap in a context of its own.
class Selected {
public:
    explicit Selected(Bitmap bitmap)
        : context(platform::CreateCompatibleDC()), before_(platform::SelectObject(context, bitmap)) {}
    ~Selected() {
        platform::SelectObject(context, before_);
        platform::DeleteDC(context);
    }
    Selected(const Selected &) = delete;
    Selected &operator=(const Selected &) = delete;

    const DeviceContext context;

private:
    const Bitmap before_;
};

// What has the key colour shows what lies below: the mask is 1 there, and the bitmap black.
void takeKeyColor(Image &image, platform::ColorRef key) {
    image.mask = platform::CreateBitmap(image.size.width, image.size.height, 1, 1);
    const Selected picture(image.bitmap), mask(image.mask);
    platform::SetBkColor(picture.context, key);
    platform::BitBlt(mask.context, 0, 0, image.size.width, image.size.height, picture.context, 0, 0,
                     platform::SRCCOPY);
    platform::SetBkColor(picture.context, 0);
    platform::SetTextColor(picture.context, platform::RGB(255, 255, 255));
    platform::BitBlt(picture.context, 0, 0, image.size.width, image.size.height, mask.context, 0, 0,
                     platform::SRCAND);
}

std::optional<Image> make(const BookFile &book, uint16_t type, uint16_t id) {
    CallRecord own;
    const ResourceReference resource{type, id, book.number};
    const int64_t handle = RESMGREXTRACTGDI(own, resource);
    if (own.status || !handle) return std::nullopt;
    Image image{.stamp = book.stamp, .type = type, .id = id};
    if (type != resourceType::bitmap) {
        const bool isIcon = type == resourceType::icon;
        image.icon = Icon(static_cast<uint16_t>(handle));
        image.size = {platform::GetSystemMetrics(isIcon ? platform::SM_CXICON : platform::SM_CXCURSOR),
                      platform::GetSystemMetrics(isIcon ? platform::SM_CYICON : platform::SM_CYCURSOR)};
        return image;
    }
    image.bitmap = Bitmap(static_cast<uint16_t>(handle));
    platform::BITMAP facts;
    platform::GetObject(image.bitmap, sizeof facts, &facts);
    image.size = {facts.bmWidth, facts.bmHeight};
    if (const KeyColor key = keyColorOf(own, resource); key.isUsed) takeKeyColor(image, key.color);
    return image;
}

const Image *imageOf(const BookFile &book, uint16_t type, uint16_t id) {
    std::list<Image> &images = cache().images;
    const auto found = std::ranges::find_if(images, [&](const Image &image) {
        return image.stamp == book.stamp && image.type == type && image.id == id;
    });
    if (found != images.end()) {
        images.splice(images.begin(), images, found);
        return &images.front();
    }
    auto made = make(book, type, id);
    if (!made) return nullptr;
    images.push_front(*made);
    cache().makeRoom();
    return &images.front();
}

// Printers have smaller pixels than the screen, and more of them.
Size onDevice(DeviceContext context, Size size) {
    const auto scaled = [&](int pixels, int caps, int ofScreen) {
        const int ofDevice = platform::GetDeviceCaps(context, caps);
        return ofDevice && ofScreen ? std::max(pixels * ofDevice / ofScreen, 1) : pixels;
    };
    const DisplayMetrics &screen = displayMetrics();
    return {scaled(size.width, platform::LOGPIXELSX, screen.pixelsPerInchX),
            scaled(size.height, platform::LOGPIXELSY, screen.pixelsPerInchY)};
}

} // namespace

Size imageSize(const BookFile &book, uint16_t type, uint16_t id) {
    const Image *const image = imageOf(book, type, id);
    return image ? image->size : Size{};
}

bool drawImage(DeviceContext context, const BookFile &book, uint16_t type, uint16_t id,
               const platform::Rect &rect, bool stretch) {
    const Image *const image = imageOf(book, type, id);
    if (!image) return false;
    if (platform::IsRectEmpty(rect)) return true;
    const Size own = onDevice(context, image->size), place = rect.size();
    const int level = platform::SaveDC(context);
    if (image->icon) {
        platform::IntersectClipRect(context, rect.left, rect.top, rect.right, rect.bottom);
        platform::drawStretched(context, image->icon, rect.left, rect.top, own);
    } else {
        // As much of it as has room, or all.
        const Size to =
            stretch ? place : Size{std::min(own.width, place.width), std::min(own.height, place.height)};
        const Size from = stretch ? image->size
                                  : Size{to.width * image->size.width / own.width,
                                         to.height * image->size.height / own.height};
        const auto copy = [&](Bitmap bitmap, uint32_t code) {
            const Selected source(bitmap);
            platform::StretchBlt(context, rect.left, rect.top, to.width, to.height, source.context, 0, 0,
                                 from.width, from.height, code);
        };
        platform::SetStretchBltMode(context, platform::COLORONCOLOR);
        platform::SetBkColor(context, platform::RGB(255, 255, 255));
        platform::SetTextColor(context, 0);
        if (image->mask) copy(image->mask, platform::SRCAND);
        copy(image->bitmap, image->mask ? platform::SRCPAINT : platform::SRCCOPY);
    }
    platform::RestoreDC(context, level);
    return true;
}
bool drawImage(DeviceContext context, ResourceReference image, const platform::Rect &rect, bool stretch) {
    const BookFile *const book = image ? bookByNumber(image.book) : nullptr;
    return book && drawImage(context, *book, image.type, image.id, rect, stretch);
}

void forgetImage(const BookFile &book, uint16_t type, uint16_t id) {
    std::list<Image> &images = cache().images;
    for (auto image = images.begin(); image != images.end();) {
        const auto next = std::next(image);
        if (image->stamp == book.stamp && image->type == type && image->id == id) cache().erase(image);
        image = next;
    }
}

} // namespace engine
