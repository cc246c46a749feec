#include "app/shell/viewers/tiling.h"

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
    const Size room = parent.room;
    change();
    keepRoom(parent, room);
    layOut(parent);
}

int acrossEdge(const Viewer &tile) {
    const Size size = placeOf(tile).size();
    return liesAcross(tile.edge) ? size.height : size.width;
}

// Calls `visit` for those that take room, from the outside in.
template<class Visit>
void eachShownTile(const Viewer &parent, Visit visit) {
    for (const platform::Window frame : parent.tiles)
        if (const Viewer *const tile = program().viewers.of(frame); tile && tile->isShown) visit(*tile);
}

} // namespace

void tile(Program &program, Viewer &viewer, Edge edge) {
    Viewer *const parent = parentOf(program, viewer);
    if (!parent || viewer.edge == edge) return;
    changeTiles(*parent, [&] {
        std::erase(parent->tiles, viewer.frame);
        viewer.edge = edge;
        // Beside the page there is only the frame.
        SetParent(viewer.frame, edge == Edge::none ? parent->client : parent->frame);
        if (edge == Edge::none) return;
        viewer.extent = acrossEdge(viewer);
        parent->tiles.push_back(viewer.frame);
    });
}

int tileOrder(Program &program, const Viewer &viewer) {
    const Viewer *const parent = viewer.edge == Edge::none ? nullptr : parentOf(program, viewer);
    if (!parent) return 0;
    return static_cast<int>(std::ranges::find(parent->tiles, viewer.frame) - parent->tiles.begin()) + 1;
}

void setTileOrder(Program &program, Viewer &viewer, int order) {
    Viewer *const parent = viewer.edge == Edge::none ? nullptr : parentOf(program, viewer);
    if (!parent) return;
    std::vector<platform::Window> &tiles = parent->tiles;
    std::erase(tiles, viewer.frame);
    const bool isLast = order < 1 || order > static_cast<int>(tiles.size());
    tiles.insert(isLast ? tiles.end() : tiles.begin() + order - 1, viewer.frame);
    layOut(*parent);
}

void arrangeBeside(Program &program, Viewer &tile) {
    if (Viewer *const parent = parentOf(program, tile)) changeTiles(*parent, [] {});
}

void noticeTileSize(Program &program, Viewer &tile) {
    const Viewer *const parent = tile.edge == Edge::none ? nullptr : parentOf(program, tile);
    if (!parent || parent->placesTiles || std::exchange(tile.extent, acrossEdge(tile)) == tile.extent) return;
    arrangeBeside(program, tile);
}

Size tilesAround(const Viewer &viewer) {
    Size around;
    eachShownTile(viewer, [&](const Viewer &tile) {
        (liesAcross(tile.edge) ? around.height : around.width) += tile.extent;
    });
    return around;
}

Rect placeTiles(Viewer &viewer, Rect room) {
    viewer.placesTiles = true;
    eachShownTile(viewer, [&](const Viewer &tile) {
        Rect strip = room;
        switch (tile.edge) {
        case Edge::top: room.top = strip.bottom = std::min(room.top + tile.extent, room.bottom); break;
        case Edge::left: room.left = strip.right = std::min(room.left + tile.extent, room.right); break;
        case Edge::bottom: room.bottom = strip.top = std::max(room.bottom - tile.extent, room.top); break;
        default: room.right = strip.left = std::max(room.right - tile.extent, room.left); break;
        }
        MoveWindow(tile.frame, strip.left, strip.top, strip.width(), strip.height(), true);
    });
    viewer.placesTiles = false;
    return room;
}

} // namespace app
