// A library that a book needs: it stays loaded as long as this lives.
#pragma once

#include "platform/modules.h"

#include <string>
#include <utility>

namespace engine {

class LoadedLibrary {
public:
    LoadedLibrary(std::string name, platform::Module module) : name_(std::move(name)), module_(module) {}
    ~LoadedLibrary() {
        if (module_) platform::FreeLibrary(module_);
    }
    LoadedLibrary(LoadedLibrary &&other) noexcept
        : name_(std::move(other.name_)), module_(std::exchange(other.module_, {})) {}
    LoadedLibrary &operator=(LoadedLibrary &&other) noexcept {
        std::swap(name_, other.name_);
        std::swap(module_, other.module_);
        return *this;
    }

    const std::string &name() const { return name_; }
    platform::Module module() const { return module_; }

private:
    std::string name_; // as the book names it: "GAUGE.QVX"
    platform::Module module_;
};

} // namespace engine
