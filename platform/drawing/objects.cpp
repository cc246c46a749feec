/*
 * Keeps the table of drawing objects and implements the calls that create, select, describe and
 * delete them. The constructor fills in the stock objects, whose numbers follow from their order;
 * creators check a record, wrap it in its data type and add it. SelectObject places an object in
 * the context's state through Selected, and the count this keeps is what makes DeleteObject refuse
 * an object in use. Large bitmaps leave their memory behind when deleted, for makeSurface to use
 * again.
 */
#include "platform/drawing/objects.h"

#include "platform/bitmaps.h"
#include "platform/drawing/context.h"

#include <cstring>

namespace platform {

namespace {

LOGBRUSH solidBrush(ColorRef colour) {
    return {BS_SOLID, colour, 0};
}

LOGFONT stockFont(int height, int weight, int pitchAndFamily, std::string_view face) {
    LOGFONT font;
    font.lfHeight = static_cast<int16_t>(height);
    font.lfWeight = static_cast<int16_t>(weight);
    font.lfPitchAndFamily = static_cast<uint8_t>(pitchAndFamily);
    // copy writes no terminating zero, so the last byte of the field is left for it.
    face.copy(font.lfFaceName, sizeof font.lfFaceName - 1);
    return font;
}

} // namespace

PixelFormat displayFormat() {
    switch (machine().options().format) {
    case ScreenFormat::palette: return PixelFormat::index;
    case ScreenFormat::monochrome: return PixelFormat::mono;
    case ScreenFormat::trueColour: break;
    }
    return PixelFormat::colour;
}

// The order is the interface: an object's number is firstNumber plus its place here, so one more
// or less in the middle would shift all that follow. Brushes take indexes 0 to 5, pens 6 to 8, the
// bitmap 9, which must equal stockBitmap, fonts 10 to 14, the palette 15 and the last font 16.
// That makes the 17 of stockObjects.
DrawingData::DrawingData() {
    for (const ColorRef colour :
         {RGB(255, 255, 255), RGB(192, 192, 192), RGB(128, 128, 128), RGB(64, 64, 64), RGB(0, 0, 0)})
        add(std::make_unique<BrushData>(solidBrush(colour)));
    add(std::make_unique<BrushData>(LOGBRUSH{BS_NULL, 0, 0}));
    add(std::make_unique<PenData>(LOGPEN{PS_SOLID, 0, 0, RGB(255, 255, 255)}));
    add(std::make_unique<PenData>(LOGPEN{PS_SOLID, 0, 0, RGB(0, 0, 0)}));
    add(std::make_unique<PenData>(LOGPEN{PS_NULL, 0, 0, 0}));
    add(std::make_unique<BitmapData>(Surface({1, 1}, PixelFormat::mono)));
    add(std::make_unique<FontData>(stockFont(12, FW_NORMAL, FIXED_PITCH | FF_MODERN, "Terminal")));
    add(std::make_unique<FontData>(stockFont(13, FW_NORMAL, FIXED_PITCH | FF_MODERN, "Courier")));
    add(std::make_unique<FontData>(stockFont(13, FW_NORMAL, VARIABLE_PITCH | FF_SWISS, "MS Sans Serif")));
    add(std::make_unique<FontData>(stockFont(16, FW_BOLD, VARIABLE_PITCH | FF_SWISS, "System")));
    // The same font again, because index 14 needs an object of its own.
    add(std::make_unique<FontData>(stockFont(16, FW_BOLD, VARIABLE_PITCH | FF_SWISS, "System")));
    std::vector<PALETTEENTRY> fixed;
    for (const ColorRef colour : fixedColours) fixed.push_back(paletteEntry(colour));
    add(std::make_unique<PaletteData>(std::move(fixed)));
    add(std::make_unique<FontData>(stockFont(15, FW_NORMAL, FIXED_PITCH | FF_MODERN, "Fixedsys")));
}

DrawingData::~DrawingData() {
    // Contexts count down what they hold, so they go first.
    objects_.forEach([this](uint16_t number, ObjectData &object) {
        if (object.kind == ObjectKind::context) objects_.remove(number);
    });
}

uint16_t DrawingData::add(std::unique_ptr<ObjectData> object) {
    // Taken before the move, which leaves the pointer empty. It is used only after a number other
    // than 0 shows that the table holds the object.
    ObjectData &added = *object;
    const uint16_t number = objects_.add(std::move(object));
    if (number) added.number = number;
    return number;
}

// Memory below this size is not worth keeping.
static constexpr size_t largeBitmap = 64 << 10;

// Picks the smallest spare block that is large enough: for 90000 bytes, one of 100000 is taken
// before one of 300000. Requests below largeBitmap never enter the loop and get fresh memory.
Surface DrawingData::makeSurface(Size size, PixelFormat format) {
    const size_t bytes = static_cast<size_t>(Surface::strideOf(size.width, format)) * size.height;
    auto best = spare_.end();
    for (auto spare = spare_.begin(); bytes >= largeBitmap && spare != spare_.end(); ++spare)
        if (spare->capacity() >= bytes && (best == spare_.end() || spare->capacity() < best->capacity()))
            best = spare;
    if (best == spare_.end()) return Surface(size, format);
    // Moved out first, since erase destroys the element.
    std::vector<std::byte> memory = std::move(*best);
    spare_.erase(best);
    return Surface(size, format, std::move(memory));
}

// Takes the surface's memory away from it. A block that is too small, or comes when eight are
// already waiting, is freed on return.
void DrawingData::keepMemory(Surface &&surface) {
    constexpr size_t most = 8;
    std::vector<std::byte> memory = std::move(surface).takeMemory();
    if (memory.capacity() >= largeBitmap && spare_.size() < most) spare_.push_back(std::move(memory));
}

// ---- Pens and brushes ----

Pen CreatePenIndirect(const LOGPEN &pen) {
    // Stroke uses the style as an index into its table of dashes, so a larger one must not get in.
    if (pen.lopnStyle > PS_INSIDEFRAME) return {};
    return addObject<PenKind>(std::make_unique<PenData>(pen));
}

Pen CreatePen(int style, int width, ColorRef colour) {
    if (style < 0) return {};
    // The record holds 16 bits: a width of 40000 becomes 32767 instead of turning negative, and a
    // negative one becomes 0.
    return CreatePenIndirect(
        {static_cast<uint16_t>(style), static_cast<int16_t>(std::clamp(width, 0, 32767)), 0, colour});
}

Brush CreateBrushIndirect(const LOGBRUSH &brush) {
    switch (brush.lbStyle) {
    case BS_HATCHED:
        // The hatch later picks a row of the painter's table, which ends with the diagonal cross.
        if (brush.lbHatch > HS_DIAGCROSS) return {};
        break;
    case BS_SOLID:
    case BS_NULL: break;
    case BS_PATTERN: {
        // A pattern brush names itself here (see GetObject), so a copy of it does not need the old bitmap.
        const BrushData *other = drawingData().find<BrushData>(brush.lbHatch);
        // The field holds a handle here, of a bitmap or of another pattern brush. Anything but a
        // pattern brush is tried as a bitmap, and CreatePatternBrush returns an empty handle if it
        // is none.
        if (!other || other->brush.lbStyle != BS_PATTERN) return CreatePatternBrush(Bitmap(brush.lbHatch));
        // Object data cannot be copied as a whole, because number and uses belong to one table
        // entry; only the contents are carried over.
        auto copy = std::make_unique<BrushData>(other->brush);
        copy->cellFormat = other->cellFormat;
        copy->cell = other->cell;
        return addObject<BrushKind>(std::move(copy));
    }
    default: return {};
    }
    return addObject<BrushKind>(std::make_unique<BrushData>(brush));
}

Brush CreateSolidBrush(ColorRef colour) {
    return CreateBrushIndirect(solidBrush(colour));
}

Brush CreateHatchBrush(int hatch, ColorRef colour) {
    if (hatch < 0) return {};
    return CreateBrushIndirect({BS_HATCHED, colour, static_cast<uint16_t>(hatch)});
}

Brush CreatePatternBrush(Bitmap bitmap) {
    const BitmapData *data = findObject<BitmapData>(bitmap);
    return data ? createPatternBrush(data->surface) : Brush();
}

Brush createPatternBrush(const Surface &surface) {
    const Size size = surface.size();
    auto brush = std::make_unique<BrushData>(LOGBRUSH{BS_PATTERN, 0, 0});
    // The pixels are stored as they are, with their format, so brushPattern can translate them for
    // whichever context the brush is used in. A bitmap 3 pixels wide fills the columns with 0 1 2
    // 0 1 2 0 1.
    brush->cellFormat = surface.format();
    for (int y = 0; y < 8; ++y) // a smaller bitmap repeats within the cell
        for (int x = 0; x < 8; ++x) brush->cell[y][x] = surface.pixel(x % size.width, y % size.height);
    return addObject<BrushKind>(std::move(brush));
}

// ---- All drawing objects ----

DrawingObject GetStockObject(int index) {
    // Refuses the bitmap's index as well as those out of range. Index 13 gives number 77.
    if (index < 0 || index >= DrawingData::stockObjects || index == DrawingData::stockBitmap) return {};
    return DrawingObject(static_cast<uint16_t>(DrawingData::firstNumber + index));
}

DrawingObject SelectObject(DeviceContext handle, DrawingObject object) {
    Context *context = findContext(handle);
    ObjectData *data = drawingData().findAny(object.number());
    if (!context || !data) return {};

    // Exchanges what a place in the state holds and returns the former object. Its number is read
    // first and without a test, so a place must already hold something. The new object is counted
    // before the old one is released, so selecting the same object again never drops its count to
    // 0.
    const auto select = [&]<class Data>(Selected<Data> &place) {
        if (context->device) context->device->select(META_SELECTOBJECT, data);
        const DrawingObject previous(place->number);
        place = Selected(static_cast<Data *>(data));
        return previous;
    };
    switch (data->kind) {
    case ObjectKind::pen: return select(context->state.pen);
    case ObjectKind::brush: return select(context->state.brush);
    case ObjectKind::font: return select(context->state.font);
    case ObjectKind::bitmap: {
        auto &bitmap = static_cast<BitmapData &>(*data);
        // A bitmap belongs to one context at a time. Its context field is not cleared on release,
        // so it means something only while uses is above 0. The stock bitmap is exempt, since many
        // contexts in memory can hold it at once.
        const bool elsewhere = bitmap.uses > 0 && bitmap.context != handle.number();
        if (!context->inMemory || (elsewhere && !DrawingData::isStock(bitmap.number))) return {};
        bitmap.context = handle.number();
        const DrawingObject previous = select(context->state.bitmap);
        context->bitmapChanged();
        return previous;
    }
    case ObjectKind::region:
        // What comes back is the result of SelectClipRgn in the form of a handle, not a previous
        // object.
        return DrawingObject(static_cast<uint16_t>(SelectClipRgn(handle, Region(object.number()))));
    case ObjectKind::palette: // goes through SelectPalette
    case ObjectKind::context: break;
    }
    return {};
}

bool DeleteObject(DrawingObject object) {
    DrawingData &drawing = drawingData();
    ObjectData *data = drawing.findAny(object.number());
    if (!data || data->kind == ObjectKind::context) return false;
    // Tested before the count, so deleting a stock object reports success even while it is
    // selected, and leaves it in place.
    if (DrawingData::isStock(object.number())) return true;
    if (data->uses > 0) return false;
    // Out of the table but still owned here, so the surface can give up its memory before the
    // object goes.
    const std::unique_ptr<ObjectData> removed = drawing.remove(object.number());
    if (removed->kind == ObjectKind::bitmap)
        drawing.keepMemory(std::move(static_cast<BitmapData &>(*removed).surface));
    return true;
}

bool IsGDIObject(DrawingObject object) {
    return drawingData().findAny(object.number()) != nullptr;
}

int GetObject(DrawingObject object, int size, void *out) {
    // Copies no more than the caller has room for and returns that number of bytes. A palette
    // gives only its 2-byte count of entries, so a size of 100 returns 2; a negative size copies
    // nothing.
    const auto give = [&](const auto &record) {
        const int bytes = std::clamp(size, 0, static_cast<int>(sizeof record));
        std::memcpy(out, &record, bytes);
        return bytes;
    };
    const ObjectData *data = drawingData().findAny(object.number());
    if (!data) return 0;
    switch (data->kind) {
    case ObjectKind::pen: return give(static_cast<const PenData &>(*data).pen);
    case ObjectKind::font: return give(static_cast<const FontData &>(*data).font);
    case ObjectKind::palette:
        return give(static_cast<uint16_t>(static_cast<const PaletteData &>(*data).entries.size()));
    case ObjectKind::brush: {
        LOGBRUSH brush = static_cast<const BrushData &>(*data).brush;
        // Changes only the local copy. The handle lets CreateBrushIndirect find this brush again
        // from the record.
        if (brush.lbStyle == BS_PATTERN) brush.lbHatch = object.number();
        return give(brush);
    }
    case ObjectKind::bitmap: {
        const Surface &surface = static_cast<const BitmapData &>(*data).surface;
        BITMAP bitmap;
        bitmap.bmWidth = static_cast<int16_t>(surface.size().width);
        bitmap.bmHeight = static_cast<int16_t>(surface.size().height);
        constexpr int most = INT16_MAX; // very wide rows are longer than callers can be told
        bitmap.bmWidthBytes = static_cast<int16_t>(std::min(callersRowBytes(surface), most));
        bitmap.bmBitsPixel = static_cast<uint8_t>(bitsPixel(surface.format()));
        return give(bitmap);
    }
    case ObjectKind::region:
    case ObjectKind::context: break;
    }
    return 0;
}

} // namespace platform
