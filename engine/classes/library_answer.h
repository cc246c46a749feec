// Calls into the code of extension libraries.
#pragma once

#include "engine/call_record.h"
#include "engine/status.h"
#include "platform/system.h"

#include <exception>
#include <string>

namespace engine {

// What the library answers. When it throws, it has failed, and the program goes on.
template<class Work>
auto answerOfLibrary(CallRecord &call, const std::string &name, const Work &work) -> decltype(work()) {
    try {
        return work();
    } catch (const std::exception &failure) {
        platform::OutputDebugString(name + ": " + failure.what());
        call.status = status::extensionFailed;
        return {};
    }
}

} // namespace engine
