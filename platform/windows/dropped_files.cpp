/*
 * Turns files dropped by the host into a WM_DROPFILES for the window under the point, and lets
 * that window read them. takeDroppedFiles packs the point and the names into a memory block whose
 * number travels in the message. The receiver reads it with DragQueryFile and DragQueryPoint, then
 * frees it with DragFinish.
 */
#include "platform/dropped_files.h"

#include "platform/files.h"
#include "platform/host.h"
#include "platform/memory.h"
#include "platform/messages.h"
#include "platform/windows/tree.h"

#include <cstring>

namespace platform {
namespace {

// The block: the point, then each name with a NUL behind it.
constexpr size_t headSize = sizeof(Point);

// The innermost window there that accepts files. Windows that cannot be used now accept none.
WindowRecord *receiverAt(Point point) {
    // The search climbs from the innermost window, so a parent receives what its children don't
    // accept.
    WindowRecord *receiver = innermostAt(point);
    while (receiver && !(receiver->extendedStyle & WS_EX_ACCEPTFILES)) receiver = receiver->parent;
    return receiver && isUsable(*receiver) ? receiver : nullptr;
}

} // namespace

void takeDroppedFiles(Point screen, const std::vector<std::string> &hostNames) {
    const WindowRecord *const receiver = receiverAt(screen);
    if (!receiver) return;
    std::string names;
    // Files without a path that programs can use are left out; if none remains, no message is
    // sent.
    for (const std::string &host : hostNames)
        if (const std::string name = fromHostPath(host); !name.empty()) names += name + '\0';
    const Block drop =
        names.empty() ? Block() : GlobalAlloc(GMEM_MOVEABLE | GMEM_DDESHARE, headSize + names.size());
    if (!drop) return;
    // The receiver gets the point relative to its own client area.
    const Point point = screen - receiver->client.topLeft();
    std::memcpy(blockBytes(drop).data(), &point, headSize);
    std::memcpy(blockBytes(drop).data() + headSize, names.data(), names.size());
    // Once posted, the block belongs to the receiver; only a failed post leaves it to be freed
    // here.
    if (!PostMessage(receiver->window, WM_DROPFILES, drop.number())) GlobalFree(drop);
}

void DragAcceptFiles(Window window, bool accept) {
    const uint32_t style = static_cast<uint32_t>(GetWindowLong(window, GWL_EXSTYLE)) & ~WS_EX_ACCEPTFILES;
    SetWindowLong(window, GWL_EXSTYLE, style | (accept ? WS_EX_ACCEPTFILES : 0));
}

std::vector<std::string> DragQueryFile(Block drop) {
    std::vector<std::string> names;
    const std::span<const std::byte> bytes = blockBytes(drop);
    std::string_view rest(reinterpret_cast<const char *>(bytes.data()), bytes.size());
    // A block shorter than the head leaves nothing to read instead of running past its end.
    rest.remove_prefix(std::min(headSize, rest.size()));
    // Each name needs its NUL: "A\0BC\0" gives two names, while text without a NUL at the end is
    // ignored.
    for (size_t end; (end = rest.find('\0')) != rest.npos; rest.remove_prefix(end + 1))
        names.emplace_back(rest.substr(0, end));
    return names;
}

Point DragQueryPoint(Block drop) {
    Point point;
    if (const auto bytes = blockBytes(drop); bytes.size() >= headSize)
        std::memcpy(&point, bytes.data(), headSize);
    return point;
}

void DragFinish(Block drop) {
    GlobalFree(drop);
}

} // namespace platform
