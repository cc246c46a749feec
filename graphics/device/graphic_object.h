// What a window shows of an open picture: which part of it, at which place of the window, and the pixels for
// that. They are made anew when another part or place is wanted, and when the display has other colours.
#pragma once

#include "platform/colours.h"
#include "platform/geometry.h"
#include "platform/handles.h"
#include "support/effects/memory_image.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace graphics {

class GraphicObject {
public:
    virtual ~GraphicObject();
    GraphicObject(const GraphicObject &) = delete;
    GraphicObject &operator=(const GraphicObject &) = delete;

    // In units of the picture; nothing as long as it is the whole and nobody has said so.
    std::optional<platform::Rect> source;
    // In the window; nothing as long as nobody has said so.
    std::optional<platform::Rect> destination;

    // To be called after each change. Answers an error, and keeps the old pixels then.
    uint16_t render();

    // Where the pixels belong in the window, and a context that has them from (0, 0) on.
    platform::Rect place() const;
    platform::DeviceContext pixels() const { return image_->context(); }
    platform::Palette palette() const { return palette_; }

protected:
    GraphicObject() = default;

    virtual platform::Size usualSize() const = 0; // without a destination
    virtual void draw(platform::DeviceContext context, platform::Size size) = 0;

    platform::Palette palette_;

private:
    std::unique_ptr<support::MemoryImage> image_;
    platform::Size size_;
};

// Not rendered yet. A sound picture in one piece; and the bytes of a file, null when they are no metafile.
std::shared_ptr<GraphicObject> graphicFromDib(std::vector<std::byte> dib, bool hasPalette);
std::shared_ptr<GraphicObject> graphicFromMetafile(std::span<const std::byte> file);

} // namespace graphics
