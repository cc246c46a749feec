// What scripts and the engine may ask and set about a field and its text.
#include "engine/books/book_file.h"
#include "engine/classes/class_table.h"
#include "engine/editing/focus.h"
#include "engine/objects/fields.h"
#include "engine/objects/font_properties.h"
#include "engine/objects/object_list.h"
#include "engine/objects/page_object.h"
#include "engine/resources/resource_values.h"
#include "engine/text/embedded.h"
#include "engine/text/hotwords.h"
#include "engine/text/lines.h"
#include "engine/text/lists.h"
#include "engine/text/paragraphs.h"
#include "engine/text/ranges.h"
#include "engine/text/rtf/reader.h"
#include "engine/text/rtf/writer.h"
#include "engine/text/scroll_bar.h"
#include "engine/text/scrolling.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"

namespace engine {
namespace {

using data::Field;

// All lines are laid out again, and the whole field is painted.
uint8_t layOut(Field &field) {
    // Only marks the field; nothing is measured here. Setters return this value to tell what has
    // to be brought up to date.
    field.layoutFlags |= layoutFlag::layoutWanted;
    return change::picture;
}

template<auto member>
uint8_t setAndLayOut(Field &field, int16_t value) {
    field.*member = value;
    return layOut(field);
}
// A setting of one byte that ends at `last`.
template<auto member, int last>
uint8_t setChoice(FieldRequest field, uint16_t value) {
    // Tested before the assignment, so a refused value leaves the field untouched. For the
    // spacing, with `last` at 2, the values 0, 1 and 2 are taken and 3 fails.
    if (value > last) return field.fail(status::valueNotAllowed);
    (*field).*member = static_cast<uint8_t>(value);
    return layOut(*field);
}

// ---- What kind of field it is ----

namespace fieldType { // keywords
// fieldtype gives these numbers and setFieldtype takes them. The record itself holds only flags.
constexpr uint16_t wordWrap = 1902, noWrap = 1903, singleLineWrap = 1904, singleSelect = 1905,
                   multiSelect = 1906;
}

uint16_t fieldtype(const Field &field) {
    const uint8_t flags = field.textFlags;
    // Lists have to be asked for first, because setFieldtype gives them noWrap as well. In the
    // other order each list would answer noWrap.
    if (flags & textFlag::list)
        return flags & textFlag::multipleSelect ? fieldType::multiSelect : fieldType::singleSelect;
    return flags & textFlag::noWrap       ? fieldType::noWrap
           : flags & textFlag::singleLine ? fieldType::singleLineWrap
                                          : fieldType::wordWrap;
}

uint8_t setFieldtype(FieldRequest field, uint16_t type) {
    // The flags that together make up the type. All others in the same byte, such as those for
    // tabs or for a disabled field, have to survive a change.
    constexpr uint8_t all =
        textFlag::singleLine | textFlag::noWrap | textFlag::list | textFlag::multipleSelect;
    uint8_t flags = 0;
    switch (type) {
    case fieldType::wordWrap: break;
    case fieldType::noWrap: flags = textFlag::noWrap; break;
    case fieldType::singleLineWrap: flags = textFlag::singleLine; break;
    case fieldType::singleSelect: flags = textFlag::noWrap | textFlag::list; break;
    case fieldType::multiSelect: flags = textFlag::noWrap | textFlag::list | textFlag::multipleSelect; break;
    // An unknown type changes nothing and reports no failure.
    default: return 0;
    }
    {
        // Selection and scrolling are put right while the flags still describe the old kind of
        // field, since the text works by them. The block ends this text before the flags change.
        Text text(field.call, *field);
        ListSetSelection(text, {});
        // Goes back to the first line when the field was or becomes a single line, or becomes a
        // list. From wordWrap to noWrap, for instance, it stays where it was scrolled to.
        if ((flags | field->textFlags) & textFlag::singleLine || flags & textFlag::list)
            ScrollToLine(text, 0);
    }
    // Nothing stays chosen on the other pages either.
    if (classOf(field.record) == objectClass::RecordField) TextDropLines(*field);
    // Lists react to clicks by themselves; what was one goes on doing so.
    const bool wasList = field->textFlags & textFlag::list;
    // isActivated answers true for lists without this flag, so it is cleared for them. A list that
    // becomes a wordWrap field gets it set and goes on answering true; between two kinds that are
    // no lists it stays as it was.
    if (flags & textFlag::list)
        setFlag(field->layoutFlags, layoutFlag::activated, false);
    else if (wasList)
        setFlag(field->layoutFlags, layoutFlag::activated, true);
    setFlag(field->layoutFlags, layoutFlag::scrollsSideways, flags & textFlag::singleLine);
    // Lists have noWrap too and so end up on the left as well. setAlignment keeps to the same rule
    // afterwards.
    if (flags & textFlag::noWrap) field->alignment = textAlignment::left;
    // Clears the old type before adding the new one. A multiSelect field with decimal tabs that
    // becomes wordWrap loses list, multipleSelect and noWrap but keeps its tabs.
    field->textFlags = static_cast<uint8_t>((field->textFlags & ~all) | flags);
    return layOut(*field);
}

bool singleline(const Field &field) {
    return field.textFlags & textFlag::singleLine;
}
uint8_t setSingleline(FieldRequest field, bool on) {
    // Switching it off leads to wordWrap whatever the field was before, a list or a noWrap field
    // included.
    return setFieldtype(field, on ? fieldType::singleLineWrap : fieldType::wordWrap);
}

bool setActivated(Field &field, bool on) {
    // Lists are activated by their nature, so the setting is refused and the flag stays clear.
    if (field.textFlags & textFlag::list) return false;
    setFlag(field.layoutFlags, layoutFlag::activated, on);
    return true;
}

bool enabled(const Field &field) {
    return !(field.textFlags & textFlag::disabled);
}
uint8_t setEnabled(FieldRequest field, bool on) {
    // Setting what is set already must not cost the user the selection, which is dropped below.
    if (enabled(*field) == on) return 0;
    setFlag(field->textFlags, textFlag::disabled, !on);
    {
        Text text(field.call, *field);
        // The selection goes in both directions, on enabling as on disabling.
        ListSetSelection(text, {});
    }
    // A disabled field may not keep the focus. The flag has to be set by now, as the focus is
    // judged anew from the state of the field.
    if (!on) RefreshFocusOfObject(field.record);
    return change::picture;
}

// ---- Look ----

template<uint8_t flag>
bool is(const Field &field) {
    return field.layoutFlags & flag;
}
// `changes` is what the caller has to bring up to date: the picture for baselines, the directness
// for drawtextdirect. No new layout is asked for, since neither flag moves a letter.
template<uint8_t flag, uint8_t changes>
uint8_t set(Field &field, bool on) {
    setFlag(field.layoutFlags, flag, on);
    return changes;
}

// A shadow leaves two corners free, so what lies below is painted as well.
uint8_t setBorder(FieldRequest field, uint16_t border) {
    setChoice<&Field::borderStyle, fieldBorder::inset>(field, border);
    return 0;
}
std::vector<uint16_t> borderChoices(const Field &field, MessageValue, uint16_t *present) {
    // The border it has now goes out beside the choices, for callers that give a place for it.
    if (present) *present = field.borderStyle;
    return {fieldBorder::none,     fieldBorder::rectangle, fieldBorder::scrolling,
            fieldBorder::shadowed, fieldBorder::raised,    fieldBorder::inset};
}

uint8_t setAlignment(FieldRequest field, uint16_t alignment) {
    // A field that does not wrap takes no alignment but 0. Others are passed over without a
    // failure and without a new layout.
    if (alignment && field->textFlags & textFlag::noWrap) return 0;
    return setChoice<&Field::alignment, textAlignment::justify>(field, alignment);
}

int tabtype(const Field &field) {
    // `tabs` covers all bits of the setting and decimalTabs is one value among them, so the whole
    // part is compared. The answer is 1 for decimal tabs and 0 for anything else.
    return (field.textFlags & textFlag::tabs) == textFlag::decimalTabs;
}
uint8_t setTabtype(FieldRequest field, uint16_t type) {
    if (type > 1) return field.fail(status::valueNotAllowed);
    // The whole part is cleared first; otherwise bits of the former kind would mix with the new
    // one.
    setFlag(field->textFlags, textFlag::tabs, false);
    if (type) setFlag(field->textFlags, textFlag::decimalTabs, true);
    return layOut(*field);
}

Value indents(FieldRequest field) {
    return IndentsToValue(field.call, ParagraphGet(*field));
}
uint8_t setIndents(FieldRequest field, Value list) {
    // Starts from the present look, so whatever the list does not cover stays. The field is
    // written only after the list has been read in full, and a bad list changes nothing.
    ParagraphLook look = ParagraphGet(*field);
    if (!IndentsFromValue(field.call, look, list)) return field.fail(status::valueNotAllowed);
    ParagraphSet(*field, look);
    return layOut(*field);
}

int paragraphFormat(const Field &field, ParagraphLook *look) {
    // A null `look` is allowed and gets only the 1.
    if (look) *look = ParagraphGet(field);
    return 1;
}
uint8_t setParagraphFormat(Field &field, const ParagraphLook *look) {
    // With a null `look` nothing is stored, yet the field is still laid out again.
    if (look) ParagraphSet(field, *look);
    return layOut(field);
}

// ---- Fonts of the whole text ----

FontDescription fontOf(FieldRequest field) {
    // The field keeps only a reference to its format. The description is found through the book
    // the field belongs to.
    return FormatDescribe(*bookOfObject(field.record)->record, field->defaultFormat);
}
// Letters that have a font of their own keep it.
uint8_t setFont(FieldRequest field, uint8_t, const FontDescription &font) {
    Text text(field.call, *field);
    // Painting is asked for only when the default format has really been set.
    return TextSetDefaultFormat(text, font) ? change::picture : 0;
}

using Font = FontProperties<FieldRequest, fontOf, setFont>;

// ---- Words ----

// A range comes as its first character and its length; a length of -1 goes to the end.
TextRange rangeIn(const Text &text, MessageValue range) {
    constexpr uint16_t toEnd = 0xFFFF;
    // Both ends are cut to the text, so the result can be used without a further check. With 10
    // characters, first 4 and length 3 give 4 to 7; length 0xFFFF gives 4 to 10; first 8 and
    // length 5 give 8 to 10; first 20 gives the empty range at 10.
    const int from = std::min<int>(range.lo(), text.length());
    return {from, range.hi() == toEnd ? text.length() : std::min(from + range.hi(), text.length())};
}
std::string_view wordsOf(const Text &text, TextRange range) {
    // Expects a range that rangeIn has cut. The result is a view into the text, so callers copy it
    // if it must outlive that.
    return text.characters().substr(static_cast<size_t>(range.from), static_cast<size_t>(range.length()));
}

std::string text(FieldRequest field) {
    // A copy, because the text object ends with this line.
    return std::string(Text(field.call, *field).characters());
}
bool setText(FieldRequest field, std::string_view words) {
    Text text(field.call, *field);
    // The whole text goes through the same replacement as a part of it does in setTextRange.
    return TextReplaceRange(text, {0, text.length()}, words);
}
std::string richtext(FieldRequest field) {
    const Text text(field.call, *field);
    // A text that was emptied is still exported, with its formats. Only a field without any stored
    // text gives an empty string.
    if (text.length() == 0 && !field->text) return {}; // it never had any
    return TextExportRtf(text, {0, text.length()}, RtfPictures::named);
}
bool setRichtext(FieldRequest field, std::string_view document) {
    Text text(field.call, *field);
    return TextInsertRtf(text, document);
}
std::string textRange(FieldRequest field, MessageValue, MessageValue range) {
    const Text text(field.call, *field);
    return std::string(wordsOf(text, rangeIn(text, range)));
}
bool setTextRange(FieldRequest field, MessageValue range, std::string_view words) {
    Text text(field.call, *field);
    return TextReplaceRange(text, rangeIn(text, range), words);
}
int textLength(FieldRequest field) {
    return Text(field.call, *field).length();
}
size_t chunkCount(FieldRequest field, uint16_t type, MessageValue range) {
    const Text text(field.call, *field);
    // Looks for the last chunk in the range and takes its number as the count. Only the words of
    // the range are seen, so a word cut by its edge counts as one.
    return CDBCHUNKLAST(static_cast<ChunkType>(type), wordsOf(text, rangeIn(text, range))).count;
}

size_t chunkFind(FieldRequest field, MessageValue numbers, TextChunk *chunk) {
    const Text text(field.call, *field);
    // Without a place for the chunk there is no search, and the answer is 0.
    return chunk ? TextChunkFind(text, numbers.lo(), numbers.hi(), *chunk) : 0;
}

int rangeFont(FieldRequest field, MessageValue range, CommonFont *font) {
    const Text text(field.call, *field);
    // One answer for the whole range, in which its runs are merged. Face, size and style all come
    // through here, and the caller takes the part it asked for.
    if (font) *font = TextMergeFormats(text, rangeIn(text, range));
    return 1;
}
bool setRangeFont(FieldRequest field, MessageValue range, const FontChange *change) {
    Text text(field.call, *field);
    // A null change counts as nothing done. The change itself says which parts of the format it
    // touches, so one setter serves face, size and style.
    return change && TextRangeSetFormat(text, rangeIn(text, range), *change);
}
uint32_t rangeColor(FieldRequest field, MessageValue range) {
    const Text text(field.call, *field);
    return TextRangeColor(text, rangeIn(text, range));
}
bool setRangeColor(FieldRequest field, MessageValue range, uint32_t color) {
    Text text(field.call, *field);
    return TextSetRangeColor(text, rangeIn(text, range), color);
}

// The picture in the place of a letter; null: there is none.
Value graphic(FieldRequest field, MessageValue range) {
    const Text text(field.call, *field);
    // Only the first character of the range counts; its length is ignored.
    const ResourceReference resource = TextObjectAt(text, rangeIn(text, range).from);
    // A value for the resource is made only where the call has a heap to hold it. Without one the
    // answer is null, as if there were no picture.
    return resource && field.call.heap ? resourceValue(field.call, resource) : nullValue;
}
// In the place of a range.
bool setGraphic(FieldRequest field, MessageValue range, Value resource) {
    // The resource is checked before the text is touched, so one that is missing or no picture
    // leaves the range as it was.
    const KeptResource picture = keepResource(resourceBehind(field.call, resource));
    if (!picture.reference || !isGraphic(picture.reference.type))
        return field.fail(status::resourceOfAnotherType);
    Text text(field.call, *field);
    return TextInsertObject(text, rangeIn(text, range), picture);
}

// ---- What shows ----

int scroll(FieldRequest field) {
    return FirstVisibleLine(Text(field.call, *field));
}
// The book stays as it is, as with the selections below.
bool setScroll(FieldRequest field, uint16_t line) {
    Text text(field.call, *field);
    // Scrolling is a matter of the view, so false keeps the book from counting as changed.
    ScrollToLine(text, line);
    return false;
}
int textoverflow(FieldRequest field) {
    return TextOverflowLength(Text(field.call, *field));
}
int textunderflow(FieldRequest field) {
    return TextFirstVisiblePosition(Text(field.call, *field));
}
Value textrightoverflow(FieldRequest field) {
    return TextVisibleLineLengths(Text(field.call, *field));
}
MessageValue lineAtPoint(FieldRequest field, PagePoint point) {
    const TextLineNumber line = TextLineAtPoint(Text(field.call, *field), point);
    // The number of the line goes into the low word, its length into the high one.
    return pack(line.number, line.length);
}
// Whether a click there is not for the text.
bool partHit(FieldRequest field, PagePoint point) {
    // A disabled field answers true at every point, an enabled one only on its scroll bar.
    return !enabled(*field) || ScrollBarIsAt(*field, point);
}

// ---- Selected ----

Value selectedtextlines(FieldRequest field) {
    const Text text(field.call, *field);
    // Null for a field that is no list, which callers can tell from a list with nothing selected.
    return text.is(textFlag::list) ? ListSelectionValue(text) : nullValue;
}
bool setSelectedtextlines(FieldRequest field, Value list) {
    Text text(field.call, *field);
    if (!text.is(textFlag::list)) return false;
    std::vector<int> lines;
    for (uint32_t i = 0; i < STACKGETSIZE(field.call, list); ++i) {
        const auto line =
            VALUEASC<int16_t>(field.call, constraintType::int_, STACKELEMENT(field.call, list, i));
        // A single element that is no number ends it all. The lines are gathered first and set
        // afterwards, so the old selection is then still whole.
        if (!line) return false;
        lines.push_back(*line - 1);
    }
    ListSetSelection(text, lines);
    return false;
}

MessageValue caretRange(FieldRequest field) {
    const Text text(field.call, *field);
    // The anchor is in the low word and the caret in the high one, the order setCaretRange reads.
    // A field that is not being edited answers 0, just like a caret at the very start.
    return text.edit() ? pack(text.edit()->anchor, text.edit()->caret) : MessageValue(0);
}
// The book stays as it is.
bool setCaretRange(FieldRequest field, MessageValue range) {
    Text text(field.call, *field);
    // Read with a sign, since a negative anchor has a meaning of its own for lists: it moves
    // nothing.
    const auto caret = static_cast<int16_t>(range.hi()), anchor = static_cast<int16_t>(range.lo());
    if (!text.edit()) return false;
    // Where whole lines are selected there is no caret between letters, so the anchor only names
    // the line to go to and the caret is ignored.
    if (!text.selectsLines())
        TextSetSelection(text, caret, anchor);
    else if (anchor >= 0) // whoever looks for these letters is led to their line
        ListFocusLine(text, LineOfPosition(text, anchor));
    return false;
}
int selectionFormat(FieldRequest field, CommonFont *font, uint32_t *color) {
    const Text text(field.call, *field);
    // Only an edited field has a selection. Otherwise both places stay unwritten, and the 0 says
    // so.
    if (!text.edit()) return 0;
    if (font) *font = TextGetFormat(text);
    if (color) *color = TextRangeColor(text, text.edit()->selection());
    return 1;
}
bool setSelectionFormat(FieldRequest field, const FontChange *change, MessageValue attribute) {
    Text text(field.call, *field);
    // There are two ways to ask: a full change of the font, or a null `change` with one attribute
    // in the low word and its setting in the high one.
    return change ? TextSetFormat(text, *change) : TextSetStyle(text, attribute.lo(), attribute.hi());
}

int selectionInfo(FieldRequest field, SelectionInfo *info) {
    const Text text(field.call, *field);
    if (info) *info = TextSelectionInfo(text);
    return 0;
}

// ---- Hotwords ----

std::vector<ObjectId> idsOf(const Text &text, std::span<const data::StyleRun> runs) {
    std::vector<ObjectId> ids;
    for (const HotwordPlace place : hotwordsOf(runs))
        if (const data::Hotword *const hotword = nearRecord(text.inSegment(), place))
            ids.push_back({classOf(hotword), hotword->id});
    return ids;
}
std::vector<ObjectId> objects(FieldRequest field) {
    const Text text(field.call, *field);
    // All runs of the text, against selectionHotwords, which takes only those the selection
    // touches.
    return idsOf(text, text.runs());
}
int selectionHotwords(FieldRequest field, SelectionInfo *info, std::vector<ObjectId> *hotwords) {
    const Text text(field.call, *field);
    if (info) *info = TextSelectionInfo(text);
    // An empty selection has to end here, as the last character is found below by going back one
    // from its end.
    if (!text.edit() || text.edit()->selection().isEmpty()) return 0;
    const TextRange selected = text.edit()->selection();
    // The end of a range is not part of it. A selection from 5 to 8 holds the characters 5, 6 and
    // 7, and asking for 8 could bring in the next run and a hotword that is not selected.
    const size_t first = text.runAt(selected.from), last = text.runAt(selected.to - 1);
    // Both runs count, hence the 1: runs 2 to 4 are three.
    const std::vector<ObjectId> found = idsOf(text, text.runs().subspan(first, last - first + 1));
    if (hotwords) *hotwords = found;
    return static_cast<int>(found.size());
}

data::StoredRectangle hotwordRect(FieldRequest field, MessageValue, uint16_t hotword) {
    return stored(HotwordRect(Text(field.call, *field), HotwordPlace(hotword)));
}
// The range's characters, as far as there are any.
uint32_t makeHotword(FieldRequest field, MessageValue range) {
    Text text(field.call, *field);
    // rangeIn would turn such a start into an empty range at the end of the text, so it is refused
    // here. The answer 0 means that no hotword was made.
    if (range.lo() >= text.length()) return 0;
    if (text.edit()) TextSetSelection(text, 0, 0);
    return HotwordCreate(text, rangeIn(text, range));
}
uint32_t currentHotword(FieldRequest field) {
    const Text text(field.call, *field);
    const HotwordPlace place = HotwordAtCaret(text);
    const data::Hotword *const hotword = place ? nearRecord(text.inSegment(), place) : nullptr;
    // Without a hotword at the caret the failure is reported and the value is 0. The comma runs
    // the first for its effect and yields the second.
    return hotword ? uint32_t{hotword->id} : (field.fail(status::objectNotFound), 0);
}
// Makes the selected words one, or ends the one that is selected.
uint32_t changeHotword(FieldRequest field) {
    Text text(field.call, *field);
    if (!text.edit()) return 0;
    // Depends on what the selection holds. Plain words become a hotword, a single hotword is
    // dissolved, and a mixture fails without changing the text.
    switch (HotwordSelectionKind(text)) {
    case HotwordKind::none: return HotwordCreate(text, text.edit()->selection());
    case HotwordKind::one: return HotwordRemoveAtCaret(text);
    default: return field.fail(status::wrongSelection);
    }
}
int selectionLine(FieldRequest field, SelectionInfo *info, uint32_t *place) {
    const Text text(field.call, *field);
    const TextLinePlace start = TextLineOfSelection(text);
    if (info) *info = TextSelectionInfo(text);
    if (place) *place = static_cast<uint32_t>(start.offset | start.line << 16);
    return 0;
}
bool setSelectionLine(FieldRequest field, MessageValue place) {
    Text text(field.call, *field);
    // Takes the two words apart in the order selectionLine has packed them, so a place read there
    // can be set again here.
    CaretToTextLine(text, {place.hi(), place.lo()});
    return false;
}

// Lines break elsewhere when the field has another size.
int64_t setBounds(AnyRequest &field) {
    // The class behind this one stores the new rectangle first, and its answer is handed back
    // unchanged. The field is then marked for layout in any case, even when the size has stayed
    // the same.
    const int64_t answer = field.passOn();
    layOut(*reinterpret_cast<Field *>(field.record));
    return answer;
}

// Several properties share their functions: the three for bounds, the two for the border, and
// face, size and style of a range. The setters defined above that stand under `shows` return what
// has to be brought up to date. Those under `has` mostly tell whether the book has changed, so a
// setter moved from one to the other needs another answer.
constexpr PropertyAccess properties[] = {
    {property::bounds, nullptr, setBounds},
    {property::boundsNoNotify, nullptr, setBounds},
    {property::size, nullptr, setBounds},
    shows<property::fieldtype, fieldtype, setFieldtype>,
    shows<property::singleline, singleline, setSingleline>,
    has<property::activated, isActivated, setActivated>,
    shows<property::enabled, enabled, setEnabled>,
    shows<property::baselines, is<layoutFlag::baselines>, set<layoutFlag::baselines, change::picture>>,
    shows<property::drawtextdirect, is<layoutFlag::drawTextDirect>,
          set<layoutFlag::drawTextDirect, change::directness>>,
    bits<property::lineScrolling, &Field::layoutFlags, 7>,
    shows<property::borderstyle, &Field::borderStyle, setBorder>,
    shows<property::fieldBorder, &Field::borderStyle, setBorder>,
    has<property::borderChoices, borderChoices>,
    shows<property::textalignment, &Field::alignment, setAlignment>,
    shows<property::spacing, &Field::spacing, setChoice<&Field::spacing, 2>>,
    shows<property::tabspacing, &Field::tabSpacing, setAndLayOut<&Field::tabSpacing>>,
    shows<property::tabtype, tabtype, setTabtype>,
    shows<property::indents, indents, setIndents>,
    shows<property::firstIndent, &Field::firstIndent, setAndLayOut<&Field::firstIndent>>,
    shows<property::leftIndent, &Field::leftIndent, setAndLayOut<&Field::leftIndent>>,
    shows<property::rightIndent, &Field::rightIndent, setAndLayOut<&Field::rightIndent>>,
    shows<property::paragraphFormat, paragraphFormat, setParagraphFormat>,
    shows<property::fontface, Font::face, Font::setFace>,
    shows<property::fontsize, Font::size, Font::setSize>,
    shows<property::fontstyle, Font::style, Font::setStyle>,
    shows<property::fontDescription, Font::description, Font::setDescription>,
    has<property::text, text, setText>,
    has<property::richtext, richtext, setRichtext>,
    has<property::textRange, textRange, setTextRange>,
    has<property::textLength, textLength>,
    has<property::chunkCount, chunkCount>,
    has<property::chunkFind, chunkFind>,
    has<property::rangeFace, rangeFont, setRangeFont>,
    has<property::rangeSize, rangeFont, setRangeFont>,
    has<property::rangeStyle, rangeFont, setRangeFont>,
    has<property::rangeColor, rangeColor, setRangeColor>,
    has<property::graphic, graphic, setGraphic>,
    has<property::scroll, scroll, setScroll>,
    has<property::textoverflow, textoverflow>,
    has<property::textunderflow, textunderflow>,
    has<property::textrightoverflow, textrightoverflow>,
    has<property::lineAtPoint, lineAtPoint>,
    has<property::partHit, partHit>,
    has<property::selectedtextlines, selectedtextlines, setSelectedtextlines>,
    has<property::caretRange, caretRange, setCaretRange>,
    has<property::selectionFormat, selectionFormat, setSelectionFormat>,
    has<property::selectionFormatKeep, selectionFormat, setSelectionFormat>,
    has<property::selectionInfo, selectionInfo>,
    has<property::selectionHotwords, selectionHotwords>,
    has<property::currentHotword, currentHotword, changeHotword>,
    setting<property::makeHotword, makeHotword>,
    has<property::hotwordRect, hotwordRect>,
    has<property::selectionLine, selectionLine, setSelectionLine>,
    has<property::objects, objects>,
};

} // namespace

bool isActivated(const Field &field) {
    // A list is activated even though its flag is clear, which setFieldtype and setActivated see
    // to.
    return field.textFlags & textFlag::list || field.layoutFlags & layoutFlag::activated;
}

// Built at compile time, so it is complete before any code runs and no order of start-up matters.
constinit const ClassProcedures fieldProperties{&pageObjectClass, {}, properties};

} // namespace engine
