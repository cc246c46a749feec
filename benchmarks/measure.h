// How benchmarks measure and what they print: one line for each subject, our figure first.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <string>

#include <unistd.h>

namespace benchmarks {

class StopWatch {
public:
    double milliseconds() const {
        return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start_).count();
    }

private:
    std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
};

// One round of work in milliseconds: the best of seven tries with that many rounds.
template<class Work>
double timeOf(int rounds, Work work) {
    double least = 1e9;
    for (int i = 0; i < 7; ++i) {
        const StopWatch watch;
        for (int round = 0; round < rounds; ++round) work();
        least = std::min(least, watch.milliseconds() / rounds);
    }
    return least;
}

// The best of some rounds. Each is this program itself, started anew with other arguments, and prints its own
// milliseconds: what went before has warmed up nothing but the host's files.
inline double best(int rounds, const std::string &arguments) {
    char self[4096] = {};
    if (readlink("/proc/self/exe", self, sizeof self - 1) < 0) std::abort();
    double least = 1e9;
    while (rounds-- > 0) {
        FILE *const output = popen((std::string(self) + " " + arguments).c_str(), "r");
        double time;
        if (!output || std::fscanf(output, "%lf", &time) != 1) std::exit(1); // it has said why
        pclose(output);
        least = std::min(least, time);
    }
    return least;
}

inline void report(const char *subject, double ours, const char *other, double theirs) {
    std::printf("%-50s %10.3f ms   %s %10.3f ms   %5.2f times as fast\n", subject, ours, other, theirs,
                theirs / ours);
}

} // namespace benchmarks
