#include "engine/values/objects.h"

#include "data/lookup.h"
#include "engine/call_record.h"
#include "engine/values/conversion.h"
#include "platform/machine.h"

namespace engine {
namespace {

// Before the engine's core has started there are no objects to refer to.
class NoReferences : public EngineReferences {
    void add(Value) override {}
    void release(Value) override {}
    bool sameLayer(CallRecord &, Value, Value) override { return false; }
    Value toText(CallRecord &call, Value object) override {
        RaiseConversionError(call, object.type(), nullValue);
        return noValue;
    }
    Value fromText(CallRecord &call, TypeCode type, Value text) override {
        RaiseConversionError(call, type, text);
        return noValue;
    }
};

// Neither pointer may be null, since the getters dereference them unchecked. That is why both
// start filled and the setters need a real object.
struct Interfaces {
    std::unique_ptr<EngineReferences> references = std::make_unique<NoReferences>();
    std::unique_ptr<ClassInformation> classes = std::make_unique<ClassInformation>();
};

} // namespace

std::optional<uint16_t> ClassInformation::idOf(std::string_view name) {
    const data::Symbol *found = data::findSymbol(data::SymbolTable::classes, name);
    return found ? std::optional(found->number) : std::nullopt;
}
std::string ClassInformation::nameOf(uint16_t id) {
    const data::Symbol *found = data::findSymbol(data::SymbolTable::classes, id);
    return found ? std::string(found->name) : std::string();
}
bool ClassInformation::holdsText(uint16_t id) {
    // Compares fixed ids without asking the table, and is not virtual, so a derived class cannot
    // extend it.
    return id == 10 || id == 22 || id == 36;
}
bool ClassInformation::hasCaption(uint16_t id) {
    return id == 9 || id == 10 || id == 22;
}

void setEngineReferences(std::unique_ptr<EngineReferences> references) {
    // The former object is destroyed here, so a reference obtained earlier from engineReferences()
    // must not be used afterwards.
    platform::shared<Interfaces>().references = std::move(references);
}
void setClassInformation(std::unique_ptr<ClassInformation> classes) {
    platform::shared<Interfaces>().classes = std::move(classes);
}
EngineReferences &engineReferences() {
    return *platform::shared<Interfaces>().references;
}
ClassInformation &classInformation() {
    return *platform::shared<Interfaces>().classes;
}

} // namespace engine
