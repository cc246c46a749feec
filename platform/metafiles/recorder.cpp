/*
 * Turns drawing calls into the 16-bit words of a Windows metafile. Each drawing method packs its
 * arguments and hands them to `add`, which puts length and function number in front and appends
 * the record to `words_`. Pens, brushes and other objects pass through `indexOf`, which writes a
 * creation record at the first use and gives the number by which later records name the object.
 * `finish` comes last: it closes the list and fills in the header, for which the constructor left
 * room.
 */
#include "platform/metafiles/recorder.h"

#include "platform/drawing.h"
#include "platform/drawing/context.h"
#include "platform/drawing/dib_reader.h"

#include <algorithm>
#include <cstring>
#include <iterator>

namespace platform {

namespace {

// Out of range values stop at the limit instead of wrapping: 40000 becomes 32767, not -25536.
// Negative ones keep their bits, so -1 is 0xFFFF.
uint16_t word(int value) {
    return static_cast<uint16_t>(static_cast<int16_t>(std::clamp(value, -32768, 32767)));
}

// Rounds up to whole words, and `resize` zeroes the spare byte: 5 bytes take 3 words, the last
// half filled.
void append(Words &words, std::span<const std::byte> bytes) {
    const size_t at = words.size();
    words.resize(at + (bytes.size() + 1) / 2);
    if (!bytes.empty()) std::memcpy(words.data() + at, bytes.data(), bytes.size());
}

// Copies the record as it lies in memory, so its layout has to be that of the metafile.
template<class Record>
Words wordsOf(const Record &record) {
    Words words;
    append(words, std::as_bytes(std::span(&record, 1)));
    return words;
}

// Metafile records hold a call's parameters last to first. A long one still has its low word
// first: 0x00F00021 becomes 0x0021, 0x00F0.
Words reversed(std::initializer_list<Device::Parameter> parameters) {
    Words words;
    for (auto parameter = std::rbegin(parameters); parameter != std::rend(parameters); ++parameter) {
        if (!parameter->isLong) {
            words.push_back(word(static_cast<int>(parameter->value)));
            continue;
        }
        words.push_back(static_cast<uint16_t>(parameter->value));
        words.push_back(static_cast<uint16_t>(parameter->value >> 16));
    }
    return words;
}

// Bands of intervals, each with the number of its edges at both ends.
Words regionWords(const Boxes &boxes) {
    Words bands;
    int count = 0;
    size_t longest = 0;
    const std::span<const Rect> list = boxes.list();
    // Neighbours with the same top form a band, and the first gives the bottom for all, so the
    // list must come sorted into bands. Boxes from 0 to 10 and 20 to 30, with top 0 and bottom 5,
    // give 4, 0, 5, 0, 10, 20, 30, 4.
    for (size_t first = 0, last = 0; first < list.size(); first = last, ++count) {
        while (last < list.size() && list[last].top == list[first].top) ++last;
        const auto edges = static_cast<uint16_t>(2 * (last - first));
        longest = std::max(longest, last - first);
        bands.insert(bands.end(), {edges, word(list[first].top), word(list[first].bottom)});
        for (size_t i = first; i < last; ++i)
            bands.insert(bands.end(), {word(list[i].left), word(list[i].right)});
        bands.push_back(edges);
    }
    constexpr uint16_t regionType = 6;
    const Rect &all = boxes.bounds();
    // The size is in bytes: 22 for the eleven words here, plus the bands. `longest` counts
    // intervals, not edges.
    Words words = {0,
                   regionType,
                   0,
                   0,
                   word(static_cast<int>(bands.size() * 2 + 22)),
                   word(count),
                   word(static_cast<int>(longest)),
                   word(all.left),
                   word(all.top),
                   word(all.right),
                   word(all.bottom)};
    words.insert(words.end(), bands.begin(), bands.end());
    return words;
}

Words patternWords(const BrushData &brush) {
    Surface cell({8, 8}, brush.cellFormat);
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 8; ++x) cell.setPixel(x, y, brush.cell[y][x]);
    Words words = {BS_PATTERN, DIB_RGB_COLORS};
    append(words, packedDib(cell, cell.box(), RGB(0, 0, 0), RGB(255, 255, 255)));
    return words;
}

// The result is both the record to write and the key by which `indexOf` knows equal objects. The
// casts rely on `kind` matching the real type.
std::pair<uint16_t, Words> creationOf(const ObjectData &object) {
    switch (object.kind) {
    case ObjectKind::pen: return {META_CREATEPENINDIRECT, wordsOf(static_cast<const PenData &>(object).pen)};
    case ObjectKind::font:
        return {META_CREATEFONTINDIRECT, wordsOf(static_cast<const FontData &>(object).font)};
    case ObjectKind::region:
        return {META_CREATEREGION, regionWords(static_cast<const RegionData &>(object).boxes)};
    case ObjectKind::palette: {
        const std::vector<PALETTEENTRY> &entries = static_cast<const PaletteData &>(object).entries;
        Words words = {0x0300, static_cast<uint16_t>(entries.size())};
        append(words, std::as_bytes(std::span(entries)));
        return {META_CREATEPALETTE, words};
    }
    case ObjectKind::brush: {
        const auto &brush = static_cast<const BrushData &>(object);
        // A pattern brush needs its pixels written out, which `lbStyle` and the rest of the
        // `brush` structure do not contain.
        if (brush.brush.lbStyle == BS_PATTERN) return {META_DIBCREATEPATTERNBRUSH, patternWords(brush)};
        return {META_CREATEBRUSHINDIRECT, wordsOf(brush.brush)};
    }
    case ObjectKind::bitmap:
    case ObjectKind::context: break;
    }
    return {};
}

} // namespace

int Recorder::figure(int index) const {
    return index == TECHNOLOGY ? DT_METAFILE : 0;
}

// The length counts words and includes its own two and the function: a selection with one
// parameter is 4, 0, function, index.
void Recorder::add(uint16_t function, const Words &parameters) {
    const size_t length = parameters.size() + 3;
    words_.insert(words_.end(),
                  {static_cast<uint16_t>(length), static_cast<uint16_t>(length >> 16), function});
    words_.insert(words_.end(), parameters.begin(), parameters.end());
    longest_ = std::max(longest_, length);
}

Words Recorder::finish() && {
    // The closing record has function 0 and no parameters. It must be added before the length is
    // taken, which covers it and the header.
    add(0, {});
    const size_t length = words_.size();
    constexpr uint16_t inMemory = 1, version = 0x0300;
    // Eight values are given; the ninth word is zero by initialisation.
    const uint16_t header[headerWords] = {inMemory,
                                          headerWords,
                                          version,
                                          static_cast<uint16_t>(length),
                                          static_cast<uint16_t>(length >> 16),
                                          static_cast<uint16_t>(objects_.size()),
                                          static_cast<uint16_t>(longest_),
                                          static_cast<uint16_t>(longest_ >> 16)};
    std::copy(std::begin(header), std::end(header), words_.begin());
    return std::move(words_);
}

// Compares by content, not by handle. Playback numbers objects in the order of their creation, so
// `objects_` must keep that order and lose none. For a region that comes first, the pen takes
// number 0 and the region 1.
uint16_t Recorder::indexOf(const ObjectData &object) {
    // A clip is taken off by the number of an object that is no region: the first.
    if (objects_.empty() && object.kind == ObjectKind::region)
        indexOf(*findObject<PenData>(GetStockObject(BLACK_PEN)));
    std::pair<uint16_t, Words> creation = creationOf(object);
    const auto known = std::ranges::find(objects_, creation);
    // Taken before `push_back`, which can invalidate `known`. For a new object this is the old
    // size, the very place it then gets.
    const auto index = static_cast<uint16_t>(known - objects_.begin());
    if (known == objects_.end()) {
        add(creation.first, creation.second);
        objects_.push_back(std::move(creation));
    }
    return index;
}

void Recorder::call(uint16_t function, std::initializer_list<Parameter> parameters) {
    add(function, reversed(parameters));
}

void Recorder::select(uint16_t function, const ObjectData *object) {
    // Must precede `add`, since it may write the creation record that the selection depends on.
    const uint16_t index = object ? indexOf(*object) : 0;
    add(function, {index});
}

void Recorder::points(uint16_t function, std::span<const Point> points, std::span<const int> counts) {
    Words words;
    // Two triangles give 2, 3, 3 and then twelve coordinates. Other functions have one count, that
    // of the points, which stay in order with x first.
    if (function == META_POLYPOLYGON) {
        words.push_back(word(static_cast<int>(counts.size())));
        for (const int count : counts) words.push_back(word(count));
    } else {
        words.push_back(word(static_cast<int>(points.size())));
    }
    for (const Point &point : points) words.insert(words.end(), {word(point.x), word(point.y)});
    add(function, words);
}

void Recorder::text(Point at, int options, const Rect *box, std::string_view text,
                    std::span<const int> widths) {
    const uint16_t x = word(at.x), y = word(at.y), count = word(static_cast<int>(text.size()));
    // The short record has no room for options, a box or widths, so it serves only when neither
    // box nor widths are given.
    if (!box && widths.empty()) {
        Words words = {count};
        append(words, std::as_bytes(std::span(text)));
        words.insert(words.end(), {y, x});
        add(META_TEXTOUT, words);
        return;
    }
    // Nonzero options announce four words of box after them, so they must be 0 when there is none
    // to write.
    if (!box) options = 0;
    Words words = {y, x, count, word(options)};
    if (options)
        words.insert(words.end(), {word(box->left), word(box->top), word(box->right), word(box->bottom)});
    append(words, std::as_bytes(std::span(text)));
    for (const int width : widths) words.push_back(word(width));
    add(META_EXTTEXTOUT, words);
}

void Recorder::fill(const Context &context, std::span<const Rect> boxes, const BrushData &brush) {
    select(META_SELECTOBJECT, &brush);
    for (const Rect &box : boxes) call(META_PATBLT, {box.left, box.top, box.width(), box.height(), PATCOPY});
    // Selects the context's own brush again, or later records would play with the one used for
    // filling.
    select(META_SELECTOBJECT, &*context.state.brush);
}

void Recorder::region(uint16_t function, const RegionData &region, const BrushData *brush, Size size) {
    // Both numbers are fetched first, so that any creation records stand before the one that uses
    // them.
    const int index = indexOf(region), withBrush = brush ? indexOf(*brush) : 0;
    switch (function) {
    case META_FILLREGION: call(function, {index, withBrush}); break;
    case META_FRAMEREGION: call(function, {index, withBrush, size.width, size.height}); break;
    default: call(function, {index});
    }
}

void Recorder::copy(const Rect &to, const Surface &source, const Rect &from, uint32_t code, uint32_t zero,
                    uint32_t one) {
    // Only the part that is copied.
    Rect part;
    if (!IntersectRect(part, inOrder(from), source.box())) return;
    const std::vector<std::byte> dib = packedDib(source, part, zero, one);
    // The stored picture starts at `part`, so the source position is counted from there. If
    // `from.left` is -5 and the part begins at 0, x stays -5 and the picture lands where it would
    // have.
    const int x = from.left - part.left, y = from.top - part.top;
    if (to.size() == from.size())
        picture(META_DIBBITBLT, {to.left, to.top, to.width(), to.height(), x, y, code}, dib, {});
    else
        picture(META_DIBSTRETCHBLT,
                {to.left, to.top, to.width(), to.height(), x, y, from.width(), from.height(), code}, dib, {});
}

void Recorder::picture(uint16_t function, std::initializer_list<Parameter> parameters,
                       std::span<const std::byte> info, std::span<const std::byte> bits) {
    Words words = reversed(parameters);
    const size_t at = words.size() * 2;
    // `info` and `bits` must touch, so only their sum is rounded: 5 and 2 bytes take 4 words. Two
    // calls of `append` would leave a gap after an odd `info`.
    words.resize(words.size() + (info.size() + bits.size() + 1) / 2);
    std::byte *out = reinterpret_cast<std::byte *>(words.data()) + at;
    out = std::copy(info.begin(), info.end(), out);
    std::copy(bits.begin(), bits.end(), out);
    add(function, words);
}

} // namespace platform
