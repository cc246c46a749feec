// A picture in memory for as long as an effect needs it. Bitmaps as large as a screen take long to make, so
// each task keeps the last ones for its next effects.
#pragma once

#include "platform/contexts.h"
#include "platform/geometry.h"
#include "platform/handles.h"

namespace support {

class MemoryImage {
public:
    // In the format of the context's surface. Empty when there is no memory.
    MemoryImage(platform::DeviceContext like, platform::Size size);
    ~MemoryImage();
    MemoryImage(const MemoryImage &) = delete;
    MemoryImage &operator=(const MemoryImage &) = delete;

    explicit operator bool() const { return bool(context_); }
    platform::DeviceContext context() const { return context_; }
    platform::Bitmap bitmap() const { return bitmap_; }

private:
    platform::DeviceContext context_;
    platform::Bitmap bitmap_;
    platform::Size size_;
    int bitsPixel_ = 0;
};

} // namespace support
