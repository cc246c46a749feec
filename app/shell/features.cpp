// What the parts of the program add to the language of scripts. Each file says its own part at its end.
#include "app/shell/program.h"

namespace app {

extern const Feature aboutFeature, bookFeature, cursorFeature, historyFeature, keyFeature, lockFeature,
    lookFeature, pageFeature, savingFeature, screenFeature, scrollBarFeature, transitionFeature;

namespace {

constexpr const Feature *all[] = {&aboutFeature,  &bookFeature,   &cursorFeature,    &historyFeature,
                                  &keyFeature,    &lockFeature,   &lookFeature,      &pageFeature,
                                  &savingFeature, &screenFeature, &scrollBarFeature, &transitionFeature};

} // namespace

extern constinit const std::span<const Feature *const> programFeatures = all;

} // namespace app
