// What has to be painted again after a text has changed.
//
// Changed characters, looks and lines are found by the layout and need no word from anybody. What else
// changes the picture (the selection, scrolling, a list's marks) is told here. Each change damages the
// smallest rectangle that shows it, in all views of the field, and the field then draws what lies inside of
// the clip, nothing else.
//
// Two changes can be shown faster than by drawing, as long as nothing else in the field has been damaged
// meanwhile: then `shortcut` says so. A painter that ignores it is slower, not wrong.
#pragma once

#include "engine/text/text.h"

namespace engine {

struct TextDamage {
    enum class Shortcut : unsigned char {
        none,
        selection, // invert what only one of `selectionBefore` and the present selection holds
        scroll,    // what shows has moved up by `scrolledBy`, or down if that is below 0
    };

    platform::Rect area; // since the last paint; page units
    Shortcut shortcut = Shortcut::none;
    TextRange selectionBefore;
    int scrolledBy = 0;
};

// Lets typed characters be painted that have waited for others.
void TextShowTyped(const Text &text);

// For the painter: takes the damage away.
TextDamage TakeDamage(const Text &text);

void TextDamageRect(const Text &text, platform::Rect rect);
void TextDamageAll(const Text &text);       // with the scroll bar
void TextDamageScrollBar(const Text &text); // if the field has one
void TextDamageLines(const Text &text, int first, int last);
void TextDamageChars(const Text &text, TextRange range);
// The selection has been another one, the first visible line another one.
void TextDamageSelection(const Text &text, TextRange before);
void TextDamageScroll(const Text &text, int lineBefore);

} // namespace engine
