// The words of texts like "button, field" and "to get price", which scripts hand to functions.
#pragma once

#include <algorithm>
#include <string_view>

namespace app {

class ListWords {
public:
    explicit ListWords(std::string_view text) : rest_(text) { skipBlanks(); }

    std::string_view rest() const { return rest_; } // what has not been taken yet
    bool hadComma() const { return hadComma_; }     // after the word that was taken last

    std::string_view next() {
        const std::string_view word = rest_.substr(0, rest_.find_first_of(" ,\t\r\n"));
        rest_.remove_prefix(word.size());
        skipBlanks();
        hadComma_ = rest_.starts_with(',');
        if (hadComma_) rest_.remove_prefix(1);
        skipBlanks();
        return word;
    }

private:
    void skipBlanks() { rest_.remove_prefix(std::min(rest_.find_first_not_of(" \t\r\n"), rest_.size())); }

    std::string_view rest_;
    bool hadComma_ = false;
};

} // namespace app
