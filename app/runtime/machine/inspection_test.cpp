#include "app/runtime/machine/inspection.h"

#include "app/runtime/messages/object_handlers.h"
#include "app/runtime/run_text.h"
#include "app/runtime/runtime.h"
#include "app/runtime/script_texts.h"
#include "app/runtime/shell.h"
#include "engine/books/books_test_fixture.h"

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

    const engine::Reference shownPage, shownBook;
    ObjectHandlers handlers;
    Runtime runtime{*this, handlers};
    std::string seen;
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

} // namespace
} // namespace app
