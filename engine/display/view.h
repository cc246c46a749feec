// Views: what each instance shows of its book. The core tells the display here what has changed; drawing,
// damage and palettes are the display's business.
#pragma once

#include "engine/call_record.h"
#include "engine/core/layers.h"
#include "platform/geometry.h"

#include <cstdint>

namespace engine {

struct BookFile;
struct Instance;

// How much is kept as bitmaps: nothing, the page with its background, or both apart.
enum class CacheModel : uint8_t { none, together, apart };

struct View {
    CacheModel cacheModel = CacheModel::none;
    LayerPointer page, background; // shown; the same when a background is shown alone
    platform::Size pageSize;       // page units
};

// ---- What is shown ----

// The view shows these from now on. `sizeChanged` tells whether the page has another size than the one
// before.
bool ShowLayersInView(CallRecord &call, Instance &instance, Layer &page, Layer &background,
                      bool &sizeChanged);
void ClearView(Instance &instance);                      // it shows nothing
void RelayoutView(CallRecord &call, Instance &instance); // the size has changed: events 46 and 40 follow
void RepaintView(CallRecord &call, Instance &instance);

// An object has changed: whatever shows its page or background is brought up to date.
void RefreshViewsOfLayers(CallRecord &call, Layer &layer);
// The size of a book or background has changed.
void ResizeViewsOfBook(CallRecord &call, BookFile &book);
// Something that all its pages show has changed: colours of hotwords, wrapping of words.
void RedrawViewsOfBook(CallRecord &call, BookFile &book);
// Its custom colours, palette resource or solid-colour setting.
void RebuildBookPalette(CallRecord &call, BookFile &book);

// The layer leaves memory: the pens, fonts and windows that the display gave its records (Layer::isAttached)
// go.
void ReleaseObjectFromViews(Layer &layer);

} // namespace engine
