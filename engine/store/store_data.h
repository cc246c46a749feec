// What the store keeps for a machine.
#pragma once

#include "engine/store/open_book.h"
#include "engine/store/segments.h"
#include "platform/handle_table.h"
#include "platform/machine.h"

#include <memory>
#include <source_location>

namespace engine {

struct StoreData {
    platform::HandleTable<OpenBook> books;
    Segments segments;
    std::unique_ptr<Compactor> compactor;
    bool initialised = false;
    char fullDrive = 0; // of the last write that found no room
    struct {
        StoreFile book;
        uint16_t segment = 0;
    } full; // that had no room for a record last
};

inline StoreData &storeData() {
    return platform::shared<StoreData>();
}

// Fails where only a fault of the engine itself can have led, and reports it.
bool fault(CallRecord &call, uint8_t status, std::source_location place = std::source_location::current());

// How each call on a book begins: clears the status, finds the book. Null for a stale number.
OpenBook *bookOf(CallRecord &call, StoreFile file);

} // namespace engine
