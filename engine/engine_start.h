// Starting the engine, and figures about the display and the engine's caches.
#pragma once

#include "engine/call_record.h"
#include "platform/clock.h"
#include "platform/drawing_objects.h"

#include <cstdint>

namespace engine {

// Every client calls this before anything else; later calls change nothing.
bool CDBINIT(CallRecord &call);
bool engineStarted();

// Numbers for those who tune the system; see the table in engine_start.cpp. 0 for any other number.
uint32_t CDBMETRICS(uint16_t number);

// What the display can do, and the drawing objects that everybody uses. Lengths are in page units.
struct DisplayMetrics {
    int colorBits = 0;
    int pixelsPerInchX = 0, pixelsPerInchY = 0;
    bool hasPalette = false;
    int colors = 0, paletteSize = 0;
    platform::Bitmap pattern; // 8 by 8 pixels like the display's; none on a monochrome display

    int pixelWidth = 0, pixelHeight = 0;
    int scrollBarWidth = 0, scrollArrowHeight = 0, scrollThumbHeight = 0;
    int twoPixelsX = 0, twoPixelsY = 0, threePixelsX = 0, threePixelsY = 0;

    platform::Brush noBrush, whiteBrush, blackBrush, grayBrush;
    platform::Pen blackPen, noPen, whitePen, grayPen;
    platform::Font defaultFont;
    uint32_t shadowColor = 0, grayTextColor = 0;
    bool useSystemColors = true;
};
const DisplayMetrics &displayMetrics();
// So many pixels in page units.
inline int pixelsAcross(int pixels) {
    return pixels * displayMetrics().pixelWidth;
}
inline int pixelsDown(int pixels) {
    return pixels * displayMetrics().pixelHeight;
}

// The formats of the system on the clipboard.
struct ClipboardFormats {
    unsigned objects = 0, pageAndBackground = 0, page = 0, viewer = 0, text = 0, richText = 0, chromaKey = 0;
};
const ClipboardFormats &clipboardFormats();

} // namespace engine
