// Makes the tables of the compiler from those in data/: parser, dictionary of the scanner, words of packed
// text.
//
// Runs when the system is built. What it finds wrong with the tables ends the build with a sentence.
#include "compiler/generate/lalr.h"
#include "compiler/hash.h"
#include "compiler/table_types.h"

#include "data/characters.h"
#include "data/packer-words.h"
#include "data/precedence.h"

#include <algorithm>
#include <fstream>
#include <iostream>
#include <iterator>
#include <numeric>
#include <set>
#include <sstream>

namespace compiler::generate {
namespace {

using data::Token;

// The sentence is put together even when the condition holds. A failure travels as an exception to
// main(), which prints it.
void require(bool holds, const std::string &sentence) {
    if (!holds) throw std::runtime_error(sentence);
}

// An array in C++, with a row from each value.
template<class Rows, class Write>
void writeArray(std::ostream &out, const std::string &name, const Rows &rows, Write write) {
    // The name carries the element type too: "StateInfo STATES" becomes the declaration of an
    // array STATES of StateInfo.
    out << "inline constexpr " << name << "[] = {";
    int count = 0;
    for (const auto &row : rows) {
        // Begins a new line before rows 0, 16, 32 and so on.
        out << (count++ % 16 ? "" : "\n    ");
        write(row);
        out << ",";
    }
    out << "\n};\n\n";
}

// Numbers go out as plain ints; one that does not fit the declared type is a narrowing error when
// the generated header is compiled.
void writeNumbers(std::ostream &out, const std::string &name, const std::vector<int> &numbers) {
    writeArray(out, name, numbers, [&](int number) { out << number; });
}

std::string lower(std::string_view text) {
    std::string result(text);
    // Through unsigned char, so that bytes from 128 up do not become negative indices.
    for (char &c : result) c = char(data::characters[static_cast<unsigned char>(c)].lower);
    return result;
}

int terminalOf(Token token) {
    const auto found = std::find_if(std::begin(data::tokens), std::end(data::tokens),
                                    [&](const data::TokenInfo &info) { return info.number == token; });
    require(found != std::end(data::tokens), "A production holds an unknown token.");
    // A terminal is the position of its token in data::tokens, not the token's own number. The
    // parser builder takes terminal 0 as the end of the text, so that token must have the first
    // row.
    return int(found - std::begin(data::tokens));
}

const int TERMINALS = int(std::size(data::tokens));

int symbolOf(int number) {
    // Nonterminals follow the terminals without a gap: accept becomes TERMINALS, the one numbered
    // two higher becomes TERMINALS + 2.
    return number >= int(data::Nonterminal::accept) ? TERMINALS + number - int(data::Nonterminal::accept)
                                                    : terminalOf(Token(number));
}

Grammar readGrammar() {
    Grammar grammar;
    grammar.terminals = TERMINALS;
    // Terminals without a row in data::precedence keep level 0, which means none, and count as
    // left-associative.
    grammar.levels.resize(TERMINALS);
    grammar.associativity.resize(TERMINALS);
    for (const data::Precedence &row : data::precedence) {
        grammar.levels[terminalOf(row.token)] = row.level;
        if (row.associativity == data::Associativity::right)
            grammar.associativity[terminalOf(row.token)] = Associativity::RIGHT;
    }
    for (const data::Production &row : data::grammar) {
        Production production;
        production.left = symbolOf(int(row.left));
        for (const uint16_t symbol : row.right) production.right.push_back(symbolOf(symbol));
        // Takes the level of the token that the row names, so the precedences must have been read
        // before. A default Token leaves the level at 0.
        if (row.precedence != Token()) production.level = grammar.levels[terminalOf(row.precedence)];
        // The count comes from left sides alone, so the nonterminal with the highest number needs
        // a production of its own.
        grammar.symbols = std::max(grammar.symbols, production.left + 1);
        grammar.productions.push_back(production);
    }
    return grammar;
}

// The scanner and the classifier were made for an automaton of exactly this shape: they ask it what it could
// take.
void check(const Automaton &automaton) {
    // Counts the states whose reduction needs no look at the next token.
    int withoutReading = 0;
    for (const State &state : automaton.states) withoutReading += state.onlyReduction >= 0;
    std::ostringstream shape;
    shape << automaton.states.size() << " states, " << automaton.reduceReduce << " reduce/reduce and "
          << automaton.openShiftReduce << " open shift/reduce conflicts, " << withoutReading
          << " states that reduce without reading";
    // A change to the grammar that alters one of these counts ends the build here. The sentence
    // shows the new shape, to compare with the expected one.
    require(shape.str() == "1229 states, 0 reduce/reduce and 16 open shift/reduce conflicts, 446 states that "
                           "reduce without reading",
            "The grammar gives another parser: " + shape.str());
    // Terminal 0 is the end of the text. The state exists, since the count of states was checked
    // just above.
    require(automaton.states[4].actions.at(0).kind == Action::ACCEPT, "State 4 does not accept.");

    // The word after these markers must not have been read when they run.
    for (const State &state : automaton.states)
        for (auto [terminal, action] : state.actions)
            if (action.kind == Action::REDUCE && state.onlyReduction < 0)
                require(data::grammar[action.target].does != data::ParserAction::nameFollows,
                        "Production " + std::to_string(action.target) +
                            " runs after the next word was read.");
}

// Rows of a sparse table laid into one array, so that they share its gaps. A cell tells its column, and
// different rows begin at different places, so a cell that belongs to another row is recognized. Equal rows
// are stored once.
struct Comb {
    // Cell c of row r lies at start[r] + c and belongs to the row only if column there equals c;
    // free cells hold -1, which no column equals.
    std::vector<int> start; // of each row
    std::vector<int> column, value;

    explicit Comb(const std::vector<std::map<int, int>> &rows) : start(rows.size()) {
        // Serves first to drop equal rows, then to remember where each distinct row was placed.
        std::map<std::map<int, int>, int> known;
        std::vector<const std::map<int, int> *> order;
        for (const auto &row : rows)
            if (known.emplace(row, 0).second) order.push_back(&row);
        // The fullest rows go first, while the array is still empty; small ones then fit into the
        // gaps. The stable sort keeps the output the same from build to build.
        std::stable_sort(order.begin(), order.end(), [](auto *a, auto *b) { return a->size() > b->size(); });
        for (const auto *row : order) known[*row] = place(*row);
        for (size_t i = 0; i < rows.size(); ++i) start[i] = known[rows[i]];
    }

private:
    // Takes the first start at which every cell of the row is free. With {0:5, 3:7} at 0, the row
    // {0:9, 1:8} goes to 1: its cells fill places 1 and 2. Asking the first row for column 1 then
    // finds column 0 there, so the cell is not its own.
    int place(const std::map<int, int> &row) {
        int at = 0;
        // No two distinct rows may share a start, even if their cells do not collide: the column
        // alone could not tell them apart. An empty row takes a start of its own as well.
        while (taken.contains(at) || std::any_of(row.begin(), row.end(), [&](auto cell) {
                   return at + cell.first < int(column.size()) && column[at + cell.first] >= 0;
               }))
            ++at;
        for (auto [place, content] : row) {
            if (at + place >= int(column.size())) {
                // Places passed over on the way become free cells with -1.
                column.resize(at + place + 1, -1);
                value.resize(at + place + 1);
            }
            column[at + place] = place;
            value[at + place] = content;
        }
        taken.insert(at);
        return at;
    }

    // Starts already given out.
    std::set<int> taken;
};

// Where a state leads by a symbol. What would only be renamed there, by productions that do nothing, gets its
// last name at once.
int target(const Grammar &grammar, const Automaton &automaton, const State &from, int direct) {
    // Follows a chain of such renamings to its end. Suppose a symbol leads to a state that only
    // reduces E : T and does nothing else. Taking the one symbol off again would return to `from`,
    // so its goto by E is the place to go at once. Productions of another length or with an action
    // stop the chain, as they must really run.
    for (;;) {
        const int only = automaton.states[direct].onlyReduction;
        if (only < 0 || grammar.productions[only].right.size() != 1 ||
            data::grammar[only].does != data::ParserAction::none)
            return direct;
        direct = from.gotos.at(grammar.productions[only].left);
    }
}

void writeAutomaton(std::ostream &out, const Grammar &grammar, const Automaton &automaton) {
    // Tokens that many states take get the first columns: so the rows lie closer together.
    std::vector<int> uses(TERMINALS), order(TERMINALS), column(TERMINALS);
    // Counts over all states how often each terminal has an action.
    for (const State &state : automaton.states)
        for (const auto &[terminal, action] : state.actions) ++uses[terminal];
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return uses[a] > uses[b]; });
    // order tells which terminal stands in each column; this turns it round, to the column of each
    // terminal.
    for (int i = 0; i < TERMINALS; ++i) column[order[i]] = i;

    std::vector<std::map<int, int>> moves, gotos;
    std::vector<int> onlyReduction;
    for (const State &state : automaton.states) {
        std::map<int, int> row;
        // A state that reduces without reading keeps an empty row: its reduction goes into STATES
        // instead.
        if (state.onlyReduction < 0)
            for (auto [terminal, action] : state.actions)
                row[column[terminal]] =
                    action.kind == Action::REDUCE ? ParserMove::REDUCE | action.target
                    : action.kind == Action::ACCEPT
                        ? int(ParserMove::ACCEPT)
                        : ParserMove::SHIFT | target(grammar, automaton, state, action.target);
        moves.push_back(row);
        row.clear();
        // Goto columns count nonterminals from 0, the same numbering that writeProductions gives
        // to left sides.
        for (auto [symbol, direct] : state.gotos)
            row[symbol - grammar.terminals] = target(grammar, automaton, state, direct);
        gotos.push_back(row);
        // 0 can stand for no such reduction, because production 0 is never reduced.
        onlyReduction.push_back(std::max(0, state.onlyReduction));
    }
    Comb moveTable(moves), gotoTable(gotos);
    // Every column can be asked for in every row, so the array reaches as far beyond the last row.
    moveTable.column.resize(moveTable.column.size() + TERMINALS, -1);
    // Keeps both arrays equally long, since each entry of MOVES is written from the two.
    moveTable.value.resize(moveTable.column.size());
    std::vector<size_t> indices(onlyReduction.size());
    std::iota(indices.begin(), indices.end(), 0);
    writeArray(out, "StateInfo STATES", indices, [&](size_t i) {
        out << "{" << onlyReduction[i] << "," << moveTable.start[i] << "," << gotoTable.start[i] << "}";
    });
    indices.resize(moveTable.column.size());
    std::iota(indices.begin(), indices.end(), 0);
    writeArray(out, "ParserMove MOVES", indices,
               [&](size_t i) { out << "{" << moveTable.column[i] << "," << moveTable.value[i] << "}"; });
    // Goes out without its columns. In an LR parser the goto after a reduction always exists, so
    // the cell needs no check that it belongs to the row.
    writeNumbers(out, "uint16_t GOTO", gotoTable.value);

    // Turns a token's own number into its column. The size comes from the last row of
    // data::tokens, which must therefore hold the highest number.
    std::vector<int> terminals(int(data::tokens[TERMINALS - 1].number) + 1);
    for (int i = 0; i < TERMINALS; ++i) terminals[int(data::tokens[i].number)] = column[i];
    writeNumbers(out, "uint16_t TERMINAL", terminals);
}

// The symbols that pass a number on: words of a table, and what is made of numbers or lists.
std::set<uint16_t> symbolsWithNumber() {
    // Starts with the tokens that carry a value and adds left sides whose productions pass a
    // number on.
    std::set<uint16_t> found;
    for (const data::TokenInfo &token : data::tokens)
        if (token.kind == data::TokenKind::value) found.insert(uint16_t(token.number));
    const auto passesNumber = [&](const data::Production &row) {
        const auto hasNumber = [&](size_t place) {
            // The bound comes first, so a production with an empty right side has no number to
            // pass.
            return place < row.right.size() && found.contains(row.right[place]);
        };
        switch (row.does) {
        // A production that does nothing hands on what its first symbol had.
        case data::ParserAction::none: return hasNumber(0);
        case data::ParserAction::list:
        case data::ParserAction::append: return true;
        case data::ParserAction::pass: {
            std::istringstream parts{std::string(row.parts)};
            // One part that gives a number is enough. Parts count symbols from 1, so "2" asks
            // about the right side at index 1.
            for (std::string part; parts >> part;)
                if (part[0] == '=' || part[0] == '#' || (isdigit(part[0]) && hasNumber(std::stoul(part) - 1)))
                    return true;
            return false;
        }
        default: return false;
        }
    };
    // Repeats while the set grows, because a production may use a nonterminal that is found only
    // by a later row. The set never shrinks, so this ends.
    for (size_t before = 0; before != found.size();) {
        before = found.size();
        for (const data::Production &row : data::grammar)
            if (passesNumber(row)) found.insert(uint16_t(row.left));
    }
    return found;
}

// data/README.md tells how parts are written.
Part readPart(const std::string &text, const data::Production &production) {
    static const std::map<std::string, Part::Kind> words = {
        {"-", Part::OMITTED},          {"self", Part::SELF},
        {"target", Part::TARGET},      {"thisPage", Part::THIS_PAGE},
        {"thisBook", Part::THIS_BOOK}, {"thisBackground", Part::THIS_BACKGROUND},
        {"command", Part::COMMAND},
    };
    // Written numbers start at 1, stored places at 0. Text that is no number makes std::stoi
    // throw, which ends the build too.
    const auto symbol = [&](const std::string &number) {
        const int place = std::stoi(number) - 1;
        require(place >= 0 && place < int(production.right.size()),
                "Production " + std::to_string(production.number) + " has no symbol " + number + ".");
        return place;
    };
    // Whole words are tried before the prefixes: otherwise "-" would get as far as std::stoi,
    // which throws for it.
    if (const auto found = words.find(text); found != words.end()) return {found->second, 0, 0, 0};
    if (text[0] == '\'') return {Part::WORD, uint8_t(symbol(text.substr(1))), 0, 0};
    if (text[0] == '#') return {Part::CLASS, uint8_t(symbol(text.substr(1))), 0, 0};
    if (text[0] != '=') return {Part::SYMBOL, uint8_t(symbol(text)), 0, 0};
    // A sum of constants and of numbers known only while parsing. "=3+$2" gives number 3, unless a
    // token is named 3, and sets bit 1 of added, because symbol 2 has place 1. A token's name
    // stands for its number.
    Part part{Part::NUMBER, 0, 0, 0};
    std::istringstream terms(text.substr(1));
    for (std::string term; std::getline(terms, term, '+');) {
        const auto token = std::find_if(std::begin(data::tokens), std::end(data::tokens),
                                        [&](const data::TokenInfo &info) { return info.name == term; });
        if (term[0] == '$') {
            // Worked out once, at the first term that needs it.
            static const std::set<uint16_t> withNumber = symbolsWithNumber();
            const int place = symbol(term.substr(1));
            require(withNumber.contains(production.right[place]),
                    "Production " + std::to_string(production.number) + ": symbol " + term.substr(1) +
                        " has no number.");
            // One bit for each place, so a symbol named twice is still added once.
            part.added |= 1 << place;
        } else
            part.number += token != std::end(data::tokens) ? int(token->number) : std::stoi(term);
    }
    return part;
}

// Rows keep the order of data::grammar, so the production numbers in the automaton's actions are
// indices into PRODUCTIONS.
void writeProductions(std::ostream &out, const Grammar &grammar) {
    std::vector<Part> parts;
    writeArray(out, "ProductionInfo PRODUCTIONS", data::grammar, [&](const data::Production &row) {
        // Each row points to its parts in one common list: with ten parts stored, a row with two
        // more writes first 10 and count 2. The list is complete only when all rows are out, so
        // PARTS follows.
        const size_t first = parts.size();
        std::istringstream texts{std::string(row.parts)};
        for (std::string text; texts >> text;) parts.push_back(readPart(text, row));
        out << "{" << symbolOf(int(row.left)) - grammar.terminals << "," << row.right.size() << ","
            << parts.size() - first << "," << first << ",Token(" << int(row.token) << "),ParserAction("
            << int(row.does) << ")}";
    });
    writeArray(out, "Part PARTS", parts, [&](const Part &part) {
        out << "{Part::Kind(" << int(part.kind) << ")," << int(part.symbol) << "," << part.number << ","
            << part.added << "}";
    });
}

void writeMeaning(std::ostream &out, const data::ScannerWord &row) {
    // The inner list goes into a place for three tokens. Shorter lists leave the rest
    // value-initialized, and the count before them tells how many are real.
    require(row.tokens.size() <= 3, std::string(row.word) + " can be more than three tokens.");
    out << "{WordTable(" << int(row.table) << "),WordRule(" << int(row.rule) << ")," << row.tokens.size()
        << ",{";
    for (const Token token : row.tokens) out << "Token(" << int(token) << "),";
    out << "}," << row.number << "," << row.otherwise << "}";
}

void writeDictionary(std::ostream &out) {
    // All rows for one word, whichever table they come from, in the order of the data. The
    // reserved rows only set the mark and add no meaning.
    struct Word {
        std::vector<const data::ScannerWord *> meanings;
        bool reserved = false;
    };
    // Keys are in lower case, so spellings that differ only in case fall together; the map's order
    // makes the output repeatable.
    std::map<std::string, Word> words;
    std::vector<const data::ScannerWord *> operators;
    for (const data::ScannerWord &row : data::scannerWords) {
        if (row.table == data::WordTable::operators)
            operators.push_back(&row);
        else if (row.table == data::WordTable::reserved)
            words[lower(row.word)].reserved = true;
        else
            words[lower(row.word)].meanings.push_back(&row);
    }

    constexpr uint32_t PLACES = 2048;
    // At least half the places stay free, 1024 words at most, which keeps the searches short and
    // makes sure that they end.
    require(words.size() * 2 <= PLACES, "The dictionary of the scanner is too full.");
    std::vector<DictionaryWord> places(PLACES);
    std::vector<const data::ScannerWord *> meanings;
    std::string texts;
    for (const auto &[text, word] : words) {
        // Needed for the table as well: a meaningCount of 0 marks a free place, so a word without
        // meanings would be overwritten by the next one.
        require(!word.meanings.empty(), text + " is reserved but means nothing.");
        const uint32_t hash = hashOf(text);
        // Words that collide move on to the next free place, from 2047 back to 0. A search must
        // step the same way and may stop at the first free place.
        uint32_t place = hash % PLACES;
        while (places[place].meaningCount) place = (place + 1) % PLACES;
        places[place] = {hash,
                         uint16_t(texts.size()),
                         uint8_t(text.size()),
                         uint8_t(word.meanings.size()),
                         uint16_t(meanings.size()),
                         word.reserved};
        // The texts stand together without separators; the offset and length stored above cut them
        // out again.
        texts += text;
        meanings.insert(meanings.end(), word.meanings.begin(), word.meanings.end());
    }
    writeArray(out, "DictionaryWord DICTIONARY", places, [&](const DictionaryWord &word) {
        out << "{" << word.hash << "u," << word.text << "," << int(word.length) << ","
            << int(word.meaningCount) << "," << word.firstMeaning << "," << word.reserved << "}";
    });
    writeNumbers(out, "char WORD_CHARACTERS", {texts.begin(), texts.end()});

    // Those with the same first sign stand together, the longest first: the first one that fits is the one.
    std::stable_sort(operators.begin(), operators.end(), [](auto *a, auto *b) {
        // The lengths are crossed over on purpose: signs compare upward, lengths downward. For
        // "<=" and "<" it compares 1 with 2, so the longer one comes first.
        return std::pair(a->word[0], b->word.size()) < std::pair(b->word[0], a->word.size());
    });
    // Indexed by the first sign, which must be below 128. The number of operators, one past the
    // last, means that none begins so.
    std::vector<int> first(128, int(operators.size()));
    // Runs backward, so the lowest index, that of the longest operator, is written last and stays.
    for (size_t i = operators.size(); i-- > 0;) first[size_t(operators[i]->word[0])] = int(i);
    writeNumbers(out, "uint8_t FIRST_OPERATOR", first);
    writeArray(out, "Operator OPERATORS", operators, [&](const data::ScannerWord *row) {
        // Strictly less, because the terminating zero needs a place too.
        require(row->word.size() < sizeof Operator::text, "An operator is too long.");
        out << "{\"" << row->word << "\"," << row->word.size() << "," << meanings.size() << "}";
        // Each operator has one meaning, appended behind those of the dictionary; its index was
        // written just before. That is why MEANINGS can only be written after both arrays.
        meanings.push_back(row);
    });
    writeArray(out, "Meaning MEANINGS", meanings,
               [&](const data::ScannerWord *row) { writeMeaning(out, *row); });
}

void writeCharacters(std::ostream &out) {
    writeArray(out, "CharacterInfo CHARACTERS", data::characters, [&](const data::Character &row) {
        // Turned into bool first, so that each product below is either the whole flag or 0; a bare
        // row.digits & 4 would multiply the flag by 4.
        const bool isLetter = row.digits & 1, isDigit = row.digits & 2, isHexDigit = row.digits & 4;
        const bool startsWord = isLetter || row.code == '_';
        // Control characters and the space, but neither the zero character nor the line end, which
        // are kept apart from blanks.
        const bool isBlank = (row.code <= ' ' && row.code != 0 && row.code != '\n') || row.code == 127;
        const bool isQuote = row.code == '"' || row.code == 0x93 || row.code == 0x94;
        out << "{" << int(row.lower) << ","
            << isLetter * CharacterInfo::LETTER + isDigit * CharacterInfo::DIGIT +
                   isHexDigit * CharacterInfo::HEX_DIGIT + startsWord * CharacterInfo::WORD_START +
                   (startsWord || isDigit || row.code == '\'') * CharacterInfo::WORD +
                   isBlank * CharacterInfo::BLANK + isQuote * CharacterInfo::QUOTE
            << "}";
    });
}

void writePackerWords(std::ostream &out) {
    constexpr uint32_t PLACES = 4096;
    // -1 marks a free place, so codes must not be negative, and there must be fewer words than
    // places or the search below would not end.
    std::vector<int> places(PLACES, -1);
    std::set<std::string_view> known;
    for (const data::PackerWord &row : data::packerWords) {
        // This relies on the rows coming in ascending order of their codes.
        if (!known.insert(row.word).second) continue; // the lower code is the one to write
        uint32_t place = hashOf(row.word) % PLACES;
        while (places[place] >= 0) place = (place + 1) % PLACES;
        // Only the code is stored, neither the word nor its hash, so what a search finds must
        // still be compared with the word wanted.
        places[place] = row.code;
    }
    writeNumbers(out, "int16_t PACKER_WORDS", places);
}

void writeTables(const std::string &path) {
    const Grammar grammar = readGrammar();
    const Automaton automaton = build(grammar);
    // Comes before any output: everything below relies on this shape.
    check(automaton);
    // The whole text is gathered in memory first, so a table that fails a check leaves an existing
    // file untouched.
    std::ostringstream out;
    out << "// Made by compiler/generate from data/*.tsv.\n#pragma once\n\n#include "
           "\"compiler/table_types.h\"\n\n"
           "namespace compiler {\n\nusing data::ParserAction;\nusing data::Token;\nusing data::WordRule;\n"
           "using data::WordTable;\n\n"
           "#pragma GCC visibility push(hidden) // reached without a detour\n\n";
    writeAutomaton(out, grammar, automaton);
    writeProductions(out, grammar);
    writeCharacters(out);
    writeDictionary(out);
    writePackerWords(out);
    out << "#pragma GCC visibility pop\n\n} // namespace compiler\n";
    // Flushes before asking for the state, because an error while the stream is being destroyed
    // would go unnoticed.
    require(bool((std::ofstream(path) << out.str()).flush()), path + " cannot be written.");
}

} // namespace
} // namespace compiler::generate

int main(int, char **arguments) {
    try {
        // The first argument is the path of the header to write.
        compiler::generate::writeTables(arguments[1]);
    } catch (const std::exception &fault) {
        // Also catches what the library throws, such as std::out_of_range from at() or
        // std::invalid_argument from std::stoi. The exit code 1 tells the build that it failed.
        std::cerr << "compiler tables: " << fault.what() << "\n";
        return 1;
    }
}
