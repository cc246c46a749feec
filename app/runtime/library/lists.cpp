// Lists as containers, and the arguments of the running handler.
#include "engine/values/lists.h"
#include "app/runtime/builtin.h"
#include "app/runtime/machine/machine.h"
#include "engine/values/conversion.h"

namespace app {
namespace {

using engine::CallRecord;
using engine::Value;

// The values were pushed from the first to the last, so the last one comes first here.
Value makeList(CallRecord &call, uint16_t, uint16_t, Span<Value> values) {
    // For 1, 2, 3 the values arrive as 3, 2, 1. Pushed in that order, 1 ends on top and is the
    // first element.
    const Value list = engine::VALUENEWSTACK(call);
    for (size_t i = 0; i < values.size(); ++i)
        if (!STACKPUSHONE(call, list, values[i])) return engine::nullValue;
    return list;
}

Value push(CallRecord &call, Value list, Value value) {
    // A variable without a list yet starts a new one, so the caller must store the answer.
    if (list.isNull()) list = engine::VALUENEWSTACK(call);
    return STACKPUSH(call, list, value) ? list : engine::nullValue;
}
Value pop(CallRecord &call, Value list) {
    return STACKPOP(call, list);
}

// Elements count from 1 here.
Value getListElement(CallRecord &call, Value list, uint16_t number) {
    // Zero and numbers past the end both give null, without an error.
    return number && number <= STACKGETSIZE(call, list) ? STACKELEMENT(call, list, number - 1u)
                                                        : engine::nullValue;
}
void setListElement(CallRecord &call, Value element, Value list, uint16_t number) {
    // Fills up with nulls until the place exists: element 5 of a list of two adds three. Zero
    // changes nothing.
    while (STACKGETSIZE(call, list) < number)
        if (!appendBelow(call, list, engine::nullValue)) return;
    if (number) STACKSETELEMENT(call, list, number - 1u, element);
}
void clearListElement(CallRecord &call, Value list, uint16_t number) {
    // Zero must not get through, as number - 1u would wrap to the largest unsigned number.
    if (number) removeElement(call, list, number - 1u);
}

Value argument(Runtime &runtime, uint16_t number) {
    const std::vector<Value> arguments = runtime.machine->arguments();
    if (number && number <= arguments.size()) return arguments[number - 1u];
    constexpr uint16_t noSuchArgument = 8077;
    // Both numbers travel in one value, the count in the upper half: argument 3 of 2 gives
    // 0x00020003.
    CDBSETPLERR(runtime.call, noSuchArgument, number | static_cast<int32_t>(arguments.size()) << 16);
    return engine::nullValue;
}

bool isType(CallRecord &call, uint16_t type, Value value) {
    // Asks whether the value can be converted, not whether it has the type already. A failed
    // conversion is an answer here, not an error of the script.
    const engine::TryOnly attempt(call);
    return static_cast<bool>(VALUEAS(call, static_cast<engine::TypeCode>(type), value));
}

constexpr Binding list[] = {
    {"makeList", bind<makeList>},
    {"push", bind<push>},
    {"pop", bind<pop>},
    {"getListElement", bind<getListElement>},
    {"setListElement", bind<setListElement>},
    {"clearListElement", bind<clearListElement>},
    {"argument", bind<argument>},
    {"istype", bind<isType>},
};

} // namespace

extern constinit const std::span<const Binding> listRoutines = list;

} // namespace app
