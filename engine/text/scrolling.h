// Which part of a text its field shows.
//
// Texts of several lines move up and down by whole lines: Field::topLine is the first visible one. A text of
// one line may move to the left instead. The caret stays where it is in the text.
#pragma once

#include "engine/text/text.h"

namespace engine {

// What the scroll bar does. False: there is nothing more to see in that direction. Holding a key or a button
// down beeps only once then.
bool ScrollLineDown(Text &text);
bool ScrollLineUp(Text &text);
bool ScrollPageDown(Text &text); // the first line that doesn't fit completely comes to the top
bool ScrollPageUp(Text &text);

// A key or button that is held down beeps once, at the first step that leads nowhere: whoever hears of the
// press allows it, and who beeps takes the permission away.
void allowBeep();
bool takeBeep();

// Shows a line at the top, or as far up as the text allows.
void ScrollToLine(Text &text, int line);
// Does the least that brings the caret into view. When it is far below, it comes to the top; if there is room
// for all that is selected, that does.
void ScrollToCaret(Text &text);

// Moves a text of one line so that a position has so many eighths of the field to its left.
void ScrollSideways(Text &text, int position, int eighths);

} // namespace engine
