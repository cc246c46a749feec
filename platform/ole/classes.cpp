/*
 * Answers from the registration database which classes have a server, what they are called, and
 * which files and verbs go with them. Its top keys are taken as extensions when they begin with a
 * dot, else as class names; a class counts as served once its editing key names a server. Nothing
 * is kept here between calls.
 */
#include "platform/ole_classes.h"

#include "platform/registry.h"
#include "platform/text.h"

#include <algorithm>

namespace platform {
namespace {

constexpr std::string_view editing = "\\protocol\\StdFileEditing";

bool isExtension(std::string_view key) {
    return key.starts_with('.');
}
bool isServed(const std::string &className) {
    return !className.empty() && RegQueryValue(className + std::string(editing) + "\\server").has_value();
}

} // namespace

std::vector<OleClass> servedOleClasses() {
    std::vector<OleClass> classes;
    for (const std::string &key : RegEnumKey())
        if (!isExtension(key) && isServed(key)) classes.push_back({key, oleTitleOf(key)});
    return classes;
}

// Keys win over titles: titles are tried only when no key fits. Case doesn't matter, and the
// result is the key as the database spells it.
std::string oleClassNamed(std::string_view nameOrTitle) {
    if (nameOrTitle.empty() || isExtension(nameOrTitle)) return {};
    const std::vector<std::string> keys = RegEnumKey();
    const auto isMeant = [&](auto textOf) {
        return [=](const std::string &key) {
            return !isExtension(key) && lstrcmpi(textOf(key), nameOrTitle) == 0;
        };
    };
    auto found = std::ranges::find_if(keys, isMeant([](const std::string &key) { return key; }));
    if (found == keys.end()) found = std::ranges::find_if(keys, isMeant(oleTitleOf));
    return found == keys.end() ? std::string() : *found;
}

std::string oleTitleOf(std::string_view className) {
    std::string title = RegQueryValue(className).value_or(std::string());
    return title.empty() ? std::string(className) : title;
}

std::string oleClassOfFile(std::string_view file) {
    // Only the part behind the last separator is searched for a dot, so `C:\A.B\README` has no
    // extension. Without a separator, npos + 1 is 0 and the whole text is the name.
    const std::string_view name = file.substr(file.find_last_of("\\/:") + 1);
    const size_t dot = name.rfind('.');
    if (dot == name.npos) return {};
    const std::string className = RegQueryValue(name.substr(dot)).value_or(std::string());
    return isServed(className) ? className : std::string();
}

// Verbs count from 0 without gaps: with 0, 1 and 3 in the database, the loop ends at 2 and two are
// returned.
std::vector<std::string> oleVerbs(std::string_view nameOrTitle) {
    const std::string verbs = oleClassNamed(nameOrTitle) + std::string(editing) + "\\verb\\";
    std::vector<std::string> found;
    while (const auto verb = RegQueryValue(verbs + std::to_string(found.size()))) found.push_back(*verb);
    return found;
}

std::string withoutAmpersands(std::string text) {
    std::erase(text, '&');
    return text;
}

std::vector<OleFileType> oleFileTypes() {
    std::vector<OleFileType> types;
    for (const std::string &key : RegEnumKey()) {
        const std::string className = isExtension(key) ? RegQueryValue(key).value_or("") : std::string();
        if (isServed(className)) types.push_back({oleTitleOf(className) + " (*" + key + ')', key});
    }
    return types;
}

} // namespace platform
