// The second walk over a handler: its byte code.
//
// Each statement starts and ends with an empty evaluation stack. What it needs for longer lies in the frame.
#pragma once

#include "compiler/nodes.h"

#include <utility>

namespace compiler {

// Numbers of system values beyond those of KeywordObject.
enum SystemValue : uint8_t { COMMAND_IT = 5, WINDOW = 6, IN_DESTINATION = 7, STATUS_BLOCK = 8, CONTEXT = 9 };

// Where the words lie that a handler shares with the run. Offsets from the frame base, 0 where it has none.
struct HandlerWords {
    int it = 0;
    int self = 0, target = 0;
    int link = 0; // of the block beside the frame
};

class Generator {
public:
    Generator(Scope &scope, Constants &constants, Emitter &emitter, Frame &frame)
        : scope(scope), constants(constants), emitter(emitter), frame(frame) {}

    // What the run passes on when it compiles a text in this handler.
    void setWords(const HandlerWords &handlerWords, std::string variableTable) {
        words = handlerWords;
        table = std::move(variableTable);
    }
    // The text runs in the frame of a suspended handler: its own words lie beside that frame.
    void runBesideFrame() { isBeside = true; }
    // What `return` and `forward` may do here. Without a handler there is nothing to leave.
    void setHandler(HandlerKind handlerKind, const Name *handlerName, bool showsIt);

    void startVariables();           // with what they hold before anything is assigned
    void startWords(bool isCommand); // the handler's own copies of what changes while it runs
    void runDeclarations();
    // The body of a handler up to its end, where its value, if it has one, lies on the stack.
    void body(StatementNode *first, Span end);
    void statements(StatementNode *first);
    void value(ExpressionNode &node) { value(node, node.wantedType); }

private:
    // ---- Expressions ----
    void value(ExpressionNode &node, TypeNumber wanted);
    void wholeValue(ExpressionNode &node, TypeNumber wanted); // its chunks left aside
    // The same in the type in which it comes; that is the answer. Not for names without a variable. Arrays
    // come only where one is wanted.
    TypeNumber plainValue(ExpressionNode &node, bool wantsArray);
    void chunkValue(ExpressionNode &node, TypeNumber wanted);
    void chunks(const ChunkExpr *first, ChunkSource source);
    void bound(ExpressionNode *number, int position);
    // A descriptor of the characters that a node stands for, for text that lies in an object.
    void textPlace(ExpressionNode &node);

    TypeNumber binary(BinaryExpr &top);
    void settleComparison(BinaryExpr &node);
    void operation(BinaryExpr &node);
    TypeNumber unary(UnaryExpr &node);
    TypeNumber logicalValue(ExpressionNode &node);
    // Jumps when the condition is `when`, else goes on.
    void jumpIf(bool when, ExpressionNode &condition, Label &target);
    void jumpIfLogical(bool when, BinaryExpr &condition, Label &target);

    TypeNumber functionCall(FunctionCallExpr &node);
    TypeNumber call(const Routine &routine, ExpressionNode *arguments);
    void pushArguments(const Routine &routine, ExpressionNode *arguments, Label &resume);
    void makeList(ExpressionNode *items);
    TypeNumber reference(PageRefExpr &node);
    void extensionClass(const PageRefExpr &node);
    void keywordObject(KeywordObject object);
    int pushReversed(ExpressionNode *first, bool asMessage); // as a handler takes its arguments

    void debugPlace(const SyntaxNode &node) {
        if (node.span.length) emitter.debugEntry(DebugKind::EXPRESSION, node.span);
    }

    // ---- Containers ----
    // A container that gets a value. What it consists of is evaluated first and once: objects, indices, the
    // place of a chunk.
    struct Place {
        ExpressionNode *container;
        TypeNumber type = type::Value; // that the new value must have
        int bytes = 0;                 // of it on the stack, below the value
        int object = NO_SLOT;          // slot of what must be pushed above the value: an object or an array
        const CatalogueEntry *textRange = nullptr;

        // Only a part of the text changes.
        bool isChunk = false;
        Placement placement = Placement::INTO;
        int element = NO_SLOT; // slot of the number of an element, when the container is a list
    };
    Place prepare(ExpressionNode &container, Placement placement);
    void prepareWhole(Place &place);
    // The old value, as `wanted`; `hasRoom` keeps room for a new number below it.
    void pushOld(const Place &place, TypeNumber wanted, bool hasRoom);
    // What lies on top has the type `from` and goes in. `mayBelong`: it can be a list that something else
    // holds.
    void store(const Place &place, TypeNumber from, bool mayBelong);
    TypeNumber joinWithElement(const Place &place, TypeNumber from);
    void storeWhole(const Place &place, TypeNumber from, bool mayBelong);

    // The value of a whole container, whose parts `place` has or which are pushed now.
    TypeNumber containerValue(ExpressionNode &node, const Place *place, bool wantsArray);
    TypeNumber property(const CatalogueEntry *entry, uint16_t number, const ExpressionNode &node);
    void setProperty(const CatalogueEntry *entry, uint16_t number, const ExpressionNode &node);

    TypeNumber load(const Variable &variable);
    void load(const Variable &variable, TypeNumber wanted) { emitter.convert(load(variable), wanted); }
    void save(const Variable &variable, TypeNumber from, bool mayBelong);
    Emitter::Constant systemName(const Variable &variable);
    bool mayBelong(const ExpressionNode &node);
    void own(const ExpressionNode &node); // a value that outlives the statement

    // Words of the frame, or of the block beside it.
    void pushSlot(int slot, int bytes, bool beside);
    void popSlot(int slot, int bytes, bool beside, bool mayBelong = false);
    void pushTemporary(int slot, int bytes) { pushSlot(slot, bytes, isBeside); }
    void popTemporary(int slot, int bytes) { popSlot(slot, bytes, isBeside); }

    // ---- Statements ----
    void statement(StatementNode &node);
    void command(StatementNode &node);
    void containerCommand(ContainerCommand &node);
    void put(ContainerCommand &node);
    void pop(PopStatement &node);
    void clear(ExpressionNode &node);
    void send(SendStatement &node);
    void forward(StatementNode &node);
    void pushParent(unsigned property);
    void select(SelectStatement &node);
    void insertGraphic(InsertGraphicStatement &node);
    void draw(DrawStatement &node);
    void checkPoints(const DrawStatement &node, int count);
    void sort(SortStatement &node);
    void linkLibrary(LinkDllStatement &node);
    std::string callSequence(const DllFunctionDecl &function, uint8_t &addressPlace);
    void startVariable(const Variable &variable);
    void startArray(const Variable &variable);

    // ---- Blocks ----
    // The structures that `break`, `continue` and `return` can leave. The numbers are those of the search.
    enum class Control : uint8_t { DO, WHILE, CONDITIONS, HANDLER, STEP, WHEN, CONTEXT };
    struct Block {
        Control control;
        Label end = {};
        Label next = {};                // of a loop
        const Name *variable = nullptr; // of a step
        int savedContext = 0;           // slot
        Block *outer = nullptr;
    };
    // A structure that is open while its statements are written.
    class Opened {
    public:
        Opened(Generator &generator, Block &block) : generator(generator) {
            block.outer = std::exchange(generator.innermost, &block);
        }
        ~Opened() { generator.innermost = generator.innermost->outer; }

    private:
        Generator &generator;
    };
    void statements(StatementNode *first, Block &block) {
        const Opened opened(*this, block);
        statements(first);
    }
    void endEntry(const BlockStatement &node) {
        if (node.end.length) emitter.debugEntry(DebugKind::STATEMENT, node.end);
    }
    void ifStatement(IfStatement &node);
    void loop(LoopStatement &node);
    void step(StepStatement &node);
    void stepLong(StepStatement &node);
    void stepNumber(StepStatement &node);
    void conditions(ConditionsStatement &node);
    void context(InContextBlock &node);
    void translateMessages(TranslateMessagesBlock &node);

    void jump(JumpStatement &node);
    void returnValue(JumpStatement &node);
    // To the end of the innermost structure of a kind, or to the next round of a loop.
    void leave(const JumpStatement &node, Control control, bool continues);

    Scope &scope;
    Constants &constants;
    Emitter &emitter;
    Frame &frame;
    HandlerWords words;
    std::string table; // of the variables
    bool isBeside = false;

    bool hasHandler = false, handlerShowsIt = false;
    HandlerKind kind = HandlerKind::HANDLE;
    const Name *handlerName = nullptr;
    Block *innermost = nullptr;
    int sortedPage = NO_SLOT; // slot of the page that `sort` looks at
};

} // namespace compiler
