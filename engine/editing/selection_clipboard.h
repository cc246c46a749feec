// What is selected, on its way over the clipboard: objects, the page with all that lies on it, or viewers.
#pragma once

#include "engine/books/layers.h"
#include "engine/clients/clients.h"

namespace engine {

struct DrawingStyle;

// Status 61: nothing could be written.
bool CopySelection(CallRecord &call, const Thread &thread);
bool CopyPageToClipboard(CallRecord &call, Layer &page);
// What is there in one of the formats of objects, pages and viewers. Objects lie in front of the others and
// are selected. Pages follow the one that is shown: the answer is the id of the new page, or else 1.
// Status 50: there is nothing in this format. Pictures of other programs look as the tools say.
// An object of another program comes with its data, or as a link to its document.
int64_t PasteToSelection(CallRecord &call, Client client, unsigned format,
                         const DrawingStyle *style = nullptr, bool asLink = false);
// A new object, which has no place yet, in front of the others. `kind` is that of the change that can be
// undone.
bool InsertNewObject(CallRecord &call, Client client, Layer &layer, data::PageObject &object,
                     const DrawingStyle *style, uint16_t kind);

// Objects of one page or background.
struct ChosenObjects {
    LayerPointer layer;
    std::vector<uint32_t> ids;
};
// Status 163: a group keeps at least two members. Programs that have some of it open bring that up to date
// first, and scripts may do anything meanwhile.
bool MayRemove(CallRecord &call, const ChosenObjects &objects);
// Those that are still there then. `kind` is that of the change; what is cut goes only when it has been
// copied.
bool RemoveChosen(CallRecord &call, const ChosenObjects &objects, uint16_t kind);

} // namespace engine
