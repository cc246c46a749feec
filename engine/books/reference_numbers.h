// The numbers that references carry. They come back, as late as possible, when nobody refers to the object
// any more.
//
// Caches know what they have learned about an object by its reference, without counting that, until the
// handler stamp changes (engine/scripts/handler_cache.h). So it changes before a number gets a new meaning
// that has had another one under the same stamp.
#pragma once

#include "platform/handle_table.h"

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

namespace engine {

class FreedNumbers {
public:
    void add(uint16_t number);
    void takeBack(uint16_t number);

private:
    std::vector<uint32_t> stamps_; // under which each was in use last; 0: never
};

template<class T>
class ReferenceNumbers {
public:
    // As those of a HandleTable.
    uint16_t add(std::unique_ptr<T> entry) {
        const uint16_t number = table_.add(std::move(entry));
        freed_.takeBack(number);
        return number;
    }
    std::unique_ptr<T> remove(uint16_t number) {
        freed_.add(number);
        return table_.remove(number);
    }
    T *find(uint16_t number) const { return table_.find(number); }
    template<class Visit>
    void forEach(Visit visit) const {
        table_.forEach(visit);
    }

private:
    platform::HandleTable<T> table_{1, 32767}; // references carry twice the number
    FreedNumbers freed_;
};

} // namespace engine
