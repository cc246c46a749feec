/*
 * Lays viewers as strips along the edges of their parent and leaves the rest to its page. A tile
 * knows its edge and extent, and the parent's list of frames gives the order. changeTiles() notes
 * the page's room, makes a change and has the parent laid out to keep that room. tilesAround()
 * sums up what the tiles want, and placeTiles() cuts their strips off a rectangle; the size
 * notices this causes are ignored while placesTiles is set.
 */
#include "app/shell/viewers/tiling.h"

#include "app/shell/program.h"

#include "app/shell/viewers/layout.h"
#include "app/shell/viewers/placement.h"
#include "platform/painting.h"
#include "platform/windows.h"

namespace app {

using platform::Rect;
using platform::Size;

namespace {

bool liesAcross(Edge edge) {
    return edge == Edge::top || edge == Edge::bottom;
}

// That of whom it is a tile, or could be.
Viewer *parentOf(Program &program, const Viewer &viewer) {
    return viewer.isChild() ? program.viewers.of(GetParent(viewer.frame)) : nullptr;
}

// The window grows or shrinks by what its tiles take, and its page keeps its room.
template<class Change>
void changeTiles(Viewer &parent, Change change) {
    const Size room = parent.layout.room;
    change();
    keepRoom(parent, room);
    layOut(parent);
}

int acrossEdge(const Viewer &tile) {
    // A tile of 200 by 30 takes 30 at the top or bottom, 200 at the left or right.
    const Size size = placeOf(tile).size();
    return liesAcross(tile.tiling.edge) ? size.height : size.width;
}

// Calls `visit` for those that take room, from the outside in.
template<class Visit>
void eachShownTile(const Viewer &parent, Visit visit) {
    // A hidden tile keeps its place in the list but takes no room.
    for (const platform::Window frame : parent.tiling.tiles)
        if (const Viewer *const tile = program().viewers.of(frame); tile && tile->told.isShown)
            visit(*tile, tile->tiling);
}

} // namespace

void tile(Program &program, Viewer &viewer, Edge edge) {
    Viewer *const parent = parentOf(program, viewer);
    if (!parent || viewer.tiling.edge == edge) return;
    changeTiles(*parent, [&] {
        // Taken out first, so a tile that changes edges isn't listed twice. It comes back as the
        // last, next to the page.
        std::erase(parent->tiling.tiles, viewer.frame);
        viewer.tiling.edge = edge;
        // Beside the page there is only the frame.
        SetParent(viewer.frame, edge == Edge::none ? parent->client : parent->frame);
        if (edge == Edge::none) return;
        // Needs the new edge, which says whether height or width counts.
        viewer.tiling.extent = acrossEdge(viewer);
        parent->tiling.tiles.push_back(viewer.frame);
    });
}

int tileOrder(Program &program, const Viewer &viewer) {
    const Viewer *const parent = viewer.tiling.edge == Edge::none ? nullptr : parentOf(program, viewer);
    if (!parent) return 0;
    return static_cast<int>(std::ranges::find(parent->tiling.tiles, viewer.frame) -
                            parent->tiling.tiles.begin()) +
           1;
}

void setTileOrder(Program &program, Viewer &viewer, int order) {
    Viewer *const parent = viewer.tiling.edge == Edge::none ? nullptr : parentOf(program, viewer);
    if (!parent) return;
    std::vector<platform::Window> &tiles = parent->tiling.tiles;
    std::erase(tiles, viewer.frame);
    // The viewer itself is already out, so the size counts the others. Of A, B, C, moving A to 2
    // gives B, A, C; 3 exceeds the two left and means the end.
    const bool isLast = order < 1 || order > static_cast<int>(tiles.size());
    tiles.insert(isLast ? tiles.end() : tiles.begin() + order - 1, viewer.frame);
    layOut(*parent);
}

void arrangeBeside(Program &program, Viewer &tile) {
    // Whether the tile is shown has changed already, so only the room has to be worked out again.
    if (Viewer *const parent = parentOf(program, tile)) changeTiles(*parent, [] {});
}

void noticeTileSize(Program &program, Viewer &tile) {
    const Viewer *const parent = tile.tiling.edge == Edge::none ? nullptr : parentOf(program, tile);
    if (!parent || parent->tiling.placesTiles ||
        std::exchange(tile.tiling.extent, acrossEdge(tile)) == tile.tiling.extent)
        return;
    arrangeBeside(program, tile);
}

Size tilesAround(const Viewer &viewer) {
    Size around;
    eachShownTile(viewer, [&](const Viewer &, const Tiling &wants) {
        (liesAcross(wants.edge) ? around.height : around.width) += wants.extent;
    });
    return around;
}

Rect placeTiles(Viewer &viewer, Rect room) {
    viewer.tiling.placesTiles = true;
    eachShownTile(viewer, [&](const Viewer &tile, const Tiling &wants) {
        // Each strip spans what the earlier ones left. In 400 by 300, a top tile of 30 and then a
        // left one of 50 get 400 by 30 and 50 by 270. Extents beyond the room are cut, so no strip
        // turns inside out.
        Rect strip = room;
        switch (wants.edge) {
        case Edge::top: room.top = strip.bottom = std::min(room.top + wants.extent, room.bottom); break;
        case Edge::left: room.left = strip.right = std::min(room.left + wants.extent, room.right); break;
        case Edge::bottom: room.bottom = strip.top = std::max(room.bottom - wants.extent, room.top); break;
        default: room.right = strip.left = std::max(room.right - wants.extent, room.left); break;
        }
        MoveWindow(tile.frame, strip.left, strip.top, strip.width(), strip.height(), true);
    });
    viewer.tiling.placesTiles = false;
    return room;
}

} // namespace app
