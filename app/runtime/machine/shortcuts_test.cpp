// The machine does several steps at once where it can. Scripts by chance must mean the same in each way in
// which they can be written or run.
#include "app/runtime/messages/object_handlers.h"
#include "app/runtime/runtime.h"
#include "app/runtime/script_texts.h"
#include "app/runtime/shell.h"
#include "data/lookup.h"
#include "engine/objects/page_test_fixture.h"
#include "engine/scripts/breakpoints.h"
#include "engine/scripts/compiled_script.h"
#include "engine/values/strings.h"

#include <numeric>
#include <random>

namespace app {
namespace {

// Generates random scripts and checks that each gives the same answer whichever way it is written
// or run. A script body goes through load() into the page's script, and run() then sends `start`
// and returns the answer as text; runStepByStep() wraps that same run in armed breakpoints. The
// first test compares these two runs for statements on numbers. The second compares changes of
// pieces of text, written at once for three kinds of holders, with the answer of a script that
// takes the pieces one by one. load() has to come before either run.
class ShortcutsTest : public engine::PageTest, protected Shell {
protected:
    ShortcutsTest() {
        runtime.call.client = client;
        runtime.call.book = shownBook;
        runtime.call.page = shownPage;
        engine::whenBreakpointIsReached([this](engine::Value, uint16_t, uint16_t) { ++stops; });
    }
    // The callback holds `this`, so it is taken away before the object goes.
    ~ShortcutsTest() override { engine::whenBreakpointIsReached({}); }

    // Wraps the body in the handler that run() calls. The second handler, `same`, returns its
    // argument, so a script can give a number as the result of a call and not as a literal.
    void load(const std::string &body) {
        ASSERT_TRUE(StoreScriptText(
            runtime, shownPage, "to get start\r\n" + body + "\r\nend\r\nto get same x\r\nreturn x\r\nend"))
            << body;
    }
    std::string run() {
        const engine::Value answer = SendNamedProtected(runtime, "start", MessageKind::get, {}, shownPage);
        return std::string(textOf(runtime.call, VALUETOSTRING(runtime.call, answer)));
    }
    // Nothing is done at once across a breakpoint.
    std::string runStepByStep() {
        const auto hash = static_cast<uint16_t>(data::nameHash("start") + engine::handlerKind::get);
        // One breakpoint for each offset from 0 to 1999, so the offsets need not be known to be
        // places where an instruction begins.
        std::vector<uint16_t> all(2000);
        std::iota(all.begin(), all.end(), uint16_t{0});
        engine::CDBBREAKPOINTSTATE(engine::Breakpoints::arm);
        EXPECT_TRUE(CDBSETHANDLERBREAKS(call, shownPage, hash, all));
        const std::string answer = run();
        // Disarmed before returning, so that the next plain run() is not stopped.
        engine::CDBBREAKPOINTSTATE(engine::Breakpoints::disarm);
        return answer;
    }

    const engine::Reference shownPage = page(engine::pageKind::first), shownBook = bookReference();
    // Declared before `runtime`, which takes a reference to it when it is built.
    ObjectHandlers handlers;
    Runtime runtime{*this, handlers};
    int stops = 0;
};

// What is put in is not looked at again, so `by` may contain the mark itself: inSteps() replaces @
// by @ for the outermost holder.
std::string replaced(const std::string &text, char mark, const std::string &by) {
    std::string result;
    for (const char character : text) character == mark ? result += by : result += character;
    return result;
}

class RandomScript {
protected:
    std::string any(std::initializer_list<const char *> choices) {
        return choices.begin()[random() % choices.size()];
    }
    // The fixed seed gives the same numbers in each run of the test, so a script that failed comes
    // again.
    std::mt19937 random{1};
};

// Statements on variables of all numeric types, with numbers at the borders of their ranges, and on a text.
class RandomStatements : RandomScript {
public:
    std::string make(int count, int depth = 0) {
        std::string text;
        for (; count > 0; --count) text += statement(depth) + "\r\n";
        return text;
    }

private:
    std::string statement(int depth) {
        // Blocks are chosen only at depths 0 and 1; what stands in a block at depth 1 has depth 2
        // and draws from the first five cases. This ends the recursion through make().
        switch (random() % (depth < 2 ? 8 : 5)) {
        case 0: return "t = " + any({"\"x\"", "\"7\"", "\"2,1\"", "null", "t & t", "item 2 of t"});
        case 1: return place() + " = " + expression();
        case 2: return "increment " + place() + " by " + expression();
        case 3: return place() + " = " + place();
        case 4: { // a place that was just set is used again
            // Kept in a variable because both lines need the same place, while each call of
            // place() draws a new one: `i = v`, then `l = i + 1`.
            const std::string used = place();
            return used + " = " + place() + "\r\n" + place() + " = " + used + any({" + 1", " - 1", ""});
        }
        case 5: return "if " + condition() + "\r\n" + make(2, depth + 1) + "end";
        case 6:
            return "if " + condition() + "\r\n" + make(1, depth + 1) + "else\r\n" + make(1, depth + 1) +
                   "end";
        // place() never gives `n` alone, so only these loops change it after the script's first
        // lines. From 1 to 3 it fits the three items of a, b and c.
        default: return "step n from 1 to 3\r\n" + make(2, depth + 1) + "end";
        }
    }
    std::string condition() {
        return expression() + any({" < ", " > ", " <= ", " >= ", " = "}) + expression();
    }
    // At depth 2 only a number or a place is left, so an expression has at most four operands, as
    // in `((i + 1) * (v - half))`. Three of the six choices lead to the default, an operation on
    // two expressions.
    std::string expression(int depth = 0) {
        switch (random() % (depth < 2 ? 6 : 2)) {
        // The names are variables that the test sets at the start of the script, so these operands
        // reach the operation through a variable and not as literals.
        case 0: return any({"1", "2", "5", "half", "largest", "largestSmall"});
        case 1: return place();
        case 2: return "round(" + expression(depth + 1) + ")";
        default:
            return "(" + expression(depth + 1) + any({" + ", " + ", " - ", " * ", " / "}) +
                   expression(depth + 1) + ")";
        }
    }
    std::string place() { return any({"i", "l", "r", "v", "w", "t", "a[n]", "b[n]", "c[n]"}); }
};

TEST_F(ShortcutsTest, ValuesAreTheSameStepByStep) {
    RandomStatements statements;
    for (int i = 0; i < 500 && !HasFailure(); ++i) {
        // The script sets v, w, t, n and c itself before the random part, so the second run does
        // not start from what the first left in them.
        const std::string script =
            "local INT i\r\nlocal LONG l, n\r\nlocal REAL r\r\nlocal LONG a[3]\r\n"
            "local REAL b[3]\r\nlocal c[3]\r\nsysSuspend = false\r\nhalf = 0.5\r\nlargest = "
            "2147483647\r\nlargestSmall = 33554431\r\nn = 1\r\nv = 3\r\nw = 7\r\nt = \"5\"\r\nfill c with "
            "2\r\n" +
            statements.make(6) +
            "return i && l && n && r && v && w && t && a[1] && a[2] && a[3] && b[1] && b[2] && b[3] && c[1] "
            "&& "
            "c[2] && c[3]";
        SCOPED_TRACE(script);
        load(script);
        // The two runs may be evaluated in either order, as the stepwise one disarms its
        // breakpoints at its end.
        EXPECT_EQ(run(), runStepByStep());
    }
    // Without stops both runs would be the same way of running, and their equality would show
    // nothing. The bound asks for more than 20 stops per script on average.
    EXPECT_GT(stops, 10000);
}

// A change of a piece of a text, or a question about it, such as `char 1 of last item of t`: in one
// statement, or taking one piece after the other out of what holds it, by its number, and putting them back.
// An @ stands for the text.
class PieceStatement : RandomScript {
public:
    void next() {
        pieces.clear();
        unsigned unit = random() % 4;
        // Units only get smaller: start 0 and steps of 2 and 1 give textLine, word, char. The
        // start is below 4, so there is at least one piece, which inSteps() relies on.
        for (; unit < 4; unit += 1 + random() % 3) pieces.push_back(piece(units[unit]));
        action = any(
            {"put \"<\" & # & \">\" after r", "put $ into #", "put $ before #", "put $ after #", "clear #"});
        // Which blanks go with a word depends on what stands behind it, also outside of the piece that holds
        // it.
        if (isClear() && pieces.size() > 1 && pieces.back().written.find("word") != std::string::npos)
            pieces.pop_back();
        action = replaced(action, '$', any({"\"x\"", "\"\"", "\"y,z\"", "\"y z\"", "\"y\" & CRLF & \"z\""}));
    }
    std::string atOnce() const {
        std::string place = "@";
        // Each piece is written in front of what holds it: item 2, then char 1, become `char 1 of
        // item 2 of @`.
        for (const Piece &piece : pieces) place = piece.written + " of " + place;
        return replaced(action, '#', place) + "\r\n";
    }
    // For item 2 and char 1 with `put "x" into #` this gives `u1 = item 2 of @`, `put "x" into
    // char 1 of u1` and `item 2 of @ = u1`.
    std::string inSteps() const {
        const auto holder = [](size_t i) { return i ? "u" + std::to_string(i) : "@"; };
        // The @ inside a count is replaced too, so `last item` is counted in the text that
        // directly holds it.
        const auto place = [&](size_t i) { return replaced(pieces[i].plain + " of @", '@', holder(i)); };
        std::string text;
        const size_t last = pieces.size() - 1;
        for (size_t i = 0; i < last; ++i) text += holder(i + 1) + " = " + place(i) + "\r\n";
        text += replaced(action, '#', place(last)) + "\r\n";
        // Goes from the innermost holder outwards, so each one has its changed piece back before
        // it is itself put back. A question changes nothing and needs none of this.
        for (size_t i = last; i-- > 0 && !isQuestion();) {
            const std::string back = place(i) + " = " + holder(i + 1) + "\r\n";
            // A piece that isn't there is not made to clear something in it.
            text += isClear() ? "if " + holder(i + 1) + " <> " + place(i) + "\r\n" + back + "end\r\n" : back;
        }
        return text;
    }

private:
    struct Unit {
        std::string name, count;
    };
    // From the largest to the smallest; next() walks the array in this order.
    static inline const Unit units[] = {{"textLine", "textLineCount(@)"},
                                        {"item", "itemCount(@)"},
                                        {"word", "wordCount(@)"},
                                        {"char", "charCount(@)"}};
    // `written` is the form under test, `plain` the same piece by its number.
    struct Piece {
        std::string written, plain;
    };

    Piece piece(const Unit &unit) {
        const std::string from = any({"1", "2", "3", "4"}), to = any({"1", "2", "3", "4"});
        switch (random() % 6) {
        case 0: return {"first " + unit.name, unit.name + " 1"};
        case 1: return {"last " + unit.name, unit.name + " max(1, " + unit.count + ")"};
        // Of 4 items the middle one is floor(2.5) = 2, of 5 it is 3; for a count of 0, max makes
        // it 1.
        case 2: return {"middle " + unit.name, unit.name + " max(1, floor((" + unit.count + " + 1) / 2))"};
        case 3:
            return {unit.name + "s " + from + " to same(" + to + ")", unit.name + "s " + from + " to " + to};
        case 4: return {unit.name + " same(" + from + ")", unit.name + " " + from};
        default: return {unit.name + " " + from, unit.name + " " + from};
        }
    }
    // Looks at the action while # still stands in it, so `put $ after #` is not taken for a
    // question.
    bool isQuestion() const { return action.ends_with("after r"); }
    bool isClear() const { return action.starts_with("clear"); }

    std::vector<Piece> pieces; // the outermost first
    std::string action;
};

TEST_F(ShortcutsTest, PiecesOfTextsAreTheSameInVariablesAndFieldsAndTakenOneByOne) {
    const std::string_view name = "f";
    set(add(data::objectClass::Field, {0, 0, 4000, 4000}), engine::property::name, &name);
    const struct {
        // `begin` brings the text from t into the holder before the statements run.
        const char *text, *begin;
    } holders[] = {
        {"t", ""}, {"l", "local STACK s\r\ns = t\r\nl = s\r\n"}, {"text of field \"f\"", "@ = t\r\n"}};
    PieceStatement statement;
    std::mt19937 random{1};
    for (int i = 0; i < 1000 && !HasFailure(); ++i) {
        std::string begin = "r = \"\"\r\nt = \"";
        // Up to 11 parts. The one with CRLF closes the literal, joins a line break and opens the
        // literal again.
        for (size_t parts = random() % 12; parts > 0; --parts)
            begin += std::array{"a", "b", "sea", ",", ",", " ", "\"\"", "\" & CRLF & \""}[random() % 8];
        begin += "\"\r\n";
        std::string atOnce = "put itemCount(@) after r\r\n", inSteps = atOnce;
        for (int count = 3; count > 0; --count) {
            statement.next();
            atOnce += statement.atOnce();
            inSteps += statement.inSteps();
        }
        load(begin + replaced(inSteps, '@', "t") + "return r & t");
        // The stepwise script on the plain variable is the measure for all three holders, each run
        // with and without breakpoints.
        const std::string wanted = run();
        SCOPED_TRACE(begin + atOnce + "\r\nIn steps:\r\n" + inSteps);
        for (const auto &holder : holders) {
            load(begin + replaced(holder.begin + atOnce + "return r & @", '@', holder.text));
            EXPECT_EQ(run(), wanted) << holder.text;
            EXPECT_EQ(runStepByStep(), wanted) << holder.text;
        }
    }
}

} // namespace
} // namespace app
