// The name of the program in the middle of the screen, while there is no book to look at yet.
#pragma once

#include "platform/handles.h"

namespace app {

class SplashWindow {
public:
    SplashWindow() = default;
    ~SplashWindow();
    SplashWindow(const SplashWindow &) = delete;
    SplashWindow &operator=(const SplashWindow &) = delete;

    void show(platform::Module program);

private:
    platform::Window window_;
};

} // namespace app
