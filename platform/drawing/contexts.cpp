/*
 * Makes, changes and ends device contexts: their surface, clip, saved states, attributes and
 * mapping. A call finds its context by the handle and answers with a neutral value if there is
 * none. Setters that metafiles record note the call and change ContextState through small helpers
 * that return the old value. Context::clip() works out late what drawing may touch, so code that
 * changes the area, the surface or the clip in the state must call clipChanged(). Mapping leads
 * from logical to device coordinates, and the origin of the area leads on to pixels of the
 * surface.
 */
#include "platform/drawing/context.h"
#include "platform/monitors.h"
#include "platform/printing/printer.h"
#include "platform/regions.h"
#include "platform/text.h"

namespace platform {

// Keeps the address of the surface, which must outlive the context or be replaced through
// bitmapChanged.
Context::Context(Surface &on, DrawingArea allowed, Window of)
    : surface(&on), area(std::move(allowed)), window(of) {}

// Worked out again when marked as changed or when the surface has another size. The returned
// reference then shows the new clip, so callers that alter it or need the old one take a copy.
const Boxes &Context::clip() {
    if (!clipValid_ || clippedFor_ != surface->size()) {
        clip_ = area.visible & Boxes(surface->box()); // memory ends there
        for (const std::optional<Boxes> *part : {&state.clip, &limit})
            if (*part) {
                // A copy, because the stored clip stays in device coordinates: with the origin at
                // 100, one from 0 to 10 covers pixels 100 to 110 here. An unset part sets no
                // limit, while an empty one lets nothing through.
                Boxes onSurface = **part;
                onSurface.move(area.origin.x, area.origin.y);
                clip_ &= onSurface;
            }
        clippedFor_ = surface->size();
        clipValid_ = true;
    }
    return clip_;
}

// Needs a selected bitmap. The whole bitmap becomes visible, and device coordinates equal pixels
// of the surface.
void Context::bitmapChanged() {
    surface = &state.bitmap->surface;
    area = {{0, 0}, Boxes(surface->box())};
    clipChanged();
}

// ---- Making and dropping ----

namespace {

DeviceContext makeContext(Surface &surface, DrawingArea area, Window window, bool callersOwn) {
    auto context = std::make_unique<Context>(surface, std::move(area), window);
    context->callersOwn = callersOwn;
    return addObject<ContextKind>(std::move(context));
}

// The context draws on the page of the printer and shares ownership of the printer, which
// therefore lives at least as long as the context.
DeviceContext openPrinter(std::string_view device, std::string_view port, DrawingArea area) {
    const auto printer = std::make_shared<Printer>(std::string(device), std::string(port));
    const DeviceContext handle = makeContext(printer->page(), std::move(area), {}, true);
    if (Context *const context = findContext(handle)) context->device = printer;
    return handle;
}

} // namespace

// Such a context is not the caller's own: DeleteDC refuses it, and closeContext ends it.
DeviceContext openContext(Surface &surface, DrawingArea area, Window window) {
    return makeContext(surface, std::move(area), window, false);
}

void setDrawingArea(DeviceContext handle, DrawingArea area) {
    Context *context = findContext(handle);
    if (!context) return;
    context->area = std::move(area);
    context->clipChanged();
}

// Removal goes by the number alone, so the check that the handle belongs to a context must come
// first.
void closeContext(DeviceContext context) {
    if (findContext(context)) drawingData().remove(context.number());
}

// Driver names are compared without regard to case, and an unknown one gives a null handle. The
// area sets no limit of its own, as clip() cuts it to the surface.
DeviceContext CreateDC(std::string_view driver, std::string_view device, std::string_view port) {
    if (lstrcmpi(driver, printerDriver) == 0) return openPrinter(device, port, {{0, 0}, Boxes(everywhere)});
    if (lstrcmpi(driver, "DISPLAY") != 0) return {};
    return makeContext(screenSurface(), {onSurface(Point()), Boxes(everywhere)}, {}, true);
}

DeviceContext CreateIC(std::string_view driver, std::string_view device, std::string_view port) {
    // An area with no visible boxes gives an empty clip, while GetDeviceCaps still answers for the
    // printer.
    if (lstrcmpi(driver, printerDriver) == 0) return openPrinter(device, port, {});
    if (lstrcmpi(driver, "DISPLAY") != 0) return {};
    return makeContext(screenSurface(), {}, {}, true); // nothing is visible, so nothing is drawn
}

DeviceContext CreateCompatibleDC(DeviceContext like) {
    // No handle at all is accepted, but a wrong one is refused; beyond that the given context has
    // no influence on the new one.
    if (like && !findContext(like)) return {};
    const DeviceContext handle = makeContext(screenSurface(), {}, {}, true);
    if (Context *context = findContext(handle)) {
        context->inMemory = true;
        // A bitmap must be in the state before bitmapChanged can turn to it; until then the
        // context is on the screen with nothing visible.
        context->state.bitmap =
            Selected(drawingData().find<BitmapData>(DrawingData::firstNumber + DrawingData::stockBitmap));
        context->bitmapChanged();
    }
    return handle;
}

bool DeleteDC(DeviceContext handle) {
    const Context *context = findContext(handle);
    if (!context || !context->callersOwn) return false;
    drawingData().remove(handle.number());
    return true;
}

bool isContext(DeviceContext context) {
    return findContext(context) != nullptr;
}

int SaveDC(DeviceContext handle) {
    Context *context = noteCall(handle, META_SAVEDC);
    if (!context) return 0;
    // The level is the depth of the stack after saving, so the first is 1 and 0 can mean failure.
    context->saved.push_back(context->state);
    return static_cast<int>(context->saved.size());
}

bool RestoreDC(DeviceContext handle, int level) {
    Context *context = findContext(handle);
    if (!context) return false;
    const int levels = static_cast<int>(context->saved.size());
    // With nothing saved this gives 0, which the next line refuses.
    if (level == -1) level = levels;
    if (level < 1 || level > levels) return false;
    // Noted relative to the top, so that it also fits a context with other states saved before:
    // from 3 levels, level 2 is noted as -2 and the last as -1.
    noteCall(handle, META_RESTOREDC, level - levels - 1);
    context->state = std::move(context->saved[level - 1]);
    context->saved.erase(context->saved.begin() + level - 1, context->saved.end());
    // The restored state may hold another bitmap, and the surface must follow it. Contexts of the
    // screen have none.
    if (context->inMemory) context->bitmapChanged();
    context->clipChanged();
    return true;
}

// ---- Facts about the device ----

constexpr int displayResolution = 96; // pixels per inch

int GetDeviceCaps(DeviceContext handle, int index) {
    const Context *context = findContext(handle);
    if (!context) return 0;
    if (context->device) return context->device->figure(index);
    const Size screen = monitors().front().room.size();
    const PixelFormat format = displayFormat();
    const bool hasPalette = format == PixelFormat::index;
    // An inch is 25.4 millimetres, so 960 pixels at 96 to the inch give 960 * 254 / 960 = 254.
    const auto millimetres = [](int pixels) { return scaled(pixels, 254, displayResolution * 10); };
    switch (index) {
    case TECHNOLOGY: return DT_RASDISPLAY;
    case HORZSIZE: return millimetres(screen.width);
    case VERTSIZE: return millimetres(screen.height);
    case HORZRES: return screen.width;
    case VERTRES: return screen.height;
    case BITSPIXEL: return bitsPixel(format);
    case PLANES: return 1;
    // Callers compare it as a signed 16-bit number.
    case NUMCOLORS: return hasPalette ? 20 : format == PixelFormat::mono ? 2 : 32767;
    case TEXTCAPS: return 0x7807;
    case CLIPCAPS: return 2; // regions
    case RASTERCAPS: return 0x7E99 | (hasPalette ? RC_PALETTE : 0);
    case LOGPIXELSX:
    case LOGPIXELSY: return displayResolution;
    case SIZEPALETTE: return hasPalette ? 256 : 0;
    case NUMRESERVED: return hasPalette ? 20 : 0;
    case COLORRES: return hasPalette ? 18 : 0;
    default: return 0;
    }
}

// ---- Attributes ----

namespace {

// Sets a part of the state and answers what it was.
template<class Value>
Value exchange(DeviceContext handle, Value ContextState::*part, Value value, Value stale = {}) {
    // No cache is told of the change, so a part on which clip() depends must not be set through
    // here.
    Context *context = findContext(handle);
    return context ? std::exchange(context->state.*part, value) : stale;
}

template<class Value>
Value ask(DeviceContext handle, Value ContextState::*part, Value stale = {}) {
    const Context *context = findContext(handle);
    return context ? context->state.*part : stale;
}

// Modes have few values; another one is refused.
int exchangeMode(DeviceContext handle, int ContextState::*part, int mode, int highest) {
    // Valid modes begin at 1, so 0 cannot be mistaken for an old mode. SetROP2 with R2_WHITE + 1
    // returns 0 and leaves the state alone.
    return mode < 1 || mode > highest ? 0 : exchange(handle, part, mode);
}

} // namespace

int SetROP2(DeviceContext context, int operation) {
    noteCall(context, META_SETROP2, operation);
    return exchangeMode(context, &ContextState::penOperation, operation, R2_WHITE);
}
int GetROP2(DeviceContext context) {
    return ask(context, &ContextState::penOperation);
}
int SetBkMode(DeviceContext context, int mode) {
    noteCall(context, META_SETBKMODE, mode);
    return exchangeMode(context, &ContextState::backgroundMode, mode, OPAQUE);
}
int GetBkMode(DeviceContext context) {
    return ask(context, &ContextState::backgroundMode);
}
ColorRef SetBkColor(DeviceContext context, ColorRef colour) {
    noteCall(context, META_SETBKCOLOR, colour);
    // Zero is black, so a failure needs CLR_INVALID to be told apart.
    return exchange(context, &ContextState::background, colour, CLR_INVALID);
}
ColorRef GetBkColor(DeviceContext context) {
    return ask(context, &ContextState::background, CLR_INVALID);
}
ColorRef SetTextColor(DeviceContext context, ColorRef colour) {
    noteCall(context, META_SETTEXTCOLOR, colour);
    return exchange(context, &ContextState::text, colour, CLR_INVALID);
}
ColorRef GetTextColor(DeviceContext context) {
    return ask(context, &ContextState::text, CLR_INVALID);
}
int SetStretchBltMode(DeviceContext context, int mode) {
    noteCall(context, META_SETSTRETCHBLTMODE, mode);
    return exchangeMode(context, &ContextState::stretchMode, mode, STRETCH_DELETESCANS);
}
int GetStretchBltMode(DeviceContext context) {
    return ask(context, &ContextState::stretchMode);
}
int SetPolyFillMode(DeviceContext context, int mode) {
    noteCall(context, META_SETPOLYFILLMODE, mode);
    return exchangeMode(context, &ContextState::fillMode, mode, WINDING);
}
int GetPolyFillMode(DeviceContext context) {
    return ask(context, &ContextState::fillMode);
}
// Not noted for metafiles, unlike the setters around it.
Point SetBrushOrg(DeviceContext context, int x, int y) {
    return exchange(context, &ContextState::brushOrigin, Point{tame(x), tame(y)});
}
Point GetBrushOrg(DeviceContext context) {
    return ask(context, &ContextState::brushOrigin);
}
int SetTextAlign(DeviceContext context, int alignment) {
    noteCall(context, META_SETTEXTALIGN, alignment);
    // The alignment is a set of flags, so there is no range to check.
    return exchange(context, &ContextState::textAlign, alignment);
}
int GetTextAlign(DeviceContext context) {
    return ask(context, &ContextState::textAlign);
}
int SetTextCharacterExtra(DeviceContext context, int extra) {
    noteCall(context, META_SETTEXTCHAREXTRA, extra);
    return exchange(context, &ContextState::characterExtra, extra);
}
int GetTextCharacterExtra(DeviceContext context) {
    return ask(context, &ContextState::characterExtra);
}
bool SetTextJustification(DeviceContext handle, int extra, int count) {
    Context *context = noteCall(handle, META_SETTEXTJUSTIFICATION, extra, count);
    if (!context) return false;
    context->state.breakExtra = extra;
    context->state.breakCount = count;
    return true;
}
Point MoveTo(DeviceContext context, int x, int y) {
    noteCall(context, META_MOVETO, x, y);
    // A new start begins the dash pattern anew. The argument is 0u because the template needs the
    // same type from it as from the unsigned member.
    exchange(context, &ContextState::dashPixels, 0u);
    return exchange(context, &ContextState::position, Point{x, y});
}
Point GetCurrentPosition(DeviceContext context) {
    return ask(context, &ContextState::position);
}

// ---- Mapping ----

namespace {

// Logical units to the inch, up to MM_TWIPS; 0 for pixels.
constexpr int unitsPerInch[] = {0, 0, 254, 2540, 100, 1000, 1440};

// Returns the old value even if the change does nothing. The clip needs no notice, as it is kept
// in device coordinates.
template<class Value, class Change>
Value changeMapping(DeviceContext handle, Value Mapping::*part, Change change) {
    Context *context = findContext(handle);
    if (!context) return {};
    const Value old = context->state.mapping.*part;
    change(context->state.mapping);
    return old;
}

// In the isotropic mode the viewport extent gives way on one axis, so that both scales are equal.
void equaliseScales(Mapping &mapping) {
    if (mapping.mode != MM_ISOTROPIC) return;
    Size &viewport = mapping.viewportExtent;
    // Compares the two scales without a division, in 64 bits against overflow. With a window of
    // 100 by 100 and a viewport of 300 by 200, x is 30000 and y 20000, so the width shrinks to
    // 200.
    const int64_t x = std::abs(int64_t{viewport.width} * mapping.windowExtent.height);
    const int64_t y = std::abs(int64_t{viewport.height} * mapping.windowExtent.width);
    const auto fit = [](int size, int other, int window, int otherWindow) {
        // The sign is kept, so that the axis keeps its direction, and the size is at least 1, as
        // an extent of 0 could not be mapped back.
        const int fitted = std::max(1, std::abs(scaled(other, window, otherWindow)));
        return size < 0 ? -fitted : fitted;
    };
    if (x > y)
        viewport.width =
            fit(viewport.width, viewport.height, mapping.windowExtent.width, mapping.windowExtent.height);
    else if (y > x)
        viewport.height =
            fit(viewport.height, viewport.width, mapping.windowExtent.height, mapping.windowExtent.width);
}

Size setExtent(DeviceContext handle, Size Mapping::*part, Size extent) {
    return changeMapping(handle, part, [&](Mapping &mapping) {
        // The fixed modes own their extents, and a zero would make the scale useless; such calls
        // change nothing.
        if (mapping.mode < MM_ISOTROPIC || extent.width == 0 || extent.height == 0) return;
        mapping.*part = {tame(extent.width), tame(extent.height)};
        equaliseScales(mapping);
    });
}

Size scaleExtent(DeviceContext handle, Size Mapping::*part, int xMultiply, int xDivide, int yMultiply,
                 int yDivide) {
    const Context *context = findContext(handle);
    if (!context) return {};
    const Size old = context->state.mapping.*part;
    if (xDivide == 0 || yDivide == 0) return old;
    // The products are 64 bits wide and the division cuts off the fraction: 101 * 1 / 2 gives 50.
    // The mode and zero sizes are checked in setExtent.
    return setExtent(
        handle, part,
        {tame(int64_t{old.width} * xMultiply / xDivide), tame(int64_t{old.height} * yMultiply / yDivide)});
}

// Takes 64-bit values so that the sums in the Offset calls cannot overflow before tame narrows
// them.
Point setOrigin(DeviceContext handle, Point Mapping::*part, int64_t x, int64_t y) {
    return changeMapping(handle, part, [&](Mapping &mapping) { mapping.*part = {tame(x), tame(y)}; });
}

} // namespace

int SetMapMode(DeviceContext handle, int mode) {
    if (mode < MM_TEXT || mode > MM_ANISOTROPIC) return 0;
    noteCall(handle, META_SETMAPMODE, mode);
    return changeMapping(handle, &Mapping::mode, [&](Mapping &mapping) {
        mapping.mode = mode;
        // The two free modes keep the extents of the mode before until new ones are set.
        if (mode >= MM_ISOTROPIC) return;
        mapping.windowExtent = mapping.viewportExtent = {1, 1};
        if (mode == MM_TEXT) return;
        // In MM_LOMETRIC 254 units make an inch, so they span 96 pixels at 96 pixels to the inch.
        mapping.windowExtent = {unitsPerInch[mode], unitsPerInch[mode]};
        // A metafile has no resolution; what is drawn there takes that of the display.
        const auto resolution = [&](int index) {
            const int pixels = GetDeviceCaps(handle, index);
            return pixels ? pixels : displayResolution;
        };
        // The negative height lets y grow upwards.
        mapping.viewportExtent = {resolution(LOGPIXELSX), -resolution(LOGPIXELSY)};
    });
}
int GetMapMode(DeviceContext context) {
    // For a handle without a context the getters of the mapping answer from a fresh Mapping.
    return ask(context, &ContextState::mapping).mode;
}
Point SetWindowOrg(DeviceContext context, int x, int y) {
    noteCall(context, META_SETWINDOWORG, x, y);
    return setOrigin(context, &Mapping::window, x, y);
}
Point SetViewportOrg(DeviceContext context, int x, int y) {
    noteCall(context, META_SETVIEWPORTORG, x, y);
    return setOrigin(context, &Mapping::viewport, x, y);
}
Point GetWindowOrg(DeviceContext context) {
    return ask(context, &ContextState::mapping).window;
}
Point GetViewportOrg(DeviceContext context) {
    return ask(context, &ContextState::mapping).viewport;
}
Point OffsetWindowOrg(DeviceContext context, int dx, int dy) {
    noteCall(context, META_OFFSETWINDOWORG, dx, dy);
    // Noted once as an offset and then set through setOrigin, because SetWindowOrg would note a
    // second call.
    const Point old = GetWindowOrg(context);
    return setOrigin(context, &Mapping::window, int64_t{old.x} + dx, int64_t{old.y} + dy);
}
Point OffsetViewportOrg(DeviceContext context, int dx, int dy) {
    noteCall(context, META_OFFSETVIEWPORTORG, dx, dy);
    const Point old = GetViewportOrg(context);
    return setOrigin(context, &Mapping::viewport, int64_t{old.x} + dx, int64_t{old.y} + dy);
}
Size SetWindowExt(DeviceContext context, int width, int height) {
    noteCall(context, META_SETWINDOWEXT, width, height);
    return setExtent(context, &Mapping::windowExtent, {width, height});
}
Size SetViewportExt(DeviceContext context, int width, int height) {
    noteCall(context, META_SETVIEWPORTEXT, width, height);
    return setExtent(context, &Mapping::viewportExtent, {width, height});
}
Size ScaleWindowExt(DeviceContext context, int xMultiply, int xDivide, int yMultiply, int yDivide) {
    noteCall(context, META_SCALEWINDOWEXT, xMultiply, xDivide, yMultiply, yDivide);
    return scaleExtent(context, &Mapping::windowExtent, xMultiply, xDivide, yMultiply, yDivide);
}
Size ScaleViewportExt(DeviceContext context, int xMultiply, int xDivide, int yMultiply, int yDivide) {
    noteCall(context, META_SCALEVIEWPORTEXT, xMultiply, xDivide, yMultiply, yDivide);
    return scaleExtent(context, &Mapping::viewportExtent, xMultiply, xDivide, yMultiply, yDivide);
}
Size GetWindowExt(DeviceContext context) {
    return ask(context, &ContextState::mapping).windowExtent;
}
Size GetViewportExt(DeviceContext context) {
    return ask(context, &ContextState::mapping).viewportExtent;
}

// Stops at device coordinates, without the origin of the area that Context::toSurface adds.
bool LPtoDP(DeviceContext handle, std::span<Point> points) {
    const Context *context = findContext(handle);
    if (!context) return false;
    for (Point &point : points) point = context->state.mapping.toDevice(point);
    return true;
}
bool LPtoDP(DeviceContext handle, Rect &corners) {
    const Context *context = findContext(handle);
    // The corners may come back in reverse order when an extent is negative; callers that need
    // left before right must order them.
    if (context) corners = context->state.mapping.toDevice(corners);
    return context;
}
bool DPtoLP(DeviceContext handle, Rect &corners) {
    const Context *context = findContext(handle);
    if (context) corners = context->state.mapping.toLogical(corners);
    return context;
}

// ---- Clipping ----

namespace {

// Changes the clip, which begins as the whole visible area when none is set. Device coordinates.
template<class Change>
RegionType changeClip(DeviceContext handle, Change change) {
    Context *context = findContext(handle);
    if (!context) return RegionType::error;
    Boxes clip;
    if (context->state.clip) {
        clip = *std::move(context->state.clip);
    } else {
        // Without a clip the present visible area is taken, and it then stays fixed as the clip
        // even if the area grows later.
        clip = context->clip();
        clip.move(-context->area.origin.x, -context->area.origin.y);
    }
    change(clip, context->state.mapping);
    context->state.clip = std::move(clip);
    context->clipChanged();
    return context->state.clip->type();
}

} // namespace

RegionType SelectClipRgn(DeviceContext handle, Region region) {
    Context *context = findContext(handle);
    const Boxes *boxes = regionBoxes(region);
    // A null region is valid and removes the clip, while a handle that has no boxes is an error.
    if (!context || (region && !boxes)) return RegionType::error;
    if (context->device) context->device->select(META_SELECTCLIPREGION, findObject<RegionData>(region));
    // The boxes are copied, so the region can be changed or deleted afterwards.
    if (region)
        context->state.clip = *boxes;
    else
        context->state.clip.reset();
    context->clipChanged();
    return region ? boxes->type() : context->clip().type();
}

RegionType OffsetClipRgn(DeviceContext handle, int dx, int dy) {
    noteCall(handle, META_OFFSETCLIPRGN, dx, dy);
    return changeClip(handle, [&](Boxes &clip, const Mapping &mapping) {
        moveWithinReach(clip, scaled(dx, mapping.viewportExtent.width, mapping.windowExtent.width),
                        scaled(dy, mapping.viewportExtent.height, mapping.windowExtent.height));
    });
}

RegionType IntersectClipRect(DeviceContext handle, int left, int top, int right, int bottom) {
    noteCall(handle, META_INTERSECTCLIPRECT, left, top, right, bottom);
    return changeClip(handle, [&](Boxes &clip, const Mapping &mapping) {
        // An axis that points the other way swaps the edges, and a box with swapped edges would
        // count as empty; hence inOrder.
        clip &= Boxes(inOrder(mapping.toDevice(Rect{left, top, right, bottom})));
    });
}

RegionType ExcludeClipRect(DeviceContext handle, int left, int top, int right, int bottom) {
    noteCall(handle, META_EXCLUDECLIPRECT, left, top, right, bottom);
    return changeClip(handle, [&](Boxes &clip, const Mapping &mapping) {
        clip -= Boxes(inOrder(mapping.toDevice(Rect{left, top, right, bottom})));
    });
}

RegionType GetClipBox(DeviceContext handle, Rect &box) {
    Context *context = findContext(handle);
    if (!context) return RegionType::error;
    box = context->clip().bounds();
    OffsetRect(box, -context->area.origin.x, -context->area.origin.y);
    // An empty clip gives a box of zeros instead of one shifted by the origin.
    box = context->clip().empty() ? Rect{} : context->state.mapping.toLogical(box);
    return context->clip().type();
}

bool PtVisible(DeviceContext handle, int x, int y) {
    Context *context = findContext(handle);
    return context && context->clip().contains(context->toSurface(Point{x, y}));
}

bool RectVisible(DeviceContext handle, const Rect &box) {
    Context *context = findContext(handle);
    // One visible pixel is enough.
    return context && context->clip().touches(inOrder(context->toSurface(box)));
}

} // namespace platform
