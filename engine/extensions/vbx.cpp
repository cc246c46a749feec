/*
 * Passes calls on to a support library that is loaded when first needed and then kept in shared
 * state. Entries are looked up by name at each call. Where the library or an entry is missing, the
 * wrappers do nothing or answer with null, 0 or a failure.
 */
#include "engine/extensions/vbx.h"

#include "platform/machine.h"
#include "platform/text.h"

namespace engine {
namespace {

struct Support {
    platform::Module library; // none: not asked for yet, or not there
    ~Support() {
        if (library) platform::FreeLibrary(library);
    }
};

// Null when the library or the entry is missing.
template<class Signature>
Signature *entry(std::string_view name) {
    platform::Module &library = platform::shared<Support>().library;
    if (!library) {
        const platform::Module loaded = platform::LoadLibrary("QV40VBX.DLL");
        // A failed load is not remembered, so the next call tries again.
        if (loaded.number() < platform::lowestModule) return nullptr;
        library = loaded;
    }
    return platform::procedure<Signature>(library, name);
}

} // namespace

VbxBook VBXNEWBOOK() {
    const auto make = entry<uint32_t()>("VbxNewBook");
    if (!make) return nullptr;
    // The deleter runs with the last owner. It looks its entry up anew, and frees the number even
    // if there is none.
    return {new uint32_t(make()), [](const uint32_t *book) {
                if (const auto forget = entry<uint16_t(uint32_t)>("VbxDestroyBook")) forget(*book);
                delete book;
            }};
}

void startControls(std::string_view fileName) {
    constexpr std::string_view ending = "VBX";
    if (fileName.size() <= ending.size()) return;
    // The dot is not looked at, and case doesn't count: "gauge.vbx" matches by its last three
    // letters.
    if (platform::lstrcmpi(fileName.substr(fileName.size() - ending.size()), ending) != 0) return;
    if (const auto start = entry<void()>("VbxLibInit")) start();
}

bool VBXINIT(CallRecord &call, platform::Module library, ExtensionRegistration &registration,
             const VbxBook &book) {
    constexpr uint16_t newLibrary = 1;
    using Init = uint16_t(CallRecord &, uint16_t, platform::Module, ExtensionRegistration &, uint32_t);
    const auto init = entry<Init>("VbxInit");
    // Cleared first, because a status left from earlier would turn a success into a refusal below.
    call.status = 0;
    if (init && init(call, newLibrary, library, registration, book ? *book : 0) && !call.status) return true;
    return fail(call, call.status ? call.status : status::extensionUnusable);
}

void VBXUNLOADLIBRARY(platform::Module library, const VbxBook &book) {
    const auto unload = entry<uint16_t(platform::Module, uint32_t)>("VbxUnloadLibrary");
    if (unload) unload(library, book ? *book : 0);
}

int32_t VBXLOADPICTURE(CallRecord &call, std::string_view file) {
    const auto load = entry<int32_t(std::string_view, uint8_t &)>("VbxLoadPicture");
    call.status = 0;
    return load ? load(file, call.status) : 0;
}

} // namespace engine
