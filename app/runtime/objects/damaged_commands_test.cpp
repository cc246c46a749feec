// What damaged scripts hand to the engine.
#include "app/runtime/machine/damaged_script_test_fixture.h"
#include "app/runtime/shell.h"
#include "data/classes.h"
#include "data/commands.h"
#include "engine/editing/selection.h"
#include "engine/objects/page_test_fixture.h"

namespace app {
namespace {

// The fixture serves as the shell of its own runtime, so it can answer a script's dialogs itself.
class DamagedCommandsTest : public engine::PageTest, protected Shell {
protected:
    DamagedCommandsTest() : shownPage(page(engine::pageKind::first)), shownBook(bookReference()) {
        runtime.call.client = client;
        runtime.call.book = shownBook;
        runtime.call.page = shownPage;
    }

    int64_t runDialog(const platform::DialogTemplate &, platform::DialogProcedure,
                      platform::LParam) override {
        // Answers at once, as a dialog would wait for a user who isn't there.
        return -1;
    }

    // Members are set up in this order: the runtime comes last because it is given the handlers,
    // and it goes first when the test ends.
    const engine::Reference shownPage, shownBook;
    SingleScript handlers;
    Runtime runtime{*this, handlers};
};

TEST_F(DamagedCommandsTest, EveryByteCanBeWrong) {
    // So many that a list of their ids is longer than any other answer.
    const auto fillPage = [&] {
        // Clears away what earlier runs left, so that objects don't pile up from one filling to
        // the next.
        CDBSENDSELECT(call, client, data::command::selectAll);
        CDBSENDSELECT(call, client, data::command::clear);
        const std::string_view name = "f";
        set(add(data::objectClass::Field, {0, 0, 4000, 4000}), engine::property::name, &name);
        for (int i = 0; i < 80; ++i) add(data::objectClass::Rectangle, {0, 0, 100, 100});
    };
    int runs = 0;
    DamagedScript(runtime, handlers)
        .run(R"(to get test
 local STACK x
 x = objects of this page
 f = field "f"
 text of f = "one two" & CRLF & "three"
 fontStyle of word 2 of text of f = bold
 put fontFace of f & fontSize of f after text of f
 clear item 1 of text of f
 bounds of item 2 of x = 10,20,400,500
 vertices of item 3 of x = 1,2,300,400
 fillColor of item 2 of x = strokeColor of f
 lineStyle of item 4 of x = 2
 price of item 5 of x = textFromPoint("10,10") of f
 move item 6 of x by 5,5
 select item 7 of x
 align left
 unselect item 7 of x
 sort pages 1 to 2 by text name of this page
 draw line from 100,200 to 300,400
 y = copyObject(f, parent of item 8 of x)
 clear y
 return style of self & position of f & name of this book
end)",
             shownPage, {}, [&] {
                 // Refills at calls 0, 100, 200 and so on. The runs between work on what the ones
                 // before them left, so objects may be missing or changed by then.
                 if (runs++ % 100 == 0) fillPage();
             });
}

} // namespace
} // namespace app
