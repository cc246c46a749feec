// How clients ask for looks, and set them. These properties take the address of a structure, and nobody else
// would notice a wrong one.
#pragma once

#include "engine/editing/focus.h"
#include "engine/text/looks.h"
#include "engine/text/paragraphs.h"

namespace engine {

// ---- Of the words that are selected in the text with the focus, or else of what is typed next ----

inline CommonFont focusFont(CallRecord &call, Client client) {
    CommonFont font;
    CDBGETFOCUSPROP(call, client, property::selectionFormat, &font);
    return font;
}
inline void setFocusFont(CallRecord &call, Client client, const FontChange &change) {
    CDBSETFOCUSPROP(call, client, property::selectionFormat, &change);
}

// ---- Of an object. Status 127: it has none ----

inline FontDescription objectFont(CallRecord &call, Value object) {
    FontDescription font{};
    CDBGETVALUE(call, object, property::fontDescription, &font);
    return font;
}
inline void setObjectFont(CallRecord &call, Client client, Value object, const FontDescription &font) {
    CDBSETVALUEEX(call, client, object, property::fontDescription, &font);
}

inline ParagraphLook objectParagraphs(CallRecord &call, Value object) {
    ParagraphLook look;
    CDBGETVALUE(call, object, property::paragraphFormat, &look);
    return look;
}
inline void setObjectParagraphs(CallRecord &call, Client client, Value object, const ParagraphLook &look) {
    CDBSETVALUEEX(call, client, object, property::paragraphFormat, &look);
}

} // namespace engine
