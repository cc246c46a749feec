// What a document in Rich Text Format holds for a text of a book: words, looks, pictures.
//
// Each step of reading takes at least one character from it. So it ends, whatever is in there; at the latest
// with one character more than a text can have.
#pragma once

#include "engine/text/paragraphs.h"
#include "engine/text/rtf/letter_sets.h"
#include "engine/text/rtf/pictures.h"
#include "engine/text/text.h"

#include <cstdlib>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace engine {

// Sizes in documents are whole points; those of fonts may be odd, to fit the screen.
inline int wholePoints(const FontDescription &font) {
    return (std::abs(int{font.height}) + 10) / 20;
}

struct RtfLetters {
    static constexpr int ofField = -1; // for which the document has nothing

    int font = ofField; // its number in the document
    int16_t points = ofField;
    uint8_t style = 0;
    bool isMarked = false, isHidden = false;
    std::optional<uint32_t> color = {};

    friend bool operator==(const RtfLetters &, const RtfLetters &) = default;
};

struct RtfDocument {
    struct Run {
        int start = 0;
        RtfLetters letters;
        std::optional<KeptResource> picture = {}; // in the place of a letter
    };
    // Words that are to be one, with the hidden text behind them.
    struct MarkedWords {
        TextRange range;
        std::string properties;
    };
    struct Font {
        std::string face;
        uint8_t family = 0;
        const RtfLetterSet *letters = nullptr; // of its escaped characters; null: those of the system
    };

    std::string characters;
    std::vector<Run> runs;
    std::vector<MarkedWords> hotwords;
    std::unordered_map<int, Font> fonts;
    ParagraphLook paragraph; // the first one's
};
// For a field whose letters look like `plain`.
RtfDocument ReadRtfDocument(const data::Field &field, const FontDescription &plain, std::string_view document,
                            RtfBooks books);

} // namespace engine
