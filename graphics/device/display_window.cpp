// The windows of the display device: painting, with an effect or without, and what the user does with them.
#include "graphics/device/open_graphics.h"
#include "platform/drawing.h"
#include "platform/images.h"
#include "platform/machine.h"
#include "platform/messages.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/windows.h"
#include "support/effects/play.h"

namespace graphics {
namespace {

using namespace platform;
namespace news = support::effectNews;

constexpr char className[] = "QV40BMP_BitmapQV40";
constexpr int iconNumber = 42;

struct DisplayWindows {
    Icon icon;
};

// Its first extra word holds the id of the graphic.
GraphicEntry *graphicOf(Window window) {
    // Messages arrive while the window is still being created, before an id is stored here, so
    // callers must allow for no graphic.
    return findGraphic(GetWindowWord(window, 0));
}

// Gives the effect what it needs to go on while the caller does something else.
void prepare(support::EffectInfo &info, uint16_t id) {
    // Captures the id and not the entry: scripts may close the graphic between two calls, so each
    // callback looks it up anew.
    info.requestContext = [id](uint32_t, support::Effect) {
        const GraphicEntry *const graphic = findGraphic(id);
        return graphic && graphic->window ? GetDC(graphic->window) : DeviceContext();
    };
    info.releaseContext = [id](uint32_t, DeviceContext context, support::Effect) {
        if (const GraphicEntry *const graphic = findGraphic(id)) ReleaseDC(graphic->window, context);
    };
    info.notifies = true;
    info.callbackMask = news::finished | news::failed | news::copied;
    // Any code but finished counts as failed, copied included.
    info.notify = [id](uint32_t, uint16_t code, support::Effect) {
        effectEnded(id, code == news::finished ? completion::successful : completion::failed);
    };
}

// ---- Displays with a palette ----

// Brings the picture's colours to the display, and makes it anew for what that has now. True: it has changed.
// Other windows hear of it, and their scripts may do anything.
bool realiseColours(Window window, bool isChangedAnyway = false) {
    const GraphicEntry *const graphic = graphicOf(window);
    if (!graphic || !graphic->picture->palette() || graphic->isPlaying) return false;
    // Other scripts may run during the realising and close the graphic, so from here on this share
    // of the picture is used and the entry is not.
    const std::shared_ptr<GraphicObject> picture = graphic->picture;
    const DeviceContext context = GetDC(window);
    const Palette before = SelectPalette(context, picture->palette(), false);
    // RealizePalette stands first so that it runs even when isChangedAnyway is true.
    const bool isChanged = RealizePalette(context) > 0 || isChangedAnyway;
    SelectPalette(context, before, true);
    ReleaseDC(window, context);
    if (isChanged) picture->render();
    return isChanged;
}

// ---- Painting ----

void fill(DeviceContext context, const Rect &part, ColorRef colour) {
    const Brush brush = CreateSolidBrush(colour);
    FillRect(context, part, brush);
    DeleteObject(brush);
}

// Paints white around the picture, then the damaged part of the picture in one of three ways: with
// the effect at the first paint after show, in the effect's end colour if there is one, or as a
// plain copy.
void paintPicture(GraphicEntry &graphic, DeviceContext context, const Rect &damage) {
    // It lives on while an effect plays here, whatever scripts do with the graphic.
    const std::shared_ptr<GraphicObject> picture = graphic.picture;
    const Rect place = picture->place();
    SaveDC(context);
    ExcludeClipRect(context, place.left, place.top, place.right, place.bottom);
    FillRect(context, damage, GetStockObject(WHITE_BRUSH));
    // Lifts the exclusion, or nothing could be drawn in the picture's own place.
    RestoreDC(context, -1);

    Rect part;
    if (!IntersectRect(part, place, damage)) return;
    // The last value is where to begin within the pixels: damage from 120,100 in a picture placed
    // at 100,100 begins at 20,0.
    const support::Blit blit{context, part.topLeft(), part.size(), picture->pixels(),
                             part.topLeft() - place.topLeft()};
    const support::Effect effect = graphic.showing.effect.get();
    // isPlaying is set only if there is an effect, and before it starts, so that a paint which
    // comes meanwhile takes a branch below.
    if (const support::EffectInfo *const info = infoOf(effect);
        info && !std::exchange(graphic.isPlaying, true)) {
        graphic.endColour = info->colour;
        ZORVQVNFXBITBLT(blit, effect);
    } else if (graphic.endColour) {
        fill(context, part, *graphic.endColour);
    } else {
        ZORVQVNFXBITBLT(blit, {});
    }
}

void paint(Window window) {
    // Must come before the lookup below, as scripts that run meanwhile may close the graphic.
    realiseColours(window);
    PaintData damage; // also without a graphic: or it would be asked for ever
    const DeviceContext context = BeginPaint(window, damage);
    GraphicEntry *const graphic = graphicOf(window);
    if (IsIconic(window))
        DrawIcon(context, 0, 0, shared<DisplayWindows>().icon);
    else if (graphic)
        paintPicture(*graphic, context, damage.rect);
    EndPaint(window, damage);
}

// ---- Messages ----

LResult BMPDISPLAYWINPROC(Window window, unsigned message, WParam wParam, LParam lParam) {
    GraphicEntry *const graphic = graphicOf(window);
    switch (message) {
    case WM_PAINT: paint(window); return 0;
    case WM_ERASEBKGND:
        if (IsIconic(window)) DefWindowProc(window, WM_ICONERASEBKGND, wParam, lParam);
        return 1; // painting covers everything
    case WM_QUERYDRAGICON: return shared<DisplayWindows>().icon.number();
    case WM_RBUTTONUP: InvalidateRect(window, std::nullopt, false); return 0;
    case WM_SYSCOMMAND:
        // The system keeps the low four bits of the command for itself, so they are masked off.
        if ((wParam.lo() & 0xFFF0) != SC_CLOSE) break;
        if (graphic) closeGraphic(graphic->id);
        return 0;
    case WM_DESTROY:
        if (!graphic) return 0;
        // The entry stays without a window, and requestContext then hands out an empty context.
        graphic->window = {};
        graphic->showing = {};
        return 0;
    case WM_QUERYNEWPALETTE:
    case WM_PALETTECHANGED: {
        const bool isOthers = message == WM_PALETTECHANGED;
        // The message also reaches the window that caused it, which would go on realising for ever
        // if it answered.
        if (isOthers && Window(wParam.lo()) == window) return 0;
        const bool isChanged = realiseColours(window, isOthers);
        if (isChanged) InvalidateRect(window, std::nullopt, false);
        return isChanged;
    }
    default: break;
    }
    return DefWindowProc(window, message, wParam, lParam);
}

} // namespace

bool registerDisplayWindows(Module module) {
    shared<DisplayWindows>().icon = LoadIcon(module, iconNumber);
    return RegisterClass(
        {.name = className, .procedure = BMPDISPLAYWINPROC, .windowExtra = 4, .module = module});
}

bool isDisplayWindow(Window window) {
    return GetClassName(window) == className;
}

Window createDisplayWindow(const std::string &title, uint32_t style, uint32_t extendedStyle, Size picture,
                           Window parent) {
    const bool isChild = style & WS_CHILD;
    if ((isChild || parent) && !IsWindow(parent)) return {};
    // Only windows that are neither child nor popup have this minimum. The frame comes on top of
    // it.
    if (!(style & (WS_CHILD | WS_POPUP)))
        picture.width = std::max(picture.width, GetSystemMetrics(SM_CXMINTRACK));
    Rect place{0, 0, picture.width, picture.height};
    AdjustWindowRectEx(place, style, false, extendedStyle);
    if (isChild) {
        style |= WS_CLIPSIBLINGS;
        SetWindowLong(parent, GWL_STYLE, int64_t{GetWindowLong(parent, GWL_STYLE)} | WS_CLIPCHILDREN);
    }
    const InstanceEntry &instance = own<InstanceEntry>();
    // The new window gets the program's instance, taken from the parent, the host or the first
    // window, in this order.
    const Window ours = parent ? parent : instance.host ? instance.host : instance.firstWindow;
    return CreateWindowEx(extendedStyle, className, title, style, 0, 0, place.width(), place.height(), parent,
                          0, Module(GetWindowWord(ours, GWW_HINSTANCE)));
}

void show(GraphicEntry &graphic, Showing showing) {
    const uint16_t id = graphic.id;
    // Copied before the assignment overwrites it, and told last: the receiver may close the
    // graphic, which must not be touched after that.
    const std::optional<Notification> replaced = graphic.showing.whenDone;
    if (support::EffectInfo *const info = infoOf(showing.effect.get())) prepare(*info, id);
    graphic.showing = std::move(showing);
    graphic.isPlaying = false;
    graphic.endColour.reset();
    if (replaced) replaced->tell(completion::superseded, id);
}

void effectEnded(uint16_t id, uint16_t code) {
    GraphicEntry *const graphic = findGraphic(id);
    if (!graphic) return;
    // Taken out first, so that a second end finds nothing to do, and held here because the entry
    // may go during the calls below.
    const Showing ended = std::exchange(graphic->showing, {});
    graphic->isPlaying = false;
    // With no state to follow, endColour stays, and repaints keep the colour the effect ended in
    // until show resets it.
    if (ended.stateAfter) {
        graphic->endColour.reset(); // for when it is shown again
        ShowWindow(graphic->window, *ended.stateAfter);
    }
    if (ended.whenDone) ended.whenDone->tell(code, id);
}

} // namespace graphics
