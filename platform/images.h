// Cursors and icons: pictures with a mask. Where the mask is 0 the picture covers the screen; where it is 1
// the picture is joined to the screen by exclusive-or, so black leaves it alone and white inverts it.
#pragma once

#include "platform/geometry.h"
#include "platform/handles.h"
#include "platform/surface.h"

#include <cstddef>
#include <span>

namespace platform {

inline constexpr int IDC_ARROW = 32512, IDC_IBEAM = 32513, IDC_WAIT = 32514, IDC_CROSS = 32515,
                     IDC_UPARROW = 32516, IDC_SIZE = 32640, IDC_ICON = 32641, IDC_SIZENWSE = 32642,
                     IDC_SIZENESW = 32643, IDC_SIZEWE = 32644, IDC_SIZENS = 32645;
inline constexpr int IDI_APPLICATION = 32512, IDI_HAND = 32513, IDI_QUESTION = 32514, IDI_EXCLAMATION = 32515,
                     IDI_ASTERISK = 32516;

// From a module's resources, always by the same handle; module 0: one of those above. 0: there is none. A
// resource is a stored picture of twice the height with the mask behind its rows, a cursor's with the two
// words of the hot spot in front.
Cursor LoadCursor(Module module, int id);
Icon LoadIcon(Module module, int id);

// Masks have 1 bit a pixel, rows from the top, padded to 2 bytes. Sizes from 1 to 64.
Cursor CreateCursor(Module module, int hotX, int hotY, int width, int height,
                    std::span<const std::byte> andMask, std::span<const std::byte> xorMask);
// The picture has the display's format or 1 bit a pixel.
Icon CreateIcon(Module module, int width, int height, int planes, int bitsPixel,
                std::span<const std::byte> andMask, std::span<const std::byte> xorPicture);
// From such a stored picture, as icon files hold it too.
Cursor createCursor(std::span<const std::byte> stored);
Icon createIcon(std::span<const std::byte> stored);
// The images of the system stay.
bool destroyImage(Handle<ImageKind> image);

// In the system's size for icons, whatever the picture's own and the mapping are.
bool DrawIcon(DeviceContext context, int x, int y, Icon icon);
bool drawStretched(DeviceContext context, Icon icon, int x, int y, Size pixels);

struct Image {
    Point hotSpot;
    Surface mask;    // monochrome
    Surface picture; // in the display's format or monochrome, of the same size
};
const Image *findImage(Handle<ImageKind> image); // null for a stale handle

} // namespace platform
