/*
 * Runs real scripts in a real book and checks which handler answers a message. Most tests give the
 * page or the book a script, either compiled straight into the object or stored through the
 * runtime as a text, and then ask it by name. The question goes through SendNamedProtected to the
 * watched ObjectHandlers, so search, memory of found handlers, recompiling and system books take
 * part together. Handlers answer with small whole numbers that tell which script has run, and in
 * what order.
 */
#include "app/runtime/compiler_binding.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/messages/object_handlers.h"
#include "app/runtime/runtime.h"
#include "app/runtime/script_texts.h"
#include "app/runtime/shell.h"
#include "data/lookup.h"
#include "data/properties.h"
#include "engine/books/books_test_fixture.h"
#include "engine/clients/target.h"
#include "engine/engine_start.h"
#include "engine/scripts/breakpoints.h"
#include "engine/scripts/handler_cache.h"
#include "engine/scripts/object_scripts.h"
#include "platform/dialogs.h"
#include "platform/modules.h"
#include "platform/windows.h"

#include <array>
#include <functional>

namespace app {
namespace {

using engine::Value;

// Lets a test act while a script runs.
class WatchedHandlers : public ObjectHandlers {
public:
    // The action runs once, at the next search for exactly this name, and before that search
    // begins.
    void whenAskedFor(std::string name, std::function<void()> action) {
        name_ = std::move(name);
        action_ = std::move(action);
    }
    FoundHandler find(Runtime &runtime, const Message &message) override {
        // The action is taken out before it is called, so a search for the same name that it
        // causes itself does not start it again.
        if (message.name == name_ && action_) std::exchange(action_, nullptr)();
        return ObjectHandlers::find(runtime, message);
    }

private:
    std::string name_;
    std::function<void()> action_;
};

// The test is the shell of its own runtime, so script errors that are reported arrive in
// showScriptError. The tests prepare objects with the fixture's `call`, while scripts run with
// `runtime.call`; errors of scripts are therefore looked for in the latter.
class ObjectHandlersTest : public engine::BookTest, protected Shell {
protected:
    ObjectHandlersTest() { runtime.call.client = client; }

    // Stores the compiled block directly, without StoreScriptText. The single byte in place of the
    // text only makes the text not empty. A failed ASSERT leaves just this helper, and the test
    // goes on.
    void giveScript(Value object, std::string_view text) {
        compiler::CompileRequest request;
        ASSERT_TRUE(compileText(runtime, request, text, compiler::COMPILE_SCRIPT | compiler::COMPILE_BLOCK));
        const auto block = std::as_bytes(std::span(request.block));
        const engine::Target target(call, object);
        ASSERT_TRUE(SetObjectScript(call, target.record(), {{block.begin(), block.end()}, {std::byte{1}}}));
    }
    // What a handler answers: get handlers of these tests give whole numbers.
    int ask(Value object, std::string_view name) {
        // -1 stands for everything that is not a whole number: no handler, a script error (the
        // answer is then the null value) or another type. A handler in these tests must therefore
        // not return -1 itself.
        const Value answer = SendNamedProtected(runtime, name, MessageKind::get, {}, object);
        return answer.type() == engine::valueType::integer ? answer.integer() : -1;
    }
    int64_t textLength(Value object) {
        const engine::Target target(call, object);
        return static_cast<int64_t>(GetObjectScript(call, target.record()).text.size());
    }
    // Keeps the last message only, and nothing empties it between two reports.
    void showScriptError(Runtime &, const ErrorReport &error) override { lastError = error.message; }

    // Must stand before `runtime`, which is given a reference to it: members are constructed in
    // the order of their declaration and destroyed in the reverse one.
    WatchedHandlers handlers;
    Runtime runtime{*this, handlers};
    std::string lastError;
};

TEST_F(ObjectHandlersTest, AMessageGoesFromAnObjectToItsBook) {
    const engine::Reference first = page(engine::pageKind::first), book = bookReference();
    giveScript(book, "to get height\n return 1\nend\nto get both\n return height() + width()\nend");
    EXPECT_EQ(ask(first, "height"), 1);
    // Neither the page nor the book has such a handler, so the search ends with nothing.
    EXPECT_EQ(ask(first, "width"), -1);

    giveScript(first, "to get height\n return 2\nend\nto get width\n return 40\nend");
    EXPECT_EQ(ask(first, "height"), 2);
    // The search begins at the receiver and goes upwards, so the page's handler, which would give
    // 2, is not seen from the book.
    EXPECT_EQ(ask(book, "height"), 1);
    // The page's own handler calls with the page as self, the one of the book with the book.
    EXPECT_EQ(ask(first, "both"), -1);
    // 1 + 20 = 21: height() is asked of the book, although the question began at the page, whose
    // own height would have made it 22.
    giveScript(book, "to get height\n return 1\nend\nto get both\n return height() + 20\nend");
    EXPECT_EQ(ask(first, "both"), 21);

    // Who asks what stands behind the book has not passed a message on.
    giveScript(first, "to get asked\n b = parent of self\n x = parent of b\n return height() of b\nend");
    EXPECT_EQ(ask(first, "asked"), 1);
}

TEST_F(ObjectHandlersTest, SparedSearchesAreCounted) {
    const engine::Reference first = page(engine::pageKind::first);
    giveScript(first, "to get height\n return 1\nend");
    const auto figures = [] {
        // Entry 0 is not asked for and stays 0 in every set of figures.
        std::array<uint32_t, 8> all{};
        for (uint16_t i = 1; i < all.size(); ++i) all[i] = engine::CDBMETRICS(i);
        return all;
    };
    // Purging first makes the number of known answers, entry 7, begin at 0. The figures are taken
    // afterwards, so this purge is not in the differences below.
    engine::HCACHEPURGE();
    const auto before = figures();
    EXPECT_EQ(before[7], 0u);
    for (const char *const name : {"height", "height", "height", "width", "width"}) ask(first, name);
    auto after = figures();
    EXPECT_EQ(after[7], 2u);
    for (uint16_t i = 1; i < after.size(); ++i) after[i] -= before[i];
    // Of three questions for height the first is learned and two are spared (entry 1); of two for
    // width, which has no handler, one is learned and one spared (entry 2). Entries 3 and 4 count
    // the two learned answers, one with a handler and one without, and entry 7 says that both are
    // known now.
    EXPECT_EQ(after, (std::array<uint32_t, 8>{0, 2, 1, 1, 1, 0, 0, 2}));

    // A purge adds one to entry 5 and sets the number of known answers back to 0.
    engine::HCACHEPURGE();
    EXPECT_EQ(engine::CDBMETRICS(5), before[5] + 1);
    EXPECT_EQ(engine::CDBMETRICS(7), 0u);
}

TEST_F(ObjectHandlersTest, ScriptsAreCompiledWhenTheyAreNeeded) {
    const engine::Reference first = page(engine::pageKind::first);
    compiler::CompileRequest request;
    ASSERT_TRUE(compileText(runtime, request, "to get height\n return 7\nend",
                            compiler::COMPILE_SCRIPT | compiler::COMPILE_BLOCK));
    const auto packed = std::as_bytes(std::span(request.packedText));
    // The compiled part is left empty, so the packed text has to be compiled before anything can
    // answer.
    engine::ObjectScript script{{}, {packed.begin(), packed.end()}};
    CDBSETVALUE(call, first, data::property::script, &script);
    EXPECT_EQ(ask(first, "height"), 7);
    CDBGETVALUE(call, first, data::property::script, &script);
    // The result of compiling has been written back to the object and is not just held in memory.
    EXPECT_FALSE(script.compiled.empty());
}

TEST_F(ObjectHandlersTest, DamagedScriptsAreCompiledAgain) {
    const engine::Reference first = page(engine::pageKind::first);
    compiler::CompileRequest request;
    ASSERT_TRUE(compileText(runtime, request, "to get height\n return 7\nend",
                            compiler::COMPILE_SCRIPT | compiler::COMPILE_BLOCK));
    const auto block = std::as_bytes(std::span(request.block)),
               packed = std::as_bytes(std::span(request.packedText));
    engine::ObjectScript script{{block.begin(), block.end()}, {packed.begin(), packed.end()}};
    const std::vector<std::byte> sound = script.compiled;
    // Overwrites the first byte behind the head of the first handler's image. The search still
    // finds the handler, but the machine cannot decode it, and that makes find() compile the text
    // anew.
    script.compiled[engine::handlerAt(sound, 0).offset + sizeof(data::HandlerImage)] = std::byte{0xFF};
    CDBSETVALUE(call, first, data::property::script, &script);
    EXPECT_EQ(ask(first, "height"), 7);
    engine::ObjectScript mended;
    CDBGETVALUE(call, first, data::property::script, &mended);
    // Compiling the same text gives the same bytes, so the object holds again what it had before
    // the damage.
    EXPECT_EQ(mended.compiled, sound);

    // `script` still has the damaged code. Without a text nothing can be compiled from, so the
    // question ends without an answer.
    script.text.clear();
    CDBSETVALUE(call, first, data::property::script, &script);
    EXPECT_EQ(ask(first, "height"), -1);
}

// What the window has been told. The window procedure is a plain function and cannot capture
// anything, so it reaches this through platform::shared.
struct Reports {
    std::string text;
};

TEST_F(ObjectHandlersTest, AWindowCanWatchTheMessages) {
    const engine::Reference first = page(engine::pageKind::first);
    giveScript(first, "to get height\n return 3\nend\nto get twice\n return height() * 2\nend");
    const auto watch = [](platform::Window window, unsigned message, platform::WParam wParam,
                          platform::LParam lParam) -> platform::LResult {
        if (message != platform::WM_USER) return DefWindowProc(window, message, wParam, lParam);
        const auto &report = *lParam.to<const TraceReport>();
        // Adds kind and name of each message, with a question mark where no object has answered.
        platform::shared<Reports>().text += std::string(report.kind) + " " + std::string(report.name) +
                                            (report.holder.brief.empty() ? "? " : " ");
        return 0;
    };
    platform::RegisterClass({.name = "watcher", .procedure = watch});
    const platform::Window window = platform::CreateWindow("watcher", "", 0, 0, 0, 10, 10, {}, 0, {});

    EXPECT_EQ(ask(first, "twice"), 6);
    // Names the window and the message number to send to it, but chooses no kind of message yet,
    // so the next question leaves the text empty.
    runtime.trace.configure(0, platform::pack(window.number(), platform::WM_USER));
    EXPECT_EQ(ask(first, "twice"), 6);
    EXPECT_EQ(platform::shared<Reports>().text, "");
    runtime.trace.configure(3, 4); // messages without a number
    runtime.trace.configure(7, 2); // questions
    EXPECT_EQ(ask(first, "twice"), 6);
    EXPECT_EQ(ask(first, "thrice"), -1);
    // The question for height that the handler of twice asks is reported after twice itself, and
    // thrice has no holder.
    EXPECT_EQ(platform::shared<Reports>().text, "Get twice Get height Get thrice? ");

    DestroyWindow(window);
    // Scripts go on answering when the watching window is gone, and the trace is off afterwards.
    EXPECT_EQ(ask(first, "twice"), 6);
    EXPECT_FALSE(runtime.trace.isOn());
}

TEST_F(ObjectHandlersTest, SystemBooksStandBehindTheBook) {
    const engine::Reference first = page(engine::pageKind::first), own = bookReference();
    // Each script leaves its mark in the system variable s: linking and mouseEnter append the
    // book's digit, unlinking turns the sign. `told` reads it, so one number shows which books
    // were called and in which order.
    const auto script = [](const char *number) {
        return "to get answer\n return " + std::string(number) +
               "\nend\n"
               "to handle linkSysBook\n system LONG s\n s = s * 10 + " +
               number +
               "\nend\n"
               "to handle unlinkSysBook\n system LONG s\n s = -s\nend\n"
               "to handle mouseEnter\n system LONG s\n s = s * 10 + " +
               number +
               "\n forward\nend\n"
               "to get told\n system LONG s\n return s\nend";
    };
    for (const char *const number : {"1", "2"}) {
        giveScript(own, script(number));
        // Saves the open book under another name for each script, which makes two system books
        // that differ in their digit.
        ASSERT_TRUE(CDBFILESAVEAS(call, client, std::string("system") + number + ".sbk", {}));
    }
    // The open book must not have `answer` itself, since it would be asked before the system
    // books.
    giveScript(own, "to get nothing\n return 0\nend");

    const auto books = [&](std::string_view names) {
        return runtime.systemBooks.set(runtime, VALUENEWSTRING(runtime.call, names));
    };
    EXPECT_EQ(ask(first, "answer"), -1);
    ASSERT_TRUE(books("system2.sbk, system1.sbk,system2.sbk")) << runtime.call.error.message;
    EXPECT_EQ(ask(first, "answer"), 2);
    // With a null receiver only the system books are searched. Linking gave 2 and then 2 * 10 + 1
    // = 21; the second mention of system2.sbk has not linked it again.
    EXPECT_EQ(ask(engine::nullValue, "told"), 21);
    ASSERT_TRUE(books("system2.sbk,system1.sbk"));
    SendNamedProtected(runtime, "mouseEnter", MessageKind::send, {}, first);
    // Setting the same books again has linked and unlinked nothing, so s was still 21. system2.sbk
    // makes it 212 and forwards, then system1.sbk makes it 2121.
    EXPECT_EQ(ask(engine::nullValue, "told"), 2121) << "the first one passes it on to the next one";
    ASSERT_TRUE(books("system1.sbk"));
    EXPECT_EQ(ask(first, "answer"), 1);
    // Only system2.sbk has left the list and been told so, which turned the sign once; system1.sbk
    // stayed and was not linked anew.
    EXPECT_EQ(ask(engine::nullValue, "told"), -2121);

    EXPECT_FALSE(books("system1.sbk,absent.sbk"));
    EXPECT_EQ(runtime.call.error.message, "Cannot find system book \"absent.sbk\".");
    ResetScriptError(runtime);
    // A list with a book that cannot be found is refused as a whole, and the former one stays in
    // force.
    EXPECT_EQ(ask(first, "answer"), 1);
}

TEST_F(ObjectHandlersTest, ABookBringsItsOwnSystemBooks) {
    giveScript(bookReference(), "to get answer\n return 7\nend");
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\BOUND.SBK", {}));
    giveScript(bookReference(), "to get nothing\n return 0\nend");
    // Takes over the books bound to the open one as soon as the engine announces a change, so that
    // the question after binding is answered at once.
    engine::instanceOf(client)->notify = [this](const engine::Event &event) -> int64_t {
        return event.number == engine::event::systemBooks && runtime.systemBooks.takeBound(runtime);
    };
    const auto bind = [&](std::string_view name) {
        const engine::Reference own = bookReference();
        return CDBSENDVALUE(call, own, engine::objectMessage::addExtension, &name) ? 0 : int{call.status};
    };
    EXPECT_EQ(bind("C:\\ABSENT.SBK"), engine::status::extensionUnusable);
    EXPECT_EQ(bind("C:\\BOUND.SBK"), 0);
    EXPECT_EQ(bind("c:\\bound.sbk"), 0); // once is enough
    EXPECT_EQ(ask(page(engine::pageKind::first), "answer"), 7);
    runtime.systemBooks.leave(runtime);
    // Without the notification, reopening does not bring in the bound books by itself, and the
    // test can look at the state before and after takeBound.
    engine::instanceOf(client)->notify = {};
    reopen("C:\\BOOK.QVN");

    const engine::Reference first = page(engine::pageKind::first);
    EXPECT_EQ(ask(first, "answer"), -1);
    ASSERT_TRUE(runtime.systemBooks.takeBound(runtime)) << runtime.call.error.message;
    EXPECT_EQ(ask(first, "answer"), 7);
    // Binding the same file twice, in capital and small letters, has left one book.
    EXPECT_EQ(runtime.systemBooks.books().size(), 1u);
    ASSERT_TRUE(
        runtime.systemBooks.set(runtime, engine::nullValue)); // it belongs to the book, not to the list
    EXPECT_EQ(ask(first, "answer"), 7);
    runtime.systemBooks.leave(runtime);
    EXPECT_EQ(ask(first, "answer"), -1);
}

TEST_F(ObjectHandlersTest, AScriptIsFoundAgainInAnotherRun) {
    // So much that it lies in segments of its own.
    const std::string script = "to get answer\n return 42\nend\n" + std::string(3000, '-');
    ASSERT_TRUE(StoreScriptText(runtime, page(engine::pageKind::first), script));
    // The answer and the text must now come from the file, the text to the last of its 3000
    // dashes.
    reopen("C:\\BOOK.QVN");
    const engine::Reference first = page(engine::pageKind::first);
    EXPECT_EQ(ask(first, "answer"), 42);
    EXPECT_EQ(textOf(runtime.call, ReadScriptText(runtime, first)), script);
}

TEST_F(ObjectHandlersTest, AScriptRunsOnWhileItIsReplaced) {
    const engine::Reference first = page(engine::pageKind::first), book = bookReference();
    ASSERT_TRUE(StoreScriptText(runtime, book, "to get two\n return 2\nend"));
    ASSERT_TRUE(StoreScriptText(runtime, first, "to get answer\n return 20 * two() + two()\nend"));
    // Replaces the page's script while its handler is in the middle of the sum. That handler runs
    // on in its old code to 20 * 2 + 2 = 42, and the second two() finds the action already used
    // up. Only the next question meets the new script.
    handlers.whenAskedFor(
        "two", [&] { EXPECT_TRUE(StoreScriptText(runtime, first, "to get answer\n return 5\nend")); });
    EXPECT_EQ(ask(first, "answer"), 42);
    EXPECT_EQ(ask(first, "answer"), 5);
}

TEST_F(ObjectHandlersTest, AScriptThatDoesNotCompileIsKeptAsAText) {
    const engine::Reference first = page(engine::pageKind::first);
    EXPECT_FALSE(StoreScriptText(runtime, first, "to get answer\n return (\nend"));
    // The error has only been recorded so far; reporting it brings it to showScriptError.
    ReportPendingScriptError(runtime);
    EXPECT_TRUE(lastError.starts_with("Error when compiling script: ")) << lastError;
    EXPECT_FALSE(HasScript(runtime, first));

    // As an older system has left it.
    ASSERT_TRUE(StoreScriptText(runtime, first, "to get answer\n return 42\nend"));
    compiler::CompileRequest request;
    // Packs the text without compiling it, as StoreScriptText would refuse it.
    platform::procedure<bool(compiler::CompileRequest &, std::string_view, uint16_t)>(
        platform::GetModuleHandle("QV40CMP"), "CompilerJustSetText")(request, "to get answer\n return (\nend",
                                                                     0);
    const auto packed = std::as_bytes(std::span(request.packedText));
    {
        const engine::Target target(call, first);
        SetObjectScript(call, target.record(), {{}, {packed.begin(), packed.end()}});
    }
    // The answer must be ready before the question, because the search compiles the script and
    // shows the box while ask() is running.
    platform::prepareAnswer(platform::IDOK, "Save it anyway?");
    EXPECT_EQ(ask(first, "answer"), -1);
    EXPECT_EQ(ask(first, "other"), -1); // nobody is asked again
    EXPECT_EQ(platform::takeBoxesShown().size(), 1u);
    // The failed attempt to compile has not cost the user the text.
    EXPECT_EQ(textOf(runtime.call, ReadScriptText(runtime, first)), "to get answer\n return (\nend");
}

TEST_F(ObjectHandlersTest, ScriptsAreRefusedWhereTheyMustNotBe) {
    const engine::Reference first = page(engine::pageKind::first);
    EXPECT_FALSE(StoreScriptText(runtime, first, "notifyBefore buttonClick\nend"));
    ReportPendingScriptError(runtime);
    EXPECT_EQ(lastError, "Notify Handlers are not allowed in objects of this type.");

    ASSERT_TRUE(StoreScriptText(runtime, first, "to get answer\n return 42\nend"));
    {
        const engine::Target target(call, first);
        // Only the text goes. Reading it is an error from now on, while the compiled handler still
        // answers with 42.
        StripScriptText(call, target.record());
    }
    EXPECT_FALSE(ReadScriptText(runtime, first));
    ReportPendingScriptError(runtime);
    EXPECT_TRUE(lastError.starts_with("Cannot access script, script text has been removed")) << lastError;
    EXPECT_EQ(ask(first, "answer"), 42);

    const std::string_view password = "scrambled";
    CDBSETVALUE(call, bookReference(), engine::property::password, &password, 1);
    EXPECT_FALSE(StoreScriptText(runtime, first, "to get answer\n return 1\nend"));
    // With a password on the book storing fails too, but with an error of the silent kind.
    EXPECT_EQ(runtime.call.error.kind, engine::ScriptError::Kind::silent);
}

TEST_F(ObjectHandlersTest, BreakpointsGoWithTheirScript) {
    const engine::Reference first = page(engine::pageKind::first);
    ASSERT_TRUE(StoreScriptText(runtime, first, "to get answer\n return 42\nend"));
    // Breakpoints are kept by object and handler hash, which is the hash of the name plus the
    // number of the kind.
    const auto hash = static_cast<uint16_t>(data::nameHash("answer") + engine::handlerKind::get);
    const uint16_t positions[] = {0, 4};
    // Read before any breakpoint is set, to compare later: the original instruction must be given
    // even while a breakpoint stands on it.
    const uint8_t instruction = CDBGETBREAKOPCODE(call, first, hash, 0);
    EXPECT_TRUE(CDBSETHANDLERBREAKS(call, first, hash, {}));
    ASSERT_TRUE(CDBSETHANDLERBREAKS(call, first, hash, positions));
    EXPECT_TRUE(engine::CDBBREAKPOINTSTATE(engine::Breakpoints::arm));
    EXPECT_EQ(CDBGETHANDLERBREAKCOUNT(call, first, hash), 2u);
    EXPECT_EQ(CDBGETBREAKOPCODE(call, first, hash, 0), instruction);
    EXPECT_EQ(ask(first, "answer"), 42);
    // Begins at 1 because the page's handler already takes one place. The loop fills the rest, so
    // the next handler, with hash 0, is refused.
    for (uint16_t i = 1; i < engine::mostHandlersWithBreaks; ++i)
        ASSERT_TRUE(CDBSETHANDLERBREAKS(call, bookReference(), i, positions));
    EXPECT_FALSE(CDBSETHANDLERBREAKS(call, bookReference(), 0, positions));

    // The new script has no `answer`, and the breakpoints of the old one must not outlive it.
    ASSERT_TRUE(StoreScriptText(runtime, first, "to get other\n return 42\nend"));
    EXPECT_EQ(CDBGETHANDLERBREAKCOUNT(call, first, hash), 0u);
    EXPECT_EQ(CDBGETBREAKOPCODE(call, first, hash, 0), 26);
    EXPECT_FALSE(engine::CDBBREAKPOINTSTATE(engine::Breakpoints::clear));
}

} // namespace
} // namespace app
