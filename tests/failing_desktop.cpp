// Loaded before a program, this plays a desktop that fails as soon as there is a file in the current folder:
// "no_picture", and its windows can show nothing any more, or "no_window", and there are no new ones.
#include <dlfcn.h>
#include <unistd.h>

namespace {

template<class Function>
Function *find(const char *name) {
    return reinterpret_cast<Function *>(dlsym(dlopen("libSDL2-2.0.so.0", RTLD_NOW), name));
}

} // namespace

extern "C" {

void *SDL_GetWindowSurface(void *window) {
    static const auto surfaceOf = find<void *(void *)>("SDL_GetWindowSurface");
    return access("no_picture", F_OK) == 0 ? nullptr : surfaceOf(window);
}
void *SDL_CreateWindow(const char *title, int x, int y, int width, int height, unsigned flags) {
    static const auto create = find<void *(const char *, int, int, int, int, unsigned)>("SDL_CreateWindow");
    return access("no_window", F_OK) == 0 ? nullptr : create(title, x, y, width, height, flags);
}
}
