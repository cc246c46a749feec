// What views show. Nothing is drawn yet, so there is nothing to repaint and no palette to rebuild.
#include "engine/display/view.h"
#include "engine/display/paint_pass.h"

#include "engine/core/book_file.h"
#include "engine/core/clients.h"
#include "engine/core/pages.h"

namespace engine {
bool ShowLayersInView(CallRecord &call, Instance &instance, Layer &page, Layer &background,
                      bool &sizeChanged) {
    if (!LayerLoad(call, page) || !LayerLoad(call, background)) return false;
    const platform::Size before = instance.view->pageSize;
    instance.view->page = LayerPointer(&page);
    instance.view->background = LayerPointer(&background);
    instance.view->pageSize = layerSize(call, background.record);
    sizeChanged = instance.view->pageSize != before;
    return true;
}

void ClearView(Instance &instance) {
    instance.view->page = instance.view->background = {};
}

void RelayoutView(CallRecord &, Instance &) {}
void RepaintView(CallRecord &, Instance &) {}
void RefreshViewsOfLayers(CallRecord &, Layer &) {}
void ResizeViewsOfBook(CallRecord &, BookFile &) {}
void RedrawViewsOfBook(CallRecord &, BookFile &) {}
void RebuildBookPalette(CallRecord &, BookFile &) {}
void CDBSYNCSCREENS(CallRecord &, Client) {}
void ReleaseObjectFromViews(Layer &) {}

} // namespace engine
