// Questions about expressions that both walks over a handler ask.
#pragma once

#include "compiler/constants.h"
#include "compiler/scope.h"

namespace compiler {

// Where the characters lie of which a chunk is taken.
enum class ChunkSource : uint8_t {
    TEXT,      // in the value itself
    OBJECT,    // in an object: text of field 1, or a chunk of the field
    SELECTION, // in the text selected in the window
};
ChunkSource chunkSource(const ExpressionNode &node);

// `fontSize of word 2 of text of field 1`: the property belongs to characters and not to an object.
const CatalogueEntry *textRangeProperty(const ExpressionNode &node);

constexpr uint16_t VIEWER_CLASS = 38; // viewers belong to the book

// The variable that a node names by itself or in part; null when the name is just its own text.
inline Variable *variableOf(const Name &name) {
    return name.variable && name.variable->isUsed ? name.variable : nullptr;
}
inline Variable *variableOf(const ExpressionNode *node) {
    const auto *reference = as<VariableRef>(node);
    return reference ? variableOf(*reference->name) : nullptr;
}
// An array as a whole.
inline bool isArray(const ExpressionNode *node) {
    const Variable *variable = variableOf(node);
    return variable && variable->isArray() && !node->chunks;
}

// `item 3 of x` is an element when x holds a list, else a part of its text.
bool isElement(const ExpressionNode &node);

// The routine of an operator.
const Routine &operatorRoutine(const ExpressionNode &node);
inline bool isLogical(const ExpressionNode &node) {
    return node.token == Token::TOK_OPAND || node.token == Token::TOK_OPOR || node.token == Token::TOK_OPNOT;
}
// The operand that is compared with the empty text, or null.
ExpressionNode *comparedWithNothing(const BinaryExpr &node);

// The type of a value as it comes from the node without any conversion; 0 when the variable that it names
// has none yet.
TypeNumber naturalType(const ExpressionNode &node, Constants &constants);

} // namespace compiler
