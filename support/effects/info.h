// How one picture gives way to another: a record that is filled in, played (play.h) any number of times, and
// destroyed by whoever made it. All programs of the machine see it by its handle.
#pragma once

#include "platform/colours.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>

namespace support {

class FxBase;

struct EffectKind {};
using Effect = platform::Handle<EffectKind>;

namespace effect {
inline constexpr uint8_t none = 0, wipe = 1, dissolve = 2, zoom = 3, split = 4, iris = 5, spiral = 6,
                         rain = 7, blinds = 8, turnPage = 9, fade = 10, push = 12, slide = 13, drip = 17,
                         tear = 19, puzzle = 20, pixelFade = 21;
}
// The first two mean vertical and horizontal for split and tear.
namespace effectStyle {
inline constexpr uint8_t top = 0, bottom = 1, left = 2, right = 3, lowerLeft = 4, center = 5, upperRight = 6,
                         lowerRight = 7, upperLeft = 8;
}
namespace effectSpeed {
inline constexpr uint8_t slow = 0, normal = 1, fast = 2, custom = 3;
}
// What is told while an effect plays; the values can be added up in masks.
namespace effectNews {
inline constexpr uint16_t finished = 1, failed = 8, drawn = 16, started = 32, copied = 64;
}

struct EffectInfo {
    uint8_t type = effect::none, style = effectStyle::top, speed = effectSpeed::normal;
    bool isOutward = false;
    uint32_t duration = 0;                    // in milliseconds, with the speed `custom`
    uint16_t frameRate = 0;                   // steps a second; 0: as the effect likes it
    std::optional<platform::ColorRef> colour; // what appears instead of the new picture
    bool hasPoint = false;                    // where a zoom begins, from the area's corner
    platform::Point point;
    platform::DeviceContext oldPicture; // for push and slide, when others may cover the area
    bool yields = true;                 // to other tasks, between two steps
    // Plays on a timer while the caller goes on. Only with both contexts below.
    bool isAsynchronous = true, isPausedFirst = false;

    bool notifies = false;
    platform::Window notifyWindow;
    uint16_t notifyMessage = 0, messageMask = 0, callbackMask = 0;
    uint32_t callbackData = 0; // goes to all three
    std::function<void(uint32_t data, uint16_t news, Effect)> notify;
    std::function<platform::DeviceContext(uint32_t data, Effect)> requestContext;
    std::function<void(uint32_t data, platform::DeviceContext, Effect)> releaseContext;

    uint32_t userReserved = 0;
    std::shared_ptr<FxBase> playing; // what a timer plays or has played
};

Effect ZORVQVNFXCREATEINFO(); // 0: there are too many
void ZORVQVNFXDESTROYINFO(Effect effect);
EffectInfo *infoOf(Effect effect); // null for a stale handle

} // namespace support
