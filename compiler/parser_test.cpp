/*
 * Runs whole texts through the parser and compares what reaches the sink, or the failure, with
 * what is expected. The sinks gather their results while the parser calls them: a count of
 * handlers, an expression with its grouping in brackets, or the tree as text. A helper turns a
 * thrown Failure into a value, so that a test can ask for the error and its place. The trial texts
 * serve for acceptance, for grouping and as raw material for random damage.
 */
#include "compiler/parser.h"

#include "data/trial-texts.h"
#include "platform/machine_test_fixture.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace compiler {
namespace {

using ParserTest = platform::MachineTest;

struct NoSink : HandlerSink {
    void take(HandlerNode &, Arena &) override { ++handlers; }
    int handlers = 0;
};

// Writes an expression with every operator and reference in brackets. Signs and reference words come from the
// text between the operands.
class Grouping : public HandlerSink {
public:
    explicit Grouping(std::string_view script) : script(script) {}

    // Follows handler.expression without a test, so it suits texts of the expression form alone.
    void take(HandlerNode &handler, Arena &) override { text = write(*handler.expression); }

    std::string text;

private:
    struct Extent {
        unsigned start, end;
    };

    // The words between two places, without brackets.
    std::string words(unsigned from, unsigned to) const {
        // The start must not lie behind the end, as their difference is unsigned. The script's own
        // brackets are dropped because write() sets new ones.
        std::string result;
        for (const char c : script.substr(from, to - from))
            if (c != '(' && c != ')') result += c;
        while (!result.empty() && result.back() == ' ') result.pop_back();
        while (!result.empty() && result.front() == ' ') result.erase(0, 1);
        return result;
    }

    // Chunks stand in front of what they are taken from and outside its span. In "char 1 of word 2
    // of x" the span of x starts at 20, and the chunks at 10 and 0 move the start to 0. The end
    // stays.
    static Extent extent(const ExpressionNode &node) {
        Extent all{node.span.start, node.span.end()};
        for (const ChunkExpr *chunk = node.chunks; chunk; chunk = chunk->next)
            all = {std::min<unsigned>(all.start, chunk->span.start), all.end};
        return all;
    }

    // The list begins with the chunk nearest to the whole, so each round wraps what is there: x,
    // then (word 2 of x), then (char 1 of (word 2 of x)).
    std::string write(const ExpressionNode &node) const {
        std::string result = writeWhole(node);
        for (const ChunkExpr *chunk = node.chunks; chunk; chunk = chunk->next) {
            std::string part =
                words(chunk->span.start, extent(*chunk->from).start) + " " + write(*chunk->from);
            if (chunk->to) part += " to " + write(*chunk->to);
            result = "(" + part + " of " + result + ")";
        }
        return result;
    }

    std::string writeWhole(const ExpressionNode &node) const {
        // Whatever stands between the start of the node and its operand is taken as the sign or
        // reference word, so no table of spellings is needed.
        const auto prefixed = [&](const ExpressionNode &operand) {
            return "(" + words(node.span.start, extent(operand).start) + " " + write(operand) + ")";
        };
        if (const auto *operation = as<BinaryExpr>(&node)) {
            const ExpressionNode *a = operation->first, *b = operation->second;
            // An exchanged operation holds its operands in the reverse of their order in the text.
            // Without the swap, words() would get a start behind its end.
            if (operation->isExchanged) std::swap(a, b);
            // Words behind the second operand can still belong to the operation. Where only a
            // closing bracket stands there, nothing is left of them.
            std::string mode = words(extent(*b).end, node.span.end());
            if (!mode.empty()) mode = " " + mode;
            return "(" + write(*a) + " " + words(extent(*a).end, extent(*b).start) + " " + write(*b) + mode +
                   ")";
        }
        if (const auto *operation = as<UnaryExpr>(&node)) return prefixed(*operation->operand);
        if (const auto *operation = as<NotExpr>(&node)) return prefixed(*operation->operand);
        if (const auto *reference = as<PageRefExpr>(&node)) {
            std::string result = prefixed(*reference->designator);
            return reference->owner ? "(" + result + " of " + write(*reference->owner) + ")" : result;
        }
        if (const auto *property = as<TextOfRef>(&node)) return prefixed(*property->object);
        if (const auto *property = as<ObjectPropertyRef>(&node)) return prefixed(*property->object);
        if (const auto *property = as<UserPropertyRef>(&node)) return prefixed(*property->owner);
        // Any other node is copied just as the script has it, brackets inside it included.
        return std::string(script.substr(node.span.start, node.span.length));
    }

    std::string_view script;
};

// The failure of a text, or nothing.
std::optional<Failure> parse(const std::string &text, data::TextForm form, HandlerSink &sink) {
    // Both the constructor and parse() can throw a Failure. Any other exception passes through and
    // fails the test.
    try {
        Parser(text, int(form), sink).parse();
        return std::nullopt;
    } catch (const Failure &failure) {
        return failure;
    }
}

std::optional<Failure> parse(const std::string &text, data::TextForm form) {
    NoSink sink;
    return parse(text, form, sink);
}

TEST_F(ParserTest, TakesAndRefusesTheTrialTexts) {
    for (const data::TrialText &trial : data::trialTexts) {
        const std::string text(trial.text);
        SCOPED_TRACE(text);
        const auto failure = parse(text, trial.form);
        if (trial.error < 0) {
            // The message is built only when the check fails, so an empty failure is never read
            // here.
            EXPECT_FALSE(failure) << int(failure->error) << " at " << failure->place.start;
            continue;
        }
        // Ends the test when there is no failure, since the next lines read it.
        ASSERT_TRUE(failure);
        EXPECT_EQ(int(failure->error), trial.error);
        if (trial.start >= 0) {
            EXPECT_EQ(failure->place.start, trial.start);
            EXPECT_EQ(failure->place.length, trial.length);
        }
    }
}

// Spaces beside brackets differ; only the brackets count.
std::string withoutBlanks(std::string text) {
    std::erase(text, ' ');
    return text;
}

TEST_F(ParserTest, GroupsOperatorsByTheirPrecedence) {
    for (const data::TrialText &trial : data::trialTexts) {
        if (trial.grouping.empty()) continue;
        const std::string text(trial.text);
        Grouping grouping(text);
        EXPECT_FALSE(parse(text, trial.form, grouping)) << text;
        EXPECT_EQ(withoutBlanks(grouping.text), withoutBlanks(std::string(trial.grouping))) << text;
    }
}

std::string treeOf(const std::string &text, data::TextForm form) {
    struct Writer : HandlerSink {
        void take(HandlerNode &handler, Arena &) override { tree += treeText(handler, script); }
        std::string_view script;
        std::string tree;
    } writer;
    // Has to be set before parsing, because take() uses the script while the parser still runs.
    writer.script = text;
    const auto failure = parse(text, form, writer);
    // A failure hides the handlers taken before it, so a case expects either a tree or an error
    // number.
    return failure ? "error " + std::to_string(int(failure->error)) : writer.tree;
}

// What scripts leave out, and words whose meaning depends on their place.
TEST_F(ParserTest, BuildsTheTree) {
    // Parts that a script leaves out show up in the trees: hide gets self, flip gets 1 and request
    // gets three omitted constants. The word checked is a constant to the right of = and a
    // property of self to the left. In the >= case the chunks belong to x alone and not to the
    // comparison.
    const struct {
        std::string statement, tree;
    } cases[] = {
        {"hide", "StatementNode TOK_HIDE\n  ObjectKeywordExpr self\n"},
        {"request \"a\"", "StatementNode TOK_REQUEST\n  LiteralConstant \"a\"\n  KeywordConstant omitted\n"
                          "  KeywordConstant omitted\n  KeywordConstant omitted\n"},
        {"fxWipe left fast to white",
         "StatementNode TOK_FXWIPE\n  LiteralConstant 42\n  KeywordConstant omitted\n"},
        {"break sTep i", "JumpStatement TOK_EXITSTEP\n  VariableRef i\n"},
        {"remove menuItem \"a\" in menu \"b\" in menu \"c\" at reader",
         "StatementNode TOK_REMOVEMENUITEM\n  LiteralConstant \"a\"\n  ArgumentList\n    LiteralConstant "
         "\"b\"\n"
         "    LiteralConstant \"c\"\n  LiteralConstant 2\n"},
        {"x = checked", "ContainerCommand TOK_PUT into\n  target\n    VariableRef x\n  source\n"
                        "    LiteralConstant checked\n"},
        {"checked = x", "ContainerCommand TOK_PUT into\n  target\n    ObjectPropertyRef 16391\n"
                        "      ObjectKeywordExpr self\n  source\n    VariableRef x\n"},
        {"get char 1 of word 2 of x >= 3", "StatementNode TOK_GET\n  BinaryExpr\n    VariableRef x\n"
                                           "      ChunkExpr word\n        LiteralConstant 2\n"
                                           "      ChunkExpr character\n        LiteralConstant 1\n"
                                           "    TOK_OPGRTEQ\n      LiteralConstant 3\n"},
        {"conditions\nwhen a\nwhen b\n beep 1\nelse\n flip\nend",
         "ConditionsStatement TOK_CONDITIONS\n  when\n    VariableRef a\n  when\n    VariableRef b\n  then\n"
         "    StatementNode TOK_BEEP\n      LiteralConstant 1\n  else\n    StatementNode TOK_FLIP\n"
         "      LiteralConstant 1\n"},
        {"fill x with y in [item][item][item][item][item] order", "error 37"},
        {"send a to bitmap 1", "error 40"},
        {"insert graphic x into it", "error 1"},
        {"linkDLL \"a\"\n INT b=70000()\nend", "error 1"},
        {"get textFromPoint()", "error 23"},
    };
    for (const auto &[statement, tree] : cases)
        EXPECT_EQ(treeOf(statement, data::TextForm::statements), tree);
}

TEST_F(ParserTest, HandsOverHandlersBeforeItReadsOn) {
    NoSink sink;
    const auto failure = parse("to handle a\nend\nto handle b\nend\nto to", data::TextForm::script, sink);
    ASSERT_TRUE(failure);
    EXPECT_EQ(sink.handlers, 2);
}

TEST_F(ParserTest, KnowsANameInAnyLetterCase) {
    struct : HandlerSink {
        void take(HandlerNode &handler, Arena &) override {
            // x is the word behind "of", and its chunk reaches from the first word to the second.
            const auto *x = as<VariableRef>(handler.expression);
            const auto *chunk = x->chunks;
            same = x->name == as<VariableRef>(chunk->from)->name;
            other = x->name == as<VariableRef>(chunk->to)->name;
        }
        // Both start with the wrong answer, so the test also fails when take() is never called.
        bool same = false, other = true;
    } sink;
    // The first and the last word differ in letter case alone, accented letters included. The
    // middle one ends in a plain e and is another name.
    EXPECT_FALSE(parse("chars \xC9t\xE9 to \xC9te of \xE9T\xC9", data::TextForm::expression, sink));
    EXPECT_TRUE(sink.same);
    EXPECT_FALSE(sink.other);
}

TEST_F(ParserTest, TakesChainsAsLongAsTheText) {
    for (const std::string sign : {"&", ">", "and"}) {
        std::string text = "x";
        for (int i = 0; i < 10000; ++i) text += " " + sign + " x";
        const std::string tree = treeOf(text, data::TextForm::expression);
        // One line for the operation, one for the first operand and two for each further sign and
        // operand make 20,002, so the chain is one flat node. An error text has no line break and
        // would count 0.
        EXPECT_EQ(std::count(tree.begin(), tree.end(), '\n'), 1 + 1 + 2 * 10000) << sign;
    }
}

// Older scripts used words as names that mean something today.
TEST_F(ParserTest, EscapesNewWordsInOlderScripts) {
    // Only the first alias gets an @: the second is inside a text, clip has its @ already, and
    // REAL stands where a type belongs.
    EXPECT_EQ(Parser::escapeNewWords("to handle a\r\n alias = \"alias\" & @clip\r\n local REAL x\r\nend",
                                     COMPILE_SCRIPT),
              "to handle a\r\n @alias = \"alias\" & @clip\r\n local REAL x\r\nend");
}

// Whatever a script holds, the parser takes it or names an error at a place in the text.
TEST_F(ParserTest, SurvivesDamagedScripts) {
    std::vector<std::string> texts;
    for (const data::TrialText &trial : data::trialTexts) texts.emplace_back(trial.text);
    std::mt19937 random(3);
    const auto any = [&]() -> const std::string & { return texts[random() % texts.size()]; };
    for (int round = 0; round < 30000; ++round) {
        std::string text = any();
        for (int changes = random() % 4; changes >= 0; --changes) {
            const std::string &other = any();
            // Both may equal the length: insert and erase take a place right at the end and throw
            // beyond it.
            const size_t place = random() % (text.size() + 1), start = random() % (other.size() + 1);
            switch (random() % 4) {
            case 0: text.resize(place); break;
            case 1: text.insert(place, other, start, random() % 20); break;
            case 2: text.erase(place, random() % 10); break;
            // The character is 1 to 255, since a 0 would end the text for the scanner.
            default: text.insert(place, 1, char(random() % 255 + 1)); break;
            }
        }
        const auto failure = parse(text, data::TextForm(random() % 3 + 1));
        ASSERT_LE(failure ? failure->place.end() : 0, text.size()) << text;
    }
}

} // namespace
} // namespace compiler
