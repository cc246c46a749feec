// What the parts of the program add to the language of scripts. Each file says its own part at its end.
#include "app/shell/program.h"

namespace app {

// One line for each, so that many can add to them.
// clang-format off
extern const Feature
    aboutFeature,
    bookFeature,
    conversationFeature,
    cursorFeature,
    dragFeature,
    extensionFeature,
    findFeature,
    graphicImportFeature,
    helpFeature,
    historyFeature,
    hotwordFeature,
    keyFeature,
    lockFeature,
    lookFeature,
    menuFeature,
    oleFeature,
    pageFeature,
    pastingFeature,
    printCommandFeature,
    printerFeature,
    resourceFeature,
    savingFeature,
    screenFeature,
    scrollBarFeature,
    spoolerFeature,
    statusBarFeature,
    storedImageFeature,
    textExchangeFeature,
    textLookFeature,
    transitionFeature,
    windowMessageFeature;

namespace {

constexpr const Feature *all[] = {
    &aboutFeature,
    &bookFeature,
    &conversationFeature,
    &cursorFeature,
    &dragFeature,
    &extensionFeature,
    &findFeature,
    &graphicImportFeature,
    &helpFeature,
    &historyFeature,
    &hotwordFeature,
    &keyFeature,
    &lockFeature,
    &lookFeature,
    &menuFeature,
    &oleFeature,
    &pageFeature,
    &pastingFeature,
    &printCommandFeature,
    &printerFeature,
    &resourceFeature,
    &savingFeature,
    &screenFeature,
    &scrollBarFeature,
    &spoolerFeature,
    &statusBarFeature,
    &storedImageFeature,
    &textExchangeFeature,
    &textLookFeature,
    &transitionFeature,
    &windowMessageFeature,
};
// clang-format on

} // namespace

extern constinit const std::span<const Feature *const> programFeatures = all;

} // namespace app
