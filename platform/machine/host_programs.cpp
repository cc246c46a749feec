#include "platform/machine/host_programs.h"

#include "platform/files/file_system.h"
#include "platform/messages.h"
#include "platform/text.h"

#include <csignal>
#include <vector>

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

namespace platform {
namespace {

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

// A file that is yet to be made has a host name, too, as soon as there is a folder for it.
std::string forHost(const std::string &word) {
    if (word.size() > 2 && word[1] == ':')
        if (const Place place = locate(word); !place.error) return place.host;
    return toUtf8(word);
}

// In the current directory of the task. Answers an error of the host, or 0.
int spawn(std::vector<std::string> words, int inherited, pid_t &started) {
    std::vector<char *> pointers;
    for (std::string &word : words) pointers.push_back(word.data());
    pointers.push_back(nullptr);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_addchdir_np(&actions, hostPath(currentDirectory()).c_str());
    if (inherited >= 0) posix_spawn_file_actions_adddup2(&actions, inherited, inherited);
    posix_spawnattr_t
        attributes; // what this process leaves to one of its threads ends another one (EndSignals)
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK);
    const int error = posix_spawn(&started, pointers[0], &actions, &attributes, pointers.data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
    return error;
}

unsigned start(std::vector<std::string> words, int inherited, std::function<void(int status)> whenEnded) {
    // Whoever has started this program may have had such news thrown away.
    std::signal(SIGCHLD, SIG_DFL);
    pid_t started;
    switch (spawn(std::move(words), inherited, started)) {
    case 0: break;
    case ENOENT: return fileNotFound;
    case ENOMEM:
    case EAGAIN: return 8;
    default: return 11;
    }
    // The host keeps what is left of a program until somebody has asked how it ended.
    constexpr unsigned period = 500;
    SetTimer({}, 0, period, [started, whenEnded](Window, unsigned, unsigned timer, uint32_t) {
        int status = 0;
        if (waitpid(started, &status, WNOHANG) == 0) return;
        KillTimer({}, timer);
        if (whenEnded) whenEnded(status);
    });
    return 33;
}

} // namespace

unsigned startHostProgram(const std::string &program, std::string_view arguments,
                          std::function<void(int status)> whenEnded) {
    std::vector<std::string> words = {program};
    for (const std::string &word : wordsOf(arguments)) words.push_back(forHost(word));
    return start(std::move(words), -1, std::move(whenEnded));
}

unsigned openInHostProgram(const std::string &program, const std::string &file, int inherited,
                           std::function<void(int status)> whenEnded) {
    return start({program, file}, inherited, std::move(whenEnded));
}

} // namespace platform
