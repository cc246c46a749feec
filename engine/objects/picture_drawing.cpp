// How pictures are painted.
#include "engine/classes/object_flags.h"
#include "engine/display/painting.h"
#include "engine/engine_start.h"
#include "engine/objects/object_geometry.h"
#include "engine/objects/pictures.h"
#include "platform/drawing.h"
#include "utilities/units.h"

#include <algorithm>
#include <array>

namespace engine {
namespace {

using platform::DeviceContext, platform::MetafileRecord;

// Colours of a metafile that are to be found in the palette of the page.
void matchInPalette(std::span<uint16_t> color) {
    // The second word of a colour holds blue in its low byte and the type in its high one. Type 2
    // is that of PALETTERGB, so GDI takes the nearest entry of the selected palette: 0x0080
    // becomes 0x0280. A span that ends before this word is left alone.
    constexpr uint16_t matched = 0x0200;
    if (color.size() > 1) color[1] = static_cast<uint16_t>(matched | (color[1] & 0xFF));
}

// The record as it is played; what it says stays in the metafile.
void adapt(MetafileRecord record, MetafileLook look) {
    constexpr uint16_t hatched = 2;
    const std::span<uint16_t> parameters = record.parameters();
    switch (record.function()) {
    case platform::META_SETBKCOLOR:
    case platform::META_SETTEXTCOLOR:
        if (look.usesPalette) matchInPalette(parameters);
        break;
    case platform::META_CREATEPENINDIRECT:
        // A pen has its style and the two words of its width before the colour, which is thus in
        // words 3 and 4.
        if (look.usesPalette && parameters.size() > 3) matchInPalette(parameters.subspan(3));
        break;
    case platform::META_CREATEBRUSHINDIRECT:
        // The colour follows the style. It is matched for solid (0) and hatched brushes; with
        // other styles these words need not be a colour.
        if (look.usesPalette && parameters.size() > 1 && (parameters[0] == 0 || parameters[0] == hatched))
            matchInPalette(parameters.subspan(1));
        break;
    case platform::META_DIBBITBLT:
    case platform::META_STRETCHBLT:
    case platform::META_DIBSTRETCHBLT:
    case platform::META_STRETCHDIB:
        // These records begin with the raster operation, low word first. SRCAND is 0x008800C6, so
        // the words become 0x00C6 and 0x0088: white in the source then leaves the ground as it is.
        if (look.isTransparent && parameters.size() > 1) {
            parameters[0] = static_cast<uint16_t>(platform::SRCAND);
            parameters[1] = static_cast<uint16_t>(platform::SRCAND >> 16);
        }
        break;
    default: break;
    }
}

// Over a rectangle in the units of the context.
void playMetafile(DeviceContext context, platform::Metafile metafile, const MetafileFrame &frame,
                  platform::Rect to, MetafileLook look) {
    // The clipping and LPtoDP need the units in which the rectangle came, so both go before the
    // new mapping. The mode precedes the extents, and the window's extent that of the viewport, as
    // MM_ISOTROPIC needs it. A frame from 100 to 300 over 20 pixels puts x = 150 at pixel 5.
    platform::IntersectClipRect(context, to.left, to.top, to.right, to.bottom);
    platform::LPtoDP(context, to);
    platform::SetMapMode(context, frame.mapMode);
    platform::SetWindowExt(context, frame.frame.width(), frame.frame.height());
    platform::SetViewportExt(context, to.width(), to.height());
    platform::SetWindowOrg(context, frame.frame.left, frame.frame.top);
    platform::SetViewportOrg(context, to.left, to.top);
    platform::SetStretchBltMode(context, platform::COLORONCOLOR); // unless the metafile sets one
    platform::EnumMetaFile(context, metafile, [&](platform::MetafileObjects objects, MetafileRecord record) {
        const bool isOfPalette = record.function() == platform::META_SELECTPALETTE ||
                                 record.function() == platform::META_REALIZEPALETTE;
        if (isOfPalette) return 1;        // the page has one
        // The colour of a pen, in words 3 and 4, lies furthest back. The words are changed in
        // place and put back once the record is played, so the next drawing may have another look.
        // Shorter records are saved as far as they go.
        std::array<uint16_t, 5> before{}; // all that is ever changed
        const std::span<uint16_t> first =
            record.parameters().first(std::min(record.parameters().size(), before.size()));
        std::ranges::copy(first, before.begin());
        adapt(record, look);
        platform::PlayMetaFileRecord(context, objects, record);
        std::copy_n(before.begin(), first.size(), first.begin());
        return 1;
    });
}

// From its data: the screen's bitmap would be too coarse.
void printBitmap(CallRecord &call, const Picture &picture, DeviceContext context, const platform::Rect &box) {
    const Dib dib = dibOf(call, picture);
    // The size is that of the image and not of the box, so it may reach beyond it; the clipping
    // cuts it there, and RestoreDC lifts that again.
    const platform::Rect to{box.left, box.top, box.left + utilities::FMPXTTOCXT(picture.imageSize.x),
                            box.top + utilities::FMPYTTOCYT(picture.imageSize.y)};
    const int level = platform::SaveDC(context);
    platform::IntersectClipRect(context, box.left, box.top, box.right, box.bottom);
    drawDib(context, dib, to, keyColorOf(picture), picture.displayFlags & displayFlag::transparent);
    platform::RestoreDC(context, level);
}

} // namespace

// Nothing is played unless the state could be saved: playing leaves another clipping, mapping and
// selection behind.
void drawMetafile(PaintRecord &paint, platform::Metafile metafile, const MetafileFrame &frame,
                  const platform::Rect &box, MetafileLook look) {
    if (const SavedDCState saved(paint.dcState); saved) playMetafile(paint.hdc(), metafile, frame, box, look);
}

void drawPicture(Request<Picture> picture, PaintRecord *paint) {
    const platform::Rect box = BoundsToPixels(onPage(picture->bounds));
    const DeviceForm *const form = deviceFormOf(*picture);
    const bool isTransparent = picture->displayFlags & displayFlag::transparent;
    // The flag is off between the first move and its end. The outline replaces the frame, too.
    if (picture->kind == pictureKind::metafile && !(picture->pictureFlags & pictureFlag::isShown)) {
        platform::DrawFocusRect(paint->hdc(), box);
        return;
    }
    // Printing goes first, as it needs no form. A picture without a form falls through to its
    // frame.
    if (picture->kind == pictureKind::bitmap && paint->printing) {
        printBitmap(picture.call, *picture, paint->hdc(), box);
    } else if (form && form->screen) {
        form->screen.draw(paint->hdc(), box, {box.width(), box.height()}, isTransparent);
    } else if (form) {
        // The flag is a mask of two bits, and either of them is enough.
        const bool usesPalette =
            displayMetrics().hasPalette && picture->pictureFlags & pictureFlag::solidColors;
        drawMetafile(*paint, form->metafile, frameOf(*picture), box, {isTransparent, usesPalette});
    }
    // With a brush that paints nothing, Rectangle draws the border alone; any other would cover
    // the picture.
    paint->dcState.SelectBrush(displayMetrics().noBrush);
    platform::Rectangle(paint->hdc(), box.left, box.top, box.right, box.bottom);
}

} // namespace engine
