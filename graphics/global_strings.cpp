// Named texts that all programs share, for as long as the machine runs. A book leaves them behind for the
// next one.
#include "graphics/replies.h"
#include "platform/machine.h"
#include "platform/text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <string>

namespace graphics {
namespace {

constexpr uint16_t invalidName = 12008, notSet = 12009, unknownName = 12010;
constexpr size_t longestName = 32;

struct Variable {
    std::string name, value; // no name: the place is free
    bool isUsed() const { return !name.empty(); }
};
struct GlobalStrings {
    std::array<Variable, 64> places; // a new one takes the first that is free
};

std::array<Variable, 64> &places() {
    return platform::shared<GlobalStrings>().places;
}

bool isBlank(char character) {
    return static_cast<unsigned char>(character) <= ' ';
}

// As it is kept; empty when no variable can be called so.
std::string nameFrom(std::string_view text) {
    text.remove_prefix(static_cast<size_t>(std::ranges::find_if_not(text, isBlank) - text.begin()));
    const bool isValid = !text.empty() && text.size() <= longestName &&
                         platform::IsCharAlpha(static_cast<unsigned char>(text[0])) &&
                         std::ranges::none_of(text, isBlank);
    return isValid ? platform::AnsiUpper(text) : "";
}

Variable *find(const std::string &name) {
    const auto found = std::ranges::find(places(), name, &Variable::name);
    return found == places().end() ? nullptr : &*found;
}

Reply text(std::string_view text) {
    return reply(text, 1);
}

Reply SETGLOBALVAR(std::string_view givenName, std::string_view value) {
    const std::string name = nameFrom(givenName);
    if (name.empty()) return failure(invalidName);
    Variable *const known = find(name);
    if (value.empty()) {
        if (known) *known = {};
        return text("0");
    }
    if (platform::lstrcmpi(value, "unbound") == 0) return failure(notSet);
    Variable *const place = known ? known : find("");
    if (!place) return failure(notSet);
    *place = {name, std::string(value)};
    return text(known ? "2" : "1");
}

// "#2" asks for the name of the second one, no name for all names.
Reply GETGLOBALVAR(std::string_view name) {
    if (!name.data()) return failure(invalidName);
    if (name.empty()) {
        std::string names;
        for (const Variable &variable : places())
            if (variable.isUsed()) names += (names.empty() ? "" : ",") + variable.name;
        return text(names);
    }
    if (name[0] == '#') {
        size_t number = 0;
        const char *const end = name.data() + name.size();
        if (std::from_chars(name.data() + 1, end, number).ptr != end) return failure(unknownName);
        for (const Variable &variable : places())
            if (variable.isUsed() && --number == 0) return text(variable.name);
        return failure(unknownName);
    }
    const std::string kept = nameFrom(name);
    const Variable *const variable = kept.empty() ? nullptr : find(kept);
    return variable ? text(variable->value) : failure(unknownName);
}

int CLEARALLGLOBALVARS() {
    places() = {};
    return 0;
}

int GLOBALVARCOUNT() {
    return static_cast<int>(std::ranges::count_if(places(), &Variable::isUsed));
}

} // namespace

std::vector<platform::Entry> globalStringEntries() {
    return {{"SETGLOBALVAR", SETGLOBALVAR},
            {"GETGLOBALVAR", GETGLOBALVAR},
            {"CLEARALLGLOBALVARS", CLEARALLGLOBALVARS},
            {"GLOBALVARCOUNT", GLOBALVARCOUNT}};
}

} // namespace graphics
