// The part of the code generator that writes commands.
#include "compiler/generator.h"

#include "data/constraint-types.h"
#include "data/lookup.h"
#include "data/properties.h"
#include "data/stored.h"

namespace compiler {
namespace {

constexpr unsigned BEFORE = 4, AFTER = 8; // kinds of sends
// The same offset at which callSequence starts to read its arguments.
constexpr int FIRST_ARGUMENT = 8;         // of a set handler: the new value

// The type behind each type of library functions.
constexpr TypeNumber LIBRARY_TYPES[] = {-type::Int,     -type::Word,   -type::Int,   -type::Word,
                                        -type::Long,    -type::Dword,  -type::Float, -type::Double,
                                        -type::Pointer, -type::String, type::Void};

} // namespace

void Generator::statements(StatementNode *first) {
    for (StatementNode *node = first; node; node = node->next) statement(*node);
}

void Generator::statement(StatementNode &node) {
    // The slots that pop and sort take from the frame are not given back there; they last as long
    // as this object. Since nested statements run inside it, the slots of an outer statement stay
    // reserved during its body.
    const TemporaryScope temporaries(frame);
    emitter.beginStatement(node.span);
    emitter.debugEntry(DebugKind::STATEMENT, node.span);
    switch (node.kind) {
    case NodeKind::ContainerCommand: return containerCommand(static_cast<ContainerCommand &>(node));
    case NodeKind::PopStatement: return pop(static_cast<PopStatement &>(node));
    case NodeKind::SendStatement: return send(static_cast<SendStatement &>(node));
    case NodeKind::SelectStatement: return select(static_cast<SelectStatement &>(node));
    case NodeKind::InsertGraphicStatement: return insertGraphic(static_cast<InsertGraphicStatement &>(node));
    case NodeKind::DrawStatement: return draw(static_cast<DrawStatement &>(node));
    case NodeKind::SortStatement: return sort(static_cast<SortStatement &>(node));
    case NodeKind::JumpStatement: return jump(static_cast<JumpStatement &>(node));
    case NodeKind::LinkDllStatement: return linkLibrary(static_cast<LinkDllStatement &>(node));
    case NodeKind::IfStatement: return ifStatement(static_cast<IfStatement &>(node));
    case NodeKind::LoopStatement: return loop(static_cast<LoopStatement &>(node));
    case NodeKind::StepStatement: return step(static_cast<StepStatement &>(node));
    case NodeKind::ConditionsStatement: return conditions(static_cast<ConditionsStatement &>(node));
    case NodeKind::SpoolerBlock:
        emitter.call(builtin::startSpooler);
        statements(static_cast<SpoolerBlock &>(node).body);
        return emitter.call(builtin::endSpooler);
    case NodeKind::InContextBlock: return context(static_cast<InContextBlock &>(node));
    case NodeKind::TranslateMessagesBlock:
        return translateMessages(static_cast<TranslateMessagesBlock &>(node));
    default: return command(node);
    }
}

void Generator::command(StatementNode &node) {
    // The entry is used without a test, so a token that statement sends here must have one in the
    // catalogue.
    const CatalogueEntry &entry = *commandEntry(node.token);
    switch (node.token) {
    case Token::TOK_FORWARDHDLER:
    case Token::TOK_FORWARDSHAREDSCRIPT:
    case Token::TOK_FORWARDSYSTEM: return forward(node);
    case Token::TOK_CLEAR: return clear(*node.operands);
    case Token::TOK_GET:
        value(*node.operands);
        // The value is computed even if the handler does not use `it`, since computing it may have
        // effects, and is then dropped.
        if (!words.it) return emitter.drop(4);
        own(*node.operands);
        return popSlot(words.it, 4, false, true);
    case Token::TOK_GO: // the destination may be found only after its book has been opened
        if (ExpressionNode *password = node.operands->next) {
            value(*password);
            emitter.call(builtin::offerPassword);
        }
        // The mark is set just around the destination and taken back before the command is called.
        // The password comes earlier, as finding the destination may already need it.
        emitter.pushLong(1);
        emitter.byte(Opcode::OP_POP_SYSVALUE, IN_DESTINATION);
        value(*node.operands);
        emitter.pushLong(0);
        emitter.byte(Opcode::OP_POP_SYSVALUE, IN_DESTINATION);
        return emitter.call(entry.call);
    case Token::TOK_RESET:
        // An array is reset as a whole and saved back to its variable. Other operands take the
        // common way below.
        if (isArray(node.operands)) {
            value(*node.operands);
            emitter.call(builtin::resetArray);
            return save(*variableOf(node.operands), type::Array, true);
        }
        break;
    default: break;
    }
    const TypeNumber result = call(routine(entry.call), node.operands);
    if (result == type::Void || !words.it || !(entry.flags & RESULT_IN_IT))
        return emitter.drop(sizeOf(result));
    // `it` has a slot of four bytes for a value of any type, so a raw result has to be converted
    // before it goes there.
    emitter.convert(result, type::Value);
    popSlot(words.it, 4, false, true);
}

// A value that is kept beyond the statement. That of a system variable goes when the variable changes.
void Generator::own(const ExpressionNode &node) {
    // With chunks the text was cut out anew, so it does not depend on the variable.
    const Variable *variable = variableOf(&node);
    if (variable && variable->isSystem() && !node.chunks) emitter.op(Opcode::OP_OWN_PERSISTENT);
}

// ---- Containers ----

void Generator::containerCommand(ContainerCommand &node) {
    if (node.token == Token::TOK_PUT) return put(node);
    // The place is prepared once and serves both for reading the old value and for storing the new
    // one, so that the expressions in the target are not written twice. Placement matters for the
    // history alone; the other commands replace what they have read.
    const Place place =
        prepare(*node.target, node.token == Token::TOK_POPHISTORY ? node.placement : Placement::INTO);
    switch (node.token) {
    case Token::TOK_POPHISTORY: emitter.call(builtin::popHistory); return store(place, type::Value, true);
    case Token::TOK_PUSH:
        // The list goes below the value, which is the order that builtin::push takes; makeList
        // relies on it too.
        pushOld(place, type::Stack, false);
        value(*node.source);
        emitter.call(builtin::push);
        return store(place, type::Stack, false);
    case Token::TOK_INCREMENT:
    case Token::TOK_DECREMENT: {
        const bool adds = node.token == Token::TOK_INCREMENT;
        pushOld(place, -type::Number, true);
        if (node.source) value(*node.source);
        // The result goes through an address into room below the numbers. A number has 10 bytes,
        // so with an amount two of them lie above the room, 20 bytes, and without one just the old
        // value, 10.
        emitter.word(Opcode::OP_PUSH_STACK_ADDR_NEAR, node.source ? 20 : 10);
        if (node.source)
            emitter.call(adds ? builtin::opPlus : builtin::opMinus);
        else
            emitter.call(adds ? builtin::increment : builtin::decrement);
        return store(place, -type::Number, false);
    }
    default: break;
    }
    // The formats: the value, the pictures after `from` and `as`, and for numbers which of them are written.
    pushOld(place, type::Value, false);
    // A missing picture still takes its place as a zero, so that the routine finds its arguments
    // at fixed distances.
    for (ExpressionNode *picture : {node.from, node.source}) {
        if (picture)
            value(*picture);
        else
            emitter.pushLong(0);
    }
    // Bit 0 is for `from` and bit 1 for `as`: `as` alone gives 2, both give 3.
    if (node.token == Token::TOK_NUMBER) emitter.pushWord((node.from ? 1 : 0) + (node.source ? 2 : 0));
    emitter.call(commandEntry(node.token)->call);
    store(place, type::String, false);
}

void Generator::put(ContainerCommand &node) {
    ExpressionNode &source = *node.source;
    // Arrays are copied by a routine that gets both of them, so no place is prepared and nothing
    // is stored afterwards.
    if (isArray(node.target)) {
        value(source);
        value(*node.target, type::Array);
        return emitter.call(builtin::copyArray);
    }
    const Place place = prepare(*node.target, node.placement);
    // A part of a text takes nothing but text. An element of a list can hold a value of any type
    // and goes on with the whole containers below.
    if (place.isChunk && place.element == NO_SLOT) {
        value(source);
        return store(place, -type::String, false);
    }
    const auto *name = as<VariableRef>(&source);
    // Chunks rule out a constant, as the constant would be the whole text and not the part asked
    // for.
    const auto constant = source.chunks               ? std::nullopt
                          : name && !variableOf(name) ? std::optional(Constants::textOf(*name->name))
                                                      : constants.constantOf(source);
    if (constant) {
        debugPlace(source);
        // Written in the type of the place, so that store has nothing to convert.
        constants.writeForStore(*constant, place.type, source);
        return store(place, place.type, false);
    }
    if (source.chunks) {
        // A cut text is new and can go as a plain string. If the part may belong to something
        // else, such as an element of a list, it keeps its type and store is told so.
        const bool isShared = mayBelong(source);
        value(source, isShared ? type::Value : type::String);
        return store(place, isShared ? type::Value : type::String, isShared);
    }
    // plainValue instead of value: store gets the type as it comes and converts once, directly to
    // that of the place.
    const TypeNumber from = plainValue(source, false);
    // A system variable lets go of its value when it changes, so a variable needs a copy.
    const Variable *variable = variableOf(&source), *target = variableOf(node.target);
    // Raw values need no copy, since their bytes are the whole value. After a copy store is told
    // that the value belongs to nobody else, or it would be taken for a shared one.
    const bool isCopied = variable && variable->isSystem() && target && !target->isSystem() && !isRaw(from);
    if (isCopied) emitter.op(Opcode::OP_OWN_PERSISTENT);
    store(place, from, !isCopied && mayBelong(source));
}

void Generator::pop(PopStatement &node) {
    const Place stack = prepare(*node.stack, Placement::INTO);
    pushOld(stack, type::Stack, false);
    // The list is needed twice, for builtin::pop and for writing it back, and in between the
    // destination is prepared and filled. Kept in a temporary, it can be pushed wherever it is
    // due.
    const int list = frame.add(4);
    popTemporary(list, 4);
    const Place destination = prepare(*node.destination, node.placement);
    pushTemporary(list, 4);
    emitter.call(builtin::pop);
    store(destination, type::Value, true);
    // The list is written back last. If stack and destination are the same container, the rest of
    // the list is what remains there.
    pushTemporary(list, 4);
    store(stack, type::Stack, false);
}

void Generator::clear(ExpressionNode &node) {
    // What is no container, an object for instance, is cleared by a routine of its own.
    if (!isContainer(node.kind)) {
        value(node);
        return emitter.call(builtin::clear);
    }
    if (isArray(&node)) {
        emitter.pushValue(NULL_VALUE);
        return save(*variableOf(&node), type::Array, false);
    }
    // Without chunks a field is no special case: it gets an empty value like other containers
    // further down.
    if (chunkSource(node) != ChunkSource::TEXT && node.chunks) {
        textPlace(node);
        return emitter.call(builtin::clearFieldChunk);
    }
    const Place place = prepare(node, Placement::INTO);
    // The element is taken out of the list itself, with its index from the temporary that prepare
    // has filled, so nothing is stored afterwards.
    if (place.element != NO_SLOT) {
        load(*variableOf(&node), type::Stack);
        pushTemporary(place.element, 2);
        return emitter.call(builtin::clearListElement);
    }
    if (place.isChunk) {
        // The routine works on what prepare has left on the stack. It answers the whole remaining
        // text, which is why storeWhole follows and not store.
        emitter.call(builtin::clearTextChunk);
        return storeWhole(place, type::String, false);
    }
    // Numbers and truth values begin with 0 wherever they lie.
    const bool isZero = as<VariableRef>(&node) && (isNumber(place.type) || place.type == type::Bool);
    // The raw form is negative, and abs makes the result the same whether the variable is raw
    // already or not: 5 and -5 both give -5.
    const TypeNumber empty = isZero ? -std::abs(place.type) : place.type;
    constants.write({Constant::OMITTED}, empty, node);
    store(place, empty, false);
}

// ---- Messages ----

void Generator::send(SendStatement &node) {
    const bool forwards = node.token == Token::TOK_FORWARD;
    if (forwards && hasHandler && kind == HandlerKind::GET) fail(Error::FORWARD_IN_GET, node);
    if (forwards && (kind == HandlerKind::NOTIFY_BEFORE || kind == HandlerKind::NOTIFY_AFTER))
        fail(Error::FORWARD_IN_NOTIFY, node);

    if (node.viewer) {
        // The old context stays on the stack below the arguments until the message has been
        // handled. It is then on top again, and the last line puts it back.
        emitter.byte(Opcode::OP_PUSH_SYSVALUE, CONTEXT);
        value(*node.viewer);
        emitter.byte(Opcode::OP_POP_SYSVALUE, WINDOW);
    }
    // A set handler passes a new value on, under the same name or another one.
    const bool isSet = forwards && kind == HandlerKind::SET;
    int bytes = 4 * pushReversed(node.operands, true);
    // `forward` without arguments in a set handler passes on the value the handler was given.
    // Arguments that are written replace it.
    if (isSet && bytes == 0) {
        pushSlot(FIRST_ARGUMENT, 4, false);
        bytes = 4;
    }
    if (forwards) {
        // A forwarded message keeps its target and changes just the receiver. In the other case
        // the receiver is the target too, hence the copy.
        pushParent(data::property::forwardTarget);
        keywordObject(KeywordObject::TARGET);
    } else {
        if (node.receiver)
            value(*node.receiver);
        else if (node.token == Token::TOK_SENDSYSTEM)
            emitter.pushValue(NO_VALUE);
        else
            keywordObject(KeywordObject::SELF);
        emitter.copy(4);
    }

    const unsigned order = node.token == Token::TOK_SENDBEFORE  ? BEFORE
                           : node.token == Token::TOK_SENDAFTER ? AFTER
                           : isSet                              ? unsigned(HandlerKind::SET)
                                                                : 0;
    if (node.computedMessage) {
        value(*node.computedMessage);
        emitter.byte(Opcode::OP_SEND, order);
    } else if (isSet) {
        // The new value is not counted among the parameters: with nothing but the value this is 0,
        // with one parameter more it is 4.
        return emitter.callNamed(node.message->text, order, bytes - 4);
    } else if (const auto *message = data::findSymbol(data::SymbolTable::messages, node.message->text)) {
        emitter.byteAndWord(Opcode::OP_SEND_NUMBERED, order, message->number);
    } else {
        emitter.named(Opcode::OP_SEND_BY_NAME, node.message->text, order, order);
    }
    // The arguments are removed together with the call, so their size has to be the one pushed
    // above: four bytes for each.
    emitter.callHandler(bytes);
    if (node.viewer) emitter.byte(Opcode::OP_POP_SYSVALUE, CONTEXT);
}

// Where the message of this handler goes next.
void Generator::pushParent(unsigned property) {
    keywordObject(KeywordObject::SELF);
    emitter.pushWord(property);
    emitter.call(builtin::GetValueProp);
}

// Passes the message of the running handler on, with its own arguments.
void Generator::forward(StatementNode &node) {
    // Outside of a handler there is no message to pass on, and nothing is written.
    if (!handlerName) return;
    if (kind == HandlerKind::NOTIFY_BEFORE || kind == HandlerKind::NOTIFY_AFTER)
        fail(Error::FORWARD_IN_NOTIFY, node);
    if (node.token == Token::TOK_FORWARDSYSTEM)
        emitter.pushValue(NO_VALUE);
    else
        pushParent(node.token == Token::TOK_FORWARDHDLER ? data::property::parent
                                                         : data::property::forwardTarget);
    keywordObject(KeywordObject::TARGET);
    // Get and set handlers are found by name and kind. A get handler answers a value, which goes
    // to `it` or, if `it` is not used, off the stack.
    if (kind != HandlerKind::HANDLE) {
        emitter.forwardNamed(handlerName->text, unsigned(kind));
        if (kind != HandlerKind::GET) return;
        if (words.it) return popSlot(words.it, 4, false, true);
        return emitter.drop(4);
    }
    if (const auto *message = data::findSymbol(data::SymbolTable::messages, handlerName->text))
        emitter.byteAndWord(Opcode::OP_SEND_NUMBERED, 0, message->number);
    else
        emitter.named(Opcode::OP_SEND_BY_NAME_NOTIFY, handlerName->text, 0, 0);
    emitter.op(Opcode::OP_FORWARD);
}

// ---- Objects ----

void Generator::select(SelectStatement &node) {
    ExpressionNode *what = node.operands;
    if (node.token == Token::TOK_SELECTOBJECTS) {
        // A field by itself is selected as an object, a chunk of its text as text. Sources that
        // are no page reference, such as the selection, are text even without chunks.
        const bool isText =
            chunkSource(*what) != ChunkSource::TEXT && (what->chunks || !as<PageRefExpr>(what));
        if (isText) {
            textPlace(*what);
            return emitter.call(builtin::selectTextRange);
        }
        value(*what);
        // The objects are computed before the old selection goes, because the expression may refer
        // to it.
        if (!node.extend) emitter.call(builtin::deselectAll);
        return emitter.call(builtin::selectObjects);
    }
    call(routine(commandEntry(node.token)->call), what);
}

void Generator::insertGraphic(InsertGraphicStatement &node) {
    emitter.pushWord(unsigned(node.placement));
    value(*node.graphic);
    textPlace(*node.container);
    emitter.call(builtin::insertGraphic);
}

void Generator::draw(DrawStatement &node) {
    constexpr int MOST_POINTS = 511;
    // The first point has to be on top and the count above the points, so that the routine can
    // find a list of any length.
    const int count = pushReversed(node.operands, false);
    if (count > MOST_POINTS) fail(Error::TOO_MANY_POINTS_IN_LIST, node);
    emitter.pushWord(count);
    emitter.pushWord(node.keys);
    checkPoints(node, count);
    emitter.pushWord(node.objectClass);
    const Routine &called = routine(builtin::draw);
    emitter.callCounted(called.slot, called.countedBase + called.countedStep * count);
}

// Lines and boxes have two points, arcs three, polygons and curves any number from two on.
void Generator::checkPoints(const DrawStatement &node, int count) {
    const auto belongsTo = [&](uint8_t set) { return constants.isObjectType(node.objectClass, set); };
    int least = 2, most = 2;
    if (belongsTo(data::constraintType::vertexType))
        most = count;
    else if (belongsTo(data::constraintType::threePointType))
        least = most = 3;
    else if (!belongsTo(data::constraintType::twoPointType))
        fail(Error::CONSTANT_TYPE, node);
    if (count < least) fail(Error::TOO_FEW_POINTS, node);
    if (count > most) fail(Error::TOO_MANY_POINTS, node);
}

// Goes through the pages, collects their keys and puts the pages into the new order.
void Generator::sort(SortStatement &node) {
    const int order = frame.add(4), page = frame.add(4), last = frame.add(2), number = frame.add(2);
    emitter.pushLong(0);
    popTemporary(order, 4);
    // The book stands for the page before the first one: pageInRange gets the previous page and
    // answers the next, and this is what the first round starts from.
    emitter.byte(Opcode::OP_PUSH_SYSVALUE, unsigned(KeywordObject::THIS_BOOK));
    popTemporary(page, 4);

    // Without a range the pages are those of the background from the first to the last one, which is 0.
    const auto start = [&](ExpressionNode *bound, int preset, int slot) {
        if (bound)
            value(*bound);
        else
            emitter.pushWord(preset);
        // One copy goes into the slot for the loop, the other stays on the stack as an argument of
        // StartPageSort. So `to` has to come before `from`, and the number of keys after both.
        emitter.copy(2);
        popTemporary(slot, 2);
    };
    start(node.to, 0, last);
    start(node.from, 1, number);
    int keys = 0;
    for (const SortKey *key = node.keys; key; key = key->next) ++keys;
    // Without keys the loop below still adds one for each page, so room for one is asked for.
    emitter.pushWord(std::max(keys, 1));
    emitter.call(builtin::StartPageSort);
    popTemporary(order, 4);

    Label next, end;
    emitter.define(next);
    pushTemporary(page, 4);
    pushTemporary(number, 2);
    pushTemporary(last, 2);
    emitter.call(builtin::pageInRange);
    // One copy is kept as the page of this round, the other is used up by the test. A null page
    // ends the loop.
    emitter.copy(4);
    popTemporary(page, 4);
    emitter.jump(Opcode::OP_JUMP_IF_BOTH_ZERO, end);

    // This happens while the code is written, not while it runs: in between, keywordObject answers
    // "this page" with the slot of the loop. The former slot is put back afterwards, so that later
    // statements see the real page again.
    const int outerPage = std::exchange(sortedPage, page);
    pushTemporary(page, 4);
    emitter.pushWord(data::property::pagenumber);
    // The page number stays on the stack during all keys of the page. Each AddSortKey gets a copy,
    // and the drop behind the loop removes the original.
    emitter.call(builtin::GetIntProp);
    const SortKey *key = node.keys;
    // Runs once even without keys: at index 0 with no key the page itself is used, and at index 1
    // the loop ends. With two keys it runs for index 0 and 1.
    for (int index = 0; index == 0 || key; ++index) {
        emitter.copy(2);
        emitter.pushWord(index);
        pushTemporary(order, 4);
        if (key) {
            value(*key->key);
        } else { // the page by itself
            // Copies the sort order that was just pushed, since SortKeyText needs it as well and
            // the first one has to remain for AddSortKey.
            emitter.copy(4);
            pushTemporary(page, 4);
            emitter.call(builtin::SortKeyText);
        }
        emitter.pushWord(key ? key->order : 0);
        emitter.call(builtin::AddSortKey);
        if (key) key = key->next;
    }
    emitter.drop(2);
    sortedPage = outerPage;

    pushTemporary(number, 2);
    emitter.call(builtin::incrementInt);
    popTemporary(number, 2);
    emitter.jump(Opcode::OP_JUMP, next);
    emitter.define(end);
    pushTemporary(order, 4);
    emitter.call(builtin::sortPages);
    emitter.call(builtin::ApplyPageOrder);
    emitter.call(builtin::EndPageSort);
}

// ---- Libraries ----

// The declaration of the functions is a constant: how each one is called stands in it as a small handler.
void Generator::linkLibrary(LinkDllStatement &node) {
    struct Entry {
        data::Stored<uint16_t> reference, scriptName, ordinal, code;
        uint8_t codeLength, address;
    };
    // The entries are appended byte by byte as they lie in memory, so a gap between the fields
    // would shift everything behind it.
    static_assert(sizeof(Entry) == 10);
    // The top bit of `reference` is taken by this mark, which is why a text that starts at 32768
    // or later is refused below.
    constexpr uint16_t BY_NAME = 0x8000;

    uint16_t count = 0;
    for (const DllFunctionDecl *function = node.functions; function; function = function->next) ++count;
    std::string entries, texts;
    // The declaration consists of the count, the entries and the texts, and offsets are counted
    // from its start. With three functions the texts begin at 2 + 3 * 10 = 32.
    const size_t textsStart = 2 + count * sizeof(Entry);
    for (const DllFunctionDecl *function = node.functions; function; function = function->next) {
        if (textsStart + texts.size() >= BY_NAME) fail(Error::TOO_LARGE, function->span);
        Entry entry;
        const auto place = uint16_t(textsStart + texts.size());
        entry.reference = function->byOrdinal ? place : place | BY_NAME;
        texts += function->libraryName;
        texts += '\0';
        // Without an alias the script uses the name in the library, so both offsets point to the
        // same text.
        entry.scriptName = function->hasAlias ? uint16_t(textsStart + texts.size()) : place;
        if (function->hasAlias) {
            texts += function->name->text;
            texts += '\0';
        }
        entry.ordinal = function->ordinal;
        // The code lies among the texts without a closing zero; codeLength tells where it ends,
        // and being a byte it limits the code to 255.
        entry.code = uint16_t(textsStart + texts.size());
        const std::string code = callSequence(*function, entry.address);
        if (code.size() > 255) fail(Error::TOO_MANY_ARGUMENTS, function->span);
        entry.codeLength = uint8_t(code.size());
        texts += code;
        entries.append(reinterpret_cast<const char *>(&entry), sizeof entry);
    }
    // The low byte of the count comes first: 300 functions give 44 and 1.
    const std::string declaration = std::string{char(count), char(count >> 8)} + entries + texts;
    value(*node.library);
    emitter.reference(Opcode::OP_PUSH_CODE_FAR, emitter.constant(declaration, false));
    emitter.call(builtin::linkDLL);
}

// Writes the bytes of a small handler that takes its arguments as values, turns them into raw
// ones, calls the library and returns the result as a value. It does not use the emitter, as the
// bytes become part of a constant.
std::string Generator::callSequence(const DllFunctionDecl &function, uint8_t &addressPlace) {
    std::string code;
    const auto add = [&](Opcode opcode, std::initializer_list<int> operands) {
        code += char(opcode);
        for (const int operand : operands) code += char(operand);
    };
    // Low byte first. A negative operand comes out in two's complement, so -8 gives 248 and 255,
    // and OP_DROP with it makes room.
    const auto addWord = [&](Opcode opcode, int operand) { add(opcode, {operand, operand >> 8}); };
    const TypeNumber result = LIBRARY_TYPES[function.returnType];
    const data::Type &info = typeInfo(result);
    // Floating point results come back through an address. Their room has to lie below the
    // arguments and is therefore made first.
    const bool hasRoom = result == -type::Float || result == -type::Double;

    int count = 0;
    for (const DllArgType *argument = function.arguments; argument; argument = argument->next) ++count;
    add(Opcode::OP_ENTER, {4 * count});
    if (hasRoom) addWord(Opcode::OP_DROP, -info.runtimeSize);
    int bytes = 0, slot = 8;
    for (const DllArgType *argument = function.arguments; argument; argument = argument->next, slot += 4) {
        const data::Type &type = typeInfo(LIBRARY_TYPES[argument->type]);
        // Arguments take four bytes each as values, from 8 on, so the third one is at 16. Raw,
        // they may be shorter or longer, and `bytes` adds up those sizes to find the room beneath
        // them.
        addWord(Opcode::OP_PUSH_LOCAL_DWORD, slot);
        add(Opcode::OP_VALUE_TO_RAW, {type.runtimeCode});
        bytes += type.runtimeSize;
    }
    if (hasRoom) addWord(Opcode::OP_PUSH_STACK_ADDR_NEAR, bytes);
    const bool isSmall = info.rawSize == 2 || info.rawSize == 8; // answered in one word
    // The place of the four zero bytes behind the opcode, which hold the address; it must be noted
    // before the call is added. It fits into a byte whenever the whole code passes the caller's
    // limit of 255.
    addressPlace = uint8_t(code.size() + 1);
    add(isSmall ? Opcode::OP_CALL_LINKED_WORD : Opcode::OP_CALL_LINKED_DWORD, {0, 0, 0, 0});

    if (result == type::Void) {
        // OP_RETURN_VALUE follows in every case, so a function without a result has to leave a
        // value too.
        add(Opcode::OP_PUSH_DWORD, {1, 0, 0, 4});
    } else if (function.returnType <= 1) { // a byte
        // The index has to be asked here and not the type: 0 and 1 lead to the same types in
        // LIBRARY_TYPES as 2 and 3, yet just the first two are bytes.
        add(Opcode::OP_RAW8_TO_VALUE, {info.runtimeCode});
    } else if (hasRoom) {
        addWord(Opcode::OP_DROP, 2);
        add(result == -type::Float ? Opcode::OP_FLOAT_TO_VALUE : Opcode::OP_DOUBLE_TO_VALUE, {});
    } else if (result == -type::String) {
        add(Opcode::OP_HANDLE_TO_STRING, {info.runtimeCode});
    } else {
        add(isSmall ? Opcode::OP_RAW16_TO_VALUE : Opcode::OP_RAW32_TO_VALUE, {info.runtimeCode});
    }
    add(Opcode::OP_RETURN_VALUE, {});
    // The size is taken before OP_END is added, and the 3 are its own bytes: 40 bytes of code give
    // 43.
    addWord(Opcode::OP_END, int(code.size()) + 3);
    return code;
}

// ---- Variables ----

void Generator::startVariables() {
    for (Variable *variable = scope.first(); variable; variable = variable->next) {
        // Parameters already have the values of the caller, and a start value would overwrite
        // them.
        if (!variable->isNew || !variable->isUsed || variable->kind == DeclarationKind::PARAMETER) continue;
        startVariable(*variable);
    }
}

void Generator::startVariable(const Variable &variable) {
    const int size = variable.isSystem() ? 4 : sizeOf(variable.type);
    // The slot of a system variable does not hold its value but a reference of four bytes,
    // whatever its type is.
    if (variable.isSystem()) { // not found yet
        emitter.pushLong(-1);
    } else if (isRaw(variable.type)) {
        constants.write({Constant::OMITTED}, variable.type, {});
    } else if (variable.declaration || variable.isArray()) {
        // A declared variable starts empty. One that was never declared starts with its own name
        // as text, which is also what an unknown name means in an expression.
        constants.write({Constant::OMITTED}, variable.start, {});
        if (variable.type == type::Stack || isRaw(variable.start))
            emitter.convert(variable.start, variable.type);
    } else {
        constants.write({Constant::TEXT, 0, 0, variable.name}, type::String, {});
        emitter.convert(type::String, variable.type);
    }
    popSlot(variable.slot, size, variable.isBeside);
}

void Generator::startWords(bool isCommand) {
    // The two longs and the word make up the 10 bytes of the slot and are stored in one go.
    if (words.link) {
        emitter.pushLong(0);
        emitter.pushLong(0);
        emitter.pushWord(0);
        popSlot(words.link, 10, false);
    }
    if (words.it) {
        if (isCommand)
            emitter.byte(Opcode::OP_PUSH_SYSVALUE, COMMAND_IT);
        else
            emitter.pushValue(NULL_VALUE);
        popSlot(words.it, 4, false);
    }
    if (!words.self) return;
    // The system values are pushed directly, because keywordObject would read the very slots that
    // are being filled here. A handler with a slot for self must have one for the target too.
    emitter.byte(Opcode::OP_PUSH_SYSVALUE, unsigned(KeywordObject::SELF));
    popSlot(words.self, 4, false);
    emitter.byte(Opcode::OP_PUSH_SYSVALUE, unsigned(KeywordObject::TARGET));
    popSlot(words.target, 4, false);
}

// What declarations do when the handler starts: parameters get their types, arrays their elements.
void Generator::runDeclarations() {
    for (Variable *variable = scope.first(); variable; variable = variable->next) {
        if (!variable->isNew || !variable->declaration) continue;
        const Declaration &declaration = *variable->declaration;
        // A parameter arrives as a value of four bytes. If it was declared with another type, it
        // is read as such and saved back in its own; other plain variables have their start value
        // from startVariable.
        const bool isTyped = variable->kind == DeclarationKind::PARAMETER && variable->type != type::Value;
        if (!variable->isArray() && !isTyped) continue;
        emitter.beginStatement(declaration.span);
        emitter.debugEntry(DebugKind::STATEMENT, declaration.span);
        if (variable->isArray()) {
            startArray(*variable);
        } else {
            pushSlot(variable->slot, 4, false);
            save(*variable, type::Value, false);
        }
    }
}

void Generator::startArray(const Variable &variable) {
    const Declaration &declaration = *variable.declaration;
    // Without sizes a zero stands for each dimension, so that the routine finds as many words as
    // dimensionCount says.
    if (declaration.dimensions)
        pushReversed(declaration.dimensions, false);
    else
        for (int i = 0; i < variable.dimensionCount; ++i) emitter.pushWord(0);
    const bool isLocal = variable.kind == DeclarationKind::LOCAL;
    // An array that comes from elsewhere may be fixed too when no sizes are asked for.
    const bool takesFixed = !isLocal && (variable.isFixed || !declaration.dimensions);
    // The count takes the low byte and the mark the high one: a fixed array of two dimensions
    // gives 258.
    emitter.pushWord(variable.dimensionCount + (takesFixed ? 256 : 0));
    emitter.pushWord(uint16_t(typeInfo(variable.elementType).runtimeCode));
    const Routine &called = routine(isLocal               ? builtin::newArray
                                    : variable.isSystem() ? builtin::declareArray
                                                          : builtin::conformArray);
    // An array that comes from elsewhere is checked or declared, not made, so the present one is
    // handed over on top of the description.
    if (!isLocal) load(variable);
    emitter.callCounted(called.slot, called.countedBase + called.countedStep * variable.dimensionCount);
    const bool isCopied = variable.kind == DeclarationKind::PARAMETER && !declaration.byReference;
    // A parameter passed by value needs an array of its own, or changes in the handler would reach
    // that of the caller.
    if (isCopied) emitter.op(Opcode::OP_OWN_PERSISTENT);
    save(variable, type::Array, false);
}

} // namespace compiler
