// The table behind one family of handles. Looking up is one array access; a number that was freed comes back
// as late as possible, so that a stale handle is noticed instead of naming something new.
#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <utility>
#include <vector>

namespace platform {

template<class T>
class HandleTable {
public:
    // Only numbers from `first` to `last` are given out.
    explicit HandleTable(uint16_t first = 1, uint16_t last = 65535) : last_(last), entries_(first) {}

    // The new number, 0 when all are in use.
    uint16_t add(std::unique_ptr<T> entry) {
        // New numbers first; only then the one that has been free for longest.
        if (entries_.size() <= last_) {
            entries_.push_back(std::move(entry));
            return static_cast<uint16_t>(entries_.size() - 1);
        }
        if (free_.empty()) return 0;
        const uint16_t number = free_.front();
        free_.pop_front();
        entries_[number] = std::move(entry);
        return number;
    }

    T *find(uint16_t number) const { return number < entries_.size() ? entries_[number].get() : nullptr; }

    // Null for a stale number.
    std::unique_ptr<T> remove(uint16_t number) {
        if (!find(number)) return nullptr;
        free_.push_back(number);
        return std::move(entries_[number]);
    }

    // Calls visit(number, entry) in rising order; entries may come and go meanwhile.
    template<class Visit>
    void forEach(Visit visit) const {
        for (size_t number = 0; number < entries_.size(); ++number)
            if (T *entry = entries_[number].get()) visit(static_cast<uint16_t>(number), *entry);
    }

private:
    size_t last_;
    std::vector<std::unique_ptr<T>> entries_;
    std::deque<uint16_t> free_;
};

} // namespace platform
