// Views: what each instance shows of its book, and what of it must be painted anew.
//
// The core tells the display here what has changed. Nothing is painted by these calls themselves: see
// paint_pass.h. Objects tell their changes through damage.h.
#pragma once

#include "engine/books/layers.h"
#include "engine/call_record.h"
#include "engine/display/draw_lists.h"
#include "engine/display/level_damage.h"
#include "engine/display/view_palette.h"
#include "platform/geometry.h"

#include <array>
#include <cstdint>
#include <functional>
#include <memory>

namespace engine {

struct BookFile;
struct Instance;
class PageBitmaps;

struct View {
    LayerPointer page, background; // shown; the same when a background is shown alone
    platform::Size pageSize;       // page units
    std::array<LevelDamage, level::count> damage;
    std::shared_ptr<const DrawLists> lists; // null: objects have come, gone or moved
    std::shared_ptr<PageBitmaps> bitmaps;   // views may share them (page_bitmaps.h)
    ViewPalette palette;
    uint16_t state = 0; // displayState, as far as the instance doesn't keep it

    bool showsBackgroundAlone() const { return page.get() == background.get(); }
    uint8_t memoryModel() const;
    // It shows a page, or a background, that is still there.
    bool isShown() const { return page && page->record && background->record; }
    bool isDamaged() const;
    platform::Rect area() const; // of the page, in pixels
    const Layer &layerOf(size_t onLevel) const { return level::isOfPage(onLevel) ? *page : *background; }
    // Made anew when they are missing. Views of the same layers share them.
    const std::shared_ptr<const DrawLists> &drawLists();
    void damageAll(int onLevel);
};

// A view for a new instance, with bitmaps of its own (see CDBSETIMAGEMEMORYMODEL) or those of another view.
std::shared_ptr<View> newView(uint8_t memoryModel);
std::shared_ptr<View> newViewBeside(const View &other);

// That of an instance while it shows something, or null. A page can be deleted under its view.
View *shownView(Client instance);
// Every view that shows a page or background, with the level on which it has it.
void eachViewOf(const Layer &layer, const std::function<void(View &view, int onLevel)> &visit);

// To all objects of a layer, members of groups included.
void sendToObjectsOf(const Layer &layer, uint16_t message, int argument);

// ---- What is shown ----

// The view shows these from now on. `sizeChanged` tells whether the page has another size than the one
// before.
bool ShowLayersInView(CallRecord &call, Instance &instance, Layer &page, Layer &background,
                      bool &sizeChanged);
void ClearView(Instance &instance); // it shows nothing

// An object has changed: whatever shows its page or background is brought up to date.
void RefreshViewsOfLayers(CallRecord &call, Layer &layer);
// The size of a book or background has changed.
void ResizeViewsOfBook(CallRecord &call, BookFile &book);
// Something that all its pages show has changed: colours of hotwords, wrapping of words.
void RedrawViewsOfBook(CallRecord &call, BookFile &book);

// Its palette, or which colours are mixed.
void RebuildBookPalette(CallRecord &call, BookFile &book);

// The objects of a layer have other places in its segment now.
void ForgetPlacesInViews(const Layer &layer);

// The layer leaves memory: what its objects have prepared for the screen (Layer::isAttached) goes.
void ReleaseObjectFromViews(Layer &layer);

} // namespace engine
