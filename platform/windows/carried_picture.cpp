/*
 * Keeps one picture lying over the screen and saves the pixels it covers, so that it can be lifted
 * and laid down again. The state is one shared record: while a place is noted, the picture is on
 * the screen and the saved surface holds what belongs there. Drawing code brackets its work with
 * takeCarriedOff and putCarriedBack; the count of pauses between them keeps draw from doing
 * anything. Moving or dropping the picture restores the old pixels first, since they are known
 * only for the old place.
 */
#include "platform/windows/carried_picture.h"

#include "platform/drawing/blits.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/monitors.h"
#include "platform/surface.h"
#include "platform/windows/screen.h"

#include <optional>

namespace platform {
namespace {

struct Carried {
    std::optional<Image> image;
    Point corner;                 // on the screen
    std::optional<Rect> place;    // the part of the screen that it covers now
    std::optional<Surface> below; // what this part shows without it
    int pauses = 0;
};
Carried &carried() {
    return shared<Carried>();
}

void copyToScreen(const Surface &pixels, const Rect &place) {
    const Rect there = onSurface(place);
    copyArea(screenSurface(), Boxes(there), pixels, there.left, there.top);
    noteScreenChange(place);
}

void erase(Carried &picture) {
    if (!picture.place) return;
    copyToScreen(*picture.below, *picture.place);
    picture.place.reset();
}

// Joined aside, so that the screen never shows a half of it.
void draw(Carried &picture) {
    if (!picture.image || picture.pauses) return;
    const Surface &screen = screenSurface();
    const Size size = picture.image->mask.size();
    const Point corner = picture.corner;
    Rect place;
    if (!IntersectRect(place, {corner.x, corner.y, corner.x + size.width, corner.y + size.height},
                       onScreen(screen.box())))
        return;
    Surface joined(place.size(), screen.format());
    const Point from = onSurface(place.topLeft());
    copyArea(joined, Boxes(joined.box()), screen, -from.x, -from.y);
    // Kept before the image is joined in, as erase writes exactly these pixels back.
    picture.below = joined;
    Context context(joined, {{}, Boxes(joined.box())}, {});
    // Relative to the visible part, so it may start below zero: a picture 32 wide at x = -10 on a
    // screen that begins at 0 covers 0 to 22 and is joined from -10 to 22.
    joinImage(context, *picture.image,
              {corner.x - place.left, corner.y - place.top, corner.x - place.left + size.width,
               corner.y - place.top + size.height});
    copyToScreen(joined, place);
    picture.place = place;
}

} // namespace

void takeCarriedOff(const Rect &touched) {
    Carried &picture = carried();
    Rect common;
    if (picture.place && IntersectRect(common, *picture.place, touched)) erase(picture);
    // Counted even where nothing was erased, since putCarriedBack counts down in any case.
    ++picture.pauses;
}

void putCarriedBack() {
    Carried &picture = carried();
    --picture.pauses;
    if (!picture.place) draw(picture);
}

bool carryPicture(Bitmap picture, Bitmap mask, Point screen) {
    dropCarriedPicture();
    const Surface *const colours = surfaceOf(picture), *const shape = surfaceOf(mask);
    if (!colours || !shape || shape->format() != PixelFormat::mono || colours->size() != shape->size())
        return false;
    Carried &carries = carried();
    carries.image = Image{{}, *shape, *colours};
    carries.corner = screen;
    draw(carries);
    return true;
}

void moveCarriedPicture(Point screen) {
    Carried &picture = carried();
    if (picture.corner == screen) return;
    picture.corner = screen;
    erase(picture);
    draw(picture);
}

void dropCarriedPicture() {
    Carried &picture = carried();
    erase(picture);
    picture.image.reset();
}

} // namespace platform
