// What has been learned about handlers: which script answers which message. Everybody who keeps such
// knowledge keeps the stamp with it; when that has changed, a search may end elsewhere than before.
#pragma once

#include <cstdint>

namespace engine {

// Scripts, objects or their order have changed.
void HCACHEPURGE();
// Rises with each purge. The address stays the same for as long as the machine.
const uint32_t &handlerStamp();

} // namespace engine
