// Objects of other programs, as readers and authors meet them.
#include "app/runtime/builtin.h"
#include "app/runtime/objects/object_calls.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/input/cursors.h"
#include "app/shell/program.h"

namespace app {
namespace {

using engine::Value;

// Whoever has clicked is told why nothing opens.
bool openObject(Program &program, Value object, std::string_view action) {
    engine::CallRecord own;
    {
        const WaitCursor working(program);
        CDBSETVALUEEX(own, program.runtime.call.client, object, data::property::action, &action);
    }
    if (own.status) showError(own.status, platform::MB_OK);
    return own.status == 0;
}

Value openOleObject(Runtime &runtime, const DefaultCall &call) {
    if (call.receiver.isEngineReference() && call.receiver.referenceClass() == engine::objectClass::OLE)
        openObject(programOf(runtime), call.receiver, {});
    return engine::nullValue;
}

constexpr Command commands[] = {
    {data::DefaultRoutine::OpenOleObject, openOleObject},
};

} // namespace

extern constinit const Feature oleFeature{{}, commands};

} // namespace app
