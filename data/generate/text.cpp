/*
 * Turns the texts of tables into Windows-1252 characters and writes texts and names as C++ source.
 * A CharacterSet is built from a table of 256 codes and keeps two things: the code for each
 * non-ASCII UTF-8 form, and the lower-case form of each code. decode uses the first, and addHashes
 * uses both, as it hashes decoded names. literal expects characters that are already decoded,
 * while identifier works on a name as it is given.
 */
#include "text.h"

#include <cctype>

namespace generate {
namespace {

// Pairs of the character behind the backslash and the one it stands for, so the length must stay
// even.
constexpr std::string_view escapes = "t\tr\rn\n\\\\\"\"";

// A space stands around each word, also at both ends, so that a search with spaces finds whole
// words only.
constexpr std::string_view keywords =
    " and auto bool break case catch char class const continue default delete do double else enum "
    "explicit export extern false float for friend goto if inline int long mutable namespace new not "
    "operator or private protected public register return short signed sizeof static struct switch "
    "template this throw true try typedef union unsigned using virtual void volatile while xor ";

// One escape at the start of text, which is shortened.
char readEscape(const Table &table, const Row &row, std::string_view &text) {
    // A lone backslash at the end gives 0, which matches no pair and ends in the fault below.
    const char kind = text.size() > 1 ? text[1] : 0;
    for (size_t i = 0; i < escapes.size(); i += 2)
        if (kind == escapes[i]) return text.remove_prefix(2), escapes[i + 1];
    long code;
    // Exactly two hexadecimal digits belong to the escape: "\x41B" is the character 0x41 followed
    // by "B".
    if (kind != 'x' || text.size() < 4 || !readNumber("0x" + std::string(text.substr(2, 2)), code))
        table.fail(row, "The escape \"" + std::string(text.substr(0, 2)) + "\" is unknown.");
    text.remove_prefix(4);
    return static_cast<char>(code);
}

} // namespace

CharacterSet::CharacterSet(const Table &characters) {
    if (characters.rows.size() != lower.size()) throw Fault(characters.path + ":2: There must be 256 codes.");
    for (const Row &row : characters.rows) {
        long code = 0, folded = 0;
        // The code must equal the index of its row. With 256 rows this fills each place of lower
        // exactly once.
        if (!readNumber(characters.cell(row, "code"), code) ||
            !readNumber(characters.cell(row, "lower"), folded) || code != &row - characters.rows.data())
            characters.fail(row, "The codes 0 to 255 must stand in order, each with its lower-case form.");
        lower[code] = static_cast<unsigned char>(folded);
        const std::string &form = characters.cell(row, "char");
        // ASCII is left out, as decode takes it over directly.
        if (static_cast<unsigned char>(form[0]) >= 0x80) codes[form] = static_cast<char>(code);
    }
}

std::string CharacterSet::decode(const Table &table, const Row &row, std::string_view cell) const {
    std::string text;
    while (!cell.empty()) {
        const auto first = static_cast<unsigned char>(cell[0]);
        if (first == '\\') {
            text += readEscape(table, row, cell);
        } else if (first < 0x80) {
            text += cell[0];
            cell.remove_prefix(1);
        } else {
            // The first byte tells the length in UTF-8: "é" is C3 A9 and takes two bytes, "€" is
            // E2 82 AC and takes three. Longer forms are cut to three bytes and end in the fault.
            const std::string_view form = cell.substr(0, first >= 0xE0 ? 3 : 2);
            const auto found = codes.find(form);
            if (found == codes.end())
                table.fail(row, "\"" + std::string(form) + "\" is not in Windows-1252.");
            text += found->second;
            cell.remove_prefix(form.size());
        }
    }
    return text;
}

// Books store this hash, the sum of the squares of the lower-case characters, and names are searched by it.
void CharacterSet::addHashes(Table &table) const {
    for (size_t i = 0; i < table.columns.size(); ++i) {
        if (table.columns[i].type != "hashed") continue;
        // The insertion moves this column to i + 1, where the loop meets it next; the changed type
        // keeps it from being hashed again.
        table.columns[i].type = "text";
        table.columns.insert(table.columns.begin() + i, {.name = "hash", .type = "u16", .sorted = true});
        for (Row &row : table.rows) {
            unsigned sum = 0;
            for (const unsigned char c : decode(table, row, row.cells[i])) sum += lower[c] * lower[c];
            // Only the low 16 bits count: "zzzzz" sums to 5 * 14884 = 74420 and gives 8884.
            // data::nameHash must compute the same value, or names are not found.
            row.cells.insert(row.cells.begin() + i, std::to_string(sum & 0xFFFF));
        }
    }
}

std::string literal(std::string_view text) {
    std::string result = "\"";
    for (const unsigned char c : text) {
        // The question mark is escaped as well, because two in a row can begin a trigraph.
        if (c >= ' ' && c < 0x7F && c != '"' && c != '\\' && c != '?') {
            result += static_cast<char>(c);
        } else { // three octal digits never run into the next character
            result += '\\';
            for (const int shift : {6, 3, 0}) result += static_cast<char>('0' + (c >> shift & 7));
        }
    }
    // The length is written out so that a text with a zero character keeps what follows it.
    return "{" + result + "\", " + std::to_string(text.size()) + "}";
}

std::string identifier(std::string_view name) {
    std::string result;
    bool capital = false;
    for (const char c : name) {
        const bool usable = std::isalnum(static_cast<unsigned char>(c)) || c == '_';
        // "file name" becomes "fileName". Unusable characters at the front do not lead to a
        // capital.
        if (usable) result += capital && !result.empty() ? static_cast<char>(std::toupper(c)) : c;
        capital = !usable;
    }
    if (result.empty()) return "none";
    // "3d" becomes "n3d" and "new" becomes "new_".
    if (std::isdigit(static_cast<unsigned char>(result[0]))) result.insert(0, "n");
    if (keywords.find(" " + result + " ") != keywords.npos) result += '_';
    return result;
}

} // namespace generate
