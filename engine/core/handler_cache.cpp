/*
 * Keeps one counter in the storage that the machine shares; a purge only counts, and clears
 * nothing itself.
 */
#include "engine/core/handler_cache.h"

#include "platform/machine.h"

namespace engine {
namespace {

struct HandlerStamp {
    uint32_t value = 1;
};

} // namespace

void HCACHEPURGE() {
    ++platform::shared<HandlerStamp>().value;
}
const uint32_t &handlerStamp() {
    return platform::shared<HandlerStamp>().value;
}

} // namespace engine
