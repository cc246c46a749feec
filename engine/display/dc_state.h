// DCState: a device context together with what is selected in it.
//
// Hundreds of objects are painted one after the other, and most want what the last one wanted: only real
// changes reach the context. The context must be fresh, or as a DCState left it. Pens and brushes that were
// taken here are given back when others take their place, and at the end.
#pragma once

#include "engine/display/pens_and_brushes.h"
#include "platform/contexts.h"

#include <utility>
#include <vector>

namespace engine {

class DCState {
public:
    explicit DCState(platform::DeviceContext context) : context_(context) {}
    ~DCState();
    DCState(const DCState &) = delete;
    DCState &operator=(const DCState &) = delete;

    platform::DeviceContext hdc() const { return context_; }

    // Of the caller, who keeps them for as long as they are selected.
    void SelectBrush(platform::Brush brush);
    void SelectPen(platform::Pen pen);
    void SelectFontObject(platform::Font font);

    // Of everybody. False: there is none, and nothing has changed.
    bool SelectPatternBrush(uint8_t pattern, ColorRef stroke, ColorRef fill);
    // For the edges and signs that controls are made of: also on a display with two colours dark ones are
    // seen.
    bool SelectSolidBrush(ColorRef color);
    bool SelectTablePen(uint8_t penIndex, ColorRef color, int width = 0);

    void SetROP2Cached(int operation);
    void SetBkModeCached(int mode);
    void SetBkColorCached(ColorRef color);
    void SetTextColorCached(ColorRef color);

private:
    friend class SavedDCState;
    struct Selection {
        platform::Brush brush, lockedBrush;
        platform::Pen pen, lockedPen;
        platform::Font font;
        int operation = platform::R2_COPYPEN, backgroundMode = platform::OPAQUE;
        ColorRef backgroundColor = platform::RGB(255, 255, 255), textColor = 0;
    };
    void unlock(Selection &selection);

    platform::DeviceContext context_;
    Selection now_;
};

// Brings the context back to what it was, in its clip and mapping too. These nest.
class SavedDCState {
public:
    explicit SavedDCState(DCState &state);
    ~SavedDCState();
    SavedDCState(const SavedDCState &) = delete;
    SavedDCState &operator=(const SavedDCState &) = delete;

    explicit operator bool() const {
        return level_ != 0;
    } // false: nothing was saved, and nothing may be drawn

private:
    DCState &state_;
    DCState::Selection before_;
    int level_;
};

// The gray of that brightness.
ColorRef ColorToGray(ColorRef color);
// The colour itself, or its gray while pages are printed in black and white.
ColorRef printedColor(ColorRef color);

} // namespace engine
