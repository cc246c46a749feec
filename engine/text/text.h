// The text of a field, open.
//
// What a text is like (its area, indents, alignment) stands in the field's record. Its characters and its
// style runs are records of their own: beside the field, or for a record field in the segment of the page
// that is shown. `Text` ties them together for as long as it lives, and is what every function of the text
// engine takes:
//
//     Text text(call, field);
//     TextReplaceRange(text, {0, text.length()}, "New words");
//
// What holds:
//   - Reading never fails. Lines are laid out when somebody asks for one (lines.h); a change lays out only
//     those that it reaches.
//   - A change happens as a whole or not at all, and leaves a status: 114 for more than 32,000 characters, 16
//     when the page is full, 72 when there is no font.
//   - One text is open at a time. A call that leaves the engine (an event, a script, a save) may do anything,
//     so it is made inside of `outside`, which closes the text meanwhile.
//
// Characters are counted from 0; a position p lies before character p. Lengths are page units.
#pragma once

#include "engine/classes/object_flags.h"
#include "engine/status.h"
#include "engine/text/formats.h"
#include "platform/geometry.h"

#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace engine {

struct TextEdit;
struct TextLines;

struct TextRange {
    int from = 0, to = 0;

    int length() const { return to - from; }
    bool isEmpty() const { return from == to; }
    friend bool operator==(const TextRange &, const TextRange &) = default;
};

inline constexpr int longestFieldText = 32000;

// ---- What the flags of a field's record mean ----

namespace textFlag { // Field::textFlags
inline constexpr uint8_t singleLine = 1, noWrap = 2, list = 4, multipleSelect = 8, comboBox = 0x10,
                         disabled = 0x20, tabs = 0xC0, decimalTabs = 0x40;
}
namespace layoutFlag { // Field::layoutFlags
inline constexpr uint8_t baselines = 1, activated = 2, drawTextDirect = 4, covered = 8, redraw = 0x10,
                         layoutWanted = 0x20, scrollsSideways = 0x80;
}
namespace textAlignment {
inline constexpr uint8_t left = 0, right = 1, center = 2, justify = 3;
}
namespace fieldBorder {
inline constexpr uint8_t rectangle = 0, none = 1, scrolling = 2, shadowed = 3, raised = 4, inset = 5;
}

// StyleRun::flags
namespace runFlag {
inline constexpr uint8_t placeholder = 3, ownColor = 4, object = 8;
}

// Character 1 stands where an object is embedded.
inline constexpr char embeddedCharacter = 1;

// What a field is called for as long as the system runs, wherever its record lies.
struct FieldName {
    StoreFile file;
    uint16_t segment = 0; // of its page or background
    uint32_t id = 0;

    friend auto operator<=>(const FieldName &, const FieldName &) = default;
};
FieldName nameOf(const data::Field &field);

class Text {
public:
    // The field must be locked. A record field has the words that the page of the call gives it.
    Text(CallRecord &call, data::Field &field);
    // The same words in another box (page units), as a report has them. Their lines are laid out for it and
    // forgotten with the object; nobody can edit them there.
    Text(CallRecord &call, data::Field &field, const platform::Rect &box);
    ~Text();
    Text(const Text &) = delete;
    Text &operator=(const Text &) = delete;

    CallRecord &call;

    // ---- Reading ----

    data::Field &field() const { return field_; }
    data::Book &book() const { return *book_; }
    // Caret and selection, when the text has the focus of the instance for which the engine works; else null.
    TextEdit *edit() const { return edit_; }
    // In a box of its own each text breaks its lines: on paper nobody can scroll to what doesn't fit.
    bool is(uint8_t textFlags) const {
        constexpr int unbroken = textFlag::singleLine | textFlag::noWrap;
        return field().textFlags & textFlags & (ownBox_ ? ~unbroken : ~0);
    }
    // One line only, which moves left when it is longer than the field.
    bool scrollsSideways() const {
        return is(textFlag::singleLine) && (field().layoutFlags & layoutFlag::scrollsSideways);
    }
    // A list as its readers use it: whole lines are selected, and there is no caret.
    bool selectsLines() const { return is(textFlag::list) && !isAuthor_; }

    std::string_view characters() const { return {characters_.data(), characters_.size()}; }
    int length() const { return static_cast<int>(characters_.size()); }

    // At least one. A text without a run table is one run in the default format.
    std::span<const data::StyleRun> runs() const { return runs_; }
    int runStart(size_t run) const { return run ? int{runs_[run].start} : 0; }
    int runEnd(size_t run) const { return run + 1 < runs_.size() ? runStart(run + 1) : length(); }
    // The run that holds the character behind a position; at the end of the text the last one.
    size_t runAt(int position) const;

    uint16_t fontOf(const data::StyleRun &run) const;
    data::EmbeddedObject *objectOf(const data::StyleRun &run) const; // null: it is plain text

    std::optional<uint16_t> segment() const; // in which the words lie; nothing: there can't be any
    // A record in that segment, or the field where there can't be any words.
    void *inSegment() const { return segment_ ? segment_ : &field_; }
    const platform::Rect &area() const { return area_; } // inside of the border
    TextLines &lines() const;

    // ---- Changing ----

    // Puts characters in the place of others, with at least one look. The first holds from their start, the
    // starts of the others count from there.
    bool replace(TextRange range, std::string_view added, std::span<const data::StyleRun> styles);
    bool replace(TextRange range, std::string_view added, const data::StyleRun &style) {
        return replace(range, added, std::span(&style, 1));
    }
    bool insert(int position, std::string_view added, const data::StyleRun &style) {
        return replace({position, position}, added, style);
    }
    void erase(TextRange range) { replace(range, {}, plainRun_); } // can't fail
    bool replaceAll(std::string_view characters, std::vector<data::StyleRun> runs);
    // The area, the default format or something else that concerns all lines has changed; the caller lets the
    // field be painted again.
    void layOutAgain();

    // Runs `work` with the text closed. False, with status 66: the text is gone now.
    template<class Work>
    bool outside(Work work) {
        close();
        work();
        return reopen();
    }

private:
    friend class RunList;

    void open();
    void close();
    bool reopen();
    void read();
    data::TextHeader *header();
    bool setLength(int length);
    bool backTo(int length);
    bool storeRuns(std::vector<data::StyleRun> runs, int length);
    size_t runToResize(TextRange range, bool isFilled, const data::StyleRun &style) const;
    void shiftRuns(size_t first, int by);
    void changed(TextRange removed, int inserted);

    struct OwnBox;
    const std::unique_ptr<OwnBox> ownBox_; // null: the text stands in its field
    data::Field &field_;
    ObjRef place_; // of its record
    data::Book *book_ = nullptr;
    void *segment_ = nullptr; // any record in the segment that holds characters and runs; null: there is none
    Near<data::TextHeader> header_{};
    TextEdit *edit_ = nullptr;
    bool isAuthor_ = false;
    platform::Rect area_;
    // As they are stored.
    std::span<char> characters_;
    std::span<data::StyleRun> runs_;
    data::StyleRun plainRun_{0, plainFormat, {}, 0, 0};
    mutable TextLines *lines_ = nullptr; // null: nobody has asked for them yet
};

// ---- What belongs to texts besides ----

// Whether the field wants one, and there is room.
bool hasScrollBar(const data::Field &field);
// Gives back all that belongs to a text, with its header.
void TextHeaderFree(const void *inSegment, Near<data::TextHeader> header);
// Forgets the lines of a field that is deleted, or of all texts on a page or background that is deleted or
// not shown any more.
void TextDropLines(const data::Field &field);
void TextDropLines(StoreFile file, ObjRef layer);
// The resolution at which the book measures its lines has changed.
void RewrapBookText(data::Book &book);
// The book is about to be closed.
void ReleaseBookTexts(data::Book &book);

// How readers have left the texts of a book: scrolled, and with lines selected in lists. A copy in which the
// book goes on takes it over.
struct TextStates;
std::shared_ptr<const TextStates> textStates(Value book);
void keepTextStates(Value book, const TextStates &states);

} // namespace engine
