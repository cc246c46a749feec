/*
 * Keeps track of which layers a view shows and records as damage what has to be painted anew.
 * ShowLayersInView puts a page and a background into a view, drops the old draw lists and has both
 * layers attached. Changes to a whole book go through redraw, which damages its views and requests
 * a paint for each. Views are found by the identity of their layers, and so are draw lists that
 * can be shared.
 */
#include "engine/display/view.h"

#include "engine/books/book_file.h"
#include "engine/books/pages.h"
#include "engine/clients/client_data.h"
#include "engine/display/page_bitmaps.h"
#include "engine/display/paint_pass.h"
#include "engine/objects/object_list.h"
#include "engine/text/text.h"
#include "utilities/units.h"

namespace engine {

using platform::Boxes;

uint8_t View::memoryModel() const {
    return static_cast<uint8_t>(bitmaps->model());
}

bool View::isDamaged() const {
    return std::ranges::any_of(damage, [](const LevelDamage &one) { return !one.empty(); });
}

platform::Rect View::area() const {
    return {0, 0, utilities::PXTTOCXT(pageSize.width), utilities::PYTTOCYT(pageSize.height)};
}

// Replaces what was noted for this level, single changed objects included, since the whole area
// covers them. The area comes from pageSize, which must be up to date before the call.
void View::damageAll(int onLevel) {
    damage[static_cast<size_t>(onLevel)] = {.area = Boxes(area())};
}

// Looks among the views of the background for one with the same page, so a second window on a page
// builds no lists of its own. Needs a shown view. The result refers to the member itself, which a
// later reset empties.
const std::shared_ptr<const DrawLists> &View::drawLists() {
    if (!lists)
        eachViewOf(*background, [&](const View &other, int) {
            if (other.page.get() == page.get() && other.lists) lists = other.lists;
        });
    if (!lists) lists = buildDrawLists(*page, *background);
    return lists;
}

std::shared_ptr<View> newView(uint8_t memoryModel) {
    const auto view = std::make_shared<View>();
    view->bitmaps = std::make_shared<PageBitmaps>(memoryModel);
    return view;
}

std::shared_ptr<View> newViewBeside(const View &other) {
    const auto view = std::make_shared<View>();
    view->bitmaps = other.bitmaps;
    return view;
}

View *shownView(Client client) {
    const Instance *const instance = instanceOf(client);
    return instance && instance->view->isShown() ? instance->view.get() : nullptr;
}

void eachViewOf(const Layer &layer, const std::function<void(View &, int)> &visit) {
    clientData().instances.forEach([&](uint16_t, const Instance &instance) {
        View &view = *instance.view;
        // Tested first, so a background shown alone, where both pointers are equal, is visited
        // once and as level::background.
        if (view.background.get() == &layer)
            visit(view, level::background);
        else if (view.page.get() == &layer)
            visit(view, level::page);
    });
}

void sendToObjectsOf(const Layer &layer, uint16_t message, int argument) {
    const ObjectVisitor send = [&](std::byte *object, uint32_t, uint16_t) {
        CallRecord own; // one that fails doesn't keep the others
        DispatchSend(own, object, message, argument);
        return false;
    };
    CallRecord own;
    DispatchSend(own, layer.record, objectMessage::enumerate, &send, pack(0, enumerate::notIntoFields));
}

// ---- What is shown ----

namespace {

void attach(Layer &layer) {
    constexpr int forView = 2;
    // The flag is set before the messages go out, so a layer is realized once until
    // ReleaseObjectFromViews clears it.
    if (!std::exchange(layer.isAttached, true)) sendToObjectsOf(layer, objectMessage::realize, forView);
}

} // namespace

bool ShowLayersInView(CallRecord &call, Instance &instance, Layer &page, Layer &background,
                      bool &sizeChanged) {
    // Both layers load before anything changes: on failure the view shows what it did, and
    // sizeChanged isn't written.
    if (!LayerLoad(call, page) || !LayerLoad(call, background)) return false;
    const std::shared_ptr<View> view = instance.view;
    const platform::Size before = view->pageSize;
    // Record fields show other words on each page.
    const bool keepsBackground =
        view->background.get() == &background && background.asBackground()->recordFieldCount == 0;
    view->page = LayerPointer(&page);
    view->background = LayerPointer(&background);
    view->pageSize = layerSize(call, background.record);
    view->lists.reset();
    sizeChanged = view->pageSize != before;
    // Turning to another page of the same background at the same size damages level::page. Going
    // to the background alone makes both layers equal and damages level::background, as do record
    // fields or a new size.
    view->damageAll(keepsBackground && !sizeChanged && &page != &background ? level::page
                                                                            : level::background);
    attach(background);
    attach(page);
    return true;
}

// pageSize stays, so the next ShowLayersInView compares with the size shown last.
void ClearView(Instance &instance) {
    View &view = *instance.view;
    view.page = view.background = {};
    view.lists.reset();
    view.damage = {};
}

void RefreshViewsOfLayers(CallRecord &call, Layer &layer) {
    call.status = 0;
    for (const Client instance : instancesShowing(layer)) RequestPaint(instance);
}

namespace {

// Paints all views of the book anew, after `prepare` has been called for each.
void redraw(const BookFile &book, const std::function<void(Client, View &)> &prepare = {}) {
    for (const Client client : instancesOfBook(book)) {
        const Instance *const instance = instanceOf(client);
        if (!instance || !instance->view->isShown()) continue;
        const std::shared_ptr<View> view = instance->view;
        // Goes before damageAll, which measures the area by the pageSize that `prepare` may
        // change.
        if (prepare) prepare(client, *view);
        view->damageAll(level::background);
        RequestPaint(client);
    }
}

} // namespace

void ResizeViewsOfBook(CallRecord &call, BookFile &book) {
    redraw(book, [&](Client client, View &view) {
        const platform::Size size = layerSize(call, view.background->record);
        if (size == view.pageSize) return;
        view.pageSize = size;
        CdbNotifyInstance(client, event::pageSize, size.width, size.height);
        CdbNotifyInstance(client, event::contentsChanged);
    });
}

void RedrawViewsOfBook(CallRecord &, BookFile &book) {
    redraw(book);
}
void RebuildBookPalette(CallRecord &, BookFile &book) {
    // The draw lists stay the same here, so without this ViewPalette::of would return the palette
    // it has.
    redraw(book, [](Client, View &view) { view.palette.forget(); });
}

void ForgetPlacesInViews(const Layer &layer) {
    eachViewOf(layer, [](View &view, int onLevel) {
        view.lists.reset();
        for (const int one : {onLevel, onLevel + level::backgroundDirect}) {
            LevelDamage &damage = view.damage[static_cast<size_t>(one)];
            // Only the box of a changed object is kept, as plain area, for its place in the
            // segment no longer holds.
            for (const LevelDamage::Changed &object : std::exchange(damage.changed, {}))
                damage.add(platform::Boxes(object.box));
        }
    });
}

void ReleaseObjectFromViews(Layer &layer) {
    constexpr int forGood = 7;
    layer.isAttached = false;
    sendToObjectsOf(layer, objectMessage::unrealize, forGood);
    TextDropLines(layer.book->file, layer.reference);
}

} // namespace engine
