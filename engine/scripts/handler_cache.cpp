/*
 * Keeps one stamp and a set of usage counters in state that the whole machine shares. A purge
 * raises the stamp, which outdates answers that were stored with an older one; the two reporting
 * calls only count.
 */
#include "engine/scripts/handler_cache.h"

#include "platform/machine.h"

namespace engine {
namespace {

struct HandlerCache {
    uint32_t stamp = 1;
    HandlerCounters counters;
};

} // namespace

void HCACHEPURGE() {
    HandlerCache &cache = platform::shared<HandlerCache>();
    ++cache.stamp;
    ++cache.counters.purges;
    // Answers from before the purge no longer count as known, while the other counters run on.
    cache.counters.known = 0;
}
const uint32_t &handlerStamp() {
    return platform::shared<HandlerCache>().stamp;
}

void countSparedSearch(bool hasHandler) {
    HandlerCounters &counters = platform::shared<HandlerCache>().counters;
    ++(hasHandler ? counters.found : counters.foundNone);
}
void countLearnedAnswer(bool hasHandler) {
    HandlerCounters &counters = platform::shared<HandlerCache>().counters;
    ++(hasHandler ? counters.kept : counters.keptNone);
    ++counters.known;
}
const HandlerCounters &handlerCounters() {
    return platform::shared<HandlerCache>().counters;
}

} // namespace engine
