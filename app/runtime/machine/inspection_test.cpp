#include "app/runtime/machine/inspection.h"

#include "app/runtime/messages/object_handlers.h"
#include "app/runtime/run_text.h"
#include "app/runtime/runtime.h"
#include "app/runtime/script_texts.h"
#include "app/runtime/shell.h"
#include "data/lookup.h"
#include "engine/books/books_test_fixture.h"
#include "engine/scripts/breakpoints.h"
#include "engine/scripts/compiled_script.h"

#include <map>
#include <numeric>
#include <random>
#include <set>

namespace app {
namespace {

// Looks at everything that runs whenever a script does something that opens a dialog.
class InspectionTest : public engine::BookTest, protected Shell {
protected:
    InspectionTest() : shownPage(page(engine::pageKind::first)), shownBook(bookReference()) {
        runtime.call.client = client;
        runtime.call.book = shownBook;
        runtime.call.page = shownPage;
    }
    int64_t runDialog(const platform::DialogTemplate &, platform::DialogProcedure,
                      platform::LParam) override {
        seen.clear();
        for (size_t depth = runningHandlers(runtime); depth > 0; --depth) {
            const RunningHandler handler = inspectHandler(runtime, depth);
            seen += std::string(handler.name) +
                    (engine::Value(handler.object) == shownPage ? " of page: " : " of book: ") +
                    handler.statement;
            for (const compiler::VariableRow &row : handler.variables)
                if (row.name[0] != ' ') seen += "; " + row.name + "=" + row.text;
            seen += "\n";
        }
        return -1;
    }

    void showScriptError(Runtime &, const ErrorReport &) override { afterError = variablesText(runtime); }

    const engine::Reference shownPage, shownBook;
    ObjectHandlers handlers;
    Runtime runtime{*this, handlers};
    std::string seen, afterError;
};

TEST_F(InspectionTest, EachRunningHandlerTellsItsStatementAndItsVariables) {
    ASSERT_TRUE(StoreScriptText(runtime, shownPage,
                                "to get start n\r\n"
                                "  step i from 1 to 3\r\n"
                                "    s = s & i\r\n"
                                "    if i = 2 then\r\n"
                                "      execute \"z = 5; send greet n + z\"\r\n"
                                "    end\r\n"
                                "  end\r\n"
                                "  return s\r\n"
                                "end"));
    ASSERT_TRUE(StoreScriptText(runtime, shownBook,
                                "to handle other\r\nend\r\n"
                                "to handle greet LONG what\r\n"
                                "  system STRING told\r\n"
                                "  told = \"it\"\r\n"
                                "  get answerTo(what * 2)\r\n"
                                "end\r\n"
                                "to get answerTo x\r\n"
                                "  request \"Well?\"\r\n"
                                "  return 1\r\n"
                                "end"));
    const engine::Value one = engine::Value::integer(1);
    SendNamedProtected(runtime, "start", MessageKind::get, {&one, 1}, shownPage);
    EXPECT_EQ(seen, "answerTo of book: request \"Well?\"; A x=12\n"
                    "greet of book: get answerTo(what * 2); A what=6; S told=it\n"
                    "start of page: execute \"z = 5; send greet n + z\"; A n=1; L i=2; L s=s12; L z=5\n");

    // Nobody else sees the scripts of a book with a password.
    const std::string_view password = "scrambled";
    CDBSETVALUE(call, shownBook, engine::property::password, &password, BookPassword::author);
    SendNamedProtected(runtime, "start", MessageKind::get, {&one, 1}, shownPage);
    EXPECT_EQ(seen, "answerTo of book: \ngreet of book: \nstart of page: \n");
}

TEST_F(InspectionTest, AnErrorShowsToWhomTheMessageWent) {
    ASSERT_TRUE(StoreScriptText(runtime, shownPage, "to get start n\r\n  return n / 0\r\nend"));
    const engine::Value one = engine::Value::integer(1);
    SendNamedProtected(runtime, "start", MessageKind::get, {&one, 1}, shownPage);
    EXPECT_TRUE(afterError.starts_with("Target = Page id 0 ")) << afterError;
}

// Wherever a script is stopped, also in the middle of what the machine does at once, it ends as it would
// have.
TEST_F(InspectionTest, BreakpointsChangeNothing) {
    ASSERT_TRUE(StoreScriptText(runtime, shownPage,
                                "to get start n\r\n"
                                "  local LONG total\r\n"
                                "  local INT some[5]\r\n"
                                "  total = 0\r\n"
                                "  s = \"\"\r\n"
                                "  step i from 1 to 5\r\n"
                                "    some[i] = i * n\r\n"
                                "    total = total + some[i]\r\n"
                                "    if i mod 2 = 0 or total > 40 then\r\n"
                                "      s = s & twice(i)\r\n"
                                "    end\r\n"
                                "  end\r\n"
                                "  while total > 3\r\n"
                                "    total = total - 3\r\n"
                                "  end\r\n"
                                "  return (s & total) + 0\r\n"
                                "end\r\n"
                                "to get twice x\r\n"
                                "  return x * 2\r\n"
                                "end"));
    const auto run = [&] {
        const engine::Value three = engine::Value::integer(3);
        return SendNamedProtected(runtime, "start", MessageKind::get, {&three, 1}, shownPage);
    };
    const engine::Value expected = engine::Value::integer(48103);
    ASSERT_EQ(run(), expected);

    std::map<uint16_t, int> reached;
    std::set<std::string> statements;
    engine::whenBreakpointIsReached([&](engine::Value object, uint16_t, uint16_t position) {
        EXPECT_TRUE(CDBSAMEVALUEP(object, shownPage, engine::Sameness::object));
        ++reached[position];
        statements.insert(inspectHandler(runtime, 1).statement);
    });
    const auto hash = static_cast<uint16_t>(data::nameHash("start") + engine::handlerKind::get);
    engine::CDBBREAKPOINTSTATE(engine::Breakpoints::arm);
    std::vector<uint16_t> all;
    for (uint16_t position = 0; position < 600; ++position) {
        reached.clear();
        ASSERT_TRUE(CDBSETHANDLERBREAKS(call, shownPage, hash, {&position, 1}));
        ASSERT_EQ(run(), expected) << position;
        if (!reached.empty()) all.push_back(position);
        EXPECT_LE(reached.size(), 1u);
    }
    EXPECT_GT(all.size(), 100u);
    for (const char *const one : {"total = 0", "some[i] = i * n", "total = total - 3"})
        EXPECT_TRUE(statements.contains(one)) << one;
    // All of them together, and none.
    ASSERT_TRUE(CDBSETHANDLERBREAKS(call, shownPage, hash, all));
    EXPECT_EQ(run(), expected);
    EXPECT_GT(reached.size(), 100u);
    engine::CDBBREAKPOINTSTATE(engine::Breakpoints::disarm);
    reached.clear();
    EXPECT_EQ(run(), expected);
    EXPECT_TRUE(reached.empty());
    engine::whenBreakpointIsReached({});
}

// Statements by chance on variables of all numeric types, with numbers at the borders of their ranges.
class RandomStatements {
public:
    std::string make(int count, int depth = 0) {
        std::string text;
        for (; count > 0; --count) text += statement(depth) + "\r\n";
        return text;
    }

private:
    std::string statement(int depth) {
        switch (random() % (depth < 2 ? 7 : 4)) {
        case 0:
        case 1: return place() + " = " + expression();
        case 2: return "increment " + place() + " by " + expression();
        case 3: { // a place that was just set is used again
            const std::string used = place();
            return used + " = " + place() + "\r\n" + place() + " = " + used + any({" + 1", " - 1", ""});
        }
        case 4: return "if " + condition() + "\r\n" + make(2, depth + 1) + "end";
        case 5:
            return "if " + condition() + "\r\n" + make(1, depth + 1) + "else\r\n" + make(1, depth + 1) +
                   "end";
        default: return "step n from 1 to 3\r\n" + make(2, depth + 1) + "end";
        }
    }
    std::string condition() {
        return expression() + any({" < ", " > ", " <= ", " >= ", " = "}) + expression();
    }
    std::string expression(int depth = 0) {
        switch (random() % (depth < 2 ? 6 : 2)) {
        case 0: return any({"1", "2", "5", "half", "largest", "largestSmall"});
        case 1: return place();
        case 2: return "round(" + expression(depth + 1) + ")";
        default:
            return "(" + expression(depth + 1) + any({" + ", " + ", " - ", " * ", " / "}) +
                   expression(depth + 1) + ")";
        }
    }
    std::string place() { return any({"i", "l", "r", "v", "w", "a[n]", "b[n]", "c[n]"}); }
    std::string any(std::initializer_list<const char *> choices) {
        return choices.begin()[random() % choices.size()];
    }

    std::mt19937 random{1};
};

// The machine does several steps at once where it can, but never across a breakpoint.
TEST_F(InspectionTest, WhatIsDoneAtOnceGivesTheSameAsStepByStep) {
    RandomStatements statements;
    int stops = 0;
    engine::whenBreakpointIsReached([&](engine::Value, uint16_t, uint16_t) { ++stops; });
    const auto hash = static_cast<uint16_t>(data::nameHash("start") + engine::handlerKind::get);
    std::vector<uint16_t> all(2000);
    std::iota(all.begin(), all.end(), uint16_t{0});
    const auto run = [&] {
        const engine::Value answer = SendNamedProtected(runtime, "start", MessageKind::get, {}, shownPage);
        return std::string(textOf(runtime.call, VALUETOSTRING(runtime.call, answer)));
    };
    for (int i = 0; i < 500 && !HasFailure(); ++i) {
        const std::string script =
            "to get start\r\nlocal INT i\r\nlocal LONG l, n\r\nlocal REAL r\r\nlocal LONG a[3]\r\n"
            "local REAL b[3]\r\nlocal c[3]\r\nsysSuspend = false\r\nhalf = 0.5\r\nlargest = "
            "2147483647\r\nlargestSmall = 33554431\r\nn = 1\r\nv = 3\r\nw = 7\r\nfill c with "
            "2\r\n" +
            statements.make(6) +
            "return i && l && n && r && v && w && a[1] && a[2] && a[3] && b[1] && b[2] && b[3] && c[1] && "
            "c[2] && c[3]\r\nend";
        SCOPED_TRACE(script);
        ASSERT_TRUE(StoreScriptText(runtime, shownPage, script));
        const std::string atOnce = run();
        engine::CDBBREAKPOINTSTATE(engine::Breakpoints::arm);
        ASSERT_TRUE(CDBSETHANDLERBREAKS(call, shownPage, hash, all));
        EXPECT_EQ(run(), atOnce);
        engine::CDBBREAKPOINTSTATE(engine::Breakpoints::disarm);
    }
    EXPECT_GT(stops, 10000);
    engine::whenBreakpointIsReached({});
}

} // namespace
} // namespace app
