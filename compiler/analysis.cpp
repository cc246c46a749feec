/*
 * Walks the syntax tree of a handler, checks it, and gathers what the later steps need to know
 * about types and resources. Statements lead to expressions: read handles a value that is used,
 * target and then assign a container that is changed. Each expression read gets the type its user
 * wants, while scope collects how names are read and assigned, so that types of variables can be
 * settled afterwards. The uses flags and runsTexts are only ever switched on. Errors leave through
 * fail, and code after it counts on its not returning.
 */
#include "compiler/analysis.h"

namespace compiler {
namespace {

constexpr int MAX_ARGUMENTS = 63; // their size goes into one byte
// As maxArguments of a catalogue entry this means no limit of its own. functionCall still applies
// MAX_ARGUMENTS then, unless the function takes its arguments as a list.
constexpr int UNLIMITED = 255;

// What functions get in place of arguments that are left out.
enum class Preset : uint8_t { NUMBER, FALSE_, THIS_WINDOW };
// supplyArguments goes through these rows once and counts up as it adds, so the rows of a function
// must stand in rising order of written. nper with 3 arguments matches its first row and gets 0,
// then matches the row for 4 and gets false. In the opposite order the second would be missed.
constexpr struct {
    uint16_t function;
    uint8_t written; // with so many arguments
    Preset preset;
    int8_t number = 0;
} PRESETS[] = {
    {builtin::round, 1, Preset::NUMBER, 0},  {builtin::objectfrompoint, 1, Preset::THIS_WINDOW},
    {builtin::nper, 3, Preset::NUMBER, 0},   {builtin::nper, 4, Preset::FALSE_},
    {builtin::pmt, 3, Preset::NUMBER, 0},    {builtin::pmt, 4, Preset::FALSE_},
    {builtin::pv, 3, Preset::NUMBER, 0},     {builtin::pv, 4, Preset::FALSE_},
    {builtin::fv, 3, Preset::NUMBER, 0},     {builtin::fv, 4, Preset::FALSE_},
    {builtin::rate, 3, Preset::NUMBER, 0},   {builtin::rate, 4, Preset::FALSE_},
    {builtin::rate, 5, Preset::NUMBER, -1},  {builtin::npv, 2, Preset::FALSE_},
    {builtin::irr, 1, Preset::NUMBER, -1},   {builtin::ppmt, 4, Preset::NUMBER, 0},
    {builtin::ppmt, 5, Preset::FALSE_},      {builtin::ipmt, 4, Preset::NUMBER, 0},
    {builtin::ipmt, 5, Preset::FALSE_},      {builtin::ddb, 4, Preset::NUMBER, 2},
    {builtin::playsound, 1, Preset::FALSE_},
};

int countOf(const ExpressionNode *first) {
    int count = 0;
    for (; first; first = first->next) ++count;
    return count;
}

} // namespace

// The mask all comes from the caller because statements and functions mark "needs everything" with
// different flags. One flag from it switches on all three needs, whatever else is set.
void Analysis::need(unsigned flags, unsigned all) {
    if (flags & all) usesIt = usesSelf = runsTexts = true;
    if (flags & NEEDS_IT) usesIt = true;
    if (flags & NEEDS_SELF) usesSelf = true;
}

// ---- Statements ----

void Analysis::declarations(const HandlerNode &handler) {
    // Parameters and local declarations are two separate lists, and both can have dimensions with
    // expressions in them.
    for (const Declaration *first : {handler.parameters, handler.declarations})
        for (const Declaration *item = first; item; item = item->next)
            list(item->dimensions, -type::NonZeroWord);
}

// True when one of the statements surely returns. The |= doesn't cut the evaluation short, so
// statements after a return are still checked and their names noted.
bool Analysis::statements(StatementNode *first) {
    bool returns = false;
    for (StatementNode *node = first; node; node = node->next) returns |= statement(*node);
    return returns;
}

// The answer tells whether the script leaves the handler here, by a return or an exit to the
// system. Blocks pass on the answer of their bodies; plain commands answer false.
bool Analysis::statement(StatementNode &node) {
    switch (node.kind) {
    case NodeKind::ContainerCommand: containerCommand(static_cast<ContainerCommand &>(node)); return false;
    case NodeKind::PopStatement: {
        auto &pop = static_cast<PopStatement &>(node);
        usesTemporaries = true;
        // The stack loses an element, so its old content is needed as well as changed. The
        // destination's old content matters only when the popped value goes before or after it.
        target(*pop.stack, true);
        assign(*pop.stack, type::Stack);
        target(*pop.destination, pop.placement != Placement::INTO);
        assign(*pop.destination, type::Value);
        return false;
    }
    case NodeKind::SendStatement: send(static_cast<SendStatement &>(node)); return false;
    case NodeKind::SelectStatement: {
        auto &select = static_cast<SelectStatement &>(node);
        usesSelf = true;
        arguments(routine(commandEntry(node.token)->call), select.operands);
        return false;
    }
    case NodeKind::InsertGraphicStatement: {
        auto &insert = static_cast<InsertGraphicStatement &>(node);
        read(*insert.graphic, type::Value);
        read(*insert.container, type::Textish);
        return false;
    }
    case NodeKind::DrawStatement:
        usesSelf = true;
        list(node.operands, -type::Point);
        return false;
    case NodeKind::SortStatement: {
        auto &sort = static_cast<SortStatement &>(node);
        usesSelf = usesTemporaries = true;
        if (sort.from) read(*sort.from, -type::Word);
        if (sort.to) read(*sort.to, -type::Word);
        for (SortKey *key = sort.keys; key; key = key->next) read(*key->key, -type::String);
        return false;
    }
    case NodeKind::JumpStatement: {
        auto &jump = static_cast<JumpStatement &>(node);
        // A whole array may be returned, which most other places refuse.
        if (node.token == Token::TOK_RETURN && jump.value) read(*jump.value, type::Value, ARRAY_ALLOWED);
        // The other jumps stay within the handler, so they don't count as returning.
        return node.token == Token::TOK_RETURN || node.token == Token::TOK_EXITTOSYSTEM;
    }
    case NodeKind::LinkDllStatement:
        read(*static_cast<LinkDllStatement &>(node).library, -type::String);
        return false;
    case NodeKind::IfStatement: {
        auto &choice = static_cast<IfStatement &>(node);
        read(*choice.condition, -type::Bool);
        const bool returns = statements(choice.body);
        // The else part stands first in the condition, so that it is analysed even when the first
        // body doesn't return. Without an else part the list is empty, which gives false: the
        // script can go on past the statement.
        return statements(choice.elseBody) && returns;
    }
    case NodeKind::LoopStatement: {
        auto &loop = static_cast<LoopStatement &>(node);
        // Only a while loop has its condition read before the body. Otherwise the body comes
        // first, so names that it uses are known when the condition is read. This matters in
        // readName, which may take an unknown name for a keyword.
        if (node.token == Token::TOK_WHILE) read(*loop.condition, -type::Bool);
        const bool returns = statements(loop.body);
        if (node.token != Token::TOK_WHILE) read(*loop.condition, -type::Bool);
        return returns;
    }
    case NodeKind::StepStatement: step(static_cast<StepStatement &>(node)); return false;
    case NodeKind::ConditionsStatement: return conditions(static_cast<ConditionsStatement &>(node));
    case NodeKind::SpoolerBlock: usesSelf = true; return statements(static_cast<SpoolerBlock &>(node).body);
    case NodeKind::InContextBlock: {
        auto &context = static_cast<InContextBlock &>(node);
        usesSelf = usesTemporaries = true;
        read(*context.context, type::Window);
        return statements(context.body);
    }
    case NodeKind::TranslateMessagesBlock: {
        auto &translation = static_cast<TranslateMessagesBlock &>(node);
        if (translation.window) read(*translation.window, -type::Word);
        for (TranslateMessageClause *clause = translation.clauses; clause; clause = clause->next) {
            read(*clause->message, -type::Word);
            if (clause->destination) read(*clause->destination, type::FileObject);
        }
        return false;
    }
    default: command(node); return false;
    }
}

void Analysis::command(StatementNode &node) {
    const CatalogueEntry &entry = *commandEntry(node.token);
    // An entry with a negative call has no routine, so only its own flags count. Of a routine's
    // flags just the low byte is taken.
    need(entry.flags | (entry.call >= 0 ? routine(entry.call).flags & 0xFF : 0), STATEMENT_NEEDS_ALL);
    if (node.token == Token::TOK_GET)
        read(*node.operands, type::Value);
    else if (node.token == Token::TOK_CLEAR)
        clear(*node.operands);
    else if (node.token == Token::TOK_RESET && isArray(node.operands))
        read(*node.operands, type::Array);
    else if (entry.call >= 0)
        arguments(routine(entry.call), node.operands);
    if (node.token == Token::TOK_GO && node.operands->next)
        read(*node.operands->next, -type::String); // password
}

// What isn't a container is taken as something selectable, so the same command serves for objects
// and for variables.
void Analysis::clear(ExpressionNode &node) {
    if (!isContainer(node.kind)) return read(node, type::Selectable);
    if (isArray(&node)) return; // the whole array goes
    // With chunks only a part goes, so the rest of the old text is needed.
    target(node, node.chunks != nullptr);
    assign(node, type::Void); // a number becomes 0
}

void Analysis::containerCommand(ContainerCommand &node) {
    switch (node.token) {
    case Token::TOK_PUT: put(node); break;
    case Token::TOK_INCREMENT:
    case Token::TOK_DECREMENT:
        if (node.source) read(*node.source, -type::Number);
        // A whole variable is noted as read as a number, besides the untyped read that target
        // notes. With chunks it is its text that is read, so this is left out.
        if (const auto *name = as<VariableRef>(node.target); name && !name->chunks)
            scope.noteRead(*name->name, -type::Number);
        target(*node.target, true);
        assign(*node.target, -type::Number);
        break;
    case Token::TOK_PUSH:
        read(*node.source, type::Value);
        target(*node.target, true);
        assign(*node.target, type::Stack);
        break;
    case Token::TOK_POPHISTORY:
        // Only INTO replaces the whole content; the other placements need the old text.
        target(*node.target, node.placement != Placement::INTO);
        assign(*node.target, type::Value);
        break;
    default: // the formats
        // Both formats are optional, but the container's old content is needed in any case, hence
        // the true for target.
        if (node.source) read(*node.source, -type::String);
        if (node.from) read(*node.from, -type::String);
        target(*node.target, true);
        assign(*node.target, type::Value);
    }
}

void Analysis::put(ContainerCommand &node) {
    // True when the old text is partly kept: the value goes before or after it, or into a chunk of
    // it.
    const bool changesText = node.placement != Placement::INTO || node.target->chunks;
    if (isArray(node.target) || isArray(node.source)) {
        // An array can be filled only as a whole, from another array or from a whole user
        // property. Putting an array into a plain variable, or an array after another, is an
        // error.
        const bool isCopy =
            isArray(node.target) && !changesText &&
            (isArray(node.source) || (as<UserPropertyRef>(node.source) && !node.source->chunks));
        if (!isCopy) fail(Error::ARRAY_MISUSED, node);
        // Leaves before target is called, because target refuses arrays.
        return read(*node.source, type::Array);
    }
    // A value that goes in whole keeps its own type, so that the container can take it over.
    read(*node.source, changesText ? -type::String : type::Void);
    // The source has been read before this, so a name that occurs on both sides is first seen as
    // read.
    target(*node.target, changesText);
    if (changesText)
        assign(*node.target, type::Value);
    else
        assign(*node.target, *node.source);
}

void Analysis::send(SendStatement &node) {
    usesSelf = true;
    if (node.viewer) read(*node.viewer, type::Window);
    list(node.operands, type::Value, ARRAY_ALLOWED);
    // The same limit holds for the arguments of user properties.
    if (countOf(node.operands) > MAX_ARGUMENTS) fail(Error::TOO_MANY_ARGUMENTS, node);
    if (node.receiver) read(*node.receiver, type::PropObject);
    if (node.computedMessage) read(*node.computedMessage, -type::String);
}

// The loop runs on whole numbers when all three are such. The names among them tell later.
void Analysis::step(StepStatement &node) {
    usesTemporaries = true;
    Variable &variable = scope.use(*node.variable->name);
    if (variable.isArray()) fail(Error::ARRAY_MISUSED, *node.variable);
    for (ExpressionNode *bound : {node.from, node.to, node.by})
        if (bound) read(*bound, -type::Number);
    // Starts from the assumption of whole numbers, and the bounds below can only add to it. With
    // "from 1 to 10 by 0.5", the 0.5 isn't whole, so Number is noted too.
    scope.noteAssignment(variable, -type::Long);
    for (ExpressionNode *bound : {node.from, node.to, node.by}) {
        if (!bound) continue;
        const auto *name = as<VariableRef>(bound);
        // The type of a variable isn't known yet, so the link between the two names is noted
        // instead. The last argument, true here and false in assign, sets this kind of link apart
        // from a plain copy.
        if (name && !name->chunks)
            scope.noteAssignment(variable, *name->name, true);
        else if (!isWholeNumber(naturalType(*bound, constants)))
            scope.noteAssignment(variable, -type::Number);
    }
    // The answer is dropped, as the body of such a loop may not run at all.
    statements(node.body);
}

bool Analysis::conditions(ConditionsStatement &node) {
    // Without an else part no condition may hold, so the statement can't count as returning.
    bool returns = node.hasElse, sharesNext = false;
    for (WhenClause *clause = node.clauses; clause; clause = clause->next) {
        read(*clause->condition, -type::Bool);
        // A clause without a body shares that of the next clause. After the loop this tells about
        // the last clause, which has no next one, and then the answer is false.
        sharesNext = !clause->body;
        if (clause->body) returns &= statements(clause->body);
    }
    // The call stands first, so that this body is analysed whatever the clauses gave.
    return statements(node.body) && returns && !sharesNext;
}

// ---- Containers ----

void Analysis::target(ExpressionNode &container, bool changesText) {
    // Positions within the container are expressions of their own and are read even though the
    // container is being changed.
    chunks(container.chunks);
    switch (container.kind) {
    case NodeKind::VariableRef: {
        auto &reference = static_cast<VariableRef &>(container);
        // use ties the name to its variable, and assign relies on that. So target must come before
        // assign for the same container.
        if (scope.use(*reference.name).isArray()) fail(Error::ARRAY_MISUSED, container);
        // Replacing the whole content is no read. Changing a part of it is one, as the rest of the
        // old value is needed.
        if (changesText || container.chunks) scope.noteRead(*reference.name, type::Void);
        if (container.chunks) usesTemporaries = true; // it may turn out to be a list: see isElement
        break;
    }
    case NodeKind::SystemPropertyRef: usesSelf = true; break;
    case NodeKind::ObjectPropertyRef: {
        auto &property = static_cast<ObjectPropertyRef &>(container);
        usesSelf = true;
        // Wants Objects, where read asks for PropObject for the same property. The properties of
        // text ranges take a text in both.
        read(*property.object, textRangeProperty(property) ? -type::String : type::Objects);
        break;
    }
    case NodeKind::TextOfRef:
        usesSelf = true;
        // When only a part of the text changes, the old text must be fetched, so the object has to
        // be one that has text.
        read(*static_cast<TextOfRef &>(container).object, changesText ? type::Textish : type::FileObjects);
        break;
    case NodeKind::UserPropertyRef: {
        auto &property = static_cast<UserPropertyRef &>(container);
        // Writing a user property needs temporaries, while reading one in read only needs self.
        usesSelf = usesTemporaries = true;
        list(property.arguments, type::Value, ARRAY_ALLOWED);
        if (countOf(property.arguments) > MAX_ARGUMENTS) fail(Error::TOO_MANY_ARGUMENTS, property);
        if (property.owner) read(*property.owner, type::FileObjects);
        break;
    }
    case NodeKind::KeywordContainerRef: usesIt |= container.token == Token::TOK_IT; break;
    case NodeKind::ArrayElementRef:
        usesTemporaries = true;
        arrayElement(static_cast<ArrayElementRef &>(container));
        break;
    // Whatever is left can't be changed by a statement.
    default: fail(Error::SYNTAX, container);
    }
}

void Analysis::assign(ExpressionNode &container, TypeNumber assigned) {
    // Only variables have types to be found out, so other containers are passed over. A change to
    // a chunk says nothing about the type of the whole, so Value is noted.
    if (const auto *reference = as<VariableRef>(&container))
        scope.noteAssignment(*reference->name->variable, container.chunks ? type::Value : assigned);
}

void Analysis::assign(ExpressionNode &container, const ExpressionNode &source) {
    const auto *reference = as<VariableRef>(&container);
    const auto *name = as<VariableRef>(&source);
    // When one whole variable goes into another, the type of the source may not be settled yet. So
    // the names are linked, and the type follows later. Other sources have a type of their own.
    if (reference && name && !source.chunks)
        scope.noteAssignment(*reference->name->variable, *name->name, false);
    else
        assign(container, naturalType(source, constants));
}

void Analysis::arrayElement(ArrayElementRef &node) {
    const Variable *array = scope.find(*node.name);
    // A declaration must come before the use in the text of the script. An array without a
    // declaration node has no such place and is accepted anywhere.
    const bool isDeclared = array && array->isArray() &&
                            (!array->declaration || array->declaration->span.start < node.nameSpan.start);
    if (!isDeclared) fail(Error::ARRAY_NOT_DECLARED, node.nameSpan);
    // The array must have as many dimensions as there are indices. array can't be null here, as
    // fail has left in that case.
    if (array->dimensionCount != node.indexCount) fail(Error::INDEX_COUNT, node);
    list(node.indices, -type::NonZeroWord);
}

// ---- Expressions ----

void Analysis::list(ExpressionNode *first, TypeNumber wanted, ArrayUse arrays) {
    for (ExpressionNode *node = first; node; node = node->next) read(*node, wanted, arrays);
}

void Analysis::chunks(ChunkExpr *first) {
    for (ChunkExpr *chunk = first; chunk; chunk = chunk->next) {
        if (chunk->from) read(*chunk->from, -type::NonZeroWord);
        if (chunk->to) read(*chunk->to, -type::NonZeroWord);
    }
}

// Arguments that the compiler supplies use up none of the written ones.
void Analysis::arguments(const Routine &routine, ExpressionNode *first) {
    ExpressionNode *node = first;
    for (const int16_t wanted : routine.arguments) {
        if (wanted >= FIRST_SPECIAL_ARGUMENT) continue;
        // Having fewer arguments than the routine lists is no error here; functionCall checks the
        // counts.
        if (!node) return;
        read(*node, wanted);
        node = node->next;
    }
}

void Analysis::read(ExpressionNode &node, TypeNumber wanted, ArrayUse arrays) {
    // Stored before wanted changes below: the node keeps the type wanted for the piece, while the
    // thing that the chunks are cut from is read as text.
    node.wantedType = wanted;
    chunks(node.chunks);
    if (node.chunks) wanted = -type::String;
    switch (node.kind) {
    case NodeKind::PointExpr: {
        auto &point = static_cast<PointExpr &>(node);
        read(*point.x, -type::Int);
        read(*point.y, -type::Int);
        break;
    }
    case NodeKind::ArgumentList: list(static_cast<ArgumentList &>(node).items, type::Value); break;
    case NodeKind::FunctionCallExpr: functionCall(static_cast<FunctionCallExpr &>(node)); break;
    case NodeKind::PageRefExpr: reference(static_cast<PageRefExpr &>(node)); break;
    case NodeKind::ObjectKeywordExpr: {
        const KeywordObject object = static_cast<ObjectKeywordExpr &>(node).object;
        usesSelf |= object == KeywordObject::SELF || object == KeywordObject::TARGET;
        break;
    }
    case NodeKind::UnaryExpr:
        // Operators are described by routines like functions, so the wanted type comes from the
        // same table.
        read(*static_cast<UnaryExpr &>(node).operand, operatorRoutine(node).arguments[0]);
        break;
    case NodeKind::NotExpr: read(*static_cast<NotExpr &>(node).operand, -type::Bool); break;
    case NodeKind::BinaryExpr: operators(static_cast<BinaryExpr &>(node)); break;
    case NodeKind::VariableRef: readName(static_cast<VariableRef &>(node), wanted, arrays); break;
    case NodeKind::ObjectPropertyRef: {
        auto &property = static_cast<ObjectPropertyRef &>(node);
        read(*property.object, textRangeProperty(property) ? -type::String : type::PropObject);
        break;
    }
    case NodeKind::TextOfRef: read(*static_cast<TextOfRef &>(node).object, type::Textish); break;
    case NodeKind::UserPropertyRef: {
        auto &property = static_cast<UserPropertyRef &>(node);
        usesSelf = true;
        list(property.arguments, type::Value, ARRAY_ALLOWED);
        if (countOf(property.arguments) > MAX_ARGUMENTS) fail(Error::TOO_MANY_ARGUMENTS, property);
        if (property.owner) read(*property.owner, type::FileObject);
        break;
    }
    case NodeKind::KeywordContainerRef: usesIt |= node.token == Token::TOK_IT; break;
    case NodeKind::ArrayElementRef: arrayElement(static_cast<ArrayElementRef &>(node)); break;
    default: break; // constants and system properties
    }
}

void Analysis::readName(VariableRef &node, TypeNumber wanted, ArrayUse arrays) {
    Name &name = *node.name;
    const Variable *variable = scope.find(name);
    if (variable && variable->isArray()) {
        // A whole array passes only where the caller allows one or asks for one. Elsewhere it
        // would be taken for a single value.
        if (arrays == NO_ARRAY && wanted != type::Array) fail(Error::ARRAY_MISUSED, node);
        return;
    }
    if (wanted == type::Array) fail(Error::ARRAY_NOT_DECLARED, node);
    // In these places the name's own text could serve as its value, so an unknown name isn't made
    // a variable here and only the read is noted.
    const bool isText =
        node.chunks || wanted == type::Void || wanted == type::Value || std::abs(wanted) == type::String;
    if (!variable && !isText) {
        // An unknown name may be a word of the set that is wanted here. Then it is noted as a
        // keyword and no variable is made. A variable of the same name that scope already knows
        // wins, as this point isn't reached.
        if (typeInfo(wanted).kind == data::TypeKind::keywordSet && constants.isKeyword(name.text, wanted))
            return scope.noteKeyword(name);
        // Its own text is of no use here, but that is found when the script runs.
        scope.use(name);
    }
    scope.noteRead(name, wanted);
}

// Which side comes first, where the script does not say as what they are compared: they are numbers when one
// of them is a number by its type, and texts when one can't be a number. Else the run decides.
ComparisonMode Analysis::comparison(const BinaryExpr &node) {
    // Tested first, so a number beside a constant word is compared as a number.
    if (isNumberByType(*node.first) || isNumberByType(*node.second)) return ComparisonMode::NUMBER;
    const auto isWord = [&](const ExpressionNode &operand) {
        // A chunk of a constant isn't the constant itself, so it proves nothing.
        if (operand.chunks) return false;
        const auto constant = constants.constantOf(operand);
        return constant && constant->isWord();
    };
    return isWord(*node.first) || isWord(*node.second) ? ComparisonMode::TEXT : ComparisonMode::NONE;
}

// Of variables only declared ones have a type that authors know.
bool Analysis::isNumberByType(const ExpressionNode &node) {
    // The results aren't used. The calls are made for their effect on the name, before naturalType
    // looks at the node.
    if (const auto *variable = as<VariableRef>(&node)) scope.find(*variable->name);
    if (const auto *element = as<ArrayElementRef>(&node)) scope.find(*element->name);
    return isNumber(naturalType(node, constants));
}

// The left side of an operator can be as long as the script.
void Analysis::operators(BinaryExpr &top) {
    // Follows the left side in a loop, because recursion would go as deep as the chain is long.
    // For a + b + c the top level holds a + b as inner: c is read first, then a and b in the next
    // turn.
    for (BinaryExpr *level = &top; level; level = level->inner) {
        const bool isOrder = level->token == Token::TOK_OPLSS || level->token == Token::TOK_OPLSSEQ;
        if (isOrder && level->mode == ComparisonMode::NONE) level->mode = comparison(*level);
        const bool isOpen = isOrder && level->mode == ComparisonMode::NONE;
        TypeNumber first = -type::Bool, second = -type::Bool;
        const ExpressionNode *compared = comparedWithNothing(*level);
        if (compared) {
            // Only the operand compared with nothing is read; the other one is skipped below.
            first = second = type::Value;
        } else if (!isLogical(*level)) {
            const Routine &routine = operatorRoutine(*level);
            first = routine.arguments[0];
            second = routine.arguments[1];
        }
        for (ExpressionNode *operand : {level->first, level->second}) {
            const TypeNumber wanted = operand == level->first ? first : second;
            if (operand == level->inner) {
                // The inner operator isn't read here, since its operands come in the next turn. It
                // only learns what type is wanted of it.
                operand->wantedType = wanted;
            } else if (!compared || operand == compared) {
                read(*operand, wanted);
                // Numbers are compared best, so this is no reason to keep a variable as a value.
                if (const auto *name = as<VariableRef>(operand); name && isOpen)
                    scope.noteRead(*name->name, -type::Number);
            }
        }
    }
}

void Analysis::functionCall(FunctionCallExpr &node) {
    const CatalogueEntry *entry = functionEntry(node.function);
    if (!entry) fail(Error::SYNTAX, node);
    // Comes before the counting, so that supplied arguments count towards the smallest number.
    supplyArguments(entry->call, node);
    const int count = countOf(node.arguments);
    if (entry->wordTable == data::WordTable::functions) {
        // A function without a limit of its own may have 63 arguments, as each is passed singly.
        // When they go as a list, most stays 255 and the check below is left out.
        const int most = entry->maxArguments == UNLIMITED && !(entry->flags & ARGUMENTS_AS_LIST)
                             ? MAX_ARGUMENTS
                             : entry->maxArguments;
        if (count < entry->minArguments) fail(Error::TOO_FEW_ARGUMENTS, node);
        if (count > most && most != UNLIMITED) fail(Error::TOO_MANY_ARGUMENTS, node);
    }
    const Routine &called = routine(entry->call);
    need(entry->flags | (called.flags & 0xFF), FUNCTION_NEEDS_ALL);

    if (entry->flags & ARGUMENTS_AS_LIST) {
        list(node.arguments, type::Value);
    } else if (entry->call == builtin::expandstring) {
        list(node.arguments, -type::String);
    } else if (entry->call == builtin::isObject) {
        list(node.arguments, type::Stack, ARRAY_ALLOWED);
    } else {
        arguments(called, node.arguments);
        // The routine covers the first two arguments only. Those from the third on are texts, and
        // there may be none.
        if (entry->call == builtin::istype) list(node.arguments->next->next, -type::String);
    }
}

void Analysis::supplyArguments(int function, FunctionCallExpr &node) {
    int count = countOf(node.arguments);
    // Points at the null link at the end of the list, so that writing through it appends, even
    // when the list was empty.
    ExpressionNode **end = &node.arguments;
    while (*end) end = &(*end)->next;
    for (const auto &entry : PRESETS) {
        // The count grows with each addition, so one call can match several rows. rate with 3
        // arguments gets 0, false and -1, and ends up with 6.
        if (entry.function != function || entry.written != count) continue;
        if (entry.preset == Preset::NUMBER) {
            // The new nodes come from the arena, like the list they join, so nothing here has to
            // free them.
            auto *number = arena.make<LiteralConstant>();
            number->literal = LiteralKind::LONG;
            number->value = entry.number;
            *end = number;
        } else if (entry.preset == Preset::FALSE_) {
            *end = arena.make<KeywordConstant>();
        } else {
            auto *window = arena.make<ObjectKeywordExpr>();
            window->object = KeywordObject::THIS_WINDOW;
            *end = window;
        }
        end = &(*end)->next;
        ++count;
    }
}

void Analysis::reference(PageRefExpr &node) {
    const bool isLayer = node.token == Token::TOK_PAGE && node.form != ReferenceForm::ID;
    const bool isInBook = node.token != Token::TOK_TOOLNAME || node.referredClass == VIEWER_CLASS;
    // A page by name or number can be looked for in a book or in a background, but a page by ID
    // only in a book. A tool name that isn't a viewer needs an object that contains others.
    if (node.owner)
        read(*node.owner, isLayer ? type::BookOrBkgnd : isInBook ? type::Book : type::ContainerObject);
    if (node.designator)
        read(*node.designator, node.form == ReferenceForm::ID ? -type::Dword : -type::String);
}

} // namespace compiler
