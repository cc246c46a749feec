/*
 * Runs a transition from one picture to another in timed steps. makeEffect picks the class for a
 * type; begin() then prepares brush, pictures and clock, and advance() is to be called repeatedly
 * until it answers false. Each step that is due calls the effect's Step(), which draws through the
 * show functions in coordinates of the picture, clipped to it. These take the new picture from a
 * colour, from a copy in memory or straight from the source, in that order of preference.
 */
#include "support/effects/effect.h"

#include "platform/bitmaps.h"
#include "platform/clock.h"

#include <array>

namespace support {
namespace {

using namespace platform;

constexpr uint32_t copyWherePatternIsBlack = 0x00AC0744;

// Whether the outcome depends on what was there before.
bool readsDestination(uint32_t operation) {
    const uint32_t table = operation >> 16 & 0xFF; // bits by pattern, source, destination
    // Neighbouring bits differ only in the destination, so unequal ones mean that it matters.
    // SRCCOPY has 0xCC: 0x44 on both sides, so no. SRCAND has 0x88: 0 against 0x44, so yes.
    return (table & 0x55) != (table >> 1 & 0x55);
}

double totalTimeOf(const EffectInfo &info) {
    double total = 2000;
    if (info.speed == effectSpeed::slow) total = 4000;
    if (info.speed == effectSpeed::fast) total = 1000;
    // A custom speed without a duration keeps the 2000.
    if (info.speed == effectSpeed::custom && info.duration) total = info.duration;
    // 2000 becomes 1900, while 200 stays as it is.
    return total > 200 ? total - 100 : total;
}

// Holds the addresses of the pointers, since their values are set in other files and are read only
// when an effect is made.
constexpr struct {
    uint8_t type;
    MakeEffect *const *make;
} effects[] = {
    {effect::wipe, &makeWipe},           {effect::dissolve, &makeDissolve}, {effect::zoom, &makeZoom},
    {effect::split, &makeSplit},         {effect::iris, &makeIris},         {effect::spiral, &makeSpiral},
    {effect::rain, &makeRain},           {effect::blinds, &makeBlinds},     {effect::turnPage, &makeTurnPage},
    {effect::fade, &makeFade},           {effect::push, &makePush},         {effect::slide, &makeSlide},
    {effect::drip, &makeDrip},           {effect::tear, &makeTear},         {effect::puzzle, &makePuzzle},
    {effect::pixelFade, &makePixelFade},
};

} // namespace

std::shared_ptr<FxBase> makeEffect(const EffectInfo &info, const Blit &blit) {
    for (const auto &[type, make] : effects)
        if (type == info.type) return (*make)(info, blit);
    // An unknown type gives null, which the caller has to expect.
    return nullptr;
}

// The first step is due one interval after the start: 1900 in 19 steps gives 100. With 0 steps
// nothing is divided, and the end is at once.
void Clock::set(uint64_t now, double total, int steps) {
    start = now;
    interval = steps ? total / steps : 0;
    end = static_cast<double>(now) + (steps ? total : 0);
    next = static_cast<double>(now) + interval;
}

FxBase::FxBase(const EffectInfo &info, const Blit &blit, int defaultRate)
    : info_(info), blit_(blit), to_(blit.to), total_(totalTimeOf(info)) {
    const double rate = info.frameRate ? info.frameRate : defaultRate;
    // 1900 at a rate of 10 gives 19 steps; fractions are dropped.
    setSteps(static_cast<int>(total_ * rate / 1000));
}

FxBase::~FxBase() {
    if (colour_) DeleteObject(colour_);
}

// Needed before the first advance(), since Init() is virtual and the constructor can't call the
// effect's own. False means that there is nothing to show or something could not be made.
bool FxBase::begin() {
    if (width() <= 0 || height() <= 0) return false;
    // Before Init(), because an effect that keeps the new picture there fills it with this brush.
    if (info_.colour) colour_ = CreateSolidBrush(*info_.colour);
    // Copying twice would spoil what reads its destination, and a source that changes meanwhile.
    const bool wantsMemory = !info_.colour && (readsDestination(blit_.operation) || blit_.from == blit_.to);
    if (wantsMemory && !keepNewPicture()) return false;
    if (!Init()) return false;
    if (isTooShort()) finish();
    // Making pictures in memory takes time, which is none of the effect's.
    const uint64_t now = ticksNow();
    // Moves all three times by the same amount: a start of 0 with a next step at 100 becomes 250
    // and 350 if preparing took 250.
    const double late = static_cast<double>(now - clock_.start);
    clock_.start = now, clock_.next += late, clock_.end += late;
    return true;
}

// Spreads the same total over the new number and restarts the clock, so Init() may replace the
// number chosen by the constructor.
void FxBase::setSteps(int steps) {
    steps_ = stepsLeft_ = steps;
    clock_.set(ticksNow(), total_, steps);
}

// Catches up on each step that is due: with an interval of 100, a first call after 350 runs three.
// The context is taken anew each time and must stay valid during the call.
bool FxBase::advance(DeviceContext to, bool isLate) {
    to_ = to;
    const auto now = static_cast<double>(ticksNow());
    if (isLate && clock_.next >= clock_.end) finish();
    while (!isFinished_ && stepsLeft_ > 0 && now >= clock_.next) {
        // Counts from the planned time and not from now, so delays don't add up.
        clock_.next += clock_.interval;
        // Counted before Step(), which therefore finds itself included in the steps done.
        --stepsLeft_, ++stepsDone_;
        Step();
        if (onStep) onStep();
    }
    return !isFinished_ && stepsLeft_ > 0;
}

bool FxBase::copyAll(DeviceContext to) {
    const auto [x, y] = blit_.at;
    if (colour_) return FillRect(to, {x, y, x + width(), y + height()}, colour_);
    // Plain copying, because the operation was already applied when this picture was made.
    if (newPicture_) return BitBlt(to, x, y, width(), height(), newPicture_->context(), 0, 0, SRCCOPY);
    return BitBlt(to, x, y, width(), height(), blit_.from, blit_.fromAt.x, blit_.fromAt.y, blit_.operation);
}

// ---- For the effects ----

void FxBase::show(const Rect &wanted, Point by) {
    Rect part;
    if (!IntersectRect(part, wanted, area())) return;
    const int x = blit_.at.x + part.left, y = blit_.at.y + part.top, wide = part.right - part.left,
              high = part.bottom - part.top;
    // What is shown at a point comes from that point less `by`: with 10 across, column 10 shows
    // column 0.
    const Point from{part.left - by.x, part.top - by.y};
    const bool isDrawn = colour_ ? FillRect(to_, {x, y, x + wide, y + high}, colour_)
                         : newPicture_
                             ? BitBlt(to_, x, y, wide, high, newPicture_->context(), from.x, from.y, SRCCOPY)
                             : BitBlt(to_, x, y, wide, high, blit_.from, blit_.fromAt.x + from.x,
                                      blit_.fromAt.y + from.y, blit_.operation);
    // A failed drawing ends the effect rather than going on with the remaining steps.
    if (!isDrawn) finish();
}

void FxBase::show(const Boxes &parts) {
    for (const Rect &part : parts.list()) show(part);
}

void FxBase::showLine(Point from, Point to, int size) {
    const int dx = to.x - from.x, dy = to.y - from.y;
    // At least 1, so that equal ends don't divide by 0. The size must not be 0; both ends get a
    // square.
    const int squares = std::max(std::max(std::abs(dx), std::abs(dy)) / size, 1);
    for (int i = 0; i <= squares; ++i) {
        const int x = from.x + dx * i / squares, y = from.y + dy * i / squares;
        show({x, y, x + size, y + size});
    }
}

// Needs keepNewPicture() to have succeeded, as the picture is used without a test.
void FxBase::showThrough(Brush pattern, const Rect &wanted) {
    Rect part;
    if (!IntersectRect(part, wanted, area())) return;
    const int state = SaveDC(to_);
    SelectObject(to_, pattern);
    // A pattern in two colours takes the text colour for its 0 bits and the background colour for
    // its 1 bits. So the new picture appears at the 0 bits and the rest stays.
    SetTextColor(to_, RGB(0, 0, 0));
    SetBkColor(to_, RGB(255, 255, 255));
    BitBlt(to_, blit_.at.x + part.left, blit_.at.y + part.top, part.right - part.left, part.bottom - part.top,
           newPicture_->context(), part.left, part.top, copyWherePatternIsBlack);
    // Also takes the brush out of the context, so that its owner can delete it.
    RestoreDC(to_, state);
}

// Needs keepOldPicture() to have succeeded; `by` moves the picture as in show().
void FxBase::showOld(const Rect &wanted, Point by) {
    Rect part;
    if (!IntersectRect(part, wanted, area())) return;
    BitBlt(to_, blit_.at.x + part.left, blit_.at.y + part.top, part.right - part.left, part.bottom - part.top,
           oldPicture_->context(), part.left - by.x, part.top - by.y, SRCCOPY);
}

// Without a given picture this copies the destination, so it has to run before the effect draws
// there.
bool FxBase::keepOldPicture() {
    if (oldPicture_) return true;
    oldPicture_.emplace(blit_.to, blit_.size);
    if (!*oldPicture_) return false;
    const bool isGiven = bool(info_.oldPicture);
    return BitBlt(oldPicture_->context(), 0, 0, width(), height(), isGiven ? info_.oldPicture : blit_.to,
                  isGiven ? blit_.fromAt.x : blit_.at.x, isGiven ? blit_.fromAt.y : blit_.at.y, SRCCOPY);
}

bool FxBase::keepNewPicture() {
    if (newPicture_) return true;
    newPicture_.emplace(blit_.to, blit_.size);
    if (!*newPicture_) return false;
    const DeviceContext picture = newPicture_->context();
    if (colour_) return FillRect(picture, area(), colour_);
    // The operation combines source and destination, so the copy needs the old contents first, as
    // on the real destination.
    if (readsDestination(blit_.operation))
        BitBlt(picture, 0, 0, width(), height(), blit_.to, blit_.at.x, blit_.at.y, SRCCOPY);
    return BitBlt(picture, 0, 0, width(), height(), blit_.from, blit_.fromAt.x, blit_.fromAt.y,
                  blit_.operation);
}

Pattern::Pattern(uint8_t evenRows, uint8_t oddRows) {
    std::array<std::byte, 16> rows{}; // each row has 16 bits, of which the first 8 count
    // Each row begins at an even byte, because rows of such a bitmap are padded to 16 bits.
    for (size_t row = 0; row < 8; ++row) rows[2 * row] = std::byte{row % 2 ? oddRows : evenRows};
    const Bitmap bitmap = CreateBitmap(8, 8, 1, 1, rows);
    brush_ = CreatePatternBrush(bitmap);
    // The brush doesn't depend on the bitmap once it is made.
    DeleteObject(bitmap);
}

Pattern::~Pattern() {
    DeleteObject(brush_);
}

} // namespace support
