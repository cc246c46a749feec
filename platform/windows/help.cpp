#include "platform/help.h"

#include "platform/machine.h"

namespace platform {
namespace {

struct Help {
    HelpProvider provider;
};

} // namespace

void registerHelp(HelpProvider provider) {
    shared<Help>().provider = std::move(provider);
}

bool WinHelp(const HelpRequest &request) {
    if (request.command == HELP_COMMAND) return true;
    const HelpProvider provider = shared<Help>().provider; // it may register another one
    return provider(request);
}

} // namespace platform
