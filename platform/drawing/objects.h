// The table of drawing objects, and what each kind holds. Contexts are in it too (context.h).
//
// An object that is selected stays: contexts and their saved states hold it by Selected, which counts, and
// deleting a counted object is refused. So whoever draws follows plain pointers.
#pragma once

#include "platform/boxes.h"
#include "platform/colours.h"
#include "platform/drawing/display_palette.h"
#include "platform/drawing/raster.h"
#include "platform/drawing_objects.h"
#include "platform/fonts.h"
#include "platform/handle_table.h"
#include "platform/machine.h"
#include "platform/surface.h"

#include <optional>
#include <utility>
#include <vector>

namespace platform {

class DrawingLog;
class RealFont;

enum class ObjectKind : uint8_t { context, pen, brush, font, bitmap, region, palette };

struct ObjectData {
    explicit ObjectData(ObjectKind is) : kind(is) {}
    virtual ~ObjectData() = default;
    ObjectData(const ObjectData &) = delete;
    ObjectData &operator=(const ObjectData &) = delete;

    const ObjectKind kind;
    uint16_t number = 0; // its own handle
    int uses = 0;        // selections that hold it
};

template<ObjectKind of>
struct ObjectOf : ObjectData {
    static constexpr ObjectKind ofKind = of;
    ObjectOf() : ObjectData(of) {}
};

struct PenData : ObjectOf<ObjectKind::pen> {
    explicit PenData(const LOGPEN &given) : pen(given) {}
    LOGPEN pen;
};

struct BrushData : ObjectOf<ObjectKind::brush> {
    explicit BrushData(const LOGBRUSH &given) : brush(given) {}
    LOGBRUSH brush;
    PixelFormat cellFormat = PixelFormat::mono; // of a pattern brush
    Pattern::Cell cell{};
};

struct FontData : ObjectOf<ObjectKind::font> {
    explicit FontData(const LOGFONT &given) : font(given) {}
    LOGFONT font;
    std::weak_ptr<RealFont> real; // as it was last used, at this size
    int realHeight = 0;
};

struct BitmapData : ObjectOf<ObjectKind::bitmap> {
    explicit BitmapData(Surface given) : surface(std::move(given)) {}
    Surface surface;
    uint16_t context = 0; // the one in which it is selected
};

struct RegionData : ObjectOf<ObjectKind::region> {
    explicit RegionData(Boxes given) : boxes(std::move(given)) {}
    Boxes boxes;
};

struct PaletteData : ObjectOf<ObjectKind::palette> {
    explicit PaletteData(std::vector<PALETTEENTRY> given) : entries(std::move(given)) {}
    std::vector<PALETTEENTRY> entries;
    std::vector<uint8_t> onDisplay; // where each entry stands there, once realised
    // The display's colours when it was realised, and before they last changed, so that windows can follow.
    DisplayPalette::Pixels realised{}, before{};
    std::vector<Window> followed; // these have done so
};

// Holds an object that is in use.
template<class T>
class Selected {
public:
    explicit Selected(T *object = nullptr) : object_(object) {
        if (object_) ++object_->uses;
    }
    Selected(const Selected &other) : Selected(other.object_) {}
    Selected(Selected &&other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    Selected &operator=(Selected other) {
        std::swap(object_, other.object_);
        return *this;
    }
    ~Selected() {
        if (object_) --object_->uses;
    }

    T *operator->() const { return object_; }
    T &operator*() const { return *object_; }

private:
    T *object_;
};

// All that drawing keeps for a machine.
class DrawingData {
public:
    DrawingData();
    ~DrawingData();

    // 0 when the table is full.
    uint16_t add(std::unique_ptr<ObjectData> object);
    std::unique_ptr<ObjectData> remove(uint16_t number) { return objects_.remove(number); }

    template<class T>
    T *find(uint16_t number) const {
        ObjectData *object = objects_.find(number);
        return object && object->kind == T::ofKind ? static_cast<T *>(object) : nullptr;
    }
    ObjectData *findAny(uint16_t number) const { return objects_.find(number); }

    // Stock objects have the first numbers, in the order of their indexes.
    static constexpr uint16_t firstNumber = 64;
    static constexpr int stockObjects = 17;
    static constexpr int stockBitmap = 9; // of fresh contexts in memory; callers cannot ask for it
    static bool isStock(uint16_t number) {
        return number >= firstNumber && number < firstNumber + stockObjects;
    }

    // A new surface takes over the memory of bitmaps that were deleted: fresh pages cost more than painting.
    Surface makeSurface(Size size, PixelFormat format);
    void keepMemory(Surface &&surface);

    DisplayPalette display;
    DrawingLog *log = nullptr;

private:
    HandleTable<ObjectData> objects_{firstNumber};
    std::vector<std::vector<std::byte>> spare_;
};

inline DrawingData &drawingData() {
    return shared<DrawingData>();
}

template<class T, class Kind>
T *findObject(Handle<Kind> handle) {
    return drawingData().find<T>(handle.number());
}

// The handle of a new object, 0 when the table is full.
template<class Kind, class T>
Handle<Kind> addObject(std::unique_ptr<T> object) {
    return Handle<Kind>(drawingData().add(std::move(object)));
}

Brush createPatternBrush(const Surface &surface); // of its first 8 x 8 pixels
Bitmap createBitmap(Size size, PixelFormat format);
// Rows as callers see them: padded to 2 bytes, true colour in 3 bytes a pixel.
int callersRowBytes(const Surface &surface);
int setCallersBits(Surface &surface, std::span<const std::byte> bits); // bytes used
// Sizes that a picture may have.
bool fitsMemory(int width, int height, int bits);

constexpr ColorRef matchedInPalette(ColorRef plain) {
    return plain | 0x02000000;
}
constexpr PALETTEENTRY paletteEntry(ColorRef colour) {
    return {static_cast<uint8_t>(GetRValue(colour)), static_cast<uint8_t>(GetGValue(colour)),
            static_cast<uint8_t>(GetBValue(colour)), 0};
}
constexpr ColorRef colourOf(const PALETTEENTRY &entry) {
    return RGB(entry.peRed, entry.peGreen, entry.peBlue);
}

// What a pixel of any surface looks like.
ColorRef colourOfPixel(PixelFormat format, uint32_t pixel);

// The display's own format, of screen and colour bitmaps.
PixelFormat displayFormat();

} // namespace platform
