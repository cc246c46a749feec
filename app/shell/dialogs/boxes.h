// The program's message boxes, by the numbers of their texts (data/texts.tsv).
//
// One box is open at a time. A question that comes while another box is open is not shown and is answered
// with Cancel, so that nothing is lost that the user has not given up.
#pragma once

#include "platform/dialogs.h"
#include "platform/format.h"

#include <cstdint>
#include <span>
#include <string>

namespace app {

enum class BoxKind : uint8_t { message, error }; // titled with the book, or "Error"

int showBox(BoxKind kind, uint16_t text, unsigned style, std::span<const platform::FormatArgument> arguments);

template<class... Arguments>
int showMessage(uint16_t text, unsigned style, const Arguments &...arguments) {
    const std::initializer_list<platform::FormatArgument> list = {platform::FormatArgument(arguments)...};
    return showBox(BoxKind::message, text, style, {list.begin(), list.size()});
}
template<class... Arguments>
int showError(uint16_t text, unsigned style, const Arguments &...arguments) {
    const std::initializer_list<platform::FormatArgument> list = {platform::FormatArgument(arguments)...};
    return showBox(BoxKind::error, text, style, {list.begin(), list.size()});
}

// A text by its number, with a sentence that names the number where there is none.
std::string textOrNumber(uint16_t number);

} // namespace app
