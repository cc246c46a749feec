// The far space: 4 GiB of addresses, cut into 65,536 selectors of 64 KB, in which lives whatever scripts,
// files or messages name by 32 bits: global blocks, loaded segments of books, script heaps, the evaluation
// stack, code. Everything else is ordinary C++ memory.
//
// A far address is an offset into the region: selector in the high word, offset in the low one. Selector 0 is
// never mapped, so 0 is null and an address below 65,536 is always some handle instead. What lies here never
// moves.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

namespace platform {

struct FarAddress {
    uint32_t value = 0;

    constexpr FarAddress() = default;
    constexpr explicit FarAddress(uint32_t address) : value(address) {}
    constexpr FarAddress(uint16_t selector, uint16_t offset) : value(uint32_t{selector} << 16 | offset) {}

    constexpr uint16_t selector() const { return static_cast<uint16_t>(value >> 16); }
    constexpr uint16_t offset() const { return static_cast<uint16_t>(value); }
    constexpr explicit operator bool() const { return value != 0; }
    friend constexpr auto operator<=>(FarAddress, FarAddress) = default;
    friend constexpr FarAddress operator+(FarAddress a, uint32_t n) { return FarAddress(a.value + n); }
};

inline constexpr uint32_t selectorSize = 0x10000;

enum class SelectorKind : uint8_t { free, block, segment, heap, stack, code, resource };
enum class Access : uint8_t { read, write };

class FarSpace {
public:
    FarSpace(); // throws std::runtime_error with one clear sentence when the region cannot be reserved
    ~FarSpace();
    FarSpace(const FarSpace &) = delete;
    FarSpace &operator=(const FarSpace &) = delete;

    // Takes consecutive selectors: enough for `size` bytes, and for `capacity` bytes when it must be able to
    // grow up to there. The bytes read as zero. Null when the space or the host's memory is used up.
    FarAddress allocate(SelectorKind kind, uint64_t size, uint64_t capacity = 0);
    // Changes the size in place; added bytes read as zero. Beyond the capacity it works only while the
    // selectors behind the block are free. False: nothing changed.
    bool resize(FarAddress start, uint64_t size);
    void setAccess(FarAddress start, Access highest);
    void release(FarAddress start);

    // Facts about the block that holds an address; 0 and `free` where there is none.
    SelectorKind kind(FarAddress address) const;
    uint64_t size(FarAddress address) const;
    FarAddress start(FarAddress address) const;

    // The way from an address that came from a script, a file or a message to a pointer: null unless all
    // `length` bytes lie within one block that allows the access.
    std::byte *resolve(FarAddress address, uint32_t length, Access access = Access::read) const {
        const uint32_t *limits = access == Access::read ? readable_ : writable_;
        const uint64_t end = uint64_t{address.offset()} + length;
        return end <= limits[address.selector()] ? base_ + address.value : nullptr;
    }
    // The characters from an address up to a NUL, or up to the end of its block. Null view: no such address.
    std::string_view resolveText(FarAddress address) const;

    // For addresses that their owner itself allocated and still holds.
    std::byte *pointer(FarAddress address) const { return base_ + address.value; }
    FarAddress addressOf(const void *pointer) const {
        return FarAddress(static_cast<uint32_t>(static_cast<const std::byte *>(pointer) - base_));
    }
    bool contains(const void *pointer) const {
        return static_cast<uint64_t>(static_cast<const std::byte *>(pointer) - base_) < uint64_t{1} << 32;
    }

    uint64_t freeBytes() const;
    uint64_t largestFree() const;
    // All blocks together take at most this much of the host's memory (default: half of it).
    void setLimit(uint64_t bytes);

private:
    struct Tables;
    std::byte *base_;
    // Bytes from the start of each selector to the end of its block: size and access in one comparison.
    uint32_t *readable_;
    uint32_t *writable_;
    Tables *tables_;
};

// The far space of the running task's machine. Fetch it once in hot code.
FarSpace &farSpace();

} // namespace platform
