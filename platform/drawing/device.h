// What lies behind a context when it is not the display or a bitmap. All calls work on contexts alike; a
// device answers for its own figures, and is told what is drawn before it becomes pixels: metafiles record
// it, and a printer can take over what it does better than pixels.
#pragma once

#include "platform/geometry.h"

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

namespace platform {

struct BrushData;
struct Context;
struct ObjectData;
struct RegionData;
class RealFont;
class Surface;

// A text as letters at their places, in pixels of the surface.
struct PlacedLetters {
    std::shared_ptr<RealFont> font;
    std::string_view text;
    std::vector<Point> places; // of the cells
    uint32_t pixel;            // its colour
    Rect cell;                 // of the whole text
    Rect clip;                 // beside that of the context
};

// What has one colour now, in pixels of the surface.
struct PlainBox {
    Rect box;
    uint32_t pixel;
};

class Device {
public:
    // Colours and raster operations have 32 bits, all else 16.
    struct Parameter {
        Parameter(int word) : value(static_cast<uint32_t>(word)) {}
        Parameter(uint32_t longer) : value(longer), isLong(true) {}
        uint32_t value;
        bool isLong = false;
    };

    virtual ~Device() = default;
    virtual int figure(int index) const = 0; // for GetDeviceCaps

    // Calls have their numbers in metafiles (platform/metafiles.h). Coordinates are logical.
    virtual void call(uint16_t /*function*/, std::initializer_list<Parameter> /*parameters*/) {}
    // Also of a clip; null: there is none any more.
    virtual void select(uint16_t /*function*/, const ObjectData * /*object*/) {}
    virtual void points(uint16_t /*function*/, std::span<const Point> /*points*/,
                        std::span<const int> /*counts*/) {}
    virtual void text(Point /*at*/, int /*options*/, const Rect * /*box*/, std::string_view /*text*/,
                      std::span<const int> /*widths*/) {}
    // Whether the device puts down letters with outlines by itself. What lies below them has been drawn then.
    virtual bool takesLetters() const { return false; }
    virtual void letters(Context & /*context*/, const PlacedLetters & /*letters*/) {}
    // Likewise boxes. It learns of a call that has drawn nothing else.
    virtual bool takesBoxes() const { return false; }
    virtual void boxes(std::span<const PlainBox> /*boxes*/) {}
    virtual void fill(const Context & /*context*/, std::span<const Rect> /*boxes*/,
                      const BrushData & /*brush*/) {}
    virtual void region(uint16_t /*function*/, const RegionData & /*region*/, const BrushData * /*brush*/,
                        Size /*size*/) {}
    // Pixels of a surface, with the colours that stand for 0 and 1 of a monochrome one; and a stored picture.
    virtual void copy(const Rect & /*to*/, const Surface & /*source*/, const Rect & /*from*/,
                      uint32_t /*code*/, uint32_t /*zero*/, uint32_t /*one*/) {}
    virtual void picture(uint16_t /*function*/, std::initializer_list<Parameter> /*parameters*/,
                         std::span<const std::byte> /*info*/, std::span<const std::byte> /*bits*/) {}
};

} // namespace platform
