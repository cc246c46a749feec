// The part of the tree builder that makes expressions.
#include "compiler/tables.h"
#include "compiler/tree_builder.h"
#include "data/properties.h"
#include "engine/values/objects.h"

namespace compiler {
namespace {

constexpr uint16_t FILL_TYPES = 152, TAB = 4; // keyword set, and one of it
constexpr uint16_t TEXT_FROM_POINT = 65;      // function
// The number of `tab` as a NamedConstant, which is not its value in the keyword set above: 8 has
// to be turned into 4, never copied.
constexpr int TAB_CONSTANT = 8;

} // namespace

// How `fill` takes a text apart.
void TreeBuilder::fillUnit(uint16_t value) {
    auto *unit = make<KeywordConstant>();
    unit->set = FILL_TYPES;
    unit->value = value;
}

// Leaves its result in `made`, either a new node or one of an earlier production that is completed
// here. The cases read their parts by position, so a part that moves in the grammar has to move
// here too. What is no expression goes on to buildStatement.
void TreeBuilder::buildExpression() {
    switch (production->does) {
    case ParserAction::literal: make<LiteralConstant>()->literal = LiteralKind(number(0)); break;
    case ParserAction::constant: make<NamedConstant>()->number = int16_t(number(0)); break;
    case ParserAction::objectKeyword: make<ObjectKeywordExpr>()->object = KeywordObject(number(0)); break;
    case ParserAction::fillUnit: fillUnit(uint16_t(number(0))); break;
    case ParserAction::fillExpression: { // `tab` is the constant elsewhere
        // Only a bare `tab` is a unit: constant 8 without chunks is replaced by value 4 of set
        // 152. With chunks, as in `character 1 of tab`, it stays an ordinary expression.
        const auto *constant = as<NamedConstant>(expression(0));
        if (constant && constant->number == TAB_CONSTANT && !constant->chunks)
            fillUnit(TAB);
        else
            pass();
        break;
    }
    // `list` cuts the ring behind the last item and returns the first, so from here on the items
    // end with null. A list can be taken only once: a second call for the same part would find the
    // cut link and return null.
    case ParserAction::argumentList: make<ArgumentList>()->items = list<ExpressionNode>(0); break;
    case ParserAction::point: {
        auto *point = make<PointExpr>();
        point->x = expression(0);
        point->y = expression(1);
        break;
    }
    case ParserAction::unary:
        if (production->token == Token::TOK_OPNOT)
            make<NotExpr>()->operand = expression(0);
        else
            make<UnaryExpr>()->operand = expression(0);
        break;
    case ParserAction::binary: binary(); break;

    case ParserAction::call: {
        auto *call = make<FunctionCallExpr>();
        call->function = uint16_t(number(0));
        // `next` is the link to fill: first `arguments`, then the `next` of the item just added.
        // `operand` puts a constant where a part was omitted, so that later arguments keep their
        // positions and the link can be followed without a test for null.
        ExpressionNode **next = &call->arguments;
        for (int part = 1; part < production->partCount; ++part) {
            *next = operand(part);
            next = &(*next)->next;
        }
        break;
    }
    case ParserAction::callList: {
        auto *call = make<FunctionCallExpr>();
        call->function = uint16_t(symbol(0)->number);
        call->arguments = list<ExpressionNode>(1);
        break;
    }
    case ParserAction::textFromPoint: {
        auto *call = make<FunctionCallExpr>();
        call->function = TEXT_FROM_POINT;
        // The list must hold exactly one item, because the second argument comes from part 1 and
        // is hung behind it.
        if (symbol(0)->number == 0) fail(Error::TOO_FEW_ARGUMENTS, *call);
        if (symbol(0)->number > 1) fail(Error::TOO_MANY_ARGUMENTS, *call);
        call->arguments = list<ExpressionNode>(0);
        call->arguments->next = expression(1);
        break;
    }

    case ParserAction::variableRef: made = variable(0); break;
    case ParserAction::keywordContainer: make<KeywordContainerRef>(); break;
    case ParserAction::systemProperty: make<SystemPropertyRef>()->property = uint16_t(number(0)); break;
    case ParserAction::property: property(number(0), expression(1)); break;
    case ParserAction::bareProperty: bareProperty(); break;
    case ParserAction::resourceProperty: resourceProperty(); break;
    case ParserAction::userProperty: {
        auto *property = make<UserPropertyRef>();
        property->name = name(0);
        property->arguments = list<ExpressionNode>(1);
        property->owner = expression(2);
        // The class is asked for the name only when the owner is a plain reference. Chunks on the
        // owner or arguments of the property rule it out before that.
        const auto *owner = as<PageRefExpr>(property->owner);
        property->isOfClass = owner && !owner->chunks && !property->arguments &&
                              engine::classInformation().hasProperty(owner->className, property->name->text);
        break;
    }
    case ParserAction::arrayElement: {
        auto *element = make<ArrayElementRef>();
        element->name = name(0);
        element->nameSpan = symbol(0)->span();
        element->indexCount = uint16_t(symbol(1)->number);
        element->indices = list<ExpressionNode>(1);
        break;
    }

    case ParserAction::reference: {
        auto *reference = make<PageRefExpr>();
        reference->referredClass = uint16_t(number(0));
        reference->form = ReferenceForm(number(1));
        reference->designator = expression(2);
        reference->position = int16_t(number(3));
        if (reference->referredClass == uint16_t(Token::TOK_VBXBINDING))
            reference->className = textOf(right[0]);
        break;
    }
    case ParserAction::owner: {
        // An earlier production made the reference without its owner. It is completed in place,
        // and its span becomes that of the whole production.
        auto *reference = static_cast<PageRefExpr *>(symbol(0)->node);
        reference->owner = expression(1);
        reference->span = place;
        made = reference;
        break;
    }

    case ParserAction::chunk: {
        auto *chunk = make<ChunkExpr>();
        chunk->from = expression(0);
        chunk->to = expression(1);
        chunk->unit = ChunkUnit(number(2));
        chunk->position = int16_t(number(3));
        break;
    }
    case ParserAction::chunkOf: chunkOf(); break;
    default: buildStatement();
    }
}

// Parts: both sides, and the mode of a comparison.
void TreeBuilder::binary() {
    auto *operation = make<BinaryExpr>();
    operation->first = expression(0);
    operation->second = expression(1);
    operation->mode = ComparisonMode(number(2));
    // A left side that is itself an operation is linked both ways, so that `a + b + c` can be
    // walked as one chain. This has to come before the exchange below, while `first` is still the
    // left side as written. Chunks on the left side keep it out of the chain.
    if (auto *inner = as<BinaryExpr>(operation->first); inner && !inner->chunks) {
        operation->inner = inner;
        inner->outer = operation;
    }
    if (production->token == Token()) operation->token = Token(right[1].number); // a comparison sign
    // `a + b > c` becomes `c < a + b`: `first` is c, `second` is the sum, the token is TOK_OPLSS,
    // and isExchanged records that the sides were written the other way round. `inner` still
    // points to the sum.
    if (operation->token == Token::TOK_OPGRT || operation->token == Token::TOK_OPGRTEQ) {
        operation->token = operation->token == Token::TOK_OPGRT ? Token::TOK_OPLSS : Token::TOK_OPLSSEQ;
        std::swap(operation->first, operation->second);
        operation->isExchanged = true;
    }
    operation->first->next = operation->second;
}

void TreeBuilder::property(int number, ExpressionNode *object) {
    if (number == data::property::text) {
        auto *text = make<TextOfRef>();
        text->token = Token::TOK_TEXT;
        text->object = object;
    } else {
        auto *property = make<ObjectPropertyRef>();
        property->property = uint16_t(number);
        property->object = object;
    }
}

// A property without an owner is one of self, or of the window where only windows have it. `checked` and
// `icon` can also be plain words for what a menu or a resource is asked for.
void TreeBuilder::bareProperty() {
    const int which = right[0].number;
    // In a container both words are properties of self. Elsewhere `checked` is always a plain
    // word, but `icon` only in a resource statement.
    if (!inContainer &&
        (which == data::property::checked || (which == data::property::icon && inResourceStatement))) {
        make<LiteralConstant>()->literal = LiteralKind::WORD;
        return;
    }
    const bool ofWindow = which == data::property::focus || which == data::property::selection ||
                          which == data::property::selectedText ||
                          which == data::property::selectedTextState ||
                          which == data::property::selectedHotwords;
    property(which, keywordObject(ofWindow ? KeywordObject::THIS_WINDOW : KeywordObject::SELF));
}

// The word for a class of resources also names the property that holds one.
void TreeBuilder::resourceProperty() {
    static constexpr struct {
        uint8_t resourceClass;
        uint16_t property;
    } properties[] = {{2, data::property::icon},
                      {3, data::property::menubar},
                      {14, data::property::palette},
                      {19, data::property::sharedscript}};
    // Class 3, for example, gives the menubar property of part 1. A class that is not in the table
    // is a syntax error at the word itself.
    for (const auto &entry : properties)
        if (entry.resourceClass == right[0].number) return property(entry.property, expression(1));
    fail(Error::SYNTAX, right[0].span());
}

// The chunk belongs to what stands behind `of`, behind the chunks that this already has.
void TreeBuilder::chunkOf() {
    ExpressionNode *whole = expression(1);
    // In `item 2 of textline 3 of x`, x already has the chunk for textline 3 when item 2 is hung
    // behind it. The list therefore runs in the order in which the pieces are cut out, not in the
    // order of the text.
    ChunkExpr **next = &whole->chunks;
    while (*next) next = &(*next)->next;
    *next = static_cast<ChunkExpr *>(symbol(0)->node);
    made = whole;
}

} // namespace compiler
