// A compiled script block that runs or may run: immutable, copied once into a far block of its own, and kept
// for as long as anybody holds a CodePointer to it. Frames of the script heap hold one, so neither a purge of
// caches nor a new script pulls code away from a running handler.
//
// The count is a plain number, because only one task runs at a time.
#pragma once

#include "platform/far_space.h"

#include <cstddef>
#include <memory>
#include <span>
#include <utility>

namespace engine {

class CodePointer;

class CodeImage {
public:
    // What the script machine derives from a block when it has checked it. It goes with the image.
    struct Decoded {
        virtual ~Decoded() = default;
    };

    // Null when no memory is left.
    static CodePointer make(std::span<const std::byte> block);

    platform::FarAddress start() const { return start_; }
    std::span<const std::byte> bytes() const { return bytes_; }

    std::unique_ptr<Decoded> decoded;
    bool isShared = false; // the script of several objects

private:
    friend class CodePointer;
    CodeImage(platform::FarAddress start, std::span<const std::byte> bytes) : start_(start), bytes_(bytes) {}
    ~CodeImage();

    platform::FarAddress start_;
    std::span<const std::byte> bytes_;
    uint32_t users_ = 0;
};

class CodePointer {
public:
    CodePointer() = default;
    CodePointer(CodeImage *image) : image_(image) {
        if (image_) ++image_->users_;
    }
    CodePointer(const CodePointer &other) : CodePointer(other.image_) {}
    CodePointer(CodePointer &&other) noexcept : image_(std::exchange(other.image_, nullptr)) {}
    CodePointer &operator=(CodePointer other) noexcept {
        std::swap(image_, other.image_);
        return *this;
    }
    ~CodePointer() {
        if (image_ && --image_->users_ == 0) drop(image_);
    }

    // For places that keep a plain pointer and count by hand.
    CodeImage *release() { return std::exchange(image_, nullptr); }
    static CodePointer adopt(CodeImage *image) {
        CodePointer pointer;
        pointer.image_ = image;
        return pointer;
    }

    CodeImage *get() const { return image_; }
    CodeImage *operator->() const { return image_; }
    CodeImage &operator*() const { return *image_; }
    explicit operator bool() const { return image_ != nullptr; }

private:
    static void drop(CodeImage *image);

    CodeImage *image_ = nullptr;
};

} // namespace engine
