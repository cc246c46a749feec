// The graphics that a program has open, each in a window of its own, and what plays in it.
//
// Nearly everything here sends messages, and scripts answer them: afterwards any graphic may be closed. So
// whoever goes on afterwards looks for it again by its id.
#pragma once

#include "graphics/device/graphic_object.h"
#include "platform/callback.h"
#include "platform/colours.h"
#include "platform/geometry.h"
#include "platform/handles.h"
#include "support/effects/info.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace graphics {

namespace completion { // what a caller is told
inline constexpr uint16_t successful = 1, superseded = 2, aborted = 3, failed = 4;
}
// Who wants to know when a command is done: a window, by a message of this number, or without one a
// procedure.
struct Notification {
    uint32_t target = 0;
    uint16_t message = 0;

    void tell(uint16_t code, uint16_t graphic) const;
};

// An effect that goes with its owner, and stops then.
class OwnedEffect {
public:
    OwnedEffect() = default;
    explicit OwnedEffect(support::Effect effect) : effect_(effect) {}
    OwnedEffect(OwnedEffect &&other) noexcept : effect_(std::exchange(other.effect_, {})) {}
    OwnedEffect &operator=(OwnedEffect &&other) noexcept {
        std::swap(effect_, other.effect_);
        other.reset();
        return *this;
    }
    ~OwnedEffect() { reset(); }

    void reset() {
        if (const support::Effect effect = std::exchange(effect_, {})) ZORVQVNFXDESTROYINFO(effect);
    }
    support::Effect get() const { return effect_; }
    explicit operator bool() const { return bool(effect_); }

private:
    support::Effect effect_;
};

// What is to be shown by an effect, or without one.
struct Showing {
    OwnedEffect effect;
    std::optional<Notification> whenDone; // of the effect
    std::optional<int> stateAfter = {};   // SW_: the effect makes the picture disappear first
};

struct GraphicEntry {
    uint16_t id = 0;
    std::string alias, element;
    platform::Window window; // 0 when it was destroyed, perhaps with its parent
    std::shared_ptr<GraphicObject> picture;
    platform::Size extent;

    Showing showing;
    bool isPlaying = false;                      // what is painted now shows the picture as it will be
    std::optional<platform::ColorRef> endColour; // an effect has left this in place of the picture
};

struct InstanceEntry {
    InstanceEntry();
    ~InstanceEntry();

    const platform::Task task = platform::GetCurrentTask();
    platform::Window host, firstWindow; // of the program's own
    std::vector<std::unique_ptr<GraphicEntry>> graphics;
};

// Of the running program; null when it has no window.
InstanceEntry *currentInstance();
GraphicEntry *findGraphic(uint16_t id);
GraphicEntry *findGraphic(std::string_view alias);

// Gives it an id and keeps it. Null: there are too many.
GraphicEntry *keepGraphic(std::unique_ptr<GraphicEntry> graphic);
void closeGraphic(uint16_t id);
void closeAllGraphics(); // of this program
void closeGraphicsOfAllTasks();

// ---- Their windows (display_window.cpp) ----

bool registerDisplayWindows(platform::Module module);
bool isDisplayWindow(platform::Window window);
// 0 fails. It is shown only when the style says so.
platform::Window createDisplayWindow(const std::string &title, uint32_t style, uint32_t extendedStyle,
                                     platform::Size picture, platform::Window parent);

// The next painting plays it; whatever played before has been superseded.
void show(GraphicEntry &graphic, Showing showing);
void effectEnded(uint16_t id, uint16_t code);

} // namespace graphics
