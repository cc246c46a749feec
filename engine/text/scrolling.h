// Which part of a text its field shows.
//
// Texts of several lines move up and down by whole lines: Field::topLine is the first visible one. A text of
// one line may move to the left instead, by whole letters. The caret stays where it is in the text.
//
//   - A text that fits is shown whole, and behind the end of a longer one no more than a quarter of the field
//     stays free.
//   - Whatever has to be seen comes into view by the least move: the caret after each key, and what is
//     selected or found.
//   - Only the scroll bar, Page Down and scripts scroll further. Their place holds until there is more room
//     behind the end than before.
//
// Changes count together when they are shown, not one by one: a script that takes the first line away and
// adds one at the end leaves that in view.
#pragma once

#include "engine/text/lines.h"

namespace engine {

// For the layout: the first line, or the first character of a text that moves sideways.
int FirstToShow(const Text &text, TextLines &lines);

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
// Of more characters than fit, the first ones are seen.
void ScrollToShow(Text &text, TextRange range);
void ScrollToCaret(Text &text);

} // namespace engine
