/*
 * Derives the block from the number itself: 8144 goes to block 8, 56 to status.
 */
#include "utilities/texts.h"

#include "data/lookup.h"

namespace utilities {

std::optional<std::string_view> LOADRESSTR(uint16_t number) {
    return data::findText(number < 1000 ? data::TextBlock::status : data::TextBlock(number / 1000), number);
}

} // namespace utilities
