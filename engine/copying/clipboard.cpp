#include "engine/copying/clipboard.h"

#include "engine/clients/clients.h"
#include "engine/status.h"
#include "platform/clipboard.h"
#include "platform/memory.h"

#include <algorithm>

namespace engine {
namespace {

// The window for which the engine works owns what it brings.
platform::Window window() {
    const Context &now = context();
    if (now.instance) return now.instance->window;
    const Instance *const instance = now.thread ? instanceOf(now.thread->instance) : nullptr;
    return instance ? instance->window : platform::Window();
}

class OpenedClipboard {
public:
    OpenedClipboard() : isOpen_(platform::OpenClipboard(window())) {}
    ~OpenedClipboard() {
        if (isOpen_) platform::CloseClipboard();
    }
    OpenedClipboard(const OpenedClipboard &) = delete;
    OpenedClipboard &operator=(const OpenedClipboard &) = delete;
    explicit operator bool() const { return isOpen_; }

private:
    bool isOpen_;
};

// One that can pass to the clipboard; until then it is ours.
class Block {
public:
    explicit Block(std::span<const std::byte> data)
        : block_(platform::GlobalAlloc(platform::GMEM_MOVEABLE | platform::GMEM_DDESHARE, data.size())) {
        if (block_) std::ranges::copy(data, platform::blockBytes(block_).begin());
    }
    ~Block() {
        if (block_) platform::GlobalFree(block_);
    }
    Block(Block &&other) noexcept : block_(std::exchange(other.block_, {})) {}
    Block &operator=(Block &&) = delete;

    explicit operator bool() const { return static_cast<bool>(block_); }
    bool handOver(unsigned format) {
        if (!platform::SetClipboardData(format, block_.number())) return false;
        block_ = {};
        return true;
    }

private:
    platform::Block block_;
};

} // namespace

bool PutOnClipboard(CallRecord &call, std::span<const ClipboardItem> items) {
    std::vector<Block> blocks;
    for (const ClipboardItem &item : items) {
        blocks.emplace_back(item.data);
        if (!blocks.back()) return fail(call, status::noMemory);
    }
    const SavedContext saved;
    const OpenedClipboard clipboard;
    if (!clipboard) return fail(call, status::clipboardNotOpened);
    if (!platform::EmptyClipboard()) return fail(call, status::clipboardNotEmptied);
    for (size_t i = 0; i < items.size(); ++i)
        if (!blocks[i].handOver(items[i].format)) return fail(call, status::clipboardNotOpened);
    return true;
}

std::vector<std::byte> TakeFromClipboard(CallRecord &call, unsigned format) {
    const SavedContext saved;
    const OpenedClipboard clipboard;
    const platform::Block block(clipboard ? platform::GetClipboardData(format) : uint16_t{0});
    const auto bytes = platform::blockBytes(block);
    if (bytes.empty()) call.status = status::clipboardNotOpened;
    return {bytes.begin(), bytes.end()};
}

} // namespace engine
