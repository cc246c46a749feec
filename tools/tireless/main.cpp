// tireless: a user who never gets tired. It plays sessions that chance has made, and looks after each step
// whether all is as it must be. See docs/scenarios.md.
#include "app/shell/scripts_from_outside.h"
#include "tools/tireless/checks.h"
#include "tools/tireless/sessions.h"

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <optional>
#include <random>
#include <set>
#include <system_error>
#include <thread>

#include <climits>
#include <fcntl.h>
#include <sched.h>
#include <sys/wait.h>
#include <unistd.h>

namespace tireless {
namespace {

// ---- Playing ----

// Script errors are part of a session: most statements fit only some objects.
platform::ScenarioScripts forgivingScripts() {
    platform::ScenarioScripts scripts = app::scenarioScripts();
    scripts.run = [run = scripts.run](const std::string &statements) {
        try {
            run(statements);
        } catch (const platform::ScriptFailure &) {
        }
    };
    return scripts;
}

// Within a process of its own. All that the program can reach is the current folder, and no paper.
int playHere(const Steps &steps) {
    std::filesystem::create_directory("settings");
    std::ofstream("settings/host.ini")
        << "[drives]\nC=" << std::filesystem::current_path().string() << "\n[programs]\nlp=/bin/true\n";
    Steps lines = steps;
    lines.insert(lines.begin(), "settings settings");
    std::ofstream file("session.scenario");
    for (const std::string &line : lines) file << line << '\n';
    file.close();
    Checks checks(lines);
    platform::ScenarioScripts scripts = forgivingScripts();
    scripts.afterStep = [&](platform::Stage &stage) { checks.look(stage); };
    return platform::playScenario("session.scenario", "QV40RUN", {}, scripts);
}

// What has gone wrong; empty: nothing.
std::string faultIn(const std::filesystem::path &log, int status) {
    std::ifstream file(log);
    std::string first, summary;
    for (std::string line; std::getline(file, line);) {
        if (first.empty()) first = line;
        // The line that tells most, of the sanitizers and of assertions.
        if (line.starts_with("SUMMARY: ") || line.find(": runtime error: ") != line.npos ||
            line.find("Assertion ") != line.npos)
            summary = line;
    }
    if (!summary.empty()) return summary;
    if (WIFSIGNALED(status)) return std::string("Crash: ") + strsignal(WTERMSIG(status));
    // A session may end the program, but not before its first step, which stands behind the settings and the
    // size.
    const bool hasEnded = first.ends_with("The program has ended.");
    if (hasEnded && first.starts_with("session.scenario:3:")) return "The program doesn't start.";
    if (WEXITSTATUS(status) == 0 || hasEnded) return "";
    return first.empty() ? "Exit code " + std::to_string(WEXITSTATUS(status)) : first;
}

std::string play(const Steps &steps) {
    constexpr std::chrono::seconds patience(120);
    const std::string folder =
        std::filesystem::temp_directory_path() / ("tireless-" + std::to_string(getpid()));
    std::filesystem::create_directories(folder);
    const pid_t child = fork();
    if (child == 0) {
        std::filesystem::current_path(folder);
        setenv("TMPDIR", folder.c_str(), 1);
        const int log = open("log", O_CREAT | O_TRUNC | O_WRONLY, 0600);
        dup2(log, STDOUT_FILENO);
        dup2(log, STDERR_FILENO);
        std::exit(playHere(steps));
    }
    const auto end = std::chrono::steady_clock::now() + patience;
    int status = 0;
    bool hangs = false;
    while (waitpid(child, &status, WNOHANG) == 0) {
        if (!hangs && std::chrono::steady_clock::now() > end) {
            hangs = true;
            kill(child, SIGKILL);
        }
        usleep(2000);
    }
    const std::string fault = hangs ? "It hangs." : faultIn(folder + "/log", status);
    std::filesystem::remove_all(folder);
    return fault;
}

// ---- Shortening ----

// The same fault has the same words, apart from numbers and the details behind a colon.
std::string kindOf(std::string fault) {
    if (const size_t place = fault.find("session.scenario:"); place == 0)
        fault.erase(0, fault.find(": ") + 2);
    if (!fault.starts_with("SUMMARY")) fault.resize(std::min(fault.find(": "), fault.size()));
    std::erase_if(fault, [](char c) { return c >= '0' && c <= '9'; });
    return fault;
}

// Leaves out steps for as long as the fault stays, many at first and then one by one. The first tells the
// size of the screen.
Steps shorten(Steps steps, const std::string &kind) {
    for (size_t count = steps.size() / 2; count > 0; count = count == 1 ? 0 : (count + 1) / 2)
        for (size_t at = 1; at < steps.size();) {
            Steps fewer = steps;
            const auto from = fewer.begin() + static_cast<ptrdiff_t>(at);
            fewer.erase(from, from + static_cast<ptrdiff_t>(std::min(count, steps.size() - at)));
            if (kindOf(play(fewer)) == kind)
                steps = fewer;
            else
                at += count;
        }
    return steps;
}

// ---- Commands ----

Steps readSteps(const std::string &path) {
    std::ifstream file(path);
    Steps steps;
    for (std::string line; std::getline(file, line);) steps.push_back(line);
    return steps;
}

// By the number of a session; none: it is no longer played.
using SeedOf = std::function<std::optional<uint32_t>(uint32_t session)>;

// Plays every so many sessions on one processor, since the tasks of a machine run one after the other and
// lose time when they move. Writes a line for each, its seed and the fault.
void playOn(unsigned processor, unsigned processors, const SeedOf &seedOf, int results) {
    cpu_set_t own;
    CPU_ZERO(&own);
    CPU_SET(processor, &own);
    sched_setaffinity(0, sizeof own, &own); // where that is refused it only takes longer
    uint32_t session = processor;
    while (const std::optional<uint32_t> seed = seedOf(session)) {
        std::string line = std::to_string(*seed) + ' ' + play(sessionFor(*seed));
        line.resize(std::min<size_t>(line.size(), PIPE_BUF - 1)); // so it comes in one piece
        line += '\n';
        if (write(results, line.data(), line.size()) < 0) return;
        session += processors;
    }
}

// Plays on all processors. For each kind of fault a short scenario is told that fails in the same way.
// False: something has failed, or nothing was played.
bool playAll(const SeedOf &seedOf) {
    const unsigned processors = std::max(std::thread::hardware_concurrency(), 1U);
    int ends[2];
    if (pipe(ends) != 0) throw std::system_error(errno, std::generic_category());
    for (unsigned i = 0; i < processors; ++i)
        if (fork() == 0) {
            close(ends[0]);
            playOn(i, processors, seedOf, ends[1]);
            std::_Exit(0);
        }
    close(ends[1]);
    std::ifstream results("/dev/fd/" + std::to_string(ends[0]));
    close(ends[0]);
    std::set<std::string> known;
    int sessions = 0, failed = 0;
    uint32_t seed = 0;
    for (std::string fault; results >> seed && results.get() && std::getline(results, fault); ++sessions) {
        if (fault.empty()) continue;
        ++failed;
        std::printf("# seed %u: %s\n", seed, fault.c_str());
        std::fflush(stdout);
        if (!known.insert(kindOf(fault)).second) continue;
        for (const std::string &step : shorten(sessionFor(seed), kindOf(fault)))
            std::printf("%s\n", step.c_str());
        std::fflush(stdout);
    }
    while (wait(nullptr) > 0) {
    }
    std::printf("# %d sessions, %d failed\n", sessions, failed);
    return sessions > 0 && failed == 0;
}

int explain() {
    std::fputs("tireless FIRST_SEED SESSIONS\n"
               "tireless for MINUTES\n"
               "tireless play SCENARIO\n",
               stderr);
    return 2;
}

int run(const std::vector<std::string> &words) {
    if (words.size() != 2) return explain();
    if (words[0] == "play") {
        const Steps steps = readSteps(words[1]);
        if (!steps.empty()) return playHere(steps);
        std::fprintf(stderr, "There are no steps in %s.\n", words[1].c_str());
        return 2;
    }
    const int number = std::atoi(words[1].c_str());
    if (number <= 0) return explain();
    bool isWell = true;
    if (words[0] == "for") {
        const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(number);
        isWell = playAll([end](uint32_t) {
            const bool isOver = std::chrono::steady_clock::now() >= end;
            return isOver ? std::nullopt : std::optional<uint32_t>(std::random_device()());
        });
    } else {
        const auto first = static_cast<uint32_t>(std::atoi(words[0].c_str()));
        const auto count = static_cast<uint32_t>(number);
        isWell = playAll([=](uint32_t session) {
            return session < count ? std::optional(first + session) : std::nullopt;
        });
    }
    return isWell ? 0 : 1;
}

} // namespace
} // namespace tireless

int main(int count, char **words) {
    return tireless::run({words + 1, words + count});
}
