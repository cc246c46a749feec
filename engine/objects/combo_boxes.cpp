/*
 * Lays the behaviour of combo boxes over the field class, with one table for messages and one for
 * properties. A handler answers alone, or passes the request on to the field and then corrects
 * what the field did, mostly the height or the chosen item. The items are one text, split anew
 * whenever they are needed; `selectedItem` counts into them from 0, with -1 for none. The open
 * list is kept elsewhere and is asked first for mouse and keys. Handlers that change the items or
 * the kind of box close it before they do so.
 */
#include "engine/objects/combo_boxes.h"

#include "data/default-handlers.h"
#include "engine/books/book_file.h"
#include "engine/clients/after_call.h"
#include "engine/clients/target.h"
#include "engine/copying/stream_buffers.h"
#include "engine/engine_start.h"
#include "engine/objects/combo_list.h"
#include "engine/objects/font_properties.h"
#include "engine/objects/object_points.h"
#include "engine/objects/page_object.h"
#include "engine/text/keys.h"
#include "engine/text/lines.h"
#include "engine/text/lists.h"
#include "engine/text/scroll_bar.h"
#include "engine/text/text_stream.h"
#include "platform/input.h"
#include "platform/text.h"

namespace engine {

using data::ComboBox;

namespace {

// Without an instance the answer is false, so the combo box then behaves as for a reader.
bool isAuthor() {
    return context().instance && context().instance->isAuthor;
}
bool isDisabled(const ComboBox &combo) {
    return combo.textFlags & textFlag::disabled;
}

// ---- Items ----

std::vector<std::string> split(std::string_view text) {
    // A line end closes an item and does not begin another: "a\r\nb\r" gives "a" and "b", while
    // "a\r\n\r\nb" has an empty item in the middle. An LF counts as part of a line end just after
    // a CR; elsewhere it stays in the item.
    std::vector<std::string> items;
    while (!text.empty()) {
        const size_t end = std::min(text.find('\r'), text.size());
        items.emplace_back(text.substr(0, end));
        // The last item may have no CR; then `end` is the size, and one more would reach beyond
        // the text.
        text.remove_prefix(std::min(end + 1, text.size()));
        if (text.starts_with('\n')) text.remove_prefix(1);
    }
    return items;
}

// Line ends stay as they are counted: one between two items, and one at the end if there was one.
std::string sorted(const std::string &text) {
    std::vector<std::string> items = split(text);
    // Stable, because items that differ in nothing but letter case may compare equal; these keep
    // their order.
    std::ranges::stable_sort(
        items, [](const std::string &a, const std::string &b) { return platform::lstrcmpi(a, b) < 0; });
    std::string all;
    for (const std::string &item : items) all += item + "\r\n";
    // Each item has got a line end above, so the last one is cut off where the text had none:
    // "b\ra" becomes "a\r\nb". The check for empty keeps the size from going below zero.
    if (!text.ends_with('\r') && !text.ends_with('\n') && !all.empty()) all.resize(all.size() - 2);
    return all;
}

std::string dropdownitems(const ComboBox &combo) {
    return std::string(plainWords(&combo, combo.items));
}

// Sorts if the flag is on, so whoever changes the items need not do it. No items are stored as an
// empty handle, not as an empty text.
bool storeItems(ComboRequest combo, std::string text) {
    if (combo->comboFlags & comboSorted) text = sorted(text);
    Near<data::TextHeader> made{};
    if (!text.empty()) made = newPlainText(combo.call, combo.record, text);
    // The old items are still in place here, so a lack of room loses nothing.
    if (!text.empty() && !made) return false;
    // The new handle is stored before the old text is freed, so the record never points to freed
    // text.
    TextHeaderFree(combo.record, std::exchange(combo->items, made));
    return true;
}
bool setItems(ComboRequest combo, std::string_view text) {
    // Comes before the closing, so that a text which is refused leaves an open list alone.
    if (text.size() > longestFieldText) return combo.fail(status::itemListTooLong);
    closeComboList(combo.record);
    return storeItems(combo, std::string(text));
}

std::string lineOf(ComboRequest combo) {
    // Copies the characters, because the Text they belong to ends with this line.
    return std::string(Text(combo.call, *combo).characters());
}
// A line that is no item counts as the first one.
void matchSelection(ComboRequest combo) {
    // Here 0 may thus mean that nothing matched. Whoever needs to know whether the line really
    // shows the item asks shownItem, which compares the words.
    combo->selectedItem = static_cast<int16_t>(std::max(findItem(itemsOf(*combo), lineOf(combo)), 0));
}

// ---- Its height ----

int closedHeight(ComboRequest combo) {
    const LineMetrics line = DefaultLineMetrics(Text(combo.call, *combo));
    // The line with three pixels to spare, but not less than its button needs.
    return std::max(line.ascent + line.descent + pixelsDown(3), dropButtonHeight());
}
// Gives the combo box the height of its line. A box that is too high is always cut; one that is
// too low is raised with `grows` alone. `keepsBottom` tells which edge stays: with a height of
// 285, bounds from 0 to 400 become 0 to 285, or else 115 to 400.
void fit(ComboRequest combo, bool keepsBottom = false, bool grows = false) {
    PageRect bounds = onPage(combo->bounds);
    const int height = closedHeight(combo);
    if (bounds.height() > height || (grows && bounds.height() != height)) {
        (keepsBottom ? bounds.top : bounds.bottom) =
            keepsBottom ? bounds.bottom - height : bounds.top + height;
        // Damaged before and after the move: first the place it leaves, then the one it takes.
        if (isPainted(*combo)) DamageObjectExtent(*combo);
        placeObject(*combo, bounds);
        if (isPainted(*combo)) DamageObjectExtent(*combo);
    }
    // Done even if the height was right, since the caller may have changed the bounds itself.
    combo->savedBounds = combo->bounds;
    combo->layoutFlags |= layoutFlag::layoutWanted;
}

int64_t resized(AnyRequest &request) {
    const ComboRequest combo(request);
    // Read before the field moves anything. If the top differs afterwards, the upper edge was
    // dragged and the lower one must stay. Moving the whole box changes the top as well, but not
    // the height, so there is nothing to cut.
    const int top = combo->bounds.top;
    const int64_t answer = request.passOn();
    fit(combo, combo->bounds.top != top);
    return answer;
}
// Serves position, size and both kinds of bounds. The field stores the place first; the height is
// corrected afterwards, and the group hears of the final bounds, except with boundsNoNotify.
int64_t setPlace(AnyRequest &set) {
    const int64_t answer = set.passOn();
    if (set.call.status) return answer;
    const ComboRequest combo(set);
    fit(combo);
    if (set.number != property::boundsNoNotify) tellGroupOf(*combo);
    return answer;
}
int64_t setFont(AnyRequest &set) {
    const int64_t answer = set.passOn();
    if (set.call.status) return answer;
    const ComboRequest combo(set);
    // A larger font needs a higher box, so this is the one place where it may grow. The top stays.
    fit(combo, false, true);
    tellGroupOf(*combo);
    return answer;
}

// There is no room for raised or lowered letters.
int64_t setFontstyle(AnyRequest &set) {
    // This font serves for looking at the styles and is then dropped. The list is stored by
    // setFont, so one that is refused has changed nothing.
    FontDescription font;
    if (!FontStyleFromList(set.call, font, Value(static_cast<uint32_t>(set.a)))) return 0;
    return font.style & fontStyle::position ? set.fail(status::valueNotAllowed) : setFont(set);
}

// ---- Life, and on the way ----

int64_t initialise(AnyRequest &request) {
    const ComboRequest combo(request);
    // Assigned and not added, so `textFlag::list` is off and a new combo box can be typed into.
    // The flags come before the field's own part, which then already finds a combo box with a
    // single line; the height is fitted after it.
    combo->textFlags = textFlag::comboBox | textFlag::singleLine;
    combo->layoutFlags |= layoutFlag::scrollsSideways;
    combo->lineCount = usualLines;
    combo->selectedItem = -1;
    const int64_t answer = request.passOn();
    if (!request.call.status) fit(combo);
    return answer;
}

int64_t destroy(ComboRequest combo) {
    // The list goes first, while its combo box and items still exist.
    closeComboList(combo.record);
    TextHeaderFree(combo.record, std::exchange(combo->items, {}));
    return combo.passOn();
}

int64_t writeStream(ComboRequest combo, WriteBuffer *to) {
    // The items stand before what the field writes. readStream has to take them in the same order.
    SerialWriteText(combo.call, combo.record, combo->items, *to);
    return combo.passOn();
}
int64_t readStream(ComboRequest combo, ReadBuffer *from) {
    const bool hasItems = SerialReadText(combo.call, combo.record, *combo, combo->items, *from);
    return hasItems ? combo.passOn() : 0; // what follows would forget why there is no room
}

// ---- The mouse ----

constexpr MessageValue used = pack(1, -1), notUsed = pack(0, -1); // the high word is for scroll bars

// For readers, a line that cannot be typed into opens the list wherever it is pressed. Otherwise
// it must be the button, which is handled as a scroll bar; authors can thus still select and drag
// the rest of the box.
bool opensList(const ComboBox &combo, PagePoint point) {
    return (!isEditable(combo) && !isAuthor()) || ScrollBarIsAt(combo, point);
}

int64_t buttonDown(AnyRequest &request) {
    const ComboRequest combo(request);
    const PagePoint point = request.a.point();
    // Asked before the returns below, so that it is taken with this press and not left for a later
    // one. If the press has just closed the list, it must not open it again.
    const bool wasJustClosed = takeClosingPress(combo.record);
    if (isDisabled(*combo) && !isAuthor()) return notUsed;
    if (!opensList(*combo, point)) return request.passOn();
    {
        // This Text ends with its block, before the list opens: opening one can close another,
        // whose script may remove the book.
        Text text(request.call, *combo);
        ScrollBarMouseDown(text, point);
    }
    // Comes last for the same reason: nothing may touch the combo box after it.
    if (!wasJustClosed) openComboList(*combo, !isAuthor());
    return used;
}
int64_t mouseMove(AnyRequest &request) {
    return dragInComboList(request.record) ? int64_t{used} : request.passOn();
}
int64_t buttonUp(AnyRequest &request) {
    const ComboRequest combo(request);
    {
        Text text(request.call, *combo);
        // The button is let go even if the list takes the release below; otherwise it would stay
        // pressed.
        if (ScrollBarIsTracking(text)) ScrollBarMouseUp(text, request.a.point());
    }
    // The list is asked first. If it does not want the release, a line that cannot be typed into
    // still keeps it from the field.
    return releaseInComboList(request.record) || !isEditable(*combo) ? int64_t{used} : request.passOn();
}
int64_t autoScroll(AnyRequest &request) {
    // While the list is open, the line beneath it does not scroll along.
    return isComboListOpen(request.record) ? int64_t{used} : request.passOn();
}

// ---- Keys ----

int64_t character(AnyRequest &request) {
    constexpr uint16_t enter = 13, escape = 27;
    const ComboRequest combo(request);
    if (isAuthor()) return request.passOn();
    if (isDisabled(*combo)) return 0;
    // Enter and escape are dealt with before the typing, so they never get into the line. With no
    // instance or for a blank or control character, the search below is not tried.
    const uint16_t typed = request.a.lo();
    if (typed == enter) return leaveComboList(request.record, ListEnd::chosen), 0;
    if (typed == escape) return leaveComboList(request.record, ListEnd::givenUp), 0;
    if (isEditable(*combo)) {
        // The line is about to differ from its item, so none counts as chosen.
        combo->selectedItem = -1;
        return request.passOn();
    }
    if (typed <= ' ' || !context().instance) return 0;
    // The next item that begins so; behind the last one it starts again.
    const std::vector<std::string> items = itemsOf(*combo);
    const std::string letter(1, static_cast<char>(typed));
    const int shown = shownItem(*combo);
    // With "Apple", "Avocado" and "Pear" and the first one shown, `a` searches from 1 and finds 1.
    // Pressed again, it finds nothing from 2 on and returns to 0. With nothing shown, -1 + 1
    // begins at the top.
    int found = findItem(items, letter, shown + 1);
    if (found < 0) found = findItem(items, letter);
    if (found < 0 || found == shown) return 0;
    // An open list just moves its mark; without one, the item is chosen at once.
    if (!showInComboList(request.record, found))
        chooseItem(context().instance->number, Reference(ReferenceFromObject(request.call, request.record)),
                   found, shown);
    return 0;
}

int64_t keyDown(AnyRequest &request) {
    const ComboRequest combo(request);
    const uint16_t key = request.a.lo();
    if (isAuthor()) return request.passOn();
    // An open list gets the key first; what follows is for keys it does not want.
    if (isDisabled(*combo) || keyInComboList(request.record, key)) return 0;
    if (key == platform::VK_TAB) return leaveComboList(request.record, ListEnd::left), 0;
    if (key == platform::VK_DOWN) return openComboList(*combo, false), 0;
    if (key == platform::VK_UP || !isEditable(*combo)) return 0;
    // Deleting changes the words as typing does, so the item is forgotten here too. Backspace
    // arrives as a character.
    if (key == platform::VK_DELETE) combo->selectedItem = -1;
    return request.passOn();
}

// Words that were only typed are no item: choosing the same one again is a change that scripts hear of.
int64_t applyUndoStep(AnyRequest &request) {
    // The step must be undone first, since the line is compared as it is then. The words must be
    // equal to the letter, unlike in matchSelection, and -1 is kept if no item has them.
    const int64_t answer = request.passOn();
    const ComboRequest combo(request);
    const std::vector<std::string> items = itemsOf(*combo);
    const auto found = std::ranges::find(items, lineOf(combo));
    combo->selectedItem = static_cast<int16_t>(found == items.end() ? -1 : found - items.begin());
    return answer;
}

// While it has the focus, a line that nobody can type into looks chosen.
int64_t focus(AnyRequest &request) {
    // Other values of `how` are for the field alone and neither close the list nor change the
    // selection.
    enum : uint16_t { lost, gained };
    const ComboRequest combo(request);
    const uint16_t how = request.a.lo();
    if (how <= gained) leaveComboList(request.record, ListEnd::left);
    const int64_t answer = request.passOn();
    if (isEditable(*combo) || how > gained) return answer;
    Text text(request.call, *combo);
    const int line = 0;
    ListSetSelection(text, std::span(&line, how == gained ? 1 : 0));
    return answer;
}

// Answers `transform` with 0 in place of the field, which does not get the message.
int nothing(const ComboBox &) {
    return 0;
}

// Handlers that take an AnyRequest stand here directly; those with typed arguments are wrapped in
// `answer`. A double click is handled as a press, so that two quick presses count as two.
constexpr MessageAnswer messages[] = {
    {objectMessage::initialise, initialise},
    answer<objectMessage::destroy, destroy>,
    {objectMessage::dragStart, resized},
    {objectMessage::dragStep, resized},
    {objectMessage::dragStartCentred, resized},
    {objectMessage::dragStepCentred, resized},
    {objectMessage::dragHandle, resized},
    {objectMessage::moveBy, resized},
    {objectMessage::buttonDown, buttonDown},
    {objectMessage::doubleClick, buttonDown},
    {objectMessage::mouseMove, mouseMove},
    {objectMessage::buttonUp, buttonUp},
    {objectMessage::autoScroll, autoScroll},
    {objectMessage::character, character},
    {objectMessage::keyDown, keyDown},
    {objectMessage::applyUndoStep, applyUndoStep},
    {objectMessage::focus, focus},
    answer<objectMessage::transform, nothing>,
    answer<objectMessage::writeStream, writeStream>,
    answer<objectMessage::readStream, readStream>,
};

// ---- Properties ----

// What only fields have.
constexpr uint16_t ofFields[] = {
    property::activated,     property::baselines,     property::borderstyle, property::drawtextdirect,
    property::fieldtype,     property::indents,       property::objects,     property::selectedtextlines,
    property::singleline,    property::spacing,       property::tabspacing,  property::tabtype,
    property::textalignment, property::rangeFace,     property::rangeSize,   property::rangeStyle,
    property::firstIndent,   property::leftIndent,    property::rightIndent, property::paragraphFormat,
    property::richtext,      property::lineScrolling, property::makeHotword, property::rangeColor,
    property::graphic,       property::currentHotword};

int64_t unlessOfFields(AnyRequest &request) {
    // None of these properties may also stand in the table below: here they are unknown, for
    // reading and for setting alike.
    const bool isOfFields = std::ranges::find(ofFields, request.number) != std::end(ofFields);
    return isOfFields ? request.fail(status::unknownProperty) : request.passOn();
}

bool editable(const ComboBox &combo) {
    return isEditable(combo);
}
uint8_t setEditable(ComboRequest combo, bool on) {
    closeComboList(combo.record);
    // The flag says the opposite: it is set when nobody can type.
    setFlag(combo->textFlags, textFlag::list, !on);
    combo->layoutFlags |= layoutFlag::layoutWanted;
    return 0; // its frame has another size
}

int selectedItem(const ComboBox &combo) {
    // Scripts count from 1. No item, -1, becomes 0 and is then raised to 1, the first one.
    return std::max(combo.selectedItem + 1, 1);
}
bool setSelectedItem(ComboRequest combo, int16_t number) {
    const std::vector<std::string> items = itemsOf(*combo);
    if (items.empty()) return false;
    if (number < 1 || static_cast<size_t>(number) > items.size()) return combo.fail(status::numberOutOfRange);
    const std::string_view item = items[static_cast<size_t>(number - 1)];
    // Goes through the property, so the line is laid out and painted as after any other setting of
    // the text.
    DispatchSet(combo.call, combo.record, property::text, &item);
    // Must follow the text, whose setter looks for the words itself and would find the first of
    // two equal items. With "a", "b", "a", number 3 has to stay 2 here and not become 0.
    combo->selectedItem = static_cast<int16_t>(number - 1);
    return !combo.call.status;
}

int64_t setText(AnyRequest &set) {
    // The field first takes the words, because matchSelection reads them from the line.
    const int64_t answer = set.passOn();
    // While the list is open, its line only shows what may be chosen.
    if (!set.call.status && !isComboListOpen(set.record)) matchSelection(ComboRequest(set));
    return answer;
}

// Within this namespace the name hides `engine::has`, so the table of properties has to write that
// one in full.
template<uint8_t flag>
bool has(const ComboBox &combo) {
    return combo.comboFlags & flag;
}
bool setScrollable(ComboRequest combo, bool on) {
    closeComboList(combo.record);
    setFlag(combo->comboFlags, comboScrolls, on);
    return true;
}
bool setSorted(ComboRequest combo, bool on) {
    closeComboList(combo.record);
    // The flag must be on before the items are stored again, since storeItems sorts by it. Turning
    // it off leaves the items in their present order.
    setFlag(combo->comboFlags, comboSorted, on);
    if (!on) return true;
    if (!storeItems(combo, dropdownitems(*combo))) return false;
    // Sorting has given the items other numbers, so the chosen one is looked up again by its
    // words.
    matchSelection(combo);
    return true;
}

bool setLineCount(ComboRequest combo, uint16_t count) {
    // A stored 0 means the usual 5 lines, so it cannot be set as a number of its own.
    if (count == 0) return combo.fail(status::valueNotAllowed);
    combo->lineCount = count;
    return true;
}

// Each way to change the place or the font needs its entry, because each can give the box a wrong
// height. Entries with nullptr replace the setter alone.
constexpr PropertyAccess properties[] = {
    engine::has<property::selectedItem, selectedItem, setSelectedItem>,
    engine::has<property::scrollable, has<comboScrolls>, setScrollable>,
    engine::has<property::sortitems, has<comboSorted>, setSorted>,
    engine::has<property::dropdownitems, dropdownitems, setItems>,
    engine::has<property::linecount, linesShown, setLineCount>,
    shows<property::editable, editable, setEditable>,
    {property::text, nullptr, setText},
    {property::textRange, nullptr, setText},
    {property::bounds, nullptr, setPlace},
    {property::boundsNoNotify, nullptr, setPlace},
    {property::position, nullptr, setPlace},
    {property::size, nullptr, setPlace},
    {property::fontface, nullptr, setFont},
    {property::fontsize, nullptr, setFont},
    {property::fontstyle, nullptr, setFontstyle},
    {property::fontDescription, nullptr, setFont},
};

} // namespace

constinit const ClassProcedures comboBoxClass{
    &fieldClass, messages, properties, {.get = unlessOfFields, .set = unlessOfFields}};

// Splits the text at each call. A number is good for the list it was found in and must be checked
// again once the items may have changed.
std::vector<std::string> itemsOf(const ComboBox &combo) {
    return split(plainWords(&combo, combo.items));
}

int findItem(const std::vector<std::string> &items, std::string_view text, int from) {
    // Keeps the first partial match while it looks on for an equal one: in "Applesauce", "Apple"
    // the text "apple" first notes 0 and then returns 1. The text may also be the longer one:
    // "Apple pie" finds "Apple". Empty items are passed over, and an empty text finds nothing.
    int found = -1;
    for (size_t i = static_cast<size_t>(std::max(from, 0)); i < items.size() && !text.empty(); ++i) {
        const size_t length = std::min(items[i].size(), text.size());
        if (length == 0 || platform::lstrcmpi(items[i].substr(0, length), text.substr(0, length))) continue;
        if (items[i].size() == text.size()) return static_cast<int>(i);
        if (found < 0) found = static_cast<int>(i);
    }
    return found;
}

int shownItem(ComboBox &combo) {
    CallRecord own;
    const std::vector<std::string> items = itemsOf(combo);
    const int item = combo.selectedItem;
    const bool isThere = item >= 0 && static_cast<size_t>(item) < items.size();
    // Compares letter by letter, so a line that differs just in case no longer shows its item. The
    // number is checked first, as the items may have become fewer.
    return isThere && Text(own, combo).characters() == items[static_cast<size_t>(item)] ? item : -1;
}

// Works in two halves, with the text set in between. The target is let go before that and found
// again afterwards by its reference, because the combo box may have gone meanwhile.
void chooseItem(Client client, const Reference &reference, int item, int before) {
    CallRecord own;
    std::string words;
    {
        const Target target(own, reference);
        auto *const combo = reinterpret_cast<ComboBox *>(target.record());
        const std::vector<std::string> items = combo ? itemsOf(*combo) : std::vector<std::string>();
        // A combo box that no longer exists has given an empty list, so this returns before it is
        // used below.
        if (item < 0 || static_cast<size_t>(item) >= items.size()) return;
        // Nothing to do if the line still shows it. If scripts have changed the line, the same
        // item is written again, but without a message.
        if (item == before && item == shownItem(*combo)) return;
        words = items[static_cast<size_t>(item)];
    }
    const std::string_view text = words;
    CDBSETVALUEEX(own, client, reference, property::text, &text);
    if (own.status || item == before) return;
    {
        const Target target(own, reference);
        auto *const combo = reinterpret_cast<ComboBox *>(target.record());
        if (!combo) return;
        combo->selectedItem = static_cast<int16_t>(item); // there may be several with these words
        OBJTOUCH(combo);
    }
    // Scripts run once the call has ended, when the locals here are gone. The function therefore
    // holds its own copy of the words and makes the view of them inside.
    afterCall([=] {
        const std::string_view chosen = words;
        sendScriptMessage(client, data::message::SelectChange, reference, &chosen);
    });
}

} // namespace engine
