#include "platform/system.h"

#include "platform/dialogs.h"
#include "platform/host.h"
#include "platform/machine.h"
#include "platform/text.h"

#include <cstdio>

namespace platform {
namespace {

struct SystemFacts {
    int freeResources = 90;
    std::vector<std::string> log;
};

} // namespace

uint32_t GetVersion() {
    return 3 | 10 << 8 | 6 << 24;
}

uint32_t GetWinFlags() {
    constexpr uint32_t protectedMode = 1, enhancedMode = 0x20;
    return protectedMode | enhancedMode;
}

int GetFreeSystemResources(int) {
    return shared<SystemFacts>().freeResources;
}

void setFreeSystemResources(int percent) {
    shared<SystemFacts>().freeResources = percent;
}

void OutputDebugString(std::string_view text) {
    if (machine().options().headless)
        shared<SystemFacts>().log.emplace_back(text);
    else
        std::fprintf(stderr, "%s\n", toUtf8(text).c_str());
}

const std::vector<std::string> &machineLog() {
    return shared<SystemFacts>().log;
}

void FatalAppExit(std::string_view text) {
    OutputDebugString(text);
    if (!isUnseen()) MessageBox({}, text, "Quorvane", MB_ICONSTOP | MB_SYSTEMMODAL);
    endTask(1);
}

} // namespace platform
