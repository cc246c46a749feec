// A device context from within.
#pragma once

#include "platform/drawing/device.h"
#include "platform/drawing/mapping.h"
#include "platform/drawing/objects.h"
#include "platform/metafiles.h"

#include <memory>
#include <optional>
#include <vector>

namespace platform {

// Everything that SaveDC saves; as made, it is that of a fresh context.
struct ContextState {
    Selected<PenData> pen{findObject<PenData>(GetStockObject(BLACK_PEN))};
    Selected<BrushData> brush{findObject<BrushData>(GetStockObject(WHITE_BRUSH))};
    Selected<FontData> font{findObject<FontData>(GetStockObject(DEVICE_DEFAULT_FONT))};
    Selected<PaletteData> palette{findObject<PaletteData>(GetStockObject(DEFAULT_PALETTE))};
    bool paletteInBackground = false;
    Selected<BitmapData> bitmap; // none in a context of the screen

    int penOperation = R2_COPYPEN;
    int backgroundMode = OPAQUE;
    ColorRef background = RGB(255, 255, 255), text = RGB(0, 0, 0);
    int stretchMode = STRETCH_ANDSCANS;
    int fillMode = ALTERNATE;
    int textAlign = 0;
    int characterExtra = 0;
    int breakExtra = 0, breakCount = 0;
    Mapping mapping;
    Point position;          // logical
    unsigned dashPixels = 0; // drawn of a broken line so far
    Point brushOrigin;
    std::optional<Boxes> clip; // device coordinates
};

struct Context : ObjectOf<ObjectKind::context> {
    Context(Surface &on, DrawingArea allowed, Window of);

    // What drawing may touch now, in pixels of the surface: the visible area and the clip together.
    const Boxes &clip();
    void clipChanged() { clipValid_ = false; }
    // Draws on the selected bitmap from now on.
    void bitmapChanged();

    PixelFormat format() const { return surface->format(); }

    // From logical coordinates to pixels of the surface.
    Point toSurface(Point p) const { return state.mapping.toDevice(p) + area.origin; }
    Rect toSurface(const Rect &r) const {
        Rect device = state.mapping.toDevice(r);
        OffsetRect(device, area.origin.x, area.origin.y);
        return device;
    }

    // A colour as a pixel of the surface.
    uint32_t pixel(ColorRef colour) const;

    Surface *surface;
    DrawingArea area;
    std::shared_ptr<Device> device; // none: the display or a bitmap
    const Window window;
    bool inMemory = false;
    bool callersOwn = true; // made by CreateDC and its like, so that DeleteDC may end it
    ContextState state;
    std::vector<ContextState> saved;
    // While a metafile plays: where it may draw, in device coordinates, and which of the saved states are not
    // its own.
    std::optional<Boxes> limit;
    size_t savedBefore = 0;
    std::vector<DrawingObject> leftByPlay; // deleted by it while they were selected

private:
    Boxes clip_;
    bool clipValid_ = false;
    Size clippedFor_; // the surface may have another size since
};

inline Context *findContext(DeviceContext context) {
    return findObject<Context>(context);
}

// The same for a call that metafiles record, with its parameters.
template<class... Parameters>
Context *noteCall(DeviceContext handle, uint16_t function, Parameters... parameters) {
    Context *context = findContext(handle);
    if (context && context->device) context->device->call(function, {parameters...});
    return context;
}

} // namespace platform
