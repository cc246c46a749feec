// How the machine knows the engine.
#include "platform/modules.h"

namespace engine {
namespace {

const platform::ModuleRegistration registration{{.name = "QV40BAS", .fileName = "QV40BAS.DLL"}};

} // namespace
} // namespace engine
