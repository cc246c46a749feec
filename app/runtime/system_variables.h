// The variables that scripts declare with `system`: shared by all books and kept until the program resets
// them. Names are found without regard to case.
#pragma once

#include "engine/values/value.h"

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <unordered_map>

namespace engine {
class ScriptHeap;
}

namespace app {

struct Runtime;

struct SystemVariable {
    std::string name;
    engine::Value value; // in frame 0: see Runtime::keepGlobal
};

class SystemVariables {
public:
    // The variable of this name; a new one holds null, the number 0, false or the point 0,0, by `initial`
    // from 0 to 3. It stays where it is until the generation changes.
    SystemVariable *find(Runtime &runtime, std::string_view name, uint8_t initial);
    uint32_t generation() const { return generation_; }

    void clear();
    void mark(engine::ScriptHeap &heap) const;
    // The names of those that hold more than null, sorted, as a list.
    engine::Value list(Runtime &runtime) const;

private:
    std::deque<SystemVariable> variables_;
    std::unordered_map<std::string, SystemVariable *> byName_; // in lower case
    uint32_t generation_ = 1;
};

} // namespace app
