// The selection: what the author works on. Each thread has one: objects of the page or background that it
// shows, that page itself, or viewers of its book. It goes when another page is shown.
//
// Objects are selected by their ids, so that a selection never names what has gone.
//
// The author may open a group: then its members are all that can be selected at once, and new objects join
// them.
#pragma once

#include "engine/books/page_geometry.h"
#include "engine/clients/clients.h"

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace engine {

struct Selection {
    bool isPage = false;
    std::vector<uint32_t> objects; // from the back to the front
    std::vector<uint32_t> viewers; // instead of objects
    bool isDragged = false;        // between the first and the last step of a move or a resize
};

// What event `selection` brings.
struct SelectionState {
    static constexpr uint16_t page = 5, several = 0xFFFE;
    uint16_t kind = 0; // of class `kind` when it is one object; 0: nothing is selected
    size_t count = 0;
    PageRect bounds;       // around all of them
    uint16_t undoKind = 0; // what can be undone; 0: nothing
    bool undoIsRedo = false;
};

// Those that are still there.
std::vector<data::PageObject *> objectsWithIds(const Layer &layer, std::span<const uint32_t> ids);
std::vector<data::PageObject *> selectedObjects(const Thread &thread);
// One of them, for whoever goes through them from the first on. Null: there are no more.
data::PageObject *selectedObject(const Thread &thread, size_t place);
SelectionState selectionState(const Thread &thread);
void selectObjects(Client client, std::vector<uint32_t> objects);
void clearSelection(Client client);
// Null: the objects of the page itself are worked on.
data::Group *openGroup(const Thread &thread);
void reportSelection(Client client);
// For a thread that leaves its book for a copy of it, where the objects have the same ids.
std::shared_ptr<Selection> takeSelection(Client client);
void keepSelection(Client client, std::shared_ptr<Selection> selection);
// In whatever selections it is, perhaps but that of one client: the object has been hidden, or goes.
void deselectEverywhere(const void *object, Client butFor = {});

// ---- Working on it (selection_commands.cpp) ----

// The property of the one object that is selected. Status 67: nothing is, 55: more are, 62: the page is.
int64_t CDBGETSELECTPROP(CallRecord &call, Client client, uint16_t property, platform::MessageValue a = {},
                         platform::MessageValue b = {});
// Of all that are selected; those without such a property are passed over. Can be undone at once.
int64_t CDBSETSELECTPROP(CallRecord &call, Client client, uint16_t property, platform::MessageValue a = {},
                         platform::MessageValue b = {});

// The commands of data/commands.tsv for the selection. Status 62, 67 and 55 as above, 112: not in the group
// of the others, 113: a hidden object can't be selected, 163: such objects can't become a group.
//
// Moves and resizes by hand come in steps: the first one keeps how things were, so that all are undone at
// once. The last one may also come alone.
int64_t CDBSENDSELECT(CallRecord &call, Client client, uint16_t command, platform::MessageValue a = {},
                      platform::MessageValue b = {});

} // namespace engine
