#include "platform/script_messages.h"

#include "platform/common_dialogs.h"
#include "platform/controls.h"
#include "platform/machine.h"
#include "platform/machine/script_calls.h"
#include "platform/text.h"
#include "platform/windows.h"
#include "platform/windows/tree.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

namespace platform {
namespace {

enum class Carries {
    number, // two plain parameters
    text,   // lParam is a text for the receiver
    buffer, // lParam is a buffer of wParam bytes for the answer
    line,   // the same, but its first word holds the size (EM_GETLINE)
    item,   // the same, and the caller knows how long the item's text is
    address // of something that scripts do not have
};

constexpr unsigned setButtonBitmap = 2024; // of buttons with pictures

struct Rule {
    const char *windowClass; // null: any
    unsigned message;
    Carries carries;
};
constexpr Rule rules[] = {{nullptr, WM_SETTEXT, Carries::text},
                          {nullptr, WM_WININICHANGE, Carries::text},
                          {nullptr, WM_GETTEXT, Carries::buffer},
                          {nullptr, WM_CREATE, Carries::address},
                          {nullptr, WM_NCCREATE, Carries::address},
                          {nullptr, WM_NCCALCSIZE, Carries::address},
                          {nullptr, WM_GETMINMAXINFO, Carries::address},
                          {nullptr, WM_WINDOWPOSCHANGING, Carries::address},
                          {nullptr, WM_WINDOWPOSCHANGED, Carries::address},
                          {nullptr, WM_DRAWITEM, Carries::address},
                          {nullptr, WM_MEASUREITEM, Carries::address},
                          {nullptr, WM_DELETEITEM, Carries::address},
                          {nullptr, WM_COMPAREITEM, Carries::address},
                          {nullptr, WM_INITDIALOG, Carries::address},
                          {nullptr, setButtonBitmap, Carries::address},
                          {"EDIT", EM_REPLACESEL, Carries::text},
                          {"EDIT", EM_GETLINE, Carries::line},
                          {"EDIT", EM_GETRECT, Carries::address},
                          {"EDIT", EM_SETRECT, Carries::address},
                          {"EDIT", EM_SETTABSTOPS, Carries::address},
                          {"LISTBOX", LB_ADDSTRING, Carries::text},
                          {"LISTBOX", LB_INSERTSTRING, Carries::text},
                          {"LISTBOX", LB_SELECTSTRING, Carries::text},
                          {"LISTBOX", LB_FINDSTRING, Carries::text},
                          {"LISTBOX", LB_FINDSTRINGEXACT, Carries::text},
                          {"LISTBOX", LB_DIR, Carries::text},
                          {"LISTBOX", LB_GETTEXT, Carries::item},
                          {"LISTBOX", LB_GETSELITEMS, Carries::address},
                          {"LISTBOX", LB_SETTABSTOPS, Carries::address},
                          {"LISTBOX", LB_GETITEMRECT, Carries::address},
                          {"COMBOBOX", CB_ADDSTRING, Carries::text},
                          {"COMBOBOX", CB_INSERTSTRING, Carries::text},
                          {"COMBOBOX", CB_SELECTSTRING, Carries::text},
                          {"COMBOBOX", CB_FINDSTRING, Carries::text},
                          {"COMBOBOX", CB_FINDSTRINGEXACT, Carries::text},
                          {"COMBOBOX", CB_DIR, Carries::text},
                          {"COMBOBOX", CB_GETLBTEXT, Carries::item},
                          {"COMBOBOX", CB_GETDROPPEDCONTROLRECT, Carries::address},
                          {"#32770", WM_CHOOSEFONT_GETLOGFONT, Carries::address}}; // of dialogs
constexpr const char *controlClasses[] = {"BUTTON", "EDIT", "LISTBOX", "COMBOBOX", "STATIC", "SCROLLBAR"};

// Numbers that libraries of ours use among themselves, with addresses in them.
constexpr bool isPrivate(unsigned message) {
    return message == 897 || (message >= 1124 && message <= 1238) || (message >= 8191 && message < 0x4000);
}
constexpr unsigned firstRegistered = 0xC000;
// Receivers of registered messages look at what comes with them, but for the file server. And whoever watches
// messages gets an address with each.
bool isAmongPrograms(unsigned message) {
    constexpr const char *names[] = {"QvnNet IO Message", "QVM_OSPY"};
    return std::ranges::any_of(names,
                               [&](const char *name) { return message == RegisterWindowMessage(name); });
}

struct Questions {
    int open = 0;
    std::vector<Message> news; // that wait for the end
};

// The list of a combo box understands what other lists do.
std::string classOf(Window window) {
    const std::string name = GetClassName(window);
    return lstrcmpi(name, "ComboLBox") == 0 ? "LISTBOX" : name;
}

bool isControl(std::string_view windowClass) {
    return std::ranges::any_of(controlClasses,
                               [&](const char *control) { return lstrcmpi(control, windowClass) == 0; });
}

// In place of texts such a list keeps what its owner alone knows, and that may be addresses.
bool isListWithoutTexts(Window window, std::string_view windowClass) {
    const uint32_t style = static_cast<uint32_t>(GetWindowLong(window, GWL_STYLE));
    if (lstrcmpi(windowClass, "LISTBOX") == 0)
        return style & (LBS_OWNERDRAWFIXED | LBS_OWNERDRAWVARIABLE) && !(style & LBS_HASSTRINGS);
    return lstrcmpi(windowClass, "COMBOBOX") == 0 && style & (CBS_OWNERDRAWFIXED | CBS_OWNERDRAWVARIABLE) &&
           !(style & CBS_HASSTRINGS);
}

Carries whatCarries(Window window, unsigned message, uint32_t lParam) {
    const std::string name = classOf(window);
    for (const Rule &rule : rules)
        if (rule.message == message && (!rule.windowClass || lstrcmpi(rule.windowClass, name) == 0))
            return rule.windowClass && rule.carries == Carries::text && isListWithoutTexts(window, name)
                       ? Carries::address
                       : rule.carries;
    if (message == WM_TIMER && lParam) return Carries::address; // of a callback
    const bool isClosed = message >= firstRegistered ? isAmongPrograms(message) : isPrivate(message);
    return isClosed ? Carries::address : Carries::number;
}

} // namespace

int storeText(FarAddress buffer, int size, std::string_view text) {
    std::byte *bytes =
        size > 0 ? farSpace().resolve(buffer, static_cast<uint32_t>(size), Access::write) : nullptr;
    if (!bytes) return 0;
    const size_t length = std::min<size_t>(text.size(), size - 1);
    std::copy_n(reinterpret_cast<const std::byte *>(text.data()), length, bytes);
    bytes[length] = std::byte{0};
    return static_cast<int>(length);
}

SystemQuestion::SystemQuestion() {
    ++shared<Questions>().open;
}
SystemQuestion::~SystemQuestion() {
    Questions &questions = shared<Questions>();
    if (--questions.open) return;
    for (const Message &each : std::exchange(questions.news, {}))
        postFromScript(each.window, static_cast<uint16_t>(each.number), each.wParam.lo(),
                       static_cast<uint32_t>(each.lParam));
}
bool SystemQuestion::isOpen() {
    return shared<Questions>().open > 0;
}

bool carriesNumbers(Window window, unsigned message, LParam lParam) {
    return !SystemQuestion::isOpen() && whatCarries(window, message, lParam) == Carries::number;
}

bool isForControls(Window window, unsigned message) {
    return message >= WM_USER && message < firstRegistered && isControl(classOf(window));
}

int64_t sendFromScript(Window window, uint16_t message, uint16_t wParam, uint32_t lParam) {
    if (SystemQuestion::isOpen()) return 0;
    if (window == HWND_BROADCAST) { // each understands it in its own way
        for (const Window top : childrenOf(tree().screen)) sendFromScript(top, message, wParam, lParam);
        return 1;
    }
    const FarAddress address(lParam);
    switch (whatCarries(window, message, lParam)) {
    case Carries::number: return SendMessage(window, message, wParam, lParam);
    case Carries::text: {
        const std::string text(farSpace().resolveText(address));
        return SendMessage(window, message, wParam, text.c_str());
    }
    case Carries::buffer: {
        std::string text(wParam + size_t{1}, '\0');
        SendMessage(window, message, wParam, text.data());
        return storeText(address, wParam, text.c_str());
    }
    case Carries::line: {
        const std::byte *size = farSpace().resolve(address, 2);
        if (!size) return 0;
        const unsigned room = std::to_integer<unsigned>(size[0]) | std::to_integer<unsigned>(size[1]) << 8;
        std::string text(room + size_t{3}, '\0');
        std::copy_n(reinterpret_cast<const char *>(size), 2, text.begin());
        const auto length = static_cast<size_t>(
            std::clamp<int64_t>(SendMessage(window, message, wParam, text.data()), 0, room));
        // The line has no NUL behind it.
        std::byte *bytes = farSpace().resolve(address, static_cast<uint32_t>(length), Access::write);
        if (!bytes) return 0;
        std::copy_n(reinterpret_cast<const std::byte *>(text.data()), length, bytes);
        return static_cast<int64_t>(length);
    }
    case Carries::item: {
        const bool isList = message == LB_GETTEXT && lstrcmpi(classOf(window), "LISTBOX") == 0;
        const int64_t length = SendMessage(window, isList ? LB_GETTEXTLEN : CB_GETLBTEXTLEN, wParam);
        if (length < 0 || !farSpace().resolve(address, static_cast<uint32_t>(length + 1), Access::write))
            return LB_ERR;
        std::string text(static_cast<size_t>(length + 1), '\0');
        SendMessage(window, message, wParam, text.data());
        return storeText(address, static_cast<int>(length + 1), text.c_str());
    }
    case Carries::address: break;
    }
    return 0;
}

void tellNews(Window window, uint16_t message, uint16_t wParam, uint32_t lParam) {
    if (SystemQuestion::isOpen())
        shared<Questions>().news.push_back({window, message, wParam, lParam});
    else
        sendFromScript(window, message, wParam, lParam);
}

bool postFromScript(Window window, uint16_t message, uint16_t wParam, uint32_t lParam) {
    if (window == HWND_BROADCAST) {
        for (const Window top : childrenOf(tree().screen)) postFromScript(top, message, wParam, lParam);
        return true;
    }
    return carriesNumbers(window, message, lParam) && PostMessage(window, message, wParam, lParam);
}

} // namespace platform
