// Loaded before a program, this plays a desktop that fails: it can show nothing any more as soon as there is
// a file "no_picture" in the current folder.
#include <dlfcn.h>
#include <unistd.h>

extern "C" void *SDL_GetWindowSurface(void *window) {
    static const auto surfaceOf = reinterpret_cast<void *(*)(void *)>(
        dlsym(dlopen("libSDL2-2.0.so.0", RTLD_NOW), "SDL_GetWindowSurface"));
    return access("no_picture", F_OK) == 0 ? nullptr : surfaceOf(window);
}
