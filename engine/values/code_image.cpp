/*
 * Copies a compiled block into far memory of its own and gives it back when the last CodePointer
 * lets go.
 */
#include "engine/values/code_image.h"

#include <cstring>

namespace engine {

CodePointer CodeImage::make(std::span<const std::byte> block) {
    platform::FarSpace &space = platform::farSpace();
    const platform::FarAddress start = space.allocate(platform::SelectorKind::code, block.size());
    if (!start) return {};
    std::byte *bytes = space.pointer(start);
    std::memcpy(bytes, block.data(), block.size());
    // Comes after the copy, because from here on the block can only be read.
    space.setAccess(start, platform::Access::read);
    return CodePointer(new CodeImage(start, {bytes, block.size()}));
}

CodeImage::~CodeImage() {
    platform::farSpace().release(start_);
}

void CodePointer::drop(CodeImage *image) {
    delete image;
}

} // namespace engine
