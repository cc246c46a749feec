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

std::vector<std::string> linesOf(const std::string &path) {
    std::ifstream file(path);
    std::vector<std::string> lines;
    for (std::string line; std::getline(file, line);) lines.push_back(line);
    return lines;
}

// What a session finds in the current folder, which is all that the program can reach. Paper is a file, and
// whoever chooses another printer is asked for one. The first line may name a sample book, as that of a test
// does; answers that, or nothing for a new one.
std::string prepareFolder(const Steps &steps) {
    using std::filesystem::copy_file, std::filesystem::copy_options;
    std::filesystem::create_directory("elsewhere");
    std::filesystem::create_directory("settings");
    std::ofstream("settings/host.ini")
        << "[drives]\nC=" << std::filesystem::current_path().string() << "\n[programs]\nlp=/bin/true\n";
    std::ofstream("settings/win.ini") << "[windows]\ndevice=Paper,QVPDF,paper.pdf\n"
                                         "[devices]\nPaper=QVPDF,paper.pdf\nFile=QVPDF,FILE:\n";
    copy_file(PICTURE, "sun.bmp", copy_options::overwrite_existing);
    constexpr std::string_view naming = "# Book: ";
    if (!steps[0].starts_with(naming)) return {};
    for (const auto &sample : std::filesystem::directory_iterator(SAMPLES))
        if (sample.path().extension() == ".qvn")
            copy_file(sample, sample.path().filename(), copy_options::overwrite_existing);
    return steps[0].substr(naming.size()) + ".qvn";
}

// Within a process of its own.
int playHere(const Steps &steps) {
    const std::string book = prepareFolder(steps);
    std::ofstream file("session.scenario");
    file << "settings settings\n";
    for (const std::string &step : steps) file << step << '\n';
    file.close();
    Checks checks(linesOf("session.scenario"));
    platform::ScenarioScripts scripts = forgivingScripts();
    bool hasEnded = false;
    scripts.afterStep = [&](platform::Stage &stage) {
        hasEnded = stage.hasProgramEnded(); // a session may do that at any time
        if (!hasEnded) checks.look(stage);
        return !hasEnded;
    };
    const int result = platform::playScenario("session.scenario", "QV40RUN", book, scripts);
    const std::string fault = result == 0 && hasEnded ? faultInFiles() : "";
    if (!fault.empty()) std::fprintf(stderr, "%s\n", fault.c_str());
    return fault.empty() ? result : 1;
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
    if (WEXITSTATUS(status) == 0) return "";
    return first.empty() ? "Exit code " + std::to_string(WEXITSTATUS(status)) : first;
}

// How long a process has worked, in seconds.
double workOf(pid_t process) {
    clockid_t clock;
    timespec time{};
    if (clock_getcpuclockid(process, &clock) == 0) clock_gettime(clock, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

size_t memoryOf(pid_t process) {
    size_t all = 0, present = 0; // in pages
    std::ifstream("/proc/" + std::to_string(process) + "/statm") >> all >> present;
    return present * static_cast<size_t>(sysconf(_SC_PAGESIZE));
}

// Waits for the end of a process, and answers what has gone wrong in it. It hangs when it works for too long
// (in seconds), or has stopped working; on a busy machine it may take any time.
std::string finish(pid_t process, double mostWork, const std::string &log) {
    constexpr std::chrono::seconds longestRest(60);
    constexpr size_t mostMemory = size_t{3} << 30;
    const auto now = std::chrono::steady_clock::now;
    int status = 0;
    double work = 0;
    for (auto lastWork = now(); waitpid(process, &status, WNOHANG) == 0; usleep(2000)) {
        if (const double before = std::exchange(work, workOf(process)); work != before) lastWork = now();
        const bool hangs = work > mostWork || now() - lastWork > longestRest;
        if (!hangs && memoryOf(process) < mostMemory) continue;
        kill(process, SIGKILL);
        waitpid(process, &status, 0);
        return hangs ? "It hangs." : "It takes more and more memory.";
    }
    return faultIn(log, status);
}

std::string play(const Steps &steps, double mostWork = 60) {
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
    const std::string fault = finish(child, mostWork, folder + "/log");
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
    constexpr double mostWork = 15; // hundreds of them may hang
    for (size_t count = steps.size() / 2; count > 0; count = count == 1 ? 0 : (count + 1) / 2)
        for (size_t at = 1; at < steps.size();) {
            Steps fewer = steps;
            const auto from = fewer.begin() + static_cast<ptrdiff_t>(at);
            fewer.erase(from, from + static_cast<ptrdiff_t>(std::min(count, steps.size() - at)));
            if (kindOf(play(fewer, mostWork)) == kind)
                steps = fewer;
            else
                at += count;
        }
    return steps;
}

// ---- Commands ----

struct Sessions {
    std::string kind; // empty: all
    // By the number of a session; none: it is no longer played.
    std::function<std::optional<uint32_t>(uint32_t session)> seedOf;
};

// Those that this program may use.
std::vector<size_t> processors() {
    cpu_set_t usable;
    CPU_ZERO(&usable);
    sched_getaffinity(0, sizeof usable, &usable);
    std::vector<size_t> all;
    for (size_t i = 0; i < CPU_SETSIZE; ++i)
        if (CPU_ISSET(i, &usable)) all.push_back(i);
    return all;
}

// The tasks of a machine run one after the other and lose time when they move.
void stayOn(size_t processor) {
    cpu_set_t own;
    CPU_ZERO(&own);
    CPU_SET(processor, &own);
    sched_setaffinity(0, sizeof own, &own); // where that is refused it only takes longer
}

// Plays every so many sessions. Writes a line for each, its seed and the fault.
void playSome(const Sessions &sessions, uint32_t first, size_t distance, int results) {
    uint32_t session = first;
    while (const std::optional<uint32_t> seed = sessions.seedOf(session)) {
        std::string line = std::to_string(*seed) + ' ' + play(sessionFor(*seed, sessions.kind));
        line.resize(std::min<size_t>(line.size(), PIPE_BUF - 1)); // so it comes in one piece
        line += '\n';
        if (write(results, line.data(), line.size()) < 0) return;
        session += static_cast<uint32_t>(distance);
    }
}

// Plays on all processors. For each kind of fault a short scenario is told that fails in the same way.
// False: something has failed, or nothing was played.
bool playAll(const Sessions &sessions) {
    const std::vector<size_t> places = processors();
    int ends[2];
    if (pipe(ends) != 0) throw std::system_error(errno, std::generic_category());
    for (uint32_t i = 0; i < places.size(); ++i)
        if (fork() == 0) {
            close(ends[0]);
            stayOn(places[i]);
            playSome(sessions, i, places.size(), ends[1]);
            std::_Exit(0);
        }
    close(ends[1]);
    std::ifstream results("/dev/fd/" + std::to_string(ends[0]));
    close(ends[0]);
    std::set<std::string> known;
    int played = 0, failed = 0;
    uint32_t seed = 0;
    for (std::string fault; results >> seed && results.get() && std::getline(results, fault); ++played) {
        if (fault.empty()) continue;
        ++failed;
        std::printf("# seed %u: %s\n", seed, fault.c_str());
        std::fflush(stdout);
        if (!known.insert(kindOf(fault)).second) continue;
        for (const std::string &step : shorten(sessionFor(seed, sessions.kind), kindOf(fault)))
            std::printf("%s\n", step.c_str());
        std::fflush(stdout);
    }
    while (wait(nullptr) > 0) {
    }
    std::printf("# %d sessions, %d failed\n", played, failed);
    return played > 0 && failed == 0;
}

int explain() {
    std::fputs("tireless [KIND] FIRST_SEED SESSIONS\n"
               "tireless [KIND] for MINUTES\n"
               "tireless play SCENARIO\n",
               stderr);
    return 2;
}

int run(std::vector<std::string> words) {
    Sessions sessions;
    if (!words.empty() && isKind(words[0])) {
        sessions.kind = words[0];
        words.erase(words.begin());
    }
    if (words.size() != 2) return explain();
    if (words[0] == "play") {
        const Steps steps = linesOf(words[1]);
        if (!steps.empty()) return playHere(steps);
        std::fprintf(stderr, "There are no steps in %s.\n", words[1].c_str());
        return 2;
    }
    const int number = std::atoi(words[1].c_str());
    if (number <= 0) return explain();
    if (words[0] == "for") {
        const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(number);
        sessions.seedOf = [end](uint32_t) {
            const bool isOver = std::chrono::steady_clock::now() >= end;
            return isOver ? std::nullopt : std::optional<uint32_t>(std::random_device()());
        };
    } else {
        const auto first = static_cast<uint32_t>(std::atoi(words[0].c_str()));
        const auto count = static_cast<uint32_t>(number);
        sessions.seedOf = [=](uint32_t session) {
            return session < count ? std::optional(first + session) : std::nullopt;
        };
    }
    return playAll(sessions) ? 0 : 1;
}

} // namespace
} // namespace tireless

int main(int count, char **words) {
    return tireless::run({words + 1, words + count});
}
