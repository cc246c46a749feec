// Window classes, by the atom of their name, and the extra bytes of classes and windows.

#include "platform/windows/classes.h"
#include "platform/atoms.h"
#include "platform/default_work.h"
#include "platform/machine.h"
#include "platform/modules.h"
#include "platform/painting.h"

#include <cstring>

namespace platform {
namespace {

struct Classes {
    // Shared, since findClass hands records out: one that leaves the map lives on with whoever
    // still holds it.
    std::map<uint16_t, std::shared_ptr<ClassRecord>> byAtom;
    AtomTable names;
    bool ready = false;
};

Classes &classes() {
    auto &all = shared<Classes>();
    if (!all.ready) {
        // Set first, because RegisterClass comes back here through findClass and would otherwise
        // start the set-up again.
        all.ready = true;
        whenModuleGoes([](Module module) {
            std::erase_if(shared<Classes>().byAtom,
                          [&](const auto &entry) { return entry.second->data.module == module; });
        });
        registerSystemClasses();
    }
    return all;
}

ClassRecord *classOf(Window window) {
    const WindowRecord *record = findWindow(window);
    return record ? record->windowClass.get() : nullptr;
}

// A class's own values: each stands under its negative offset and is read and written in the same way.
template<class T>
MessageValue exchange(T &field, const MessageValue *value) {
    // Numbers are cut to the width of the field, pointers take the procedure in the value, and the
    // other fields are built from its low word.
    const MessageValue old(field);
    if (value) {
        if constexpr (std::is_integral_v<T>)
            field = static_cast<T>(*value);
        else if constexpr (std::is_pointer_v<T>)
            field = value->procedure();
        else
            field = T(value->lo());
    }
    return old;
}

// Reads when value is null, otherwise writes and returns what stood there before. Offsets that
// name no field of the class lead to its extra bytes; the atom can be read only, and a value given
// for it is ignored.
MessageValue classValue(Window window, int offset, const MessageValue *value) {
    ClassRecord *record = classOf(window);
    if (!record) return 0;
    WindowClass &data = record->data;
    switch (offset) {
    case GCW_HBRBACKGROUND: return exchange(data.background, value);
    case GCW_HCURSOR: return exchange(data.cursor, value);
    case GCW_HICON: {
        const MessageValue old = exchange(data.icon, value);
        if (value && findWindow(window)->isIconic()) InvalidateRect(window);
        return old;
    }
    case GCW_HMODULE: return exchange(data.module, value);
    case GCL_WNDPROC: return exchange(data.procedure, value);
    case GCW_STYLE: return exchange(data.style, value);
    case GCW_ATOM: return record->atom;
    default: return value ? record->extra.setLong(offset, *value) : record->extra.getLong(offset);
    }
}

} // namespace

std::shared_ptr<ClassRecord> findClass(const NameOrAtom &name) {
    auto &all = classes();
    // An empty name means that the class is asked for by its atom.
    const auto found = all.byAtom.find(name.name().empty() ? name.atom() : all.names.find(name.name()));
    return found == all.byAtom.end() ? nullptr : found->second;
}

uint16_t RegisterClass(const WindowClass &windowClass) {
    if (windowClass.name.empty() || !windowClass.procedure || findClass(windowClass.name)) return 0;
    auto &all = classes();
    auto record = std::make_shared<ClassRecord>();
    record->data = windowClass;
    record->data.module =
        moduleOfInstance(windowClass.module); // all instances of a program share its classes
    record->extra = ExtraBytes(windowClass.classExtra);
    record->atom = all.names.add(windowClass.name);
    if (!record->atom || !all.byAtom.emplace(record->atom, record).second) return 0;
    return record->atom;
}

std::string GetClassName(Window window) {
    const ClassRecord *record = classOf(window);
    return record ? record->data.name : std::string();
}

MessageValue GetClassLong(Window window, int offset) {
    return classValue(window, offset, nullptr);
}

MessageValue SetClassLong(Window window, int offset, MessageValue value) {
    return classValue(window, offset, &value);
}

// Offsets from 0 are words in the extra bytes. Negative ones, and windows without a class, go to
// GetClassLong, of whose answer the low word is returned.
uint16_t GetClassWord(Window window, int offset) {
    const ClassRecord *record = offset >= 0 ? classOf(window) : nullptr;
    return record ? record->extra.getWord(offset) : GetClassLong(window, offset).lo();
}

uint16_t SetClassWord(Window window, int offset, uint16_t value) {
    ClassRecord *record = offset >= 0 ? classOf(window) : nullptr;
    return record ? record->extra.setWord(offset, value) : SetClassLong(window, offset, value).lo();
}

// ---- Extra bytes ----

MessageValue ExtraBytes::getLong(int offset) const {
    if (!holds(offset, 4)) return 0;
    int32_t low;
    std::memcpy(&low, &bytes_[offset], 4);
    const auto high = highHalves_.find(offset);
    // Only 32 bits stand in the bytes; without a high half kept aside, the sign fills the rest, so
    // that -1 comes back as -1.
    if (high == highHalves_.end()) return low;
    // The low half goes through uint32_t, as its sign would overwrite the high one: 1 and
    // 0x80000000 give 0x180000000.
    return static_cast<int64_t>(static_cast<uint64_t>(static_cast<uint32_t>(high->second)) << 32 |
                                static_cast<uint32_t>(low));
}

MessageValue ExtraBytes::setLong(int offset, MessageValue value) {
    const MessageValue old = getLong(offset);
    if (!holds(offset, 4)) return 0;
    const auto low = static_cast<int32_t>(value);
    // A high half belongs to four bytes that are now overwritten in part or whole: a long at 4
    // touches those that start from 1 to 7.
    for (int near = offset - 3; near <= offset + 3; ++near) highHalves_.erase(near);
    // Needed only where the sign of the low half does not give the value back: -1 needs none,
    // 0x180000000 keeps 1.
    if (value != low) highHalves_[offset] = static_cast<int32_t>(value >> 32);
    std::memcpy(&bytes_[offset], &low, 4);
    return old;
}

uint16_t ExtraBytes::getWord(int offset) const {
    if (!holds(offset, 2)) return 0;
    uint16_t value;
    std::memcpy(&value, &bytes_[offset], 2);
    return value;
}

uint16_t ExtraBytes::setWord(int offset, uint16_t value) {
    const uint16_t old = getWord(offset);
    if (!holds(offset, 2)) return 0;
    // A word at 4 covers bytes 4 and 5, and so spoils the longs that start from 1 to 5.
    for (int near = offset - 3; near <= offset + 1; ++near) highHalves_.erase(near);
    std::memcpy(&bytes_[offset], &value, 2);
    return old;
}

} // namespace platform
