// The part of the code generator that writes control structures and the ways out of them.
#include "compiler/generator.h"

namespace compiler {

// Turns conditions, loops and context blocks into tests and jumps between labels. Open blocks form
// a chain through `outer`, from `innermost` to the block of the handler itself, and the ways out
// walk this chain to find the label they jump to. What setHandler stores decides how a handler
// ends, so it has to run before body, jump and returnValue read it. In a get handler the result
// travels on the stack, or in `it` when showsIt is set.
void Generator::setHandler(HandlerKind handlerKind, const Name *name, bool showsIt) {
    hasHandler = true;
    kind = handlerKind;
    handlerName = name;
    handlerShowsIt = showsIt;
}

// The handler's own block is the outermost target for leave. A return has pushed its value before
// it jumps to handler.end, so the null for running off the end is pushed ahead of that label. Both
// paths then arrive with one value on the stack.
void Generator::body(StatementNode *first, Span end) {
    Block handler{Control::HANDLER};
    statements(first, handler);
    emitter.beginStatement(end);
    // A get handler can end without a return that was reached.
    if (kind == HandlerKind::GET && !handlerShowsIt && emitter.isReachable()) emitter.pushValue(NULL_VALUE);
    emitter.debugEntry(DebugKind::STATEMENT, end);
    emitter.define(handler.end);
    // Comes after the label, so that a return and running off the end both hand over what `it`
    // holds by then.
    if (handlerShowsIt) pushSlot(words.it, 4, false);
}

void Generator::ifStatement(IfStatement &node) {
    Label otherwise, end;
    jumpIf(false, *node.condition, otherwise);
    statements(node.body);
    // Without an else part the body simply runs on into `otherwise`, so no jump is needed.
    if (node.elseBody) {
        emitter.debugEntry(DebugKind::CONDITION, {});
        emitter.jump(Opcode::OP_JUMP, end);
    }
    emitter.define(otherwise);
    statements(node.elseBody);
    endEntry(node);
    emitter.define(end);
}

// `block.next` is where `continue` lands, and it differs by kind: at the top of a while loop,
// ahead of its test, but behind the body of a do loop, again ahead of the test. Thus `continue`
// tests the condition in both.
void Generator::loop(LoopStatement &node) {
    const bool isWhile = node.token == Token::TOK_WHILE;
    Block block{isWhile ? Control::WHILE : Control::DO};
    Label body;
    if (isWhile) {
        emitter.define(block.next);
        jumpIf(false, *node.condition, block.end);
    }
    emitter.define(body);
    statements(node.body, block);
    if (isWhile) {
        emitter.debugEntry(DebugKind::CONDITION, {});
        emitter.jump(Opcode::OP_JUMP, block.next);
    } else {
        emitter.define(block.next);
        // Jumps back while the condition is false: a do loop runs its body at least once and
        // repeats until the condition holds.
        jumpIf(false, *node.condition, body);
    }
    endEntry(node);
    emitter.define(block.end);
}

// Tests the clauses in order, and the first that holds runs its statements and leaves the block. A
// clause without statements borrows those of the next clause that has some. For A without a body
// followed by B with one, a true A jumps to `shared` just ahead of B's statements, while a false A
// goes on to test B.
void Generator::conditions(ConditionsStatement &node) {
    Block block{Control::CONDITIONS};
    Label shared; // the statements of the next clause that has some
    const auto leaveBlock = [&] {
        emitter.debugEntry(DebugKind::CONDITION, {});
        emitter.jump(Opcode::OP_JUMP, block.end);
    };
    // Opened for the whole method and not handed to statements, because the block spans several
    // lists: the body of each clause and node.body.
    const Opened opened(*this, block);
    for (WhenClause *clause = node.clauses; clause; clause = clause->next) {
        Label next;
        emitter.beginStatement(clause->span);
        emitter.debugEntry(DebugKind::STATEMENT, clause->span);
        jumpIf(false, *clause->condition, next);
        if (!clause->body) {
            emitter.debugEntry(DebugKind::CONDITION, {});
            emitter.jump(Opcode::OP_JUMP, shared);
        } else {
            emitter.define(shared);
            // A fresh label for the clauses that follow. With the old one, a later clause without
            // a body would jump back into these statements.
            shared = {};
            Block when{Control::WHEN};
            statements(clause->body, when);
            leaveBlock();
        }
        emitter.define(next);
    }
    // Reached only when all conditions were false, since a clause that holds jumps away.
    statements(node.body);
    // Clauses at the end that have no statements to borrow land here, behind node.body, so they do
    // nothing and don't fall into the else part.
    emitter.define(shared);
    endEntry(node);
    emitter.define(block.end);
}

// Puts the current CONTEXT into a temporary before the new one is worked out and brings it back at
// the end. The slot is kept in the block as well, because leave needs it when a jump goes past
// this block to one further out.
void Generator::context(InContextBlock &node) {
    Block block{Control::CONTEXT};
    block.savedContext = frame.add(4);
    emitter.byte(Opcode::OP_PUSH_SYSVALUE, CONTEXT);
    popTemporary(block.savedContext, 4);
    value(*node.context);
    emitter.byte(Opcode::OP_POP_SYSVALUE, WINDOW);
    statements(node.body, block);
    // Lies ahead of the restoring code, so `exit in` and the normal end share it.
    emitter.define(block.end);
    pushTemporary(block.savedContext, 4);
    emitter.byte(Opcode::OP_POP_SYSVALUE, CONTEXT);
}

void Generator::translateMessages(TranslateMessagesBlock &node) {
    call(routine(builtin::BeginWindowTranslation), node.window);
    for (TranslateMessageClause *clause = node.clauses; clause; clause = clause->next) {
        emitter.beginStatement(clause->span);
        emitter.debugEntry(DebugKind::STATEMENT, clause->span);
        emitter.pushWord(clause->order);
        emitter.pushWord(clause->result);
        emitter.reference(Opcode::OP_PUSH_CODE_FAR, emitter.constant(clause->name->text, true));
        value(*clause->message);
        // The routine is called with the same arguments either way, so a missing destination is
        // passed as null.
        if (clause->destination)
            value(*clause->destination);
        else
            emitter.pushValue(NULL_VALUE);
        emitter.call(builtin::translateWindowMessage);
    }
}

// ---- Steps ----

void Generator::step(StepStatement &node) {
    // A missing bound counts as whole, since a loop without `by` counts by 1. One bound of another
    // type is enough to move the whole loop to stepNumber.
    const auto isWhole = [&](const ExpressionNode *bound) {
        return !bound || isWholeNumber(naturalType(*bound, constants));
    };
    if (isWhole(node.from) && isWhole(node.to) && isWhole(node.by))
        stepLong(node);
    else
        stepNumber(node);
}

// The loop on 32-bit integers.
void Generator::stepLong(StepStatement &node) {
    Block block{Control::STEP};
    // Lets `exit step` and `continue step` with a variable name pick this loop out of several
    // nested ones.
    block.variable = node.variable->name;
    const Variable &variable = *variableOf(node.variable);
    const int limit = frame.add(4);
    const auto from = constants.constantOf(*node.from), to = constants.constantOf(*node.to);
    // Empty if the step is known only at run time. `amount` is 0 then, which says nothing about
    // the direction, so `by` has to be tested before `amount` is used.
    const auto by = node.by ? constants.constantOf(*node.by) : std::optional(Constant{Constant::INTEGER, 1});
    const int amount = by ? by->integer : 0;

    // The variable gets its first number before the limit is worked out, so a limit that mentions
    // the variable sees the new number. The limit is then kept in a temporary and not worked out
    // again in later rounds.
    value(*node.from, -type::Long);
    save(variable, -type::Long, false);
    value(*node.to, -type::Long);
    popTemporary(limit, 4);
    int step = 0, direction = 0;
    if (!by) {
        step = frame.add(4);
        direction = frame.add(2);
        value(*node.by, -type::Long);
        // One copy is kept as the step, the other is used up by the comparison with 0.
        emitter.copy(4);
        popTemporary(step, 4);
        emitter.pushLong(0);
        emitter.op(Opcode::OP_GE_DWORD); // 1 for a step that is not above 0
        popTemporary(direction, 2);
    }

    // Leaves 1 while the variable has not passed the limit.
    const auto test = [&] {
        // OP_GE_DWORD asks whether the upper number is at least the lower one. Counting up, the
        // limit goes on top: from 1 to 10 asks 10 >= 1. Counting down, the variable does: from 10
        // to 1 also asks 10 >= 1. A step of 0 is treated as downwards.
        if (by && amount <= 0) pushTemporary(limit, 4);
        load(variable, -type::Long);
        if (!by || amount > 0) pushTemporary(limit, 4);
        if (by) return emitter.op(Opcode::OP_GE_DWORD);
        pushTemporary(direction, 2);
        emitter.call(builtin::loopLimitLong);
    };
    if (from && to && by) {
        // With everything constant the first test is settled here: 5 to 1 by 1 writes no body at
        // all, though the variable has been set to 5 already. Otherwise the body follows without a
        // test before it.
        if (amount > 0 ? from->integer > to->integer : from->integer < to->integer) return; // no round at all
    } else {
        emitter.debugEntry(DebugKind::CONDITION, {});
        test();
        emitter.jump(Opcode::OP_JUMP_IF_FALSE, block.end);
    }

    Label body;
    emitter.define(body);
    statements(node.body, block);
    emitter.define(block.next);
    emitter.debugEntry(DebugKind::HANDLER, {});

    // A limit near the end of the range lets the variable run past it and begin anew: then the loop is over.
    const int64_t beyond = int64_t(to ? to->integer : INT32_MAX) + amount;
    // Counting from a number within a constant limit goes at most one step beyond it. Limit 10 and
    // step 3 give 13, which fits. Limit 2147483647 and step 1 give 2147483648, which the cast to
    // 32 bits changes, so the check is needed. A step that is not constant gets the check too.
    const bool staysInRange =
        by && (to || sizeOf(naturalType(*node.to, constants)) == 2) && beyond == int32_t(beyond);
    // OP_INC_LOCAL_DWORD adds 1 straight to a slot of this frame, so the variable must be a raw
    // 32-bit integer that is neither a system variable nor in the outer frame.
    const bool isInPlace =
        by && amount == 1 && variable.type == -type::Long && !variable.isSystem() && !variable.isBeside;
    if (isInPlace && !staysInRange) { // compared before it is counted up, which costs next to nothing
        Label last;
        pushTemporary(limit, 4);
        load(variable, -type::Long);
        emitter.op(Opcode::OP_GE_DWORD);
        emitter.jump(Opcode::OP_JUMP_IF_TRUE, last);
        emitter.word(Opcode::OP_INC_LOCAL_DWORD, variable.slot);
        emitter.jump(Opcode::OP_JUMP, body);
        emitter.define(last);
        // The last round counts up too, so a loop to 5 leaves 6 in the variable, as the other form
        // does. `exit step` jumps behind this and leaves the variable as it was.
        emitter.word(Opcode::OP_INC_LOCAL_DWORD, variable.slot);
        return emitter.define(block.end);
    }
    if (!staysInRange) load(variable, -type::Long); // the old number
    if (isInPlace) {
        emitter.word(Opcode::OP_INC_LOCAL_DWORD, variable.slot);
    } else {
        load(variable, -type::Long);
        if (by)
            emitter.pushLong(amount);
        else
            pushTemporary(step, 4);
        emitter.call(builtin::addLong);
        save(variable, -type::Long, false);
    }
    // The old number still lies on the stack. Passing the new number as the limit makes the
    // routine tell whether the count moved the right way: 2147483647 plus 1 becomes -2147483648,
    // which is below the old number, so the loop ends.
    if (!staysInRange) {
        load(variable, -type::Long);
        if (by)
            emitter.pushWord(amount <= 0);
        else
            pushTemporary(direction, 2);
        emitter.call(builtin::loopLimitLong);
        emitter.jump(Opcode::OP_JUMP_IF_FALSE, block.end);
    }
    emitter.debugEntry(DebugKind::CONDITION, {});
    test();
    emitter.jump(Opcode::OP_JUMP_IF_TRUE, body);
    emitter.define(block.end);
}

// The loop on numbers that can have fractions.
void Generator::stepNumber(StepStatement &node) {
    constexpr TypeNumber NUMBER = -type::Number;
    constexpr int SIZE = sizeOf(NUMBER);
    Block block{Control::STEP};
    block.variable = node.variable->name;
    const Variable &variable = *variableOf(node.variable);
    const int limit = frame.add(SIZE);

    value(*node.from, NUMBER);
    save(variable, NUMBER, false);
    value(*node.to, NUMBER);
    emitter.debugEntry(DebugKind::CONDITION, {});
    popTemporary(limit, SIZE);
    int step = 0, direction = 0;
    // Without `by` neither temporary is needed: increment does the counting and lessEqualNumber
    // the test.
    if (node.by) {
        step = frame.add(SIZE);
        direction = frame.add(2);
        value(*node.by, NUMBER);
        emitter.copy(SIZE);
        popTemporary(step, SIZE);
        emitter.pushNumber(0);
        emitter.call(builtin::lessEqualNumber);
        popTemporary(direction, 2);
    }
    // The variable lies on the stack already.
    const auto test = [&] {
        pushTemporary(limit, SIZE);
        if (!node.by) return emitter.call(builtin::lessEqualNumber);
        pushTemporary(direction, 2);
        emitter.call(builtin::loopLimitNumber);
    };
    load(variable, NUMBER);
    test();
    emitter.jump(Opcode::OP_JUMP_IF_FALSE, block.end);

    Label body;
    emitter.define(body);
    statements(node.body, block);
    emitter.define(block.next);
    emitter.debugEntry(DebugKind::CONDITION, {});
    // Makes room for the sum below the arguments. The address pushed afterwards points back at
    // that room, past one number for increment or two for opPlus, so its offset must match what
    // was pushed in between.
    emitter.drop(-SIZE);
    load(variable, NUMBER);
    if (node.by) pushTemporary(step, SIZE);
    emitter.word(Opcode::OP_PUSH_STACK_ADDR_NEAR, node.by ? 2 * SIZE : SIZE);
    emitter.call(node.by ? builtin::opPlus : builtin::increment);
    // One copy goes into the variable, the other stays as the number that `test` expects on the
    // stack.
    emitter.copy(SIZE);
    save(variable, NUMBER, false);
    test();
    emitter.jump(Opcode::OP_JUMP_IF_TRUE, body);
    emitter.define(block.end);
}

// ---- Ways out ----

void Generator::jump(JumpStatement &node) {
    if (!innermost) fail(Error::NO_CONTROL_STRUCTURE, node);
    switch (node.token) {
    case Token::TOK_RETURN: return returnValue(node);
    case Token::TOK_EXIT:
        // A plain `exit` would reach the handler's end without a result on the stack, so a get
        // handler has to use `return`.
        if (kind == HandlerKind::GET) fail(Error::BREAK_IN_GET, node);
        return leave(node, Control::HANDLER, false);
    case Token::TOK_EXITTOSYSTEM: return emitter.call(builtin::exitToSystem);
    case Token::TOK_EXITWHILE: return leave(node, Control::WHILE, false);
    case Token::TOK_EXITDO: return leave(node, Control::DO, false);
    case Token::TOK_EXITCOND: return leave(node, Control::CONDITIONS, false);
    case Token::TOK_EXITIN: return leave(node, Control::CONTEXT, false);
    case Token::TOK_EXITSTEP: return leave(node, Control::STEP, false);
    case Token::TOK_CONTINUEWHILE: return leave(node, Control::WHILE, true);
    case Token::TOK_CONTINUEDO: return leave(node, Control::DO, true);
    case Token::TOK_CONTINUESTEP: return leave(node, Control::STEP, true);
    default: break; // `continue` by itself
    }
    // Looks for the nearest loop, passing over blocks that don't repeat, and stops at the handler.
    // leave then walks the chain again from the inside, so that it notices any context blocks on
    // the way.
    for (const Block *block = innermost; block; block = block->outer) {
        if (block->control == Control::HANDLER) break;
        if (block->control == Control::CONDITIONS || block->control == Control::WHEN ||
            block->control == Control::CONTEXT)
            continue;
        return leave(node, block->control, true);
    }
    fail(Error::NO_SUCH_STRUCTURE, node);
}

// In a get handler the value stays on the stack for the caller, or goes into `it` when the handler
// shows that. Then a return without a value leaves `it` unchanged, as body pushes it at the end
// anyway. In other handlers a plain return works like `exit`.
void Generator::returnValue(JumpStatement &node) {
    if (node.value && kind != HandlerKind::GET) fail(Error::RETURN_OUTSIDE_GET, node);
    if (kind == HandlerKind::GET) {
        if (node.value)
            value(*node.value);
        else if (!handlerShowsIt)
            emitter.pushValue(NULL_VALUE);
        // The command window shows what `it` holds.
        if (handlerShowsIt && node.value) popSlot(words.it, 4, false, true);
    }
    // Comes after the value, so the expression is still worked out in the context of the block
    // that is being left.
    leave(node, Control::HANDLER, false);
}

void Generator::leave(const JumpStatement &node, Control control, bool continues) {
    const auto *name = as<VariableRef>(node.value);
    // The value counts as a loop name for step loops only. In `return x` it is the result and must
    // not narrow the search.
    const bool isNamed = control == Control::STEP && name;
    const Block *context = nullptr;
    Block *target = innermost;
    for (; target; target = target->outer) {
        if (target->control == control && (!isNamed || target->variable == name->name)) break;
        // Overwritten at each context block passed, so the outermost one wins: its saved context
        // is the one in force at the target. If the target is itself a context block, the loop
        // stops before this, as the code at that block's end restores its own.
        if (target->control == Control::CONTEXT) context = target; // the outermost that is left
    }
    if (!target) fail(Error::NO_SUCH_STRUCTURE, node);
    if (context) {
        pushTemporary(context->savedContext, 4);
        emitter.byte(Opcode::OP_POP_SYSVALUE, CONTEXT);
    }
    emitter.jump(Opcode::OP_JUMP, continues ? target->next : target->end);
}

} // namespace compiler
