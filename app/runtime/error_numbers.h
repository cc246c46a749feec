// The script errors that several files record. Their texts stand in data/texts.tsv; what calls on values find
// wrong is in engine::errorNumber (engine/values/script_error.h).
#pragma once

#include <cstdint>

namespace app::errorNumber {

inline constexpr uint16_t damagedScript = 8005, notShown = 8016, hasNoProperties = 8019,
                          notInRuntimeVersion = 8021, inOtherWords = 8022, noHandler = 8029,
                          notSupported = 8033, notAsRequested = 8034, wrongVertices = 8043, cannotSet = 8044,
                          nothingSelected = 8048, noSuchFile = 8051, notAFileName = 8057,
                          noLongerValid = 8089, doesNotCompile = 8090, cannotLoad = 8108,
                          tooDeeplyNested = 8118, notAnObject = 8151, noSuchFunction = 8169,
                          clipboardFailed = 8182, noSuchWindow = 8200, notAFontStyle = 8218,
                          notAResourceType = 8302, notOpen = 8324, notForMainWindow = 8382,
                          isBeingClosed = 8389, invalidParameter = 8395, extensionNotAdded = 8405,
                          neededBeside = 8415;

} // namespace app::errorNumber
