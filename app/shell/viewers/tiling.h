// Viewers along the edges of another one, like tool bars: strips beside its page.
//
// Only a child can be tiled. It becomes a child of the other viewer's frame, in whose list of tiles the order
// says who lies further out. When tiles come and go, the other window changes its size, not its page.
#pragma once

#include "platform/geometry.h"
#include "platform/handles.h"

#include <cstdint>
#include <vector>

namespace app {

class Program;
struct Viewer;

// Along which edge of its parent a viewer lies, as a strip beside the page.
enum class Edge : uint8_t { none, top, left, bottom, right };

struct Tiling {
    std::vector<platform::Window> tiles; // the viewers along its edges, from the outside in
    bool placesTiles = false;
    Edge edge = Edge::none; // of its parent, along which it lies
    int extent = 0;         // how many pixels it takes from the parent there
};

// Lays a viewer along an edge of its parent, or in the middle again.
void tile(Program &program, Viewer &viewer, Edge edge);
// Counts from 1; 0: it is not tiled. Other places than there are mean the last.
int tileOrder(Program &program, const Viewer &viewer);
void setTileOrder(Program &program, Viewer &viewer, int order);

// A tile has been shown or hidden.
void arrangeBeside(Program &program, Viewer &tile);
// The user, or a script, has given a viewer another size.
void noticeTileSize(Program &program, Viewer &tile);

// What the tiles of a window want of it.
platform::Size tilesAround(const Viewer &viewer);
// Puts them where they belong and answers the room that is left.
platform::Rect placeTiles(Viewer &viewer, platform::Rect room);

} // namespace app
