#include "engine/display/damage.h"

namespace engine {

// Nothing is shown yet, so there is nowhere to paint.
void DamageObjectExtent(data::PageObject &) {}
void DamageObject(data::PageObject &, uint8_t) {}
void DamageChangedObject(data::PageObject &, uint8_t) {}

} // namespace engine
