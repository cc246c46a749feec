// Bytes that nobody may touch for now: freed memory, room that a block has not grown into yet. In a sanitizer
// build whoever touches them is reported at once; in any other build these calls are nothing.
#pragma once

#include <cstddef>

#if __has_include(<sanitizer/asan_interface.h>)
#    include <sanitizer/asan_interface.h> // its macros do nothing in an ordinary build
#else
#    define ASAN_POISON_MEMORY_REGION(address, size) (static_cast<void>(address), static_cast<void>(size))
#    define ASAN_UNPOISON_MEMORY_REGION(address, size) (static_cast<void>(address), static_cast<void>(size))
#endif

namespace platform {

inline void forbidBytes(const void *address, size_t size) {
    ASAN_POISON_MEMORY_REGION(address, size);
}
inline void allowBytes(const void *address, size_t size) {
    ASAN_UNPOISON_MEMORY_REGION(address, size);
}

} // namespace platform
