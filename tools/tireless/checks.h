// What must hold after each step of a session, whatever has happened in it.
#pragma once

#include "engine/books/layers.h"
#include "engine/clients/clients.h"
#include "engine/text/text.h"
#include "platform/scenario/stage.h"
#include "platform/surface.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace tireless {

// A text on the screen: the segment in which its words lie, and its field.
using TextPlace = std::pair<std::optional<uint16_t>, engine::FieldName>;

// How far a text has been scrolled, down or sideways.
struct Scrolled {
    int hidden = 0, last = 0; // before what shows; of that, the last line or letter
    int room = 0, free = 0;   // in the field; of that, behind the end of the text
    int wasFree = 0;          // when somebody has scrolled it on purpose

    // All would fit, or the last hidden one would, with more than a quarter of the field free.
    bool isTooFar() const {
        return hidden > 0 && free > wasFree && free >= last && (free >= hidden || free > room / 4);
    }
};

// The text in which somebody writes.
struct Writing {
    TextPlace place;
    std::string words;
    int caret = 0;
    engine::TextRange selected;

    friend bool operator==(const Writing &, const Writing &) = default;
};

class Checks {
public:
    explicit Checks(std::vector<std::string> scenario) : lines_(std::move(scenario)) {}

    // After each step of the scenario with these lines.
    void look(platform::Stage &stage);

private:
    // An open book after the last step.
    struct Book {
        std::string text;
        engine::Client window; // one of those that show it
        bool canUndo = false;
        // The window whose last command can be undone, and the text before it; none: that isn't known.
        engine::Client writer;
        std::optional<std::string> before;
        const engine::Layer *shown = nullptr; // in this window
    };

    bool askForBooks(platform::Stage &stage, const std::string &step, bool mayWait);
    void checkPicture(platform::Stage &stage);
    void checkBooks(const std::string &step);
    bool hasHandlers() const;
    void checkUndo(const std::string &step, const Book &was, Book &now);
    void checkTexts(const std::string &step);
    void checkClick(const engine::ScriptMessage &click);

    const std::vector<std::string> lines_;
    // After the last step:
    std::optional<platform::Surface> picture_;
    std::map<uint32_t, Book> books_; // by their stamps
    bool wasScriptRunning_ = false, wentLettersToPage_ = false;
    std::map<TextPlace, Scrolled> texts_;
    std::optional<Writing> writing_;
    bool hasDeleted_ = false; // by the last step, where the caret stands
    bool wasTold_ = false;    // in a box, why something doesn't go
    std::string clickFault_;  // since then
};

// After the program has ended: the books in the current folder are sound, and hold all that was written into
// them. Who writes something notes it by a file, such as "#12#.note", which tells in what. Empty: all is
// well.
std::string faultInFiles();

} // namespace tireless
