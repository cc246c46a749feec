/*
 * Puts each new log in the shared drawing data in place of the one before and restores that one on
 * destruction, so logs must end in reverse order. It also writes pictures as PNG files.
 */
#include "platform/drawing_log.h"

#include "platform/drawing/objects.h"
#include "platform/drawing/png.h"

#include <fstream>

namespace platform {

DrawingLog::DrawingLog() : outer_(std::exchange(drawingData().log, this)) {}

DrawingLog::~DrawingLog() {
    drawingData().log = outer_;
}

bool writePicture(const Surface &surface, const Rect &wanted, const std::string &path) {
    Rect part;
    if (!IntersectRect(part, wanted, surface.box())) return false;
    const std::string png = writePng(surface, part);
    // The flush precedes the check, so bytes that fail to leave the buffer still turn the result
    // false.
    return !png.empty() && (std::ofstream(path, std::ios::binary) << png).flush().good();
}

bool writePicture(const Surface &surface, const std::string &path) {
    return writePicture(surface, surface.box(), path);
}

} // namespace platform
