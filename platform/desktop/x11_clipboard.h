// The clipboard that programs on X11 share. SDL passes only plain text, and not all of that.
//
// Whoever has copied something keeps it, and gives it to those who ask, in the form that they ask for.
#pragma once

#include "platform/host.h"

#include <memory>
#include <optional>

#include <SDL.h>

namespace platform {

class X11Clipboard {
public:
    virtual ~X11Clipboard() = default;
    // A program of ours has copied something, or has taken it off again.
    virtual void offer() = 0;
    // What another program has copied since the last call.
    virtual std::optional<ClipboardContents> takeNews() = 0;
    // Gives others what they ask for. True: there is news for takeNews.
    virtual bool follow(const SDL_Event &event) = 0;
    // Before the end: what programs of ours have copied goes to the desktop's clipboard manager, if there is
    // one.
    virtual void handOver() = 0;
};
std::unique_ptr<X11Clipboard> findX11Clipboard(SDL_Window *window); // null: there is no X11

} // namespace platform
