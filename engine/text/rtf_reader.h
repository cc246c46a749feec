// Rich Text Format, as word processors and texts of books write it.
//
// The document comes from anywhere: it is read to its end or to the longest text that a field takes, whatever
// is in it, and the text is changed only after that. Pictures stay behind. Doubly underlined words with
// hidden text behind them are hotwords; the hidden text holds their properties. Other hidden text is left
// out.
#pragma once

#include "engine/text/paragraphs.h"
#include "engine/text/text.h"

#include <string>
#include <string_view>
#include <vector>

namespace engine {

struct RichWords {
    std::string characters;
    // Each counts its format already, and its hotword lies beside the text: releaseRuns gives both back.
    std::vector<data::StyleRun> runs;
    ParagraphLook paragraph; // the first one's; a text has one for all
};
// For the place of a range. Without runs, with a status: there is no room for them.
RichWords ReadRtf(Text &text, TextRange range, std::string_view document);

// The words in the place of a range, whose start also takes over the look of the first paragraph. On failure
// the text stays as it was: status 114 for more than 32,000 characters.
bool TextInsertRtf(Text &text, TextRange range, std::string_view document);

} // namespace engine
