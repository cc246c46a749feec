// Script values beside Lua 5.4: the same work, done through the calls that the script machine uses.
#include "benchmarks/measure.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "engine/values/numbers.h"
#include "engine/values/strings.h"
#include "platform/machine.h"

using namespace engine;

namespace {

// Keeps the variables of the running handler, as the script machine does.
struct Handler {
    // The heap must exist before the frame, and the frame before call.frame names it. The first
    // frame has number 1, which collect counts on too.
    Handler() {
        call.heap = HEAPREGISTER();
        HEAPCREATEFRAME(*call.heap, {}, nullptr, 0);
        call.frame = 1;
    }
    ~Handler() { HEAPDEREGISTER(call.heap); }
    CallRecord call;
    // The one value that collect keeps alive. What has to outlast a step must be stored here.
    Value variable = nullValue;
};

// Between two steps.
void collect(CallRecord &call, Value variable) {
    // Usually the only work of a call: a collection runs just when the heap asks for one.
    if (!wantsCollection(*call.heap)) return;
    beginCollection(*call.heap);
    // Marking comes between beginning and sweeping, because the sweep drops what is unmarked in
    // frame 1. A temporary value held across this call would be lost, so the subjects call it
    // before they make new ones.
    VALUEMARK(*call.heap, 1, variable);
    HEAPSWEEPFRAME(*call.heap, 1);
}

Value joined(CallRecord &call, Value a, Value b) {
    // These views are read again after newText has made a value, so the texts of a and b must stay
    // where they are meanwhile.
    const std::string_view first = textOf(call, a), second = textOf(call, b);
    const Value text = newText(call, first.size() + second.size());
    // The new text has exactly the length of both parts, and the two copies fill it completely.
    char *characters = VALUESTRINGPOINTER(call, text);
    std::memcpy(characters, first.data(), first.size());
    std::memcpy(characters + first.size(), second.data(), second.size());
    return text;
}

volatile double result; // nothing may be left out

// Each row pairs a function with a Lua script for the same work. The functions capture nothing, so
// they fit a plain pointer. Each script leaves its outcome in r, as ours do in result.
constexpr struct {
    const char *subject;
    void (*ours)(CallRecord &call, Value &variable);
    const char *lua;
} subjects[] = {
    {"2,000,000 temporary texts with a number",
     [](CallRecord &call, Value &variable) {
         // Kept in variable, so that it survives the collections while the joined texts don't.
         variable = VALUENEWSTRING(call, "text ");
         for (int i = 1; i <= 2'000'000; ++i) {
             collect(call, variable);
             // Makes two temporary texts in each step, that of the number and the joined one. For
             // i = 1 the length is 6, for 2,000,000 it is 12.
             result = VALUESTRINGLENGTH(call, joined(call, variable, VALUETOSTRING(call, Value::integer(i))));
         }
     },
     "for i = 1, 2000000 do local s = 'text ' .. i; r = #s end"},
    {"2,000,000 temporary lists of 3 elements",
     [](CallRecord &call, Value &variable) {
         for (int i = 1; i <= 2'000'000; ++i) {
             collect(call, variable);
             // Never stored in variable, so it is garbage by the next step.
             const Value list = VALUENEWSTACK(call);
             for (int j = 0; j < 3; ++j) STACKPUSHONE(call, list, Value::integer(i + j));
             result = STACKGETSIZE(call, list);
         }
     },
     "for i = 1, 2000000 do local t = {}; for j = 0, 2 do t[#t + 1] = i + j end; r = #t end"},
    {"a list of 10,000 elements, read 1,000 times",
     [](CallRecord &call, Value &variable) {
         // The list is built once and only read afterwards, so this subject does without collect.
         variable = VALUENEWSTACK(call);
         for (int i = 0; i < 10'000; ++i) STACKPUSHONE(call, variable, Value::integer(i));
         for (int round = 0; round < 1000; ++round) {
             // One round adds up 0 to 9,999, which is 49,995,000. Lua's list holds 1 to 10,000, so
             // its sum differs, but the number of reads is the same.
             int64_t sum = 0;
             for (uint32_t i = 0; i < 10'000; ++i) sum += STACKELEMENT(call, variable, i).integer();
             result = static_cast<double>(sum);
         }
     },
     "local t = {}; for i = 1, 10000 do t[i] = i end "
     "for k = 1, 1000 do local s = 0; for i = 1, 10000 do s = s + t[i] end; r = s end"},
    {"1,000,000 integers to text and back",
     [](CallRecord &call, Value &variable) {
         for (int i = 1; i <= 1'000'000; ++i) {
             collect(call, variable);
             result = *VALUEASC<int32_t>(call, constraintType::long_, VALUETOSTRING(call, Value::integer(i)));
         }
     },
     "for i = 1, 1000000 do r = tonumber(tostring(i)) end"},
    {"1,000,000 reals to text and back",
     [](CallRecord &call, Value &variable) {
         for (int i = 1; i <= 1'000'000; ++i) {
             collect(call, variable);
             // 7.0 makes this a division of reals, as / is in Lua even between integers.
             const Value real = VALUENEWDOUBLE(call, i / 7.0);
             result = *VALUEASC<double>(call, constraintType::number, VALUETOSTRING(call, real));
         }
     },
     "for i = 1, 1000000 do r = tonumber(tostring(i / 7)) end"},
    {"3,000,000 calls that make one text",
     [](CallRecord &call, Value &) {
         for (int i = 1; i <= 3'000'000; ++i) {
             // Stands for a call of a handler: a new frame, one text made in it, and the release
             // of the frame with the text. That is why collect isn't needed here.
             HEAPCREATEFRAME(*call.heap, {}, nullptr, 0);
             call.frame = newestFrame(*call.heap);
             // The two low bytes of i and an x: 258 gives 2, 1, 'x'. Bytes can be zero, so the
             // length is passed explicitly.
             const char characters[] = {static_cast<char>(i), static_cast<char>(i >> 8), 'x'};
             result = VALUESTRINGLENGTH(call, VALUENEWSTRING(call, {characters, sizeof characters}));
             HEAPRELEASEFRAME(*call.heap);
             // Back to the frame of the Handler, or call.frame would name one that is gone.
             call.frame = newestFrame(*call.heap);
         }
     },
     "local char = string.char "
     "local function f(i) local s = char(i & 255, i >> 8 & 255, 120); r = #s end "
     "for i = 1, 3000000 do f(i) end"},
};

} // namespace

int main() {
    platform::Machine machine;
    const platform::TaskHere task(machine);
    for (const auto &subject : subjects) {
        double ours = 1e9, lua = 1e9;
        // The shortest of three rounds counts on each side. Ours and Lua take turns, so a slow
        // moment of the computer is less likely to hit just one.
        for (int round = 0; round < 3; ++round) {
            // A new heap for each round, made before the watch starts, so garbage of one round
            // doesn't burden the next.
            Handler handler;
            const benchmarks::StopWatch watch;
            subject.ours(handler.call, handler.variable);
            ours = std::min(ours, watch.milliseconds());

            // Lua takes its own time around the script, so starting the process isn't counted.
            // os.clock gives seconds, hence the factor of 1,000.
            const std::string script = std::string("lua5.4 -e \"r = 0; local t0 = os.clock() do ") +
                                       subject.lua + " end print((os.clock() - t0) * 1000)\"";
            FILE *const output = popen(script.c_str(), "r");
            double time;
            // A round without a readable number is passed over. If all three fail, lua stays at
            // 1e9.
            if (output && std::fscanf(output, "%lf", &time) == 1) lua = std::min(lua, time);
            if (output) pclose(output);
        }
        benchmarks::report(subject.subject, ours, "Lua", lua);
    }
}
