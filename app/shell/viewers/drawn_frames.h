// Frames that the program draws by itself: a border with a shadow, a small caption with buttons of its own,
// and the frame of dialogs in their three-dimensional look. All others are the system's.
#pragma once

#include "platform/geometry.h"
#include "platform/messages.h"

#include <cstdint>
#include <optional>

namespace engine {
struct WindowDescription;
}

namespace app {

struct Viewer;

enum class FrameKind : uint8_t { system, shadowed, smallCaption, dialog };
FrameKind frameKind(const engine::WindowDescription &description);

// The window that leaves its client area this rectangle.
platform::Rect frameAround(const Viewer &viewer, const platform::Rect &client);

// Messages about the frame of a window. Nothing: the system answers.
std::optional<platform::LResult> handleFrame(const Viewer &viewer, unsigned message, platform::WParam wParam,
                                             platform::LParam lParam);

} // namespace app
