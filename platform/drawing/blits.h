// Copying a picture into a context: what BitBlt, StretchBlt, icons and device-independent pictures share.
#pragma once

#include "platform/drawing/context.h"
#include "platform/drawing/source_rows.h"
#include "platform/images.h"

namespace platform {

// How a mapped source and destination meet: opposite directions mirror.
Stretch stretchBetween(const Context &context, const Rect &to, const Rect &from);

// The code must need a source. Nothing is drawn outside of `limit`.
void copyPicture(Context &context, const char *call, const Surface &source, const Stretch &stretch,
                 const PixelConversion &conversion, uint32_t code, const Rect &limit = everywhere);

// Joins the picture of an icon or cursor to what is there, stretched to a rectangle of pixels.
void joinImage(Context &context, const Image &image, const Rect &to);

} // namespace platform
