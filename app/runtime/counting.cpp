// The plain steps of integers with which loops and page ranges count. They wrap around.
#include "app/runtime/builtin.h"

namespace app {
namespace {

int32_t addLong(int32_t a, int32_t b) {
    return static_cast<int32_t>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b));
}
int32_t decrementLong(int32_t number) {
    return addLong(number, -1);
}
uint16_t subtractInt(uint16_t a, uint16_t b) {
    return a - b;
}
uint16_t incrementInt(uint16_t number) {
    return number + 1;
}

constexpr Binding list[] = {
    bind<builtin::addLong, addLong>,
    bind<builtin::decrementLong, decrementLong>,
    bind<builtin::subtractInt, subtractInt>,
    bind<builtin::incrementInt, incrementInt>,
};

} // namespace

extern constinit const std::span<const Binding> countingRoutines = list;

} // namespace app
