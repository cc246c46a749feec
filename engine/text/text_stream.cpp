/*
 * Writes texts to a stream and reads them back. A text travels as its length, a block of
 * characters and its style runs, and the resource, font or hotword that a run needs comes directly
 * behind that run. The reader must therefore take things in the very order in which the writer put
 * them. While reading, runs collect uses of formats, embedded objects and hotwords, which either
 * pass to the text or go back through `releaseRuns`.
 */
#include "engine/text/text_stream.h"

#include "engine/books/book_file.h"
#include "engine/classes/near_arrays.h"
#include "engine/copying/object_items.h"
#include "engine/copying/object_stream.h"
#include "engine/text/embedded.h"
#include "engine/text/hotwords.h"
#include "engine/text/text.h"

#include <algorithm>
#include <cstring>

namespace engine {

using data::StyleRun, data::StyleRunTable, data::TextChars, data::TextHeader;

namespace {

data::Book &bookOf(const void *inSegment) {
    return *bookOfObject(inSegment)->record;
}

void putFont(const FontDescription &font, WriteBuffer &to) {
    to.putBytes(std::as_bytes(std::span(&font, 1)));
}
FontDescription takeFont(ReadBuffer &from) {
    FontDescription font{};
    // `font` starts zeroed, so whatever the copy doesn't fill is zero.
    const auto bytes = from.bytes(sizeof font);
    std::ranges::copy(bytes, reinterpret_cast<std::byte *>(&font));
    return font;
}

// A block of items that knows how many there are, and how many it has room for: a byte more than that.
template<class Record, class Item>
Near<Record> newBlock(CallRecord &call, const void *inSegment, std::span<const Item> items) {
    const Near<Record> made(
        OBJNEWNEAR(call, inSegment, static_cast<uint32_t>(sizeof(Record) + items.size_bytes() + 1)).offset);
    if (!made) return made;
    Record &record = *nearRecord(inSegment, made);
    // Capacity and count start out equal; the spare byte asked for above is not counted in either.
    record.capacity = record.count = static_cast<uint16_t>(items.size());
    std::memcpy(&record + 1, items.data(), items.size_bytes());
    return made;
}

} // namespace

// ---- Fonts ----

void writeFont(const void *object, uint16_t format, WriteBuffer &to) {
    putFont(FormatDescribe(bookOf(object), format), to);
}

uint16_t readFont(CallRecord &call, const void *object, uint16_t none, ReadBuffer &from) {
    const FontDescription font = takeFont(from);
    // A stream that has failed counts as plain, so that no format is made from a font that was
    // only partly read.
    const bool isPlain = !from.isGood() || sameFont(font, FormatDescribe(bookOf(object), none));
    const uint16_t format = isPlain ? none : FormatFindOrAdd(call, bookOf(object), font);
    // When no format could be made, the buffer fails too and 0 is returned, which need not be
    // `none`.
    if (!isPlain && !format) from.fail(call.status);
    return format;
}

// ---- Runs ----

// Formats and hotwords are numbered by their first use, and follow there, as does the resource of a picture
// between the words.

void SerialWriteRuns(CallRecord &call, const void *inSegment, std::span<const StyleRun> runs, int start,
                     WriteBuffer &to) {
    // The runs themselves are sent as copies with local numbers replaced. Formats 9, 4, 9 go out
    // as `plainFormat` + 1, + 2 and + 1, with a font behind the first and second run only.
    to.putWord(static_cast<uint16_t>(runs.size()));
    std::vector<uint16_t> formats, hotwords;
    for (const StyleRun &run : runs) {
        const auto known = std::ranges::find(formats, uint16_t{run.format});
        const bool isDescribed = run.format == plainFormat || known != formats.end();
        StyleRun copy = run;
        // The first run may begin before the part that is sent, so it always starts at 0. With
        // `start` 10, runs at 4 and 15 go out as 0 and 5.
        copy.start = static_cast<uint16_t>(&run == runs.data() ? 0 : run.start - start);
        if (run.format != plainFormat)
            copy.format = static_cast<uint16_t>(known - formats.begin() + plainFormat + 1);
        // Hotwords are numbered from 1, since 0 says that the run has none. A run whose hotword
        // has no record is sent without one.
        const auto knownHotword = std::ranges::find(hotwords, uint16_t{run.hotword.offset});
        const void *const hotword = run.hotword ? nearRecord(inSegment, run.hotword) : nullptr;
        copy.hotword.offset =
            hotword ? static_cast<uint16_t>(knownHotword - hotwords.begin() + 1) : uint16_t{0};
        const ResourceReference object = objectIn(inSegment, run);
        // The flag stays only if the object is really found, because the reader expects a record
        // behind each run that has it. `value` means something here alone, so it is cleared either
        // way.
        setFlag(copy.flags, runFlag::object, static_cast<bool>(object));
        if (run.flags & runFlag::object) copy.value = 0;
        to.putBytes(std::as_bytes(std::span(&copy, 1)));
        if (object) {
            data::EmbeddedObject record{};
            record.type = object.type;
            // One more than the id, which readObject takes off again after readResource has given
            // the number used here.
            record.resource = static_cast<uint16_t>(object.id + 1);
            to.putRecord(record);
            // With a call record of its own, a resource that can't be written doesn't set the
            // caller's status.
            CallRecord own;
            writeResource(own, inSegment, record.type, record.resource, to);
        }
        // Settled before the lists grow, since push_back can invalidate the iterators found above.
        const bool isNewHotword = hotword && knownHotword == hotwords.end();
        if (!isDescribed) {
            formats.push_back(run.format);
            putFont(FormatDescribe(bookOf(inSegment), run.format), to);
        }
        if (!isNewHotword) continue;
        hotwords.push_back(run.hotword.offset);
        if (!SerialWriteObject(call, hotword, to)) return;
    }
}

// One that can't be had here leaves its place empty.
static void readObject(CallRecord &call, const void *inSegment, StyleRun &run, ReadBuffer &from) {
    const auto sent = from.record<data::EmbeddedObject>();
    const uint16_t used = readResource(call, inSegment, sent.type, sent.resource, from);
    // Cleared before the check, so that without a resource the run is left as ordinary text with
    // its format.
    run.flags = 0;
    run.value = 0;
    if (!used) return;
    BookFile &book = *bookOfObject(inSegment);
    EmbedCreate(call, inSegment, run, {{sent.type, static_cast<uint16_t>(used - 1), book.number}, {}, {}},
                from.resources);
    // Only after EmbedCreate, so that the resource is not let go before the new object can refer
    // to it.
    releaseResource(book, sent.type, used);
}

// Each run that was read holds a use of its format, so these go back for all of them, whatever
// `taken` says. Objects and hotwords are compared with `taken`, which names the runs still in use.
void releaseRuns(const void *inSegment, std::span<const StyleRun> read, std::span<const StyleRun> taken) {
    for (const StyleRun &run : read) FormatRelease(bookOf(inSegment), run.format);
    freeObjects(inSegment, read, taken);
    freeHotwords(inSegment, read, taken);
}

std::vector<StyleRun> SerialReadRuns(CallRecord &call, const void *inSegment, const data::Field &field,
                                     std::span<const StyleRun> present, int length, ReadBuffer &from) {
    data::Book &book = bookOf(inSegment);
    // Pairs the numbers in the stream with those given here, so that a later run with the same
    // number finds what the first one brought.
    std::vector<std::pair<uint16_t, uint16_t>> formats, hotwords; // there and here
    std::vector<StyleRun> runs;
    for (size_t left = from.count(sizeof(StyleRun)); left > 0; --left) {
        StyleRun run{};
        const auto bytes = from.bytes(sizeof run);
        std::ranges::copy(bytes, reinterpret_cast<std::byte *>(&run));
        if (run.flags & runFlag::object) readObject(call, inSegment, run, from);
        // Starts must rise and lie within the text: 0, 5, 5 is refused. The run still goes through
        // the steps below, and the check at the end of the loop drops it with the others.
        if (run.start >= length || (!runs.empty() && run.start <= runs.back().start)) from.fail();
        if (run.format != plainFormat) {
            const auto known =
                std::ranges::find(formats, uint16_t{run.format}, &std::pair<uint16_t, uint16_t>::first);
            if (known == formats.end()) {
                const FontDescription font = takeFont(from);
                // The first run gets its use of the format from FormatFindOrAdd; later runs with
                // the same number add one each. After a failure the format is 0, which the check
                // below catches.
                formats.emplace_back(run.format, from.isGood() ? FormatFindOrAdd(call, book, font) : 0);
                run.format = formats.back().second;
            } else {
                run.format = known->second;
                FormatAddRef(book, run.format);
            }
        }
        if (run.hotword) {
            // Kept because `run.hotword` is overwritten next, while the list needs the number from
            // the stream.
            const uint16_t there = run.hotword.offset;
            const auto known = std::ranges::find(hotwords, there, &std::pair<uint16_t, uint16_t>::first);
            run.hotword = known != hotwords.end() ? HotwordPlace(known->second)
                                                  : readHotword(call, inSegment, field, from);
            if (known == hotwords.end()) hotwords.emplace_back(there, run.hotword.offset);
        }
        // Added before the check, so that what a failing run already holds is released as well.
        runs.push_back(run);
        if (from.isGood() && run.format && !call.status) continue;
        CallRecord own;
        releaseRuns(inSegment, runs, present);
        return {};
    }
    return runs;
}

// ---- Texts ----

std::string_view plainWords(const void *inSegment, Near<TextHeader> text) {
    const TextHeader *const header = text ? nearRecord(inSegment, text) : nullptr;
    const TextChars *const block =
        header && header->characters ? nearRecord(inSegment, header->characters) : nullptr;
    // Trouble with the items is not reported to the caller, who just gets no words. The view
    // points at the stored characters and doesn't own them.
    CallRecord own;
    const auto characters =
        block ? itemsOf<char>(own, inSegment, header->characters, block->count, sizeof *block)
              : std::span<char>();
    return {characters.data(), characters.size()};
}

Near<TextHeader> newPlainText(CallRecord &call, const void *inSegment, std::string_view words) {
    const Near<TextHeader> made(OBJNEWNEAR(call, inSegment, sizeof(TextHeader)).offset);
    if (!made) return made;
    nearRecord(inSegment, made)->characters =
        newBlock<TextChars>(call, inSegment, std::as_bytes(std::span(words)));
    // The caller gets a whole text or none: a header without characters is freed again. A separate
    // call record for that leaves the status of the failed allocation in `call`.
    if (nearRecord(inSegment, made)->characters) return made;
    CallRecord own;
    OBJFREENEAR(own, inSegment, made);
    return Near<TextHeader>(0);
}

namespace {

// None when they are damaged: the words can be read without them.
std::span<StyleRun> runsOf(const void *inSegment, const TextHeader &text, size_t length) {
    const StyleRunTable *const table = text.runs ? nearRecord(inSegment, text.runs) : nullptr;
    CallRecord own;
    if (!table) return {};
    const auto runs = itemsOf<StyleRun>(own, inSegment, text.runs, table->count, sizeof *table);
    // One bad start drops all runs, so 0, 4, 4 gives none. The start of the first run isn't
    // checked, since SerialWriteRuns sends it as 0.
    for (size_t run = 1; run < runs.size(); ++run)
        if (runs[run].start >= length || (run > 1 && runs[run].start <= runs[run - 1].start)) return {};
    return runs;
}

} // namespace

void SerialWriteText(CallRecord &call, const void *inSegment, Near<TextHeader> text, WriteBuffer &to) {
    const std::string_view characters = plainWords(inSegment, text);
    // "abc" goes out as 3, then the size of the block, then 3 and 3 in the place of the TextChars
    // record, then the letters and runs. An empty text is the single word 0.
    to.putWord(static_cast<uint16_t>(characters.size()));
    if (characters.empty()) return;
    to.putLong(static_cast<uint32_t>(sizeof(TextChars) + characters.size()));
    to.putWord(static_cast<uint16_t>(characters.size())); // the room that it has
    to.putWord(static_cast<uint16_t>(characters.size()));
    to.putBytes(std::as_bytes(std::span(characters)));
    SerialWriteRuns(call, inSegment, runsOf(inSegment, *nearRecord(inSegment, text), characters.size()), 0,
                    to);
}

bool SerialReadText(CallRecord &call, const void *inSegment, const data::Field &field, Near<TextHeader> &text,
                    ReadBuffer &from) {
    const int length = from.word();
    if (length == 0) return from.isGood();
    const auto block = from.block();
    // The first word decides the length; the counts inside the block are skipped. The block must
    // hold the record and at least that many characters.
    if (length > longestFieldText || block.size() < sizeof(TextChars) + static_cast<size_t>(length))
        from.fail();
    if (!from.isGood()) return false;
    // Stored in the caller's `text` at once, so that after a later failure the caller can still
    // free what was made.
    if (!text) text.offset = OBJNEWNEAR(call, inSegment, sizeof(TextHeader)).offset;
    TextHeader *const header = nearRecord(inSegment, text);
    if (!header) return false;
    header->characters =
        newBlock<TextChars>(call, inSegment, block.subspan(sizeof(TextChars), static_cast<size_t>(length)));
    // No present runs are passed, since this text has none yet.
    const std::vector<StyleRun> runs = header->characters
                                           ? SerialReadRuns(call, inSegment, field, {}, length, from)
                                           : std::vector<StyleRun>();
    if (!runs.empty()) {
        header->runs = newBlock<StyleRunTable>(call, inSegment, std::span(runs));
        // With a table, the uses that the runs hold pass to it. Without one nobody would own them,
        // so they are given back.
        if (!header->runs) releaseRuns(inSegment, runs, {});
    }
    return !call.status && from.isGood();
}

} // namespace engine
