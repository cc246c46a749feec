/*
 * Remembers what is selected in a context and calls the platform only when another value is
 * wanted. Brushes and pens taken from the shared stock are noted separately, so that each is given
 * back once, after its successor has been selected. SavedDCState copies this memory along with
 * SaveDC and puts both back together; otherwise the memory would no longer match the context.
 * Colours turn gray on the way while printing without colour.
 */
#include "engine/display/dc_state.h"

#include "engine/display/print_mode.h"
#include "platform/ini.h"

#include <cmath>

namespace engine {
namespace {

using platform::Brush, platform::Pen;

// Selects, when the value is another one, and remembers it.
template<class Value, class Select>
void change(Value &now, Value wanted, Select select) {
    if (now == wanted) return;
    select(wanted);
    now = wanted;
}

} // namespace

DCState::~DCState() {
    // Stock objects take their place first, so that nothing is given back while the context still
    // has it selected.
    if (now_.lockedBrush) SelectBrush(platform::GetStockObject(platform::WHITE_BRUSH));
    if (now_.lockedPen) SelectPen(platform::GetStockObject(platform::BLACK_PEN));
    unlock(now_);
}

void DCState::unlock(Selection &selection) {
    if (selection.lockedBrush) UNLOCKPATTERN(fillPattern::solidFill, selection.lockedBrush);
    if (selection.lockedPen) UnlockPen(selection.lockedPen);
    // Emptied, so that a second call gives nothing back twice.
    selection.lockedBrush = {};
    selection.lockedPen = {};
}

void DCState::SelectBrush(Brush brush) {
    change(now_.brush, brush, [this](Brush wanted) { platform::SelectObject(context_, wanted); });
}
void DCState::SelectPen(Pen pen) {
    change(now_.pen, pen, [this](Pen wanted) { platform::SelectObject(context_, wanted); });
}
void DCState::SelectFontObject(platform::Font font) {
    if (font)
        change(now_.font, font, [this](platform::Font wanted) { platform::SelectObject(context_, wanted); });
}

bool DCState::SelectPatternBrush(uint8_t pattern, ColorRef stroke, ColorRef fill) {
    const Brush brush = LOCKPATTERN(pattern, printedColor(stroke), printedColor(fill));
    if (!brush) return false;
    SelectBrush(brush);
    // Given back only after the new one is selected. If both are the same brush, two locks were
    // taken and one is returned, so one remains.
    if (const Brush before = std::exchange(now_.lockedBrush, brush))
        UNLOCKPATTERN(fillPattern::solidFill, before);
    return true;
}

bool DCState::SelectSolidBrush(ColorRef color) {
    constexpr int darkest = 0x80;
    // With the usual factor of 125, pure blue has gray 86 and counts as dark, while pure red has
    // 141 and does not.
    const bool isBlack = isMonochrome() && platform::GetGValue(ColorToGray(color)) <= darkest;
    return SelectPatternBrush(isBlack ? fillPattern::solidStroke : fillPattern::solidFill, color, color);
}

bool DCState::SelectTablePen(uint8_t penIndex, ColorRef color, int width) {
    const Pen pen = LockPen(penIndex, printedColor(color), width);
    if (!pen) return false;
    SelectPen(pen);
    if (const Pen before = std::exchange(now_.lockedPen, pen)) UnlockPen(before);
    return true;
}

void DCState::SetROP2Cached(int operation) {
    change(now_.operation, operation, [this](int wanted) { platform::SetROP2(context_, wanted); });
}
void DCState::SetBkModeCached(int mode) {
    change(now_.backgroundMode, mode, [this](int wanted) { platform::SetBkMode(context_, wanted); });
}
void DCState::SetBkColorCached(ColorRef color) {
    change(now_.backgroundColor, printedColor(color),
           [this](ColorRef wanted) { platform::SetBkColor(context_, wanted); });
}
void DCState::SetTextColorCached(ColorRef color) {
    change(now_.textColor, color, [this](ColorRef wanted) { platform::SetTextColor(context_, wanted); });
}

// The copy in before_ is taken before the locks are cleared below, so it still holds them. Brushes
// and pens chosen later therefore don't release those of the saved context.
SavedDCState::SavedDCState(DCState &state)
    : state_(state), before_(state.now_), level_(platform::SaveDC(state.context_)) {
    // What was locked so far stays selected in the saved context, and is kept for it.
    if (level_) state.now_.lockedBrush = {}, state.now_.lockedPen = {};
}

SavedDCState::~SavedDCState() {
    if (!level_) return;
    // The order matters: RestoreDC takes the inner brushes and pens out of the context, then they
    // are given back, and only then does the old memory, with its own locks, return.
    platform::RestoreDC(state_.context_, level_);
    state_.unlock(state_.now_);
    state_.now_ = before_;
}

ColorRef ColorToGray(ColorRef color) {
    struct Gamma {
        int factor = platform::GetPrivateProfileInt(platform::settingsSection, "GammaFactor", 125,
                                                    platform::settingsFile);
    };
    const int red = platform::GetRValue(color), green = platform::GetGValue(color),
              blue = platform::GetBValue(color);
    // Grays pass unchanged, so converting a colour twice does no harm.
    if (red == green && green == blue) return color;
    const int brightness = (30 * red + 59 * green + 11 * blue) / 100;
    const int set = platform::shared<Gamma>().factor, factor = set < 0 || set > 255 ? 125 : set;
    // An exponent below 1 brightens: pure red has brightness 76 and becomes 141. A factor of 255
    // would leave the brightness as it is.
    const int gray = static_cast<int>(255 * std::pow(brightness / 255.0, factor / 255.0) + 0.5);
    return platform::RGB(gray, gray, gray);
}

ColorRef printedColor(ColorRef color) {
    const PrintMode &mode = printMode();
    return mode.printing && !mode.inColor ? ColorToGray(color) : color;
}

} // namespace engine
