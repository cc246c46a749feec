// The three-dimensional look of the program's dialogs.
#pragma once

#include "platform/handles.h"

namespace app {

class Program;

// Dialogs have it for as long as this lives, unless the user's settings or a script (sys3DInterface) pause
// it.
class ProgramLook {
public:
    explicit ProgramLook(platform::Module instance);
    ~ProgramLook();
    ProgramLook(const ProgramLook &) = delete;
    ProgramLook &operator=(const ProgramLook &) = delete;

private:
    platform::Module instance_;
};

bool hasDialogLook(const Program &program); // now

} // namespace app
