// What was drawn, for tests and measurements: the log of drawing calls, and pictures of surfaces.
#pragma once

#include "platform/geometry.h"
#include "platform/handles.h"
#include "platform/surface.h"

#include <cstdint>
#include <string>
#include <vector>

namespace platform {

struct DrawingCall {
    const char *name; // of the call, "ScrollDC"
    DeviceContext context;
    Window window;          // whose context it is; 0 in memory
    Rect box;               // what it could touch, after clipping, in pixels of the surface
    int64_t pixels = 0;     // how many it touched
    uint32_t operation = 0; // the pen operation, or the code of a copy
    std::string text;       // what text calls wrote
};

// While one lives, the drawing calls of the running machine are noted in it. Without one nothing is noted and
// nothing spent.
class DrawingLog {
public:
    DrawingLog();
    ~DrawingLog();
    DrawingLog(const DrawingLog &) = delete;
    DrawingLog &operator=(const DrawingLog &) = delete;

    const std::vector<DrawingCall> &calls() const { return calls_; }
    void clear() { calls_.clear(); }
    void add(DrawingCall call) { calls_.push_back(std::move(call)); }

private:
    DrawingLog *outer_; // takes over again when this one ends
    std::vector<DrawingCall> calls_;
};

// Writes a part of a surface as a PNG file at a host path. False: the file cannot be written.
bool writePicture(const Surface &surface, const Rect &part, const std::string &path);
bool writePicture(const Surface &surface, const std::string &path);

} // namespace platform
