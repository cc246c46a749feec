// Tables of names that a program learns while it runs, letter case ignored: linked functions, variables. The
// names that the system knows from the start are found with data::findSymbol.
#pragma once

#include "data/lookup.h"
#include "platform/text.h"

#include <string>
#include <string_view>
#include <unordered_map>

namespace utilities {

struct NameHash {
    using is_transparent = void;
    size_t operator()(std::string_view name) const { return data::nameHash(name); }
};
struct SameName {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const { return platform::lstrcmpi(a, b) == 0; }
};

template<class What>
using NameTable = std::unordered_map<std::string, What, NameHash, SameName>;

} // namespace utilities
