/*
 * Runs the loops that follow the mouse and keys while a caption box is held down or a window is
 * moved or sized. trackBox keeps the pressed box in shared state, which the painting of the
 * caption reads through isBoxPressed. moveOrSize computes the rectangle from the one at the start
 * and the pointer's whole way since the press, and applies it at each step. Cancelling therefore
 * just means putting the first rectangle back.
 */
#include "platform/frames/frame.h"
#include "platform/frames/look.h"
#include "platform/frames/mouse_loop.h"
#include "platform/host.h"
#include "platform/images.h"
#include "platform/input.h"
#include "platform/machine.h"

namespace platform {

namespace {

struct PressedBox {
    Window window;
    int hit = HTNOWHERE;
};

// An edge of the window as the low bits of SC_SIZE name it.
struct Edge {
    int x, y; // -1: the left or top edge moves, 1: the right or bottom one
};
// Indexed by the low four bits of the command: SC_SIZE + 2 gives {1, 0}, the right edge, and
// SC_SIZE + 7 gives {-1, 1}, the bottom left corner. Entry 0 moves no edge.
constexpr Edge edges[] = {{0, 0}, {-1, 0}, {1, 0}, {0, -1}, {-1, -1}, {1, -1}, {0, 1}, {-1, 1}, {1, 1}};

Rect resized(const Rect &start, Edge edge, Point way, const SizeLimits &limits) {
    Rect rect = start;
    const auto limit = [](int size, int least, int greatest) {
        // std::clamp needs its bounds in order, so a greatest size below the least one gives way
        // to the least.
        return std::clamp(size, least, std::max(least, greatest));
    };
    // A left edge grows the window when the pointer goes left, hence the product of signs. From
    // 100 to 400 with a way of -8 and edge -1 the width is 308, and the left edge goes to 400 -
    // 308 = 92.
    const int width = limit(start.width() + edge.x * way.x, limits.least.width, limits.greatest.width);
    const int height = limit(start.height() + edge.y * way.y, limits.least.height, limits.greatest.height);
    if (edge.x > 0) rect.right = rect.left + width;
    if (edge.x < 0) rect.left = rect.right - width;
    if (edge.y > 0) rect.bottom = rect.top + height;
    if (edge.y < 0) rect.top = rect.bottom - height;
    return rect;
}

} // namespace

bool isBoxPressed(Window window, int hit) {
    const PressedBox &pressed = shared<PressedBox>();
    return pressed.window == window && pressed.hit == hit;
}

bool trackBox(Window window, int hit) {
    PressedBox &pressed = shared<PressedBox>();
    const auto show = [&](bool down) {
        // Without a change there is nothing to paint, so moving about within the box does not
        // repaint the caption.
        if (isBoxPressed(window, hit) == down) return;
        // Set before the repaint, which asks isBoxPressed for the new state.
        pressed = down ? PressedBox{window, hit} : PressedBox{};
        repaintCaption(window);
    };
    MouseLoop loop(window);
    show(true);
    bool chosen = false;
    for (Message message; loop.next(message);) {
        if (message.number == WM_MOUSEMOVE) {
            show(hitFrame(window, message.point) == hit);
        } else if (message.number == WM_LBUTTONUP) {
            chosen = hitFrame(window, message.point) == hit;
            break;
        } else {
            MouseLoop::pass(message);
        }
    }
    // Reached however the loop ended, so the box does not stay pressed. If the loop ends without a
    // release, `chosen` is still false.
    show(false);
    return chosen;
}

void moveOrSize(Window window, unsigned command, Point press) {
    const SizeLimits limits = sizeLimits(window);
    const WindowRecord *record = findWindow(window);
    if (!record || record->style & WS_MAXIMIZE) return;
    // Low bits that are not zero mark a command that came from the mouse; plain SC_MOVE or SC_SIZE
    // is steered by keys.
    const bool moves = (command & 0xFFF0) == SC_MOVE, byMouse = command & 0xF;
    if (!moves && record->isIconic()) return;
    // Values above 8 have no entry and are taken as 8, the bottom right corner.
    Edge edge = moves || !byMouse ? Edge{} : edges[std::min<size_t>(command & 0xF, std::size(edges) - 1)];
    if (!byMouse) {
        // With keys there was no press, so the middle of the window stands in for it and the
        // pointer is put there.
        press = {(record->rect.left + record->rect.right) / 2, (record->rect.top + record->rect.bottom) / 2};
        SetCursorPos(press);
        SetCursor(LoadCursor({}, IDC_SIZE));
    }

    const Rect start = record->rect, room = record->parent->client;
    // SetWindowPos counts a child's place from its parent's client area, while the rectangles here
    // are in screen coordinates.
    const Point parentCorner = record->isChild() ? room.topLeft() : Point();
    const auto put = [&](const Rect &to) {
        SetWindowPos(window, {}, to.left - parentCorner.x, to.top - parentCorner.y, to.width(), to.height(),
                     SWP_NOZORDER | SWP_NOACTIVATE);
    };
    Point pointer = press;
    Rect rect = start;
    bool confirmed = false;
    {
        MouseLoop loop(window);
        const auto follow = [&](Point to) {
            // The pointer stays inside, so that something of the window always does.
            pointer = {std::clamp(to.x, room.left, room.right - 1),
                       std::clamp(to.y, room.top, room.bottom - 1)};
            const Point way = pointer - press;
            // Starting afresh each time keeps the size limits from adding up errors: a pointer
            // that went too far and comes back finds the window where it was.
            rect = start;
            if (moves)
                OffsetRect(rect, way.x, way.y);
            else
                rect = resized(start, edge, way, limits);
            put(rect);
        };
        for (Message message; loop.next(message);) {
            if (message.number == WM_MOUSEMOVE) {
                // A move to the same place, as SetCursorPos may cause, is no movement and must not
                // start a drag.
                if (message.point == pointer) continue;
                if (byMouse && !record->isChild() && movesWindows()) {
                    const int side = moves ? 0 : static_cast<int>(command & 0xF);
                    // Where movesWindows() says so, the drag of a window that is no child is
                    // handed on with its press, side and limits. Side 0 means moving. The loop
                    // ends without putting anything back.
                    shared<HostWork>().drag = WindowDrag{window, press, side, limits.least, limits.greatest};
                    return;
                }
                follow(message.point);
            } else if (message.number == WM_LBUTTONUP || message.number == WM_LBUTTONDOWN) {
                // The button may be released at a point that no move has reported yet.
                if (message.point != pointer) follow(message.point);
                confirmed = true;
                break;
            } else if (message.number == WM_KEYDOWN) {
                const int key = static_cast<int>(message.wParam);
                // Leaves `confirmed` false, so the window goes back to its start below.
                if (key == VK_ESCAPE) break;
                if (key == VK_RETURN) {
                    confirmed = true;
                    break;
                }
                const int step = GetKeyState(VK_CONTROL) < 0 ? 1 : 8;
                const Point way{key == VK_LEFT    ? -step
                                : key == VK_RIGHT ? step
                                                  : 0,
                                key == VK_UP     ? -step
                                : key == VK_DOWN ? step
                                                 : 0};
                // With the keys the first arrow for each direction chooses the edge.
                if (!moves && !byMouse) {
                    // The edge stays chosen: after a first left arrow the left edge follows the
                    // right arrow too, and the window shrinks again.
                    if (way.x && !edge.x) edge.x = way.x < 0 ? -1 : 1;
                    if (way.y && !edge.y) edge.y = way.y < 0 ? -1 : 1;
                }
                if (way != Point()) {
                    follow(pointer + way);
                    // follow may have held the pointer back at the edge of the room, so the cursor
                    // is set to the corrected place.
                    SetCursorPos(pointer);
                }
            } else if (message.number != WM_KEYUP && message.number != WM_CHAR) {
                MouseLoop::pass(message);
            }
        }
    }
    // Runs after the mouse loop's scope has ended, for Escape and for a loop that ended by itself.
    if (!confirmed && rect != start) put(start);
}

} // namespace platform
