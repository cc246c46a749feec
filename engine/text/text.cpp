/*
 * Opens the text of one field at a time for reading, laying out and changing. Opening finds the
 * segment that holds the words, the field's own or that of the page for a record field, and read()
 * makes spans of the stored characters and runs; they must be read again whenever a block may have
 * moved. Lines are laid out on demand and kept in shared data under the field and the segment of
 * its words, so they outlive the Text. Changes first get their room, then store runs and
 * characters, and end in changed(), which tells the lines and the other followers. Closing brings
 * known lines up to date.
 */
#include "engine/text/text.h"

#include "engine/books/book_file.h"
#include "engine/books/page_geometry.h"
#include "engine/classes/near_arrays.h"
#include "engine/clients/clients.h"
#include "engine/clients/reference_table.h"
#include "engine/display/print_mode.h"
#include "engine/engine_start.h"
#include "engine/text/caret.h"
#include "engine/text/embedded.h"
#include "engine/text/hotwords.h"
#include "engine/text/layout.h"
#include "engine/text/record_texts.h"
#include "engine/text/room.h"
#include "engine/text/runs.h"
#include "engine/text/scroll_bar.h"
#include "platform/machine.h"
#include "utilities/units.h"

#include <algorithm>
#include <cassert>
#include <cstring>
#include <map>

namespace engine {
namespace {

using data::StyleRun, data::StyleRunTable, data::TextChars, data::TextHeader;
using platform::Rect;

// Several windows may show a record field, each with the words of another page.
struct WordsName {
    FieldName field;
    // Without a value for a record field that has no page to take its words from.
    std::optional<uint16_t> segment; // in which the words lie

    // The name of the field is compared first, so the entries of one field lie next to each other
    // in the map, which knownLines needs.
    friend auto operator<=>(const WordsName &, const WordsName &) = default;
};
struct TextData {
    // Entries of a map stay in place when others are added or removed, so Text::lines_ may point
    // at one.
    std::map<WordsName, TextLines> lines; // of the texts that have been laid out
    const Text *open = nullptr;
};
TextData &textData() {
    return platform::shared<TextData>();
}

// Those of a field on all pages.
auto knownLines(const data::Field &field) {
    const FieldName name = nameOf(field);
    std::map<WordsName, TextLines> &lines = textData().lines;
    // No segment sorts before segment 0, and UINT16_MAX is the highest there can be: these two
    // bounds enclose the words of the field on whatever page.
    return std::ranges::subrange(lines.lower_bound({name, std::nullopt}),
                                 lines.upper_bound({name, UINT16_MAX}));
}

// Uses a call record of its own, so that the status of the call under way stays as it is.
uint16_t segmentOf(const void *record) {
    CallRecord own;
    return OBJOPTOOH(own, record).segment;
}

// The inside of the border, and of the scroll bar when there is room for one.
Rect textArea(const data::Field &field) {
    const Rect all = onPage(field.bounds);
    const auto inset = [&](int pixels, int moreRight = 0, int moreBelow = 0) {
        const int across = pixelsAcross(pixels), down = pixelsDown(pixels);
        return Rect{all.left + across, all.top + down, all.right - across - moreRight,
                    all.bottom - down - moreBelow};
    };
    // Comes before the border styles: a combo box gets one pixel and the room for its button,
    // whatever its border.
    if (field.textFlags & textFlag::comboBox) return inset(1, roomForDropButton(field));
    switch (field.borderStyle) {
    case fieldBorder::none: return all;
    case fieldBorder::raised:
    case fieldBorder::inset: return inset(2);
    case fieldBorder::shadowed:
        // The shadow takes no more than a quarter of the width and height, so a small field keeps
        // most of its room for the text.
        return inset(1, std::min(all.width() / 4, utilities::FMCXTTOPXT(4)),
                     std::min(all.height() / 4, utilities::FMCYTTOPYT(4)));
    case fieldBorder::scrolling:
        // inset already takes one pixel off the right side. With that pixel subtracted here,
        // exactly the width of the scroll bar is lost there.
        return inset(1, hasScrollBar(field) ? displayMetrics().scrollBarWidth - pixelsAcross(1) : 0);
    default: return inset(1);
    }
}

} // namespace

// ---- Opening and closing ----

struct Text::OwnBox {
    // Replaces the area of the field while this Text is open. The lines are kept here, apart from
    // the shared ones, and go away with the box.
    platform::Rect area;
    uint16_t topLine; // of the field, whose text shows from its start here
    TextLines lines = {};
};

Text::Text(CallRecord &call, data::Field &field) : call(call), field_(field) {
    call.status = 0;
    open();
}

// The field's topLine is copied into the box before open() sets it to 0; close() puts it back. The
// box has to exist by then, as open() looks for it.
Text::Text(CallRecord &call, data::Field &field, const platform::Rect &box)
    : call(call), ownBox_(std::make_unique<OwnBox>(OwnBox{box, field.topLine})), field_(field) {
    call.status = 0;
    open();
}

// Does nothing more if the text was closed by hand before, since close() returns unless this is
// the open one.
Text::~Text() {
    close();
}

// Fills the members anew on each opening. The words are read before any lines are looked up; lines
// that nobody has asked for yet aren't laid out here.
void Text::open() {
    assert(!textData().open && "One text is open at a time.");
    textData().open = this;
    CallRecord own;
    // Kept so that reopen() can check whether the field is still in its place.
    place_ = OBJOPTOOH(own, &field_);
    {
        const ScreenConversions asOnScreen;
        area_ = textArea(field_);
    }
    book_ = bookOfObject(&field_)->record.get();

    const Context &now = context();
    // An ordinary field has its words in its own segment. Those of a record field lie with the
    // page that is shown, so the same field gives other words on another page.
    if (classOf(&field_) != data::RecordField::classId) {
        segment_ = &field_;
        header_ = field_.text;
    } else if (Layer *const page = now.onBackground ? nullptr : now.page) {
        if (!page->background->undoableRemovals) // a field that comes back wants its words again
            PageRecordTextsSync(*page->page(), *page->background->asBackground());
        segment_ = page->record;
        header_ = recordText(*page->page(), field_.id);
        const auto *const words = nearRecord(segment_, Near<data::RecordTextHeader>(header_.offset));
        field_.topLine = words && !is(textFlag::singleLine) ? uint16_t{words->topLine} : uint16_t{0};
    } else {
        // At the background, or without a page, the text is empty and header() refuses any change.
        segment_ = nullptr;
        header_ = {};
    }
    read();

    // A text in a box of its own shows from its start, and leaves the shared lines and the caret
    // alone.
    if (ownBox_) {
        area_ = ownBox_->area;
        field_.topLine = 0;
        lines_ = &ownBox_->lines;
        return;
    }
    const auto known = textData().lines.find({nameOf(field_), segment()});
    if (known != textData().lines.end()) lines_ = &known->second;
    // For a record field the place in the known lines goes before the one stored with the page,
    // which was set above.
    if (lines_ && segment_ != &field_) field_.topLine = static_cast<uint16_t>(lines_->topLine);
    // Somebody may look at the words of another page: the caret is left alone then.
    edit_ = now.instance ? editOf(*now.instance, field_) : nullptr;
    // The first text opened with this caret settles which words it belongs to; with other words it
    // isn't used.
    if (edit_ && !edit_->segment) edit_->segment = segment();
    if (edit_ && edit_->segment != segment()) edit_ = nullptr;
    isAuthor_ = now.instance && now.instance->isAuthor;
}

void Text::close() {
    // Makes a second call harmless, and keeps a closed Text from closing the one that was opened
    // after it.
    if (textData().open != this) return;
    if (ownBox_) {
        field_.topLine = ownBox_->topLine;
        textData().open = nullptr;
        return;
    }
    // Whoever has seen the text wants to see what has become of it: its damage is found by laying it out.
    if (lines_) lines(), followLayout(*this), lines_->topLine = field_.topLine;
    lines_ = nullptr;
    textData().open = nullptr;
}

// For a text that was closed in between: if the field no longer lies at its old address, or
// belongs to no book, the call fails and the text stays closed. It must not be open, or open()
// asserts.
bool Text::reopen() {
    const std::byte *const there = nearRecord(&field_, place_.offset, sizeof(data::Field));
    if (there != reinterpret_cast<std::byte *>(&field_) || !bookOfObject(&field_))
        return fail(call, status::objectNotFound);
    open();
    return true;
}

// The spans point straight into the segment, so they hold only until a block is moved or resized.
// After this runs_ has at least one run, which runAt relies on.
void Text::read() {
    const TextHeader *const header = header_ ? nearRecord(segment_, header_) : nullptr;
    const auto all = [&]<class Item, class Record>(std::type_identity<Item>, Near<Record> block) {
        const Record *const record = block ? nearRecord(segment_, block) : nullptr;
        CallRecord own;
        return record ? itemsOf<Item>(own, segment_, block, record->count, sizeof *record)
                      : std::span<Item>();
    };
    characters_ = all(std::type_identity<char>(), header ? header->characters : Near<TextChars>());
    runs_ = all(std::type_identity<StyleRun>(), header ? header->runs : Near<StyleRunTable>());

    // The words of a text with damaged runs can still be read.
    bool isSound = !runs_.empty();
    // Starts must not go down or lie behind the last character. Otherwise the whole table is set
    // aside and the text is treated as one plain run.
    for (size_t run = 1; run < runs_.size(); ++run)
        isSound &= runStart(run - 1) <= runStart(run) && runStart(run) <= length();
    if (!isSound) runs_ = {&plainRun_, 1};
}

// Creates the entry in the shared map at the first call and lays the lines out at each. A Text
// whose lines nobody asks for costs no layout.
TextLines &Text::lines() const {
    if (!lines_) {
        const auto [known, isNew] = textData().lines.try_emplace({nameOf(field_), segment()});
        lines_ = &known->second;
        // A page that comes back shows its texts from the start; those of record fields keep their place.
        if (isNew && segment_ == &field_) field_.topLine = 0;
        if (isNew) TextMeasureObjects(*this);
    }
    // The flag belongs to the field, but its lines are kept for each page that was shown. As it is
    // cleared only once, all of them have to be told now.
    if (field().layoutFlags & layoutFlag::layoutWanted) {
        field().layoutFlags &= static_cast<uint8_t>(~layoutFlag::layoutWanted);
        for (auto &[words, known] : knownLines(field_)) known.layOutAgain();
    }
    TextLayoutLines(*this, *lines_);
    return *lines_;
}

FieldName nameOf(const data::Field &field) {
    return {OBJGETFILE(&field), segmentOf(&field), field.id};
}

// A field that is narrower than the bar or lower than an arrow goes without, even if its border
// asks for one.
bool hasScrollBar(const data::Field &field) {
    const PageRect bounds = onPage(field.bounds);
    return field.borderStyle == fieldBorder::scrolling && bounds.width() >= displayMetrics().scrollBarWidth &&
           bounds.height() >= displayMetrics().scrollArrowHeight;
}

// No Text with lines of this field may be open: its lines_ would point at an erased entry.
void TextDropLines(const data::Field &field) {
    const auto known = knownLines(field);
    textData().lines.erase(known.begin(), known.end());
}

void TextDropLines(StoreFile file, ObjRef layer) {
    std::erase_if(textData().lines, [&](const auto &each) {
        const WordsName &words = each.first;
        // Either the words lie in this layer, or the field does while its words are on pages.
        // Lines of both kinds go.
        return words.field.file == file &&
               (words.segment == layer.segment || words.field.segment == layer.segment);
    });
}

void TextsAreSeen(const BookFile &book) {
    for (auto &[words, known] : textData().lines)
        if (words.field.file == book.file) known.areSeen();
}

void RewrapBookText(data::Book &book) {
    // Fonts come first, as the lines are laid out with their measures. The lines are only marked
    // here; the work is done when they are next asked for.
    FontRemeasureBook(book);
    const StoreFile file = OBJGETFILE(&book);
    for (auto &[words, known] : textData().lines)
        if (words.field.file == file) known.layOutAgain();
}

void ReleaseBookTexts(data::Book &book) {
    ReleaseBookFonts(book);
    std::erase_if(textData().lines,
                  [file = OBJGETFILE(&book)](const auto &each) { return each.first.field.file == file; });
}

struct TextStates {
    std::map<WordsName, TextLines> texts;
};

std::shared_ptr<const TextStates> textStates(Value book) {
    const auto states = std::make_shared<TextStates>();
    const BookFile *const file = bookBehind(book);
    // Takes the selection and the place, not the lines: these are laid out again for the copy. For
    // a value that isn't a book the result is empty, but not null.
    for (const auto &[words, known] : textData().lines)
        if (file && words.field.file == file->file)
            states->texts[words] = {.selected = known.selected,
                                    .topLine = known.topLine,
                                    .firstCharacter = known.firstCharacter,
                                    .roomBehind = known.roomBehind};
    return states;
}

void keepTextStates(Value book, const TextStates &states) {
    const BookFile *const copy = bookBehind(book);
    if (!copy) return;
    for (const auto &[words, lines] : states.texts) {
        WordsName there = words; // the segments of the copy have the same numbers
        there.field.file = copy->file;
        // Replaces whatever was known under that name, so no Text may be open with lines of the
        // copy that it relies on.
        textData().lines.insert_or_assign(there, lines);
    }
}

// The runs name formats, objects and hotwords, so these are released while the table can still be
// read. Then the table, the characters and the header go, in this order, since the header holds
// the way to the other two.
void TextHeaderFree(const void *inSegment, Near<TextHeader> header) {
    const TextHeader *const text = header ? nearRecord(inSegment, header) : nullptr;
    if (!text) return;
    CallRecord own;
    data::Book &book = *bookOfObject(inSegment)->record;
    if (const StyleRunTable *const table = text->runs ? nearRecord(inSegment, text->runs) : nullptr) {
        const auto runs = itemsOf<StyleRun>(own, inSegment, text->runs, table->count, sizeof *table);
        // One reference for each run, as storeRuns has added them.
        for (const StyleRun &run : runs) FormatRelease(book, run.format);
        freeObjects(inSegment, runs, {});
        freeHotwords(inSegment, std::vector(runs.begin(), runs.end()), {});
        OBJFREENEAR(own, inSegment, text->runs);
    }
    if (text->characters) OBJFREENEAR(own, inSegment, text->characters);
    OBJFREENEAR(own, inSegment, header);
}

// ---- Reading ----

std::optional<uint16_t> Text::segment() const {
    return segment_ ? std::optional(segmentOf(segment_)) : std::nullopt;
}

// The search starts at the second run, so the answer is at least 0. With runs that start at 0, 5
// and 9, position 4 gives run 0, position 5 gives run 1, and anything from 9 on gives run 2.
size_t Text::runAt(int position) const {
    const auto behind = std::upper_bound(runs_.begin() + 1, runs_.end(), position,
                                         [](int before, const StyleRun &run) { return before < run.start; });
    return static_cast<size_t>(behind - runs_.begin()) - 1;
}

uint16_t Text::fontOf(const StyleRun &run) const {
    const data::Stored<uint16_t> &format = run.format == plainFormat ? field().defaultFormat : run.format;
    return FormatFontIndex(book(), format);
}

// Only in a run with the object flag is `value` the offset of an object, counted in the segment of
// the words.
data::EmbeddedObject *Text::objectOf(const StyleRun &run) const {
    if (!(run.flags & runFlag::object)) return nullptr;
    return nearRecord(segment_, Near<data::EmbeddedObject>(static_cast<uint16_t>(run.value)));
}

// ---- Changing ----

// Blocks of characters and runs know how many items they have room for, and are a byte larger than that. What
// is cut off is cleared, or it would be saved; and a page gets room back that nobody will need soon.
template<class Item, class Record>
static bool setCount(CallRecord &call, const void *segment, Near<Record> &block, size_t count, size_t step) {
    Record *record = block ? nearRecord(segment, block) : nullptr;
    // An empty text or a table without runs has no block at all.
    if (count == 0) {
        CallRecord own;
        if (record) OBJFREENEAR(own, segment, block);
        block = {};
        return true;
    }
    const auto sizeFor = [](size_t items) {
        return static_cast<uint32_t>(sizeof(Record) + items * sizeof(Item) + 1);
    };
    constexpr size_t roomToSpare = 64;
    // For 60 items a block with room for more than 184 is made smaller; for 70 the border lies at
    // 204.
    const bool hasTooMuch = record && record->capacity > 2 * count + roomToSpare;
    // The old count is believed only if the block is really that long, or the clearing would run
    // over what lies behind it.
    if (record && record->count > count && nearRecord(segment, block.offset, sizeFor(record->count)))
        std::memset(reinterpret_cast<std::byte *>(record + 1) + count * sizeof(Item), 0,
                    (record->count - count) * sizeof(Item));
    // A damaged block may say that it has more room than there is.
    if (!record || record->capacity < count || hasTooMuch ||
        !nearRecord(segment, block.offset, sizeFor(count))) {
        // With room to grow, or else just what is needed.
        const auto resize = [&](size_t capacity) {
            const Near<void> resized = record ? OBJREALLOCNEAR(call, segment, block, sizeFor(capacity))
                                              : OBJNEWNEAR(call, segment, sizeFor(capacity));
            if (resized) block.offset = resized.offset;
            // If the record is too large to grow, MoveTextsForRoom gets a try before this counts
            // as a failure.
            return resized || (call.status == status::recordTooLarge &&
                               MoveTextsForRoom(call, segment, block.offset, sizeFor(capacity)));
        };
        // A new block gets exactly what it needs, a known one is rounded up: 40 characters with a
        // step of 32 make room for 64. If there is no room for that, the bare count is tried.
        size_t capacity = record ? (count + step - 1) / step * step : count;
        if (!resize(capacity) && (capacity == count || !resize(capacity = count))) return false;
        // The block may lie elsewhere after resizing, so the old pointer must not be used any
        // more.
        record = nearRecord(segment, block);
        record->capacity = static_cast<uint16_t>(capacity);
    }
    record->count = static_cast<uint16_t>(count);
    OBJTOUCH(record);
    return true;
}

TextHeader *Text::header() {
    // At the background a record field has no words.
    if (!segment_) return fail(call, status::notAllowedNow), nullptr;
    // The header is made when something is first stored. That of a record field joins the list of
    // its page, that of an ordinary field is entered in the field. Without room the result is
    // null, with the reason in the call.
    if (!header_ && segment_ != &field_) {
        header_ = RecordTextListAdd(call, *static_cast<data::Page *>(segment_), field_.id);
    } else if (!header_) {
        header_ = Near<TextHeader>(OBJNEWNEAR(call, segment_, sizeof(TextHeader)).offset);
        field_.text = header_;
        OBJTOUCH(&field_);
    }
    return header_ ? nearRecord(segment_, header_) : nullptr;
}

// Only makes or takes away room at the end; what new characters say is up to the caller. The spans
// are read again, as the block may have moved.
bool Text::setLength(int length) {
    TextHeader *const blocks = header();
    if (!blocks || !setCount<char>(call, segment_, blocks->characters, static_cast<size_t>(length), 32))
        return false;
    read();
    return true;
}

// After a failure, whose reason stays.
bool Text::backTo(int length) {
    // Going back runs through the same call record and could replace the status, so the first
    // reason is put aside and set again.
    const uint8_t reason = call.status;
    setLength(length);
    return fail(call, reason);
}

// Changes nothing when it fails: the hotwords are listed again as they were, and the old table
// stays. `length` is the length the text will have, which may differ from the present one.
bool Text::storeRuns(std::vector<StyleRun> runs, int length) {
    // Empty runs go, neighbours that look alike become one, and a single plain one needs no table.
    for (size_t run = runs.size(); run-- > 0;) {
        // Going backwards, the end comes from a run that has already been found to stay. With
        // starts 0, 4, 4 and a length of 10, the last run stays, the middle one is empty and goes,
        // and the first ends at 4.
        const int end = run + 1 < runs.size() ? int{runs[run + 1].start} : length;
        if (runs[run].start >= end) runs.erase(runs.begin() + static_cast<ptrdiff_t>(run));
    }
    runs.erase(std::unique(runs.begin(), runs.end(), sameLook), runs.end());
    if (runs.size() == 1 && sameLook(runs[0], plainRun_)) runs.clear();

    // A copy, since runs_ points into the table that is about to be moved and overwritten, and the
    // old runs are needed afterwards to release what they held.
    const std::vector<StyleRun> before(runs_.begin(), runs_.end());
    TextHeader *const blocks = header();
    if (!blocks || !listHotwords(call, field_, runs)) return false;
    // In proportion: each move leaves a hole, in which hotwords settle down.
    if (!setCount<StyleRun>(call, segment_, blocks->runs, runs.size(), runs.size() / 4 + 1)) {
        CallRecord own;
        listHotwords(own, field_, before);
        return false;
    }
    if (!runs.empty()) std::ranges::copy(runs, nearRecord(segment_, blocks->runs)->runs(runs.size()).begin());
    // Most of a long text looks as before.
    const size_t most = std::min(before.size(), runs.size());
    // Formats A, B, C that become A, D, C have one run in common at each end, so only D gets a
    // reference and only B loses one. The two ends must not overlap in the shorter list, hence the
    // sum in the second loop.
    size_t first = 0, last = 0;
    while (first < most && before[first].format == runs[first].format) ++first;
    while (first + last < most &&
           before.end()[-1 - ptrdiff_t(last)].format == runs.end()[-1 - ptrdiff_t(last)].format)
        ++last;
    const auto between = [&](const std::vector<StyleRun> &all) {
        return std::span(all).subspan(first, all.size() - first - last);
    };
    // New references come before old ones go: a format in both lists would otherwise be without
    // any for a moment.
    for (const StyleRun &run : between(runs)) FormatAddRef(book(), run.format);
    for (const StyleRun &run : between(before)) FormatRelease(book(), run.format);
    freeObjects(segment_, before, runs);
    freeHotwords(segment_, before, runs);
    read();
    return true;
}

// Writes straight into the stored table. `first` may lie behind the last run; nothing is moved
// then, as with a text that has no table.
void Text::shiftRuns(size_t first, int by) {
    for (StyleRun &run : runs_.subspan(std::min(first, runs_.size())))
        run.start = static_cast<uint16_t>(run.start + by);
}

void Text::changed(TextRange removed, int inserted) {
    if (lines_) {
        // When all of it is new, nothing leads back to where an older one showed, as before "Please wait".
        if (inserted == length()) lines_->areSeen();
        // Runs and characters must be in their new state by now, while `removed` counts in the old
        // text.
        linesChanged(*lines_, removed, inserted);
    }
    followChange(*this, removed, inserted);
    OBJTOUCH(segment_);
}

// The run that only becomes longer or shorter when a range is replaced; the number of runs when they must be
// cut.
size_t Text::runToResize(TextRange range, bool isFilled, const StyleRun &style) const {
    // An empty range belongs to the run of the letter before it, so what is typed at a border
    // continues that one if it looks the same.
    const size_t run = runAt(range.isEmpty() ? std::max(range.from - 1, 0) : range.from), next = run + 1;
    const bool staysThere = range.to <= runEnd(run);
    // Text put in must look like its run. A mere deletion must leave at least one letter of the
    // run, or an empty one would stay in the table.
    if (staysThere && (isFilled ? sameLook(runs_[run], style) : range.length() < runEnd(run) - runStart(run)))
        return run;
    // Something that looks like the run behind the border goes to that run: its start stays, and
    // only the runs after it move.
    const bool isBorder = range.isEmpty() && next < runs_.size() && runStart(next) == range.from;
    return isBorder && sameLook(runs_[next], style) ? next : runs_.size();
}

// `styles` needs at least one run even for a mere deletion, as the first is looked at. `added`
// must not point into this text, whose characters are moved before it is copied.
bool Text::replace(TextRange range, std::string_view added, std::span<const StyleRun> styles) {
    if (range.isEmpty() && added.empty()) return true;
    const int before = length(), count = static_cast<int>(added.size()),
              after = before - range.length() + count;
    if (after > longestFieldText) return fail(call, status::textTooLong);
    const size_t resized = styles.size() > 1 ? runs_.size() : runToResize(range, count > 0, styles[0]);
    const bool isCut = resized == runs_.size();
    std::vector<StyleRun> runs;
    // Worked out before any room is made, while length and runs still describe the old text.
    if (isCut) runs = RunList(*this).replaced(range, count, styles);

    // Only these two can fail: there is no room. Nothing has changed by then.
    if (after > before && !setLength(after)) return false;
    if (!isCut) {
        shiftRuns(resized + 1, after - before);
    } else if (!storeRuns(std::move(runs), after)) {
        return backTo(before);
    }
    // Taken only now, as the blocks may have moved above. Replacing the first 3 of 7 characters by
    // one moves the last 4 from 3 to 1, and the length becomes 5.
    char *const at = characters_.data() + range.from;
    std::memmove(at + count, at + range.length(), static_cast<size_t>(before - range.to));
    std::ranges::copy(added, at);
    // Growing comes first and shrinking last, so no run starts behind the end in between, which
    // read() would take for damage.
    if (after < before) setLength(after);
    changed(range, count);
    return true;
}

bool Text::replaceAll(std::string_view characters, std::vector<StyleRun> runs) {
    const int before = length(), after = static_cast<int>(characters.size());
    // The same order as in replace: room first, then the runs, and only when both are there the
    // characters, so that a failure leaves the old text.
    if (after > before && !setLength(after)) return false;
    if (!storeRuns(std::move(runs), after)) return backTo(before);
    std::ranges::copy(characters, characters_.begin());
    setLength(after);
    changed({0, before}, after);
    return true;
}

// Keeps the place with the words on the page. An ordinary field has its own topLine, and without
// words there is nowhere to write it.
void Text::keepTopLine(int line) {
    if (!header_ || segment_ == &field_) return;
    if (auto *const words = nearRecord(segment_, Near<data::RecordTextHeader>(header_.offset)))
        words->topLine = static_cast<uint16_t>(line);
}

// Leaves only a mark in the field; lines() passes it on to the lines of the field when it is next
// called.
void Text::layOutAgain() {
    field().layoutFlags |= layoutFlag::layoutWanted;
    OBJTOUCH(&field_);
}

} // namespace engine
