/*
 * Ties hotword records to the characters of a text. The style runs say which characters belong to
 * which hotword, so searches go over the runs, and creating or removing one rewrites them through
 * a RunList. When the user deletes hotwords, haveHotwordsHeard first leaves them in the edit state
 * and refuses; tellHotwordsThatGo then sends them Destroy, and the repeated command passes if text
 * and selection are unchanged. The last part makes, reads and frees the records and rebuilds the
 * list that a field has of them.
 */
#include "engine/text/hotwords.h"

#include "data/default-handlers.h"
#include "engine/classes/class_table.h"
#include "engine/classes/id_table.h"
#include "engine/classes/near_arrays.h"
#include "engine/clients/references.h"
#include "engine/clients/target.h"
#include "engine/copying/object_stream.h"
#include "engine/editing/focus.h"
#include "engine/objects/hotword_class.h"
#include "engine/objects/object_list.h"
#include "engine/text/caret.h"
#include "engine/text/runs.h"
#include "engine/text/text_undo.h"

#include <bit>

namespace engine {

using data::Hotword, data::StyleRun;

namespace {

bool isSame(HotwordPlace a, HotwordPlace b) {
    return a.offset == b.offset;
}
HotwordPlace placeOf(const void *hotword) {
    CallRecord own;
    return HotwordPlace(OBJOPTOOH(own, hotword).offset);
}

// An id must have been chosen.
bool settle(CallRecord &call, Hotword &hotword, const data::Field &field) {
    const bool isOfPage = classOf(&field) == objectClass::RecordField;
    // The class stands in the word before the record. One that has travelled may have been of the other.
    reinterpret_cast<data::Stored<uint16_t> *>(&hotword)[-1] =
        isOfPage ? objectClass::RHOTWORD : objectClass::Hotword;
    CallRecord own;
    hotword.owner.offset = OBJOPTOOH(own, &field).offset;
    const data::Page &layer = layerAround(reinterpret_cast<std::byte *>(&hotword));
    // The table takes the id from the record, which is why it must be there already. On false the
    // callers free the record.
    return IdTableAdd(call, &layer, layer.ids, hotword.id, Near<void>(placeOf(&hotword).offset));
}

} // namespace

// ---- Where they are ----

std::vector<HotwordPlace> hotwordsOf(std::span<const StyleRun> runs) {
    // Compares with the last one found: runs of A, A, none, A, B give A, B. A hotword would come
    // twice if another one stood between its runs.
    std::vector<HotwordPlace> hotwords;
    for (const StyleRun &run : runs)
        if (run.hotword && (hotwords.empty() || !isSame(hotwords.back(), run.hotword)))
            hotwords.push_back(run.hotword);
    return hotwords;
}

TextRange HotwordRange(const Text &text, HotwordPlace hotword) {
    const auto names = [&](const StyleRun &run) { return isSame(run.hotword, hotword); };
    const auto runs = text.runs();
    const auto first = std::ranges::find_if(runs, names);
    // Runs without a hotword hold 0, so a place of 0 would match them and has to be ruled out.
    if (!hotword || first == runs.end()) return {};
    // This is one past the last run that names it, hence the - 1 below: for runs 2 and 3 it is 4,
    // and the range ends with run 3.
    const auto behind = std::find_if_not(first, runs.end(), names);
    return {text.runStart(static_cast<size_t>(first - runs.begin())),
            text.runEnd(static_cast<size_t>(behind - runs.begin()) - 1)};
}

Hotword *HotwordAt(const Text &text, int position) {
    const HotwordPlace hotword = text.runs()[text.runAt(position)].hotword;
    return hotword && text.inSegment() ? nearRecord(text.inSegment(), hotword) : nullptr;
}

Hotword *HotwordAtPoint(const Text &text, platform::Point point) {
    if (hotwordsOf(text.runs()).empty() || !platform::PtInRect(text.area(), point)) return nullptr;
    const int line = LineAtHeight(text, point.y);
    const Line &found = LineAt(text, line);
    const int top = LineTop(text, line);
    // The line found is checked against its own height and both ends of its text, so a point in
    // the empty space around the letters hits nothing.
    if (point.y < top || point.y >= top + found.height() || point.x < LineLeft(text, line) ||
        point.x >= PositionToX(text, line, LineTextEnd(text, line)))
        return nullptr;
    return HotwordAt(text, LinePositionAtX(text, line, point.x, true));
}

platform::Rect HotwordRect(const Text &text, HotwordPlace hotword) {
    TextRange range = HotwordRange(text, hotword);
    if (range.isEmpty()) return {};
    const int line = LineOfPosition(text, range.from);
    // For a hotword from 10 to 40 on a line whose text ends at 25, the rectangle covers 10 to 25.
    range.to = std::min(range.to, LineTextEnd(text, line));
    const int top = LineTop(text, line);
    return {PositionToX(text, line, range.from), top, PositionToX(text, line, range.to),
            top + LineHeight(text, line)};
}

uint8_t HotwordStyle(const data::Book &book, const Hotword &hotword) {
    // If several flags are set, the first in the order of the table wins; its leading 0 matches
    // nothing.
    for (const uint8_t flag : hotwordFlag::styles)
        if (hotword.hotwordFlags & flag) return flag;
    // The low five bits are a place in the table: 2 gives framed, while 0 and anything from 6 up
    // give colored.
    const size_t ofBook = book.flags2 & 0x1F;
    return ofBook > 0 && ofBook < std::size(hotwordFlag::styles) ? hotwordFlag::styles[ofBook]
                                                                 : hotwordFlag::colored;
}

// ---- The selection ----

HotwordKind HotwordRangeKind(const Text &text, TextRange range) {
    if (range.isEmpty()) return HotwordKind::none;
    // The end is exclusive; without the - 1 a run that merely begins there would count as part of
    // the range.
    const size_t first = text.runAt(range.from), last = text.runAt(range.to - 1);
    const HotwordPlace hotword = text.runs()[first].hotword;
    // Plain characters have the place 0 and differ like any other, so a range of half a hotword
    // and half plain text is `several`.
    for (const StyleRun &run : text.runs().subspan(first, last - first + 1))
        if (!isSame(run.hotword, hotword)) return HotwordKind::several;
    return hotword ? HotwordKind::one : HotwordKind::none;
}

HotwordPlace HotwordAtCaret(const Text &text) {
    if (!text.edit()) return HotwordPlace(0);
    const TextRange selected = text.edit()->selection();
    // Without a selection the letter before the caret decides: at 5 that is letter 4, so a caret
    // right behind a hotword still stands in it. At 0 there is no such letter.
    const int position = selected.isEmpty() ? selected.from - 1 : selected.from;
    return position < 0 ? HotwordPlace(0) : HotwordPlace(text.runs()[text.runAt(position)].hotword);
}

HotwordKind HotwordSelectionKind(const Text &text) {
    if (!text.edit()) return HotwordKind::none;
    const TextRange selected = text.edit()->selection();
    if (!selected.isEmpty()) return HotwordRangeKind(text, selected);
    return HotwordAtCaret(text) ? HotwordKind::one : HotwordKind::none;
}

// An empty range counts as `none` and so falls through to the letter before it, as does a range
// with several hotwords.
HotwordPlace hotwordReplacing(const Text &text, TextRange range) {
    if (HotwordRangeKind(text, range) == HotwordKind::one) return text.runs()[text.runAt(range.from)].hotword;
    return range.from > 0 ? HotwordPlace(text.runs()[text.runAt(range.from - 1)].hotword) : HotwordPlace(0);
}

// The same hotword must stand on both sides. Within one from 0 to 10, the range 5 to 8 gives that
// hotword, but 5 to 10 gives none, as nothing of it is left behind the range.
HotwordPlace hotwordAround(const Text &text, TextRange range) {
    const HotwordPlace before = hotwordReplacing(text, {range.from, range.from});
    const bool goesOn =
        before && range.to < text.length() && isSame(text.runs()[text.runAt(range.to)].hotword, before);
    return goesOn ? before : HotwordPlace(0);
}

// ---- Changing ----

uint32_t HotwordCreate(Text &text, TextRange range) {
    if (range.isEmpty()) return fail(text.call, status::nothingSelected), 0;
    // Hotwords that the new one would cover still count towards the limit.
    if (hotwordsOf(text.runs()).size() >= mostHotwords) return fail(text.call, status::tooManyHotwords), 0;
    if (!TextUndoRecord(text, textChange::newHotword)) return 0;
    const HotwordPlace made = newHotword(text);
    if (!made) return 0;
    const uint32_t id = nearRecord(text.inSegment(), made)->id;
    RunList runs(text);
    for (StyleRun &run : runs.range(range)) run.hotword = made;
    if (runs.store()) return id;
    // The runs were not stored, so the new record has no text and is freed here; the status that
    // tells why is kept across that.
    const uint8_t status = text.call.status;
    FreeObject(nearRecord(text.inSegment(), made));
    text.call.status = status;
    return 0;
}

uint32_t HotwordRemoveAtCaret(Text &text) {
    if (!HotwordAtCaret(text)) return fail(text.call, status::objectNotFound), 0;
    if (!TextUndoRecord(text, textChange::hotwordRemoved)) return 0;
    // The first lookup serves to refuse before an undo step is made; the place to work with is
    // asked for after that step.
    const HotwordPlace hotword = HotwordAtCaret(text);
    const Hotword *const record = hotword ? nearRecord(text.inSegment(), hotword) : nullptr;
    if (!record) return fail(text.call, status::objectNotFound), 0;
    // Read before the runs are stored, because a record that no run names any more is freed.
    const uint32_t id = record->id;
    RunList runs(text);
    for (StyleRun &run : runs.range(HotwordRange(text, hotword))) run.hotword = HotwordPlace(0);
    return runs.store() ? id : 0;
}

bool HotwordSetText(Text &text, HotwordPlace hotword, std::string_view words) {
    const TextRange range = HotwordRange(text, hotword);
    if (range.isEmpty()) return false;
    // The style is that of the letter before the given position, so + 1 takes it from the first
    // letter of the hotword and the new words still belong to it.
    return text.replace(range, words, styleBefore(text, range.from + 1));
}

// A deletion that waits for scripts. The characters and the selection are those at the time of the
// command, to show later whether a script has changed them; `haveHeard` is set once the messages
// are sent.
struct GoingHotwords {
    std::vector<Reference> hotwords;
    std::string characters; // of their text
    TextRange selected;
    bool haveHeard = false;
};

bool haveHotwordsHeard(Text &text, TextRange range, HotwordPlace stays) {
    if (range.isEmpty() || !text.edit() || classOf(&text.field()) == objectClass::RecordField) return true;
    const size_t first = text.runAt(range.from), last = text.runAt(range.to - 1);
    GoingHotwords going{.characters = std::string(text.characters()), .selected = text.edit()->selection()};
    for (const HotwordPlace hotword : hotwordsOf(text.runs().subspan(first, last - first + 1))) {
        const TextRange whole = HotwordRange(text, hotword);
        // Only hotwords that lie wholly in the range go. With a range from 5 to 20, one from 3 to
        // 8 keeps its first letters and hears nothing.
        if (isSame(hotword, stays) || whole.from < range.from || whole.to > range.to) continue;
        going.hotwords.emplace_back(ReferenceFromObject(text.call, nearRecord(text.inSegment(), hotword)));
    }
    // Taken out whatever comes of it, so one hearing allows one deletion. If a script has changed
    // something, the answer is false and the next command starts over.
    const std::shared_ptr<GoingHotwords> told = std::exchange(text.edit()->going, nullptr);
    if (told && told->haveHeard)
        return told->characters == going.characters && told->selected == going.selected;
    if (going.hotwords.empty()) return true;
    text.edit()->going = std::make_shared<GoingHotwords>(std::move(going));
    return false;
}

bool tellHotwordsThatGo(Client client, Value focus) {
    // Looked up anew each time, since a script may move the focus or close the instance while the
    // messages are sent.
    const auto edit = [&] {
        const Instance *const instance = instanceOf(client);
        const bool isThere = instance && instance->focus && Value(instance->focus->object) == focus;
        return isThere ? instance->textEdit.get() : nullptr;
    };
    // Taken out while the scripts run, so that a nested call finds nothing waiting and tells
    // nobody twice.
    const std::shared_ptr<GoingHotwords> going = edit() ? std::exchange(edit()->going, nullptr) : nullptr;
    // A hearing that the repeated command has not used up is dropped here, and false keeps the
    // command from being given yet again.
    if (!going || going->haveHeard) return false;
    for (const Reference &hotword : going->hotwords) {
        ScriptMessage message{hotword};
        CdbNotifyInstance(client, event::scriptMessage, data::message::Destroy, &message);
    }
    going->haveHeard = true;
    // Put back for the repeated command, provided that the same object still has the focus.
    if (edit()) edit()->going = going;
    return edit() != nullptr;
}

// ---- For the text engine ----

HotwordPlace newHotword(Text &text) {
    void *const inSegment = text.inSegment();
    if (!inSegment) return fail(text.call, status::notAllowedNow), HotwordPlace(0);
    data::Page &layer = layerAround(static_cast<std::byte *>(inSegment));
    const auto id = static_cast<uint32_t>(DispatchSend(text.call, &layer, objectMessage::nextId));
    // A failure shows in the status, not in the id.
    if (text.call.status) return HotwordPlace(0);
    const HotwordPlace made(OBJNEWNEAR(text.call, inSegment, sizeof(Hotword), objectClass::Hotword).offset);
    Hotword *const hotword = made ? nearRecord(inSegment, made) : nullptr;
    if (!hotword) return HotwordPlace(0);
    hotword->id = id;
    if (settle(text.call, *hotword, text.field())) return made;
    // With a call record of its own, freeing leaves the status from `settle` in text.call.
    CallRecord own;
    OBJFREENEAR(own, inSegment, made);
    return HotwordPlace(0);
}

HotwordPlace readHotword(CallRecord &call, const void *inSegment, const data::Field &field,
                         ReadBuffer &from) {
    auto *const layer = const_cast<data::Page *>(&layerAround(static_cast<const std::byte *>(inSegment)));
    std::byte *const read = SerialReadObject(call, layer, from);
    if (!read) return HotwordPlace(0);
    auto &hotword = *reinterpret_cast<Hotword *>(read);
    const bool isOne = isHotword(classOf(read));
    // A record of another class is not looked up; it ends at the failure below.
    const HotwordPlace known(isOne ? uint16_t{findById(call, layer, layer->ids, hotword.id).offset}
                                   : uint16_t{0});
    if (known) {
        const Hotword *const there = nearRecord(layer, known);
        // The id alone is not enough: a record of another class or field that has it is a clash,
        // and the stream fails. This is worked out before the copy is freed, because it compares
        // with that copy.
        const bool isItself = there && classOf(there) == classOf(read) && fieldOfHotword(there) == &field;
        FreeObject(read);
        return isItself ? known : (from.fail(), HotwordPlace(0));
    }
    if (isOne && settle(call, hotword, field)) return placeOf(read);
    FreeObject(read);
    from.fail();
    return HotwordPlace(0);
}

// With A and B named before and B still named, A is freed. The runs themselves are left alone.
void freeHotwords(const void *inSegment, std::span<const StyleRun> named,
                  std::span<const StyleRun> stillNamed) {
    const std::vector<HotwordPlace> before = hotwordsOf(named);
    if (before.empty()) return;
    std::vector<uint16_t> kept;
    for (const HotwordPlace hotword : hotwordsOf(stillNamed)) kept.push_back(hotword.offset);
    // The binary search below needs the offsets in order.
    std::ranges::sort(kept);
    for (const HotwordPlace hotword : before) {
        if (std::ranges::binary_search(kept, uint16_t{hotword.offset})) continue;
        Hotword *const record = nearRecord(inSegment, hotword);
        // A damaged text may name anything, and name it twice.
        if (record && isHotword(classOf(record))) FreeObject(record);
    }
}

bool listHotwords(CallRecord &call, data::Field &field, std::span<const StyleRun> runs) {
    const std::vector<HotwordPlace> hotwords = hotwordsOf(runs);
    // Without hotwords there is still work when the field has an old list, which must then be
    // emptied.
    if (classOf(&field) == objectClass::RecordField || (hotwords.empty() && !field.hotwords)) return true;
    // The list has no count of its slots, so these follow from that of the hotwords: up to a quarter more.
    const size_t step = std::max<size_t>(std::bit_floor(hotwords.size()) / 4, 1);
    // 100 hotwords give a step of 64 / 4 = 16 and so 112 slots; 9 give a step of 2 and 10 slots;
    // none give 0.
    const size_t slots = (hotwords.size() + step - 1) / step * step;
    if (!resizeArray<data::HotwordEntry>(call, &field, field.hotwords, slots)) return false;
    field.hotwordCount = static_cast<uint16_t>(hotwords.size());
    const auto entries = itemsOf<data::HotwordEntry>(call, &field, field.hotwords, slots);
    // Clears the spare slots too, so that nothing old stands behind the last hotword.
    std::ranges::fill(entries, data::HotwordEntry{});
    for (size_t i = 0; i < hotwords.size(); ++i) {
        const Hotword *const hotword = nearRecord(&field, hotwords[i]);
        entries[i].id = hotword ? uint32_t{hotword->id} : 0;
        entries[i].hotword = hotwords[i];
    }
    return true;
}

} // namespace engine
