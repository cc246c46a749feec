// Ini files: WIN.INI and private ones. They are Quorvane's own. A name without a path lies in
// GetWindowsDirectory(). Sections and keys ignore case; a write keeps order, comments and blank lines and
// goes out at once. What a library brings along as its ini file lies beside the program, and counts until the
// user has such a file.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// The system's own settings.
inline constexpr std::string_view settingsFile = "QV40.INI", settingsSection = "Quorvane";

// The default is answered without trailing blanks. One pair of quotes around a value is removed.
std::string GetPrivateProfileString(std::string_view section, std::string_view key, std::string_view missing,
                                    std::string_view file);
std::string GetProfileString(std::string_view section, std::string_view key, std::string_view missing);
// Leading digits, as 16 bits; no digits are 0, a missing key is the default.
int GetPrivateProfileInt(std::string_view section, std::string_view key, int missing, std::string_view file);
int GetProfileInt(std::string_view section, std::string_view key, int missing);

std::vector<std::string> profileKeys(std::string_view section, std::string_view file = "WIN.INI");

// No value deletes the key; no key deletes the section. False when the file cannot be written.
bool WritePrivateProfileString(std::string_view section, std::optional<std::string_view> key,
                               std::optional<std::string_view> value, std::string_view file);
bool WriteProfileString(std::string_view section, std::optional<std::string_view> key,
                        std::optional<std::string_view> value);

// For calls that scripts make. They can't write the system's own files, nor its sections in WIN.INI, and one
// setting is a secret.
bool isOfSystem(std::string_view section, std::string_view file);
bool isSecret(std::string_view section, std::string_view key, std::string_view file);

} // namespace platform
