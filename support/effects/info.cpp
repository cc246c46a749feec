#include "support/effects/info.h"

#include "platform/handle_table.h"
#include "platform/machine.h"

namespace support {

struct EffectTable {
    platform::HandleTable<EffectInfo> all;
};

Effect ZORVQVNFXCREATEINFO() {
    return Effect(platform::shared<EffectTable>().all.add(std::make_unique<EffectInfo>()));
}

void ZORVQVNFXDESTROYINFO(Effect effect) {
    // What plays ends with the record; a timer that still knows the number finds nothing.
    platform::shared<EffectTable>().all.remove(effect.number());
}

EffectInfo *infoOf(Effect effect) {
    return platform::shared<EffectTable>().all.find(effect.number());
}

} // namespace support
