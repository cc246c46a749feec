// The program's message boxes, by the numbers of their texts (data/texts.tsv).
//
// One box is open at a time. A question that comes while another box is open is not shown and is answered
// with Cancel, so that nothing is lost that the user has not given up.
#pragma once

#include "app/runtime/error_box.h"
#include "platform/dialogs.h"
#include "platform/format.h"

#include <cstdint>
#include <span>
#include <string>

namespace app {

// The title is a text as well; 0: the name of the book.
int showBox(uint16_t title, uint16_t text, unsigned style,
            std::span<const platform::FormatArgument> arguments = {});

template<class... Arguments>
int showMessage(uint16_t text, unsigned style, const Arguments &...arguments) {
    const std::initializer_list<platform::FormatArgument> list = {platform::FormatArgument(arguments)...};
    return showBox(0, text, style, {list.begin(), list.size()});
}
template<class... Arguments>
int showError(uint16_t text, unsigned style, const Arguments &...arguments) {
    const std::initializer_list<platform::FormatArgument> list = {platform::FormatArgument(arguments)...};
    return showBox(errorCaption, text, style, {list.begin(), list.size()});
}

// A text by its number, with a sentence that names the number where there is none.
std::string textOrNumber(uint16_t number);

} // namespace app
