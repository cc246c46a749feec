// Asking for help. Whoever shows help files registers for it; there is one for the whole machine.
#pragma once

#include "platform/callback.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

constexpr unsigned HELP_CONTEXT = 1;      // a topic by its number
constexpr unsigned HELP_QUIT = 2;         // this window needs no help any more
constexpr unsigned HELP_CONTENTS = 3;     // the first topic
constexpr unsigned HELP_HELPONHELP = 4;   // how to use help
constexpr unsigned HELP_SETCONTENTS = 5;  // this topic is the first one from now on
constexpr unsigned HELP_CONTEXTPOPUP = 8; // a topic that goes with the next click
constexpr unsigned HELP_KEY = 257;        // the topics of a key
constexpr unsigned HELP_COMMAND = 258;    // a macro, which does nothing
constexpr unsigned HELP_PARTIALKEY = 261; // the topics of all keys that begin so
constexpr unsigned HELP_SETWINPOS = 515;  // where the help window is to be

struct HelpRequest {
    Window window; // of whoever asks
    std::string file;
    unsigned command = 0;
    uint32_t number = 0; // a topic
    std::string key;     // in whole or in part
    Rect place;          // on the screen
};
// False: there is no such file, or it cannot be shown.
using HelpProvider = Callback<bool(const HelpRequest &)>;

// The newest one counts, for as long as its task lives.
void registerHelp(HelpProvider provider);

// False: whoever asked should tell the user that there is no help.
bool WinHelp(const HelpRequest &request);

} // namespace platform
