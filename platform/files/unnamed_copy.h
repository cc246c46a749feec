// Copies of files that have no name: nobody else can write into them, and they go when they are closed.
#pragma once

#include <atomic>
#include <string>
#include <thread>

namespace platform {

// An empty file in this folder or, where the host can't make one there, among the temporary files. Answers
// -1, with errno, when there can be none.
int openUnnamed(const std::string &folder);

// Gives one file the contents of another. False, with errno: it can't, or somebody has written to that one
// meanwhile.
bool copyContents(int from, int to, const std::stop_token &stop = {});

// Fills a copy: a small one at once, a large one while the program goes on, until this is destroyed.
class Filling {
public:
    Filling(int from, int to); // closes the first one when it is done
    bool isDone() const { return done_; }

private:
    std::atomic<bool> done_ = false;
    std::jthread thread_;
};

} // namespace platform
