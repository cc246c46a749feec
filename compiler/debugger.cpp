#include "compiler/debugger.h"

#include "compiler/catalogue.h"
#include "compiler/types.h"
#include "compiler/variable_table.h"
#include "data/lookup.h"
#include "engine/values/arrays.h"
#include "engine/values/colors.h"
#include "engine/values/conversion.h"
#include "engine/values/keywords.h"
#include "engine/values/numbers.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"
#include "platform/text.h"

#include <cstring>

namespace compiler {
namespace {

// The entries of the handler that begins last at or before a place in the text; of the first one when none
// does.
std::span<const DebugEntry> entriesOf(std::span<const uint8_t> table, uint16_t textPosition) {
    constexpr uint16_t END = 0xFFFF;
    std::span<const DebugEntry> found;
    size_t at = 0;
    while (at + sizeof(uint16_t) <= table.size()) {
        const uint16_t count = *reinterpret_cast<const data::Stored<uint16_t> *>(&table[at]);
        at += sizeof(uint16_t);
        if (count == END || count == 0 || at + count * sizeof(DebugEntry) > table.size()) break;
        const std::span entries(reinterpret_cast<const DebugEntry *>(&table[at]), count);
        if (found.empty() || entries[0].textStart <= textPosition) found = entries;
        at += count * sizeof(DebugEntry);
    }
    return found;
}

template<class Number>
Number read(const std::byte *place) {
    Number number;
    std::memcpy(&number, place, sizeof number);
    return number;
}

// The value of a slot, whatever its form.
engine::Value valueAt(engine::CallRecord &call, const std::byte *slot, TypeNumber type) {
    using namespace engine;
    if (!isRaw(type)) return Value(read<uint32_t>(slot));
    const data::Type &info = typeInfo(type);
    if (info.kind == data::TypeKind::keywordSet)
        return VALUENEWKEYWORD(call, TypeCode(info.runtimeCode), read<uint16_t>(slot));
    switch (info.number) {
    case type::Number:
        return read<uint16_t>(slot) ? VALUENEWFROMLONG(call, read<int32_t>(slot + 2))
                                    : VALUENEWFROMDOUBLE(call, read<double>(slot + 2));
    case type::Double: return VALUENEWFROMDOUBLE(call, read<double>(slot));
    case type::Int: return VALUENEWFROMLONG(call, read<int16_t>(slot));
    case type::Dword: return VALUENEWFROMDOUBLE(call, read<uint32_t>(slot));
    case type::Color: return VALUENEWCOLOR(call, read<uint32_t>(slot), false);
    case type::rgbColor: return VALUENEWCOLOR(call, read<uint32_t>(slot), true);
    case type::Point: return VALUENEWPOINT(call, {read<int16_t>(slot), read<int16_t>(slot + 2)});
    default:
        return VALUENEWFROMLONG(call,
                                info.rawSize == 2 ? int32_t(read<uint16_t>(slot)) : read<int32_t>(slot));
    }
}

template<class Number>
bool write(std::byte *place, const std::optional<Number> &number) {
    if (number) std::memcpy(place, &*number, sizeof *number);
    return number.has_value();
}

bool store(engine::CallRecord &call, std::byte *slot, TypeNumber type, engine::Value value) {
    using namespace engine;
    const data::Type &info = typeInfo(type);
    const auto code = TypeCode(info.runtimeCode);
    if (!isRaw(type)) {
        const Value converted = type == type::Value ? value : VALUEAS(call, code, value);
        return converted && write(slot, std::optional(VALUECOPY(call, call.frame, converted).word));
    }
    if (type == -type::Number) {
        const auto number = VALUEASC<Number>(call, code, value);
        if (!number) return false;
        write(slot, std::optional(uint16_t(number->isInteger)));
        return number->isInteger ? write(slot + 2, std::optional(number->integer))
                                 : write(slot + 2, std::optional(number->real));
    }
    Native native;
    if (!VALUEASC(call, code, native, value)) return false;
    return std::visit(
        [&](const auto &datum) {
            using Datum = std::decay_t<decltype(datum)>;
            if constexpr (std::is_arithmetic_v<Datum> || std::is_same_v<Datum, Point>) {
                if (sizeof datum != info.rawSize) return false;
                std::memcpy(slot, &datum, sizeof datum);
                return true;
            } else {
                return false;
            }
        },
        native);
}

// An array shows its shape, everything else its text.
std::string shownText(engine::CallRecord &call, engine::Value value) {
    using namespace engine;
    if (!value) return {};
    ArrayInfo info;
    if (value.type() == valueType::array && VALUEARRAYINFO(call, value, info)) {
        std::string text = info.open ? "Dynamic " : "Fixed ";
        if (const data::Symbol *type = data::findSymbol(data::SymbolTable::valueTypes, info.elementType))
            text += std::string(type->name) + " ";
        text += "Array";
        for (const uint16_t size : info.sizes) text += "[" + std::to_string(size) + "]";
        return text;
    }
    const Value text = VALUETOSTRING(call, value);
    return text ? std::string(textOf(call, text)) : std::string();
}

struct Found {
    const VariableTableEntry *entry = nullptr;
    std::byte *slot = nullptr;
};

Found find(const InspectedHandler &handler, std::string_view name) {
    for (const bool beside : {false, true})
        for (const ListedVariable &listed :
             readVariables(beside ? handler.addedVariables : handler.variables))
            if (platform::lstrcmpi(listed.name, name) == 0)
                return {listed.entry, (beside ? handler.added : handler.frame) + listed.entry->slot};
    return {};
}

} // namespace
} // namespace compiler

using namespace compiler;

const DebugEntry *COMPILERDEBUGENTRYFROMPCOFFSET(std::span<const uint8_t> table, uint16_t codeOffset,
                                                 uint16_t handlerStart) {
    constexpr uint8_t HANDLER_KIND = 3;
    const std::span<const DebugEntry> entries = entriesOf(table, handlerStart);
    if (entries.empty()) return nullptr;
    const DebugEntry *statement = nullptr;
    for (size_t i = 0; i + 1 < entries.size(); ++i) {
        const DebugEntry &entry = entries[i], &next = entries[i + 1];
        if (entry.codeOffset > codeOffset) {
            if (statement) return statement;
            if (i == 0) return &entry;
            return entries[i - 1].kind == HANDLER_KIND && i >= 2 ? &entries[i - 2] : &entries[i - 1];
        }
        const bool isLast = next.kind != entry.kind || next.codeOffset != entry.codeOffset;
        if (entry.kind == 0 && entry.codeOffset == codeOffset && isLast) statement = &entry;
    }
    return &entries[entries.size() < 2 ? 0 : entries.size() - 2];
}

const DebugEntry *COMPILERDEBUGENTRYFROMTEXT(std::span<const uint8_t> table, uint16_t textPosition) {
    const DebugEntry *around = nullptr, *before = nullptr;
    for (const DebugEntry &entry : entriesOf(table, textPosition)) {
        const unsigned start = entry.textStart, length = entry.textLength;
        if (start <= textPosition && textPosition < start + length) {
            if (!around || length < around->textLength) around = &entry;
        } else if (start < textPosition && (!before || start > before->textStart)) {
            before = &entry;
        }
    }
    return around ? around : before;
}

void COMPILERGETVARIABLES(InspectedHandler &handler, std::vector<VariableRow> &rows) {
    engine::CallRecord &call = handler.call;
    const engine::TryOnly attempt(call);
    const auto add = [&](std::string name, engine::Value value) {
        if (value.type() < 34 && value && !engine::VALUEVALIDATE(call, value)) value = engine::nullValue;
        rows.push_back({std::move(name), shownText(call, value), value});
    };
    const auto copyAt = [&](int16_t offset) { return engine::Value(read<uint32_t>(handler.frame + offset)); };
    if (handler.image.itOffset) add("   IT", copyAt(int16_t(handler.image.itOffset)));
    // The copy of self, which the image names, stands above that of the target.
    add("   Target",
        handler.image.targetOffset ? copyAt(int16_t(handler.image.targetOffset - 4)) : handler.target);
    add("   TargetWindow", handler.targetWindow);
    add("   sysError", handler.error);
    for (const bool beside : {false, true})
        for (const ListedVariable &listed :
             readVariables(beside ? handler.addedVariables : handler.variables)) {
            const VariableTableEntry &entry = *listed.entry;
            const bool isSystem = entry.kind() == DeclarationKind::SYSTEM;
            const char letter = isSystem ? 'S' : entry.kind() == DeclarationKind::PARAMETER ? 'A' : 'L';
            const std::byte *slot = (beside ? handler.added : handler.frame) + entry.slot;
            add(std::string{letter, ' '} + std::string(listed.name),
                isSystem ? handler.systemVariables.read(listed.name) : valueAt(call, slot, entry.type));
        }
}

bool COMPILERSETVARIABLE(InspectedHandler &handler, std::string_view name, engine::Value value) {
    engine::CallRecord &call = handler.call;
    const auto isCalled = [&](std::string_view other) { return platform::lstrcmpi(name, other) == 0; };
    if (isCalled("it")) {
        const auto offset = int16_t(handler.image.itOffset);
        return offset == 0 || store(call, handler.frame + offset, type::Value, value);
    }
    if (isCalled("target") || isCalled("targetWindow")) {
        constexpr uint16_t CANNOT_SET = 8034;
        engine::CDBSETPLERR(call, CANNOT_SET);
        return false;
    }
    if (isCalled("sysError")) {
        handler.error = engine::VALUECOPY(call, 0, value);
        return true;
    }
    const Found found = find(handler, name);
    if (!found.entry) return true;
    if (found.entry->kind() != DeclarationKind::SYSTEM)
        return store(call, found.slot, found.entry->type, value);
    handler.systemVariables.write(name, value);
    return true;
}

bool COMPILERPROPINFOFROMINDEX(PropertyInformation &information, uint16_t index) {
    for (const data::CatalogueEntry &entry : data::catalogue) {
        if (entry.kind != data::CatalogueKind::objectProperty || entry.word.empty() || index-- != 0) continue;
        information = {entry.word, uint8_t(typeInfo(entry.type).runtimeCode)};
        return true;
    }
    return false;
}
