// The pages that the main viewer has shown last, in whatever book, for readers who want to go back.
//
// Entries name pages by file and id, so they may have gone: whoever comes to such a one passes over it.
#pragma once

#include "engine/clients/references.h"

#include <cstdint>
#include <string>
#include <vector>

namespace app {

class Program;
struct Viewer;

struct History {
    struct Entry {
        std::string book; // empty: one that was never saved
        uint32_t page;    // its id
        std::string name; // as readers see it in another book: its name, or its number
    };
    static constexpr size_t most = 100;

    std::vector<Entry> entries; // the newest at the end
    size_t cursor = 0;          // where the next step back starts
};

// Notes the page that the viewer shows now, unless scripts have switched that off.
void recordPage(Program &program, const Viewer &viewer);

// A book has got another file. An empty name is that of the book that was never saved, until it is closed.
void renameInHistory(Program &program, const std::string &before, const std::string &after);
void forgetInHistory(Program &program, const std::string &book);
void forgetInHistory(Program &program, const std::string &book, uint32_t page); // it has been deleted

} // namespace app
