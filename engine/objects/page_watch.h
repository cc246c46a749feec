// For whoever lets others do something while he works on a page.
#pragma once

#include "engine/call_record.h"
#include "engine/store/store.h"

namespace engine {

// Tells whether a page is still there after something that may have deleted it.
class Watch {
public:
    explicit Watch(const void *layer)
        : layer_(layer), file_(OBJGETFILE(layer)), reference_(OBJOPTOOH(call_, layer)) {}
    bool isThere() { return OBJGETFILE(layer_) == file_ && OBJOPTOOH(call_, layer_) == reference_; }

private:
    CallRecord call_;
    const void *layer_;
    StoreFile file_;
    ObjRef reference_;
};

} // namespace engine
