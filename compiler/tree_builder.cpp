/*
 * Builds the syntax tree of a script from the parser's reductions. For each one, build() notes the
 * production, its symbols and their place in the text, and the helpers read the production's parts
 * from there. The result gathers in `made` and `madeNumber` and goes into the slot of the first
 * symbol, where a later reduction finds it. Empty productions leave flags, scope and type for the
 * reductions after them. Nodes and names share one arena, which deliver() empties once the sink
 * has taken the handler.
 */
#include "compiler/tree_builder.h"

#include "compiler/tables.h"
#include "engine/values/objects.h"
#include "platform/text.h"

namespace compiler {
namespace {

constexpr int MAX_DIMENSIONS = 16;

} // namespace

TreeBuilder::TreeBuilder(const std::string &text, int textKind, Scanner &scanner, HandlerSink &sink)
    : text(text), textKind(textKind), scanner(scanner), sink(sink) {
    // Texts of statements and expressions get their one handler here, because declare() and
    // finishText() need one to write to. In a script the startHandler production makes it.
    if (textKind != COMPILE_SCRIPT) startHandler();
}

void TreeBuilder::build(const ProductionInfo &info, Symbol *symbols) {
    production = &info;
    right = symbols;
    // From the first symbol that is not empty to the last one.
    const Symbol *first = symbols, *last = symbols + info.length - 1;
    while (first < last && first->isEmpty()) ++first;
    while (first < last && last->isEmpty()) --last;
    // Without symbols `last` lies before the slot, so neither pointer may be read. Otherwise
    // symbols at 10 to 14 and 15 to 21 give start 10, end 21 and a place of length 11.
    const unsigned start = info.length ? first->start : 0, end = info.length ? last->end : 0;
    place = {uint16_t(start), uint16_t(end - start)};
    made = nullptr;
    madeNumber = 0;

    switch (info.does) {
    case ParserAction::none: // stands for the same as its first symbol
        if (info.length) {
            made = right->node;
            madeNumber = right->number;
        }
        break;
    case ParserAction::pass: pass(); break;

    // Empty productions that prepare what follows.
    case ParserAction::nameFollows: scanner.nameFollows(); break;
    // The flag stays set for the parameters declared after this place, until startHandler() clears
    // it.
    case ParserAction::valueFollows: isValueParameter = true; break;
    case ParserAction::resourceFollows: inResourceStatement = true; break;
    case ParserAction::resourceEnds: inResourceStatement = false; break;
    case ParserAction::containerFollows: inContainer = true; break;
    case ParserAction::containerEnds:
        inContainer = false;
        pass();
        break;
    case ParserAction::scope: // parts: scope, 1 when the word before this place is a type
        // Both values wait here for the `variable` reductions that follow, so the items of one
        // statement share them. right[-1] is the symbol directly before this empty production.
        scope = DeclarationKind(number(0));
        declaredType = number(1) ? right[-1].number : 0;
        break;

    case ParserAction::startHandler: // its name stands before this place
        startHandler();
        handler->kind = HandlerKind(number(0));
        handler->name = name(textOf(right[-1]), uint32_t(right[-1].number));
        break;
    case ParserAction::finishHead: handler->head = place; break;
    case ParserAction::finishHandler: finishHandler(); break;
    case ParserAction::finishText: finishText(); break;
    case ParserAction::parameter: declare(DeclarationKind::PARAMETER, number(4)); break;
    case ParserAction::variable: declare(scope, declaredType); break;

    case ParserAction::list:
        for (int part = 0; part < info.partCount; ++part) add(expression(part));
        break;
    case ParserAction::append:
        made = symbol(0)->node;
        madeNumber = symbol(0)->number;
        add(expression(1));
        break;
    case ParserAction::join: join<ExpressionNode>(); break;
    case ParserAction::addStatement: // declarations leave none
        made = symbol(0)->node;
        if (auto *statement = static_cast<StatementNode *>(symbol(1)->node)) add(statement);
        break;
    case ParserAction::joinWhens: join<WhenClause>(); break;
    case ParserAction::joinClauses: join<TranslateMessageClause>(); break;
    case ParserAction::joinFunctions: join<DllFunctionDecl>(); break;
    case ParserAction::joinArguments: join<DllArgType>(); break;
    case ParserAction::joinKeys: join<SortKey>(); break;
    case ParserAction::menuList: menuList(); break;

    default: buildExpression(); // or a statement
    }

    // The slot may change only now: `right` points to the same symbols, and the cases above still
    // read the first one. An empty production has no symbol of its own, so the caller must provide
    // a free slot for it.
    symbols->start = start;
    symbols->end = end;
    symbols->number = madeNumber;
    symbols->node = made;
}

// ---- Parts ----

const Symbol *TreeBuilder::symbol(int index) const {
    // Null means that the production lacks the part or has something other than a symbol there;
    // declare() tells plain variables from arrays by this.
    if (index >= production->partCount) return nullptr;
    const Part &part = PARTS[production->firstPart + index];
    return part.kind == Part::SYMBOL ? &right[part.symbol] : nullptr;
}

int TreeBuilder::number(int index) const {
    if (index >= production->partCount) return 0;
    const Part &part = PARTS[production->firstPart + index];
    if (part.kind == Part::CLASS) return objectClass(right[part.symbol]);
    int sum = part.number;
    // Each bit of `added` selects a symbol. With number 4 and added 5 (binary 101) the sum is 4
    // plus the numbers of right[0] and right[2]; the loop ends at i = 3, when no bits are left.
    for (int i = 0; part.added >> i; ++i)
        if (part.added >> i & 1) sum += right[i].number;
    return sum;
}

ExpressionNode *TreeBuilder::expression(int index) {
    if (index >= production->partCount) return nullptr;
    const Part &part = PARTS[production->firstPart + index];
    switch (part.kind) {
    case Part::SYMBOL: return static_cast<ExpressionNode *>(right[part.symbol].node);
    case Part::OMITTED: return nullptr;
    case Part::SELF: return keywordObject(KeywordObject::SELF);
    case Part::TARGET: return keywordObject(KeywordObject::TARGET);
    case Part::THIS_PAGE: return keywordObject(KeywordObject::THIS_PAGE);
    case Part::THIS_BOOK: return keywordObject(KeywordObject::THIS_BOOK);
    case Part::THIS_BACKGROUND: return keywordObject(KeywordObject::THIS_BACKGROUND);
    case Part::COMMAND: return makeWithoutPlace<KeywordContainerRef>(Token::TOK_COMMAND);
    case Part::WORD:
    case Part::NUMBER:
    case Part::CLASS: break;
    }
    auto *constant = makeWithoutPlace<LiteralConstant>(Token::TOK_STRINGLITERAL);
    if (part.kind == Part::WORD) {
        constant->literal = LiteralKind::WORD;
        constant->span = right[part.symbol].span();
        constant->hasSpan = true;
    } else {
        constant->literal = LiteralKind::LONG;
        // number() covers both remaining kinds, a sum or an object class.
        constant->value = number(index);
    }
    return constant;
}

ExpressionNode *TreeBuilder::operand(int part) {
    // An omitted part becomes a KeywordConstant, whose set is OMITTED from the start, so the
    // operands behind it keep their positions.
    ExpressionNode *node = expression(part);
    return node ? node : makeWithoutPlace<KeywordConstant>(Token::TOK_CONSTANT);
}

ExpressionNode *TreeBuilder::operands() {
    ExpressionNode *first = nullptr, **next = &first;
    for (int part = 0; part < production->partCount; ++part) {
        *next = operand(part);
        // The nodes are linked through their own `next`, so none may already stand in another
        // list. The last one's `next` is not cleared here.
        next = &(*next)->next;
    }
    return first;
}

ExpressionNode *TreeBuilder::keywordObject(KeywordObject object) {
    auto *node = makeWithoutPlace<ObjectKeywordExpr>(Token::TOK_THIS);
    node->object = object;
    return node;
}

VariableRef *TreeBuilder::variable(int part) {
    auto *variable = makeWithoutPlace<VariableRef>(Token::TOK_VARIABLE);
    variable->span = symbol(part)->span();
    variable->hasSpan = true;
    variable->name = name(part);
    return variable;
}

const Symbol &TreeBuilder::word(int part) const {
    // Unlike symbol() this accepts WORD parts too, and it checks nothing: the production must have
    // the part.
    return right[PARTS[production->firstPart + part].symbol];
}

Name *TreeBuilder::name(int part) {
    const std::string_view spelling = textOf(word(part));
    // A symbol brings the hash of its word as its number; for a WORD part it is computed from the
    // spelling.
    return name(spelling, symbol(part) ? uint32_t(symbol(part)->number) : Scanner::hashOfWord(spelling));
}

Name *TreeBuilder::name(std::string_view spelling, uint32_t hash) {
    // A reference to the head of the chain, so that the assignment at the end puts the new name in
    // front. Hashes are compared first, so two spellings that differ in case are one name only if
    // their hashes agree. The spelling met first stays: `Price` and then `price` both give the
    // Name with the text `Price`.
    Name *&first = names[hash % names.size()];
    for (Name *known = first; known; known = known->next)
        if (known->hash == hash &&
            (known->text == spelling || platform::lstrcmpi(known->text, spelling) == 0))
            return known;
    auto *added = arena.make<Name>();
    *added = {spelling, hash, nullptr, first};
    return first = added;
}

// A name can go on behind the class: it ends where letters and digits do.
int TreeBuilder::objectClass(const Symbol &word) const {
    const std::string_view name = textOf(word);
    size_t length = 0;
    while (length < name.size() && platform::IsCharAlphaNumeric(static_cast<unsigned char>(name[length])))
        ++length;
    // For example, `button_1` is looked up as `button`.
    const std::string_view plain = name.substr(0, length);
    const Meaning *meaning = Scanner::meaningOf(plain, WordTable::objectTypes);
    if (meaning && meaning->number != 0 && meaning->number != 0xFFFF) return meaning->number;
    // One of an extension, which the current book has.
    const auto number = engine::classInformation().idOf(plain);
    // The numbers 0 and 0xFFFF count as no class here as well. The return below relies on fail()
    // not coming back.
    if (!number || *number == 0 || *number == 0xFFFF) fail(Error::SYNTAX, word.span());
    return *number;
}

// What a single symbol or a number stands for becomes what the production stands for.
void TreeBuilder::pass() {
    // Later parts win: a symbol sets both node and number, and a number after it replaces only the
    // number. So a symbol followed by a number gives that symbol's node with the new number.
    for (int index = 0; index < production->partCount; ++index) {
        if (const Symbol *passed = symbol(index)) {
            made = passed->node;
            madeNumber = passed->number;
        } else if (PARTS[production->firstPart + index].kind == Part::WORD) {
            made = expression(index);
        } else {
            madeNumber = number(index);
        }
    }
}

// The names of a menu and of those around it, innermost first. One name stays by itself.
void TreeBuilder::menuList() {
    // The first reduction wraps two names in a list, a and b; the next finds that list in part 0
    // and hangs c behind them.
    auto *menus = as<ArgumentList>(expression(0));
    if (!menus) {
        menus = make<ArgumentList>();
        menus->items = expression(0);
    }
    ExpressionNode **next = &menus->items;
    while (*next) next = &(*next)->next;
    *next = expression(1);
    made = menus;
}

// ---- Handlers ----

void TreeBuilder::startHandler() {
    handler = arena.make<HandlerNode>();
    // Both point to the link where the next declaration goes, at first the empty list heads.
    nextParameter = &handler->parameters;
    nextDeclaration = &handler->declarations;
    isValueParameter = false;
}

// Parts: body, `end`, the name behind it.
void TreeBuilder::finishHandler() {
    const auto *named = static_cast<VariableRef *>(symbol(2)->node);
    // Comparing addresses is enough, since name() gives one Name for each spelling. No name behind
    // `end` is accepted.
    if (named && named->name != handler->name) fail(Error::SYNTAX, *named);
    handler->body = list<StatementNode>(0);
    // With `end` at 100 to 103 and a name at 104 to 109 the span is 100, length 9; without the
    // name its length is 3.
    const unsigned end = symbol(2)->isEmpty() ? symbol(1)->end : symbol(2)->end;
    handler->end = {uint16_t(symbol(1)->start), uint16_t(end - symbol(1)->start)};
    handler->text = place;
    deliver();
}

void TreeBuilder::finishText() {
    if (textKind == COMPILE_EXPRESSION)
        handler->expression = expression(0);
    else
        handler->body = list<StatementNode>(0);
    handler->text = {0, uint16_t(text.size())};
    deliver();
}

void TreeBuilder::deliver() {
    // The sink must be done with the tree before the arena is reset. The name table has to be
    // cleared too, since its entries lie in the arena. `made` is still null here, so the parser's
    // symbol keeps no node of the old tree.
    sink.take(*handler, arena);
    handler = nullptr;
    names.fill(nullptr);
    arena.reset();
}

// Parts: name, sizes, 1 for `fixed`, 1 for `by ref`, type.
void TreeBuilder::declare(DeclarationKind kind, int type) {
    auto *declaration = arena.make<Declaration>();
    declaration->name = name(0);
    declaration->span = word(0).span();
    declaration->kind = kind;
    declaration->type = int16_t(type);
    declaration->isFixed = number(2) != 0;
    declaration->byReference = number(3) != 0;
    if (const Symbol *sizes = symbol(1)) {
        // The number of this symbol is the count of sizes: 16 pass, 17 fail.
        if (sizes->number > MAX_DIMENSIONS) fail(Error::DIMENSION_LIMIT, place);
        declaration->isArray = true;
        declaration->dimensionCount = uint16_t(sizes->number);
        declaration->dimensions = list<ExpressionNode>(1);
    }
    const bool isParameter = kind == DeclarationKind::PARAMETER;
    declaration->isValue = isParameter && isValueParameter;
    // A reference to the member itself, so that moving `next` on also moves the builder's place in
    // that list. Parameters and other declarations thus each keep the order of the text.
    Declaration **&next = isParameter ? nextParameter : nextDeclaration;
    *next = declaration;
    next = &declaration->next;
}

} // namespace compiler
