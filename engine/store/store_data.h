// What the store keeps for a machine.
#pragma once

#include "engine/store/open_book.h"
#include "engine/store/segments.h"
#include "platform/handle_table.h"
#include "platform/machine.h"

#include <memory>

namespace engine {

struct StoreData {
    platform::HandleTable<OpenBook> books;
    Segments segments;
    std::unique_ptr<Compactor> compactor;
    bool initialised = false;
    char fullDrive = 0; // of the last write that found no room
};

inline StoreData &storeData() {
    return platform::shared<StoreData>();
}

// How each call on a book begins: clears the status, finds the book. Null for a stale number.
OpenBook *bookOf(CallRecord &call, StoreFile file);

} // namespace engine
