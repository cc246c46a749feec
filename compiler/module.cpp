// How the machine knows the compiler: programs load it by name.
#include "compiler/compiler.h"
#include "compiler/debugger.h"
#include "platform/modules.h"

namespace compiler {
namespace {

// Nothing in this file uses the object: it is constructed when the program starts, and that makes
// the module known. The strings are what programs ask for, so a changed one is no longer found
// under its old name, even though the function behind it stays the same.
const platform::ModuleRegistration registration{
    {.name = "QV40CMP",
     .fileName = "QV40CMP.DLL",
     .libraries = {"QV40BAS.DLL"},
     .entries = {{"CompilerCompileText", COMPILERCOMPILETEXT},
                 {"CompilerJustSetText", COMPILERJUSTSETTEXT},
                 {"CompilerExpandText", COMPILEREXPANDTEXT},
                 {"CompilerDebug", COMPILERDEBUG},
                 {"CompilerHashVarName", COMPILERHASHVARNAME},
                 {"CompilerDebugEntryFromPCOffset", COMPILERDEBUGENTRYFROMPCOFFSET},
                 {"CompilerDebugEntryFromText", COMPILERDEBUGENTRYFROMTEXT},
                 {"CompilerGetVariables", COMPILERGETVARIABLES},
                 {"CompilerSetVariable", COMPILERSETVARIABLE},
                 {"CompilerPropInfoFromIndex", COMPILERPROPINFOFROMINDEX}}}};

} // namespace
} // namespace compiler
