/*
 * Turns the colours that programs name into pixel values and back, and ties each logical palette
 * to the one palette of the display. RealizePalette fills a palette's onDisplay table, and
 * Context::pixel reads that table when it draws on an indexed surface. RealizePalette also keeps
 * two snapshots of the display, from which UpdateColors works out how pixels already drawn must
 * change. Selecting a palette or setting its entries leaves the display as it is until the palette
 * is realised.
 */
#include "platform/drawing/painter.h"
#include "platform/messages.h"
#include "platform/windows.h"

#include <algorithm>
#include <climits>

namespace platform {

namespace {

// The top byte tells how to read the rest: 0x01000005 is entry 5 of the selected palette, while a
// top byte of 2 asks for the entry nearest to the given red, green and blue.
constexpr uint32_t kindOf(ColorRef colour) {
    return colour >> 24;
}
enum : uint32_t { plainColour, entryOfPalette, matchedColour };

// A linear search by colourDistance. The comparison is strict, so the first of several equally
// near entries wins.
int nearestEntry(const PaletteData &palette, ColorRef colour) {
    int best = 0, distance = INT_MAX;
    for (size_t i = 0; i < palette.entries.size(); ++i)
        if (const int d = colourDistance(colourOf(palette.entries[i]), colour); d < distance) {
            best = static_cast<int>(i);
            distance = d;
        }
    return best;
}

// Before the first RealizePalette, and again after ResizePalette, onDisplay is empty and the
// entry's colour goes to the nearest fixed one instead. The caller keeps the entry within the
// palette.
uint8_t displayIndex(const PaletteData &palette, size_t entry) {
    if (entry < palette.onDisplay.size()) return palette.onDisplay[entry];
    return drawingData().display.nearestFixed(swapRedAndBlue(colourOf(palette.entries[entry])));
}

} // namespace

uint32_t Context::pixel(ColorRef colour) const {
    const PaletteData &selected = *state.palette;
    size_t entry = 0;
    if (kindOf(colour) == entryOfPalette) {
        // An index past the end means the last entry: 300 in a palette of 16 gives 15. The
        // subtraction relies on a palette having at least one entry, which CreatePalette and
        // ResizePalette both enforce.
        entry = std::min<size_t>(colour & 0xFFFF, selected.entries.size() - 1);
        // The true-colour and monochrome cases need the entry's colour. The kind is put back on
        // top so that the indexed case does not take it for a plain colour and lose the entry just
        // found.
        colour = colourOf(selected.entries[entry]) | PALETTEINDEX(0);
    }
    switch (format()) {
    case PixelFormat::colour: break;
    case PixelFormat::mono:
        // The weights add up to 100, so the limit is half of full brightness, 12750. A grey of 128
        // gives 12800 and becomes 1; a grey of 127 gives 12700 and becomes 0.
        return GetRValue(colour) * 30 + GetGValue(colour) * 59 + GetBValue(colour) * 11 >= 255 * 100 / 2;
    case PixelFormat::index:
        if (kindOf(colour) == plainColour) return drawingData().display.nearestFixed(swapRedAndBlue(colour));
        if (kindOf(colour) == matchedColour) entry = nearestEntry(selected, colour);
        return displayIndex(selected, entry);
    }
    return swapRedAndBlue(colour);
}

ColorRef colourOfPixel(PixelFormat format, uint32_t pixel) {
    switch (format) {
    case PixelFormat::colour: break;
    // The index becomes a true-colour pixel here, so both formats share the swap below.
    case PixelFormat::index: pixel = drawingData().display.pixel(pixel); break;
    case PixelFormat::mono: return pixel ? RGB(255, 255, 255) : RGB(0, 0, 0);
    }
    return swapRedAndBlue(pixel);
}

// Goes to a pixel and back, so the answer is the colour the surface would really show; on a
// monochrome one that is black or white.
ColorRef GetNearestColor(DeviceContext handle, ColorRef colour) {
    const Context *context = findContext(handle);
    return context ? colourOfPixel(context->format(), context->pixel(colour)) : CLR_INVALID;
}

Palette CreatePalette(std::span<const PALETTEENTRY> entries) {
    if (entries.empty() || entries.size() > 1024) return {};
    return addObject<PaletteKind>(
        std::make_unique<PaletteData>(std::vector<PALETTEENTRY>(entries.begin(), entries.end())));
}

Palette SelectPalette(DeviceContext handle, Palette palette, bool background) {
    Context *context = findContext(handle);
    PaletteData *data = findObject<PaletteData>(palette);
    if (!context || !data) return {};
    if (context->device) context->device->select(META_SELECTPALETTE, data);
    // Has to be taken before the next line replaces the selected palette.
    const Palette previous(context->state.palette->number);
    context->state.palette = Selected(data);
    context->state.paletteInBackground = background;
    return previous;
}

namespace {

// Only the active window's palette takes entries from others; any other one lives with what is free.
bool ownsColours(const Context &context) {
    // A window inside the active one counts as well. With no active window nobody owns the
    // colours.
    const Window active = GetActiveWindow();
    return !context.state.paletteInBackground && active &&
           (context.window == active || IsChild(active, context.window));
}

} // namespace

int RealizePalette(DeviceContext handle) {
    Context *context = noteCall(handle, META_REALIZEPALETTE);
    if (!context || displayFormat() != PixelFormat::index) return 0;
    DisplayPalette &display = drawingData().display;
    PaletteData &palette = *context->state.palette;
    // Stock palettes never count as owners, so realising one neither frees entries nor sends the
    // broadcast below.
    const bool owner = ownsColours(*context) && !DrawingData::isStock(palette.number);
    // If the display already has every colour, nothing is freed. Otherwise this must come before
    // the entries are placed below.
    if (owner && !std::all_of(palette.entries.begin(), palette.entries.end(), [&](const PALETTEENTRY &entry) {
            return display.has(swapRedAndBlue(colourOf(entry)));
        }))
        display.free();
    int changed = 0;
    // An empty table means there is no earlier realisation to compare with, so both snapshots
    // start from the display as it is before any entry is placed.
    if (palette.onDisplay.empty()) palette.realised = palette.before = display.pixels();
    palette.onDisplay.clear();
    // Keeps the order of the entries: onDisplay[i] is the display's index for entry i, as
    // displayIndex expects.
    for (const PALETTEENTRY &entry : palette.entries)
        palette.onDisplay.push_back(display.place(swapRedAndBlue(colourOf(entry)), changed));
    // The display has moved since this palette last saw it. The older snapshot goes to `before`,
    // the present one to `realised`, and windows that had already followed the last change may do
    // so once more.
    if (palette.realised != display.pixels()) {
        palette.before = std::exchange(palette.realised, display.pixels());
        palette.followed.clear();
    }
    // Windows behind show other colours now. What they realise in turn concerns nobody.
    if (changed && owner) SendMessage(HWND_BROADCAST, WM_PALETTECHANGED, context->window);
    return changed;
}

bool UpdateColors(DeviceContext handle) {
    Context *context = findContext(handle);
    if (!context) return false;
    PaletteData &palette = *context->state.palette;
    const Boxes &area = context->clip();
    // Nothing to convert counts as success. A window already in `followed` is left out because a
    // second pass would translate pixels that are translated already.
    if (context->format() != PixelFormat::index || palette.onDisplay.empty() ||
        DrawingData::isStock(palette.number) || std::ranges::count(palette.followed, context->window))
        return true;
    palette.followed.push_back(context->window);

    // Maps each old pixel value to its new one. An index whose colour did not change maps to
    // itself, even if another index has the same colour; the others go to the present index
    // nearest to what they used to show.
    std::array<std::byte, 256> now{};
    for (size_t i = 0; i < now.size(); ++i) {
        const bool stays = palette.before[i] == drawingData().display.pixel(i);
        now[i] = static_cast<std::byte>(stays ? i : drawingData().display.nearest(palette.before[i]));
    }
    Painter painter(*context, "UpdateColors", area.bounds());
    // The area is the clip itself, so the rows need no further clipping. Each pixel is replaced in
    // place and depends on no other, so the direction does not matter.
    eachRow(area, false, [&](int y, int left, int right) {
        std::byte *const row = context->surface->row(y);
        std::transform(row + left, row + right, row + left,
                       [&](std::byte pixel) { return now[std::to_integer<size_t>(pixel)]; });
        painter.count(right - left);
    });
    return true;
}

namespace {

// The entries from `first` on that both sides have.
size_t commonCount(const std::vector<PALETTEENTRY> &entries, int first, size_t wanted) {
    // The test for a negative start comes first, as the cast would turn it into a huge number.
    // With 16 entries, a start of 12 and 10 wanted, 4 are left.
    if (first < 0 || static_cast<size_t>(first) >= entries.size()) return 0;
    return std::min(wanted, entries.size() - first);
}

} // namespace

int GetPaletteEntries(Palette handle, int first, std::span<PALETTEENTRY> out) {
    const PaletteData *palette = findObject<PaletteData>(handle);
    if (!palette) return 0;
    // An empty span asks for the number of entries.
    if (out.empty()) return static_cast<int>(palette->entries.size());
    const size_t count = commonCount(palette->entries, first, out.size());
    // When the count is 0, `first` may be negative or past the end, and even forming that iterator
    // would be undefined.
    std::copy_n(palette->entries.begin() + (count ? first : 0), count, out.begin());
    return static_cast<int>(count);
}

// Changes the entries but not onDisplay: true-colour and monochrome surfaces use the new colours
// at once, indexed ones keep the old place on the display until the next RealizePalette.
int SetPaletteEntries(Palette handle, int first, std::span<const PALETTEENTRY> entries) {
    PaletteData *palette = findObject<PaletteData>(handle);
    if (!palette || DrawingData::isStock(handle.number())) return 0;
    const size_t count = commonCount(palette->entries, first, entries.size());
    std::copy_n(entries.begin(), count, palette->entries.begin() + (count ? first : 0));
    return static_cast<int>(count);
}

int AnimatePalette(Palette palette, int first, std::span<const PALETTEENTRY> entries) {
    return SetPaletteEntries(palette, first, entries); // the display does not move
}

int GetNearestPaletteIndex(Palette handle, ColorRef colour) {
    const PaletteData *palette = findObject<PaletteData>(handle);
    // An unknown handle gives 0, the same as a match with the first entry.
    return palette ? nearestEntry(*palette, colour) : 0;
}

bool ResizePalette(Palette handle, int count) {
    PaletteData *palette = findObject<PaletteData>(handle);
    if (!palette || DrawingData::isStock(handle.number()) || count < 1 || count > 1024) return false;
    palette->entries.resize(count);
    // The old table no longer fits the entries. Until the next RealizePalette, displayIndex falls
    // back on the fixed colours and UpdateColors does nothing.
    palette->onDisplay.clear();
    return true;
}

int GetSystemPaletteEntries(DeviceContext context, int first, std::span<PALETTEENTRY> out) {
    if (!isContext(context) || first < 0 || first > 255) return 0;
    // The check above keeps `first` within 0 to 255, so this cannot wrap: from 250 on, at most 6
    // entries are copied.
    const size_t count = std::min(out.size(), size_t{256} - first);
    for (size_t i = 0; i < count; ++i)
        out[i] = paletteEntry(swapRedAndBlue(drawingData().display.pixel(static_cast<uint32_t>(first + i))));
    return static_cast<int>(count);
}

} // namespace platform
