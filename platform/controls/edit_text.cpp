/*
 * Keeps a text together with the list of its lines and converts between positions, lines and pixel
 * distances. A new text, font, tab stop list or wrapping width rebuilds the list in breakLines;
 * the lookups only read it. Breaking, measuring and hit testing all add up widths through advance,
 * so they agree on where a character stands. setOneLine and setPassword only store their values:
 * the lines follow at the next call that breaks them.
 */
#include "platform/controls/edit_text.h"

#include <algorithm>

namespace platform {

namespace {

constexpr std::string_view lineEnd = "\r\n";

// CR and LF count as blanks, so the word steps cross line ends.
bool isBlank(char character) {
    return character == ' ' || character == '\t' || character == '\r' || character == '\n';
}

} // namespace

void EditText::setFont(DeviceContext context, int tabUnit) {
    GetCharWidth(context, 0, 255, widths_.data());
    // At least 1, because advance divides by it.
    tabUnit_ = std::max(tabUnit, 1);
    breakLines();
}

void EditText::setTabStops(std::vector<int> pixels) {
    tabStops_ = std::move(pixels);
    breakLines();
}

void EditText::setWrap(int wrapAt) {
    if (std::exchange(wrapAt_, wrapAt) != wrapAt) breakLines();
}

void EditText::replace(int start, int end, std::string_view with) {
    text_.replace(static_cast<size_t>(start), static_cast<size_t>(end - start), with);
    breakLines();
}

// A tab's width depends on x, so a line has to be measured from its start. The tab goes to the
// first stop beyond x, which needs ascending stops, and past the last one to the next multiple of
// the unit: with 32, both 32 and 40 lead to 64.
int EditText::advance(int x, unsigned char character) const {
    if (password_) return x + widths_[password_];
    if (character != '\t') return x + widths_[character];
    const auto stop = std::ranges::upper_bound(tabStops_, x);
    if (stop != tabStops_.end()) return *stop;
    return (x / tabUnit_ + 1) * tabUnit_;
}

// Leaves at least one line, even for an empty text, and ascending starts, on which lineAt relies.
void EditText::breakLines() {
    lines_.clear();
    int start = 0, x = 0, afterBlank = 0; // where the line could be wrapped
    for (int i = 0; i < length(); ++i) {
        if (!isOneLine_ && std::string_view(text_).substr(static_cast<size_t>(i), 2) == lineEnd) {
            lines_.push_back({start, i - start});
            // In "ab\r\ncd" the end is found at 2; i moves on to the LF at 3, and the next line
            // starts at 4.
            start = afterBlank = ++i + 1;
            x = 0;
            continue;
        }
        const char character = text_[static_cast<size_t>(i)];
        x = advance(x, static_cast<unsigned char>(character));
        if (isBlank(character)) {
            afterBlank = i + 1; // blanks may hang over the edge
        } else if (wrapAt_ && x > wrapAt_ && i > start) {
            // Wraps behind the last blank, or before this character if the line has none. With
            // widths of 10 and wrapAt 50, "aaa bbb" overflows at i = 5: the line becomes {0, 4},
            // and measuring anew from 4 gives x = 20.
            const int next = afterBlank > start ? afterBlank : i;
            lines_.push_back({start, next - start});
            start = afterBlank = next;
            x = 0;
            for (int j = start; j <= i; ++j)
                x = advance(x, static_cast<unsigned char>(text_[static_cast<size_t>(j)]));
        }
    }
    lines_.push_back({start, length() - start});
}

std::string_view EditText::lineText(int line) const {
    const Line &place = lines_[static_cast<size_t>(line)];
    return std::string_view(text_).substr(static_cast<size_t>(place.start),
                                          static_cast<size_t>(place.length));
}

int EditText::lineAt(int position) const {
    const auto after = std::ranges::upper_bound(lines_, position, {}, &Line::start);
    return std::max(static_cast<int>(after - lines_.begin()) - 1, 0);
}

int EditText::xOf(int position) const {
    const int line = lineAt(position);
    int x = 0;
    const std::string_view text = lineText(line);
    const int end =
        std::min(position - lines_[static_cast<size_t>(line)].start, static_cast<int>(text.size()));
    for (int i = 0; i < end; ++i) x = advance(x, static_cast<unsigned char>(text[static_cast<size_t>(i)]));
    return x;
}

int EditText::positionAt(int line, int x) const {
    const std::string_view text = lineText(line);
    const int start = lines_[static_cast<size_t>(line)].start;
    int left = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        const int right = advance(left, static_cast<unsigned char>(text[i]));
        // The middle of a character decides: if it spans 10 to 20, x = 14 gives the gap before it
        // and 15 the one behind.
        if (x < (left + right) / 2) return start + static_cast<int>(i);
        left = right;
    }
    // The end of a wrapped line is the start of the next one: stay on this one.
    const int end = start + static_cast<int>(text.size());
    return lineAt(end) != line ? std::max(end - 1, start) : end;
}

int EditText::widthOf(int line) const {
    int x = 0;
    for (const char character : lineText(line)) x = advance(x, static_cast<unsigned char>(character));
    return x;
}

int EditText::widest() const {
    int width = 0;
    for (int line = 0; line < static_cast<int>(lines_.size()); ++line) width = std::max(width, widthOf(line));
    return width;
}

int EditText::nearestPosition(int position) const {
    position = std::clamp(position, 0, length());
    const bool within =
        position > 0 && std::string_view(text_).substr(static_cast<size_t>(position) - 1, 2) == lineEnd;
    // `within` counts as 1 and takes the position back before the CR.
    return position - within;
}

int EditText::nextPosition(int position) const {
    const bool atEnd = std::string_view(text_).substr(static_cast<size_t>(position), 2) == lineEnd;
    return std::min(position + (atEnd ? 2 : 1), length());
}

int EditText::previousPosition(int position) const {
    const bool afterEnd =
        position >= 2 && std::string_view(text_).substr(static_cast<size_t>(position) - 2, 2) == lineEnd;
    return std::max(position - (afterEnd ? 2 : 1), 0);
}

// Skips the rest of the word, then the blanks: in "ab  cd" from 0 to 4. previousWord passes the
// blanks first.
int EditText::nextWord(int position) const {
    const auto blank = [&](int at) { return isBlank(text_[static_cast<size_t>(at)]); };
    while (position < length() && !blank(position)) ++position;
    while (position < length() && blank(position)) ++position;
    return position;
}

int EditText::previousWord(int position) const {
    const auto blank = [&](int at) { return isBlank(text_[static_cast<size_t>(at)]); };
    while (position > 0 && blank(position - 1)) --position;
    while (position > 0 && !blank(position - 1)) --position;
    return position;
}

} // namespace platform
