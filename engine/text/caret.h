// Where somebody is in the text that has the focus: caret and selection.
//
// The field that gets the focus puts a TextEdit into the instance, and takes it away when the focus leaves
// (text_focus.h). An open text of that field then has it as `Text::edit`. It follows every change of the
// text, whoever makes it. The caret never stands between the two characters of a line break.
#pragma once

#include "engine/text/lines.h"

#include <memory>
#include <optional>

namespace engine {

struct GoingHotwords; // hotwords.h
struct Instance;

// How characters look: in the default format and colour of the text, as far as nothing is said.
struct TextLook {
    std::optional<FontDescription> font;
    std::optional<uint32_t> color;
    Near<data::Hotword> hotword{}; // to which they belong
};

struct TextEdit {
    // Of the focus, as CDBSETFOCUS sets it.
    static constexpr uint16_t unseen = 0, edited = 2; // the selection does not show; there is a caret
    FieldName field;                                  // whose text it is
    std::optional<uint16_t> segment; // of the words: those of a record field are different on each page

    uint16_t mode = edited;
    int anchor = 0, caret = 0;      // the selection lies between them
    int line = 0;                   // of the caret, or the line of a list that the keys start from
    std::optional<int> goalX;       // where up and down aim at, while they follow each other
    std::optional<TextLook> typing; // of the next typed character; nothing: that of the one before the caret
    std::weak_ptr<const void> typingStep; // what is typed belongs to this undo step, while it lives
    platform::Rect box;                   // of the caret, page units; empty while it is not to be seen

    // While the mouse button is down.
    enum class Drag : uint8_t { none, characters, words } drag = Drag::none;
    TextRange dragWord;    // picked by a double click
    platform::Point mouse; // where it was last
    // Typed characters that are painted together with the next ones, which wait already.
    int unpainted = 0;
    platform::Rect unpaintedArea;
    std::shared_ptr<GoingHotwords> going; // that the running command would take away

    TextRange selection() const { return {std::min(anchor, caret), std::max(anchor, caret)}; }
};

// That of an instance, when this field has its focus; else null.
TextEdit *editOf(const Instance &instance, const data::Field &field);
// All who are in a text follow its changes; `Text` sees to it.
void followChange(const Text &text, TextRange removed, int inserted);
void followLayout(const Text &text);
// In a list: selects its characters up to where the next one begins, also those that a narrow field cuts off.
void coverLine(const Text &text, TextEdit &edit);

// ---- Moving it ----

// To a position, on the line that begins there unless another one is given. The selection is kept at its
// other end, or goes. The text scrolls until the caret can be seen.
struct CaretMove {
    bool extend = false;
    std::optional<int> line;
    bool keepGoal = false;
};
void CaretPlace(Text &text, int position, CaretMove how = {});
// -1 for both: what is selected no longer is.
void TextSetSelection(Text &text, int caret, int anchor);

// A position that is not between the two characters of a line break: the one before, or behind it.
int wholePosition(const Text &text, int position, bool behind = false);
// The same, but not in the part of a line that is cut off either, where nobody would see what the keys do.
int shownPosition(const Text &text, int position, bool behind = false);

// A position, and the line on which it is meant.
struct TextPoint {
    int position = 0, line = 0;
};
TextPoint TextPointAt(const Text &text, platform::Point point);
platform::Rect CaretRect(const Text &text, const TextEdit &edit);

// ---- By lines of text, which end at line breaks (ranges.h) ----

// What is selected, as clients ask for it.
struct SelectionInfo {
    uint16_t from = 0, to = 0;            // without the line break at the end of a line of a list
    uint16_t firstLine = 0, lastLine = 0; // that hold them, counted from 1
    uint16_t touchesHotword = 0;          // 1: it does
    friend bool operator==(const SelectionInfo &, const SelectionInfo &) = default;
};
SelectionInfo TextSelectionInfo(const Text &text);

// A line, counted from 1, and how many characters of it lie before the place.
struct TextLinePlace {
    int line = 1, offset = 0;
};
TextLinePlace TextLineOfSelection(const Text &text); // of its start
// An offset of one more than the line is long is the start of the next one, and below the last line is the
// end of the text. False, with status 56: the line is shorter.
bool CaretToTextLine(Text &text, TextLinePlace place);

// ---- Words ----

// As the mouse picks them: letters, digits and a few signs; any other character is a word of its own.
bool IsWordBreakChar(unsigned char character);
TextRange WordAt(const Text &text, int position);
// As the keys step over them: whatever stands between blanks.
int WordBefore(const Text &text, int position);
int WordAfter(const Text &text, int position);

} // namespace engine
