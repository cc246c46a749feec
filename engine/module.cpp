// How the machine knows the engine. Our own libraries call it as C++; these are the entries for scripts and
// tools, which link functions by name.
#include "engine/engine_start.h"
#include "engine/resources/filters.h"
#include "engine/stopwatch.h"
#include "engine/values/value.h"
#include "platform/modules.h"

namespace engine {
namespace {

// Tools ask by the first whether this is a library of the system. The other two are where test tools report:
// there is nothing to set, and every command has been done.
void QVNVERSION() {}
void CDBSETINTERNALTESTSTATE(platform::FarAddress /*state*/) {}
uint32_t CDBINTERNALTESTCOMMAND(uint16_t, uint16_t, uint16_t, uint16_t, uint16_t) {
    return Value::boolean(true).word;
}

const platform::ModuleRegistration registration{
    {.name = "QV40BAS",
     .fileName = "QV40BAS.DLL",
     .exit = unloadFilters,
     .entries = {{"CDBMETRICS", CDBMETRICS},
                 {"STARTTIMER", STARTTIMER},
                 {"STOPTIMER", STOPTIMER},
                 {"SAMPLETIMER", SAMPLETIMER},
                 {"QVNVERSION", QVNVERSION},
                 {"CDBSETINTERNALTESTSTATE", CDBSETINTERNALTESTSTATE},
                 {"CDBINTERNALTESTCOMMAND", CDBINTERNALTESTCOMMAND}}}};

} // namespace
} // namespace engine
