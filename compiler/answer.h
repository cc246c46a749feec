// How each entry of the library answers: all or nothing.
#pragma once

#include "compiler/failure.h"

#include <exception>
#include <new>

namespace compiler {

// Leaves the error in a request that has no answer. The text of the compiler's own faults goes to the debug
// output.
void refuse(CompileRequest &request, const Failure &failure);
void refuseForFault(CompileRequest &request, const char *fault);

// Fills the request by `make(request)`, which may fail() at any point.
template<class Make>
bool answer(CompileRequest &request, Make make) {
    SuspendedHandler *const handler = request.handler;
    request = {};
    request.handler = handler;
    CompileRequest made = request;
    try {
        make(made);
        request = std::move(made);
        return true;
    } catch (const Failure &failure) {
        refuse(request, failure);
    } catch (const std::bad_alloc &) {
        refuse(request, {Error::NO_MEMORY, {}});
    } catch (const std::exception &fault) {
        refuseForFault(request, fault.what());
    }
    return false;
}

} // namespace compiler
