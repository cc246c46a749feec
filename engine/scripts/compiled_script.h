// Looking into a compiled script: which handlers it has. The block may come from a damaged book; nothing
// outside of it is read.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

namespace engine {

namespace handlerKind {
inline constexpr uint8_t send = 0, get = 1, set = 2, notifyBefore = 4, notifyAfter = 8;
}

struct HandlerName {
    uint16_t hash = 0; // of name and kind
    uint8_t kind = handlerKind::send;
    std::string_view name;
    uint16_t number = 0; // of a standard message; 0: by its name
};

struct HandlerInScript {
    uint16_t offset = 0; // of the handler's image in the block; 0: there is none
    uint8_t kind = handlerKind::send;
    uint16_t hash = 0;
    std::string_view name;
    uint16_t textStart = 0, textLength = 0; // in the text of the script

    explicit operator bool() const { return offset != 0; }
};

// 0 for a block that this system can run; 121: it is older, and must be compiled again; 3: it is newer, or no
// script at all.
uint8_t scriptStatus(std::span<const std::byte> block);

bool hasNotifyHandlers(std::span<const std::byte> block);
size_t handlerCount(std::span<const std::byte> block);
HandlerInScript handlerAt(std::span<const std::byte> block, size_t index);
HandlerInScript findHandler(std::span<const std::byte> block, const HandlerName &wanted);

} // namespace engine
