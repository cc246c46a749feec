// The part of the code generator that puts values onto the stack.
#include "compiler/generator.h"

namespace compiler {
namespace {

// makeList hands 4 + 4 * count bytes to its routine: 62 items make 252, which a byte still holds,
// while 63 would make 256.
constexpr int LONGEST_LIST = 62; // whose size fits into one byte

// The operator inside that is computed first; `and` and `or` compute in a way of their own.
BinaryExpr *innerOperation(const BinaryExpr &node) {
    // An inner `and` or `or` is answered as null, so binary takes it for an ordinary operand and
    // leaves its jumps to logicalValue.
    return node.inner && !isLogical(*node.inner) ? node.inner : nullptr;
}

} // namespace

// Both branches convert to the wanted type themselves. wholeValue and plainValue pay no attention
// to node.chunks, and that has to stay so: chunkValue calls wholeValue with the same node to get
// the text it cuts, and a way back from there to here would not end.
void Generator::value(ExpressionNode &node, TypeNumber wanted) {
    if (node.chunks)
        chunkValue(node, wanted);
    else
        wholeValue(node, wanted);
}

void Generator::wholeValue(ExpressionNode &node, TypeNumber wanted) {
    // A constant is written in the wanted type straight away, so no conversion is left for the
    // running script.
    if (const auto constant = constants.constantOf(node)) {
        debugPlace(node);
        return constants.write(*constant, wanted, node);
    }
    const auto *name = as<VariableRef>(&node);
    // A name that belongs to no variable stands for its own text.
    if (name && !variableOf(name)) {
        debugPlace(node);
        return constants.write(Constants::textOf(*name->name), wanted, node);
    }
    emitter.convert(plainValue(node, wanted == type::Array), wanted);
}

// Leaves the value in the type that its kind of node yields and answers that type, where a
// negative number means the raw form. Converting is up to the caller: wholeValue does it at once,
// while put passes the type on to store.
TypeNumber Generator::plainValue(ExpressionNode &node, bool wantsArray) {
    switch (node.kind) {
    case NodeKind::PointExpr: {
        auto &point = static_cast<PointExpr &>(node);
        // y goes first, so that x ends up on top of it.
        value(*point.y);
        value(*point.x);
        debugPlace(node);
        return -type::Point;
    }
    case NodeKind::ArgumentList: makeList(static_cast<ArgumentList &>(node).items); return type::Stack;
    case NodeKind::FunctionCallExpr: return functionCall(static_cast<FunctionCallExpr &>(node));
    case NodeKind::PageRefExpr: return reference(static_cast<PageRefExpr &>(node));
    case NodeKind::ObjectKeywordExpr:
        debugPlace(node);
        keywordObject(static_cast<ObjectKeywordExpr &>(node).object);
        return type::PropObject;
    case NodeKind::UnaryExpr: return unary(static_cast<UnaryExpr &>(node));
    case NodeKind::NotExpr:
        value(*static_cast<NotExpr &>(node).operand);
        debugPlace(node);
        emitter.call(builtin::opNot);
        return -type::Bool;
    case NodeKind::BinaryExpr:
        return isLogical(node) ? logicalValue(node) : binary(static_cast<BinaryExpr &>(node));
    default:
        if (isContainer(node.kind)) return containerValue(node, nullptr, wantsArray);
        // A node that gets this far must have a constant value, because the answer of constantOf
        // is used without a test.
        const Constant constant = *constants.constantOf(node);
        constants.write(constant, constant.type(), node);
        return constant.type();
    }
}

void Generator::keywordObject(KeywordObject object) {
    // Slot 0 means that the handler keeps no copy of the object, and then the system value is
    // asked. While sort writes its keys, "this page" is the page the loop has reached, not the one
    // on the screen. Each way leaves four bytes.
    if (object == KeywordObject::SELF && words.self) return pushSlot(words.self, 4, false);
    if (object == KeywordObject::TARGET && words.target) return pushSlot(words.target, 4, false);
    if (object == KeywordObject::THIS_PAGE && sortedPage != NO_SLOT) return pushTemporary(sortedPage, 4);
    emitter.byte(Opcode::OP_PUSH_SYSVALUE, unsigned(object));
}

// ---- Chunks ----

void Generator::chunkValue(ExpressionNode &node, TypeNumber wanted) {
    // There are three ways. Text in an object or the selection is addressed in place and read at
    // the end; an element is fetched from its list first; anything else is computed whole as a raw
    // string and then cut.
    const ChunkSource source = chunkSource(node);
    const ChunkExpr *rest = node.chunks;
    if (source != ChunkSource::TEXT) {
        textPlace(node);
        emitter.op(Opcode::OP_CHUNK_TEXT_VALUE);
        return emitter.convert(type::String, wanted);
    }
    if (isElement(node)) {
        load(*variableOf(&node), type::Stack);
        bound(rest->from, rest->position);
        emitter.call(builtin::getListElement);
        rest = rest->next;
        // An element without further chunks keeps the type it has in the list. With more chunks
        // behind it, it has to become a string, since those cut text.
        if (!rest) return emitter.convert(type::Value, wanted);
        emitter.convert(type::Value, -type::String);
    } else {
        wholeValue(node, -type::String);
    }
    emitter.op(Opcode::OP_CHUNK_FROM_STRING);
    chunks(rest, source);
    emitter.op(Opcode::OP_CHUNK_TO_STRING);
    emitter.convert(type::String, wanted);
}

// Leaves the place of a text instead of the text itself, so that it can be selected, cleared or
// filled as well as read. A node without chunks is fine: the last call then writes nothing and the
// place is the whole text.
void Generator::textPlace(ExpressionNode &node) {
    if (chunkSource(node) == ChunkSource::SELECTION) {
        emitter.op(Opcode::OP_CHUNK_OP_110);
    } else {
        if (auto *text = as<TextOfRef>(&node))
            value(*text->object);
        else
            wholeValue(node, type::Textish);
        emitter.op(Opcode::OP_CHUNK_FROM_CONTAINER);
    }
    chunks(node.chunks, ChunkSource::OBJECT);
}

void Generator::bound(ExpressionNode *number, int position) {
    // A fixed position goes out as an unsigned word, so a negative one keeps its bit pattern: -1
    // becomes 65535.
    if (number)
        value(*number);
    else
        emitter.pushWord(uint16_t(position));
}

void Generator::chunks(const ChunkExpr *first, ChunkSource source) {
    const bool isText = source == ChunkSource::TEXT;
    // The list runs from the outer chunk to the inner one, and each step works on what the step
    // before has left. A chunk with `to` has two bounds on the stack and needs the range opcode,
    // one without has a single bound.
    for (const ChunkExpr *chunk = first; chunk; chunk = chunk->next) {
        bound(chunk->from, chunk->position);
        if (chunk->to) value(*chunk->to);
        const Opcode one = isText ? Opcode::OP_CHUNK_SELECT : Opcode::OP_CHUNK_COUNT;
        const Opcode range = isText ? Opcode::OP_CHUNK_SELECT_RANGE : Opcode::OP_CHUNK_OP_54;
        emitter.byte(chunk->to ? range : one, unsigned(chunk->unit));
    }
}

// ---- Operators ----

TypeNumber Generator::unary(UnaryExpr &node) {
    const Routine &routine = operatorRoutine(node);
    if (node.token != Token::TOK_OPMINUS) return call(routine, node.operand);
    // A negative drop makes room. Negation is computed as 0 - x, and the stack then holds the
    // room, the zero and the operand; the address pushed below reaches over the two numbers, 20
    // bytes, to the room.
    emitter.drop(-sizeOf(-type::Number));
    emitter.pushNumber(0);
    value(*node.operand);
    debugPlace(node);
    emitter.word(Opcode::OP_PUSH_STACK_ADDR_NEAR, 2 * sizeOf(-type::Number));
    emitter.call(routine);
    return routine.result;
}

// Variables that hold raw numbers are compared as such; nobody can tell the difference.
void Generator::settleComparison(BinaryExpr &node) {
    // Must run before the operands are written and before the routine is called, because it
    // changes both the mode of the comparison and the types its operands are wanted in. Other
    // operators, and comparisons with a mode of their own, stay as they are.
    const bool isOpen = node.mode == ComparisonMode::NONE &&
                        (node.token == Token::TOK_OPLSS || node.token == Token::TOK_OPLSSEQ);
    const auto isRawNumber = [&](const ExpressionNode &operand) {
        const TypeNumber type = naturalType(operand, constants);
        return isRaw(type) && isNumber(type);
    };
    if (!isOpen || !isRawNumber(*node.first) || !isRawNumber(*node.second)) return;
    node.mode = ComparisonMode::NUMBER;
    node.first->wantedType = node.second->wantedType = -type::Number;
}

// Goes down the left side first, which can be as long as the script, and calls the routines on the way back.
TypeNumber Generator::binary(BinaryExpr &top) {
    BinaryExpr *level = &top;
    // settleComparison runs for each level on the way down, the lowest included, since the type an
    // inner result is converted to on the way back is fixed here.
    for (settleComparison(*level); innerOperation(*level); settleComparison(*level)) {
        // If the inner operation is the second operand, the first one has to be on the stack
        // before the descent, or the two would lie in the wrong order.
        if (level->inner == level->second && !comparedWithNothing(*level)) value(*level->first);
        level = level->inner;
    }

    // At the lowest level no operand is an operation to descend into. A comparison with nothing
    // needs one operand and no room for a number, so the other side is left out.
    const ExpressionNode *compared = comparedWithNothing(*level);
    if (!compared && operatorRoutine(*level).flags & RESULT_THROUGH_POINTER)
        emitter.drop(-sizeOf(-type::Number));
    for (ExpressionNode *operand : {level->first, level->second})
        if (!compared || operand == compared) value(*operand);
    for (;;) {
        operation(*level);
        // The end is recognised by the node, not by a missing outer one. The result stays
        // unconverted here, as plainValue promises its caller.
        if (level == &top) return operatorRoutine(top).result;

        BinaryExpr &done = *level;
        level = level->outer;
        emitter.convert(operatorRoutine(done).result, done.wantedType);
        // Nothing is left to push when the finished operation was the second operand, or when the
        // outer one compares it with nothing. The next round can call the routine at once.
        if (&done != level->first || comparedWithNothing(*level)) continue;
        // A copy is the operand, and the result goes into the first one. So the stack does not grow with the
        // text.
        if (operatorRoutine(*level).flags & RESULT_THROUGH_POINTER) emitter.copy(sizeOf(-type::Number));
        value(*level->second);
    }
}

// Expects the operands on the stack, and below them the room if the routine answers through a
// pointer.
void Generator::operation(BinaryExpr &node) {
    debugPlace(node);
    if (comparedWithNothing(node))
        return emitter.call(node.token == Token::TOK_OPEQ ? builtin::isEmpty : builtin::isNotEmpty);
    const Routine &routine = operatorRoutine(node);
    if (routine.flags & RESULT_THROUGH_POINTER)
        emitter.word(Opcode::OP_PUSH_STACK_ADDR_NEAR, 2 * sizeOf(-type::Number));
    emitter.call(routine);
}

TypeNumber Generator::logicalValue(ExpressionNode &node) {
    Label isFalse;
    // The 0 is pushed before the jump so that both ways meet with one word on the stack: if the
    // condition is false the jump leaves the 0 there, otherwise it is dropped and replaced by 1.
    emitter.pushWord(0);
    jumpIf(false, node, isFalse);
    emitter.drop(2);
    emitter.pushWord(1);
    emitter.define(isFalse);
    return -type::Bool;
}

void Generator::jumpIf(bool when, ExpressionNode &condition, Label &target) {
    ExpressionNode *node = &condition;
    // A `not` before `and` or `or` costs no code: jumping when `not (a and b)` is true is jumping
    // when `a and b` is false. Chunks end this, as they cut the text of the result and need it as
    // a value.
    while (!node->chunks && as<NotExpr>(node) && isLogical(*as<NotExpr>(node)->operand)) {
        node = as<NotExpr>(node)->operand;
        when = !when;
    }
    auto *operation = as<BinaryExpr>(node);
    if (operation && isLogical(*operation) && !operation->chunks)
        return jumpIfLogical(when, *operation, target);
    value(*node, -type::Bool);
    emitter.debugEntry(DebugKind::CONDITION, {});
    emitter.jump(when ? Opcode::OP_JUMP_IF_TRUE : Opcode::OP_JUMP_IF_FALSE, target);
}

// `a and b` jumps when false as soon as a is false; when true only behind b. `or` is the other way round.
void Generator::jumpIfLogical(bool when, BinaryExpr &top, Label &target) {
    struct Level {
        BinaryExpr *node;
        bool when;
        Label *target;
        Label end = {};
    };
    // It has to be a deque: inner levels hold pointers to the `end` of outer ones, and push_back
    // leaves the elements of a deque where they are, while a vector could move them.
    std::deque<Level> levels{{&top, when, &target}};
    for (;;) {
        Level &level = levels.back();
        // For `a and b` with when = true this is false: a jumps when false to `end`, behind the
        // jump of b. With when = false it is true, and a jumps when false to the target itself.
        const bool isDecided =
            (level.node->token == Token::TOK_OPAND) != level.when; // by the first operand alone
        const bool firstWhen = isDecided ? level.when : !level.when;
        Label &firstTarget = isDecided ? *level.target : level.end;
        BinaryExpr *inner = level.node->inner;
        if (!inner || !isLogical(*inner)) {
            jumpIf(firstWhen, *level.node->first, firstTarget);
            break;
        }
        levels.push_back({inner, firstWhen, &firstTarget});
    }
    // Goes back outwards. Jumping when `a and b or c` is false gives: a false to the end of `and`,
    // b true to the end of `or`, then the end of `and`, c false to the target, and the end of
    // `or`. The jumps to a level's `end` come from inside it, so it can be defined before the
    // level goes.
    for (; !levels.empty(); levels.pop_back()) {
        Level &level = levels.back();
        jumpIf(level.when, *level.node->second, *level.target);
        emitter.define(level.end);
    }
}

// ---- Calls ----

TypeNumber Generator::functionCall(FunctionCallExpr &node) {
    const CatalogueEntry &entry = *functionEntry(node.function);
    const Routine &called = routine(entry.call);
    if (entry.flags & ARGUMENTS_AS_LIST) {
        // The routine gets one list in place of the arguments. Its handle takes four bytes, so the
        // address of the room below it is 4.
        emitter.drop(-sizeOf(called.result));
        makeList(node.arguments);
        debugPlace(node);
        emitter.word(Opcode::OP_PUSH_STACK_ADDR_NEAR, 4);
        emitter.call(called);
        return called.result;
    }
    if (entry.call == builtin::expandstring) {
        const int count = pushReversed(node.arguments, false);
        // The routine takes any number of arguments, so their count lies on top, and the bytes it
        // removes are worked out from that count for the emitter.
        emitter.pushWord(count);
        emitter.callCounted(entry.call, called.countedBase + called.countedStep * count);
        return called.result;
    }
    // The format arguments change the routine. They and their count lie below the two usual
    // arguments, which therefore have to be pushed last. At least two arguments must be there.
    if (entry.call == builtin::istype && node.arguments->next->next) {
        ExpressionNode *first = node.arguments, *second = first->next;
        const int count = pushReversed(second->next, false);
        emitter.pushWord(count);
        value(*second);
        value(*first);
        const Routine &checked = routine(builtin::istypeWithFormat);
        emitter.callCounted(checked.slot, checked.countedBase + checked.countedStep * count);
        return checked.result;
    }
    debugPlace(node);
    return call(called, node.arguments);
}

TypeNumber Generator::call(const Routine &routine, ExpressionNode *arguments) {
    const bool hasRoom = routine.flags & RESULT_THROUGH_POINTER;
    if (hasRoom) emitter.drop(-sizeOf(routine.result));
    Label resume;
    pushArguments(routine, arguments, resume);
    // argumentBytes includes the word of this address itself, which is not on the stack yet; hence
    // the 2.
    if (hasRoom) emitter.word(Opcode::OP_PUSH_STACK_ADDR_NEAR, routine.argumentBytes - 2);
    emitter.call(routine);
    if (!(routine.flags & CONTINUES_ELSEWHERE)) return routine.result;

    // The routine answers the address of code, which runs now and comes back behind the jump; from an
    // evaluation it brings a value.
    const bool isEvaluation = routine.result != type::Void;
    // The jump uses up the copy and the address stays below. An evaluation comes back with four
    // more bytes on top, which the emitter cannot see and has to be told; OP_NIP then takes the
    // address from under the value. Otherwise just the address is dropped.
    emitter.copy(4);
    emitter.op(Opcode::OP_JUMP_FAR);
    if (isEvaluation) emitter.setStackDepth(emitter.stackDepth() + 4);
    emitter.define(resume);
    if (isEvaluation)
        emitter.op(Opcode::OP_NIP);
    else
        emitter.drop(4);
    return routine.result;
}

void Generator::pushArguments(const Routine &routine, ExpressionNode *arguments, Label &resume) {
    // Counted beforehand, because `arguments` moves on in the loop while cases 1003 and 1008 need
    // the number that was written.
    int written = 0;
    for (const ExpressionNode *node = arguments; node; node = node->next) ++written;
    int index = 0;
    // Numbers from 1000 on are places that the generator fills by itself; they use up no written
    // argument, but index counts them too. 1000 passes the content of a slot, 1006 the slot's
    // number.
    for (const int16_t wanted : routine.arguments) {
        switch (wanted) {
        case 1000: pushSlot(words.it, 4, false); break;
        case 1001: emitter.pushWord(uint16_t(words.link)); break;
        case 1002: emitter.reference(Opcode::OP_PUSH_CODE_FAR, emitter.constant(table, false)); break;
        case 1003: emitter.pushWord(written == 3); break;
        case 1004: emitter.byte(Opcode::OP_PUSH_SYSVALUE, STATUS_BLOCK); break;
        case 1005: emitter.pushResume(resume); break;
        case 1006: emitter.pushWord(uint16_t(words.it)); break;
        case 1008: emitter.pushWord(written - index); break;
        default:
            if (arguments) {
                value(*arguments);
                arguments = arguments->next;
            } else {
                constants.write({Constant::OMITTED}, wanted, {});
            }
        }
        ++index;
    }
}

void Generator::makeList(ExpressionNode *items) {
    bool isFirst = true;
    // The body runs once even without items, which gives the empty list. 130 items become lists of
    // 62, 62 and 6.
    do {
        int count = 0;
        for (; items && count < LONGEST_LIST; items = items->next, ++count) value(*items);
        emitter.pushWord(count);
        emitter.pushWord(1);
        emitter.callCounted(builtin::makeList, 4 + 4 * count);
        if (!isFirst) { // the longer beginning goes on top of it
            // The stack holds the beginning and the new part. Copying both and dropping the upper
            // one puts the beginning on top again, as the value to push onto the new part; OP_NIP
            // removes the old beginning.
            emitter.copy(8);
            emitter.drop(4);
            emitter.call(builtin::push);
            emitter.op(Opcode::OP_NIP);
        }
        isFirst = false;
    } while (items);
}

// Pushes from the last to the first, so that the first lies on top, and answers how many there
// were.
int Generator::pushReversed(ExpressionNode *first, bool asMessage) {
    std::vector<ExpressionNode *> nodes;
    for (ExpressionNode *node = first; node; node = node->next) nodes.push_back(node);
    for (auto node = nodes.rbegin(); node != nodes.rend(); ++node) {
        value(**node);
        if ((*node)->wantedType != type::Value) continue;
        const Variable *variable = variableOf(*node);
        // With chunks the value is a text cut out for this purpose and not the one the system
        // variable holds.
        if (variable && variable->isSystem() && !(*node)->chunks)
            emitter.op(Opcode::OP_OWN_PERSISTENT);
        else if (asMessage || mayBelong(**node))
            emitter.op(Opcode::OP_OWN_IF_TYPE16);
    }
    return int(nodes.size());
}

// ---- References ----

TypeNumber Generator::reference(PageRefExpr &node) {
    const bool isObject = node.token == Token::TOK_TOOLNAME;
    if (node.token == Token::TOK_BOOK) {
        value(*node.designator);
        debugPlace(node);
        emitter.call(builtin::bookByName);
        return type::PropObject;
    }
    // Without an owner, objects are looked for on the page, but viewers, like pages, backgrounds
    // and resources, in the book.
    if (node.owner)
        value(*node.owner);
    else
        keywordObject(isObject && node.referredClass != VIEWER_CLASS ? KeywordObject::THIS_PAGE
                                                                     : KeywordObject::THIS_BOOK);
    const bool byId = node.form == ReferenceForm::ID;
    if (node.designator)
        value(*node.designator);
    else
        emitter.pushWord(uint16_t(node.position));
    debugPlace(node);
    switch (node.token) {
    case Token::TOK_BACKGROUND:
        emitter.call(byId ? builtin::backgroundById : builtin::backgroundByName);
        break;
    case Token::TOK_PAGE: {
        // The order has to match the values of ReferenceForm, which serve as index.
        static constexpr uint16_t routines[] = {builtin::pageByPosition, builtin::pageByName,
                                                builtin::pageNeighbour,
                                                builtin::pageById}; // by ReferenceForm
        emitter.call(routines[int(node.form)]);
        break;
    }
    default:
        if (node.className.empty())
            emitter.pushWord(node.referredClass);
        else
            extensionClass(node);
        if (isObject)
            emitter.call(byId ? builtin::graphicById : builtin::graphicByName);
        else
            emitter.call(byId ? builtin::resourceById : builtin::resourceByName);
    }
    return type::PropObject;
}

// The number that a class has in the book of the object that lies below the name or id on the stack.
void Generator::extensionClass(const PageRefExpr &node) {
    // The stack holds the owner and the name or id, four bytes each. Copying both and dropping the
    // upper copy leaves the owner on top, with the originals untouched for the call that follows.
    emitter.copy(8);
    emitter.drop(4);
    constants.write({Constant::TEXT, 0, 0, node.className}, -type::String, node);
    emitter.call(builtin::classOfControl);
}

} // namespace compiler
