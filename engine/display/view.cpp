// What views show. Nothing is drawn yet, so there is nothing to repaint and no palette to rebuild.
#include "engine/display/view.h"

#include "engine/core/book_file.h"
#include "engine/core/clients.h"

namespace engine {
namespace {

// A background without a size has that of its book.
platform::Size sizeOfPage(const Layer &background) {
    const data::Background &record = *background.asBackground();
    if (record.width != 0 || record.height != 0) return {record.width, record.height};
    const data::Book &book = *background.book->record;
    return {book.pageWidth, book.pageHeight};
}

} // namespace

bool ShowLayersInView(CallRecord &call, Instance &instance, Layer &page, Layer &background,
                      bool &sizeChanged) {
    if (!LayerLoad(call, page) || !LayerLoad(call, background)) return false;
    const platform::Size before = instance.view->pageSize;
    instance.view->page = LayerPointer(&page);
    instance.view->background = LayerPointer(&background);
    instance.view->pageSize = sizeOfPage(background);
    sizeChanged = instance.view->pageSize != before;
    return true;
}

void ClearView(Instance &instance) {
    instance.view->page = instance.view->background = {};
}

void RelayoutView(CallRecord &, Instance &) {}
void RepaintView(CallRecord &, Instance &) {}
void RefreshViewsOfLayers(CallRecord &, Layer &) {}
void CDBSYNCSCREENS(CallRecord &, Client) {}
void ResizeViewsOfBook(CallRecord &, BookFile &) {}
void RedrawViewsOfBook(CallRecord &, BookFile &) {}
void RebuildBookPalette(CallRecord &, BookFile &) {}
void ReleaseObjectFromViews(Layer &) {}

} // namespace engine
