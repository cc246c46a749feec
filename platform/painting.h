// Damage of windows and the contexts to mend it.
//
// Each window has one update region. Whatever is invalidated, uncovered or shown joins it, the hidden part
// falls away, and one WM_PAINT comes for all of it, again and again until BeginPaint or ValidateRect empties
// the region. Rectangles are in client coordinates; none means the whole client area.
#pragma once

#include "platform/geometry.h"
#include "platform/handles.h"

#include <optional>

namespace platform {

struct PaintData {
    DeviceContext context;
    bool erase = false; // WM_ERASEBKGND was answered with 0: the painter must fill the background
    Rect rect;          // bounds of what is to be painted
};

// The context is clipped to the update region, which is empty afterwards. Sends WM_NCPAINT and WM_ERASEBKGND
// where the damage asks for it and hides the caret until EndPaint.
DeviceContext BeginPaint(Window window, PaintData &paint);
void EndPaint(Window window, const PaintData &paint);

// Clipped to the visible client area; window 0: the whole screen, over all windows.
DeviceContext GetDC(Window window);
// Clipped to the visible window with its frame; (0, 0) is the window's corner.
DeviceContext GetWindowDC(Window window);
bool ReleaseDC(Window window, DeviceContext context);

// `erase` is kept once set, until the next BeginPaint.
void InvalidateRect(Window window, std::optional<Rect> rect = std::nullopt, bool erase = true);
void InvalidateRgn(Window window, Region region, bool erase = true); // region 0: all
void ValidateRect(Window window, std::optional<Rect> rect = std::nullopt);
// Bounds of the visible damage, empty when there is none. With `erase`, WM_ERASEBKGND is sent now if it is
// due.
Rect GetUpdateRect(Window window, bool erase = false);
// Sends WM_PAINT at once to the window and its children where they are damaged.
void UpdateWindow(Window window);
// The windows behind this one paint at once what they have below a part of it, which can then show through.
// (0, 0) is the window's corner.
void PaintBelow(Window window, const Rect &part);
// Holds back all painting of a window and its children; 0 lets it go on and repaints what was missed. False:
// another one is locked.
bool LockWindowUpdate(Window window);

// While one lives, users are not shown the screen, so they see no picture that is half done. What takes
// longer than 160 milliseconds is shown as it grows.
class WholePicture {
public:
    WholePicture();
    ~WholePicture();
    WholePicture(const WholePicture &) = delete;
    WholePicture &operator=(const WholePicture &) = delete;
};

} // namespace platform
