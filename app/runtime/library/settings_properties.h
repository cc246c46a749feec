// System properties about settings, as lists for system_properties.cpp.
#pragma once

#include "app/runtime/feature.h"

namespace app {

// The conventions of the reader's country: how numbers, dates and times are written. Scripts change a copy of
// their own.
extern const std::span<const SystemProperty> countryProperties;
// What the program reads when it starts: scripts read and change its ini file.
extern const std::span<const SystemProperty> startupProperties;
// How the texts of new objects look, and where the caret is.
extern const std::span<const SystemProperty> textProperties;

} // namespace app
