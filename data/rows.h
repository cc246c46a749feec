// The rows of a table that is compiled once. Its users know where it begins and ends, but not how many rows
// it has: so a new row builds nobody anew but the table.
#pragma once

#include <cstddef>

namespace data {

template<class Row>
class Rows {
public:
    template<std::size_t size>
    constexpr Rows(const Row (&rows)[size]) : begin_(rows), end_(rows + size) {}

    constexpr const Row *begin() const { return begin_; }
    constexpr const Row *end() const { return end_; }
    constexpr std::size_t size() const { return static_cast<std::size_t>(end_ - begin_); }
    constexpr const Row &operator[](std::size_t index) const { return begin_[index]; }

private:
    const Row *begin_, *end_;
};

} // namespace data
