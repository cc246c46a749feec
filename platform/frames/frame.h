// The frame of a window as DefWindowProc makes it: borders, caption with its boxes, menu bar, scroll bars.
#pragma once

#include "platform/drawing.h"
#include "platform/menus/menu_look.h"
#include "platform/window_record.h"

namespace platform {

// Where the parts lie, from the window's corner; empty ones are not there. Boxes of scroll bars share their
// outer lines with the border.
struct FrameParts {
    Rect window, caption, systemBox, minimiseBox, maximiseBox, menuBar, bars[2], corner, client;
};
// Lays the menu bar out anew, which may send messages.
FrameParts frameParts(const WindowRecord &window, Size size);

int hitFrame(Window window, Point screen);           // an HT code
void paintFrame(Window window, MessageValue region); // what WM_NCPAINT asks for
// Has a part of the frame painted anew, by WM_NCPAINT. The part counts from the window's corner.
void repaintFrame(Window window, const Rect &part);
void repaintCaption(Window window);
// Menu, style or bars have changed: the frame is laid out and painted anew.
void changeFrame(Window window);

// icon_title.cpp: shows, moves, repaints or takes away the title of a window that is, or was, minimised.
void updateIconTitle(Window window);
void registerIconTitles();

// frame_tracking.cpp
// A box of the caption is held down: shows it pressed and answers whether it was released over it.
bool trackBox(Window window, int hit);
// Lets the user move or size the window, by mouse or keys. `command` is SC_MOVE, or SC_SIZE and an edge.
void moveOrSize(Window window, unsigned command, Point press);

} // namespace platform
