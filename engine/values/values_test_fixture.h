// The fixture of every test that needs script values: a heap, and variables in which values survive.
#pragma once

#include "engine/call_record.h"
#include "engine/values/conversion.h"
#include "engine/values/script_heap.h"
#include "engine/values/strings.h"
#include "platform/machine_test_fixture.h"

#include <string>
#include <vector>

namespace engine {

class ValuesTest : public platform::MachineTest {
protected:
    ValuesTest() { call.heap = HEAPREGISTER(); }
    ~ValuesTest() override { HEAPDEREGISTER(call.heap); }

    void collect(uint16_t frame) {
        for (const Value root : variables[frame]) VALUEMARK(*call.heap, frame, root);
        HEAPSWEEPFRAME(*call.heap, frame);
    }
    void collect() { collect(newestFrame(*call.heap)); }
    // What the script machine does between two steps of a script.
    void finishStep() {
        if (!wantsCollection(*call.heap)) return;
        beginCollection(*call.heap);
        for (uint16_t frame = 0; frame < variables.size(); ++frame)
            if (hasGrownMuch(*call.heap, frame)) collect(frame);
    }

    void enterFrame() {
        ASSERT_TRUE(HEAPCREATEFRAME(*call.heap, {}, nullptr, 0));
        call.frame = newestFrame(*call.heap);
        variables.emplace_back();
    }
    void leaveFrame() {
        HEAPRELEASEFRAME(*call.heap);
        call.frame = newestFrame(*call.heap);
        variables.pop_back();
    }
    Value keep(Value value) {
        variables.back().push_back(value);
        return value;
    }

    Value text(std::string_view characters) { return VALUENEWSTRING(call, characters); }
    // What a value shows; an error in its place, which is then reset.
    std::string shown(Value value) {
        const Value shown = value ? VALUETOSTRING(call, value) : noValue;
        if (shown) return std::string(textOf(call, shown));
        const std::string error = "error " + std::to_string(call.error.number) + ": " + call.error.message;
        CDBRESETPLERR(call);
        return error;
    }

    CallRecord call;
    std::vector<std::vector<Value>> variables{1}; // of each frame: what survives a collection
};

} // namespace engine
