// Scripts that nobody would write: derived from the grammar by chance, and cut off anywhere. Whatever a text
// is, the compiler answers sound code or an error of the script.
#include "compiler/compiled_code_test_fixture.h"

#include "data/grammar.h"
#include "data/scanner-words.h"
#include "data/tokens.h"

#include <fstream>
#include <iterator>
#include <map>
#include <random>

namespace compiler {
namespace {

using data::Token;

// Tokens have numbers below this one and nonterminals from it on, so a single int can name either.
constexpr int FIRST_NONTERMINAL = 1000;

class RandomText {
public:
    explicit RandomText(unsigned seed) : random(seed) {
        for (const data::Production &production : data::grammar)
            productions[int(production.left)].push_back(&production);
        for (const data::ScannerWord &word : data::scannerWords) {
            using data::WordTable;
            if (word.word[0] == '*') continue;
            switch (word.table) {
            case WordTable::keywords:
            case WordTable::contextual:
            case WordTable::operators:
                // A word is filed under its own number and under each token that it can be read
                // as, so a derivation reaches it through any of them.
                words[word.number].push_back(word.word);
                for (const Token token : word.tokens) words[int(token)].push_back(word.word);
                break;
            case WordTable::variableTypes: words[int(Token::TOK_VARTYPE)].push_back(word.word); break;
            case WordTable::dllTypes: words[int(Token::TOK_DLLTYPE)].push_back(word.word); break;
            case WordTable::functions: words[int(Token::TOK_FUNCTIONNAME)].push_back(word.word); break;
            case WordTable::objectProperties: words[int(Token::TOK_OBJECTPROP)].push_back(word.word); break;
            case WordTable::systemProperties: words[int(Token::TOK_SYSTEMPROP)].push_back(word.word); break;
            case WordTable::objectTypes: words[int(Token::TOK_TOOLNAME)].push_back(word.word); break;
            case WordTable::resourceClasses: words[int(Token::TOK_RESCLASS)].push_back(word.word); break;
            default: break;
            }
        }
        // These lists replace whatever the loop has filed for the same tokens. The numbers include
        // one beyond 16 bits and one beyond signed 32 bits, and one text holds doubled quotes.
        words[int(Token::TOK_IDENTIFIER)] = {"a", "b", "c", "abc", "true", "list"};
        words[int(Token::TOK_STRINGLITERAL)] = {"\"\"", "\"a\"", "\"5\"", "\"1,2\"", "\"say \"\"a\"\"\""};
        words[int(Token::TOK_NUMBERLITERAL)] = {"0", "1", "5", "300", "70000", "1.5", "0xFF", "4000000000"};
        words[int(Token::TOK_CONSTANT)] = {"null", "pi", "cr", "red", "keyTab"};
        words[int(Token::LINE_END)] = {"\n"};
        // The end needs an entry although it spells nothing, or every production that contains it
        // would count as impossible.
        words[int(Token::END_OF_TEXT)] = {""};
        // Reads both maps, so it has to come after the last entry.
        measure();
    }

    std::string make(data::Nonterminal start) {
        text.clear();
        derive(int(start), 12);
        return text;
    }

private:
    // How many levels a symbol needs at least; those without a spelling need too many.
    void measure() {
        // One pass is not enough, because a production can use symbols that are measured later. A
        // production of tokens alone needs 1 level, and one built on it needs 2. A known value
        // only falls, so the loop ends.
        for (bool isChanged = true; isChanged;) {
            isChanged = false;
            for (const auto &[left, list] : productions)
                for (const data::Production *production : list) {
                    const int levels = levelsOf(*production);
                    const auto [known, isNew] = least.try_emplace(left, levels);
                    if (!isNew && known->second <= levels) continue;
                    known->second = levels;
                    isChanged = true;
                }
        }
    }
    // An empty right side needs 1 level. A nonterminal that has no value yet counts as TOO_MANY,
    // and the cap keeps such sums from growing with each pass.
    int levelsOf(const data::Production &production) const {
        int levels = 0;
        for (const uint16_t symbol : production.right) {
            if (symbol < FIRST_NONTERMINAL) {
                if (!words.contains(symbol)) return TOO_MANY;
            } else {
                const auto found = least.find(symbol);
                levels = std::max(levels, found == least.end() ? TOO_MANY : found->second);
            }
        }
        return std::min(levels + 1, TOO_MANY);
    }

    void derive(int symbol, int levels) {
        if (symbol < FIRST_NONTERMINAL) {
            const auto &list = words[symbol];
            text += list[random() % list.size()];
            // The blank keeps neighbours apart: a and b would otherwise become the word ab.
            text += ' ';
            return;
        }
        // Once the levels are used up, even below zero, only productions at the symbol's own
        // minimum are left. Their parts all need fewer levels, so the derivation ends, and the
        // list has at least one entry. If the start symbol can be spelled, no production of
        // TOO_MANY gets in, and a token reached here has at least one word.
        std::vector<const data::Production *> possible;
        for (const data::Production *production : productions[symbol])
            if (levelsOf(*production) <= std::max(levels, least[symbol])) possible.push_back(production);
        for (const uint16_t part : possible[random() % possible.size()]->right) derive(part, levels - 1);
    }

    static constexpr int TOO_MANY = 1000;
    std::mt19937 random;
    std::map<int, std::vector<const data::Production *>> productions;
    std::map<int, std::vector<std::string_view>> words;
    std::map<int, int> least;
    std::string text;
};

struct RandomScriptsTest : CompiledCodeTest {
    int compiled = 0;

    void compileAnything(const std::string &text, int flags) {
        SCOPED_TRACE(text);
        CompileRequest request;
        // The flags are joined as int, hence the cast. Every text is compiled with the block and
        // debug flags, whatever its form.
        if (COMPILERCOMPILETEXT(request, text, uint16_t(flags | COMPILE_BLOCK | COMPILE_DEBUG_ENTRIES))) {
            check(request);
            ++compiled;
        } else {
            EXPECT_NE(request.error, 12) << "a fault of the compiler";
            // A place may touch the end of the text, as for a missing word, but not pass it.
            EXPECT_LE(request.place.end(), text.size());
        }
    }
};

TEST_F(RandomScriptsTest, DerivedFromTheGrammar) {
    constexpr int ROUNDS = 1000;
    RandomText texts(1);
    for (int i = 0; i < ROUNDS && !HasFailure(); ++i) {
        compileAnything(texts.make(data::Nonterminal::statements), COMPILE_STATEMENTS);
        compileAnything(texts.make(data::Nonterminal::expr), COMPILE_EXPRESSION);
        compileAnything(texts.make(data::Nonterminal::handler), COMPILE_SCRIPT);
    }
    // Each round makes three texts, so more than a third of them must compile. If nearly all were
    // refused, check() would hardly see any code.
    EXPECT_GT(compiled, ROUNDS) << "too many texts have errors to show much";
}

TEST_F(RandomScriptsTest, CutOffAnywhere) {
    // The path is relative, so the test depends on the directory that it runs in.
    std::ifstream file("compiler/testdata/warehouse.txt");
    const std::string script{std::istreambuf_iterator<char>(file), {}};
    // The whole script has to compile first, so that the errors below come from the cuts. If it
    // does not, HasFailure() keeps the loop from starting.
    compileAnything(script, COMPILE_SCRIPT);
    EXPECT_EQ(compiled, 1);
    // Begins with the empty text. Steps of 13 pay no heed to lines, so a cut can fall inside a
    // word, a text or a comment.
    for (size_t length = 0; length < script.size() && !HasFailure(); length += 13)
        compileAnything(script.substr(0, length), COMPILE_SCRIPT);
}

} // namespace
} // namespace compiler
