// What the parts of the program add to the language of scripts. Each file says its own part at its end.
#include "app/shell/program.h"

namespace app {

extern const Feature bookFeature, cursorFeature, keyFeature, lockFeature, lookFeature, pageFeature,
    menuCommandFeature, savingFeature, screenFeature, scrollBarFeature;

namespace {

constexpr const Feature *all[] = {&bookFeature,   &cursorFeature,   &keyFeature,         &lockFeature,
                                  &lookFeature,   &pageFeature,     &menuCommandFeature, &savingFeature,
                                  &screenFeature, &scrollBarFeature};

} // namespace

extern constinit const std::span<const Feature *const> programFeatures = all;

} // namespace app
