// The status bar along the bottom of a viewer's window: the number of the page, which can be typed, buttons
// for the pages beside it, a text, and where the mouse is. While a menu is open it tells what its items do.
//
// Books say whether a viewer has one, and scripts can show and hide it with its parts. It takes its room from
// the window, not from the page.
#pragma once

#include "platform/geometry.h"
#include "platform/handles.h"
#include "platform/messages.h"

#include <array>
#include <optional>
#include <string>
#include <string_view>

namespace app {

class Program;
struct Viewer;

enum class StatusPart : uint8_t { pageNumber, buttons, indicators }; // what scripts can hide

struct StatusBar {
    platform::Window window;                            // made when it is first shown
    platform::Window entryField;                        // while the user enters a page number
    platform::WindowProcedure fieldProcedure = nullptr; // which it had at first
    bool isShown = false;
    std::array<bool, 3> hasPart{true, true, true};
    std::string page, text, position;
    std::optional<std::string> help; // in place of everything else
    int pressed = -1;                // button
};

void registerStatusBar(platform::Module module);

void showStatusBar(Viewer &viewer, bool on); // when the screen is no longer locked
bool hasStatusBar(const Viewer &viewer);
void showStatusPart(Viewer &viewer, StatusPart part, bool on);
// Another page is shown, or the book has another number of them.
void updatePageNumber(Viewer &viewer);
void showStatusText(Viewer &viewer, std::string_view text);
void showMousePosition(Viewer &viewer, platform::Point page);
// What an item of a menu does; nothing: the menu has been closed.
void showMenuHelp(Viewer &viewer, std::optional<std::string> help);

// How much it adds to the height of the window. 0: it is hidden.
int statusBarHeight(const Viewer &viewer);
// Puts it where it belongs and answers the room that is left.
platform::Rect placeStatusBar(const Viewer &viewer, platform::Rect room);

} // namespace app
