/*
 * Lends an effect a memory context with a bitmap selected into it, taken from the task's kept list
 * if size and bits per pixel match and newly made otherwise. The destructor puts the pair back
 * into the list and drops the oldest when there are too many. A pair thus belongs either to one
 * MemoryImage or to the list, and a reused one still holds its former pixels.
 */
#include "support/effects/memory_image.h"

#include "platform/bitmaps.h"
#include "platform/drawing_objects.h"
#include "platform/machine.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace support {
namespace {

struct Kept {
    platform::DeviceContext context;
    platform::Bitmap bitmap;
    platform::Size size;
    int bitsPixel;
};

void drop(const Kept &image) {
    // The context goes first, because a bitmap cannot be deleted while it is selected into one.
    platform::DeleteDC(image.context);
    platform::DeleteObject(image.bitmap);
}

struct KeptImages {
    std::vector<Kept> free; // the one used last is at the end
    ~KeptImages() { std::ranges::for_each(free, drop); }
};
constexpr size_t mostKept = 2; // an effect wants the old picture and the new one

} // namespace

MemoryImage::MemoryImage(platform::DeviceContext like, platform::Size size)
    : size_(size), bitsPixel_(GetDeviceCaps(like, platform::BITSPIXEL)) {
    auto &free = platform::own<KeptImages>().free;
    const auto known = std::ranges::find_if(free, [&](const Kept &image) {
        return image.size.width == size.width && image.size.height == size.height &&
               image.bitsPixel == bitsPixel_;
    });
    if (known != free.end()) {
        context_ = known->context;
        bitmap_ = known->bitmap;
        // Taken out of the list, so that a second image of the same size cannot get the same
        // bitmap.
        free.erase(known);
        return;
    }
    bitmap_ = platform::CreateCompatibleBitmap(like, size.width, size.height);
    if (!bitmap_) return;
    context_ = platform::CreateCompatibleDC(like);
    if (context_ && !SelectObject(context_, bitmap_)) platform::DeleteDC(std::exchange(context_, {}));
    // Also reached when selecting has failed, so the object ends up with both handles or with
    // neither.
    if (!context_) platform::DeleteObject(std::exchange(bitmap_, {}));
}

MemoryImage::~MemoryImage() {
    if (!context_) return;
    auto &free = platform::own<KeptImages>().free;
    free.push_back({context_, bitmap_, size_, bitsPixel_});
    if (free.size() <= mostKept) return;
    drop(free.front());
    free.erase(free.begin());
}

} // namespace support
