// Texts as Rich Text Format, with all their looks. Hotwords are doubly underlined, with hidden text behind
// them that holds their properties. Pictures stay behind.
#pragma once

#include "engine/text/text.h"

#include <string>

namespace engine {

std::string TextExportRtf(const Text &text, TextRange range);

} // namespace engine
