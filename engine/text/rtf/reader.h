// Rich Text Format, as word processors and texts of books write it.
//
// The document comes from anywhere: it is read to its end or to the longest text that a field takes, whatever
// is in it, and the text is changed only after that. Pictures stay behind. Doubly underlined words with
// hidden text behind them are hotwords; the hidden text holds their properties. Other hidden text is left
// out.
#pragma once

#include "engine/resources/resources.h"
#include "engine/text/paragraphs.h"
#include "engine/text/rtf/pictures.h"
#include "engine/text/text.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

struct RichWords {
    std::string characters;
    // Each counts its format already, and its hotword lies beside the text: releaseRuns gives both back.
    std::vector<data::StyleRun> runs;
    // A text has one look for all its paragraphs: that of the first one, for words that come to its start.
    std::optional<ParagraphLook> paragraph;
    NewResources pictures;
};
// For the place of a range. Without runs, with a status: there is no room for them. The text is closed while
// books are opened.
RichWords ReadRtf(Text &text, TextRange range, std::string_view document, RtfBooks books);

// All of the text. On failure it stays as it was: status 114 for more than 32,000 characters.
bool TextInsertRtf(Text &text, std::string_view document);

} // namespace engine
