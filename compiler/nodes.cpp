/*
 * Answers what the analysis and the generator have to agree on about an expression: where the
 * characters of a chunk lie, which routine an operator calls, and which type a value has before
 * any conversion. The answers come from the node, the variables bound to its names and the
 * catalogue tables, and nothing is changed in the node. Variable types are read as they are at the
 * time of the call, so an answer can differ once a variable has got its type.
 */
#include "compiler/nodes.h"

#include "data/properties.h"

namespace compiler {
namespace {

// A span of 2 is just the pair of quotes. A literal with chunks doesn't count, as it is no plain
// constant.
bool isEmptyText(const ExpressionNode &node) {
    const auto *literal = as<LiteralConstant>(&node);
    return literal && literal->literal == LiteralKind::STRING && node.span.length == 2 && !node.chunks;
}

TypeNumber propertyType(const CatalogueEntry *entry) {
    return entry ? entry->type : type::Value;
}

} // namespace

ChunkSource chunkSource(const ExpressionNode &node) {
    if (const auto *property = as<ObjectPropertyRef>(&node))
        return property->property == data::property::selectedText ? ChunkSource::SELECTION
                                                                  : ChunkSource::TEXT;
    // A page reference counts as an object only with the token TOK_TOOLNAME; others have their
    // chunks taken from their text.
    const bool isObject =
        as<TextOfRef>(&node) || (as<PageRefExpr>(&node) && node.token == Token::TOK_TOOLNAME);
    return isObject ? ChunkSource::OBJECT : ChunkSource::TEXT;
}

const CatalogueEntry *textRangeProperty(const ExpressionNode &node) {
    const auto *property = as<ObjectPropertyRef>(&node);
    if (!property || chunkSource(*property->object) == ChunkSource::TEXT) return nullptr;
    // Without a chunk the property is that of the object itself: `fontSize of field 1` gives null
    // here, `fontSize of word 2 of field 1` goes on.
    if (as<PageRefExpr>(property->object) && !property->object->chunks) return nullptr;
    return textRangeEntry(property->property);
}

// Call it for a node with chunks. `item 3 of x` is an element if x is a list, `items 2 to 4 of x`
// is not, nor is a fixed position of 0 or less. A computed position is accepted unseen.
bool isElement(const ExpressionNode &node) {
    const Variable *variable = variableOf(&node);
    const ChunkExpr *chunk = node.chunks;
    return variable && variable->type == type::Stack && chunk->unit == ChunkUnit::ITEM && !chunk->to &&
           (chunk->from || chunk->position > 0);
}

const Routine &operatorRoutine(const ExpressionNode &node) {
    // Read on demand, because the default case also gets nodes that are no BinaryExpr, and the
    // cast would be wrong for them.
    const auto mode = [&] { return static_cast<const BinaryExpr &>(node).mode; };
    int slot;
    switch (node.token) {
    case Token::TOK_OPEQ: slot = builtin::equalText; break;
    case Token::TOK_OPNOTEQ: slot = builtin::unequalText; break;
    case Token::TOK_OPLSS:
        if (mode() == ComparisonMode::NONE) return routine(builtin::lessValue);
        slot = builtin::lessText;
        break;
    case Token::TOK_OPLSSEQ:
        if (mode() == ComparisonMode::NONE) return routine(builtin::lessEqualValue);
        slot = builtin::lessEqualText;
        break;
    default: return routine(commandEntry(node.token)->call);
    }
    // Each comparison has four routines in a row: of texts, numbers (any values for equality), dates and
    // names.
    static constexpr int order[] = {1, 1, 0, 2, 3}; // by ComparisonMode
    // A mode with the value 3 finds 2 in the table and so takes the third routine of the row, the
    // one for dates.
    return routine(slot + order[int(mode())]);
}

ExpressionNode *comparedWithNothing(const BinaryExpr &node) {
    if (node.token != Token::TOK_OPEQ && node.token != Token::TOK_OPNOTEQ) return nullptr;
    if (node.mode == ComparisonMode::DATE || node.mode == ComparisonMode::NAME) return nullptr;
    // The second operand is looked at first: for `"" = ""` the result is the first one. Date and
    // name comparisons never get here.
    if (isEmptyText(*node.second)) return node.first;
    return isEmptyText(*node.first) ? node.second : nullptr;
}

TypeNumber naturalType(const ExpressionNode &node, Constants &constants) {
    // Must come before the kinds: a chunk of a number or a list is text, whatever the node itself
    // would give.
    if (node.chunks) return type::String;
    if (const auto constant = constants.constantOf(node)) return constant->type();
    switch (node.kind) {
    case NodeKind::PointExpr: return -type::Point;
    case NodeKind::ArgumentList: return type::Stack;
    case NodeKind::FunctionCallExpr: {
        const auto *entry = functionEntry(static_cast<const FunctionCallExpr &>(node).function);
        return entry ? routine(entry->call).result : type::Value;
    }
    case NodeKind::PageRefExpr:
    case NodeKind::ObjectKeywordExpr: return type::PropObject;
    case NodeKind::NotExpr: return -type::Bool;
    case NodeKind::UnaryExpr:
    case NodeKind::BinaryExpr: return isLogical(node) ? -type::Bool : operatorRoutine(node).result;
    case NodeKind::VariableRef: {
        const Variable *variable = variableOf(&node);
        return variable ? variable->type : -type::String;
    }
    case NodeKind::SystemPropertyRef:
        return propertyType(systemPropertyEntry(static_cast<const SystemPropertyRef &>(node).property));
    case NodeKind::ObjectPropertyRef:
        return propertyType(objectPropertyEntry(static_cast<const ObjectPropertyRef &>(node).property));
    case NodeKind::TextOfRef: return type::String;
    case NodeKind::KeywordContainerRef: return node.token == Token::TOK_IT ? type::Value : type::String;
    case NodeKind::ArrayElementRef: {
        const Variable *array = variableOf(*static_cast<const ArrayElementRef &>(node).name);
        return array ? array->elementType : type::Value;
    }
    default: return type::Value;
    }
}

} // namespace compiler
