// Controls of another kind, which a library of its own runs: QV40VBX. This system has none, but whoever
// offers its entries is found here. Without it all calls answer 0, and VBXINIT leaves status 240.
#pragma once

#include "engine/extensions/registration.h"
#include "platform/modules.h"

#include <cstdint>
#include <memory>
#include <string_view>

namespace engine {

// What the support library knows of a book, by a number of its own; it forgets the book with the last owner.
using VbxBook = std::shared_ptr<const uint32_t>;
VbxBook VBXNEWBOOK();
// Before a library is loaded; nothing happens for names that don't end in VBX.
void startControls(std::string_view fileName);
// The classes of a library that is no extension.
bool VBXINIT(CallRecord &call, platform::Module library, ExtensionRegistration &registration,
             const VbxBook &book);
void VBXUNLOADLIBRARY(platform::Module library, const VbxBook &book);
// 0: there is no such picture.
int32_t VBXLOADPICTURE(CallRecord &call, std::string_view file);

} // namespace engine
