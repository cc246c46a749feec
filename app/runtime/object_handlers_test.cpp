/*
 * Tries the search for handlers on a real book: from a page to its book and on to the system
 * books. The fixture is itself the shell of the runtime, so script errors end in `lastError`
 * instead of a box. Tests give an object a script with `giveScript`, send it a get message with
 * `ask` and compare the whole number that comes back.
 */
#include "app/runtime/compiler_binding.h"
#include "app/runtime/machine.h"
#include "app/runtime/object_handlers.h"
#include "app/runtime/runtime.h"
#include "app/runtime/shell.h"
#include "data/properties.h"
#include "engine/core/books_test_fixture.h"
#include "engine/core/handler_cache.h"
#include "engine/core/object_scripts.h"

namespace app {
namespace {

using engine::Value;

class ObjectHandlersTest : public engine::BookTest, protected Shell {
protected:
    ObjectHandlersTest() { runtime.call.client = client; }

    // Returns nothing because the ASSERT macros leave a function by a plain `return`. The script
    // is compiled here and stored as a finished block.
    void giveScript(Value object, std::string_view text) {
        compiler::CompileRequest request;
        ASSERT_TRUE(compileText(runtime, request, text, compiler::COMPILE_SCRIPT | compiler::COMPILE_BLOCK));
        const auto block = std::as_bytes(std::span(request.block));
        const engine::Target target(call, object);
        ASSERT_TRUE(SetObjectScript(call, target.record(), {{block.begin(), block.end()}, {std::byte{1}}}));
    }
    // What a handler answers: get handlers of these tests give whole numbers.
    int ask(Value object, std::string_view name) {
        const Value answer = SendNamedProtected(runtime, name, MessageKind::get, {}, object);
        // -1 also covers a missing handler and a script error, so handlers in these tests must not
        // answer it themselves.
        return answer.type() == engine::valueType::integer ? answer.integer() : -1;
    }
    void showScriptError(Runtime &, const ErrorReport &error) override { lastError = error.message; }

    // Declared before the runtime that uses it, and so destroyed after it.
    ObjectHandlers handlers;
    Runtime runtime{*this, handlers};
    std::string lastError;
};

TEST_F(ObjectHandlersTest, AMessageGoesFromAnObjectToItsBook) {
    const engine::Reference first = page(engine::pageKind::first), book = bookReference();
    giveScript(book, "to get height\n return 1\nend\nto get both\n return height() + width()\nend");
    EXPECT_EQ(ask(first, "height"), 1);
    // Neither the page nor the book has `width` yet.
    EXPECT_EQ(ask(first, "width"), -1);

    giveScript(first, "to get height\n return 2\nend\nto get width\n return 40\nend");
    EXPECT_EQ(ask(first, "height"), 2);
    EXPECT_EQ(ask(book, "height"), 1);
    // The page's own handler calls with the page as self, the one of the book with the book.
    EXPECT_EQ(ask(first, "both"), -1);
    giveScript(book, "to get height\n return 1\nend\nto get both\n return height() + 20\nend");
    // 1 + 20: `height` is looked up from the book, whose handler is running. Starting from the
    // page would find 2 and give 22.
    EXPECT_EQ(ask(first, "both"), 21);
}

TEST_F(ObjectHandlersTest, ScriptsAreCompiledWhenTheyAreNeeded) {
    const engine::Reference first = page(engine::pageKind::first);
    compiler::CompileRequest request;
    ASSERT_TRUE(compileText(runtime, request, "to get height\n return 7\nend",
                            compiler::COMPILE_SCRIPT | compiler::COMPILE_BLOCK));
    const auto packed = std::as_bytes(std::span(request.packedText));
    // Only the packed text is stored and the compiled part is empty, so the first message must
    // have the script compiled. Reading the property afterwards shows that the result was kept
    // with the object.
    engine::ObjectScript script{{}, {packed.begin(), packed.end()}};
    CDBSETVALUE(call, first, data::property::script, &script);
    EXPECT_EQ(ask(first, "height"), 7);
    CDBGETVALUE(call, first, data::property::script, &script);
    EXPECT_FALSE(script.compiled.empty());
}

TEST_F(ObjectHandlersTest, SystemBooksStandBehindTheBook) {
    const engine::Reference first = page(engine::pageKind::first), own = bookReference();
    // Each book appends its digit to a shared system variable when it is linked and turns the sign
    // when it is unlinked, so one number records who was told and in which order.
    const auto script = [](const char *number) {
        return "to get answer\n return " + std::string(number) +
               "\nend\n"
               "to handle linkSysBook\n system LONG s\n s = s * 10 + " +
               number +
               "\nend\n"
               "to handle unlinkSysBook\n system LONG s\n s = -s\nend\n"
               "to get told\n system LONG s\n return s\nend";
    };
    // The same book is saved twice under different names, each time with another script.
    for (const char *const number : {"1", "2"}) {
        giveScript(own, script(number));
        ASSERT_TRUE(CDBFILESAVEAS(call, client, std::string("system") + number + ".sbk", {}));
    }
    // Without `answer` in the book itself, the message has to go on to the system books.
    giveScript(own, "to get nothing\n return 0\nend");

    const auto books = [&](std::string_view names) {
        return runtime.systemBooks.set(runtime, VALUENEWSTRING(runtime.call, names));
    };
    EXPECT_EQ(ask(first, "answer"), -1);
    ASSERT_TRUE(books("system2.sbk, system1.sbk,system2.sbk")) << runtime.call.error.message;
    EXPECT_EQ(ask(first, "answer"), 2);
    // From 0, system2 makes 2 and system1 makes 2 * 10 + 1 = 21. The second mention of system2
    // adds nothing.
    EXPECT_EQ(ask(engine::nullValue, "told"), 21);
    ASSERT_TRUE(books("system1.sbk"));
    EXPECT_EQ(ask(first, "answer"), 1);
    // Only system2 left and turned the sign; system1 stayed and heard nothing, or the number would
    // have changed further.
    EXPECT_EQ(ask(engine::nullValue, "told"), -21);

    // One absent book rejects the whole list, so system1 from the earlier list still answers
    // below.
    EXPECT_FALSE(books("system1.sbk,absent.sbk"));
    EXPECT_EQ(runtime.call.error.message, "Cannot find system book \"absent.sbk\".");
    ResetScriptError(runtime);
    EXPECT_EQ(ask(first, "answer"), 1);
}

} // namespace
} // namespace app
