// The scroll bar of a field: drawn into the page by the engine itself, like the text beside it.
//
// There is one mouse, so one scroll bar at a time is being used. What it does moves the text at once, save
// for the thumb: an outline follows the mouse, and the text goes there when the button is let go.
#pragma once

#include "engine/text/text.h"

namespace engine {

struct PaintRecord;

enum class ScrollPart : int8_t {
    none = -1,
    lineUp = 0,
    lineDown = 1,
    pageUp = 2,
    pageDown = 3,
    thumb = 5,
    dropButton = 100
};

// A combo box has a button in the place of the bar, which opens its list. Page units.
int dropButtonWidth();
int dropButtonHeight();
// So far before the button ends a line that can be typed into, and so far to the right begins its list.
inline constexpr int comboGap = 60;
// What all that takes of the line.
int roomForDropButton(const data::Field &field);

// Points are page units. The first one asks for no text, and costs next to nothing.
bool ScrollBarIsAt(const data::Field &field, platform::Point point);
ScrollPart ScrollBarHitTest(const Text &text, platform::Point point);

// False: the click is the text's.
bool ScrollBarMouseDown(Text &text, platform::Point point);
// These do something only after that. The button is still down: arrows go on, at first slowly for authors.
bool ScrollBarIsTracking(const Text &text);
void ScrollBarMouseMove(Text &text, platform::Point point);
void ScrollBarStillDown(Text &text);
void ScrollBarMouseUp(Text &text, platform::Point point);

void ScrollBarDraw(const Text &text, PaintRecord &paint);

} // namespace engine
