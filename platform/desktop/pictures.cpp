/*
 * Makes SDL surfaces and pointers from pictures with a mask. makePointer and makeIcon both get
 * their pixels from pixelsOf, and only the pointer asks for an edge around them. asSdl, in
 * contrast, copies nothing and only describes the pixels of the screen to SDL.
 */
#include "platform/desktop/pictures.h"

namespace platform {
namespace {

// The host cannot invert the screen. Pixels that do are black here, with a white edge around them, so that
// the beam and the cross are seen on every ground.
OwnedSdl<SDL_Surface> pixelsOf(const Image &image, int edge) {
    constexpr uint32_t opaque = 0xFF000000, white = opaque | 0xFFFFFF;
    const Size size = image.mask.size();
    // SDL hands out the surface filled with zeros, so whatever is not painted below stays
    // transparent.
    OwnedSdl<SDL_Surface> pixels(SDL_CreateRGBSurfaceWithFormat(
        0, size.width + 2 * edge, size.height + 2 * edge, 32, SDL_PIXELFORMAT_ARGB8888));
    if (!pixels) return nullptr;
    const auto at = [&](int x, int y) -> uint32_t & {
        // The pitch counts bytes, hence the step in bytes before the cast. Coordinates may go from
        // -edge to the size plus edge - 1.
        auto *row = static_cast<std::byte *>(pixels->pixels) + (y + edge) * pixels->pitch;
        return reinterpret_cast<uint32_t *>(row)[x + edge];
    };
    const auto inverts = [&](int x, int y) { return image.mask.pixel(x, y) && image.picture.pixel(x, y); };

    // The white must come before the picture, or it would cover neighbours that are painted. i
    // runs over the 3 by 3 pixels around x, y: 0 is the upper left one, 4 the pixel itself, 8 the
    // lower right one.
    if (edge)
        for (int y = 0; y < size.height; ++y)
            for (int x = 0; x < size.width; ++x)
                for (int i = 0; i < 9 && inverts(x, y); ++i) at(x + i % 3 - 1, y + i / 3 - 1) = white;
    for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width; ++x) {
            const uint32_t pixel = image.picture.pixel(x, y);
            const uint32_t colour = image.picture.format() == PixelFormat::colour ? pixel
                                    : pixel                                       ? 0xFFFFFF
                                                                                  : 0;
            // Where the mask is set and the picture is 0, neither branch applies: the pixel stays
            // transparent, or white if it belongs to an edge.
            if (inverts(x, y))
                at(x, y) = opaque;
            else if (!image.mask.pixel(x, y))
                at(x, y) = opaque | colour;
        }
    return pixels;
}

} // namespace

OwnedSdl<SDL_Cursor> makePointer(const Image &image, int magnification) {
    constexpr int edge = 1; // room for it, also where the picture ends
    const OwnedSdl<SDL_Surface> pixels = pixelsOf(image, edge);
    if (!pixels) return nullptr;
    const OwnedSdl<SDL_Surface> magnified(SDL_CreateRGBSurfaceWithFormat(
        0, pixels->w * magnification, pixels->h * magnification, 32, SDL_PIXELFORMAT_ARGB8888));
    if (!magnified) return nullptr;
    // Alpha is to be copied like the colours, not used for blending.
    SDL_SetSurfaceBlendMode(pixels.get(), SDL_BLENDMODE_NONE);
    SDL_BlitScaled(pixels.get(), nullptr, magnified.get(), nullptr);
    // The hot spot moves with the edge and grows with the picture: 4, 4 becomes 10, 10 at a
    // magnification of 2.
    return OwnedSdl<SDL_Cursor>(SDL_CreateColorCursor(
        magnified.get(), (image.hotSpot.x + edge) * magnification, (image.hotSpot.y + edge) * magnification));
}

OwnedSdl<SDL_Surface> asSdl(const Surface &screen) {
    const Size size = screen.size();
    // The result must not outlive the screen, whose memory it uses, and must only be read, since
    // the const is cast away for SDL's sake.
    return OwnedSdl<SDL_Surface>(SDL_CreateRGBSurfaceWithFormatFrom(const_cast<std::byte *>(screen.row(0)),
                                                                    size.width, size.height, 32,
                                                                    screen.stride(), SDL_PIXELFORMAT_RGB888));
}

OwnedSdl<SDL_Surface> makeIcon(const Image &image) {
    return pixelsOf(image, 0);
}

} // namespace platform
