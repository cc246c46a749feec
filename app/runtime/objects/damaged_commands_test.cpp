// What damaged scripts hand to the engine.
#include "app/runtime/machine/damaged_script_test_fixture.h"
#include "app/runtime/shell.h"
#include "data/classes.h"
#include "data/commands.h"
#include "engine/editing/selection.h"
#include "engine/objects/page_test_fixture.h"

namespace app {
namespace {

class DamagedCommandsTest : public engine::PageTest, protected Shell {
protected:
    DamagedCommandsTest() : shownPage(page(engine::pageKind::first)), shownBook(bookReference()) {
        runtime.call.client = client;
        runtime.call.book = shownBook;
        runtime.call.page = shownPage;
    }

    const engine::Reference shownPage, shownBook;
    SingleScript handlers;
    Runtime runtime{*this, handlers};
};

TEST_F(DamagedCommandsTest, EveryByteCanBeWrong) {
    // So many that a list of their ids is longer than any other answer.
    constexpr int many = 80;
    const auto fillPage = [&] {
        CDBSENDSELECT(call, client, data::command::selectAll);
        CDBSENDSELECT(call, client, data::command::clear);
        for (int i = 0; i < many; ++i) add(data::objectClass::Rectangle, {0, 0, 100, 100});
        add(data::objectClass::Field, {0, 0, 4000, 4000});
        add(data::objectClass::Button, {0, 0, 1000, 1000});
    };
    fillPage();
    DamagedScript(runtime, handlers)
        .run("to get test\n"
             " x = objects of this page\n"
             " f = field id " +
                 std::to_string(many) +
                 "\n"
                 " text of f = \"one two\" & CRLF & \"three\"\n"
                 " fontStyle of word 2 of text of f = bold\n"
                 " put fontFace of f & fontSize of f after text of f\n"
                 " bounds of rectangle id 2 = 10,20,400,500\n"
                 " vertices of rectangle id 3 = 1,2,300,400\n"
                 " fillColor of rectangle id 2 = strokeColor of rectangle id 4\n"
                 " lineStyle of item 4 of x = 2\n"
                 " name of rectangle id 5 = \"five\"\n"
                 " layer of rectangle \"five\" = 3\n"
                 " price of rectangle \"five\" = 4\n"
                 " select rectangle id 7\n"
                 " draw line from 100,200 to 300,400\n"
                 " y = parent of rectangle id 8\n"
                 " clear rectangle id 9\n"
                 " sysFillColor = 1,2,3\n"
                 " return style of self & position of f & name of this book\n"
                 "end",
             shownPage, {}, [] {});
}

} // namespace
} // namespace app
