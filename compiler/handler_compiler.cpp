/*
 * Turns a parsed handler into code and appends it, with its name, text and debug entries, to the
 * script block. A handler gets a frame of its own or, with COMPILE_IN_HANDLER, runs in the frame
 * of a suspended one. Both ways take the same steps: names are declared in a scope, the analysis
 * walks the nodes, the frame gets its slots, and the generator writes the code. That order is
 * fixed, since the analysis finds out which slots are needed and the generator needs their
 * offsets. Emitter and constants are shared by the handlers of a compile.
 */
#include "compiler/handler_compiler.h"

#include "compiler/analysis.h"
#include "compiler/generator.h"

namespace compiler {
namespace {

constexpr uint8_t COMMAND_KIND = 65; // a get handler of the command window
constexpr std::string_view COMMAND_NAME = "CmdWindow", TEXT_NAME = "<Execute/Evaluate body>";

// `5 + 3` in the command window writes 8 there.
StatementNode *showing(ExpressionNode &expression, Arena &arena) {
    auto *window = arena.make<KeywordContainerRef>();
    window->token = Token::TOK_COMMAND;
    auto *put = arena.make<ContainerCommand>();
    put->token = Token::TOK_PUT;
    put->span = expression.span;
    put->target = window;
    put->source = &expression;
    return put;
}

StatementNode *returning(ExpressionNode &expression, Arena &arena) {
    auto *result = arena.make<JumpStatement>();
    result->token = Token::TOK_RETURN;
    result->span = expression.span;
    result->value = &expression;
    return result;
}

} // namespace

// The suspended handler is copied, so what a text adds to it lands in the member and not in the
// caller's object. The constants take the emitter, which therefore has to stay declared before
// them in the class.
HandlerCompiler::HandlerCompiler(std::string_view script, uint16_t flags, const SuspendedHandler *handler)
    : script(script), flags(flags), isScript((flags & COMPILE_KIND) <= COMPILE_SCRIPT),
      emitter(flags & COMPILE_DEBUG_ENTRIES), constants(script, emitter) {
    if (handler) suspended = *handler;
}

void HandlerCompiler::take(HandlerNode &handler, Arena &arena) {
    emitter.start();
    if (flags & COMPILE_IN_HANDLER)
        compileInFrame(handler, arena);
    else
        compileHandler(handler, arena);
}

void HandlerCompiler::compileHandler(HandlerNode &handler, Arena &arena) {
    const bool isCommand = !isScript && flags & COMPILE_COMMAND;
    if (handler.expression)
        handler.body =
            isCommand ? showing(*handler.expression, arena) : returning(*handler.expression, arena);
    // A command made of statements becomes a get handler too, and so ends with the opcodes that
    // return a value.
    if (isCommand || handler.expression) handler.kind = HandlerKind::GET;

    Scope scope(arena);
    scope.declare(handler);
    Analysis analysis(scope, constants, arena);
    analysis.declarations(handler);
    const bool returns = analysis.statements(handler.body);
    // The check is for scripts alone: a command that runs statements is a get handler as well but
    // need not return anything.
    if (isScript && handler.kind == HandlerKind::GET && !returns) fail(Error::RETURN_MISSING, handler.head);

    Frame frame(false, 0);
    HandlerWords words;
    if (analysis.usesIt || !isScript) words.it = frame.addValue();
    if (analysis.usesSelf) {
        // compileInFrame takes 4 from the offset of self to find the target, so these two slots
        // must stay neighbours in this order.
        words.self = frame.addValue();
        words.target = frame.addValue();
    }
    scope.settle(frame, false, analysis.runsTexts);
    if (analysis.runsTexts) words.link = frame.add(10);

    data::HandlerImage image{};
    image.kind = isScript ? uint8_t(handler.kind) : isCommand ? COMMAND_KIND : 0;
    image.linkOffset = uint16_t(words.link);
    image.targetOffset = uint16_t(words.self);
    image.itOffset = uint16_t(words.it);

    Generator generator(scope, constants, emitter, frame);
    generator.setWords(words, analysis.runsTexts ? scope.table(false) : std::string());
    generator.setHandler(handler.kind, handler.name, isCommand);

    int parameters = 0;
    for (const Declaration *parameter = handler.parameters; parameter; parameter = parameter->next)
        ++parameters;
    emitter.debugEntry(DebugKind::HANDLER, handler.head);
    // Four bytes for a parameter, so three of them give 12.
    emitter.byte(Opcode::OP_ENTER, 4 * parameters);
    emitter.op(Opcode::OP_ENTER_HEAP_FRAME);
    const unsigned reservation = emitter.position();
    // The opcode has to come before the body, though the final size isn't known yet. With
    // temporaries even an empty frame gets it, as the frame can still grow.
    const bool hasFrame = frame.end() > 0 || analysis.usesTemporaries;
    if (hasFrame) emitter.word(Opcode::OP_DROP, 0);
    generator.startVariables();
    generator.startWords(isCommand);
    image.prologueEnd = uint16_t(emitter.position());
    generator.runDeclarations();
    generator.body(handler.body, handler.end);
    const bool hasValue = handler.kind == HandlerKind::GET;
    emitter.op(hasValue ? Opcode::OP_LEAVE_RETURN_VALUE : Opcode::OP_LEAVE_RETURN);
    emitter.op(hasValue ? Opcode::OP_RETURN_VALUE : Opcode::OP_RETURN);
    emitter.debugEntry(DebugKind::END, handler.end);

    // Only now it is known how much the statements need for themselves.
    if (hasFrame) emitter.changeWord(reservation, unsigned(-frame.end()));
    image.valueBytes = uint16_t(frame.valueSize());
    image.otherBytes = uint16_t(frame.otherSize());
    finish(handler, image);
    // A table that is already kept is not replaced by that of a later handler.
    if (flags & COMPILE_VARIABLES && variables.empty()) variables = scope.table(false);
}

void HandlerCompiler::compileInFrame(HandlerNode &handler, Arena &arena) {
    Scope scope(arena);
    scope.import(suspended.variables, false);
    scope.import(suspended.addedVariables, true);
    scope.declare(handler);
    Analysis analysis(scope, constants, arena);
    analysis.declarations(handler);
    if (handler.expression)
        analysis.expression(*handler.expression);
    else
        analysis.statements(handler.body);

    Frame frame(true, suspended.storageKept);
    scope.settle(frame, true, true);
    // Taken before the generator runs, which can still add to the frame behind the variables.
    const int variablesEnd = frame.end();
    const HandlerWords words{suspended.it, suspended.self, suspended.self - 4, suspended.link};

    Generator generator(scope, constants, emitter, frame);
    constants.copyLiterals(true);
    generator.setWords(words, std::string(suspended.variables.begin(), suspended.variables.end()));
    generator.runBesideFrame();
    generator.startVariables();
    generator.runDeclarations();
    if (handler.expression) {
        emitter.beginStatement(handler.expression->span);
        generator.value(*handler.expression);
    } else {
        generator.statements(handler.body);
    }
    // There is no leave and no return here: the far jump goes to the place where the suspended
    // handler continues.
    emitter.pushValue(suspended.resume);
    emitter.op(Opcode::OP_JUMP_FAR);
    data::HandlerImage image{};
    image.otherBytes = uint16_t(variablesEnd);
    finish(handler, image);

    const std::string table = scope.table(true);
    suspended.addedVariables.assign(table.begin(), table.end());
    // If the variables end at 44 and the frame at 60, the storage must have at least 60 bytes,
    // while the next text can start at 44 again.
    suspended.storageSize = std::max(suspended.storageSize, uint16_t(frame.end()));
    // A text that runs texts itself still needs its words while they are compiled.
    suspended.storageKept = uint16_t(analysis.runsTexts ? frame.end() : variablesEnd);
}

void HandlerCompiler::finish(const HandlerNode &handler, data::HandlerImage image) {
    unsigned codeLength;
    const std::string_view code = emitter.finish(codeLength);
    image.textStart = handler.text.start;
    image.textLength = handler.text.length;
    const std::string_view name = isScript                  ? handler.name->text
                                  : flags & COMPILE_COMMAND ? COMMAND_NAME
                                                            : TEXT_NAME;
    block.append(image, code, name, handler.text, emitter.debugEntries());
}

} // namespace compiler
