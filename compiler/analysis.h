// The first walk over a handler: how it uses its names, which type each operand has to have, and which words
// it needs in its frame. It also finds what can be found only now: arrays in wrong places, wrong numbers of
// arguments, a get handler without an answer.
#pragma once

#include "compiler/nodes.h"

namespace compiler {

class Analysis {
public:
    Analysis(Scope &scope, Constants &constants, Arena &arena)
        : scope(scope), constants(constants), arena(arena) {}

    void declarations(const HandlerNode &handler); // the sizes of arrays
    // True when every way through the statements ends in a return.
    bool statements(StatementNode *first);
    void expression(ExpressionNode &node) { read(node, type::Value); }

    // What the handler needs.
    bool usesIt = false;
    bool usesSelf = false;  // self and target
    bool runsTexts = false; // `execute` or `evaluate`, which find its variables by a table
    bool usesTemporaries = false;

private:
    enum ArrayUse { NO_ARRAY, ARRAY_ALLOWED };

    bool statement(StatementNode &node);
    void command(StatementNode &node);
    void containerCommand(ContainerCommand &node);
    void put(ContainerCommand &node);
    void send(SendStatement &node);
    void step(StepStatement &node);
    bool conditions(ConditionsStatement &node);
    void clear(ExpressionNode &node);

    void read(ExpressionNode &node, TypeNumber wanted, ArrayUse arrays = NO_ARRAY);
    void readName(VariableRef &node, TypeNumber wanted, ArrayUse arrays);
    void operators(BinaryExpr &top);
    ComparisonMode comparison(const BinaryExpr &node);
    bool isNumberByType(const ExpressionNode &node);
    void functionCall(FunctionCallExpr &node);
    void supplyArguments(int function, FunctionCallExpr &node);
    void reference(PageRefExpr &node);
    void arguments(const Routine &routine, ExpressionNode *first);
    void list(ExpressionNode *first, TypeNumber wanted, ArrayUse arrays = NO_ARRAY);
    void chunks(ChunkExpr *first);
    void arrayElement(ArrayElementRef &node);

    // A container that gets a value. With chunks or a placement the text that it holds changes, so it is read
    // too.
    void target(ExpressionNode &container, bool changesText);
    void assign(ExpressionNode &container, TypeNumber assigned);
    void assign(ExpressionNode &container, const ExpressionNode &source);

    void need(unsigned flags, unsigned all);

    Scope &scope;
    Constants &constants;
    Arena &arena;
};

} // namespace compiler
