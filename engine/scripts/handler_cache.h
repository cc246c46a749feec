// What has been learned about handlers: which script answers which message. Everybody who keeps such
// knowledge keeps the stamp with it; when that has changed, a search may end elsewhere than before.
#pragma once

#include <cstdint>

namespace engine {

// Scripts, objects or their order have changed.
void HCACHEPURGE();
// Rises with each purge. The address stays the same for as long as the machine.
const uint32_t &handlerStamp();

// What such knowledge has been good for, over all programs. Whoever keeps it reports here.
struct HandlerCounters {
    uint32_t found = 0,
             foundNone = 0;          // searches that were spared: a handler was known, or that there is none
    uint32_t kept = 0, keptNone = 0; // answers learned, of both sorts
    uint32_t known = 0;              // answers learned since the last purge
    uint32_t purges = 0;
};
void countSparedSearch(bool hasHandler);
void countLearnedAnswer(bool hasHandler);
const HandlerCounters &handlerCounters();

} // namespace engine
