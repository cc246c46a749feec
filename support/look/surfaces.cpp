// The two surfaces of a dialog: where the edge between them lies, and how they are painted.

#include "platform/dialogs.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/windows.h"
#include "support/look/bevels.h"
#include "support/look/controls.h"
#include "support/look/dialog_look.h"

#include <algorithm>

namespace support {

using namespace platform;

namespace {

// Where the controls lie in the client area.
std::vector<Rect> controlsIn(Window dialog) {
    std::vector<Rect> places;
    for (Window control = GetWindow(dialog, GW_CHILD); control; control = GetWindow(control, GW_HWNDNEXT))
        places.push_back(MapWindowPoints({}, dialog, GetWindowRect(control)));
    return places;
}

// The push buttons that end a dialog stand below the other controls or beside them. The band that they lie on
// has as much room before them as behind.
struct ButtonBand {
    enum { none, right, bottom } side = none;
    int width = 0;
};
ButtonBand findButtonBand(Window dialog, const std::vector<Rect> &controls) {
    const Rect client = GetClientRect(dialog);
    Window button;
    for (int id = IDOK; id <= IDNO && !button; ++id) button = GetDlgItem(dialog, id);
    if (!button) return {};
    const Rect place = MapWindowPoints({}, dialog, GetWindowRect(button));
    const bool isLeft = place.left + place.right < client.right,
               isAbove = place.top + place.bottom < client.bottom;
    const bool isBelow = isLeft || (!isAbove && client.bottom - place.bottom <= client.right - place.right);
    const ButtonBand band =
        isBelow ? ButtonBand{ButtonBand::bottom, 2 * client.bottom - place.top - place.bottom - 2}
                : ButtonBand{ButtonBand::right, 2 * client.right - place.left - place.right - 2};
    const int edge = (isBelow ? client.bottom : client.right) - band.width;
    const auto isCut = [&](const Rect &control) {
        return isBelow ? control.top - 1 < edge && edge < control.bottom + 1
                       : control.left - 1 < edge && edge < control.right + 1;
    };
    return edge <= 0 || std::ranges::any_of(controls, isCut) ? ButtonBand() : band;
}

Rect inside(const Rect &client, const Margins &margins) {
    return {client.left + margins.left, client.top + margins.top, client.right - margins.right,
            client.bottom - margins.bottom};
}

void paintArea(DeviceContext context, const DialogArea &area, const DialogColours &colours) {
    if (area.isHidden) return;
    Rect place = area.place;
    fill(context, place, GetSysColor(COLOR_WINDOWFRAME));
    InflateRect(place, -1, -1);
    fill(context, place,
         area.style & areaStyle::systemColour ? GetSysColor(static_cast<int>(area.colour)) : area.colour);
    place = area.place;
    InflateRect(place, 1, 1);
    const uint16_t edges = area.style & areaStyle::etched   ? bevel::etched
                           : area.style & areaStyle::raised ? bevel::raised
                                                            : bevel::sunken;
    if (area.style & (areaStyle::etched | areaStyle::raised | areaStyle::sunken))
        ZORVCTLDRAW3DEFFECT(context, bevel::all | edges, place, colours.highlight, colours.shadow);
}

} // namespace

Margins usualMargins(Window dialog, const DialogLook &look) {
    if (look.isFlat) return {0, 0, 0, 0};
    const std::vector<Rect> controls = controlsIn(dialog);
    const ButtonBand band = findButtonBand(dialog, controls);
    Margins margins;
    if (look.frameIsUpper && hasDialogFrame(dialog)) {
        // The frame continues the upper surface, which needs no edge of its own then.
        const bool hasCaption = (GetWindowLong(dialog, GWL_STYLE) & WS_CAPTION) == WS_CAPTION;
        margins = {0, !hasCaption ? 0 : band.side == ButtonBand::bottom ? 3 : 4, 0, 0};
    }
    if (band.side == ButtonBand::right) margins.right = band.width;
    if (band.side == ButtonBand::bottom) margins.bottom = band.width;

    Rect room = inside(GetClientRect(dialog), margins);
    InflateRect(room, -1, -1);
    const auto crossesEdge = [&](const Rect &control) {
        Rect common;
        return IntersectRect(common, control, room) && common != control;
    };
    return std::ranges::any_of(controls, crossesEdge) ? Margins{0, 0, 0, 0} : margins;
}

Rect lowerSurface(Window dialog, const DialogLook &look) {
    return inside(GetClientRect(dialog), look.margins);
}

void paintSurfaces(Window dialog, const DialogLook &look, DeviceContext context) {
    const DialogColours colours = coloursOf(dialog, look);
    const Rect client = GetClientRect(dialog), lower = lowerSurface(dialog, look);
    for (const Rect &band : {Rect{client.left, client.top, client.right, lower.top},
                             Rect{client.left, lower.top, lower.left, lower.bottom},
                             Rect{lower.right, lower.top, client.right, lower.bottom},
                             Rect{client.left, lower.bottom, client.right, client.bottom}})
        fill(context, band, colours.upper);
    fill(context, lower, colours.lower);
    for (const DialogArea &area : look.areas) paintArea(context, area, colours);

    if (look.margins != Margins{0, 0, 0, 0}) {
        const auto draw = [&](uint16_t style, const Rect &place) {
            ZORVCTLDRAW3DEFFECT(context, bevel::all | style, place, colours.highlight, colours.shadow);
        };
        if (!hasDialogFrame(dialog))
            draw(bevel::raisedHeavy, client);
        else if (!look.frameIsUpper)
            draw(bevel::raised, client);
        draw(bevel::sunkenHeavy, lower);
    }
    paintOutlines(dialog, context, colours);
}

int ZORVCTLISCONTROLONLOWERSURFACE(Window dialog, Window control) {
    const std::shared_ptr<DialogLook> look = lookOf(dialog);
    if (!look) return -4;
    Rect common;
    return IntersectRect(common, MapWindowPoints({}, dialog, GetWindowRect(control)),
                         lowerSurface(dialog, *look));
}

int ZORVCTLSETRECTANGLESTYLE(Window dialog, int &index, const Rect &place, uint16_t style, ColorRef colour) {
    const std::shared_ptr<DialogLook> look = lookOf(dialog);
    if (!look) return -4;
    auto &areas = look->areas;
    if (index == -1) {
        index = static_cast<int>(areas.size());
        areas.push_back({place, style, colour, bool(style & areaStyle::hidden)});
    } else if (index < 0 || index >= static_cast<int>(areas.size())) {
        return -4;
    } else if (DialogArea &area = areas[static_cast<size_t>(index)];
               style & (areaStyle::hidden | areaStyle::shown)) {
        area.isHidden = style & areaStyle::hidden;
    } else {
        area.colour = colour;
        area.style = (area.style & ~areaStyle::systemColour) | (style & areaStyle::systemColour);
    }
    Rect changed = areas[static_cast<size_t>(index)].place;
    InflateRect(changed, 1, 1);
    InvalidateRect(dialog, changed);
    return 0;
}

} // namespace support
