/*
 * Builds the tables of KERNEL and USER calls that scripts reach with plain words. Functions whose
 * parameters can be made from words are listed as they are. The others are wrapped in a lambda
 * that turns far addresses into texts, points or rectangles and back; its unary plus makes it a
 * function pointer, whose type shows the parameters. The helpers resolve a far address before they
 * touch its bytes, so a bad one reads as zeros and isn't written to. Window offsets and property
 * names are filtered to keep scripts apart from what C++ code stores there.
 */
#include "platform/machine/script_calls.h"

#include "platform/clock.h"
#include "platform/ini.h"
#include "platform/input.h"
#include "platform/memory.h"
#include "platform/messages.h"
#include "platform/metrics.h"
#include "platform/windows.h"

#include <initializer_list>

namespace platform {
namespace {

using Text = std::string_view;

// Keeps a null address apart from an empty text: the first gives nullopt, the second an empty
// view. The profile calls need both, for a key or value that is absent isn't one that is empty.
std::optional<Text> textOrNull(FarAddress address) {
    return address ? std::optional(farSpace().resolveText(address)) : std::nullopt;
}

// Without a key, all keys of the section, each closed with NUL, and one more NUL at the end.
int profileText(Text section, FarAddress key, Text missing, FarAddress buffer, int size, Text file) {
    if (key)
        return storeText(buffer, size,
                         GetPrivateProfileString(section, farSpace().resolveText(key), missing, file));
    std::string keys;
    for (const std::string &name : profileKeys(section, file)) keys += name + '\0';
    // Two bytes are the least that can hold an empty list, and the check keeps size - 2 below from
    // turning negative and then into a huge size_t. The whole buffer must be writable, or nothing
    // is stored.
    if (size < 2 || !farSpace().resolve(buffer, static_cast<uint32_t>(size), Access::write)) return 0;
    // The two bytes held back are for the NUL that closes a name cut short and the NUL that ends
    // the list. With a size of 16, up to 14 bytes of names fit; the single name "key" makes 4 with
    // its own NUL, and 4 is returned, as the final NUL isn't counted.
    keys.resize(std::min<size_t>(keys.size(), size - 2));
    storeText(buffer, size, keys + '\0');
    return static_cast<int>(keys.size());
}

// Points and rectangles are records of 16-bit numbers there.
void storeWords(FarAddress to, std::initializer_list<int> words) {
    // Resolves the whole record at once, so it is written completely or not at all. Each number
    // keeps its low 16 bits, low byte first: 300 (0x012C) becomes 2C 01.
    std::byte *bytes = farSpace().resolve(to, static_cast<uint32_t>(words.size() * 2), Access::write);
    if (!bytes) return;
    for (const int word : words) {
        *bytes++ = static_cast<std::byte>(word);
        *bytes++ = static_cast<std::byte>(word >> 8);
    }
}

void storeRect(FarAddress to, const Rect &rect) {
    storeWords(to, {rect.left, rect.top, rect.right, rect.bottom});
}

// An address without four readable bytes gives the point 0, 0. The cast to int16_t restores the
// sign, so the bytes FF FF are -1 and not 65535, as points left of or above the origin need.
Point pointAt(FarAddress from) {
    const std::byte *bytes = farSpace().resolve(from, 4);
    if (!bytes) return {};
    const auto word = [&](int i) {
        return static_cast<int16_t>(std::to_integer<int>(bytes[i]) | std::to_integer<int>(bytes[i + 1]) << 8);
    };
    return {word(0), word(2)};
}

// A point given by value comes as one 32-bit word and is split in the same way as the value of a
// message.
Point packedPoint(uint32_t point) {
    return MessageValue(point).point();
}

// The extra bytes of windows, and their procedures, hold addresses of C++.
bool isPlainOffset(int offset) {
    // A list of what is allowed, so an offset that isn't named here stays closed to scripts.
    // GetWindowWord has a wider rule of its own: it lets negative offsets through, because the
    // extra bytes of a window start at 0.
    return offset == GWL_STYLE || offset == GWL_EXSTYLE || offset == GWW_ID;
}

// Library code keeps addresses in properties, so those of scripts have names of their own.
std::string scriptName(Text name) {
    // SetProp, GetProp and RemoveProp must all go through this, or a script couldn't find its own
    // properties again. The name "x" is kept as "script x", apart from a library's "x".
    return "script " + std::string(name);
}

} // namespace

std::vector<Entry> kernelCalls() {
    return {{"GlobalAlloc", GlobalAlloc},
            {"GlobalReAlloc", GlobalReAlloc},
            {"GlobalLock", GlobalLock},
            {"GlobalUnlock", GlobalUnlock},
            {"GlobalSize", GlobalSize},
            {"GlobalFree", GlobalFree},
            {"GlobalCompact", GlobalCompact},
            {"GetFreeSpace", GetFreeSpace},
            {"IsBadReadPtr", IsBadReadPtr},
            {"IsBadWritePtr", IsBadWritePtr},
            {"hmemcpy", hmemcpy},
            {"GetProfileString",
             +[](Text section, FarAddress key, Text missing, FarAddress buffer, int size) {
                 // The same as GetPrivateProfileString with the file fixed, so a null key lists
                 // the section here too.
                 return profileText(section, key, missing, buffer, size, "WIN.INI");
             }},
            {"GetPrivateProfileString", profileText},
            {"GetProfileInt",
             +[](Text section, Text key, int16_t missing) { return GetProfileInt(section, key, missing); }},
            {"GetPrivateProfileInt",
             +[](Text section, Text key, int16_t missing, Text file) {
                 return GetPrivateProfileInt(section, key, missing, file);
             }},
            {"WriteProfileString",
             +[](Text section, FarAddress key, FarAddress value) {
                 // Key and value come as addresses and not as Text, because a Text parameter
                 // couldn't tell null from empty.
                 return WriteProfileString(section, textOrNull(key), textOrNull(value));
             }},
            {"WritePrivateProfileString", +[](Text section, FarAddress key, FarAddress value, Text file) {
                 return WritePrivateProfileString(section, textOrNull(key), textOrNull(value), file);
             }}};
}

std::vector<Entry> userCalls() {
    return {
        // clock and timers
        {"GetTickCount", GetTickCount},
        {"SetTimer",
         +[](Window window, unsigned id, unsigned period, FarAddress procedure) {
             // A timer procedure would be an address to call, which a script can't supply, so a
             // call with one gets 0. So does one without a window, as there would be nobody to
             // receive the timer's messages.
             return procedure || !window ? 0 : SetTimer(window, id, period);
         }},
        {"KillTimer", KillTimer},
        // messages
        {"SendMessage", sendFromScript},
        {"PostMessage", postFromScript},
        {"PostQuitMessage", PostQuitMessage},
        {"RegisterWindowMessage", RegisterWindowMessage},
        {"GetMessageExtraInfo", GetMessageExtraInfo},
        // windows
        {"IsWindow", IsWindow},
        {"IsChild", IsChild},
        {"IsWindowVisible", IsWindowVisible},
        {"IsWindowEnabled", IsWindowEnabled},
        {"IsIconic", IsIconic},
        {"IsZoomed", IsZoomed},
        {"ShowWindow", ShowWindow},
        {"CloseWindow", CloseWindow},
        {"DestroyWindow", DestroyWindow},
        {"EnableWindow", EnableWindow},
        {"MoveWindow", MoveWindow},
        {"SetWindowPos", SetWindowPos},
        {"BringWindowToTop", BringWindowToTop},
        {"GetWindowRect", +[](Window window, FarAddress rect) { storeRect(rect, GetWindowRect(window)); }},
        {"GetClientRect", +[](Window window, FarAddress rect) { storeRect(rect, GetClientRect(window)); }},
        {"ClientToScreen",
         +[](Window window, FarAddress point) {
             // The point is read, converted and written back in the same four bytes. With an
             // address that can't be resolved, 0, 0 is converted and the result is dropped.
             const Point moved = ClientToScreen(window, pointAt(point));
             storeWords(point, {moved.x, moved.y});
         }},
        {"ScreenToClient",
         +[](Window window, FarAddress point) {
             const Point moved = ScreenToClient(window, pointAt(point));
             storeWords(point, {moved.x, moved.y});
         }},
        {"GetParent", GetParent},
        {"SetParent", SetParent},
        {"GetWindow", GetWindow},
        {"GetLastActivePopup", GetLastActivePopup},
        {"WindowFromPoint", +[](uint32_t point) { return WindowFromPoint(packedPoint(point)); }},
        {"GetWindowTask", GetWindowTask},
        {"GetWindowLong",
         +[](Window window, int offset) {
             // Other offsets give 0 without asking the window, so a script can't tell them from a
             // value that is 0.
             return isPlainOffset(offset) ? static_cast<uint32_t>(GetWindowLong(window, offset)) : 0;
         }},
        {"SetWindowLong",
         +[](Window window, int offset, uint32_t value) {
             // The same filter as for reading; a refused offset changes nothing and gives 0.
             return isPlainOffset(offset) ? static_cast<uint32_t>(SetWindowLong(window, offset, value)) : 0;
         }},
        {"GetWindowWord",
         +[](Window window, int offset) { return offset < 0 ? GetWindowWord(window, offset) : uint16_t{0}; }},
        {"GetClassName", +[](Window window, FarAddress buffer,
                             int size) { return storeText(buffer, size, GetClassName(window)); }},
        {"SetWindowText", SetWindowText},
        {"GetWindowText", +[](Window window, FarAddress buffer,
                              int size) { return storeText(buffer, size, GetWindowText(window)); }},
        {"GetWindowTextLength", GetWindowTextLength},
        {"SetProp",
         +[](Window window, Text name, uint16_t value) { return SetProp(window, scriptName(name), value); }},
        {"GetProp",
         +[](Window window, Text name) { return static_cast<uint16_t>(GetProp(window, scriptName(name))); }},
        {"RemoveProp",
         +[](Window window, Text name) {
             // The cast cuts the value to the 16 bits that SetProp accepts from a script.
             return static_cast<uint16_t>(RemoveProp(window, scriptName(name)));
         }},
        {"GetActiveWindow", GetActiveWindow},
        {"SetActiveWindow", SetActiveWindow},
        {"GetFocus", GetFocus},
        {"SetFocus", SetFocus},
        {"GetCapture", GetCapture},
        {"SetCapture", SetCapture},
        {"ReleaseCapture", ReleaseCapture},
        {"GetSystemMetrics", GetSystemMetrics},
        {"GetSysColor", GetSysColor},
        {"ShowScrollBar", ShowScrollBar},
        {"SetScrollRange", SetScrollRange},
        {"SetScrollPos", SetScrollPos},
        {"GetScrollPos", GetScrollPos},
        // input, cursor, caret
        {"GetKeyState", GetKeyState},
        {"GetAsyncKeyState", GetAsyncKeyState},
        {"GetCursorPos",
         +[](FarAddress point) {
             storeWords(point, {GetCursorPos().x, GetCursorPos().y});
         }},
        {"SetCursorPos",
         +[](int x, int y) {
             // Scripts give x and y as two words, while the C++ function takes one Point.
             SetCursorPos({x, y});
         }},
        {"SetCursor", SetCursor},
        {"ShowCursor", ShowCursor},
        {"CreateCaret", CreateCaret},
        {"DestroyCaret", DestroyCaret},
        {"SetCaretPos",
         +[](int x, int y) {
             SetCaretPos({x, y});
         }},
        {"ShowCaret", ShowCaret},
        {"HideCaret", HideCaret},
        {"MessageBeep", MessageBeep}};
}

} // namespace platform
