/*
 * Brings damaged parts of a view up to date, from the lowest level to the highest. A request
 * gathers the damage of the view and sends the client a paint event that carries a painter;
 * IMDRAWLEVELS, as such a painter, runs one PaintPass. The pass takes the damage out of the view,
 * paints the two lower levels into the bitmaps if there are any, copies them to the window, and
 * paints the direct levels on top. The inUse flag of the bitmaps keeps a second pass from starting
 * inside the first. The effects at the end work on the bitmaps alone or show them as they are.
 */
#include "engine/display/paint_pass.h"

#include "engine/classes/class_table.h"
#include "engine/clients/clients.h"
#include "engine/display/display_state.h"
#include "engine/display/page_bitmaps.h"
#include "engine/display/painting.h"
#include "engine/display/print_mode.h"
#include "engine/display/record_styles.h"
#include "engine/display/view.h"
#include "engine/editing/focus.h"
#include "engine/objects/object_geometry.h"
#include "engine/objects/object_list.h"
#include "engine/status.h"
#include "engine/text/text.h"
#include "platform/drawing.h"
#include "platform/regions.h"

#include <optional>

namespace engine {
namespace {

using platform::Boxes, platform::DeviceContext, platform::Rect;

// Both contexts use the same coordinates. BitBlt takes the whole bounding box, so the clip is what
// spares the pixels between scattered boxes.
void copy(DeviceContext to, DeviceContext from, const Boxes &area, uint32_t operation = platform::SRCCOPY) {
    if (area.empty()) return;
    clipTo(to, area);
    const Rect &box = area.bounds();
    platform::BitBlt(to, box.left, box.top, box.width(), box.height(), from, box.left, box.top, operation);
    platform::SelectClipRgn(to, {});
}

// One paint of a view, level by level. Objects that are painted may do anything: what the pass needs it
// holds, and damage that they make is for the next one.
class PaintPass {
public:
    PaintPass(CallRecord &call, Instance &instance, const PaintRequest &request)
        : call_(call), instance_(instance), view_(instance.view), request_(request), page_(view_->page),
          background_(view_->background), bitmaps_(view_->bitmaps), isAuthor_(instance.isAuthor),
          palette_(view_->palette.of(*view_)) {
        bitmaps_->inUse = true;
        if (request.context) window_.emplace(request.context);
    }
    // A copy of the pass would clear the flag while the first one still paints, hence no copying.
    ~PaintPass() { bitmaps_->inUse = false; }
    PaintPass(const PaintPass &) = delete;
    PaintPass &operator=(const PaintPass &) = delete;

    void run(const Rect *area) {
        lists_ = view_->drawLists();
        // What prepare finds stale must become damage before the view's damage is taken, or it
        // would wait for the next pass.
        const int stale = bitmaps_->prepare(view_->area().size(), *page_, *background_, isAuthor_);
        if (stale != level::count) view_->damageAll(stale);
        damage_ = std::exchange(view_->damage, {});
        paintBelowInverted();
        // The area goes to the first direct level: with bitmaps it then needs only a copy, no
        // painting. Without them the loop below brings it down to the background.
        if (area) damage_[level::backgroundDirect].add(Boxes(*area) & Boxes(view_->area()));

        // The window keeps no picture of the lower levels, so damage on any level starts again
        // from the background. With a single bitmap that holds for damage on the page, which
        // shares it with the background.
        const bool intoWindow = !bitmaps_->stateOf(level::background);
        if (intoWindow)
            for (const LevelDamage &one : damage_) damage_[level::background].add(one.area);
        else if (!bitmaps_->areApart())
            damage_[level::background].add(damage_[level::page].area);

        if (!intoWindow || window_) {
            paintOn(level::background, intoWindow ? nullptr : bitmaps_->stateOf(level::background));
            // The page bitmap gets its ground from the background bitmap. This must follow the
            // background's paintOn, which has added its own damage to the page level, and precede
            // the page's objects.
            if (!intoWindow && bitmaps_->areApart() && !isAlone())
                copy((*bitmaps_)[0].context(), (*bitmaps_)[1].context(), damage_[level::page].area);
            paintOn(level::page, intoWindow ? nullptr : bitmaps_->stateOf(level::page));
        }
        // Without a context only the bitmaps are brought up to date, and the rest goes back to the
        // view.
        if (!window_) return keepForWindow();
        if (!intoWindow) copyToWindow();
        paintOn(level::backgroundDirect, nullptr);
        paintOn(level::pageDirect, nullptr);
    }

private:
    bool isAlone() const { return page_.get() == background_.get(); }

    // An object that is painted over itself takes along what lies above it, also beside its own shape. There
    // that is painted over its own old picture, which doesn't do for what inverts its ground: pressed buttons
    // and selected words. It gets the ground anew.
    void paintBelowInverted() {
        // Only objects painted over themselves leave entries in changed; without any, the walk
        // through all objects is spared.
        if (std::ranges::all_of(damage_, [](const LevelDamage &one) { return one.changed.empty(); })) return;
        for (size_t onLevel = 0; onLevel < level::count; ++onLevel)
            for (const ObjectPlace place : (*lists_)[onLevel]) {
                PageObject *const object = nearRecord(layerOf(onLevel).record, place);
                if (!object || !mayInvertGround(*object)) continue;
                const Rect box = ObjectVisualBounds(*object);
                for (LevelDamage &one : damage_) one.addChangedIn(box);
            }
    }

    static bool mayInvertGround(const PageObject &object) {
        const bool isTransparent = object.displayFlags & displayFlag::transparent;
        return isTextDirect(object) || (isTransparent && classFacts(&object).is(classMark::systemLook));
    }

    const Layer &layerOf(size_t onLevel) const { return level::isOfPage(onLevel) ? *page_ : *background_; }

    // What has been painted on the bitmaps is still to come into the window.
    void keepForWindow() {
        for (size_t i = 0; i < level::count; ++i) {
            // The two lower levels are done if there are bitmaps. Their damage isn't lost: paintOn
            // has handed it up to the direct levels, which are kept here.
            if (i < level::backgroundDirect && bitmaps_->stateOf(level::background)) continue;
            view_->damage[i].add(damage_[i].area);
            for (const LevelDamage::Changed &one : damage_[i].changed) view_->damage[i].add(one);
        }
    }

    void copyToWindow() {
        LevelDamage &below = damage_[level::backgroundDirect], &above = damage_[level::pageDirect];
        // Objects of the upper direct level need fresh ground as well, so their area is copied
        // too. A background shown alone is taken from its own bitmap when there are two.
        below.add(above.area);
        const DCState &source = *bitmaps_->stateOf(isAlone() ? level::background : level::page);
        copy(request_.context, source.hdc(), below.area);
    }

    // Into a bitmap, or into the window.
    void paintOn(size_t onLevel, DCState *bitmap) {
        // A null bitmap means the window, so run comes here with null only when window_ is set.
        LevelDamage &damage = damage_[onLevel];
        if (!damage.empty()) {
            DCState &state = bitmap ? *bitmap : *window_;
            const SelectedPalette colors(state.hdc(), palette_);
            // Only the lowest level is filled; the others let through what lies below them.
            if (onLevel == level::background) fill(state.hdc(), damage.area);
            paintObjects(onLevel, state, damage);
            platform::SelectClipRgn(state.hdc(), {});
        }
        // Whatever was painted here has covered the levels above, so they must paint the same
        // places again.
        if (onLevel + 1 < level::count) damage_[onLevel + 1].add(damage.everything());
    }

    void fill(DeviceContext context, const Boxes &area) {
        // Damage may consist of changed objects alone, with no area to fill.
        if (area.empty()) return;
        const platform::Region region = platform::createRegion(area);
        LayerFill(call_, *background_->asBackground(), region, context);
        platform::DeleteObject(region);
    }

    void paintObjects(size_t onLevel, DCState &state, LevelDamage &damage) {
        const Layer &layer = layerOf(onLevel);
        clipTo(state.hdc(), damage.area);
        PaintRecord paint{.dcState = state,
                          .instance = &instance_,
                          .level = static_cast<uint8_t>(onLevel),
                          .printing = request_.printing};
        for (const ObjectPlace place : (*lists_)[onLevel]) {
            // Asked again before each object, because drawing the one before may have deleted the
            // layer's record.
            if (!layer.record) return; // deleted by one of its objects
            PageObject *const object = nearRecord(layer.record, place);
            if (!object || !isShown(*object)) continue;
            // An object that is reached can widen the area, so the clip is set anew before the
            // test against the area and the drawing.
            if (!damage.changed.empty() && damage.reach(place)) clipTo(state.hdc(), damage.area);
            // The visual bounds count here, not the plain ones: half the line width and the line
            // ends lie outside the points.
            if (damage.area.touches(ObjectVisualBounds(*object))) DrawObject(call_, paint, *object);
        }
    }

    // A picture painted for an author may hold objects that a reader must not see, which is why
    // prepare is told who looks.
    bool isShown(const PageObject &object) const {
        return isAuthor_ || !(object.objectFlags & objectFlag::hiddenFromReaders);
    }

    CallRecord &call_;
    Instance &instance_;
    // Stands before the layers, bitmaps and palette, which are initialised from it in the order of
    // declaration.
    const std::shared_ptr<View> view_;
    const PaintRequest &request_;
    const LayerPointer page_, background_;
    const std::shared_ptr<PageBitmaps> bitmaps_;
    const bool isAuthor_;
    const platform::Palette palette_;
    std::optional<DCState> window_;
    // Shared, so that the lists stay alive while the pass walks through them, even if the view
    // gives up its own.
    std::shared_ptr<const DrawLists> lists_;
    std::array<LevelDamage, level::count> damage_;
};

// The bitmap with the picture of the whole page, or of a background that is shown alone.
void copyFromBitmap(const PaintRequest &request, DeviceContext source, const Rect *area, uint32_t operation) {
    copy(request.context, source, Boxes(area ? *area : request.area), operation);
}

} // namespace

// The view is asked for again after entering the client. If a pass is already at work, nothing
// happens and the damage stays in the view for a later one. Errors end in the local call record
// and don't reach the caller.
void IMDRAWLEVELS(PaintRequest &request, const platform::Rect *area, uint32_t) {
    const SavedContext saved;
    CallRecord own;
    if (!shownView(request.instance) || !CdbEnterClient(own, request.instance, ClientKind::instance)) return;
    const View *const view = shownView(request.instance);
    if (view && !view->bitmaps->inUse) PaintPass(own, *context().instance, request).run(area);
}

// Copies what the bitmap shows now, without painting damage first. The direct levels aren't in it,
// and without a bitmap nothing is drawn.
void IMBITBLT(PaintRequest &request, const platform::Rect *area, uint32_t operation) {
    const View *const view = shownView(request.instance);
    if (!view) return;
    const int shown = view->showsBackgroundAlone() ? level::background : level::page;
    if (const DCState *source = view->bitmaps->stateOf(shown))
        copyFromBitmap(request, source->hdc(), area, operation);
}

// ---- Asking for a paint ----

namespace {

void requestPaint(Client client, DeviceContext context, Painter painter) {
    if (!printMode().printing) showColors(client);
    View *const view = shownView(client);
    // While updates are held, the damage stays in the view and a later request finds it.
    if (!view || !view->isDamaged() || view->state & displayState::holdsUpdates) return;
    const DrawLists &lists = *view->drawLists();
    PaintRequest request{.context = context,
                         .paint = std::move(painter),
                         .instance = client,
                         .printing = printMode().printing,
                         .mayWait = !context};
    for (const LevelDamage &one : view->damage) platform::UnionRect(request.area, request.area, one.bounds());
    request.drawsDirectly = !lists[level::backgroundDirect].empty() || !lists[level::pageDirect].empty();
    // The request lives on this stack frame, so its address is good only during the notification.
    // The view is looked up again afterwards, since the client may have changed it.
    CdbNotifyInstance(client, event::paint, &request);
    // A client may be too busy to paint.
    if (const View *painted = shownView(client); painted && !painted->isDamaged()) FocusDisplayUpdate(client);
}

// Paints all damage, but into a context that may show only a part of it: the rest goes on waiting.
void paintPart(PaintRequest &request, const platform::Rect *area, uint32_t operation) {
    // Gathered before painting, because the pass empties the view's damage.
    Boxes waiting;
    if (const View *view = shownView(request.instance))
        for (const LevelDamage &one : view->damage) waiting |= one.everything();
    IMDRAWLEVELS(request, area, operation);
    platform::Rect seen;
    // Only a clip that is one plain rectangle is taken off. With damage from 0 to 100 across and a
    // clip from 0 to 40, the part from 40 to 100 goes on waiting. For any other shape all of it
    // waits, which costs a repaint but loses nothing.
    if (platform::GetClipBox(request.context, seen) == platform::RegionType::simple) waiting -= Boxes(seen);
    if (View *view = shownView(request.instance)) view->damage[level::backgroundDirect].add(waiting);
}

} // namespace

void RequestPaint(Client client) {
    requestPaint(client, {}, IMDRAWLEVELS);
}

void CDBPAINTCLIENT(CallRecord &call, Client client, const platform::Rect &rect, DeviceContext context,
                    platform::Region region) {
    if (!CdbEnterClient(call, client, ClientKind::instance)) return;
    View *const view = shownView(client);
    if (!view) return fail(call, status::notAllowedNow), void();
    if (printMode().printing) view->damage = {}; // in pixels of the screen: nobody wants to see that on paper
    // Must be read before the new area is added, which would count as damage too. Only older
    // damage can lie outside the given context and call for paintPart.
    const bool wasDamaged = view->isDamaged();
    const Boxes *const exact = region ? platform::regionBoxes(region) : nullptr;
    view->damage[level::backgroundDirect].add((exact ? *exact : Boxes(BoundsToPixels(rect))) &
                                              Boxes(view->area()));
    requestPaint(client, context, context && wasDamaged ? Painter(paintPart) : Painter(IMDRAWLEVELS));
}

void CDBSYNCSCREENS(CallRecord &call, Client client) {
    const SavedContext saved;
    if (!CdbEnterClient(call, client, ClientKind::any) || !context().book) return;
    const Client own = context().thread->instance;
    const std::vector<Client> all = instancesOfBook(*context().book);
    TextsAreSeen(*context().book);
    // Typed text is shown in all instances before the first paint, so that each paint can include
    // it. The thread's own instance is painted first.
    for (const Client instance : all) showTyped(instance);
    RequestPaint(own);
    for (const Client instance : all)
        if (instance != own) RequestPaint(instance);
}

void IMDRAW() {
    for (const Client instance : allInstances())
        if (View *const view = shownView(instance)) {
            // From the background up, so the bitmaps are painted anew as well and not just copied.
            view->damageAll(level::background);
            RequestPaint(instance);
        }
}

void CDBUNIONDAMAGE(Client client) {
    // Boxes from 0 to 10 and from 90 to 100 in both directions become one from 0 to 100. The lists
    // of changed objects are dropped.
    if (View *const view = shownView(client))
        for (LevelDamage &one : view->damage) one = {.area = Boxes(one.bounds())};
}

// ---- Effects ----

namespace {

void coverBitmap(int number, uint32_t operation) {
    const Instance *const instance = context().instance;
    // The range is checked before the cast, which would turn -1 into a huge index.
    if (!instance || number < 0 || number > 1) return;
    const PageBitmap &bitmap = (*instance->view->bitmaps)[static_cast<size_t>(number)];
    if (bitmap.state())
        platform::PatBlt(bitmap.context(), 0, 0, bitmap.size().width, bitmap.size().height, operation);
}

} // namespace

void IMBLACKOUTBMP(int bitmap) {
    coverBitmap(bitmap, platform::BLACKNESS);
}
// Done twice, it brings the old picture back. The window shows it only after a copy from the
// bitmap.
void IMINVERTBMP(int bitmap) {
    coverBitmap(bitmap, platform::DSTINVERT);
}

void IMSHOWBMP(int bitmap) {
    if (bitmap < 0 || bitmap > 1) return;
    for (const Client client : allInstances()) {
        const View *const view = shownView(client);
        if (!view || !(*view->bitmaps)[static_cast<size_t>(bitmap)].state()) continue;
        PaintRequest request{.area = view->area(), .instance = client};
        // The painter holds only the handle of the context, so it must run while the bitmap still
        // exists.
        request.paint = [source = (*view->bitmaps)[static_cast<size_t>(bitmap)].context()](
                            PaintRequest &shown, const platform::Rect *area, uint32_t operation) {
            copyFromBitmap(shown, source, area, operation);
        };
        CdbNotifyInstance(client, event::paint, &request);
    }
}

} // namespace engine
