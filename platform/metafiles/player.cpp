/*
 * Plays the records of a stored metafile on a device context. EnumMetaFile walks the words behind
 * the header and gives each record to a callback, which usually passes it to PlayMetaFileRecord;
 * that one finds the function in a table by the record's number and runs it on a Play. The objects
 * a metafile makes live in a list of numbered places that its records share. PlayedContext
 * surrounds the whole run: it keeps the caller's clip, selections and saved states apart and
 * afterwards deletes what the metafile left.
 */
#include "platform/bitmaps.h"
#include "platform/drawing.h"
#include "platform/drawing/context.h"
#include "platform/fonts.h"
#include "platform/metafiles/recorder.h"
#include "platform/metafiles/stored.h"
#include "platform/regions.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace platform {

namespace {

// One record at work. Parameters that a record lacks are 0; those without which a call makes no sense are
// asked for by `needed`.
class Play {
public:
    Play(DeviceContext context, MetafileObjects objects, std::span<const uint16_t> words)
        : context(context), words(words), objects_(objects) {}

    const DeviceContext context;
    const std::span<const uint16_t> words;

    // Words are read as signed, so 0xFFFF is -1. Where a count or a length is meant, the callers
    // cast back to uint16_t.
    int operator[](size_t i) const { return i < words.size() ? static_cast<int16_t>(words[i]) : 0; }
    // The low word comes first: 0x00FF, 0x0001 give 0x000100FF. The casts keep a negative low word
    // from spreading its sign into the upper half.
    uint32_t longAt(size_t i) const {
        return static_cast<uint16_t>((*this)[i]) |
               static_cast<uint32_t>(static_cast<uint16_t>((*this)[i + 1])) << 16;
    }
    Point point(size_t i) const { return {(*this)[i + 1], (*this)[i]}; } // y stands in front
    std::span<const std::byte> bytesFrom(size_t i) const {
        // A start behind the end gives an empty span instead of one out of range.
        return std::as_bytes(words.subspan(std::min(i, words.size())));
    }
    template<class Record>
    Record record(size_t i = 0) const {
        Record record;
        const std::span<const std::byte> bytes = bytesFrom(i);
        // Only the smaller of the two sizes is copied, so a short record is not read past its end,
        // nor a small structure overrun.
        std::memcpy(&record, bytes.data(), std::min(bytes.size(), sizeof record));
        return record;
    }

    // A number out of range and a free place both give the empty object, so the callers need no
    // test of their own.
    DrawingObject object(int index) const {
        return index >= 0 && static_cast<size_t>(index) < objects_.size()
                   ? objects_[static_cast<size_t>(index)]
                   : DrawingObject();
    }
    template<class Kind>
    Handle<Kind> object(size_t i) const {
        // The number is merely given the wanted kind here; nothing compares it with what the
        // object really is.
        return Handle<Kind>(object((*this)[i]).number());
    }

    // New objects take the first free place. One that could not be made takes it all the same, or all that
    // follow would be mixed up.
    bool keep(DrawingObject made) const {
        // A free place is one that holds the empty object. When none is left, the new object is
        // deleted at once, since no record could ever name it.
        const auto place = std::ranges::find(objects_, DrawingObject());
        if (place == objects_.end()) {
            DeleteObject(made);
            return false;
        }
        *place = made ? made : DrawingObject(GetStockObject(NULL_PEN));
        // The caller hears of the failure even though the place is taken by the stock pen.
        return static_cast<bool>(made);
    }
    bool drop(size_t i) const {
        const int index = (*this)[i];
        if (!object(index)) return false;
        // Looked up before the deletion, so that an object which exists but is in use can be told
        // from one that is already gone.
        ObjectData *data = drawingData().findAny(object(index).number());
        // In use, it goes when the play is over.
        if (Context *playing = findContext(context); !DeleteObject(object(index)) && playing && data)
            playing->leftByPlay.push_back(object(index));
        // The place is free even when the deletion has to wait, because the records that follow
        // count on the next new object landing here.
        objects_[static_cast<size_t>(index)] = {};
        return true;
    }

private:
    const MetafileObjects objects_;
};

// ---- Objects ----

Brush patternBrush(const Play &play) {
    const std::span<const std::byte> dib = play.bytesFrom(2);
    const int usage = play[1];
    const std::optional<DibFacts> facts = dibFacts(dib, usage);
    // Only a pattern with one bit for a pixel needs the way round through a bitmap; the rest keep
    // the colours of their own table.
    if (!facts || play[0] != BS_PATTERN || facts->bitCount != 1) return CreateDIBPatternBrush(dib, usage);
    // Two colours stay those of the context.
    const DeviceContext memory = CreateCompatibleDC();
    // If the record ends before the bits, their span is empty rather than out of range.
    const Bitmap bitmap = CreateDIBitmap(memory, dib, CBM_INIT,
                                         dib.subspan(std::min(dib.size(), facts->bitsOffset())), dib, usage);
    const Brush brush = CreatePatternBrush(bitmap);
    DeleteObject(bitmap);
    DeleteDC(memory);
    return brush;
}

Palette palette(const Play &play) {
    // The count in the record is not relied on: one that claims 256 entries but carries 40 bytes
    // gives 10.
    std::vector<PALETTEENTRY> entries(
        std::min<size_t>(static_cast<uint16_t>(play[1]), play.bytesFrom(2).size() / 4));
    if (!entries.empty()) std::memcpy(entries.data(), play.bytesFrom(2).data(), entries.size() * 4);
    return CreatePalette(entries);
}

// Bands of intervals: the number of their edges, top, bottom, the edges, the number again. They follow each
// other downwards; joining those that don't could make a thousand boxes of each.
Region region(const Play &play) {
    std::vector<Rect> boxes;
    const int bands = play[5];
    // The fixed part of the record takes eleven words, and the bands come behind it.
    size_t at = 11;
    int lowest = INT16_MIN;
    for (int band = 0; band < bands && at < play.words.size(); ++band) {
        const auto edges = static_cast<size_t>(std::max(play[at], 0));
        // A band starts no higher than the lowest bottom so far: after one from 0 to 10, one from
        // 5 to 20 becomes 10 to 20. So no two bands overlap.
        const int top = std::max(play[at + 1], lowest), bottom = play[at + 2];
        // Edges are taken in pairs, left and right. An odd one at the end is dropped, as are those
        // that the record no longer holds.
        for (size_t i = at + 3; i + 1 < at + 3 + edges && i + 1 < play.words.size(); i += 2)
            boxes.push_back({play[i], top, play[i + 1], bottom});
        lowest = std::max(lowest, bottom);
        // The four other words are the count, the top, the bottom and the repeated count; a band
        // with 2 edges is 6 words long.
        at += edges + 4;
    }
    std::vector<Boxes> sets(boxes.begin(), boxes.end());
    return createRegion(Boxes::join(std::move(sets)));
}

bool select(const Play &play) {
    const DrawingObject object = play.object(play[0]);
    const ObjectData *data = drawingData().findAny(object.number());
    // A bitmap would take the place of the one that is drawn on.
    return data && data->kind != ObjectKind::bitmap && SelectObject(play.context, object);
}

bool selectClip(const Play &play) {
    const Region region = play.object<RegionKind>(0);
    // A 0 stands for no clip unless place 0 holds a region. Any other number without a region is
    // refused, since passing it on would lift the clip.
    if (!regionBoxes(region) && play[0] != 0) return false;
    return SelectClipRgn(play.context, regionBoxes(region) ? region : Region()) != RegionType::error;
}

// ---- States ----

bool save(const Play &play) {
    constexpr size_t most = 256; // each keeps the whole clip
    const Context *context = findContext(play.context);
    // Only states saved since this play began count towards the limit, not those of the caller.
    return context && context->saved.size() - context->savedBefore < most && SaveDC(play.context) != 0;
}

// Levels are counted from the first one that the metafile has saved, or back from the last.
bool restore(const Play &play) {
    const Context *context = findContext(play.context);
    if (!context) return false;
    const int before = static_cast<int>(context->savedBefore),
              levels = static_cast<int>(context->saved.size());
    // With 2 states of the caller and 3 of the metafile, 1 means level 3 and -1 means level 5.
    const int level = play[0] > 0 ? before + play[0] : levels + 1 + play[0];
    // The clamp keeps the level among the metafile's own states, from 3 to 5 in that case. If it
    // has saved none, nothing is restored, so the caller's states stay untouched.
    return levels > before && RestoreDC(play.context, std::clamp(level, before + 1, levels));
}

// Of the selected palette.
bool changePalette(const Play &play, int (*change)(Palette, int, std::span<const PALETTEENTRY>)) {
    // Word 0 is the first entry to change and word 1 their number, which is cut to what the record
    // really holds.
    const Context *context = findContext(play.context);
    std::vector<PALETTEENTRY> entries(
        std::min<size_t>(static_cast<uint16_t>(play[1]), play.bytesFrom(2).size() / 4));
    if (!context || entries.empty()) return false;
    std::memcpy(entries.data(), play.bytesFrom(2).data(), entries.size() * 4);
    return change(Palette(context->state.palette->number), play[0], entries) > 0;
}

// ---- Shapes and texts ----

std::vector<Point> points(const Play &play, size_t first, size_t count) {
    std::vector<Point> points;
    // These points have x in front, unlike those that Play::point reads. The list ends early where
    // the record does.
    for (size_t i = 0; i < count && first + 2 * i + 1 < play.words.size(); ++i)
        points.push_back({play[first + 2 * i], play[first + 2 * i + 1]});
    return points;
}

bool polyPolygon(const Play &play) {
    std::vector<int> counts;
    size_t all = 0;
    // The counts of the polygons come first and their points directly behind: with counts 3 and 3,
    // the points start at word 3 and there are 6.
    for (size_t i = 1; i <= static_cast<uint16_t>(play[0]) && i < play.words.size(); ++i) {
        counts.push_back(static_cast<uint16_t>(play[i]));
        all += static_cast<uint16_t>(play[i]);
    }
    return PolyPolygon(play.context, points(play, 1 + counts.size(), all), counts);
}

// The words that a text of so many bytes takes up.
constexpr size_t textWords(size_t length) {
    // An odd length is rounded up to a whole word: 3 bytes take 2 words.
    return (length + 1) / 2;
}

std::string_view textAt(const Play &play, size_t first, size_t length) {
    const std::span<const std::byte> bytes = play.bytesFrom(first);
    return {reinterpret_cast<const char *>(bytes.data()), std::min(length, bytes.size())};
}

bool textOut(const Play &play) {
    const size_t length = static_cast<uint16_t>(play[0]);
    // The place stands behind the text, so a wrong length would move it. For 3 bytes the text is
    // in words 1 and 2, y in 3 and x in 4, which makes 5 words at least.
    if (play.words.size() < 3 + textWords(length)) return false;
    const Point at = play.point(1 + textWords(length));
    return TextOut(play.context, at.x, at.y, textAt(play, 1, length));
}

bool extTextOut(const Play &play) {
    const size_t length = static_cast<uint16_t>(play[2]);
    const int options = play[3];
    const bool hasBox = options & (ETO_OPAQUE | ETO_CLIPPED);
    const Rect box{play[4], play[5], play[6], play[7]};
    // The box is in the record only when one of the two options asks for it; otherwise the text
    // moves up to word 4.
    const size_t first = hasBox ? 8 : 4, behind = first + textWords(length);
    if (play.words.size() < behind) return false;
    std::vector<int> widths;
    // The widths are optional and count only if there is one for each byte. Else the list stays
    // empty.
    if (play.words.size() >= behind + length)
        for (size_t i = 0; i < length; ++i) widths.push_back(play[behind + i]);
    const Point at = play.point(0);
    return ExtTextOut(play.context, at.x, at.y, options, hasBox ? &box : nullptr, textAt(play, first, length),
                      widths);
}

bool drawText(const Play &play) {
    const size_t length = static_cast<uint16_t>(play[5]);
    if (play.words.size() < 6 + textWords(length)) return false;
    // The rectangle is stored backwards, from bottom to left, in words 1 to 4. It is a copy that
    // DrawText may change.
    Rect box{play[4], play[3], play[2], play[1]};
    return DrawText(play.context, textAt(play, 6, length), box, play[0]) != 0;
}

// ---- Pictures ----

struct Places {
    // The rectangles of destination and source, and the raster operation that combines them.
    Rect to, from;
    uint32_t code;
};

// `first` is the place of the source's height, or of its y where it is as large as the destination.
Places placesOf(const Play &play, size_t first, bool isStretched) {
    // Unstretched with `first` 2, the source's y and x are words 2 and 3, the size 4 and 5, the
    // destination 6 and 7. Stretched, the source's own size comes in front, which moves the others
    // back by two.
    const size_t source = isStretched ? first + 2 : first, target = source + 2;
    const Point to = play.point(target + 2), from = play.point(source);
    const Point size = play.point(target), sourceSize = isStretched ? play.point(first) : size;
    return {boxAt(to.x, to.y, size.x, size.y), boxAt(from.x, from.y, sourceSize.x, sourceSize.y),
            play.longAt(0)};
}

bool fillPlace(const Play &play, const Rect &to, uint32_t code) {
    // The upper half of the code tells how the pixels are combined. A code that needs a source
    // cannot be carried out without a picture.
    return !needsSource(static_cast<Truth>(code >> 16)) &&
           PatBlt(play.context, to.left, to.top, to.width(), to.height(), code);
}

// A bitmap in the form of a device, as the oldest metafiles have it.
bool copyBitmap(const Play &play, const Places &places, size_t first) {
    struct Header {
        int16_t type, width, height, rowBytes;
        uint8_t planes, bits;
    };
    const auto header = play.record<Header>(first);
    // The header takes five words, so the pixels begin at `first` + 5.
    const Bitmap bitmap =
        CreateBitmap(header.width, header.height, header.planes, header.bits, play.bytesFrom(first + 5));
    if (!bitmap) return false;
    const DeviceContext memory = CreateCompatibleDC();
    SelectObject(memory, bitmap);
    const auto &[to, from, code] = places;
    const bool done = StretchBlt(play.context, to.left, to.top, to.width(), to.height(), memory, from.left,
                                 from.top, from.width(), from.height(), code);
    // The context goes before the bitmap, which is still selected in it and could not be deleted
    // while in use.
    DeleteDC(memory);
    DeleteObject(bitmap);
    return done;
}

bool copyPicture(const Play &play, size_t first, size_t picture, bool isStretched) {
    const size_t withoutPicture = picture + 1; // there is one word for nothing among the parameters
    // The extra word moves the destination back by one: where a picture would start at word 8,
    // there are 9 words, and height, width, y and x are words 5 to 8.
    if (play.words.size() == withoutPicture) {
        const auto target = picture - 3; // height, width, y, x come last
        const Point size = play.point(target), to = play.point(target + 2);
        return fillPlace(play, boxAt(to.x, to.y, size.x, size.y), play.longAt(0));
    }
    const Places places = placesOf(play, first, isStretched);
    // A picture in device form starts with its type, 0, whereas the other form starts with the
    // size of its header, which is not 0.
    if (play[picture] == 0) return copyBitmap(play, places, picture);
    const std::span<const std::byte> dib = play.bytesFrom(picture);
    const std::optional<DibFacts> facts = dibFacts(dib);
    if (!facts || facts->bitsOffset() > dib.size()) return false;
    const auto &[to, from, code] = places;
    // The record counts from the top, but the rows of most such pictures are stored from the
    // bottom. With a height of 10, rows 2 to 5 from the top start at 10 - 5 = 5 from below.
    const int sourceY = facts->topDown ? from.top : facts->size.height - from.bottom; // counted from below
    return StretchDIBits(play.context, to.left, to.top, to.width(), to.height(), from.left, sourceY,
                         from.width(), from.height(), dib.subspan(facts->bitsOffset()), dib, DIB_RGB_COLORS,
                         code) != 0;
}

// Here the source's y is passed on as it stands, without the turning that copyPicture does.
bool stretchDib(const Play &play) {
    const Places places = placesOf(play, 3, true);
    const std::span<const std::byte> dib = play.bytesFrom(11);
    const std::optional<DibFacts> facts = dibFacts(dib, play[2]);
    const auto &[to, from, code] = places;
    // The table lets a record through that ends right before the picture, and then the place can
    // still be filled.
    if (!facts || facts->bitsOffset() > dib.size()) return fillPlace(play, to, code);
    return StretchDIBits(play.context, to.left, to.top, to.width(), to.height(), from.left, from.top,
                         from.width(), from.height(), dib.subspan(facts->bitsOffset()), dib, play[2],
                         code) != 0;
}

bool dibToDevice(const Play &play) {
    const std::span<const std::byte> dib = play.bytesFrom(9);
    const std::optional<DibFacts> facts = dibFacts(dib, play[0]);
    if (!facts || facts->bitsOffset() > dib.size()) return false;
    // Word 1 is the number of rows at hand and word 2 the first of them, so they change places in
    // the call.
    const Point from = play.point(3), size = play.point(5), to = play.point(7);
    return SetDIBitsToDevice(play.context, to.x, to.y, size.x, size.y, from.x, from.y, play[2], play[1],
                             dib.subspan(facts->bitsOffset()), dib, play[0]) != 0;
}

// ---- The table ----

struct Function {
    uint16_t number;
    // Compared with the parameters alone, not counting the three words of length and number.
    size_t needed; // words without which it is left out
    bool (*play)(const Play &);
};

template<auto call> // with two numbers
bool withTwo(const Play &p) {
    // Records keep the arguments in reverse, so the last word is the first argument. The result of
    // the call is dropped, and the record counts as played.
    call(p.context, p[1], p[0]);
    return true;
}
template<auto call>
bool withFour(const Play &p) {
    call(p.context, p[3], p[2], p[1], p[0]);
    return true;
}
template<auto call>
bool withOne(const Play &p) {
    call(p.context, p[0]);
    return true;
}
template<auto call>
bool withRays(const Play &p) {
    // The two points stand in front of the rectangle, the second one first, and each has y before
    // x.
    return call(p.context, p[7], p[6], p[5], p[4], p.point(2), p.point(0));
}

// The order of the entries does not matter, but each low byte may occur only once, or the later
// entry would hide the earlier one. Records that create an object must go through `keep` even when
// nothing can be made of them, as the three with an empty object do; otherwise the later objects
// would get wrong numbers.
constexpr Function functions[] = {
    {META_SAVEDC, 0, save},
    {META_RESTOREDC, 1, restore},
    {META_SETBKMODE, 1, withOne<SetBkMode>},
    {META_SETMAPMODE, 1, withOne<SetMapMode>},
    {META_SETROP2, 1, withOne<SetROP2>},
    {META_SETPOLYFILLMODE, 1, withOne<SetPolyFillMode>},
    {META_SETSTRETCHBLTMODE, 1, withOne<SetStretchBltMode>},
    {META_SETTEXTCHAREXTRA, 1, withOne<SetTextCharacterExtra>},
    {META_SETTEXTALIGN, 1, withOne<SetTextAlign>},
    {META_SETTEXTJUSTIFICATION, 2, withTwo<SetTextJustification>},
    {META_SETBKCOLOR, 2, [](const Play &p) { return SetBkColor(p.context, p.longAt(0)) != CLR_INVALID; }},
    {META_SETTEXTCOLOR, 2, [](const Play &p) { return SetTextColor(p.context, p.longAt(0)) != CLR_INVALID; }},
    {META_SETWINDOWORG, 2, withTwo<SetWindowOrg>},
    {META_SETWINDOWEXT, 2, withTwo<SetWindowExt>},
    {META_SETVIEWPORTORG, 2, withTwo<SetViewportOrg>},
    {META_SETVIEWPORTEXT, 2, withTwo<SetViewportExt>},
    {META_OFFSETWINDOWORG, 2, withTwo<OffsetWindowOrg>},
    {META_OFFSETVIEWPORTORG, 2, withTwo<OffsetViewportOrg>},
    {META_SCALEWINDOWEXT, 4, withFour<ScaleWindowExt>},
    {META_SCALEVIEWPORTEXT, 4, withFour<ScaleViewportExt>},

    {META_INTERSECTCLIPRECT, 4, withFour<IntersectClipRect>},
    {META_EXCLUDECLIPRECT, 4, withFour<ExcludeClipRect>},
    {META_OFFSETCLIPRGN, 2, withTwo<OffsetClipRgn>},
    {META_SELECTCLIPREGION, 1, selectClip},
    {META_FILLREGION, 2,
     [](const Play &p) { return FillRgn(p.context, p.object<RegionKind>(1), p.object<BrushKind>(0)); }},
    {META_FRAMEREGION, 4,
     [](const Play &p) {
         return FrameRgn(p.context, p.object<RegionKind>(3), p.object<BrushKind>(2), p[1], p[0]);
     }},
    {META_INVERTREGION, 1, [](const Play &p) { return InvertRgn(p.context, p.object<RegionKind>(0)); }},
    {META_PAINTREGION, 1, [](const Play &p) { return PaintRgn(p.context, p.object<RegionKind>(0)); }},

    {META_SELECTOBJECT, 1, select},
    {META_DELETEOBJECT, 1, [](const Play &p) { return p.drop(0); }},
    {META_CREATEPENINDIRECT, 5, [](const Play &p) { return p.keep(CreatePenIndirect(p.record<LOGPEN>())); }},
    {META_CREATEFONTINDIRECT, 9,
     [](const Play &p) { return p.keep(CreateFontIndirect(p.record<LOGFONT>())); }},
    {META_CREATEBRUSHINDIRECT, 4,
     [](const Play &p) { return p.keep(CreateBrushIndirect(p.record<LOGBRUSH>())); }},
    {META_DIBCREATEPATTERNBRUSH, 2, [](const Play &p) { return p.keep(patternBrush(p)); }},
    {META_CREATEPATTERNBRUSH, 0, [](const Play &p) { return p.keep({}); }},
    {META_CREATEBITMAPINDIRECT, 0, [](const Play &p) { return p.keep({}); }},
    {META_CREATEBITMAP, 0, [](const Play &p) { return p.keep({}); }},
    {META_CREATEPALETTE, 2, [](const Play &p) { return p.keep(palette(p)); }},
    {META_CREATEREGION, 11, [](const Play &p) { return p.keep(region(p)); }},
    {META_SELECTPALETTE, 1,
     [](const Play &p) {
         return static_cast<bool>(SelectPalette(p.context, p.object<PaletteKind>(0), true));
     }},
    {META_REALIZEPALETTE, 0, [](const Play &p) { return RealizePalette(p.context) >= 0; }},
    {META_SETPALENTRIES, 2, [](const Play &p) { return changePalette(p, SetPaletteEntries); }},
    {META_ANIMATEPALETTE, 2, [](const Play &p) { return changePalette(p, AnimatePalette); }},
    {META_RESIZEPALETTE, 1,
     [](const Play &p) {
         const Context *context = findContext(p.context);
         return context && ResizePalette(Palette(context->state.palette->number), p[0]);
     }},

    {META_MOVETO, 2, withTwo<MoveTo>},
    {META_LINETO, 2, withTwo<LineTo>},
    {META_SETPIXEL, 4,
     [](const Play &p) { return SetPixel(p.context, p[3], p[2], p.longAt(0)) != outsideClip; }},
    {META_POLYLINE, 1,
     [](const Play &p) { return Polyline(p.context, points(p, 1, static_cast<uint16_t>(p[0]))); }},
    {META_POLYGON, 1,
     [](const Play &p) { return Polygon(p.context, points(p, 1, static_cast<uint16_t>(p[0]))); }},
    {META_POLYPOLYGON, 1, polyPolygon},
    {META_RECTANGLE, 4, withFour<Rectangle>},
    {META_ELLIPSE, 4, withFour<Ellipse>},
    {META_ROUNDRECT, 6,
     [](const Play &p) { return RoundRect(p.context, p[5], p[4], p[3], p[2], p[1], p[0]); }},
    {META_ARC, 8, withRays<Arc>},
    {META_PIE, 8, withRays<Pie>},
    {META_CHORD, 8, withRays<Chord>},
    {META_FLOODFILL, 4,
     [](const Play &p) { return ExtFloodFill(p.context, p[3], p[2], p.longAt(0), FLOODFILLBORDER); }},
    {META_EXTFLOODFILL, 5,
     [](const Play &p) { return ExtFloodFill(p.context, p[4], p[3], p.longAt(1), p[0]); }},

    {META_PATBLT, 6, [](const Play &p) { return PatBlt(p.context, p[5], p[4], p[3], p[2], p.longAt(0)); }},
    {META_BITBLT, 8, [](const Play &p) { return copyPicture(p, 2, 8, false); }},
    {META_DIBBITBLT, 8, [](const Play &p) { return copyPicture(p, 2, 8, false); }},
    {META_STRETCHBLT, 10, [](const Play &p) { return copyPicture(p, 2, 10, true); }},
    {META_DIBSTRETCHBLT, 10, [](const Play &p) { return copyPicture(p, 2, 10, true); }},
    {META_STRETCHDIB, 11, stretchDib},
    {META_SETDIBTODEV, 9, dibToDevice},
    {META_TEXTOUT, 3, textOut},
    {META_EXTTEXTOUT, 4, extTextOut},
    {META_DRAWTEXT, 6, drawText},
};

// By the low byte of their numbers, which no two share.
constexpr auto functionsByByte = [] {
    // Bytes without an entry stay null, which PlayMetaFileRecord tests for.
    std::array<const Function *, 256> table{};
    for (const Function &function : functions) table[function.number & 0xFF] = &function;
    return table;
}();

// What a metafile may not change for good, and what it leaves behind.
class PlayedContext {
public:
    // The context must exist, for it is used without a test; EnumMetaFile has made sure of that.
    PlayedContext(DeviceContext handle, size_t objects) : handle_(handle), objects_(objects) {
        Context &context = *findContext(handle);
        pen_ = context.state.pen;
        brush_ = context.state.brush;
        font_ = context.state.font;
        palette_ = context.state.palette;
        paletteInBackground_ = context.state.paletteInBackground;
        // From here on `save` and `restore` see only the states above this mark. The old mark is
        // kept for a play that this one may be nested in.
        savedBefore_ = std::exchange(context.savedBefore, context.saved.size());
        leftBefore_ = std::exchange(context.leftByPlay, {});
        limit_ = context.limit;
        // The caller's clip becomes part of the limit and the clip itself starts out empty. The
        // metafile can set and lift its own clip freely but cannot draw outside the caller's. In a
        // nested play the limit of the outer one goes on holding.
        clip_ = std::exchange(context.state.clip, std::nullopt);
        if (clip_) context.limit = limit_ ? *clip_ & *limit_ : *clip_;
        context.clipChanged();
    }
    ~PlayedContext() {
        std::vector<DrawingObject> left(objects_);
        // A callback may have deleted the context. Then there is nothing to put back, but the
        // objects still have to go.
        if (Context *context = findContext(handle_)) {
            // Done first, while the mark is still that of this play. Going back to its first saved
            // state drops all of them, and what that state brings back is then overwritten below.
            if (context->saved.size() > context->savedBefore)
                RestoreDC(handle_, static_cast<int>(context->savedBefore) + 1);
            // The old selections also free the metafile's own objects from use, which the deletion
            // at the end depends on.
            SelectObject(handle_, Pen(pen_->number));
            SelectObject(handle_, Brush(brush_->number));
            SelectObject(handle_, Font(font_->number));
            if (context->state.palette->number != palette_->number)
                SelectPalette(handle_, Palette(palette_->number), paletteInBackground_);
            context->savedBefore = savedBefore_;
            // Objects that were deleted while in use join those still in their places.
            left.insert(left.end(), context->leftByPlay.begin(), context->leftByPlay.end());
            context->leftByPlay = std::move(leftBefore_);
            context->limit = std::move(limit_);
            context->state.clip = std::move(clip_);
            context->clipChanged();
        }
        // This runs last, when none of them is selected in this context any more.
        for (const DrawingObject object : left) DeleteObject(object);
    }
    PlayedContext(const PlayedContext &) = delete;
    PlayedContext &operator=(const PlayedContext &) = delete;

    // The list does not grow during a play, so this view of it stays valid until the destructor
    // runs.
    MetafileObjects objects() { return objects_; }

private:
    const DeviceContext handle_;
    std::vector<DrawingObject> objects_;
    Selected<PenData> pen_;
    Selected<BrushData> brush_;
    Selected<FontData> font_;
    Selected<PaletteData> palette_;
    bool paletteInBackground_;
    size_t savedBefore_;
    // What an outer play had put aside for deletion; it gets its list back untouched.
    std::vector<DrawingObject> leftBefore_;
    std::optional<Boxes> limit_, clip_;
};

// One counter for all plays, whatever their context or metafile.
struct Nesting {
    int depth = 0;
};

} // namespace

bool PlayMetaFileRecord(DeviceContext context, MetafileObjects objects, MetafileRecord record) {
    const Function *function = functionsByByte[record.function() & 0xFF];
    // The table knows only the low byte, so the whole number is compared too. A record that is too
    // short is refused here, before its function reads any of it.
    if (!function || function->number != record.function() || record.parameters().size() < function->needed)
        return false;
    return function->play(Play(context, objects, record.parameters()));
}

int EnumMetaFile(DeviceContext context, Metafile metafile,
                 const std::function<int(MetafileObjects, MetafileRecord)> &callback) {
    constexpr int deepest = 8; // of metafiles that play others
    Nesting &nesting = shared<Nesting>();
    // This share keeps the words alive if the callback deletes the metafile.
    const MetafileWords words = wordsOf(metafile);
    if (!findContext(context) || !words || nesting.depth == deepest) return 0;
    struct Deeper {
        // Counted down by the destructor, so each way out of the function restores the depth.
        explicit Deeper(int &depth) : depth(++depth) {}
        ~Deeper() { --depth; }
        int &depth;
    } const deeper(nesting.depth);

    constexpr size_t objectCount = 5; // its place in the header
    // The header says how many places for objects the records will use. All are empty at first,
    // and the list is cleared away when `played` goes.
    PlayedContext played(context, (*words)[objectCount]);
    int result = 0;
    // A view of the stored words and not a copy: what a callback changes in a record stays changed
    // in the metafile.
    std::span<uint16_t> rest = std::span(*words).subspan(Recorder::headerWords);
    while (rest.size() >= 3) {
        // The length counts words, low half first, and includes the three in front of the
        // parameters. It is read before the callback runs, so a change made there does not upset
        // the step to the next record.
        const size_t length = rest[0] | static_cast<size_t>(rest[1]) << 16;
        // A length below 3 might never move on, and one beyond the end would leave the words. The
        // number 0 marks the end of the records.
        if (length < 3 || length > rest.size() || rest[2] == 0) break;
        result = callback(played.objects(), MetafileRecord(rest.first(length)));
        // The callback may have deleted the context, and the next record would have nothing to be
        // played on.
        if (!result || !isContext(context)) break;
        rest = rest.subspan(length);
    }
    return result;
}

bool PlayMetaFile(DeviceContext context, Metafile metafile) {
    if (!isContext(context) || !wordsOf(metafile)) return false;
    EnumMetaFile(context, metafile, [&](MetafileObjects objects, MetafileRecord record) {
        // The result is ignored, so a record that cannot be played is passed over and the rest
        // still follow. For the same reason true means only that context and metafile exist.
        PlayMetaFileRecord(context, objects, record);
        return 1;
    });
    return true;
}

} // namespace platform
