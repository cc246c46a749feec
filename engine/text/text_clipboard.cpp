/*
 * Puts the selected words of a text on the clipboard in several formats at once, and brings what
 * lies there back into the text. Copying makes its items while the text is open and hands them
 * over inside of `outside`. Pasting picks a format, fetches the bytes with the text closed, turns
 * them into RichWords and replaces the selection; a picture goes a way of its own and ends as one
 * embedded character. Since anything may happen while the text is closed, pasting looks for the
 * focus and the selection again afterwards.
 */
#include "engine/text/text_clipboard.h"

#include "engine/books/book_file.h"
#include "engine/clients/references.h"
#include "engine/copying/clipboard.h"
#include "engine/copying/stream_buffers.h"
#include "engine/engine_start.h"
#include "engine/resources/bitmap_data.h"
#include "engine/resources/images.h"
#include "engine/text/embedded.h"
#include "engine/text/hotwords.h"
#include "engine/text/keys.h"
#include "engine/text/rtf/pictures.h"
#include "engine/text/rtf/reader.h"
#include "engine/text/rtf/writer.h"
#include "engine/text/runs.h"
#include "engine/text/text_stream.h"
#include "engine/text/text_undo.h"
#include "platform/clipboard.h"
#include "utilities/palettes.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace engine {

using data::StyleRun;

// ---- Copying ----

namespace {

// Readers select lines of a list, without the line break of the last one.
TextRange selected(const Text &text) {
    // Without the focus the range is empty, which TextCopy answers with status 61.
    if (!text.edit()) return {};
    const SelectionInfo chosen = TextSelectionInfo(text);
    return {chosen.from, chosen.to};
}

// The range must not be empty, because the last run is looked up at range.to - 1. Runs go along
// whole: for 8 to 12 of a text with runs at 0, 6, 10 and 11, those at 6, 10 and 11 are written.
// The first may thus begin before the range, so range.from is handed on too. readWords takes the
// parts in the same order: length, characters, runs.
std::vector<std::byte> withLooks(Text &text, TextRange range) {
    WriteBuffer to(*bookOfObject(&text.field())->classes);
    to.putWord(static_cast<uint16_t>(range.length()));
    const std::string_view characters = text.characters().substr(static_cast<size_t>(range.from));
    to.putBytes(std::as_bytes(std::span(characters).first(static_cast<size_t>(range.length()))));
    const size_t first = text.runAt(range.from), last = text.runAt(range.to - 1);
    SerialWriteRuns(text.call, text.inSegment(), text.runs().subspan(first, last - first + 1), range.from,
                    to);
    return to.finish();
}

// It ends at its first NUL.
std::vector<std::byte> asText(const std::string &characters) {
    // The one byte more is the NUL behind the characters.
    const auto bytes = std::as_bytes(std::span(characters.c_str(), characters.size() + 1));
    return {bytes.begin(), bytes.end()};
}

bool isPicture(unsigned format) {
    return format == platform::CF_DIB || format == platform::CF_BITMAP || format == platform::CF_METAFILEPICT;
}

// Says what the key colour of a bitmap is. Other programs only look whether it is there.
using KeyColorMark = std::array<uint32_t, 4>;

std::vector<std::byte> markOf(const KeyColor &key) {
    const KeyColorMark mark{key.isUsed, key.color};
    const auto bytes = std::as_bytes(std::span(mark));
    return {bytes.begin(), bytes.end()};
}
// A mark that is absent or too short leaves zeros in what it doesn't fill, and a zero in front
// means that no key colour is used.
KeyColor keyOnClipboard(CallRecord &call) {
    KeyColorMark mark{};
    const std::vector<std::byte> bytes = TakeFromClipboard(call, clipboardFormats().chromaKey);
    if (!bytes.empty()) std::memcpy(mark.data(), bytes.data(), std::min(bytes.size(), sizeof mark));
    return {mark[0] != 0, mark[1]};
}

} // namespace

// The order decides what bestFormat takes. Words come before pictures, so a copied object that
// lies there in both ways is pasted from the engine's own format.
std::array<unsigned, 6> textFormats() {
    return {clipboardFormats().text, clipboardFormats().richText, platform::CF_TEXT,
            platform::CF_DIB,        platform::CF_BITMAP,         platform::CF_METAFILEPICT};
}

bool TextCopy(Text &text) {
    const TextRange range = selected(text);
    if (range.isEmpty()) return fail(text.call, status::clipboardDataNotMade);
    const std::string characters(
        text.characters().substr(static_cast<size_t>(range.from), static_cast<size_t>(range.length())));
    std::vector<ClipboardItem> items{
        {clipboardFormats().text, withLooks(text, range)},
        {platform::CF_TEXT, asText(characters)},
        {clipboardFormats().richText, asText(TextExportRtf(text, range, RtfPictures::drawn))}};
    // Only a selection of exactly one character can be an object alone; pictures are added to the
    // items just for that.
    const ResourceReference alone =
        range.length() == 1 ? TextObjectAt(text, range.from) : ResourceReference();
    if (alone) {
        // A status set while the picture is made stays in this record and doesn't spoil the call
        // that copies the words.
        CallRecord own;
        if (alone.type == resourceType::bitmap) addBitmap(items, dibOf(own, alone));
        const platform::Size size = imageSize(*bookOfObject(&text.field()), alone.type, alone.id);
        addDrawing(items, metafileOf(alone, size), {pixelsAcross(size.width), pixelsDown(size.height)});
        if (alone.type == resourceType::bitmap)
            items.push_back({clipboardFormats().chromaKey, markOf(keyColorOf(own, alone))});
    }
    const BookFile &book = *bookOfObject(&text.field());
    bool done = false;
    // `outside` has to be asked first: it runs the work that sets `done`, and it is false when the
    // text is gone afterwards.
    return text.outside([&] { done = PutOnClipboard(text.call, book, items); }) && done;
}

bool TextCut(Text &text) {
    // The order matters: nothing is deleted unless the copy has succeeded, and the undo record is
    // made while the words are still there. TextCopy has closed the text meanwhile, so the
    // selection is read once more.
    return !text.selectsLines() && TextCopy(text) && haveHotwordsHeard(text, selected(text)) &&
           TextUndoRecord(text, textChange::cut) && TextDeleteSelection(text);
}

// ---- Pasting ----

namespace {

RichWords readWords(Text &text, std::span<const std::byte> data, unsigned format) {
    const auto toText = [](std::span<const std::byte> bytes) {
        return std::string(reinterpret_cast<const char *>(bytes.data()), bytes.size());
    };
    if (format == clipboardFormats().richText)
        return ReadRtf(text, text.edit()->selection(), toText(data), RtfBooks::open);
    RichWords words;
    if (format == platform::CF_TEXT) {
        words.characters = toText(data);
        // Without a NUL, find gives npos, and the minimum keeps the whole length.
        words.characters.resize(std::min(words.characters.find('\0'), words.characters.size()));
        return words;
    }
    ReadBuffer from(data, *bookOfObject(&text.field()));
    words.characters = toText(from.bytes(from.word()));
    // Runs are read only when the characters were all there. An earlier status of the call is
    // kept; otherwise that of the buffer tells TextPaste to change nothing.
    if (from.isGood())
        words.runs = SerialReadRuns(text.call, text.inSegment(), text.field(), text.runs(),
                                    static_cast<int>(words.characters.size()), from);
    if (!text.call.status) text.call.status = from.status();
    // The buffer ends with this function, but the resources are needed until the words stand in
    // the text.
    words.pictures = std::move(from.resources);
    return words;
}

// In a field of one line nobody would see what stands behind a line break: each becomes a blank.
void joinLines(RichWords &words) {
    std::string joined;
    size_t run = 0;
    const std::string &characters = words.characters;
    for (size_t i = 0; i < characters.size(); ++i) {
        // Run starts are moved before the character is added, when joined.size() is its new
        // position. In "A\r\nB" a run that starts at 3 comes to 2. The runs must be in the order
        // of their starts.
        for (; run < words.runs.size() && words.runs[run].start <= i; ++run)
            words.runs[run].start = static_cast<uint16_t>(joined.size());
        // CR and LF together give one blank: "\r\nA\nB" becomes " A B", four characters from five.
        const bool isSecondHalf = characters[i] == '\n' && i > 0 && characters[i - 1] == '\r';
        if (isSecondHalf) continue;
        joined += characters[i] == '\r' || characters[i] == '\n' ? ' ' : characters[i];
    }
    words.characters = std::move(joined);
}

unsigned bestFormat() {
    for (const unsigned format : textFormats())
        if (platform::IsClipboardFormatAvailable(format)) return format;
    return 0;
}

// Readers can't make a picture smaller: one that is larger than there is room for comes as large as that.
Dib fitted(CallRecord &call, Dib dib, platform::Size room) {
    const auto facts = dib.facts();
    if (!facts || (facts->size.width <= room.width && facts->size.height <= room.height)) return dib;
    // The smaller factor keeps the proportions: 400 by 100 pixels in a room of 200 by 80 gives 0.5
    // and 0.8, so the picture comes as 200 by 50. Neither side falls below one pixel.
    const double factor =
        std::min(double(room.width) / facts->size.width, double(room.height) / facts->size.height);
    const auto smaller = [&](int pixels) { return std::max(static_cast<int>(pixels * factor), 1); };
    const platform::Palette palette =
        displayMetrics().hasPalette ? utilities::CLRMGRBUILDPALETTE(DibColorRefs(dib)) : platform::Palette();
    const platform::Bitmap bitmap =
        DibToBitmap(call, dib, {smaller(facts->size.width), smaller(facts->size.height)}, palette);
    // If no bitmap could be made, the picture stays as large as it came.
    if (bitmap) dib = dibOfBitmap(call, bitmap, palette);
    platform::DeleteObject(bitmap);
    platform::DeleteObject(palette);
    return dib;
}

// It becomes a bitmap of the book.
int pastePicture(Text &text, unsigned format) {
    CallRecord &call = text.call;
    const int line = LineOfPosition(text, text.edit()->selection().from),
              height = text.area().height() - LineAt(text, line).descent;
    // Measured while the text is open, because its lines can't be asked for inside of `outside`.
    // Dividing page units by the size of a pixel gives the pixels that `fitted` works with.
    const platform::Size room{LineAvailWidth(text, line) / displayMetrics().pixelWidth,
                              height / displayMetrics().pixelHeight};
    BookFile &book = *bookOfObject(&text.field());
    ResourceReference resource;
    NewResources made;
    const bool isThere = text.outside([&] {
        const Dib dib = fitted(call, bitmapOnClipboard(call, format), room);
        const Reference reference(referenceTo(book));
        if (dib) resource = importPicture(call, reference, dib.packed());
        if (resource) made.add(resource);
        // Trouble with the key colour stays out of the status of the paste; the picture then comes
        // without it.
        CallRecord own;
        const KeyColor key = format == platform::CF_DIB ? keyOnClipboard(own) : KeyColor();
        if (resource && key.isUsed) setKeyColor(own, resource, key);
    });
    if (!isThere || !resource || !text.edit()) return 0;
    // The step is taken before the change but recorded only once the object is in, so a failed
    // paste leaves nothing to undo.
    const UndoStep before = TextUndoStep(text, textChange::paste);
    const TextRange range = text.edit()->selection();
    if (!TextInsertObject(text, range, keepResource(resource))) return 0;
    CaretPlace(text, range.from + 1);
    TextUndoRecord(text, before);
    return 1;
}

} // namespace

int TextPaste(Text &text, unsigned format) {
    CallRecord &call = text.call;
    if (!text.edit() || text.selectsLines()) return fail(call, status::notAllowedNow);
    if (!format) format = bestFormat();
    const bool takesLooks = !text.is(textFlag::comboBox); // and pictures
    if (isPicture(format)) return takesLooks ? pastePicture(text, format) : 0;
    const bool hasLooks = format != platform::CF_TEXT;
    // Format 0, when bestFormat has found nothing, ends here as well, with status 50.
    if (hasLooks && format != clipboardFormats().text && format != clipboardFormats().richText)
        return fail(call, status::clipboardNotOpened);
    std::vector<std::byte> data;
    if (!text.outside([&] { data = TakeFromClipboard(call, format); }) || data.empty() || !text.edit())
        return 0;
    const TextRange replaced = text.edit()->selection();
    if (!haveHotwordsHeard(text, replaced, hotwordAround(text, replaced))) return 0;

    const UndoStep before = TextUndoStep(text, textChange::paste);
    RichWords words = readWords(text, data, format);
    if (text.is(textFlag::singleLine)) joinLines(words);
    constexpr auto isPicturePlace = [](char each) { return each == embeddedCharacter; };
    if (!takesLooks) std::erase_if(words.characters, isPicturePlace);
    const int length = static_cast<int>(words.characters.size());
    // Read again instead of using `replaced`, which dates from before the hotwords were heard.
    const TextRange range = text.edit()->selection();
    // What comes into the middle of a hotword belongs to it.
    const std::vector<StyleRun> read = words.runs;
    if (!takesLooks) words.runs.clear();
    const HotwordPlace hotword = hotwordAround(text, range);
    for (StyleRun &run : words.runs)
        if (hotword) run.hotword = hotword;
    // A status left by readWords stops the paste here, before the text is touched.
    bool done = !call.status && length > 0;
    if (done && words.runs.empty())
        done = text.replace(range, words.characters,
                            hasLooks && takesLooks ? StyleRun{0, plainFormat, {}, 0, 0}
                                                   : styleBefore(text, range.from));
    else if (done)
        done = text.replace(range, words.characters, words.runs);
    // Stands before the return so that it also happens when the replacement has failed.
    releaseRuns(text.inSegment(), read, text.runs());
    if (!done) return 0;
    if (words.paragraph) TextSetParagraph(text, *words.paragraph);
    // `length` was counted after line breaks were joined and object places removed, so it is what
    // really stands in the text.
    CaretPlace(text, range.from + length);
    TextUndoRecord(text, before);
    return length;
}

} // namespace engine
