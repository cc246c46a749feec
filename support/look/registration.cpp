#include "support/look/registration.h"

#include "platform/hooks.h"
#include "platform/machine.h"
#include "platform/tasks.h"
#include "platform/windows.h"
#include "support/look/dialogs.h"

#include <optional>

namespace support {

using namespace platform;

namespace {

struct NuiAppEntry {
    Module application;
    Task task;
    Hook hook; // 0: paused, or never wanted
    NuiAppInfo info;
    std::optional<NuiColorScheme> scheme;
    Window newDialog; // waits for its first control
};

struct Applications {
    static constexpr size_t most = 50;
    std::vector<NuiAppEntry> all;
};

template<class Kind>
NuiAppEntry *find(Kind NuiAppEntry::*key, Kind value) {
    auto &all = shared<Applications>().all;
    const auto found = std::ranges::find(all, value, key);
    return found == all.end() ? nullptr : &*found;
}

NuiAppEntry *findApplication(Module application) {
    return find(&NuiAppEntry::application, application);
}

// A dialog has its procedure only after it was made, so it gets the look with the next event: when its first
// control is made.
// A task may have several applications, and so several hooks.
LResult ZORVCTL3DHOOK(Module application, int code, WParam wParam, LParam lParam) {
    NuiAppEntry *entry = findApplication(application);
    if (!entry) return 0;
    const Hook hook = entry->hook;
    const Window window(wParam.lo());
    if (code == HCBT_CREATEWND && GetClassWord(window, GCW_ATOM) == DIALOG_CLASS)
        entry->newDialog = window;
    else if (const Window dialog = std::exchange(entry->newDialog, {}); IsWindow(dialog) && hasShades())
        giveLook(dialog);
    return CallNextHookEx(hook, code, wParam, lParam);
}

bool install(NuiAppEntry &entry) {
    entry.newDialog = {};
    const auto procedure = [application = entry.application](int code, WParam wParam, LParam lParam) {
        return ZORVCTL3DHOOK(application, code, wParam, lParam);
    };
    entry.hook = SetWindowsHookEx(WH_CBT, procedure, {}, GetCurrentTask());
    return bool(entry.hook);
}

bool setFlat(Module application, bool isFlat) {
    NuiAppEntry *entry = findApplication(application);
    if (!entry) return false;
    entry->info.classes = (entry->info.classes & ~lookClass::isFlat) | (isFlat ? lookClass::isFlat : 0);
    return true;
}

} // namespace

bool ZORVCTLREGISTERNUIAPP(Module application, const NuiAppInfo *info) {
    auto &all = shared<Applications>().all;
    if (all.size() >= Applications::most || !application || findApplication(application)) return false;
    NuiAppEntry entry{.application = application, .task = GetCurrentTask()};
    if (info && info->size == NuiAppInfo::usualSize) {
        entry.info = *info;
        entry.info.classes &= ~lookClass::isFlat;
        if (info->scheme) entry.scheme = *info->scheme;
    }
    if (!(entry.info.options & lookOption::withoutHook) && !install(entry)) return false;
    all.push_back(std::move(entry));
    atTaskEnd([task = GetCurrentTask()] { // whoever ends without a word makes room for others
        std::erase_if(shared<Applications>().all, [&](const NuiAppEntry &each) { return each.task == task; });
    });
    return true;
}

bool ZORVCTLUNREGISTERNUIAPP(Module application) {
    if (!ZORVCTLPAUSE(application)) return false;
    std::erase_if(shared<Applications>().all,
                  [&](const NuiAppEntry &each) { return each.application == application; });
    return true;
}

bool ZORVCTLPAUSE(Module application) {
    NuiAppEntry *entry = findApplication(application);
    if (!entry) return false;
    UnhookWindowsHookEx(std::exchange(entry->hook, {}));
    return true;
}

bool ZORVCTLRESUME(Module application) {
    NuiAppEntry *entry = findApplication(application);
    return entry && (entry->hook || install(*entry));
}

bool ZORVCTLPAUSED(Module application) {
    const NuiAppEntry *entry = findApplication(application);
    return entry && !entry->hook;
}

bool ZORVCTLISAPPREGISTERED(Module application) {
    return findApplication(application);
}

bool ZORVCTLDISABLEDIALOGBEVEL(Module application) {
    return setFlat(application, true);
}

bool ZORVCTLENABLEDIALOGBEVEL(Module application) {
    return setFlat(application, false);
}

bool ZORVCTLSETPROPERTY(const NuiColorScheme *scheme) {
    NuiAppEntry *entry = find(&NuiAppEntry::task, GetCurrentTask());
    if (!entry) return false;
    entry->scheme.reset();
    if (scheme) entry->scheme = *scheme;
    SendMessage(HWND_BROADCAST, colourChangeMessage());
    return true;
}

bool ZORVCTLGETPROPERTY(NuiColorScheme &scheme) {
    const NuiAppEntry *entry = find(&NuiAppEntry::task, GetCurrentTask());
    scheme = entry && entry->scheme ? *entry->scheme : usualScheme();
    return true;
}

bool ZORVCTLGETPROPERTY(ZorvCtlDialogData &look) {
    const NuiAppEntry *entry = find(&NuiAppEntry::task, GetCurrentTask());
    const uint32_t options = entry ? entry->info.options : 0;
    look.colours = dialogColours(entry && entry->scheme ? &*entry->scheme : nullptr,
                                 options & lookOption::prefersSystem);
    look.frameIsUpper = options & lookOption::frameIsUpper;
    return true;
}

const NuiAppInfo *GETREGISTRATIONDATA(Window window) {
    NuiAppEntry *entry = find(&NuiAppEntry::task, GetWindowTask(window));
    if (!entry) return nullptr;
    entry->info.scheme = entry->scheme ? &*entry->scheme : nullptr;
    return &entry->info;
}

bool ZORVCTLINIT(Module) {
    ZORVCTLREADCLASSINFO(); // without a name the usual colours remain
    return true;
}

void ZORVCTLEXIT() {
    for (const NuiAppEntry &entry : shared<Applications>().all) UnhookWindowsHookEx(entry.hook);
    shared<Applications>().all.clear();
    forgetClassInfo();
}

} // namespace support
