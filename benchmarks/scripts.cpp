// Scripts beside Lua 5.4: the same program in both languages, each run by its own interpreter.
#include "app/runtime/compiler_binding.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/messages/single_script.h"
#include "app/runtime/runtime.h"
#include "app/runtime/shell.h"
#include "benchmarks/measure.h"
#include "platform/machine.h"

#include <ctime>

namespace {

// Both texts of an entry have to do the same work. Ours must define a get handler named test,
// which runOurs calls; Lua's is the body of a function, which runLua wraps. Lua's must use single
// quotes, as it is put between double quotes on a shell's command line. Where a subject names a
// total, the loops multiply to it: 10,000 times 1,000 elements are the 10,000,000 of the array.
constexpr struct {
    const char *subject, *ours, *lua;
} subjects[] = {
    {"10,000,000 rounds of a while loop with integers",
     "to get test\n s = 0\n i = 0\n while i < 10000000\n  s = s + i\n  increment i\n end\n return s\nend",
     "local s, i = 0, 0 while i < 10000000 do s = s + i i = i + 1 end return s"},
    {"10,000,000 rounds with reals",
     "to get test\n s = 0.5\n i = 0.5\n while i < 10000000\n  s = s * 0.999 + i\n  increment i\n end\n "
     "return s\nend",
     "local s, i = 0.5, 0.5 while i < 10000000 do s = s * 0.999 + i i = i + 1 end return s"},
    {"10,000,000 rounds of a counting loop",
     "to get test\n s = 0\n step i from 1 to 10000000\n  s = s + i\n end\n return s\nend",
     "local s = 0 for i = 1, 10000000 do s = s + i end return s"},
    {"fib 27, by handlers that call themselves",
     "to get fib n\n if n < 2\n  return n\n end\n return fib(n - 1) + fib(n - 2)\nend\n"
     "to get test\n return fib(27)\nend",
     "function fib(n) if n < 2 then return n end return fib(n - 1) + fib(n - 2) end return fib(27)"},
    {"100 texts of 60,000 characters, built from pieces of 20",
     "to get test\n step i from 1 to 100\n  t = \"\"\n  step j from 1 to 3000\n"
     "   put \"twenty characters...\" after t\n  end\n end\n return charCount(t)\nend",
     "local t for i = 1, 100 do t = '' for j = 1, 3000 do t = t .. 'twenty characters...' end end return #t"},
    {"3,000,000 short texts with a number",
     "to get test\n s = 0\n step i from 1 to 3000000\n  t = \"text \" & i\n  s = s + charCount(t)\n end\n "
     "return s\nend",
     "local s = 0 for i = 1, 3000000 do local t = 'text ' .. i s = s + #t end return s"},
    {"2,000,000 times two equal texts of 100 characters",
     "to get test\n t = \"\"\n step i from 1 to 5\n  put \"twenty characters...\" after t\n end\n"
     " other = upperCase(t)\n n = 0\n"
     " step i from 1 to 2000000\n  if t <= other\n   increment n\n  end\n end\n return n\nend",
     "local t = ('twenty characters...'):rep(5) local other, n = t:sub(1, 99) .. '.', 0 "
     "for i = 1, 2000000 do if t <= other then n = n + 1 end end return n"},
    {"10,000,000 elements of an array read and written",
     "to get test\n local LONG a[1000]\n s = 0\n step j from 1 to 10000\n  step i from 1 to 1000\n   a[i] = "
     "a[i] + i\n  end\n end\n"
     " return a[1000]\nend",
     "local a = {} for i = 1, 1000 do a[i] = 0 end "
     "for j = 1, 10000 do for i = 1, 1000 do a[i] = a[i] + i end end return a[1000]"},
    {"3,000,000 elements pushed onto lists and read",
     "to get test\n s = 0\n step j from 1 to 3000\n  local STACK l\n  l = null\n  step i from 1 to 1000\n   "
     "push i onto l\n  end\n"
     "  step i from 1 to 1000\n   s = s + item i of l\n  end\n end\n return s\nend",
     "local s = 0 for j = 1, 3000 do local l = {} for i = 1, 1000 do l[#l + 1] = i end "
     "for i = 1, 1000 do s = s + l[i] end end return s"},
    {"each word of a text of 5,000 words",
     "to get test\n t = \"\"\n step i from 1 to 5000\n  put \"some words \" after t\n end\n n = 0\n"
     " step i from 1 to 5000\n  n = n + charCount(word i of t)\n end\n return n\nend",
     "local t = '' for i = 1, 5000 do t = t .. 'some words ' end local n = 0 "
     "local function word(i) local s, e = 1, 0 for k = 1, i do s, e = t:find('[^ \\t\\r\\n]+', e + 1) end "
     "return t:sub(s, e) end for i = 1, 5000 do n = n + #word(i) end return n"},
    {"each item of a text of 5,000 items",
     "to get test\n t = \"\"\n step i from 1 to 5000\n  put \"some items,\" after t\n end\n n = 0\n"
     " step i from 1 to 5000\n  n = n + charCount(item i of t)\n end\n return n\nend",
     "local t = '' for i = 1, 5000 do t = t .. 'some items,' end local n = 0 "
     "local function item(i) local s, e = 1, 0 for k = 1, i do s = e + 1 e = t:find(',', s, true) end "
     "return t:sub(s, e - 1) end for i = 1, 5000 do n = n + #item(i) end return n"},
};

// Errors of a running script go to stderr and so stay out of the results on stdout.
struct Console : app::Shell {
    void showScriptError(app::Runtime &, const app::ErrorReport &error) override {
        std::fprintf(stderr, "%s\n", error.message.c_str());
    }
};

// Compiles and runs a script in a fresh runtime and returns milliseconds of processor time. A text
// that does not compile gives 0, which main's minimum then keeps.
double runOurs(const char *script) {
    Console console;
    app::SingleScript handlers;
    // The runtime is built around handlers while that is still empty; the compiled script is
    // loaded into it afterwards. Both objects it is given are declared before it and so outlive
    // it.
    app::Runtime runtime(console, handlers);
    compiler::CompileRequest request;
    if (!compileText(runtime, request, script, compiler::COMPILE_SCRIPT | compiler::COMPILE_BLOCK)) {
        std::fprintf(stderr, "%s\n", request.message.c_str());
        return 0;
    }
    // The bytes belong to request, which lives until the function returns, so they stay valid
    // during the run.
    handlers.load(std::as_bytes(std::span(request.block)));
    // Read after compiling and loading, so only the run counts.
    const std::clock_t before = std::clock(); // of the processor, as Lua's: others may use it, too
    SendNamedProtected(runtime, "test", app::MessageKind::get, {}, engine::nullValue);
    // Made a double before the division, so that fractions of a millisecond remain: with 1,000,000
    // clocks a second, 2,500 clocks are 2.5 ms.
    return static_cast<double>(std::clock() - before) * 1000 / CLOCKS_PER_SEC;
}

// Starts a new Lua process and reads the one number that it prints, already in milliseconds.
double runLua(const char *script) {
    // Lua compiles the whole text before it runs any of it, so t0 is taken after the start of the
    // interpreter and the compiling. Neither counts, just as in runOurs.
    const std::string command = std::string("lua5.4 -e \"local t0 = os.clock() local function test() ") +
                                script + " end test() print((os.clock() - t0) * 1000)\"";
    FILE *const output = popen(command.c_str(), "r");
    double time = 0;
    // Output that does not begin with a number, as when Lua is not installed, gives 0.
    if (output && std::fscanf(output, "%lf", &time) != 1) time = 0;
    if (output) pclose(output);
    return time;
}

} // namespace

int main() {
    platform::Machine machine;
    const platform::TaskHere task(machine);
    for (const auto &subject : subjects) {
        // Larger than any time to be expected, so the first round replaces both.
        double ours = 1e9, lua = 1e9;
        // The best of seven rounds counts, as other work on the machine can only add time. The two
        // languages take turns, so a slow spell is likely to touch both.
        for (int round = 0; round < 7; ++round) {
            ours = std::min(ours, runOurs(subject.ours));
            lua = std::min(lua, runLua(subject.lua));
        }
        benchmarks::report(subject.subject, ours, "Lua", lua);
    }
}
