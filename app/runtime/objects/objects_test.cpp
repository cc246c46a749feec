/*
 * Runs script texts on a page with four objects and compares what they return with an expected
 * text. The fixture is test page and shell at once: statements become a handler of the page, the
 * handler is called through a compiled expression, and a script error takes the place of the
 * answer. The page lives as long as one test, so changes made by one case of a table are there for
 * the next. Many cases build on earlier ones and can't be moved or run alone.
 */
#include "app/runtime/builtin.h"
#include "app/runtime/messages/object_handlers.h"
#include "app/runtime/run_text.h"
#include "app/runtime/runtime.h"
#include "app/runtime/script_errors.h"
#include "app/runtime/script_texts.h"
#include "app/runtime/shell.h"
#include "data/classes.h"
#include "data/commands.h"
#include "engine/clients/references.h"
#include "engine/editing/selection.h"
#include "engine/objects/page_test_fixture.h"
#include "engine/values/conversion.h"
#include "engine/values/objects.h"
#include "engine/values/strings.h"

namespace app {

extern const std::span<const Binding> referenceRoutines;

namespace {

using engine::Value;

// Scripts on a page with a few rectangles.
class ObjectsTest : public engine::PageTest, protected Shell {
protected:
    ObjectsTest() : shownPage(page(engine::pageKind::first)), shownBook(bookReference()) {
        runtime.call.client = client;
        runtime.call.book = shownBook;
        runtime.call.page = shownPage;
        // The objects are made in the order a, b, c, l and stacked in that order, so a begins in
        // layer 1. Counts, layers and "last item of objects" in the tests depend on it, and so
        // does a new object that is added here.
        for (const std::string_view name : {"a", "b", "c"})
            set(add(data::objectClass::Rectangle, {0, 0, 100, 100}), engine::property::name, &name);
        const std::string_view line = "l";
        set(add(data::objectClass::Line, {0, 0, 100, 100}), engine::property::name, &line);
    }

    // What `expression` shows, or the error.
    std::string evaluate(std::string_view expression) {
        const engine::CodePointer compiled = CompileExpressionText(runtime, expression);
        const Value value = compiled ? EvaluateCompiledExpression(runtime, compiled) : engine::nullValue;
        const Value text = runtime.call.error ? engine::nullValue : VALUETOSTRING(runtime.call, value);
        const std::string shown(textOf(runtime.call, text));
        // Reporting calls showScriptError, which fills lastError. The exchange below empties it
        // again, or the next evaluation would show this error as its own.
        ReportPendingScriptError(runtime);
        return lastError.empty() ? shown : std::exchange(lastError, {});
    }
    std::string run(std::string_view statements) {
        // The text replaces the whole script of the page, so a handler from an earlier run is
        // gone. Statements that don't return anything show as an empty text.
        EXPECT_TRUE(
            StoreScriptText(runtime, shownPage, "to get test\r\n" + std::string(statements) + "\r\nend"));
        return evaluate("test() of this page");
    }
    void showScriptError(Runtime &, const ErrorReport &error) override { lastError = error.message; }
    // The user agrees to whatever is asked, but whileAsked runs first, so a test can change the
    // selection while the question is open.
    bool mayGoOn(uint16_t) override {
        whileAsked();
        return true;
    }
    // Notes the request and reports success, but the page stays, so the same test can go on using
    // it.
    bool removeShownPage(Runtime &, bool) override { return isPageRemoved = true; }

    const engine::Reference shownPage, shownBook;
    ObjectHandlers handlers;
    // Must stay below handlers: members are built in the order of their declaration, and the
    // runtime is given handlers when it is built.
    Runtime runtime{*this, handlers};
    std::string lastError;
    std::function<void()> whileAsked = [] {}; // what scripts do before the user agrees
    bool isPageRemoved = false;
};

// The general form of references, as code from elsewhere may have it.
TEST_F(ObjectsTest, OneRoutineMakesAllReferences) {
    const platform::FarAddress text = runtime.space->allocate(platform::SelectorKind::block, 100);
    const auto make = [&](Value owner, std::string_view name, uint32_t number, uint16_t classId,
                          uint16_t form) {
        std::ranges::copy(std::string(name) + '\0', reinterpret_cast<char *>(runtime.space->pointer(text)));
        // Layout of the 12 bytes: the form at 0, the class at 2, the number or the address of the
        // name at 4, the owner at 8. The types of the lambda's parameters set the widths, so
        // changing one of them shifts what the routine reads.
        std::byte arguments[12];
        put(arguments, form);
        put(arguments + 2, classId);
        name.empty() ? put(arguments + 4, number) : put(arguments + 4, text);
        put(arguments + 8, owner);
        const auto made = std::ranges::find(referenceRoutines, "makeReference", &Binding::name)
                              ->routine.adapter(runtime, arguments, sizeof arguments);
        EXPECT_FALSE(runtime.call.error);
        return std::string(textOf(runtime.call, VALUETOSTRING(runtime.call, Value{made})));
    };
    using namespace data::objectClass;
    const engine::TemporaryValues values(runtime.call);
    const Value onPage = VALUEFROMCDBVALUE(runtime.call, shownPage),
                inBook = VALUEFROMCDBVALUE(runtime.call, shownBook);
    // The same reference, written as a script, gives the expected text, so the spelling of
    // references isn't fixed here. In these cases form 1 comes with a name, form 3 with an id and
    // form 0 with the number of a page.
    EXPECT_EQ(make(onPage, "b", 0, Rectangle, 1), evaluate("rectangle \"b\""));
    EXPECT_EQ(make(onPage, "", 1, Rectangle, 3), evaluate("rectangle id 1"));
    EXPECT_EQ(make(inBook, "1", 0, Page, 1), evaluate("page 1"));
    EXPECT_EQ(make(inBook, "", 1, Page, 0), evaluate("page 1"));
    EXPECT_EQ(make(inBook, "", 0, Background, 3), evaluate("background id 0"));
    // A name that isn't found gives an empty text without an error; make itself checks that none
    // was recorded.
    EXPECT_EQ(make(onPage, "none", 0, Rectangle, 1), "");
    EXPECT_EQ(make(inBook, "none", 0, Page, 1), "");
}

TEST_F(ObjectsTest, ScriptsReadAndChangeProperties) {
    // The cases run in order on the same objects. Bounds 100,200,400,500 give the size 400-100 by
    // 500-200, so 300,300. Showing the rectangle at 5,6 and then moving it by -10,4 gives -5,10.
    // The ellipse named "e" in one case is read by the next. In the colour case, the final
    // 00,50,100 is item 3 of white, 0, joined without a space to red, 0,50,100.
    const struct {
        const char *statements, *answer;
    } cases[] = {
        {"bounds of rectangle \"a\" = 100,200,400,500\nreturn size of rectangle \"a\" && position of "
         "rectangle \"a\"",
         "300,300 100,200"},
        {"name of rectangle \"b\" = \"box\"\nreturn name of rectangle \"box\"", "box"},
        {"visible of rectangle \"a\" = false\nreturn visible of rectangle \"a\"", "false"},
        {"show rectangle \"a\" at 5,6\nreturn visible of rectangle \"a\" && position of rectangle \"a\"",
         "true 5,6"},
        {"move rectangle \"a\" by -10,4\nreturn position of rectangle \"a\"", "-5,10"},
        {"score of rectangle \"a\" = 42\nreturn score of rectangle \"a\" + 1", "43"},
        {"price(2,\"x\") of objects of this page = 7\nreturn price(2,\"x\") of line \"l\"", "7"},
        // A colour has a name, however its property counts.
        {"rgbFill of rectangle \"a\" = red\nx = yellow\nrgbStroke of rectangle \"a\" = x\nfillColor of "
         "rectangle \"c\" = gray\nreturn rgbFill of rectangle \"a\" && rgbStroke of rectangle \"a\" && "
         "fillColor of rectangle \"c\" && x && (rgbFill of rectangle \"c\" = gray) && item 3 of white & red",
         "255,0,0 255,255,0 0,50.1875,0 60,50,100 true 00,50,100"},
        {"layer of rectangle \"a\" = 3\nreturn layer of rectangle \"a\"", "3"},
        {"return object of rectangle \"c\" && pageNumber of this page", "Rectangle 1"},
        {"sysfillcolor = 240,50,100\nsyslinestyle = 2\ndraw ellipse from 100,100 to 400,300\n"
         "name of last item of objects of this page = \"e\"\nreturn bounds of ellipse \"e\"",
         "100,100,400,300"},
        {"return fillColor of ellipse \"e\" && linestyle of ellipse \"e\"", "240,50,100 2"},
        {"draw ellipse from 100,100 to 100,300\nreturn 1", "Object too small to draw."},
        {"draw angledLine from 100,100 to 200,300 to 400,500\n"
         "return vertices of last item of objects of this page",
         "100,100,200,300,400,500"},
        {"lineEndSize of line \"l\" = \"2,9\"\nreturn lineEndSize of line \"l\"", "2,9"},
        {"return visible of toolPalette", "false"},
        {"visible of statusBar = true\nreturn 0", "Cannot execute this command in runtime version."},
        {"return size of toolPalette", "Property not supported by object: toolPalette."},
        {"return rectangle \"nobody\"", "There is no object named nobody."},
        {"return text of feild \"a\"", "There is no object named feild."},
        {"hide gadget id 3 of page 1\nreturn 0", "There is no object named gadget."},
        {"return isObject(gadget \"a\")", "false"},
        {"return background \"nobody\"", "Cannot find background \"nobody\"."},
        {"return isObject(this page) && isObject(rectangle \"nobody\") && isObject(rectangle \"a\" of page "
         "9)",
         "true false false"},
        {"size of parent of this page = 20161,100\nreturn 0", "Value \"(20161,100)\" is out of range."},
        {"pageNumber of this page = 0\nreturn 0", "Value \"0\" is out of range."},
        {"layer of line \"l\" = 0\nreturn 0", "Value \"0\" is out of range."},
        {"icon of this book = \"clock\"\nreturn 0", "Not a valid resource reference: clock."},
        {"return firstPage(parent of this page) = this page and previous page of this book = this page",
         "true"},
        {"return allowDrag of line \"l\"", "false"},
    };
    for (const auto &[statements, answer] : cases) EXPECT_EQ(run(statements), answer) << statements;
}

TEST_F(ObjectsTest, ScriptsSelectAndClear) {
    const auto selected = [&] {
        // The engine is asked for the kind of the selected object at 0, 1, 2 and so on; the first
        // index without an answer is the count.
        int count = 0;
        while (CDBSENDSELECT(call, client, data::command::kindAt, count) && !call.status) ++count;
        return count;
    };
    // The counts follow from four objects: selecting a gives 1, extending by l gives 2, and taking
    // a away leaves 1. All are 4, of which 3 are rectangles. Clearing b while a is selected leaves
    // nothing selected, and after that all are 3.
    const struct {
        const char *statements;
        int count;
    } cases[] = {
        {"select rectangle \"a\"", 1},   {"extend select line \"l\"", 2},
        {"unselect rectangle \"a\"", 1}, {"select all", 4},
        {"select all rectangle", 3},     {"select rectangle \"a\"", 1},
        {"clear rectangle \"b\"", 0},    {"select all", 3},
    };
    for (const auto &[statements, count] : cases) {
        EXPECT_EQ(run(std::string(statements) + "\r\nreturn \"done\""), "done") << statements;
        EXPECT_EQ(selected(), count) << statements;
    }
    EXPECT_EQ(run("select (objects of this page)\r\nreturn 1"), "1");
    EXPECT_EQ(selected(), 3);
    // The page isn't selected, so this must fail and leave the three objects selected. Just the
    // first 8 characters of the message are compared, up to the opening quote.
    EXPECT_EQ(run("unselect this page\r\nreturn 1").substr(0, 8), "Object \"");
    EXPECT_EQ(selected(), 3);
    EXPECT_EQ(run("select null\r\nreturn 1"), "1");
    EXPECT_EQ(selected(), 0);
    EXPECT_EQ(run("move null by 5,5\r\nreturn 1"), "Not a window or movable object: <null value>.");
    EXPECT_EQ(run("select this book\r\nreturn 1"), "Not a selectable object: Book \"\".");
}

TEST_F(ObjectsTest, CommandsWorkOnTheirObjectsOrOnTheSelection) {
    // The layers can be followed from a, b, c, l: sending l back gives l, a, b, c; bringing a and
    // b to the front gives l, c, a, b, so b is 4; sending a farther moves it from 3 to 2. Both
    // rectangles are 100 high, so lining up their bottoms takes a to 700, where b is, and undo
    // takes it back. Later the clearing cases count down from 4 objects to 3, 2, 1 and 0.
    const struct {
        const char *statements, *answer;
    } cases[] = {
        {"send sendToBack line \"l\"\nreturn layer of line \"l\"", "1"},
        {"send bringToFront rectangle \"a\", rectangle \"b\"\nreturn layer of rectangle \"b\"", "4"},
        {"select rectangle \"a\"\nsend sendFarther\nreturn layer of rectangle \"a\"", "2"},
        {"position of rectangle \"b\" = 500,700\nextend select rectangle \"b\"\nsend bottom\n"
         "return position of rectangle \"a\"",
         "0,700"},
        {"send undo\nreturn position of rectangle \"a\"", "0,0"},
        {"select null\nalign left\nreturn 0", "There is no selection to act on."},
        {"send clear rectangle \"a\"\nreturn objectCount of this page", "3"},
        {"send clear item 2 of objects of this page\nreturn objectCount of this page", "2"},
        {"x = last item of objects of this page\nsend menuItemSelected \"C&lear\", \"clear\"\nreturn 1",
         "There is no selection to act on."},
        {"x = last item of objects of this page\nselect x\nsend menuItemSelected \"C&lear\", \"clear\"\n"
         "return objectCount of this page",
         "1"},
        {"send selectAll\nsend clear\nreturn objectCount of this page", "0"},
        {"send buttonDoubleClick\nreturn \"accepted\"", "accepted"},
        {"send paste\nreturn 0", "Cannot execute this command in runtime version."},
    };
    for (const auto &[statements, answer] : cases) EXPECT_EQ(run(statements), answer) << statements;
}

TEST_F(ObjectsTest, OnlyWhatTheUserHasBeenAskedAboutGoes) {
    const std::string clears = "select this page\nsend menuItemSelected \"C&lear\", \"clear\"\nreturn 1";
    EXPECT_EQ(run(clears), "1");
    // The exchange also resets the flag, so the check below can't see this first removal.
    EXPECT_TRUE(std::exchange(isPageRemoved, false));
    // Now the selection is emptied while the user is asked. Agreeing must then remove nothing, and
    // the script still goes on without an error.
    whileAsked = [&] { CDBSENDSELECT(call, client, data::command::selectNone); };
    EXPECT_EQ(run(clears), "1");
    EXPECT_FALSE(isPageRemoved);
}

TEST_F(ObjectsTest, CopiesHaveEverythingAndAreTheirOwn) {
    const std::string_view name = "f";
    set(add(data::objectClass::Field, {0, 0, 4000, 4000}), engine::property::name, &name);
    // The text of f changes after it was copied to g, so g must still say "one two". The copied
    // page holds a, b, c, l, f and g, which makes 6 objects. On the first page two duplicates make
    // 8, and undo takes back just the last, so 7. The copy of f runs the make handler in its
    // script; "break to system" there ends the calling script as well, and the answer is empty.
    const struct {
        const char *statements, *answer;
    } cases[] = {
        {"text of field \"f\" = \"one two\"\nfontStyle of word 2 of text of field \"f\" = bold\n"
         "notes of field \"f\" = \"n\"\nlocal c\nc = copyObject(field \"f\", this page)\nname of c = \"g\"\n"
         "text of field \"f\" = \"three\"\n"
         "return text of field \"g\" && fontStyle of word 2 of text of field \"g\" && notes of field \"g\"",
         "one two bold n"},
        {"local p\np = copyObject(this page, this page)\n"
         "return pageNumber of p && objectCount of p && text of field \"g\" of p && (parent of p = parent of "
         "this page)",
         "2 6 one two true"},
        {"select rectangle \"a\"\nsend duplicate\nsend duplicate\nsend undo\n"
         "return objectCount of this page && layer of rectangle \"a\"",
         "7 1"},
        {"script of field \"f\" = \"to handle make\" & CRLF & \"break to system\" & CRLF & \"end\"\n"
         "x = copyObject(field \"f\", this page)\nreturn \"goes on\"",
         ""},
        {"x = copyObject(this page, this book)\nreturn 0", "Illegal to copy this object type to Book \"\"."},
    };
    for (const auto &[statements, answer] : cases) EXPECT_EQ(run(statements), answer) << statements;
}

TEST_F(ObjectsTest, FieldsHoldTexts) {
    const std::string_view name = "f";
    set(add(data::objectClass::Field, {0, 0, 4000, 4000}), engine::property::name, &name);
    // The text is carried from case to case. Textline 3 of a text with one line needs two line
    // ends before "z". Clearing item 1 of "a,b" takes its comma along and leaves "b". The last
    // case tries to read from a rectangle, which holds no text, so the error stands where the text
    // would be.
    const struct {
        const char *statements, *text;
    } cases[] = {
        {"put \"one two three\" into text of field \"f\"", "one two three"},
        {"put \"2\" into word 2 of text of field \"f\"", "one 2 three"},
        {"put word 3 of text of field \"f\" after text of field \"f\"", "one 2 threethree"},
        {"put \"x\" before last word of text of field \"f\"", "one 2 xthreethree"},
        {"text of field \"f\" = \"a,b\"\nput \"d\" into item 4 of text of field \"f\"", "a,b,,d"},
        {"put \"z\" into textline 3 of text of field \"f\"", "a,b,,d\r\n\r\nz"},
        {"put chars 1 to 3 of textline 1 of text of field \"f\" into text of field \"f\"", "a,b"},
        {"clear item 1 of text of field \"f\"", "b"},
        {"fontSize of field \"f\" = 12\nput fontSize of field \"f\" into text of field \"f\"", "12"},
        {"fontStyle of field \"f\" = bold,italic\nput fontStyle of field \"f\" into text of field \"f\"",
         "bold,italic"},
        {"text of field \"f\" = \"one\" & CRLF & \"four\"\n"
         "put textFromPoint(\"100,400\") of field \"f\" after text of field \"f\"",
         "one\r\nfour2,4"},
        {"put word 2 of text of rectangle \"a\" into text of field \"f\"",
         "Not an object that holds text: Rectangle id 0 of Page id 0."},
    };
    for (const auto &[statements, text] : cases)
        EXPECT_EQ(run(statements + std::string("\nreturn text of field \"f\"")), text) << statements;
}

TEST_F(ObjectsTest, PartsOfTextsHaveTheirOwnLook) {
    const std::string_view name = "f";
    set(add(data::objectClass::Field, {0, 0, 4000, 4000}), engine::property::name, &name);
    // One size for the whole text, so that the sizes differ later just because of what a case has
    // set.
    run("text of field \"f\" = \"one two three\"\nfontSize of field \"f\" = 10\nreturn 1");
    // Cases without a first part read what earlier ones have left. Word 3 gets size 24 while the
    // rest has 10, so the whole text answers 0. Word 2 starts at char 5, after three letters and a
    // space, so that char has the word's colour. A word with just its first letter in subscript
    // shows as regular. The name of 31 characters is refused as too long.
    const struct {
        const char *set, *get, *answer;
    } cases[] = {
        {"fontStyle of word 2 of text of field \"f\" = bold,underline",
         "fontStyle of word 2 of text of field \"f\"", "bold,underline"},
        {"fontStyle of char 1 of text of field \"f\" = subscript",
         "fontStyle of word 1 of text of field \"f\"", "regular"},
        {"fontStyle of word 1 of text of field \"f\" = \"fat\"", "1", "Not a valid font style: fat."},
        {"fontSize of word 3 of text of field \"f\" = 24", "fontSize of last char of text of field \"f\"",
         "24"},
        {"", "fontSize of text of field \"f\"", "0"}, // they differ
        {"fontSize of word 1 of text of field \"f\" = 1025", "1", "Value \"1025\" is out of range."},
        {"fontFace of chars 1 to 3 of text of field \"f\" = \"Courier\"",
         "fontFace of word 1 of text of field \"f\"", "Courier"},
        {"fontFace of word 1 of text of field \"f\" = \"1234567890123456789012345678901\"", "1",
         "The resulting string is too long."},
        {"strokeColor of word 2 of text of field \"f\" = 0,50,100",
         "strokeColor of char 5 of text of field \"f\"", "0,50,100"},
        {"", "graphic of char 1 of text of field \"f\"", ""},
        {"", "graphic of word 1 of text of field \"f\"",
         "The graphic of operator requires a single character argument."},
    };
    for (const auto &[set, get, answer] : cases)
        EXPECT_EQ(run(set + std::string("\nreturn ") + get), answer) << set << "; " << get;
}

TEST_F(ObjectsTest, OthersHearOfAMessageBeforeAndAfterItsReceiver) {
    const auto script = [&](const char *name, const char *text) {
        const engine::Reference object(
            CDBCREATEGRAPHICREF(call, shownPage, data::objectClass::Rectangle, std::string_view(name)));
        EXPECT_TRUE(StoreScriptText(runtime, object, text)) << runtime.call.error.message;
    };
    script("a", "to handle greet\r\n system STRING said\r\n said = said & \"a\"\r\nend");
    script("b", "notifyBefore greet\r\n system STRING said\r\n said = said & \"<\"\r\nend\r\n"
                "notifyAfter greet\r\n system STRING said\r\n said = said & \">\"\r\nend");
    // The listener on b adds "<" before and ">" after what a adds itself, so the order of the
    // three calls can be read from the text. The variable belongs to the system and outlives a
    // run, so it is emptied first.
    EXPECT_EQ(run("system STRING said\nsaid = null\nsend greet to rectangle \"a\"\nreturn said"), "<a>");

    // A listener may replace the script that is about to answer.
    script("b", "notifyBefore greet\r\n script of rectangle \"a\" = \"to handle hello\" & CRLF & \"end\"\r\n"
                " send hello to rectangle \"a\"\r\nend");
    // The new script of b has no notifyAfter, so no ">" comes. The message already on its way is
    // still answered by the old script of a, although that has been replaced; the next greet finds
    // just the handler for hello.
    EXPECT_EQ(run("system STRING said\nsaid = null\nsend greet to rectangle \"a\"\nreturn said"), "a");
    EXPECT_EQ(run("send greet to rectangle \"a\"\nreturn 1"), "No handler for message greet.");

    // Or call for itself without end.
    script("a", "to handle greet\r\nend");
    // The first send leads back here until the limit on nesting is reached. If the second one ran
    // after that error, each level would start the descent again.
    script("b",
           "notifyBefore greet\r\n send greet to rectangle \"a\"\r\n send greet to rectangle \"a\"\r\nend");
    EXPECT_EQ(run("send greet to rectangle \"a\"\nreturn 1"),
              "Calls to handlers are nested too deeply. Try making fewer nested calls.");
}

TEST_F(ObjectsTest, FilesTellTheVersionOfTheirBook) {
    // Without the saved file there is nothing to ask about, so the test stops here if saving
    // fails. It is then found by a name in small letters and without its folder; an absent file
    // gives an empty text, not an error.
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\VERSION.QVN", {}));
    EXPECT_EQ(evaluate("bookVersion(\"version.qvn\") & \"|\" & bookVersion(\"absent.qvn\")"), "4.0|");
}

TEST_F(ObjectsTest, ForwardedMessagesGoUpToTheBookAndEndThere) {
    const engine::Reference box(
        CDBCREATEGRAPHICREF(call, shownPage, data::objectClass::Rectangle, std::string_view("a")));
    // Rectangle and book get the same handler, which adds the kind of its own object and passes
    // the message on. The page has no handler for it, so it adds nothing.
    const char *const greet =
        "to handle greet\r\n system STRING said\r\n said = said & object of self & \" \"\r\n"
        " forward\r\nend";
    EXPECT_TRUE(StoreScriptText(runtime, box, greet));
    EXPECT_TRUE(StoreScriptText(runtime, shownBook, greet));
    // Behind the book nobody knows the message.
    EXPECT_EQ(run("system STRING said\nsaid = null\nsysSuspend = false\nsend greet to rectangle \"a\"\n"
                  "sysSuspend = true\nreturn said & sysError"),
              "Rectangle Book No handler for message greet.");
}

TEST_F(ObjectsTest, HandlersForPropertiesCanKeepWhatTheyHaveLookedAt) {
    const engine::Reference box(
        CDBCREATEGRAPHICREF(call, shownPage, data::objectClass::Rectangle, std::string_view("a")));
    EXPECT_TRUE(StoreScriptText(runtime, box,
                                "to set price to v\r\n if v < 100 then\r\n  forward\r\n end\r\nend\r\n"
                                "to get price\r\n forward\r\n return it & \" $\"\r\nend\r\n"
                                "to set weight u to v\r\n my weight(u) = v * 2\r\nend\r\n"
                                "to set cost to v\r\n forward price v + 1\r\nend\r\n"
                                "to set worth to v\r\n forward price\r\nend\r\n"
                                "to set secret to v\r\n forward to system\r\nend"));
    // A price of 7 is below 100 and is kept, 200 is dropped, and reading adds " $"; the page has
    // no price and adds nothing. Weight stores 4 * 2 = 8 through "my weight", which doesn't call
    // the handler again. Cost passes 20 + 1 on as a price, while worth passes its 30 on unchanged.
    // A value forwarded to the system is kept nowhere, so secret stays empty.
    const struct {
        const char *statements, *answer;
    } cases[] = {
        {"price of rectangle \"a\" = 7\nprice of rectangle \"a\" = 200\n"
         "return (price of rectangle \"a\") & price of this page",
         "7 $"},
        {"weight(\"kg\") of rectangle \"a\" = 4\nreturn weight(\"kg\") of rectangle \"a\"", "8"},
        {"cost of rectangle \"a\" = 20\nreturn price of rectangle \"a\"", "21 $"},
        {"worth of rectangle \"a\" = 30\nreturn price of rectangle \"a\"", "30 $"},
        {"secret of rectangle \"a\" = 1\nreturn secret of rectangle \"a\"", ""},
        {"foo of statusBar = 5\nreturn 1", "Object does not support user definable properties: statusbar."},
    };
    for (const auto &[statements, answer] : cases) EXPECT_EQ(run(statements), answer) << statements;
}

TEST_F(ObjectsTest, NothingIsWrittenWhereNoObjectIsFound) {
    // Each statement changes foo of an object that doesn't exist, right after foo of a was set to
    // 1. Reading 1 afterwards shows that the change didn't land on the object used last.
    for (const char *const statement :
         {"foo of rectangle \"nobody\" = 2", "put 3 after foo of rectangle \"nobody\"",
          "push 4 onto foo of rectangle \"nobody\"", "pop x into foo of rectangle \"nobody\"",
          "pop foo of rectangle \"nobody\" into y"})
        EXPECT_EQ(run("local STACK x\nx = \"7,8\"\nfoo of rectangle \"a\" = \"1\"\nsysSuspend = false\n" +
                      std::string(statement) +
                      "\nsysSuspend = true\nreturn foo of rectangle \"a\" && sysError"),
                  "1 There is no object named nobody.")
            << statement;
}

TEST_F(ObjectsTest, ScriptsSortPages) {
    const uint32_t background = layer->background->reference.number();
    // Three pages join the first one: two share its background, and the last, given 0, gets
    // another. The final case of the table needs this difference.
    for (const int position : {1, 2, 3})
        CDBSENDVALUE(call, shownBook, engine::objectMessage::newPage, position == 3 ? 0 : background,
                     position);
    ASSERT_EQ(run("step i from 1 to 4\r\nname of page i = item i of \"b,C,a,d\"\r\n"
                  "weight of page i = item i of \"20,100,3,x\"\r\nend\r\nreturn null"),
              "");
    // Each sort starts from the order that the previous one left. The weights are b 20, C 100, a 3
    // and d none, so ascending gives a, b, C and descending C, b, a, with d last both times.
    // Sorting pages 2 to 3 of "Cbad" swaps just b and a. An equal first key leaves the order to
    // the second. Without a range, d keeps its place, as it has the other background.
    const struct {
        const char *sort, *order;
    } cases[] = {
        {"pages 1 to 4 by text name of this page", "abCd"},
        {"pages 1 to 4 by descending text name of this page", "dCba"},
        {"pages 1 to 4 by number weight of this page", "abCd"},
        {"pages 1 to 4 by descending number weight of this page",
         "Cbad"}, // no number comes last all the same
        {"pages 2 to 3 by text name of this page", "Cabd"},
        {"pages 1 to 4 by text \"\", name name of this page", "abCd"},
        {"by descending text name of this page", "Cbad"}, // only those of the background
    };
    for (const auto &[sort, order] : cases)
        EXPECT_EQ(run("sort " + std::string(sort) +
                      "\r\nreturn name of page 1 & name of page 2 & name of page 3 & name of page 4"),
                  order)
            << sort;
}

TEST_F(ObjectsTest, ScriptsReadAndReplaceHandlersOfOthers) {
    EXPECT_EQ(
        run("script of rectangle \"a\" = \"to handle work\" & CRLF & \"  tries = 1\" & CRLF & \"end\" & CRLF "
            "& "
            "\"-- the price\" & CRLF & \"to get price\" & CRLF & \"  return 7\" & CRLF & \"end\" & CRLF & "
            "\"notifyBefore work\" & CRLF & \"end\"\n"
            "return getHandlerList(rectangle \"a\", \"\")"),
        "to handle work,to get price,notifyBefore work");
    // The cases change the scripts of a and b for those after them. Replacing a handler a hundred
    // times must not add characters: "  return 7" and "return 200" both have 10, which is why the
    // numbers begin at 101, and the line ends around the new text must not pile up. A null text
    // takes the handler out, but the remark above it stays.
    const struct {
        const char *statements, *answer;
    } cases[] = {
        {"return getHandlerList(rectangle \"a\", \"to get, NOTIFYBEFORE\")",
         "to get price,notifyBefore work"},
        {"return getHandlerList(rectangle \"b\", null)", ""},
        {"return getHandlerScript(rectangle \"a\", \"get price\")", "to get price\r\n  return 7\r\nend"},
        {"return getHandlerScript(rectangle \"a\", \"to set price\") is null", "true"},
        // Another object behaves alike when it gets all of them.
        {"step i from 1 to itemCount(getHandlerList(rectangle \"a\", \"\"))\n"
         " h = item i of getHandlerList(rectangle \"a\", \"\")\n"
         " get setHandlerScript(rectangle \"b\", h, getHandlerScript(rectangle \"a\", h))\nend\n"
         "return price() of rectangle \"b\" && getHandlerList(rectangle \"b\", \"\")",
         "7 to handle work,to get price,notifyBefore work"},
        // The others keep their texts, and the script does not grow.
        {"n = charCount(script of rectangle \"a\")\nstep i from 101 to 200\n"
         " get setHandlerScript(rectangle \"a\", \"to get price\", CRLF & \"to get price\" & CRLF & "
         "\"return\" && i & "
         "CRLF & \"end\" & CRLF)\nend\nreturn price() of rectangle \"a\" && charCount(script of rectangle "
         "\"a\") - n && getHandlerScript(rectangle \"a\", \"handle work\")",
         "200 0 to handle work\r\n  tries = 1\r\nend"},
        {"get setHandlerScript(rectangle \"a\", \"to get price\", null)\nreturn script of rectangle \"a\"",
         "to handle work\r\n  tries = 1\r\nend\r\n-- the price\r\nnotifyBefore work\r\nend"},
        {"return setHandlerScript(rectangle \"a\", \"to handle work\", \"to handle work\" & CRLF & \"if\")",
         "Error when compiling script: Syntax error."},
        {"return getHandlerScript(rectangle \"a\", \"to notifyBefore work\")",
         "Invalid parameter: \"to notifyBefore work\"."},
        {"return getHandlerScript(rectangle \"a\", \"get\")", "No handler for message <null value>."},
        {"return getHandlerList(5, \"get\")", "Invalid parameter: \"5\"."},
    };
    for (const auto &[statements, answer] : cases) EXPECT_EQ(run(statements), answer) << statements;
    // One that replaces itself while it runs ends as it began.
    EXPECT_EQ(run("x = 3\nget setHandlerScript(this page, \"to get test\", \"to get test\" & CRLF & \"return "
                  "5\" & CRLF "
                  "& \"end\")\nreturn x"),
              "3");
    // Called through evaluate, since run would store another test handler over the one that has
    // just been put there.
    EXPECT_EQ(evaluate("test() of this page"), "5");
}

TEST_F(ObjectsTest, ScriptsAskWhatObjectsHave) {
    // The list of objects begins with the newest, l, and ends with a. When a word in a list of
    // classes isn't known, the error quotes the list from that word on, so "line" is missing from
    // it; a comma with nothing after it makes the error quote the whole text. The case that gives
    // l a script comes before the one that asks for objects with scripts, which finds just l.
    const struct {
        const char *statements, *answer;
    } cases[] = {
        {"return \"lineStyle\" is in propertyList(rectangle \"a\")", "true"},
        {"return propertyInfo(rectangle \"a\", \"visible\")",
         "1,true,true,false,true,false,0,1,0,0,16437,false"},
        {"return propertyEnum(rectangle \"a\", \"visible\")", "0,1,0,false,1,true"},
        {"return propertyEnumString(rectangle \"a\", \"visible\")", "false,true"},
        {"return propertyInfo(rectangle \"a\", null) is null", "true"},
        {"local STACK all\nlocal names\nall = getObjectList(this page, null, false)\n"
         "step i from 1 to itemCount(all)\n put name of item i of all after names\nend\nreturn names",
         "lcba"},
        {"return getObjectList(this page, \"line, ellipse\", false) = line \"l\"", "true"},
        {"script of line \"l\" = \"to handle work\" & CRLF & \"end\"\n"
         "return name of item 1 of getObjectList(this page, null, true)",
         "l"},
        {"return getObjectList(this page, \"line, gadget, ellipse\", false)",
         "Invalid parameter: \"gadget, ellipse\"."},
        {"return getObjectList(this page, \"line,\", false)", "Invalid parameter: \"line,\"."},
        {"return getObjectList(line \"l\", null, false)", ""},
        {"return vbxMove(line \"l\", \"10,20,300,400\") && bounds of line \"l\"", "true 10,20,300,400"},
        {"return vbxRefresh(line \"l\")", "Not a valid property or setting for this control."},
        {"return vbxGetCustomPropertyString(line \"l\", \"gauge\")",
         "Not a valid property or setting for this control."},
        {"return callMCI(\"play\", null)", "Attempt to use Multimedia Quorvane specific functionality"},
        {"return zorvInternalTest(\"\")", "true"},
    };
    for (const auto &[statements, answer] : cases) EXPECT_EQ(run(statements), answer) << statements;
}

} // namespace
} // namespace app
