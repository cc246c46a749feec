// The way from a reference to its record, for the engine itself.
#pragma once

#include "engine/books/book_file.h"
#include "engine/books/layers.h"

#include <optional>

namespace engine {

// Where a reference leads. The record stays in memory and in its place for as long as the target lives, and
// its book stays open.
class Target {
public:
    // Empty with a status: 66 the object is gone, 9 it is no reference.
    Target(CallRecord &call, Value reference);
    Target(const Target &) = delete;
    Target &operator=(const Target &) = delete;

    explicit operator bool() const { return record() != nullptr; }
    std::byte *record() const { return record_; }
    BookFile &book() const { return *book_; }
    // The page or background; for a record field of a page that page, although the field lies on its
    // background. Null for books and viewers.
    Layer *layer() const { return layer_.get(); }

private:
    BookFile *book_ = nullptr;
    std::optional<BookUse> use_;
    LayerPointer layer_;
    Locked<> viewers_; // the list, for a viewer
    std::byte *record_ = nullptr;
    std::optional<KeepInMemory> atWork_;
};

} // namespace engine
