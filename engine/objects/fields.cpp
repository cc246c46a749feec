/*
 * Answers the messages sent to a field object, mostly by handing them to the text engine and
 * ending with passOn where the base class has work of its own. Most handlers build a short-lived
 * Text from the call and the field, do one operation through it and return; what has to last lies
 * in the field itself, such as its top line, default format and layout flags. The tables at the
 * end chain the classes: a record field first asks its own handlers, which swallow what concerns
 * words while the background is shown alone, and otherwise lets the message go on to the handlers
 * of plain fields.
 */
#include "engine/objects/fields.h"

#include "data/default-handlers.h"
#include "engine/books/book_file.h"
#include "engine/classes/id_table.h"
#include "engine/classes/near_text.h"
#include "engine/clients/clients.h"
#include "engine/copying/stream_buffers.h"
#include "engine/editing/focus.h"
#include "engine/objects/drawing_style.h"
#include "engine/objects/object_list.h"
#include "engine/objects/page_object.h"
#include "engine/objects/page_watch.h"
#include "engine/text/drawing.h"
#include "engine/text/embedded.h"
#include "engine/text/hotwords.h"
#include "engine/text/keys.h"
#include "engine/text/lines.h"
#include "engine/text/mouse.h"
#include "engine/text/ranges.h"
#include "engine/text/scroll_bar.h"
#include "engine/text/search.h"
#include "engine/text/text_clipboard.h"
#include "engine/text/text_focus.h"
#include "engine/text/text_stream.h"
#include "engine/text/text_undo.h"
#include "engine/text/walk.h"
#include "platform/input.h"

namespace engine {
namespace {

using data::Field;

bool isRecordField(const FieldRequest &field) {
    return classOf(field.record) == objectClass::RecordField;
}
// Without an instance in the context the answer is false, so the stricter rules for readers hold.
bool isAuthor() {
    return context().instance && context().instance->isAuthor;
}

// ---- Life ----

int64_t initialise(FieldRequest field, const DrawingStyle *tool, const PageRect *drawn) {
    // `drawn` and `tool` may each be null: the bounds then stay as they are, and the text starts
    // from TextDefaults().
    if (drawn) placeObject(*field, *drawn);
    const TextDefaults text = tool ? tool->text : TextDefaults();
    ParagraphSet(*field, text.paragraph);
    // A font in the defaults becomes a format of the book that holds the field; without one the
    // shared plainFormat serves.
    field->defaultFormat = text.hasFont()
                               ? FormatFindOrAdd(field.call, *bookOfObject(field.record)->record, text.font)
                               : plainFormat;
    // A format of zero ends the work here, before a layout is asked for and before the base class
    // hears the message.
    if (!field->defaultFormat) return 0;
    // Readers can't write on backgrounds, but click there.
    if (tool && context().onBackground && classOf(field.record) == objectClass::Field)
        field->layoutFlags |= layoutFlag::activated;
    // Marks the layout as due; no lines are computed here.
    field->layoutFlags |= layoutFlag::layoutWanted;
    return field.passOn();
}

// passOn comes last, since all the steps before it still read the field.
void destroy(FieldRequest field) {
    TextDropLines(*field);
    if (BookFile *const book = bookOfObject(field.record)) FormatRelease(*book->record, field->defaultFormat);
    // The released format must not stay in the field, so plainFormat takes its place.
    field->defaultFormat = plainFormat;
    // The words of a record field belong to the pages.
    if (!isRecordField(field)) TextHeaderFree(field.record, std::exchange(field->text, {}));
    field.passOn();
}

// The lines break in other places when the size changes.
int64_t resized(FieldRequest field) {
    // The base class changes the bounds first, and then the lines are marked as stale. Its answer
    // is kept across that step and goes back unchanged.
    const int64_t answer = field.passOn();
    field->layoutFlags |= layoutFlag::layoutWanted;
    return answer;
}

// ---- The mouse ----

// The low word is the message's own; the high one tells when another line has come to the top.
template<class Work>
MessageValue withMouse(FieldRequest field, Work work) {
    // A disabled field does no work for readers and answers with 0 in the low word and -1 in the
    // high one; authors can still use it.
    if ((field->textFlags & textFlag::disabled) && !isAuthor()) return pack(0, -1);
    Text text(field.call, *field);
    // The work may scroll the text, so the top line is compared before and after. If it goes from
    // 4 to 5 the high word is 5; if it stays at 4 the high word is -1, because 0 is itself a line.
    const uint16_t before = field->topLine;
    const int answer = work(text);
    return pack(answer, field->topLine == before ? -1 : int{field->topLine});
}

// The scroll bar is asked first, and the text gets the click when the bar has not taken it. The
// answer is 1 either way, which sets it apart from the 0 of a disabled field.
MessageValue buttonDown(FieldRequest field, PagePoint point, uint16_t keyFlags) {
    return withMouse(field, [&](Text &text) {
        if (!ScrollBarMouseDown(text, point)) TextMouseDown(text, point, keyFlags);
        return 1;
    });
}
// On the bar a double click is handed over as a plain press, so fast clicks there count one by
// one.
MessageValue doubleClick(FieldRequest field, PagePoint point) {
    return withMouse(field, [&](Text &text) {
        if (!ScrollBarMouseDown(text, point)) TextDoubleClick(text, point);
        return 1;
    });
}
MessageValue mouseMove(FieldRequest field, PagePoint point) {
    return withMouse(field, [&](Text &text) {
        // While the bar is not tracked, the low word is whatever TextMouseMove reports.
        if (!ScrollBarIsTracking(text)) return static_cast<int>(TextMouseMove(text, point));
        ScrollBarMouseMove(text, point);
        return 1; // the button is still down: message autoScroll is wanted
    });
}
MessageValue buttonUp(FieldRequest field, PagePoint point) {
    bool wasScrolled = false;
    const MessageValue answer = withMouse(field, [&](Text &text) {
        // Asked before the release is handed over, and kept outside the lambda, because the click
        // message below depends on it.
        wasScrolled = ScrollBarIsTracking(text);
        if (wasScrolled)
            ScrollBarMouseUp(text, point);
        else
            TextMouseUp(text, point);
        return 1;
    });
    const Client focused = instanceWithFocus();
    // A reader's release becomes a ButtonClick for an activated field, unless it ended a drag of
    // the bar. It is sent after withMouse has returned, so the Text made there is gone before a
    // script can change the field.
    if (isActivated(*field) && focused && !wasScrolled && !isAuthor())
        sendScriptMessage(focused, data::message::ButtonClick, field.record, pack(point.x, point.y));
    return answer;
}
MessageValue autoScroll(FieldRequest field, uint16_t direction) {
    return withMouse(field, [&](Text &text) {
        // The direction counts for a drag through the text; while the bar is tracked it is
        // ignored.
        if (ScrollBarIsTracking(text))
            ScrollBarStillDown(text);
        else
            TextMouseStillDown(text, static_cast<DragDirection>(direction));
        return 1;
    });
}

// ---- Keys and focus ----

void character(FieldRequest field, uint16_t typed, uint16_t keyFlags) {
    Text text(field.call, *field);
    // The cast keeps the low byte of the word: 0x0141 is typed as 0x41.
    TextTypeKey(text, static_cast<unsigned char>(typed), keyFlags);
}
void keyDown(FieldRequest field, uint16_t key, uint16_t keyFlags) {
    Text text(field.call, *field);
    TextKeyDown(text, key, keyFlags);
}

void focus(FieldRequest field, MessageValue how, MessageValue mode) {
    enum : uint16_t { lost = 0, gained = 1, modeChanged = 2, refreshed = 3 };
    // The low word of `how` picks the case, and other values have no effect. The mode is used when
    // focus is gained or changed.
    switch (how.lo()) {
    case lost: return TextFocusLost(field.call, *field);
    case gained: return TextFocusGained(field.call, *field, mode.lo());
    case modeChanged: return TextFocusChanged(field.call, *field, mode.lo());
    // The lines are asked for because of what asking does, and the result is thrown away.
    case refreshed: return void(Text(field.call, *field).lines()); // the caret goes along
    }
}

int displayChanged(FieldRequest field) {
    FieldPrepareText(field.call, *field);
    return 1;
}

// ---- Editing ----

// Without a selection, what the Delete key does.
void clear(FieldRequest field) {
    Text text(field.call, *field);
    // Chosen lines of a list are not text to delete, and without an edit there is no selection to
    // read.
    if (!text.edit() || text.selectsLines()) return;
    // An empty selection is treated as a pressed Delete key without flags. Otherwise the hotwords
    // are heard first, then the step is recorded for undo, and then the text goes; a refusal at
    // either point leaves the text as it is.
    if (text.edit()->selection().isEmpty())
        TextKeyDown(text, platform::VK_DELETE, 0);
    else if (haveHotwordsHeard(text, text.edit()->selection()) && TextUndoRecord(text, textChange::clear))
        TextDeleteSelection(text);
}
bool cut(FieldRequest field) {
    Text text(field.call, *field);
    return TextCut(text);
}
bool copy(FieldRequest field) {
    Text text(field.call, *field);
    return TextCopy(text);
}
int paste(FieldRequest field, uint16_t format) {
    Text text(field.call, *field);
    return TextPaste(text, format);
}
// What has been written and left stays once nobody can write there any more: an answer that has been judged,
// or a field that has been hidden.
bool mayTakeBack(const FieldRequest &field, uint16_t change) {
    // While this instance is editing the field, each kind of step may be taken back.
    if (const Instance *const instance = context().instance; instance && editOf(*instance, *field))
        return true;
    // Kinds other than these four do not count as writing and may be taken back at any time.
    const bool isWritten = change == textChange::typing || change == textChange::paste ||
                           change == textChange::clear || change == textChange::cut;
    // A written step needs a field that can still take the focus, and for readers one that is not
    // activated: typing in a field that has since been activated stays for a reader, while an
    // author can undo it.
    return !isWritten || (takesFocus(field.record, isAuthor()) &&
                          (isAuthor() || !(field->layoutFlags & layoutFlag::activated)));
}
void applyUndoStep(FieldRequest field, const UndoStep *step) {
    // A refused step is dropped without a status.
    if (!mayTakeBack(field, step->kind)) return;
    Text text(field.call, *field);
    TextUndoApply(text, *step);
}
// Start and length of a chunk; its separator goes with it.
void removeChunk(FieldRequest field, MessageValue chunk, uint16_t type) {
    Text text(field.call, *field);
    // The message holds start and length, but the range wants start and end: pack(4, 3) becomes
    // {4, 7}.
    TextChunkRemove(text, {chunk.lo(), chunk.lo() + chunk.hi()}, static_cast<ChunkType>(type));
}

// `found` says from where on, and then what.
int64_t search(FieldRequest field, TextSearch *search) {
    // `found.from` is read as the starting place and then overwritten by the hit, whose start is
    // also the answer. On -1 `found` keeps its old value. To go on, the caller has to move `from`
    // beyond the hit, or the same one is found again.
    const Text text(field.call, *field);
    const auto found = search->pattern->find(text.characters(), search->found.from);
    if (!found) return -1;
    search->found = *found;
    return found->from;
}
void printLines(FieldRequest field, TextOutput *output) {
    TextPrintLines(field.call, *field, *output);
}
// The field is not used: the text is kept by kind and so shared by all fields. The message carries
// just the words, which is why the kind is a template argument.
template<int kind>
void setPlaceholder(FieldRequest, std::string_view text) {
    placeholderText(kind) = text;
}
// In the place of the selection; the caret stands behind it.
void insertPlaceholder(FieldRequest field, int, int kind) {
    Text text(field.call, *field);
    // The undo step is recorded last, so that a wrong kind or a field that can't be edited leaves
    // no step behind.
    if (!text.edit() || text.selectsLines() || kind < 1 || kind > 3 ||
        !TextUndoRecord(text, textChange::paste))
        return;
    const TextRange selected = text.edit()->selection();
    // The look is taken from the character before the selection: for a selection from 5, from the
    // run at 4. At the start of the text max turns -1 into 0.
    data::StyleRun look = text.runs()[text.runAt(std::max(selected.from - 1, 0))];
    // The copied run has to describe the new character alone: it starts at 0 within the inserted
    // text, belongs to no hotword, and of the old flags keeps ownColor beside the kind.
    look.start = 0;
    look.hotword = {};
    look.flags = static_cast<uint8_t>((look.flags & runFlag::ownColor) | kind);
    // The text gets a single character with the code 1, 2 or 3, not the words set for that kind,
    // so the caret moves on by one.
    const char code = static_cast<char>(kind);
    if (text.replace(selected, {&code, 1}, look)) CaretPlace(text, selected.from + 1);
}
// The selection gets other words, and the caret stands behind them.
void replaceSelection(FieldRequest field, std::string_view words) {
    Text text(field.call, *field);
    // Chosen lines make this fail with a status, whereas a field without an edit is left alone
    // silently.
    if (text.selectsLines()) return void(field.fail(status::notAllowedNow));
    if (!text.edit() || !TextUndoRecord(text, textChange::paste)) return;
    // The selection is copied before the text changes, because the caret is placed from its old
    // start: {4, 7} replaced by five letters puts the caret at 9.
    const TextRange selected = text.edit()->selection();
    if (TextReplaceRange(text, selected, words))
        CaretPlace(text, selected.from + static_cast<int>(words.size()));
}

// ---- On the way ----

// The words of a record field belong to the pages.
constexpr uint16_t plainText = 0; // not one of a page

// The order is fixed, as readStream takes the same parts back: the font, then for plain fields the
// word plainText and the text.
int64_t writeStream(FieldRequest field, WriteBuffer *to) {
    writeFont(field.record, field->defaultFormat, *to);
    if (!isRecordField(field)) {
        to->putWord(plainText);
        SerialWriteText(field.call, field.record, field->text, *to);
    }
    return field.passOn();
}
int64_t readStream(FieldRequest field, ReadBuffer *from) {
    field->defaultFormat = readFont(field.call, field.record, plainFormat, *from);
    if (!isRecordField(field)) {
        // Any other word here means that the stream does not hold what writeStream puts there, so
        // the buffer is marked as failed.
        if (from->word() != plainText) from->fail();
        // Hotwords are listed from the runs, which exist once the text has been read.
        if (SerialReadText(field.call, field.record, *field, field->text, *from))
            listHotwords(field.call, *field, Text(field.call, *field).runs());
    }
    return field.passOn();
}

bool usesResource(FieldRequest field, uint16_t type, uint16_t stored) {
    Text text(field.call, *field);
    return TextObjectChanged(text, type, stored);
}
// ---- Hotwords ----

// True when the visitor, who may do anything, has stopped it.
bool visitHotwords(FieldRequest field, bool backwards, const ObjectVisitor &visitor) {
    std::vector<ObjectId> hotwords;
    // The ids are copied before the first visit, because a visitor may change the hotwords while
    // the walk is going on.
    DispatchGet(field.call, field.record, property::objects, &hotwords);
    if (hotwords.empty()) return false;
    if (backwards) std::ranges::reverse(hotwords);
    const Layer *const page = context().page;
    // Hotwords of a record field lie on the page in the context, those of a plain field on the
    // layer around it. Since the list was not empty, a record field needs a page here.
    const data::Page &layer = isRecordField(field) ? *page->page() : layerAround(field.record);
    Watch watch(&layer);
    for (const ObjectId &each : hotwords) {
        // A visitor may take away the layer itself; the reference must not be used after that, and
        // the walk ends as not stopped.
        if (!watch.isThere()) return false;
        // Looked up anew by id at each turn, so a hotword that has gone meanwhile is skipped and
        // one that has moved is still found.
        const Near<void> place = findById(field.call, &layer, layer.ids, each.id);
        std::byte *const hotword = place ? nearRecord(&layer, place.offset, sizeof(data::Hotword)) : nullptr;
        if (hotword && visitor(hotword, each.id, each.classId)) return true;
    }
    return false;
}
// The high word of the flags may ask for the reverse order. Without a visitor the answer is 0.
int enumerateHotwords(FieldRequest field, const ObjectVisitor *visitor, MessageValue flags) {
    return visitor && visitHotwords(field, flags.hi() & enumerate::frontFirst, *visitor);
}
// A walker says true to go on, a visitor says true to stop, hence the two negations: a walker that
// says false ends the visit, and the answer is 0. A walk that reaches the end, or finds no
// hotwords, gives 1.
int walkHotwords(FieldRequest field, const ObjectWalker *walker) {
    return walker &&
           !visitHotwords(field, false, [&](const std::byte *record, uint32_t id, uint16_t classId) {
               const auto *const hotword = reinterpret_cast<const data::Hotword *>(record);
               return !(*walker)({id, classId, std::string(nearText(record, hotword->name)), true, false});
           });
}

int always0(const Field &) {
    return 0;
}

// The five drag messages share one handler, and setPlaceholder stands here once for each kind. A
// message that is missing from the table is left to fieldProperties, the base of fieldClass.
constexpr MessageAnswer messages[] = {
    answer<objectMessage::destroy, destroy>,
    answer<objectMessage::initialise, initialise>,
    answer<objectMessage::dragStart, resized>,
    answer<objectMessage::dragStep, resized>,
    answer<objectMessage::dragStartCentred, resized>,
    answer<objectMessage::dragStepCentred, resized>,
    answer<objectMessage::dragHandle, resized>,
    answer<objectMessage::draw, drawField>,
    answer<objectMessage::buttonDown, buttonDown>,
    answer<objectMessage::doubleClick, doubleClick>,
    answer<objectMessage::mouseMove, mouseMove>,
    answer<objectMessage::buttonUp, buttonUp>,
    answer<objectMessage::autoScroll, autoScroll>,
    answer<objectMessage::character, character>,
    answer<objectMessage::keyDown, keyDown>,
    answer<objectMessage::focus, focus>,
    answer<objectMessage::displayChanged, displayChanged>,
    answer<objectMessage::cut, cut>,
    answer<objectMessage::copy, copy>,
    answer<objectMessage::clear, clear>,
    answer<objectMessage::paste, paste>,
    answer<objectMessage::applyUndoStep, applyUndoStep>,
    answer<objectMessage::removeChunk, removeChunk>,
    answer<objectMessage::search, search>,
    answer<objectMessage::printLines, printLines>,
    answer<objectMessage::insertPlaceholder, insertPlaceholder>,
    answer<objectMessage::setPlaceholder1, setPlaceholder<1>>,
    answer<objectMessage::setPlaceholder2, setPlaceholder<2>>,
    answer<objectMessage::setPlaceholder3, setPlaceholder<3>>,
    answer<objectMessage::replaceSelection, replaceSelection>,
    answer<objectMessage::writeStream, writeStream>,
    answer<objectMessage::readStream, readStream>,
    answer<objectMessage::usesResource, usesResource>,
    answer<objectMessage::colors, always0>,
    answer<objectMessage::enumerate, enumerateHotwords>,
    answer<objectMessage::walk, walkHotwords>,
};

// ---- Record fields, while their background is shown alone ----

// There are no words then: what concerns them is left alone.
int64_t onPages(AnyRequest &field) {
    // Zero swallows the message; passOn leads to the handler in fieldClass.
    return context().onBackground ? 0 : field.passOn();
}

// The answer is read as a Value, so an empty one has to be the word of nullValue and not a plain
// 0.
int64_t noLines(AnyRequest &field) {
    return context().onBackground ? int64_t{nullValue.word} : field.passOn();
}

// Drawing, focus and the drag messages are not listed and reach fieldClass on the background too,
// so the field can be shown and resized there.
constexpr MessageAnswer recordMessages[] = {
    {objectMessage::buttonDown, onPages},  {objectMessage::mouseMove, onPages},
    {objectMessage::buttonUp, onPages},    {objectMessage::character, onPages},
    {objectMessage::keyDown, onPages},     {objectMessage::cut, onPages},
    {objectMessage::copy, onPages},        {objectMessage::clear, onPages},
    {objectMessage::paste, onPages},       {objectMessage::autoScroll, onPages},
    {objectMessage::doubleClick, onPages}, {objectMessage::search, onPages},
    {objectMessage::removeChunk, onPages}, {objectMessage::applyUndoStep, onPages},
    {objectMessage::enumerate, onPages},   {objectMessage::walk, onPages},
};
// Each entry holds the handler for getting and then the one for setting. A nullptr leaves that
// direction alone, as with rangeFace, which is caught just when set.
constexpr PropertyAccess recordProperties[] = {
    {property::scroll, onPages, onPages},         {property::selectedtextlines, noLines, onPages},
    {property::text, onPages, onPages},           {property::textRange, onPages, onPages},
    {property::textLength, onPages, onPages},     {property::rangeFace, nullptr, onPages},
    {property::rangeSize, nullptr, onPages},      {property::rangeStyle, nullptr, onPages},
    {property::rangeColor, nullptr, onPages},     {property::objects, onPages, nullptr},
    {property::currentHotword, onPages, onPages}, {property::makeHotword, nullptr, onPages},
    {property::richtext, onPages, onPages},       {property::chunkFind, onPages, nullptr},
};

} // namespace

// constinit has the tables ready before any dynamic initialisation, so static objects elsewhere
// can refer to them.
constinit const ClassProcedures fieldClass{&fieldProperties, messages, {}};
constinit const ClassProcedures recordFieldClass{&fieldClass, recordMessages, recordProperties};

} // namespace engine
