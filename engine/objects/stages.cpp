// Stage: a frame around a place where media are shown. From outside: an outline, a raised bevel, a border and
// a sunken bevel.
//
// What plays there knows its size in pixels, so a stage keeps two sizes in step: its own, and that of the
// place.
#include "engine/clients/clients.h"
#include "engine/display/painting.h"
#include "engine/display/record_styles.h"
#include "engine/engine_start.h"
#include "engine/objects/object_geometry.h"
#include "engine/objects/page_object.h"
#include "engine/objects/pictures.h"
#include "platform/fonts.h"
#include "platform/metrics.h"
#include "utilities/units.h"

#include <algorithm>
#include <array>
#include <string>

namespace engine {
namespace {

using data::Stage, platform::Rect, platform::Size;
using StageRequest = Request<Stage>;

namespace stageFlag {
constexpr uint8_t outline = 1, roundedCorners = 2;
}

// ---- The two sizes ----

Size operator+(Size a, Size b) {
    return {a.width + b.width, a.height + b.height};
}
Rect shrunk(const Rect &box, Size by) {
    return {box.left + by.width, box.top + by.height, box.right - by.width, box.bottom - by.height};
}

// In pixels, at each side.
struct Frame {
    Size outer, border, inner;
    int outline;

    explicit Frame(const Stage &stage)
        : outer(inPixels(stage.outerBevelWidth)), border(inPixels(stage.borderWidth)),
          inner(inPixels(stage.innerBevelWidth)), outline(stage.stageFlags & stageFlag::outline) {}
    Size edges() const { return outer + border + inner; }
    Size whole() const { return edges() + Size{outline, outline}; }

private:
    static Size inPixels(uint16_t width) {
        const int units = std::min<int>(width, INT16_MAX);
        return {utilities::FMPXTTOCXT(units), utilities::FMPYTTOCYT(units)};
    }
};
bool fits(Size frame, const Rect &box) {
    return box.width() > 2 * frame.width && box.height() > 2 * frame.height;
}

void measureMedia(Stage &stage) {
    const Rect box = BoundsToPixels(onPage(stage.bounds));
    const Size frame = Frame(stage).whole();
    const Rect media = fits(frame, box) ? shrunk(box, frame) : box;
    stage.mediaSize = {stored(media.width()), stored(media.height())};
}

// ---- The point that stays where it is ----

constexpr uint16_t keepsAnchor = 3; // stageSizing
enum Anchor : uint16_t { centre, topLeft, topRight, bottomLeft, bottomRight };

Anchor anchorOf(const Stage &stage) {
    return stage.stageSizing == keepsAnchor ? static_cast<Anchor>(uint16_t{stage.stageAnchor}) : topLeft;
}

void takeAnchorPoint(Stage &stage) {
    const PageRect box = onPage(stage.bounds);
    const Anchor anchor = anchorOf(stage);
    if (anchor > bottomRight) return;
    const bool isRight = anchor == topRight || anchor == bottomRight, isLow = anchor >= bottomLeft;
    stage.anchorPoint = anchor == centre
                            ? stored(PagePoint{box.left + box.width() / 2, box.top + box.height() / 2})
                            : stored(PagePoint{isRight ? box.right : box.left, isLow ? box.bottom : box.top});
}

PageRect aroundAnchor(const Stage &stage, Size size) {
    const Anchor anchor = anchorOf(stage);
    const PagePoint at =
        stage.stageSizing == keepsAnchor ? onPage(stage.anchorPoint) : onPage(stage.bounds).topLeft();
    if (anchor == centre)
        return {at.x - size.width / 2, at.y - size.height / 2, at.x + size.width / 2, at.y + size.height / 2};
    const bool isRight = anchor == topRight || anchor == bottomRight,
               isLow = anchor == bottomLeft || anchor == bottomRight;
    const int left = isRight ? at.x - size.width : at.x, top = isLow ? at.y - size.height : at.y;
    return {left, top, left + size.width, top + size.height};
}

// After its edges or its bounds have changed.
void layOut(Stage &stage) {
    const PageRect bounds = onPage(stage.bounds);
    if (stage.stageSizing == keepsAnchor) placeObject(stage, aroundAnchor(stage, bounds.size()));
    measureMedia(stage);
}
void layOutAround(Stage &stage, Size media) {
    const Size pixels = Frame(stage).whole() + Frame(stage).whole() + media;
    placeObject(stage, aroundAnchor(stage, {utilities::FMCXTTOPXT(pixels.width - 1),
                                            utilities::FMCYTTOPYT(pixels.height - 1)}));
    measureMedia(stage);
}

// ---- Properties ----

int64_t setPlace(StageRequest stage) {
    const int64_t answer = stage.passOn();
    takeAnchorPoint(*stage);
    layOut(*stage);
    return answer;
}
int64_t setSize(StageRequest stage) {
    const int64_t answer = stage.passOn();
    layOut(*stage);
    return answer;
}

template<auto width>
uint8_t setWidth(Stage &stage, uint16_t units) {
    stage.*width = units;
    layOut(stage);
    return change::picture;
}
template<uint8_t flag>
bool hasFlag(const Stage &stage) {
    return stage.stageFlags & flag;
}
template<uint8_t flag>
uint8_t setFlagOf(Stage &stage, bool on) {
    setFlag(stage.stageFlags, flag, on);
    layOut(stage);
    return 0; // corners that go show what lies below
}

bool setMediaSize(StageRequest stage, PagePoint size) {
    constexpr int most = 2149;
    if (size.x < 1 || size.y < 1 || size.x > most || size.y > most) return false;
    if (isPainted(*stage)) DamageObjectExtent(*stage);
    layOutAround(*stage, {size.x, size.y});
    if (isPainted(*stage)) DamageChangedObject(*stage, change::picture | change::fields);
    return true;
}

int64_t notAvailable(StageRequest stage) {
    return stage.fail(status::notAvailable);
}
int64_t setNothing(StageRequest stage, MessageValue) {
    return notAvailable(stage);
}
int64_t unknown(StageRequest stage) {
    return stage.fail(status::unknownProperty);
}

// ---- Messages ----

int64_t initialise(StageRequest stage) {
    return notAvailable(stage); // stages come with books
}
void realize(StageRequest stage, uint16_t flags) {
    constexpr uint16_t leaveMedia = 8;
    if (!(flags & leaveMedia)) {
        stage->mediaState = 0;
        layOut(*stage);
    }
    stage.passOn();
}
int64_t moves(StageRequest stage) {
    const int64_t answer = stage.passOn();
    takeAnchorPoint(*stage);
    return answer;
}
int64_t resizes(StageRequest stage) {
    const int64_t answer = stage.passOn();
    takeAnchorPoint(*stage);
    measureMedia(*stage);
    return answer;
}
void addClipboardFormats(const Stage &) {} // it has no picture

// ---- Painting ----

struct StageColors {
    ColorRef highlight, shadow, face, inside, text;
};
StageColors stageColors(const Stage &stage) {
    if (stage.displayFlags & displayFlag::windowsColors)
        return {platform::GetSysColor(platform::COLOR_BTNHIGHLIGHT),
                platform::GetSysColor(platform::COLOR_BTNSHADOW),
                platform::GetSysColor(platform::COLOR_BTNFACE), platform::GetSysColor(platform::COLOR_WINDOW),
                platform::GetSysColor(platform::COLOR_BTNTEXT)};
    const ColorRef stroke = colorOf(stage.strokeColor);
    return {0xFFFFFF, displayMetrics().shadowColor, stroke, colorOf(stage.fillColor), stroke};
}

void drawOutline(DCState &state, const Rect &box, bool rounded) {
    const int cut = rounded ? 1 : 0, right = box.right - 1, bottom = box.bottom - 1;
    const Rect lines[] = {{box.left + cut, box.top, right, box.top + 1},
                          {right, box.top + cut, right + 1, bottom},
                          {box.left + 1, bottom, right + 1 - cut, bottom + 1},
                          {box.left, box.top + 1, box.left + 1, bottom + 1 - cut}};
    for (const Rect &line : lines) FillBox(state, line, 0);
}

// Whoever has a transparent stage sees through its inside alone.
void fillInside(DCState &state, const Rect &box, ColorRef color) {
    state.SelectTablePen(lineStyle::none, color);
    state.SelectSolidBrush(color);
    platform::Rectangle(state.hdc(), box.left, box.top, box.right + 1, box.bottom + 1);
}

// Light comes from the upper left: a raised bevel is lit at its left and upper side, a sunken one at the
// others. Where the sides meet, the dark ones begin at the diagonal.
void drawBevel(DCState &state, const Rect &box, Size width, const StageColors &colors, bool raised) {
    if (!width.width && !width.height) return;
    const platform::Point topLeft = box.topLeft(), bottomRight{box.right, box.bottom};
    const platform::Point lit = raised ? topLeft : bottomRight, dark = raised ? bottomRight : topLeft;
    const int dx = raised ? width.width : -width.width, dy = raised ? width.height : -width.height;
    const auto fill = [&](int x1, int y1, int x2, int y2, ColorRef color) {
        FillBox(state, {std::min(x1, x2), std::min(y1, y2), std::max(x1, x2), std::max(y1, y2)}, color);
    };
    fill(lit.x, lit.y, lit.x + dx, dark.y, colors.highlight);
    fill(lit.x, lit.y, dark.x, lit.y + dy, colors.highlight);
    fill(dark.x - dx, lit.y + dy, dark.x, dark.y, colors.shadow);
    fill(lit.x + dx, dark.y - dy, dark.x, dark.y, colors.shadow);
    const std::array<platform::Point, 3> across{
        {{dark.x, lit.y}, {dark.x, lit.y + dy}, {dark.x - dx, lit.y + dy}}},
        down{{{lit.x, dark.y}, {lit.x + dx, dark.y}, {lit.x + dx, dark.y - dy}}};
    state.SelectTablePen(lineStyle::none, 0);
    platform::Polygon(state.hdc(), across);
    platform::Polygon(state.hdc(), down);
}

// For authors: how large the media may be.
void drawSize(DCState &state, Rect media, const StageColors &colors) {
    constexpr int dark = 384;
    const std::string text = std::to_string(media.width()) + " x " + std::to_string(media.height());
    const SavedDCState saved(state);
    if (!saved) return;
    const int sum = platform::GetRValue(colors.inside) + platform::GetGValue(colors.inside) +
                    platform::GetBValue(colors.inside);
    if (colors.text == colors.inside) state.SetTextColorCached(sum <= dark ? 0xFFFFFF : 0);
    state.SelectFontObject(displayMetrics().defaultFont);
    state.SetBkModeCached(platform::TRANSPARENT);
    ++media.left, ++media.top;
    platform::DrawText(state.hdc(), text, media,
                       platform::DT_SINGLELINE | platform::DT_VCENTER | platform::DT_CENTER);
}

void draw(const Stage &stage, PaintRecord *paint) {
    DCState &state = paint->dcState;
    const StageColors colors = stageColors(stage);
    const Frame frame(stage);
    Rect box = BoundsToPixels(onPage(stage.bounds));
    if (frame.outline && box.width() > 1 && box.height() > 1) {
        drawOutline(state, box, stage.stageFlags & stageFlag::roundedCorners);
        box = shrunk(box, {1, 1});
    }
    if (!fits(frame.edges(), box)) return fillInside(state, box, colors.inside);
    const Rect media = shrunk(box, frame.edges()), border = shrunk(box, frame.outer),
               sunken = shrunk(border, frame.border);
    fillInside(state, media, colors.inside);
    state.SetROP2Cached(platform::R2_COPYPEN);
    drawBevel(state, box, frame.outer, colors, true);
    drawBevel(state, sunken, frame.inner, colors, false);
    if (frame.border.width || frame.border.height) {
        FillBox(state, {border.left, border.top, sunken.left, border.bottom}, colors.face);
        FillBox(state, {border.left, border.top, border.right, sunken.top}, colors.face);
        FillBox(state, {sunken.right, border.top, border.right, border.bottom}, colors.face);
        FillBox(state, {border.left, sunken.bottom, border.right, border.bottom}, colors.face);
    }
    if (paint->instance && paint->instance->isAuthor) drawSize(state, media, colors);
}

constexpr MessageAnswer messages[] = {
    answer<objectMessage::initialise, initialise>,
    answer<objectMessage::realize, realize>,
    answer<objectMessage::draw, draw>,
    answer<objectMessage::moveBy, moves>,
    answer<objectMessage::moveEnd, moves>,
    answer<objectMessage::dragStep, resizes>,
    answer<objectMessage::dragHandle, resizes>,
    answer<objectMessage::dragEnd, resizes>,
    answer<objectMessage::addClipboardFormats, addClipboardFormats>,
};
constexpr PropertyAccess properties[] = {
    setting<property::bounds, setPlace>,
    setting<property::boundsNoNotify, setPlace>,
    setting<property::position, setPlace>,
    setting<property::size, setSize>,
    has<property::linestyle, unknown, setNothing>,
    shows<property::innerBevelWidth, &Stage::innerBevelWidth, setWidth<&Stage::innerBevelWidth>>,
    shows<property::borderWidth, &Stage::borderWidth, setWidth<&Stage::borderWidth>>,
    shows<property::outerBevelWidth, &Stage::outerBevelWidth, setWidth<&Stage::outerBevelWidth>>,
    shows<property::outline, hasFlag<stageFlag::outline>, setFlagOf<stageFlag::outline>>,
    shows<property::roundedCorners, hasFlag<stageFlag::roundedCorners>, setFlagOf<stageFlag::roundedCorners>>,
    has<property::mediaSize, &Stage::mediaSize, setMediaSize>,
    has<property::mediaState, &Stage::mediaState>,
    has<property::stageSizing, &Stage::stageSizing, setNothing>,
    has<property::stageAnchor, &Stage::stageAnchor, setNothing>,
    // Only those who play the media could tell.
    has<property::preEffect, notAvailable, setNothing>,
    has<property::postEffect, notAvailable, setNothing>,
    has<property::innerBounds, notAvailable>,
    has<property::mediaBounds, notAvailable>,
    has<property::overlayOpen, notAvailable, setNothing>,
    has<property::overlayAlias, notAvailable>,
};

} // namespace

constinit const ClassProcedures stageClass{&pictureClass, messages, properties};

} // namespace engine
