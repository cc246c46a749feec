/*
 * Lists the calls for memory, texts, the system and ini files that scripts may make, each name
 * with the function behind it. Lambdas fill in fixed arguments, convert numbers or store a text in
 * the caller's buffer. Calls on ini files pass through two guards: a secret value reads as if it
 * were missing, and sections of the system are not written.
 */
#include "platform/callback.h"
#include "platform/files.h"
#include "platform/ini.h"
#include "platform/machine/script_calls.h"
#include "platform/memory.h"
#include "platform/system.h"
#include "platform/window_styles.h"

#include <algorithm>

namespace platform {
namespace {

using Text = std::string_view;

// Keeps a null address apart from an empty text, since both can be passed for a key or a value and
// the ini functions are to see the difference.
std::optional<Text> textOrNull(FarAddress address) {
    return address ? std::optional(farSpace().resolveText(address)) : std::nullopt;
}

// Without a key, all keys of the section, each closed with NUL, and one more NUL at the end.
int profileText(Text section, FarAddress key, Text missing, FarAddress buffer, int size, Text file) {
    // For a secret the caller gets its own default, just as if the key were not there.
    if (key) {
        const Text name = farSpace().resolveText(key);
        return storeText(buffer, size,
                         isSecret(section, name, file)
                             ? std::string(missing)
                             : GetPrivateProfileString(section, name, missing, file));
    }
    // Keys A and BC become A, NUL, B, C, NUL: five characters.
    std::string keys;
    for (const std::string &name : profileKeys(section, file)) keys += name + '\0';
    // Even an empty list needs two bytes, one for each closing NUL. The check also keeps size - 2
    // below from going under zero.
    if (size < 2 || !farSpace().resolve(buffer, static_cast<uint32_t>(size), Access::write)) return 0;
    // Leaves room for the NUL added in the next line and the one that storeText adds. With a size
    // of 6, the five characters of A and BC are cut to four, and with both NULs they fill the
    // buffer exactly.
    keys.resize(std::min<size_t>(keys.size(), size - 2));
    storeText(buffer, size, keys + '\0');
    // The closing NULs beyond the keys are not counted.
    return static_cast<int>(keys.size());
}

// Answers false without touching the file when the section belongs to the system.
bool writeProfile(Text section, FarAddress key, FarAddress value, Text file) {
    return !isOfSystem(section, file) &&
           WritePrivateProfileString(section, textOrNull(key), textOrNull(value), file);
}

// Whatever is copied must fit into the block behind the address, with its NUL.
FarAddress copyText(FarAddress to, Text text) {
    const std::string copy(text); // it may overlap
    // The room is stated as exactly the text and its NUL, so a shorter answer means that the block
    // could not hold it. The caller then gets a null address.
    return storeText(to, static_cast<int>(copy.size()) + 1, copy) == static_cast<int>(copy.size())
               ? to
               : FarAddress();
}

} // namespace

std::vector<Entry> kernelCalls() {
    return {
        // memory
        {"GlobalAlloc", GlobalAlloc},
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
        // texts
        {"lstrcpy", copyText},
        {"lstrcat",
         +[](FarAddress to, Text text) {
             // The joined text is built apart from far memory, because the target is also the
             // first source. copyText then writes it from the start, so the old part is written
             // once more.
             return copyText(to, std::string(farSpace().resolveText(to)) + std::string(text));
         }},
        {"lstrlen", +[](Text text) { return static_cast<uint16_t>(text.size()); }},
        // the system, its programs and files
        {"GetVersion", GetVersion},
        {"GetWinFlags", GetWinFlags},
        {"GetCurrentTask", GetCurrentTask},
        {"GetModuleHandle", GetModuleHandle},
        {"GetModuleUsage", GetModuleUsage},
        {"GetModuleFileName", +[](Module module, FarAddress buffer,
                                  int size) { return storeText(buffer, size, GetModuleFileName(module)); }},
        {"WinExec",
         +[](Text commandLine, int show) {
             return WinExec(commandLine, show == SW_HIDE ? SW_SHOWNORMAL : show); // nobody could close it
         }},
        {"GetDriveType", +[](int number) { return GetDriveType(static_cast<unsigned>(number)); }},
        {"GetWindowsDirectory",
         +[](FarAddress buffer, int size) { return storeText(buffer, size, GetWindowsDirectory()); }},
        {"GetSystemDirectory",
         +[](FarAddress buffer, int size) { return storeText(buffer, size, GetSystemDirectory()); }},
        // ini files
        {"GetProfileString",
         +[](Text section, FarAddress key, Text missing, FarAddress buffer, int size) {
             // The same path as for private files, so listing the keys and hiding secrets work
             // here, too.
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
             // WIN.INI goes through the same refusal of system sections.
             return writeProfile(section, key, value, "WIN.INI");
         }},
        {"WritePrivateProfileString", writeProfile},
    };
}

} // namespace platform
