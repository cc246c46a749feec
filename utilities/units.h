// Page units and pixels.
//
// Books measure in page units of 1/1440 inch, fonts in points of 1/72 inch. These calls convert between them
// and the pixels of one device at a time: the screen while pages are shown, a printer while they are printed.
// The state belongs to the whole machine: whoever changes it puts it back (see GETGDIMETRICS).
//
// Coordinates have 16 bits: what would lie beyond is the outermost one. Everything is rounded in one fixed
// way, on which the drawing relies to hit the same pixels each time.
#pragma once

#include "platform/contexts.h"
#include "platform/geometry.h"

#include <vector>

namespace utilities {

struct Metrics {
    platform::DeviceContext device;
    platform::Point offset;       // in pixels, added after scaling while printing
    int scale = 100;              // percent
    bool printing = false;        // the plain conversions scale and add the offset as well
    platform::Size pixelsPerInch; // of the device
};

// Takes the resolution of a device; answers the device before. 0 changes nothing.
platform::DeviceContext SETCONVERSIONDC(platform::DeviceContext device);
void INITMETRICS(platform::DeviceContext device, platform::Point offset, int scale, bool printing);
Metrics GETGDIMETRICS();
void RESTOREGDIMETRICS(const Metrics &metrics);
platform::Size GETPPIXY();
int GETGDISCALE();

// Page units to pixels and back, across and down. To pixels rounds halves away from zero, back cuts fractions
// off. Scale and offset count only while printing.
int PXTTOCXT(int x);
int PYTTOCYT(int y);
int CXTTOPXT(int x);
int CYTTOPYT(int y);
// The same always with scale and offset, both ways rounded.
int PXTTOPPXT(int x);
int PYTTOPPYT(int y);
int PPXTTOPXT(int x);
int PPYTTOPYT(int y);
// For lengths: with the scale, without the offset.
int FMPXTTOCXT(int width);
int FMPYTTOCYT(int height);
int FMCXTTOPXT(int width);
int FMCYTTOPYT(int height);
// Heights in points, at the current scale.
int TYTTOCYT(int points);
int CYTTOTYT(int pixels);

// Between a page and a window that shows it, scrolled to an origin in pixels and magnified by a whole factor.
platform::Point PAGETOCLIENT(platform::Point page, platform::Point origin, int factor);
platform::Point CLIENTTOPAGE(platform::Point client, platform::Point origin, int factor);

// ---- Geometry ----

// Angles count 1/128 degree from the right, counter-clockwise; a full turn is 46,080.
inline constexpr int fullTurn = 46080;

// Puts left before right and top before bottom.
void ORIENTRECT(platform::Rect &rect);
int GDIATAN2(int y, int x);
// Where the ray at an angle meets an ellipse.
platform::Point GDIELLIPSEPOINTFROMANGLE(platform::Point centre, int xRadius, int yRadius, int angle);
// The corners of a regular polygon that has its first one here.
std::vector<platform::Point> COMPUTEPOLYPOINTS(platform::Point centre, platform::Point first, int count);
// Whether a point lies within half the width of a line.
bool PTONLINE(platform::Point end1, platform::Point end2, platform::Point point, int width);

} // namespace utilities
