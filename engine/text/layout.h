// Breaking a text into lines. `Text::lines` asks for it; nobody else has to.
#pragma once

#include "engine/text/lines.h"

namespace engine {

// The characters of a range have been replaced by so many others. Lines behind them move along.
void linesChanged(TextLines &lines, TextRange removed, int inserted);
// Lays out what is stale, and damages what looks different now.
void TextLayoutLines(const Text &text, TextLines &lines);

} // namespace engine
