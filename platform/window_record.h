// One window as the platform layer itself sees it. Only the layer's own code includes this: default work,
// menus, dialogs and controls find a window's data here instead of asking through calls.
//
// A record lives until WM_NCDESTROY has been answered. Any message may end it, so after each one look it up
// again with findWindow.
#pragma once

#include "platform/boxes.h"
#include "platform/windows.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

namespace platform {

struct SavedPixels;

// Extra bytes of windows and classes. Each word or long has its historic offset; what a long holds beyond 32
// bits, as addresses do, is kept beside them.
class ExtraBytes {
public:
    explicit ExtraBytes(int size = 0) : bytes_(size > 0 ? size : 0) {}
    MessageValue getLong(int offset) const;
    MessageValue setLong(int offset, MessageValue value); // the old value
    uint16_t getWord(int offset) const;
    uint16_t setWord(int offset, uint16_t value);

private:
    bool holds(int offset, int size) const {
        return offset >= 0 && offset + size <= static_cast<int>(bytes_.size());
    }
    std::vector<uint8_t> bytes_;
    std::map<int, int32_t> highHalves_; // by the offset of their long
};

struct ClassRecord {
    WindowClass data;
    uint16_t atom = 0;
    ExtraBytes extra;
};

struct ScrollBar {
    int least = 0, greatest = 0, position = 0;
    friend bool operator==(const ScrollBar &, const ScrollBar &) = default;
};

struct WindowRecord {
    Window window;
    std::shared_ptr<ClassRecord> windowClass;
    Task task;
    WindowProcedure procedure = nullptr;
    Module module;
    uint32_t style = 0, extendedStyle = 0;
    Icon ownIcon;            // none: that of its class
    MessageValue menuOrId;   // a top-level window's Menu, a child's id
    std::string text;        // set from the creation data; what DefWindowProc answers for WM_GETTEXT
    Menu systemMenu;         // made when it is first needed
    bool activeLook = false; // how WM_NCACTIVATE last wanted the caption
    ScrollBar bars[3];       // SB_HORZ, SB_VERT, SB_CTL

    WindowRecord *parent = nullptr; // the screen's record for top-level windows
    Window owner;
    std::vector<WindowRecord *> children; // front to back

    Rect rect, client; // on the screen

    bool isChild() const { return style & WS_CHILD; }
    bool isVisible() const { return style & WS_VISIBLE; } // this window alone
    bool isIconic() const { return style & WS_MINIMIZE; }
    Icon icon() const { return ownIcon ? ownIcon : windowClass->data.icon; } // when it is minimised
    Menu menu() const { return isChild() ? Menu() : Menu(menuOrId.lo()); }

    // ---- The rest belongs to the code in windows/ ----

    ExtraBytes extra;
    std::vector<std::pair<uint16_t, MessageValue>> properties; // by atom
    Window lastActivePopup;
    Rect normalPlace;             // to return to from minimised and maximised, as in `place`
    bool wasMaximised = false;    // before it was minimised
    Rect showsThrough;            // on the screen: hides nothing there for the moment
    bool hiddenWithOwner = false; // to be shown again with it
    bool staysInFront = false;    // while it can be used: all programs wait for an answer
    bool centred = false;         // until it is shown, or somebody gives it a place
    bool destroying = false;

    // What shows of the window, and of its client area, in pixels of the screen. Valid while known.
    Boxes area, clientArea;
    bool areaKnown = false, clientAreaKnown = false;
    unsigned areaChanges = 0; // how often the area became unknown: contexts compare it

    Boxes damage, frameDamage;          // from the client's and from the window's corner
    bool erase = false;                 // some of the damage asked for it
    bool redraw = true;                 // WM_SETREDRAW
    bool appearing = false;             // shown, but not to be drawn yet
    DeviceContext ownContext;           // CS_OWNDC
    std::shared_ptr<SavedPixels> saved; // CS_SAVEBITS: what the window covers

    // From where the places of its children count.
    Point origin() const { return parent ? client.topLeft() : Point(); }
    // The window's rectangle in the coordinates that callers use for its place.
    Rect place() const {
        const Point origin = parent ? parent->origin() : Point();
        return {rect.left - origin.x, rect.top - origin.y, rect.right - origin.x, rect.bottom - origin.y};
    }
};

WindowRecord *findWindow(Window window); // null for a stale handle

// The usual limits of the window's size as WM_GETMINMAXINFO changes them.
SizeLimits sizeLimits(Window window);
// Range and position at once. Draws the bar anew when something has changed; an empty range does not hide it.
void setScrollBar(Window window, int bar, const ScrollBar &values);
// WM_SETREDRAW: while off, the window and its children paint nothing and keep no damage.
void setRedraw(Window window, bool on);
// What DefWindowProc does for WM_SHOWWINDOW when the owner is minimised or opened again.
void showWithOwner(Window window, bool show);

} // namespace platform
