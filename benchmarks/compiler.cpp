// Compiling 20,000 lines of script beside luac 5.4 on the same program. Scripts end at 64 KB, so ours come as
// the scripts of several objects.
#include "compiler/compiler.h"
#include "benchmarks/measure.h"
#include "platform/machine.h"

#include <fstream>
#include <vector>

using benchmarks::StopWatch;

namespace {

// This makes 20,000 / 20 = 1,000 handlers, and with 50 in each script 20 scripts of 1,000 lines.
constexpr int LINES = 20000, LINES_OF_HANDLER = 20, HANDLERS_OF_SCRIPT = 50;

// One handler of 20 lines in both languages; # stands for its number.
constexpr const char *OURS = R"(to get compute# amount, label
  system total
  local tally, entry
  tally = 0
  entry = "item " & # & label
  step i from 1 to amount
    tally = tally + i * 3
    if tally > 100 and label <> "" then
      tally = tally - 50
    else
      entry = entry & ","
    end if
  end step
  while tally > 10
    tally = tally / 2
  end while
  total = total + tally
  put compute#(amount - 1, entry) into label
  return chars 1 to 3 of entry & tally
end compute#
)";
// The empty line stands where the other language declares `system total`, which Lua does not need
// for a global. Both patterns so have 20 lines.
constexpr const char *LUA = R"(function compute#(amount, label)
  local tally, entry

  tally = 0
  entry = "item " .. # .. label
  for i = 1, amount do
    tally = tally + i * 3
    if tally > 100 and label ~= "" then
      tally = tally - 50
    else
      entry = entry .. ","
    end
  end
  while tally > 10 do
    tally = tally / 2
  end
  total = total + tally
  label = compute#(amount - 1, entry)
  return string.sub(entry, 1, 3) .. tally
end
)";

// Replaces every # of the pattern, also those outside names: with 7, `compute#` becomes `compute7`
// and `"item " & #` becomes `"item " & 7`.
std::string handler(const char *pattern, int number) {
    std::string text;
    for (const char *at = pattern; *at; ++at)
        if (*at == '#')
            text += std::to_string(number);
        else
            text += *at;
    return text;
}

// Milliseconds for a command of the host.
double timeOf(const std::string &command, int rounds) {
    // The least time is the one least disturbed by whatever else the host was doing.
    double least = 1e9;
    while (rounds-- > 0) {
        const StopWatch watch;
        if (std::system(command.c_str()) != 0) std::exit(1);
        least = std::min(least, watch.milliseconds());
    }
    return least;
}

void compileAll() {
    std::vector<std::string> scripts;
    for (int number = 0; number < LINES / LINES_OF_HANDLER; ++number) {
        // True for number 0 as well, so there is a script to add to from the start.
        if (number % HANDLERS_OF_SCRIPT == 0) scripts.emplace_back();
        scripts.back() += handler(OURS, number);
    }
    platform::Machine machine;
    const platform::TaskHere task(machine);
    // Started only when all texts are ready, so that putting them together does not count.
    const StopWatch watch;
    for (const std::string &script : scripts) {
        compiler::CompileRequest request;
        if (!COMPILERCOMPILETEXT(request, script, compiler::COMPILE_SCRIPT | compiler::COMPILE_BLOCK)) {
            std::fprintf(stderr, "%s at %d\n", request.message.c_str(), request.place.start);
            std::exit(1);
        }
    }
    std::printf("%f\n", watch.milliseconds());
}

} // namespace

int main(int count, char **) {
    // Any word makes this process a single round that compiles and prints its time.
    if (count > 1) {
        compileAll();
        return 0;
    }
    const std::string file = "/tmp/quorvane_benchmark.lua", empty = "/tmp/quorvane_empty.lua";
    std::ofstream(empty) << "\n";
    std::ofstream script(file);
    for (int number = 0; number < LINES / LINES_OF_HANDLER; ++number) script << handler(LUA, number);
    // Writes out what is still buffered; luac would otherwise read a shorter program.
    script.close();

    const double ours = benchmarks::best(10, "compile");
    // With -p luac only parses. The time for an empty file is taken off below, since our own time
    // leaves out the start of the process too.
    const double start = timeOf("luac5.4 -p " + empty, 10);
    const double theirs = timeOf("luac5.4 -p " + file, 10) - start;
    benchmarks::report("compile 20,000 lines", ours, "luac5.4", theirs);
    // Times are in milliseconds: 20,000 lines in 10 ms would be 2,000,000 a second.
    std::printf("%.0f lines a second, luac5.4 %.0f\n", LINES / ours * 1000, LINES / theirs * 1000);
}
