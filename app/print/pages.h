// Which pages are printed, one after the other.
#pragma once

#include "engine/clients/references.h"
#include "engine/values/code_image.h"

#include <string>

namespace app {

class Program;

struct PageRange {
    int first = 0, last = 0;                 // positions in the book
    engine::Reference withBackgroundOf = {}; // only pages that have the same one as this
    std::string conditions = {};             // only pages for which this expression is true
};

class PageChoice {
public:
    PageChoice(Program &program, PageRange range);

    engine::Reference next(); // empty: there are no more
    // The conditions are none. The user has been told.
    bool hasFailed() const { return hasFailed_; }

private:
    engine::Reference following();
    bool tryCondition(const engine::Reference &page);
    void refuseCondition();

    Program &program_;
    const PageRange range_;
    const engine::Reference book_;
    engine::CodePointer condition_;
    int at_ = -1;                                   // of the last page; -1: there was none
    bool hasAnswers_ = false, lacksValues_ = false; // of pages to the condition
    bool hasFailed_ = false;
};

} // namespace app
