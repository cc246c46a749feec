// Takes one handler after the other from the parser and makes its part of the compiled script.
//
// A text that is no script becomes a handler too: one that returns its value, or one that shows it in the
// command window. Only what runs in the frame of a suspended handler has no frame and no end of its own.
#pragma once

#include "compiler/constants.h"
#include "compiler/script_block.h"

namespace compiler {

class HandlerCompiler : public HandlerSink {
public:
    // The text must stay until the compile ends.
    HandlerCompiler(std::string_view script, uint16_t flags, const SuspendedHandler *suspended);

    void take(HandlerNode &handler, Arena &arena) override;

    ScriptBlock block;
    std::string variables;      // the table of the first handler
    SuspendedHandler suspended; // with what the text has added

private:
    void compileHandler(HandlerNode &handler, Arena &arena);
    void compileInFrame(HandlerNode &handler, Arena &arena);
    void finish(const HandlerNode &handler, data::HandlerImage image);

    std::string_view script;
    uint16_t flags;
    bool isScript;
    Emitter emitter;
    Constants constants;
};

} // namespace compiler
