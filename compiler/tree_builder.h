// Builds the syntax tree while the parser reads: one call for each production that it has found.
//
// What a production does stands in data/grammar.tsv (`does` and `parts`); here is how it is done. Whole
// handlers go to the sink, and their memory is used again for the next one.
#pragma once

#include "compiler/classifier.h"
#include "compiler/tree.h"

#include <array>
#include <utility>

namespace compiler {

class TreeBuilder {
public:
    // The text must stay as long as the builder.
    TreeBuilder(const std::string &text, int textKind, Scanner &scanner, HandlerSink &sink);

    // What the left side of a production stands for. `right` are the symbols of its right side; those that
    // were read before them stand in front.
    Symbol build(const ProductionInfo &production, const Symbol *right);

private:
    // The parts of the production, counted from 0 as the grammar lists them. Those that it does not have are
    // empty.
    const Symbol *symbol(int part) const;
    int number(int part) const;
    ExpressionNode *expression(int part); // null for an omitted part
    ExpressionNode *operand(int part);    // a constant for an omitted part
    ExpressionNode *operands();           // all of them, as a list
    Name *name(int part) { return name(*symbol(part)); }
    VariableRef *variable(int part);

    // A list that is still growing: its symbol holds the last item, whose `next` is the first, and the number
    // of items.
    template<class Item>
    void add(Item *item);
    template<class Item>
    void join();
    template<class Item>
    Item *list(int part) const;

    // Makes a node in the place of the production, whose parts can still be asked for.
    template<class Node>
    Node *make();
    template<class Node>
    Node *makeItem(); // the first one of a list
    template<class Node>
    Node *makeWithoutPlace(data::Token token);
    ExpressionNode *keywordObject(KeywordObject object);

    void pass();
    void startHandler();
    void finishHandler();
    void finishText();
    void deliver();
    void declare(DeclarationKind kind, int type);
    void menuList();

    void buildStatement();
    void containerCommand();
    void send();
    void insertGraphic();
    void fill();
    void libraryName();

    void buildExpression();
    void binary();
    void property(int number, ExpressionNode *object);
    void bareProperty();
    void resourceProperty();
    void chunkOf();

    Name *name(const Symbol &word);
    std::string_view textOf(const Symbol &word) const {
        return text.substr(word.span.start, word.span.length);
    }
    int objectClass(const Symbol &word) const;

    std::string_view text;
    int textKind;
    Scanner &scanner;
    HandlerSink &sink;
    Arena arena;
    std::array<Name *, 256> names{};

    HandlerNode *handler = nullptr;
    Declaration **nextParameter = nullptr, **nextDeclaration = nullptr;

    // Set by the empty productions in the middle of others, for what follows them.
    DeclarationKind scope = DeclarationKind::LOCAL;
    int declaredType = 0;
    bool isValueParameter = false;
    bool inResourceStatement = false;
    bool inContainer = false;

    // The production that is built: its rule, its right side, and what becomes of it.
    const ProductionInfo *production = nullptr;
    const Symbol *right = nullptr;
    Symbol left;
};

template<class Item>
void TreeBuilder::add(Item *item) {
    auto *last = static_cast<Item *>(left.node);
    item->next = last ? std::exchange(last->next, item) : item;
    left = {left.span, left.number + 1, 0, item};
}

// The list of part 0 and behind it the one of part 1.
template<class Item>
void TreeBuilder::join() {
    auto *last = static_cast<Item *>(symbol(0)->node), *added = static_cast<Item *>(symbol(1)->node);
    if (last && added) std::swap(last->next, added->next);
    left = {left.span, symbol(0)->number + symbol(1)->number, 0, added ? added : last};
}

template<class Item>
Item *TreeBuilder::list(int part) const {
    const Symbol *holder = symbol(part);
    auto *last = holder ? static_cast<Item *>(holder->node) : nullptr;
    return last ? std::exchange(last->next, nullptr) : nullptr;
}

template<class Node>
Node *TreeBuilder::make() {
    auto *node = arena.make<Node>();
    if constexpr (std::is_base_of_v<SyntaxNode, Node>) {
        // Where several words can begin a command, the first symbol passes the token up.
        node->token = production->token != data::Token() ? production->token : data::Token(right[0].number);
        node->hasSpan = left.span.length != 0;
    }
    if constexpr (requires { node->span; }) node->span = left.span;
    left = {left.span, 0, 0, node};
    return node;
}

template<class Node>
Node *TreeBuilder::makeItem() {
    auto *node = make<Node>();
    left.number = 1;
    return node->next = node;
}

template<class Node>
Node *TreeBuilder::makeWithoutPlace(data::Token token) {
    auto *node = arena.make<Node>();
    node->token = token;
    return node;
}

} // namespace compiler
