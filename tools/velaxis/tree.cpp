/*
 * Parses a script and prints the syntax tree of its handlers. The parser hands each handler to
 * TreeWriter, which collects the text. Printing waits until the parse has succeeded, so a script
 * with an error gives no partial tree.
 */
#include "tools/velaxis/command.h"

#include "compiler/answer.h"
#include "compiler/parser.h"
#include "platform/text.h"

#include <iostream>

namespace velaxis {
namespace {

struct TreeWriter : compiler::HandlerSink {
    explicit TreeWriter(std::string_view script) : script(script) {}
    // The node is turned into text at once; no reference to it is kept after the call.
    void take(compiler::HandlerNode &handler, compiler::Arena &) override {
        text += compiler::treeText(handler, script);
    }

    std::string_view script;
    std::string text;
};

} // namespace

// The syntax tree of a script.
void tree(const Arguments &arguments) {
    const std::string script = readScript(arguments[0]);
    TreeWriter writer(script);
    compiler::CompileRequest request;
    const bool parsed = compiler::answer(request, [&](compiler::CompileRequest &) {
        compiler::Parser(script, compiler::COMPILE_SCRIPT, writer).parse();
    });
    if (!parsed) throw CommandFailure{request.error, request.message, placeIn(script, request.place)};
    std::cout << platform::toUtf8(writer.text);
}

} // namespace velaxis
