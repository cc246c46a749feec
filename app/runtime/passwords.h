// Passwords of books. A book keeps them scrambled, and scripts hand them on in that form; clear texts live
// only while a dialog is open. The key is the setting `passwordKey`: every copy of the program that shall
// read the same books must have the same one.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace app {

struct Runtime;

constexpr size_t longestPassword = 32;
// What a password can consist of: letters, and whatever comes behind them in the set of characters.
std::string passwordCharacters(std::string_view typed);

std::string ScramblePassword(std::string_view clear);
std::string UnscramblePassword(std::string_view scrambled);

// Asks the user for one, in a dialog that shows none of it. It comes scrambled; nothing when the user
// cancels.
std::optional<std::string> AskForPassword(Runtime &runtime, std::string_view prompt);

} // namespace app
