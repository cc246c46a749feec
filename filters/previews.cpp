// Small pictures of resources, for lists, and bitmaps and images in any size.
#include "data/stored.h"
#include "engine/resources/bitmap_data.h"
#include "filters/filters.h"
#include "platform/contexts.h"
#include "platform/drawing.h"
#include "platform/images.h"
#include "platform/metrics.h"
#include "platform/modules.h"

#include <algorithm>

namespace filters {
namespace {

using platform::Rect, platform::Size;
namespace request = engine::filterRequest;
namespace resourceType = engine::resourceType;

// ---- Bitmaps ----

void drawBitmap(const FilterRequest &asked, const engine::BitmapParts &parts, const Rect &to) {
    // The context is the caller's, so its stretch mode is put back afterwards. COLORONCOLOR drops
    // surplus rows and columns instead of combining them with those that stay.
    const int before = platform::SetStretchBltMode(asked.context, platform::COLORONCOLOR);
    platform::StretchDIBits(asked.context, to.left, to.top, to.width(), to.height(), 0, 0,
                            parts.facts.size.width, parts.facts.size.height, parts.bits, parts.info,
                            platform::DIB_RGB_COLORS, platform::SRCCOPY);
    platform::SetStretchBltMode(asked.context, before);
}

// A size larger than the rectangle sticks out on both sides. For a width of 32 between 10 and 110,
// left is 10 + 68 / 2 = 44.
Rect centred(Size size, const Rect &in) {
    const int left = in.left + (in.width() - size.width) / 2, top = in.top + (in.height() - size.height) / 2;
    return {left, top, left + size.width, top + size.height};
}

// Its own size where there is room, else in proportion the largest that has.
Size fitted(Size size, Size room) {
    // Where both sides are too long, the longer one fills the room and the other follows; std::min
    // keeps that one inside. 200 by 100 in a room of 50 by 50 becomes 50 by 100 * 50 / 200 = 25.
    const bool isTooWide = size.width > room.width, isTooHigh = size.height > room.height;
    if (isTooWide && (!isTooHigh || size.width > size.height))
        return {room.width, std::min(size.height * room.width / size.width, room.height)};
    if (isTooHigh) return {std::min(size.width * room.height / size.height, room.width), room.height};
    return size;
}

int64_t drawBitmap(const FilterRequest &asked, View content) {
    const auto parts = engine::bitmapParts(content);
    const Rect &room = asked.rectangle;
    if (!parts || IsRectEmpty(room)) return 1;
    const Size size = parts->facts.size;
    switch (asked.message) {
    case request::drawThumbnail: {
        // One pixel less each way. In a room of 33 by 33, a bitmap of 64 by 32 becomes 32 by 16 at
        // 0, 8; it fills the width of the box but not the height, so it moves right by one to 1,
        // 8.
        const Size box{room.width() - 1, room.height() - 1};
        if (std::min(box.width, box.height) <= 0) return 1;
        const Size shown = fitted(size, box);
        Rect place = centred(shown, {0, 0, box.width, box.height});
        // The row and the column that the box leaves free are the first ones.
        OffsetRect(place, shown.width == box.width, shown.height == box.height);
        drawBitmap(asked, *parts, place);
        return 1;
    }
    case request::drawPreview:
    case request::drawPreviewInset: {
        // An inset preview measures both sides against the shorter side of the room: 40 by 30 in a
        // room of 100 by 35 is centred in a plain preview, but stretched over the room in an inset
        // one, as 40 exceeds 35.
        const bool isInset = asked.message == request::drawPreviewInset;
        const int smaller = std::min(room.width(), room.height());
        const bool fits = size.width <= (isInset ? smaller : room.width()) &&
                          size.height <= (isInset ? smaller : room.height());
        drawBitmap(asked, *parts, fits ? centred(size, room) : room);
        return 1;
    }
    }
    drawBitmap(asked, *parts, room);
    return 1;
}

// ---- All others are shown by an icon ----

uint16_t iconFor(uint16_t type) {
    switch (type) {
    case resourceType::menuBar: return 100;
    case resourceType::palette: return 101;
    default: return 103;
    }
}

int64_t drawIcon(const FilterRequest &asked, const TypeFilter &filter, View content) {
    const Rect &room = asked.rectangle;
    if (IsRectEmpty(room)) return 1;
    // An image is made by its filter for this one drawing and destroyed below; an icon from
    // LoadIcon is shared and must not be. makeObject is called for graphics alone, as a filter
    // like that of the menu bars sets none.
    const bool isImage = engine::isGraphic(asked.type);
    const platform::Icon icon =
        isImage ? platform::Icon(static_cast<uint16_t>(filter.makeObject(content)))
                : platform::LoadIcon(platform::GetModuleHandle("QV40FLT"), iconFor(asked.type));
    const Size size{platform::GetSystemMetrics(platform::SM_CXICON),
                    platform::GetSystemMetrics(platform::SM_CYICON)};
    const int inset = asked.message == request::drawPreviewInset ? 2 : 0;
    // The room must exceed the icon both ways for it to be centred; else it starts at the corner,
    // 2 pixels further in for an inset preview. DrawIcon takes no right or bottom, hence the
    // zeros.
    const bool isRoomy = room.width() > size.width && room.height() > size.height;
    const Rect place = isRoomy ? centred(size, room) : Rect{room.left + inset, room.top + inset, 0, 0};
    if (asked.message == request::drawStretched)
        drawStretched(asked.context, icon, room.left, room.top, room.size());
    else
        DrawIcon(asked.context, place.left, place.top, icon);
    if (isImage) platform::destroyImage(icon);
    return 1;
}

} // namespace

int64_t draw(const FilterRequest &asked, const TypeFilter &filter, View content) {
    return asked.type == resourceType::bitmap ? drawBitmap(asked, content) : drawIcon(asked, filter, content);
}

} // namespace filters
