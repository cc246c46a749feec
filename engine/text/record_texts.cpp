/*
 * Keeps for a page a list of near offsets to text headers, sorted by the id in recordField, so
 * that looking up is a binary search. Adding finds the place, makes header and slot, and inserts.
 * Syncing drops entries whose id the background's table no longer has. The spans point straight
 * into the page's segment, so a span has to be fetched again after the array was resized or its
 * count was raised.
 */
#include "engine/text/record_texts.h"

#include "engine/classes/id_table.h"
#include "engine/classes/near_arrays.h"
#include "engine/text/text.h"

#include <algorithm>

namespace engine {
namespace {

using data::Page, data::RecordTextHeader, data::RecordTextList, data::TextHeader;

// The rest of the count word is a separate bit that setCount leaves alone: 0x8003 means 3 entries,
// and setting 4 writes 0x8004.
constexpr uint16_t countBits = 0x7FFF;

std::span<Near<RecordTextHeader>> textsOf(const Page &page) {
    const RecordTextList *const list = page.recordTexts ? nearRecord(&page, page.recordTexts) : nullptr;
    CallRecord own;
    if (!list) return {};
    return itemsOf<Near<RecordTextHeader>>(own, &page, page.recordTexts, list->count & countBits,
                                           sizeof *list);
}

uint32_t fieldOf(const Page &page, Near<RecordTextHeader> text) {
    const RecordTextHeader *const header = nearRecord(&page, text);
    return header ? uint32_t{header->recordField} : 0;
}

// The first entry whose id is not smaller. Among 10 and 20, 15 gives the place of 20, and 30 gives
// the end.
auto placeOf(const Page &page, std::span<Near<RecordTextHeader>> texts, uint32_t recordField) {
    return std::ranges::lower_bound(texts, recordField, {},
                                    [&](Near<RecordTextHeader> text) { return fieldOf(page, text); });
}

void setCount(Page &page, size_t count) {
    RecordTextList *const list = nearRecord(&page, page.recordTexts);
    list->count = static_cast<uint16_t>((list->count & ~countBits) | count);
    OBJTOUCH(&page);
}

} // namespace

Near<TextHeader> recordText(const Page &page, uint32_t recordField) {
    const auto texts = textsOf(page);
    const auto place = placeOf(page, texts, recordField);
    // For an id that is not in the list the search stops at the next larger one, so the id itself
    // is compared too.
    if (place == texts.end() || fieldOf(page, *place) != recordField) return Near<TextHeader>(0);
    return Near<TextHeader>(place->offset);
}

std::optional<uint32_t> recordFieldNaming(const Page &page, Near<data::Hotword> hotword) {
    CallRecord own;
    for (const Near<RecordTextHeader> text : textsOf(page)) {
        const RecordTextHeader *const header = nearRecord(&page, text);
        const auto *const table = header && header->runs ? nearRecord(&page, header->runs) : nullptr;
        if (!table) continue;
        for (const data::StyleRun &run :
             itemsOf<data::StyleRun>(own, &page, header->runs, table->count, sizeof *table))
            if (run.hotword.offset == hotword.offset) return header->recordField;
    }
    return std::nullopt;
}

Near<TextHeader> RecordTextListAdd(CallRecord &call, Page &page, uint32_t recordField) {
    const auto before = textsOf(page);
    // Kept as an index, because the array is fetched again after it has grown.
    const auto at = static_cast<size_t>(placeOf(page, before, recordField) - before.begin());
    const size_t count = before.size() + 1;
    const Near<RecordTextHeader> made(OBJNEWNEAR(call, &page, sizeof(RecordTextHeader)).offset);
    if (!made) return Near<TextHeader>(0);
    if (!resizeArray<Near<RecordTextHeader>>(call, &page, page.recordTexts, count, sizeof(RecordTextList))) {
        // Freed with a record of its own, so that the caller still finds the status of the failed
        // resize in call.
        CallRecord own;
        OBJFREENEAR(own, &page, made);
        return Near<TextHeader>(0);
    }
    nearRecord(&page, made)->recordField = recordField;
    // Must come before textsOf, whose span would otherwise lack the new last slot. Adding 15 to 10
    // and 20 has place 1 and count 3, and gives 10, 15, 20.
    setCount(page, count);
    insertItem(textsOf(page), at, made);
    return Near<TextHeader>(made.offset);
}

void FreeRecordTexts(Page &page) {
    for (const Near<RecordTextHeader> text : textsOf(page))
        TextHeaderFree(&page, Near<TextHeader>(text.offset));
    if (page.recordTexts) setCount(page, 0);
}

void PageRecordTextsSync(Page &page, const data::Background &background) {
    if (page.recordFieldStamp == background.recordFieldStamp) return;
    page.recordFieldStamp = background.recordFieldStamp;
    auto texts = textsOf(page);
    if (texts.empty()) return;
    CallRecord own;
    const StoreFile file = OBJGETFILE(&page);
    // Asked before anything is dropped: the mark is cleared below only if it was not set by
    // earlier changes, which still have to be saved.
    const bool wasChanged = ObjFileInfo(own, file).changed;
    // From the back, so that erasing moves only entries that have been looked at already.
    for (size_t i = texts.size(); i-- > 0;) {
        if (findById(own, &background, background.ids, fieldOf(page, texts[i]))) continue;
        TextHeaderFree(&page, Near<TextHeader>(texts[i].offset));
        eraseItem(texts, i);
        texts = texts.first(texts.size() - 1);
    }
    setCount(page, texts.size());
    if (!wasChanged) ObjFileClearChanged(own, file);
}

} // namespace engine
