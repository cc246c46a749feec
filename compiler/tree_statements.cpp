// The part of the tree builder that makes statements.
#include "compiler/tables.h"
#include "compiler/tree_builder.h"
#include "data/properties.h"

#include <charconv>

namespace compiler {
namespace {

constexpr int MAX_FILL_UNITS = 4;
// A bit in the number of a search, to be tested with `&`, as other bits may be set beside it.
constexpr int LOCATE_ONLY = 32;

} // namespace

// Reached from the default case of buildExpression, so a production that neither switch knows ends
// in the internal error below. Bodies and other lists are taken with `list`, which gives null when
// they are empty.
void TreeBuilder::buildStatement() {
    switch (production->does) {
    case ParserAction::command: make<StatementNode>()->operands = operands(); break;
    case ParserAction::search: {
        auto *search = make<StatementNode>();
        search->operands = operands();
        // `make` has already set the token of the production. The bit replaces it, so that later
        // steps can tell the two commands apart by token alone.
        if (number(0) & LOCATE_ONLY) search->token = Token::TOK_SEARCHLOCATE;
        break;
    }
    case ParserAction::select: {
        auto *select = make<SelectStatement>();
        select->extend = number(0) != 0;
        select->operands = expression(1);
        // The second operand hangs on the first. When part 2 is omitted, the link becomes null and
        // the list ends there.
        if (select->operands) select->operands->next = expression(2);
        break;
    }
    case ParserAction::draw: {
        auto *draw = make<DrawStatement>();
        draw->objectClass = uint16_t(number(0));
        draw->operands = list<ExpressionNode>(1);
        draw->keys = uint16_t(number(2));
        break;
    }
    case ParserAction::containerCommand: containerCommand(); break;
    case ParserAction::pop: {
        auto *pop = make<PopStatement>();
        pop->stack = expression(0);
        pop->destination = expression(1);
        // Without a destination the value goes to `it`. makeWithoutPlace leaves `made` alone, so
        // the pop statement stays the result of the production, and the added node gets no span,
        // as nothing in the text stands for it.
        if (!pop->destination) pop->destination = makeWithoutPlace<KeywordContainerRef>(Token::TOK_IT);
        pop->placement = Placement(number(2));
        break;
    }
    case ParserAction::jump: make<JumpStatement>()->value = expression(0); break;
    case ParserAction::message: {
        auto *send = make<SendStatement>();
        send->computedMessage = expression(0);
        // The message is either an expression or a fixed name, and just one of the two fields is
        // set. Receiver and viewer are filled in by send(), which gets this node as its part 0.
        if (!send->computedMessage) send->message = name(0);
        send->operands = list<ExpressionNode>(1);
        break;
    }
    case ParserAction::send: send(); break;
    case ParserAction::insertGraphic: insertGraphic(); break;
    case ParserAction::fill: fill(); break;
    case ParserAction::sort: {
        auto *sort = make<SortStatement>();
        sort->from = expression(0);
        sort->to = expression(1);
        sort->keys = list<SortKey>(2);
        break;
    }
    case ParserAction::sortKey: {
        // makeItem links the key to itself as a ring of one, the form that `add`, `join` and
        // `list` expect.
        auto *key = makeItem<SortKey>();
        key->order = uint16_t(number(0));
        key->key = expression(1);
        break;
    }

    // Control structures; the part before the last is the body, the last one the word that ends them.
    case ParserAction::ifStatement: {
        auto *block = make<IfStatement>();
        block->condition = expression(0);
        block->body = list<StatementNode>(1);
        block->elseBody = list<StatementNode>(2);
        block->end = symbol(3)->span();
        break;
    }
    case ParserAction::loop: {
        auto *block = make<LoopStatement>();
        block->condition = expression(0);
        block->body = list<StatementNode>(1);
        block->end = symbol(2)->span();
        break;
    }
    case ParserAction::step: {
        auto *block = make<StepStatement>();
        block->variable = variable(0);
        block->from = expression(1);
        block->to = expression(2);
        block->by = expression(3);
        break;
    }
    // The step statement was made with its variable and bounds before its body was read. Now the
    // body and the end are added, and the span grows from the head to the whole block.
    case ParserAction::finishStep: {
        auto *block = static_cast<StepStatement *>(symbol(0)->node);
        block->body = list<StatementNode>(1);
        block->end = symbol(2)->span();
        block->span = place;
        made = block;
        break;
    }
    case ParserAction::whenClause: {
        auto *clause = makeItem<WhenClause>();
        clause->condition = expression(0);
        clause->body = list<StatementNode>(1);
        break;
    }
    case ParserAction::conditions: {
        auto *block = make<ConditionsStatement>();
        block->clauses = list<WhenClause>(0);
        // Taken from the number of the symbol and not from the body, which is null when there are
        // no statements.
        block->hasElse = symbol(1)->number != 0;
        block->body = list<StatementNode>(1);
        block->end = symbol(2)->span();
        break;
    }
    case ParserAction::spoolerBlock: {
        auto *block = make<SpoolerBlock>();
        block->body = list<StatementNode>(0);
        block->end = symbol(1)->span();
        break;
    }
    case ParserAction::contextBlock: {
        auto *block = make<InContextBlock>();
        block->context = expression(0);
        block->body = list<StatementNode>(1);
        block->end = symbol(2)->span();
        break;
    }
    case ParserAction::translateBlock: {
        auto *block = make<TranslateMessagesBlock>();
        block->window = expression(0);
        block->clauses = list<TranslateMessageClause>(1);
        block->end = symbol(2)->span();
        break;
    }
    case ParserAction::translateClause: {
        auto *clause = makeItem<TranslateMessageClause>();
        clause->order = uint16_t(number(0));
        clause->message = expression(1);
        clause->name = name(2);
        clause->destination = expression(3);
        clause->result = uint16_t(number(4));
        break;
    }

    // Declarations of library functions.
    case ParserAction::linkDll: {
        auto *link = make<LinkDllStatement>();
        link->library = expression(0);
        link->functions = list<DllFunctionDecl>(1);
        break;
    }
    case ParserAction::libraryFunction: {
        // libraryName() made this node from the name alone; the types before and behind it are
        // added here. It is still a ring of one, but since nothing is made here, `made` and the
        // count of 1 must be set by hand.
        auto *function = static_cast<DllFunctionDecl *>(symbol(1)->node);
        function->returnType = uint8_t(number(0));
        function->arguments = list<DllArgType>(2);
        function->span = place;
        made = function;
        madeNumber = 1;
        break;
    }
    case ParserAction::libraryName: libraryName(); break;
    case ParserAction::libraryArgument: makeItem<DllArgType>()->type = uint8_t(number(0)); break;
    default: fail(Error::INTERNAL, place);
    }
}

// Parts: target, source, placement, format after `from`.
void TreeBuilder::containerCommand() {
    auto *statement = make<ContainerCommand>();
    // `make` took the token of right[0] for lack of one in the production, but here the second
    // symbol tells the command.
    if (production->token == Token()) statement->token = Token(right[1].number); // the kind of `format`
    statement->target = expression(0);
    statement->source = expression(1);
    statement->placement = Placement(number(2));
    statement->from = expression(3);
}

// Parts: message, receiver, viewer.
void TreeBuilder::send() {
    auto *statement = static_cast<SendStatement *>(symbol(0)->node);
    // The node was made for the message, so its token and span are replaced by those of the whole
    // command.
    statement->token = production->token;
    statement->span = place;
    statement->receiver = expression(1);
    statement->viewer = expression(2);
    made = statement;
    // Receiver and viewer are held to the same rule: neither a reference to a resource class nor
    // the sharedscript property can take a message. The error points at the object and not at the
    // command.
    for (const ExpressionNode *object : {statement->receiver, statement->viewer}) {
        const auto *reference = as<PageRefExpr>(object);
        const auto *property = as<ObjectPropertyRef>(object);
        if ((reference && reference->token == Token::TOK_RESCLASS) ||
            (property && property->property == data::property::sharedscript))
            fail(Error::SEND_RECEIVER, *object);
    }
}

// Parts: placement, graphic, container.
void TreeBuilder::insertGraphic() {
    auto *statement = make<InsertGraphicStatement>();
    statement->placement = Placement(number(0));
    statement->graphic = expression(1);
    statement->container = expression(2);
    // A graphic can go only into the text of an object, a variable or the selected text. Another
    // expression may fit the grammar, but it is refused here as a syntax error.
    const auto *property = as<ObjectPropertyRef>(statement->container);
    if (!as<TextOfRef>(statement->container) && !as<VariableRef>(statement->container) &&
        !(property && property->property == data::property::selectedText))
        fail(Error::SYNTAX, *statement->container);
}

// Parts: array, text or value, units.
void TreeBuilder::fill() {
    auto *statement = make<StatementNode>();
    // The count is kept in the symbol, so it can be tested before the list is taken: four units
    // pass, five are an error that covers all of them.
    if (const Symbol *units = symbol(2); units && units->number > MAX_FILL_UNITS)
        fail(Error::FILL_CLAUSES, units->span());
    statement->operands = variable(0);
    // The operands form one chain: array, value, then the units in their order. Without units the
    // last link is null.
    statement->operands->next = expression(1);
    statement->operands->next->next = list<ExpressionNode>(2);
}

// `name` or `name = library name`, where the latter can be a number.
void TreeBuilder::libraryName() {
    // Without an alias the function has the same name in the library as in the script. An alias
    // whose symbol has a number other than 0 is an ordinal instead of a name.
    const Symbol *alias = symbol(1);
    auto *function = makeItem<DllFunctionDecl>();
    function->name = name(0);
    function->libraryName = textOf(alias ? *alias : *symbol(0));
    function->hasAlias = alias != nullptr;
    function->byOrdinal = alias && alias->number;
    if (!function->byOrdinal) return;
    // from_chars stops at the first character that is no digit, so `12a` leaves `ptr` before the
    // end and is refused. A number too large for the field is reported in `ec`. Both tests are
    // needed.
    const char *end = function->libraryName.data() + function->libraryName.size();
    const auto result = std::from_chars(function->libraryName.data(), end, function->ordinal);
    if (result.ptr != end || result.ec != std::errc()) fail(Error::SYNTAX, alias->span());
}

} // namespace compiler
