// Choosing a resource of a book out of a list with small pictures. Others can be brought into it, from files
// and from other books.
#pragma once

#include "app/shell/program.h"
#include "engine/resources/resource_types.h"

#include <cstdint>
#include <vector>

namespace app {

struct ResourceChoice {
    engine::Reference book;
    std::vector<uint16_t> types; // by turns; the first one is shown
    engine::ResourceReference chosen;
};

// In the dialog Choose Resource. False: the user has chosen none.
bool chooseResource(Program &program, ResourceChoice &choice);

// In the window that also names, exports and counts them. What it is for stands in its title, and decides on
// the types. There the user may also choose none.
enum class ChooserTitle : uint16_t {
    dragImage = 5642,
    noDropImage = 5643,
    buttonGraphic = 5644,
    icon = 5646,
    menuBar = 5647,
    palette = 5648,
    insertGraphic = 5651,
    graphic = 5657,
    sharedScript = 5756
};
bool chooseResource(Program &program, ResourceChoice &choice, ChooserTitle title);

} // namespace app
