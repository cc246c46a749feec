// What all effects have in common. Each is a class of its own that works out its geometry in `Init` and draws
// one step at a time; the clock decides when, and the end is always the plain copy.
//
// Effects count in units of the area that changes: (0, 0) is its corner. They show parts of the new picture
// by `show` and need not know whether that is a source, a colour, or was put together first.
#pragma once

#include "platform/boxes.h"
#include "platform/drawing.h"
#include "support/effects/info.h"
#include "support/effects/memory_image.h"

#include <cmath>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>

namespace support {

// Arguments of BitBlt.
struct Blit {
    platform::DeviceContext to;
    platform::Point at;
    platform::Size size;
    platform::DeviceContext from;
    platform::Point fromAt;
    uint32_t operation = platform::SRCCOPY;
};

// When steps are due, in milliseconds of the machine's clock.
struct Clock {
    uint64_t start = 0;
    double next = 0, end = 0, interval = 0;

    void set(uint64_t now, double total, int steps);
};

class FxBase {
public:
    FxBase(const EffectInfo &info, const Blit &blit, int defaultRate);
    virtual ~FxBase();
    FxBase(const FxBase &) = delete;
    FxBase &operator=(const FxBase &) = delete;

    // Prepares the pictures and the first step. False: it can't be played, and a plain copy takes its place.
    bool begin();
    // Draws the steps that are due. True as long as more will come.
    bool advance(platform::DeviceContext to, bool isLate);

    bool isPaused = false;
    uint64_t nextStep() const { return static_cast<uint64_t>(std::ceil(clock_.next)); }
    double end() const { return clock_.end; }
    uint64_t startedAt() const { return clock_.start; }
    int stepsDone() const { return stepsDone_; }
    int stepsLeft() const { return stepsLeft_; }
    bool copyAll(platform::DeviceContext to); // the end

    // A step was drawn.
    std::function<void()> onStep;

protected:
    virtual bool Init() = 0;
    virtual void Step() = 0;

    const EffectInfo &info() const { return info_; }
    int width() const { return blit_.size.width; }
    int height() const { return blit_.size.height; }
    int longest() const { return std::max(width(), height()); }
    platform::Rect area() const { return {0, 0, width(), height()}; }

    double totalTime() const { return total_; }
    // An effect that knows its number of steps; others keep one for each frame.
    void setSteps(int steps);
    void addSteps(int more) { stepsLeft_ += more; }
    int steps() const { return std::max(steps_, 1); }
    bool isTooShort() const { return steps_ <= 0; } // for a single step: only the end is drawn
    void speedUp(double factor) { clock_.interval *= factor; }
    void finish() { isFinished_ = true; }

    // Parts of the new picture at their places, or shifted by `by`. What lies outside of the area is cut off.
    void show(const platform::Rect &part, platform::Point by = {});
    void show(const platform::Boxes &parts);
    // Squares of this size along a line.
    void showLine(platform::Point from, platform::Point to, int size);
    // Where the pattern has a 0. Wants the new picture in memory.
    void showThrough(platform::Brush pattern, const platform::Rect &part);
    // The picture that was there before, shifted. Wants it in memory.
    void showOld(const platform::Rect &part, platform::Point by);

    // For `Init`; false when there is no memory.
    bool keepNewPicture();
    bool keepOldPicture();
    MemoryImage &newPicture() { return *newPicture_; }
    MemoryImage &oldPicture() { return *oldPicture_; }
    platform::DeviceContext target() const { return to_; }
    platform::Point corner() const { return blit_.at; }

private:
    const EffectInfo info_;
    const Blit blit_;
    platform::DeviceContext to_; // of this step
    platform::Brush colour_;
    std::optional<MemoryImage> newPicture_, oldPicture_;
    Clock clock_;
    const double total_;
    int steps_ = 0, stepsLeft_ = 0, stepsDone_ = 0;
    bool isFinished_ = false;
};

// A pattern of 8 x 8 pixels for showThrough.
class Pattern {
public:
    Pattern(uint8_t evenRows, uint8_t oddRows);
    ~Pattern();
    Pattern(const Pattern &) = delete;
    Pattern &operator=(const Pattern &) = delete;

    platform::Brush brush() const { return brush_; }

private:
    platform::Brush brush_;
};

// Null for a type that names no effect.
std::shared_ptr<FxBase> makeEffect(const EffectInfo &info, const Blit &blit);

// ---- The sixteen, by what they do ----

template<class Fx>
std::shared_ptr<FxBase> makeFx(const EffectInfo &info, const Blit &blit) {
    return std::make_shared<Fx>(info, blit);
}
using MakeEffect = std::shared_ptr<FxBase>(const EffectInfo &info, const Blit &blit);
extern MakeEffect *const makeWipe, *const makeZoom, *const makeSplit, *const makeBlinds;       // edges.cpp
extern MakeEffect *const makeIris, *const makeSpiral, *const makeTurnPage;                     // slants.cpp
extern MakeEffect *const makeRain, *const makeDissolve, *const makeFade, *const makePixelFade; // patterns.cpp
extern MakeEffect *const makePush, *const makeSlide;                                           // moves.cpp
extern MakeEffect *const makeDrip, *const makeTear, *const makePuzzle;                         // pieces.cpp

} // namespace support
