#include "compiler/packer.h"

#include "compiler/hash.h"
#include "compiler/tables.h"
#include "data/packer-words.h"

#include <algorithm>
#include <array>
#include <memory>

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

struct Word {
    size_t length = 0;
    uint32_t hash = HASH_START;
    int code = -1; // of a word of the list
};

// The word with which the text begins.
Word wordAt(std::string_view text) {
    static constexpr auto belongs = [] {
        std::array<bool, 256> belongs{};
        for (int c = 0; c < 256; ++c) belongs[c] = continuesWord(Byte(c));
        return belongs;
    }();
    Word word;
    for (; word.length < text.size() && belongs[Byte(text[word.length])]; ++word.length)
        word.hash = hashStep(word.hash, Byte(text[word.length]));

    constexpr uint32_t places = std::size(PACKER_WORDS);
    for (uint32_t place = word.hash % places; PACKER_WORDS[place] >= 0; place = (place + 1) % places) {
        if (data::packerWords[PACKER_WORDS[place]].word != text.substr(0, word.length)) continue;
        word.code = PACKER_WORDS[place];
        break;
    }
    return word;
}

class Packer {
public:
    Packer(std::string_view text, bool escaped)
        : text(text), packed(std::make_unique_for_overwrite<char[]>(room(text))) {
        if (escaped) write(ESCAPED);
    }

    std::string pack() {
        while (at < text.size() && size <= MAX_SIZE) {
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
        return size <= MAX_SIZE ? std::string(packed.get(), size) : std::string();
    }

private:
    // A character takes up to three bytes. The last code and the end can lie beyond what fits into a book.
    static size_t room(std::string_view text) { return std::min(3 * text.size() + 2, MAX_SIZE + 4); }

    // How often the character stands from a place on.
    size_t countRun(size_t from, char c, size_t limit) const {
        size_t end = from;
        while (end < text.size() && text[end] == c && end - from < limit) ++end;
        return end - from;
    }

    void write(int byte) { packed[size++] = char(byte); }

    void writeLiteral(size_t length) {
        for (const size_t end = at + length; at < end && size <= MAX_SIZE; ++at) packed[size++] = text[at];
    }

    void packLine() {
        at += 2;
        const size_t blanks = countRun(at, ' ', 15);
        write(LINE + int(blanks));
        at += blanks;
    }

    void packBlanks() {
        size_t blanks = countRun(at, ' ', 16);
        if (size == 0 && blanks == ESCAPED - BLANKS + 2)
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
        const Word word = wordAt(text.substr(at));
        if (word.code < 0) {
            if (word.length < NEAR_MIN) return writeLiteral(word.length);
            uint16_t &newest = newestPlaces[word.hash % newestPlaces.size()];
            if (newest && refer(newest - 1u, word.length)) return;
            newest = uint16_t(size + 1);
            writeLiteral(word.length);
            return;
        }
        const size_t end = at + word.length;
        const bool blank = end < text.size() && text[end] == ' ';
        if (word.code < 16) {
            write((blank ? SHORT_WORD_AND_BLANK : SHORT_WORD) + word.code);
        } else {
            write((blank ? WORD_AND_BLANK : WORD) + (word.code >> 8));
            write(word.code & 0xFF);
        }
        at = end + blank;
    }

    // Writes a reference to an earlier word if it is the same and near enough. What follows it may belong to
    // it too.
    bool refer(size_t start, size_t wordLength) {
        const size_t distance = size - start, length = match(start);
        if (distance <= NEAR_REACH && length >= std::min(wordLength, NEAR_MAX)) {
            const size_t used = std::min(length, NEAR_MAX);
            write(NEAR + int(used - NEAR_MIN));
            write(int(distance - NEAR_MIN));
            at += used;
            return true;
        }
        if (length < std::max(FAR_MIN, std::min(wordLength, FAR_MAX)) || distance > MAX_SIZE) return false;
        write(FAR + int(length - FAR_MIN));
        write(int(distance & 0xFF));
        write(int(distance >> 8));
        at += length;
        return true;
    }

    // How many characters of the text stand at an earlier place, where a word begins. What isn't a character
    // there begins with a byte from 0x80 on.
    size_t match(size_t start) const {
        const size_t most = std::min({FAR_MAX, text.size() - at, size - start});
        size_t length = 0;
        while (length < most && packed[start + length] == text[at + length] && Byte(text[at + length]) < 0x80)
            ++length;
        return length;
    }

    std::string_view text;
    size_t at = 0;
    std::unique_ptr<char[]> packed;
    size_t size = 0;                           // of it
    std::array<uint16_t, 1024> newestPlaces{}; // by the hash of a word: its last place, + 1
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
