// Help: F1, the Help buttons of dialogs and the Help menu open the handbook (help/), a book in a program of
// its own beside the one that asks. There is one window for it on the whole machine.
#pragma once

#include "platform/hooks.h"

namespace app {

class Program;

// For as long as a program runs. The handbook closes with the last program that has asked for it.
class HelpService {
public:
    explicit HelpService(Program &program);
    ~HelpService();
    HelpService(const HelpService &) = delete;
    HelpService &operator=(const HelpService &) = delete;

private:
    platform::LResult KEYHOOKPROC(int code, platform::WParam key, platform::LParam data);

    Program &program_;
    platform::Hook hook_;
};

} // namespace app
