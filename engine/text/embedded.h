// Pictures in texts: cursors, bitmaps and icons of the book, each in the place of one character.
//
// Such a character is a run of its own, which names a block that lies beside the runs. Whoever makes a run
// makes the block; when the text has taken the run, the block goes with it.
#pragma once

#include "engine/resources/resources.h"
#include "engine/text/text.h"

namespace engine {

// None: a letter stands there.
ResourceReference TextObjectAt(const Text &text, int position);
// In the place of a range, which may be empty.
bool TextInsertObject(Text &text, TextRange range, const KeptResource &resource);

// ---- Runs ----

// Makes a run hold a picture, and counts the use. False, with a status: the run is as it was.
bool EmbedCreate(CallRecord &call, const void *inSegment, data::StyleRun &run, const KeptResource &resource,
                 NewResources &made);
ResourceReference objectIn(const void *inSegment, const data::StyleRun &run); // none: it holds letters
// Those of some runs that are not among others.
void freeObjects(const void *inSegment, std::span<const data::StyleRun> before,
                 std::span<const data::StyleRun> after);

// Pictures may have been replaced since the text was laid out last.
void TextMeasureObjects(const Text &text);
// One has been. True: it stands in this text, which shows that.
bool TextObjectChanged(Text &text, uint16_t type, uint16_t stored);

} // namespace engine
