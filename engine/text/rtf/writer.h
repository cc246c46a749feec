// Texts as Rich Text Format, with all their looks. Hotwords are doubly underlined, with hidden text behind
// them that holds their properties.
#pragma once

#include "engine/text/text.h"

#include <string>

namespace engine {

// Programs that don't know the book need the pictures themselves; its own scripts only their names.
enum class RtfPictures { named, drawn };
std::string TextExportRtf(const Text &text, TextRange range, RtfPictures pictures);

} // namespace engine
