// Requests for a topic of a help file. Who asks says where in the program the user is, as a path of numbers,
// and brings a table along that leads from such paths to the numbers of topics.
//
// The table consists of 16-bit words. The first one leads to the root. A node is its number, where its next
// sibling stands (0: there is none) and where its first child stands; on the last level the topic's number,
// in 32 bits, takes the place of the child. Number -1 stands for any.
#pragma once

#include "platform/geometry.h"
#include "platform/messages.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace utilities {

struct HelpRequest {
    std::string file;
    std::optional<std::span<const std::byte>> table = {}; // none: that of the request before
    std::optional<platform::Rect> beside = {};            // on the screen: what the help window leaves free
    std::string key = {};
    std::vector<uint16_t> path = {};
};

// What is wanted, by the callers' numbers.
enum class HelpWish : int16_t {
    quit = -1,
    topic = 1,
    popup = 2,
    contents = 3,
    start = 4,
    helpOnHelp = 8,
    setContents = 9,
    setStart = 10,
    key = 11,
};

// The number of the topic for the request's path; 0: there is none, or no table that could be read.
uint32_t HELPINTERPRETCONTEXT(const HelpRequest &request);
// False: nothing is shown.
bool HELPSHOWHELP(platform::Window asker, const HelpRequest &request, HelpWish wish);

// The message by which dialogs ask their window at the very top for help. It is the same for all programs.
unsigned HELPGETGLOBALHELPMSGID();
platform::Window HELPGETTOPLEVELWINDOW(platform::Window window); // through the owners, too
// The answer of that window; 0 when there is none.
platform::LResult HELPSENDFORHELP(platform::Window window, uint16_t help);

} // namespace utilities
