// Asking for help. Whoever shows help files registers for it.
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

struct HelpCall {
    Window window; // of whoever asks
    std::string file;
    unsigned command = 0;
    uint32_t number = 0; // a topic
    std::string key;     // in whole or in part
    Rect place;          // on the screen
};
// False: there is no such file, or it cannot be shown. The provider has told the user why.
using HelpProvider = Callback<bool(const HelpCall &)>;

// For as long as its task lives. A program that shows help itself is served by its own provider, all others
// by the newest.
void registerHelp(HelpProvider provider);

bool WinHelp(const HelpCall &call);

} // namespace platform
