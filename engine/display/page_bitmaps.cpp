/*
 * Keeps the off-screen pictures of a page and finds out how much of them is out of date. Before a
 * paint, prepare compares layers, size and kind of user with those of the last call, makes or
 * enlarges the bitmaps, and answers the level from which painting must start. stateOf then tells
 * where a level goes; a bitmap that could not be made has a null state, and the paint goes into
 * the window.
 */
#include "engine/display/page_bitmaps.h"

#include "engine/display/level_damage.h"
#include "platform/bitmaps.h"
#include "platform/contexts.h"
#include "platform/regions.h"

namespace engine {

// A clip region counts in device pixels. If a unit square still maps to one pixel, only the origin
// has moved.
void clipTo(platform::DeviceContext context, const platform::Boxes &boxes) {
    platform::Rect unit{0, 0, 1, 1};
    platform::LPtoDP(context, unit);
    platform::Boxes onDevice;
    if (unit.size() == platform::Size{1, 1}) {
        onDevice = boxes;
        onDevice.move(unit.left, unit.top);
    } else { // magnified
        for (platform::Rect box : boxes.list()) {
            platform::LPtoDP(context, box);
            onDevice |= platform::Boxes(box);
        }
    }
    const platform::Region region = platform::createRegion(std::move(onDevice));
    platform::SelectClipRgn(context, region);
    platform::DeleteObject(region);
}

bool PageBitmap::make(platform::Size size) {
    release();
    const platform::DeviceContext screen = platform::CreateIC("DISPLAY");
    bitmap_ = platform::CreateCompatibleBitmap(screen, size.width, size.height);
    platform::DeleteDC(screen);
    const platform::DeviceContext context =
        bitmap_ ? platform::CreateCompatibleDC() : platform::DeviceContext();
    before_ = context ? platform::SelectObject(context, bitmap_) : platform::Bitmap();
    if (!before_) {
        platform::DeleteDC(context);
        platform::DeleteObject(bitmap_);
        bitmap_ = {};
        return false;
    }
    state_ = std::make_unique<DCState>(context);
    size_ = size;
    return true;
}

void PageBitmap::release() {
    if (!state_) return;
    const platform::DeviceContext used = context();
    // The state goes before its context, and GDI deletes a bitmap only when it is no longer
    // selected.
    state_.reset();
    platform::SelectObject(used, before_);
    platform::DeleteDC(used);
    platform::DeleteObject(bitmap_);
    size_ = {};
}

void PageBitmaps::setModel(uint8_t model) {
    wanted_ = model == static_cast<uint8_t>(Model::apart)  ? Model::apart
              : model == static_cast<uint8_t>(Model::none) ? Model::none
                                                           : Model::together;
    for (PageBitmap &bitmap : bitmaps_) bitmap.release();
}

int PageBitmaps::prepare(platform::Size size, const Layer &page, const Layer &background, bool isAuthor) {
    const bool samePage = std::exchange(page_, &page) == &page;
    const bool sameObjects = std::exchange(forAuthor_, isAuthor) == isAuthor;
    bool sameBackground = std::exchange(background_, &background) == &background && sameObjects;
    if (wanted_ == Model::none) return level::count;
    const platform::Size has = bitmaps_[0].size();
    if (has.width < size.width || has.height < size.height) {
        sameBackground = false;
        // Sides only grow: 640 by 480, asked for 500 by 600, becomes 640 by 600. Both bitmaps must
        // have one size.
        bitmaps_[1].release();
        bitmaps_[0].make({std::max(size.width, has.width), std::max(size.height, has.height)});
    }
    if (wanted_ == Model::apart && bitmaps_[0].state() && !areApart()) {
        sameBackground = false;
        // The wish itself changes, so later calls don't try again until setModel.
        if (!bitmaps_[1].make(bitmaps_[0].size())) wanted_ = Model::together;
    }
    // For a new page on the same background, two bitmaps need only the page level; in a single one
    // the old page covers the background.
    if (!sameBackground || (!samePage && !areApart())) return level::background;
    return samePage ? level::count : level::page;
}

DCState *PageBitmaps::stateOf(int onLevel) const {
    return onLevel == level::background && areApart() ? bitmaps_[1].state() : bitmaps_[0].state();
}

} // namespace engine
