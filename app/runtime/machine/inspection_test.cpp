/*
 * Stores small scripts in a page and a book, runs them, and checks what can be seen of the running
 * handlers from three places: a dialog, the report of an error, and a breakpoint. The fixture is
 * itself the shell of its runtime, so a script that opens a dialog or fails calls back into the
 * fixture while its handlers still run. What it finds there goes into strings that the tests
 * compare after the message has been sent. The last test runs one script again and again with
 * breakpoints at different offsets and expects the same answer each time.
 */
#include "app/runtime/machine/inspection.h"

#include "app/runtime/messages/object_handlers.h"
#include "app/runtime/runtime.h"
#include "app/runtime/script_texts.h"
#include "app/runtime/shell.h"
#include "data/lookup.h"
#include "engine/books/books_test_fixture.h"
#include "engine/scripts/breakpoints.h"
#include "engine/scripts/compiled_script.h"

#include <map>
#include <set>

namespace app {
namespace {

// Looks at everything that runs whenever a script does something that opens a dialog.
class InspectionTest : public engine::BookTest, protected Shell {
protected:
    // The page and the book have to be in the call before a message is sent. Both references are
    // initialised before the runtime, as they are declared before it.
    InspectionTest() : shownPage(page(engine::pageKind::first)), shownBook(bookReference()) {
        runtime.call.client = client;
        runtime.call.book = shownBook;
        runtime.call.page = shownPage;
    }
    int64_t runDialog(const platform::DialogTemplate &, platform::DialogProcedure,
                      platform::LParam) override {
        // Starts anew for each dialog, so that a second run in the same test is compared without
        // the text of the first.
        seen.clear();
        // Depth 1 is the outermost handler, so counting down lists the innermost one first, as the
        // expected texts have it.
        for (size_t depth = runningHandlers(runtime); depth > 0; --depth) {
            const RunningHandler handler = inspectHandler(runtime, depth);
            seen += std::string(handler.name) +
                    (engine::Value(handler.object) == shownPage ? " of page: " : " of book: ") +
                    handler.statement;
            // Rows whose name begins with a blank are left out of the comparison.
            for (const compiler::VariableRow &row : handler.variables)
                if (row.name[0] != ' ') seen += "; " + row.name + "=" + row.text;
            seen += "\n";
        }
        return -1;
    }

    // The variables have to be fetched here, while the error is being shown. After the message has
    // been sent there would be no running handler left to ask.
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
    // With n = 1 the loop has made s "12" when i is 2. The executed text sets z to 5 and sends
    // greet 1 + 5 = 6, and greet asks for answerTo(6 * 2), so x is 12. The variable z of the
    // executed text is listed with those of start.
    EXPECT_EQ(seen, "answerTo of book: request \"Well?\"; A x=12\n"
                    "greet of book: get answerTo(what * 2); A what=6; S told=it\n"
                    "start of page: execute \"z = 5; send greet n + z\"; A n=1; L i=2; L s=s12; L z=5\n");

    // Nobody else sees the scripts of a book with a password.
    const std::string_view password = "scrambled";
    CDBSETVALUE(call, shownBook, engine::property::password, &password, BookPassword::author);
    SendNamedProtected(runtime, "start", MessageKind::get, {&one, 1}, shownPage);
    // Names and objects are still told. Just the statement and the variables stay empty.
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
    // With n = 3 the elements are 3, 6, 9, 12 and 15, and total is 45. Twice i is appended for 2
    // and 4, and for 5 because 45 is above 40, which makes s "4810". Taking away 3 leaves total at
    // 3, so the text is "48103", and adding 0 makes it a number.
    const engine::Value expected = engine::Value::integer(48103);
    ASSERT_EQ(run(), expected);

    std::map<uint16_t, int> reached;
    std::set<std::string> statements;
    // The function refers to local variables of this test, so it is taken away again at the end.
    engine::whenBreakpointIsReached([&](engine::Value object, uint16_t, uint16_t position) {
        EXPECT_TRUE(CDBSAMEVALUEP(object, shownPage, engine::Sameness::object));
        ++reached[position];
        statements.insert(inspectHandler(runtime, 1).statement);
    });
    const auto hash = static_cast<uint16_t>(data::nameHash("start") + engine::handlerKind::get);
    engine::CDBBREAKPOINTSTATE(engine::Breakpoints::arm);
    std::vector<uint16_t> all;
    // Which offsets begin an instruction is not known here, so all below 600 are tried. Those that
    // report go into the list, in rising order.
    for (uint16_t position = 0; position < 600; ++position) {
        reached.clear();
        ASSERT_TRUE(CDBSETHANDLERBREAKS(call, shownPage, hash, {&position, 1}));
        ASSERT_EQ(run(), expected) << position;
        if (!reached.empty()) all.push_back(position);
        // A loop may reach the one breakpoint many times, but that counts up a single entry.
        EXPECT_LE(reached.size(), 1u);
    }
    // Without this the test would also pass if no breakpoint were ever reached.
    EXPECT_GT(all.size(), 100u);
    for (const char *const one : {"total = 0", "some[i] = i * n", "total = total - 3"})
        EXPECT_TRUE(statements.contains(one)) << one;
    // All of them together, and none.
    ASSERT_TRUE(CDBSETHANDLERBREAKS(call, shownPage, hash, all));
    EXPECT_EQ(run(), expected);
    EXPECT_GT(reached.size(), 100u);
    engine::CDBBREAKPOINTSTATE(engine::Breakpoints::disarm);
    // The breakpoints are still set in the handler, but disarmed they must not report.
    reached.clear();
    EXPECT_EQ(run(), expected);
    EXPECT_TRUE(reached.empty());
    engine::whenBreakpointIsReached({});
}

} // namespace
} // namespace app
