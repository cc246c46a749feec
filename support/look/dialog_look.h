// What is kept for each dialog with the look, for the files that draw it.
#pragma once

#include "platform/drawing_objects.h"
#include "platform/messages.h"
#include "support/look/dialogs.h"

#include <memory>
#include <vector>

namespace support {

// Whoever is given the brush uses it at once.
class SurfaceBrush {
public:
    SurfaceBrush() = default;
    ~SurfaceBrush() { DeleteObject(brush_); }
    SurfaceBrush(const SurfaceBrush &) = delete;
    SurfaceBrush &operator=(const SurfaceBrush &) = delete;

    platform::Brush in(ColorRef colour) {
        if (brush_ && colour == colour_) return brush_;
        DeleteObject(brush_);
        colour_ = colour;
        return brush_ = platform::CreateSolidBrush(colour);
    }

private:
    platform::Brush brush_;
    ColorRef colour_ = 0;
};

struct DialogArea {
    platform::Rect place;
    uint16_t style = 0;
    ColorRef colour = 0; // or the number of the system's
    bool isHidden = false;
};

struct DialogLook {
    platform::DialogProcedure previous = nullptr;
    bool frameIsUpper = false, prefersSystem = false, centres = false, isFlat = false;
    Margins margins;
    bool hasFixedMargins = false;
    std::vector<DialogArea> areas;
    SurfaceBrush lower, upper; // for controls that paint themselves
};

// Null for a window without the look. It stays while somebody holds it.
std::shared_ptr<DialogLook> lookOf(platform::Window dialog);
DialogColours coloursOf(platform::Window dialog, const DialogLook &look); // of this moment

bool hasDialogFrame(platform::Window window); // modal or not, but without a border

// surfaces.cpp
Margins usualMargins(platform::Window dialog, const DialogLook &look);
platform::Rect lowerSurface(platform::Window dialog, const DialogLook &look);
void paintSurfaces(platform::Window dialog, const DialogLook &look, platform::DeviceContext context);

} // namespace support
