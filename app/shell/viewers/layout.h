// Where the parts of a viewer lie, and which part of its page is seen.
//
// The client window shows the page and is never larger than it. Around it lies the mat. A page that is larger
// than the window can be scrolled. Points and sizes are pixels; of a magnified page they are those of the
// page, each of which covers several of the window.
#pragma once

#include "engine/values/value.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <cstdint>

namespace engine {
struct PageView;
}

namespace app {

class Program;
struct Viewer;

struct PageLayout {
    platform::Window verticalBar, horizontalBar;
    platform::Size pageSize;
    int magnification = 1;          // 2, 4, 8 or 16
    platform::Size room;            // for the page, with the mat around it
    platform::Point origin;         // the pixel of the page in the corner of the client window
    platform::Point furthest;       // to which it can be scrolled
    uint32_t matColor = 0x00808080; // around the page
    bool centersPage = true;        // in a window that is larger
    bool fitsPage = false;          // the window takes the size of the page
    bool hasBars = true;            // where the page is larger, as the book wants it
    bool wantsBars = true;          // no script has hidden them

    // The page as it covers the window, and what can be seen of it there: parts of a pixel count as one.
    platform::Size shownSize() const {
        return {pageSize.width * magnification, pageSize.height * magnification};
    }
    platform::Size seen(platform::Size client) const {
        return {(client.width + magnification - 1) / magnification,
                (client.height + magnification - 1) / magnification};
    }
};

engine::PageView viewOf(const Viewer &viewer); // as objects of the page learn it

// The page has this size from now on, in page units. The window follows where the book wants it.
void takePageSize(Viewer &viewer, platform::Size size);
// The window has another size, or the page.
void layOut(Viewer &viewer);

// 1, 2, 4, 8 or 16, with this point of the page (page units) in the middle as far as the page allows.
void magnify(Viewer &viewer, int magnification, platform::Point middle);

bool setMagnification(Program &program, Viewer &viewer, engine::Value value); // by a script's wish

// False: that point can't be in the corner.
bool scrollTo(Program &program, Viewer &viewer, platform::Point origin);
// A scroll bar was used: the code and position of WM_HSCROLL or WM_VSCROLL.
void scrollByBar(Program &program, Viewer &viewer, bool isVertical, int code, int position);

} // namespace app
