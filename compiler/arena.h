// Memory of one compile: taken piece by piece, given back as a whole.
//
// What is made here is never destroyed, only forgotten, so it must not own anything. reset() keeps the first
// block, which makes the next handler of a script free of allocations.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <new>
#include <type_traits>
#include <vector>

namespace compiler {

class Arena {
public:
    template<class T>
    T *make() {
        static_assert(std::is_trivially_destructible_v<T>, "what an arena forgets is never destroyed");
        T *object = new (allocate(sizeof(T), alignof(T))) T{};
        if constexpr (requires { T::KIND; }) object->kind = T::KIND; // nodes of the syntax tree
        return object;
    }

    void *allocate(size_t size, size_t alignment) {
        const auto start = (position + alignment - 1) & ~(alignment - 1);
        if (start + size > limit) return allocateBlock(size);
        position = start + size;
        return reinterpret_cast<void *>(start);
    }

    // Forgets everything that was made.
    void reset() {
        if (blocks.size() > 1) blocks.resize(1);
        if (!blocks.empty()) open(blocks.front().get(), BLOCK_SIZE);
    }

private:
    static constexpr size_t BLOCK_SIZE = 16 * 1024;

    void *allocateBlock(size_t size) {
        const size_t wanted = blocks.empty() || size <= BLOCK_SIZE ? std::max(size, BLOCK_SIZE) : size;
        blocks.push_back(std::make_unique_for_overwrite<std::byte[]>(wanted));
        open(blocks.back().get(), wanted);
        position += size;
        return blocks.back().get();
    }

    void open(std::byte *block, size_t size) {
        position = reinterpret_cast<uintptr_t>(block);
        limit = position + size;
    }

    uintptr_t position = 0, limit = 0;
    std::vector<std::unique_ptr<std::byte[]>> blocks;
};

} // namespace compiler
