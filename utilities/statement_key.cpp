/*
 * Finds the name under which the handbook explains the word at the caret. The script is split into
 * words in capitals that know their positions and whether they start a statement; the word that
 * the caret touches is then handed to KeySearch. That one asks about block words first, then about
 * words that depend on their statement's start, then about phrases, and takes the word itself when
 * nothing else fits. It goes by words alone, without parsing the script.
 */
#include "utilities/statement_key.h"

#include "platform/text.h"

#include <algorithm>
#include <vector>

namespace utilities {
namespace {

struct Word {
    std::string text; // in capitals
    // Offsets into the script; `end` is one behind the last character.
    size_t begin = 0, end = 0;
    bool startsStatement = false;
};
using Words = std::vector<Word>;

// Quotes and brackets separate words, so text in quotes is split like the rest. Operators don't:
// "total>10" is a single word.
constexpr std::string_view blanks = " \t\r,()\"", statementEnds = ";\n";

bool endsWord(char character) {
    return blanks.find(character) != blanks.npos || statementEnds.find(character) != statementEnds.npos;
}

Words wordsOf(std::string_view script) {
    Words words;
    bool startsStatement = true;
    for (size_t at = 0; at < script.size(); ++at) {
        // The mark waits for the next word, so empty lines and repeated semicolons change nothing.
        if (statementEnds.find(script[at]) != statementEnds.npos) startsStatement = true;
        if (endsWord(script[at])) continue;
        const auto end = std::find_if(script.begin() + static_cast<ptrdiff_t>(at), script.end(), endsWord);
        const auto length = static_cast<size_t>(end - script.begin()) - at;
        const std::string_view text = script.substr(at, length);
        if (text == "\\") { // the statement goes on in the next line
            // Stops on the line's end, which the loop then steps over unseen; otherwise it would
            // start a new statement. Without a further line this ends the loop.
            at = std::min(script.find('\n', at), script.size());
            continue;
        }
        words.push_back({platform::AnsiUpper(text), at, at + length, startsStatement});
        startsStatement = false;
        // The loop's own step then lands on the character behind the word, which may end the
        // statement and must be looked at.
        at += length - 1;
    }
    return words;
}

// Several words that make one statement or operator.
constexpr std::string_view phrases[] = {"IS NOT IN",       "IS IN",
                                        "IS NOT",          "TO HANDLE",
                                        "TO GET",          "TO SET",
                                        "TO BLACK",        "TO GRAY",
                                        "TO WHITE",        "ADD MENU",
                                        "ADD MENUITEM",    "REMOVE MENU",
                                        "REMOVE MENUITEM", "ACTIVATE MENU",
                                        "CHECK MENU",      "ACTIVATE MENUITEM",
                                        "DEACTIVATE MENU", "UNCHECK MENU",
                                        "CHECK MENUITEM",  "SAVE AS",
                                        "SAVE CHANGES",    "UNCHECK MENUITEM",
                                        "START SPOOLER",   "STOP SPOOLER",
                                        "EXTEND SELECT",   "EDIT SCRIPT",
                                        "EDIT RESOURCE",   "RESTORE MENUBAR",
                                        "RESTORE SYSTEM",  "PRINT EJECT",
                                        "PRINT ALL",       "DEACTIVATE MENUITEM"};

class KeySearch {
public:
    // `at` must be the index of an existing word, as key() reads it unchecked.
    KeySearch(Words words, size_t at) : words_(std::move(words)), at_(at) {}

    std::string key() const {
        const std::string &word = words_[at_].text;
        if (word == "DO" || word == "UNTIL") return "DO/UNTIL";
        if (word == "IF" || word == "THEN") return ifKey;
        if (word == "CONDITIONS" || word == "WHEN") return conditionsKey;
        // ELSE belongs to two statements, so the blocks before it have to decide.
        if (word == "ELSE") return enclosingBlock();
        if (word == "RECORDS") return firstOfStatement() == "SEARCH" ? "SEARCH" : "LOCATE";
        // In "step i from 1 to 5" TO comes after FROM and gives STEP. In "move self to 5,5" there
        // is no FROM, and TO goes on to the phrases.
        if (word == "BY" || (word == "TO" && followsFrom())) {
            const std::string first = firstOfStatement();
            // SORT owns only its BY.
            if (first == "STEP" || (first == "SORT" && word == "BY")) return first;
        }
        // The first match counts, so IS NOT IN must stand before IS NOT, or the longer one would
        // never be found from IS or NOT.
        for (const std::string_view phrase : phrases)
            if (isWithin(phrase)) return std::string(phrase);
        // What is sent or handled belongs to it.
        const std::string_view before = at_ > 0 && !words_[at_].startsStatement ? textAt(at_ - 1) : "";
        // "to handle buttonClick" gives HANDLE BUTTONCLICK at its last word. On HANDLE itself the
        // phrase TO HANDLE has already matched.
        if (before == "SEND" || before == "HANDLE") return std::string(before) + ' ' + word;
        return word;
    }

private:
    static constexpr const char *ifKey = "IF/THEN/ELSE", *conditionsKey = "CONDITIONS/WHEN/ELSE";

    std::string_view textAt(size_t index) const {
        // Empty behind the last word, so that phrases can be tried at the end of a script.
        return index < words_.size() ? std::string_view(words_[index].text) : std::string_view();
    }

    // The innermost block around the word that can have an ELSE.
    std::string enclosingBlock() const {
        constexpr std::string_view blocks[] = {
            "IF", "CONDITIONS", "WHILE", "STEP", "IN", "TO", "START", "LINKDLL", "TRANSLATEWINDOWMESSAGE"};
        // How many END words have been passed whose blocks haven't begun yet, going backwards.
        int closed = 0;
        for (size_t i = at_; i-- > 0;) {
            // Words within a statement don't count: "end conditions" closes one block and opens
            // none, and the TO of a STEP isn't a handler.
            if (!words_[i].startsStatement) continue;
            const std::string_view word = textAt(i);
            if (word == "END") {
                ++closed;
            } else if (std::ranges::find(blocks, word) != std::end(blocks)) {
                // With "if a", "conditions", "end conditions", "else" on lines of their own, END
                // makes this 1, CONDITIONS takes it back to 0, and IF is the answer. Open blocks
                // of other kinds, such as WHILE, are passed over.
                if (closed > 0)
                    --closed;
                else if (word == "CONDITIONS")
                    return conditionsKey;
                else if (word == "IF")
                    return ifKey;
            }
        }
        // A lone ELSE is taken for that of an IF.
        return ifKey;
    }

    size_t statementBegin() const {
        size_t i = at_;
        while (i > 0 && !words_[i].startsStatement) --i;
        return i;
    }
    std::string firstOfStatement() const { return words_[statementBegin()].text; }
    bool followsFrom() const {
        // Looks only at what stands before the word; a FROM behind it doesn't count.
        for (size_t i = statementBegin(); i < at_; ++i)
            if (textAt(i) == "FROM") return true;
        return false;
    }

    // Whether the word is one of the phrase's.
    bool isWithin(std::string_view phrase) const {
        const auto count = static_cast<size_t>(std::ranges::count(phrase, ' ')) + 1;
        // Tries each position that the word could have in the phrase. For IS NOT IN and word 5,
        // the phrase may begin at 3, 4 or 5; near the script's start there are fewer.
        for (size_t begin = at_ - std::min(at_, count - 1); begin <= at_; ++begin) {
            std::string there(textAt(begin));
            // Missing words add only a blank, which keeps a phrase cut off by the script's end
            // from matching.
            for (size_t i = 1; i < count; ++i) there.append(" ").append(textAt(begin + i));
            if (there == phrase) return true;
        }
        return false;
    }

    const Words words_;
    const size_t at_;
};

} // namespace

std::string statementKey(std::string_view script, size_t caret) {
    Words words = wordsOf(script);
    // Both ends count, so a caret right behind a word still belongs to it. Words have at least one
    // character between them, so two can't fit at once.
    const auto found = std::ranges::find_if(
        words, [caret](const Word &word) { return word.begin <= caret && caret <= word.end; });
    // In "request(|)" the caret touches no word, and there is no key.
    if (found == words.end()) return {};
    // Taken before the words are moved away below.
    const auto at = static_cast<size_t>(found - words.begin());
    return KeySearch(std::move(words), at).key();
}

} // namespace utilities
