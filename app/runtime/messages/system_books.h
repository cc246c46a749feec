// The system books: other books whose scripts stand behind those of the current one, in the order of the list
// that scripts know as `sysbooks`.
#pragma once

#include "engine/clients/references.h"

#include <span>
#include <vector>

namespace app {

struct Runtime;

class SystemBooks {
public:
    // Takes a list of names, or null. Books that are new to the list get the message LinkSysBook, those that
    // leave it UnlinkSysBook. When one cannot be opened the old list stays, and the error is recorded.
    bool set(Runtime &runtime, engine::Value names, bool atStart = false);
    engine::Value names = engine::nullValue; // as they were set, in frame 0
    // Open books may name system books of their own, which stand behind the others. False: one can't be
    // taken.
    bool takeBound(Runtime &runtime);
    // The program ends: all of them leave.
    void leave(Runtime &runtime);

    // Tells them that they leave, because the main book closes, and that they are back.
    void suspend(Runtime &runtime);
    void resume(Runtime &runtime);

    // In the order in which their scripts are asked.
    std::span<const engine::Reference> books() const { return books_; }

    // What stands behind this book was asked for: when the next search begins there, it leaves out this book
    // and those before it.
    engine::Value forwarding = engine::noValue;
    // A handler of this object passes its message on to the script that it shares: the next search begins
    // there.
    engine::Value forwardingToShared = engine::noValue;

private:
    using Books = std::vector<engine::Reference>;
    // To each book of one list that is not in another one. A handler may take others out before they hear
    // that they are in.
    void tell(Runtime &runtime, uint16_t message, const Books &books, const Books &except) const;

    Books books_;
    bool suspended_ = false;
    uint32_t changes_ = 0; // of the list: a book that is being opened may change it as well
};

} // namespace app
