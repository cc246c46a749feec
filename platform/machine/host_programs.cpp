#include "platform/machine/host_programs.h"

#include "platform/files/file_system.h"
#include "platform/machine.h"
#include "platform/text.h"

#include <vector>

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

namespace platform {
namespace {

struct HostPrograms {
    std::vector<pid_t> running; // the host keeps each until somebody has asked how it ended
};

std::vector<std::string> wordsOf(std::string_view text) {
    std::vector<std::string> words;
    bool quoted = false, inWord = false;
    for (const char c : text) {
        if (c == ' ' && !quoted) {
            inWord = false;
            continue;
        }
        if (!std::exchange(inWord, true)) words.emplace_back();
        if (c == '"')
            quoted = !quoted;
        else
            words.back() += c;
    }
    return words;
}

std::string forHost(const std::string &word) {
    if (word.size() > 2 && word[1] == ':')
        if (const Place place = locate(word); place.exists) return place.host;
    return toUtf8(word);
}

} // namespace

unsigned startHostProgram(const std::string &program, std::string_view arguments) {
    std::vector<std::string> words = {program};
    for (const std::string &word : wordsOf(arguments)) words.push_back(forHost(word));
    std::vector<char *> pointers;
    for (std::string &word : words) pointers.push_back(word.data());
    pointers.push_back(nullptr);

    auto &running = shared<HostPrograms>().running;
    std::erase_if(running, [](pid_t old) { return waitpid(old, nullptr, WNOHANG) != 0; });
    pid_t started;
    switch (posix_spawn(&started, words[0].c_str(), nullptr, nullptr, pointers.data(), environ)) {
    case 0: running.push_back(started); return 33;
    case ENOENT: return fileNotFound;
    case ENOMEM:
    case EAGAIN: return 8;
    default: return 11;
    }
}

} // namespace platform
