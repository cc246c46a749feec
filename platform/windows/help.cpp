/*
 * Passes calls for help to a provider that some task has registered. The list is shared by all
 * tasks; both functions first drop providers whose task has ended, so none of those is called.
 */
#include "platform/help.h"

#include "platform/machine.h"
#include "platform/tasks.h"

#include <algorithm>
#include <vector>

namespace platform {
namespace {

struct Help {
    std::vector<HelpProvider> providers; // the newest is the last
};

} // namespace

void registerHelp(HelpProvider provider) {
    auto &providers = shared<Help>().providers;
    // A task has one provider at most: a new one replaces its old one.
    std::erase_if(providers, [&](const HelpProvider &old) {
        return old.owner() == provider.owner() || !IsTask(old.owner());
    });
    providers.push_back(std::move(provider));
}

bool WinHelp(const HelpCall &call) {
    if (call.command == HELP_COMMAND) return true;
    auto &providers = shared<Help>().providers;
    std::erase_if(providers, [](const HelpProvider &old) { return !IsTask(old.owner()); });
    if (providers.empty()) return false;
    // A task that shows help itself is asked first, otherwise the newest provider.
    const auto own = std::ranges::find(providers, GetCurrentTask(), &HelpProvider::owner);
    const HelpProvider provider = own == providers.end() ? providers.back() : *own; // it may register another
    return provider(call);
}

} // namespace platform
