// Memory that linked functions fill in or expect: scripts read and write it by its address.
//
// Only blocks that the system has handed out can be reached, each byte within its own block.
#include "app/runtime/builtin.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"

namespace app {
namespace {

using engine::Value;

// Null, with an error: there is no such memory, or it must not be written.
std::byte *memoryAt(Runtime &runtime, engine::Point pointer, uint16_t offset, size_t size, bool writes) {
    // The selector comes first.
    const platform::FarAddress address(static_cast<uint16_t>(pointer.x),
                                       static_cast<uint16_t>(pointer.y + offset));
    const auto access = writes ? platform::Access::write : platform::Access::read;
    std::byte *const memory = runtime.space->resolve(address, static_cast<uint32_t>(size), access);
    constexpr uint16_t notAPointer = 8311;
    if (!memory) CDBSETPLERR(runtime.call, notAPointer, VALUENEWPOINT(runtime.call, pointer));
    return memory;
}

// Answers the old item; `writes` is set where the call gives a new one.
template<class Item, class Argument>
Argument access(Runtime &runtime, uint16_t writes, uint16_t offset, engine::Point pointer, Argument made) {
    std::byte *const memory = memoryAt(runtime, pointer, offset, sizeof(Item), writes);
    if (!memory) return {};
    const auto old = get<Item>(memory);
    if (writes) put(memory, static_cast<Item>(made));
    return static_cast<Argument>(old);
}

Value accessCharacter(Runtime &runtime, uint16_t writes, uint16_t offset, engine::Point pointer,
                      std::string_view made) {
    std::byte *const memory = memoryAt(runtime, pointer, offset, 1, writes);
    if (!memory) return engine::nullValue;
    const auto old = get<char>(memory);
    if (writes) put(memory, made.empty() ? '\0' : made[0]);
    return VALUENEWSTRING(runtime.call, {&old, old ? 1u : 0u});
}

Value accessText(Runtime &runtime, uint16_t writes, uint16_t offset, engine::Point pointer,
                 std::string_view made) {
    std::byte *const memory = memoryAt(runtime, pointer, offset, writes ? made.size() + 1 : 1, writes);
    if (!memory) return engine::nullValue;
    const Value old =
        VALUENEWSTRING(runtime.call, runtime.space->resolveText(runtime.space->addressOf(memory)));
    if (old && writes) {
        made.copy(reinterpret_cast<char *>(memory), made.size());
        memory[made.size()] = std::byte{0};
    }
    return old;
}

constexpr Binding list[] = {
    {"pointerchar", bind<accessCharacter>},
    {"pointerbyte", bind<access<uint8_t, uint16_t>>},
    {"pointerint", bind<access<int16_t, int16_t>>},
    {"pointerword", bind<access<uint16_t, uint16_t>>},
    {"pointerlong", bind<access<int32_t, int32_t>>},
    {"pointerdword", bind<access<uint32_t, uint32_t>>},
    {"pointerfloat", bind<access<float, double>>},
    {"pointerdouble", bind<access<double, double>>},
    {"pointerpointer", bind<access<platform::FarAddress, platform::FarAddress>>},
    {"pointerstring", bind<accessText>},
};

} // namespace

extern constinit const std::span<const Binding> memoryRoutines = list;

} // namespace app
