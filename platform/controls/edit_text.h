// The text of an EDIT control and the lines that it breaks into. Knows nothing of windows.
//
// Lines end with CR LF in the text, unless all of it is to show in one. A position counts characters from the
// start; it never lies between CR and LF. Where a line is wrapped, the position belongs to the start of the
// next one.
#pragma once

#include "platform/fonts.h"

#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

class EditText {
public:
    struct Line {
        int start, length; // without its end
    };

    const std::string &text() const { return text_; }
    int length() const { return static_cast<int>(text_.size()); }
    const std::vector<Line> &lines() const { return lines_; }
    std::string_view lineText(int line) const;

    // What lines are made by. `wrapAt` is their greatest width in pixels; 0: they are never wrapped.
    void setFont(DeviceContext context, int tabUnit);
    void setTabStops(std::vector<int> pixels);
    void setWrap(int wrapAt);
    void setOneLine(bool is) { isOneLine_ = is; }
    void setPassword(unsigned char character) { password_ = character; }
    unsigned char password() const { return password_; }

    void replace(int start, int end, std::string_view with);

    int lineAt(int position) const;
    // Distance of a position from the left end of its line, and the way back: the nearest gap between two
    // characters.
    int xOf(int position) const;
    int positionAt(int line, int x) const;
    int widthOf(int line) const;
    int widest() const;

    int nearestPosition(int position) const; // inside the text and not within a line end
    int nextPosition(int position) const;    // over a line end in one step
    int previousPosition(int position) const;
    int nextWord(int position) const;
    int previousWord(int position) const;

    // Where the next character of a line begins when the last one ended at x.
    int advance(int x, unsigned char character) const;

private:
    void breakLines();

    std::string text_;
    std::vector<Line> lines_{{0, 0}};
    std::array<int, 256> widths_{};
    std::vector<int> tabStops_;
    int tabUnit_ = 1, wrapAt_ = 0;
    bool isOneLine_ = false;
    unsigned char password_ = 0;
};

} // namespace platform
