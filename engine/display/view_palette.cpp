/*
 * Collects the colours a page needs and makes a palette of them. showColors asks ViewPalette::of
 * for the view's palette, realizes it in the window and damages the view when entries were mapped
 * anew. The colours come from the book first, then from its own palette or, without one, from the
 * objects in the draw lists. A ViewPalette owns its handle and keeps it while the lists or the
 * colours stay the same.
 */
#include "engine/display/view_palette.h"

#include "engine/books/book_file.h"
#include "engine/clients/clients.h"
#include "engine/display/pens_and_brushes.h"
#include "engine/display/view.h"
#include "engine/engine_start.h"
#include "engine/objects/object_list.h"
#include "engine/resources/resources.h"
#include "platform/painting.h"
#include "platform/windows.h"
#include "utilities/palettes.h"

#include <algorithm>

namespace engine {
namespace {

using platform::ColorRef, platform::Palette;

constexpr size_t mostColors = 256;

// Black and white are always there.
void merge(std::vector<ColorRef> &colors, std::span<const ColorRef> more) {
    // Once 256 colours are listed, further ones are dropped, so the order of the merge calls
    // decides which are kept.
    for (const ColorRef color : more)
        if (colors.size() < mostColors && color != 0 && color != 0xFFFFFF &&
            std::ranges::find(colors, color) == colors.end())
            colors.push_back(color);
}

void mergeBookColors(std::vector<ColorRef> &colors, const BookFile &book) {
    if (!wantsSolidColors(book)) return;
    merge(colors, utilities::baseColours);
    const auto custom = nearBytes(book.record.get(), book.record->customColors.offset);
    for (size_t at = 0; at + sizeof(data::StoredColor) <= custom.size(); at += sizeof(data::StoredColor))
        merge(colors, {{platform::RGB(static_cast<int>(custom[at]), static_cast<int>(custom[at + 1]),
                                      static_cast<int>(custom[at + 2]))}});
}

// False: the book has no palette of its own, which would take the place of all others.
bool mergePaletteOf(std::vector<ColorRef> &colors, const BookFile &book) {
    if (!book.record->palette) return false;
    CallRecord own;
    // The record holds the id plus one, as 0 stands for no palette: 1 means resource 0.
    const auto id = static_cast<uint16_t>(book.record->palette - 1);
    const Palette palette(
        static_cast<uint16_t>(RESMGREXTRACTGDI(own, {resourceType::palette, id, book.number})));
    std::vector<platform::PALETTEENTRY> entries(mostColors);
    // Shrinks to the number of entries read, so a failed fetch adds nothing.
    entries.resize(static_cast<size_t>(platform::GetPaletteEntries(palette, 0, entries)));
    for (const platform::PALETTEENTRY &entry : entries)
        merge(colors, {{platform::RGB(entry.peRed, entry.peGreen, entry.peBlue)}});
    // The entries have been copied, and the comparison below needs only the value of the handle.
    platform::DeleteObject(palette);
    return palette != Palette();
}

std::vector<ColorRef> colorsOf(const View &view, const DrawLists &lists) {
    std::vector<ColorRef> colors;
    const BookFile &book = *view.page->book;
    mergeBookColors(colors, book);
    if (mergePaletteOf(colors, book)) return colors;
    // From back to front, so the objects of the background get their colours first when room runs
    // out.
    for (const int onLevel : {level::background, level::backgroundDirect, level::page, level::pageDirect})
        for (const ObjectPlace place : lists[static_cast<size_t>(onLevel)]) {
            CallRecord own;
            std::vector<ColorRef> found;
            if (PageObject *const object =
                    nearRecord(view.layerOf(static_cast<size_t>(onLevel)).record, place))
                DispatchSend(own, object, objectMessage::colors, &found);
            merge(colors, found);
        }
    return colors;
}

} // namespace

ViewPalette::~ViewPalette() {
    platform::DeleteObject(palette_);
}

Palette ViewPalette::of(View &view) {
    if (!displayMetrics().hasPalette || !view.isShown()) return {};
    // A copy, since objects are sent messages below and the view's own pointer may be reset
    // meanwhile.
    const std::shared_ptr<const DrawLists> lists = view.drawLists();
    // Holding the lists keeps their address from being used again, so equal pointers mean the same
    // lists.
    if (std::exchange(madeFor_, lists) == lists) return palette_;
    std::vector<ColorRef> colors = colorsOf(view, *lists);
    // An object that only moved gives new lists but the same colours, and the handle then stays.
    if (colors == colors_) return palette_;
    colors_ = std::move(colors);
    // The new palette is made before the old one is deleted. Handles returned earlier are no
    // longer valid after this.
    platform::DeleteObject(std::exchange(palette_, utilities::CLRMGRBUILDPALETTE(colors_)));
    return palette_;
}

Palette standardPalette(const BookFile &book) {
    constexpr int leastBits = 6;
    if (displayMetrics().colorBits < leastBits) return {};
    std::vector<ColorRef> colors;
    merge(colors, utilities::baseColours);
    mergePaletteOf(colors, book);
    return utilities::CLRMGRCREATEIDENTITYPALETTE(colors);
}

void showColors(Client client) {
    View *const view = displayMetrics().hasPalette ? shownView(client) : nullptr;
    if (!view) return;
    const Palette palette = view->palette.of(*view);
    const platform::Window window = instanceOf(client)->window;
    if (!palette || !window) return;
    const SavedContext saved; // other windows are told, and may do anything
    const platform::DeviceContext context = platform::GetDC(window);
    const Palette selected = platform::SelectPalette(context, palette, false);
    const bool hasChanged = platform::RealizePalette(context) != 0;
    platform::SelectPalette(context, selected, false);
    platform::ReleaseDC(window, context);
    // Other windows may have closed this instance or changed what it shows, so the view is looked
    // up again instead of using the pointer from above.
    if (View *const shown = shownView(client); shown && hasChanged) shown->damageAll(level::background);
}

} // namespace engine
