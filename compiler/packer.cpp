#include "compiler/packer.h"

#include "compiler/hash.h"
#include "compiler/tables.h"
#include "data/packer-words.h"

#include <algorithm>
#include <array>
#include <memory>
#include <utility>
#include <vector>

namespace compiler {
namespace {

using Byte = unsigned char;

// The first byte of each code, with a small number added to it. Bytes below 0x80 stand for themselves.
enum Code : int {
    END = 0,
    SHORT_WORD_AND_BLANK = 0x80, // + word 0 to 15
    WORD_AND_BLANK = 0x90,       // + high byte of the word; low byte
    SHORT_WORD = 0xA0,
    WORD = 0xB0,
    NEAR = 0xC0,   // + length - 3; distance - 3
    FAR = 0xD0,    // + length - 4; distance in two bytes, low byte first
    LINE = 0xE0,   // + blanks behind the line break
    BLANKS = 0xF0, // + blanks - 2
    RUN = 0xFF,    // character; how often - 1
};
constexpr Byte ESCAPED = 0xF8; // only as the first byte of all

constexpr size_t MAX_SIZE = 0xFFFF;
constexpr size_t NEAR_MIN = 3, NEAR_MAX = 18, NEAR_REACH = 258;
constexpr size_t FAR_MIN = 4, FAR_MAX = 19;

constexpr bool startsWord(Byte c) {
    return ((c | 0x20) >= 'a' && (c | 0x20) <= 'z') || c == '_';
}
constexpr bool continuesWord(Byte c) {
    return startsWord(c) || (c >= '0' && c <= '9');
}

// The code of a word of the list, or -1.
int findWord(std::string_view word) {
    constexpr uint32_t places = std::size(PACKER_WORDS);
    for (uint32_t place = hashOf(word) % places; PACKER_WORDS[place] >= 0; place = (place + 1) % places)
        if (data::packerWords[PACKER_WORDS[place]].word == word) return PACKER_WORDS[place];
    return -1;
}

class Packer {
public:
    Packer(std::string_view text, bool escaped)
        : text(text), isLiteral(std::min(3 * text.size() + 2, MAX_SIZE) + 1),
          older(std::make_unique_for_overwrite<uint16_t[]>(isLiteral.size())) {
        packed.reserve(text.size() / 2 + 16);
        if (escaped) write(ESCAPED);
    }

    std::string pack() {
        while (at < text.size()) {
            if (packed.size() > MAX_SIZE) return {};
            const Byte c = Byte(text[at]);
            if (startsWord(c))
                packWord();
            else if (c == ' ')
                packBlanks();
            else if (c == '\r' && at + 1 < text.size() && text[at + 1] == '\n')
                packLine();
            else
                packRun(c);
        }
        write(END);
        return packed.size() <= MAX_SIZE ? std::move(packed) : std::string();
    }

private:
    // How often the character stands from a place on.
    size_t countRun(size_t from, char c, size_t limit) const {
        size_t end = from;
        while (end < text.size() && text[end] == c && end - from < limit) ++end;
        return end - from;
    }

    void write(int byte) { packed += char(byte); }

    // Literal characters can be referred to later, when at least three stand in a row.
    void writeLiteral(size_t length) {
        for (; length > 0; --length, ++at) {
            const size_t place = packed.size();
            packed += text[at];
            if (place > MAX_SIZE) return;
            isLiteral[place] = true;
            if (place < 2 || !isLiteral[place - 1] || !isLiteral[place - 2]) continue;
            older[place - 2] = std::exchange(newestAt(&packed[place - 2]), uint16_t(place - 1));
        }
    }

    uint16_t &newestAt(const char *three) { return newestPlaces[hashOf({three, 3}) % newestPlaces.size()]; }

    void packLine() {
        at += 2;
        const size_t blanks = countRun(at, ' ', 15);
        write(LINE + int(blanks));
        at += blanks;
    }

    void packBlanks() {
        size_t blanks = countRun(at, ' ', 16);
        if (packed.empty() && blanks == ESCAPED - BLANKS + 2)
            --blanks; // would look like the mark of an escaped text
        if (blanks == 1) return writeLiteral(1);
        write(BLANKS + int(blanks) - 2);
        at += blanks;
    }

    void packRun(Byte c) {
        const size_t count = countRun(at, char(c), 256);
        if (c != 0 && c < 0x80 && count <= 3) return writeLiteral(1);
        write(RUN);
        write(c);
        write(int(count) - 1);
        at += count;
    }

    void packWord() {
        size_t end = at;
        while (end < text.size() && continuesWord(Byte(text[end]))) ++end;
        const size_t length = end - at;
        const int word = findWord(text.substr(at, length));
        if (word < 0) {
            if (length < NEAR_MIN || !refer(length)) writeLiteral(length);
            return;
        }
        const bool blank = end < text.size() && text[end] == ' ';
        if (word < 16) {
            write((blank ? SHORT_WORD_AND_BLANK : SHORT_WORD) + word);
        } else {
            write((blank ? WORD_AND_BLANK : WORD) + (word >> 8));
            write(word & 0xFF);
        }
        at = end + blank;
    }

    // Writes a reference to an earlier place that holds at least the whole word; false when there is none.
    bool refer(size_t wordLength) {
        constexpr int TRIES = 32;
        size_t nearLength = 0, nearStart = 0, farLength = 0, farStart = 0;
        unsigned place = newestAt(text.data() + at);
        for (int i = 0; i < TRIES && place; ++i, place = older[place - 1]) {
            const size_t start = place - 1, distance = packed.size() - start;
            const size_t length = match(start);
            if (distance <= NEAR_REACH) {
                if (length > nearLength) nearLength = length, nearStart = start;
            } else if (length > farLength) {
                farLength = length, farStart = start;
            }
        }
        nearLength = std::min(nearLength, NEAR_MAX);
        farLength = std::min(farLength, FAR_MAX);
        if (farLength > nearLength && farLength >= std::max(FAR_MIN, std::min(wordLength, FAR_MAX))) {
            const size_t distance = packed.size() - farStart;
            if (distance > MAX_SIZE) return false;
            write(FAR + int(farLength - FAR_MIN));
            write(int(distance & 0xFF));
            write(int(distance >> 8));
            at += farLength;
            return true;
        }
        if (nearLength < std::max(NEAR_MIN, std::min(wordLength, NEAR_MAX))) return false;
        const size_t distance = packed.size() - nearStart;
        write(NEAR + int(nearLength - NEAR_MIN));
        write(int(distance - NEAR_MIN));
        at += nearLength;
        return true;
    }

    // How many characters of the text stand at an earlier place. Only literal ones count: a byte of a code
    // can look like a character.
    size_t match(size_t start) const {
        size_t length = 0;
        while (length < FAR_MAX && at + length < text.size() && start + length < packed.size() &&
               packed[start + length] == text[at + length] && isLiteral[start + length])
            ++length;
        return length;
    }

    std::string_view text;
    size_t at = 0;
    std::string packed;
    std::vector<bool> isLiteral; // by place in the packed text
    // By place: the one before it with the same three characters, + 1. Only written where a literal stands.
    std::unique_ptr<uint16_t[]> older;
    std::array<uint16_t, 1024> newestPlaces{}; // by a hash of three characters: the last place, + 1
};

class Unpacker {
public:
    Unpacker(std::string &text, std::string_view packed) : text(text), packed(packed) {}

    bool unpack() {
        text.clear();
        if (!packed.empty() && Byte(packed[0]) == ESCAPED) at = 1;
        while (at < packed.size() && text.size() <= MAX_SIZE) {
            const size_t start = at;
            const int first = read();
            if (first == END) return true;
            if (first < 0x80)
                text += char(first);
            else if (!expand(start, first & 0xF0, first & 0x0F))
                return false;
        }
        return false;
    }

private:
    int read() { return Byte(packed[at++]); }
    size_t left() const { return packed.size() - at; }

    bool expand(size_t start, int code, int number) {
        switch (code) {
        case SHORT_WORD_AND_BLANK: return word(number, true);
        case SHORT_WORD: return word(number, false);
        case WORD_AND_BLANK: return left() >= 1 && word(number << 8 | read(), true);
        case WORD: return left() >= 1 && word(number << 8 | read(), false);
        case NEAR: return left() >= 1 && copy(start, source(start), number + NEAR_MIN);
        case FAR: return left() >= 2 && copy(start, source(start), number + FAR_MIN);
        case LINE: text.append("\r\n").append(size_t(number), ' '); return true;
        default: break;
        }
        if (number < 15) {
            text.append(size_t(number) + 2, ' ');
            return true;
        }
        if (left() < 2) return false;
        const int character = read();
        text.append(size_t(read()) + 1, char(character));
        return true;
    }

    bool word(int code, bool blank) {
        if (code >= int(std::size(data::packerWords))) return false;
        text += data::packerWords[code].word;
        if (blank) text += ' ';
        return true;
    }

    // Where the reference at a place points to; beyond the end when it points in front of the text.
    size_t source(size_t place) const {
        const size_t distance = (Byte(packed[place]) & 0xF0) == NEAR
                                    ? Byte(packed[place + 1]) + NEAR_MIN
                                    : size_t(Byte(packed[place + 1]) | Byte(packed[place + 2]) << 8);
        return distance > 0 && distance <= place ? place - distance : packed.size();
    }

    bool copy(size_t start, size_t from, size_t length) {
        at = start + ((Byte(packed[start]) & 0xF0) == NEAR ? 2 : 3);
        // A near reference can point to another reference, and then means what that one means.
        while ((Byte(packed[start]) & 0xF0) == NEAR && from + 2 < start && isReference(from))
            from = source(from);
        if (from + length > start) return false;
        const std::string_view copied = packed.substr(from, length);
        text += copied;
        return copied.find('\0') == copied.npos;
    }

    bool isReference(size_t place) const { return (Byte(packed[place]) & 0xE0) == NEAR; }

    std::string &text;
    std::string_view packed;
    size_t at = 0;
};

} // namespace

std::string packText(std::string_view text, bool escaped) {
    return Packer(text, escaped).pack();
}

bool unpackText(std::string &text, std::string_view packed) {
    return Unpacker(text, packed).unpack();
}

} // namespace compiler
